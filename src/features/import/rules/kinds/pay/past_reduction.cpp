#include "features/import/rules/kinds/pay/past_reduction.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/payslips/closed_payslips.h"

#include <cmath>

namespace ravo {
namespace {

constexpr auto montant = std::size_t(Element::MontantSalarial);
constexpr auto nombre = std::size_t(Element::Nombre);

using Lignes = std::map<int, LigneCloturee>; // by their item

double valeurDe(const Lignes& lignes, int rubrique, std::size_t element)
{
    const auto ligne = lignes.find(rubrique);
    return ligne == lignes.end() ? 0 : ligne->second.valeurs[element];
}

bool isIndemnite(int rubrique)
{
    return rubrique == Rubrique::IndemnitesBrutes || rubrique == Rubrique::IndemnitesBrutesEnPartie;
}

// What absences took of the salary, and what was kept of it, as its lines have them.
struct SalairePerdu {
    bool connu = false;  // by one of these lines
    bool retenu = false; // from the whole salary, which its own line has then
    double montant = 0;
};

SalairePerdu salairePerdu(DonneesDePaie& donnees, const Lignes& lignes)
{
    SalairePerdu perdu;
    for (const F_CST_RUBRIQUE& somme : donnees.rubriquesSommees("RG_ABSENCE")) {
        const double sien = valeurDe(lignes, somme.CRB_CodeRubrique, montant);
        const bool retenue = somme.CRB_Operation == LigneSoustraite;
        // What is withheld may be typed as it is printed, with its -.
        perdu.montant += retenue ? std::abs(sien) : -sien;
        perdu.connu |= sien != 0;
        perdu.retenu |= retenue && sien != 0 && !isIndemnite(somme.CRB_CodeRubrique);
    }
    return perdu;
}

// Those that the contract doesn't have. A payslip prints the overtime of its 39 hours a week too.
double heuresEnPlus(ContexteEvaluation& contexte, const F_HAFF& bulletin, const Lignes& lignes,
                    double duContrat)
{
    double cumulees = 0, payees = 0;
    const auto ajoute = [&](const char* code) {
        if (const int cumul = cumulNomme(*contexte.donnees, code))
            cumulees += cumulDuBulletin(*contexte.donnees, bulletin, cumul);
    };
    std::ranges::for_each(cumulsDHeuresSup, ajoute);
    ajoute("H_COMPL");
    for (const int rubrique : {Rubrique::HeuresSup10, Rubrique::HeuresSup25, Rubrique::HeuresSup50,
                               Rubrique::HeuresCompl10, Rubrique::HeuresCompl25})
        payees += valeurDe(lignes, rubrique, nombre);
    return std::max(0.0, std::max(cumulees, payees) - duContrat);
}

} // namespace

int cumulNomme(DonneesDePaie& donnees, const QString& code)
{
    const F_CST* constante = donnees.BSEL_D_LitConstante(code);
    return constante && constante->CT_TypeCst == ConstanteCumul ? int(constante->CT_Operande1) : 0;
}

int cumulHorsReduction(DonneesDePaie& donnees)
{
    return cumulNomme(donnees, "RG_H_VUES");
}

double heuresHorsReduction(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    DonneesDePaie& donnees = *contexte.donnees;
    Lignes lignes;
    for (const LigneCloturee& ligne : lignesDuBulletin(donnees, bulletin))
        lignes[ligne.code] = ligne;
    const SalairePerdu perdu = salairePerdu(donnees, lignes);
    if (!perdu.connu)
        return 0;

    const Byte type = contexte.fiche->FP_Salaire_.Type;
    const ValeursSalaire contrat = readValeursDuContrat(*contexte.cumuls, type).salaire;
    const auto valeur = [&](const Operand& operande) {
        return CALCCST_CalculUneConstante(contexte, operande);
    };
    const double heures = valeur(contrat.HoraireBase);
    const double legales = valueOf(contexte, "H_LEGALES").value_or(heures);
    const double salaire = valeurDe(lignes, Rubrique::SalaireDeBase, montant);
    const double heuresDuSalaire = valeurDe(lignes, Rubrique::SalaireDeBase, nombre);
    const double periode = cumulDuBulletin(donnees, bulletin, Cumul::HeuresPeriode);
    // That of the month, before a later raise; one of 39 hours a week has dearer ones.
    double prix = 0;
    if (heures <= legales && salaire > 0 && (heuresDuSalaire > 0 || (perdu.retenu && periode > 0)))
        prix = salaire / (heuresDuSalaire > 0 ? heuresDuSalaire : periode);
    else if (type == TypeSalaire::Horaire)
        prix = valeur(contrat.SalaireHoraire);
    else if (heures > 0)
        prix = valeur(contrat.SalaireBase) / heures;
    if (prix <= 0)
        return 0;

    const double normales = perdu.retenu && periode > 0 ? periode : salaire / prix;
    const double duContrat = heures > legales ? (1 - legales / heures) * normales : 0;
    const double comptees =
        normales - perdu.montant / prix + heuresEnPlus(contexte, bulletin, lignes, duContrat);
    const double payees = cumulDuBulletin(donnees, bulletin, Cumul::HeuresRemunerees);
    return payees - std::max(comptees, 0.0);
}

} // namespace ravo

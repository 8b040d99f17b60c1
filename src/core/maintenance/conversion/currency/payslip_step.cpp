#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/records/F_CONGESSOLDES.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_SAISIEGARDEE.h"
#include "core/datamodel/records/F_VERSEMENT.h"
#include "core/maintenance/conversion/currency/conversion.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/predefined_codes.h"

namespace ravo::currency {

using enum Element;

// What is typed on a line of a payslip or of a model. Where the amount itself is typed, the line
// has no use for what would give it, which is left alone.
template <typename OperandeDe>
bool Conversion::saisies(const F_RUB& rubrique, const OperandeDe& operandeDe) const
{
    const auto entered = [&](Element element) {
        const Operand* operande = operandeDe(element);
        return operande && operande->isEntered();
    };
    const bool cotisation = rubrique.RU_type == RubriqueCotisation;
    const bool salarial = entered(MontantSalarial);
    const bool patronal = !cotisation || entered(MontantPatronal);
    bool converted = false;
    for (const Element element : elementsDUneRubrique) {
        const bool useless = element == TauxSalarial   ? salarial
                             : element == TauxPatronal ? patronal
                             : element <= Base         ? salarial && patronal
                             : element == RapportTB || element == RapportTC
                                 ? rubrique.RU_RapportsTBTC == 0
                                 : false;
        if (!useless && entered(element) &&
            hasElement(rubrique.RU_type, rubrique.RU_Formule, element) &&
            isMonetaire(operandeDeRubrique(rubrique, element)))
            converted |= convert(*operandeDe(element), genreDe(element));
    }
    return converted;
}

template <typename R>
bool Conversion::historique(R& bulletin, int rubrique)
{
    bool converted = false;
    for (const Element element : elementsDUneRubrique) {
        Real* valeur = valeurHistorique(bulletin, element);
        if (valeur && marques_.element(rubrique, element))
            converted |= convert(*valeur, genreDe(element));
    }
    return converted;
}

void Conversion::convertBulletins()
{
    convertModeles();
    pass<F_HBNS>([this](F_HBNS& ligne) { return historique(ligne, ligne.HB_Rubrique); });
    pass<F_HCOT>([this](F_HCOT& ligne) { return historique(ligne, ligne.HC_Rubrique); });
    pass<F_HCUM>([this](F_HCUM& ligne) {
        return marques_.cumul(ligne.HU_Constante) &&
               convert(ligne.HU_ValeurCumul, GenreDecimales::Constantes);
    });
    parcourt<F_VERSEMENT>([this](F_VERSEMENT& versement) {
        return convert(versement.VE_Montant, GenreDecimales::Montants);
    });
    parcourt<F_CONGESSOLDES>([this](F_CONGESSOLDES& soldes) {
        return convert(soldes.SO_Montant, GenreDecimales::Montants) |
               convert(soldes.SO_Marge, GenreDecimales::Montants) |
               convert(soldes.SO_BrutEnCours, GenreDecimales::Montants) |
               convert(soldes.SO_BrutPrecedent, GenreDecimales::Montants);
    });
    parcourt<F_SAISIEGARDEE>([this](F_SAISIEGARDEE& saisie) {
        const auto element = Element(saisie.SI_Element);
        return marques_.element(saisie.SI_Rubrique, element) &&
               convert(saisie.SI_Valeur, genreDe(element));
    });
    convertOpenBulletins();
    pass<F_HAFF>([this](F_HAFF& bulletin) {
        bulletin.HA_FlagsBulletin |= enMonnaieEquivalence;
        bulletin.HA_Devise = monnaies_.equivalence.Code;
        return true;
    });
    finEtape();
}

void Conversion::convertModeles()
{
    Class_BulletinModele modele;
    pass<F_BMOD>([&](const F_BMOD& fiche) {
        const int compteur = BMOD_DonneCompteurNumero(fiche);
        if (!modele.LireFichier(compteur))
            echoue(fiche.BM_Intitule);
        bool converted = false;
        for (const int code : rubriquesDuModele(modele)) {
            if (const F_RUB* rubrique = donnees_.rubrique(code))
                converted |= saisies(*rubrique, [&](Element element) {
                    return operandeDeModele(modele, *rubrique, element);
                });
        }
        modele.markAllModified();
        if (converted && !modele.EcrireFichier(compteur))
            echoue(fiche.BM_Intitule);
        return false; // the model's own record holds no amount
    });
}

void Conversion::convertOpenBulletins()
{
    FileOwner owner;
    SalarieEnPaie salarie(owner, donnees_);
    commencePasse(SFINFO(salarie.salarie).used);
    for (const F_SAL& courant : records(salarie.salarie, 1)) {
        matricule_ = courant.SA_Matricule;
        if (!salarie.read())
            echoue(nomDuSalarie());
        lignes(salarie);
        cumuls(salarie);
        // The history has just been converted: the totals are its sums, to the cent.
        setBackToCalculate(salarie.fiche);
        if (!VERIFCUM_RegulariseSalarie(salarie) || !salarie.write())
            echoue(nomDuSalarie());
        avance();
    }
}

// The open payslip is cleared, but for the rates, which a closing keeps too: it is calculated again
// in the new currency. Totals that no history explains, since they were typed or imported, are
// converted as they are.
void Conversion::lignes(SalarieEnPaie& salarie)
{
    for (const F_RUB* rubrique : salarie.rubriques()) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        saisies(*rubrique, [&](Element element) {
            return ligne.has(element) ? &ligne.operande(element) : nullptr;
        });
        for (const Element element : elementsDUneRubrique) {
            if (ligne.has(element) && element != TauxSalarial && element != TauxPatronal)
                ligne.valeur(element) = ligne.valeurEvenement(element) = 0;
        }
        const auto totaux = [&](Element element, auto&... values) {
            if (isMonetaire(operandeDeRubrique(*rubrique, element)))
                montants(genreDe(element), values...);
        };
        if (F_COTSAL* cotisation = ligne.cotisation()) {
            auto& rub = cotisation->CB_Rub_;
            const auto periodes = [&](Element element, auto& values) {
                totaux(element, values.Mois, values.Trimestre, values.Annee);
            };
            periodes(Base, rub.Basecal_);
            periodes(MontantSalarial, rub.Montantsal_);
            periodes(MontantPatronal, rub.Montantpar_);
            periodes(Plafond, rub.Plafond_);
            periodes(Plancher, rub.Plancher_);
            periodes(RapportTB, rub.RapportTB_);
            periodes(RapportTC, rub.RapportTC_);
            totaux(BaseCotisation, rub.AssietteMens, rub.Assiette);
        } else {
            auto& rub = salarie.bulletin.LireLigne<F_BNSSAL>(rubrique->RU_Rubrique)->RB_Rub_;
            totaux(MontantSalarial, rub.Val_Monsal_Mois, rub.Val_Monsal_Trim, rub.Val_Monsal_annee);
        }
        ligne.store();
    }
}

void Conversion::cumuls(SalarieEnPaie& salarie)
{
    using namespace GenreDecimales;
    Class_CumulSalarie& cumuls = salarie.cumuls;
    for (F_CUMSAL* ligne : cumuls.lignes<F_CUMSAL>()) {
        if (!marques_.cumul(ligne->VB_Numero))
            continue;
        auto& values = ligne->VB_.ValeurCum_;
        values.Intermediaire = ligne->VB_.ValeurEvt = 0;
        montants(Constantes, ligne->VB_.ElementCum, values.Mois, values.Trimestre, values.Annee);
        cumuls.MarqueModifiee(*ligne);
    }
    for (F_CUM2SAL* ligne : cumuls.lignes<F_CUM2SAL>()) {
        auto& acompte = ligne->VC_Cumul_;
        if (montants(Constantes, acompte.ElementAcompte, acompte.ElementAVerser,
                     acompte.ValeurAVerser))
            cumuls.MarqueModifiee(*ligne);
    }
    for (F_CUMCOMPTEURSAL* ligne : cumuls.lignes<F_CUMCOMPTEURSAL>()) {
        const int rang = ligne->VL_Numero - NumeroCumul::PremierCompteur;
        auto& compteur = ligne->VL_Cumul_;
        if (marques_.cumul(CompteurLibre::PremierAcquis + rang) &&
            marques_.cumul(CompteurLibre::PremierPris + rang) &&
            montants(Constantes, compteur.AcquisAnneeEnCours, compteur.AcquisAnneePrec,
                     compteur.ResteAPrendre))
            cumuls.MarqueModifiee(*ligne);
    }
    for (F_CUMPARTSAL* ligne : cumuls.lignes<F_CUMPARTSAL>()) {
        using namespace Predefinie;
        auto& part = ligne->PB_Cumul_;
        montants(Constantes, part.ElementPlafond, part.ElementPlancher, part.ElementRepartition);
        champ(MontantParticipation, part.ValeurRepartition);
        if (marques_.designe(SalaireParticipation) && marques_.designe(SalaireParticipationBorne))
            convert(part.ValeurSalaire, Constantes);
        cumuls.MarqueModifiee(*ligne);
    }
}

} // namespace ravo::currency

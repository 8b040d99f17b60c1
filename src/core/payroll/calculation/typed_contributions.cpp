#include "core/payroll/calculation/typed_contributions.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/runtime/amounts.h"

#include <cmath>

namespace ravo {

namespace {

using enum Element;

constexpr std::array givenElements{Base, MontantSalarial, MontantPatronal};

// The one that the year regularises.
Element regularisedElement(const F_RUB& rubrique)
{
    return rubrique.RU_Formule == FormuleMontant ? MontantPatronal : Base;
}

// A figure that is kept from one payslip to the next is nobody's correction.
bool isCalculated(const F_RUB& rubrique)
{
    const Operand& own = operandeDeRubrique(rubrique, regularisedElement(rubrique));
    return own.isCode() && !own.code().isBlank() && !(own.flags & IndicateurElement::Conserve);
}

// The base is a bracket of the year, or chosen among brackets.
bool isBracket(DonneesDePaie& donnees, const Operand& base, int depth = 1)
{
    const F_CST* constante = base.isCode() ? donnees.BSEL_D_LitConstante(base.code()) : nullptr;
    if (!constante)
        return false;
    if (constante->CT_TypeCst == ConstantePredefinie)
        return constante->CT_CodeOperateur >= Predefinie::FirstTranche &&
               constante->CT_CodeOperateur < Predefinie::Categorie;
    return constante->CT_TypeCst == ConstanteTest && depth > 0 &&
           isBracket(donnees, constante->CT_Constante1, depth - 1);
}

// A model gives some contracts a base of their own; it takes the place of a calculation only where
// there is something to regularise.
bool isGivenByModel(DonneesDePaie& donnees, const F_RUB& rubrique, const Operand* given)
{
    return given && given->isEntered() &&
           (!given->isCode() || isBracket(donnees, operandeDeRubrique(rubrique, Base)));
}

std::vector<const F_RUB*> calculatedContributions(const SalarieEnPaie& salarie)
{
    std::vector<const F_RUB*> items = salarie.rubriques();
    std::erase_if(items, [](const F_RUB* rubrique) {
        return rubrique->RU_type != RubriqueCotisation || !isCalculated(*rubrique);
    });
    return items;
}

std::vector<Operand*> typedElements(SalarieEnPaie& salarie, const std::vector<const F_RUB*>& items)
{
    std::vector<Operand*> typed;
    for (const F_RUB* rubrique : items) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        for (const Element element : givenElements) {
            if (ligne.estActive() && ligne.operande(element).isEntered())
                typed.push_back(&ligne.operande(element));
        }
    }
    return typed;
}

// Null when the model gives nothing that counts.
std::unique_ptr<Class_BulletinModele> withoutGiven(DonneesDePaie& donnees,
                                                   const Class_BulletinModele& modele,
                                                   const std::vector<const F_RUB*>& items)
{
    std::unique_ptr<Class_BulletinModele> bare;
    for (const F_RUB* rubrique : items) {
        for (const Element element : givenElements) {
            if (!isGivenByModel(donnees, *rubrique, operandeDeModele(modele, *rubrique, element)))
                continue;
            if (!bare) {
                bare = std::make_unique<Class_BulletinModele>();
                bare->restore(modele.save());
            }
            *operandeDeModele(*bare, *rubrique, element) = {};
        }
    }
    return bare;
}

double regularised(Class_BulletinSalarie& bulletin, const F_RUB& rubrique)
{
    const LigneBulletin ligne(bulletin, rubrique);
    return ligne && ligne.estActive() ? ligne.valeur(regularisedElement(rubrique)).get() : 0;
}

// Each contract has a general reduction of its own, and so have other amounts. The end of a former
// one may have been paid after this one began.
bool belongsToFormerContract(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const std::vector<F_HAFF> closed = bulletinsClotures(donnees, fiche.SA_No_Salarie);
    return closed.empty() || closed.back().HA_Date < debutDuContrat(fiche) ||
           estDUnAncienSejour(closed.back(), fiche.FP_Societe_.DateDEmbauche);
}

} // namespace

void noteEcartsTapes(FileOwner& fichiers, SalarieEnPaie& salarie)
{
    const std::vector<const F_RUB*> items = calculatedContributions(salarie);
    const auto ecartOf = [&](const F_RUB& rubrique) -> Real& {
        return salarie.bulletin.LireLigne<F_COTSAL>(rubrique.RU_Rubrique)->CB_Rub_.AssietteMens;
    };
    for (const F_RUB* rubrique : items) {
        if (rubrique->RU_Formule == FormuleMontant && ecartOf(*rubrique) != 0 &&
            belongsToFormerContract(salarie.donnees, salarie.fiche))
            ecartOf(*rubrique) = 0;
    }
    const auto* stored = salarie.donnees.modele(salarie.salarie->SA_Bulletin);
    const auto modele = stored ? withoutGiven(salarie.donnees, stored->lignes, items) : nullptr;
    const std::vector<Operand*> typed = typedElements(salarie, items);
    if (typed.empty() && !modele)
        return;

    const auto lines = salarie.bulletin.save();
    for (Operand* element : typed)
        *element = {};
    const auto cumuls = salarie.cumuls.save();
    const F_SAL record = *salarie.salarie;
    const F_RENSSAL fiche = salarie.fiche;
    std::map<int, double> calculated;
    salarie.donnees.cache.clear();
    SansQuestions silence;
    {
        ContexteLot silent;
        const DemandeCalcul demande{.lot = &silent,
                                    .dates = datesDePaie(fiche),
                                    .typeBulletin = fiche.FP_TypeDuBulletin,
                                    .modele = modele.get()};
        ContexteCalcul contexte(fichiers, demande, {std::shared_ptr<void>(), &salarie.donnees});
        contexte.essai = true;
        CALCUL_CalculeBulletin(contexte);
        for (const F_RUB* rubrique : items)
            calculated[rubrique->RU_Rubrique] = regularised(salarie.bulletin, *rubrique);
    }
    salarie.donnees.cache.clear();
    salarie.bulletin.restore(lines);
    salarie.cumuls.restore(cumuls);
    *salarie.salarie = record;
    salarie.fiche = fiche;
    if (silence.asked())
        return;

    for (const F_RUB* rubrique : items) {
        const double more =
            regularised(salarie.bulletin, *rubrique) - calculated[rubrique->RU_Rubrique];
        ecartOf(*rubrique) =
            ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, ecartOf(*rubrique) + more);
    }
}

bool concerneEcartTape(const ContexteEvaluation& contexte, const F_RUB& rubrique, Element element)
{
    return element == regularisedElement(rubrique) &&
           (element == Base || !belongsToFormerContract(*contexte.donnees, *contexte.fiche));
}

} // namespace ravo

#include "core/payroll/employees/period_value.h"

#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/employees/salary_values.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

using Constantes = std::vector<const F_CST*>;

// The constant and all that its value is worked out from.
void addCitees(DonneesDePaie& donnees, const CodeConstante& code, Constantes& citees)
{
    const F_CST* constante = donnees.BSEL_D_LitConstante(code);
    if (!constante || std::ranges::find(citees, constante) != citees.end())
        return;
    citees.push_back(constante);
    if (constante->CT_TypeCst > ConstanteValeur && constante->CT_TypeCst != ConstanteDate)
        return;
    const auto follow = [&](const F_CST& row) {
        for (const Operand* operand :
             {&row.CT_Constante1, &row.CT_Constante2, &row.CT_Constante3, &row.CT_Constante4}) {
            if (operand->isCode())
                addCitees(donnees, operand->code(), citees);
        }
    };
    follow(*constante);
    if (!hasSuites(*constante))
        return;
    const CodeConstante suites = codeDeSuite(code);
    for (int rank = 1; const F_CST* suite = donnees.BSEL_D_LitConstante(suites, rank); ++rank)
        follow(*suite);
}

Constantes citeesPar(DonneesDePaie& donnees, const CodeConstante& code)
{
    Constantes citees;
    addCitees(donnees, code, citees);
    return citees;
}

bool isCumul(const F_CST& constante)
{
    return constante.CT_TypeCst == ConstanteCumul || constante.CT_TypeCst == ConstanteCumulBis;
}

bool isSum(const F_CST& constante)
{
    return constante.CT_TypeCst == ConstanteSommeCumuls ||
           constante.CT_TypeCst == ConstanteSommeRubriques;
}

PeriodeConstante periodKind(const F_CST& constante)
{
    return lowByte<PeriodeConstante>(constante.CT_CodeOperateur);
}

bool carriesTotals(DonneesDePaie& donnees, const Constantes& citees)
{
    const auto beyondPayslip = [](int montants) { return montants > MontantIntermediaire; };
    return std::ranges::any_of(citees, [&](const F_CST* constante) {
        return isSum(*constante) && periodKind(*constante) == PeriodeConstante::EnCours &&
               (std::ranges::any_of(donnees.cumulsSommes(constante->CT_Code), beyondPayslip,
                                    &F_CST_CUMUL::CC_MontantsACumuler) ||
                std::ranges::any_of(donnees.rubriquesSommees(constante->CT_Code), beyondPayslip,
                                    &F_CST_RUBRIQUE::CRB_MontantsACumuler));
    });
}

// Rates and what was agreed are not added up: the last payslip of the period tells them, or the
// open one where the period has none.
DemandeCumul lastPayslip(ContexteEvaluation& contexte, const F_SAL& salarie,
                         const DemandeCumul& demande)
{
    const DemandeCumul open{.selecteur = SelecteurPeriode::Bulletin, .complet = true};
    if (!readsHistory(demande) || countsOpenPayslip(salarie, demande))
        return open;
    std::optional<F_HAFF> last;
    const File<F_HAFF> paid = contexte.donnees->file<F_HAFF>();
    PrepareCleHistoAffectation(paid, salarie.SA_No_Salarie, demande.periode.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(paid, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > demande.periode.fin)
            break;
        if (!demande.filtre || demande.filtre(salarie, bulletin))
            last = bulletin;
    }
    if (!last)
        return open;
    return {.periode = {last->HA_Date, last->HA_Date},
            .filtre =
                [type = last->HA_TypeDuBulletin](const F_SAL&, const F_HAFF& bulletin) {
                    return bulletin.HA_TypeDuBulletin == type;
                },
            .sansBulletinEnCours = true};
}

int signOf(int operation)
{
    return operation == LigneAjoutee ? 1 : operation == LigneSoustraite ? -1 : 0;
}

// What one of these constants takes from the payslips of the period; nothing for the others.
class SommesDePeriode {
public:
    SommesDePeriode(ContexteEvaluation& contexte, const F_SAL& salarie, const DemandeCumul& demande)
        : contexte_(contexte), salarie_(salarie), demande_(demande)
    {
    }

    std::optional<double> valeur(const F_CST& constante, bool alone)
    {
        if (isCumul(constante))
            return cumul(constante.CT_Operande1, alone);
        if (!isSum(constante) || periodKind(constante) > PeriodeConstante::Intermediaire)
            return std::nullopt;
        double sum = 0;
        for (const F_CST_CUMUL& ligne : contexte_.donnees->cumulsSommes(constante.CT_Code)) {
            if (const F_CST* each =
                    contexte_.donnees->BSEL_D_LitConstante(ligne.CC_CodeConstanteCumulIndi))
                sum += signOf(ligne.CC_Operation) * cumul(each->CT_Operande1, alone);
        }
        for (const F_CST_RUBRIQUE& ligne : contexte_.donnees->rubriquesSommees(constante.CT_Code)) {
            if (const F_RUB* each = contexte_.donnees->rubrique(ligne.CRB_CodeRubrique))
                sum += signOf(ligne.CRB_Operation) * rubrique(*each, ligne.CRB_Element);
        }
        return sum;
    }

private:
    const DemandeCumul& derniere()
    {
        if (!derniere_)
            derniere_ = lastPayslip(contexte_, salarie_, demande_);
        return *derniere_;
    }

    double cumul(int numero, bool alone)
    {
        const bool agreed = !alone && std::ranges::count(cumulsDuContrat, numero) != 0;
        return UTILGA_CumulCumulPeriode(contexte_.fichiers, salarie_, numero,
                                        agreed ? derniere() : demande_);
    }

    double rubrique(const F_RUB& rubrique, int element)
    {
        constexpr std::array rates{int(Element::TauxSalarial), int(Element::TauxPatronal),
                                   int(Element::RapportTB), int(Element::RapportTC)};
        const bool isRate = std::ranges::count(rates, element) != 0;
        return UTILGA_CumulRubriquePeriode(contexte_.fichiers, salarie_, rubrique, element,
                                           isRate ? derniere() : demande_);
    }

    ContexteEvaluation& contexte_;
    const F_SAL& salarie_;
    const DemandeCumul& demande_;
    std::optional<DemandeCumul> derniere_;
};

} // namespace

bool readsPayslip(const F_CST& constante)
{
    DonneesDePaie donnees;
    return std::ranges::any_of(citeesPar(donnees, constante.CT_Code),
                               [](const F_CST* each) { return isCumul(*each) || isSum(*each); });
}

bool carriesTotals(const F_CST& constante)
{
    DonneesDePaie donnees;
    return carriesTotals(donnees, citeesPar(donnees, constante.CT_Code));
}

std::optional<double> valeurSurPeriode(ContexteEvaluation& contexte, const F_SAL& salarie,
                                       const Operand& element, const DemandeCumul& demande)
{
    if (!element.isCode())
        return element.value();
    const Constantes citees = citeesPar(*contexte.donnees, element.code());
    if (carriesTotals(*contexte.donnees, citees)) {
        if (readsHistory(demande) && !countsOpenPayslip(salarie, demande))
            return std::nullopt;
        return CALCCST_CalculUneConstante(contexte, element);
    }
    // By whatever name a cumul is asked for, it is the same sum.
    const bool alone = std::ranges::all_of(citees, [](const F_CST* each) {
        return isCumul(*each) || each->CT_TypeCst == ConstanteValeur;
    });
    // These values stand for the constants in this evaluation alone.
    const QScopedValueRollback evaluees(contexte.evaluees);
    SommesDePeriode sommes(contexte, salarie, demande);
    const DayNumber fin = demande.periode.fin;
    for (const F_CST* each : citees) {
        const Operand* figure =
            fin != 0 ? valeurDatee(*contexte.donnees, *each, {fin, fin}) : nullptr;
        if (figure && !figure->isCode())
            contexte.evaluees.emplace_back(each, figure->value());
        if (const std::optional<double> value = sommes.valeur(*each, alone))
            contexte.evaluees.emplace_back(each, *value);
    }
    return CALCCST_CalculUneConstante(contexte, element);
}

} // namespace ravo

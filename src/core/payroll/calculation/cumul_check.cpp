#include "core/payroll/calculation/cumul_check.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

// Finer than any number of decimals that a company can choose.
constexpr int comparedDecimals = 5;

// The records of one item or cumul, for each of them.
template <typename R, typename Code>
std::map<int, std::vector<R>> historyOf(SalarieEnPaie& salarie, Code R::*code)
{
    const int numero = salarie.salarie->SA_No_Salarie;
    const auto file = salarie.donnees.file<R>();
    SVIDER(file);
    file->SA_No_Salarie = UInt16(numero);
    std::map<int, std::vector<R>> history;
    for (const R& record : recordsOf(file, 1, &R::SA_No_Salarie))
        history[record.*code].push_back(record);
    return history;
}

// Mends copies of the lines, and stores them only when asked to.
class Comparison {
public:
    Comparison(
        SalarieEnPaie& salarie, bool stores,
        std::function<bool(int mode)> concerns = [](int) { return true; })
        : salarie_(salarie), stores_(stores), concerns_(std::move(concerns))
    {
        compareGrossAndNet();
        compareContributions();
        compareCumuls();
    }

    std::vector<EcartDeCumul> gaps;
    bool full = false;

private:
    // What closings and openings should have made of these records.
    template <typename R, typename Value>
    TotauxElement sum(const std::vector<R>& history, Day R::*date, const Value& value,
                      int mode) const
    {
        TotauxElement totals;
        for (const R& record : history)
            totauxDuBulletin(salarie_.donnees, salarie_.fiche, salarie_.salarie->SA_Etat_Paie,
                             record.*date, mode)
                .add(value(record), totals.mois, totals.trimestre, totals.annee);
        return totals;
    }

    void mend(const QString& title, QStringView period, Real& stored, double wanted)
    {
        if (ArrondiDecimales(comparedDecimals, stored - wanted) == 0)
            return;
        gaps.push_back({title + ", " + programText(period), stored, wanted});
        stored = wanted;
    }

    void mend(const QString& title, const TotauxElement& expected, Real& month, Real& quarter,
              Real& year)
    {
        mend(title, u"VCUMOI", month, expected.mois);
        mend(title, u"VCUTRI", quarter, expected.trimestre);
        mend(title, u"VCUANN", year, expected.annee);
    }

    // `change` gets a copy of the line, blank when the employee has none.
    template <typename Line, typename Change>
    void onLine(Class_BulletinRubrique& table, int code, const Change& change)
    {
        const Line* stored = table.LireLigne<Line>(code);
        Line copy = stored ? *stored : Line();
        const std::size_t before = gaps.size();
        change(copy);
        if (!stores_ || gaps.size() == before)
            return;
        Line* line = table.LigneLibre<Line>(code);
        full |= !line;
        if (line) {
            valuesOf(*line) = valuesOf(copy);
            table.MarqueModifiee(*line);
        }
    }

    static decltype(F_BNSSAL::RB_Rub_)& valuesOf(F_BNSSAL& line) { return line.RB_Rub_; }
    static decltype(F_COTSAL::CB_Rub_)& valuesOf(F_COTSAL& line) { return line.CB_Rub_; }
    static decltype(F_CUMSAL::VB_)& valuesOf(F_CUMSAL& line) { return line.VB_; }

    static QString titleOf(const F_RUB& rubrique)
    {
        return QString("%1 %2").arg(int(rubrique.RU_Rubrique)).arg(rubrique.RU_Intitule.text());
    }

    void compareGrossAndNet()
    {
        for (const auto& [code, history] : historyOf(salarie_, &F_HBNS::HB_Rubrique)) {
            const F_RUB* rubrique = salarie_.donnees.rubrique(code);
            if (!rubrique || rubrique->RU_type == RubriqueCotisation ||
                !concerns_(rubrique->RU_Cloture))
                continue;
            const TotauxElement expected = sum(
                history, &F_HBNS::HB_Date, std::mem_fn(&F_HBNS::HB_Montant), rubrique->RU_Cloture);
            onLine<F_BNSSAL>(salarie_.bulletin, code, [&](F_BNSSAL& line) {
                auto& rub = line.RB_Rub_;
                mend(titleOf(*rubrique), expected, rub.Val_Monsal_Mois, rub.Val_Monsal_Trim,
                     rub.Val_Monsal_annee);
            });
        }
    }

    void compareContribution(const F_RUB& rubrique, const std::vector<F_HCOT>& history,
                             F_COTSAL& line)
    {
        const auto column = [&](QStringView name, Element element, auto& totals) {
            const auto value = [=](F_HCOT record) {
                return valeurHistorique(record, element)->get();
            };
            mend(titleOf(rubrique) + ", " + programText(name),
                 sum(history, &F_HCOT::HC_Date, value, rubrique.RU_Cloture), totals.Mois,
                 totals.Trimestre, totals.Annee);
        };
        auto& rub = line.CB_Rub_;
        column(u"VCUBAS", Element::Base, rub.Basecal_);
        column(u"VCUSAL", Element::MontantSalarial, rub.Montantsal_);
        column(u"VCUPAT", Element::MontantPatronal, rub.Montantpar_);
        column(u"VCUPLF", Element::Plafond, rub.Plafond_);
        column(u"VCUPLC", Element::Plancher, rub.Plancher_);
        column(u"VCUTB", Element::RapportTB, rub.RapportTB_);
        column(u"VCUTC", Element::RapportTC, rub.RapportTC_);
        // One total holds the year with the month, from which the regularisation starts.
        const TotauxElement bases = sum(
            history, &F_HCOT::HC_Date, [](const F_HCOT& h) { return h.HC_.ValeurBase.get(); },
            rubrique.RU_Cloture);
        const bool closed = salarie_.salarie->SA_Etat_Paie == EtatPaie::Cloture;
        mend(titleOf(rubrique) + ", " + programText(u"VCUASS"), u"VCUANN", rub.Assiette,
             bases.annee + (closed ? 0 : bases.mois));
    }

    void compareContributions()
    {
        for (const auto& [code, history] : historyOf(salarie_, &F_HCOT::HC_Rubrique)) {
            const F_RUB* rubrique = salarie_.donnees.rubrique(code);
            if (rubrique && rubrique->RU_type == RubriqueCotisation &&
                concerns_(rubrique->RU_Cloture))
                onLine<F_COTSAL>(salarie_.bulletin, code, [&](F_COTSAL& line) {
                    compareContribution(*rubrique, history, line);
                });
        }
    }

    void compareCumuls()
    {
        for (const auto& [numero, history] : historyOf(salarie_, &F_HCUM::HU_Constante)) {
            if (&cumulTable(numero) != &F_CUMSAL::table() ||
                !concerns_(salarie_.modeDuCumul(numero)))
                continue;
            const F_CST* definition = salarie_.donnees.constanteDuCumul(numero);
            const QString title =
                definition ? definition->CT_Intitule.text() : programText(u"VCUCUM").arg(numero);
            const TotauxElement expected =
                sum(history, &F_HCUM::HU_Date, std::mem_fn(&F_HCUM::HU_ValeurCumul),
                    salarie_.modeDuCumul(numero));
            onLine<F_CUMSAL>(salarie_.cumuls, numero, [&](F_CUMSAL& line) {
                TValeursPeriodes& totals = line.VB_.ValeurCum_;
                mend(title, expected, totals.Mois, totals.Trimestre, totals.Annee);
            });
        }
    }

    SalarieEnPaie& salarie_;
    const bool stores_;
    const std::function<bool(int mode)> concerns_;
};

} // namespace

std::vector<EcartDeCumul> VERIFCUM_ChercheEcarts(SalarieEnPaie& salarie)
{
    return Comparison(salarie, false).gaps;
}

bool VERIFCUM_RegulariseSalarie(SalarieEnPaie& salarie)
{
    const Comparison comparison(salarie, true);
    if (!comparison.gaps.empty())
        setBackToCalculate(salarie.fiche);
    return !comparison.full;
}

bool suitSonAncienEmployeur(SalarieEnPaie& salarie, const F_RENSSAL& avant)
{
    const F_RENSSAL& fiche = salarie.fiche;
    if (avant.FP_Etab_.TypeDEntree == fiche.FP_Etab_.TypeDEntree &&
        avant.FP_Societe_.DateDEmbauche == fiche.FP_Societe_.DateDEmbauche &&
        avant.FP_Societe_.DateAnciennete == fiche.FP_Societe_.DateAnciennete)
        return true;
    const std::vector<F_HAFF> bulletins = bulletinsClotures(salarie.donnees, fiche.SA_No_Salarie);
    if (std::ranges::none_of(bulletins, [&](const F_HAFF& bulletin) {
            return isRepris(bulletin) && estChezLEmployeurDAvant(avant, bulletin.HA_Date) !=
                                             estChezLEmployeurDAvant(fiche, bulletin.HA_Date);
        }))
        return true;
    return !Comparison(salarie, true, compteDansLAnnee).full;
}

void recompteTotaux(SalarieEnPaie& salarie, const std::function<bool(int mode)>& concerne)
{
    salarie.pourChaqueTotal([&](const Totaux& totaux, int mode) {
        if (concerne(mode))
            totaux.mois = totaux.trimestre = totaux.annee = 0;
    });
    for (F_COTSAL* ligne : salarie.bulletin.lignes<F_COTSAL>()) {
        const F_RUB* rubrique = salarie.donnees.rubrique(ligne->CB_Numero);
        if (rubrique && concerne(rubrique->RU_Cloture))
            ligne->CB_Rub_.Assiette = ligne->CB_Rub_.AssietteMens = 0;
    }
    const Comparison rebuilt(salarie, true, concerne);
}

} // namespace ravo

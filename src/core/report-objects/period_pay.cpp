#include "core/report-objects/period_pay.h"

#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

constexpr int byPayslip = 2;

constexpr bool isRate(Element element)
{
    return element == Element::TauxSalarial || element == Element::TauxPatronal;
}

template <typename ValueOf>
ValeursRubrique valuesOf(const ValueOf& valueOf)
{
    ValeursRubrique valeurs;
    for (std::size_t element = 0; element < valeurs.values.size(); ++element)
        valeurs.values[element] = valueOf(Element(element));
    return valeurs;
}

template <typename R>
ValeursRubrique storedValues(R& historique)
{
    return valuesOf([&](Element element) {
        const Real* value = valeurHistorique(historique, element);
        return value ? value->get() : 0.0;
    });
}

bool holdsOpenPayslip(const std::vector<F_HAFF>& bulletins)
{
    return !bulletins.empty() && bulletins.back().HA_Date == DateSansFin;
}

// Gives `take` the lines of the closed ones among these payslips, in a single walk.
template <typename R, typename Take>
void walkHistory(const File<R>& file, Day R::*date, Byte R::*type,
                 std::span<const F_HAFF> bulletins, const Take& take)
{
    if (!bulletins.empty() && bulletins.back().HA_Date == DateSansFin)
        bulletins = bulletins.first(bulletins.size() - 1);
    if (bulletins.empty())
        return;
    SVIDER(file);
    file->SA_No_Salarie = bulletins.front().SA_No_Salarie;
    (*file).*date = bulletins.front().HA_Date;
    for (R& line : recordsOf(file, byPayslip, &R::SA_No_Salarie)) {
        if (line.*date > bulletins.back().HA_Date)
            break;
        if (std::ranges::any_of(bulletins, [&](const F_HAFF& bulletin) {
                return bulletin.HA_Date == line.*date && bulletin.HA_TypeDuBulletin == line.*type;
            }))
            take(line);
    }
}

// For the values of the payslip in memory, with no reading of the history.
DemandeCumul ofOpenPayslip(const DemandeCumul& demande)
{
    return {.selecteur = readsHistory(demande) ? SelecteurPeriode::Bulletin : demande.selecteur,
            .complet = demande.complet};
}

// Whether this company paid it, and not the employer who had his contract before.
bool estPayeIci(FileOwner& owner, const F_HAFF& bulletin)
{
    return !isRepris(bulletin) ||
           !LIRE_SAL(owner.files(), bulletin.SA_No_Salarie, LireSal::Fiche) ||
           !estChezLEmployeurDAvant(*owner.files().add<F_RENSSAL>(), bulletin.HA_Date);
}

// Whether he was there before that month and stays after it.
bool goesOn(const std::vector<TPresenceSociete>& stays, const Periode& month)
{
    return std::ranges::any_of(stays, [&](const TPresenceSociete& stay) {
        return stay.DateDEmbauche <= month.debut &&
               (stay.DateDepart == 0 || stay.DateDepart > month.fin);
    });
}

} // namespace

void RubriquesPayees::add(int rubrique, const ValeursRubrique& valeurs)
{
    if (std::ranges::all_of(valeurs.values, [](double value) { return value == 0; }))
        return;
    ++bulletins_[rubrique];
    ValeursRubrique& sums = lignes_[{rubrique, sansBruit(valeurs[Element::TauxSalarial]),
                                     sansBruit(valeurs[Element::TauxPatronal])}];
    sums = valuesOf(
        [&](Element element) { return valeurs[element] + (isRate(element) ? 0 : sums[element]); });
}

int RubriquesPayees::bulletins(int rubrique) const
{
    const auto count = bulletins_.find(rubrique);
    return count == bulletins_.end() ? 0 : count->second;
}

double RubriquesPayees::valeur(int rubrique, int colonne) const
{
    double sum = 0;
    for (auto ligne = lignes_.lower_bound({rubrique, std::numeric_limits<double>::lowest()});
         ligne != lignes_.end() && ligne->first.numero == rubrique; ++ligne) {
        for (const Element element : elementsOfColumn(colonne)) {
            if (element <= Element::BaseCotisation)
                sum = ligne->second[element] + (isRate(element) ? 0 : sum);
        }
    }
    return sum == 0 ? 0 : sansBruit(sum);
}

std::vector<F_HAFF> LecteurDePaie::bulletins(const F_SAL& salarie, const DemandeCumul& demande)
{
    std::vector<F_HAFF> paid;
    F_HAFF open = currentAssignment(salarie);
    open.SA_No_Salarie = salarie.SA_No_Salarie;
    open.HA_Date = DateSansFin;
    if (!readsHistory(demande))
        return {open};

    const auto history = owner_.files().add<F_HAFF>();
    PrepareCleHistoAffectation(*history, salarie.SA_No_Salarie, demande.periode.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(history, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin)
            break;
        // The open payslip is later still.
        if (bulletin.HA_Date > demande.periode.fin)
            return paid;
        if ((!demande.filtre || demande.filtre(salarie, bulletin)) && estPayeIci(owner_, bulletin))
            paid.push_back(bulletin);
    }
    if (countsOpenPayslip(salarie, demande))
        paid.push_back(open);
    return paid;
}

RubriquesPayees LecteurDePaie::rubriques(const F_SAL& salarie, const DemandeCumul& demande)
{
    return itemsOf(salarie, bulletins(salarie, demande), demande);
}

CumulsPayes LecteurDePaie::cumuls(const F_SAL& salarie, const DemandeCumul& demande)
{
    return cumulsOf(salarie, bulletins(salarie, demande), demande);
}

CumulsPayes LecteurDePaie::cumulsAcquis(const F_SAL& salarie, const DemandeCumul& demande)
{
    const std::vector<F_HAFF> paid = bulletins(salarie, demande);
    CumulsPayes sums = cumulsOf(salarie, paid, demande);
    if (paid.empty() || !LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Fiche))
        return sums;
    const F_RENSSAL fiche = *owner_.files().add<F_RENSSAL>();
    const auto monthOf = [&](const F_HAFF& bulletin) {
        const DayNumber fin =
            bulletin.HA_Date == DateSansFin ? fiche.FP_Salaire_.FinPeriodePaie : bulletin.HA_Date;
        return Periode{DonneDebutDeMois(fin), fin};
    };
    const std::vector<TPresenceSociete> stays =
        presencesDe(fiche, {monthOf(paid.front()).debut, monthOf(paid.back()).fin});
    const auto mayEndAStay = [&](const F_HAFF& bulletin) {
        return !goesOn(stays, monthOf(bulletin));
    };
    if (std::ranges::none_of(paid, mayEndAStay))
        return sums;
    constexpr std::array settled{Cumul::BrutConges, Cumul::CongesSupplementaires};
    for (const int cumul : settled)
        sums[cumul] = 0;
    for (const F_HAFF& bulletin : paid) {
        CumulsPayes own = cumulsOf(salarie, {bulletin}, demande);
        for (const int cumul : settled) {
            const double left = sums[cumul] + own[cumul];
            sums[cumul] = mayEndAStay(bulletin) ? std::max(left, 0.0) : left;
        }
    }
    return sums;
}

PaieDuBulletin LecteurDePaie::paie(const F_SAL& salarie, const F_HAFF& bulletin)
{
    const DemandeCumul open{.selecteur = SelecteurPeriode::Bulletin};
    return {bulletin, itemsOf(salarie, {bulletin}, open), cumulsOf(salarie, {bulletin}, open)};
}

RubriquesPayees LecteurDePaie::itemsOf(const F_SAL& salarie, const std::vector<F_HAFF>& paid,
                                       const DemandeCumul& demande)
{
    RubriquesPayees payees;
    walkHistory(owner_.files().add<F_HBNS>(), &F_HBNS::HB_Date, &F_HBNS::HB_TypeDuBulletin, paid,
                [&](F_HBNS& line) { payees.add(line.HB_Rubrique, storedValues(line)); });
    walkHistory(owner_.files().add<F_HCOT>(), &F_HCOT::HC_Date, &F_HCOT::HC_TypeDuBulletin, paid,
                [&](F_HCOT& line) { payees.add(line.HC_Rubrique, storedValues(line)); });
    if (holdsOpenPayslip(paid))
        addOpenPayslip(payees, salarie, demande);
    return payees;
}

void LecteurDePaie::addOpenPayslip(RubriquesPayees& payees, const F_SAL& salarie,
                                   const DemandeCumul& demande)
{
    LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Bulletin);
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(owner_);
    const DemandeCumul open = ofOpenPayslip(demande);
    F_RUB rubrique; // its code and its type are enough to find a line
    const auto add = [&](int code, TypeRubrique type) {
        rubrique.RU_Rubrique = code;
        rubrique.RU_type = type;
        const LigneBulletin ligne(bulletin, rubrique);
        payees.add(code, valuesOf([&](Element element) -> double {
                       if (element == Element::Assiette || !ligne.has(element))
                           return 0;
                       if (readsHistory(demande))
                           return ligne.estActive() ? ligne.valeur(element).get() : 0;
                       return UTILGA_CumulRubriquePeriode(owner_, salarie, rubrique, int(element),
                                                          open);
                   }));
    };
    for (const F_BNSSAL* ligne : bulletin.lignes<F_BNSSAL>())
        add(ligne->RB_Numero, RubriqueBrut);
    for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>())
        add(ligne->CB_Numero, RubriqueCotisation);
}

CumulsPayes LecteurDePaie::cumulsOf(const F_SAL& salarie, const std::vector<F_HAFF>& paid,
                                    const DemandeCumul& demande)
{
    CumulsPayes sums;
    walkHistory(owner_.files().add<F_HCUM>(), &F_HCUM::HU_Date, &F_HCUM::HU_TypeDuBulletin, paid,
                [&](const F_HCUM& line) { sums[line.HU_Constante] += line.HU_ValeurCumul; });
    if (!holdsOpenPayslip(paid))
        return sums;

    LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Cumuls | LireSal::Bulletin);
    oublieLesJoursNonMaintenus(donnees_, Get_PBulletinSalarie(owner_), Get_PCumulSalarie(owner_));
    const DemandeCumul open = ofOpenPayslip(demande);
    for (const F_CUMSAL* cumul : Get_PCumulSalarie(owner_).lignes<F_CUMSAL>())
        sums[cumul->VB_Numero] += UTILGA_CumulCumulPeriode(owner_, salarie, cumul->VB_Numero, open);
    return sums;
}

} // namespace ravo

#include "compared_lives.h"

#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/schedule.h"
#include "core/runtime/calendar.h"

namespace ravo::test {

DayNumber day(int jour, int mois, int annee)
{
    return JourDepuisDate(jour, mois, annee);
}

Geste awayAsPlanned(const char* nature, Periode jours)
{
    return [=](const QString& matricule) { isAbsent(matricule, nature, jours, std::nullopt); };
}

Geste stopped(Periode jours)
{
    return [=](const QString& matricule) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            F_ArretDeTravail arret;
            arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
            arret.NE_CodeNature = "0110";
            arret.ARR_DateDeDebut = jours.debut;
            arret.ARR_DateDeFin = jours.fin;
            return saveArret(contexte, arret, {});
        });
    };
}

Geste leaveGivenBack(Periode jours, double nombre)
{
    return [=](const QString& matricule) { isAbsent(matricule, "0200", jours, -nombre); };
}

void createPlanning(int number, const std::set<int>& daysOff, JoursChomes holidays)
{
    constexpr Int16 start = 9 * 60, end = 16 * 60;
    F_PARFOR_GHR_PSEM model;
    PARFOR_PrepareCleGHRPSEM(model, number);
    auto& week = model.GS_.P_;
    week.Jour_Ferie = holidays;
    week.Jour_Ferme = Chomes;
    for (int day = 0; day < DaysInAWeek; ++day) {
        if (daysOff.contains(day))
            continue;
        week.JoursH_[day] = {start, start, start, start, end, end};
        week.Jours_[day] = heuresDesHoraires(week.JoursH_[day]);
    }
    chomeSelonSesHeures(model);
    const auto models = openFile<F_PARFOR_GHR_PSEM>();
    *models = model;
    EXPECT_TRUE(written(SCREER(models)) && accordePlanningDuModele(model, true));
}

Geste followsAnotherPlanning(const char* code)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = code; });
}

void teamsWorkOnHolidays()
{
    createPlanning(QString(onHolidaysToo).toInt(), {Samedi, Dimanche}, Travailles);
    constantIs("FER_COMPTE", 1);
    constantIs("TX_FERIE", 100);
}

std::vector<F_PRET> loansOf(const QString& matricule)
{
    std::vector<F_PRET> his;
    for (const F_PRET& pret : records(openFile<F_PRET>(), 1)) {
        if (pret.SA_Matricule.text().trimmed() == matricule)
            his.push_back(pret);
    }
    return his;
}

namespace {

constexpr int impot = 8700;
constexpr int congesDuDepart = 520;

} // namespace

Figures figuresOf(const QString& matricule)
{
    FileOwner owner;
    TBaseF& set = owner.files();
    EXPECT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), matricule)));
    const int numero = set.add<F_SAL>()->SA_No_Salarie;
    EXPECT_TRUE(LIRE_SAL(set, numero, LireSal::Tout));

    Figures figures;
    const auto add = [&](const QString& name, double value) { figures[name] += value; };
    for (F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
        if (line.SA_No_Salarie != numero)
            continue;
        for (const auto& [element, name] : {std::pair(Element::BaseCotisation, "base"),
                                            {Element::MontantSalarial, "salarié"},
                                            {Element::MontantPatronal, "employeur"}})
            add(QString("%1 %2").arg(line.HC_Rubrique).arg(name), *valeurHistorique(line, element));
    }
    constexpr std::pair<int, const char*> cumuls[] = {{Cumul::Brut, "brut"},
                                                      {Cumul::NetAPayer, "net"},
                                                      {Cumul::NetImposable, "net imposable"},
                                                      {Cumul::CongesAcquis, "congés acquis"},
                                                      {Cumul::CongesPris, "congés pris"}};
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        for (const auto& [cumul, name] : cumuls) {
            if (line.SA_No_Salarie == numero && line.HU_Constante == cumul &&
                line.HU_Date != DateSansFin) // of the open payslip
                add(name, line.HU_ValeurCumul);
        }
    }
    for (F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.SA_No_Salarie != numero)
            continue;
        if (line.HB_Rubrique == impot)
            add("impôt", *valeurHistorique(line, Element::MontantSalarial));
        if (line.HB_Rubrique == congesDuDepart)
            add("jours de congés payés au départ", *valeurHistorique(line, Element::Nombre));
    }
    const auto& conges = set.add<F_RENSSAL>()->FP_Conges_;
    const auto echeances = openFile<F_AMORTIS>();
    for (const F_PRET& pret : loansOf(matricule))
        add("prêt dû", situationDuPret(pret, echeancesDe(echeances, pret.PR_NoPret)).due);
    add("ancienneté", conges.AncienneteSociete);
    add("congés restants", conges.ResteAPrendre + conges.AcquisEnCours);
    add("brut des congés précédents", conges.CumulsBrutPrecedent);
    const F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(set), Cumul::BrutConges);
    add("brut des congés en cours", brut ? brut->VB_.ValeurCum_.Annee.get() : 0);
    return figures;
}

QStringList differences(const Figures& one, const Figures& other)
{
    constexpr double rounding = 0.25; // each month has its own rate of income tax
    Figures names = one;
    names.insert(other.begin(), other.end());
    QStringList differences;
    for (const auto& [name, unused] : names) {
        const auto valueIn = [&name = name](const Figures& figures) {
            const auto found = figures.find(name);
            return found == figures.end() ? 0 : found->second;
        };
        if (std::abs(valueIn(one) - valueIn(other)) > rounding)
            differences << QString("%1: %2, %3").arg(name).arg(valueIn(one)).arg(valueIn(other));
    }
    return differences;
}

} // namespace ravo::test

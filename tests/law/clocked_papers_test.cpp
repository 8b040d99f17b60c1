// What the certificates of seasonal workers, replacements and extras say is what their clocks and
// their payslips say, whenever a clerk makes them.
#include "law/drawn_people.h"
#include "law/drawn_workers.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/final_settlement.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/documents/work_certificate.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "features/dadsu/rules/annual_company.h"
#include "features/das/rules/das_preparation.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

namespace ravo::law {
namespace {

using test::ClockedLine;
using test::Geste;
using test::Recit;

constexpr int afterAll = monthsOfWork + 2;

// --- Papers as they were made

struct Line {
    double gross = 0, hours = 0, days = 0, restored = 0;
};
struct Paper {
    enum Kind { Illness, Accident, Leaver } kind;
    QString when;
    DayNumber lastDay = 0;
    DayNumber back = 0; // after a stoppage
    Periode days = {};  // of the pay, or by the work certificate
    std::map<int, Line> months = {};
    bool isReached = false;      // the hours that the allowances ask for
    double gross = 0, again = 0; // the same once the paper that was kept is worked out again
    double net = 0;              // by the receipt
};
std::map<QString, std::vector<Paper>> papers; // by matricule
const QString early = "before the payslip", usual = "with the payslip", late = "later";

Paper read(const AttestationMaladie& paper)
{
    const auto& zones = paper.image.FM_;
    Paper made{.kind = Paper::Illness,
               .lastDay = zones.AM_DernierJour,
               .back = zones.AM_JourReprise,
               .days = {zones.AM_Debut, zones.AM_Fin},
               .isReached = (zones.AM_CasGeneral ? zones.AM_Plus200H : zones.AM_Plus800H) != 0};
    for (const auto& line : zones.AM_) {
        made.gross += line.MontantSoumis;
        if (line.PeriodeDebut != 0)
            made.months[monthOf(line.PeriodeFin)] = {line.MontantSoumis, line.NbHReelles, 0,
                                                     line.SalBrutRetabli};
    }
    return made;
}

Paper read(const AttestationAccident& paper)
{
    const auto& zones = paper.image.AAT_;
    const auto& line = zones.AAT_TabSalRef_[0];
    return {.kind = Paper::Accident,
            .lastDay = zones.AAT_DernierJourTravaille,
            .back = zones.AAT_DateRepriseTravail,
            .days = {zones.AAT_Debut, zones.AAT_Fin},
            .gross = line.MtBrut + line.IndPrGrat + line.AvPourb};
}

Paper read(const AttestationChomage& paper)
{
    const auto& zones = paper.image.FA_;
    Paper made{.kind = Paper::Leaver,
               .lastDay = zones.DernierJour,
               .gross = zones.SalairesBruts + zones.Indem_CongesPayes + zones.Total_IndemRupture};
    for (const auto& line : zones.Sal_12mois_) {
        made.gross += line.SalaireBrut;
        if (line.PeriodeDebut != 0)
            made.months[monthOf(line.PeriodeFin)] = {line.SalaireBrut, line.NbHeuresTrav,
                                                     line.NbJours};
    }
    if (zones.DernierMois_.Debut != 0)
        made.months[monthOf(zones.DernierJour)] = {zones.SalairesBruts, zones.DernierMois_.NbHTrav,
                                                   -1};
    return made;
}

// The first one is kept. Later its user works it out again.
template <typename Certificate>
Paper make(DossierSalarie& dossier, const QString& when, DayNumber last = 0)
{
    Certificate paper(dossier);
    paper.propose();
    if constexpr (std::is_same_v<Certificate, AttestationChomage>) {
        if (last != 0)
            paper.image.FA_.DernierJour = last;
    }
    paper.compute(true);
    Paper made = read(paper);
    made.when = when;
    made.again = made.gross;
    if (when == usual) {
        EXPECT_TRUE(paper.save());
    } else if (Certificate kept(dossier); when == late && kept.load()) {
        const DayNumber itsLast = read(kept).lastDay;
        kept.compute(false);
        if (itsLast == made.lastDay)
            made.again = read(kept).gross;
    }
    return made;
}

Geste keeps(const std::function<Paper(DossierSalarie&)>& makes)
{
    return [=](const QString& matricule) {
        const auto salaries = openFile<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
        DossierSalarie dossier(*salaries);
        papers[matricule].push_back(makes(dossier));
    };
}

Geste certifiesHisStoppage(const QString& when, bool isAccident)
{
    return keeps([=](DossierSalarie& dossier) {
        return isAccident ? make<AttestationAccident>(dossier, when)
                          : make<AttestationMaladie>(dossier, when);
    });
}

Geste makesLeaverPapers(const QString& when, DayNumber last = 0)
{
    return keeps([=](DossierSalarie& dossier) {
        Paper made = make<AttestationChomage>(dossier, when, last);
        SoldeDeToutCompte receipt(dossier);
        receipt.propose();
        CertificatDeTravail work(dossier);
        if (last != 0)
            receipt.image.SC_.SC_DernierJour = work.auPlusTard = last;
        receipt.compute(true);
        work.compute(true);
        made.net = receipt.image.SC_.NetAPayer;
        made.days = {work.image.entree, work.image.sortie};
        return made;
    });
}

// Whatever comes after his last payslip has one of its own.
void opensAPayslip(const Worker& his, int month, Recit& recit)
{
    if (std::ranges::none_of(his.stays, [=](const Stay& each) {
            return monthOf(each.days.debut) <= month && month <= monthOf(each.days.fin);
        }))
        recit.push_back({month, test::furtherPayslip(true)});
}

Recit telling(const Worker& his)
{
    Recit recit;
    const char* const natures[] = {"SAISON", "CDD", "USAGE"};
    const char* const nature = natures[int(his.kind)];
    const DayNumber stopped = his.stoppage.debut;
    const auto clocks = [&](int month, DayNumber after, DayNumber until) {
        std::vector<ClockedLine> lines;
        std::ranges::copy_if(his.shifts, std::back_inserter(lines), [=](const auto& shift) {
            return monthOf(shift.day) == month && shift.day > after && shift.day <= until &&
                   shift.day != his.forgotten;
        });
        if (!lines.empty())
            recit.push_back({month, test::clocked(lines)});
    };
    for (std::size_t rank = 0; rank < his.stays.size(); ++rank) {
        const auto& [days, firstTerm] = his.stays[rank];
        const auto [first, last] = days;
        const int start = monthOf(first);
        recit.push_back({start, rank == 0 ? test::hired(first) : test::hireDateIs(first)});
        recit.push_back(
            {start, test::edited([=, price = his.price, hours = his.hours,
                                  term = firstTerm ? firstTerm : last](SaisieSalarie& saisie) {
                 saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                 saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
                 saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
                 saisie.proposeExercice(saisie.valeurs.salaire.HoraireBase);
                 saisie.fiche.FP_GHR_CodePAM = "";
                 saisie.fiche.FP_Contrat_.Nature =
                     codeDeTableComplet(TypeTable::NatureContrat, nature);
                 saisie.fiche.FP_Contrat_.DateFint = term;
             })});
        for (int month = start; month <= monthOf(last); ++month) {
            if (firstTerm && month == monthOf(firstTerm))
                recit.push_back({month, test::edited([=](SaisieSalarie& saisie) {
                                     saisie.fiche.FP_Contrat_.DateFint = last;
                                 })});
            if (stopped != 0 && month == monthOf(stopped) && contient(days, stopped)) {
                clocks(month, 0, addDays(stopped, -1));
                const int told = month + his.isStoppedLate;
                opensAPayslip(his, told, recit);
                recit.push_back({told, [=, &his](const QString& him) {
                                     test::isAbsent(him, his.isAccident ? "0120" : "0110",
                                                    his.stoppage, {});
                                 }});
                if (!his.isStoppedLate) {
                    recit.push_back({month, certifiesHisStoppage(early, his.isAccident)});
                    recit.push_back(
                        {month, certifiesHisStoppage(usual, his.isAccident), test::apresLeCalcul});
                }
                clocks(month, his.stoppage.fin, last);
                recit.push_back({month + 1, certifiesHisStoppage(late, his.isAccident)});
            } else {
                clocks(month, 0, last);
            }
        }
        recit.push_back({monthOf(last), test::leavesOn(last, "FIN")});
        recit.push_back({monthOf(last), makesLeaverPapers(usual), test::apresLeCalcul});
        if (contient(days, his.forgotten)) {
            const int told = monthOf(his.forgotten) + 1;
            opensAPayslip(his, told, recit);
            const auto shift = std::ranges::find(his.shifts, his.forgotten, &ClockedLine::day);
            recit.push_back({told, test::clocked({*shift})});
        }
        recit.push_back({afterAll, makesLeaverPapers(late, last)});
    }
    return recit;
}

// --- What they have to say

// By what differs.
using Differences = std::map<std::string, QStringList>;

class Reader {
public:
    Reader(const Worker& his, const QString& him, Differences& differences)
        : his_(his), him_(him), differences_(differences)
    {
        for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
            const bool isHis = line.SA_Matricule.text().trimmed() == him;
            if (isHis && line.HU_Constante == Cumul::Brut)
                gross_[monthOf(line.HU_Date)] += line.HU_ValeurCumul;
            if (isHis && line.HU_Constante == Cumul::NetAPayer)
                net_[monthOf(line.HU_Date)] += line.HU_ValeurCumul;
        }
        constexpr int leaveOfALeaver = 520;
        for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
            if (line.SA_Matricule.text().trimmed() == him && line.HB_Rubrique == leaveOfALeaver)
                ends_[monthOf(line.HB_Date)] += line.HB_Montant;
        }
        for (const ClockedLine& shift : his.shifts) {
            hours_[monthOf(shift.day)] += hoursOf(shift);
            ++days_[monthOf(shift.day)];
        }
        // A public holiday off may have some hours, and so has the day of an accident.
        for (const DayNumber day : joursFeries(2026))
            ++others_[monthOf(day)];
        if (his.isAccident && his.stoppage.debut != 0)
            ++others_[monthOf(his.stoppage.debut)];
    }

    void read()
    {
        for (const Paper& paper : papers[him_]) {
            paper_ = &paper;
            compare("worked out again", paper.again, paper.gross);
            if (paper.kind == Paper::Leaver)
                readLeaver();
            else if (his_.forgotten == 0)
                readStoppage();
        }
    }

private:
    static constexpr double longest = 12, cent = 0.015;

    void say(const char* what, const QString& said, const QString& fact)
    {
        const char* const kinds[] = {"illness: ", "accident: ", "leaver: "};
        differences_[kinds[paper_->kind] + std::string(what)]
            << QString("%1, not %2, %3: %4").arg(said, fact, paper_->when, textOf(his_));
    }
    void compare(const char* what, double said, double least, double more = 0)
    {
        if (said < least - cent || said > least + more + cent)
            say(what, QString::number(said, 'f', 2), QString::number(least, 'f', 2));
    }
    void compare(const char* what, DayNumber said, DayNumber fact)
    {
        if (said != fact)
            say(what, FormateDate(said), FormateDate(fact));
    }
    bool begins(int month) const
    {
        return std::ranges::any_of(
            his_.stays, [=](const Stay& each) { return monthOf(each.days.debut) == month; });
    }

    void readStoppage()
    {
        const auto& [start, end] = his_.stoppage;
        const int month = monthOf(start);
        DayNumber last = 0, back = 0;
        for (const ClockedLine& shift : his_.shifts) {
            last = shift.day < start ? shift.day : last;
            back = back == 0 && shift.day > end && monthOf(shift.day) == month ? shift.day : back;
        }
        compare("last day", paper_->lastDay, last);
        if (paper_->when == late && back != 0)
            compare("return", paper_->back, back);
        if (paper_->kind == Paper::Illness)
            return readReference(month);
        double paid = 0;
        for (int each = std::max(1, monthOf(paper_->days.debut)); each <= monthOf(paper_->days.fin);
             ++each)
            paid += gross_[each] - ends_[each];
        if (!begins(month)) // else it has the pay of a whole month
            compare("gross", paper_->gross, paid);
    }
    void readReference(int month)
    {
        constexpr int reference = 3;
        constexpr double asked = 150;
        double recent = 0;
        for (int each = std::max(1, month - reference); each < month; ++each) {
            recent += hours_[each];
            const auto found = paper_->months.find(each);
            const Line line = found != paper_->months.end() ? found->second : Line();
            compare("gross", line.gross, gross_[each]);
            compare("hours", line.hours, hours_[each], longest * others_[each]);
            if (!begins(each))
                compare("restored", line.restored, line.gross);
        }
        // Who has just come has his first days.
        const auto firstDays = paper_->months.find(month);
        if (firstDays != paper_->months.end()) {
            double hours = 0;
            for (const ClockedLine& shift : his_.shifts) {
                if (monthOf(shift.day) == month && shift.day < his_.stoppage.debut)
                    hours += hoursOf(shift);
            }
            compare("hours", firstDays->second.hours, hours, longest * others_[month]);
            compare("gross", firstDays->second.gross, firstDays->second.hours * his_.price);
        }
        if (recent >= asked && !paper_->isReached)
            say("hours not reached", "fewer", QString::number(recent));
    }

    void readLeaver()
    {
        const auto stay = std::ranges::find_if(
            his_.stays, [&](const Stay& each) { return contient(each.days, paper_->lastDay); });
        if (stay == his_.stays.end())
            return say("no stay", FormateDate(paper_->lastDay), {});
        const Periode& days = stay->days;
        compare("first day", paper_->days.debut, days.debut);
        compare("last day", paper_->days.fin, days.fin);
        if (his_.forgotten != 0 || his_.isStoppedLate)
            return readTotals(days);
        double all = 0;
        for (int each = monthOf(days.debut); each <= monthOf(days.fin); ++each) {
            all += gross_[each];
            if (each > monthOf(paper_->lastDay))
                continue;
            const auto found = paper_->months.find(each);
            const Line line = found != paper_->months.end() ? found->second : Line();
            compare("hours", line.hours, hours_[each], longest * others_[each]);
            if (line.days >= 0)
                compare("days", line.days, days_[each], others_[each]);
            if (each < monthOf(days.fin))
                compare("gross", line.gross, gross_[each]);
        }
        compare("all gross", paper_->gross, all);
        compare("net", paper_->net, net_[monthOf(days.fin)]);
    }
    // What was learnt late may be on the line of its month, or of the one that paid it.
    void readTotals(Periode stay)
    {
        const int after = monthOf(stay.fin) + 1;
        const bool isAlone = std::ranges::none_of(his_.stays, [=](const Stay& each) {
            return monthOf(each.days.debut) == after ||
                   monthOf(each.days.fin) + 1 == monthOf(stay.debut);
        });
        if (paper_->when != late || !isAlone)
            return;
        double gross = 0, hours = 0, more = 0, said = 0;
        for (int each = monthOf(stay.debut); each <= after; ++each) {
            gross += gross_[each];
            hours += hours_[each];
            more += longest * others_[each];
        }
        for (const auto& [month, line] : paper_->months)
            said += line.hours;
        compare("hours learnt late", said, hours, more);
        compare("gross learnt late", paper_->gross, gross);
    }

    const Worker& his_;
    const QString him_;
    Differences& differences_;
    const Paper* paper_ = nullptr;
    std::map<int, double> gross_, ends_, net_, hours_;
    std::map<int, int> days_, others_;
};

// Its user was told so.
bool hasHoursOfHisContract(const test::Employe& employee)
{
    return employee.remarques.join(' ').contains("personne n'a tapé ses heures");
}

struct Declared {
    double gross = 0, taxable = 0, hours = 0;
};

// The declarations of a year, against the payslips that it paid.
void compareDeclarations(const std::vector<Worker>& workers,
                         const std::vector<test::Employe>& employees, Differences& differences)
{
    std::map<QString, Declared> payslips, das, dadsu;
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        Declared& his = payslips[line.SA_Matricule.text().trimmed()];
        if (DateDepuisJour(line.HU_Date).annee != 2026)
            continue;
        his.gross += line.HU_Constante == Cumul::Brut ? line.HU_ValeurCumul.get() : 0;
        his.taxable += line.HU_Constante == Cumul::NetImposable ? line.HU_ValeurCumul.get() : 0;
    }
    const BaseDADSU base{GSOC_CheminBase()};
    EXPECT_EQ(Generateur(test::yearToDeclare(), base).generate(), 0);
    for (const F_TDU_PERIODE& period : records(base.fichier<F_TDU_PERIODE>(), 1)) {
        Declared& his = dadsu[period.Matricule.text().trimmed()];
        his.gross += period.BaseBrute;
        his.taxable += period.NetImposable;
        his.hours += period.HeuresPayees;
    }
    EXPECT_EQ(DAS_X2_PrepareDeclaration({.anneesAvant = 1}).issue, BilanDAS::Preparee);
    for (const F_DAS& declared : records(openFile<F_DAS>(), 1))
        das[declared.SA_Matricule.text().trimmed()] = {
            declared.DS_Assiette, declared.DS_RevenusDActivite, declared.DS_HeureSalarie};
    for (std::size_t rank = 0; rank < workers.size(); ++rank) {
        const QString& him = employees[rank].matricule;
        double hours = 0;
        for (const ClockedLine& shift : workers[rank].shifts)
            hours += hoursOf(shift);
        for (const Declared& told : {das[him], dadsu[him]}) {
            constexpr double ofWholeEuros = 5, ofHolidays = 30; // in some periods
            if (std::abs(told.gross - payslips[him].gross) > ofWholeEuros ||
                std::abs(told.taxable - payslips[him].taxable) > ofWholeEuros ||
                (!hasHoursOfHisContract(employees[rank]) &&
                 (told.hours < hours - ofWholeEuros || told.hours > hours + ofHolidays)))
                differences["declared"] << QString("%1 for %2, taxable %3 for %4, %5 h for %6: %7")
                                               .arg(told.gross)
                                               .arg(payslips[him].gross)
                                               .arg(told.taxable)
                                               .arg(payslips[him].taxable)
                                               .arg(told.hours)
                                               .arg(hours)
                                               .arg(textOf(workers[rank]));
        }
    }
}

TEST(ClockedPapers, SayWhatClocksAndPayslipsSay)
{
    constexpr int usual = 30, wholeYear = 13;
    std::vector<Worker> workers = drawPeople(drawWorker, usual);
    for (const int differedOnce : {1031, 1059, 1146, 1244})
        workers.push_back(drawWorker(differedOnce));
    std::vector<Recit> tellings;
    std::ranges::transform(workers, std::back_inserter(tellings), telling);
    std::vector<test::Employe> employees = employeesOf(tellings);
    test::ToldLives company;
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    company.play(employees, wholeYear);

    Differences differences;
    compareDeclarations(workers, employees, differences);
    for (std::size_t rank = 0; rank < workers.size(); ++rank) {
        if (!hasHoursOfHisContract(employees[rank]))
            Reader(workers[rank], employees[rank].matricule, differences).read();
    }
    for (const auto& [what, lines] : differences)
        ADD_FAILURE() << what << '\n' << lines.join('\n').toStdString();
}

} // namespace
} // namespace ravo::law

// Leave that is told as it was planned, then put right once its month is closed, is paid as if the
// truth had been told in time. RAVO_SEED draws other leave, and RAVO_LIVES more of it.
#include "compared_lives.h"

#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "law/dice.h"

namespace ravo::test {
namespace {

constexpr const char* leave = "0200";

class DrawnLeave {
public:
    explicit DrawnLeave(law::Dice& dice)
        : dice_(dice), month_(dice.percent(30) ? dice.between(2, 3) : dice.between(6, 10)),
          told_(std::min(lastToldMonth, month_ + dice.between(1, 2))),
          first_(DonneLundiDeLaSemaine(addDays(day(1, month_), 6))), weeks_(dice.between(1, 3))
    {
        inTime.push_back({1, hired(day(1, 1))});
        text = QString("%1 weeks from %2, put right in %3")
                   .arg(weeks_)
                   .arg(FormateDate(first_))
                   .arg(told_);
        drawHisYear();
        late = inTime;
        tell(late, month_, awayAsPlanned(leave, planned()));
        drawTheTruth();
        if (dice_.percent(40))
            leaves(addDays(DonneFinDeMois(day(1, told_ + dice_.between(0, 1))),
                           -dice_.between(0, 1) * 10));
        for (Recit* recit : {&inTime, &late})
            std::ranges::stable_sort(*recit, {}, &Recit::value_type::mois);
    }

    QString text;
    Recit inTime, late;

private:
    // In one leave year, whose tenth is known, and one year of contributions.
    static constexpr int lastToldMonth = 12;

    static void tell(Recit& recit, int month, const Geste& geste)
    {
        recit.push_back({month, geste});
    }
    Periode planned() const { return weeksFrom(first_, weeks_); }
    static Periode weeksFrom(DayNumber monday, int weeks)
    {
        return {monday, addDays(monday, weeks * DaysInAWeek - 2)};
    }

    // Who works on public holidays has days enough, as those that are taken ahead have the tenth of
    // a year whose premiums are corrected too.
    void drawHisYear()
    {
        isOnHolidays_ = dice_.percent(60);
        const double left = isOnHolidays_ ? 27 : dice_.between(0, 3) * 9;
        text += QString(", %1 days left").arg(left);
        tell(inTime, 1,
             edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.ResteAPrendre = left; }));
        if (dice_.percent(15)) {
            text += ", paid by the hour";
            tell(inTime, 1, edited([](SaisieSalarie& saisie) {
                     saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                     saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(15, Operand::Entered);
                 }));
        }
        if (isOnHolidays_) {
            tell(inTime, 1, followsAnotherPlanning(onHolidaysToo));
            text += ", works on holidays";
        } else if (dice_.percent(50)) {
            constexpr int start = 8 * 60, end = 12 * 60;
            text += ", overtime before";
            for (int month = std::max(1, month_ - 3); month < month_; ++month) {
                const DayNumber saturday = addDays(DonneLundiDeLaSemaine(day(15, month)), 5);
                tell(inTime, month, clocked({{saturday, start, end}}));
            }
        }
    }

    void drawTheTruth()
    {
        switch (dice_.between(1, 5)) {
        case 1:
            return comesBackEarlier();
        case 2:
            return comesBackLater();
        case 3:
            return takesOtherWeeks();
        case 4:
            return isIll();
        default:
            text += ", never taken";
            givesBack(planned());
        }
    }

    void comesBackEarlier()
    {
        const int days = dice_.between(0, weeks_ - 1) * DaysInAWeek + 2;
        const DayNumber back = addDays(first_, days);
        text += ", back on " + FormateDate(back);
        tell(inTime, month_, awayAsPlanned(leave, {first_, addDays(back, -1)}));
        givesBack({back, planned().fin});
    }

    void comesBackLater()
    {
        const Periode more = weeksFrom(addDays(first_, weeks_ * DaysInAWeek), 1);
        text += ", a week longer";
        tell(inTime, month_, awayAsPlanned(leave, {first_, more.fin}));
        tell(late, told_, awayAsPlanned(leave, more));
    }

    void takesOtherWeeks()
    {
        const Periode moved = weeksFrom(addDays(first_, weeks_ * DaysInAWeek), weeks_);
        text += ", moved to the weeks after";
        tell(inTime, month_, awayAsPlanned(leave, moved));
        givesBack(planned());
        tell(late, told_, awayAsPlanned(leave, moved));
    }

    void isIll()
    {
        const DayNumber since = addDays(first_, dice_.between(0, 3));
        const Periode jours{since, addDays(since, dice_.between(1, weeks_ * DaysInAWeek - 4))};
        text += ", ill from " + FormateDate(jours.debut) + " to " + FormateDate(jours.fin);
        tell(inTime, month_, awayAsPlanned(leave, planned()));
        tell(inTime, month_, stopped(jours));
        tell(late, told_, stopped(jours));
    }

    void leaves(DayNumber end)
    {
        text += ", leaves on " + FormateDate(end);
        for (Recit* recit : {&inTime, &late})
            tell(*recit, DateDepuisJour(end).mois, leavesOn(end));
    }

    void givesBack(Periode jours)
    {
        const std::vector<DayNumber> holidays = joursFeries(2026);
        const auto counts = [&](DayNumber date) {
            return JourDeLaSemaine(date) != Dimanche &&
                   (isOnHolidays_ || !std::ranges::count(holidays, date));
        };
        tell(late, told_,
             leaveGivenBack(jours, double(std::ranges::count_if(joursDe(jours), counts))));
    }

    law::Dice& dice_;
    const int month_, told_;
    const DayNumber first_;
    const int weeks_;
    bool isOnHolidays_ = false;
};

TEST(DrawnLeaves, ArePaidAsToldInTimeOnceTheyArePutRight)
{
    constexpr int few = 40;
    law::Dice dice(qEnvironmentVariableIntValue("RAVO_SEED"));
    std::vector<DrawnLeave> leaves;
    for (int rank = 0; rank < std::max(few, qEnvironmentVariableIntValue("RAVO_LIVES")); ++rank)
        leaves.emplace_back(dice);
    std::vector<Employe> employes;
    for (const DrawnLeave& drawn : leaves) {
        for (const Recit* recit : {&drawn.inTime, &drawn.late})
            employes.push_back(
                {QString::number(employes.size() + 1).rightJustified(4, '0'), *recit});
    }
    ToldLives company;
    forgetDatesOfRates();
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // it has the public holidays
    teamsWorkOnHolidays();
    company.play(employes);
    for (std::size_t rank = 0; rank < leaves.size(); ++rank) {
        const QStringList unlike = differences(figuresOf(employes[2 * rank].matricule),
                                               figuresOf(employes[2 * rank + 1].matricule));
        EXPECT_TRUE(unlike.isEmpty()) << leaves[rank].text.toStdString() << '\n'
                                      << unlike.join('\n').toStdString();
    }
}

} // namespace
} // namespace ravo::test

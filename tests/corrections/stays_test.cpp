// Whoever leaves and comes back is declared for the days of his stays, each with what its payslips
// paid. The stays are drawn, with a taste for single days and the ends of months, and so is the way
// in which the user learns of their ends.
#include "corrected_company.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/payslips/payslip_content.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/runtime/calendar.h"
#include "features/dadsu/rules/annual_company.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "features/das/rules/das_preparation.h"
#include "support/payroll/told_lives.h"

#include <gmock/gmock.h>

#include <random>

namespace ravo::test {
namespace {

const DayNumber yearEnd = JourDepuisDate(31, 12, 2026);

int monthOf(DayNumber date)
{
    const CalendarDate day = DateDepuisJour(date);
    return day.mois + 12 * (day.annee - 2026);
}

class Drawing {
public:
    explicit Drawing(unsigned seed) : random_(seed) {}

    int upTo(int limit) { return int(random_() % unsigned(limit)); }

    // An open stay has no end.
    std::vector<Periode> stays()
    {
        std::vector<Periode> drawn;
        DayNumber start = JourDepuisDate(1, 1, 2026);
        const int count = 1 + upTo(3);
        while (int(drawn.size()) < count && start <= yearEnd) {
            start = dayFrom(start);
            DayNumber end = upTo(3) == 0 ? start : dayFrom(start);
            if (start > yearEnd)
                break;
            if (end > yearEnd)
                end = 0;
            drawn.push_back({start, end});
            if (end == 0)
                break;
            start = addDays(end, 1);
        }
        if (drawn.empty())
            drawn.push_back({yearEnd, yearEnd});
        if (drawn.back().fin != 0 && upTo(3) == 0) // once the declared year is over
            drawn.push_back({JourDepuisDate(12, 1 + upTo(2), 2027), 0});
        return drawn;
    }

    // What the user does, and how it is named in a failure.
    Recit story(const std::vector<Periode>& stays, QStringList& told)
    {
        Recit recit;
        const auto tell = [&](DayNumber date, const QString& what, Geste geste) {
            recit.push_back({monthOf(date), std::move(geste)});
            told << QString("%1: %2").arg(monthOf(date)).arg(what);
        };
        const auto leaves = [&](DayNumber when, DayNumber date) {
            tell(when, "leaves on " + (date ? FormateDate(date) : QString("no day")),
                 leavesOn(date, "FIN"));
        };
        for (std::size_t i = 0; i < stays.size(); ++i) {
            const auto [start, end] = stays[i];
            tell(start, "comes on " + FormateDate(start),
                 i == 0 ? hired(start) : hireDateIs(start));
            const int way = upTo(7);
            if (way == 1 && end != 0) {
                leaves(start, end);
            } else if (way == 2) { // put forward
                leaves(start, addDays(end == 0 ? start : end, 1 + upTo(40)));
                leaves(end == 0 ? start : end, end);
            } else if (way == 3 && end != 0) { // put off
                const DayNumber first = start + upTo(end - start + 1);
                leaves(start, first);
                leaves(first, end);
            } else if (way == 4 && monthOf(end) > monthOf(start)) { // once its payslip is closed
                const DayNumber first =
                    std::min(DonneFinDeMois(start), DayNumber(start + upTo(31)));
                const DayNumber next = addDays(DonneFinDeMois(start), 1);
                leaves(start, first);
                leaves(next, end);
                if (addDays(first, 1) < next)
                    tell(next, "is paid what is missing", [=](const QString& him) {
                        periodIs({addDays(first, 1), addDays(next, -1)})(him);
                        closesAloneOn(him, 0);
                    });
            } else if (way == 5) { // given up
                leaves(start, addDays(start, upTo(60)));
                leaves(start, 0);
                if (end != 0)
                    leaves(end, end);
            } else if (end != 0) {
                leaves(end, end);
            }
            if (end != 0 && i + 1 < stays.size() && monthOf(stays[i + 1].debut) == monthOf(end))
                tell(end, "is paid", [](const QString& him) { closesAloneOn(him, 0); });
        }
        return recit;
    }

private:
    DayNumber dayFrom(DayNumber start)
    {
        const DayNumber day = addDays(start, upTo(120));
        switch (upTo(5)) {
        case 0:
            return DonneFinDeMois(day);
        case 1:
            return std::max(start, DonneDebutDeMois(day));
        case 2:
            return upTo(2) == 0 ? yearEnd : day;
        default:
            return day;
        }
    }

    std::mt19937 random_;
};

struct Declared {
    DayNumber debut;
    DayNumber fin;
    double gross;

    std::string text() const
    {
        return QString("%1-%2: %3")
            .arg(FormateDate(debut), FormateDate(fin))
            .arg(std::round(gross))
            .toStdString();
    }
};

std::vector<std::string> textsOf(const std::vector<Declared>& periods)
{
    std::vector<std::string> texts;
    for (const Declared& each : periods)
        texts.push_back(each.text());
    return texts;
}

// What the payslips of each stay paid.
std::vector<Declared> paidFor(const std::vector<Periode>& stays, const QString& matricule)
{
    std::vector<Declared> paid;
    for (const Periode& stay : stays) {
        if (stay.debut <= yearEnd)
            paid.push_back({stay.debut, stay.fin == 0 ? yearEnd : stay.fin, 0});
    }
    std::map<std::pair<DayNumber, int>, DayNumber> starts;
    for (const F_HAFF& each : records(openFile<F_HAFF>(), 1)) {
        if (each.SA_Matricule == matricule)
            starts[{each.HA_Date, each.HA_TypeDuBulletin}] = each.HA_DebutPaiement;
    }
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1)) {
        if (each.SA_Matricule != matricule || each.HU_Constante != Cumul::Brut ||
            each.HU_Date > yearEnd)
            continue;
        const DayNumber start = starts[{each.HU_Date, each.HU_TypeDuBulletin}];
        const auto stay = std::ranges::find_if(
            paid, [=](const Declared& one) { return start >= one.debut && start <= one.fin; });
        EXPECT_NE(stay, paid.end()) << FormateDate(start).toStdString();
        if (stay != paid.end())
            stay->gross += each.HU_ValeurCumul;
    }
    return paid;
}

// The annual declaration on paper has room for two stays: the later ones make one.
std::vector<Periode> twoAtMost(const std::vector<Declared>& stays)
{
    std::vector<Periode> kept{{stays.front().debut, stays.front().fin}};
    if (stays.size() > 1)
        kept.push_back({stays[1].debut, stays.back().fin});
    return kept;
}

std::vector<Periode> staysOfTheDas(const QString& matricule)
{
    const auto fiches = openFile<F_RENSSAL>();
    for (const F_RENSSAL& fiche : records(fiches, 1)) {
        if (fiche.SA_Matricule != matricule)
            continue;
        const PresenceDAS stays = DAS_X2_Presence(fiche, periodOfMonths(1, 2026, 12));
        std::vector<Periode> told{stays.premiere};
        if (stays.seconde.debut != 0)
            told.push_back(stays.seconde);
        return told;
    }
    return {};
}

F_RENSSAL recordOf(const QString& matricule)
{
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.SA_Matricule == matricule)
            return fiche;
    }
    return {};
}

// The declaration of the training expenses, made in 2027: whoever left since, or came back, counts
// for the days of 2026.
void expectTrainingDeclaration(const std::vector<std::vector<Periode>>& stays, double gross)
{
    TForm2483 form;
    ASSERT_TRUE(form.Calcule(
        periodOfMonths(1, 2026, 12), [](const F_FORMATION&) { return true; }, [] { return true; }));
    double average = 0;
    int atTheEnd = 0;
    for (const Periode& stay : stays | std::views::join) {
        const DayNumber end = stay.fin == 0 ? yearEnd : std::min(stay.fin, yearEnd);
        if (stay.debut <= yearEnd)
            average += daysBetween(stay.debut, end) / 364.0;
        atTheEnd += stay.debut <= yearEnd && (stay.fin == 0 || stay.fin > yearEnd);
    }
    EXPECT_EQ(form.fiche.CER_NbSalariesMensuelMoyen, std::round(average));
    EXPECT_EQ(form.derivees.hommes + form.derivees.femmes, atTheEnd);
    constexpr double roundings = 2;
    EXPECT_NEAR(form.fiche.CER_MontantDesSalarairesVerses, gross, roundings);
}

TEST(DrawnStays, AreDeclaredDayByDayWithTheirPay)
{
    constexpr unsigned people = 60;
    std::vector<std::vector<Periode>> stays;
    std::vector<Recit> stories;
    std::vector<QStringList> told(people);
    for (unsigned one = 0; one < people; ++one) {
        Drawing drawing(one);
        stays.push_back(drawing.stays());
        stories.push_back(drawing.story(stays.back(), told[one]));
    }
    std::vector<Employe> employes;
    for (unsigned one = 0; one < people; ++one)
        employes.push_back({QString::number(one + 1).rightJustified(4, '0'), stories[one]});
    ToldLives company;
    company.play(employes);

    const BaseDADSU das{GSOC_CheminBase()};
    ASSERT_EQ(Generateur(yearToDeclare(), das).generate(), 0);
    double gross = 0;
    std::map<QString, std::vector<Declared>> declared;
    for (const F_TDU_PERIODE& each : records(das.fichier<F_TDU_PERIODE>(), 1))
        declared[each.Matricule].push_back({each.Debut, each.Fin, each.BaseBrute});
    for (unsigned one = 0; one < people; ++one) {
        const QString& matricule = employes[one].matricule;
        auto& his = declared[matricule];
        std::ranges::sort(his, {}, &Declared::debut);
        EXPECT_EQ(textsOf(his), textsOf(paidFor(stays[one], matricule)))
            << matricule.toStdString() << '\n'
            << told[one].join('\n').toStdString();
        const auto days = [](const std::vector<Periode>& stays) {
            std::string text;
            for (const Periode& each : stays)
                text += Declared{each.debut, each.fin, 0}.text() + ' ';
            return text;
        };
        EXPECT_EQ(days(staysOfTheDas(matricule)), days(twoAtMost(paidFor(stays[one], matricule))))
            << matricule.toStdString() << '\n'
            << told[one].join('\n').toStdString();
        std::vector<Periode> known;
        for (const TPresenceSociete& each : presencesDe(recordOf(matricule)))
            known.push_back({each.DateDEmbauche, each.DateDepart});
        EXPECT_EQ(days(known), days(stays[one])) << told[one].join('\n').toStdString();
        for (const Declared& stay : paidFor(stays[one], matricule))
            gross += stay.gross;
    }
    expectTrainingDeclaration(stays, gross);

    // The last month of the year is the one that can still be stated.
    const auto inDecember = [](DayNumber day) { return monthOf(day) == 12; };
    QStringList moves, stated;
    for (const auto& his : stays) {
        for (const auto& [start, end] : his) {
            if (inDecember(start) || inDecember(end))
                moves << FormateDate(start) + ' ' + (inDecember(end) ? FormateDate(end) : "");
        }
    }
    for (const QString& line : movementsOf(12)) {
        const QStringList cells = line.split(QChar(0x1f));
        if (cells.front() == "VIE")
            stated << cells[4] + ' ' + cells[6];
    }
    moves.sort();
    stated.sort();
    EXPECT_EQ(stated.join('\n').toStdString(), moves.join('\n').toStdString());
}

// Sheets of extras come in any order, and each is paid when it comes.
TEST(ContractsOfADay, AreAllKeptWhateverTheOrderInWhichTheyAreTold)
{
    const auto march = [](int day) { return JourDepuisDate(day, 3, 2026); };
    const DayNumber april = JourDepuisDate(7, 4, 2026);
    const auto contractOf = [](DayNumber day) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.changeEmbauche(day);
            saisie.changeDepart(day);
            saisie.fiche.FP_Societe_.MotifDepart = "FIN";
        });
    };
    const auto knows = [](const std::vector<DayNumber>& days) {
        return [=](const QString& him) {
            const F_RENSSAL fiche = recordOf(him);
            std::vector<DayNumber> stays, contracts;
            for (const TPresenceSociete& stay : presencesDe(fiche)) {
                EXPECT_EQ(stay.DateDepart, stay.DateDEmbauche);
                const F_RENSSAL then = sejourDu(fiche, stay.DateDEmbauche);
                stays.push_back(then.FP_Societe_.DateDEmbauche);
                contracts.push_back(then.FP_Contrat_.DateDebutt);
            }
            EXPECT_EQ(stays, days);
            EXPECT_EQ(contracts, days);
        };
    };
    std::vector<int> days{10, 16, 20};
    std::vector<Recit> stories;
    do {
        Recit& story = stories.emplace_back();
        for (const int day : days) {
            story.push_back({3, day == days.front() ? hired(march(day)) : contractOf(march(day))});
            if (day == days.front())
                story.push_back({3, leavesOn(march(day), "FIN")});
            story.push_back({3, [](const QString& him) { closesAloneOn(him, 0); }});
        }
        story.push_back({4, knows({march(10), march(16), march(20)})});
        story.push_back({4, contractOf(april)});
        story.push_back({4, knows({march(10), march(16), march(20), april})});
    } while (std::ranges::next_permutation(days).found);
    std::vector<Employe> employes;
    for (const Recit& story : stories)
        employes.push_back({QString("000%1").arg(employes.size() + 1), story});
    ToldLives company;
    company.play(employes, 4);

    for (const Employe& each : employes) {
        SCOPED_TRACE(each.matricule.toStdString());
        EXPECT_THAT(each.remarques.join('\n').toStdString(),
                    testing::Not(testing::AnyOf(testing::HasSubstr("en dehors de son contrat"),
                                                testing::HasSubstr("jours en trop"))));
    }
}

// Typed over the later one in two saves, it would have taken its place.
TEST(ContractsOfADay, AnEarlierOneIsToldWithItsEnd)
{
    const auto july = [](int day) { return JourDepuisDate(day, 7, 2026); };
    const auto refusals = [](const QString& him, const std::function<void(SaisieSalarie&)>& edit) {
        std::vector<int> reasons;
        lookAtEmployee(him, [&](SaisieSalarie& saisie) {
            edit(saisie);
            for (const RefusSalarie& each : saisie.check())
                reasons.push_back(each.motif);
        });
        return reasons;
    };
    using testing::ElementsAre;
    const auto comesOn10 = [=](SaisieSalarie& saisie) { saisie.changeEmbauche(july(10)); };
    const auto leavesOn10 = [=](SaisieSalarie& saisie) { saisie.changeDepart(july(10)); };
    const auto paidContract = [=](const QString& him) {
        EXPECT_THAT(refusals(him, comesOn10), ElementsAre(RefusSalarie::ContratSansDepart));
        // He says that it is the same contract, and then gives it another end.
        edited([=](SaisieSalarie& saisie) {
            comesOn10(saisie);
            saisie.changeDepart(july(22));
        })(him);
        EXPECT_THAT(refusals(him, leavesOn10), ElementsAre(RefusSalarie::ContratsReunis));
    };
    const Recit story{{7, hired(july(22))},
                      {7, leavesOn(july(22), "FIN")},
                      {7, [](const QString& him) { closesAloneOn(him, 0); }},
                      {7, paidContract}};
    std::vector<Employe> employes{{"0001", story}};
    ToldLives company;
    company.play(employes, 7);
}

// Of his payslip as it would be printed.
QStringList situationOf(const QString& matricule)
{
    FileOwner owner;
    EXPECT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner, donnees);
    EXPECT_TRUE(salarie.read());
    QStringList values;
    for (const auto& mention : composeBulletin(salarie).situation)
        values << mention.valeur;
    return values;
}

// A forgotten one that is learnt while he works again leaves his record alone, and is paid and
// printed as it was, with the salary of its time.
TEST(ContractsOfADay, AForgottenOneIsPaidTheSameOnceHeIsBack)
{
    const auto february = [](int day) { return JourDepuisDate(day, 2, 2026); };
    const DayNumber back = JourDepuisDate(2, 3, 2026);
    const Geste paid = [](const QString& him) { closesAloneOn(him, 0); };
    const Geste forgotten = edited([=](SaisieSalarie& saisie) {
        saisie.changeEmbauche(february(24));
        saisie.changeDepart(february(25));
        saisie.fiche.FP_Societe_.MotifDepart = "FIN";
        saisie.fiche.FP_Affectation_.EmploiOccupe = "Plongeur";
    });
    const Geste returns = edited([=](SaisieSalarie& saisie) {
        saisie.changeEmbauche(back);
        saisie.fiche.FP_Affectation_.EmploiOccupe = "Cuisinier";
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2900, Operand::Entered);
    });
    const auto isPrinted = [](const QString& him) {
        EXPECT_THAT(situationOf(him),
                    testing::IsSupersetOf(
                        {QString("Plongeur"), QString("24/02/2026"), QString("25/02/2026")}));
    };
    const auto staysHired = [=](const QString& him) {
        EXPECT_EQ(recordOf(him).FP_Societe_.DateDEmbauche, back);
        EXPECT_EQ(presencesDe(recordOf(him)).size(), 3U);
    };
    const Recit begins{{2, hired(february(10))}, {2, leavesOn(february(11), "FIN")}, {2, paid}};
    Recit inTime = begins, late = begins;
    inTime.insert(inTime.end(), {{2, forgotten}, {2, paid}, {3, returns}});
    late.insert(late.end(), {{3, returns},
                             {4, forgotten},
                             {4, staysHired},
                             {4, periodIs({february(24), february(25)})},
                             {4, isPrinted},
                             {4, paid}});
    for (Recit* story : {&inTime, &late}) {
        story->push_back({4, staysHired});
        story->push_back({6, leavesOn(JourDepuisDate(30, 6, 2026))});
    }
    std::vector<Employe> employes{{"0001", inTime}, {"0002", late}};
    ToldLives company;
    company.play(employes, 7);

    std::map<std::pair<QString, int>, double> sums;
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1))
        sums[{each.SA_Matricule, each.HU_Constante}] += each.HU_ValeurCumul;
    for (const int cumul : {Cumul::Brut, Cumul::CongesAcquis, Cumul::CongesSupplementaires})
        EXPECT_NEAR((sums[{"0001", cumul}]), (sums[{"0002", cumul}]), 0.02) << cumul;
    EXPECT_GT((sums[{"0001", Cumul::Brut}]), 10000);
}

// His departure is learnt late, and its payslip closed alone; then comes a day that his clock had
// lost, which is beyond his 35 hours.
TEST(Departures, HoursThatAreToldAfterThePayslipOfOneArePaidOnce)
{
    const auto june = [](int day) { return JourDepuisDate(day, 6, 2026); };
    const Geste byTheHour = edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(
            TypeTable::NatureContrat, "SAISON"); // whose month is no twelfth of a year
        saisie.fiche.FP_Contrat_.DateFint = june(30);
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(15, Operand::Entered);
    });
    const auto clock = [=](const std::vector<int>& days) {
        std::vector<ClockedLine> lines;
        for (const int day : days)
            lines.push_back({june(day), 9 * 60, 16 * 60});
        return clocked(lines);
    };
    const Geste weeks = clock({1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 15, 16, 17, 18, 19}),
                forgotten = clock({20}), leaves = leavesOn(june(21)),
                further = furtherPayslip(true);
    const Recit begins{{6, hired(june(1))}, {6, byTheHour}, {6, weeks}};
    Recit inTime = begins, late = begins;
    inTime.insert(inTime.end(), {{6, forgotten}, {6, leaves}});
    late.insert(late.end(), {{6, clock({22, 23, 24, 25, 26, 29, 30})},
                             {7, leaves},
                             {7, further},
                             {7, [](const QString& him) { closesAloneOn(him, 0); }},
                             {7, forgotten},
                             {7, further},
                             {8, further}});
    std::vector<Employe> employes{{"0001", inTime}, {"0002", late}};
    ToldLives company;
    company.play(employes, 8);

    std::map<QString, double> gross;
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1)) {
        if (each.HU_Constante == Cumul::Brut)
            gross[each.SA_Matricule] += each.HU_ValeurCumul;
    }
    EXPECT_GT(gross["0001"], 112 * 15);
    EXPECT_NEAR(gross["0002"], gross["0001"], 0.1);
}

} // namespace
} // namespace ravo::test

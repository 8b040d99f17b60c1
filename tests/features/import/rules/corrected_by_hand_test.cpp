// A month's files often come again with a few people more, when some of what they gave has been
// corrected by hand: what they say again leaves that alone, and names it.
#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using ::testing::AnyOf;
using ::testing::HasSubstr;
using ::testing::Not;

// After the 31st, of February.
DayNumber jan(int jour)
{
    return addDays(JourDepuisDate(1, 1, 2026), jour - 1);
}

class CorrectedByHand : public MonthTest {
protected:
    CorrectedByHand()
    {
        EXPECT_TRUE(installImportFormats());
        hirePaid("0001", 3033.40); // 20 an hour
        hirePaid("0002", 3033.40);
    }

    using Story = std::function<void()>;

    QStringList after(const std::vector<Story>& story)
    {
        reopen();
        const Transaction undone;
        for (const Story& each : story)
            each();
        while (SocieteCourante->DonnePAI().DonneMoisDePaie().debut < JourDepuisDate(1, 3, 2026))
            runMonths(1);
        return closedPayslips();
    }

    std::string bring(const char* list, const QString& rows)
    {
        return said_ = importWorkbook(list, rows, "").toStdString();
    }
    Story bonus(const char* value)
    {
        return [=, this] {
            bring("VALEURS", QString("Matricule;Élément;Rubrique ou constante;Valeur\n"
                                     "0001;Montant;310;%1\n0002;Montant;310;80\n")
                                 .arg(value));
        };
    }
    static Story typedBonus(double value)
    {
        return [=] { typed(310, Element::MontantSalarial, value)("0001"); };
    }
    static void typeHours(DayNumber jour, double hours)
    {
        onTime("0001", [=](ContexteEvaluation& contexte) {
            constexpr int worked = 1;
            GrilleHebdomadaire semaine(GrilleHebdomadaire::Reelle);
            semaine.load(contexte, jour);
            semaine.enter(contexte, worked, daysBetween(semaine.semaine().debut, jour), hours);
            return semaine.save(contexte);
        });
    }
    static void deleteAbsence(Periode jours)
    {
        onTime("0001", [=](ContexteEvaluation& contexte) {
            const auto siens = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                     contexte.salarie->SA_No_Salarie, jours);
            return std::ranges::all_of(
                siens, [&](const F_GHRSAL& e) { return cancelEvenement(contexte, e); });
        });
    }
    static void deleteStoppage()
    {
        onTime("0001", [](ContexteEvaluation& contexte) {
            const auto file = openFile<F_ArretDeTravail>();
            return !hasRecord(SPREMIERE(file, 1)) || deleteArret(contexte, F_ArretDeTravail(*file));
        });
    }

    std::string said_; // by the last file
};

TEST_F(CorrectedByHand, StaysWhenTheFileComesAgain)
{
    const auto month = [this] { runMonths(1); };
    const Story clock = [this] {
        bring("PT", "Matricule;Nature;Du;Au;De;À\n"
                    "0001;1000;13/01/2026;13/01/2026;08:00;17:00\n"
                    "0001;1000;14/01/2026;14/01/2026;08:00;15:00\n"
                    "0002;1000;13/01/2026;13/01/2026;08:00;15:00\n");
    };
    const Story leave = [this] {
        bring("ABSENCES", "Matricule;Nature;Du;Au\n0001;0200;19/01/2026;23/01/2026\n"
                          "0002;0200;19/01/2026;23/01/2026\n");
    };
    const Story ill = [this] {
        bring("AT", "Matricule;Nature;Du;Au\n0001;0110;19/01/2026;23/01/2026\n");
    };
    const Story staff = [this] {
        bring("SALARIES", "Matricule;Salaire;Niveau\n0001;3100;II\n0002;3100;II\n");
    };
    const struct {
        const char* name;
        Story file, hand;
    } cases[] = {
        {"a bonus", bonus("150"), typedBonus(200)},
        {"a bonus that isn't due", bonus("150"), typedBonus(0)},
        {"an amount beside a number",
         [this] {
             bring("VALEURS",
                   "Matricule;Élément;Rubrique ou constante;Valeur\n0001;Nombre;200;5\n");
         },
         [] { typed(200, Element::MontantSalarial, 250)("0001"); }},
        {"the hours of a day", clock, [] { typeHours(jan(14), 9); }},
        {"the hours of a day that is paid", clock,
         [=] {
             month();
             typeHours(jan(14), 9);
         }},
        {"the hours of a day in a week that was told at once",
         [this] {
             bring("PT", "Matricule;Nature;Du;Au;Nombre\n0001;1000;12/01/2026;16/01/2026;39\n");
         },
         [] { typeHours(jan(14), 9); }},
        {"a leave that he didn't take", leave,
         [] {
             deleteAbsence({jan(19), jan(23)});
         }},
        {"the morning of a day that has two absences",
         [this] {
             bring(
                 "ABSENCES",
                 "Matricule;Nature;Du;Au;Nombre;Matin seulement le dernier jour\n"
                 "0001;0100;19/01/2026;19/01/2026;3,5;Oui\n0001;0200;19/01/2026;19/01/2026;0,5;\n");
         },
         [] {
             onTime("0001", [](ContexteEvaluation& contexte) {
                 for (const F_GHRSAL& e : evenementsDuJour(contexte.donnees->file<F_GHRSAL>(),
                                                           contexte.salarie->SA_No_Salarie,
                                                           ShortString<4>("0100"), jan(19)))
                     EXPECT_TRUE(cancelEvenement(contexte, e));
                 return true;
             });
         }},
        {"a leave that he took later", leave,
         [] {
             deleteAbsence({jan(19), jan(23)});
             isAbsent("0001", "0200", {jan(33), jan(37)}, {});
         }},
        {"a stoppage that was another's", ill, [] { deleteStoppage(); }},
        {"a raise", staff, [] { salaryIs(3200)("0001"); }},
    };
    for (const auto& [name, file, hand] : cases) {
        SCOPED_TRACE(name);
        const QStringList corrected = after({file, hand});
        EXPECT_NE(corrected, after({file}));
        EXPECT_EQ(after({file, hand, file}), corrected);
        EXPECT_THAT(said_, HasSubstr("Un fichier précédent"));
        EXPECT_EQ(after({file, hand, file, file}), corrected);
        after({file, file});
        EXPECT_THAT(said_, Not(HasSubstr("Un fichier précédent"))) << "nothing was corrected";
    }
}

// A month's files come in the middle of the month and at its end, then with two people apart.
TEST_F(CorrectedByHand, StaysInAMonthWhoseFilesComeAgain)
{
    const Story files = [this] {
        bonus("150")();
        bring("PT", "Matricule;Nature;Du;Au;De;À\n"
                    "0001;1000;13/01/2026;13/01/2026;08:00;17:00\n"
                    "0001;1000;14/01/2026;14/01/2026;08:00;15:00\n"
                    "0002;1000;13/01/2026;13/01/2026;08:00;17:00\n");
        bring("ABSENCES", "Matricule;Nature;Du;Au\n0001;0200;19/01/2026;23/01/2026\n"
                          "0002;0100;20/01/2026;20/01/2026\n");
        bring("AT", "Matricule;Nature;Du;Au\n0001;0110;26/01/2026;28/01/2026\n");
        bring("SALARIES", "Matricule;Salaire\n0001;3100\n0002;3100\n");
    };
    const Story halves = [this] {
        for (const char* person : {"0002", "0001"})
            bring("VALEURS", QString("Matricule;Élément;Rubrique ou constante;Valeur\n"
                                     "%1;Montant;310;%2\n")
                                 .arg(person, person == std::string("0001") ? "150" : "80"));
    };
    const Story hand = [] {
        typedBonus(200)();
        typeHours(jan(14), 9);
        deleteAbsence({jan(19), jan(23)});
        deleteStoppage();
        salaryIs(3200)("0001");
    };
    const auto month = [this] { runMonths(1); };
    const QStringList corrected = after({files, hand});
    EXPECT_EQ(after({files, hand, files, halves, files}), corrected);
    EXPECT_EQ(after({files, files, hand, halves}), corrected);
    EXPECT_EQ(after({files, halves}), after({files}));
    EXPECT_EQ(after({hand, files}), after({files})) << "it was typed before any file";
    after({files, hand, month, files});
    EXPECT_THAT(said_, HasSubstr("Un fichier précédent"));
}

TEST_F(CorrectedByHand, GivesWayToWhatAFileSaysAnew)
{
    const auto month = [this] { runMonths(1); };
    EXPECT_EQ(after({bonus("150"), typedBonus(200), bonus("120")}), after({bonus("120")}));
    EXPECT_EQ(after({bonus("150"), bonus("120"), bonus("150")}), after({bonus("150")}));
    EXPECT_EQ(after({bonus("150"), typedBonus(200), month, bonus("150")}),
              after({bonus("200"), month, bonus("150")}))
        << "the next payslip has a bonus of its own";
    after({bonus("150"), typedBonus(200), bonus("200"), bonus("200")});
    EXPECT_THAT(said_, Not(HasSubstr("Un fichier précédent"))) << "it says what was typed";
}

TEST_F(CorrectedByHand, AnOldFileAsksBeforeItUndoesANewerOne)
{
    static std::string asked;
    static bool accepts;
    accepts = true;
    const QScopedValueRollback wanted(
        anOldFileMayGiveBack, +[](void*, const char* salaries) {
            asked += salaries;
            return accepts;
        });
    const auto month = [this] { runMonths(1); };
    const struct {
        const char *name, *list;
        QString titles, old, newer;
    } cases[] = {
        {"an account", "SALARIES", "IBAN", "FR7630006000011234567890189",
         "FR1420041010050500013M02606"},
        {"a tax rate", "SALARIES", "Taux d'impôt", "3,5", "7,2"},
        {"his hours", "SALARIES", "Horaire mensuel", "130", "121,33"},
        {"his job", "SALARIES", "Emploi", "Vendeur", "Chef de rayon"},
        {"a salary without a date", "SALARIES", "Salaire", "3100", "3200"},
        {"the hours of a paid day", "PT", "Nature;Du;Au;De;À",
         "1000;13/01/2026;13/01/2026;08:00;17:00", "1000;13/01/2026;13/01/2026;08:00;15:00"},
        {"the hours of a week", "PT", "Nature;Du;Au;Nombre", "1000;12/01/2026;16/01/2026;39",
         "1000;12/01/2026;16/01/2026;35"},
        {"an absence", "ABSENCES", "Nature;Du;Au", "0100;13/01/2026;16/01/2026",
         "0100;14/01/2026;15/01/2026"},
        {"why he was away", "ABSENCES", "Nature;Du;Au", "0100;13/01/2026;16/01/2026",
         "0200;13/01/2026;16/01/2026"},
        {"a stoppage", "AT", "Nature;Du;Au", "0110;13/01/2026;23/01/2026",
         "0110;13/01/2026;16/01/2026"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const auto file = [&](const QString& row) {
            return Story([=, this] {
                asked.clear();
                bring(each.list, "Matricule;" + each.titles + "\n0001;" + row + "\n");
            });
        };
        const Story old = file(each.old), newer = file(each.newer);
        after({old, newer, month, old});
        EXPECT_THAT(asked, HasSubstr("0001")) << said_;
        after({old, month, newer, old});
        EXPECT_THAT(asked + said_, AnyOf(HasSubstr("0001"), HasSubstr("1 déjà connue")))
            << "the newer one came once it was paid";
        accepts = false;
        EXPECT_EQ(after({old, month, newer, old}), after({old, month, newer})) << "it was refused";
        accepts = true;
        after({old, newer, month, old, old});
        EXPECT_EQ(asked, "") << "it was accepted";
        after({old, newer, month, newer});
        EXPECT_EQ(asked, "") << "the last one comes again";
        after({old, newer, old});
        EXPECT_EQ(asked, "") << "the newer one was a mistake of this month";
        after({old, newer, month, file(each.old), [&] {
                   asked.clear();
                   bring(each.list, "Matricule;" + each.titles + "\n0001;" + each.newer +
                                        "\n0002;" + each.newer + "\n");
               }});
        EXPECT_EQ(asked, "") << "it says something new of another";
    }
    const Story leave = [this] {
        asked.clear();
        bring("ABSENCES", "Matricule;Nature;Du;Au\n0001;0200;12/01/2026;23/01/2026\n");
    };
    const Story ill = [this] {
        bring("AT", "Matricule;Nature;Du;Au\n0001;0110;14/01/2026;15/01/2026\n");
    };
    for (const std::vector<Story>& told :
         {std::vector<Story>{leave, ill, month, leave}, {leave, month, ill, leave}}) {
        after(told);
        EXPECT_EQ(asked, "") << "that he was ill is no correction of the other list";
    }
}

// The user is asked from which day he is in it again.
TEST_F(CorrectedByHand, ATeamToWhichHeGoesBackMakesNoFileAnOldOne)
{
    static std::string asked;
    const QScopedValueRollback former(
        anOldFileMayGiveBack, +[](void*, const char* salaries) {
            asked += salaries;
            return true;
        });
    const QScopedValueRollback dated(
        situationSince, +[](void*, const char*, DayNumber& depuis) {
            depuis = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
            return true;
        });
    bring("MS", "Numéro;Intitulé;Heures du lundi\n4;Matin;6\n5;Soir;6\n");
    const auto follows = [this](int week, const char* account) {
        return Story([=, this] {
            bring("S5", QString("Matricule;Planning annuel modèle;IBAN 2\n0001;%1;%2\n")
                            .arg(codeDuPlanning(week), account));
        });
    };
    const char *his = "FR7630006000011234567890189", *other = "FR1420041010050500013M02606";
    const Story month = [this] { runMonths(1); };
    const Story isBack = [this] {
        select("0001");
        EXPECT_EQ(fiche().FP_GHR_CodePAM.text(), codeDuPlanning(4)) << said_;
    };
    after({follows(4, his), month, follows(5, his), month, follows(4, his), isBack});
    EXPECT_EQ(asked, "");
    after({follows(4, his), month, follows(5, other), month, follows(4, his)});
    EXPECT_THAT(asked, HasSubstr("0001")) << "his former account too; " << said_;
}

// At each school holiday she has the same one, whose end gives her back what she had.
TEST_F(CorrectedByHand, AnAmendmentMayBeLikeTheOneBefore)
{
    static std::string asked;
    const QScopedValueRollback former(
        anOldFileMayGiveBack, +[](void*, const char* salaries) {
            asked += salaries;
            return true;
        });
    const QScopedValueRollback dated(
        situationSince, +[](void*, const char*, DayNumber& depuis) {
            depuis = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
            return true;
        });
    bring("MS",
          "Numéro;Intitulé;Heures du samedi;Heures du dimanche\n4;École;6;6\n5;Congés;12;12\n");
    const auto hours = [this](const char* row) {
        return Story([=, this] {
            bring("SALARIES", QString("Matricule;Horaire mensuel;Salaire;Fin de l'avenant\n0001;") +
                                  row + '\n');
        });
    };
    const auto follows = [this](int week) {
        return Story([=, this] {
            bring("S5", "Matricule;Planning annuel modèle\n0001;" + codeDuPlanning(week) + '\n');
        });
    };
    const auto month = [this] { runMonths(1); };
    const auto has = [this](double horaire, double salaire, int week, DayNumber fin) {
        return Story([=, this] {
            FileOwner owner;
            ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), "0001")));
            SaisieSalarie saisie(owner);
            ASSERT_TRUE(saisie.load());
            EXPECT_EQ(saisie.valeurs.salaire.HoraireBase.value(), horaire) << said_;
            EXPECT_EQ(saisie.valeurs.salaire.SalaireBase.value(), salaire) << said_;
            EXPECT_EQ(saisie.fiche.FP_GHR_CodePAM.text(), codeDuPlanning(week)) << said_;
            EXPECT_EQ(saisie.finAvenant, fin) << said_;
        });
    };
    const Story school = hours("52;640;"), byHand = [] { hoursAre(52, 640)("0001"); };
    const Story february = hours("104;1280;28/02/2026"), april = hours("104;1280;30/04/2026");
    const Story holidays = follows(5), nothing = [] {};
    const DayNumber end = JourDepuisDate(30, 4, 2026);
    const struct {
        const char* name;
        Story back, planning, first, second;
    } cases[] = {
        {"given back by a file", school, nothing, april, holidays},
        {"given back by hand", byHand, nothing, april, holidays},
        {"with its planning", school, follows(4), april, holidays},
        {"the planning first", school, nothing, holidays, april},
    };
    for (const auto& [name, back, planning, first, second] : cases) {
        SCOPED_TRACE(name);
        asked.clear();
        after({school, follows(4), month, february, holidays, has(104, 1280, 5, jan(59)), month,
               back, planning, has(52, 640, 4, 0), month, first, second, has(104, 1280, 5, end)});
        EXPECT_EQ(asked, "");
    }
    after({school, follows(4), month, february, byHand, february, has(52, 640, 4, 0)});
    EXPECT_THAT(said_, HasSubstr("Un fichier précédent")) << "she had none";
    after({school, follows(4), month, february, holidays, month, byHand, february,
           has(52, 640, 4, 0)});
    EXPECT_THAT(said_, HasSubstr("Un fichier précédent")) << "it is over";
    asked.clear();
    after({school, follows(4), month, february, month, school, february});
    EXPECT_THAT(asked, HasSubstr("0001")) << "it is an old file";
}

TEST_F(CorrectedByHand, ASecondDepartureHasTheReasonOfTheFirst)
{
    const auto leaves = [this](const char* day) {
        bring("SALARIES",
              QString("Matricule;Date de départ;Motif de départ\n0001;%1;DEM\n").arg(day));
        select("0001");
        return std::pair(fiche().FP_Societe_.DateDepart.get(),
                         fiche().FP_Societe_.MotifDepart.text().trimmed());
    };
    leaves("15/01/2026");
    leavesOn(0)("0001");
    EXPECT_EQ(leaves("15/01/2026"), std::pair(DayNumber(0), QString())) << "it was taken back";
    EXPECT_EQ(leaves("28/01/2026"), std::pair(jan(28), QString("DEM")));
}

TEST_F(CorrectedByHand, AnAccountStaysToo)
{
    const auto bring = [] {
        return importWorkbook("SALARIES", "Matricule;IBAN\n0001;FR7630006000011234567890189\n", "")
            .toStdString();
    };
    const auto account = [this]() -> TRib& { return fiche().FP_Banque_.Sal_[0]; };
    bring();
    EXPECT_THAT(bring(), Not(HasSubstr("Un fichier précédent")));
    select("0001");
    TIBANClass(account(), fiche().FP_Banque._CFONB_[0]).PrendIBAN("FR1420041010050500013M02606");
    const TRib typed = account();
    save();
    EXPECT_THAT(bring(), HasSubstr("Un fichier précédent"));
    select("0001");
    EXPECT_EQ(account(), typed);
}

// Last year's list, for an address that is new in it.
TEST_F(CorrectedByHand, ASalaryThatGoesBackToAFormerOneIsNamed)
{
    const auto pay = [this](const char* salary, const char* since = "") {
        return bring(
            "SALARIES",
            QString("Matricule;Salaire;Entrée dans le poste\n0001;%1;%2\n").arg(salary, since));
    };
    const auto isFormer = HasSubstr("qu'il avait avant le");
    runMonths(1);
    EXPECT_THAT(pay("3100", "01/02/2026"), Not(isFormer));
    runMonths(1);
    EXPECT_THAT(pay("3033,40", "12/01/2026"), Not(isFormer)) << "that of then";
    EXPECT_THAT(pay("3033,40"), HasSubstr("Son salaire de 3 100,00 devient 3 033,40, "
                                          "qu'il avait avant le 01/02/2026"));
    EXPECT_THAT(pay("3200"), Not(isFormer));
}

TEST_F(CorrectedByHand, AnAdvanceStaysToo)
{
    const auto bring = [](const char* amount) {
        return importWorkbook(
                   "AO", QString("Matricule;Acompte (0 à 4);À verser\n0001;0;%1\n").arg(amount), "")
            .toStdString();
    };
    const auto owed = [this] {
        select("0001");
        return acompteASaisir(files(), NumeroCumul::PremierAcompte).ElementAVerser.value();
    };
    for (const double typed : {150, 0}) {
        bring("100");
        bring("200");
        select("0001");
        Acompte acompte = acompteASaisir(files(), NumeroCumul::PremierAcompte);
        acompte.ElementAVerser = Operand::ofValue(typed, Operand::Entered);
        donneAcompte(files(), NumeroCumul::PremierAcompte, acompte, typed);
        save();
        EXPECT_THAT(bring("200"), HasSubstr("Un fichier précédent"));
        EXPECT_EQ(owed(), typed);
        EXPECT_THAT(bring("210"), Not(HasSubstr("Un fichier précédent")));
        EXPECT_EQ(owed(), 210);
    }
}

} // namespace
} // namespace ravo::test

// What a training session costs and what the yearly declaration says of it, in a company on the
// standard plan that nobody has prepared for training.
#include "core/payroll/training/declaration_2483.h"

#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/training/counted_hours.h"
#include "core/payroll/training/missed_sessions.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_changes.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/amounts.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using namespace TypeTableGRH;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr const char* invoice = "001";
constexpr const char* transport = "007";
constexpr const char* gross = "009";
constexpr const char* charges = "010";

const auto every = [](const F_FORMATION&) { return true; };

LigneDeCout lineOf(const char* nature)
{
    LigneDeCout ligne;
    takeOneNature(ligne, codeGRH(NatureCout, codeGRHComplet(NatureCout, nature)));
    ligne.typeFinancement = codeGRHComplet(TypeFinancement, "003");
    ligne.organisme = codeGRHComplet(OrganismeFinancement, "002");
    ligne.cadre = codeGRHComplet(CadreFonctionnement, "001");
    return ligne;
}

double amountOf(const LignesDeCout& lignes, const char* nature, Cout::Montant montant)
{
    double total = 0;
    for (const LigneDeCout& ligne : lignes) {
        if (ligne.nature == codeGRHComplet(NatureCout, nature))
            total += ligne.montants[montant];
    }
    return total;
}

class TrainingCosts : public MonthTest {
protected:
    // Two days of an outside course, with its invoice.
    static F_FORMATION openSession(const char* code, DayNumber debut, double facture = 1000)
    {
        SessionDeFormation session;
        F_FORMATION& f = session.fiche;
        f.FO_Code = code;
        f.FO_Exercice = 2026;
        f.FO_DateDebut = debut;
        f.FO_DateFin = addDays(debut, 1);
        f.FO_TypeConvention = codeGRHComplet(TypeConvention, "002");
        f.FO_TypeDAction = codeGRHComplet(TypeAction, "001");
        f.FO_CadreFonctionnement = codeGRHComplet(CadreFonctionnement, "001");
        auto& annee = f.FO_[0];
        annee.PeriodeDeCalcul = Byte(SocieteCourante->DonneParforPG().DonnePeriodeRef());
        annee.Annee = 2026;
        annee.Heures = annee.HeuresAbsenceSociete = 14;
        annee.Jours = 2;
        session.couts = {lineOf(invoice)};
        EXPECT_TRUE(enterMontant(session.couts[0], Cout::Reel, facture, {}));
        addAutomatiques(session.couts, CoutsAutomatiques::Sessions);
        propageFinancement(session.couts);
        const auto sessions = openFile<F_FORMATION>();
        *sessions = f;
        EXPECT_TRUE(written(SCREER(sessions)));
        EXPECT_TRUE(writeDetailsDeSession(session));
        return *sessions;
    }

    static F_SAL employee(const char* matricule)
    {
        const auto salaries = openFile<F_SAL>();
        EXPECT_TRUE(found(ChercheSalarie(salaries, matricule)));
        return *salaries;
    }

    static void enrol(const F_FORMATION& session, const char* matricule)
    {
        EXPECT_TRUE(saveInscription(inscrit(readSession(session), employee(matricule)), session));
    }

    static Participation participation(const F_FORMATION& session, const char* matricule)
    {
        for (const F_PARTICIPANT& fiche : participantsDe(session.FO_Code)) {
            if (fiche.SA_Matricule.text().trimmed() == matricule)
                return readParticipation(fiche);
        }
        ADD_FAILURE() << matricule;
        return {};
    }

    // 100 on his own record.
    static void payTransport(const F_FORMATION& session, const char* matricule)
    {
        Participation sienne = participation(session, matricule);
        sienne.couts.push_back(lineOf(transport));
        EXPECT_TRUE(enterMontant(sienne.couts.back(), Cout::ReelIndividuel, 100, {}));
        EXPECT_TRUE(writeDependants(sienne));
        EXPECT_TRUE(PARTIC_G_ActualiseCoutsSession(session));
    }

    static TForm2483 declare()
    {
        TForm2483 forme;
        EXPECT_TRUE(forme.Calcule(anneeDeFormation(2026), every, [] { return true; }));
        return forme;
    }
};

TEST_F(TrainingCosts, TheDeclarationEqualsThePayslipsAndTheInvoiceOfWhoeverEnrolledBeforeHisPay)
{
    hirePaid("1", 2500);
    hirePaid("2", 3100);
    const F_FORMATION session = openSession("SEC1", JourDepuisDate(12, 1, 2026));
    enrol(session, "1");
    EXPECT_EQ(participation(session, "1").heures(), 14);
    EXPECT_EQ(amountOf(participation(session, "1").couts, gross, Cout::ReelIndividuel), 0);

    runMonths(1);
    ASSERT_TRUE(actualiseCoutsDesSessions(every));
    const Periode janvier = periodOfMonths(1, 2026, 1);
    double paid = 0;
    double hour = 0;
    double charged = 0;
    for (const char* matricule : {"1", "2"}) {
        HistoriqueDePaie paie;
        paie.read(employee(matricule), janvier);
        paid += paie.cumul(Cumul::Brut, janvier);
        if (hour != 0)
            continue;
        const double hours = paie.cumul(Cumul::HeuresRemunerees, janvier);
        hour = paie.cumul(Cumul::Brut, janvier) / hours;
        charged = paie.cumul(Cumul::CotisationsPatronales, janvier) / hours;
    }
    ASSERT_GT(hour, 0);
    const Participation paidNow = participation(session, "1");
    EXPECT_NEAR(amountOf(paidNow.couts, gross, Cout::ReelIndividuel), 14 * hour, 0.005);
    EXPECT_NEAR(amountOf(paidNow.couts, charges, Cout::ReelIndividuel), 14 * charged, 0.005);

    const TForm2483 forme = declare();
    EXPECT_EQ(forme.fiche.CER_MontantDesSalarairesVerses, ArrondiDecimales(0, paid));
    EXPECT_EQ(forme.fiche.CER_TotalDepensesFormationExt, 1000);
    EXPECT_NEAR(forme.fiche.CER_RemunerationBeneficiaires, 14 * (hour + charged), 0.51);
    EXPECT_EQ(forme.derivees.hommesFormes + forme.derivees.femmesFormees, 1);
    EXPECT_EQ(forme.derivees.heures, 14);
    EXPECT_THAT(forme.nonDeclares, IsEmpty());
}

TEST_F(TrainingCosts, AnHourCostsTheSameWhateverElseItsMonthPays)
{
    const auto pay = [this](const char* matricule, const std::function<void()>& also) {
        hirePaid(matricule, 2500);
        also();
        save();
    };
    pay("1", [] {});
    pay("2", [this] { enter(310, Element::MontantSalarial, 2000); });
    pay("3", [this] { enter(520, Element::Nombre, 25); }); // as at a departure
    pay("4", [this] { enterCumul(101, 70); });             // ill for half of it
    calculateAndPrint();
    const Periode janvier = periodOfMonths(1, 2026, 1);
    const TauxHoraires usual = tauxHoraires(employee("1"), janvier);
    EXPECT_NEAR(usual.salaire, 2500 / 151.67, 0.001);
    for (const char* matricule : {"2", "3", "4"}) {
        const TauxHoraires sien = tauxHoraires(employee(matricule), janvier);
        EXPECT_NEAR(sien.salaire, usual.salaire, 0.001) << matricule;
        // A bonus takes reliefs away, from these hours too.
        EXPECT_NEAR((sien.salaire + sien.charges) / (usual.salaire + usual.charges), 1, 0.2);
    }
}

TEST_F(TrainingCosts, WhoHadLeftBeforeTheSessionCostsNoPay)
{
    hirePaid("1", 2500);
    const F_FORMATION session = openSession("SEC1", JourDepuisDate(26, 1, 2026));
    enrol(session, "1");
    runMonths(1);
    const auto cost = [&] {
        EXPECT_TRUE(PARTIC_G_ActualiseCoutsSession(session));
        return amountOf(coutsDeLaSession("SEC1"), gross, Cout::Reel);
    };
    const double paid = cost();
    EXPECT_GT(paid, 0);
    const auto leave = [this](DayNumber jour) {
        select("1");
        fiche().FP_Societe_.DateDepart = jour;
        save();
    };
    Participation his = participation(session, "1");
    his.fiche.PA_DateInscription = JourDepuisDate(5, 1, 2026);
    const auto participants = openFile<F_PARTICIPANT>();
    *participants = his.fiche;
    ASSERT_TRUE(written(SMODIFIER(participants)));
    leave(JourDepuisDate(16, 1, 2026));
    EXPECT_EQ(cost(), 0);
    leave(0);
    EXPECT_EQ(cost(), paid);
}

// Two sessions of each month of a year: one is told at once; the other was planned a month later,
// that of December in January, with somebody who is then taken off. Half of the people come for
// half of the hours. One leaves before his second session, another after his third.
TEST_F(TrainingCosts, AYearOfFiftyPeopleFollowsItsChangesAndTheirPayslips)
{
    constexpr int people = 50, months = 12, missesFromJune = 6, leavesInJuly = 7;
    const auto salary = [](int i) { return 1900 + 40 * i; };
    for (int i = 1; i <= people; ++i)
        hirePaid(QString::number(i), salary(i));
    const auto leave = [this](int i, DayNumber jour) {
        select(QString::number(i));
        fiche().FP_Societe_.DateDepart = jour;
        save();
    };
    const auto dated = [](SessionDeFormation session, DayNumber debut) {
        session.fiche.FO_DateDebut = debut;
        session.fiche.FO_DateFin = addDays(debut, 1);
        session.dates.resize(1);
        session.dates[0].FDS_DateDebut = debut;
        session.dates[0].FDS_DateFin = addDays(debut, 1);
        session.dates[0].FDS_NbHeures = session.dates[0].FDS_NbHeuresAbsenceSociete = 14;
        session.dates[0].FDS_NbJours = 2;
        return session;
    };
    const auto write = [](const SessionDeFormation& session) {
        const auto sessions = openFile<F_FORMATION>();
        *sessions = session.fiche;
        EXPECT_TRUE(written(SMODIFIER(sessions)) && writeDetailsDeSession(session));
    };
    const auto halve = [](Participation& his) {
        const DureeDeFormation avant = dureeDesDates(his);
        for (DateDeParticipation& jour : his.dates)
            jour.date.PDS_NbHeures = 7;
        reporteSurLesAnnees(his, avant);
    };
    const auto take = [](const F_FORMATION& session, int i, const auto& change) {
        Participation his = inscrit(readSession(session), employee(qPrintable(QString::number(i))));
        his.fiche.PA_DateInscription = JourDepuisDate(5, 1, 2026);
        change(his);
        EXPECT_TRUE(saveInscription(his, session));
    };
    const auto codeOf = [](char road, int month) {
        return ShortString<10>((road + QByteArray::number(month)).constData());
    };
    for (int month = 1; month <= months; ++month) {
        const DayNumber jour = JourDepuisDate(16, month, 2026);
        const DayNumber planned =
            month == months ? JourDepuisDate(18, 1, 2027) : JourDepuisDate(16, month + 1, 2026);
        for (const auto& [road, day] : {std::pair('A', jour), std::pair('B', planned)})
            write(dated(readSession(openSession(codeOf(road, month).text().toLatin1(), day)), day));
        for (int i = (month - 1) % 3 + 1; i <= people; i += 3) {
            take(formationDe(codeOf('A', month)), i, [&](Participation& his) {
                if (i % 2)
                    halve(his);
            });
            take(formationDe(codeOf('B', month)), i, [](Participation&) {});
        }
    }
    leave(missesFromJune, JourDepuisDate(10, 6, 2026));
    leave(leavesInJuly, JourDepuisDate(31, 7, 2026));
    runMonths(months);

    for (int month = 1; month <= months; ++month) {
        const ShortString<10> moved = codeOf('B', month);
        const int other = month % 3 + 1;
        take(formationDe(moved), other, [](Participation&) {});
        const SessionDeFormation stockee = readSession(formationDe(moved));
        const SessionDeFormation saisie = dated(stockee, JourDepuisDate(16, month, 2026));
        std::set<int> tous;
        for (const F_PARTICIPANT& fiche : participantsDe(moved)) {
            const int i = fiche.SA_Matricule.text().toInt();
            if (i == other) {
                EXPECT_TRUE(retireInscriptions({{fiche, stockee.fiche}}));
                continue;
            }
            tous.insert(fiche.IdPartic);
            Participation his = readParticipation(fiche);
            if (i % 2)
                halve(his);
            EXPECT_TRUE(writeDependants(his));
        }
        ASSERT_TRUE(
            repercuteSurParticipants(stockee, saisie, changementsDe(stockee, saisie), tous));
        write(saisie);
    }
    ASSERT_TRUE(actualiseCoutsDesSessions(every));

    // Each hour costs what his salary gives for it, and its part of that month's charges.
    double cost = 0, hours = 0;
    std::set<int> trained;
    for (int month = 1; month <= months; ++month) {
        const Periode mois = periodOfMonths(month, 2026, 1);
        for (int i = (month - 1) % 3 + 1; i <= people; i += 3) {
            if ((i == missesFromJune && month >= 6) || (i == leavesInJuly && month > 7))
                continue;
            HistoriqueDePaie paie;
            paie.read(employee(qPrintable(QString::number(i))), mois);
            const double charged =
                paie.cumul(Cumul::CotisationsPatronales, mois) / paie.cumul(Cumul::Brut, mois);
            const double his = i % 2 ? 7 : 14;
            cost += his * salary(i) / 151.67 * (1 + charged);
            hours += his;
            trained.insert(i);
        }
    }
    for (const QChar road : {u'A', u'B'}) {
        TForm2483 forme;
        const auto ofRoad = [road](const F_FORMATION& session) {
            return session.FO_Code.text().startsWith(road);
        };
        ASSERT_TRUE(forme.Calcule(anneeDeFormation(2026), ofRoad, [] { return true; }));
        EXPECT_NEAR(forme.fiche.CER_RemunerationBeneficiaires, cost, 1) << char(road.unicode());
        EXPECT_EQ(forme.fiche.CER_TotalDepensesFormationExt, 1000 * months);
        EXPECT_EQ(forme.derivees.heures, hours);
        EXPECT_EQ(forme.derivees.hommesFormes + forme.derivees.femmesFormees, std::ssize(trained));
        EXPECT_THAT(forme.nonDeclares, IsEmpty());
    }
}

// Nobody has to choose a category for it.
TEST_F(TrainingCosts, TheDeclarationCountsEachWithThoseOfHisStatus)
{
    using namespace TypeCategorie;
    int matricule = 0;
    for (const int status :
         {Ouvrier, Employe, Employe, Intermediaire, CadreDirigeant, AutreCadre}) {
        hirePaid(QString::number(++matricule), 2500);
        fiche().FP_CategorielConvention = Byte(status);
        save();
    }
    const F_CERFA2483 declared = declare().fiche;
    EXPECT_EQ(declared.CER_Sa_hommes_ouvriers + declared.CER_Sa_femmes_ouvriers, 1);
    EXPECT_EQ(declared.CER_Sa_hommes_employes + declared.CER_Sa_femmes_employes, 2);
    EXPECT_EQ(declared.CER_Sa_hommes_agents + declared.CER_Sa_femmes_agents, 1);
    EXPECT_EQ(declared.CER_Sa_hommes_cadres + declared.CER_Sa_femmes_cadres, 2);
}

// The payslips say who owes the training of fixed terms: a student's holiday job doesn't.
TEST_F(TrainingCosts, TheDeclarationTakesTheFixedTermsThatPaidForIt)
{
    double owed = 0, salary = 2000;
    for (const auto& [nature, owes] :
         {std::pair("CDD", true), {"USAGE", true}, {"VACANCES", false}, {"CDI", false}}) {
        hirePaid(nature, salary += 100);
        fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, nature);
        save();
        owed += owes ? salary : 0;
    }
    runMonths(1);
    EXPECT_EQ(declare().fiche.CER_SalairesDesCDD, owed);
}

TEST_F(TrainingCosts, ASessionThatIsPutOffGoesOnAfterItsExercise)
{
    F_FORMATION session = openSession("SEC1", JourDepuisDate(14, 12, 2026));
    SocieteCourante->DonneParforPG().fiche().PF_.FORM_.DerCloture = 2026;
    EXPECT_TRUE(estClose(session));
    session.FO_DateDebut = JourDepuisDate(11, 1, 2027);
    EXPECT_FALSE(estClose(session));
}

TEST(TrainingHours, TheYearsCountWhatIsTypedOnTheDates)
{
    using Heures = std::vector<std::pair<int, double>>; // by the year of a date, or of a line
    const DayNumber janvier2027 = JourDepuisDate(11, 1, 2027);
    const struct {
        const char* name;
        Heures before, after, annees, expected;
    } cases[] = {
        {"half of it", {{2026, 14}}, {{2026, 7}}, {{2026, 14}}, {{2026, 7}}},
        {"the second year missed",
         {{2026, 7}, {2027, 7}},
         {{2026, 7}, {2027, 0}},
         {{2026, 7}, {2027, 7}},
         {{2026, 7}, {2027, 0}}},
        {"two frameworks",
         {{2026, 7}, {2026, 7}},
         {{2026, 7}, {2026, 0}},
         {{2026, 8}, {2026, 6}},
         {{2026, 4}, {2026, 3}}},
        {"a date past the only year", {{2027, 14}}, {{2027, 7}}, {{2026, 14}}, {{2026, 7}}},
        {"only the times changed", {{2026, 0}}, {{2026, 0}}, {{2026, 14}}, {{2026, 14}}},
    };
    for (const auto& c : cases) {
        Participation participation;
        const auto dated = [&](const Heures& dates) {
            participation.dates.clear();
            for (const auto& [annee, heures] : dates) {
                F_PARTICDATESSESSIONS& date = participation.dates.emplace_back().date;
                date.PDS_DateDebut =
                    annee == 2027 ? janvier2027 : DayNumber(JourDepuisDate(14, 12, 2026));
                date.PDS_NbHeures = heures;
            }
            return dureeDesDates(participation);
        };
        for (const auto& [annee, heures] : c.annees) {
            F_PARTICCONVENTIONS& ligne = participation.conventions.emplace_back();
            ligne.PTC_Annee = Int16(annee);
            ligne.PTC_NbHeures = heures;
        }
        const DureeDeFormation before = dated(c.before);
        dated(c.after);
        reporteSurLesAnnees(participation, before);
        Heures counted;
        for (const F_PARTICCONVENTIONS& ligne : participation.conventions)
            counted.emplace_back(int(ligne.PTC_Annee), double(ligne.PTC_NbHeures));
        EXPECT_EQ(counted, c.expected) << c.name;
    }
}

TEST_F(TrainingCosts, AnEmployeeWhoTrainsOthersCostsWhatHeIsPaidForIt)
{
    hirePaid("1", 2500);
    F_FORMATION session = openSession("SEC1", JourDepuisDate(12, 1, 2026));
    session.FO_StageInterne = 1;
    session.SA_Matricule = employee("1").SA_Matricule;
    constexpr const char* trainer = "004";
    ASSERT_TRUE(writeCoutsDeLaSession("SEC1", {lineOf(trainer), lineOf(invoice)}));
    runMonths(1);
    ASSERT_TRUE(PARTIC_G_ActualiseCoutsSession(session));
    const TauxHoraires hour =
        tauxHoraires(employee("1"), {session.FO_DateDebut, session.FO_DateFin});
    ASSERT_GT(hour.salaire, 0);
    const LignesDeCout couts = coutsDeLaSession("SEC1");
    EXPECT_NEAR(amountOf(couts, trainer, Cout::Reel), 14 * (hour.salaire + hour.charges), 0.005);
    EXPECT_EQ(amountOf(couts, trainer, Cout::Budget), 0);
}

TEST_F(TrainingCosts, ACostOfOnePersonIsNobodyElses)
{
    for (const char* matricule : {"1", "2", "3"})
        hirePaid(matricule, 2500);
    const F_FORMATION session = openSession("SEC1", JourDepuisDate(12, 1, 2026));
    enrol(session, "1");
    payTransport(session, "1");
    enrol(session, "2");
    const auto costs = [&](const char* matricule) {
        return amountOf(participation(session, matricule).couts, transport, Cout::ReelIndividuel);
    };
    EXPECT_EQ(costs("2"), 0);
    EXPECT_EQ(amountOf(coutsDeLaSession("SEC1"), transport, Cout::Reel), 100);

    // Nor does it change with what the session later gives to each of them.
    const SessionDeFormation stockee = readSession(session);
    SessionDeFormation saisie = stockee;
    saisie.couts.push_back(lineOf("008"));
    ASSERT_TRUE(enterMontant(saisie.couts.back(), Cout::ReelIndividuel, 20, {}));
    std::set<int> tous;
    for (const F_PARTICIPANT& fiche : participantsDe("SEC1"))
        tous.insert(fiche.IdPartic);
    ASSERT_TRUE(repercuteSurParticipants(
        stockee, saisie, changementsDe(stockee, saisie) | ChangementSession::Montants, tous));
    EXPECT_EQ(costs("1"), 100);
    EXPECT_EQ(costs("2"), 0);
    EXPECT_EQ(amountOf(participation(session, "2").couts, "008", Cout::ReelIndividuel), 20);
}

TEST_F(TrainingCosts, AnotherCourseThenTheRightOneLeavesTheInvoiceAndTheDates)
{
    const auto stages = openFile<F_STAGE>();
    for (const char* code : {"SEC", "DSN"}) {
        SVIDER(stages);
        stages->ST_Code = code;
        stages->ST_[0].Heures = 14;
        stages->ST_[0].Jours = 2;
        ASSERT_TRUE(written(SCREER(stages)));
        LigneDeCout budget = lineOf(invoice);
        ASSERT_TRUE(enterMontant(budget, Cout::Budget, 1450, {}));
        ASSERT_TRUE(writeCoutsDuStage(code, {budget}));
    }
    F_FORMATION fiche = openSession("SEC1", JourDepuisDate(12, 1, 2026), 1450);
    fiche.ST_Stage = "SEC";
    const SessionDeFormation stockee = readSession(fiche);
    SessionDeFormation saisie = stockee;
    for (const char* code : {"DSN", "SEC"}) {
        takeStage(saisie, stageDe(code));
        EXPECT_EQ(amountOf(saisie.couts, invoice, Cout::Reel), 1450) << code;
        EXPECT_EQ(amountOf(saisie.couts, invoice, Cout::Budget), 1450) << code;
    }
    EXPECT_EQ(saisie.fiche.FO_DateDebut, fiche.FO_DateDebut);
    EXPECT_EQ(changementsDe(stockee, saisie), 0);
}

TEST_F(TrainingCosts, WhatNoYearDeclaresIsNamed)
{
    hirePaid("1", 2500);
    openSession("NOBODY", JourDepuisDate(12, 1, 2026), 700);
    openSession("LATER", JourDepuisDate(4, 1, 2027), 800);
    enrol(openSession("GOOD", JourDepuisDate(19, 1, 2026), 900), "1");

    const TForm2483 forme = declare();
    EXPECT_EQ(forme.fiche.CER_TotalDepensesFormationExt, 900);
    QStringList named;
    for (const TForm2483::CoutNonDeclare& cout : forme.nonDeclares)
        named
            << QString("%1 %2 %3").arg(cout.session.text()).arg(cout.montant).arg(int(cout.raison));
    EXPECT_THAT(named, ElementsAre("LATER 800 2", "NOBODY 700 0"));
}

TEST_F(TrainingCosts, AnEmployeeWhoIsDeletedLeavesTheCostOfHisSessions)
{
    hirePaid("1", 2500);
    const F_FORMATION session = openSession("SEC1", JourDepuisDate(12, 1, 2026));
    enrol(session, "1");
    payTransport(session, "1");

    const F_SAL parti = employee("1");
    TBaseF apart;
    ASSERT_TRUE(
        quitteSesSessions(parti.SA_Matricule, [&] { return SupprimeSalarie(apart, parti); }));
    EXPECT_TRUE(participantsDe("SEC1").empty());
    EXPECT_EQ(totalDe(coutsDeLaSession("SEC1"))[Cout::Reel], 1000);
}

TEST_F(TrainingCosts, TheDeductiblePartFollowsTheAmountThatItWasAllOf)
{
    const struct {
        std::vector<std::pair<Cout::Montant, double>> typed;
        double deductible;
    } cases[] = {
        {{{Cout::Reel, 145}, {Cout::Reel, 1450}}, 1450},
        {{{Cout::Reel, 1450}, {Cout::ReelDeductible, 1000}, {Cout::Reel, 1500}}, 1000},
        {{{Cout::Reel, 1450}, {Cout::ReelDeductible, 1000}, {Cout::Reel, 900}}, 900},
    };
    for (const auto& c : cases) {
        LigneDeCout ligne = lineOf(invoice);
        for (const auto& [montant, valeur] : c.typed)
            EXPECT_TRUE(enterMontant(ligne, montant, valeur, {}));
        EXPECT_EQ(ligne.montants[Cout::ReelDeductible], c.deductible);
    }
}

} // namespace
} // namespace ravo::test

#include "core/payroll/entry/open_payslip.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/entry/payslip_figures.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/questions/answers.h"
#include "core/runtime/dates.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {

namespace {

DayNumber janvier(int jour)
{
    return JourDepuisDate(jour, 1, 2026);
}

class SaisieDuBulletin : public PayrollTest {
protected:
    SaisieDuBulletin()
    {
        hirePaid("0001", 3033.40); // 20 an hour
        bulletin.load(files().add<F_SAL>().recordNumber());
    }

    double brut() { return bulletin.cumul(Cumul::Brut).VB_.ValeurCum_.Intermediaire; }

    F_RUB item(int code)
    {
        const auto rubrique = files().add<F_RUB>();
        PrepareCleRubrique(*rubrique, code);
        SCHERCHER(rubrique, 2);
        return *rubrique;
    }

    static int addAbsence(TTabABS& table, int debut, int fin, double heures)
    {
        const int row = table.count() - 1;
        table.setNature(row, *table.nature("0100"));
        table.setDebut(row, janvier(debut));
        table.setFin(row, janvier(fin));
        table.setNombre(row, Operand::ofValue(heures));
        return row;
    }

    template <typename R>
    std::vector<R> stored()
    {
        std::vector<R> all;
        for (const R& record : records(files().add<R>(), 1))
            all.push_back(record);
        return all;
    }

    void addQuestion(const QString& code, NiveauReponses niveau, int genre, const QString& lien,
                     int element = 0, const QString& groupe = "PRESENCE")
    {
        const auto question = files().add<F_QUESTION>();
        *question = {};
        PrepareCleQuestionGroupe(*question, Byte(niveau), groupe, code);
        question->QUEST_TypeDeLaQuestion = Byte(genre);
        question->QUEST_EnActivite = 1;
        question->QUEST_Entite = lien;
        question->QUEST_ELEM = Byte(element);
        ASSERT_TRUE(written(SCREER(question)));
    }

    BulletinEnSaisie bulletin;
};

} // namespace

TEST_F(SaisieDuBulletin, ATrialGivesWayToAWorkstationThatWrites)
{
    const auto etat = [this] { return ChiffresDuBulletin(bulletin, [] { return true; }).etat(); };
    ScopedBases other;
    ASSERT_TRUE(openBases(&other, GSOC_CheminBase()));
    Transaction writing(other);
    EXPECT_EQ(etat(), ChiffresDuBulletin::Etat::Perimes);
    EXPECT_EQ(user.errors, QStringList());
    writing.rollback();
    EXPECT_EQ(etat(), ChiffresDuBulletin::Etat::Provisoires);
}

TEST_F(SaisieDuBulletin, AnAbsenceFollowsItsChangesAndIsFlaggedWhenDeleted)
{
    addAbsence(bulletin.absences, 12, 12, 7);
    ASSERT_TRUE(bulletin.compute());
    EXPECT_NEAR(brut(), 3033.40 * 21 / 22, 0.005);
    EXPECT_EQ(bulletin.absences.ligne(0).EV_Valeur, 7);

    bulletin.absences.setNombre(0, Operand::ofValue(3));
    EXPECT_FALSE(bulletin.absences.setFin(0, janvier(11)));
    ASSERT_TRUE(bulletin.compute());
    EXPECT_NEAR(brut(), 3033.40 * 151 / 154, 0.005);

    bulletin.absences.TABABS_SupprimeLigne(0);
    addAbsence(bulletin.absences, 20, 20, 0); // no number: not kept
    EXPECT_TRUE(bulletin.absences.hasIncompleteLine());
    ASSERT_TRUE(bulletin.absences.TABABS_EnregistreAbsences());
    ASSERT_EQ(stored<F_GHRSAL>().size(), 1u);
    EXPECT_TRUE(isCancelled(stored<F_GHRSAL>()[0]));
    ASSERT_TRUE(bulletin.compute());
    EXPECT_NEAR(brut(), 3033.40, 0.001);
    EXPECT_EQ(bulletin.absences.count(), 1);
}

TEST_F(SaisieDuBulletin, AChangeAfterTheDeclarationsSaysThatTheyMustFollow)
{
    ASSERT_TRUE(bulletin.compute());
    const auto declarations = files().add<F_DUCS1>();
    declarations->D1_Annee = 26;
    declarations->D1_Trimestre = declarations->D1_Mois = 1;
    ASSERT_TRUE(written(SCREER(declarations)));
    ASSERT_TRUE(bulletin.compute());
    EXPECT_TRUE(user.messages.empty());

    addAbsence(bulletin.absences, 12, 12, 7);
    ASSERT_TRUE(bulletin.compute());
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages[0].text().contains("calculez-les de nouveau"));
}

TEST_F(SaisieDuBulletin, ARowDeletedElsewhereIsDroppedAndNoOtherEventIsRewritten)
{
    addAbsence(bulletin.absences, 5, 5, 7);
    addAbsence(bulletin.absences, 12, 12, 4);
    ASSERT_TRUE(bulletin.save());
    const auto evenements = files().add<F_GHRSAL>();
    SPREMIERE(evenements, 1);
    ASSERT_TRUE(written(SDETRUIRE(evenements)));
    const std::vector<F_GHRSAL> before = stored<F_GHRSAL>();

    bulletin.absences.setNombre(0, Operand::ofValue(2));
    ASSERT_TRUE(bulletin.save());
    EXPECT_EQ(stored<F_GHRSAL>(), before);
    EXPECT_EQ(bulletin.absences.count(), 2);
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages[0].text().contains("supprimée par un autre poste"));
}

TEST_F(SaisieDuBulletin, AnItemDeletedElsewhereDoesNotTakeItsValueAwayWithoutAWord)
{
    const F_RUB prime = item(310);
    bulletin.enter(prime, Element::MontantSalarial, Operand::ofValue(50, Operand::Entered));
    item(310);
    ASSERT_TRUE(written(SDETRUIRE(files().file<F_RUB>())));
    ASSERT_TRUE(bulletin.save());
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages[0].text().contains(prime.RU_Intitule.text()));
}

TEST_F(SaisieDuBulletin, AnItemThatItsModelLosesMeanwhileKeepsWhatWasTyped)
{
    const F_RUB prime = item(310);
    bulletin.enter(prime, Element::MontantSalarial, Operand::ofValue(50, Operand::Entered));
    ASSERT_TRUE(placeRubriqueDansModeles(prime, {}, true));
    ASSERT_TRUE(bulletin.compute());
    EXPECT_EQ(bulletin.ligne(prime).valeur(Element::MontantSalarial), 50);
}

// On the line or in the variable, hours and days count once, with those of dated events.
TEST_F(SaisieDuBulletin, ANumberTypedOnALineEntersTheVariableThatGivesIt)
{
    const auto type = [this](int code, double nombre) {
        bulletin.enter(item(code), Element::Nombre, Operand::ofValue(nombre, Operand::Entered));
    };
    const auto number = [this](int code) {
        return double(bulletin.ligne(item(code)).valeur(Element::Nombre));
    };
    const auto result = [&] {
        EXPECT_TRUE(bulletin.compute());
        return std::array{number(200), bulletin.cumul(90).VB_.ValeurCum_.Intermediaire.get(),
                          bulletin.cumul(Cumul::CoutTotal).VB_.ValeurCum_.Intermediaire.get()};
    };
    bulletin.addRubrique(item(200));
    bulletin.enterOneCumul(90, Operand::ofValue(10));
    const auto byVariable = result();
    EXPECT_EQ(byVariable[0], 10);
    bulletin.enter(item(200), Element::Nombre, {});
    EXPECT_EQ(result()[0], 0);
    type(200, 10);
    EXPECT_EQ(result(), byVariable);

    addEvent("0300", {janvier(12), janvier(12)}, 3);
    EXPECT_EQ(result()[0], 13);
    type(200, 10);
    EXPECT_EQ(result(), byVariable);

    // Stored by an earlier version, it is paid as it was, until somebody empties it.
    const LigneBulletin ligne = bulletin.ligne(item(200));
    ligne.operande(Element::Nombre) = Operand::ofValue(4, Operand::Entered);
    ligne.store();
    bulletin.markModifie();
    EXPECT_EQ(result()[0], 4);
    bulletin.enter(item(200), Element::Nombre, {});
    EXPECT_EQ(result(), byVariable);

    // The absence is calculated from the days that its indemnity has.
    type(510, 2);
    type(500, 5);
    result();
    EXPECT_EQ(number(500), 2);
    EXPECT_EQ(bulletin.cumul(Cumul::CongesPris).VB_.ValeurCum_.Intermediaire, 2);
    EXPECT_TRUE(bulletin.variable(item(500), Element::Nombre).fermee);
}

TEST_F(SaisieDuBulletin, ALeaveThatIsDeletedOrChangedIntoAnAbsenceIsNoneAnyMore)
{
    const auto notedEnds = [&] {
        EXPECT_TRUE(bulletin.compute());
        const auto conges = all<F_RENSSAL>().at(0).FP_Conges_;
        return std::pair<DayNumber, DayNumber>(conges.DateFinConges1, conges.DateFinConges2);
    };
    addEvent("0200", {janvier(5), janvier(6)}, 2);
    addEvent("0200", {janvier(19), janvier(21)}, 3);
    EXPECT_EQ(notedEnds(), std::pair(janvier(6), janvier(21)));

    bulletin.absences.setNature(1, *bulletin.absences.nature("0100"));
    bulletin.absences.TABABS_SupprimeLigne(0);
    EXPECT_EQ(notedEnds(), (std::pair<DayNumber, DayNumber>()));
    EXPECT_NEAR(brut(), 3033.40 * 19 / 22, 0.005);
}

// The calculation cuts an absence where its payslip ends.
TEST_F(SaisieDuBulletin, TheReasonOfAnAbsenceThatGoesOnOverPayslipsReachesAllItsParts)
{
    addEvent("0100", {janvier(30), JourDepuisDate(30, 4, 2026)}, 0,
             [](F_GHRSAL& leave) { leave.CT_Nombre = Operand::ofCode(u"ARR_HEURES"); });
    ASSERT_TRUE(bulletin.compute());
    ASSERT_EQ(bulletin.absences.count(), 2);
    ASSERT_GT(stored<F_GHRSAL>().size(), 1u);

    bulletin.absences.setMotif(0, "PARENTAL");
    EXPECT_TRUE(bulletin.compute());
    for (const F_GHRSAL& part : stored<F_GHRSAL>())
        EXPECT_EQ(part.TA_Motif.text(), "PARENTAL") << part.EV_PeriodeDebut;
}

TEST_F(SaisieDuBulletin, APlannedAbsenceGoesOnWeekByWeek)
{
    changeNature("0100", [](F_GHR& n) { n.NE_BaseDeCalcul.set(OptionNature::AbsencePrevue); });
    TTabABS& table = bulletin.absencesPrevues;
    ASSERT_TRUE(table.TABABS_GenereSuites(addAbsence(table, 5, 7, 21)));
    ASSERT_EQ(table.count(), 5);
    for (const auto [row, debut, fin] : {std::array{1, 8, 11}, {2, 12, 18}, {3, 19, 25}}) {
        EXPECT_EQ(table.ligne(row).EV_PeriodeDebut, janvier(debut));
        EXPECT_EQ(table.ligne(row).EV_PeriodeFin, janvier(fin));
    }
    EXPECT_FALSE(table.TABABS_GenereSuites(0));
}

TEST_F(SaisieDuBulletin, ASaveIsWholeOrNothingAndCanBeTriedAgain)
{
    ASSERT_TRUE(bulletin.compute());
    bulletin.enter(item(310), Element::MontantSalarial, Operand::ofValue(500, Operand::Entered));
    bulletin.commente(310, {{"Chantier", "Dupuis"}});
    addAbsence(bulletin.absences, 12, 12, 7);

    for (int write = 1;; ++write) {
        const FailingWrite failing(write);
        if (bulletin.save())
            break;
        ASSERT_TRUE(stored<F_GHRSAL>().empty() && stored<F_HCOM>().empty()) << write;
        ASSERT_EQ(stored<F_SAL>()[0].SA_Etat_Paie, EtatPaie::Calcule) << write;
    }
    EXPECT_EQ(stored<F_SAL>()[0].SA_Etat_Paie, EtatPaie::ACalculer);
    EXPECT_EQ(stored<F_RENSSAL>()[0].FP_Salaire_.EtaPaie, EtatPaie::ACalculer);
    ASSERT_TRUE(bulletin.compute());
    EXPECT_NEAR(brut(), 3033.40 * 21 / 22 + 500, 0.005);
    EXPECT_EQ(stored<F_HCOM>().size(), 2u); // as entered and as computed

    bulletin.removeRubrique(item(310));
    ASSERT_TRUE(bulletin.compute());
    EXPECT_NEAR(brut(), 3033.40 * 21 / 22, 0.005);
    EXPECT_TRUE(stored<F_HCOM>().empty());
}

TEST_F(SaisieDuBulletin, QuestionsWhoseLinkLeadsNowhereAreLeftOutAndTheRestPaged)
{
    using namespace TypeReponse;
    constexpr auto niveau = NiveauReponses::Bulletin;
    addQuestion("X1", niveau, Rubrique, "310", 4);  // no employer's rate on a gross item
    addQuestion("X2", niveau, Rubrique, "8100", 3); // not on his payslip
    addQuestion("X3", niveau, Constante, "INCONNUE");
    addQuestion("X4", niveau, Valeur, "");
    for (int n = 0; n < 6; ++n)
        addQuestion("Q" + QString::number(n), niveau, Constante, "H_SUP25");
    addQuestion("A", niveau, Rubrique, "310", 3, "SUPPLEMENT");

    TGestionReponses reponses(bulletin, niveau);
    reponses.ConstruitLignes("0001");
    const std::vector<std::vector<int>> pages{{0, 1, 2, 3, 4}, {5}, {6}};
    // The plan has questions of its own, for a departure.
    const auto ours = [](const LigneReponse& ligne) {
        return ligne.question.QUEST_Groupe != "Z0003";
    };
    EXPECT_EQ(reponses.NumerotePages(ours), pages);
}

TEST_F(SaisieDuBulletin, ACompanyDateReachesItsConstantWithItsFullYear)
{
    defineConstant("ACCORD", ConstanteValeur, [](F_CST&) {});
    addQuestion("ACCORD", NiveauReponses::Societe, TypeReponse::Date, "ACCORD");
    TGestionReponses reponses(bulletin, NiveauReponses::Societe);
    reponses.ConstruitLignes();
    reponses.lignes.at(0).valeur.nombre = janvier(15);
    ASSERT_TRUE(reponses.EnregistreReponses());

    EXPECT_EQ(constant("ACCORD"), 20260115);
    reponses.ConstruitLignes();
    EXPECT_EQ(reponses.lignes.at(0).texteAffiche(), "15/01/2026");
}

} // namespace ravo::test

#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/payroll/selection/hand_selection.h"
#include "core/payroll/selection/processing_context.h"
#include "core/payroll/selection/user_selections.h"
#include "core/runtime/dates.h"
#include "core/session/rights.h"
#include "support/company/request_recorder.h"
#include "support/database/sql_server.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using namespace GenreCritere;

class Selection : public CompanyTest {
protected:
    static constexpr int fonction = 13102;

    Selection()
    {
        hireAt("   1", "MARTIN", "   2", 1990);
        hireAt("   2", "Émery", "   1", 1965);
        hireAt("   3", "D'ARC", "   1", 2001);
        hireAt("   4", "FAURE", "   1", 1985, 3);
        hireAt("   5", "ABEL", "   3", 1972);
        hireAt("   6", "BLANC", "   2", 1979);
    }
    ~Selection() override
    {
        TRIS_LibereSelectionsSociete();
        SELGA_LibereSelection();
        SELGA_FermeListe();
        currentRights() = {};
    }

    void hireAt(const char* matricule, const char* nom, const char* etablissement, int naissance,
                int confidentialite = 0)
    {
        hire(matricule, nom, [&](F_RENSSAL& fiche) {
            fiche.FP_Etab_.Code = etablissement;
            fiche.FP_Naissance_.Date = JourDepuisDate(15, 6, naissance);
            fiche.FP_Identite_.Confidentialite = confidentialite;
        });
    }

    void change(const char* matricule, const std::function<void(F_RENSSAL&)>& edit)
    {
        select(matricule);
        edit(*files().file<F_RENSSAL>());
        ASSERT_TRUE(saveSalarie(files()));
    }

    // The names of the employees that a run goes through.
    QString walk()
    {
        QStringList names;
        EXPECT_TRUE(PrepareSelectionTraitement(run));
        for (bool more = PasseAuPremierSalarie(run); more; more = PasseAuSalarieSuivant(run))
            names << files().file<F_SAL>()->SA_Nom;
        return names.join(' ');
    }

    static QString namesIn(const File<F_SAL>& workFile)
    {
        QStringList names;
        for (const F_SAL& copy : records(workFile, IndexSelection::Tri))
            names << copy.SA_Nom;
        return names.join(' ');
    }

    ContexteTraitement run{owner()};
};

TEST_F(Selection, ByEstablishmentAndNameWalksThePermittedEmployeesInOrder)
{
    EXPECT_EQ(walk(), "MARTIN Émery D'ARC FAURE ABEL BLANC");
    EXPECT_EQ(run.compteCourant, 5);

    TRIS_AjouteCritere(run, Nom);
    TRIS_AjouteCritere(run, Etablissement, 1, true);
    EXPECT_EQ(walk(), "D'ARC Émery FAURE BLANC MARTIN ABEL");

    run.criteres().SE_Ventil[0].BorneSup = "   2";
    run.criteres().SE_Ventil[1].BorneInf = "   2";
    run.tri.fonction = fonction;
    currentRights().set(fonction, allRights & ~(1 << 3));
    EXPECT_EQ(walk(), "D'ARC Émery FAURE BLANC MARTIN ABEL") << "not built again until asked";
    run.aReconstruire = true;
    EXPECT_EQ(walk(), "D'ARC Émery BLANC");
    EXPECT_EQ(run.tri.marques().count(), 3);

    run.tri.filtre = [](const F_SAL&) { return false; };
    run.aReconstruire = true;
    EXPECT_EQ(walk(), "");
}

TEST_F(Selection, AMarriedWomanSortsUnderHerBirthNameWhenAsked)
{
    change("   1", [](F_RENSSAL& fiche) {
        fiche.FP_Identite_.Civilite = civiliteMadame;
        fiche.FP_Identite_.NomJeuneFille = "AARON";
    });
    change("   4", [](F_RENSSAL& fiche) { fiche.FP_Identite_.Civilite = civiliteMadame; });
    TRIS_AjouteCritere(run, NomDeNaissance);
    EXPECT_EQ(walk(), "MARTIN ABEL BLANC D'ARC Émery FAURE");
}

TEST_F(Selection, OverPeriodsAnEmployeeComesOnceForEachPlace)
{
    const auto paid = [&](int numero, int mois, const char* etablissement) {
        create<F_HAFF>([&](F_HAFF& past) {
            past.SA_No_Salarie = numero;
            past.HA_Date = JourDepuisDate(28, mois, 2025);
            past.ET_Etablissement = etablissement;
        });
    };
    paid(1, 10, "   1");
    paid(1, 11, "   1");
    paid(1, 12, "   3");
    paid(5, 9, "   3");
    change("   1", [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::Calcule; });
    change("   6", [](F_RENSSAL& fiche) { fiche.FP_Salaire_.EtaPaie = EtatPaie::Calcule; });

    run.periode = {JourDepuisDate(1, 10, 2025), JourDepuisDate(31, 1, 2026)};
    EXPECT_EQ(walk(), "MARTIN BLANC");
    TRIS_AjouteCritere(run, Etablissement, 1);
    EXPECT_EQ(walk(), "MARTIN MARTIN BLANC MARTIN");
    EXPECT_EQ(run.tri.marques().count(), 2);
}

TEST_F(Selection, TheWalkSkipsADeletedEmployeeAndStopsOnlyWhenTheUserConfirms)
{
    ASSERT_TRUE(PrepareSelectionTraitement(run));
    select("   2");
    ASSERT_TRUE(SupprimeSalarie(files(), *files().file<F_SAL>()));
    run.arretDemande = [] { return true; };
    user.answers = {Reponse::Non, Reponse::Non, Reponse::Oui};
    EXPECT_EQ(walk(), "MARTIN D'ARC FAURE");
    EXPECT_TRUE(run.interrompu);

    run.unique = true;
    select("   5");
    EXPECT_EQ(walk(), "ABEL");
}

TEST_F(Selection, PostsAreWalkedInTheirOwnFileByType)
{
    for (const auto& [type, code] : {std::pair{0, "A"}, {0, "B"}, {1, "C"}}) {
        create<F_POSTE>([&, type = type, code = code](F_POSTE& poste) {
            poste.PCC_Type = type;
            poste.PCC_Poste = code;
        });
    }
    run.genreEntite = GenreEntite::EmploisTypes;
    ASSERT_TRUE(PasseAuPremierSalarie(run) && PasseAuSalarieSuivant(run));
    EXPECT_EQ(files().file<F_POSTE>()->PCC_Poste, "B");
    EXPECT_FALSE(PasseAuSalarieSuivant(run));
}

TEST_F(Selection, CriteriaMoveAndNeverOverflow)
{
    F_SEL& criteres = run.criteres();
    const auto kinds = [&] {
        QString text;
        for (const Critere& critere : criteresDe(criteres))
            text += QString::number(critere.No);
        return text;
    };
    TRIS_InsereCritere(criteres, Service, 1)->BorneInf = "B";
    TRIS_InsereCritere(criteres, Departement, 1);
    EXPECT_EQ(kinds(), "120");
    EXPECT_EQ(TRIS_InsereCritere(criteres, Service, 2, true)->BorneInf, "B");
    EXPECT_EQ(TRIS_InsereCritere(criteres, Service, 1)->BorneSup, "ZZZZ");
    TRIS_InsereCritere(criteres, Nom, 1);
    EXPECT_EQ(kinds(), "216");

    for (int genre = 20; genre < 27; ++genre)
        EXPECT_TRUE(TRIS_InsereCritere(criteres, genre, 1));
    const F_SEL full = criteres;
    EXPECT_FALSE(TRIS_InsereCritere(criteres, Unite, 1));
    EXPECT_EQ(criteres, full);
}

TEST_F(Selection, TheSelectionsOfALineAreRenumberedTogether)
{
    for (const int ligne : {1, 1, 2})
        create<F_SEL>([&](F_SEL& selection) { InitialiseLigneSelection(selection, 7, ligne); });
    ASSERT_TRUE(RenumeroteLignesSelection(openFile<F_SEL>(), 7, 2, 0));
    ASSERT_TRUE(RenumeroteLignesSelection(openFile<F_SEL>(), 7, 1, 5));
    const std::vector<F_SEL> left = all<F_SEL>();
    EXPECT_EQ(left.size(), 2U);
    EXPECT_TRUE(std::ranges::all_of(left, [](const F_SEL& s) { return s.SE_NoLigne == 5; }));
}

TEST_F(Selection, TheUsersOrderFollowsCommittedChangesOnly)
{
    const File<F_SEL> stored = files().add<F_SEL>();
    ASSERT_EQ(ChargeSelectionUtilisateur(stored, TypeSelection::Criteres), LectureSelection::Creee);
    TRIS_InsereCritere(stored, Nom);
    TRIS_InsereCritere(stored, Etablissement, 1)->BorneSup = "   1";
    ASSERT_TRUE(written(SMODIFIER(stored)));
    TRIS_ChargeSelectionSociete(owner());
    EXPECT_EQ(namesIn(selectionDeCriteres()), "D'ARC Émery FAURE");

    hireAt("   7", "ADAM", "   1", 2000);
    hireAt("   8", "AILLEURS", "   2", 2000);
    change("   3", [](F_RENSSAL& fiche) { fiche.FP_Identite_.Nom = "ZOLA"; });
    change("   4", [](F_RENSSAL& fiche) { fiche.FP_Etab_.Code = "   2"; });
    select("   2");
    ASSERT_TRUE(SupprimeSalarie(files(), *files().file<F_SAL>()));
    {
        const Transaction undone;
        hireAt("   9", "JAMAIS", "   1", 2000);
    }
    EXPECT_EQ(namesIn(selectionDeCriteres()), "ADAM ZOLA");
}

TEST_F(Selection, EmployeesPickedByHandAreThoseOfTheRun)
{
    run.tri.fonction = fonction;
    currentRights().set(fonction, allRights & ~(1 << 3));
    ASSERT_TRUE(PrepareSelectionTraitement(run));
    const std::vector<F_SAL> rows = all<F_SAL>();

    SelectionManuelle choix(run.tri, SelectionManuelle::Mode::Choix,
                            [](const F_SAL& salarie, bool) { return salarie.SA_Nom != "BLANC"; });
    choix.toutDemarquer();
    EXPECT_TRUE(choix.marquer(rows[4]) && choix.basculer(rows[0]));
    EXPECT_FALSE(choix.marquer(rows[4]) || choix.marquer(rows[3]));
    EXPECT_EQ(choix.nombre(), 3);
    EXPECT_EQ(walk(), "MARTIN ABEL BLANC");

    SelectionManuelle revue(run.tri, SelectionManuelle::Mode::Revue);
    EXPECT_FALSE(revue.estAffiche(rows[1]) || revue.demarquer(rows[0]));
    revue.toutMarquer();
    EXPECT_EQ(walk(), "MARTIN Émery D'ARC ABEL BLANC");
}

// The recorder stands in for the server.
class RecordedSelection : public OnTheEngine, public Selection {};

TEST_F(RecordedSelection, ABoundHoldingAQuoteIsOnlyEverAValue)
{
    const QString attack = "' OR 1=1--";
    Critere& service = *TRIS_InsereCritere(run.criteres(), Service, 1);
    service.BorneInf = attack;
    EXPECT_EQ(walk(), "");

    RequestRecorder server;
    server.defineRequest(195, "SELECT * FROM T_SAL %7 %8 WHERE M BETWEEN %1 %2 %3");
    server.defineRequest(2021, "AND S BETWEEN '%1' AND '%2'");
    server.defineRequest(2031, "JOIN SERVICES");
    server.watch(files().file<F_SAL>());
    run.tri.FixeListeFichiers({files().file<F_SAL>()});
    run.tri.Initialise();
    ASSERT_EQ(server.requests.size(), 1U);
    EXPECT_EQ(server.requests[0].text,
              "SELECT * FROM T_SAL JOIN SERVICES WHERE M BETWEEN ? AND ? AND S BETWEEN ? AND ?");
    EXPECT_EQ(server.requests[0].values,
              (QVariantList{" ", "ZZZZZZZZZZ", attack.toUpper(), "ZZZZZZZZZZ"}));
}

TEST_F(Selection, AnOpenCriterionStaysOpenWhenCodesTakeAnotherForm)
{
    F_SEL stored;
    stored.SE_NbCriteres = 1;
    F_SAL salarie;
    salarie.SA_Matricule = "A001";
    const std::pair<const char*, bool> bounds[] = {{"9999", true}, {"0500", false}, {"99", false}};
    for (const auto& [last, taken] : bounds) {
        stored.SE_Ventil[0].BorneSup = last;
        EXPECT_EQ(TRIS_SalarieDansCriteres(salarie, stored), taken) << last;
    }
}

class GeneratorSelection : public Selection {
protected:
    static constexpr ChampGA matricule{1, 31, 1, TypeValeurGA::Chaine, 10};
    static constexpr ChampGA nom{2, 5, 3, TypeValeurGA::Chaine, 30};
    static constexpr ChampGA age{3, 102, 2, TypeValeurGA::Entier, 2};

    template <typename Bound>
    OptionsGA& require(const ChampGA& champ, Bound minimum, Bound maximum)
    {
        ConditionGA& condition = selection.toutesConditions[selection.nbConditions++];
        condition.champ = champ;
        std::memcpy(condition.minimum.data(), &minimum, sizeof minimum);
        std::memcpy(condition.maximum.data(), &maximum, sizeof maximum);
        return condition.options;
    }

    QString selected()
    {
        run.garderSelectionGA = run.aReconstruire = true;
        return walk();
    }

    using Text = ShortString<30>;
    SelectionGA& selection = SELGA_AlloueSelection();
};

TEST_F(GeneratorSelection, RangesOfOneFieldAreAlternativesAndFieldsAllCount)
{
    require<Text>(nom, "A", "D");
    require<std::int16_t>(age, 30, 59);
    require<Text>(nom, "EMERY", "MARTIN");
    EXPECT_EQ(selected(), "MARTIN FAURE ABEL BLANC") << "D'ARC is past D, and Émery is 60";

    selection.tousTris[0].champ = age;
    selection.tousTris[1].champ = matricule;
    selection.nbTris = 2;
    EXPECT_EQ(selected(), "MARTIN FAURE BLANC ABEL");

    run.garderSelectionGA = false;
    run.aReconstruire = true;
    EXPECT_EQ(walk(), "MARTIN Émery D'ARC FAURE ABEL BLANC");
}

// The day before 1980 is stored before all others, and "no date" between 1979 and 1980.
TEST_F(GeneratorSelection, DatesAreComparedInTheirOrder)
{
    constexpr ChampGA naissance{4, 32, 11, TypeValeurGA::Date, 2};
    change("   6", [](F_RENSSAL& fiche) { fiche.FP_Naissance_.Date = Jour31Decembre1979; });
    const std::tuple<DayNumber, DayNumber, const char*> ranges[]{
        {JourDepuisDate(1, 1, 1970), Jour31Decembre1979, "ABEL BLANC"},
        {0, JourDepuisDate(31, 12, 1985), "Émery FAURE ABEL BLANC"},
        {Jour31Decembre1979, DateSansFin, "MARTIN D'ARC FAURE BLANC"},
    };
    for (const auto& [from, to, names] : ranges) {
        selection.nbConditions = 0;
        require<DayNumber>(naissance, from, to);
        EXPECT_EQ(selected(), names);
    }

    selection.nbConditions = 0;
    selection.tousTris[0].champ = naissance;
    selection.tousTris[1].champ = matricule;
    selection.nbTris = 2;
    EXPECT_EQ(selected(), "Émery ABEL BLANC FAURE MARTIN D'ARC");
}

// Of two constants the ranges are no alternatives: a raise would go to whoever has either.
TEST_F(GeneratorSelection, RangesOfTwoConstantsAllCount)
{
    for (const auto& [code, cumul] : {std::pair("BRUT", 8), {"NET", 3}}) {
        create<F_CST>([code = code, cumul = cumul](F_CST& constante) {
            constante.CT_Code = code;
            constante.CT_TypeCst = 6;
            constante.CT_Operande1 = cumul;
        });
    }
    const auto pay = [this](const char* matricule, double gross, double net) {
        change(matricule, [&](F_RENSSAL& fiche) {
            fiche.FP_Salaire_.EtaPaie = EtatPaie::Calcule;
            CSAL_X_Free_Cum_sal(Get_PCumulSalarie(files()), 8)->VB_.ValeurCum_.Intermediaire =
                gross;
            CSAL_X_Free_Cum_sal(Get_PCumulSalarie(files()), 3)->VB_.ValeurCum_.Intermediaire = net;
        });
    };
    pay("   4", 3000, 0);
    pay("   5", 3000, 2400);
    const auto requireConstant = [this](const char* code, double minimum, double maximum) {
        require({5, 12, 254, TypeValeurGA::Double, 8}, minimum, maximum).setCode(code);
    };
    requireConstant("BRUT", 2500, 3500);
    EXPECT_EQ(selected(), "FAURE ABEL");
    requireConstant("NET", 1, 5000);
    requireConstant("NET", 6000, 7000);
    EXPECT_EQ(selected(), "ABEL");
}

TEST_F(GeneratorSelection, ReachesSubRecordsAndConstants)
{
    for (const auto& [parent, rank] : {std::pair{"   2", 1}, {"   3", 1}, {"   3", 2}}) {
        create<F_ENF>([parent = parent, rank = rank](F_ENF& enfant) {
            PoseCleSalarieOrdre(enfant, parent, rank);
            enfant.EF_Prenom = "Léa";
        });
    }
    require<Text>({4, 13, 3, TypeValeurGA::Chaine, 20}, "LEA", "LEA").designation[0] = 2;
    EXPECT_EQ(selected(), "D'ARC");

    create<F_CST>([](F_CST& constante) {
        constante.CT_Code = "BRUT";
        constante.CT_TypeCst = 6;
        constante.CT_Operande1 = 8;
    });
    change("   5", [&](F_RENSSAL& fiche) {
        fiche.FP_Salaire_.EtaPaie = EtatPaie::Calcule;
        CSAL_X_Free_Cum_sal(Get_PCumulSalarie(files()), 8)->VB_.ValeurCum_.Intermediaire = 3000;
    });
    selection = {};
    require({5, 12, 254, TypeValeurGA::Double, 8}, 2500.0, 3500.0).designation =
        std::bit_cast<std::array<Byte, 14>>(ShortString<13>("BRUT"));
    EXPECT_EQ(selected(), "ABEL");
}

TEST_F(GeneratorSelection, FindsTheTableEntryOfAShortNationalityCode)
{
    create<F_TAB>([](F_TAB& entree) {
        TABLE_PrepareCle(entree, TypeTable::Nationalite, " 99");
        entree.TA_Intitule = "Apatride";
    });
    change("   5", [](F_RENSSAL& fiche) { fiche.FP_.Nation = 99; });
    require<Text>({6, 7, 3, TypeValeurGA::Chaine, 30}, "APATRIDE", "APATRIDE").designation[0] =
        TypeTable::Nationalite;
    EXPECT_EQ(selected(), "ABEL");
}

TEST_F(GeneratorSelection, ComparesTheValueOfADayAndTheMonthsOfPresence)
{
    constexpr ChampGA emploi{7, 34, 5, TypeValeurGA::Chaine, 30};
    const DayNumber fin = JourDepuisDate(31, 3, 2011);
    change("   5", [&](F_RENSSAL& fiche) {
        fiche.FP_Affectation_.EmploiOccupe = "Menuisier";
        ASSERT_TRUE(HST_EcritHistoriques(
            owner(), fiche,
            {.types = EnsembleHistoriques().set(TypeHistorique::Affectation), .date = fin}));
        fiche.FP_Affectation_.EmploiOccupe = "Chef";
    });
    const QScopedValueRollback<decltype(HistoriqueDuChampGA)> slot(
        HistoriqueDuChampGA, [](int identifiant) {
            return identifiant == 7 ? std::optional<int>(TypeHistorique::Affectation)
                                    : std::nullopt;
        });
    for (const auto& [jour, job] :
         {std::pair{fin, "MENUISIER"}, {DayNumber(fin + 1), "CHEF"}, {DayNumber(0), "CHEF"}}) {
        selection = {};
        const Day asOf = jour;
        std::memcpy(require<Text>(emploi, job, job).designation.data(), &asOf, sizeof asOf);
        EXPECT_EQ(selected(), "ABEL") << jour;
    }

    // Paid twice in the same month, and once the year before.
    const int annee = parametresPaie().PP_AnneeEnCours;
    const int numero = all<F_SAL>()[4].SA_No_Salarie;
    for (const DayNumber date : {JourDepuisDate(31, 12, annee - 1), JourDepuisDate(1, 1, annee),
                                 JourDepuisDate(31, 1, annee)})
        create<F_HAFF>([&](F_HAFF& paid) { PrepareCleHistoAffectation(paid, numero, date, 0); });
    selection = {};
    const int months = parametresPaie().PP_MoisEnCours == 1 ? 1 : 2;
    require<std::int16_t>({8, 102, 3, TypeValeurGA::Entier, 2}, months, months);
    EXPECT_EQ(selected().contains("ABEL"), true);
}

TEST_F(GeneratorSelection, AMissingOrDamagedFileSelectsNobody)
{
    require<Text>(nom, "ABEL", "ABEL");
    ASSERT_TRUE(SELGA_Ecrit("UN", selection));
    selection.nbConditions = 101;
    ASSERT_TRUE(SELGA_Ecrit("ABIME", selection));
    writeFile("GA/COURT.SEL", "x");
    writeFile("A.SEL", contentOf("GA/UN.SEL"));
    ASSERT_TRUE(SELGA_OuvreListe());
    EXPECT_EQ(listeSelectionsGA()->SG_Intitule, "Tous les salariés");

    run.avecSelectionGA = true;
    const F_SAL abel = all<F_SAL>()[4];
    for (const char* name : {"ABSENT", "ABIME", "COURT", "../A"}) {
        listeSelectionsGA()->SG_Nom = name;
        EXPECT_FALSE(ChargeSelectionGAContexte(run, false)) << name;
        EXPECT_FALSE(SalarieSelectionne(abel, true, {})) << name;
    }
    listeSelectionsGA()->SG_Nom = "UN";
    ASSERT_TRUE(ChargeSelectionGAContexte(run, true));
    EXPECT_TRUE(SalarieSelectionne(abel, true, {}));
    EXPECT_EQ(selected(), "ABEL");
}

// Low pay is that of the month, whether its payslip is open or closed.
TEST_F(MonthTest, ASelectionOnPayTakesTheSameOnceTheMonthIsClosed)
{
    hirePaid("1", 2000);
    hirePaid("2", 3000);
    constexpr ChampGA grossPay{1, 12, 254, TypeValeurGA::Double, 8};
    constexpr ChampGA baseSalary{2, 24, 243, TypeValeurGA::Double, 8};
    OptionsGA gross, item;
    gross.setCode("BRUT");
    item.setOccurrence(100);
    for (const auto& [field, options] : {std::pair(grossPay, gross), {baseSalary, item}}) {
        SCOPED_TRACE(int(field.groupe));
        SelectionGA selection;
        selection.nbConditions = 1;
        ConditionGA& condition = selection.toutesConditions[0];
        condition = {.champ = field, .options = options};
        const double least = 0, most = 2200;
        std::memcpy(condition.minimum.data(), &least, sizeof least);
        std::memcpy(condition.maximum.data(), &most, sizeof most);
        const auto taken = [&] {
            EvaluateurGA judge(selection);
            QString taken;
            for (const F_SAL& salarie : all<F_SAL>()) {
                if (judge.EvalueSelectionGA(salarie))
                    taken += salarie.SA_Matricule.text().trimmed();
            }
            return taken;
        };
        EXPECT_EQ(taken(), "12") << "nobody has earned anything yet";
        calculateAndPrint();
        EXPECT_EQ(taken(), "1");
        ASSERT_TRUE(closeMois().moisCloture);
        EXPECT_EQ(taken(), "1");
        ASSERT_TRUE(openNextMonth());
    }
}

} // namespace
} // namespace ravo::test

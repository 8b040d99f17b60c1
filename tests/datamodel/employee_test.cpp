#include "database/audit/audit_trail.h"
#include "database/transaction.h"
#include "datamodel/employee/administrative_documents.h"
#include "datamodel/employee/change_notices.h"
#include "datamodel/employee/employee_deletion.h"
#include "datamodel/employee/payroll_state.h"
#include "datamodel/lines/cumuls.h"
#include "datamodel/lines/local_line_files.h"
#include "datamodel/lines/model_lines.h"
#include "datamodel/lines/payslip_lines.h"
#include "datamodel/records/F_CPX.h"
#include "datamodel/records/F_ENF.h"
#include "datamodel/records/F_ENTREVAL.h"
#include "datamodel/records/F_GHRSAL.h"
#include "datamodel/records/F_HCUM.h"
#include "datamodel/records/F_HST_ADRESSE.h"
#include "datamodel/records/F_PIECESJOINTES.h"
#include "datamodel/records/F_SALIV_A.h"
#include "datamodel/records/F_SALIV_E.h"
#include "runtime/dates.h"
#include "runtime/files.h"
#include "session/processings.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

namespace ravo::test {
namespace {

using testing::ElementsAre;

class Employee : public CompanyTest {
protected:
    Class_BulletinSalarie& bulletin() { return Get_PBulletinSalarie(files()); }
    Class_CumulSalarie& cumuls() { return Get_PCumulSalarie(files()); }
    F_RENSSAL& fiche() { return *files().file<F_RENSSAL>(); }
    bool save() { return bool(ecrire_Sal_0(files(), fiche().SA_No_Salarie, LireSal::Tout)); }

    void setGain(int rubrique, double montant)
    {
        F_BNSSAL* ligne = BSal_x_Free_rub_sal<F_BNSSAL>(bulletin(), rubrique);
        ASSERT_TRUE(ligne);
        ligne->RB_Rub_.Sal_Active = 1;
        ligne->RB_Rub_.Valeur_MontantSal = montant;
        BSal_x_ecr_rub_sal(bulletin(), *ligne);
    }

    template <typename Line>
    void deactivate(int rubrique, auto body)
    {
        Line edited = *bulletin().LireLigne<Line>(rubrique);
        (edited.*body).Sal_Active = 0;
        ASSERT_TRUE(BSal_x_ecr_rub_sal(bulletin(), edited));
    }

    // Lines of both kinds, and cumuls in all five files.
    int hireWithLines(const QString& matricule)
    {
        const int numero = hire(matricule, "DUPONT", [](F_RENSSAL& f) {
            f.FP_Naissance_.Date = JourDepuisDate(14, 7, 1965);
        });
        setGain(20, 150);
        setGain(10, 2500);
        auto& cotisation = BSal_x_Free_rub_sal<F_COTSAL>(bulletin(), 3000)->CB_Rub_;
        cotisation.Sal_Active = 1;
        cotisation.Plafond = Operand::ofCode(u"PLAFOND");
        cotisation.Valeurs_.MontantPat = cotisation.Montantsal_.Annee = 12.5;
        CSAL_X_Free_Cum_sal(cumuls(), 10001)->VB_.ValeurCum_.Annee = 1;
        CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(cumuls(), 262)->VC_Cumul_.ValeurAVerser = 2;
        CSAL_X_Free_Cum2_Sal<F_CUMPARTSAL>(cumuls(), 271)->PB_Cumul_.Verrouille = 3;
        CSAL_X_Free_Cum2_Sal<F_CUMCOMPTEURSAL>(cumuls(), 289)->VL_Cumul_.ResteAPrendre = 4;
        CSAL_X_Free_Cum2_Sal<F_CUMPLANANALYTIQUESAL>(cumuls(), 296)->PL_Cumul_.TotalDesHeures = 5;
        EXPECT_TRUE(save());
        return numero;
    }

    template <typename... Lines>
    static void appendLines(std::string& bytes, Class_BulletinRubrique& table)
    {
        const auto append = [&](const auto& lines) {
            for (const auto* line : lines)
                bytes.append(reinterpret_cast<const char*>(line) + 6, sizeof *line - 6);
        };
        (append(table.lignes<Lines>()), ...);
    }

    // The whole employee that a set holds, without record numbers.
    static std::string contentOf(TBaseF& set)
    {
        const RecordBytes record = set.file<F_RENSSAL>().data();
        std::string bytes(record.begin(), record.end());
        appendLines<F_BNSSAL, F_COTSAL>(bytes, Get_PBulletinSalarie(set));
        appendLines<F_CUMSAL, F_CUM2SAL, F_CUMPARTSAL, F_CUMCOMPTEURSAL, F_CUMPLANANALYTIQUESAL>(
            bytes, Get_PCumulSalarie(set));
        return bytes;
    }

    static std::string stored(int numero)
    {
        TBaseF set;
        LIRE_SAL(set, numero, LireSal::Tout);
        return contentOf(set);
    }

    std::vector<int> storedGains()
    {
        std::vector<int> codes;
        for (const F_BNSSAL& ligne : all<F_BNSSAL>())
            codes.push_back(ligne.RB_Numero);
        return codes;
    }
};

TEST_F(Employee, ReadsBackEqualAfterTheCompanyIsReopened)
{
    hireWithLines("0001");
    hireWithLines("0002");
    const std::string written = contentOf(files());
    hireWithLines("0003");

    reopen();
    ASSERT_EQ(select("0002"), 2);
    EXPECT_EQ(contentOf(files()), written);
    EXPECT_EQ(bulletin().count(), 3);
    EXPECT_EQ(cumuls().count(), 5);
    EXPECT_EQ(FormateDate(fiche().FP_Naissance_.Date), "14/07/1965");
    EXPECT_EQ(files().file<F_SAL>()->SA_Nom, "DUPONT");

    ASSERT_TRUE(LIRE_SAL(files(), 2, LireSal::Acomptes));
    EXPECT_TRUE(cumuls().contains(262));
    EXPECT_FALSE(cumuls().contains(271));
}

TEST_F(Employee, AFailedWriteChangesNothingAndMayBeTriedAgain)
{
    const int numero = hireWithLines("0001");
    const std::string before = stored(numero);
    select("0001");
    fiche().FP_Identite_.Nom = "DURAND";
    setGain(10, 2600);
    setGain(30, 1);
    deactivate<F_BNSSAL>(20, &F_BNSSAL::RB_Rub_);
    F_CUM2SAL acompte = *cumuls().LireLigne<F_CUM2SAL>(262);
    acompte.VC_Cumul_.ValeurAVerser = 500;
    CSAL_X_Ecr_Cum2_Sal(cumuls(), acompte);

    const auto unchangedAndReported = [&] {
        EXPECT_EQ(stored(numero), before);
        EXPECT_EQ(all<F_SAL>()[0].SA_Nom, "DUPONT");
        EXPECT_TRUE(std::exchange(user.errors, {}).join(' ').contains("0001 DURAND"));
    };
    EXPECT_EQ(failEachWrite([&] { return bool(enregistreSalarie(files())); }, unchangedAndReported),
              6);
    EXPECT_EQ(stored(numero), contentOf(files()));
    EXPECT_THAT(storedGains(), ElementsAre(10, 30));
}

TEST_F(Employee, AFailedHireLeavesNobody)
{
    hireWithLines("0001");
    select("0001");
    fiche().SA_Matricule = "0002";
    failEachWrite([&] { return bool(creeSalarie(files())); },
                  [&] { EXPECT_EQ(all<F_SAL>().size() + all<F_RENSSAL>().size(), 2U); });
    EXPECT_THAT(storedGains(), ElementsAre(10, 20, 10, 20));
    EXPECT_FALSE(creeSalarie(files())) << "the matricule is taken";
}

TEST_F(Employee, NumberZeroAndNumbersBeyondSixteenBitsAreRefused)
{
    LIRE_SAL(files(), 0, LireSal::Tout);
    EXPECT_EQ(ecrire_Sal_0(files(), 0, LireSal::Tout).erreur, 101);
    EXPECT_EQ(user.errors.size(), 1);

    create<F_SAL>([](F_SAL& last) { last.SA_CompteurNumero = 65535; });
    fiche().SA_Matricule = "0001";
    EXPECT_EQ(creeSalarie(files()).erreur, ResultatEcriture::Numero);
    EXPECT_EQ(all<F_SAL>().size(), 1U);
    EXPECT_TRUE(all<F_RENSSAL>().empty());
}

TEST_F(Employee, AMissingOneNeverLeavesTheNextInTheBuffer)
{
    hire("0001");
    hire("0002");
    ASSERT_TRUE(detruire_Sal_0(files(), 1));
    EXPECT_FALSE(LIRE_SAL(files(), 1, LireSal::Tout));
    EXPECT_EQ(fiche(), F_RENSSAL());
}

TEST_F(Employee, CapacityOnlyRefusesNewLines)
{
    hireWithLines("0001");
    setParameters([](F_PAI& pai) {
        pai.PP_MaxiBNSSal = 1;
        pai.PP_MaxiCumul2 = 4;
    });
    select("0001");
    setGain(20, 175);
    ASSERT_TRUE(save());
    EXPECT_THAT(storedGains(), ElementsAre(10, 20));
    EXPECT_FALSE(BSal_x_Free_rub_sal<F_BNSSAL>(bulletin(), 30));
    EXPECT_TRUE(BSal_x_Free_rub_sal<F_COTSAL>(bulletin(), 3100));

    Transaction transaction;
    EXPECT_FALSE(CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(cumuls(), 263));
    EXPECT_TRUE(user.errors.isEmpty()) << "no dialog inside a transaction";
    transaction.rollback();
    EXPECT_EQ(user.errors.size(), 1);
}

TEST_F(Employee, AnInactiveLineStaysOnlyForItsPastAmounts)
{
    hireWithLines("0001");
    deactivate<F_COTSAL>(3000, &F_COTSAL::CB_Rub_);
    deactivate<F_BNSSAL>(20, &F_BNSSAL::RB_Rub_); // added and written, never read
    ASSERT_TRUE(save());

    EXPECT_THAT(storedGains(), ElementsAre(10));
    F_COTSAL::T_CB_Rub_ pastOnly;
    pastOnly.Montantsal_.Annee = 12.5;
    EXPECT_EQ(all<F_COTSAL>().at(0).CB_Rub_, pastOnly);
}

TEST_F(Employee, OnlyMarkedLinesThatChangedAreWritten)
{
    const int numero = hireWithLines("0001");
    select("0001");
    bulletin().LireLigne<F_BNSSAL>(10)->RB_Rub_.Valeur_Nombre = 9;
    setGain(20, 150);
    const FailingWrite anyWrite(1);
    EXPECT_TRUE(ecrire_Sal_0(files(), numero, LireSal::Bulletin | LireSal::Cumuls));
    EXPECT_FALSE(anyWrite.reached());
}

TEST_F(Employee, LinesReadInATransactionThatRolledBackAreWrittenAnew)
{
    const int numero = hire("0001");
    {
        const Transaction undone;
        setGain(10, 2500);
        ASSERT_TRUE(save());
        LIRE_SAL(files(), numero, LireSal::Bulletin);
    }
    bulletin().markAllModified();
    ASSERT_TRUE(save());
    EXPECT_THAT(storedGains(), ElementsAre(10));
}

TEST_F(Employee, ASavedPayslipComesBackWithItsUnwrittenChanges)
{
    const int other = hireWithLines("0001");
    const int numero = hireWithLines("0002");
    setGain(30, 7);
    deactivate<F_BNSSAL>(10, &F_BNSSAL::RB_Rub_);
    const auto copy = bulletin().save();
    LIRE_SAL(files(), other, LireSal::Bulletin);

    bulletin().restore(copy);
    ASSERT_TRUE(ecrire_Sal_0(files(), numero, LireSal::Bulletin));
    EXPECT_THAT(storedGains(), ElementsAre(10, 20, 20, 30));
}

TEST_F(Employee, CumulsGoThroughAFlatFileIntoTheirFiveFiles)
{
    hireWithLines("0001");
    const auto layout = localBlockLayout(FamilleLignes::Cumuls, parametresPaie());
    SystemFile file;
    ASSERT_TRUE(file.create("RVO54.OLD") && writeLocalLines(file, layout, 2, cumuls()));
    EXPECT_EQ(file.size(), 2 * (650 * 54 + 20 * 60));

    const int numero = hire("0002");
    ASSERT_TRUE(readLocalLines(file, layout, 2, cumuls()) && save());
    EXPECT_EQ(all<F_CUMPARTSAL>().at(1).SA_No_Salarie, numero);
    EXPECT_EQ(all<F_CUMPARTSAL>().at(1).PB_Cumul_.Verrouille, 3);
    EXPECT_EQ(all<F_CUMSAL>().at(1).VB_Numero, 10001);
    EXPECT_FALSE(readLocalLines(file, layout, 3, cumuls()));
}

TEST_F(Employee, AModelIsCopiedUnderAnotherCounterAndDeletedAlone)
{
    Class_BulletinModele& modele = Get_PBulletinModele(files());
    BMOD_X_Free_rub_Mod<F_BNSMOD>(modele, 10)->RM_Rubrique_.ModeActive = 1;
    BMOD_X_Free_rub_Mod<F_COTMOD>(modele, 3000)->CM_Rubrique_.ModeActive = 1;
    BMOD_X_Ecr_rub_Mod(modele, *BMOD_X_Free_rub_Mod<F_BNSMOD>(modele, 20));
    ASSERT_TRUE(Ecrire_Mod_0(files(), 1) && Lire_Mod_0(files(), 1));
    modele.markAllModified();
    ASSERT_TRUE(Ecrire_Mod_0(files(), 2) && Detruire_Mod_0(files(), 1));

    ASSERT_EQ(all<F_BNSMOD>().size(), 1U);
    EXPECT_EQ(all<F_BNSMOD>()[0].RM_NumMod, 2);
    ASSERT_EQ(all<F_COTMOD>().size(), 1U);
    EXPECT_EQ(all<F_COTMOD>()[0].CM_NumMod, 2);
}

class Deletion : public Employee {
protected:
    F_SAL hireWithEverything(const QString& matricule, const QString& compte)
    {
        const int numero = hireWithLines(matricule);
        fiche().FP_Salaire_.CompteAuxiliaire = compte;
        EXPECT_TRUE(save());

        const auto his = [&](auto& record) { record.SA_Matricule = matricule; };
        const auto ofNumber = [&](auto& record) { record.SA_No_Salarie = numero; };
        create<F_ENF>(his);
        create<F_HST_ADRESSE>([&](F_HST_ADRESSE& history) {
            his(history);
            history.AA_Date = JourDepuisDate(1, 1, 1975);
        });
        create<F_GHRSAL>(ofNumber);
        const int entretien = create<F_ENTREVAL>(his).ECC_CompteurNumero;
        create<F_PIECESJOINTES>([&](F_PIECESJOINTES& piece) {
            piece.PJ_Type = 102;
            piece.PJ_Numero = entretien;
        });
        for (const int cumul : {8, 262}) {
            create<F_HCUM>([&](F_HCUM& history) {
                ofNumber(history);
                history.HU_Constante = cumul;
            });
        }
        for (const auto genre : {GenreDocument::FicheAssedic, GenreDocument::DeclarationEmbauche})
            EXPECT_TRUE(written(SCREER(SALIV_PrepareCle(files(), numero, genre))));
        return *files().file<F_SAL>();
    }

    template <typename... Records>
    std::vector<int> counts()
    {
        return {int(all<Records>().size())...};
    }
    std::vector<int> attached()
    {
        return counts<F_SAL, F_RENSSAL, F_COTSAL, F_CUM2SAL, F_ENF, F_HST_ADRESSE, F_GHRSAL,
                      F_ENTREVAL, F_PIECESJOINTES, F_SALIV_A>();
    }
};

TEST_F(Deletion, TakesAllOfHimOrNothingAndLeavesTheOthers)
{
    create<F_CPX>([](F_CPX& compte) { compte.CX_Compte = "PARTAGE"; });
    const F_SAL first = hireWithEverything("0001", "PARTAGE");
    const F_SAL last = hireWithEverything("00010", "PARTAGE");
    const std::string other = stored(last.SA_No_Salarie);

    failEachWrite([&] { return SupprimeSalarie(files(), first); },
                  [&] { EXPECT_EQ(attached(), std::vector(10, 2)); });
    EXPECT_EQ(attached(), std::vector(10, 1));
    EXPECT_EQ(stored(last.SA_No_Salarie), other);
    EXPECT_THAT((counts<F_HCUM, F_SALIV_E, F_CPX>()), ElementsAre(3, 2, 1));

    ASSERT_TRUE(SupprimeSalarie(files(), last));
    EXPECT_EQ(attached(), std::vector(10, 0));
    EXPECT_TRUE(all<F_CPX>().empty());

    reopen();
    EXPECT_EQ(hire("00010"), 3) << "the pay history of number 2 is still there";
}

TEST_F(Employee, TheAuditTrailSaysWhatChanged)
{
    hireWithLines("0001");
    ASSERT_TRUE(SUIVI_OuvreSuivi());
    SUIVI_FixeMasque(0, SuiviFichePersonnel | SuiviCumuls | SuiviBulletin);
    fiche().FP_Identite_.Nom = "DURAND";
    bulletin().LireLigne<F_BNSSAL>(10)->RB_Rub_.EltNombre = Operand::ofValue(35, Operand::Entered);
    deactivate<F_BNSSAL>(20, &F_BNSSAL::RB_Rub_);
    cumuls().LireLigne<F_CUM2SAL>(262)->VC_Cumul_.ModeDePaiement = 2;
    ASSERT_TRUE(save());
    SUIVI_FermeSuivi();

    QStringList rows;
    sqlite3* trail = nullptr;
    sqlite3_open(qPrintable(nomFichierSuivi()), &trail);
    const auto collect = [](void* rows, int count, char** values, char**) {
        *static_cast<QStringList*>(rows) << QStringList(values + count - 2, values + count)
                                                .join('>')
                                                .simplified()
                                                .prepend(QString(values[6]) + ' ');
        return 0;
    };
    sqlite3_exec(trail, "SELECT * FROM vrdsm", collect, &rows, nullptr);
    sqlite3_close(trail);
    ASSERT_EQ(rows.size(), 4);
    EXPECT_TRUE(rows[0].endsWith("DUPONT>DURAND"));
    EXPECT_EQ(rows[1], "R20 >");
    EXPECT_TRUE(rows[2].startsWith("R10 Non saisi>") && rows[2].contains("35"));
    EXPECT_EQ(rows[3], "A1 1>3");
}

TEST_F(Employee, OtherUsersOfTheCompanyAreToldOfAChange)
{
    hire("0001");
    ASSERT_TRUE(PRCI_Ouvre());
    PRCI_FixeSociete("001");
    {
        DemandeTraitement session;
        const Reservation own = PRCI_DebutTraitement(session);
        session.utilisateur = "ANA";
        const Reservation colleague = PRCI_DebutTraitement(session);
        session.utilisateur = "BOB";
        session.proprietaire = "002";
        const Reservation elsewhere = PRCI_DebutTraitement(session);
        EXPECT_TRUE(SignaleModificationSalarieReseau(
            files().add<F_MAILRES>(), *files().file<F_SAL>(), ChangementSalarie::Creation));
    }
    PRCI_Ferme();
    const std::vector<F_MAILRES> notices = all<F_MAILRES>();
    ASSERT_EQ(notices.size(), 1U);
    EXPECT_EQ(notices[0].MR_User, "ANA");
    EXPECT_EQ(notices[0].MR_Traitement, 113);
    EXPECT_EQ(notices[0].MR_Infos, "0001");
}

TEST(PayrollState, ALeaverWithAComplementaryPayslipKeepsAWorkingState)
{
    EXPECT_EQ(DonneEtatPaieAffiche(5, true, 0, 0), 5);
    EXPECT_EQ(DonneEtatPaieAffiche(3, true, 0, 0), 7);
    EXPECT_EQ(DonneEtatPaieAffiche(3, true, 0, 2), 19);
    EXPECT_EQ(libelleEtatPaie(DonneEtatPaieAffiche(1, false, 1, 2)),
              "Clôture intermédiaire (complémentaire)");

    const struct {
        Byte state, complementary;
        std::optional<Byte> previous;
        Byte stateAfter, complementaryAfter;
    } cases[] = {{2, 0, {}, 5, 0}, {2, 1, {}, 2, 2}, {5, 1, {}, 1, 2}, {2, 2, 1, 5, 0}};
    for (auto c : cases) {
        FixeEtatPaieSalarie(c.state, c.complementary, EtatPaie::Parti, c.previous);
        EXPECT_EQ(std::pair(c.state, c.complementary),
                  std::pair(c.stateAfter, c.complementaryAfter));
    }
}

} // namespace
} // namespace ravo::test

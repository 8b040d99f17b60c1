// Companies of older versions, brought to this one when they are opened.
#include "core/maintenance/upgrade/structure_upgrade.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_ALRT.h"
#include "core/datamodel/records/F_ALRTDETAIL.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/records/dictionary.h"
#include "core/runtime/files.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"
#include "support/sample/old_base.h"
#include "support/sample/old_company.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

void stampCompany(const char* version)
{
    const auto company = openFile<F_PSC>();
    SPREMIERE(company, 0);
    company->PS_NoVersion = version;
    ASSERT_TRUE(written(SMODIFIER(company)));
}

// The base "ANCIENNE" takes the place of the open company's.
void upgradeOldBase(OpenCompany& company)
{
    ASSERT_TRUE(openBases(nullptr, "ANCIENNE.RVB"));
    ASSERT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::Faite)
        << contentOf("ANCIENNE_MAJ370.TXT").toStdString();
    closeCompany();
    ASSERT_TRUE(RenameF("ANCIENNE.RVB", company.companyPath(), true));
    company.reopen();
}

TEST_F(OldCompany, OfVersion170OpensPaysAndCloses)
{
    const OnTheEngine engine;
    expectTwoThousand();
    writeOldBase("ANCIENNE.RVB");
    const QByteArray original = contentOf("ANCIENNE.RVB");
    upgradeOldBase(*this);
    EXPECT_TRUE(contentOf("ANCIENNE.BAK") == original);
    expectTwoThousand();
    runMonths(1);
    EXPECT_EQ(totalsOf("0002", Cumul::Brut).Annee, 4000);
    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
}

struct OnAServer {
    const SqlServer server;
};

class OldCompanyServed : OnAServer, public OldCompany {};

TEST_F(OldCompanyServed, OfVersion188OpensPaysAndCloses)
{
    // The bank details were all in one place.
    for (const char* code : {"0001", "0002", "0003"}) {
        ASSERT_NE(select(code), 0);
        fiche().FP_Banque_.Sal_[0] = {"30002", "00550", "0000157841Z", "25"};
        fiche().FP_Banque._CFONB_[0] = {};
        save();
    }
    writeOldBase("ANCIENNE.RVB", OldVersion::V188);
    upgradeOldBase(*this);
    expectTwoThousand();
    runMonths(1);
    EXPECT_EQ(totalsOf("0002", Cumul::Brut).Annee, 4000);
}

// Old values in today's files, each where its own version reads it.
void fillWithOldValues(OpenCompany& company)
{
    const auto constant = [&](const char* code, int type, int operand, Operand first) {
        company.create<F_CST>([&](F_CST& record) {
            record.CT_Code = code;
            record.CT_TypeCst = Byte(type);
            record.CT_Operande1 = operand;
            record.CT_Constante1 = first;
        });
    };
    constant("SOMME_CUM", 8, 8, Operand::ofCode(u"BRUT"));
    constant("SOMME_RUB", 9, 3, Operand::ofValue(310));
    company.create<F_TAB>([](F_TAB& record) {
        record.TA_TypeTable = 0;
        record.TA_Code = "ZZ";
        record.TA_CodeDADSU = "007";
    });
    company.create<F_CPA>([](F_CPA& record) { record.ZR_CA_Zonereservee = "ATELIER"; });
    company.create<F_VAN>([](F_VAN& record) { record.zone_reservee = "ATELIER"; });
    company.create<F_BEN>([](F_BEN& record) {
        record.BN_Code = "B1";
        record.BN_FillerNom = "MARTIN";
    });
    company.create<F_KES>([](F_KES& record) {
        record.KE_Code = 77;
        record.KE_.RIB_.Code_Banque = "20041";
        record.KE_.RIB_.NoCompte = "0123456A020";
        record.KE_DUCS_.CodeOrganisme = "30";
    });
    company.create<F_PREVOYANCE>([](F_PREVOYANCE& record) {
        const ShortString<35> reference = "CONTRAT 12";
        record.CP_Code = "P1";
        std::memcpy(record.ZR_CP_Filler.bytes, &reference, sizeof reference);
        record.CP_NatureDuContrat = 2;
        record.CP_Population = 8;
    });
    company.create<F_GHR>([](F_GHR& record) {
        record.NE_Code = "9901";
        record.NE_CstesAnalytiquesBis.set(3);
        record.NE_CstesAnalytiquesUtilis.set(3);
    });
    for (const char* reason : {"045", "080", "230"}) {
        company.create<F_HST_CHANGEMENT>([&](F_HST_CHANGEMENT& record) {
            record.SA_Matricule = "0001";
            record.ACH_CodeMotifDADSU = reason;
            record.ACH_CodeMotifDADSU2 = reason == QString("045") ? "232" : "";
        });
    }
    for (const auto& [text, user] : {std::pair("Visite", "*"), {"Visite", "MDU"}, {"Badge", ""}}) {
        company.create<F_ALRT>([&](F_ALRT& record) {
            record.SA_Matricule = "0001";
            record.AL_Commentaire = text;
            record.AL_UserDestinataire = user;
        });
    }
    company.create<F_GHRCAL>([](F_GHRCAL& record) {
        constexpr std::size_t afterItsWeek = 3;
        const decltype(record.CL_NbHeures) hours = 35;
        Byte* old = reinterpret_cast<Byte*>(&record.CL_Critere_) + afterItsWeek;
        record.CL_TypeCalendrier = 2;
        record.CL_PeriodeDebut = 301;
        record.CL_PeriodeFin = 307;
        old[0] = 1;
        std::memcpy(old + 1, &hours, sizeof hours);
    });
    for (const int day : {100, 200, 300}) {
        company.create<F_HST_ADRESSE>([&](F_HST_ADRESSE& record) {
            record.SA_Matricule = "0001";
            record.AA_Date = DayNumber(day);
        });
    }
    company.create<F_FORMATION>([](F_FORMATION& record) {
        record.FO_Code = "S1";
        record.FO_Convention_Reel = 1200;
        record.FO_Transport_Reel = 80;
    });
    company.create<F_PARTICIPANT>([](F_PARTICIPANT& record) {
        record.SA_Matricule = "0001";
        record.FO_Formation = "S1";
        record.PA_TypeFiche = 3;
        record.PA_FraisTransportReels = 50;
    });
    company.create<F_PARTICIPANT>([](F_PARTICIPANT& record) {
        record.SA_Matricule = "0001";
        record.PA_TypeFiche = 1;
        record.PA_Justificatif1 = "Souhait";
    });
    company.setParameters([](F_PAI& pay) {
        pay.PP_MaxiCumul = 600;
        pay.PP_AncDefHeuresSup.set(15); // 95 once renumbered
        pay.PP_AncDefTotalHTrav_.Plus.set(1);
        pay.PP_VarPaie_.ZR_Filler.bytes[0] = 2;
        const ShortString<15> label = "Primes";
        std::memcpy(reinterpret_cast<Byte*>(&pay.PP_VarPaie_) + 261, &label, sizeof label);
    });
}

template <DictionaryRecord R, typename Test>
R theOne(Test wanted)
{
    for (const R& record : records(openFile<R>(), 0)) {
        if (wanted(record))
            return record;
    }
    ADD_FAILURE() << R::table().name;
    return {};
}

class OldValues : public CompanyTest {
protected:
    OldValues()
    {
        installHere();
        reopen();
        hire("0001", "DUPONT", [](F_RENSSAL& fiche) { fiche.FP_Societe_.DateDEmbauche = 50; });
        fillWithOldValues(*this);
    }

    ResultatMiseAJour upgrade()
    {
        const ResultatMiseAJour result = VER_X_MiseAJourStructure();
        for (const QString& file : QDir().entryList({"*_MAJ370.TXT"}))
            journal = contentOf(file);
        if (result == ResultatMiseAJour::Faite)
            reopen();
        return result;
    }

    QByteArray journal;
};

// A server has no company of that age.
class OldValuesOf170 : OnTheEngine, public OldValues {};

TEST_F(OldValuesOf170, TakeTheirNewPlaceAndForm)
{
    stampCompany("1.70  ");
    ASSERT_EQ(upgrade(), ResultatMiseAJour::Faite) << journal.toStdString();

    const auto code = [](const char* text) {
        return [text](const F_CST& record) { return record.CT_Code.text() == text; };
    };
    EXPECT_EQ(theOne<F_CST>(code("SOMME_CUM")).CT_Constante2.code().text(), "AA");
    EXPECT_EQ(theOne<F_CST_CUMUL>([](auto& r) {
                  return r.CC_CodeConstante.text() == "SOMME_CUM";
              }).CC_CodeConstanteCumulIndi.text(),
              "BRUT");
    EXPECT_EQ(theOne<F_CST_RUBRIQUE>([](auto& r) {
                  return r.CRB_CodeConstante.text() == "SOMME_RUB";
              }).CRB_CodeRubrique,
              310);
    EXPECT_EQ(theOne<F_TAB>([](auto& r) { return r.TA_Code == "ZZ"; }).TA_CodeDADSU.text(), "507");
    EXPECT_EQ(theOne<F_CPA>([](auto& r) { return r.CA_Compte == "ATELIER"; }).CA_Plan, 0);
    EXPECT_EQ(all<F_VAN>()[0].VA_CptAnalytique.text(), "ATELIER");
    EXPECT_EQ(all<F_BEN>()[0].BN_Nom.text(), "MARTIN");

    const F_KES fund = theOne<F_KES>([](auto& r) { return r.KE_Code == 77; });
    EXPECT_EQ(fund.KE_CFONB_.CodeBanque.text() + fund.KE_CFONB_.NumeroCompte.text(),
              "200410123456A020");
    EXPECT_TRUE(fund.KE_.RIB_.Code_Banque.isEmpty());
    EXPECT_EQ(fund.KE_.RIB_.CodePays.text(), "FRA");
    EXPECT_EQ(fund.KE_NatureOrganisme, 2);

    const F_PREVOYANCE contract = all<F_PREVOYANCE>()[0];
    EXPECT_EQ(contract.CP_Reference.text(), "CONTRAT 12");
    EXPECT_EQ(contract.CP_Base.text(), "03        ");
    EXPECT_EQ(contract.CP_CodePopulation.text(), "Inconnue");

    const F_ACUMULERGHR target =
        theOne<F_ACUMULERGHR>([](auto& r) { return r.ACG_Nature == "9901"; });
    EXPECT_EQ(std::tuple(target.ACG_Constante.get(), int(target.ACG_Operation)), std::tuple(3, 2));

    std::vector<QString> alerts;
    for (const F_ALRTDETAIL& raised : all<F_ALRTDETAIL>()) {
        const F_ALRT definition =
            theOne<F_ALRT>([&](auto& r) { return r.IdAlerte == raised.IdAlerte; });
        alerts.push_back(definition.AL_Commentaire.text() + ' ' +
                         definition.AL_UserDestinataire.text());
    }
    EXPECT_THAT(alerts, testing::UnorderedElementsAre("Visite *", "Visite MDU", "Badge *"));

    const F_GHRCAL week = theOne<F_GHRCAL>([](auto& r) { return r.CL_PeriodeFin == 307; });
    EXPECT_EQ(std::tuple(int(week.CL_SaisieUtilisateur), week.CL_NbHeures.get(),
                         week.CL_Critere_.FinDuPlanning.get()),
              std::tuple(1, 35.0, 0));

    std::vector<int> starts;
    for (const F_HST_ADRESSE& history : all<F_HST_ADRESSE>())
        starts.push_back(history.AA_DateDeDebut);
    EXPECT_THAT(starts, ElementsAre(50, 100, 200));
    const auto changes = all<F_HST_CHANGEMENT>();
    ASSERT_EQ(changes.size(), 1u);
    EXPECT_EQ(changes[0].ACH_CodeMotifDADSU.text() + '/' + changes[0].ACH_CodeMotifDADSU2.text(),
              "045/");

    // The participant's transport replaces the session's; what nobody gave a share of stays.
    const auto cost = [](const char* nature) {
        return theOne<F_FORMNATURESCOUTS>(
                   [&](auto& r) { return r.FNC_CodeNatureCout.text().trimmed() == nature; })
            .FNC_MontantReel.get();
    };
    EXPECT_EQ(cost("001"), 1200);
    EXPECT_EQ(cost("007"), 50);
    EXPECT_EQ(all<F_SOUHAIT>()[0].SO_Justificatif1.text(), "Souhait");

    const F_PAI& pay = parametresPaie();
    EXPECT_EQ(pay.PP_MaxiCumul, 650);
    EXPECT_FALSE(pay.PP_DefHeuresSup.Ensembles[0].test(95));
    EXPECT_TRUE(pay.PP_DefHeuresSup.Ensembles[0].test(94));
    EXPECT_TRUE(pay.PP_DefTotalHTrav_[0].Plus.test(81));
    EXPECT_EQ(pay.PP_Groupes[0].text(), "Primes");
    EXPECT_EQ(pay.PP_VarPaie_.NbItems[0], 2);
    EXPECT_EQ(theOne<F_GROUPE>([](auto& r) { return r.GRP_Code == "Z0001"; }).GRP_Intitule.text(),
              "Primes");
    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
}

// Every record, but for what a server numbers in another order.
std::map<std::string, QByteArrayList> everything()
{
    std::map<std::string, QByteArrayList> files;
    for (const TableDescription* table : companyDictionary().tables) {
        const RecordFile file;
        if (!GSOC_OuvreFichierNumero(nullptr, file, table->structure, false))
            continue;
        QByteArrayList& lines = files[std::string(table->name)];
        for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0)) {
            QByteArray line;
            for (const FieldDescription& field : table->fields) {
                const std::string_view name = field.name;
                if (!field.counter && !name.starts_with("reserved") &&
                    name.find("ModiFiche") == name.npos)
                    line += QByteArray(reinterpret_cast<const char*>(&file.buffer()[field.offset]),
                                       field.size)
                                .toHex() +
                            ' ';
            }
            lines << line;
        }
        std::ranges::sort(lines);
    }
    return files;
}

TEST(OldCompanyOnAServer, EndsWithTheRecordsThatTheEngineGives)
{
    std::map<std::string, QByteArrayList> onEngine;
    RecordedInteraction user;
    const auto upgraded = [] {
        installHere();
        OpenCompany company;
        company.hire("0001", "DUPONT");
        fillWithOldValues(company);
        writeOldBase("ANCIENNE.RVB", OldVersion::V188);
        upgradeOldBase(company);
        EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
        return everything();
    };
    {
        const OnTheEngine engine;
        onEngine = upgraded();
    }
    const SqlServer server;
    const auto onServer = upgraded();
    EXPECT_EQ(server.runSql("ANCIENNE", "SELECT count(*) FROM T_INFOBASE WHERE Information LIKE "
                                        "'Version %'"),
              27);
    for (const auto& [name, lines] : onServer) {
        EXPECT_EQ(lines.size(), onEngine[name].size()) << name;
        for (int i = 0; i < std::min(lines.size(), onEngine[name].size()); ++i)
            EXPECT_EQ(lines[i].toStdString(), onEngine[name][i].toStdString()) << name << ' ' << i;
    }
}

TEST(OldCompanyOnAServer, AScriptThatFailsIsNamedAndChangesNothing)
{
    const SqlServer server;
    RecordedInteraction user;
    installHere();
    OpenCompany company;
    fillWithOldValues(company);
    stampCompany("2.03  ");
    const auto before = everything();
    writeFile("REQUETES/MAJPaieSQL205.SQL", "INSERT INTO T_INCONNUE VALUES (1)\nGO\n");

    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::Refusee);
    EXPECT_THAT(user.errors, ::testing::Contains("VER_X : 0.205"));
    EXPECT_TRUE(contentOf("ESSAI_MAJ370.TXT").contains("MAJPaieSQL205.SQL"));
    EXPECT_EQ(server.runSql("ESSAI", "SELECT count(*) FROM T_INFOBASE WHERE Information = "
                                     "'ERRACCES'"),
              1);
    company.reopen();
    EXPECT_TRUE(everything() == before);
}

TEST(OldCompanyOnAServer, AKillAtAnyStatementChangesNothing)
{
    const SqlServer server;
    RecordedInteraction user;
    installHere();
    OpenCompany company;
    fillWithOldValues(company);
    stampCompany("2.08  ");
    const auto before = everything();
    closeCompany();
    const auto run = [&] {
        return openBases(nullptr, company.companyPath()) &&
               VER_X_MiseAJourStructure() == ResultatMiseAJour::Faite;
    };
    const auto unchanged = [&] {
        company.reopen();
        EXPECT_TRUE(everything() == before);
        closeCompany();
    };
    EXPECT_GT(killAtSomeWrites(run, unchanged, Writes::Statements), 10);
}

class BrokenUpgrade : public OldValuesOf170 {
protected:
    // Closes the company, which is then at that version.
    void age(const char* version)
    {
        stampCompany(version);
        closeCompany();
        original = contentOf(companyPath());
    }
    bool run()
    {
        const bool opened = openBases(nullptr, companyPath());
        const bool done = opened && VER_X_MiseAJourStructure() == ResultatMiseAJour::Faite;
        closeCompany();
        return done;
    }
    void expectOriginal()
    {
        EXPECT_TRUE(contentOf(companyPath()) == original);
        EXPECT_FALSE(QFile::exists("ESSAI.BAK"));
    }

    QByteArray original;
};

TEST_F(BrokenUpgrade, AFailureAtAnyWriteLeavesTheOriginal)
{
    age("1.70  ");
    failSomeWrites([this] { return run(); }, [this] { expectOriginal(); });
}

TEST_F(BrokenUpgrade, AKillAtAnyWriteLeavesTheOriginal)
{
    age("2.08  ");
    EXPECT_GT(
        killAtSomeWrites([this] { return run(); }, [this] { expectOriginal(); }, Writes::Disk), 10);
}

TEST_F(BrokenUpgrade, AKillJustAfterTheSwapLeavesAWholeCompany)
{
    age("2.03  ");
    ASSERT_TRUE(killAtMoment(Moment::AfterReplacement, companyPath(), [this] { return run(); }));
    EXPECT_TRUE(contentOf("ESSAI.BAK") == original);
    ASSERT_TRUE(openBases(nullptr, companyPath()));
    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
}

TEST_F(OldValues, AReplacedStepThatFailsIsNamedAndNothingIsStamped)
{
    stampCompany("2.07  ");
    registerUpgradeStep(208, [] { return false; });
    EXPECT_EQ(upgrade(), ResultatMiseAJour::Refusee);
    registerUpgradeStep(208, {});
    EXPECT_THAT(user.errors, ElementsAre("VER_XKQ : 0.208"));
    EXPECT_EQ(upgrade(), ResultatMiseAJour::Faite) << journal.toStdString();
}

TEST_F(OldValues, StayWhenTheUserStopsAndNothingIsCalledAFailure)
{
    struct : RecordedInteraction {
        bool showProgress(const QString&, int done, int) override { return done < 3; }
    } hurried;
    stampCompany("2.03  ");
    EXPECT_EQ(upgrade(), ResultatMiseAJour::Refusee);
    EXPECT_THAT(hurried.errors, ::testing::IsEmpty());
    EXPECT_THAT(hurried.messageNumbers(), ElementsAre(8406));
    EXPECT_TRUE(journal.isEmpty());
    reopen();
    EXPECT_EQ(parametresSociete().PS_NoVersion.text().trimmed(), "2.03");
}

TEST_F(OldValues, ANewerCompanyIsRefused)
{
    stampCompany("2.10  ");
    EXPECT_EQ(upgrade(), ResultatMiseAJour::Refusee);
}

} // namespace
} // namespace ravo::test

#include "core/workstation/modules.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_COL.h"
#include "core/maintenance/installation/installation.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/session/processings.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "core/workstation/library_session.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using Entry = std::int16_t(const char* company, const char* code);
constexpr const char* moduleFile = "TRIAL.DLL";

QString outputOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished() && process.exitCode() == 0) << program.toStdString();
    return process.readAllStandardOutput();
}

// The parameter says whether the company is on a server.
class Modules : public testing::TestWithParam<bool> {
protected:
    Modules()
    {
        // Not the current folder, where a module would find it by itself.
        install({.folder = "produit", .administratorPassword = [] { return QString(); }});
        if (server)
            server->installServer();
        workstation.emplace();
        EXPECT_TRUE(workstation->admit(UserSession::open(*findUser(codeAdministrateur))));
        EXPECT_TRUE(createCompany(path, {.raison = "Essai"}));
        EXPECT_EQ(workstation->openCompany(path), Workstation::Opening::Done);
        EXPECT_EQ(GSOC_ModeSQL(), GetParam());
    }

    int call(const Module& module, const char* entry, const char* code)
    {
        return module.entry<Entry>(entry)(qPrintable(path), code);
    }

    static QString agreements()
    {
        QString codes;
        for (const F_COL& convention : records(openFile<F_COL>(), 1))
            codes += convention.CO_Code;
        return codes;
    }

    RecordedInteraction user;
    const std::unique_ptr<SqlServer> server = GetParam() ? std::make_unique<SqlServer>() : nullptr;
    const QString path = QDir::current().filePath("ESSAI.RVB");
    std::optional<Workstation> workstation;
};

INSTANTIATE_TEST_SUITE_P(BothBackEnds, Modules, testing::Bool());

TEST_P(Modules, WriteBesideTheProgramAndAreReallyUnloaded)
{
    const auto conventions = openFile<F_COL>();
    for (const char* code : {"A", "C"}) {
        {
            const Module module("trial.dll");
            ASSERT_TRUE(module);
            EXPECT_EQ(call(module, "AddAgreement", code), 1) << "its state is new";
        }
        EXPECT_FALSE(contentOf("/proc/self/maps").contains(moduleFile));
        conventions->CO_Code = QString(QChar(*code + 1));
        EXPECT_TRUE(written(SCREER(conventions)));
    }
    EXPECT_EQ(agreements(), "ABCD");
    EXPECT_EQ(user.errors, QStringList());
}

TEST_P(Modules, AnswerAFatalErrorWithACodeAndLeaveNothingBehind)
{
    const Module module(moduleFile);
    ASSERT_TRUE(module);
    EXPECT_EQ(call(module, "FailFatally", "A"), ModuleFailure::Fatal);
    EXPECT_EQ(call(module, "Throw", "B"), ModuleFailure::Exception);
    EXPECT_EQ(call(module, "AddAgreement", "C"), 1);
    EXPECT_EQ(agreements(), "C");
    EXPECT_EQ(usersWithEntries(fichierTraitements()).size(), 1) << "the caller is still logged in";
}

TEST_P(Modules, JoinTheCompanyOfTheirCallerOrSayWhyNot)
{
    using namespace CodeLibrairie;
    Class_PSC& societe = SocieteCourante->DonnePSC();
    societe.FixeMotPasseObligatoire(1);
    ASSERT_TRUE(societe.Sauve() && societe.FixeMotPasse("secret") &&
                societe.checkPassword("secret"));

    const Module module(moduleFile);
    const auto join = [&](const std::function<void(EnteteLibrairie&)>& change) {
        EnteteLibrairie entete = enteteDeLaSociete();
        change(entete);
        return module.entry<std::int16_t(const EnteteLibrairie*)>("Join")(&entete);
    };
    EXPECT_EQ(join([](EnteteLibrairie&) {}), Succes);
    EXPECT_EQ(join([](auto& entete) { entete.nomBase = ""; }), Succes);
    EXPECT_EQ(join([](auto& entete) { entete.nomBase = "ABSENTE.RVB"; }), Ouverture | BaseAbsente);
    EXPECT_EQ(join([](auto& entete) { entete.motPasseSociete = "faux"; }),
              Ouverture | MotPasseRefuse);
    EXPECT_EQ(join([](auto& entete) { entete.utilisateur = "ZZZ"; }), Connexion | DroitsIllisibles);
    EXPECT_EQ(join([](auto& entete) {
                  entete.autonome = 1;
                  entete.motPasseUtilisateur = "faux";
              }),
              Connexion | UtilisateurRefuse);
    // His system account is not the one that runs the module, and he has no password.
    const auto users = OPUT_OuvreFichierUtilisateurs();
    *users = nouvelUtilisateur();
    users->US_Code = "SYS";
    users->US_CompteSysteme = 1;
    users->US_Connexion = "quelqu'un";
    ASSERT_TRUE(written(SCREER(users)) && setUserPassword("SYS", {}) &&
                UFILED_CopieDroits("___", "SYS"));
    EXPECT_EQ(join([](auto& entete) {
                  entete.autonome = 1;
                  entete.utilisateur = "SYS";
              }),
              Connexion | UtilisateurRefuse);

    enum { SaisieDesBulletins = 131, Cloture = 139 };
    for (const auto& [held, answer] :
         {std::pair(int(SaisieDesBulletins), int(Succes)), {Cloture, Ouverture | SocieteOccupee}}) {
        const Reservation colleague = PRCI_DebutTraitement({.numero = held, .utilisateur = "LUI"});
        EXPECT_EQ(join([](auto& entete) { entete.autonome = 1; }), answer) << held;
    }
    EXPECT_EQ(user.errors, QStringList());
}

TEST_P(Modules, AWorkstationIsNotInTheWayOfItsOwnUpgrade)
{
    setArguments({"/MAJBASE"});
    EXPECT_TRUE(GSOC_MetAJourBases(nullptr, allFileTypes, false));
}

TEST(ModuleFile, ExportsOnlyItsEntriesAndNeedsNoDisplay)
{
    const QString path = builtProgram(moduleFile);
    EXPECT_THAT(
        outputOf("nm", {"-D", "--defined-only", "-j", path}).split('\n', Qt::SkipEmptyParts),
        testing::UnorderedElementsAre("AddAgreement", "FailFatally", "Join", "Throw"));
    const QString libraries = outputOf("ldd", {path});
    EXPECT_TRUE(libraries.contains("Qt6Core") && !libraries.contains("Qt6Gui"));

    EXPECT_FALSE(Module("ABSENT.DLL"));
    EXPECT_FALSE(Module(moduleFile).entry<Entry>("Absent"));
}

} // namespace
} // namespace ravo::test

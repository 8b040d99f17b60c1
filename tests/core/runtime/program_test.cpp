#include "core/runtime/calendar.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/passwords.h"
#include "core/runtime/program.h"
#include "core/runtime/system_record.h"
#include "core/runtime/trace.h"

#include "core/platform/code_pages.h"
#include "core/platform/desktop.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

#include <QThread>

#include <sys/resource.h>

namespace ravo {
namespace {

using test::contentOf;
using test::writeFile;

TEST(Program, PrefixesComeFromWholeSwitches)
{
    setArguments({"/n=non", "/N=PAIE", "/N=AUTRE", "/DM=XY"});
    EXPECT_EQ(PrefixeProgrammeW(), "PAIEW");
    EXPECT_EQ(PrefixeMessagesW(), "XYW");
    setArguments({"/N="});
    EXPECT_EQ(PrefixeMessages(), "RVO");
    setArguments({"/SUP=../"});
    EXPECT_THROW(userFileTag(), Error);
}

TEST(Program, TheProductFolderIsFoundByItsMarkerThenByRegistration)
{
    INITAPP();
    EXPECT_EQ(RepertoireDonnees(), "");

    writeFile("product/rvo.sys", "");
    QDir::setCurrent("product");
    const QString product = RepertoireCourant();
    INITAPP();
    EXPECT_EQ(RepertoireDonnees(), product);

    NPRG_Enregistre();
    const QString entry =
        qEnvironmentVariable("XDG_DATA_HOME") + "/applications/ravo-cv30rvo.desktop";
    EXPECT_TRUE(contentOf(entry).contains("Exec=\"" + programFile().toUtf8() + "\" %f"));
    EXPECT_FALSE(contentOf(entry).contains("NoDisplay")) << "the desktop's menu lists it";
    QDir::setCurrent("..");
    INITAPP();
    EXPECT_EQ(RepertoireDonnees(), product);

    NPRG_Desenregistre();
    INITAPP();
    EXPECT_EQ(RepertoireDonnees(), "");
    EXPECT_FALSE(QFile::exists(entry));
}

TEST(Program, ASwitchReservesFileHandles)
{
    const auto handlesAfterStart = [] {
        rlimit limit;
        getrlimit(RLIMIT_NOFILE, &limit);
        limit.rlim_cur = 100;
        setrlimit(RLIMIT_NOFILE, &limit);
        std::array arguments{"ravo32", "/NH=150", "/NH=200", "/NH=beaucoup", "/nh=250"};
        NPRG_Initialise(int(arguments.size()), const_cast<char**>(arguments.data()));
        getrlimit(RLIMIT_NOFILE, &limit);
        return int(limit.rlim_cur);
    };
    EXPECT_EXIT(std::exit(handlesAfterStart()), testing::ExitedWithCode(200), "");
}

TEST(Program, AnOlderSystemFileIsExtended)
{
    writeFile("RVO.SYS", QByteArray("..2.06  ").leftJustified(28, '\0'));
    const EnregistrementSysteme record = LitEnregistrementSysteme();
    EXPECT_EQ(record.version.text(), "2.06");
    EXPECT_EQ(record.derniereSociete.text(), ".001");
    EXPECT_EQ(contentOf("RVO.SYS").mid(28, 1), "\xFC");
}

// It is kept only when it is another one, or a program that stays open overnight would keep
// today's.
TEST(Program, TheWorkingDateIsTodayUnlessAnotherIsChosen)
{
    const int today = DonneDateDuJour();
    for (const auto& [chosen, kept] :
         {std::pair(today, 0), std::pair(today + 1, today + 1), std::pair(0, 0)}) {
        choisitDateDeTravail(DayNumber(chosen));
        EXPECT_EQ(enregistrementSysteme().dateDeTravail, kept);
        EXPECT_EQ(DonneDateDeTravail(), kept != 0 ? kept : today);
    }
}

TEST(Program, AFatalErrorSaysWhy)
{
    EXPECT_EXIT(LitEnregistrementSysteme(), testing::ExitedWithCode(1), "RVO.SYS.*1004");
}

TEST(Program, AnAddressReachesTheBrowserAsOneArgument)
{
    writeFile("my browser", "#!/bin/sh\nprintf '%s|' \"$@\" > seen.tmp; mv seen.tmp seen\n");
    QFile::setPermissions("my browser", QFile::ReadOwner | QFile::ExeOwner);
    ASSERT_TRUE(OREGISTR_ExecWEBExplorer("./my browser", "http://a/b c;$(x)"));
    for (int wait = 0; wait < 3000 && !QFile::exists("seen"); ++wait)
        QThread::msleep(10);
    EXPECT_EQ(contentOf("seen"), "http://a/b c;$(x)|");
}

TEST(Trace, IsWrittenOnlyWhenAskedFor)
{
    setArguments({"/DEBUGW"});
    DEBUGW_Initialise();
    DEBUGW_EcritTraceEntiers(u"ABC", 1, 22, 333, 4444);
    DEBUGW_EcritTraceHexa(u"H", 255);
    const QByteArray start = toCp1252(programFile()) + ' ';
    EXPECT_EQ(contentOf("TRACE32"), start + "ABC       1      22     333    4444\r\n" + start +
                                        "H  00FF  0000  0000  0000\r\n");

    setArguments({"/DEBUGW", "/SUSPENDTRACES"});
    DEBUGW_Initialise();
    DEBUGW_ReprendTraces();
    DEBUGW_EcritTrace(u"x");
    EXPECT_EQ(contentOf("TRACE32"), "");

    ASSERT_TRUE(QFile::remove("TRACE32"));
    setArguments({"/debugw"});
    DEBUGW_Initialise();
    DEBUGW_EcritTrace(u"x");
    EXPECT_FALSE(QFile::exists("TRACE32"));
}

TEST(Exceptions, CloseTheirWindowAndReachTheUser)
{
    test::RecordedInteraction user;
    bool closed = false;
    QNEXCEPTION_TraiteException(EQNTabControl(
        {}, [&] { closed = true; }, 12, 5, 3));
    QNEXCEPTION_TraiteException(EQNImpressionSet({}));
    EXPECT_TRUE(closed);
    EXPECT_EQ(user.errors, (QStringList{"Exception Tab Control n° 12 Info file 5 Info Champ 3.",
                                        "Exception Impression Set "}));
}

TEST(Passwords, AreSaltedAndCheckedWhole)
{
    const QByteArray hash = hashPassword("clé");
    EXPECT_NE(hash, hashPassword("clé"));
    EXPECT_TRUE(passwordMatches(hash, "clé"));
    EXPECT_FALSE(passwordMatches(hash, "clés"));
    EXPECT_FALSE(passwordMatches({}, ""));
    EXPECT_EQ(VARINST_BrouilleTexte("\xBE\xBC"), "AB");
}

} // namespace
} // namespace ravo

#include "core/platform/archives.h"
#include "core/runtime/exceptions.h"
#include "core/session/assistants/assistant_engine.h"
#include "support/core/sandbox.h"

#include <gtest/gtest.h>

#include <QDir>

namespace ravo::test {
namespace {

QString put(const QString& name, const QByteArray& content)
{
    QFile file(name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    return name;
}

TMoteurAssistant engine(const QByteArray& links)
{
    return {put("liens.txt", links), 1, std::make_unique<TLstReponse>()};
}

TEST(AssistantEngine, FollowsTheFirstLinkThatHoldsAndComesBackAlongItsPath)
{
    TMoteurAssistant assistant = engine("1|2|11|a.md|A=1|\r\n"
                                        "1|2|11|a.md|B=1 ET C=0|\r\n"
                                        "1|3|11|a.md||\r\n"
                                        "2|3|12|b.md||\r\n"
                                        "3|0|13|c.md||\r\n"
                                        "3|1|13|c.md||\r\n");
    EXPECT_TRUE(assistant.estPremiere());
    assistant.reponses().FixeValeur("B", 1);
    assistant.EcranSuivant();
    EXPECT_EQ(assistant.ecran(), 12);
    assistant.EcranSuivant();
    EXPECT_TRUE(assistant.estDerniere());
    EXPECT_EQ(assistant.page(), "c.md");
    assistant.EcranPrecedent();
    assistant.EcranPrecedent();
    assistant.EcranPrecedent();
    EXPECT_TRUE(assistant.estPremiere());

    assistant.reponses().FixeValeur("C", 1);
    assistant.EcranSuivant();
    EXPECT_EQ(assistant.ecran(), 13);
}

TEST(AssistantEngine, RefusesAPathThatLeadsNowhereAndStaysWhereATargetIsMissing)
{
    EXPECT_THROW(engine("2|0|12|b.md||\n"), Error);
    EXPECT_THROW(engine("1|deux|11|a.md||\n"), Error);
    EXPECT_THROW(TMoteurAssistant("absent.txt", 1, std::make_unique<TLstReponse>()), Error);
    TMoteurAssistant assistant = engine("1|9|11|a.md||\n");
    assistant.EcranSuivant();
    EXPECT_EQ(assistant.ecran(), 11);
    EXPECT_TRUE(assistant.estPremiere());
}

TEST(Archives, GiveBackTheirFilesAndNeverWriteOutsideTheirFolder)
{
    QDir().mkpath("ici");
    ASSERT_TRUE(writeArchive("bonne.zip", {{"a.txt", "é"}, {"b.txt", QByteArray(100000, 'x')}}));
    ASSERT_TRUE(extractArchive("bonne.zip", "ici"));
    EXPECT_EQ(QFileInfo("ici/b.txt").size(), 100000);

    ASSERT_TRUE(writeArchive("mauvaise.zip", {{"../dehors.txt", "x"}, {"c.txt", "x"}}));
    EXPECT_FALSE(extractArchive("mauvaise.zip", "ici"));
    EXPECT_FALSE(QFile::exists("dehors.txt"));
    EXPECT_FALSE(QFile::exists("ici/c.txt"));
    put("coupee.zip", "PK");
    EXPECT_FALSE(extractArchive("coupee.zip", "ici"));
}

} // namespace
} // namespace ravo::test

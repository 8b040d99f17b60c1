#include "core/online/deposit_folder.h"

#include "core/platform/settings.h"
#include "core/runtime/dates.h"
#include "support/core/sandbox.h"

#include <QDir>
#include <QJsonDocument>

namespace ravo::test {
namespace {

TEST(DepositFolder, KeepsEachFileWithItsDescription)
{
    QFile file("paie.txt");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("des salaires");
    file.close();

    const TCallMutualisation first({}, GenreDepot::Arrets);
    const TCallMutualisation depot(TCallMutualisation::lisGUID(first.TexteGUID()),
                                   GenreDepot::Arrets);
    EXPECT_EQ(depot.TexteGUID(), first.TexteGUID());
    const Depot one = first.EnvoiFichier("paie.txt", "Essai");
    const Depot two = depot.EnvoiFichier("paie.txt", "Essai");
    ASSERT_TRUE(one && two) << one.raison.toStdString();
    EXPECT_NE(one.chemin, two.chemin);
    EXPECT_EQ(contentOf(one.chemin), "des salaires");
    EXPECT_FALSE(QFile::permissions(one.chemin) & (QFile::ReadGroup | QFile::ReadOther));
    const auto description =
        QJsonDocument::fromJson(contentOf(QString(two.chemin).replace(".txt", ".json")));
    EXPECT_EQ(description["fichier"].toString(), QFileInfo(two.chemin).fileName());

    EXPECT_EQ(depot.DateRetour(), 0);
    const QString answer = first.TexteGUID().mid(1, 36) + "-1.retour";
    QFile returned(QDir(TCallMutualisation::dossier()).filePath(answer));
    ASSERT_TRUE(returned.open(QIODevice::WriteOnly));
    returned.write("2026-12-24\n");
    returned.close();
    EXPECT_EQ(depot.DateRetour(), JourDepuisDate(24, 12, 2026));

    userSettings().setValue("Depot/Dossier", "/proc/depot");
    const Depot refused = depot.EnvoiFichier("paie.txt", "Essai");
    EXPECT_FALSE(refused);
    EXPECT_FALSE(refused.raison.isEmpty());
}

} // namespace
} // namespace ravo::test

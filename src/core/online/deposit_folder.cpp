#include "core/online/deposit_folder.h"

#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/platform/staged_file.h"
#include "core/runtime/dates.h"

#include <QDateTime>
#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>

namespace ravo {
namespace {

constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner;

// Empty when it is written, else why not.
QString leave(const QString& path, const QByteArray& content)
{
    StagedFile file(path, content);
    file.setPermissions(ownerOnly);
    return file.publish() ? QString() : file.failure();
}

} // namespace

TCallMutualisation::TCallMutualisation(const QUuid& echange, GenreDepot genre)
    : echange_(echange.isNull() ? QUuid::createUuid() : echange), genre_(genre)
{
}

QString TCallMutualisation::dossier()
{
    const QString chosen = userSettings().value("Depot/Dossier").toString().trimmed();
    return chosen.isEmpty() ? productPath("TRANSFERT/DEPOT") : chosen;
}

bool TCallMutualisation::openApplication()
{
    const QString program = userSettings().value("Depot/Programme").toString().trimmed();
    return program.isEmpty() ? QProcess::startDetached("xdg-open", {dossier()})
                             : QProcess::startDetached(program, {dossier()});
}

QString TCallMutualisation::name() const
{
    return echange_.toString(QUuid::WithoutBraces) + '-' + QString::number(int(genre_));
}

Depot TCallMutualisation::EnvoiFichier(const QString& fichier, const QString& societe) const
{
    QFile source(fichier);
    if (!source.open(QIODevice::ReadOnly))
        return {{}, fichier + " : " + source.errorString()};
    const QByteArray content = source.readAll();
    if (source.error() != QFile::NoError)
        return {{}, fichier + " : " + source.errorString()};

    const QDir folder(dossier());
    if (!folder.mkpath("."))
        return {{}, folder.path() + " : le dossier ne peut pas être créé."};
    const QDateTime now = QDateTime::currentDateTime();
    const QString stem = folder.filePath(name() + now.toString("-yyyyMMdd-HHmmss"));
    const QString suffix = QFileInfo(fichier).suffix();
    QString target = stem;
    for (int again = 2; QFile::exists(target + ".json"); ++again)
        target = stem + '-' + QString::number(again);

    const QString path = suffix.isEmpty() ? target : target + '.' + suffix;
    // The description comes last: its presence says that the file is whole.
    QString failure = leave(path, content);
    if (failure.isEmpty()) {
        const QJsonObject description{
            {"echange", TexteGUID()},   {"genre", int(genre_)},
            {"societe", societe},       {"fichier", QFileInfo(path).fileName()},
            {"octets", content.size()}, {"date", now.toString(Qt::ISODate)}};
        failure = leave(target + ".json", QJsonDocument(description).toJson());
        if (!failure.isEmpty())
            QFile::remove(path);
    }
    return failure.isEmpty() ? Depot{path, {}} : Depot{{}, failure};
}

DayNumber TCallMutualisation::DateRetour() const
{
    QFile file(QDir(dossier()).filePath(name() + ".retour"));
    constexpr int longest = 100;
    if (!file.open(QIODevice::ReadOnly))
        return 0;
    const QDate date =
        QDate::fromString(QString::fromLatin1(file.readLine(longest)).trimmed(), Qt::ISODate);
    return date.isValid() ? fromQDate(date) : DayNumber(0);
}

} // namespace ravo

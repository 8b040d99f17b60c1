#include "toolkit/preview/documents.h"

#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/platform/staged_file.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QDir>
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QProcess>
#include <QRegularExpression>

namespace ravo {

namespace {

constexpr int FallbackDocumentLabel = 26;
constexpr int SilenceLimitMs = 30'000;
constexpr int HttpOk = 200;

QString highestNumberedDocument(const QString& folder)
{
    const QRegularExpression numbered(R"(^PS(?!0{6})\d{6}\.PDF$)");
    QString highest;
    for (const QString& name : QDir(folder).entryList(QDir::Files)) {
        if (numbered.match(name.toUpper()).hasMatch())
            highest = std::max(highest, name.toUpper());
    }
    return highest.isEmpty() ? LibelleCodeC(FallbackDocumentLabel) : highest;
}

} // namespace

OuvertureDocument OuvreDocument(const QString& chemin)
{
    const QFileInfo file(productPath(chemin));
    if (!file.exists())
        return OuvertureDocument::Introuvable;
    const bool started = QProcess::startDetached("xdg-open", {file.absoluteFilePath()});
    DEBUGW_EcritTraceEntiers(u" Erreur sur ShellExecute ", started);
    return started ? OuvertureDocument::Ouvert : OuvertureDocument::SansProgramme;
}

std::optional<QString> LocaliseDocument(const QString& chemin)
{
    return interaction().chooseFile(
        {FileRequest::Open, {}, QFileInfo(chemin).fileName(), programText(u"IMPFPD")});
}

QString NomDocumentLibelle(int libelle, const QString& dossier)
{
    const QString folder = withFinalSlash(productPath(dossier));
    const QString name = LibelleCodeC(libelle);
    return resolvePath(folder + (name == "PS######.PDF" ? highestNumberedDocument(folder) : name));
}

bool OuvreDocumentDossier(int libelle, const QString& dossier)
{
    const QString path = NomDocumentLibelle(libelle, dossier);
    if (!QFileInfo(path).isFile())
        return false;
    OuvreDocument(path);
    return true;
}

void OuvreDocumentLocalise()
{
    if (const std::optional<QString> path = LocaliseDocument())
        OuvreDocument(*path);
}

bool TelechargeFichier(const QString& objet, const QString& cible)
{
    const QString server = userSettings().value("Internet/Serveur").toString();
    StagedFile file(productPath(cible));
    if (server.isEmpty() || file.error() != 0)
        return false;
    QUrl address(server.contains("://") ? server : "https://" + server);
    address.setPath(objet.startsWith(u'/') ? objet : u'/' + objet);

    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::UserAgentHeader, "Kelm Connexion Internet");
    request.setRawHeader("Pragma", "no-cache");
    request.setTransferTimeout(SilenceLimitMs);
    QNetworkAccessManager network;
    const std::unique_ptr<QNetworkReply> reply(network.get(request));
    QEventLoop loop;
    QObject::connect(reply.get(), &QIODevice::readyRead, &loop,
                     [&] { file.write(reply->readAll()); });
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);

    DEBUGW_EcritTraceEntiers(u" HttpSendRequest erreur ", reply->error());
    return reply->error() == QNetworkReply::NoError &&
           reply->attribute(QNetworkRequest::HttpStatusCodeAttribute) == HttpOk && file.pos() > 0 &&
           file.publish();
}

} // namespace ravo

#include "core/online/online_services.h"

#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/platform/staged_file.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QDir>
#include <QEventLoop>
#include <QFileInfo>
#include <QHostAddress>
#include <QJsonDocument>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

namespace ravo {
namespace {

constexpr int silenceLimitMs = 60'000;
constexpr int stopPollMs = 200;
constexpr qint64 longestAnswer = 16 << 20;
constexpr int unauthorized = 401;

enum Message {
    EnvoiAccepte = 6200,
    EnvoiRefuse = 6201,
    ServiceInjoignable = 6202,
    ServiceAbsent = 6203,
};

QString setting(const char* name)
{
    return userSettings().value(QString("ServicesEnLigne/") + name).toString().trimmed();
}

// By address and account, for this run only: they are written nowhere.
std::optional<QString>& password()
{
    static std::map<std::pair<QString, QString>, std::optional<QString>> values;
    return values[{setting("Adresse"), setting("Client")}];
}

QString text(const char* key)
{
    return programText(QString::fromLatin1(key));
}

// A password and people's pay go over the wire: in clear, only to this computer.
bool isSafe(const QUrl& address)
{
    const QString host = address.host();
    return address.scheme() == "https" ||
           (address.scheme() == "http" && (host == "localhost" || QHostAddress(host).isLoopback()));
}

QString keep(const QString& name, const QString& content)
{
    const QString folder = productPath("TRANSFERT");
    if (!isPlainFileName(name) || !QDir().mkpath(folder))
        return {};
    const PathParts parts = DOS_DecoupeChemin(name);
    QString path = QDir(folder).filePath(name);
    for (int number = 2; QFileInfo::exists(path); ++number)
        path = QDir(folder).filePath(parts.name + u'-' + QString::number(number) + parts.extension);
    StagedFile file(path, content.toUtf8());
    return file.publish() ? path : QString();
}

ReponseEnLigne unreachable(const QString& reason)
{
    return {.issue = IssueEnvoi::Injoignable, .motif = reason};
}

ReponseEnLigne read(QNetworkReply& reply, const QByteArray& body)
{
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status == unauthorized) {
        password().reset();
        return {.issue = IssueEnvoi::Refuse, .resultat = status, .motif = text("ELMDP")};
    }
    const QJsonObject answer = QJsonDocument::fromJson(body).object();
    if (!answer["resultat"].isDouble())
        return unreachable(status == 0 || reply.error() != QNetworkReply::NoError
                               ? reply.errorString()
                               : text("ELILL"));
    const int result = answer["resultat"].toInt(-1);
    const bool accepted = result == 0 && reply.error() == QNetworkReply::NoError;
    QString reason = answer["motif"].toString();
    if (!accepted && reason.isEmpty())
        reason = text("ELSSM").replace("%1", QString::number(result));
    return {.issue = accepted ? IssueEnvoi::Accepte : IssueEnvoi::Refuse,
            .resultat = result,
            .motif = reason,
            .texte = answer["texte"].toString()};
}

// Qt would send it again by itself after a lost connection, and the portal may have received it.
class SentOnce : public QIODevice {
public:
    explicit SentOnce(const QByteArray& content) : rest_(content) { open(ReadOnly); }

    bool isSequential() const override { return true; }
    bool reset() override { return false; }
    qint64 bytesAvailable() const override { return rest_.size() + QIODevice::bytesAvailable(); }

private:
    qint64 readData(char* data, qint64 size) override
    {
        const qsizetype count = std::min<qsizetype>(size, rest_.size());
        std::copy_n(rest_.constData(), count, data);
        rest_.remove(0, count);
        return count;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

    QByteArray rest_;
};

ReponseEnLigne post(const QUrl& address, const QByteArray& content)
{
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    request.setHeader(QNetworkRequest::ContentLengthHeader, content.size());
    request.setAttribute(QNetworkRequest::DoNotBufferUploadDataAttribute, true);
    request.setTransferTimeout(silenceLimitMs);
    // The password is for the address that was set, not for the one that it points to.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::ManualRedirectPolicy);
    QNetworkAccessManager network;
    SentOnce document(content);
    const std::unique_ptr<QNetworkReply> reply(network.post(request, &document));

    QByteArray body;
    bool stopped = false;
    QEventLoop loop;
    QTimer poll;
    const auto stop = [&] {
        stopped = true;
        reply->abort();
    };
    const auto wait = [&] {
        if (!stopped && !interaction().showProgress(text("ELATT"), 0, 0))
            stop();
    };
    wait(); // at once, or a second click would send it again
    QObject::connect(&poll, &QTimer::timeout, &loop, wait);
    QObject::connect(reply.get(), &QIODevice::readyRead, &loop, [&] {
        body += reply->readAll();
        if (body.size() > longestAnswer)
            reply->abort();
    });
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    poll.start(stopPollMs);
    loop.exec();
    interaction().endProgress();
    return stopped ? unreachable(text("ELARR")) : read(*reply, body);
}

ReponseEnLigne transmit(const QString& operation, QJsonObject values)
{
    const QString server = setting("Adresse");
    if (server.isEmpty())
        return {.motif = text("ELABS")};
    const QUrl address(withFinalSlash(server) + operation, QUrl::StrictMode);
    if (!address.isValid() || !isSafe(address))
        return {.motif = text("ELADR").replace("%1", server)};
    if (!password())
        password() = interaction().askPassword(text("ELQUI").replace("%1", address.host()));
    if (!password())
        return {.motif = text("ELARR")};

    QJsonObject portal = values["portail"].toObject();
    portal["client"] = setting("Client");
    portal["motDePasse"] = *password();
    values["portail"] = portal;
    const ReponseEnLigne answer =
        post(address, QJsonDocument(values).toJson(QJsonDocument::Compact));
    DEBUGW_EcritTraceEntiers(u"Services en ligne, issue et résultat", int(answer.issue),
                             answer.resultat);
    return answer;
}

} // namespace

void showReponse(const ReponseEnLigne& reponse)
{
    int message = EnvoiAccepte;
    switch (reponse.issue) {
    case IssueEnvoi::Accepte:
        MAIN_AfficheMessage(Boite::Information, EnvoiAccepte);
        return;
    case IssueEnvoi::Refuse:
        message = EnvoiRefuse;
        break;
    case IssueEnvoi::Injoignable:
        message = ServiceInjoignable;
        break;
    case IssueEnvoi::SansService:
        message = ServiceAbsent;
        break;
    }
    BoxMessage box = numberedMessage(Boite::Information, message, reponse.motif);
    if (!reponse.conserve.isEmpty())
        box.lines[2] = text("ELCON").replace("%1", reponse.conserve);
    else if (reponse.nonConserve)
        box.lines[2] = text("ELNCO");
    interaction().showMessage(box);
}

ReponseEnLigne TKelmLiaison::send(const QString& operation, QJsonObject valeurs,
                                  const QString& texte)
{
    valeurs["application"] = QJsonObject{{"nom", LibelleCodeC(55)},
                                         {"version", VersionProgramme.trimmed().toString()},
                                         {"installation", setting("Installation").left(20)}};
    valeurs["portail"] = QJsonObject{{"nom", "KelmFrance"}, {"parametre", parametrePortail}};
    valeurs["texte"] = texte;
    ReponseEnLigne reponse = transmit(operation, valeurs);
    if (!reponse && !document.isEmpty()) {
        reponse.conserve = keep(document, texte);
        reponse.nonConserve = reponse.conserve.isEmpty();
    }
    return reponse;
}

QJsonObject TKelmLiaisonDeclarative::valeurs() const
{
    constexpr int transmissionMode = 2;
    return {{"genre", int(genre_)},
            {"declaration", QJsonObject{{"libelle", declaration.libelle},
                                        {"mode", transmissionMode},
                                        {"debut", declaration.debut},
                                        {"fin", declaration.fin}}},
            {"societe", QJsonObject{{"siret", declaration.siret}, {"nom", declaration.societe}}}};
}

ReponseEnLigne TKelmLiaisonDeclarative::Transmet(const QString& texte)
{
    return send("declaration", valeurs(), texte);
}

TKelmLiaisonRibToIBan::TKelmLiaisonRibToIBan(const QString& siret, const QString& societe)
    : TKelmLiaisonDeclarative(GenreDeclaration::RibEnIban)
{
    declaration.siret = siret;
    declaration.societe = societe;
}

ReponseEnLigne TKelmLiaisonRibToIBan::Transmet(const QString& demande)
{
    return send("rib-iban", valeurs(), demande);
}

ReponseEnLigne TKelmLiaisonRibToIBan::LitReponse(const QString& demande)
{
    return send("rib-iban-reponse", valeurs(), demande);
}

ReponseEnLigne TKelmPiloteEBics::EnvoieOrdre(const Ordre& ordre, const QString& texte)
{
    return send("ebics",
                {{"ordre", QJsonObject{{"type", ordre.sepa ? "VIRSEPA" : "VIR"},
                                       {"essai", ordre.essai},
                                       {"fichier", ordre.fichier},
                                       {"banque", ordre.banque}}}},
                texte);
}

} // namespace ravo

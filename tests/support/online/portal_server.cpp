#include "support/online/portal_server.h"

#include "core/platform/settings.h"

#include <QJsonDocument>
#include <QTcpSocket>

namespace ravo::test {
namespace {

const char addressSetting[] = "ServicesEnLigne/Adresse";

} // namespace

QVariant PortalRequest::value(const QString& path) const
{
    QJsonValue found = values;
    for (const QString& name : path.split(u'.'))
        found = found.toObject()[name];
    return found.toVariant();
}

PortalServer::PortalServer()
{
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        QTcpSocket* socket = server_.nextPendingConnection();
        QObject::connect(socket, &QIODevice::readyRead, socket,
                         [this, socket, received = QByteArray()]() mutable {
                             received += socket->readAll();
                             serve(*socket, received);
                         });
        QObject::connect(socket, &QAbstractSocket::disconnected, socket, &QObject::deleteLater);
    });
    EXPECT_TRUE(server_.listen(QHostAddress::LocalHost));
    userSettings().setValue(addressSetting, address());
}

PortalServer::~PortalServer()
{
    userSettings().remove(addressSetting);
}

QString PortalServer::address() const
{
    return QString("http://127.0.0.1:%1/portail").arg(server_.serverPort());
}

void PortalServer::serve(QTcpSocket& socket, QByteArray& received)
{
    const qsizetype head = received.indexOf("\r\n\r\n");
    const QByteArray lengthName = "content-length:";
    const qsizetype length = received.toLower().indexOf(lengthName);
    if (head < 0 || length < 0)
        return;
    const qsizetype from = length + lengthName.size();
    const int expected = received.mid(from, received.indexOf('\r', from) - from).trimmed().toInt();
    const QByteArray body = received.mid(head + 4);
    if (body.size() < expected)
        return;
    requests.push_back(
        {received.split(' ').value(1).split('/').last(), QJsonDocument::fromJson(body).object()});
    received.clear();

    PortalAnswer answer;
    if (!answers.empty()) {
        answer = answers.front();
        answers.pop_front();
    }
    if (answer.silent)
        return socket.abort();
    if (answer.body.isEmpty())
        answer.body =
            QJsonDocument(
                {{"resultat", answer.result}, {"motif", answer.reason}, {"texte", answer.text}})
                .toJson();
    socket.write("HTTP/1.1 " + QByteArray::number(answer.status) +
                 " x\r\nConnection: close\r\nContent-Length: " +
                 QByteArray::number(answer.body.size()) + "\r\n\r\n" + answer.body);
    socket.disconnectFromHost();
}

} // namespace ravo::test

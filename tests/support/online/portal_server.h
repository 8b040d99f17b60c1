// A portal for declarations on this computer. It serves from the event loop of the thread that made
// it, which the client runs while it waits.
//
//     PortalServer portal;                       // from now on the program's own portal
//     portal.answers = {{.result = 1, .reason = "SIRET inconnu"}};
//     ...
//     EXPECT_EQ(portal.requests.at(0).value("declaration.libelle"), "DUCS");
#pragma once

#include <QJsonObject>
#include <QTcpServer>

#include <deque>
#include <vector>

namespace ravo::test {

struct PortalRequest {
    QString operation; // "declaration", "ebics"...
    QJsonObject values;

    QVariant value(const QString& path) const; // "portail.client"
};

struct PortalAnswer {
    int result = 0;
    QString reason = {};
    QString text = {};
    int status = 200;
    QByteArray body = {}; // sent in place of the above
    bool silent = false;  // the connection is cut with no answer
};

class PortalServer {
public:
    PortalServer();
    ~PortalServer(); // no portal is set any more

    QString address() const;

    std::vector<PortalRequest> requests;
    std::deque<PortalAnswer> answers; // to the next requests; then all are accepted

private:
    void serve(QTcpSocket& socket, QByteArray& received);

    QTcpServer server_;
};

} // namespace ravo::test

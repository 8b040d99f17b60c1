#include "core/online/online_services.h"
#include "core/platform/settings.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/online/portal_server.h"

#include <QDir>

using namespace ravo;
using namespace ravo::test;

namespace {

class OnlineServices : public testing::Test {
protected:
    ReponseEnLigne transmit(const QString& text = "<d>é</d>")
    {
        TKelmLiaisonDeclarative liaison(GenreDeclaration::Ducs);
        liaison.declaration = {"DUCS", "2026-01-01", "2026-01-31", "12345678200010", "Ateliers"};
        liaison.parametrePortail = "paie@ateliers.fr";
        liaison.document = "DUCS.xml";
        return liaison.Transmet(text);
    }
    RecordedInteraction user_;
};

} // namespace

TEST_F(OnlineServices, ADeclarationIsAcceptedRefusedOrUnanswered)
{
    user_.password = "secret";
    PortalServer portal;
    EXPECT_TRUE(transmit());
    ASSERT_EQ(portal.requests.size(), 1u);
    const PortalRequest& sent = portal.requests[0];
    EXPECT_EQ(sent.operation, "declaration");
    EXPECT_EQ(sent.value("genre"), 3);
    EXPECT_EQ(sent.value("texte"), "<d>é</d>");
    EXPECT_EQ(sent.value("declaration.fin"), "2026-01-31");
    EXPECT_EQ(sent.value("societe.siret"), "12345678200010");
    EXPECT_EQ(sent.value("portail.parametre"), "paie@ateliers.fr");
    EXPECT_EQ(sent.value("portail.motDePasse"), "secret");
    EXPECT_FALSE(QDir("TRANSFERT").exists());

    const struct {
        PortalAnswer answer;
        IssueEnvoi issue;
    } cases[] = {
        {{.result = 4, .reason = "SIRET inconnu"}, IssueEnvoi::Refuse},
        {{.result = 0, .status = 500}, IssueEnvoi::Refuse},
        {{.status = 302, .body = "<html/>"}, IssueEnvoi::Injoignable},
        {{.body = "{}"}, IssueEnvoi::Injoignable},
        {{.silent = true}, IssueEnvoi::Injoignable},
    };
    int kept = 0;
    for (const auto& [answer, issue] : cases) {
        portal.answers = {answer};
        const ReponseEnLigne reply = transmit("texte " + QString::number(++kept));
        EXPECT_EQ(reply.issue, issue) << kept;
        EXPECT_FALSE(reply.motif.isEmpty()) << kept;
    }
    // Each text has a file of its own.
    EXPECT_EQ(contentOf("TRANSFERT/DUCS.xml"), "texte 1");
    EXPECT_EQ(contentOf("TRANSFERT/DUCS-5.xml"), "texte 5");
}

TEST_F(OnlineServices, ARefusedPasswordIsAskedAgain)
{
    PortalServer portal;
    user_.password = "ancien";
    portal.answers = {{.status = 401, .body = "{}"}};
    EXPECT_EQ(transmit().issue, IssueEnvoi::Refuse);
    user_.password = "nouveau";
    EXPECT_TRUE(transmit());
    user_.password = "jamais demandé";
    EXPECT_TRUE(transmit());
    EXPECT_EQ(portal.requests.at(2).value("portail.motDePasse"), "nouveau");
}

TEST_F(OnlineServices, NothingGoesToAnAddressThatIsNotSafe)
{
    for (const char* address :
         {"", "http://portail.exemple.fr", "file:///tmp", "http://10.0.0.1"}) {
        userSettings().setValue("ServicesEnLigne/Adresse", address);
        const ReponseEnLigne reply = transmit();
        EXPECT_EQ(reply.issue, IssueEnvoi::SansService) << address;
        showReponse(reply);
        EXPECT_THAT(user_.messages.back().text().toStdString(),
                    testing::HasSubstr(reply.conserve.toStdString()));
    }
    userSettings().remove("ServicesEnLigne/Adresse");
}

TEST_F(OnlineServices, BankRequestsCarryTheirValues)
{
    user_.password = "secret";
    PortalServer portal;
    portal.answers = {{.result = 2, .reason = "trop de comptes"}, {.text = "IBAN"}, {}};
    TKelmLiaisonRibToIBan conversion("12345678200010", "Ateliers");
    EXPECT_EQ(conversion.Transmet("RIB").resultat, 2);
    EXPECT_EQ(conversion.LitReponse("RIB").texte, "IBAN");
    TKelmPiloteEBics bank;
    EXPECT_TRUE(bank.EnvoieOrdre({.sepa = true, .essai = true, .fichier = "VIR.xml", .banque = "1"},
                                 "<Document/>"));
    EXPECT_EQ(portal.requests.at(0).value("genre"), 12);
    EXPECT_EQ(portal.requests.at(2).operation, "ebics");
    EXPECT_EQ(portal.requests.at(2).value("ordre.type"), "VIRSEPA");
    EXPECT_EQ(portal.requests.at(2).value("ordre.essai"), true);
}

// The portal that receives declarations and bank orders. docs/online-services.md describes what
// goes over the wire, and the settings.
//
//     TKelmLiaisonDeclarative liaison(GenreDeclaration::Ducs);
//     liaison.declaration.libelle = ...;
//     liaison.document = "DUCS.xml";
//     const ReponseEnLigne reponse = liaison.Transmet(text);
//     showReponse(reponse);
//
// What the portal did not accept is kept in "TRANSFERT/" under that name, so that nothing that was
// prepared is lost.
#pragma once

#include <QByteArray>
#include <QJsonObject>
#include <QString>

namespace ravo {

enum class IssueEnvoi {
    Accepte,
    Refuse,      // the portal answered, and says why
    Injoignable, // no answer that can be understood: it may or may not have been received
    SansService, // no portal is set, or the user gave up before anything was sent
};

struct ReponseEnLigne {
    IssueEnvoi issue = IssueEnvoi::SansService;
    int resultat = 0; // the service's own number; 0 is accepted
    QString motif;
    QString texte;            // the document that the service answers with
    QString conserve;         // where the text that was not accepted is kept
    bool nonConserve = false; // it should have been, and could not

    explicit operator bool() const { return issue == IssueEnvoi::Accepte; }
};

// Tells the user what became of a transmission.
void showReponse(const ReponseEnLigne& reponse);

// The numbers are the portal's.
enum class GenreDeclaration { Dadsu = 1, Ducs = 3, Embauche = 7, RibEnIban = 12 };

class TKelmLiaison {
public:
    virtual ~TKelmLiaison() = default;
    TKelmLiaison(const TKelmLiaison&) = delete;

    // The name in "TRANSFERT/" of what is not accepted; it gets a number when it is taken. Left
    // empty by a caller that has the text in a file of his own.
    QString document;
    // A value of the company that the portal keeps with its account.
    QString parametrePortail;

protected:
    TKelmLiaison() = default;
    // `texte` is the document that `valeurs` accompany.
    ReponseEnLigne send(const QString& operation, QJsonObject valeurs, const QString& texte);
};

// Dates are "yyyy-mm-dd".
struct DescriptionDeclaration {
    QString libelle;
    QString debut;
    QString fin;
    QString siret;
    QString societe;
};

class TKelmLiaisonDeclarative : public TKelmLiaison {
public:
    explicit TKelmLiaisonDeclarative(GenreDeclaration genre) : genre_(genre) {}

    DescriptionDeclaration declaration;

    virtual ReponseEnLigne Transmet(const QString& texte);

protected:
    QJsonObject valeurs() const;

private:
    GenreDeclaration genre_;
};

// Bank accounts to convert: `resultat` is 1, 2 or 6 when the request is refused.
class TKelmLiaisonRibToIBan : public TKelmLiaisonDeclarative {
public:
    TKelmLiaisonRibToIBan(const QString& siret, const QString& societe);

    ReponseEnLigne Transmet(const QString& demande) override;
    // `texte` is the answer; `resultat` is 3 to 6 while there is none.
    ReponseEnLigne LitReponse(const QString& demande);
};

// Transfer files for a bank.
class TKelmPiloteEBics : public TKelmLiaison {
public:
    struct Ordre {
        bool sepa = true;
        bool essai = false;
        QString fichier; // its name, without its folder
        QString banque;
    };

    ReponseEnLigne EnvoieOrdre(const Ordre& ordre, const QString& texte);
};

} // namespace ravo

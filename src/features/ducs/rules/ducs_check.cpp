// What must be right in an electronic declaration before it may leave.
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/TRibCFONB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_xml.h"

#include <QDate>

namespace ravo {
namespace {

// Their texts are the records DUCE01, DUCE02...
enum Erreur {
    SiretEmetteur = 1,
    SiretEmployeur,
    SiretCaisse,
    SiretEtablissement,
    Affiliation,
    Organisme,
    PeriodeInvalide,
    Compte,
    TotalDesLignes,
    TotalDesPaiements,
    AucuneDeclaration,
    FichierIncomplet,
};

bool isSiret(const QString& siret)
{
    return siret.size() == 14 && PRG_X_SIRETValide(siret);
}

bool isDate(const QString& date)
{
    return QDate::fromString(date, "yyyyMMdd").isValid();
}

bool isAccount(const ElementDUCS& paiement)
{
    TRibCFONB compte;
    compte.CodeBanque = paiement["banque"];
    compte.CodeGuichet = paiement["guichet"];
    compte.NumeroCompte = paiement["compte"];
    compte.Cle = paiement["cle"];
    return !compte.CodeBanque.isBlank() && !compte.NumeroCompte.isBlank() && CleRibValide(compte);
}

class Check {
public:
    std::vector<ErreurEDI> errors;

    void that(bool holds, Erreur erreur, const QString& valeur)
    {
        if (!holds)
            errors.push_back(
                {erreur, programText(QString("DUCE%1").arg(erreur, 2, 10, QChar(u'0'))), valeur});
    }

    void declaration(const ElementDUCS& declaration)
    {
        const auto sites = declaration.enfantsNommes("Etablissement");
        const QString whose =
            QStringList{declaration["caisse"], sites.empty() ? QString() : (*sites.front())["nom"],
                        QDate::fromString(declaration["fin"], "yyyyMMdd").toString("dd/MM/yyyy")}
                .join(", ");
        that(!declaration["affiliation"].isEmpty(), Affiliation, whose);
        that(TObjetDUCS::EstConnu(declaration["organisme"]), Organisme, whose);
        that(isDate(declaration["debut"]) && isDate(declaration["fin"]) &&
                 declaration["debut"] <= declaration["fin"],
             PeriodeInvalide, whose);
        for (const ElementDUCS* partie : declaration.enfantsNommes("Partie")) {
            const bool fund = (*partie)["role"] == "caisse";
            that(isSiret((*partie)["siret"]), fund ? SiretCaisse : SiretEmployeur,
                 (*partie)["nom"] + ' ' + (*partie)["siret"]);
        }
        double lines = 0;
        for (const ElementDUCS* etablissement : sites) {
            that(isSiret((*etablissement)["siret"]), SiretEtablissement,
                 (*etablissement)["nom"] + ' ' + (*etablissement)["siret"]);
            for (const ElementDUCS& ligne : etablissement->enfants)
                lines += ligne.montant("montant");
        }
        double payments = 0;
        const auto paiements = declaration.enfantsNommes("Paiement");
        for (const ElementDUCS* paiement : paiements) {
            that(isAccount(*paiement), Compte, whose);
            payments += paiement->montant("montant");
        }
        for (const ElementDUCS* totaux : declaration.enfantsNommes("Totaux")) {
            that(same(lines, totaux->montant("cotisations")), TotalDesLignes, whose);
            that(paiements.empty() || same(payments, totaux->montant("aPayer")), TotalDesPaiements,
                 whose);
        }
    }

private:
    static bool same(double a, double b) { return enCentimes(a - b) == 0; }
};

// The elements of each segment, from its name. A "?" makes the next character an ordinary one.
std::vector<QStringList> segmentsOf(const QString& text)
{
    std::vector<QStringList> segments{{""}};
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'?' && i + 1 < text.size())
            segments.back().back() += text[++i];
        else if (text[i] == u'\'')
            segments.push_back({""});
        else if (text[i] == u'+')
            segments.back() << "";
        else
            segments.back().back() += text[i];
    }
    segments.pop_back();
    return segments;
}

// Each message announces how many segments it has, and the file how many messages.
bool isWhole(const QByteArray& edi, qsizetype declarations)
{
    constexpr qsizetype separators = 9; // "UNA:+.? '"
    qsizetype messages = 0, length = 0;
    bool whole = edi.endsWith('\'');
    for (const QStringList& segment : segmentsOf(QString::fromLatin1(edi.mid(separators)))) {
        ++length;
        if (segment[0] == "UNH")
            length = 1;
        else if (segment[0] == "UNT")
            whole &= segment.value(1).toLongLong() == length && ++messages > 0;
        else if (segment[0] == "UNZ")
            whole &= segment.value(1).toLongLong() == messages;
    }
    return whole && messages == declarations;
}

} // namespace

std::vector<ErreurEDI> checkDUCS(const ElementDUCS& document, const QByteArray& edi)
{
    Check check;
    for (const ElementDUCS* emetteur : document.enfantsNommes("Emetteur"))
        check.that(isSiret((*emetteur)["siret"]), SiretEmetteur, (*emetteur)["siret"]);
    const auto declarations = document.enfantsNommes("Declaration");
    check.that(!declarations.empty(), AucuneDeclaration, {});
    for (const ElementDUCS* declaration : declarations)
        check.declaration(*declaration);
    check.that(isWhole(edi, std::ssize(declarations)), FichierIncomplet, {});
    return check.errors;
}

} // namespace ravo

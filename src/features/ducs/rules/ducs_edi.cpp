// The EDIFACT file. Amounts are in euros, with a decimal point.
#include "core/runtime/latin1.h"
#include "features/ducs/rules/ducs_xml.h"

namespace ravo {
namespace {

// An element is one component, or several.
using Composite = QStringList;

class Interchange {
public:
    void segment(const QString& name, const std::vector<Composite>& elements = {})
    {
        QStringList written{name};
        for (const Composite& element : elements) {
            QStringList components;
            for (const QString& component : element)
                components << escaped(component);
            while (!components.isEmpty() && components.back().isEmpty())
                components.removeLast();
            written << components.join(u':');
        }
        while (written.back().isEmpty())
            written.removeLast();
        text_ += written.join(u'+') + '\'';
        ++segments_;
    }

    void beginMessage() { segments_ = 0; }
    int segments() const { return segments_; }
    QByteArray bytes() const { return "UNA:+.? '" + text_.toLatin1(); }

private:
    static QString escaped(const QString& text)
    {
        QString result;
        for (const QChar character : enLatin1(text, u' ').simplified()) {
            if (QStringView(u"?+:'").contains(character))
                result += u'?';
            result += character;
        }
        return result;
    }

    QString text_;
    int segments_ = 0;
};

constexpr auto insee = "107"; // the agency that gives SIRET numbers
constexpr auto date = "102";
constexpr auto range = "718";

// Codes of the UN lists.
namespace Montant {
constexpr auto Du = "9";
constexpr auto Verse = "12";
constexpr auto Acomptes = "113";
constexpr auto Base = "125";
constexpr auto Regularisations = "165";
constexpr auto Cotisation = "267";
constexpr auto Total = "277";
} // namespace Montant

QString partyFunction(const QString& role)
{
    return role == "employeur" ? "BG" : role == "caisse" ? "MR" : role == "siege" ? "CO" : "AE";
}

void writeAddress(Interchange& file, const ElementDUCS& partie)
{
    file.segment("ADR", {{},
                         {"5", partie["rue"], partie["complement"]},
                         {partie["commune"]},
                         {partie["codePostal"]},
                         {partie["codePays"]}});
    if (!partie["telephone"].isEmpty())
        file.segment("COM", {{partie["telephone"], "TE"}});
    if (!partie["fax"].isEmpty())
        file.segment("COM", {{partie["fax"], "FX"}});
}

void writeParty(Interchange& file, const ElementDUCS& partie)
{
    file.segment("PNA", {{partyFunction(partie["role"])},
                         {},
                         {partie["siret"], "", insee},
                         {},
                         {},
                         {"1", partie["nom"]}});
    writeAddress(file, partie);
    if (!partie["courriel"].isEmpty())
        file.segment("COM", {{partie["courriel"], "EM"}});
    if (!partie["affiliation"].isEmpty())
        file.segment("RFF", {{"ACD", partie["affiliation"]}});
    if (!partie["ape"].isEmpty())
        file.segment("RFF", {{"ZZZ", partie["ape"]}});
}

void writeLine(Interchange& file, const ElementDUCS& ligne)
{
    file.segment("COT", {{"1"}, {ligne["codeEDI"], "", "ZZZ", ligne["code"]}});
    file.segment("DTM", {{"263", ligne["debut"] + '-' + ligne["fin"], range}});
    // A flat-rate code counts people where the others give their rate.
    const QStringList declared = ligne["contenu"].split(' ');
    if (declared.contains("taux"))
        file.segment("PCD", {{"ZZZ", ligne["taux"]}});
    else if (declared.contains("nombre"))
        file.segment("PCD", {{"ZZZ", ligne["assures"]}});
    file.segment("MOA", {{Montant::Base, ligne["base"]}});
    file.segment("MOA", {{Montant::Cotisation, ligne["montant"]}});
    file.segment("QTY", {{"291", ligne["assures"]}});
}

void writeTransport(Interchange& file, const ElementDUCS& ligne)
{
    file.segment("LOC", {{"ZZZ"}, {ligne["commune"], "", insee}});
    file.segment("PCD", {{"ZZZ", ligne["taux"]}});
    file.segment("MOA", {{Montant::Base, ligne["base"]}});
    file.segment("MOA", {{Montant::Cotisation, ligne["montant"]}});
}

void writeHeadCounts(Interchange& file, const ElementDUCS& effectifs)
{
    file.segment("PNA",
                 {{"BG"}, {}, {effectifs["siret"], "", insee}, {}, {}, {"1", effectifs["nom"]}});
    file.segment("QTY", {{"ZZZ", effectifs["hommes"], "0"}});
    file.segment("QTY", {{"ZZZ", effectifs["femmes"], "1"}});
    for (const ElementDUCS* effectif : effectifs.enfantsNommes("Effectif"))
        file.segment("QTY", {{"ZZZ", (*effectif)["nombre"], (*effectif)["code"]}});
    if (!effectifs["affiliation"].isEmpty())
        file.segment("RFF", {{"ACD", effectifs["affiliation"]}});
}

void writeEstablishment(Interchange& file, const ElementDUCS& etablissement)
{
    file.segment(
        "PNA",
        {{"BG"}, {}, {etablissement["siret"], "", insee}, {}, {}, {"1", etablissement["nom"]}});
    writeAddress(file, etablissement);
    if (!etablissement["versement"].isEmpty())
        file.segment("DTM", {{"138", etablissement["versement"], date}});
    file.segment("MOA", {{Montant::Total, etablissement["cotisations"]}});
    if (etablissement.montant("regularisation") != 0)
        file.segment("MOA", {{Montant::Regularisations, etablissement["regularisation"]}});
    file.segment("QTY", {{"289", etablissement["assures"]}});
    if (!etablissement["affiliation"].isEmpty())
        file.segment("RFF", {{"ACD", etablissement["affiliation"]}});
    for (const ElementDUCS* ligne : etablissement.enfantsNommes("Ligne"))
        writeLine(file, *ligne);
    for (const ElementDUCS* ligne : etablissement.enfantsNommes("Transport"))
        writeTransport(file, *ligne);
    for (const ElementDUCS* effectifs : etablissement.enfantsNommes("Effectifs"))
        writeHeadCounts(file, *effectifs);
}

void writePayment(Interchange& file, const ElementDUCS& paiement)
{
    file.segment("PAI", {{"", "", paiement["moyen"]}});
    file.segment("FII",
                 {{paiement["role"].isEmpty() ? "OR" : paiement["role"]},
                  {paiement["banque"] + paiement["guichet"] + paiement["compte"] + paiement["cle"],
                   paiement["titulaire"]}});
    file.segment("MOA", {{Montant::Verse, paiement["montant"], paiement["devise"]}});
    if (!paiement["reference"].isEmpty())
        file.segment("RFF",
                     {{paiement["codeReference"].isEmpty() ? "PQ" : paiement["codeReference"],
                       paiement["reference"]}});
    file.segment("DTM", {{"138", paiement["date"], date}});
}

void writeMessage(Interchange& file, const ElementDUCS& declaration, const ElementDUCS& emetteur,
                  int numero, const QDateTime& heure)
{
    file.beginMessage();
    file.segment("UNH", {{QString::number(numero)}, {"COPAYM", "D", "99B", "UN"}});
    file.segment("BGM", {{"", "", "", "DUCS"}, {declaration["reference"]}, {"9"}});
    file.segment("GIS", {{"37"}});
    file.segment("DTM", {{"137", heure.toString("yyyyMMdd"), date}});
    file.segment("DTM", {{"335", declaration["debut"], date}});
    file.segment("DTM", {{"332", declaration["fin"], date}});
    if (!declaration["periodeVersement"].isEmpty())
        file.segment("DTM", {{"263", declaration["periodeVersement"], range}});
    int employees = 0;
    for (const ElementDUCS* etablissement : declaration.enfantsNommes("Etablissement"))
        employees += (*etablissement)["assures"].toInt();
    file.segment("QTY", {{"291", QString::number(employees)}});
    file.segment("RFF", {{"ACD", declaration["affiliation"]}});
    file.segment("CUX", {{"2", declaration["devise"]}});

    file.segment("PNA",
                 {{"MS"}, {}, {emetteur["siret"], "", insee}, {}, {}, {"1", emetteur["raison"]}});
    file.segment("CTA", {{"IC"}, {"", emetteur["prenom"] + ' ' + emetteur["nom"]}});
    if (!emetteur["telephone"].isEmpty())
        file.segment("COM", {{emetteur["telephone"], "TE"}});
    if (!emetteur["courriel"].isEmpty())
        file.segment("COM", {{emetteur["courriel"], "EM"}});
    for (const ElementDUCS* partie : declaration.enfantsNommes("Partie"))
        writeParty(file, *partie);

    file.segment("UNS", {{"D"}});
    for (const ElementDUCS* etablissement : declaration.enfantsNommes("Etablissement"))
        writeEstablishment(file, *etablissement);

    file.segment("UNS", {{"S"}});
    for (const ElementDUCS* totaux : declaration.enfantsNommes("Totaux")) {
        file.segment("MOA", {{Montant::Total, (*totaux)["cotisations"]}});
        file.segment("MOA", {{Montant::Acomptes, (*totaux)["acomptes"]}});
        if (!(*totaux)["regularisations"].isEmpty())
            file.segment("MOA", {{Montant::Regularisations, (*totaux)["regularisations"]}});
        file.segment("MOA", {{Montant::Du, (*totaux)["aPayer"]}});
        if (!(*totaux)["remunerations"].isEmpty())
            file.segment("MOA", {{Montant::Base, (*totaux)["remunerations"]}});
        file.segment("CNT", {{"2", (*totaux)["lignes"]}});
    }
    for (const ElementDUCS* paiement : declaration.enfantsNommes("Paiement"))
        writePayment(file, *paiement);
    file.segment("UNT", {{QString::number(file.segments() + 1)}, {QString::number(numero)}});
}

} // namespace

QByteArray convertToEDI(const ElementDUCS& document, const QDateTime& heure)
{
    const std::vector<const ElementDUCS*> senders = document.enfantsNommes("Emetteur");
    const ElementDUCS emetteur = senders.empty() ? ElementDUCS() : *senders.front();
    const std::vector<const ElementDUCS*> declarations = document.enfantsNommes("Declaration");
    const QString reference = heure.toString("yyMMddHHmmss");
    const bool test = emetteur["mode"] == "TEST";

    Interchange file;
    file.segment("UNB", {{"UNOC", "3"},
                         {emetteur["siret"], "5"},
                         {"DUCS"},
                         {heure.toString("yyMMdd"), heure.toString("HHmm")},
                         {reference},
                         {},
                         {},
                         {},
                         {},
                         {},
                         {test ? "1" : ""}});
    int numero = 0;
    for (const ElementDUCS* declaration : declarations)
        writeMessage(file, *declaration, emetteur, ++numero, heure);
    file.segment("UNZ", {{QString::number(numero)}, {reference}});
    return file.bytes();
}

} // namespace ravo

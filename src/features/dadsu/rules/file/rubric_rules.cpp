#include "features/dadsu/rules/file/rubric_rules.h"

#include "core/forms/lists/xml_resources.h"
#include "core/platform/switches.h"

#include <QDomDocument>
#include <QFile>

#include <algorithm>
#include <optional>
#include <utility>

namespace ravo {
namespace {

// Later ones prevail: "DATE4" holds "DATE".
constexpr std::pair<const char*, TypeZone> types[] = {
    {"STR", TypeZone::Texte},      {"DATE", TypeZone::Date},       {"DATE4", TypeZone::Date4},
    {"DOUBLE", TypeZone::Montant}, {"LONG", TypeZone::EntierLong}, {"SMALLINT", TypeZone::Entier},
    {"SINGLE", TypeZone::Simple},  {"WORD", TypeZone::Mot},        {"BYTE", TypeZone::Octet},
    {"SIGNE", TypeZone::Signe},    {"BOOL", TypeZone::Booleen},    {"SIRET", TypeZone::Siret}};

constexpr std::pair<const char*, int> genres[] = {
    {"COMP", 0}, {"TDS", 1}, {"IRCIP", 2}, {"IRC;", 3},  {"IRC]", 3}, {";IP", 4},
    {"[IP", 4},  {"BTP", 6}, {"DNA", 8},   {"NEANT", 5}, {"FFSA", 9}};
constexpr std::uint16_t tousLesGenres = 0x03FF;

// Reads the ";"-ended values of a rule, each by the marker before it.
class Marqueurs {
public:
    explicit Marqueurs(const QString& texte) : texte_(texte) {}

    bool illisible = false; // a number is none

    bool contient(const char* marqueur) const { return texte_.contains(QLatin1String(marqueur)); }
    // None without the marker; with `jusquALaFin` the last value needs no semicolon.
    std::optional<QString> valeur(const char* marqueur, bool jusquALaFin = false) const
    {
        const auto start = texte_.indexOf(QLatin1String(marqueur));
        if (start < 0)
            return std::nullopt;
        const auto from = start + qstrlen(marqueur);
        const auto end = texte_.indexOf(';', from);
        if (end < 0 && !jusquALaFin)
            return std::nullopt;
        return texte_.mid(from, end < 0 ? -1 : end - from);
    }
    int nombre(const char* marqueur, bool jusquALaFin = false)
    {
        return nombre(valeur(marqueur, jusquALaFin).value_or("0"));
    }
    int nombre(const QString& texte)
    {
        bool read = false;
        const int number = texte.toInt(&read);
        illisible |= !read;
        return number;
    }

private:
    const QString texte_;
};

void readType(TCustomTableRubrique& rubrique, Marqueurs& texte)
{
    QString type = texte.valeur("T").value_or("");
    if (type.startsWith("TAB")) {
        const auto end =
            std::find_if_not(type.begin() + 3, type.end(), [](QChar c) { return c.isDigit(); });
        const QString digits = type.mid(3, end - type.begin() - 3);
        if (!digits.isEmpty())
            rubrique.NumeroTable = texte.nombre(digits);
        type.remove(0, 3 + digits.size());
    }
    for (const auto& [keyword, code] : types) {
        if (type.contains(QLatin1String(keyword)))
            rubrique.Type = code;
    }
}

std::uint16_t kindsOf(const QString& developpement)
{
    const auto start = developpement.indexOf('[');
    const QString list = start < 0 ? QString() : developpement.mid(start);
    if (list.contains('*'))
        return tousLesGenres;
    std::uint16_t kinds = 0;
    for (const auto& [keyword, kind] : genres) {
        if (list.contains(QLatin1String(keyword)))
            kinds |= 1 << kind;
    }
    return kinds;
}

std::optional<TCustomTableRubrique> readRubric(const QDomElement& element)
{
    const QDomElement usage = element.firstChildElement("Usage");
    const QDomElement development = element.firstChildElement("Developpement");
    if (!element.hasAttribute("Libelle") || usage.isNull() || development.isNull())
        return std::nullopt;

    TCustomTableRubrique r;
    r.Identifiant = element.tagName();
    r.Libelle = element.attribute("Libelle");
    r.InfoBulle = element.attribute("InfoBulle");
    r.Obligatoire = usage.text() == "O";
    r.ConditionsTransfert = element.firstChildElement("ConditionsTransfert").text();
    r.FiltreCaracteres = element.firstChildElement("FiltreCaracteres").text();

    Marqueurs texte(development.text());
    r.CodeFichier = texte.nombre("CF");
    r.CodeChamp = texte.nombre("CC");
    readType(r, texte);
    r.Declarations = kindsOf(development.text());
    r.ValeurG = texte.nombre(";G", true);
    r.Majuscule = texte.contient(";MAJ;");
    r.IndicateurCent = texte.contient(";CENT;");
    r.ZeroAutorise = texte.contient(";Z;") && !texte.contient(";NZ;");
    r.IndicateurH = texte.contient(";H;");
    r.Calcul = texte.contient(";CALC;");
    const QString side = texte.valeur(";CAD", true).value_or("").left(1);
    if (side == "1" || side == "2") {
        r.Cadrage = side.toInt();
        r.LongueurCadrage = texte.nombre(";LG", true);
        if (texte.contient(";LG"))
            r.CaractereCadrage = texte.valeur(";CAR", true).value_or("").left(1);
    }

    if (const QString link = element.firstChildElement("DevPaie").text(); !link.isEmpty()) {
        Marqueurs paie(link);
        r.PaieFichier = paie.nombre("CF");
        r.PaieChamp = paie.nombre("CC", true);
        r.PaieImport = paie.contient(";I");
        texte.illisible |= paie.illisible;
    }
    return texte.illisible ? std::nullopt : std::optional(r);
}

// The groups of a copied record are 50 above its own.
int ownGroup(int group)
{
    return group > 50 ? group - 50 : group;
}

} // namespace

TXMLTableRubrique::TXMLTableRubrique()
    : TXMLTableRubrique(xmlResource("KelmDadsuReglesMetiers.xml"))
{
}

TXMLTableRubrique::TXMLTableRubrique(const QString& chemin)
{
    QFile file(chemin);
    QDomDocument document;
    if (!file.open(QIODevice::ReadOnly) || !document.setContent(&file))
        return;
    for (auto each = document.documentElement().firstChildElement(); !each.isNull();
         each = each.nextSiblingElement()) {
        if (const auto rubrique = readRubric(each))
            rubriques_.push_back(*rubrique);
    }
}

const TCustomTableRubrique* TXMLTableRubrique::find(const QString& identifiant) const
{
    const auto rubrique =
        std::ranges::find(rubriques_, identifiant, &TCustomTableRubrique::Identifiant);
    return rubrique != rubriques_.end() ? &*rubrique : nullptr;
}

const TCustomTableRubrique* TXMLTableRubrique::findChampPaie(int fichier, int champ) const
{
    const auto rubrique = std::ranges::find_if(rubriques_, [&](const TCustomTableRubrique& r) {
        return r.PaieFichier != 0 && ownGroup(r.PaieFichier) == ownGroup(fichier) &&
               r.PaieChamp == champ;
    });
    return rubrique != rubriques_.end() ? &*rubrique : nullptr;
}

QString TXMLTableRubrique::InfoChamp(int fichier, int champ) const
{
    static const bool withNumbers = ParametrePresent(u"INFOPAIE", Qt::CaseInsensitive);
    QStringList lines;
    if (const auto* rubrique = findChampPaie(fichier, champ))
        lines << rubrique->Identifiant + " " + rubrique->Libelle << rubrique->InfoBulle;
    if (withNumbers)
        lines << QString("Info Paie Code File = %1 Code champs = %2").arg(fichier).arg(champ);
    return lines.join('\n').trimmed();
}

} // namespace ravo

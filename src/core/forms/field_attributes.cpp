#include "core/forms/field_attributes.h"

#include <QStringList>

namespace ravo {

namespace {

using D = DescripteurChamp;

struct NamedType {
    const char* name;
    FieldKind type;
    const char* defaults; // attributes that the name implies
};

constexpr NamedType namedTypes[] = {
    {"aucun", FieldKind::None, ""},
    {"texte", FieldKind::Text, ""},
    {"texte-fixe", FieldKind::FixedText, ""},
    {"libelle", FieldKind::Text, "Statique=1"},
    {"octet", FieldKind::Byte, "LG=3"},
    {"entier", FieldKind::SmallInt, "LG=5"},
    {"mot", FieldKind::Word, "LG=5"},
    {"long", FieldKind::LongInt, "LG=9"},
    {"simple", FieldKind::Single, "LG=10 Decimales=2 Millier=1"},
    {"reel", FieldKind::Double, "LG=12 Decimales=2 Millier=1"},
    {"montant", FieldKind::Double, "LG=14 Decimales=8 Signe=1 Millier=1"},
    {"taux", FieldKind::Double, "LG=10 Decimales=9 Signe=1 Millier=1"},
    {"base", FieldKind::Double, "LG=14 Decimales=10 Signe=1 Millier=1"},
    {"nombre", FieldKind::Double, "LG=10 Decimales=11 Signe=1 Millier=1"},
    {"case", FieldKind::Boolean, ""},
    {"choix", FieldKind::Enumeration, ""},
    {"radio", FieldKind::Enumeration, "GereEcran=7"},
    {"date", FieldKind::Date, "LG=10"},
    {"ensemble", FieldKind::Set, ""},
    {"liste", FieldKind::List, "NoListe=1"},
    {"arbre", FieldKind::List, "NoListe=1 TypeDeListe=10"},
    {"grille", FieldKind::List, "NoListe=1 Grille=1"},
    {"bouton", FieldKind::Button, ""},
    {"traitement", FieldKind::Batch, ""},
    {"mot-de-passe", FieldKind::Password, ""},
    {"chemin", FieldKind::Path, ""},
    {"masque-fixe", FieldKind::FixedMask, ""},
    {"masque", FieldKind::Mask, ""},
    {"constante", FieldKind::Constant, "LG=14 Decimales=12 Signe=1 Millier=1"},
    {"reseau", FieldKind::NetworkWait, ""},
    {"membre", FieldKind::SetMember, ""},
    {"heure", FieldKind::Time, "LG=5"},
    {"tableur", FieldKind::Grid, ""},
    {"image", FieldKind::Picture, ""},
    {"graphique", FieldKind::Chart, ""},
    {"multimedia", FieldKind::Multimedia, ""},
    {"formulaire", FieldKind::FormDesigner, ""},
    {"lettre", FieldKind::WordProcessor, ""},
    {"apercu", FieldKind::Preview, ""},
    {"memo", FieldKind::Memo, "LG=1"},
    {"texte-riche", FieldKind::RichText, ""},
    {"mel", FieldKind::EMail, ""},
    {"url", FieldKind::Url, ""},
    {"explorateur", FieldKind::ExplorerBar, ""},
    {"page", FieldKind::Browser, ""},
};

constexpr std::pair<const char*, int D::*> numericAttributes[] = {
    {"Largeur", &D::colonne},       {"LG", &D::LG},
    {"Famille", &D::Famille},       {"Help", &D::Help},
    {"CarPermis", &D::CarPermis},   {"FctPermis", &D::FctPermis},
    {"CrAuto", &D::CrAuto},         {"NoListe", &D::NoListe},
    {"CurseurFin", &D::CurseurFin}, {"MinMaj", &D::MinMaj},
    {"Cadrage", &D::Cadrage},       {"Decimales", &D::Decimales},
    {"Signe", &D::Signe},           {"Millier", &D::Millier},
    {"CodeMulti", &D::CodeMulti},   {"FinFen", &D::FinFen},
    {"GereEcran", &D::GereEcran},   {"NbOctets", &D::NbOctets},
    {"FormatA", &D::FormatA},       {"FormatS", &D::FormatS},
    {"CodeListe", &D::CodeListe},   {"Fichier", &D::Fichier},
    {"FctVide", &D::FctVide},       {"EcranVide", &D::EcranVide},
    {"Ttype", &D::Ttype},           {"Ecran", &D::Ecran},
    {"FctAppel", &D::FctAppel},     {"Message", &D::Message},
    {"CarAppel", &D::CarAppel},     {"Curseur", &D::Curseur},
    {"Numero", &D::Numero},         {"Rapide", &D::Rapide},
    {"Division", &D::Division},     {"Affichage", &D::Affichage},
    {"Delai", &D::Delai},           {"Valeur", &D::Valeur},
    {"CodeFile", &D::CodeFile},     {"CodeChamp", &D::CodeChamp},
    {"NoFonction", &D::NoFonction},
};

bool applyType(ScreenItem& item, const QString& name)
{
    bool isNumber = false;
    if (const int number = name.toInt(&isNumber); isNumber) {
        item.champ.TypeChamp = FieldKind(number);
        return number >= 0 && number < fieldKindCount;
    }
    for (const NamedType& named : namedTypes) {
        if (name != QLatin1String(named.name))
            continue;
        item.champ.TypeChamp = named.type;
        for (const QString& pair : QString(named.defaults).split(' ', Qt::SkipEmptyParts)) {
            const QString attribute = pair.section('=', 0, 0);
            if (!item.has(attribute))
                item.attributes.insert(attribute, pair.section('=', 1));
        }
        return true;
    }
    return false;
}

} // namespace

QString describeField(ScreenItem& item, const QString& defaultType)
{
    const QString type = item.attributes.value("TypeChamp", defaultType);
    if (!applyType(item, type))
        return QString("type de champ « %1 » inconnu").arg(type);

    DescripteurChamp& champ = item.champ;
    for (const auto& [name, member] : numericAttributes) {
        const auto attribute = item.attributes.constFind(QLatin1String(name));
        if (attribute == item.attributes.constEnd())
            continue;
        bool isNumber = false;
        champ.*member = attribute->toInt(&isNumber);
        if (isNumber)
            continue;
        const QString word = attribute->toLower();
        if (word != "true" && word != "false")
            return QString("l'attribut %1 n'est pas un nombre").arg(name);
        champ.*member = word == "true";
    }

    champ.NomDonnee = item.attribute("Donnee");
    champ.Code = item.attribute("Code").left(2);
    champ.EtatChamp = std::uint8_t(item.number("EtatChamp", champ.EtatChamp));
    if (item.flag("Lecture") || item.flag("Statique"))
        champ.set(FieldFlag::Input, false);
    if (item.flag("Statique"))
        champ.set(FieldFlag::StaticText, true);
    if (item.flag("Grille"))
        champ.set(FieldFlag::Grid, true);
    return {};
}

} // namespace ravo

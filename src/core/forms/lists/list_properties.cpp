#include "core/forms/lists/list_properties.h"

#include "core/forms/lists/xml_resources.h"

#include <QFile>
#include <QXmlStreamReader>

#include <algorithm>
#include <map>

namespace ravo {

namespace {

constexpr int defaultWidth = 20;
constexpr int defaultDecimals = 2;
constexpr int longNameLength = 30;

struct NamedKind {
    const char* name;
    FieldKind kind;
    int length;
};

constexpr NamedKind namedKinds[] = {
    {"PSTRING", FieldKind::Text, 0},           {"BYTE", FieldKind::Byte, 3},
    {"SHORT", FieldKind::SmallInt, 5},         {"UNSIGNED SHORT", FieldKind::Word, 5},
    {"LONG", FieldKind::LongInt, 15},          {"UNSIGNED LONG", FieldKind::LongInt, 15},
    {"FLOAT", FieldKind::Single, 15},          {"DOUBLE", FieldKind::Double, 15},
    {"ENUMERATE", FieldKind::Enumeration, 50}, {"DATE", FieldKind::Date, 8},
    {"CONSTANTE", FieldKind::Constant, 12},
};

int number(const QXmlStreamAttributes& attributes, const char* name, int otherwise = 0)
{
    const QStringView text = attributes.value(QLatin1String(name));
    if (text.compare(u"true", Qt::CaseInsensitive) == 0)
        return 1;
    return text.isEmpty() ? otherwise : text.toInt();
}

void setType(TProperty& property)
{
    property.champ.TypeChamp = FieldKind::None;
    for (const NamedKind& named : namedKinds) {
        if (property.typeName.toUpper() != QLatin1String(named.name))
            continue;
        property.champ.TypeChamp = named.kind;
        if (property.champ.LG == 0)
            property.champ.LG = named.length;
    }
}

void readDisplay(DescripteurChamp& champ, const QXmlStreamAttributes& display)
{
    if (const int width = number(display, "Largeur"))
        champ.colonne = width;
    champ.Signe = number(display, "Signe", 1);
    champ.Millier = number(display, "Millier", 1);
    champ.Decimales = number(display, "NbDecimal", defaultDecimals);
    champ.CodeMulti = number(display, "NoScroll");
    champ.GereEcran = number(display, "ModeAffichage", 1);
}

TProperty propertyOf(const QXmlStreamAttributes& field, const QXmlStreamAttributes& list)
{
    TProperty property;
    property.name = field.value("RURName").toString();
    property.longName = field.value("LongName").left(longNameLength).toString();
    property.typeName = (list.hasAttribute("Type") ? list : field).value("Type").toString();
    property.obligatoire = number(list, "Obligatoire");
    property.defaut = number(list, "Defaut");

    DescripteurChamp& champ = property.champ;
    champ.EtatChamp = FieldFlag::InList;
    champ.colonne = number(list, "Largeur", defaultWidth);
    champ.NomDonnee = list.value("Donnee").toString();
    champ.CodeFile = number(list, "CFile");
    champ.CodeChamp = number(list, "CChamp");
    champ.NoFonction = number(list, "Function");
    champ.LG = number(list, "Length") != 0 ? number(list, "Length") : number(field, "Length");
    readDisplay(champ, {});
    setType(property);
    return property;
}

TListProperty readDefinition(const QString& path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return {};
    TListProperty properties;
    QXmlStreamAttributes field;
    QXmlStreamReader xml(&file);
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        if (xml.name() == u"FIELD")
            field = xml.attributes();
        else if (xml.name() == u"PARAMLIST")
            properties.push_back(propertyOf(field, xml.attributes()));
        else if (xml.name() == u"PARAMAFF" && !properties.empty())
            readDisplay(properties.back().champ, xml.attributes());
    }
    return xml.hasError() ? TListProperty() : properties;
}

bool holds(const TListProperty& properties, int rank)
{
    return rank >= 0 && rank < std::ssize(properties);
}

bool showSameValue(const TProperty& one, const TProperty& other)
{
    const DescripteurChamp& a = one.champ;
    const DescripteurChamp& b = other.champ;
    return (!a.NomDonnee.isEmpty() && a.NomDonnee == b.NomDonnee) ||
           (a.CodeChamp != 0 && a.CodeFile == b.CodeFile && a.CodeChamp == b.CodeChamp);
}

std::map<QString, std::function<TListProperty()>>& declaredDefinitions()
{
    static std::map<QString, std::function<TListProperty()>> definitions;
    return definitions;
}

TListProperty definitionOf(const QString& name)
{
    const QString path = xmlResource("LISTES/" + name + ".XML");
    const auto declared = declaredDefinitions().find(name);
    return path.isEmpty() && declared != declaredDefinitions().end() ? declared->second()
                                                                     : readDefinition(path);
}

} // namespace

void declareListProperties(const QString& name, std::function<TListProperty()> definition)
{
    declaredDefinitions()[name] = std::move(definition);
}

TListProperty readListProperties(const QStringList& names, TListProperty all)
{
    for (const QString& name : names) {
        TListProperty definition = definitionOf(name);
        std::erase_if(definition, [&](const TProperty& property) {
            return std::ranges::any_of(
                all, [&](const TProperty& other) { return showSameValue(property, other); });
        });
        std::ranges::move(definition, std::back_inserter(all));
    }
    for (int order = 0; TProperty & property : all)
        property.order = order++;
    return all;
}

ChoixColonnes::ChoixColonnes(TListProperty all) : available_(std::move(all))
{
    reset();
}

void ChoixColonnes::restore(const QStringList& names)
{
    while (!chosen_.empty())
        giveBack(0);
    for (const QString& name : names)
        add(int(std::ranges::find(available_, name, &TProperty::name) - available_.begin()));
}

void ChoixColonnes::reset()
{
    restore({});
    addIf([](const TProperty& property) { return property.obligatoire || property.defaut; });
}

bool ChoixColonnes::add(int available)
{
    if (!holds(available_, available) || chosen_.size() >= maxListColumns)
        return false;
    chosen_.push_back(available_[available]);
    available_.erase(available_.begin() + available);
    return true;
}

void ChoixColonnes::addAll()
{
    addIf([](const TProperty&) { return true; });
}

bool ChoixColonnes::remove(int chosen)
{
    if (!holds(chosen_, chosen) || chosen_[chosen].obligatoire)
        return false;
    giveBack(chosen);
    return true;
}

void ChoixColonnes::removeAll()
{
    for (int rank = int(chosen_.size()) - 1; rank >= 0; --rank)
        remove(rank);
}

bool ChoixColonnes::swap(int chosen, int other)
{
    if (!holds(chosen_, chosen) || !holds(chosen_, other))
        return false;
    std::swap(chosen_[chosen], chosen_[other]);
    return true;
}

void ChoixColonnes::addIf(const std::function<bool(const TProperty&)>& wanted)
{
    for (int rank = 0; holds(available_, rank);) {
        if (!wanted(available_[rank]) || !add(rank))
            ++rank;
    }
}

void ChoixColonnes::giveBack(int chosen)
{
    const auto place =
        std::ranges::lower_bound(available_, chosen_[chosen].order, {}, &TProperty::order);
    available_.insert(place, chosen_[chosen]);
    chosen_.erase(chosen_.begin() + chosen);
}

} // namespace ravo

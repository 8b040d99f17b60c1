#include "core/printing/import/format_source.h"

#include "core/datamodel/binder/record_columns.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/records/dictionary.h"
#include "core/forms/field_text.h"
#include "core/forms/named_values.h"
#include "core/forms/screen_choices.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/import/import_format.h"
#include "core/printing/mask/mask_descriptor.h"
#include "core/runtime/dates.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/files.h"
#include "core/runtime/text_forms.h"

#include <QDir>
#include <QFile>

#include <set>

namespace ravo {
namespace {

using D = MaskDescriptor;

struct Type {
    FieldKind kind;
    int width; // 0: the source gives it
};

constexpr int amountWidth = 12;

const std::map<QString, Type> types = {
    {"texte", {FieldKind::Text, 0}},      {"nombre", {FieldKind::LongInt, 0}},
    {"valeur", {FieldKind::Constant, 0}}, {"montant", {FieldKind::Double, amountWidth}},
    {"date", {FieldKind::Date, 10}},      {"heure", {FieldKind::Time, 5}},
    {"case", {FieldKind::Boolean, 1}},    {"choix", {FieldKind::LongInt, 0}},
};

// As the field is stored.
Type typeOf(const FieldDescription& field)
{
    constexpr std::array integerWidths{0, 3, 6, 0, 10};
    if (isShortString(field.type))
        return {FieldKind::Text, field.size - 1};
    switch (field.type) {
    case FieldType::Characters:
        return {FieldKind::Text, field.size};
    case FieldType::Date:
    case FieldType::Date14:
        return types.at("date");
    case FieldType::Real:
    case FieldType::Single:
    case FieldType::Amount:
        return {field.size == 4 ? FieldKind::Single : FieldKind::Double, amountWidth};
    case FieldType::Operand:
        return {FieldKind::Constant, amountWidth};
    default:
        return {FieldKind::LongInt, field.size < 5 ? integerWidths[field.size] : 0};
    }
}

QStringList partsOf(const QString& line)
{
    QStringList parts = line.split('|');
    for (QString& part : parts)
        part = part.trimmed();
    return parts;
}

bool isType(const QString& part)
{
    return types.contains(part.section(' ', 0, 0));
}

bool readField(const QString& line, ListeImport::Champ& champ)
{
    QStringList parts = partsOf(line);
    // Without a title, it has that of its field.
    const bool titled = !isType(parts[0]) && !namedField(parts[0]).table;
    if (!titled)
        parts.prepend({});
    const QStringList kind = parts.value(1).simplified().split(' ');
    const auto given = types.find(kind[0]);
    const bool typed = given != types.end();
    const QString target = parts.value(typed ? 2 : 1);
    const QStringList check = parts.value(typed ? 3 : 2).simplified().split(' ');

    DescripteurChamp& field = champ.descripteur;
    champ.titre = parts[0];
    field.FormatS = int(DispositionDate::JJ_MM_AAAA);
    field.NoFonction = check[0].toInt();
    field.Code = check.value(1);
    Type type = typed ? given->second : Type();
    if (kind.size() > 1)
        type.width = kind[1].toInt();
    bool group = false;
    field.CodeFile = target.section('.', 0, 0).toInt(&group);
    field.CodeChamp = target.section('.', 1).toInt();
    if (!group) {
        const NamedField& named = namedField(target);
        if (!named.field)
            return false;
        field.NomDonnee = target;
        if (!titled)
            champ.titre = titleOf(named);
        if (!typed)
            type = typeOf(*named.field);
    }
    // A choice has the code table that the source gives, else that of the screens.
    const bool choice = typed ? kind[0] == "choix" : isIntegerType(type.kind);
    if (choice)
        field.CodeMulti = kind.size() > 2 ? kind[2].toInt() : tableDuChamp(target.section('.', 1));
    field.TypeChamp = type.kind;
    field.LG = type.width;
    return field.LG > 0 && field.LG < 256 && (titled || !champ.titre.isEmpty());
}

// The fields that lists name, by their first byte.
using ListedFields = std::set<std::pair<const TableDescription*, int>>;

ListedFields listedFields(const std::vector<ListeImport>& lists)
{
    ListedFields listed;
    for (const ListeImport& list : lists) {
        for (const ListeImport::Champ& champ : list.champs) {
            const NamedField& named = namedField(champ.descripteur.NomDonnee);
            if (named.field)
                listed.emplace(named.table, named.field->offset);
        }
    }
    return listed;
}

std::vector<ListeImport::Champ> otherColumns(const TableDescription& table,
                                             const ListedFields& listed)
{
    std::vector<ListeImport::Champ> others;
    for (const RecordColumn& column : columnsOf(table)) {
        const auto first = listed.lower_bound({&table, column.field->offset});
        const int end = column.field->offset + column.field->size;
        const bool named = first != listed.end() && first->first == &table && first->second < end;
        ListeImport::Champ champ;
        if (!named && column.field->type != FieldType::Bytes && readField(column.name, champ))
            others.push_back(std::move(champ));
    }
    return others;
}

// A sheet tells its columns by their titles.
void addOtherColumns(ListeImport& list, const ListedFields& listed, const QString& fileName)
{
    list.nommes = list.champs.size();
    for (ListeImport::Champ& other : otherColumns(*list.fiche, listed)) {
        const QString title = foldText(other.titre);
        if (std::ranges::any_of(list.champs,
                                [&](const auto& each) { return foldText(each.titre) == title; }))
            throw SourceError(fileName, 0,
                              QString("%1 a le titre d'une autre colonne de la liste %2")
                                  .arg(other.descripteur.NomDonnee, list.code));
        list.champs.push_back(std::move(other));
    }
}

QByteArray compiled(const D& descriptor, const QString& text)
{
    return '@' + descriptor.raw().toByteArray() + toCp1252(text) + "\r\n";
}

D descriptorOf(const DescripteurChamp& field)
{
    D descriptor;
    descriptor.set(D::Kind, field.TypeChamp).set(D::Width, field.LG);
    descriptor.set(D::File, field.CodeFile).set(D::Field, field.CodeChamp);
    descriptor.setCode(field.Code.toStdString());
    if (field.TypeChamp == FieldKind::Date)
        descriptor.set(D::DateLayout, field.FormatS);
    constexpr int allDecimals = 5;
    if (field.TypeChamp == FieldKind::Constant)
        descriptor.set(D::ConstantDecimals, allDecimals);
    if (isIntegerType(field.TypeChamp))
        descriptor.setWord(D::CodeTable, field.CodeMulti);
    return descriptor.setWord(D::Handler, field.NoFonction);
}

} // namespace

std::vector<ListeImport> readImportFormat(const QString& fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        throw SourceError(fileName, 0, "illisible");
    std::vector<ListeImport> lists;
    int number = 0;
    while (!file.atEnd()) {
        ++number;
        const QString line = QString::fromUtf8(file.readLine()).trimmed();
        if (line.isEmpty() || line.startsWith('#'))
            continue;
        if (line.startsWith("liste ")) {
            const QStringList list = partsOf(line.section(' ', 1));
            const std::string record = list.value(2).toStdString();
            lists.push_back({.code = list[0],
                             .titre = list.value(1),
                             .fiche = companyDictionary().byName(record)});
            if (!record.empty() && !lists.back().fiche)
                throw SourceError(fileName, number, "fiche inconnue");
            continue;
        }
        if (line.startsWith("exemple |") && !lists.empty()) {
            QStringList values = line.split('|').mid(1);
            for (QString& value : values)
                value = value.trimmed();
            lists.back().exemples.push_back(values);
            continue;
        }
        ListeImport::Champ field;
        if (line.startsWith("blancs ") && !lists.empty()) {
            field.descripteur.TypeChamp = FieldKind::None;
            field.descripteur.LG = line.section(' ', 1).toInt();
            lists.back().champs.push_back(field);
            continue;
        }
        if (lists.empty() || !readField(line, field))
            throw SourceError(fileName, number, "champ d'importation incorrect");
        lists.back().champs.push_back(field);
    }
    const ListedFields listed = listedFields(lists);
    for (ListeImport& list : lists) {
        if (list.fiche)
            addOtherColumns(list, listed, fileName);
    }
    return lists;
}

std::vector<ListeImport::Champ> autresColonnes(const TableDescription& fiche)
{
    static const std::vector<ListeImport> lists =
        readImportFormat(dataFolder() + "imports/STANDARD.txt");
    const auto own = std::ranges::find(lists, &fiche, &ListeImport::fiche);
    return own == lists.end() ? std::vector<ListeImport::Champ>()
                              : std::vector(own->champs.begin() + own->nommes, own->champs.end());
}

QByteArray compiledImportFormat(const std::vector<ListeImport>& listes)
{
    QByteArray bytes;
    for (const ListeImport& list : listes) {
        bytes += compiled(D().set(D::Kind, '$').set(D::Width, longueurCleImport),
                          list.code + FormatImport::separateur + list.titre);
        for (const auto& [title, field] : list.champs) {
            if (field.TypeChamp == FieldKind::None) {
                bytes += QByteArray(field.LG, ' ') + "\r\n";
                continue;
            }
            bytes +=
                compiled(descriptorOf(field), title + FormatImport::separateur + field.NomDonnee);
            bytes += QByteArray(espaceEntreChamps, ' ') + "\r\n";
        }
        bytes += "@X\r\n";
    }
    return bytes;
}

namespace {

// For whoever writes a text to import: what its lines begin with, and the width of their fields.
QByteArray layoutsOf(const std::vector<ListeImport>& listes)
{
    QString text;
    for (const ListeImport& list : listes) {
        QStringList fields;
        for (const auto& [title, field] : list.champs)
            fields << (title.isEmpty() ? "(rien)" : title) + ' ' + QString::number(field.LG);
        text += QString("%1 %2\n    %3\n\n")
                    .arg(list.code.left(longueurCleImport), -longueurCleImport)
                    .arg(list.titre, fields.join(", "));
    }
    return text.toUtf8();
}

} // namespace

QString ancienTitre(const QString& titre)
{
    return titre == "Horaire mensuel"   ? "Horaire"
           : titre == "Reste à prendre" ? "Congés restant à prendre"
           : titre == "Salaire"         ? "Salaire mensuel"
                                        : QString();
}

QString nomDeModele(const QString& titre)
{
    return QString(titre).replace(" :", " -"); // which names of files and sheets can't have
}

QString modeleDeClasseur(const QString& titre)
{
    return "imports/" + nomDeModele(titre) + ".xlsx";
}

bool installImportFormats()
{
    const QDir sources(dataFolder() + "imports");
    const auto install = [&](const QString& name) {
        const std::vector<ListeImport> lists = readImportFormat(sources.filePath(name));
        const QString installed = "imports/" + QFileInfo(name).completeBaseName();
        return replaceFile(installed + ".dti", compiledImportFormat(lists)) &&
               replaceFile(installed + "-colonnes.txt", layoutsOf(lists));
    };
    return QDir().mkpath(productPath("imports")) &&
           std::ranges::all_of(sources.entryList({"*.txt"}, QDir::Files), install);
}

} // namespace ravo

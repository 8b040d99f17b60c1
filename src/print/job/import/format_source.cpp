#include "print/job/import/format_source.h"

#include "datamodel/binder/standard_binder.h"
#include "platform/code_pages.h"
#include "platform/paths.h"
#include "print/job/mask/mask_descriptor.h"
#include "runtime/dates.h"
#include "runtime/exceptions.h"
#include "runtime/files.h"

#include <QDir>
#include <QFile>

namespace ravo {
namespace {

using D = MaskDescriptor;

struct Type {
    FieldKind kind;
    int width; // 0: the source gives it
};

const std::map<QString, Type> types = {
    {"texte", {FieldKind::Text, 0}},      {"nombre", {FieldKind::LongInt, 0}},
    {"valeur", {FieldKind::Constant, 0}}, {"date", {FieldKind::Date, 10}},
    {"case", {FieldKind::Boolean, 1}},
};

// "F_RENSSAL.FP_Identite_.Nom", or the numbers of a group and of a field: "101.1".
bool setTarget(DescripteurChamp& champ, const QString& text)
{
    bool group = false;
    bool number = false;
    champ.CodeFile = text.section('.', 0, 0).toInt(&group);
    champ.CodeChamp = text.section('.', 1).toInt(&number);
    if (group && number)
        return true;
    const NamedField& named = namedField(text);
    champ.CodeFile = named.groupe + GroupeChamps::Copie;
    champ.CodeChamp = named.numero;
    return named.groupe != 0;
}

bool readField(const QString& line, ListeImport::Champ& champ)
{
    const QStringList parts = line.split('|');
    const QStringList kind = parts.value(1).simplified().split(' ');
    const auto type = types.find(kind[0]);
    if (parts.size() < 3 || parts.size() > 4 || type == types.end())
        return false;
    DescripteurChamp& field = champ.descripteur;
    champ.titre = parts[0].trimmed();
    field.TypeChamp = type->second.kind;
    field.LG = type->second.width != 0 ? type->second.width : kind.value(1).toInt();
    field.FormatS = int(DispositionDate::JJ_MM_AAAA);
    field.NoFonction = parts.value(3).toInt();
    return field.LG > 0 && field.LG < 256 && setTarget(field, parts[2].trimmed());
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
    if (field.TypeChamp == FieldKind::Date)
        descriptor.set(D::DateLayout, field.FormatS);
    constexpr int allDecimals = 5;
    if (field.TypeChamp == FieldKind::Constant)
        descriptor.set(D::ConstantDecimals, allDecimals);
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
            lists.push_back({line.section(' ', 1).trimmed()});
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
        if (lists.empty() || !readField(line, field))
            throw SourceError(fileName, number, "champ d'importation incorrect");
        lists.back().champs.push_back(field);
    }
    return lists;
}

QByteArray compiledImportFormat(const std::vector<ListeImport>& listes)
{
    QByteArray bytes;
    for (const ListeImport& list : listes) {
        bytes += compiled(D().set(D::Kind, '$').set(D::Width, longueurCleImport), list.code);
        for (const auto& [title, field] : list.champs)
            bytes += compiled(descriptorOf(field), title);
        bytes += "@X\r\n";
    }
    return bytes;
}

bool installImportFormats()
{
    const QDir sources(dataFolder() + "imports");
    return QDir().mkpath(productPath("imports")) &&
           std::ranges::all_of(sources.entryList({"*.txt"}, QDir::Files), [&](const QString& name) {
               return replaceFile("imports/" + QFileInfo(name).completeBaseName() + ".dti",
                                  compiledImportFormat(readImportFormat(sources.filePath(name))));
           });
}

} // namespace ravo

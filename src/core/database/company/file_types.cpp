#include "core/database/company/file_types.h"

#include "core/runtime/chosen_name.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QStringList>

#include <map>
#include <vector>

namespace ravo {

namespace {

struct KnownType {
    FileType type = FileType::None;
    QString description;
    QString pattern; // "*.RVB"
    bool rememberFolder = true;
    bool companyBase = true;

    QString suffix() const { return pattern.mid(pattern.startsWith('*') ? 1 : 0); }
    bool matches(const QString& path) const
    {
        return fileNameOf(path).contains(suffix(), Qt::CaseInsensitive);
    }
};

struct DialogState {
    std::map<int, KnownType> known;
    std::vector<KnownType> offered;
    FileTypeMask allowed = allFileTypes;
    FileType defaultType = FileType::None;
    bool rememberFolder = false;
} state;

void offer(FileTypeMask allowed)
{
    state.offered.clear();
    for (const int number : {1, 2, 5, 3, 6, 4, 7}) {
        if (allowed & state.allowed & maskOf(FileType(number)) && state.known.contains(number))
            state.offered.push_back(state.known[number]);
    }
    if (state.offered.size() == 1)
        state.defaultType = state.offered.front().type;
}

FileType matchOffered(const QString& path)
{
    for (const KnownType& offered : state.offered) {
        if (offered.matches(path)) {
            state.rememberFolder = offered.rememberFolder;
            return offered.type;
        }
    }
    return FileType::None;
}

// The default type comes first, which selects it. File names keep their case on this system, so
// each pattern is given in both.
QString dialogFilter()
{
    QStringList filters;
    for (const KnownType& offered : state.offered) {
        filters << QString("%1 (%2 %3)")
                       .arg(offered.description, offered.pattern.toUpper(),
                            offered.pattern.toLower());
    }
    filters.move(DIALOPEN_RangFiltreParDefaut() - 1, 0);
    return filters.join(";;");
}

std::optional<QString> askUser(bool open, const QString& folder)
{
    if (state.offered.empty())
        return std::nullopt;
    DEBUGW_EcritTrace(u"Avant DialOpen ");
    const std::optional<QString> path =
        interaction().chooseFile({.kind = open ? FileRequest::Open : FileRequest::Save,
                                  .title = programText(open ? u"BASOUV" : u"BASCRE"),
                                  .start = folder,
                                  .filter = dialogFilter()});
    DEBUGW_EcritTrace("Apres DialOpen : " + path.value_or(QString()) + '*');
    if (!path || open)
        return path;
    return completedName(*path, state.offered[DIALOPEN_RangFiltreParDefaut() - 1].suffix());
}

} // namespace

QString extensionOf(FileType type)
{
    switch (type) {
    case FileType::StandardPlan:
        return "SPP";
    case FileType::UserPlan:
        return "UPP";
    case FileType::Pds:
        return "PDS";
    default:
        return "RVB";
    }
}

void loadFileTypes(std::span<const ConfigurationRecord> records)
{
    constexpr int highestType = 16;
    state = {};
    for (const auto& [key, text] : records) {
        const QStringList fields = QString::fromUtf8(QByteArrayView(text)).split(';');
        const int number = fields[0].toInt();
        if (!key.starts_with("KQTF") || number < 1 || number > highestType ||
            fields.value(2).isEmpty())
            continue;
        state.known[number] = {.type = FileType(number),
                               .description = fields[1].left(50),
                               .pattern = fields[2].left(10),
                               .rememberFolder = foldText(fields.value(3)) != "N",
                               .companyBase = foldText(fields.value(4)) != "N"};
    }
}

ChosenFile DialOpen(bool open, FileTypeMask allowed, const QString& name, const QString& folder,
                    const QString& defaultExtension, int maxNameLength)
{
    offer(allowed);
    const std::optional<QString> path =
        name.isEmpty() ? askUser(open, folder) : name + '.' + defaultExtension;
    if (!path)
        return {.name = "²", .fullName = {}};
    if (name.isEmpty())
        state.defaultType = FileType::Company;
    const FileType type = matchOffered(*path);
    if (type == FileType::None)
        return {.name = name, .fullName = {}};
    return {withoutExtension(path->left(maxNameLength)), *path, type};
}

FileType offeredTypeOf(const QString& path, FileTypeMask allowed)
{
    offer(allowed);
    return matchOffered(path);
}

void DIALOPEN_FixeFiltreParDefaut(FileType type)
{
    state.defaultType = type;
}

int DIALOPEN_RangFiltreParDefaut()
{
    const auto entry = std::ranges::find(state.offered, state.defaultType, &KnownType::type);
    return entry == state.offered.end() ? 1 : int(entry - state.offered.begin()) + 1;
}

FileTypeMask DIALOPEN_TypesAutorises()
{
    return state.allowed;
}

void DIALOPEN_FixeTypesAutorises(FileTypeMask mask)
{
    state.allowed = mask;
}

void DIALOPEN_ModifieTypesAutorises(FileTypeMask bits, bool clear)
{
    state.allowed = FileTypeMask(clear ? state.allowed & ~bits : state.allowed | bits);
}

bool DIALOPEN_DossierMemorise()
{
    return state.rememberFolder;
}

void DIALOPEN_FixeDossierMemorise(bool remembered)
{
    state.rememberFolder = remembered;
}

bool DIALOPEN_EstNomDeBase(const QString& name)
{
    return std::ranges::any_of(state.known, [&](const auto& known) {
        return known.second.companyBase && known.second.matches(name);
    });
}

} // namespace ravo

#include "core/session/rights_files.h"

#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/session/function_list.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>

namespace ravo {
namespace {

constexpr int headSize = 10;
constexpr int entrySize = 5;
constexpr int olderEntrySize = 4;
constexpr int firstVersionWithWords = 207;

constexpr int openCompany = 24600;
constexpr int employeePages = 11780;

bool isAdministratorCode(const QString& code)
{
    return isBlank(code) || code == "___";
}

// Empty for a code that would lead out of the folder: no file has that name.
QString fileOf(const QString& code, const char* extension)
{
    const QString name = isAdministratorCode(code) ? "___" : code.trimmed();
    return isPlainFileName(name) ? productPath("UTIL/" + name + extension) : QString();
}

QByteArray head()
{
    return "SGNT" + VersionProgramme.toLatin1();
}

std::optional<QByteArray> contentOf(const QString& path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    return file.readAll();
}

bool save(const QString& path, const QByteArray& content)
{
    MakeDir("UTIL");
    return !path.isEmpty() && replaceFile(path, head() + content);
}

int UFILED_VersionDroits(const QByteArray& content)
{
    return content.mid(4, 6).remove(1, 1).trimmed().toInt();
}

int entrySizeOf(const QByteArray& content)
{
    const bool older =
        content.startsWith("SGNT") && UFILED_VersionDroits(content) < firstVersionWithWords;
    return older ? olderEntrySize : entrySize;
}

RightsTable parse(const QByteArray& content)
{
    const bool stamped = content.startsWith("SGNT");
    const int size = entrySizeOf(content);
    const bool older = size == olderEntrySize;
    RightsTable table;
    for (qsizetype at = stamped ? headSize : 0; at + size <= content.size(); at += size) {
        const char* entry = content.constData() + at;
        const std::uint16_t narrow = Byte(entry[2]) == 0xFF ? allRights : Byte(entry[2]);
        table.entries.push_back({qFromLittleEndian<quint16>(entry),
                                 older ? narrow : qFromLittleEndian<quint16>(entry + 2),
                                 Byte(entry[size - 1])});
    }
    return table;
}

// Every file of this version has the employee's pages. An older one may have been written before
// they were a right, but then it has functions that come after them.
bool wasCut(const QByteArray& content, const RightsTable& table)
{
    if (content.startsWith(head()))
        return !table.find(employeePages);
    if (content.startsWith("SGNT") && (content.size() - headSize) % entrySizeOf(content) != 0)
        return true;
    const auto& all = functionList();
    const auto pages = std::ranges::find(all, employeePages, &Fonction::number);
    return pages != all.end() && std::none_of(pages, all.end(), [&](const Fonction& function) {
               return table.find(function.number()) != nullptr;
           });
}

bool followsEmployeePages(int function)
{
    return (function >= 11792 && function <= 11794) || (function >= 44700 && function <= 44799);
}

RightsTable::Entry newEntry(const Fonction& function, const RightsTable& table, bool administrator)
{
    RightsTable::Entry entry{std::uint16_t(function.number()), administrator ? allRights : noRights,
                             1};
    if (followsEmployeePages(entry.function)) {
        const RightsTable::Entry* pages = table.find(employeePages);
        entry.rights = pages ? pages->rights : allRights;
    }
    const Fonction* parent = findFunction(function.parentKey());
    if (const RightsTable::Entry* linked = parent ? table.find(parent->number()) : nullptr) {
        entry.flag = linked->rights != 0;
        if (function.marker('P'))
            entry.rights = linked->rights;
    }
    return entry;
}

RightsTable defaultRights(const QString& code)
{
    RightsTable table;
    for (const Fonction& function : functionList()) {
        const bool granted = isAdministratorCode(code) || function.number() == openCompany;
        table.entries.push_back(
            {std::uint16_t(function.number()), granted ? allRights : noRights, granted});
    }
    return table;
}

void loadSettings(const QString& code)
{
    ReglagesUtilisateur& settings = reglagesUtilisateur();
    settings = {};
    std::ranges::copy(std::string_view("\3U00"), settings.affichage.begin() + 8);
    QByteArray content = contentOf(fileOf(code, ".DAT")).value_or("").mid(headSize);
    for (const std::span<Byte> block :
         {std::span<Byte>(settings.codes1), {settings.affichage}, {settings.codes2}}) {
        if (content.size() < std::ssize(block))
            return;
        std::copy_n(content.begin(), block.size(), block.begin());
        content.remove(0, std::ssize(block));
    }
}

} // namespace

std::optional<RightsTable> readRights(const QString& code)
{
    const std::optional<QByteArray> content = contentOf(fileOf(code, ".CFD"));
    if (!content)
        return std::nullopt;
    RightsTable table = parse(*content);
    // What is missing from a file that was cut stays closed.
    if (wasCut(*content, table) && !table.find(employeePages))
        table.entries.push_back({employeePages, noRights, 0});
    UFILED_MAJFonctions(code, table);
    return table;
}

bool writeRights(const QString& code, const RightsTable& table)
{
    QByteArray content;
    for (const auto& [function, rights, flag] : table.entries) {
        for (const int byte : {int(function), function >> 8, int(rights), rights >> 8, int(flag)})
            content += char(byte);
    }
    return save(fileOf(code, ".CFD"), content);
}

void deleteRightsFiles(const QString& code)
{
    for (const char* extension : {".CFD", ".DAT"}) {
        if (const QString path = fileOf(code, extension); !path.isEmpty())
            DeleteF(path);
    }
}

bool UFILED_CreeDroitsDefaut(const QString& code)
{
    return writeRights(code, defaultRights(code));
}

bool UFILED_CopieDroits(const QString& model, const QString& code)
{
    const std::optional<RightsTable> table = readRights(model);
    return table && writeRights(code, *table);
}

void UFILED_MAJFonctions(const QString& code, RightsTable& table)
{
    RightsTable aligned;
    for (const Fonction& function : functionList()) {
        if (!table.find(function.number()))
            table.entries.push_back(newEntry(function, table, isAdministratorCode(code)));
        const RightsTable::Entry* known = table.find(function.number());
        RightsTable::Entry entry = known ? *known : RightsTable::Entry();
        if (entry.rights != 0 && !function.hasDetailedRights())
            entry.rights = allRights;
        aligned.entries.push_back(entry);
    }
    table = std::move(aligned);
}

bool UFILED_CreeFichierEssai(const QString& extension)
{
    return replaceFile("UTIL/" + PrefixeProgramme() + '.' + extension, QByteArray(32 * 5897, '\0'));
}

ReglagesUtilisateur& reglagesUtilisateur()
{
    static ReglagesUtilisateur settings;
    return settings;
}

bool UTILGA_DansListe(const ShortString<3>& code, const CodesUtilisateur& liste)
{
    const auto codes = std::bit_cast<std::array<ShortString<3>, 26>>(liste);
    return std::ranges::find(codes, code) != codes.end();
}

bool UFILED_ChargeDroitsUtilisateur(const QString& code)
{
    // The administrator holds every right, whatever his file says.
    const std::optional<RightsTable> table = isBlank(code) ? defaultRights(code) : readRights(code);
    if (!table)
        return false;
    currentRights() = *table;
    loadSettings(code);
    return true;
}

bool UFILED_EnregistreDroitsUtilisateur()
{
    const auto* bytes = reinterpret_cast<const char*>(&reglagesUtilisateur());
    return save(fileOf(currentUserCode(), ".DAT"), QByteArray(bytes, sizeof(ReglagesUtilisateur)));
}

} // namespace ravo

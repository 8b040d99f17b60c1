#include "core/database/company/catalogue.h"

#include "core/database/company/set_record.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QStringList>

namespace ravo {

namespace {

constexpr int largestCatalogue = 150;
constexpr int longestName = 8;

Catalogue current;

// One field of a record: a code letter, then its value.
struct Field {
    char letter;
    QString value;

    int number(const char* fault) const
    {
        bool numeric = false;
        const int parsed = value.toInt(&numeric);
        if (!numeric)
            throw ConfigurationError(fault);
        return parsed;
    }
};

QString shortText(const QString& text, const char* fault)
{
    if (text.size() > longestName)
        throw ConfigurationError(fault);
    return text;
}

// Every field ends with ";". A text with none at all is worth a warning.
std::vector<Field> fieldsOf(const QString& text, const char* warning)
{
    QStringList pieces = text.split(';');
    pieces.removeLast();
    if (pieces.isEmpty())
        MessageAvecTrace(warning);
    std::vector<Field> fields;
    for (const QString& piece : pieces) {
        if (!piece.isEmpty())
            fields.push_back({piece.front().toLatin1(), piece.mid(1)});
    }
    return fields;
}

void parseHeader(const QString& text, std::map<char, int>& header)
{
    for (const Field& field : fieldsOf(text, "GS2 1")) {
        bool numeric = false;
        field.value.toInt(&numeric);
        if (!numeric)
            bip_erreur();
        header[field.letter] = std::atoi(field.value.toLatin1().constData());
    }
}

int parseOptions(const QString& digits, const CatalogueContext& context)
{
    int options = 0;
    for (const int bit : {0, 1, 2}) {
        if (digits.contains(QChar('0' + bit)))
            options |= 1 << bit;
    }
    if (digits.contains('3') && context.temporaryFiles)
        options |= CatalogueEntry::Temporary;
    if (digits.contains('4') && context.temporaryFiles && context.personalFiles)
        options |= CatalogueEntry::Temporary | CatalogueEntry::Personal;
    if (digits.contains('0') && digits.contains('1'))
        throw ConfigurationError("GS2 9");
    return options;
}

void parseFile(const QString& text, const CatalogueContext& context, CatalogueEntry& entry)
{
    static const std::map<char, std::pair<int CatalogueEntry::*, const char*>> numbers = {
        {'P', {&CatalogueEntry::fileNumber, "GS2 8"}},
        {'A', {&CatalogueEntry::openMode, "GS2 3"}},
        {'C', {&CatalogueEntry::database, "GS2 Tirex"}},
        {'E', {&CatalogueEntry::structure, "GS2 Tirex"}},
        {'N', {&CatalogueEntry::defaultIndex, "GS2 10"}},
        {'I', {&CatalogueEntry::sizingI, "GS2 6"}},
        {'M', {&CatalogueEntry::sizingM, "GS2 7"}},
        {'G', {&CatalogueEntry::group, "GS2 2"}},
        {'F', {&CatalogueEntry::generic, "GS2 NoGénérique"}},
    };
    for (const Field& field : fieldsOf(text, "GS2 2")) {
        if (const auto number = numbers.find(field.letter); number != numbers.end()) {
            entry.*number->second.first = field.number(number->second.second);
        } else if (field.letter == 'D') {
            entry.name = shortText(field.value.section('.', 0, 0), "GS2 5");
            entry.name.replace("???", context.programPrefix);
            entry.extension = field.value.section('.', 1).left(3);
        } else if (field.letter == 'B') {
            entry.member = shortText(field.value, "GS2 4");
        } else if (field.letter == 'O') {
            entry.flagO = true;
        } else if (field.letter == 'S') {
            entry.options = parseOptions(field.value, context);
        }
    }
}

DatabaseEntry parseDatabase(const QString& text)
{
    DatabaseEntry entry;
    for (const Field& field : fieldsOf(text, "GS2 TIREX 2")) {
        if (field.letter == 'E')
            entry.extension = shortText(field.value, "GS2 TIREX 8").left(3);
        else if (field.letter == 'I')
            entry.dictionary = field.number("GS2 TIREX 4");
        else if (field.letter == 'M')
            entry.openMode = field.number("GS2 TIREX 6");
        else if (field.letter == 'N')
            entry.tag = shortText(field.value, "GS2 TIREX 5");
        else if (field.letter == 'R')
            entry.R = field.number("GS2 TIREX 7");
    }
    if (entry.dictionary == 0 || entry.tag.isEmpty() || entry.extension.isEmpty())
        throw ConfigurationError("GS2 TIREX 11 - ID_Version = 0");
    return entry;
}

KeyedTexts inKeyOrder(std::span<const ConfigurationRecord> records)
{
    KeyedTexts sorted;
    for (const auto& [key, text] : records) {
        sorted[fixedWidth(QString::fromUtf8(QByteArrayView(key)), textKeyLength)] =
            QString::fromUtf8(QByteArrayView(text));
    }
    return sorted;
}

const CatalogueEntry* entryAt(int index)
{
    return index >= 1 && index <= GSOC_NombreFichiers() ? &current.files[index - 1] : nullptr;
}

} // namespace

Catalogue Catalogue::parse(std::span<const ConfigurationRecord> records,
                           const CatalogueContext& context)
{
    Catalogue catalogue;
    catalogue.header = {{'F', 306}, {'O', 305}, {'C', 308}, {'R', 300}, {'E', 303}, {'N', 0}};
    QString group;
    for (const auto& [key, text] : inKeyOrder(records)) {
        if (key.startsWith("FIC00")) {
            parseHeader(text, catalogue.header);
        } else if (key >= "FIC01 " && key <= "FICKZZ") {
            if (std::exchange(group, key.left(5)) != key.left(5))
                catalogue.files.emplace_back();
            parseFile(text, context, catalogue.files.back());
        } else if (key >= "TIREX1" && key <= "TIREX9") {
            if (key.back().digitValue() > TDescripteurBase::maxBases)
                throw ConfigurationError("GS2 " + key.toStdString());
            catalogue.databases[key.back().digitValue()] = parseDatabase(text);
        } else if (key.startsWith("KQV")) {
            catalogue.versions[key] = text.section(';', 0, 0).toInt();
        }
    }

    const int declared = catalogue.header['N'];
    if (declared <= 0)
        throw ConfigurationError("GS1");
    if (declared > largestCatalogue || int(catalogue.files.size()) > declared)
        throw ConfigurationError("GS2");
    catalogue.files.resize(declared);
    return catalogue;
}

QString versionKey(std::uint32_t version)
{
    const QString major = QString::number(version >> 16).left(2);
    const QString minor = QString::number(version & 0xffff).left(2);
    return fixedWidth("KQV" + major + minor, textKeyLength);
}

const Catalogue& GSOC_Catalogue()
{
    return current;
}

void loadCatalogue(std::span<const ConfigurationRecord> records, const Dictionary& dictionary)
{
    const CatalogueContext context{
        .programPrefix = PrefixeProgramme(),
        .temporaryFiles = !isBlank(currentUserCode()) && !RepertoireTemporaire().isEmpty(),
        .personalFiles = ParametrePresent(u"/PERSO", Qt::CaseInsensitive)};
    try {
        current = Catalogue::parse(records, context);
    } catch (const ConfigurationError& error) {
        ASMDIVER_ErreurFatale(QString::fromUtf8(error.what()));
    }
    for (const TableDescription* table : dictionary.tables)
        GSOC_EnregistreFichier(table->fileNumber, int(table->bufferSize));
}

int GSOC_Entete(char letter)
{
    const auto number = current.header.find(letter);
    return number == current.header.end() ? 0 : number->second;
}

int GSOC_NombreFichiers()
{
    return int(current.files.size());
}

int GSOC_IndexFichier(int fileNumber)
{
    const auto entry = std::ranges::find(current.files, fileNumber, &CatalogueEntry::fileNumber);
    return fileNumber == 0 || entry == current.files.end() ? 0
                                                           : int(entry - current.files.begin()) + 1;
}

const CatalogueEntry* GSOC_InfoFichier(int fileNumber)
{
    return entryAt(GSOC_IndexFichier(fileNumber));
}

int GSOC_NumeroFichier(int entryIndex)
{
    const int number = entryAt(entryIndex) ? entryAt(entryIndex)->fileNumber : 0;
    if (number == 0)
        MessageAvecTrace("GS5");
    return number;
}

int GSOC_GroupeFichier(int entryIndex)
{
    return entryAt(entryIndex) ? entryAt(entryIndex)->group : 0;
}

void GSOC_EnregistreFichier(int fileNumber, int recordSize)
{
    const CatalogueEntry* registered = GSOC_InfoFichier(fileNumber);
    if (!registered)
        return;
    for (CatalogueEntry& entry : current.files) {
        if (&entry == registered || (entry.generic > 0 && entry.generic == registered->generic))
            entry.recordSize = recordSize;
    }
}

std::optional<int> GSOC_VersionAttendue(std::uint32_t version)
{
    const auto known = current.versions.find(versionKey(version));
    return known == current.versions.end() ? std::nullopt : std::optional(known->second);
}

bool GSOC_BaseDuFichierOuverte(const TDescripteurBase* set, int entryIndex)
{
    return entryAt(entryIndex) && databaseOf(set, entryAt(entryIndex)->database);
}

int GSOC_HandleDuFichier(const TDescripteurBase* set, int entryIndex)
{
    if (!GSOC_BaseDuFichierOuverte(set, entryIndex))
        return -1;
    return setOrCurrent(set).bases[entryAt(entryIndex)->database - 1].handle;
}

int GSOC_StructureDuFichier(const TDescripteurBase* set, int entryIndex)
{
    return entryAt(entryIndex) && GSOC_NombreBases(set) != 0 ? entryAt(entryIndex)->structure : -1;
}

} // namespace ravo

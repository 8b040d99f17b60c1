#include "core/database/audit/audit_trail.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/engine/sqlite.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/runtime/value_ref.h"

#include <QDateTime>

#include <algorithm>
#include <memory>

namespace ravo {
namespace {

constexpr int natureLabel = 741;
constexpr int subFileLabel = 742;
constexpr int errorRowsKept = 5050;
constexpr int errorRowsLost = 5051;
constexpr int patienceMs = 5000;
constexpr int patienceAfterFailureMs = 100;

struct KnownEvent {
    int code;
    int natureLabel;
    int nature;
    int wording; // 0: the caller's
};

constexpr KnownEvent knownEvents[] = {
    {1, natureLabel, 1, 710},   {2, natureLabel, 1, 0},     {3, natureLabel, 1, 711},
    {4, natureLabel, 2, 712},   {7, natureLabel, 2, 713},   {9, natureLabel, 2, 714},
    {31, natureLabel, 4, 715},  {33, natureLabel, 4, 716},  {34, natureLabel, 4, 717},
    {35, natureLabel, 4, 718},  {36, natureLabel, 4, 719},  {37, natureLabel, 5, 0},
    {38, subFileLabel, 1, 720}, {39, subFileLabel, 1, 721}, {40, subFileLabel, 1, 722},
    {41, subFileLabel, 2, 723}, {42, subFileLabel, 2, 724}, {43, subFileLabel, 2, 725},
    {44, subFileLabel, 3, 726}, {45, subFileLabel, 3, 727}, {46, subFileLabel, 3, 728},
    {47, subFileLabel, 4, 729}, {48, subFileLabel, 4, 730}, {49, subFileLabel, 4, 731},
};

// Calculation, closing, opening and the like.
constexpr int batchEvents[] = {31, 33, 34, 35, 36};

using Row = std::array<QString, 10>;

struct Trail {
    sqlite::Connection base;
    sqlite::Statement insert;
    std::vector<Row> committed; // and not yet written
    bool hasNewRows = false;
    bool failing = false;
    int classes = 0;
};

std::unique_ptr<Trail> trail;
QString company;

bool insert(const Row& row)
{
    std::array<std::string, std::tuple_size_v<Row>> texts;
    for (std::size_t column = 0; column < row.size(); ++column)
        trail->insert.bind(int(column) + 1, texts[column] = row[column].toStdString());
    return trail->insert.run() == 0;
}

// All the rows take one trip to the disk, or they all stay.
bool writeRows(int patience)
{
    const std::string start = "PRAGMA busy_timeout = " + std::to_string(patience);
    if (trail->base.execute(start + "; BEGIN IMMEDIATE") == 0 &&
        std::ranges::all_of(trail->committed, insert) && trail->base.execute("COMMIT") == 0) {
        trail->committed.clear();
        return true;
    }
    trail->base.execute("ROLLBACK");
    return false;
}

// The trail never stands in the way of the work: rows that cannot be written wait for the next
// ones, and the user is told once.
void writeNewRows()
{
    if (!trail || !std::exchange(trail->hasNewRows, false))
        return;
    const bool failed = !writeRows(trail->failing ? patienceAfterFailureMs : patienceMs);
    if (!std::exchange(trail->failing, failed) && failed)
        MERREUR(errorRowsKept, nomFichierSuivi());
}

void appendOnceCommitted(const Row& row)
{
    const auto keep = [row] {
        if (trail) {
            trail->committed.push_back(row);
            trail->hasNewRows = true;
        }
    };
    if (Database* base = databaseOf()) {
        base->afterCommit(keep);
        base->afterTransaction(writeNewRows);
    } else {
        keep();
        writeNewRows();
    }
}

} // namespace

bool SUIVI_Demande()
{
    return ParametrePresent(u"/SUIVIMODIF") || ParametrePresent(u"/SUIVIPDX");
}

QString nomFichierSuivi()
{
    return productPath(ParametrePresent(u"/SUIVIPDX") ? "vrdsm.db" : "vrdsm.dbf");
}

bool SUIVI_OuvreSuivi()
{
    SUIVI_FermeSuivi();
    auto opening = std::make_unique<Trail>();
    if (opening->base.open(nomFichierSuivi(), sqlite::Connection::Create) != 0 ||
        opening->base.execute("PRAGMA busy_timeout = 5000;"
                              "CREATE TABLE IF NOT EXISTS vrdsm(societe, utilisateur, date, heure,"
                              " nature, cle, element, libelle, ancienne, nouvelle)") != 0)
        return false;
    // Values are bound as bytes.
    const QStringList values(std::tuple_size_v<Row>, "CAST(? AS TEXT)");
    opening->insert =
        opening->base.prepare("INSERT INTO vrdsm VALUES(" + values.join(',').toStdString() + ')');
    if (opening->insert.isPrepared())
        trail = std::move(opening);
    return SUIVI_Actif();
}

void SUIVI_FermeSuivi()
{
    const bool lost = trail && !trail->committed.empty() && !writeRows(patienceMs);
    trail.reset();
    if (lost)
        MERREUR(errorRowsLost, nomFichierSuivi());
}

bool SUIVI_Actif()
{
    return trail != nullptr;
}

void SUIVI_FixeSociete(const QString& code)
{
    company = code;
}

bool SUIVI_Suit(ClasseSuivi classe)
{
    return trail && (trail->classes & classe);
}

void SUIVI_FixeMasque(int evenement, int masque)
{
    if (!trail)
        return;
    trail->classes = masque;
    if (std::ranges::count(batchEvents, evenement) != 0)
        SUIVI_Evenement({.code = evenement});
}

void SUIVI_Evenement(const EvenementSuivi& evenement)
{
    if (!trail)
        return;
    const auto listed = std::ranges::find(knownEvents, evenement.code, &KnownEvent::code);
    const KnownEvent known = listed != std::end(knownEvents)
                                 ? *listed
                                 : KnownEvent{evenement.code, natureLabel, evenement.mode + 1, 0};
    const QString wording = known.wording != 0 ? LibelleCodeC(known.wording) : evenement.libelle;
    const QDateTime now = QDateTime::currentDateTime();
    const Row row = {company, // whole: two may begin alike
                     currentUserCode(),
                     now.date().toString(Qt::ISODate),
                     now.time().toString(Qt::ISODate),
                     SUIVI_Libelle(known.natureLabel, known.nature).left(10),
                     evenement.cle.left(10),
                     evenement.element.left(8),
                     wording.left(50),
                     evenement.ancienne.left(30),
                     evenement.nouvelle.left(30)};
    appendOnceCommitted(row);
}

void SUIVI_CompareFiches(const TableNotes& notes, const QString& cle,
                         std::span<const std::uint8_t> ancienne,
                         std::span<const std::uint8_t> nouvelle, std::span<const ChampAChoix> choix)
{
    const TableDescription& table = notes.table;
    int rank = 0;
    for (const FieldDescription& field : table.fields) {
        ++rank;
        if (std::ranges::equal(ancienne.subspan(field.offset, field.size),
                               nouvelle.subspan(field.offset, field.size)))
            continue;
        const QString title = notes.titleOf(field);
        const auto worded = std::ranges::find(choix, field.offset, &ChampAChoix::offset);
        const auto shown = [&](std::span<const std::uint8_t> record) {
            const QString wording = worded != choix.end()
                                        ? SUIVI_Libelle(worded->label, record[field.offset] + 1)
                                        : QString();
            return wording.isEmpty() ? SUIVI_TexteChamp(field, record) : wording;
        };
        SUIVI_Evenement({.code = EvenementSuivi::ChampModifie,
                         .cle = cle,
                         .element = 'F' + zeroPadded(table.number(), 2) + 'C' + zeroPadded(rank, 4),
                         .libelle = title.isEmpty() ? QString::fromUtf8(field.name) : title,
                         .ancienne = shown(ancienne),
                         .nouvelle = shown(nouvelle)});
    }
}

QString SUIVI_Libelle(int label, int rank)
{
    return LibelleCodeC(label).section(';', rank - 1, rank - 1);
}

QString SUIVI_TexteChamp(const FieldDescription& field, std::span<const std::uint8_t> record)
{
    std::vector<Byte> copy(record.begin(), record.end());
    const ValueRef value = fieldValue(copy, field);
    if (value.isText() || (value.operand() && value.operand()->isCode()))
        return value.text();
    if (value.type() == ValueRef::Type::Day)
        return FormateDate(DayNumber(value.integer()));
    if (value.type() == ValueRef::Type::Bytes)
        return field.size == 1
                   ? QString::number(copy[field.offset])
                   : QString(
                         QByteArray(reinterpret_cast<const char*>(&copy[field.offset]), field.size)
                             .toHex());
    return value.isInteger() ? QString::number(value.integer()) : SUIVI_TexteReel(value.number());
}

QString SUIVI_TexteReel(double value)
{
    return QString::asprintf("%20.5f", value);
}

} // namespace ravo

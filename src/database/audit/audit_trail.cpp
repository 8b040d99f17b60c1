#include "database/audit/audit_trail.h"

#include "database/generated.h"
#include "database/transaction.h"
#include "platform/paths.h"
#include "platform/switches.h"
#include "runtime/dates.h"
#include "runtime/program.h"
#include "runtime/text.h"
#include "runtime/texts.h"
#include "runtime/value_ref.h"

#include <QDateTime>

#include <sqlite3.h>

#include <algorithm>
#include <memory>

namespace ravo {
namespace {

constexpr int natureLabel = 741;
constexpr int laterNatureLabel = 742;
constexpr int busyTimeoutMs = 5000;

struct KnownEvent {
    int code;
    int natureLabel;
    int nature;
    int wording; // 0: the caller's
};

constexpr KnownEvent knownEvents[] = {
    {1, natureLabel, 1, 710},       {2, natureLabel, 1, 0},         {3, natureLabel, 1, 711},
    {4, natureLabel, 2, 712},       {7, natureLabel, 2, 713},       {9, natureLabel, 2, 714},
    {31, natureLabel, 4, 715},      {33, natureLabel, 4, 716},      {34, natureLabel, 4, 717},
    {35, natureLabel, 4, 718},      {36, natureLabel, 4, 719},      {37, natureLabel, 5, 0},
    {38, laterNatureLabel, 1, 720}, {39, laterNatureLabel, 1, 721}, {40, laterNatureLabel, 1, 722},
    {41, laterNatureLabel, 2, 723}, {42, laterNatureLabel, 2, 724}, {43, laterNatureLabel, 2, 725},
    {44, laterNatureLabel, 3, 726}, {45, laterNatureLabel, 3, 727}, {46, laterNatureLabel, 3, 728},
    {47, laterNatureLabel, 4, 729}, {48, laterNatureLabel, 4, 730}, {49, laterNatureLabel, 4, 731},
};

struct Trail {
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> base{nullptr, sqlite3_close_v2};
    std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> insert{nullptr, sqlite3_finalize};
    int classes = 0;
};

std::unique_ptr<Trail> trail;
QString company;

using Row = std::array<QString, 10>;

// The trail never stands in the way of the work: a row that cannot be written is lost.
void append(const Row& row)
{
    if (!trail)
        return;
    int column = 0;
    for (const QString& text : row)
        sqlite3_bind_text(trail->insert.get(), ++column, text.toUtf8(), -1, SQLITE_TRANSIENT);
    sqlite3_step(trail->insert.get());
    sqlite3_reset(trail->insert.get());
}

QString textOf(const FieldDescription& field, std::span<const std::uint8_t> record)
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
    sqlite3* base = nullptr;
    sqlite3_open(nomFichierSuivi().toUtf8(), &base);
    opening->base.reset(base);
    sqlite3_busy_timeout(base, busyTimeoutMs);
    sqlite3_exec(base,
                 "CREATE TABLE IF NOT EXISTS vrdsm(societe, utilisateur, date, heure, nature, cle, "
                 "element, libelle, ancienne, nouvelle)",
                 nullptr, nullptr, nullptr);
    sqlite3_stmt* insert = nullptr;
    sqlite3_prepare_v2(base, "INSERT INTO vrdsm VALUES(?,?,?,?,?,?,?,?,?,?)", -1, &insert, nullptr);
    opening->insert.reset(insert);
    if (insert)
        trail = std::move(opening);
    return SUIVI_Actif();
}

void SUIVI_FermeSuivi()
{
    trail.reset();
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
    if (evenement == 31 || (evenement >= 33 && evenement <= 36))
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
    const Row row = {company.left(3),
                     currentUserCode(),
                     now.date().toString(Qt::ISODate),
                     now.time().toString(Qt::ISODate),
                     SUIVI_Libelle(known.natureLabel, known.nature).left(10),
                     evenement.cle.left(10),
                     evenement.element.left(8),
                     wording.left(50),
                     evenement.ancienne.left(30),
                     evenement.nouvelle.left(30)};
    Transaction transaction;
    transaction.afterCommit([row] { append(row); });
    static_cast<void>(transaction.commit()); // an enclosing transaction reports its own failure
}

void SUIVI_CompareFiches(const TableNotes& notes, const QString& cle,
                         std::span<const std::uint8_t> ancienne,
                         std::span<const std::uint8_t> nouvelle)
{
    const TableDescription& table = notes.table;
    int rank = 0;
    for (const FieldDescription& field : table.fields) {
        ++rank;
        if (std::ranges::equal(ancienne.subspan(field.offset, field.size),
                               nouvelle.subspan(field.offset, field.size)))
            continue;
        const QString title = notes.titleOf(field);
        SUIVI_Evenement({.code = EvenementSuivi::ChampModifie,
                         .cle = cle,
                         .element = 'F' + zeroPadded(table.number(), 2) + 'C' + zeroPadded(rank, 4),
                         .libelle = title.isEmpty() ? QString::fromUtf8(field.name) : title,
                         .ancienne = textOf(field, ancienne),
                         .nouvelle = textOf(field, nouvelle)});
    }
}

QString SUIVI_Libelle(int label, int rank)
{
    return LibelleCodeC(label).section(';', rank - 1, rank - 1);
}

QString SUIVI_TexteReel(double value)
{
    return QString::asprintf("%20.5f", value);
}

} // namespace ravo

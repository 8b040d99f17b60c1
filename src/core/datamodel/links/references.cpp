#include "core/datamodel/links/references.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/dictionary.h"
#include "core/runtime/text_forms.h"

#include <algorithm>
#include <cstring>
#include <functional>

namespace ravo {
namespace {

using Buffer = std::vector<Byte>;

bool sameValue(const ValueRef& a, const ValueRef& b)
{
    if (a.isText() && b.isText())
        return foldText(a.text().trimmed()) == foldText(b.text().trimmed());
    if (a.isText() || b.isText()) {
        const QString text = (a.isText() ? a : b).text().trimmed();
        return !text.isEmpty() && text.toLongLong() == (a.isText() ? b : a).integer();
    }
    return a.number() == b.number();
}

bool isGiven(const ValueRef& value)
{
    return value.isText() ? !value.text().trimmed().isEmpty() : value.number() != 0;
}

bool holdsText(const FieldDescription& field)
{
    return isShortString(field.type) || field.type == FieldType::Characters;
}

const TableDescription& tableOf(int structure)
{
    return *companyDictionary().byStructure(structure);
}

// The records of one file that refer to one record by one reference, or the other way round.
class Criterion {
public:
    // `known` is the record at one end, and `table` the file of those at the other.
    Criterion(const Reference& reference, Buffer& known, const TableDescription& table,
              bool upwards)
        : reference(reference), table_(table)
    {
        const TableDescription& other = tableOf(upwards ? reference.from : reference.to);
        for (const ReferencePart& part : reference.parts) {
            const int here = upwards ? part.target : part.field;
            const int there = upwards ? part.field : part.target;
            const ValueRef given = there < 0 ? ValueRef() : fieldValue(known, other.fields[there]);
            if (here >= 0 && there >= 0) {
                wanted_.push_back({here, ValueCopy(given)});
                possible_ = possible_ || isGiven(given);
            } else if (here >= 0) {
                std::int32_t value = part.value;
                wanted_.push_back({here, ValueCopy(ValueRef(value))});
            } else if (given.integer() != part.value) {
                excluded_ = true;
            }
        }
    }

    // False when nothing can refer to such a record, or when an empty code would.
    bool isPossible() const { return possible_ && !excluded_; }

    bool accepts(RecordBytes record)
    {
        return std::ranges::all_of(wanted_, [&](Wanted& w) { return matches(record, w); });
    }

    // The index that leads to them, and what the file's buffer must hold; 0 when there is none.
    int prepare(const RecordFile& file)
    {
        std::size_t longest = 0;
        int best = 0;
        for (int index = 1; index <= int(table_.indexes.size()); ++index) {
            const std::size_t length = knownHead(index);
            if (length > longest) {
                longest = length;
                best = index;
            }
        }
        head_ = longest;
        if (best == 0)
            return 0;
        SVIDER(file);
        for (const KeySegment& segment : table_.indexes[best - 1].segments) {
            const ValueRef field = fieldValue(file.buffer(), table_.fields[segment.field]);
            Wanted* wanted = find(segment.field);
            if (longest == 0) {
                // Dates sort with their sign, and some precede 1980.
                if (field.type() == ValueRef::Type::Day)
                    field.setNumber(std::numeric_limits<DayNumber>::min());
                continue;
            }
            --longest;
            const ValueRef value = wanted->value.ref();
            field.isText() ? void(field.setText(value.text()))
                           : void(field.setNumber(value.number()));
        }
        return best;
    }

    // Whether a walk along that index is still among them.
    bool sharesHead(RecordBytes record, int index)
    {
        const auto segments = table_.indexes[index - 1].segments.first(head_);
        return std::ranges::all_of(segments, [&](const KeySegment& segment) {
            return matches(record, *find(segment.field));
        });
    }

    const Reference& reference;

private:
    struct Wanted {
        int field;
        ValueCopy value;
    };

    bool matches(RecordBytes record, Wanted& wanted) const
    {
        return sameValue(fieldValue(record, table_.fields[wanted.field]), wanted.value.ref());
    }

    Wanted* find(int field)
    {
        const auto wanted = std::ranges::find(wanted_, field, &Wanted::field);
        return wanted == wanted_.end() ? nullptr : &*wanted;
    }

    std::size_t knownHead(int index)
    {
        const auto segments = table_.indexes[index - 1].segments;
        const auto unknown = std::ranges::find_if(segments, [&](const KeySegment& segment) {
            Wanted* wanted = find(segment.field);
            return segment.descending || !wanted ||
                   holdsText(table_.fields[segment.field]) != wanted->value.ref().isText();
        });
        return std::size_t(unknown - segments.begin());
    }

    const TableDescription& table_;
    std::vector<Wanted> wanted_;
    std::size_t head_ = 0;
    bool possible_ = false;
    bool excluded_ = false;
};

// Calls `visit` with each record of the file that one of the criteria accepts, until it answers
// false. One reading of the file serves all the criteria that no index helps.
using Visit = std::function<bool(Criterion&)>;
bool eachMatch(const RecordFile& file, std::vector<Criterion>& criteria, const Visit& visit)
{
    std::vector<Criterion*> others;
    for (Criterion& criterion : criteria) {
        const int index = criterion.prepare(file);
        if (index == 0) {
            others.push_back(&criterion);
            continue;
        }
        for (Status status = SCHERCHER(file, index);
             hasRecord(status) && criterion.sharesHead(file.buffer(), index);
             status = SAVANCER(file, index)) {
            if (criterion.accepts(file.buffer()) && !visit(criterion))
                return false;
        }
    }
    if (others.empty())
        return true;
    for (Status status = SPREMIERE(file, 0); hasRecord(status); status = SAVANCER(file, 0)) {
        for (Criterion* criterion : others) {
            if (criterion->accepts(file.buffer()) && !visit(*criterion))
                return false;
        }
    }
    return true;
}

// --- Naming a record

QString ownName(const RecordFile& file)
{
    const TableDescription& table = file.table();
    QStringList texts;
    if (!table.indexes.empty()) {
        const auto segments = table.indexes[0].segments;
        const auto text = std::ranges::find_if(segments, [&](const KeySegment& segment) {
            return holdsText(table.fields[segment.field]);
        });
        const KeySegment& code = text == segments.end() ? segments.back() : *text;
        const ValueRef value = fieldValue(file.buffer(), table.fields[code.field]);
        texts << (value.isText() ? value.text().trimmed() : QString::number(value.integer()));
    }
    const auto title = std::ranges::find_if(table.fields, [](const FieldDescription& field) {
        return isShortString(field.type) &&
               (field.name.find("_Intitul") != field.name.npos || field.name.ends_with("_Nom"));
    });
    if (title != table.fields.end())
        texts << fieldValue(file.buffer(), *title).text().trimmed();
    texts.removeAll(QString());
    return texts.join(" - ");
}

// What hangs on another record is known by it.
QString nameOf(const RecordFile& file, const TDescripteurBase* bases)
{
    const int structure = file.table().structure;
    Buffer record(file.buffer().begin(), file.buffer().end());
    for (const Reference& reference : companyDictionaryReferences()) {
        const bool hangs =
            reference.action == OnDeletion::Delete || reference.action == OnDeletion::History;
        if (reference.from != structure || !hangs)
            continue;
        const RecordFile owners;
        const TableDescription& table = tableOf(reference.to);
        std::vector<Criterion> criteria;
        if (!criteria.emplace_back(reference, record, table, true).isPossible() ||
            !openTable(bases, owners, table))
            continue;
        if (!eachMatch(owners, criteria, [](Criterion&) { return false; }))
            return ownName(owners);
    }
    return ownName(file);
}

// --- Walking the references to one record

class Referrers {
public:
    Referrers(const FicheVisee& fiche, const TDescripteurBase* bases)
        : bases_(bases), target_(fiche.table), record_(fiche.buffer.begin(), fiche.buffer.end())
    {
        RecordPosition position;
        std::memcpy(&position, record_.data(), sizeof position);
        number_ = position;
    }

    // Calls `visit` with each record that refers to this one by one of these actions, until it
    // answers false, and answers whether it never did.
    using VisitReferrer = std::function<bool(const RecordFile&, const Reference&)>;
    bool each(std::initializer_list<OnDeletion> actions, const VisitReferrer& visit)
    {
        const auto all = companyDictionaryReferences();
        for (auto at = all.begin(); at != all.end();) {
            const int from = at->from;
            std::vector<Criterion> criteria;
            for (; at != all.end() && at->from == from; ++at) {
                if (at->to == target_.structure && std::ranges::count(actions, at->action) > 0 &&
                    !criteria.emplace_back(*at, record_, tableOf(from), false).isPossible())
                    criteria.pop_back();
            }
            const RecordFile file;
            if (criteria.empty() || !openTable(bases_, file, tableOf(from)))
                continue;
            const bool goOn = eachMatch(file, criteria, [&](Criterion& criterion) {
                const bool itself = from == target_.structure && file.recordNumber() == number_;
                return itself || visit(file, criterion.reference);
            });
            failed_ = failed_ || file.status() == Status::Failed;
            if (!goOn)
                return false;
        }
        return true;
    }

    // Whether a file could not be read to its end.
    bool failed() const { return failed_; }

    // Whether the record in that file goes with this one.
    bool takes(const RecordFile& file)
    {
        return std::ranges::any_of(companyDictionaryReferences(), [&](const Reference& reference) {
            if (reference.from != file.table().structure || reference.to != target_.structure ||
                reference.action != OnDeletion::Delete)
                return false;
            Criterion criterion(reference, record_, file.table(), false);
            return criterion.isPossible() && criterion.accepts(file.buffer());
        });
    }

private:
    const TDescripteurBase* bases_;
    const TableDescription& target_;
    Buffer record_;
    RecordNumber number_ = 0;
    bool failed_ = false;
};

void clearFields(const RecordFile& file, const Reference& reference)
{
    for (const ReferencePart& part : reference.parts) {
        if (part.field >= 0 && part.target >= 0)
            fieldValue(file.buffer(), file.table().fields[part.field]).clear();
    }
}

// The field that holds the code: the others of a reference only say in which table it is.
const FieldDescription& codeField(const Reference& reference)
{
    const int code = tableOf(reference.to).indexes[0].segments.back().field;
    const ReferencePart* found = nullptr;
    for (const ReferencePart& part : reference.parts) {
        if (part.field >= 0 && part.target >= 0 && (!found || part.target == code))
            found = &part;
    }
    return tableOf(reference.from).fields[found->field];
}

bool differs(const FieldDescription& field, std::span<const Byte> a, std::span<const Byte> b)
{
    return !std::ranges::equal(a.subspan(field.offset, field.size),
                               b.subspan(field.offset, field.size));
}

bool differs(const Reference& reference, std::span<const Byte> a, std::span<const Byte> b)
{
    const TableDescription& table = tableOf(reference.from);
    return std::ranges::any_of(reference.parts, [&](const ReferencePart& part) {
        return part.field >= 0 && differs(table.fields[part.field], a, b);
    });
}

bool namesLostConstant(Database& base, const Operand& operand)
{
    const File<F_CST> constants;
    if (!operand.isCode() || operand.code().isBlank() ||
        SOUVRIRSTRUCTURE(constants, F_CST::table(), base) != Status::None)
        return false;
    BSEL_D_PoseCleConstante(*constants, operand.code(), 0);
    return !found(SCHERCHER(constants, 1)) && constants.status() != Status::Failed;
}

LostCode named(const TableDescription& table, const FieldDescription& field)
{
    const auto all = companyDictionaryNotes();
    const auto own = std::ranges::find(all, &table, [](const TableNotes* n) { return &n->table; });
    return {&field, own == all.end() ? QString() : (*own)->titleOf(field)};
}

} // namespace

std::optional<LostCode> premierCodePerdu(Database& base, const ChangedRecord& fiche)
{
    Buffer record(fiche.now.begin(), fiche.now.end());
    for (const Reference& reference : companyDictionaryReferences()) {
        const bool names =
            reference.action == OnDeletion::Refuse || reference.action == OnDeletion::Empty;
        if (reference.from != fiche.table.structure || !names ||
            !differs(reference, record, fiche.before))
            continue;
        const FieldDescription& code = codeField(reference);
        const TableDescription& target = tableOf(reference.to);
        std::vector<Criterion> criteria;
        Criterion& criterion = criteria.emplace_back(reference, record, target, true);
        const bool itself = reference.to == reference.from && criterion.accepts(record);
        const RecordFile file;
        if (criterion.isPossible() && isGiven(fieldValue(record, code)) && !itself &&
            SOUVRIRSTRUCTURE(file, target, base) == Status::None &&
            eachMatch(file, criteria, [](Criterion&) { return false; }) &&
            file.status() != Status::Failed)
            return named(fiche.table, code);
    }
    // A constant is checked by its own screen, and keeps other things than codes in its operands.
    const bool isConstant = fiche.table.structure == F_CST::table().structure;
    for (const FieldDescription& field : fiche.table.fields) {
        if (!isConstant && field.type == FieldType::Operand &&
            differs(field, record, fiche.before) &&
            namesLostConstant(base, *fieldValue(record, field).operand()))
            return named(fiche.table, field);
    }
    return std::nullopt;
}

QString Emploi::text() const
{
    const QString title = QString::fromUtf8(table->title.data(), qsizetype(table->title.size()));
    return fiche.isEmpty() ? title : title + " : " + fiche;
}

std::optional<Emploi> premierEmploi(const FicheVisee& fiche, const TDescripteurBase* bases)
{
    std::optional<Emploi> emploi;
    Referrers referrers(fiche, bases);
    referrers.each({OnDeletion::Refuse}, [&](const RecordFile& user, const Reference&) {
        if (referrers.takes(user))
            return true;
        emploi = Emploi{&user.table(), nameOf(user, bases)};
        return false;
    });
    return emploi;
}

bool deleteDependances(const FicheVisee& fiche, const TDescripteurBase* bases,
                       HistoriquesDePaie historiques)
{
    struct Found {
        const Reference* reference;
        RecordNumber record;
    };
    std::vector<Found> found;
    const auto note = [&](const RecordFile& user, const Reference& reference) {
        found.push_back({&reference, user.recordNumber()});
        return true;
    };
    Referrers referrers(fiche, bases);
    historiques == HistoriquesDePaie::Supprimes
        ? referrers.each({OnDeletion::Delete, OnDeletion::Empty, OnDeletion::History}, note)
        : referrers.each({OnDeletion::Delete, OnDeletion::Empty}, note);
    if (referrers.failed())
        return false;

    RecordFile users;
    for (const auto& [reference, record] : found) {
        const TableDescription& table = tableOf(reference->from);
        if (!users.isOpen() || users.table().structure != table.structure) {
            users = RecordFile();
            if (!openTable(bases, users, table))
                return false;
        }
        // Another reference may have taken it already.
        if (!hasRecord(readRecord(users, record)))
            continue;
        if (reference->action == OnDeletion::Empty) {
            clearFields(users, *reference);
            if (!written(SMODIFIER(users)))
                return false;
        } else if (!deleteDependances(users, bases) || !hasRecord(readRecord(users, record)) ||
                   !written(SDETRUIRE(users))) {
            return false;
        }
    }
    return true;
}

bool deleteAvecDependances(const RecordFile& fiche, const TDescripteurBase* bases)
{
    Transaction transaction(fiche);
    return deleteDependances(fiche, bases) && written(SDETRUIRE(fiche)) && transaction.commit();
}

} // namespace ravo

// How a record file lies on SQL tables. A mapping only decides; the SQL back end builds and runs
// the statements.
#pragma once

#include "core/database/dictionary.h"
#include "core/database/status.h"

#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace ravo {

enum class TableWrite { Normal = 1, UpdateEvenOnCreate = 3 };
enum class SqlStatement { Create = 6, Modify = 7 };

// A column that no field fills, with the small number that a statement gives it.
struct SqlMark {
    QString column;
    int value = 0;
};

// Two files in one table. A record of the guest completes the row of the host's record that has
// the same value in its index, a unique one on a single number. It cannot exist without that
// record, and neither of them can change that value.
struct SharedRow {
    struct Side {
        const TableDescription& table;
        int index;

        const FieldDescription& link() const
        {
            return table.fields[table.indexes[index - 1].segments.front().field];
        }
    };

    Side host;
    Side guest;
};

// A row that each record of a guest keeps in the table of another file, which never sees it.
struct CurrentRow {
    // Positions among the fields of that file, and of the guest.
    struct Copy {
        std::size_t to;
        std::size_t from;
    };

    const TableDescription& table;
    std::vector<Copy> fields;
};

class TQNUFMapping {
public:
    using Record = std::span<const std::uint8_t>; // a whole buffer

    explicit TQNUFMapping(const TableDescription& table) : table_(table) {}
    virtual ~TQNUFMapping() = default;

    const TableDescription& table() const { return table_; }

    // The table of the file that has this name: its own, or one of ListeFichiersKQA().
    virtual QString NomTableSQL(const QString& file) const;
    virtual QString NomColonneSQL(const FieldDescription& field) const;
    // For a file that spreads over several tables: a name for each, "F_PAYS" for "T_PAYS".
    virtual QStringList ListeFichiersKQA() const { return {}; }
    // The table that receives this record, given the file's own; none when it must be refused.
    virtual std::optional<QString> TableDuEnregistrement(Record, const QString& table) const
    {
        return table;
    }
    // What reads select from. It is a view unless the file has one table to itself.
    QString ClauseFrom() const;

    // The host and the guest give the same answer.
    virtual std::optional<SharedRow> sharedRow() const { return std::nullopt; }
    virtual std::vector<CurrentRow> currentRows() const { return {}; }
    virtual TableWrite EstTableGeree(const QString& /*table*/, SqlStatement) const
    {
        return TableWrite::Normal;
    }
    // May add columns to a statement about to be built.
    virtual void AvantEcriture(SqlStatement, std::vector<SqlMark>& /*columns*/,
                               const QString& /*table*/) const
    {
    }
    // The code whose next value the server's function "GetMatriculeMaxPlusUn" gives.
    virtual const FieldDescription* numberedCode() const { return nullptr; }

    // Declares the selection columns, once the file is open.
    virtual void InitialiseSelection() {}
    // A name that matches no field leaves the key without selection.
    void DeclareColonneSelection(int key, std::string_view fieldName);
    const FieldDescription* selectionColumn(int key) const;

    // Which loading request a read on this key needs first.
    virtual LoadMode ControleSelection(Record record, int key, LoadMode mode);
    // Notes the record's value of the key's selection column as the one that is loaded.
    virtual void MemoriseSelection(Record, int /*key*/) {}
    // The file variable now has rows of its own.
    void MarquePreparation() { prepared_ = true; }
    bool RequeteExecutee() const { return prepared_; }

protected:
    struct Selection {
        const FieldDescription* field = nullptr;
        std::vector<std::uint8_t> value;
        bool changed = false;
    };
    Selection* selection(int key);

private:
    const TableDescription& table_;
    std::array<Selection, 11> selections_;
    bool prepared_ = false;
};

// Loads only the rows that share the record's value of a selection column: one employee's, say.
class TQNUFMappingSelectif : public TQNUFMapping {
public:
    using TQNUFMapping::TQNUFMapping;

    LoadMode ControleSelection(Record record, int key, LoadMode mode) override;
    void MemoriseSelection(Record record, int key) override;
};

// A name of the dictionary.
inline QString nameText(std::string_view name)
{
    return QString::fromLatin1(QByteArrayView(name));
}

using MappingClass = std::function<std::unique_ptr<TQNUFMapping>(const TableDescription&)>;

// A table has one mapping class, however it is opened: by number, by structure or by name.
void GSOC_EnregistreMapping(const TableDescription& table, MappingClass mapping);
// An object of the registered class, else of TQNUFMapping, with its selection declared.
std::unique_ptr<TQNUFMapping> makeMapping(const TableDescription& table);

} // namespace ravo

// How a record file lies on SQL tables. A mapping only decides; the SQL back end, which owns one
// for each open file, builds and runs the statements.
#pragma once

#include "database/dictionary.h"
#include "database/status.h"

#include <QStringList>
#include <QVariant>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace ravo {

struct SqlShare;

enum class TableWrite { No = 0, Normal = 1, UpdateEvenOnCreate = 3 };
enum class SqlStatement { Create = 6, Modify = 7, Select = 10 };

struct SqlColumnValue {
    QString column;
    QVariant value;
};

class TQNUFMapping {
public:
    using Record = std::span<const std::uint8_t>; // a whole buffer

    explicit TQNUFMapping(const TableDescription& table) : table_(table) {}
    virtual ~TQNUFMapping() = default;

    const TableDescription& table() const { return table_; }

    // Declares the selection columns, once the file is open.
    virtual void InitialiseSelection() {}
    // The table that receives this record; none when `table` is not written for it.
    virtual std::optional<QString> TableDuEnregistrement(Record, const QString& table) const
    {
        return table;
    }
    virtual QString NomTableSQL(const QString& name) const { return name; }
    virtual QString ClauseFrom(const QString& declaredFrom, const QString& table) const
    {
        return declaredFrom.isEmpty() ? table : declaredFrom;
    }
    virtual QString NomColonneSQL(const FieldDescription& field) const
    {
        return QString::fromLatin1(QByteArrayView(field.name));
    }
    // The named parts of the file's table: each is a view on the server.
    virtual std::span<const SqlShare> shares() const { return {}; }
    // May add columns to a statement about to be built.
    virtual void AvantEcriture(Record, SqlStatement, std::vector<SqlColumnValue>& /*columns*/,
                               const QString& /*table*/) const
    {
    }
    virtual QStringList ListeFichiersKQA() const { return {}; }
    virtual TableWrite EstTableGeree(const QString& /*table*/, SqlStatement) const
    {
        return TableWrite::Normal;
    }
    // The key columns of a table whose row a creation updates when it already exists.
    virtual std::optional<QStringList> EstTableSpeciale(const QString& /*table*/) const
    {
        return std::nullopt;
    }

    // How a read on this key must load rows first.
    virtual LoadMode ControleSelection(Record record, int key, LoadMode mode);
    // Notes the record's value of the key's selection column as the one that is loaded.
    virtual void MemoriseSelection(Record, int /*key*/) {}
    // A name that matches no field leaves the key without selection.
    void DeclareColonneSelection(int key, std::string_view fieldName);
    const FieldDescription* selectionColumn(int key) const;

    // The back end tells what it holds in memory.
    void MarquePreparation() { prepared_ = true; }
    void setRowsInMemory(bool held) { rowsInMemory_ = held; }
    bool RequeteExecutee() const { return prepared_ || rowsInMemory_; }

protected:
    struct Selection {
        const FieldDescription* field = nullptr;
        std::vector<std::uint8_t> value;
        bool changed = false;
    };
    Selection* selection(int key);
    bool prepared() const { return prepared_; }

private:
    const TableDescription& table_;
    std::array<Selection, 11> selections_;
    bool prepared_ = false;
    bool rowsInMemory_ = false;
};

// Loads only the rows that share the record's value of a selection column: one employee's, say.
class TQNUFMappingSelectif : public TQNUFMapping {
public:
    using TQNUFMapping::TQNUFMapping;

    LoadMode ControleSelection(Record record, int key, LoadMode mode) override;
    void MemoriseSelection(Record record, int key) override;
};

using MappingClass = std::function<std::unique_ptr<TQNUFMapping>(const TableDescription&)>;

template <std::derived_from<TQNUFMapping> Mapping>
MappingClass mappingClass()
{
    return [](const TableDescription& table) { return std::make_unique<Mapping>(table); };
}

// A table has one mapping class, however it is opened: by number, by structure or by name.
void GSOC_EnregistreMapping(const TableDescription& table, MappingClass mapping);
// An object of the registered class, else of TQNUFMapping, with its selection declared.
std::unique_ptr<TQNUFMapping> makeMapping(const TableDescription& table);

} // namespace ravo

// The lines that fill a record of a file: its key finds the record, or starts a new one, and the
// end of the line writes it.
#pragma once

#include "core/database/file_set.h"
#include "core/forms/field_descriptor.h"
#include "features/import/rules/entry_import.h"
#include "features/import/rules/import_journal.h"
#include "features/import/rules/record_kinds.h"

#include <functional>
#include <map>

namespace ravo {

class ImportFiches {
public:
    // `confirme` says whether that record, which exists already, may be changed.
    ImportFiches(JournalImportation& journal, Byte mode,
                 std::function<bool(const QString& designation)> confirme);

    // Registers the checks of the keys, and of the codes of other records.
    void declare();
    ValueRef champ(const DescripteurChamp& champ);

    // What the line has read for that file; it starts empty.
    RecordBytes lue(const TableDescription& table);
    // Whether the line being read has such a key.
    bool ouverte() const { return nature_ != nullptr; }
    const QString& cle() const { return cle_; }
    void ecrit();
    // The next line starts from nothing.
    void termine();
    // At the end of the file: writes the accounting entries, and tells of the breakdowns that do
    // not make 100 %.
    void finit();

private:
    void declareSalarie();
    void declareOptions();
    int cherche(const NatureFiche& nature, const ValueRef& cle);
    bool memeCle(const NatureFiche& nature, const RecordFile& fichier, RecordBytes fiche) const;
    int ouvreExistante(const RecordFile& fichier, RecordBytes fiche);
    bool remplace(const QString& fiche) const;
    bool range(const FicheLue& ligne);
    QString designation(const RecordFile& fichier) const;

    JournalImportation& journal_;
    const Byte mode_;
    const std::function<bool(const QString&)> confirme_;
    FileOwner owner_;

    // The line being read
    std::map<int, std::vector<Byte>> fiches_; // by file number
    const NatureFiche* nature_ = nullptr;
    QString cle_;
    std::vector<Byte> stockee_; // as it was; empty for a new record
    ShortString<44> iban_;
    ShortString<90> texte_; // of a field that a check stores elsewhere

    std::set<std::pair<int, RecordNumber>> ecrites_; // by this import
    std::map<QString, double> ventilations_;
    EcrituresLues ecritures_;
};

} // namespace ravo

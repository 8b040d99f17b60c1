// Opening the files of an open set by number or by name; emptying and copying whole files.
#include "core/database/company/record_converter.h"
#include "core/database/company/set_record.h"
#include "core/database/database.h"
#include "core/database/own-format/own_files.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/runtime/file_names.h"

namespace ravo {

namespace {

const TDescripteurBase* setForNames = nullptr;

struct Location {
    Database* base = nullptr;
    const TableDescription* table = nullptr; // as the program knows it
};

// The first open base of the set in whose dictionary `find` gives a table.
template <typename Find>
Location locate(const TDescripteurBase* set, Find find)
{
    for (int n = 1; n <= GSOC_NombreBases(set); ++n) {
        const Dictionary* dictionary = GSOC_Dictionnaire(set, n);
        const Location location{databaseOf(set, n), dictionary ? find(*dictionary) : nullptr};
        if (location.base && location.table)
            return location;
    }
    return {};
}

Location locateName(const TDescripteurBase* set, const QString& name)
{
    const std::string key = DOS_DecoupeChemin(name).name.trimmed().toStdString();
    return locate(set, [&](const Dictionary& dictionary) { return dictionary.byName(key); });
}

Status open(const RecordFile& file, Location location, Status whenUnknown = Status::CannotOpen)
{
    SFERMER(file);
    if (!location.base)
        return FixeStatutFichier(whenUnknown);
    const Status status = SOUVRIRSTRUCTURE(file, *location.table, *location.base);
    if (opened(status))
        SMODEACCES(file, LoadMode::Complete);
    return status;
}

bool areOneFile(const RecordFile& a, const RecordFile& b)
{
    return a == b ||
           (a.database() && b.database() && a.database()->path() == b.database()->path() &&
            a.table().structure == b.table().structure);
}

} // namespace

bool openTable(const TDescripteurBase* set, const RecordFile& file, const TableDescription& table)
{
    return opened(open(file, locate(set, [&](const Dictionary& dictionary) {
                           return dictionary.byStructure(table.structure) == &table ? &table
                                                                                    : nullptr;
                       })));
}

bool GSOC_OuvreFichierNumero(const TDescripteurBase* set, const RecordFile& file, int number,
                             bool byFileNumber)
{
    return opened(open(file, locate(set, [&](const Dictionary& dictionary) {
                           return byFileNumber ? dictionary.byNumber(number)
                                               : dictionary.byStructure(number);
                       })));
}

void GSOC_FixeBasesCourantes(const TDescripteurBase* set)
{
    setForNames = set;
}

Status GSOC_OuvreFichierNom(const RecordFile& file, const QString& name, bool exclusive)
{
    if (!GSOC_BasesOuvertes(setForNames))
        return SOUVRIR(file, name, exclusive);
    return open(file, locateName(setForNames, name), Status::UnknownName);
}

bool deleteAllRecords(const RecordFile& file)
{
    Transaction transaction(file);
    while (hasRecord(SDERNIERE(file, 0))) {
        if (!written(SDETRUIRE(file)))
            return false;
    }
    return file.status() != Status::Failed && transaction.commit();
}

bool copyAllRecords(const RecordFile& source, const RecordFile& target, int index)
{
    if (areOneFile(source, target))
        return false;
    if (source.table().indexes.empty())
        index = 0;
    Transaction transaction(target);
    if (!deleteAllRecords(target))
        return false;
    const RecordConverter converter(source.table(), target.table());
    for (SPREMIERE(source, index); hasRecord(source.status()); SAVANCER(source, index)) {
        converter.convert(source.buffer(), target.buffer());
        if (!VARINST_CreeAvecExtension(target))
            return false;
    }
    return source.status() != Status::Failed && transaction.commit();
}

bool GSOC_VideFichierNom(const QString& name)
{
    const RecordFile file;
    return opened(GSOC_OuvreFichierNom(file, name, true)) && deleteAllRecords(file);
}

bool GSOC_CopieFichier(const QString& name, const TDescripteurBase* source,
                       const TDescripteurBase* target, int index)
{
    // The source is read as it is stored, so it may be older than the program.
    const Location from = locateName(source, name);
    const RecordFile input, output;
    if (!from.base || !opened(SOUVRIRSTRUCTURE(input, from.table->structure, *from.base)))
        return false;
    SMODEACCES(input, LoadMode::Complete);
    return opened(open(output, locateName(target, name))) && copyAllRecords(input, output, index);
}

} // namespace ravo

// The few operations that the steps of an upgrade are made of. They work on the open company,
// inside the run's transaction: a refused write is noted in the journal, and fails the step.
#pragma once

#include "core/database/company/bases.h"
#include "core/maintenance/upgrade/upgrade_journal.h"

#include <vector>

namespace ravo::upgrade {

// What a change may answer, instead of nothing.
enum class Sort { Garde, Supprime };

// In the order of the index. Taken before a walk, they let it create, delete and move records.
inline std::vector<RecordNumber> recordNumbers(const RecordFile& file, int index = 0)
{
    std::vector<RecordNumber> numbers;
    for (SPREMIERE(file, index); hasRecord(file.status()); SAVANCER(file, index))
        numbers.push_back(file.recordNumber());
    return numbers;
}

// The record of a file that has one, such as the payroll parameters, as it is stored now.
template <DictionaryRecord R>
R premier()
{
    const File<R> file = openFile<R>();
    SPREMIERE(file, 0);
    return *file;
}

template <DictionaryRecord R>
[[nodiscard]] bool create(const File<R>& file, const R& record)
{
    *file = record;
    return written(SCREER(file)) || journalMiseAJour().refuse(file);
}

template <DictionaryRecord R>
[[nodiscard]] bool modify(const File<R>& file)
{
    return written(SMODIFIER(file)) || journalMiseAJour().refuse(file);
}

// Gives each record to `change`, and writes those that it changed. `change` answers nothing, a
// Sort, or whether what it wrote elsewhere succeeded.
template <DictionaryRecord R, typename Change>
[[nodiscard]] bool each(const File<R>& file, Change change, int index = 0)
{
    if (!file)
        return journalMiseAJour().echoue("Un fichier de la société ne s'ouvre pas");
    for (const RecordNumber number : recordNumbers(file, index)) {
        if (!found(readRecord(file, number)))
            continue;
        const R before = *file;
        bool keep = true;
        if constexpr (std::is_same_v<decltype(change(*file)), Sort>) {
            keep = change(*file) == Sort::Garde;
        } else if constexpr (std::is_same_v<decltype(change(*file)), bool>) {
            if (!change(*file))
                return false;
        } else {
            change(*file);
        }
        if (!keep && !written(SDETRUIRE(file)))
            return journalMiseAJour().refuse(file);
        if (keep && *file != before && !modify(file))
            return false;
    }
    return file.status() != Status::Failed;
}

template <DictionaryRecord R, typename Change>
[[nodiscard]] bool each(Change change, int index = 0)
{
    return each(openFile<R>(), change, index);
}

// A value takes its new place, and leaves the old one. An old place that is empty changes nothing:
// the same run may have filled the new one from elsewhere.
template <typename To, typename From>
void moveValue(To& to, From& from)
{
    if (from == From())
        return;
    to = from;
    from = From();
}

// Values where an old layout had them, whatever field is there today.
template <typename T, DictionaryRecord R>
T lisA(const R& record, std::size_t offset)
{
    T valeur;
    std::memcpy(&valeur, reinterpret_cast<const Byte*>(&record) + sizeof(RecordPosition) + offset,
                sizeof valeur);
    return valeur;
}

template <typename T, DictionaryRecord R>
void putAt(R& record, std::size_t offset, const T& valeur)
{
    std::memcpy(reinterpret_cast<Byte*>(&record) + sizeof(RecordPosition) + offset, &valeur,
                sizeof valeur);
}

template <DictionaryRecord R>
void clearAt(R& record, std::size_t offset, std::size_t taille)
{
    std::memset(reinterpret_cast<Byte*>(&record) + sizeof(RecordPosition) + offset, 0, taille);
}

} // namespace ravo::upgrade

// The base of the objects that cache a file of one record, such as the payroll parameters. Call
// Charge() before relying on a value that another workstation may have changed, and Sauve() after
// changing one. Accessors never touch the file.
#pragma once

#include "core/database/record_edit.h"
#include "core/runtime/stored_types.h"

#include <optional>

namespace ravo {

struct TDescripteurBase;

class TParametre_MonoFiche {
public:
    virtual ~TParametre_MonoFiche() = default;
    TParametre_MonoFiche(const TParametre_MonoFiche&) = delete;
    TParametre_MonoFiche& operator=(const TParametre_MonoFiche&) = delete;

    // With no record, or no file, the object keeps its values.
    void Charge();
    // Puts what was changed in the object since it was read over the record as it is now. False
    // when there is no record or the write is refused.
    [[nodiscard]] bool Sauve();
    // Whether the last reading found the record.
    bool EnregistrementPresent() const { return present_; }

    // Done, or Locked by another workstation. The lock lasts until Deverrouille().
    Status Verrouille();
    Status Deverrouille();

    // Null for the open company.
    const TDescripteurBase* Base() const { return base_; }

protected:
    // `request` is the stored request that reads the record in SQL mode.
    TParametre_MonoFiche(int fileNumber, int request, const TDescripteurBase* base);

    enum class Lecture { FichierFerme = 0, Lu = 1, RienLu = 2 };
    // Opens `file` unless it is open, and reads the record into it. On a server, a record that has
    // not changed since the last reading is not fetched again: RienLu, and it is still present.
    Lecture LitEnregistrement(const RecordFile& file);
    bool OuvreFichier(const RecordFile& file) const;
    // Makes the next reading fetch the record whatever the server says.
    void requireFullRead() { premiereLecture_ = true; }
    // Replaces the stored record, if any, by a blank one.
    [[nodiscard]] bool recreateRecord();

    virtual void load(const RecordFile& file) = 0;
    virtual void store(const RecordFile& file) = 0;

private:
    Status readOnServer(const RecordFile& file);

    int fileNumber_;
    int request_;
    const TDescripteurBase* base_;
    bool premiereLecture_ = true;
    bool present_ = false;
};

// The cache of a record of type R. Its fields are reached by their accessors or directly:
// `parametres->PP_MoisEnCours`.
template <DictionaryRecord R>
class ParameterRecord : public TParametre_MonoFiche {
public:
    using Record = R;

    R& fiche() { return record_; }
    const R& fiche() const { return record_; }
    R* operator->() { return &record_; }
    const R* operator->() const { return &record_; }

    RecordNumber DonneNumeroEnregistrement() const { return record_.NoEnreg; }
    void FixeNumeroEnregistrement(RecordNumber number) { record_.NoEnreg = number; }

    virtual void CopieDepuisEnregistrement(const R& record) { record_ = record; }
    // Leaves alone the fields of `record` that the object does not hold.
    virtual void CopieVersEnregistrement(R& record) const { record = record_; }

protected:
    ParameterRecord(int request, const TDescripteurBase* base)
        : TParametre_MonoFiche(R::table().number(), request, base)
    {
    }

    [[nodiscard]] bool recreateRecord()
    {
        read_.reset();
        return TParametre_MonoFiche::recreateRecord();
    }

    R record_{};

private:
    void load(const RecordFile& file) override
    {
        CopieDepuisEnregistrement(*file.as<R>());
        read_ = record_;
    }
    void store(const RecordFile& file) override
    {
        if (read_) {
            const R changed = record_;
            CopieDepuisEnregistrement(*file.as<R>());
            record_ = withChanges(record_, *read_, changed);
        }
        CopieVersEnregistrement(*file.as<R>());
    }

    std::optional<R> read_; // nothing: the whole object is new
};

namespace detail {
// Numbers and texts leave a record as plain values; groups, arrays and sets by reference.
template <typename Field>
decltype(auto) plainValue(const Field& field)
{
    if constexpr (std::is_same_v<Field, Byte>)
        return int(field);
    else if constexpr (requires { field.get(); })
        return field.get();
    else if constexpr (requires { field.text(); })
        return field.text();
    else
        return field;
}
} // namespace detail

// In a class derived from ParameterRecord: declares Donne<Name>() and Fixe<Name>(value).
#define RAVO_PARAMETER(Name, field)                                                                \
    decltype(auto) Donne##Name() const                                                             \
    {                                                                                              \
        return detail::plainValue(record_.field);                                                  \
    }                                                                                              \
    void Fixe##Name(const std::remove_cvref_t<decltype(std::declval<Record>().field)>& value)      \
    {                                                                                              \
        record_.field = value;                                                                     \
    }

} // namespace ravo

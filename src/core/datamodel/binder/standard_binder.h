// Screens, print masks and report templates name a value by a record group and a field number. This
// binder knows the groups of the payroll files; the numbers themselves are in data/schema/.
//
// A group below 50 is the owner's file of that number, and 50 more is the owner's temporary copy of
// it, which is what a record screen edits. The groups below are the exceptions.
//
// It also knows any field of a company file by its name, "F_COL.CO_Intitule": that of the owner's
// temporary copy when there is one, else that of its file.
#pragma once

#include "core/database/dictionary.h"
#include "core/forms/field_descriptor.h"

#include <optional>

namespace ravo {

class FileOwner;
struct F_RENSSAL;

namespace GroupeChamps {
constexpr int Fiches = 0;            // fields 5 and 11: those files' whole records
constexpr int ParametresSociete = 1; // the open company's cached parameters
constexpr int ParametresPaie = 8;
constexpr int PremierDuPersonnel = 31; // the parts of the personnel record
constexpr int DernierDuPersonnel = 43;
constexpr int SalarieSelectionne = 50; // file 50, which holds employees
constexpr int Copie = 50;              // added to a group
constexpr int Programme = 254;
constexpr int Aucun = 255;
} // namespace GroupeChamps

// The fields of GroupeChamps::Programme.
namespace ChampProgramme {
enum : int { Utilisateur = 1, Prefixe, Version, DateDuJour, RaisonSociale, NomDeLaBase };
} // namespace ChampProgramme

// Nothing for a pair that this binder does not know. One that it knows may still bind no value, as
// when the owner does not hold the file.
std::optional<ValueRef> standardField(const FileOwner& owner, int groupe, int numero);

// What a name says of a company file.
struct NamedField {
    const TableDescription* table = nullptr; // null when the name is not about one
    std::optional<FieldDescription> field;   // none when the file has no such field
    int groupe = 0;                          // 0 when no standard group numbers the field
    int numero = 0;

    bool misspelt() const { return table && !field; }
};
const NamedField& namedField(const QString& name);
// As the schema words it; empty for a field that has no title.
QString titleOf(const NamedField& named);

// The value of a field, by its numbers or its name; what is unknown goes to `repli`.
ValueRef ResoutAdresseChamp(const FileOwner& owner, const DescripteurChamp& champ,
                            const FieldBinder& repli = {});

// Groups 31 to 43, or 81 to 93, on a given record.
std::optional<ValueRef> ResoutChampFichePersonnel(F_RENSSAL& fiche, int groupe, int numero);

// Makes every screen fall back on this binder.
void installStandardBinder();

} // namespace ravo

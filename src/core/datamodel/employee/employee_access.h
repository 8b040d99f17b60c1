// Reading and writing an employee as a whole. He lives in a short record (F_SAL, found by his
// matricule), a personnel record (F_RENSSAL, found by his internal number), his payslip lines and
// his cumuls. All four belong to a file set, which holds one employee at a time.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"

#include <functional>

namespace ravo {

// The civility under which a woman may have a birth name beside her own.
constexpr Byte civiliteMadame = 1;

// What to read or write; they add up.
namespace LireSal {
constexpr int Fiche = 1; // the personnel record
constexpr int Cumuls = 2;
constexpr int Bulletin = 4;
constexpr int Tout = Fiche | Cumuls | Bulletin;
constexpr int Acomptes = 8; // for reading only, in place of all the cumuls
constexpr int Participation = 16;
} // namespace LireSal

// Does not read F_SAL: the caller stands on it. Number 0 clears what is asked for. False when a
// read fails or the personnel record is missing, which leaves its buffer blank; lines and cumuls
// are read all the same.
bool LIRE_SAL(TBaseF& set, int numero, int mode);

struct ResultatEcriture {
    enum Erreur { Aucune = 0, Fiche = 1, Bulletin = 2, Cumuls = 3, Numero = 101 };

    Erreur erreur = Aucune;
    explicit operator bool() const { return erreur == Aucune; }
};

// Each of these is one transaction. On failure the stored employee is unchanged, and the user is
// told as soon as no transaction is in progress.

// Does not write F_SAL. A personnel record with no record number is created.
[[nodiscard]] ResultatEcriture ecrire_Sal_0(TBaseF& set, int numero, int mode);
// Hires the employee whom the set's personnel record describes: creates his F_SAL record, gives him
// a number that nobody ever had, and writes that record and what else `mode` names.
// `reservation` is an F_SAL record that already holds his code, and then becomes his.
[[nodiscard]] ResultatEcriture createSalarie(TBaseF& set, int mode = LireSal::Tout,
                                             RecordNumber reservation = 0);
// Brings the set's current F_SAL record in step with the personnel record, and writes both and what
// else `mode` names.
[[nodiscard]] ResultatEcriture saveSalarie(TBaseF& set, int mode = LireSal::Tout);
// Deletes the personnel record, the lines and the cumuls only: see SupprimeSalarie.
[[nodiscard]] bool detruire_Sal_0(TBaseF& set, int numero);

Status ChercheSalarie(const File<F_SAL>& salaries, const QString& matricule);
// The internal number of a stored employee; 0 when his counter is beyond 16 bits.
int DonneCompteurNumeroSalarie(F_SAL& salarie);
// The fields that F_SAL repeats for lists and selections.
void CopieFichePersonnelVersSalarie(F_SAL& salarie, const F_RENSSAL& fiche);
QString DonneNomFichierPhoto(const F_SAL& salarie);

// Called after a personnel record was written or deleted, while the set is still on that employee.
// The selections fill it to keep their work files in step.
enum class ChangementSalarie { Creation = 1, Modification = 2, Suppression = 3 };
extern std::function<void(TBaseF& set, int numero, ChangementSalarie)> CrochetSalarieEcrit;

} // namespace ravo

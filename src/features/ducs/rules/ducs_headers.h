// What a declaration's header takes from the fund, its attachment and the establishment.
#pragma once

#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "features/ducs/rules/ducs_periods.h"

namespace ravo {

struct F_ETA;

// D1_TypeDUCS
namespace TypeDUCS {
enum : int {
    Papier = 0,
    EDI = 1,
    NeantPapier = 4,
    NeantEDI = 5,
    AnnuelleUrssaf = 6,
    AnnuelleAssedic = 7,
};
} // namespace TypeDUCS
constexpr bool isPaper(int type)
{
    return type == TypeDUCS::Papier || type == 2 || type == TypeDUCS::NeantPapier;
}
constexpr bool isAnnualEDI(int type)
{
    return type == TypeDUCS::AnnuelleUrssaf || type == TypeDUCS::AnnuelleAssedic;
}

constexpr Byte motifNeant = 4; // of a declaration that the computation finds empty

// The five dates and the period printed, by the rules of the attachment.
void setDatesDUCS(F_DUCS1& entete, const F_ETC& rattachement);
// The day of payment that the payslips have, in place of the usual one.
void setJourDeVersement(F_DUCS1& entete, DayNumber jour);
// What the fund's machines read of it, which tells its period.
void setLigneOptique(F_DUCS1& entete, const F_KES& caisse);

// What the fund's machines read, up to the amount: whose declaration it is, and its period. The
// header keeps it whole, or the number alone when the fund has no version.
QString ligneOptiqueComplete(const F_DUCS1& entete, const QString& numero,
                             const F_ETA& etablissement);

// The number that the fund knows the employer by: the one that somebody typed in the declaration,
// or else that of the attachment as it now is.
QString affiliationDUCS(const F_DUCS1& entete, const F_ETC& rattachement);
// Puts it in the header, and in what the fund's machines read.
void actualiseAffiliation(F_DUCS1& entete, const F_KES& caisse);

// Everything but the key, the kind, the head counts and the amounts. `caisse` is the fund that
// receives the declaration.
void DUCS_E_RemplitEntete(F_DUCS1& entete, const F_ETC& rattachement, const F_KES& caisse);

// What somebody typed in the declaration that this one replaces: a difference still to be paid, an
// advance that has been.
void reprendVersementsSaisis(F_DUCS1& entete, const F_DUCS1& former);

// The header of an empty declaration: `image` has its establishment, fund, group, period and kind.
// False, and nothing is written, when it is incomplete or exists already.
[[nodiscard]] bool DUCS_E_CreeEnteteNeant(F_DUCS1& image, bool neant);
// The same by itself, for a declaration that the user will fill.
[[nodiscard]] bool createDUCS(F_DUCS1& image);

} // namespace ravo

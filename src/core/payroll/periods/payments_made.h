// What has already gone out for a payslip or an advance. Every payment, and every entry that books
// one, asks this first and gives the rest. Months that were paid before this record existed have
// none.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_VERSEMENT.h"
#include "core/runtime/dates.h"

#include <array>
#include <map>

namespace ravo {

// VE_Voie. What a payslip was given to take back is filed under the end of its pay month, with the
// number of the advance.
enum class Voie : Byte { Paiement = 0, Ecriture = 1, Retenue = 2 };

// The net of a payslip, or one of an employee's advances.
struct PieceVersee {
    static constexpr int Net = 0;

    int salarie = 0;
    int acompte = Net;                // or the number of the advance, from 1
    DayNumber bulletin = DateSansFin; // the open payslip, or an advance that none has taken back
    int typeDuBulletin = 0;

    auto operator<=>(const PieceVersee&) const = default;
};

struct DejaSorti {
    double total() const { return parBanque[0] + parBanque[1]; }

    std::array<double, 2> parBanque{}; // to each of the employee's accounts
    DayNumber date = 0;                // of the last one
    bool present = false;              // even when they add up to nothing
};

DejaSorti dejaSorti(FileOwner& owner, const PieceVersee& piece, Voie voie = Voie::Paiement);

// His advances that were paid and that no payslip has taken back, by number, with the day of the
// last payment.
std::map<int, DayNumber> acomptesSortis(FileOwner& owner, int salarie);
// What the payslips of that period took back of one of them, by the end of their month.
std::map<DayNumber, double> acomptesRetenus(FileOwner& owner, int salarie, int acompte,
                                            const Periode& periode);

// Whether anybody's open payslip, or that advance, is noted as paid: the record then knows what
// this month has paid.
bool moisNote(int piece);

// Both inside the caller's transaction; false when a write was refused.
[[nodiscard]] bool noteSortie(FileOwner& owner, const PieceVersee& piece, Voie voie, int banque,
                              double montant, DayNumber date);
// What went out did not arrive: the bank refused it, or the entries were lost.
[[nodiscard]] bool oublieSorties(FileOwner& owner, const PieceVersee& piece, Voie voie);

// The open payslip is closed, or advances are taken back or forgotten: what is paid next is another
// one. `pieces` has their numbers, as above.
[[nodiscard]] bool dateSorties(FileOwner& owner, int salarie, std::initializer_list<int> pieces,
                               DayNumber date, int typeDuBulletin = 0);

} // namespace ravo

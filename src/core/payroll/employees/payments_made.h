// What has already gone out for a payslip or an advance. Every payment, and every entry that books
// one, asks this first and gives the rest. Months that were paid before this record existed have
// none.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_VERSEMENT.h"
#include "core/runtime/dates.h"

#include <array>
#include <limits>
#include <map>
#include <set>
#include <span>
#include <tuple>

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

// The account of an establishment that pays, by its code and number. Payments that are older than
// this note have none.
struct CompteEmetteur {
    QString etablissement;
    int numero = 0;

    bool isKnown() const { return numero != 0; }
    bool operator==(const CompteEmetteur&) const = default;
    bool operator<(const CompteEmetteur& other) const
    {
        return std::tie(etablissement, numero) < std::tie(other.etablissement, other.numero);
    }
};

// One payment, or entry.
struct Sortie {
    double montant = 0;
    DayNumber date = 0;
    int banque = 0; // of the employee's two accounts: 0 for the first
    CompteEmetteur emetteur = {};
    RecordNumber record = 0; // once it is noted

    bool operator==(const Sortie&) const = default;
};

struct DejaSorti {
    double total() const;
    // To each of the employee's accounts.
    std::array<double, 2> parBanque() const;
    DayNumber date() const; // of the last one
    // Even when they add up to nothing.
    bool present() const { return !sorties.empty(); }
    bool operator==(const DejaSorti&) const = default;

    std::vector<Sortie> sorties;
};

DejaSorti dejaSorti(FileOwner& owner, const PieceVersee& piece, Voie voie = Voie::Paiement);

// His advances that were paid and that no payslip has taken back, by number, with the day of the
// last payment.
std::map<int, DayNumber> acomptesSortis(FileOwner& owner, int salarie);
// All who have one.
std::set<int> salariesAvecAcompteSorti();
// What the payslips of that period took back of one of them, by the end of their month.
std::map<DayNumber, double> acomptesRetenus(FileOwner& owner, int salarie, int acompte,
                                            const Periode& periode);

// Who was paid the net of his open payslip.
std::set<int> salariesPayes();

// What went out for the nets of his payslips of that period, one that was given up since included.
DejaSorti netsSortis(FileOwner& owner, int salarie, const Periode& periode);
// The first days of the months, up to that day, of which somebody's net went out.
std::set<DayNumber> moisPayes(DayNumber limite);

// Whether any net, or any such advance, is noted as paid: the record then knows what was paid.
bool versementsNotes(int piece);
// The latest payslips up to that day whose net is noted as gone out; 0 without any.
DayNumber dernierNetSorti(Voie voie, DayNumber limite);

// Both inside the caller's transaction; false when a write was refused.
[[nodiscard]] bool noteSortie(FileOwner& owner, const PieceVersee& piece, Voie voie,
                              const Sortie& sortie);
// What went out did not arrive: the bank refused it, or the entries were lost.
[[nodiscard]] bool oublieSorties(FileOwner& owner, const PieceVersee& piece, Voie voie);
[[nodiscard]] bool oublieSorties(FileOwner& owner, std::span<const Sortie> sorties);

// The open payslip is closed, or advances are taken back or forgotten: what is paid next is another
// one. `pieces` has their numbers, as above.
[[nodiscard]] bool dateSorties(FileOwner& owner, int salarie, std::initializer_list<int> pieces,
                               DayNumber date, int typeDuBulletin = 0);

// A payslip, and what it owes. That of one that is still to be calculated is not known.
struct NetDu {
    PieceVersee piece;
    double net = std::numeric_limits<double>::infinity();
};
// What has gone out beyond the first, as far as the second has to receive it, is noted with that
// one: a payslip that was paid has become two, or was corrected, and another one makes up for it.
[[nodiscard]] bool reporteExcedent(FileOwner& owner, const NetDu& de, const NetDu& vers);

} // namespace ravo

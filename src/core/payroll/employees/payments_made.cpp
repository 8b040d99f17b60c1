#include "core/payroll/employees/payments_made.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

File<F_VERSEMENT> onFirstOf(FileOwner& owner, const PieceVersee& piece, Voie voie)
{
    const auto versements = owner.files().add<F_VERSEMENT>();
    PrepareCleVersement(*versements, piece.salarie, piece.bulletin, piece.typeDuBulletin,
                        piece.acompte, Byte(voie));
    return versements;
}

auto isOf(const PieceVersee& piece, Voie voie)
{
    return [=](const F_VERSEMENT& versement) {
        return versement.SA_No_Salarie == piece.salarie &&
               versement.VE_DateBulletin == piece.bulletin &&
               versement.VE_TypeDuBulletin == piece.typeDuBulletin &&
               versement.VE_Acompte == piece.acompte && versement.VE_Voie == Byte(voie);
    };
}

Sortie sortieDe(const F_VERSEMENT& versement)
{
    return {.montant = versement.VE_Montant,
            .date = versement.VE_Date,
            .banque = versement.VE_Banque,
            .emetteur = {versement.VE_Etablissement, versement.VE_Compte},
            .record = versement.NoEnreg};
}

// What went out for a net, or for an advance that no payslip has taken back.
bool isNetSorti(const F_VERSEMENT& versement)
{
    return versement.VE_Acompte == PieceVersee::Net && versement.VE_Voie == Byte(Voie::Paiement);
}

bool isAcompteSorti(const F_VERSEMENT& versement)
{
    return versement.VE_Acompte != PieceVersee::Net && versement.VE_Voie == Byte(Voie::Paiement) &&
           versement.VE_DateBulletin == DateSansFin;
}

// Of the employee's payslips of that period.
template <typename Accepts>
std::vector<F_VERSEMENT> versementsDe(FileOwner& owner, int salarie, const Periode& periode,
                                      Accepts accepts)
{
    const auto versements =
        onFirstOf(owner, {.salarie = salarie, .bulletin = periode.debut}, Voie::Paiement);
    std::vector<F_VERSEMENT> rows;
    for (const F_VERSEMENT& versement : recordsOf(versements, 1, &F_VERSEMENT::SA_No_Salarie)) {
        if (versement.VE_DateBulletin > periode.fin)
            break;
        if (accepts(versement))
            rows.push_back(versement);
    }
    return rows;
}

template <typename Accepts>
std::set<int> salariesAvec(Accepts accepts)
{
    std::set<int> salaries;
    for (const F_VERSEMENT& versement : records(openFile<F_VERSEMENT>(), 1)) {
        if (accepts(versement))
            salaries.insert(versement.SA_No_Salarie);
    }
    return salaries;
}

} // namespace

double DejaSorti::total() const
{
    const auto [first, second] = parBanque();
    return first + second;
}

std::array<double, 2> DejaSorti::parBanque() const
{
    std::array<double, 2> sums{};
    for (const Sortie& sortie : sorties)
        sums[sortie.banque != 0] += sortie.montant;
    return sums;
}

DayNumber DejaSorti::date() const
{
    DayNumber last = 0;
    for (const Sortie& sortie : sorties)
        last = std::max(last, sortie.date);
    return last;
}

DejaSorti dejaSorti(FileOwner& owner, const PieceVersee& piece, Voie voie)
{
    DejaSorti sorti;
    for (const F_VERSEMENT& versement :
         readGroupe(onFirstOf(owner, piece, voie), 1, isOf(piece, voie)))
        sorti.sorties.push_back(sortieDe(versement));
    return sorti;
}

std::map<int, DayNumber> acomptesSortis(FileOwner& owner, int salarie)
{
    std::map<int, DayNumber> sortis;
    for (const F_VERSEMENT& versement :
         versementsDe(owner, salarie, {DateSansFin, DateSansFin}, isAcompteSorti)) {
        DayNumber& last = sortis[versement.VE_Acompte];
        last = std::max<DayNumber>(last, versement.VE_Date);
    }
    return sortis;
}

std::set<int> salariesAvecAcompteSorti()
{
    return salariesAvec(isAcompteSorti);
}

std::set<int> salariesPayes()
{
    return salariesAvec([](const F_VERSEMENT& versement) {
        return isNetSorti(versement) && versement.VE_DateBulletin == DateSansFin;
    });
}

std::map<DayNumber, double> acomptesRetenus(FileOwner& owner, int salarie, int acompte,
                                            const Periode& periode)
{
    const auto isRetenue = [=](const F_VERSEMENT& versement) {
        return versement.VE_Acompte == acompte && versement.VE_Voie == Byte(Voie::Retenue);
    };
    std::map<DayNumber, double> retenus;
    for (const F_VERSEMENT& versement : versementsDe(owner, salarie, periode, isRetenue))
        retenus[versement.VE_DateBulletin] += versement.VE_Montant;
    return retenus;
}

DejaSorti netsSortis(FileOwner& owner, int salarie, const Periode& periode)
{
    DejaSorti sorti;
    for (const F_VERSEMENT& versement : versementsDe(owner, salarie, periode, isNetSorti))
        sorti.sorties.push_back(sortieDe(versement));
    return sorti;
}

std::set<DayNumber> moisPayes(DayNumber limite)
{
    std::set<DayNumber> mois;
    for (const F_VERSEMENT& versement : records(openFile<F_VERSEMENT>(), 1)) {
        if (isNetSorti(versement) && versement.VE_DateBulletin <= limite)
            mois.insert(DonneDebutDeMois(versement.VE_DateBulletin));
    }
    return mois;
}

bool versementsNotes(int piece)
{
    for (const F_VERSEMENT& versement : records(openFile<F_VERSEMENT>(), 1)) {
        if (versement.VE_Acompte == piece && versement.VE_Voie == Byte(Voie::Paiement))
            return true;
    }
    return false;
}

DayNumber dernierNetSorti(Voie voie, DayNumber limite)
{
    DayNumber dernier = 0;
    for (const F_VERSEMENT& versement : records(openFile<F_VERSEMENT>(), 1)) {
        if (versement.VE_Acompte == PieceVersee::Net && versement.VE_Voie == Byte(voie) &&
            versement.VE_DateBulletin <= limite)
            dernier = std::max(dernier, versement.VE_DateBulletin.get());
    }
    return dernier;
}

bool noteSortie(FileOwner& owner, const PieceVersee& piece, Voie voie, const Sortie& sortie)
{
    const auto versements = onFirstOf(owner, piece, voie);
    versements->VE_Banque = Byte(sortie.banque);
    versements->VE_Montant = sortie.montant;
    versements->VE_Date = sortie.date;
    versements->VE_Etablissement = sortie.emetteur.etablissement;
    versements->VE_Compte = Byte(sortie.emetteur.numero);
    return written(SCREER(versements));
}

bool oublieSorties(FileOwner& owner, const PieceVersee& piece, Voie voie)
{
    return deleteGroup(onFirstOf(owner, piece, voie), 1, isOf(piece, voie));
}

bool oublieSorties(FileOwner& owner, std::span<const Sortie> sorties)
{
    const auto versements = owner.files().add<F_VERSEMENT>();
    return std::ranges::all_of(sorties, [&](const Sortie& sortie) {
        return sortie.record == 0 ||
               (found(readRecord(versements, sortie.record)) && written(SDETRUIRE(versements)));
    });
}

bool dateSorties(FileOwner& owner, int salarie, std::initializer_list<int> pieces, DayNumber date,
                 int typeDuBulletin)
{
    const auto versements = onFirstOf(owner, {.salarie = salarie}, Voie::Paiement);
    std::vector<F_VERSEMENT> open; // their key is about to change, which would mislead a walk
    for (const F_VERSEMENT& versement :
         recordsOf(versements, 1, &F_VERSEMENT::SA_No_Salarie, &F_VERSEMENT::VE_DateBulletin)) {
        if (std::ranges::count(pieces, versement.VE_Acompte) > 0)
            open.push_back(versement);
    }
    return std::ranges::all_of(open, [&](const F_VERSEMENT& versement) {
        *versements = versement;
        versements->VE_DateBulletin = date;
        versements->VE_TypeDuBulletin = Byte(typeDuBulletin);
        return written(SMODIFIER(versements));
    });
}

bool reporteExcedent(FileOwner& owner, const NetDu& de, const NetDu& vers)
{
    const int decimals = parametresPaie().PP_NbDecimales_Montant;
    for (const Voie voie : {Voie::Paiement, Voie::Ecriture}) {
        const DejaSorti sorti = dejaSorti(owner, de.piece, voie);
        double excedent = std::min(sorti.total() - std::max(de.net, 0.0),
                                   vers.net - dejaSorti(owner, vers.piece, voie).total());
        const auto versements = owner.files().add<F_VERSEMENT>();
        for (Sortie sortie : std::views::reverse(sorti.sorties)) {
            const double part = ArrondiDecimales(decimals, std::min(excedent, sortie.montant));
            if (part <= 0)
                continue;
            excedent -= part;
            if (!found(readRecord(versements, sortie.record)))
                return false;
            versements->VE_Montant = ArrondiDecimales(decimals, sortie.montant - part);
            const bool kept = versements->VE_Montant != 0;
            sortie.montant = part;
            if (!written(kept ? SMODIFIER(versements) : SDETRUIRE(versements)) ||
                !noteSortie(owner, vers.piece, voie, sortie))
                return false;
        }
    }
    return true;
}

} // namespace ravo

#include "core/payroll/periods/payments_made.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/record_groups.h"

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

} // namespace

DejaSorti dejaSorti(FileOwner& owner, const PieceVersee& piece, Voie voie)
{
    DejaSorti sorti;
    const auto belongs = isOf(piece, voie);
    for (const F_VERSEMENT& versement : recordsFromKey(onFirstOf(owner, piece, voie), 1)) {
        if (!belongs(versement))
            break;
        sorti.parBanque[versement.VE_Banque != 0] += versement.VE_Montant;
        sorti.date = std::max<DayNumber>(sorti.date, versement.VE_Date);
        sorti.present = true;
    }
    return sorti;
}

std::map<int, DayNumber> acomptesSortis(FileOwner& owner, int salarie)
{
    std::map<int, DayNumber> sortis;
    const auto versements = onFirstOf(owner, {.salarie = salarie}, Voie::Paiement);
    for (const F_VERSEMENT& versement :
         recordsOf(versements, 1, &F_VERSEMENT::SA_No_Salarie, &F_VERSEMENT::VE_DateBulletin)) {
        if (versement.VE_Acompte == PieceVersee::Net || versement.VE_Voie != Byte(Voie::Paiement))
            continue;
        DayNumber& last = sortis[versement.VE_Acompte];
        last = std::max<DayNumber>(last, versement.VE_Date);
    }
    return sortis;
}

std::map<DayNumber, double> acomptesRetenus(FileOwner& owner, int salarie, int acompte,
                                            const Periode& periode)
{
    std::map<DayNumber, double> retenus;
    const auto versements =
        onFirstOf(owner, {.salarie = salarie, .bulletin = periode.debut}, Voie::Paiement);
    for (const F_VERSEMENT& versement : recordsOf(versements, 1, &F_VERSEMENT::SA_No_Salarie)) {
        if (versement.VE_DateBulletin > periode.fin)
            break;
        if (versement.VE_Acompte == acompte && versement.VE_Voie == Byte(Voie::Retenue))
            retenus[versement.VE_DateBulletin] += versement.VE_Montant;
    }
    return retenus;
}

bool moisNote(int piece)
{
    for (const F_VERSEMENT& versement : records(openFile<F_VERSEMENT>(), 1)) {
        if (versement.VE_DateBulletin == DateSansFin && versement.VE_Acompte == piece &&
            versement.VE_Voie == Byte(Voie::Paiement))
            return true;
    }
    return false;
}

bool noteSortie(FileOwner& owner, const PieceVersee& piece, Voie voie, int banque, double montant,
                DayNumber date)
{
    const auto versements = onFirstOf(owner, piece, voie);
    versements->VE_Banque = Byte(banque);
    versements->VE_Montant = montant;
    versements->VE_Date = date;
    return written(SCREER(versements));
}

bool oublieSorties(FileOwner& owner, const PieceVersee& piece, Voie voie)
{
    return deleteGroup(onFirstOf(owner, piece, voie), 1, isOf(piece, voie));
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

} // namespace ravo

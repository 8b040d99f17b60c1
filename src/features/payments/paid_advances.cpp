#include "features/payments/paid_advances.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/common/advance_deductions.h"

namespace ravo {
namespace {

// A payment that is made again may be of an advance that a payslip has already taken back.
std::vector<AcompteVerse> acomptesARetenir(std::span<const Paiement> paiements)
{
    std::vector<AcompteVerse> acomptes;
    FileOwner apart;
    for (const Paiement& paiement : paiements) {
        const F_SAL& salarie = paiement.salarie;
        for (const PartDePaiement& part : paiement.parts) {
            if (part.piece.acompte == PieceVersee::Net || part.piece.bulletin != DateSansFin ||
                !mayWithholdAcompte(salarie) ||
                !LIRE_SAL(apart.files(), salarie.SA_No_Salarie, LireSal::Acomptes))
                continue;
            const int cumul = NumeroCumul::PremierAcompte + part.piece.acompte - 1;
            acomptes.push_back({salarie, part.piece.acompte,
                                SAL_L_LitAcompte(apart.files(), cumul).value_or(Acompte{})});
        }
    }
    return acomptes;
}

} // namespace

bool proposeDeRetenir(std::span<const Paiement> paiements, DayNumber date, const QString& payes)
{
    const std::vector<AcompteVerse> acomptes = acomptesARetenir(paiements);
    if (acomptes.empty())
        return false;
    QStringList noms;
    for (const AcompteVerse& acompte : acomptes)
        noms << nomEtMatricule(acompte.salarie);
    const bool one = acomptes.size() == 1;
    if (MAIN_AfficheBoite(Boite::Question, payes,
                          programText(one ? u"ACORE1" : u"ACORET").arg(quelquesUns(noms)),
                          programText(one ? u"ACOCA1" : u"ACOCAL")) != Reponse::Oui)
        return true;
    const QStringList refus = withholdAcomptes(acomptes, date);
    if (!refus.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"ACOREF"), quelquesUns(refus),
                          programText(u"ACOREP"));
    return true;
}

} // namespace ravo

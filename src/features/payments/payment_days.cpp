// On which day a payment is made, and of which month it is.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/employees/pay_day.h"
#include "core/runtime/calendar.h"
#include "features/payments/payment_reports.h"

namespace ravo {

std::optional<DayNumber> jourDesBulletinsEdites()
{
    const DayNumber today = DonneDateDuJour();
    std::map<DayNumber, int> jours;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const DayNumber jour = bankDay(fiche.FP_Salaire_.DateDePaie);
        if (fiche.FP_Salaire_.EtaPaie == EtatPaie::ACloturer)
            jours[std::max(jour, today)] += jour >= today;
    }
    const auto most =
        std::ranges::max_element(jours, {}, [](const auto& jour) { return jour.second; });
    return most == jours.end() ? std::nullopt : std::optional(most->first);
}

void TObjetPaiements::proposeLeJourDesBulletins()
{
    const auto jours = parJour(liste_->paiements);
    if (aSonJour() && !dateTapee_ && !isEtat() && !jours.empty())
        datePaiement = std::ranges::max_element(jours, {}, [](const auto& j) {
                           return j.second.size();
                       })->first;
}

DayNumber TObjetPaiements::jourDe(const Paiement& paiement) const
{
    if (paiement.sortiLe != 0) // whenever the list is made
        return paiement.sortiLe;
    if (dateTapee_ || paiement.prevuLe == 0 || !aSonJour())
        return datePaiement;
    return isEtat() ? paiement.prevuLe : std::max(bankDay(paiement.prevuLe), DonneDateDuJour());
}

std::map<DayNumber, std::vector<Paiement>>
TObjetPaiements::parJour(std::span<const Paiement> paiements) const
{
    std::map<DayNumber, std::vector<Paiement>> jours;
    for (const Paiement& paiement : paiements)
        jours[jourDe(paiement)].push_back(paiement);
    return jours;
}

DayNumber dernierMoisPaye(std::span<const Paiement> paiements)
{
    DayNumber last = 0;
    for (const Paiement& paiement : paiements) {
        for (const PartDePaiement& part : paiement.parts)
            last = std::max(last, part.piece.bulletin);
    }
    return last == 0 || last == DateSansFin ? SocieteCourante->DonnePAI().DonneMoisDePaie().debut
                                            : last;
}

} // namespace ravo

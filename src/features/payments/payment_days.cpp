// On which day a payment is made, and of which month it is.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/employees/pay_day.h"
#include "core/runtime/calendar.h"
#include "features/payments/payment_reports.h"

namespace ravo {

namespace {

// Somebody who leaves has his before the others.
DayNumber jourLePlusFrequent(const std::map<DayNumber, int>& jours)
{
    return std::ranges::max_element(jours, {}, [](const auto& jour) { return jour.second; })->first;
}

} // namespace

std::map<DayNumber, int> TObjetPaiements::joursDesBulletins() const
{
    const DayNumber today = DonneDateDuJour(), mois = DonneFinDeMois(periode().fin);
    const std::set<int> payes = modes();
    const auto clos = openFile<F_HAFF>();
    std::map<DayNumber, int> jours;
    // Those whose day has passed may be paid: they choose only when there are no others.
    const auto count = [&](DayNumber prevu) {
        const DayNumber jour = bankDay(prevu);
        jours[std::max(jour, today)] += jour >= today;
    };
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const auto& paie = fiche.FP_Salaire_;
        if (!payes.contains(paie.ModeDePayement))
            continue;
        if (bulletinEnCours && paie.EtaPaie == EtatPaie::ACloturer)
            count(paie.DateDePaie);
        if (!avecHistorique)
            continue;
        PrepareCleHistoAffectation(clos, fiche.SA_No_Salarie, mois, 0);
        if (found(SCHERCHER(clos, 1)))
            count(clos->HA_DatePaiement);
    }
    return jours;
}

void TObjetPaiements::proposeLeJour()
{
    if (dateTapee_ || isAcompte() || isEtat() || voie() == Voie::Ecriture)
        return;
    const JourPropose asked{bulletinEnCours, avecHistorique, periode().fin};
    if (std::exchange(propose_, asked) == asked)
        return;
    const std::map<DayNumber, int> jours = joursDesBulletins();
    ontPlusieursJours_ = jours.size() > 1;
    datePaiement = !jours.empty()    ? jourLePlusFrequent(jours)
                   : bulletinEnCours ? std::max(bankDay(jourDePaie()), DonneDateDuJour())
                                     : DonneDateDuJour();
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
        return datePaiement != 0 ? datePaiement.get() : DonneDateDuJour();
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

#include "core/payroll/employees/taken_over_months.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

bool isRepris(const F_HAFF& bulletin)
{
    return bulletin.HA_No_Cloture == 0;
}

bool estUnTotal(const F_HAFF& bulletin)
{
    constexpr int longestPay = 45; // days: a first payslip may also pay the end of the month before
    return isRepris(bulletin) &&
           isBefore(addDays(bulletin.HA_DebutPaiement, longestPay), bulletin.HA_Date);
}

bool hasMoisRepris()
{
    const DayNumber premier = premierMoisPaye();
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        if (isRepris(bulletin) && isBefore(bulletin.HA_Date, premier))
            return true;
    }
    return false;
}

int moisRepris(const F_RENSSAL& fiche, const Periode& periode)
{
    const auto monthOf = [](DayNumber jour) {
        const auto date = DateDepuisJour(jour);
        return 12 * date.annee + date.mois;
    };
    int mois = 0;
    const auto bulletins = openFile<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, fiche.SA_No_Salarie, periode.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > periode.fin)
            break;
        const DayNumber debut = std::max(bulletin.HA_DebutPaiement.get(), periode.debut);
        if (isRepris(bulletin))
            mois += monthOf(bulletin.HA_Date) - monthOf(debut) + 1;
    }
    return mois;
}

std::vector<DayNumber> moisOublies(const F_RENSSAL& fiche, const Periode& periode)
{
    std::vector<Periode> repris;
    DayNumber ici = addDays(periode.fin, 1);
    const auto bulletins = openFile<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, fiche.SA_No_Salarie, PremierJour, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (!isRepris(bulletin)) {
            ici = std::min(ici, bulletin.HA_DebutPaiement.get());
            break;
        }
        repris.push_back({std::min(bulletin.HA_DebutPaiement, bulletin.HA_Date),
                          std::max(bulletin.HA_FinPaiement, bulletin.HA_Date)});
    }
    std::vector<DayNumber> oublies;
    for (DayNumber mois = DonneDebutDeMois(periode.debut); !repris.empty() && mois < ici;
         mois = AjouteMois(mois, 1)) {
        const Periode jours{mois, DonneFinDeMois(mois)};
        const bool isBrought = std::ranges::any_of(repris, [&](const Periode& each) {
            return each.debut <= jours.fin && each.fin >= jours.debut;
        });
        if (!isBrought && jours.fin < ici && !presencesDe(fiche, jours).empty())
            oublies.push_back(mois);
    }
    return oublies;
}

int anneesAvantADeclarer()
{
    const Class_PAI& paie = SocieteCourante->DonnePAI();
    if (paie.DonneMoisDePaie().fin == paie.DonneDatesPeriode().fin)
        return 0;
    const Periode past = paie.DonneDatesPeriode(-1);
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        if (!isBefore(bulletin.HA_Date, past.debut) && !isBefore(past.fin, bulletin.HA_Date) &&
            !isRepris(bulletin))
            return 1;
    }
    return 0;
}

DayNumber premierJourRegleIci(const F_RENSSAL& fiche)
{
    DayNumber premier = 0;
    const auto bulletins = openFile<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, fiche.SA_No_Salarie, PremierJour, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin)
            break;
        if (!isRepris(bulletin))
            return bulletin.HA_No_Cloture == 1 ? std::max(premier, bulletin.HA_DebutPaiement.get())
                                               : premier;
        premier = addDays(std::max(bulletin.HA_FinPaiement, bulletin.HA_Date), 1);
    }
    return isPremierMois() ? std::max(premier, SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
                           : premier;
}

Periode joursSansBulletin(const F_RENSSAL& fiche, const Periode& periode)
{
    const auto bulletins = openFile<F_HAFF>();
    const auto firstFrom = [&](DayNumber jour) -> std::optional<F_HAFF> {
        PrepareCleHistoAffectation(*bulletins, fiche.SA_No_Salarie, jour, 0);
        for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
            if (bulletin.HA_Date != DateSansFin)
                return bulletin;
        }
        return std::nullopt;
    };
    const Periode none{periode.debut, addDays(periode.debut, -1)};
    const auto& dates = fiche.FP_Societe_;
    const auto premier = firstFrom(periode.debut);
    const bool ofFirstMonth = premier ? premier->HA_No_Cloture == 1 : isPremierMois();
    const auto ancien = firstFrom(PremierJour);
    // A purge takes the oldest ones: with an older one on file, he was not paid for these days.
    const bool unpaid = ancien && isBefore(ancien->HA_Date, periode.debut) && !ofFirstMonth;
    if (unpaid || dates.DateDEmbauche == 0 || (premier && isRepris(*premier)) ||
        fiche.FP_Salaire_.EtaPaie == EtatPaie::HorsPaie)
        return none;
    const DayNumber paye = premier ? premier->HA_DebutPaiement.get()
                                   : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    DayNumber fin = std::min(periode.fin, addDays(paye, -1));
    if (dates.DateDepart != 0)
        fin = std::min(fin, dates.DateDepart.get());
    return {std::max(periode.debut, dates.DateDEmbauche.get()), fin};
}

} // namespace ravo

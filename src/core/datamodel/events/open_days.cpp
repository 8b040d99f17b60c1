#include "core/datamodel/events/open_days.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/platform/switches.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {
namespace {

bool companyActsDirectly()
{
    return SocieteCourante->DonneParforGHR().DonneImpactDirectSurBulletin();
}

} // namespace

bool agitSurLeBulletin(const F_GHR* nature)
{
    return companyActsDirectly() || (nature && nature->NE_ImpactDirect);
}

DayNumber premierJourOuvert(const F_GHR* nature, const F_RENSSAL& fiche)
{
    const bool direct = agitSurLeBulletin(nature);
    DayNumber jour = direct ? premierJourAPayer(fiche) : DayNumber(1);
    if (!direct || companyActsDirectly())
        jour = std::max(jour, addDays(fiche.FP_GHR_DateDerEnreg, 1));
    // Until the next month is opened, the period of whoever was paid is already that month's.
    if (direct && fiche.FP_Salaire_.EtaPaie == EtatPaie::Cloture) {
        const DayNumber month = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        jour = std::max(jour, addDays(std::min(fiche.FP_Salaire_.FinPeriodePaie.get(), month), 1));
    }
    return jour;
}

ModeValorisation ModeDateValorisation()
{
    if (ParametrePresent(u"/DATEVALENREG"))
        return ModeValorisation::ApresEnregistrement;
    return ParametrePresent(u"/DATEVALCLOTURE") ? ModeValorisation::ApresCloture
                                                : ModeValorisation::DebutPeriodePaie;
}

DayNumber GHR_DateValorisationParMode(const F_RENSSAL& fiche)
{
    const auto orHiring = [&](DayNumber date, int delay) {
        return date != 0 ? addDays(date, delay) : fiche.FP_Societe_.DateDEmbauche.get();
    };
    switch (ModeDateValorisation()) {
    case ModeValorisation::ApresCloture:
        return orHiring(fiche.FP_Salaire_.DateDeCloture, 1);
    case ModeValorisation::ApresEnregistrement:
        return orHiring(fiche.FP_GHR_DateDerEnreg, 1);
    default:
        return orHiring(fiche.FP_Salaire_.DebutPeriodePaie, 0);
    }
}

bool precedeSonContrat(const F_RENSSAL& fiche, DayNumber jour)
{
    return jour < fiche.FP_Societe_.DateDEmbauche && jour > fiche.FP_Salaire_.DateDeCloture;
}

DayNumber premierJourAPayer(const F_RENSSAL& fiche)
{
    const DayNumber debut = GHR_DateValorisationParMode(fiche);
    const DayNumber paye = dernierJourPaye(fiche);
    return paye != 0 && paye >= debut ? addDays(paye, 1) : debut;
}

} // namespace ravo

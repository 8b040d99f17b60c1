#include "core/payroll/employees/former_employer.h"

#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/calendar.h"

namespace ravo {

bool estChezLEmployeurDAvant(const F_RENSSAL& fiche, DayNumber jour)
{
    if (jour >= fiche.FP_Societe_.DateDEmbauche ||
        !presencesDe(fiche, {DonneDebutDeMois(jour), jour}).empty())
        return false;
    const std::vector<TPresenceSociete> ensuite = presencesDe(fiche, {jour, DernierJour});
    if (ensuite.empty())
        return false;
    const DayNumber embauche = ensuite.front().DateDEmbauche;
    return entreeDuSejour(fiche, sejourDu(fiche, embauche)) < embauche;
}

void gardeLaPaieDIci(HistoriqueDePaie& paie, const F_RENSSAL& fiche)
{
    paie.keep([&](const BulletinPaye& bulletin) {
        return bulletin.ouvert || !isRepris(bulletin.affectation) ||
               !estChezLEmployeurDAvant(fiche, bulletin.affectation.HA_Date);
    });
}

bool compteDansLAnnee(int mode)
{
    return mode != ModeTotaux::AnneeDeConges && mode != ModeTotaux::SansFin;
}

TotauxDuJour totauxDuBulletin(DonneesDePaie& donnees, const F_RENSSAL& fiche, Byte etatDePaie,
                              DayNumber jour, int mode)
{
    const TotauxDuJour totaux =
        totauxDuJour(jour, mode, donnees.moisClotureConges(fiche), etatDePaie);
    return totaux && compteDansLAnnee(mode) && estChezLEmployeurDAvant(fiche, jour) ? TotauxDuJour()
                                                                                    : totaux;
}

} // namespace ravo

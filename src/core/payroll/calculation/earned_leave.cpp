#include "core/payroll/calculation/earned_leave.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

double congesParMois(DonneesDePaie& donnees)
{
    const F_CST* conges = donnees.BSEL_D_LitConstante("CONGE1");
    return conges && !conges->CT_Constante1.isCode() && conges->CT_Constante1.value() > 0
               ? conges->CT_Constante1.value()
               : Loi::congesParMois;
}

int moisAvantLesBulletins(DayNumber debut)
{
    int mois = 0;
    for (DayNumber jour = debut; jour < premierMoisPaye(); jour = AjouteMois(jour, 1))
        ++mois;
    return mois;
}

int moisReprisDUneAnnee(const ContexteEvaluation& contexte, int decalage)
{
    constexpr int aYear = 12;
    const DayNumber mois = DonneDebutDeMois(contexte.debutPeriode);
    const DayNumber debut = std::max(AjouteMois(mois, decalage - aYear),
                                     contexte.fiche->FP_Societe_.DateDEmbauche.get());
    return moisRepris(*contexte.fiche, {debut, addDays(mois, -1)});
}

double partDuDernierMois(ContexteEvaluation& contexte)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const DayNumber depart = presence.DateDepart;
    return depart == 0
               ? 1
               : partDuMois(
                     contexte,
                     {std::max(DonneDebutDeMois(depart), presence.DateDEmbauche.get()), depart});
}

namespace {

Periode joursDe(ContexteEvaluation& contexte, AnneeDeConges annee)
{
    constexpr int aYear = 12;
    const DayNumber debut = debutAnneeConges(contexte, contexte.finPeriode);
    return annee == AnneeDeConges::EnCours ? Periode{debut, addDays(contexte.debutPeriode, -1)}
                                           : Periode{AjouteMois(debut, -aYear), addDays(debut, -1)};
}

} // namespace

double brutReprisSansConges(ContexteEvaluation& contexte, AnneeDeConges annee)
{
    const Periode jours = joursDe(contexte, annee);
    const auto cumuls = contexte.donnees->file<F_HCUM>();
    const auto isSilent = [&](const F_SAL&, const F_HAFF& bulletin) {
        if (!isRepris(bulletin))
            return false;
        PrepareCleHistoConstante(*cumuls, bulletin.SA_No_Salarie, Cumul::BrutConges,
                                 bulletin.HA_Date, bulletin.HA_TypeDuBulletin);
        return !found(SCHERCHER(cumuls, 1)) || cumuls->HU_ValeurCumul == 0;
    };
    return UTILGA_CumulCumulPeriode(
        contexte.fichiers, *contexte.salarie, Cumul::Brut,
        {.periode = jours, .filtre = isSilent, .sansBulletinEnCours = true});
}

double brutReprisSansCotisations(ContexteEvaluation& contexte, AnneeDeConges annee)
{
    const Periode jours = joursDe(contexte, annee);
    if (moisRepris(*contexte.fiche, jours) == 0)
        return 0;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, jours);
    constexpr int gardees[] = {300, 301, 313, 600, 601, 602};
    paie.keep([&](const BulletinPaye& bulletin) {
        return isRepris(bulletin.affectation) && !bulletin.ligne(Rubrique::VieillesseDeplafonnee) &&
               std::ranges::any_of(gardees, [&](int code) { return bulletin.ligne(code); });
    });
    return paie.cumul(Cumul::Brut, jours);
}

double congesGagnes(DonneesDePaie& donnees, F_SAL& salarie, Periode periode)
{
    return UTILGA_CumulCumulPeriode(donnees.owner(), salarie, Cumul::CongesAcquis,
                                    {.periode = periode, .sansBulletinEnCours = true}) +
           moisAvantLesBulletins(periode.debut) * congesParMois(donnees);
}

} // namespace ravo

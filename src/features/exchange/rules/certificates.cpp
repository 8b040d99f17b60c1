#include "features/exchange/rules/certificates.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

Periode douzeMoisJusquAu(DayNumber fin)
{
    constexpr int joursAvant = 350;
    return {DonneDebutDeMois(DayNumber(fin - joursAvant)), fin};
}

// The end of the last month that was closed for him; 0 when none was.
DayNumber dernierMoisPaye(SalarieEchange& salarie)
{
    const int numero = salarie.salarie.SA_No_Salarie;
    const auto affectation = salarie.owner.files().add<F_HAFF>();
    PrepareCleHistoAffectation(affectation, numero, DateSansFin, 0);
    SCHERCHER(affectation, 1);
    const bool paye = hasRecord(SRECULER(affectation, 1)) && affectation->SA_No_Salarie == numero;
    return paye ? DonneFinDeMois(affectation->HA_Date) : DayNumber(0);
}

} // namespace

std::vector<F_RENSSAL> sejoursAttestes(const F_RENSSAL& fiche,
                                       const std::optional<Periode>& departs)
{
    if (!departs)
        return {sejourQuitte(fiche)};
    std::vector<F_RENSSAL> stays;
    for (const TPresenceSociete& presence : presencesDe(fiche)) {
        const DayNumber left = presence.DateDepart;
        if (left != 0 && left >= departs->debut && left <= departs->fin)
            stays.push_back(sejourDu(fiche, presence.DateDEmbauche));
    }
    return stays;
}

Periode periodeAttestation(SalarieEchange& salarie, DayNumber derniereDeclaration)
{
    const auto& societe = salarie.fiche.FP_Societe_;
    Periode periode;
    if (societe.DernierJTravEtPaye != 0) {
        periode = douzeMoisJusquAu(DonneFinMoisPrecedent(societe.DernierJTravEtPaye, 1));
    } else if (const DayNumber mois = dernierMoisPaye(salarie); mois != 0) {
        const DayNumber dernier = salarie.estRevenu ? DonneFinDeMois(societe.DateDepart) : mois;
        const bool duDepart =
            societe.DateDepart != 0 && DonneFinDeMois(societe.DateDepart) == dernier;
        periode = douzeMoisJusquAu(duDepart ? DonneFinMoisPrecedent(dernier, 1) : dernier);
    }
    if (societe.DateDepart != 0 && periode.fin < societe.DateDepart)
        periode.fin = DonneFinDeMois(societe.DateDepart);
    if (derniereDeclaration != 0 && derniereDeclaration + 1 < periode.debut)
        periode.debut = DayNumber(derniereDeclaration + 1);
    const auto& salaire = salarie.fiche.FP_Salaire_;
    return periode == Periode() && isCalculated(salarie.salarie)
               ? Periode{salaire.DebutPeriodePaie, salaire.FinPeriodePaie}
               : periode;
}

Periode joursAttestes(const SalarieEchange& salarie)
{
    const auto& societe = salarie.fiche.FP_Societe_;
    const DayNumber fin = societe.DernierJTravEtPaye != 0 ? societe.DernierJTravEtPaye.get()
                                                          : societe.DateDepart.get();
    DayNumber debut = 0; // "no date", which std::max would prefer to a day before 1980
    for (const DayNumber jour : {societe.DateDEmbauche.get(),
                                 salarie.fiche.FP_Contrat_.DateDebutt.get(), salarie.periode.debut})
        if (jour != 0 && (debut == 0 || isBefore(debut, jour)))
            debut = jour;
    return {debut == 0 || debut > fin ? fin : debut, fin};
}

} // namespace ravo

#include "features/exchange/rules/stoppages.h"

#include "core/database/company/bases.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/runtime/calendar.h"
#include "features/exchange/rules/exchange_data.h"

namespace ravo {
namespace {

// Fourteen and a half months before the stoppage: its reference year, whatever the month.
constexpr int joursDeReference = 442;

void etend(Periode& connue, const Periode& nouvelle)
{
    if (nouvelle.fin < nouvelle.debut)
        return;
    if (connue.fin < connue.debut) {
        connue = nouvelle;
        return;
    }
    connue.debut = std::min(connue.debut, nouvelle.debut);
    connue.fin = std::max(connue.fin, nouvelle.fin);
}

} // namespace

bool arretATransmettre(const F_ArretDeTravail& arret)
{
    using namespace StatutArret;
    return !(arret.ARR_Statut & (Transmis | Solde | Annule)) &&
           (arret.ARR_AvecRepriseATempsPartiel ||
            (arret.ARR_TypeDeFiche == 0 && arret.ARR_JoursIndemnises > 0));
}

EnsembleMarques arretsATransmettre()
{
    EnsembleMarques arrets;
    for (const F_ArretDeTravail& arret : records(openFile<F_ArretDeTravail>(), 3)) {
        if (arretATransmettre(arret))
            arrets.add(arret.NoEnreg);
    }
    return arrets;
}

std::map<int, Periode> periodesDeReference(const EnsembleMarques& arrets)
{
    std::map<int, Periode> periodes;
    const auto fichier = openFile<F_ArretDeTravail>();
    for (const PositionMarque numero : arrets.positions()) {
        if (!found(readRecord(fichier, numero)))
            continue;
        const DayNumber mois = DonneDebutDeMois(fichier->ARR_DateDeDebut);
        Periode periode{fichier->ARR_DateDeDebut, fichier->ARR_DateDeFin};
        if (!fichier->ARR_TypeDeFiche)
            periode.debut = DonneDebutDeMois(DayNumber(mois - joursDeReference));
        if (!fichier->ARR_AvecRepriseATempsPartiel)
            periode.fin = DayNumber(mois - 1);
        const auto [connue, nouveau] = periodes.try_emplace(fichier->SA_NumeroSal, periode);
        if (!nouveau)
            etend(connue->second, periode);
    }
    return periodes;
}

void writeArrets(DonneesEchange& donnees)
{
    donnees.lignes.write("ARRETS");
    if (!donnees.demande.arrets)
        return;
    // The declaration's own, by NE_ArretsDeTravail.
    constexpr int genres[] = {0, 0, 1, 2, 3, 5, 4};
    const auto arrets = openFile<F_ArretDeTravail>();
    const auto fiches = openFile<F_RENSSAL>();
    const auto natures = openFile<F_GHR>();
    for (const PositionMarque numero : donnees.demande.arrets->positions()) {
        if (!found(readRecord(arrets, numero)))
            continue;
        PrepareCleFichePersonnel(fiches, arrets->SA_NumeroSal);
        SCHERCHER(fiches, 1);
        const int genre =
            readNature(natures, arrets->NE_CodeNature) ? natures->NE_ArretsDeTravail : 0;
        donnees.lignes.write(
            "ARRET",
            {{"Nature", QString::number(genre < int(std::size(genres)) ? genres[genre] : 0)}},
            *fiches, *arrets);
    }
}

} // namespace ravo

// What was typed in the unemployment certificate, and no payslip gives, when its amounts are worked
// out again.
#include "core/payroll/documents/unemployment_zones.h"

#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo {

using namespace Chomage;

void AttestationChomage::keepMonths(const Zones& avant, const PaieDesDocuments& paie,
                                    const Periode& sejour, DayNumber fin)
{
    const F_PAI& pai = parametresPaie();
    auto& lines = image.FA_.Sal_12mois_;
    const int months = int(lines.size());
    std::vector<bool> isTyped(lines.size());
    for (const auto& typed : avant.Sal_12mois_) {
        const DayNumber jour = dayOf(typed);
        const int rank = jour != 0 ? months - MoisEcart(jour, fin) : months;
        if (rank < 0 || rank >= months || jour < sejour.debut || dossier.attendUnBulletin(jour))
            continue;
        auto& line = lines[rank];
        if (isTyped[rank]) { // a second pay of that month
            line.PeriodeFin = std::max(line.PeriodeFin.get(), typed.PeriodeFin.get());
            line.NbHeuresTrav += typed.NbHeuresTrav;
            line.NbJours += typed.NbJours;
            line.SalaireBrut += typed.SalaireBrut;
            line.PrecompteASS += typed.PrecompteASS;
            continue;
        }
        if (line.PeriodeDebut == 0) {
            line = typed;
            isTyped[rank] = true;
            gardeMois(jour);
            continue;
        }
        const std::vector<BulletinDeDocument> month =
            paie.entre(DonneDebutDeMois(jour), DonneFinDeMois(jour));
        line.Observations = typed.Observations;
        if (pai.PP_EA_ASSEDIC_NbHeuresTrav == 0 ||
            (line.NbHeuresTrav == 0 &&
             std::ranges::any_of(month, [&](const auto& each) { return paie.sansHeures(each); })))
            line.NbHeuresTrav = typed.NbHeuresTrav;
        if (pai.PP_EA_ASSEDIC_NbJours == 0)
            line.NbJours = typed.NbJours;
        if (!paie.donne(precompte))
            line.PrecompteASS = typed.PrecompteASS;
    }
}

void AttestationChomage::keepLastMonth(const Zones& avant)
{
    ZonesChomage& zones = image.FA_;
    const DayNumber fin = avant.DernierMois_.Fin;
    if (fin == 0 || DonneFinDeMois(fin) != DonneFinDeMois(zones.DernierJour) ||
        dossier.attendUnBulletin(fin))
        return;
    zones.DernierMois_ = avant.DernierMois_;
    zones.MontantAssedic = avant.MontantAssedic;
    zones.SalairesBruts = avant.SalairesBruts;
    garde(programText(u"DOCSDM"), zones.SalairesBruts);
}

void AttestationChomage::keepIndemnities(const Zones& avant, const PaieDesDocuments& paie,
                                         bool isPaid)
{
    ZonesChomage& zones = image.FA_;
    if (!isPaid && dossier.attendUnBulletin(jusquAu()))
        return;
    const auto isGiven = [&](Real ZonesChomage::*zone) {
        // It has what the law doesn't give of these.
        if (zone == &ZonesChomage::IndConventionnelles &&
            (zones.Indem_LegalLicenciement != 0 || zones.IndemniteSpecifDeRuptConv != 0))
            return true;
        const auto source = std::ranges::find(dernierMois, zone, &ZoneDuDernierMois::zone);
        return isPaid && paie.donne({.ensemble = source->ensemble, .element = source->element});
    };
    const auto keep = [&](Real ZonesChomage::*zone, const QString& nom) {
        if (isGiven(zone))
            return;
        zones.*zone = avant.*zone;
        garde(nom, zones.*zone);
    };
    keep(&ZonesChomage::Indem_Preavis, programText(u"DOCSPR"));
    if (!isGiven(&ZonesChomage::Indem_CongesPayes))
        zones.Nb_JoursOuvrables = avant.Nb_JoursOuvrables;
    keep(&ZonesChomage::Indem_CongesPayes, programText(u"DOCSCP"));
    for (int rank = 0; const IndemniteDeRupture& each : indemnitesDeRupture())
        keep(each.zone, libelleDeLIndemnite(++rank));
    // Somebody may have divided what payslips pay in one amount.
    if (totalDesIndemnites(zones) != totalDesIndemnites(avant))
        return;
    for (const IndemniteDeRupture& each : indemnitesDeRupture())
        zones.*each.zone = avant.*each.zone;
}

void AttestationChomage::keepBonuses(const Zones& avant, const PaieDesDocuments& paie,
                                     DayNumber depuis)
{
    // Payslips tell nothing of what was paid before the first one.
    const DayNumber premier =
        paie.bulletins().empty() ? DernierJour : paie.bulletins().front().HA_DebutPaiement.get();
    for (std::size_t rank = 0; rank < avant.Primes_.size(); ++rank) {
        const auto& typed = avant.Primes_[rank];
        auto& line = image.FA_.Primes_[rank];
        const bool isOlder = premier > DonneFinDeMois(depuis) && typed.Debut != 0 &&
                             typed.Debut >= depuis && typed.Debut < premier;
        if (line.Montant != 0 || typed.Montant == 0 ||
            (paie.donne({.element = premierElementDePrime + int(rank)}) && !isOlder))
            continue;
        line = typed;
        garde(line.Nature.text().trimmed(), line.Montant);
    }
}

} // namespace ravo

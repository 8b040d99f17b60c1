// What payslips give the unemployment certificate.
#include "core/payroll/documents/departure_payslips.h"
#include "core/payroll/documents/unemployment_zones.h"

#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/documents/days_worked.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

namespace ravo {

using namespace Chomage;

double Chomage::sommeDe(const ZoneDuDernierMois& zone, const PaieDesDocuments& paie,
                        const std::vector<BulletinDeDocument>& bulletins)
{
    return paie.somme({.ensemble = zone.ensemble,
                       .element = zone.element,
                       .cotisations = ZoneDeDocument::Montant},
                      bulletins);
}

double Chomage::totalDesIndemnites(const ZonesChomage& zones)
{
    double sum = 0;
    for (const IndemniteDeRupture& each : indemnitesDeRupture())
        sum += zones.*each.zone;
    return ArrondiDecimales(2, sum);
}

QString Chomage::libelleDeLIndemnite(int rank)
{
    constexpr int tableIndemnites = 6224;
    return LibelleCodeTable(tableIndemnites, rank);
}

namespace {

// Some payslips were kept in the other currency.
bool isConverted(const BulletinDeDocument& bulletin)
{
    return bulletin.HA_FlagsBulletin & enMonnaieEquivalence;
}

double converted(const BulletinDeDocument& bulletin, double amount)
{
    return isConverted(bulletin) ? ConvertitEnMonnaieEquivalence(amount) : amount;
}

QString currencyOf(const BulletinDeDocument& bulletin)
{
    return isConverted(bulletin) ? parametresPaie().PP_MonnaieEquivalence.Code.text()
                                 : bulletin.HA_Devise.text();
}

// Those of his payslip, as in the months without an absence, unless he was away for most of it.
double heuresDe(const PaieDesDocuments& paie, int numero, const BulletinDeDocument& bulletin)
{
    const bool mostlyThere = 2 * paie.cumul(Cumul::HeuresAbsence, bulletin) <
                             paie.cumul(Cumul::HoraireContrat, bulletin);
    return mostlyThere ? paie.cumul(numero, bulletin) : paie.heuresTravaillees(numero, bulletin);
}

// `nouveaux`: those that no other payslip of the month has paid.
double joursTravailles(ContexteEvaluation& contexte, const PaieDesDocuments& paie,
                       const BulletinDeDocument& bulletin, const Periode& jours,
                       const Periode& nouveaux)
{
    const int numero = parametresPaie().PP_EA_ASSEDIC_NbJours;
    if (numero == 0)
        return 0;
    if (const std::optional<int> pointes = joursPointes(contexte, nouveaux))
        return *pointes;
    const double connus = paie.cumul(numero, bulletin);
    const double payes =
        connus != 0 || !isRepris(bulletin)
            ? connus
            : joursDesHeures(contexte, jours, paie.cumul(Cumul::HeuresPeriode, bulletin),
                             paie.cumul(Cumul::HeuresTravaillees, bulletin));
    return std::max(
        0.0, payes + joursEnPlus(contexte, nouveaux) -
                 feriesImpayes(contexte, jours, paie.cumul(Cumul::HeuresRemunerees, bulletin)));
}

} // namespace

void AttestationChomage::sumTwelveMonths(const PaieDesDocuments& paie,
                                         const TPresenceSociete& presence, DayNumber fin)
{
    const F_PAI& pai = parametresPaie();
    ZonesChomage& zones = image.FA_;
    const int months = int(zones.Sal_12mois_.size());
    F_RENSSAL fiche = sejour();
    F_RENSSAL entiere = contratEntier(dossier.fiche(), fiche);
    ContexteEvaluation contexte(dossier);
    for (const BulletinDeDocument& bulletin : paie.entre(PremierJour, fin)) {
        const int rank = months - MoisEcart(bulletin.HA_Date, fin);
        const std::optional<double> brut = paie.brut(salaireBrut, bulletin);
        if (rank < 0 || !brut)
            continue;
        auto& line = zones.Sal_12mois_[rank];
        const Periode jours = joursDuContrat(bulletin, presence);
        // The first employer of a transferred contract had his own clock and planning.
        contexte.fiche = jours.fin < fiche.FP_Societe_.DateDEmbauche ? &entiere : &fiche;
        // Another payslip of the month may have paid some of its days.
        const Periode nouveaux{std::max(jours.debut, addDays(line.PeriodeFin, 1)), jours.fin};
        if (line.PeriodeDebut == 0)
            line.PeriodeDebut = jours.debut;
        line.PeriodeFin = jours.fin;
        line.DatePaie = bulletin.HA_DatePaiement;
        line.NbHeuresTrav += heuresDe(paie, pai.PP_EA_ASSEDIC_NbHeuresTrav, bulletin);
        line.NbJours += joursTravailles(contexte, paie, bulletin, jours, nouveaux);
        line.SalaireBrut += converted(bulletin, *brut);
        line.PrecompteASS += converted(bulletin, paie.somme(precompte, bulletin));
        zones.TabPeriodesDevise[rank] = currencyOf(bulletin);
    }
}

namespace {

// Hours of the month he left in that were paid, or taken back, once he had gone.
std::vector<BulletinDeDocument> reglentSonDernierMois(const PaieDesDocuments& paie,
                                                      DayNumber dernierJour, DayNumber depart,
                                                      std::vector<BulletinDeDocument> apres)
{
    const bool isMonthOfDeparture = dernierJour > DonneFinMoisPrecedent(depart, 1);
    std::erase_if(apres, [&](const BulletinDeDocument& each) {
        return !isMonthOfDeparture || !regleSonDepart(paie, each, depart);
    });
    return apres;
}

} // namespace

void AttestationChomage::sumCorrections(const PaieDesDocuments& paie,
                                        const TPresenceSociete& presence,
                                        const BulletinsDuDepart& siens)
{
    const int numero = parametresPaie().PP_EA_ASSEDIC_NbHeuresTrav;
    auto& line = image.FA_.Sal_12mois_.back();
    for (const BulletinDeDocument& bulletin :
         reglentSonDernierMois(paie, image.FA_.DernierJour, presence.DateDepart, siens.apres)) {
        line.NbHeuresTrav += heuresDe(paie, numero, bulletin);
        line.SalaireBrut += converted(bulletin, paie.brut(salaireBrut, bulletin).value_or(0));
        line.PrecompteASS += converted(bulletin, paie.somme(precompte, bulletin));
    }
}

void AttestationChomage::sumLastMonth(const PaieDesDocuments& paie,
                                      const TPresenceSociete& presence,
                                      const BulletinsDuDepart& siens)
{
    std::vector<BulletinDeDocument> bulletins = siens.dernierMois;
    ZonesChomage& zones = image.FA_;
    auto& month = zones.DernierMois_;
    if (bulletins.empty()) {
        month.Debut = std::max(DonneDebutDeMois(zones.DernierJour), presence.DateDEmbauche.get());
        month.Fin = zones.DernierJour;
        // Another program paid it, unless the open payslip will.
        if (retourApres(zones.DernierJour) == 0 &&
            dossier.fiche().FP_Salaire_.DebutPeriodePaie <= zones.DernierJour)
            month.Paie = dossier.fiche().FP_Salaire_.DateDePaie;
    } else {
        month.Debut = joursDuContrat(bulletins.front(), presence).debut;
        month.Fin = joursDuContrat(bulletins.back(), presence).fin;
        month.Paie = bulletins.back().HA_DatePaiement;
    }
    std::ranges::copy(
        reglentSonDernierMois(paie, zones.DernierJour, presence.DateDepart, siens.apres),
        std::back_inserter(bulletins));
    const int numero = parametresPaie().PP_EA_ASSEDIC_NbHeuresTrav;
    for (const BulletinDeDocument& bulletin : bulletins)
        month.NbHTrav += heuresDe(paie, numero, bulletin);
    for (const ZoneDuDernierMois& each : dernierMois) {
        if (each.element < preavis)
            zones.*each.zone = sommeDe(each, paie, bulletins);
    }
}

void AttestationChomage::sumEndOfContract(const PaieDesDocuments& paie,
                                          const std::vector<BulletinDeDocument>& bulletins)
{
    ZonesChomage& zones = image.FA_;
    zones.Nb_JoursOuvrables = paie.somme(
        {.ensemble = Declaration::Divers, .element = indemniteDeConges, .valeur = Element::Nombre},
        bulletins);
    for (const ZoneDuDernierMois& each : dernierMois) {
        if (each.element >= preavis)
            zones.*each.zone = sommeDe(each, paie, bulletins);
    }
    separateWhatTheLawDoesntGive(bulletins);
}

namespace {

// The part of an agreed indemnity that payslips have taken for more than the law gives.
double auDelaPaye(const std::vector<BulletinDeDocument>& bulletins)
{
    double base = 0;
    for (const BulletinDeDocument& bulletin : bulletins) {
        const LignePayee* ligne = bulletin.paye->ligne(Rubrique::CsgIndemnite);
        base += ligne ? ligne->colonne(ColonneRubrique::BaseCotisation) : 0;
    }
    return base;
}

} // namespace

void AttestationChomage::separateWhatTheLawDoesntGive(
    const std::vector<BulletinDeDocument>& bulletins)
{
    constexpr double aEuro = 1;
    ZonesChomage& zones = image.FA_;
    F_RENSSAL fiche = sejour();
    const int due = fiche.FP_Societe_.DateDepart == 0 ? 0 : indemniteLegale(fiche);
    Real ZonesChomage::*zone =
        due == Rubrique::Licenciement             ? &ZonesChomage::Indem_LegalLicenciement
        : due == Rubrique::RuptureConventionnelle ? &ZonesChomage::IndemniteSpecifDeRuptConv
                                                  : nullptr;
    if (!zone || zones.*zone == 0)
        return;
    ContexteEvaluation contexte(dossier);
    contexte.fiche = &fiche;
    const IndemniteDeDepart loi = indemniteDeLaLoi(contexte);
    const double paye = due == Rubrique::RuptureConventionnelle ? auDelaPaye(bulletins) : 0;
    const double above = paye > 0                       ? paye
                         : loi.estDepassee(zones.*zone) ? zones.*zone - loi.montant
                                                        : 0;
    if (above <= aEuro || above >= zones.*zone)
        return;
    zones.*zone -= above;
    zones.IndConventionnelles += above;
}

void AttestationChomage::sumBonuses(const PaieDesDocuments& paie, const TPresenceSociete& presence,
                                    DayNumber fin)
{
    ZonesChomage& zones = image.FA_;
    for (std::size_t rank = 0; rank < zones.Primes_.size(); ++rank) {
        auto& line = zones.Primes_[rank];
        for (const BulletinDeDocument& bulletin : paie.entre(PremierJour, fin)) {
            const double amount =
                paie.somme({.element = premierElementDePrime + int(rank)}, bulletin);
            if (amount == 0)
                continue;
            const Periode jours = joursDuContrat(bulletin, presence);
            if (line.Debut == 0)
                line.Debut = jours.debut;
            line.Fin = jours.fin;
            line.DatePaie = bulletin.HA_DatePaiement;
            line.Montant += converted(bulletin, amount);
            zones.PrimesInfosDevise[rank] = currencyOf(bulletin);
        }
    }
}

DayNumber AttestationChomage::lastWithoutHours(const PaieDesDocuments& paie, DayNumber fin) const
{
    const auto& lines = image.FA_.Sal_12mois_;
    const int months = int(lines.size());
    DayNumber last = 0;
    for (const BulletinDeDocument& bulletin : paie.entre(PremierJour, fin)) {
        const int rank = months - MoisEcart(bulletin.HA_Date, fin);
        if (rank >= 0 && paie.sansHeures(bulletin) && lines[rank].PeriodeDebut != 0 &&
            lines[rank].NbHeuresTrav == 0)
            last = bulletin.HA_FinPaiement;
    }
    return last;
}

// Whoever came back since has another certificate for that stay.
PayeEnsuite AttestationChomage::leftOut(const PaieDesDocuments& paie, DayNumber salaires,
                                        DayNumber indemnites, DayNumber retour) const
{
    PayeEnsuite ensuite;
    const DayNumber depart = sejour().FP_Societe_.DateDepart;
    for (const BulletinDeDocument& bulletin : paie.entre(addDays(salaires, 1), DernierJour)) {
        // What the end of his contract gives is counted up to `indemnites`, and so is what a
        // departure that was learnt late takes back.
        const bool isCounted = bulletin.HA_Date <= indemnites;
        const double brut = isCounted ? paie.brut(salaireBrut, bulletin).value_or(0)
                                      : paie.cumul(Cumul::Brut, bulletin);
        const bool pays =
            isCounted
                ? !regleSonDepart(paie, bulletin, depart) && paie.brut(salaireBrut, bulletin) != 0
                : brut != 0 || std::ranges::any_of(dernierMois, [&](const ZoneDuDernierMois& each) {
                      return paie.somme({.ensemble = each.ensemble, .element = each.element},
                                        bulletin) != 0;
                  });
        if (!pays || (retour != 0 && bulletin.HA_FinPaiement >= retour))
            continue;
        if (ensuite.date == 0)
            ensuite.date = bulletin.HA_Date;
        ensuite.brut += brut;
    }
    return ensuite;
}

} // namespace ravo

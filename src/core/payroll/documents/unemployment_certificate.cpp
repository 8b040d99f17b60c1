#include "core/payroll/documents/unemployment_certificate.h"

#include "core/database/transaction.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/documents/days_worked.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

using ZonesChomage = F_SALIV_A::T_FA_;
using enum ZoneDeDocument::Cotisations;

constexpr ZoneDeDocument salaireBrut{.element = 0, .cotisations = ValeurBase};
constexpr ZoneDeDocument precompte{.element = 1, .cotisations = Montant};
constexpr int premierElementDePrime = 13;
constexpr Byte premierNonCadre = 2;

// The qualification on the certificate, by that of the agreement: the seven of choice list 467.
constexpr Byte qualificationParStatut[] = {0, 2, 5, 5, 3, 2, 1};
constexpr Byte ouvrierQualifie = 1, ouvrierSpecialise = 0;

Byte qualificationDe(const F_RENSSAL& fiche)
{
    const Byte sienne = qualificationParStatut[fiche.FP_CategorielConvention];
    const QString metier = fiche.FP_DAS_.CodeINSEE.text();
    const bool isUnskilled = metier.startsWith("67") || metier.startsWith("68");
    return sienne == ouvrierQualifie && isUnskilled ? ouvrierSpecialise : sienne;
}

struct ZoneDuDernierMois {
    Real ZonesChomage::*zone;
    Declaration ensemble;
    int element;
};

constexpr int preavis = 3; // what comes before is the pay of the month
constexpr int indemniteDeConges = 4;
constexpr ZoneDuDernierMois dernierMois[] = {
    {&ZonesChomage::MontantAssedic, Declaration::Divers, 1},
    {&ZonesChomage::SalairesBruts, Declaration::Divers, 2},
    {&ZonesChomage::Indem_Preavis, Declaration::Divers, preavis},
    {&ZonesChomage::Indem_CongesPayes, Declaration::Divers, indemniteDeConges},
    {&ZonesChomage::Total_IndemRupture, Declaration::Divers, 5},
    {&ZonesChomage::Indem_LegalLicenciement, Declaration::Divers, 6},
    {&ZonesChomage::Indem_RuptureCNE, Declaration::Divers, 7},
    {&ZonesChomage::Indem_FinCDD, Declaration::Divers, 8},
    {&ZonesChomage::Indem_finMission, Declaration::Divers, 9},
    {&ZonesChomage::Indem_DepartRetraite, Declaration::Divers, 10},
    {&ZonesChomage::Indem_SpecialLic, Declaration::Divers, 11},
    {&ZonesChomage::Indem_JournalistePNav, Declaration::Divers, 12},
    {&ZonesChomage::IndSinistre, Declaration::Divers2, 24},
    {&ZonesChomage::IndSpecifLic, Declaration::Divers2, 25},
    {&ZonesChomage::IndApprenti, Declaration::Divers2, 26},
    {&ZonesChomage::AutresLegales, Declaration::Divers2, 27},
    {&ZonesChomage::IndConventionnelles, Declaration::Divers2, 28},
    {&ZonesChomage::IndTransactionnelles, Declaration::Divers2, 29},
    {&ZonesChomage::IndemniteSpecifDeRuptConv, Declaration::Divers2, 30},
};

double sommeDe(const ZoneDuDernierMois& zone, const PaieDesDocuments& paie,
               const std::vector<BulletinDeDocument>& bulletins)
{
    return paie.somme({.ensemble = zone.ensemble, .element = zone.element, .cotisations = Montant},
                      bulletins);
}

constexpr IndemniteDeRupture indemnites[] = {
    {&ZonesChomage::Indem_LegalLicenciement, true},
    {&ZonesChomage::IndemniteSpecifDeRuptConv, true},
    {&ZonesChomage::Indem_FinCDD, true},
    {&ZonesChomage::Indem_finMission, true},
    {&ZonesChomage::Indem_DepartRetraite, true},
    {&ZonesChomage::Indem_RuptureCNE, true},
    {&ZonesChomage::Indem_SpecialLic, true},
    {&ZonesChomage::IndSpecifLic, true},
    {&ZonesChomage::Indem_JournalistePNav, true},
    {&ZonesChomage::IndSinistre, true},
    {&ZonesChomage::IndApprenti, true},
    {&ZonesChomage::AutresLegales, true},
    {&ZonesChomage::IndConventionnelles, false},
    {&ZonesChomage::IndTransactionnelles, false},
};

bool takesHoursBack(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin)
{
    return paie.cumul(Cumul::HeuresPeriode, bulletin) < 0;
}

// Of a month that was typed, one of its dates may be missing.
DayNumber dayOf(const ZonesChomage::T_Sal_12mois_& line)
{
    return line.PeriodeFin != 0 ? line.PeriodeFin : line.PeriodeDebut;
}

QString libelleDeLIndemnite(int rank)
{
    constexpr int tableIndemnites = 6224;
    return LibelleCodeTable(tableIndemnites, rank);
}

double total(const ZonesChomage& zones)
{
    double sum = 0;
    for (const IndemniteDeRupture& each : indemnites)
        sum += zones.*each.zone;
    return ArrondiDecimales(2, sum);
}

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

double joursTravailles(ContexteEvaluation& contexte, const PaieDesDocuments& paie, int numero,
                       const BulletinDeDocument& bulletin, const Periode& jours)
{
    const double connus = paie.cumul(numero, bulletin);
    return connus != 0 || !isRepris(bulletin)
               ? connus
               : joursDesHeures(contexte, jours, paie.cumul(Cumul::HeuresPeriode, bulletin),
                                paie.cumul(Cumul::HeuresTravaillees, bulletin));
}

// A payslip may have been closed before it was known that he came later, or left earlier. What was
// paid after he left is of his last month.
Periode joursDuContrat(const BulletinDeDocument& bulletin, const TPresenceSociete& presence)
{
    const DayNumber embauche = presence.DateDEmbauche;
    const DayNumber depart = presence.DateDepart != 0 ? presence.DateDepart.get() : DernierJour;
    const DayNumber debut = bulletin.HA_DebutPaiement <= depart ? bulletin.HA_DebutPaiement.get()
                                                                : DonneDebutDeMois(depart);
    return {std::max(debut, embauche), std::min(bulletin.HA_FinPaiement.get(), depart)};
}

// Those of the month that he left in which pay for his time there.
std::vector<BulletinDeDocument> payslipsOfLastMonth(const PaieDesDocuments& paie,
                                                    DayNumber dernierJour)
{
    std::vector<BulletinDeDocument> month =
        paie.entre(DonneDebutDeMois(dernierJour), DonneFinDeMois(dernierJour));
    const auto last = std::ranges::find_if(
        month, [=](const BulletinDeDocument& each) { return each.HA_Date >= dernierJour; });
    if (last != month.end())
        std::erase_if(month, [=, date = last->HA_Date](const BulletinDeDocument& each) {
            return each.HA_Date > date && each.HA_DebutPaiement > dernierJour;
        });
    return month;
}

// Those and the ones that follow until he left: they pay what the end of his contract gives.
std::vector<BulletinDeDocument> payslipsUntilHeLeft(const PaieDesDocuments& paie,
                                                    std::vector<BulletinDeDocument> lastMonth,
                                                    DayNumber dernierJour, DayNumber depart)
{
    if (depart == 0)
        return lastMonth;
    for (const BulletinDeDocument& each :
         paie.entre(addDays(DonneFinDeMois(dernierJour), 1), DonneFinDeMois(depart))) {
        if (each.HA_DebutPaiement <= depart)
            lastMonth.push_back(each);
    }
    return lastMonth;
}

// The last one of his days of work, which tells the hours of his contract. Who was ill since before
// the company's first payslip has them on the first of his illness; a later one may be of another
// stay.
const BulletinDeDocument* bulletinDuContrat(const PaieDesDocuments& paie, DayNumber dernierJour,
                                            const TPresenceSociete& presence)
{
    const auto& bulletins = paie.bulletins();
    const auto worked =
        std::ranges::find_if(bulletins | std::views::reverse, [=](const BulletinDeDocument& each) {
            return each.HA_DebutPaiement <= dernierJour;
        });
    if (worked != bulletins.rend())
        return &*worked;
    const bool isHis =
        !bulletins.empty() &&
        (presence.DateDepart == 0 || bulletins.front().HA_DebutPaiement <= presence.DateDepart);
    return isHis ? &bulletins.front() : nullptr;
}

// A departure that was learnt late: payslips after it take back what he was paid for the days that
// followed, or pay what the end of his contract gives.
std::vector<BulletinDeDocument> payslipsThatSettleIt(const PaieDesDocuments& paie, DayNumber depart,
                                                     DayNumber cameBackOn)
{
    std::vector<BulletinDeDocument> later;
    if (depart == 0)
        return later;
    for (const BulletinDeDocument& each :
         paie.entre(addDays(DonneFinDeMois(depart), 1), DernierJour)) {
        const bool ends = std::ranges::any_of(dernierMois, [&](const ZoneDuDernierMois& zone) {
            return zone.element >= preavis && sommeDe(zone, paie, {each}) != 0;
        });
        const bool isOfNextStay = cameBackOn != 0 && each.HA_FinPaiement >= cameBackOn;
        if (!isOfNextStay && (ends || takesHoursBack(paie, each)))
            later.push_back(each);
    }
    return later;
}

// The preparation of the annual declaration counts the staff of the last year. Until then, and for
// an earlier one, those who were there.
int staffOn31December(DayNumber day)
{
    const int year = DateDepuisJour(day).annee;
    const int counted = parametresSociete().PS_Effectif3112;
    if (counted != 0 && year >= parametresPaie().PP_AnneeEnCours)
        return counted;
    const DayNumber end = JourDepuisDate(31, 12, year - 1);
    int staff = 0;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const auto presence = sejourDu(fiche, end).FP_Societe_;
        staff += presence.DateDEmbauche != 0 && presence.DateDEmbauche <= end &&
                 (presence.DateDepart == 0 || presence.DateDepart >= end);
    }
    return staff;
}

// One that isn't worked starts when he has left.
void putNotice(ZonesChomage& zones, const F_RENSSAL& fiche)
{
    const DayNumber fin = fiche.FP_DateFinTypeDePreavis;
    Day debut = fiche.FP_DateDebutTypeDePreavis;
    const auto type = Preavis(fiche.FP_TypeReaEtPaiementPreavis);
    const DayNumber lendemain = addDays(fiche.FP_Societe_.DateDepart, 1);
    if (type != Preavis::Effectue && debut == 0 && fin != 0 && !isBefore(fin, lendemain))
        debut = lendemain;
    if (type == Preavis::Effectue)
        zones.Preavis_ = {debut, fin};
    else if (type == Preavis::NonEffectuePaye)
        zones.Preavis_NonEffecPaye_ = {debut, fin};
    else if (type == Preavis::NonEffectueNonPaye)
        zones.Preavis_NonEffecNPaye_ = {debut, fin};
}

} // namespace

std::span<const IndemniteDeRupture> indemnitesDeRupture()
{
    return indemnites;
}

F_RENSSAL AttestationChomage::sejour() const
{
    return sejourDu(dossier.fiche(), image.FA_.DernierJour);
}

void AttestationChomage::propose()
{
    proposeFor(sejourQuitte(dossier.fiche()));
}

void AttestationChomage::proposeFor(const F_RENSSAL& fiche)
{
    const Day& depart = fiche.FP_Societe_.DateDepart;
    Day& dernierJour = image.FA_.DernierJour;
    dernierJour = fiche.FP_Societe_.DernierJTravEtPaye;
    if (dernierJour == 0 || dernierJour == depart)
        dernierJour = dernierJourTravaille(dossier, depart);
    if (dernierJour == 0)
        dernierJour = fiche.FP_Salaire_.FinPeriodePaie;
    if (dernierJour == 0)
        dernierJour = DonneDateDeTravail();
}

DayNumber AttestationChomage::jusquAu() const
{
    const DayNumber dernierJour = image.FA_.DernierJour;
    return std::max(dernierJour,
                    sejourDu(dossier.fiche(), dernierJour).FP_Societe_.DateDepart.get());
}

void AttestationChomage::followFiche()
{
    const F_RENSSAL sien = sejour();
    if (sien.FP_Societe_.DateDepart != 0)
        proposeFor(sien);
}

void AttestationChomage::commence()
{
    const Day dernierJour = image.FA_.DernierJour;
    image = {};
    setDate(DonneDateDeTravail());
    SocieteCourante->DonnePAI().Charge();
    const F_PAI& pai = parametresPaie();
    const F_PSC& societe = parametresSociete();
    ZonesChomage& zones = image.FA_;
    zones.DernierJour = dernierJour;
    const F_RENSSAL fiche = sejour();
    signe(zones, *this);
    zones.CodeContact = societe.PS_CodeContactResponsable;
    zones.NoOrdre = pai.PP_DerNoOrdreAssedic + 1;
    zones.Effectif3112 = staffOn31December(dernierJour);
    zones.FormeJuridique = societe.PS_FormeJuridique;
    for (std::size_t line = 0; line < zones.Primes_.size(); ++line)
        zones.Primes_[line].Nature = pai.PP_EA_ASSEDIC_PrimesIndem[line];
    zones.DateNotification = fiche.FP_DateNotificationRupture;
    putNotice(zones, fiche);
    zones.AlsaceMoselle = fiche.FP_AlsaceMoselle;
    zones.StatutCadre = fiche.FP_DAS_.CategProfessionnelle < premierNonCadre;
    zones.EmploiExerce = fiche.FP_Affectation_.EmploiOccupe;
    if (fiche.FP_CategorielConvention < std::size(qualificationParStatut))
        zones.QualiteEmploi = qualificationDe(fiche);
}

std::vector<SommeDite> AttestationChomage::sommes() const
{
    const ZonesChomage& zones = image.FA_;
    std::vector<SommeDite> dites;
    for (const auto& line : zones.Sal_12mois_) {
        if (line.PeriodeDebut != 0)
            dites.push_back({moisEnLettres(dayOf(line)), line.SalaireBrut});
    }
    dites.push_back({programText(u"DOCSDM"), zones.SalairesBruts});
    dites.push_back({programText(u"DOCSPR"), zones.Indem_Preavis});
    dites.push_back({programText(u"DOCSCP"), zones.Indem_CongesPayes});
    double autres = zones.Total_IndemRupture;
    for (int rank = 0; const IndemniteDeRupture& each : indemnites) {
        dites.push_back({libelleDeLIndemnite(++rank), zones.*each.zone});
        autres -= zones.*each.zone;
    }
    dites.push_back({programText(u"DOCSIR"), autres});
    for (const auto& line : zones.Primes_)
        dites.push_back({line.Nature.text().trimmed(), line.Montant});
    return dites;
}

void AttestationChomage::clearAmounts()
{
    ZonesChomage& zones = image.FA_;
    const QString currency = parametresPaie().PP_MonnaieTenuePaie.Code;
    zones.Sal_12mois_ = {};
    zones.DernierMois_ = {};
    zones.Nb_JoursOuvrables = 0;
    for (const ZoneDuDernierMois& each : dernierMois)
        zones.*each.zone = 0;
    for (auto& line : zones.Primes_)
        line = {line.Nature};
    zones.TabPeriodesDevise.fill(currency);
    zones.PrimesInfosDevise.fill(currency);
}

void AttestationChomage::compute(bool nouveau)
{
    const ZonesChomage avant = image.FA_;
    forgetGardes();
    if (nouveau)
        commence();
    clearAmounts();
    ZonesChomage& zones = image.FA_;
    const DayNumber dernierJour = zones.DernierJour;
    const auto presence = sejourDu(dossier.fiche(), dernierJour).FP_Societe_;
    const DayNumber previousEnd = DonneFinMoisPrecedent(dernierJour, 1);
    const bool wholeMonth = dernierJour == DonneFinDeMois(dernierJour);
    const DayNumber start =
        std::max(DonneDebutDeMois(addDays(previousEnd, -360)), presence.DateDEmbauche.get());
    const PaieDesDocuments paie(dossier, start);

    DayNumber end = wholeMonth ? dernierJour : previousEnd;
    if (presence.DateDepart != 0)
        end = std::min(end, DonneFinDeMois(presence.DateDepart));
    sumTwelveMonths(paie, presence, end);
    const DayNumber paid = connuSansTrouDepuis(zones.Sal_12mois_, 0);
    if (!nouveau)
        keepMonths(avant, paie, {presence.DateDEmbauche, presence.DateDepart}, end);
    sansHeuresJusquAu_ = lastWithoutHours(paie, end);
    const DayNumber known = connuSansTrouDepuis(zones.Sal_12mois_, paid);
    const DayNumber wanted =
        std::max(AjouteMois(DonneDebutDeMois(end), 1 - int(zones.Sal_12mois_.size())),
                 presence.DateDEmbauche.get());
    if (known != 0)
        incompletAvant_ = known > DonneFinDeMois(wanted) ? known : DayNumber(0);
    else if (presence.DateDEmbauche <= previousEnd && !paie.bulletins().empty())
        incompletAvant_ = paie.bulletins().front().HA_DebutPaiement; // none of them is known
    else
        incompletAvant_ = 0;

    const std::vector<BulletinDeDocument> lastMonth = payslipsOfLastMonth(paie, dernierJour);
    const DayNumber retour =
        presence.DateDepart != 0 ? retourApres(presence.DateDepart) : DayNumber(0);
    const std::vector<BulletinDeDocument> settled =
        payslipsThatSettleIt(paie, presence.DateDepart, retour);
    sumLastMonth(paie, presence, lastMonth, settled);
    if (!nouveau && lastMonth.empty())
        keepLastMonth(avant);
    if (nouveau) {
        if (const BulletinDeDocument* his = bulletinDuContrat(paie, dernierJour, presence)) {
            proposeHours(paie.cumul(Cumul::HoraireContrat, *his));
            proposeFunds(*his);
        }
    }
    std::vector<BulletinDeDocument> untilHeLeft =
        payslipsUntilHeLeft(paie, lastMonth, dernierJour, presence.DateDepart);
    std::ranges::copy(settled, std::back_inserter(untilHeLeft));
    sumEndOfContract(paie, untilHeLeft);
    if (!nouveau)
        keepIndemnities(avant, paie, !untilHeLeft.empty());
    totalIndemnities();
    const auto lastOf = [=](const std::vector<BulletinDeDocument>& payslips) {
        return payslips.empty() ? previousEnd : payslips.back().HA_Date.get();
    };
    const DayNumber lastCounted = lastOf(untilHeLeft);
    sumBonuses(paie, presence, lastCounted);
    if (!nouveau)
        keepBonuses(avant, paie, start);
    // What he was paid while he was ill is no pay of his work.
    const DayNumber lastMonthEnd = DonneFinDeMois(dernierJour);
    const bool wasIll =
        lastMonthEnd < DonneFinDeMois(presence.DateDepart) &&
        DonneFinDeMois(dernierJourTravaille(dossier, presence.DateDepart)) <= lastMonthEnd;
    payeEnsuite_ = leftOut(paie, wasIll ? lastCounted : lastOf(lastMonth), lastCounted, retour);
    // A whole month is the last of the twelve.
    if (wholeMonth) {
        zones.DernierMois_ = {};
        zones.SalairesBruts = zones.MontantAssedic = 0;
    }
}

// From those of the contract, a month. The establishment's are the legal ones, to be corrected.
void AttestationChomage::proposeHours(double monthly)
{
    constexpr double weeks = 52, months = 12;
    image.FA_.Horaire_Interesse = ArrondiDecimales(2, monthly * months / weeks);
    image.FA_.Horaire_Etab = monthly == 0 ? 0 : Loi::heuresParSemaine;
    motiveHoraire();
}

// Those that his contributions go to.
void AttestationChomage::proposeFunds(const BulletinDeDocument& bulletin)
{
    ZonesChomage& zones = image.FA_;
    const auto items = openFile<F_RUB>();
    for (const LignePayee& line : bulletin.paye->lignes) {
        PrepareCleRubrique(*items, line.rubrique);
        if (!line.cotisation || !found(SCHERCHER(items, 2)))
            continue;
        const std::optional<F_KES> fund = readCaisse(items->RU_Caisse);
        if (!fund)
            continue;
        if (fund->KE_NatureOrganisme == NatureCaisse::Urssaf && zones.OrganismeRecouvrement == 0)
            zones.OrganismeRecouvrement = fund->KE_Code.get();
        else if (fund->KE_NatureOrganisme == NatureCaisse::Retraite && zones.ARRCO == 0)
            zones.ARRCO = fund->KE_Code.get();
    }
}

void AttestationChomage::motiveHoraire()
{
    enum Motif : Byte { TempsPartiel = 0, Autre = 2 }; // of choice list 174
    ZonesChomage& zones = image.FA_;
    const QString overtime = programText(u"DOCHSU");
    const bool worksMore = zones.Horaire_Interesse > zones.Horaire_Etab ||
                           zones.HoraireAnnuelInteresse > zones.HoraireAnnuelEtablissement;
    if (worksMore && zones.MotifDifferenceB == TempsPartiel) {
        zones.MotifDifferenceB = Autre;
        zones.MotifDifferenceS = overtime;
    } else if (!worksMore && zones.MotifDifferenceS.text() == overtime) {
        zones.MotifDifferenceB = TempsPartiel;
        zones.MotifDifferenceS.clear();
    }
}

void AttestationChomage::sumTwelveMonths(const PaieDesDocuments& paie,
                                         const TPresenceSociete& presence, DayNumber fin)
{
    const F_PAI& pai = parametresPaie();
    ZonesChomage& zones = image.FA_;
    const int months = int(zones.Sal_12mois_.size());
    F_RENSSAL fiche = sejour();
    ContexteEvaluation contexte(dossier);
    contexte.fiche = &fiche;
    for (const BulletinDeDocument& bulletin : paie.entre(PremierJour, fin)) {
        const int rank = months - MoisEcart(bulletin.HA_Date, fin);
        const std::optional<double> brut = paie.brut(salaireBrut, bulletin);
        if (rank < 0 || !brut)
            continue;
        auto& line = zones.Sal_12mois_[rank];
        const Periode jours = joursDuContrat(bulletin, presence);
        // Another payslip of the month may have paid some of its days.
        const Periode nouveaux{std::max(jours.debut, addDays(line.PeriodeFin, 1)), jours.fin};
        if (line.PeriodeDebut == 0)
            line.PeriodeDebut = jours.debut;
        line.PeriodeFin = jours.fin;
        line.DatePaie = bulletin.HA_DatePaiement;
        line.NbHeuresTrav += heuresDe(paie, pai.PP_EA_ASSEDIC_NbHeuresTrav, bulletin);
        if (pai.PP_EA_ASSEDIC_NbJours != 0)
            line.NbJours += std::max(
                0.0,
                joursTravailles(contexte, paie, pai.PP_EA_ASSEDIC_NbJours, bulletin, jours) +
                    joursEnPlus(contexte, nouveaux) -
                    feriesImpayes(contexte, jours, paie.cumul(Cumul::HeuresRemunerees, bulletin)));
        line.SalaireBrut += converted(bulletin, *brut);
        line.PrecompteASS += converted(bulletin, paie.somme(precompte, bulletin));
        zones.TabPeriodesDevise[rank] = currencyOf(bulletin);
    }
}

void AttestationChomage::sumLastMonth(const PaieDesDocuments& paie,
                                      const TPresenceSociete& presence,
                                      std::vector<BulletinDeDocument> bulletins,
                                      const std::vector<BulletinDeDocument>& settled)
{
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
    const bool isMonthOfDeparture =
        zones.DernierJour > DonneFinMoisPrecedent(presence.DateDepart, 1);
    std::ranges::copy_if(settled, std::back_inserter(bulletins), [&](const auto& each) {
        return isMonthOfDeparture && takesHoursBack(paie, each);
    });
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
    separateWhatTheLawDoesntGive();
}

void AttestationChomage::totalIndemnities()
{
    ZonesChomage& zones = image.FA_;
    double legal = 0;
    for (const IndemniteDeRupture& each : indemnites)
        legal += each.legale ? double(zones.*each.zone) : 0;
    zones.Total_Indem_LegalOblig = legal;
    // Some items are only counted in a part of it.
    zones.Total_IndemRupture = std::max(zones.Total_IndemRupture.get(), total(zones));
    zones.TOTAL_BMoinsC = zones.Total_IndemRupture - legal;
}

void AttestationChomage::separateWhatTheLawDoesntGive()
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
    const double above = zones.*zone - loi.montant;
    if (!loi.exacte || above <= aEuro)
        return;
    zones.*zone = loi.montant;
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
    for (int rank = 0; const IndemniteDeRupture& each : indemnites)
        keep(each.zone, libelleDeLIndemnite(++rank));
    // Somebody may have divided what payslips pay in one amount.
    if (total(zones) != total(avant))
        return;
    for (const IndemniteDeRupture& each : indemnites)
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

// Whoever came back since has another certificate for that stay.
PayeEnsuite AttestationChomage::leftOut(const PaieDesDocuments& paie, DayNumber salaires,
                                        DayNumber indemnites, DayNumber retour) const
{
    PayeEnsuite ensuite;
    for (const BulletinDeDocument& bulletin : paie.entre(addDays(salaires, 1), DernierJour)) {
        // What the end of his contract gives is counted up to `indemnites`, and so is what a
        // departure that was learnt late takes back.
        const bool isCounted = bulletin.HA_Date <= indemnites;
        const double brut = isCounted ? paie.brut(salaireBrut, bulletin).value_or(0)
                                      : paie.cumul(Cumul::Brut, bulletin);
        const bool pays =
            isCounted
                ? !takesHoursBack(paie, bulletin) && paie.brut(salaireBrut, bulletin) != 0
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

void AttestationChomage::corrigeIndemnite(const ValueRef& zone, double montant)
{
    ZonesChomage& zones = image.FA_;
    double total = zones.Total_IndemRupture, legal = zones.Total_Indem_LegalOblig;
    if (zone == ValueRef(zones.Total_IndemRupture))
        total = montant;
    else if (zone == ValueRef(zones.Total_Indem_LegalOblig))
        legal = montant;
    for (const IndemniteDeRupture& each : indemnites) {
        if (zone != ValueRef(zones.*each.zone))
            continue;
        // A total may hold more than its parts, but never less.
        const double difference = montant - zones.*each.zone;
        const auto atLeastItsParts = [&](double sum, bool legalOnly) {
            double parts = difference;
            for (const IndemniteDeRupture& part : indemnites)
                parts += part.legale || !legalOnly ? double(zones.*part.zone) : 0;
            return std::max(sum + difference, parts);
        };
        zones.Total_IndemRupture = total = atLeastItsParts(total, false);
        if (each.legale)
            zones.Total_Indem_LegalOblig = legal = atLeastItsParts(legal, true);
    }
    zones.TOTAL_BMoinsC = total - legal;
}

// The bonuses stay: the rank of a line tells which items it adds up.
void AttestationChomage::compacte()
{
    closeUp(image.FA_.Sal_12mois_, [](const auto& line) { return line.PeriodeDebut == 0; });
}

int AttestationChomage::numeroSuivant() const
{
    SocieteCourante->DonnePAI().Charge();
    const int last = parametresPaie().PP_DerNoOrdreAssedic;
    return last >= image.FA_.NoOrdre && image.FA_.NoOrdre != numeroPris_ ? last + 1 : 0;
}

bool AttestationChomage::load()
{
    if (!DocumentConserve::load())
        return false;
    numeroPris_ = image.FA_.NoOrdre;
    return true;
}

bool AttestationChomage::save()
{
    const int before = numeroPris_;
    Transaction transaction;
    if (DocumentConserve::save() && noteSortie() && transaction.commit())
        return true;
    transaction.rollback();
    SocieteCourante->DonnePAI().Charge();
    numeroPris_ = before;
    return false;
}

bool AttestationChomage::noteSortie()
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    const int before = pai->PP_DerNoOrdreAssedic;
    if (before < image.FA_.NoOrdre) {
        pai->PP_DerNoOrdreAssedic = image.FA_.NoOrdre;
        if (!pai.Sauve()) {
            pai->PP_DerNoOrdreAssedic = before;
            return false;
        }
    }
    numeroPris_ = image.FA_.NoOrdre;
    return true;
}

} // namespace ravo

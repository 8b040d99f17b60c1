#include "core/payroll/documents/unemployment_certificate.h"

#include "core/database/transaction.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/documents/departure_payslips.h"
#include "core/payroll/documents/unemployment_zones.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/runtime/amounts.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"

namespace ravo {

using namespace Chomage;

namespace {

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

constexpr Byte premierNonCadre = 2;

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

bool AttestationChomage::estDuDernierSejour() const
{
    return sejour().FP_Societe_.DateDepart == sejourQuitte(dossier.fiche()).FP_Societe_.DateDepart;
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
    SocieteCourante->DonnePAI().Charge();
    const F_PAI& pai = parametresPaie();
    const F_PSC& societe = parametresSociete();
    ZonesChomage& zones = image.FA_;
    zones.DernierJour = dernierJour;
    const F_RENSSAL fiche = sejour();
    setDate(jourDeRemise(fiche.FP_Societe_.DateDepart));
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

// The months before the last one, and that one too when it is whole.
void AttestationChomage::computeMonths(const PaieDesDocuments& paie,
                                       const TPresenceSociete& presence,
                                       const BulletinsDuDepart& siens, const Zones* avant)
{
    const auto& months = image.FA_.Sal_12mois_;
    const DayNumber dernierJour = image.FA_.DernierJour;
    const DayNumber previousEnd = DonneFinMoisPrecedent(dernierJour, 1);
    DayNumber end = dernierJour == DonneFinDeMois(dernierJour) ? dernierJour : previousEnd;
    if (presence.DateDepart != 0)
        end = std::min(end, DonneFinDeMois(presence.DateDepart));
    sumTwelveMonths(paie, presence, end);
    if (end == dernierJour && months.back().PeriodeDebut != 0)
        sumCorrections(paie, presence, siens);
    const DayNumber paid = connuSansTrouDepuis(months, 0);
    if (avant)
        keepMonths(*avant, paie, {presence.DateDEmbauche, presence.DateDepart}, end);
    sansHeuresJusquAu_ = lastWithoutHours(paie, end);
    const DayNumber known = connuSansTrouDepuis(months, paid);
    const DayNumber wanted = std::max(AjouteMois(DonneDebutDeMois(end), 1 - int(months.size())),
                                      presence.DateDEmbauche.get());
    if (known != 0)
        incompletAvant_ = known > DonneFinDeMois(wanted) ? known : DayNumber(0);
    else if (presence.DateDEmbauche <= previousEnd && !paie.bulletins().empty())
        incompletAvant_ = paie.bulletins().front().HA_DebutPaiement; // none of them is known
    else
        incompletAvant_ = 0;
    incompletAvant_ =
        std::max(incompletAvant_.get(),
                 oublieAvant(contratEntier(dossier.fiche(), sejour()), months, {wanted, end}));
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
    const F_RENSSAL fiche = contratEntier(dossier.fiche(), sejour());
    const auto& presence = fiche.FP_Societe_;
    const DayNumber previousEnd = DonneFinMoisPrecedent(dernierJour, 1);
    const DayNumber start =
        std::max(DonneDebutDeMois(addDays(previousEnd, -360)), presence.DateDEmbauche.get());
    const PaieDesDocuments paie(dossier, start, DateSansFin);
    const DayNumber retour =
        presence.DateDepart != 0 ? retourApres(presence.DateDepart) : DayNumber(0);
    const BulletinsDuDepart siens = bulletinsDuDepart(
        paie, dernierJour,
        {.debut = debutDuContrat(sejour()), .depart = presence.DateDepart, .retour = retour});
    computeMonths(paie, presence, siens, nouveau ? nullptr : &avant);
    sumLastMonth(paie, presence, siens);
    if (!nouveau && siens.dernierMois.empty())
        keepLastMonth(avant);
    if (nouveau) {
        if (const BulletinDeDocument* his = bulletinDuContrat(paie, dernierJour, presence)) {
            // A month in which they changed has their mean.
            ContexteEvaluation contexte(dossier);
            const double agreed = contratPaye(contexte, dernierJour).heures;
            proposeHours(agreed != 0 ? agreed : paie.cumul(Cumul::HoraireContrat, *his));
            proposeFunds(*his);
        }
    }
    sumEndOfContract(paie, siens.finDeContrat);
    if (!nouveau)
        keepIndemnities(avant, paie, !siens.finDeContrat.empty());
    totalIndemnities();
    const auto lastOf = [=](const std::vector<BulletinDeDocument>& payslips) {
        return payslips.empty() ? previousEnd : payslips.back().HA_Date.get();
    };
    const DayNumber lastCounted = lastOf(siens.finDeContrat);
    sumBonuses(paie, presence, lastCounted);
    if (!nouveau)
        keepBonuses(avant, paie, start);
    // What he was paid while he was ill is no pay of his work.
    const DayNumber lastMonthEnd = DonneFinDeMois(dernierJour);
    const bool wasIll =
        lastMonthEnd < DonneFinDeMois(presence.DateDepart) &&
        DonneFinDeMois(dernierJourTravaille(dossier, presence.DateDepart)) <= lastMonthEnd;
    payeEnsuite_ =
        leftOut(paie, wasIll ? lastCounted : lastOf(siens.dernierMois), lastCounted, retour);
    // A whole month is the last of the twelve.
    if (dernierJour == lastMonthEnd) {
        zones.DernierMois_ = {};
        zones.SalairesBruts = zones.MontantAssedic = 0;
    }
}

// From those of the contract, a month. The establishment's are the legal ones, unless it has fewer
// or his are a full time, to be corrected.
void AttestationChomage::proposeHours(double monthly)
{
    ContexteEvaluation contexte(dossier);
    const auto parSemaine = [](double heures) {
        constexpr double weeks = 52, months = 12;
        return ArrondiDecimales(2, heures * months / weeks);
    };
    image.FA_.Horaire_Interesse = parSemaine(monthly);
    image.FA_.Horaire_Etab = monthly == 0 ? 0 : parSemaine(heuresDuTempsPlein(contexte, monthly));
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
        if (alimenteLeCompteur(*items, compteurDeLaCotisation) && zones.CodeCaisseCongesPayes == 0)
            zones.CodeCaisseCongesPayes = fund->KE_Code.get();
    }
    if (sejour().FP_CodeCaisseDeCongesPayes != 0)
        zones.Motif_NonIndem_CongesPayes = programText(u"DOCCCP"); // 30 letters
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

void AttestationChomage::totalIndemnities()
{
    ZonesChomage& zones = image.FA_;
    double legal = 0;
    for (const IndemniteDeRupture& each : indemnites)
        legal += each.legale ? double(zones.*each.zone) : 0;
    zones.Total_Indem_LegalOblig = legal;
    // Some items are only counted in a part of it.
    zones.Total_IndemRupture = std::max(zones.Total_IndemRupture.get(), totalDesIndemnites(zones));
    zones.TOTAL_BMoinsC = zones.Total_IndemRupture - legal;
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

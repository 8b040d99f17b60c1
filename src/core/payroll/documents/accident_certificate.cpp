#include "core/datamodel/helpers/date_texts.h"
#include "core/payroll/documents/first_month_overtime.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/documents/salary_certificates.h"

#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int moisDeReference = 1;

using enum ZoneDeDocument::Cotisations;
using LigneDeReference = F_SALIV_F::T_AAT_::T_AAT_TabSalRef_;
using LigneDeRappel = F_SALIV_F::T_AAT_::T_AAT_TabRapSal_;
using LigneDAbsence = F_SALIV_F::T_AAT_::T_AAT_TabPerRefNAcc_;

// In as many letters, by whole words: "Sans solde", "Accident".
QString motifAbrege(const QString& motif, qsizetype place)
{
    if (motif.size() <= place)
        return motif;
    QStringList mots = motif.split(' ');
    if (mots.front() == "Congé")
        mots.removeFirst();
    const auto isLinkWord = [](const QString& mot) { return mot.size() <= 2; };
    while (mots.size() > 1 && (mots.join(' ').size() > place || isLinkWord(mots.back())))
        mots.removeLast();
    const QString court = mots.join(' ');
    return court.left(1).toUpper() + court.mid(1);
}

struct ZoneDeReference {
    Real LigneDeReference::*zone;
    ZoneDeDocument source;
};

constexpr ZoneDeDocument ofAccident(int element)
{
    return {.ensemble = Declaration::Divers2, .element = element};
}

constexpr ZoneDeDocument contributionOfAccident(int element)
{
    return {.ensemble = Declaration::Divers2,
            .element = element,
            .cotisations = Montant,
            .gains = false};
}

constexpr ZoneDeReference reference[] = {
    {&LigneDeReference::MtBrut, ofAccident(16)},
    {&LigneDeReference::AvPourb, ofAccident(17)},
    {&LigneDeReference::IndPrGrat, ofAccident(18)},
    {&LigneDeReference::FrSoumCot, ofAccident(19)},
    {&LigneDeReference::CotSal, contributionOfAccident(21)},
};
constexpr ZoneDeDocument backPay = ofAccident(20);
constexpr ZoneDeDocument backPayContributions = contributionOfAccident(22);

// The periodicity of what is paid late, and so how far back it may reach: the line is its rank.
constexpr int monthsBack[] = {3, 6, 12};

constexpr Byte sansSubrogation = 255;

DayNumber startOfMonthsBefore(DayNumber day, int months)
{
    return AjouteMois(DonneDebutDeMois(day), -months);
}

// What absences took from that payslip. Typed hours leave theirs out.
double salairePerdu(ContexteEvaluation& contexte, const PaieDesDocuments& paie,
                    const BulletinDeDocument& bulletin)
{
    constexpr ZoneDeDocument withoutAbsences{.element = 22}, leaveNotTaken{.element = 4};
    double paid = 0;
    for (const int element : {16, 17, 18})
        paid += paie.somme(ofAccident(element), bulletin);
    const double lost = paie.somme(withoutAbsences, bulletin) + paie.somme(congesPayes, bulletin) +
                        gainsPerdus(contexte, *bulletin.paye).total() -
                        paie.somme(leaveNotTaken, bulletin) - paid;
    const bool areTyped =
        paie.cumul(Cumul::SalaireMensuel, bulletin) == 0 &&
        paie.cumul(Cumul::HeuresPeriode, bulletin) != paie.cumul(Cumul::HoraireContrat, bulletin);
    return areTyped ? lost + paie.cumul(Cumul::HeuresAbsence, bulletin) *
                                 paie.cumul(Cumul::SalaireHoraire, bulletin)
                    : lost;
}

// Those that his employer didn't pay: leave that a fund pays is one.
std::vector<ArretConnu> absencesSansSalaire(DossierSalarie& dossier)
{
    std::vector<ArretConnu> absences = arretsEtCongesSansSolde(dossier);
    const ContexteEvaluation contexte(dossier);
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               {PremierJour, DernierJour})) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (nature && !isCancelled(e) && estPayeParLaCaisse(*contexte.donnees, *nature))
            absences.push_back(
                {{e.EV_PeriodeDebut, e.EV_PeriodeFin}, motifDeLArret(*contexte.donnees, e)});
    }
    std::ranges::sort(absences, {}, [](const ArretConnu& each) { return each.jours.debut; });
    return absences;
}

// On the first free line. False when there is none.
template <typename Lines, typename Line>
bool putBack(Lines& lines, const Line& typed, Day Line::*start)
{
    const auto free =
        std::ranges::find_if(lines, [=](const Line& line) { return line.*start == 0; });
    if (free == lines.end())
        return false;
    *free = typed;
    return true;
}

// The last day of the last calendar quarter that ended before that month.
DayNumber endOfQuarterBefore(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    return JourDepuisDate(0, date.mois - (date.mois - 1) % 3, date.annee);
}

} // namespace

F_RENSSAL AttestationAccident::sejour() const
{
    return ficheAuJour(dossier.fiche(), addDays(image.AAT_.AAT_DernierJourTravaille, 1));
}

void AttestationAccident::propose()
{
    auto& zones = image.AAT_;
    if (const std::optional<ArretConnu> arret =
            dernierArret(dossier, GenreDArret::AccidentDuTravail)) {
        const auto [dernierJour, reprise] = joursAutour(dossier, arret->jours);
        zones.AAT_DernierJourTravaille = dernierJour;
        zones.AAT_DateRepriseTravail = reprise;
        zones.AAT_DemandeSubrogation = avanceLesIndemnites(dossier, arret->jours);
        const ContexteEvaluation contexte(dossier);
        if (estUneMaladieProfessionnelle(*contexte.donnees, arret->motif))
            zones.AAT_TypeAttestation = MaladieProfessionnelle;
    } else {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        zones.AAT_DernierJourTravaille = month.debut;
        zones.AAT_DateRepriseTravail = month.fin;
    }
    if (estPayeSurUnAn(dossier, atteste())) {
        zones.AAT_TypePaie = Annuelle;
        return proposeReference();
    }
    zones.AAT_TypePaie = Mensuelle;
    zones.AAT_Fin = DonneFinMoisPrecedent(joursDArret(dossier, atteste()).debut, 1);
    zones.AAT_Debut = DonneDebutDeMois(zones.AAT_Fin);
    proposeReferenceOfAnArrival();
}

void AttestationAccident::corrige(const ArretAtteste& saisi)
{
    auto& zones = image.AAT_;
    const ArretAtteste corrige = suitLeDernierJour(dossier, atteste(), saisi);
    const Periode before = joursAvances(dossier, joursDArret(dossier, atteste()));
    suitLaReprise(zones.AAT_TravailNonRepris, pasEncoreRepris(zones.AAT_DateRepriseTravail, date()),
                  pasEncoreRepris(corrige.reprise, date()));
    zones.AAT_DernierJourTravaille = corrige.dernierJour;
    zones.AAT_DateRepriseTravail = corrige.reprise;
    const Periode after = joursAvances(dossier, joursDArret(dossier, corrige));
    if (zones.AAT_DemandeSubrogation)
        suitLArret(zones.AAT_SubrogationDu, zones.AAT_SubrogationAu, before, after);
    if (zones.AAT_MaintienSalaire)
        suitLArret(zones.AAT_MaintienDu, zones.AAT_MaintienAu, before, after);
}

void AttestationAccident::signeLe(DayNumber jour)
{
    auto& zones = image.AAT_;
    suitLaReprise(zones.AAT_TravailNonRepris, pasEncoreRepris(zones.AAT_DateRepriseTravail, date()),
                  pasEncoreRepris(zones.AAT_DateRepriseTravail, jour));
    setDate(jour);
}

double AttestationAccident::paie() const
{
    double total = 0;
    for (const LigneDeReference& line : image.AAT_.AAT_TabSalRef_)
        total += line.MtBrut;
    return total;
}

std::vector<SommeDite> AttestationAccident::sommes() const
{
    const auto& zones = image.AAT_;
    double primes = 0, rappels = 0, absences = 0;
    for (const LigneDeReference& line : zones.AAT_TabSalRef_)
        primes += line.IndPrGrat + line.AvPourb;
    for (const auto& line : zones.AAT_TabRapSal_)
        rappels += line.MtBrut;
    for (const auto& line : zones.AAT_TabPerRefNAcc_)
        absences += line.MtBrut;
    return {{programText(u"DOCSRF"), paie()},
            {programText(u"DOCSPM"), primes},
            {programText(u"DOCSRA"), rappels},
            {programText(u"DOCSAB"), absences}};
}

void AttestationAccident::proposeReference()
{
    auto& zones = image.AAT_;
    const DayNumber monthStart = DonneDebutDeMois(joursDArret(dossier, atteste()).debut);
    const auto set = [&](Periode periode) {
        zones.AAT_Debut = periode.debut;
        zones.AAT_Fin = periode.fin;
        proposeReferenceOfAnArrival();
    };
    const DayNumber previousEnd = addDays(monthStart, -1);
    switch (zones.AAT_TypePaie) {
    case Mensuelle:
        return set(periodeParPaies(1));
    case Bimensuelle:
        return set(periodeParPaies(2));
    case Hebdomadaire:
        return set(periodeParPaies(4));
    case Trimestrielle: {
        const DayNumber end = endOfQuarterBefore(monthStart);
        return set({startOfMonthsBefore(end, 2), end});
    }
    case AuMois:
        return set({DonneDebutDeMois(previousEnd), previousEnd});
    default:
        return set({DonneDebutDeMois(addDays(previousEnd, -350)), previousEnd});
    }
}

bool AttestationAccident::estDUneAnnee() const
{
    return image.AAT_.AAT_TypePaie == Annuelle && estPayeSurUnAn(dossier, atteste());
}

void AttestationAccident::proposeReferenceOfAnArrival()
{
    if (estDUneAnnee())
        return;
    if (const auto jours = premiersJours(dossier, atteste(), moisDeReference)) {
        image.AAT_.AAT_Debut = jours->debut;
        image.AAT_.AAT_Fin = jours->fin;
    }
}

// The days that his last payslips before the accident cover.
Periode AttestationAccident::periodeParPaies(int nombre) const
{
    const DayNumber debut = joursDArret(dossier, atteste()).debut;
    const DayNumber day = debut != 0 ? addDays(debut, -1) : DayNumber(0);
    const PaieDesDocuments paie(dossier,
                                sejourDu(ficheDuContrat(dossier), day).FP_Societe_.DateDEmbauche);
    const std::vector<BulletinDeDocument> before = paie.entre(PremierJour, day);
    if (before.empty())
        return {day, day};
    const std::size_t first = before.size() - std::min(before.size(), std::size_t(nombre));
    const DayNumber start = estUnTotal(before[first]) ? DonneDebutDeMois(before[first].HA_Date)
                                                      : before[first].HA_DebutPaiement.get();
    return {start, before.back().HA_Date};
}

void AttestationAccident::commence()
{
    const auto asked = image.AAT_;
    image = {};
    setDate(DonneDateDeTravail());
    auto& zones = image.AAT_;
    zones.AAT_TypeAttestation = asked.AAT_TypeAttestation;
    zones.AAT_TypePaie = asked.AAT_TypePaie;
    zones.AAT_DernierJourTravaille = asked.AAT_DernierJourTravaille;
    zones.AAT_DateRepriseTravail = asked.AAT_DateRepriseTravail;
    zones.AAT_TravailNonRepris = pasEncoreRepris(asked.AAT_DateRepriseTravail, date());
    zones.AAT_Debut = asked.AAT_Debut;
    zones.AAT_Fin = asked.AAT_Fin;
    zones.AAT_DemandeSubrogation = asked.AAT_DemandeSubrogation;

    signe(zones, *this);
    zones.AAT_CodeContact = parametresSociete().PS_CodeContactResponsable;
    zones.AAT_DateAccident = dossier.fiche().FP_AccidentT_.Date;
    proposeSubrogation();
    const auto& service = dossier.etablissement().ET_MedecineTrav_;
    zones.AAT_MedecineTravailNom = service.nom;
    zones.AAT_MedecineTravailAdresse = service.adresse;
    zones.AAT_MedecineTravailCP = service.CodePostal;
    zones.AAT_MedecineTravailCommune = service.commune;
}

void AttestationAccident::proposeSubrogation()
{
    auto& zones = image.AAT_;
    const bool demandee = zones.AAT_DemandeSubrogation != 0;
    zones.AAT_SubroSalaireIntegral = demandee ? 0 : sansSubrogation;
    const Periode arret = joursDArret(dossier, atteste());
    const auto [debut, fin] = demandee ? joursAvances(dossier, arret) : Periode();
    zones.AAT_SubrogationDu = debut;
    zones.AAT_SubrogationAu = fin;
    // Only an employer who keeps his salary receives them (article R433-12 of the social security
    // code).
    if (demandee) {
        zones.AAT_MaintienSalaire = 1;
        zones.AAT_MaintienSalIntegral = !maintientEnPartie(dossier, arret);
        zones.AAT_MaintienDu = debut;
        zones.AAT_MaintienAu = fin;
    }
    const F_RIB banque = demandee ? dossier.banqueEmployeur().value_or(F_RIB()) : F_RIB();
    zones.AAT_CodeBanque = banque.RI_CFONB_.CodeBanque;
    zones.AAT_CodeGuichet = banque.RI_CFONB_.CodeGuichet;
    zones.AAT_NoCompte = banque.RI_CFONB_.NumeroCompte;
    zones.AAT_Cle = banque.RI_CFONB_.Cle;
    zones.AAT_LibelleCompte = banque.RI_LibelleCompte;
}

// It may have been made before his payslip kept the salary.
void AttestationAccident::suitLeMaintien()
{
    auto& zones = image.AAT_;
    if (zones.AAT_MaintienSalaire || zones.AAT_DemandeSubrogation ||
        !avanceLesIndemnites(dossier, joursDArret(dossier, atteste())))
        return;
    zones.AAT_DemandeSubrogation = 1;
    proposeSubrogation();
}

void AttestationAccident::compute(bool nouveau)
{
    const Zones avant = image.AAT_;
    forgetGardes();
    if (nouveau)
        commence();
    else
        suitLeMaintien();
    auto& zones = image.AAT_;
    const PaieDesDocuments paie(
        dossier,
        std::min(zones.AAT_Debut.get(),
                 startOfMonthsBefore(zones.AAT_DernierJourTravaille, monthsBack[2])),
        addDays(zones.AAT_Fin, 1));
    sumReference(paie);
    sumBackPay(paie);
    proposeAbsences(paie);
    if (!nouveau) {
        keepReference(avant.AAT_TabSalRef_[0], paie);
        keepBackPay(avant, paie);
        keepAbsences(avant);
    }
    compacte();
}

// The first line; the two others are the user's.
void AttestationAccident::sumReference(const PaieDesDocuments& paie)
{
    auto& zones = image.AAT_;
    auto& line = zones.AAT_TabSalRef_[0];
    line = {};
    const ZoneDeDocument& gross = reference[0].source;
    const auto grossOf = [&](const BulletinDeDocument& bulletin) {
        return brutDeReference(paie, gross, bulletin, zones.AAT_Debut);
    };
    incompletAvant_ = brutConnuDepuis(dossier, paie, gross, {zones.AAT_Debut, zones.AAT_Fin});
    std::vector<BulletinDeDocument> payslips = paie.entre(zones.AAT_Debut, zones.AAT_Fin);
    std::erase_if(payslips, [&](const auto& bulletin) { return !grossOf(bulletin); });
    for (const ZoneDeReference& each : reference)
        line.*each.zone = paie.somme(each.source, payslips);
    line.MtBrut = 0;
    for (const BulletinDeDocument& bulletin : payslips)
        line.MtBrut += *grossOf(bulletin);
    const auto premiers = premiersJours(dossier, atteste(), moisDeReference);
    if (payslips.empty() && premiers && zones.AAT_Fin >= premiers->debut) {
        ContexteEvaluation contexte(dossier);
        const BulletinPaye bulletin = bulletinDArrivee(dossier, paie, premiers->debut);
        const AutresGains autres = gainsDuMois(contexte, bulletin, premiers->debut);
        line.MtBrut = salaireDUnMois(dossier, premiers->debut) +
                      heuresEnPlusDuMois(dossier, bulletin, premiers->debut);
        line.AvPourb = autres.avantages;
        line.IndPrGrat = autres.primes;
        incompletAvant_ = 0;
    }
    line.FrDedSup = dossier.fiche().FP_Fiscales_.DeductionSupp_.Taux;
    if (line == LigneDeReference())
        return;
    line.PeriodeDu = zones.AAT_Debut;
    line.PeriodeAu = zones.AAT_Fin;
    line.DtEchPaie = payslips.empty() ? Day() : payslips.back().HA_DatePaiement;
}

void AttestationAccident::sumBackPay(const PaieDesDocuments& paie)
{
    auto& zones = image.AAT_;
    const DayNumber embauche =
        sejourDu(ficheDuContrat(dossier), addDays(zones.AAT_DernierJourTravaille, 1))
            .FP_Societe_.DateDEmbauche;
    for (int rank = 0; rank < int(std::size(monthsBack)); ++rank) {
        auto& line = zones.AAT_TabRapSal_[rank];
        line = {};
        const DayNumber start =
            startOfMonthsBefore(zones.AAT_DernierJourTravaille, monthsBack[rank]);
        for (const BulletinDeDocument& bulletin :
             paie.entre(std::max(start, embauche), zones.AAT_Fin)) {
            const double gross = paie.rappels(backPay, rank + 1, bulletin);
            const double contributions = paie.rappels(backPayContributions, rank + 1, bulletin);
            if (gross == 0 && contributions == 0)
                continue;
            line.MtBrut += gross;
            line.CotSal += contributions;
            line.DateVers = bulletin.HA_DatePaiement;
            line.PerVersDu = start;
            line.PerVersAu = DonneFinMoisPrecedent(zones.AAT_DernierJourTravaille, 1);
        }
    }
}

// Who was away in the reference period has the allowances of the pay that he would have had
// (article R433-6 of the social security code).
void AttestationAccident::proposeAbsences(const PaieDesDocuments& paie)
{
    auto& zones = image.AAT_;
    auto& lines = zones.AAT_TabPerRefNAcc_;
    lines = {};
    std::size_t first = 0;
    const DayNumber embauche =
        sejourDu(ficheDuContrat(dossier), addDays(zones.AAT_DernierJourTravaille, 1))
            .FP_Societe_.DateDEmbauche;
    const bool arrives = embauche >= zones.AAT_Debut && embauche <= zones.AAT_Fin;
    const auto avant =
        arrives && !estDUneAnnee() && !premiersJours(dossier, atteste(), moisDeReference)
            ? avantSonEmbauche(dossier, paie, embauche)
            : std::nullopt;
    if (avant) {
        lines[first++] = {.PerDu = avant->jours.debut,
                          .PerAu = avant->jours.fin,
                          .Motif = programText(u"DOCAVE"),
                          .MtBrut = avant->salaire};
    }
    double lost = 0;
    ContexteEvaluation contexte(dossier);
    for (const BulletinDeDocument& bulletin : paie.entre(zones.AAT_Debut, zones.AAT_Fin))
        lost += salairePerdu(contexte, paie, bulletin);
    std::vector<ArretConnu> absences = absencesSansSalaire(dossier);
    for (ArretConnu& absence : absences) {
        auto& [debut, fin] = absence.jours;
        debut = std::max(debut, zones.AAT_Debut.get());
        fin = fin == 0 ? zones.AAT_Fin.get() : std::min(fin, zones.AAT_Fin.get());
    }
    std::erase_if(absences, [](const ArretConnu& a) { return a.jours.debut > a.jours.fin; });
    if (absences.empty() || ArrondiDecimales(2, lost) <= 0)
        return;

    const auto hoursOf = [&](const ArretConnu& absence) {
        return HeuresPrevues(contexte, absence.jours)
            .somme(absence.jours, HeuresPrevues::CommeLesAutresJours);
    };
    double all = 0;
    for (const ArretConnu& absence : absences)
        all += hoursOf(absence);
    for (std::size_t rank = 0; rank < absences.size(); ++rank) {
        const ArretConnu& absence = absences[rank];
        // The last one has all that follow.
        auto& line = lines[std::min(first + rank, lines.size() - 1)];
        if (line.PerDu == 0)
            line.PerDu = absence.jours.debut;
        line.PerAu = absence.jours.fin;
        if (const F_TAB* motif =
                contexte.donnees->entreeDeTable(TypeTable::MotifAbsence, absence.motif))
            line.Motif = motifAbrege(motif->TA_Intitule, line.Motif.capacity);
        else if (absence.motif.isBlank())
            line.Motif = programText(u"DOCCPC");
        line.MtBrut = ArrondiDecimales(
            2, line.MtBrut + (all == 0 ? lost / absences.size() : lost * hoursOf(absence) / all));
    }
}

void AttestationAccident::keepReference(const LigneDeReference& typed, const PaieDesDocuments& paie)
{
    auto& line = image.AAT_.AAT_TabSalRef_[0];
    if (typed.PeriodeDu == 0)
        return;
    if (line.PeriodeDu != 0) {
        for (const ZoneDeReference& each : reference) {
            if (!paie.donne(each.source))
                line.*each.zone = typed.*each.zone;
        }
        // It has the months that no payslip tells of.
        if (incompletAvant_ == 0 || typed.MtBrut <= line.MtBrut)
            return;
        line = typed;
        incompletAvant_ = 0;
        garde(programText(u"DOCSRF"), line.MtBrut);
    } else if (!dossier.attendUnBulletin(jusquAu())) {
        line = typed;
        incompletAvant_ = 0;
        garde(programText(u"DOCSRF"), line.MtBrut);
    }
}

void AttestationAccident::keepBackPay(const Zones& avant, const PaieDesDocuments& paie)
{
    for (const auto& typed : avant.AAT_TabRapSal_) {
        const auto months =
            std::ranges::find(monthsBack, MoisEcart(typed.PerVersDu, typed.PerVersAu));
        const int periodicite = int(months - std::begin(monthsBack)) + 1;
        const bool isGiven = months != std::end(monthsBack) && paie.donne(backPay, periodicite);
        if (typed.PerVersDu != 0 && !isGiven &&
            putBack(image.AAT_.AAT_TabRapSal_, typed, &LigneDeRappel::PerVersDu))
            garde(programText(u"DOCSRA"), typed.MtBrut);
    }
}

// An absence that nobody entered is the user's; payslips say what the others took.
void AttestationAccident::keepAbsences(const Zones& avant)
{
    auto& zones = image.AAT_;
    const std::vector<ArretConnu> known = absencesSansSalaire(dossier);
    for (const auto& typed : avant.AAT_TabPerRefNAcc_) {
        if (typed.PerDu == 0 || typed.PerDu < zones.AAT_Debut || typed.PerDu > zones.AAT_Fin)
            continue;
        const auto given =
            std::ranges::find(zones.AAT_TabPerRefNAcc_, typed.PerDu, &LigneDAbsence::PerDu);
        if (given != zones.AAT_TabPerRefNAcc_.end())
            given->CotSal = typed.CotSal;
        else if (std::ranges::none_of(known,
                                      [&](const ArretConnu& each) {
                                          return std::max(each.jours.debut,
                                                          zones.AAT_Debut.get()) == typed.PerDu;
                                      }) &&
                 putBack(zones.AAT_TabPerRefNAcc_, typed, &LigneDAbsence::PerDu))
            garde(typed.Motif.text().trimmed(), typed.MtBrut);
    }
}

void AttestationAccident::compacte()
{
    auto& zones = image.AAT_;
    closeUp(zones.AAT_TabSalRef_, [](const auto& line) { return line.PeriodeDu == 0; });
    closeUp(zones.AAT_TabRapSal_, [](const auto& line) { return line.PerVersDu == 0; });
    closeUp(zones.AAT_TabPerRefNAcc_, [](const auto& line) { return line.PerDu == 0; });
}

} // namespace ravo

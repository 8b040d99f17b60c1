#include "core/datamodel/helpers/date_texts.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/documents/first_month_overtime.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/documents/salary_certificates.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int moisDeReference = 3;

using enum ZoneDeDocument::Cotisations;

constexpr ZoneDeDocument casGeneral{.element = 18, .cotisations = Montant};
constexpr ZoneDeDocument casParticulier{.element = 19, .cotisations = Montant};
constexpr ZoneDeDocument soumis{.element = 20, .cotisations = Base, .gains = false};
constexpr ZoneDeDocument horsSoumis{
    .ensemble = Declaration::Prevoyance, .element = 18, .cotisations = Montant, .gains = false};
constexpr ZoneDeDocument cotisations{.element = 21, .cotisations = Montant, .gains = false};
constexpr int elementBrutRetabli = 22;
// A thirteenth month and the like are no pay of that month's days, but are paid in it.
constexpr ZoneDeDocument primesDUnAn{.ensemble = Declaration::Divers2, .element = 20};

// The first day of the month of the day that many days before.
DayNumber monthBefore(DayNumber day, int days)
{
    return DonneDebutDeMois(addDays(day, -days));
}

// Two of the three forms, and of the three reasons, have a line for what they call restored pay.
bool isDetailed(int choice)
{
    return choice == 1 || choice == 2;
}

// By what the reason is in the annual declaration: a company may have codes of its own.
Byte motifCertifie(const ShortString<10>& motif)
{
    const auto motifs = openFile<F_TAB>();
    if (!TABLE_ChercheCode(motifs, TypeTable::MotifAbsence, motif))
        return AttestationMaladie::Maladie;
    const QString declare = motifs->TA_CodeDADSU.text().trimmed();
    return declare == "02"   ? AttestationMaladie::Maternite
           : declare == "03" ? AttestationMaladie::Paternite
                             : AttestationMaladie::Maladie;
}

// What the days that he was away would have earned. The salary of a month is whole on its own line;
// who is paid by the hour has only the hours that somebody typed there.
double salaireDesHeuresAbsentes(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin)
{
    const auto cumul = [&](int numero) { return paie.cumul(numero, bulletin); };
    if (paie.typeDeSalaire(bulletin) != TypeSalaire::Horaire || isRepris(bulletin) ||
        cumul(Cumul::HeuresPeriode) == cumul(Cumul::HoraireContrat))
        return 0;
    return ArrondiDecimales(2, cumul(Cumul::HeuresAbsence) * cumul(Cumul::SalaireHoraire));
}

// A bonus of a former stay, which came after it, is no pay of the months before this illness.
bool estEntreDeuxSejours(const F_RENSSAL& fiche, const BulletinDeDocument& bulletin,
                         DayNumber embauche)
{
    const DayNumber depart = sejourDu(fiche, bulletin.HA_FinPaiement).FP_Societe_.DateDepart;
    return depart != 0 && depart < bulletin.HA_DebutPaiement && bulletin.HA_FinPaiement < embauche;
}

// Another program gave no hours of that month, or the company names none for the certificate.
bool hasNoHours(const PaieDesDocuments& paie, DayNumber jour)
{
    return parametresPaie().PP_EA_MALADIE_NbHReelles == 0 ||
           std::ranges::any_of(
               paie.entre(DonneDebutDeMois(jour), DonneFinDeMois(jour)),
               [&](const BulletinDeDocument& bulletin) { return paie.sansHeures(bulletin); });
}

} // namespace

F_RENSSAL AttestationMaladie::sejour() const
{
    return ficheAuJour(dossier.fiche(), addDays(image.FM_.AM_DernierJour, 1));
}

void AttestationMaladie::propose()
{
    auto& zones = image.FM_;
    zones.AM_CerfaL = Courant;
    zones.AM_MotifArret = Maladie;
    zones.AM_DateNaissanceEnfant = 0;
    if (const std::optional<ArretConnu> arret = dernierArret(dossier, GenreDArret::Maladie)) {
        zones.AM_MotifArret = motifCertifie(arret->motif);
        const auto [dernierJour, reprise] = joursAutour(dossier, arret->jours);
        zones.AM_DernierJour = dernierJour;
        zones.AM_JourReprise = reprise;
    } else {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        zones.AM_DernierJour = month.debut;
        zones.AM_JourReprise = month.fin;
    }
    if (estPayeSurUnAn(dossier, atteste()))
        zones.AM_TypePaie = Annuelle;
    else if (zones.AM_TypePaie == Annuelle) // that of his former stay
        zones.AM_TypePaie = Mensuelle;
    proposePeriodes();
}

void AttestationMaladie::corrige(const ArretAtteste& saisi)
{
    auto& zones = image.FM_;
    const ArretAtteste corrige = suitLeDernierJour(dossier, atteste(), saisi);
    const Periode before = joursDArret(dossier, atteste());
    suitLaReprise(zones.AM_NonReprisCeJour, pasEncoreRepris(zones.AM_JourReprise, date()),
                  pasEncoreRepris(corrige.reprise, date()));
    zones.AM_DernierJour = corrige.dernierJour;
    zones.AM_JourReprise = corrige.reprise;
    const Periode after = joursDArret(dossier, corrige);
    if ((zones.AM_SalMaintenu != 0) == avanceLesIndemnites(dossier, before))
        zones.AM_SalMaintenu = avanceLesIndemnites(dossier, after);
    suitLArret(zones.AM_DebutSubrogation, zones.AM_FinSubrogation, joursAvances(dossier, before),
               joursAvances(dossier, after));
}

void AttestationMaladie::signeLe(DayNumber jour)
{
    auto& zones = image.FM_;
    suitLaReprise(zones.AM_NonReprisCeJour, pasEncoreRepris(zones.AM_JourReprise, date()),
                  pasEncoreRepris(zones.AM_JourReprise, jour));
    setDate(jour);
}

void AttestationMaladie::proposeReference()
{
    auto& zones = image.FM_;
    const bool surUnAn = zones.AM_TypePaie == Annuelle;
    zones.AM_Fin = DonneFinMoisPrecedent(joursDArret(dossier, atteste()).debut, 1);
    zones.AM_Debut = monthBefore(zones.AM_Fin, surUnAn ? 360 : 70);
    if (const auto jours =
            surUnAn ? std::nullopt : premiersJours(dossier, atteste(), moisDeReference)) {
        zones.AM_Debut = jours->debut;
        zones.AM_Fin = jours->fin;
    }
}

void AttestationMaladie::proposePeriodes()
{
    auto& zones = image.FM_;
    zones.AM_FinCasG = zones.AM_FinCasP =
        DonneFinMoisPrecedent(joursDArret(dossier, atteste()).debut, 1);
    zones.AM_DebutCasG = monthBefore(zones.AM_FinCasG, 160);
    zones.AM_DebutCasP = monthBefore(zones.AM_FinCasP, 360);
    proposeReference();
}

void AttestationMaladie::commence()
{
    const auto asked = image.FM_;
    image = {};
    setDate(DonneDateDeTravail());
    auto& zones = image.FM_;
    zones.AM_TypePaie = asked.AM_TypePaie;
    zones.AM_DernierJour = asked.AM_DernierJour;
    zones.AM_JourReprise = asked.AM_JourReprise;
    zones.AM_NonReprisCeJour = pasEncoreRepris(asked.AM_JourReprise, date());
    zones.AM_Debut = zones.AM_DebutCas = asked.AM_Debut;
    zones.AM_Fin = zones.AM_FinCas = asked.AM_Fin;
    zones.AM_DebutCasG = asked.AM_DebutCasG;
    zones.AM_FinCasG = asked.AM_FinCasG;
    zones.AM_DebutCasP = asked.AM_DebutCasP;
    zones.AM_FinCasP = asked.AM_FinCasP;
    zones.AM_CerfaL = asked.AM_CerfaL;
    zones.AM_MotifArret = asked.AM_MotifArret;
    zones.AM_DateNaissanceEnfant = asked.AM_DateNaissanceEnfant;

    signe(zones, *this);
    zones.AM_CodeContact = parametresSociete().PS_CodeContactResponsable;
    if (zones.AM_TypePaie == Annuelle)
        zones.AM_CasParticulier = zones.AM_Plus800H = 1;
    else
        zones.AM_CasGeneral = zones.AM_Plus200H = 1;
    zones.AM_SalMaintenu = avanceLesIndemnites(dossier, joursDArret(dossier, atteste()));
    proposeSubrogation();
}

void AttestationMaladie::proposeSubrogation()
{
    auto& zones = image.FM_;
    const auto [debut, fin] = joursAvances(dossier, joursDArret(dossier, atteste()));
    zones.AM_DebutSubrogation = debut;
    zones.AM_FinSubrogation = fin;
    if (const std::optional<F_RIB> banque = dossier.banqueEmployeur()) {
        zones.AM_CodeBanque = banque->RI_CFONB_.CodeBanque;
        zones.AM_CodeGuichet = banque->RI_CFONB_.CodeGuichet;
        zones.AM_NoCompte = banque->RI_CFONB_.NumeroCompte;
        zones.AM_Cle = banque->RI_CFONB_.Cle;
        zones.AM_LibelleCompte = banque->RI_LibelleCompte;
    }
}

// It may have been made before his payslip kept the salary.
void AttestationMaladie::suitLeMaintien()
{
    auto& zones = image.FM_;
    if (zones.AM_SalMaintenu || !avanceLesIndemnites(dossier, joursDArret(dossier, atteste())))
        return;
    zones.AM_SalMaintenu = 1;
    proposeSubrogation();
}

void AttestationMaladie::compute(bool nouveau)
{
    const Zones avant = image.FM_;
    forgetGardes();
    if (nouveau)
        commence();
    else
        suitLeMaintien();
    auto& zones = image.FM_;
    zones.AM_ = {};
    const PaieDesDocuments paie(
        dossier,
        std::min({zones.AM_Debut.get(), zones.AM_DebutCasG.get(), zones.AM_DebutCasP.get()}),
        addDays(zones.AM_Fin, 1));
    sumCases(avant, paie, nouveau);
    sumPayslips(paie);
    incompletAvant_ = estComptePourSesPremiersJours(paie)
                          ? DayNumber(0)
                          : brutConnuDepuis(dossier, paie, soumis, {zones.AM_Debut, zones.AM_Fin});
    if (nouveau)
        proposeDuree();
    else
        keepLines(avant, paie);
    incompletAvant_ =
        std::max(incompletAvant_.get(),
                 oublieAvant(ficheDuContrat(dossier), zones.AM_, {zones.AM_Debut, zones.AM_Fin}));
    sansHeuresJusquAu_ = 0;
    for (const BulletinDeDocument& bulletin : paie.entre(zones.AM_Debut, zones.AM_Fin)) {
        const int rank = rankOf({bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement});
        if (rank >= 0 && zones.AM_[rank].PeriodeDebut != 0 && zones.AM_[rank].NbHReelles == 0 &&
            paie.sansHeures(bulletin))
            sansHeuresJusquAu_ = bulletin.HA_FinPaiement;
    }
}

// The days of his first month are on no payslip yet.
bool AttestationMaladie::estComptePourSesPremiersJours(const PaieDesDocuments& paie)
{
    auto& zones = image.FM_;
    const auto jours = premiersJours(dossier, atteste(), moisDeReference);
    if (!jours || zones.AM_TypePaie != Mensuelle || zones.AM_Fin < jours->fin ||
        !paie.entre(zones.AM_Debut, zones.AM_Fin).empty())
        return false;
    const BulletinPaye bulletin = bulletinDArrivee(dossier, paie, jours->debut);
    SalaireDeJours gagne = salaireGagne(dossier, *jours);
    ajouteSesHeuresEnPlus(dossier, bulletin, joursDArret(dossier, atteste()), gagne);
    ContexteEvaluation contexte(dossier);
    auto& line = zones.AM_.back();
    line.PeriodeDebut = jours->debut;
    line.PeriodeFin = jours->fin;
    line.MontantSoumis =
        gagne.salaire + gainsDeCesJours(contexte, bulletin, *jours, jours->debut).total();
    line.NbHReelles = gagne.heures;
    line.NbHComplet = contratConvenu(contexte, jours->debut).heures;
    line.SalBrutRetabli = salaireDUnMois(dossier, jours->debut) +
                          gainsDuMois(contexte, bulletin, jours->debut).total() +
                          heuresEnPlusDuMois(dossier, bulletin, jours->debut);
    return true;
}

// What was typed for a period has the months that no payslip tells of.
void AttestationMaladie::sumCases(const Zones& avant, const PaieDesDocuments& paie, bool nouveau)
{
    auto& zones = image.FM_;
    const auto sum = [&](Real& montant, double typed, const ZoneDeDocument& source,
                         const Periode& periode, const char* nom) {
        montant = paie.somme(source, paie.entre(periode.debut, periode.fin));
        const bool isWhole =
            paie.donne(source) && brutConnuDepuis(dossier, paie, soumis, periode) == 0;
        if (nouveau || isWhole || typed <= montant)
            return;
        montant = typed;
        garde(programText(QString::fromLatin1(nom)), typed);
    };
    sum(zones.AM_MontantGeneral, avant.AM_MontantGeneral, casGeneral,
        {zones.AM_DebutCasG, zones.AM_FinCasG}, "DOCRGE");
    sum(zones.AM_MontantParticulier, avant.AM_MontantParticulier, casParticulier,
        {zones.AM_DebutCasP, zones.AM_FinCasP}, "DOCRPA");
}

bool AttestationMaladie::isPerPayslip() const
{
    const int type = image.FM_.AM_TypePaie;
    return type == ParBulletin || type == ParBulletinLong;
}

// Months have their own lines; payslips follow each other, up to the last line. -1 when none is
// left.
int AttestationMaladie::rankOf(const Periode& jours) const
{
    const auto& lines = image.FM_.AM_;
    if (!isPerPayslip()) {
        const int rank = int(lines.size()) - MoisEcart(jours.fin, image.FM_.AM_Fin);
        return rank < int(lines.size()) ? rank : -1;
    }
    const auto rankWhere = [&](auto matches) {
        return int(std::ranges::find_if(lines, matches) - lines.begin());
    };
    const int same = rankWhere([&](const auto& line) {
        return line.PeriodeDebut != 0 && line.PeriodeDebut <= jours.fin &&
               jours.debut <= line.PeriodeFin;
    });
    return same < int(lines.size())
               ? same
               : rankWhere([](const auto& line) { return line.PeriodeDebut != 0; }) - 1;
}

void AttestationMaladie::keepLines(const Zones& avant, const PaieDesDocuments& paie)
{
    auto& zones = image.FM_;
    const DayNumber paid = connuSansTrouDepuis(zones.AM_, 0);
    std::vector<bool> isTyped(zones.AM_.size());
    for (const auto& typed : avant.AM_ | std::views::reverse) {
        const DayNumber jour = typed.PeriodeFin != 0 ? typed.PeriodeFin : typed.PeriodeDebut;
        if (jour == 0 || jour < zones.AM_Debut || jour > zones.AM_Fin)
            continue;
        const int rank = rankOf({typed.PeriodeDebut != 0 ? typed.PeriodeDebut.get() : jour, jour});
        if (rank < 0)
            continue;
        auto& line = zones.AM_[rank];
        if (isTyped[rank]) { // a second pay of that month
            line.PeriodeDebut = std::min(line.PeriodeDebut.get(), typed.PeriodeDebut.get());
            line.MontantSoumis += typed.MontantSoumis;
            line.MontantCot += typed.MontantCot;
            line.NbHReelles += typed.NbHReelles;
            line.SalBrutRetabli += typed.SalBrutRetabli;
        } else if (line.PeriodeDebut != 0) {
            line.MotifAbsence = typed.MotifAbsence;
            if (line.NbHReelles == 0 && hasNoHours(paie, jour))
                line.NbHReelles = typed.NbHReelles;
            if (parametresPaie().PP_EA_MALADIE_NbHComplet == 0)
                line.NbHComplet = typed.NbHComplet;
        } else if (!dossier.attendUnBulletin(jour)) {
            line = typed;
            isTyped[rank] = true;
            gardeMois(jour);
        }
    }
    // Who comes by seasons has months without pay.
    const auto first =
        std::ranges::find_if(zones.AM_, [](const auto& line) { return line.PeriodeDebut != 0; });
    const bool isOfAYear = estPayeSurUnAn(dossier, atteste());
    const DayNumber known = isOfAYear && first != zones.AM_.end()
                                ? first->PeriodeDebut.get()
                                : connuSansTrouDepuis(zones.AM_, paid);
    if (incompletAvant_ == 0 || known == 0)
        return;
    const DayNumber attendue = paieAttendueDes(dossier, {zones.AM_Debut, zones.AM_Fin});
    incompletAvant_ = known > attendue ? known : DayNumber(0);
}

// Who works a few hours a week doesn't reach those of article R313-3 in three months. They are also
// counted in the last 90 days, so whoever was hired meanwhile may reach them. Nobody certifies
// those of a time before his hiring.
void AttestationMaladie::proposeDuree()
{
    auto& zones = image.FM_;
    if (zones.AM_TypePaie == Annuelle) {
        // The year is for whoever misses the hours of three months (article R313-7).
        const DayNumber troisMois = AjouteMois(DonneDebutDeMois(zones.AM_Fin), -2);
        double faites = 0, recentes = 0;
        for (const auto& line : zones.AM_) {
            faites += line.NbHReelles;
            recentes += line.PeriodeDebut >= troisMois ? line.NbHReelles.get() : 0;
        }
        if (recentes >= Loi::heuresDesIndemnites) {
            zones.AM_CasGeneral = zones.AM_Plus200H = 1;
            zones.AM_CasParticulier = zones.AM_Plus800H = 0;
            return;
        }
        if (faites > 0 && faites < Loi::heuresDesIndemnitesSurUnAn && incompletAvant_ == 0)
            zones.AM_Plus800H = 0;
        return;
    }
    const bool hasJustCome = premiersJours(dossier, atteste(), moisDeReference).has_value();
    double heures = 0;
    for (const auto& line : zones.AM_) {
        if (line.PeriodeDebut != 0 && line.NbHComplet == 0)
            return;
        heures += hasJustCome ? line.NbHReelles : line.NbHComplet;
    }
    const DayNumber embauche = sejourDu(dossier.fiche(), zones.AM_Fin).FP_Societe_.DateDEmbauche;
    const bool wasThere = embauche != 0 || dossier.fiche().FP_Societe_.DateDEmbauche == 0;
    const bool known = zones.AM_TypePaie == Mensuelle && incompletAvant_ == 0 &&
                       (heures > 0 || !wasThere) && embauche <= zones.AM_Debut;
    if (known && heures < Loi::heuresDesIndemnites)
        zones.AM_Plus200H = 0;
}

std::vector<SommeDite> AttestationMaladie::sommes() const
{
    std::vector<SommeDite> dites;
    for (const auto& line : image.FM_.AM_) {
        if (line.PeriodeFin != 0)
            dites.push_back({moisEnLettres(line.PeriodeFin), line.MontantSoumis});
    }
    return dites;
}

// The most recent payslip, or month, is on the last line.
void AttestationMaladie::sumPayslips(const PaieDesDocuments& paie)
{
    const F_PAI& pai = parametresPaie();
    auto& zones = image.FM_;
    const bool perPayslip = isPerPayslip();
    const bool detailed = isDetailed(zones.AM_CerfaL);
    const bool restored = detailed && isDetailed(zones.AM_MotifArret - 1);
    // Each payslip of a month has the same hours of a full month: those of his contract.
    const bool agreed = std::ranges::count(cumulsDuContrat, int(pai.PP_EA_MALADIE_NbHComplet)) != 0;
    const DayNumber embauche = sejour().FP_Societe_.DateDEmbauche;
    const auto avant = avantSonEmbauche(dossier, paie, embauche);
    std::vector<BulletinDeDocument> payslips = paie.entre(zones.AM_Debut, zones.AM_Fin);
    std::erase_if(payslips, [&](const BulletinDeDocument& each) {
        return estEntreDeuxSejours(dossier.fiche(), each, embauche);
    });
    ContexteEvaluation contexte(dossier);
    const int lines = int(zones.AM_.size());
    std::vector<bool> wasAbsent(lines);
    for (std::size_t rank = 0; rank < payslips.size(); ++rank) {
        const BulletinDeDocument& bulletin = payslips[rank];
        const int back =
            perPayslip ? int(payslips.size() - rank) : MoisEcart(bulletin.HA_Date, zones.AM_Fin);
        const std::optional<double> brut = brutDeReference(paie, soumis, bulletin, zones.AM_Debut);
        if (back > lines || !brut)
            continue;
        auto& line = zones.AM_[lines - back];
        if (line.PeriodeDebut == 0)
            line.PeriodeDebut = bulletin.HA_DebutPaiement;
        line.PeriodeFin = bulletin.HA_FinPaiement;
        line.NbHReelles += paie.heuresTravaillees(pai.PP_EA_MALADIE_NbHReelles, bulletin);
        const double complet = paie.cumul(pai.PP_EA_MALADIE_NbHComplet, bulletin);
        const double ofMonth = paie.heuresDuContrat(bulletin);
        if (agreed && ofMonth != paie.cumul(Cumul::HoraireContrat, bulletin)) {
            line.NbHComplet = ofMonth;
            wasAbsent[lines - back] = true;
        } else if (!wasAbsent[lines - back]) {
            line.NbHComplet =
                agreed ? std::max(line.NbHComplet.get(), complet) : line.NbHComplet.get() + complet;
        }
        line.MontantSoumis += *brut;
        if (restored)
            line.MontantSoumis -= paie.somme(horsSoumis, bulletin);
        if (!detailed)
            line.MontantCot += paie.somme(cotisations, bulletin);
        const ZoneDeDocument retabli{.element = elementBrutRetabli,
                                     .cotisations = restored ? Montant : Aucune};
        const double sansAbsence = paie.brut(retabli, bulletin).value_or(0) +
                                   paie.somme(congesPayes, bulletin) +
                                   (restored ? 0 : paie.somme(primesDUnAn, bulletin)) +
                                   salaireDesHeuresAbsentes(paie, bulletin) +
                                   gainsPerdus(contexte, *bulletin.paye).total();
        line.SalBrutRetabli += restored ? sansAbsence : std::max(sansAbsence, *brut);
        if (avant && bulletin.HA_DebutPaiement == addDays(avant->jours.fin, 1))
            line.SalBrutRetabli += avant->salaire;
    }
}

void AttestationMaladie::compacte()
{
    auto& zones = image.FM_;
    closeUp(zones.AM_, [](const auto& line) { return line.PeriodeDebut == 0; });
    if (zones.AM_SalMaintenu)
        return;
    // An employer who keeps no salary receives no allowances.
    zones.AM_DebutSubrogation = zones.AM_FinSubrogation = 0;
    zones.AM_CodeBanque = zones.AM_CodeGuichet = zones.AM_NoCompte = zones.AM_Cle = "";
    zones.AM_LibelleCompte = "";
}

} // namespace ravo

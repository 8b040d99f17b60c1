#include "core/payroll/calculation/legal_indemnity.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/payroll/calculation/absences_by_month.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/other_gains.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/yearly_arrears.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/seniority.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/bad_weather.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_part.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>
#include <map>

namespace ravo {

namespace {

// By the years that he has been there, in months of salary
double moisDIndemnite(double annees, bool isRetiring)
{
    using namespace Loi;
    if (!isRetiring)
        return std::min(annees, anneesAuPremierTaux) * moisParAnnee +
               std::max(0.0, annees - anneesAuPremierTaux) * moisParAnneeEnPlus;
    const auto etape = std::ranges::find_if(
        etapesDeRetraite, [=](const EtapeDeRetraite& e) { return annees >= e.annees; });
    return etape == std::end(etapesDeRetraite) ? 0 : etape->mois;
}

// Whole days of leave that nobody paid are no seniority (article L1234-11), but for half of those
// of a parental leave (article L1225-54). Short-time work is no leave.
int joursSansAnciennete(ContexteEvaluation& contexte, Periode periode)
{
    constexpr int nonPayee = 1; // of the sub-types of absences
    constexpr double wholeDays = 0.9;
    constexpr const char* parental = "PARENTAL";
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> conges =
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, periode);
    std::erase_if(conges, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        const Periode jours{e.EV_PeriodeDebut, e.EV_PeriodeFin};
        return !nature || nature->NE_TypeNombre != TypeNature::Absences ||
               nature->NE_SousType != nonPayee || estChomee(donnees, e) ||
               std::abs(valeurEvenement(e)) <
                   wholeDays * HeuresPrevues(contexte, jours)
                                   .somme(jours, HeuresPrevues::CommeLesAutresJours);
    });
    const std::size_t pris = joursDAbsence(contexte, conges, periode).size();
    std::erase_if(conges, [=](const F_GHRSAL& e) { return e.TA_Motif != parental; });
    return int(pris - joursDAbsence(contexte, conges, periode).size() / 2);
}

int moisEntiers(DayNumber debut, DayNumber fin)
{
    int mois = 0;
    while (!isBefore(fin, AjouteMois(debut, mois + 1)))
        ++mois;
    return mois;
}

// Whole months, to the end of a notice that is paid and not worked (article L1234-4), without the
// leave that nobody paid (article L1234-11). No more than his record counts up to his departure: he
// may have been away between two stays.
double anneesDePresence(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto& presence = fiche.FP_Societe_;
    const DayNumber debut = debutDeLAnciennete(fiche);
    if (debut == 0)
        return 0;
    const DayNumber fin = finDeSonContrat(fiche);
    const DayNumber comptee =
        addDays(fin, 1 - joursSansAnciennete(contexte, {debut, presence.DateDepart}));
    const int duPreavis =
        moisEntiers(debut, addDays(fin, 1)) - moisEntiers(debut, addDays(presence.DateDepart, 1));
    return std::min(moisEntiers(debut, comptee),
                    int(fiche.FP_Conges_.AncienneteSociete) + 1 + duPreavis) /
           12.0;
}

// The notice that his seniority would have given him: who is unfit after an accident has its pay.
int moisDePreavis(const F_RENSSAL& fiche)
{
    const auto& presence = fiche.FP_Societe_;
    const DayNumber debut = debutDeLAnciennete(fiche);
    if (!estInapteParAccident(fiche) || isFixedTerm(fiche) || presence.DateDepart == 0 ||
        debut == 0)
        return 0;
    const int anciennete = moisEntiers(debut, addDays(presence.DateDepart, 1));
    return int(std::ranges::count_if(Loi::moisPourUnMoisDePreavis,
                                     [=](int mois) { return anciennete >= mois; }));
}

// The last day that a notice pays without being worked.
DayNumber finDuPreavisPaye(const F_RENSSAL& fiche)
{
    const int mois = moisDePreavis(fiche);
    return mois == 0 ? finDeSonContrat(fiche)
                     : addDays(AjouteMois(addDays(fiche.FP_Societe_.DateDepart, 1), mois), -1);
}

bool partEnRetraite(const F_RENSSAL& fiche)
{
    return indemniteLegale(fiche) == Rubrique::DepartEnRetraite;
}

// The day that his departure was decided on: what is raised later doesn't count (article R1234-4).
// Who retires at his wish has the months before he leaves (article D1237-2).
DayNumber jourDeLaRupture(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart,
                    notifiee = fiche.FP_DateNotificationRupture;
    return notifiee != 0 && !partEnRetraite(fiche) ? std::min(notifiee, depart) : depart;
}

// The last month before it, or before the stoppage or the leave that he was then in.
DayNumber finDesMoisComptes(ContexteEvaluation& contexte)
{
    const DayNumber rupture = jourDeLaRupture(*contexte.fiche);
    const DayNumber travaille = dernierJourTravaille(contexte.fichiers, rupture);
    if (partEnRetraite(*contexte.fiche) && travaille == rupture &&
        rupture == DonneFinDeMois(rupture))
        return rupture;
    return DonneFinMoisPrecedent(
        travaille == rupture ? rupture : prochainJourTravaille(contexte, addDays(travaille, 1)), 1);
}

// Paid by the hour, he has that of the hours that he works on average. Once his last payslip is
// closed, it alone has his salary.
double salaireDUnMois(ContexteEvaluation& contexte, const HistoriqueDePaie& paie)
{
    const bool horaire = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const int cumul = horaire ? Cumul::SalaireHoraire : Cumul::SalaireMensuel;
    const double actuel = CALCCST_LitValeurCumul(contexte, cumul);
    const double salaire =
        horaire ? valueOrZero(contexte, "SAL_CONTRA") * partDeSonHoraire(contexte) : actuel;
    const DayNumber mois = DonneFinDeMois(jourDeLaRupture(*contexte.fiche));
    double alors = actuel;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const auto sien = bulletin.cumuls.find(cumul);
        if (!bulletin.ouvert && DonneFinDeMois(bulletin.affectation.HA_Date) == mois &&
            sien != bulletin.cumuls.end() && sien->second != 0)
            alors = sien->second;
    }
    if (!horaire)
        return alors;
    return actuel == 0 ? salaire : salaire * alors / actuel;
}

// The gross pay of each month that the payslips of these days pay: he may have come later, or
// several months of another program may have one payslip.
std::map<DayNumber, double> brutsParMois(const HistoriqueDePaie& paie, const Periode& jours)
{
    std::map<DayNumber, double> mois;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const F_HAFF& paye = bulletin.affectation;
        if (!contient(jours, paye.HA_Date))
            continue;
        const DayNumber debut = paye.HA_DebutPaiement != 0 ? paye.HA_DebutPaiement : paye.HA_Date;
        for (DayNumber fin = DonneFinDeMois(debut); fin <= DonneFinDeMois(paye.HA_Date);
             fin = DonneFinDeMois(addDays(fin, 1)))
            mois[fin];
        if (const auto brut = bulletin.cumuls.find(Cumul::Brut); brut != bulletin.cumuls.end())
            mois[DonneFinDeMois(paye.HA_Date)] += brut->second;
    }
    return mois;
}

// The month of his departure counts without what the departure itself brings, with what later
// payslips pay of his work.
void oteCeQuePaieLeDepart(ContexteEvaluation& contexte, HistoriqueDePaie& paie, double rappels)
{
    const DayNumber mois = DonneFinDeMois(contexte.fiche->FP_Societe_.DateDepart);
    const auto isSince = [=](const BulletinPaye& bulletin) {
        return DonneFinDeMois(bulletin.affectation.HA_Date) >= mois;
    };
    std::vector<BulletinPaye> siens;
    std::ranges::copy_if(paie.bulletins(), std::back_inserter(siens), [&](const auto& bulletin) {
        return isSince(bulletin) && !bulletin.ouvert;
    });
    // What is stored of the open one is that of the last calculation.
    if (DonneFinDeMois(contexte.finPeriode) >= mois) {
        siens.push_back(bulletinOuvert(contexte.fichiers, *contexte.salarie));
        for (const int cumul : {Cumul::Brut, Cumul::BrutConges})
            siens.back().cumuls[cumul] += rappels;
    }
    paie.keep(std::not_fn(isSince));
    for (BulletinPaye& bulletin : siens) {
        for (const LignePayee& ligne : bulletin.lignes) {
            const F_RUB* rubrique = contexte.donnees->rubrique(ligne.rubrique);
            if (!rubrique || ligne.cotisation || !estPayeeAuDepart(*rubrique))
                continue;
            for (const int cumul : {Cumul::Brut, Cumul::BrutConges})
                bulletin.cumuls[cumul] -=
                    sensDuCumul(*rubrique, cumul) * ligne.colonne(int(Element::MontantSalarial));
        }
        paie.add(std::move(bulletin));
    }
}

// Another program knew on which days the fund paid his leave. Its whole months tell how many hours
// it was.
double heuresManquantesAvantReprise(ContexteEvaluation& contexte, const HistoriqueDePaie& paie,
                                    const Periode& jours)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    if (fiche.FP_CodeCaisseDeCongesPayes == 0)
        return 0;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    double heures = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const DayNumber date = bulletin.affectation.HA_Date;
        const auto payees = bulletin.cumuls.find(Cumul::HeuresRemunerees);
        if (contient(jours, date) && date < premierMoisPaye() &&
            DonneDebutDeMois(date) >= fiche.FP_Societe_.DateDEmbauche &&
            payees != bulletin.cumuls.end() && payees->second > 0)
            heures += std::max(0.0, contrat - payees->second);
    }
    return heures;
}

// The salary that he had in each month, as far as it is known; another one was raised since.
double salaireAlors(const HistoriqueDePaie& paie, DayNumber mois, double salaire)
{
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const auto sien = bulletin.cumuls.find(Cumul::SalaireMensuel);
        if (DonneFinDeMois(bulletin.affectation.HA_Date) == mois && sien != bulletin.cumuls.end() &&
            sien->second > 0)
            salaire = std::min(salaire, sien->second);
    }
    return salaire;
}

// What those months lack of a salary, at the price of his hours by now. The leave that a fund pays
// is pay, and nobody chose that a site or a company stood still.
double salaireReconstitue(ContexteEvaluation& contexte, const HistoriqueDePaie& paie,
                          const Periode& jours)
{
    DonneesDePaie& donnees = *contexte.donnees;
    double heures = heuresManquantesAvantReprise(contexte, paie, jours);
    for (const F_GHRSAL& absence :
         evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours)) {
        if (!isCancelled(absence) && laisseLesFetes(donnees, absence))
            heures += absence.EV_Valeur;
    }
    return heures * CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
}

// Illness takes nothing from it: a month that withheld a stoppage counts what he would have earned,
// as the months before a stoppage do for who leaves in it (Cass. soc., 23 May 2017, 15-22.223).
void retablitLesArrets(ContexteEvaluation& contexte, HistoriqueDePaie& paie)
{
    constexpr int yearlyBonuses = 20; // of Declaration::Divers2
    const F_CUMSAL* heures = cumulNomme(contexte, "H_MALADIE");
    const auto valueOf = [](const BulletinPaye& bulletin, int cumul) {
        const auto sien = bulletin.cumuls.find(cumul);
        return sien == bulletin.cumuls.end() ? 0 : sien->second;
    };
    const auto isTouched = [&](const BulletinPaye& bulletin) {
        return heures && valueOf(bulletin, heures->VB_Numero) > 0;
    };
    std::vector<BulletinPaye> touches;
    std::ranges::copy_if(paie.bulletins(), std::back_inserter(touches), isTouched);
    if (touches.empty())
        return;
    paie.keep(std::not_fn(isTouched));
    for (BulletinPaye& bulletin : touches) {
        const LignePayee* absence = bulletin.ligne(Rubrique::AbsenceNonPayee);
        const double entier = sansSesAbsences(contexte, bulletin) -
                              (absence ? absence->colonne(int(Element::MontantSalarial)) : 0);
        double enPlus = 0;
        pourChaqueGain(contexte, bulletin, yearlyBonuses, [&](const LignePayee& ligne, int sens) {
            enPlus += sens * ligne.colonne(int(Element::MontantSalarial));
        });
        bulletin.cumuls[Cumul::Brut] = std::max(valueOf(bulletin, Cumul::Brut), entier + enPlus);
        bulletin.cumuls[Cumul::BrutConges] = std::max(valueOf(bulletin, Cumul::BrutConges), entier);
        paie.add(std::move(bulletin));
    }
}

Periode joursDesMois(const std::map<DayNumber, double>& bruts)
{
    return bruts.empty() ? Periode()
                         : Periode{DonneDebutDeMois(bruts.begin()->first), bruts.rbegin()->first};
}

// What that pay of these days would have been.
double aTempsPlein(ContexteEvaluation& contexte, double paye, Periode jours)
{
    return paye == 0 ? 0 : paye / partDuTempsPlein(contexte, jours);
}

// No absence has changed them, and either the whole year is known or nothing says that the months
// before had more than the salary.
bool sansDoute(const HistoriqueDePaie& paie, const std::map<DayNumber, double>& bruts,
               double salaire, double annees)
{
    constexpr double cent = 0.01;
    constexpr int months = 12, enough = 3;
    const int his = std::min(months, int(std::lround(annees * months)));
    const auto all = [&](const auto& test) {
        return std::ranges::all_of(bruts,
                                   [&](const auto& mois) { return test(mois.first, mois.second); });
    };
    return std::ssize(bruts) >= std::min(enough, his) && all([&](DayNumber mois, double brut) {
               return brut > salaireAlors(paie, mois, salaire) - cent;
           }) &&
           (std::ssize(bruts) >= his ||
            all([&](DayNumber, double brut) { return brut < salaire + cent; }));
}

// What absences took of these months, as far as they show it.
double salaireManquant(const HistoriqueDePaie& paie, const std::map<DayNumber, double>& bruts,
                       double salaire)
{
    double manque = 0;
    for (const auto& [mois, brut] : bruts)
        manque += std::max(0.0, salaireAlors(paie, mois, salaire) - brut);
    return manque;
}

// The meals in kind of a day of work, as his payslip counts them.
double repasParJour(ContexteEvaluation& contexte, const LigneBulletin& repas)
{
    const double jours = valueOrZero(contexte, "REP_DUS");
    return jours > 0 ? repas.valeur(Element::Nombre) / jours : valueOrZero(contexte, "REP_PAR_JR");
}

// What he had in kind and gives back when he leaves, until the end of his notice of so many months.
// A line that was typed to have more than its part of the last month says what he keeps.
double avantagesRendus(ContexteEvaluation& contexte, const Periode& preavis, double mois)
{
    constexpr double percent = 100;
    double rendus = 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (sensDuCumul(*rubrique, Cumul::AvantagesEnNature) == 0 || !ligne.estActive())
            continue;
        const double valeur = ligne.valeur(Element::Base);
        if (operandeDeRubrique(*rubrique, Element::Nombre).isCode()) {
            const HeuresPrevues prevues(contexte, preavis);
            const auto jours = std::ranges::count_if(
                joursDe(preavis), [&](DayNumber jour) { return prevues(jour) > 0; });
            rendus += jours * repasParJour(contexte, ligne) * valeur;
            continue;
        }
        const double part = CALCCST_CalculUneConstante(
                                contexte, operandeDeRubrique(*rubrique, Element::TauxSalarial)) /
                            percent;
        const double garde = ligne.valeur(Element::MontantSalarial) - part * valeur;
        rendus += std::max(0.0, mois * valeur - std::max(0.0, garde));
    }
    return rendus;
}

} // namespace

// It counts (article R1234-4) his gross pay of the year before he left, bonuses included, or that
// of its last months when they were better, with their part of the yearly bonuses that these paid.
// An absence may have taken some of both. The years that he worked part time, or full time, have
// the pay of theirs (article L3123-5).
IndemniteDeDepart indemniteDeLaLoi(ContexteEvaluation& contexte, double rappels)
{
    constexpr int months = 12, lastMonths = 3;
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber fin = finDesMoisComptes(contexte);
    const auto last = [fin](int count) {
        return Periode{AjouteMois(addDays(fin, 1), -count), fin};
    };
    HistoriqueDePaie paie;
    paie.read(*contexte.salarie,
              {last(months).debut, std::max(DonneFinDeMois(fiche.FP_Societe_.DateDepart),
                                            DonneFinDeMois(contexte.finPeriode))});
    if (fin >= fiche.FP_Societe_.DateDepart)
        oteCeQuePaieLeDepart(contexte, paie, rappels);
    etaleLeRappelDeLAnnee(contexte, paie, fin >= fiche.FP_Societe_.DateDepart ? rappels : 0);
    rendLesRappels(contexte, paie);
    rendLesAbsences(contexte, paie);
    const DayNumber dernier = DonneFinDeMois(fiche.FP_Societe_.DateDepart);
    paie.change([=](BulletinPaye& bulletin) {
        F_HAFF& paye = bulletin.affectation;
        if (paye.HA_Date > dernier)
            paye.HA_Date = paye.HA_DebutPaiement = paye.HA_FinPaiement = dernier;
    });
    const auto payes = brutsParMois(paie, last(months));
    const double paye = paie.cumul(Cumul::Brut, last(months));
    retablitLesArrets(contexte, paie);
    const auto bruts = brutsParMois(paie, last(months));
    const auto parMois = [](double total, std::size_t mois) {
        return mois == 0 ? 0 : total / mois;
    };
    const auto ofLast = [&](int count, int cumul) { return paie.cumul(cumul, last(count)); };
    const double total = std::max(paye, ofLast(months, Cumul::Brut));
    const double recent = ofLast(lastMonths, Cumul::BrutConges);
    const double once = std::max(0.0, ofLast(lastMonths, Cumul::Brut) - recent);
    const double salaire = salaireDUnMois(contexte, paie);
    const auto leave = [&](int count) { return salaireReconstitue(contexte, paie, last(count)); };
    const auto brutsRecents = brutsParMois(paie, last(lastMonths));
    const DayNumber rupture = jourDeLaRupture(fiche);
    // With what absences took of the year, or of its last months.
    const auto referenceAvec = [&](double manque, double manqueRecent) {
        return std::max(
                   {aTempsPlein(contexte, salaire, {rupture, rupture}),
                    aTempsPlein(contexte, parMois(total + leave(months) + manque, bruts.size()),
                                joursDesMois(bruts)),
                    aTempsPlein(
                        contexte,
                        parMois(recent + leave(lastMonths) + manqueRecent, brutsRecents.size()) +
                            parMois(once, bruts.size()),
                        joursDesMois(brutsRecents))}) *
               partDuTempsPlein(contexte,
                                {debutDeLAnciennete(fiche), fiche.FP_Societe_.DateDepart});
    };
    const double annees = anneesDePresence(contexte);
    const bool isRetiring = partEnRetraite(fiche);
    const int fois = estInapteParAccident(fiche) ? 2 : 1;
    const auto indemnite = [&](double reference) {
        return ArrondiDecimales(contexte.decimales.montant,
                                fois * reference * moisDIndemnite(annees, isRetiring));
    };
    constexpr double nearly = 1.1; // the law counts his best months, which others may have paid
    const double montant = indemnite(referenceAvec(0, 0));
    double auPlus = montant * nearly;
    if (std::ssize(payes) >= std::min(months, int(std::lround(annees * months))))
        auPlus = std::min(auPlus,
                          indemnite(referenceAvec(salaireManquant(paie, payes, salaire),
                                                  salaireManquant(paie, brutsRecents, salaire))));
    return {montant, sansDoute(paie, payes, salaire, annees), last(months), auPlus};
}

double partAuDelaDeLaLoi(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RuptureConventionnelle);
    if (!rubrique || fiche.FP_Societe_.DateDepart == 0 ||
        indemniteLegale(fiche) != Rubrique::RuptureConventionnelle)
        return 0;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    const double payee = ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0;
    return payee == 0 ? 0 : std::max(0.0, payee - indemniteDeLaLoi(contexte).montant);
}

double indemniteDePreavis(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const int entiers = moisDePreavis(*contexte.fiche);
    F_RENSSAL present = *contexte.fiche;
    present.FP_Societe_.DateDepart = finDuPreavisPaye(present);
    const Periode preavis{addDays(depart, 1), present.FP_Societe_.DateDepart};
    if (depart == 0 || preavis.debut > preavis.fin)
        return 0;
    const double enNature =
        avantagesRendus(contexte, preavis, entiers != 0 ? entiers : moisDe({preavis}));
    const QScopedValueRollback asIfHeHadStayed(contexte.fiche, &present);
    double mois = 0;
    for (DayNumber debut = DonneDebutDeMois(preavis.debut); debut <= preavis.fin;
         debut = AjouteMois(debut, 1)) {
        const Periode entier{debut, DonneFinDeMois(debut)};
        const Periode sien{std::max(entier.debut, preavis.debut),
                           std::min(entier.fin, preavis.fin)};
        mois += HeuresPrevues(contexte, entier).part(sien, entier);
    }
    const double entiere = valueOrZero(contexte, "PRIME_BASE");
    const double parMois = valueOrZero(contexte, "SAL_CONTRA") * partDeSonHoraire(contexte) +
                           (entiere != 0 ? entiere : valueOrZero(contexte, "PRIME_FIXE")) +
                           valueOf(contexte, "MAINT_VENT").value_or(0);
    return ArrondiDecimales(contexte.decimales.montant, (entiers != 0 ? entiers : mois) * parMois +
                                                            enNature +
                                                            majorationsPrevues(contexte, preavis));
}

std::map<int, double> indemnitesDejaPayees(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie,
                     {DonneDebutDeMois(depart), addDays(contexte.debutPeriode, -1)});
    std::map<int, double> payees;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        for (const LignePayee& ligne : bulletin.lignes) {
            const F_RUB* rubrique = contexte.donnees->rubrique(ligne.rubrique);
            if (rubrique && indemniseUnDepart(*rubrique))
                payees[ligne.rubrique] += ligne.colonne(int(Element::MontantSalarial));
        }
    }
    std::erase_if(payees, [](const auto& payee) { return payee.second == 0; });
    return payees;
}

double preavisDuBulletin(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::Preavis);
    if (depart == 0 || finDuPreavisPaye(fiche) == depart || !rubrique ||
        !estSonDernierBulletin(fiche, contexte.finPeriode))
        return 0;
    // Learnt after his last payslip: one that paid some of it has settled it.
    if (isBefore(depart, contexte.debutPeriode)) {
        const auto isNotice = [&](const auto& payee) {
            return paieLePreavis(*contexte.donnees->rubrique(payee.first));
        };
        return depart >= premierMoisPaye() &&
                       std::ranges::none_of(indemnitesDejaPayees(contexte), isNotice)
                   ? indemniteDePreavis(contexte)
                   : 0;
    }
    const auto totaux =
        LigneBulletin(*contexte.bulletin, *rubrique).totaux(Element::MontantSalarial);
    return std::max(0.0, indemniteDePreavis(contexte) - (totaux ? totaux->mois : 0));
}

} // namespace ravo

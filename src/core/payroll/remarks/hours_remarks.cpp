#include "core/payroll/events/changed_contract.h"
#include "core/payroll/remarks/overtime_premium.h"
#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/agreement.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/typed_total.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/weekly_extra_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <ranges>

namespace ravo {

std::vector<const F_RUB*> rubriquesDeSalaire(const ContexteEvaluation& contexte)
{
    std::vector<const F_RUB*> siennes;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        if (rubrique->RU_CodeMemo.text() == memoSalaire &&
            LigneBulletin(*contexte.bulletin, *rubrique).estActive())
            siennes.push_back(rubrique);
    }
    return siennes;
}

bool isSalaryPaid(const ContexteEvaluation& contexte)
{
    return std::ranges::any_of(rubriquesDeSalaire(contexte), [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        return ligne.valeur(Element::MontantSalarial) != 0;
    });
}

bool isSalaryWorkedOut(const ContexteEvaluation& contexte)
{
    return std::ranges::any_of(rubriquesDeSalaire(contexte), [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        return ligne.valeur(Element::MontantSalarial) != 0 &&
               !ligne.operande(Element::MontantSalarial).isEntered();
    });
}

namespace {

// Older plans count the tenth that has the lower premium by the month. A contract by the week has
// its own in each week (articles L3123-28 and L3123-29). The numbers of both lines may be typed.
void remarkSharesOfExtraHours(const BulletinCalcule& bulletin, double heures)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* basse = contexte.donnees->rubrique(Rubrique::HeuresCompl10);
    const F_RUB* haute = contexte.donnees->rubrique(Rubrique::HeuresCompl25);
    if (!basse || !haute)
        return;
    const LigneBulletin dixieme(*contexte.bulletin, *basse), reste(*contexte.bulletin, *haute);
    if (!dixieme.estActive() || !reste.estActive())
        return;
    const double payees = dixieme.valeur(Element::Nombre) + reste.valeur(Element::Nombre);
    if (dixieme.operande(Element::Nombre).isTyped() || reste.operande(Element::Nombre).isTyped()) {
        if (std::abs(payees - heures) > negligible)
            bulletin.say(u"CALHCN", basse->RU_Intitule.text(), haute->RU_Intitule.text(),
                         formatAmount(payees), formatAmount(heures));
        return;
    }
    if (heures <= 0 || valueOf(contexte, "HC_SEMAINE"))
        return;
    const double auDixieme = heuresAuDixiemeDesSemaines(contexte);
    if (reste.valeur(Element::Nombre) < heures - auDixieme - negligible)
        bulletin.say(u"CALHCD", formatAmount(heures - auDixieme), haute->RU_Intitule.text(),
                     formatAmount(auDixieme), basse->RU_Intitule.text());
}

// A month may have more days than the average.
double heuresPrevuesDuMois(const BulletinCalcule& bulletin)
{
    const Periode mois{DonneDebutDeMois(bulletin.periode.debut),
                       DonneFinDeMois(bulletin.periode.debut)};
    return HeuresPrevues(bulletin.contexte, mois).somme(mois, HeuresPrevues::CommeLesAutresJours);
}

// A part-timer's stay under a third of his contract, and under the legal hours. Answers whether
// they do.
bool remarkTooManyExtraHours(const BulletinCalcule& bulletin, double heures)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double contrat = horaireATempsPartiel(contexte);
    const double jusquAuTempsPlein = heuresDuTempsPlein(contexte, contrat) - contrat;
    const double tiers = contrat / 3;
    if (contrat <= 0 || jusquAuTempsPlein <= 0 ||
        heures < std::min(tiers + negligible, jusquAuTempsPlein))
        return true;
    const double duMoisMoyen = heures / std::max(1.0, heuresPrevuesDuMois(bulletin) / contrat);
    if (duMoisMoyen >= jusquAuTempsPlein)
        bulletin.say(u"CALHCL", formatAmount(heures), formatAmount(contrat));
    else if (duMoisMoyen > tiers + negligible)
        bulletin.say(u"CALHCT", formatAmount(heures), formatAmount(contrat));
    else
        return true;
    return false;
}

// A monthly wage is the same in a short month and in a long one, and hours beyond the contract have
// a premium: hours worked that are typed for the period would change the one, and lack the other.
// Whoever corrects a past month types its pay as well.
void remarkHoursOfMonthlyWage(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    if (!heures || !heures->VB_.ElementCum.isTyped() || type == TypeSalaire::Horaire ||
        type == TypeSalaire::Aucun)
        return;
    const double tapees = heures->VB_.ValeurCum_.Intermediaire;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    if (contrat <= 0 || std::abs(tapees - contrat) <= negligible ||
        (tapees < contrat && std::abs(tapees - heuresPrevuesDuMois(bulletin)) > negligible) ||
        !isSalaryWorkedOut(contexte))
        return;
    bulletin.say(u"CALHPM", formatAmount(tapees), formatAmount(contrat));
}

// The reductions of the employer are counted by the hour.
void remarkHoursWithoutNumber(const BulletinCalcule& bulletin)
{
    constexpr std::array lignes{Rubrique::HeuresSup10, Rubrique::HeuresSup25, Rubrique::HeuresSup50,
                                Rubrique::HeuresCompl10, Rubrique::HeuresCompl25};
    ContexteEvaluation& contexte = bulletin.contexte;
    for (const int code : lignes) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive() || ligne.valeur(Element::MontantSalarial) <= 0 ||
            !ligne.operande(Element::MontantSalarial).isEntered())
            continue;
        const F_CUMSAL* complementaires =
            code < Rubrique::HeuresCompl10 ? nullptr : cumulNomme(contexte, "H_COMPL");
        if (complementaires ? complementaires->VB_.ValeurCum_.Intermediaire == 0
                            : ligne.valeur(Element::Nombre) == 0)
            return bulletin.say(u"CALHSN", rubrique->RU_Intitule.text());
    }
}

// Whoever comes for a week has overtime in it, though far from the hours of a month.
void remarkOvertimeOfAStay(const BulletinCalcule& bulletin, double tapees, double contrat)
{
    constexpr double negligible = 0.01;
    const std::optional<Periode> stay = wholeStay(bulletin);
    if (!stay)
        return;
    const int semaines =
        (DonneLundiDeLaSemaine(stay->fin) - DonneLundiDeLaSemaine(stay->debut)) / 7 + 1;
    const double semaine = std::max(Loi::heuresParSemaine, heuresParSemaine(contrat));
    const double trop = tapees - semaines * semaine;
    if (trop > negligible)
        bulletin.say(u"CALHSE", formatAmount(tapees), formatAmount(semaine), formatAmount(trop));
}

// He came or left within the month, and his hours are those of a whole one. Without a planning of
// his own, his days may have any that the law allows.
bool remarkHoursOfOtherDays(const BulletinCalcule& bulletin, double tapees, double contrat)
{
    constexpr int days = 7;
    constexpr double withExtraHours = 4 / 3.0;
    ContexteEvaluation& contexte = bulletin.contexte;
    const Periode jours = joursDuBulletin(contexte);
    if (jours.debut == 0 || jours.fin < jours.debut ||
        (jours.debut == DonneDebutDeMois(jours.debut) && jours.fin == DonneFinDeMois(jours.debut)))
        return false;
    double possibles = 0;
    if (valueOrZero(contexte, "JRS_SON_PL") != 0) {
        const double duContrat =
            heuresParSemaine(contrat) * (daysBetween(jours.debut, jours.fin) + 1) / days;
        const double prevues =
            HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours);
        possibles = std::max(prevues, duContrat) * withExtraHours;
    } else {
        for (DayNumber debut = jours.debut; debut <= jours.fin;) {
            const DayNumber fin = std::min(DonneDimancheDeLaSemaine(debut), jours.fin);
            possibles += std::min(Loi::heuresDUneSemaineAuPlus,
                                  Loi::heuresDUnJourAuPlus * (daysBetween(debut, fin) + 1));
            debut = addDays(fin, 1);
        }
    }
    if (tapees <= possibles)
        return false;
    bulletin.say(u"CALHJM", formatAmount(tapees), formatAmount(possibles), FormateDate(jours.debut),
                 FormateDate(jours.fin));
    return true;
}

void remarkWeekOfTwoContracts(const BulletinCalcule& bulletin, const HeuresAuDela::Semaine& semaine)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* majoration = contexte.donnees->rubrique(Rubrique::MajorationDuContrat);
    if (semaine.heures == 0 || !majoration)
        return;
    // That line has the premium of the first eight; the others count as many times as theirs is
    // more.
    const MajorationHeuresSup due = majorationHeuresSup(contexte);
    const double nombre = ArrondiDecimales(
        2, due.premieres > 0 ? due.pour(semaine.heures) / due.premieres : semaine.heures);
    const LigneBulletin ligne(*contexte.bulletin, *majoration);
    if (!ligne.estActive() || ligne.valeur(Element::Nombre) < nombre - negligible)
        bulletin.say(u"CALHCV", FormateDate(semaine.jours.debut), FormateDate(semaine.jours.fin),
                     formatAmount(semaine.heures), formatAmount(nombre),
                     majoration->RU_Intitule.text());
}

// Weeks that take turns have other hours than his contract has on average, whose third is then that
// of the month, and those that a school leaves free that of the year.
bool isPlannedByTheWeek(ContexteEvaluation& contexte, Periode semaine, double contrat)
{
    constexpr double rounding = 0.1;
    const double prevues =
        HeuresPrevues(contexte, semaine).somme(semaine, HeuresPrevues::CommeLesAutresJours);
    return prevues == 0 ? !aUneAnneeDecoupee(contexte, semaine.debut)
                        : std::abs(prevues - contrat) <= rounding;
}

// Closed months paid them, and his corrected weeks have fewer.
double extraHoursTakenBack(ContexteEvaluation& contexte)
{
    double heures = 0;
    for (const double semaine : std::views::values(semainesEnPlus(contexte, Jours::DejaPayes)))
        heures += std::max(0.0, -semaine);
    return heures;
}

// Neither the salary nor a run pays a part-timer's hours beyond his contract, but for those that
// are typed as such. Answers whether it names some that have no premium in a total.
bool remarkHoursBeyondContract(const BulletinCalcule& bulletin, const HeuresAuDela& semaines)
{
    constexpr double negligible = 0.005;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (estIntermittent(fiche))
        return false;
    const F_CUMSAL* typed = cumulNomme(contexte, "H_COMPL");
    const TValeursPeriodes payees = typed ? typed->VB_.ValeurCum_ : TValeursPeriodes();
    const F_CUMSAL* passees = cumulNomme(contexte, "HC_PASSEES");
    const double desMoisPasses =
        passees ? passees->VB_.ValeurCum_.Mois + passees->VB_.ValeurCum_.Intermediaire : 0;
    remarkWeekOfTwoContracts(bulletin, semaines.sansMajoration);
    const HeuresEnPlus dues = estATempsPartiel(contexte, horaireATempsPartiel(contexte))
                                  ? heuresEnPlus(contexte)
                                  : HeuresEnPlus();
    const auto& [jours, heuresDesJours, contratDesJours] = dues.auDelaDuTiers;
    if (semaines.tempsPlein.debut != 0)
        bulletin.say(u"CALHCW", FormateDate(semaines.tempsPlein.debut),
                     FormateDate(semaines.tempsPlein.fin),
                     payees.Intermediaire > 0
                         ? programText(u"CALHCY").arg(formatAmount(payees.Intermediaire))
                         : QString());
    else if (payees.Intermediaire > 0 &&
             remarkTooManyExtraHours(bulletin,
                                     payees.Mois + payees.Intermediaire - desMoisPasses) &&
             jours.debut != 0 && valueOf(contexte, "HC_SEMAINE").value_or(0) != 0 &&
             isPlannedByTheWeek(contexte, jours, contratDesJours))
        bulletin.say(u"CALHCX", FormateDate(jours.debut), FormateDate(jours.fin),
                     formatAmount(heuresDesJours), formatAmount(contratDesJours));
    const double comprises = ArrondiDecimales(2, heuresDansLeTotal(contexte, dues.heures));
    if (comprises > negligible) {
        bulletin.say(u"CALHCI", formatAmount(comprises), FormateDate(dues.jours.debut),
                     FormateDate(dues.jours.fin));
        return true;
    }
    const double reste = dues.heures - payees.Intermediaire;
    if (reste > negligible && dues.jours.debut != 0)
        bulletin.say(u"CALHCS", formatAmount(reste), FormateDate(dues.jours.debut),
                     FormateDate(dues.jours.fin), formatAmount(dues.heures));
    else if (const double rendues = extraHoursTakenBack(contexte);
             typed && typed->VB_.ElementCum.isTyped() && reste < -negligible &&
             rendues > negligible)
        bulletin.say(u"CALHCQ", formatAmount(payees.Intermediaire), formatAmount(rendues),
                     formatAmount(std::max(0.0, dues.heures)));
    else
        remarkSharesOfExtraHours(bulletin, payees.Intermediaire);
    return false;
}

// Who is paid by the hour may have them among those of the period, without their premium.
void remarkHoursOfHourlyWage(const BulletinCalcule& bulletin, bool areNamed)
{
    constexpr double negligible = 0.005;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (bulletin.fiche().FP_Salaire_.Type != TypeSalaire::Horaire || !heures || contrat <= 0 ||
        !heures->VB_.ElementCum.isTyped() || estRepris(heures->VB_.ElementCum))
        return;
    const double tapees = heures->VB_.ValeurCum_.Intermediaire;
    if (estPayeAuPointage(contexte))
        return remarkHoursBesideTheClock(bulletin, tapees);
    if (estIntermittent(bulletin.fiche()))
        return;
    if ((!areNamed && remarkOvertimeOfTheClock(bulletin, tapees)) ||
        remarkHoursOfOtherDays(bulletin, tapees, contrat))
        return;
    if (tapees <= contrat)
        return remarkOvertimeOfAStay(bulletin, tapees, contrat);
    // More than extra hours may add to his share of the month: the contract is that of these days.
    if (wholeStay(bulletin) && tapees > valueOf(contexte, "HORAIRE").value_or(contrat) * 4 / 3)
        return;
    // Without a planning nobody knows the days of whoever comes once or twice a week: a month may
    // have five of each, but for a February of 28 days.
    constexpr double twoDays = 16;
    constexpr int weeks = 5, shortMonth = 28;
    const double semaine = heuresParSemaine(contrat);
    const bool anyDay = semaine <= twoDays && valueOrZero(contexte, "JRS_SON_PL") == 0 &&
                        DateDepuisJour(DonneFinDeMois(bulletin.periode.debut)).jour > shortMonth;
    // A full time may have fewer hours than those that have no premium.
    const double sansMajoration = estATempsPartiel(contexte, contrat)
                                      ? contrat
                                      : std::max(contrat, valueOrZero(contexte, "H_LEGALES"));
    const double possibles = anyDay ? semaine * weeks : sansMajoration;
    const double trop = tapees - std::max(possibles, heuresPrevuesDuMois(bulletin));
    if (trop <= negligible || areNamed)
        return;
    if (anyDay)
        bulletin.say(u"CALHCJ", formatAmount(tapees - contrat), formatAmount(trop));
    else
        bulletin.say(u"CALHCP", formatAmount(trop));
}

// The hours of a public holiday are not to be made up for (L3133-2): whoever works them on the
// other days is owed them. No run pays them below the legal hours, but a line of the payslip does
// where the plan has it. Who is paid by the hour types all his hours.
void remarkHoursBeyondPlanning(const BulletinCalcule& bulletin, const HeuresAuDela& semaines)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* rappel = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    const F_RUB* sienne = contexte.donnees->rubrique(Rubrique::AuDelaDuPlanning);
    if (semaines.heures <= negligible ||
        bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire || !rappel ||
        (sienne && LigneBulletin(*contexte.bulletin, *sienne).estActive()))
        return;
    const int decimals = contexte.decimales.montant;
    const double price = valueOf(contexte, "HSC_PRIX")
                             .value_or(CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire));
    const double due = ArrondiDecimales(decimals, semaines.heures * price);
    const double paid = payeEnRappel(bulletin, *rappel);
    if (paid < due)
        bulletin.demandeUnRappel(due - paid, u"CALHPL", formatAmount(semaines.heures),
                                 FormateDate(semaines.jours.debut), FormateDate(semaines.jours.fin),
                                 formatAmount(due - paid, decimals), rappel->RU_Intitule.text());
}

// A monthly wage pays them, whether he came or not: only an absence withholds any.
void remarkFewerHours(const BulletinCalcule& bulletin, const HeuresEnMoins& semaines)
{
    constexpr double negligible = 0.99;
    constexpr std::size_t named = 5;
    ContexteEvaluation& contexte = bulletin.contexte;
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    if (semaines.heures <= negligible || semaines.jours.empty() || type == TypeSalaire::Horaire ||
        type == TypeSalaire::Aucun)
        return;
    const double manquantes = semaines.heures - heuresRetenuesSansDate(contexte) -
                              CALCCST_LitValeurCumul(contexte, Cumul::ReposPris);
    if (manquantes <= negligible)
        return;
    QStringList jours;
    for (const DayNumber jour : semaines.jours | std::views::take(named))
        jours << FormateDate(jour);
    if (semaines.jours.size() > named)
        jours << "…";
    const auto& natures = contexte.donnees->natures();
    const auto payee = std::ranges::find_if(natures, [&](const F_GHR& nature) {
        return estPayeeCommeTravail(*contexte.donnees, nature) &&
               !nature.NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation);
    });
    if (payee == natures.end())
        bulletin.say(u"CALHMO", formatAmount(manquantes), jours.join(", "));
    else
        bulletin.say(u"CALHMP", formatAmount(manquantes), jours.join(", "),
                     payee->NE_Intitule.text());
}

// A yearly number of hours has overtime as any contract has.
bool aUnForfaitEnJours(const F_RENSSAL& fiche)
{
    const auto& duree = fiche.FP_DadsCRC_;
    return estAuForfait(fiche) && duree.DureeU.text() != "H" &&
           (duree.DureeNombre.isCode() || duree.DureeNombre.value() != 0);
}

// Overtime beyond the yearly quota earns rest on top of its pay (articles L3121-30 and L3121-38).
// Only who may have passed it is worth reading the year's payslips.
void remarkYearlyQuota(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const double duContrat = std::max(0.0, contrat - Loi::heuresParMois - negligible);
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresSupplementaires);
    const TValeursPeriodes typed = cumul ? cumul->VB_.ValeurCum_ : TValeursPeriodes();
    if ((typed.Intermediaire <= 0 && duContrat == 0) || estATempsPartiel(contexte, contrat))
        return;
    if (duContrat > 0 && aUnForfaitEnJours(bulletin.fiche()))
        return bulletin.say(u"CALFOH", formatAmount(contrat), formatAmount(Loi::heuresParMois));
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, bulletin.fiche());
    const double contingent = contingentAnnuel(contexte, groupe.repos.GR_.RC_.Contingent_AnnuelHS);
    const double payees = typed.Annee + typed.Mois + typed.Intermediaire;
    if (contingent <= 0 || payees + 12 * duContrat <= contingent)
        return;
    const std::optional<double> duSalaireAvant = valueOf(contexte, "HS_DU_SALA");
    if (!duSalaireAvant)
        return; // an older plan, whose quota may be as old
    const double payeesDuContrat = *duSalaireAvant + bulletin.value("HS_DU_SAL");
    if (payees + payeesDuContrat <= contingent)
        return;
    // His salary pays them in each week, and only those that he worked count.
    const DayNumber fin = bulletin.periode.fin;
    const auto faitesDepuis = [&](DayNumber debut) {
        return heuresSupFaitesDuContrat(contexte, groupe, {debut, fin});
    };
    const double annee =
        payees +
        std::min(payeesDuContrat, faitesDepuis(JourDepuisDate(1, 1, DateDepuisJour(fin).annee)));
    if (annee <= contingent)
        return;
    const double duMois =
        std::min(bulletin.value("HS_DU_SAL"), faitesDepuis(bulletin.periode.debut));
    const double auDela = std::min(typed.Intermediaire + duMois, annee - contingent);
    const double repos = ArrondiDecimales(
        2, bulletin.value("EFFECTIF") >= Loi::effectifDuReposEntier ? auDela : auDela / 2);
    if (repos > CALCCST_LitValeurCumul(contexte, Cumul::ReposAcquis) + negligible)
        bulletin.say(u"CALCTG", formatAmount(annee), formatAmount(contingent), formatAmount(repos));
}

// Rest takes the place of their pay, but for that of a passed quota. Those that count themselves
// don't know of it, until somebody types how many are left.
void remarkOvertimeGivenAsRest(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* acquis = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::ReposAcquis);
    if (!acquis || !acquis->VB_.ElementCum.isTyped() || acquis->VB_.ElementCum.value() <= 0)
        return;
    double heures = 0;
    for (const int code : {Rubrique::HeuresSup10, Rubrique::HeuresSup25, Rubrique::HeuresSup50}) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (ligne && ligne.operande(Element::Nombre).isEntered())
            return;
        heures += ligne ? ligne.valeur(Element::Nombre).get() : 0;
    }
    const bool comptees = std::ranges::any_of(cumulsDHeuresSup, [&](const char* code) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        return cumul && cumul->VB_.ValeurEvt > 0 && !cumul->VB_.ElementCum.isCode() &&
               cumul->VB_.ElementCum.value() == 0;
    });
    const F_CUMSAL* annee = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresSupplementaires);
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, bulletin.fiche());
    const double contingent = contingentAnnuel(contexte, groupe.repos.GR_.RC_.Contingent_AnnuelHS);
    const double payees = annee ? annee->VB_.ValeurCum_.Annee + annee->VB_.ValeurCum_.Mois +
                                      annee->VB_.ValeurCum_.Intermediaire
                                : 0;
    if (comptees && heures > 0 && payees <= contingent)
        bulletin.say(u"CALRDU", formatAmount(acquis->VB_.ElementCum.value()), formatAmount(heures));
}

// With carriers of goods and removers alone, such hours are the equivalent of 35 a week. On the
// line of overtime they have its reliefs.
bool remarkEquivalentHours(const BulletinCalcule& bulletin)
{
    constexpr QStringView conducteurRoutier = u"641A";
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (bulletin.fiche().FP_DAS_.CodeINSEE.text().trimmed().toUpper() != conducteurRoutier)
        return false;
    const F_ETA* site = contexte.donnees->etablissement(bulletin.fiche().FP_Etab_.Code);
    const QString activite = site ? site->ET_CodeNAF2008.text() : QString();
    const F_RUB* dues = contexte.donnees->rubrique(Rubrique::EquivalencesDuContrat);
    const F_RUB* payees = contexte.donnees->rubrique(Rubrique::HeuresSupDuContrat);
    if (!dues || !payees || (!activite.startsWith(u"4941") && !activite.startsWith(u"4942")))
        return false;
    const LigneBulletin ligne(*contexte.bulletin, *payees);
    if (!ligne || ligne.valeur(Element::MontantSalarial) == 0)
        return false;
    bulletin.say(u"CALEQU", payees->RU_Intitule.text(), dues->RU_Intitule.text());
    return true;
}

} // namespace

// The closing leaves them to the next payslip. Who has no contract of employment has no hours that
// the law counts.
void remarkForgottenOvertime(const BulletinCalcule& bulletin)
{
    if (estMandataire(bulletin))
        return;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    HeuresNonPayees semaines;
    if (aDesEvenements(evenements, fiche.SA_No_Salarie, PremierJour)) {
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
        if (aDesEvenements(evenements, fiche.SA_No_Salarie, fiche.FP_GHR_DateDerEnregHS))
            semaines = heuresNonPayees(contexte, groupe,
                                       periodeDesHeuresSup(fiche, groupe, bulletin.periode.fin));
        HeuresEnMoins& manquantes = semaines.manquantes;
        const HeuresEnMoins tard = heuresManquantesApprisesTard(contexte, groupe);
        manquantes.heures += tard.heures;
        manquantes.jours.insert(manquantes.jours.begin(), tard.jours.begin(), tard.jours.end());
    }
    const bool areNamed = remarkHoursBeyondContract(bulletin, semaines.auDelaDuContrat);
    remarkHoursOfHourlyWage(bulletin, areNamed);
    remarkExtraHoursOfAnAmendment(bulletin);
    remarkHoursBeyondPlanning(bulletin, semaines.auDelaDuPlanning);
    remarkFewerHours(bulletin, semaines.manquantes);
    remarkKindOfExtraHours(bulletin);
    remarkBonusOfPaidOvertime(bulletin);
    remarkHoursOfMonthlyWage(bulletin);
    remarkHoursWithoutNumber(bulletin);
    remarkFirstOfMay(bulletin);
    remarkUnpaidHolidays(bulletin);
    remarkMovedHolidays(bulletin);
    remarkPlannedDaysInOvertime(bulletin);
    remarkPlanningBesideContract(bulletin);
    remarkPlannedOvertime(bulletin);
    remarkWinterTime(bulletin);
    remarkOvertimeOfAMinor(bulletin);
    remarkOvertimeGivenAsRest(bulletin);
    if (!remarkEquivalentHours(bulletin))
        remarkYearlyQuota(bulletin);
}

double reposDu(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    double hours = soldeDuRepos(contexte);
    if (estSonDernierBulletin(fiche, bulletin.periode.fin)) {
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
        hours +=
            fiche.FP_GHR_SoldeRCReel +
            resteDeRepos(contexte, groupe, periodeDuRepos(fiche, groupe, bulletin.periode.fin));
    }
    return ArrondiDecimales(2, hours);
}

// It would be paid as work.
void remarkUnearnedRest(const BulletinCalcule& bulletin)
{
    if (CALCCST_LitValeurCumul(bulletin.contexte, Cumul::ReposPris) <= 0)
        return;
    const double left = reposDu(bulletin);
    if (left < 0)
        bulletin.say(u"CALRPN", formatAmount(-left));
}

void remarkUnrecordedEvents(const BulletinCalcule& bulletin)
{
    const int nombre = nbEvenementsAEnregistrer(bulletin.contexte, bulletin.periode.fin);
    if (nombre == 0)
        return;
    if (bulletin.fiche().FP_GHR_DateDerEnreg < bulletin.periode.fin)
        bulletin.say(u"CAL66", QString::number(nombre));
    else if (hasEnregistrementADefaire(bulletin.contexte)) // else only the next payslip can
        bulletin.say(u"CAL67", QString::number(nombre));
}

} // namespace ravo

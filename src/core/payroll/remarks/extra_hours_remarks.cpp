#include "core/payroll/remarks/payslip_remark.h"

#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/amendments.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/typed_total.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/usual_days.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

double payeEnRappel(const BulletinCalcule& bulletin, const F_RUB& rappel)
{
    const LigneBulletin ligne(*bulletin.contexte.bulletin, rappel);
    return ligne ? ligne.valeur(Element::MontantSalarial) +
                       ligne.totaux(Element::MontantSalarial)->mois
                 : 0;
}

namespace {

// Overtime is known once its weeks are over. Those that the month leaves open may have some, which
// a later payslip pays by his clock: typed in this one, they would be paid twice.
bool remarkOvertimeOfOpenWeeks(const BulletinCalcule& bulletin, double tapees, double pointees)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    double apart = 0;
    for (const char* code : cumulsDHeuresSup) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        apart += cumul && cumul->VB_.ElementCum.isTyped() ? cumul->VB_.ElementCum.value() : 0;
    }
    if (apart <= 0)
        return tapees <= pointees + negligible;
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, bulletin.fiche());
    const Periode finies = periodeDesHeuresSup(bulletin.fiche(), groupe, 0);
    if ((std::abs(tapees + apart - pointees) > negligible &&
         std::abs(tapees - pointees) > negligible) ||
        finies.fin >= joursDuBulletin(contexte).fin ||
        !heuresSupOubliees(contexte, groupe, finies).empty())
        return false;
    bulletin.say(u"CALHSO", formatAmount(apart), formatAmount(pointees));
    return true;
}

} // namespace

bool remarkOvertimeOfTheClock(const BulletinCalcule& bulletin, double tapees)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const Periode jours = joursDuBulletin(contexte);
    if (!sontPointes(contexte, jours, PostesConnus::Aujourdhui) ||
        estATempsPartiel(contexte, CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat)))
        return false;
    const double auTaux = heuresAuTaux(contexte, jours);
    if (CALCCST_LitValeurCumul(contexte, Cumul::HeuresSupplementaires) > 0 &&
        std::abs(tapees - heuresDuBulletin(contexte)) <= negligible) {
        const double apart = tapees - auTaux;
        const double enTrop = apart - heuresSupOmisesAvant(contexte, apart);
        if (enTrop > negligible)
            bulletin.say(u"CALHCG", formatAmount(enTrop), formatAmount(tapees - enTrop));
        if (apart > negligible)
            return true;
    }
    return remarkOvertimeOfOpenWeeks(bulletin, tapees, auTaux);
}

// A total may also take back hours of closed months, or leave out what may turn out to be overtime
// of weeks that go on.
void remarkFewerHoursThanTheClock(const BulletinCalcule& bulletin, double tapees)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const Periode jours = joursDuBulletin(contexte);
    if (!sontPointes(contexte, jours, PostesConnus::Aujourdhui) ||
        joursDejaPayes(contexte).debut != 0)
        return;
    const double auTaux = heuresAuTaux(contexte, jours);
    const Periode finies = periodeDesHeuresSup(
        bulletin.fiche(), parametresHeuresSup(*contexte.donnees, bulletin.fiche()), 0);
    const Periode ouvertes{std::max(jours.debut, addDays(finies.fin, 1)), jours.fin};
    const double enPlus =
        ouvertes.debut > ouvertes.fin
            ? 0
            : std::max(0.0, somme(heuresFaites(contexte, ouvertes, PostesConnus::Aujourdhui)) -
                                HeuresPrevues(contexte, ouvertes).somme(ouvertes));
    if (tapees < auTaux - enPlus - negligible)
        bulletin.say(u"CALHPB", formatAmount(tapees), formatAmount(auTaux));
}

// Those that have a premium are paid beside them.
void remarkHoursBesideTheClock(const BulletinCalcule& bulletin, double tapees)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    const double pointees =
        heuresPointeesAPayer(contexte) -
        CALCCST_LitValeurCumul(contexte, Cumul::HeuresSupplementaires) -
        (complementaires ? complementaires->VB_.ValeurCum_.Intermediaire.get() : 0);
    double incertaines = 0; // he types the others when he was off
    for (const FerieIncertain& ferie : feriesIncertains(contexte, joursDuBulletin(contexte)))
        incertaines += ferie.heures;
    if (std::abs(tapees - pointees) > negligible &&
        std::abs(tapees + incertaines - pointees) > negligible)
        bulletin.say(u"CALHPO", formatAmount(tapees), formatAmount(pointees));
}

namespace {

// Those of days before the amendment, which its payslip learnt late, have both rates. What a clock
// told of them may be no extra hours, and leaves nothing to ask for.
double heuresDAvantLAvenant(ContexteEvaluation& contexte, const F_HAFF& bulletin, double horaire)
{
    const F_CUMSAL* cumul = cumulNomme(contexte, "H_COMPL");
    double heures = 0;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement)) {
        const bool isWork = e.NE_CodeNature == parametresTemps().NatureHTrav ||
                            (cumul && alimente(*contexte.donnees, e, cumul->VB_Numero));
        if (isWork && !isCancelled(e) && e.EV_PeriodeFin < bulletin.HA_DebutPaiement &&
            contratDuJour(contexte, e.EV_PeriodeFin).heures <= horaire)
            heures += std::max(0.0, valeurEvenement(e));
    }
    return heures;
}

} // namespace

// Beyond the hours of an amendment for some weeks, all have the second rate (article L3123-22).
// Nobody may have said that it was one: it was once he has his former hours again.
void remarkExtraHoursOfAnAmendment(const BulletinCalcule& bulletin)
{
    constexpr double rounding = 0.01;
    constexpr int months = 12;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const DayNumber veille = addDays(bulletin.periode.debut, -1);
    const F_RUB* rappel = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    if (!estATempsPartiel(contexte, contrat) || !rappel ||
        contratDuJour(contexte, veille).heures <= contrat + rounding)
        return;
    const double taux = valueOf(contexte, "TX_HC25").value_or(125);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {AjouteMois(DonneDebutDeMois(veille), -months), veille});
    double du = 0;
    for (const BulletinPaye& bulletinPaye : paie.bulletins() | std::views::reverse) {
        const auto heures = bulletinPaye.cumuls.find(Cumul::HoraireContrat);
        if (heures == bulletinPaye.cumuls.end() || heures->second == 0)
            continue;
        if (heures->second <= contrat + rounding) {
            du = ArrondiDecimales(contexte.decimales.montant, du);
            if (heures->second >= contrat - rounding && du > 0 &&
                !estPayeEnRappel(bulletin, payeEnRappel(bulletin, *rappel), du))
                bulletin.demandeUnRappel(du, u"CALHCR", FormateDate(veille),
                                         formatAmount(du, contexte.decimales.montant),
                                         rappel->RU_Intitule.text());
            return;
        }
        // A month that it shares with his contract has hours at both rates.
        const double sans = sansAvenant(
            contexte,
            {bulletinPaye.affectation.HA_DebutPaiement, bulletinPaye.affectation.HA_FinPaiement},
            [](Periode) { return 1.0; });
        if (sans > 0 && sans < 1)
            continue;
        // So has the week in which it begins, though the month before ended within it.
        const DayNumber debut = bulletinPaye.affectation.HA_DebutPaiement;
        const double duContrat =
            sans == 0
                ? heuresParSemaine(contrat) / 10 *
                      sansAvenant(contexte,
                                  {DonneLundiDeLaSemaine(debut), DonneDimancheDeLaSemaine(debut)},
                                  [](Periode) { return 1.0; })
                : 0;
        const LignePayee* ligne = bulletinPaye.ligne(Rubrique::HeuresCompl10);
        const double paye = ligne ? ligne->colonne(int(Element::TauxSalarial)) : 0;
        const double nombre = ligne ? ligne->colonne(int(Element::Nombre)) : 0;
        if (paye <= 0 || paye >= taux || nombre <= 0)
            continue;
        const double avant = duContrat + heuresDAvantLAvenant(contexte, bulletinPaye.affectation,
                                                              contrat + rounding);
        if (avant < nombre - rounding)
            du += ligne->colonne(int(Element::MontantSalarial)) * (taux / paye - 1) *
                  (1 - avant / nombre);
    }
}

void remarkEndedAmendment(const BulletinCalcule& bulletin)
{
    constexpr double rounding = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const ValeursSalaire valeurs =
        readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type).salaire;
    const Avenants avenants(contexte.fichiers, fiche, valeurs);
    const DayNumber fin = avenants.fin();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (fin == 0 || fin >= bulletin.periode.fin || (depart != 0 && fin >= depart))
        return;
    const double heures = valeurs.HoraireBase.value();
    const std::optional<Avenants::Contrat> contrat = avenants.contrat();
    // It may have risen meanwhile.
    const double smic = bulletin.value("SMIC") * partDuSmic(bulletin, bulletin.periode.fin);
    const double minimum =
        smic * (fiche.FP_Salaire_.Type == TypeSalaire::Horaire || !contrat ? 1 : contrat->heures);
    if (!contrat)
        bulletin.say(u"CALAVI", FormateDate(fin), formatAmount(heures));
    else if (std::abs(contrat->heures - heures) > rounding)
        bulletin.say(u"CALAVF", FormateDate(fin), formatAmount(heures),
                     formatAmount(contrat->heures),
                     formatAmount(std::max(contrat->salaire, minimum), contexte.decimales.montant),
                     FormateDate(addDays(fin, 1)));
}

namespace {

// The first rate is that of eight hours in a week (article L3121-36), of which his contract may
// have some already. No month ends more than five weeks, but who is paid the same in high and low
// weeks has those of the whole year at its end, or when he leaves.
void remarkTooManyAtTheFirstRate(const BulletinCalcule& bulletin, double heures, double duContrat)
{
    constexpr double rounding = 0.1;
    constexpr int weeksOfAMonth = 5, weeksOfAYear = 52, december = 12;
    const DayNumber fin = bulletin.periode.fin;
    const bool ofTheYear =
        DateDepuisJour(fin).mois == december || estSonDernierBulletin(bulletin.fiche(), fin);
    const int weeks = ofTheYear ? weeksOfAYear : weeksOfAMonth;
    const double possibles =
        weeks * (Loi::heuresAuPremierTaux - heuresParSemaine(duContrat > rounding ? duContrat : 0));
    if (heures > std::max(0.0, possibles) + rounding)
        bulletin.say(u"CALHSS", formatAmount(heures), formatAmount(std::max(0.0, possibles)));
}

// Learnt late, of days on which his contract had them.
double complementairesPassees(const BulletinCalcule& bulletin, int cumul)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const EvenementsPris pris(*contexte.donnees, *contexte.fiche, bulletin.periode.fin);
    double heures = 0;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               {PremierJour, addDays(bulletin.periode.debut, -1)})) {
        if (!isCancelled(e) && alimente(*contexte.donnees, e, cumul) && pris.estIci(e) &&
            estATempsPartiel(contexte, contratConvenu(contexte, e.EV_PeriodeDebut).heures))
            heures += valeurEvenement(e);
    }
    return heures;
}

} // namespace

// A contract has either: the premiums are not the same, nor their limits.
void remarkKindOfExtraHours(const BulletinCalcule& bulletin)
{
    constexpr double rounding = 0.1;
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto typed = [&](const char* code) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        const Operand* saisie = cumul ? &cumul->VB_.ElementCum : nullptr;
        return saisie && saisie->isTyped() ? saisie->value() : 0;
    };
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const double legales = valueOrZero(contexte, "H_LEGALES");
    if (contrat <= 0 || legales <= 0)
        return;
    // A month of both kinds of contracts may have both.
    const std::vector<ContratDuJour> contrats = contratsDuBulletin(contexte);
    const auto partiels = std::ranges::count_if(contrats, [&](const ContratDuJour& contrat) {
        return estATempsPartiel(contexte, contrat.heures);
    });
    if (partiels != 0 && partiels != std::ssize(contrats))
        return;
    // Dated ones as well, but for those that the run made of a week beyond the legal hours.
    const auto dated = [&] {
        if (std::ranges::none_of(cumulsDHeuresSup, [&](const char* code) {
                const F_CUMSAL* cumul = cumulNomme(contexte, code);
                return cumul && cumul->VB_.ValeurEvt > 0;
            }))
            return 0.0;
        double heures = 0;
        for (const F_GHRSAL& e :
             evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                 contexte.salarie->SA_No_Salarie, bulletin.periode)) {
            const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
            if (nature && nature->NE_TypeNombre == TypeNature::HeuresSupplementaires &&
                !e.EV_FlagsControl.test(EtatEvenement::Impose) && !isCancelled(e))
                heures += e.EV_Valeur;
        }
        return heures;
    };
    const F_CUMSAL* payees = cumulNomme(contexte, "H_COMPL");
    double complementaires = typed("H_COMPL") + (payees ? payees->VB_.ValeurEvt.get() : 0);
    if (contrat > legales - rounding || !estATempsPartiel(contexte, contrat)) {
        if (complementaires > 0 && payees->VB_.ValeurEvt > 0)
            complementaires -= complementairesPassees(bulletin, payees->VB_Numero);
        const F_RUB* sansMajoration = contexte.donnees->rubrique(Rubrique::AuDelaDuPlanning);
        if (complementaires > 0 && contrat <= legales - rounding && sansMajoration)
            bulletin.say(u"CALHTA", formatAmount(complementaires),
                         sansMajoration->RU_Intitule.text());
        else if (complementaires > 0)
            bulletin.say(u"CALHTP", formatAmount(complementaires));
        if (CALCCST_LitValeurCumul(contexte, Cumul::HeuresSupplementaires) > 0)
            remarkTooManyAtTheFirstRate(bulletin, typed("H_SUP10") + typed("H_SUP25"),
                                        contrat - legales);
        return;
    }
    double supplementaires = dated();
    for (const char* cumul : cumulsDHeuresSup)
        supplementaires += typed(cumul);
    const TValeursPeriodes dites = payees ? payees->VB_.ValeurCum_ : TValeursPeriodes();
    if (supplementaires > 0 && dites.Mois + dites.Intermediaire == 0 && !estOccasionnel(bulletin))
        bulletin.say(u"CALHPT", formatAmount(supplementaires));
}

// A harvest is weighed once it is over. A bonus for his own work counts in the price of the
// overtime of the whole contract, if that was a short one: of another, nobody knows which months
// earned it.
void remarkBonusOfPaidOvertime(const BulletinCalcule& bulletin)
{
    constexpr int shortContract = 3; // in months
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* primes = cumulNomme(contexte, "HS_PRIMES");
    const F_RUB* rappel = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    const auto& presence = bulletin.fiche().FP_Societe_;
    const Periode sejour{presence.DateDEmbauche, presence.DateDepart};
    if (!primes || primes->VB_.ValeurCum_.Intermediaire <= 0 || !rappel || sejour.fin == 0 ||
        sejour.fin >= bulletin.periode.debut || !estOccasionnel(bulletin) ||
        !isBefore(sejour.fin, AjouteMois(sejour.debut, shortContract)))
        return;
    HistoriqueDePaie paie;
    const Periode mois{DonneDebutDeMois(sejour.debut), DonneFinDeMois(sejour.fin)};
    paie.readEarlier(*contexte.salarie, mois);
    double majorees = 0;
    for (const BulletinPaye& paye : paie.bulletins()) {
        for (const int code :
             {Rubrique::HeuresSup10, Rubrique::HeuresSup25, Rubrique::HeuresSup50}) {
            const LignePayee* ligne = paye.ligne(code);
            majorees += ligne ? ligne->colonne(int(Element::Nombre)) *
                                    ligne->colonne(int(Element::TauxSalarial)) / 100
                              : 0;
        }
    }
    const double heures = paie.cumul(Cumul::HeuresPeriode, mois);
    const int decimals = contexte.decimales.montant;
    const double du =
        heures <= 0
            ? 0
            : ArrondiDecimales(decimals, primes->VB_.ValeurCum_.Intermediaire / heures * majorees);
    if (du > 0 && !estPayeEnRappel(bulletin, payeEnRappel(bulletin, *rappel), du))
        bulletin.demandeUnRappel(du, u"CALHSB", formatAmount(du, decimals),
                                 rappel->RU_Intitule.text());
}

} // namespace ravo

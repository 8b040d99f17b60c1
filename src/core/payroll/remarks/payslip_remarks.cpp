#include "core/payroll/remarks/payslip_remarks.h"
#include "core/payroll/remarks/told_arrears.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/days_given_back.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/former_rates.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/monthly_items_back.h"
#include "core/payroll/calculation/taken_back_by_hand.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/values_by_contract.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/payroll/questions/answers.h"
#include "core/payroll/remarks/past_elsewhere.h"
#include "core/payroll/remarks/payslip_remark.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

// What he owes of his health cover in a month without pay; nothing when that isn't why he owes.
const F_RUB* unpaidHealthCover(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (CALCCST_LitValeurCumul(contexte, Cumul::Brut) != 0 ||
        CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer) >= 0)
        return nullptr;
    const auto isDue = [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        return rubrique->RU_CodeMemo.text() == memoSante && ligne.estActive() &&
               ligne.valeur(Element::MontantSalarial) > 0;
    };
    const auto& rubriques = contexte.donnees->rubriquesActives();
    const auto found = std::ranges::find_if(rubriques, isDue);
    return found == rubriques.end() ? nullptr : *found;
}

// Whether his last payslip paid nothing either, and left him owing.
bool owedLastMonth(const BulletinCalcule& bulletin)
{
    const DayNumber debut = bulletin.periode.debut;
    HistoriqueDePaie paie;
    paie.read(*bulletin.contexte.salarie, {AjouteMois(debut, -1), addDays(debut, -1)});
    if (paie.bulletins().empty())
        return false;
    const auto cumul = [&](int numero) {
        const auto& cumuls = paie.bulletins().back().cumuls;
        const auto found = cumuls.find(numero);
        return found == cumuls.end() ? 0 : found->second;
    };
    return cumul(Cumul::Brut) == 0 && cumul(Cumul::NetAPayer) < 0;
}

void remarkNegativePay(const BulletinCalcule& bulletin)
{
    const int decimals = bulletin.contexte.decimales.montant;
    const bool isLast = partEnDevant(bulletin);
    if (const F_RUB* rubrique = isLast ? nullptr : unpaidHealthCover(bulletin)) {
        const QString net =
            formatAmount(-CALCCST_LitValeurCumul(bulletin.contexte, Cumul::NetAPayer), decimals);
        if (!reprendLeNetNegatif(bulletin.contexte))
            bulletin.say(u"CALMSP", rubrique->RU_Intitule.text(), net);
        else if (!owedLastMonth(bulletin))
            bulletin.say(u"CALMSR", rubrique->RU_Intitule.text(), net);
        return;
    }
    for (const auto& [cumul, key] :
         {std::pair(Cumul::Brut, u"CAL10"), {Cumul::NetAPayer, u"CAL11"}}) {
        const double amount =
            ArrondiDecimales(decimals, CALCCST_LitValeurCumul(bulletin.contexte, cumul));
        if (amount < 0 && !(isLast && cumul == Cumul::NetAPayer))
            bulletin.say(key, formatAmount(amount, decimals));
    }
}

// Closed payslips paid days outside his contract.
bool hasDaysToGiveBack(const BulletinCalcule& bulletin)
{
    return !joursARegler(bulletin.contexte, bulletin.periode.debut).enTrop.empty();
}

// Or none has paid some of it: another remark says what to do.
bool hasDaysToSettle(const BulletinCalcule& bulletin)
{
    const JoursARegler jours = joursARegler(bulletin.contexte, bulletin.periode.debut);
    return !jours.enTrop.empty() || !jours.impayes.empty();
}

// What earlier payslips that ended below 0 left: another remark says it.
bool owesANet(const BulletinCalcule& bulletin)
{
    const F_CUMSAL* owed = cumulNomme(bulletin.contexte, "NET_DU");
    if (!owed)
        return false;
    const TValeursPeriodes& du = owed->VB_.ValeurCum_;
    return du.Mois + du.Annee + du.Intermediaire > 0;
}

// As a net below 0 that he has paid back: they make nought together, and are still to be booked.
bool settlesAmounts(const Class_BulletinSalarie& lignes)
{
    return std::ranges::any_of(lignes.lignes<F_BNSSAL>(), [](const F_BNSSAL* ligne) {
        return ligne->RB_Rub_.Valeur_MontantSal != 0;
    });
}

// He would be paid nothing, and nothing else would tell. Whoever left stays in the payroll until
// that is taken back, and would have such a payslip each month. Beside one that was closed alone it
// is as it should be.
void remarkEmptyPayslip(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const Class_BulletinSalarie& lignes = *contexte.bulletin;
    if (lignes.lignes<F_BNSSAL>().empty() && lignes.lignes<F_COTSAL>().empty())
        bulletin.remarques << programText(u"CAL95");
    else if (suitSonDepart(bulletin.contexte) &&
             !suitUnBulletinDuMois(bulletin.fiche(), bulletin.periode.debut) &&
             CALCCST_LitValeurCumul(contexte, Cumul::Brut) == 0 &&
             CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer) == 0 &&
             !hasDaysToSettle(bulletin) && !owesANet(bulletin) && !settlesAmounts(lignes))
        bulletin.remarques << programText(u"CALCPV");
}

// What closed payslips withheld of that part of their pay: the default scale has no rate for what
// is below 0.
double impotDejaRetenu(const BulletinCalcule& bulletin, const F_RUB& rubrique,
                       const std::vector<Periode>& repris, double net)
{
    if (repris.empty())
        return 0;
    const Periode mois{DonneDebutDeMois(repris.front().debut), DonneFinDeMois(repris.back().fin)};
    HistoriqueDePaie paie;
    paie.readEarlier(*bulletin.contexte.salarie, mois);
    const double retenu = paie.rubrique(rubrique.RU_Rubrique, int(Element::MontantSalarial), mois);
    const double base = paie.rubrique(rubrique.RU_Rubrique, int(Element::Base), mois);
    return base <= 0 ? 0 : retenu * std::max(net / base, -1.0);
}

// What the days that are taken back from him leave on his payslip: they still raise his ceiling,
// and their income tax stays withheld.
void remarkDaysTakenBack(const BulletinCalcule& bulletin, const std::vector<Periode>& repris)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const F_CST* plafond = contexte.donnees->constanteDuCumul(Cumul::PlafondSalarie);
    const std::optional<double> mensuel = valueOf(contexte, "PLAF_MOIS");
    const F_CUMSAL* retenu = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::PlafondSalarie);
    const bool isRepris = retenu && estRepris(retenu->VB_.ElementCum);
    if (plafond && mensuel && bulletin.fiche().FP_NbFichesMUL == 0 && !isRepris) {
        double attendu = CALCCST_CalculUneConstante(
            contexte, defautDuCumul(*contexte.donnees, *plafond,
                                    bulletin.fiche().FP_Salaire_.BulletinModele));
        attendu -= *mensuel * moisAuChiffreDAlors(contexte, repris, "PLAFOND");
        attendu = ArrondiDecimales(decimals, attendu);
        if (ArrondiDecimales(decimals, CALCCST_LitValeurCumul(contexte, Cumul::PlafondSalarie)) !=
            attendu)
            return bulletin.say(u"CAL85", formatAmount(attendu, decimals),
                                plafond->CT_Intitule.text()); // the tax depends on it
    }

    const double net = valueOrZero(contexte, "PAS_NET");
    if (net >= 0)
        return;
    const bool hasDefaultScale = valueOrZero(contexte, "TX_IMPOT") < 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_CodeMemo.text() != memoImpot || !ligne.estActive())
            continue;
        const double rendu = ligne.valeur(Element::MontantSalarial);
        const double impot = ArrondiDecimales(
            decimals, hasDefaultScale ? impotDejaRetenu(bulletin, *rubrique, repris, net)
                                      : net * valueOrZero(contexte, "PAS_TAUX") / 100);
        if (impot != 0 && (hasDefaultScale ? rendu == 0 : rendu != impot))
            bulletin.say(u"CAL86", rubrique->RU_Intitule.text(), formatAmount(impot, decimals));
    }
}

// What a payslip paid for days that he wasn't there. An absence that is learnt late gives premiums
// and meals back by itself; of days beside a contract nothing counts them any more.
QString payeEnTropDe(ContexteEvaluation& contexte, const Periode& jours)
{
    const PayeEnTrop paye = payeEnTrop(contexte, {jours});
    const int decimals = contexte.decimales.montant;
    QString remark;
    if (!paye.sesHeures)
        remark += programText(u"CAL19S").arg(formatAmount(paye.salaire, decimals),
                                             formatAmount(paye.heures));
    if (!paye.sesHeures && !comptesParLaCaisse(contexte))
        remark += programText(u"CAL19C").arg(formatAmount(ArrondiDecimales(2, paye.conges)));
    QStringList nombres;
    for (const auto& [rubrique, enTrop] : paye.nombres) {
        // What is typed replaces what the line has of its own, as a night that is learnt late.
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double sien = ligne.estActive() ? ligne.valeur(Element::Nombre).get() : 0;
        if (sien >= 0 && !(ligne.estActive() && ligne.operande(Element::Nombre).isEntered()))
            nombres << formatAmount(sien - enTrop) + " « " + rubrique->RU_Intitule.text() + " »";
    }
    return nombres.isEmpty() ? remark : remark + programText(u"CAL19R").arg(nombres.join(", "));
}

// The leave of these days is typed, and replaces what an absence that is learnt with them takes.
void remarkLeaveTakenBack(const BulletinCalcule& bulletin, const std::vector<Periode>& repris,
                          double typed)
{
    constexpr double negligible = 0.02;
    ContexteEvaluation& contexte = bulletin.contexte;
    const std::optional<double> sansAbsence = valueOf(contexte, "CP_TRAVAIL");
    const std::optional<double> acquis = valueOf(contexte, "CP_PERIODE");
    const F_CST* variable = contexte.donnees->constanteDuCumul(Cumul::CongesAcquis);
    if (!sansAbsence || !acquis || !variable)
        return;
    const double perdus = *sansAbsence - *acquis;
    const double rendus = moisDe(repris) * valueOrZero(contexte, "CONGE1");
    const bool lacksThem = std::abs(typed - (*sansAbsence - rendus)) < std::abs(perdus) / 2;
    if (std::abs(perdus) > negligible && lacksThem)
        bulletin.say(u"CALCPR", variable->CT_Intitule.text(),
                     formatAmount(ArrondiDecimales(2, *acquis - rendus)));
}

// A salary pays a month at most: of a longer period, the first days need a payslip of their own.
std::optional<Periode> joursDUnAutreBulletin(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    if (type == TypeSalaire::Aucun || type == TypeSalaire::Horaire)
        return std::nullopt;
    const Periode jours =
        joursAPayer(contexte.donnees->file<F_HAFF>(), bulletin.fiche(), bulletin.periode);
    const DayNumber lendemain = addDays(jours.fin, 1);
    // The month before may have no such day.
    const DayNumber payes = std::min(AjouteMois(lendemain, -1),
                                     DonneFinDeMois(AjouteMois(DonneDebutDeMois(lendemain), -1)));
    if (!isBefore(jours.debut, payes))
        return std::nullopt;
    return Periode{jours.debut, addDays(payes, -1)};
}

// He came later than closed payslips knew, and this one takes those days back: it says so, since a
// wrong date would cost him them.
void remarkLateStart(const BulletinCalcule& bulletin, const std::vector<Periode>& payes)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (payes.empty() || suitSonDepart(contexte) || !heures || !estRepris(heures->VB_.ElementCum))
        return;
    bulletin.say(u"CALPTA", FormateDate(bulletin.fiche().FP_Societe_.DateDEmbauche),
                 FormateDate(payes.front().debut),
                 formatAmount(payeEnTrop(contexte, payes).salaire, contexte.decimales.montant));
}

// His leave was paid as that of somebody who leaves, until it is taken back on a line of its own.
void remarkPaidDeparture(const BulletinCalcule& bulletin, DayNumber depart)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const bool isTakenBack =
        std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
            const LigneBulletin ligne(*contexte.bulletin, *rubrique);
            return estPayeeAuDepart(*rubrique) && ligne.estActive() &&
                   ligne.valeur(Element::MontantSalarial) < 0;
        });
    F_RENSSAL parti = bulletin.fiche();
    if (isTakenBack || parti.FP_Societe_.DateDepart != 0)
        return;
    parti.FP_Societe_.DateDepart = depart;
    const QString remark = departDejaIndemnise(contexte.fichiers, parti, bulletin.fiche());
    if (!remark.isEmpty())
        bulletin.remarques << remark;
}

// Closed payslips took them back for a date that was wrong. This one gives them to him, unless
// somebody typed its salary.
void remarkDaysGivenBack(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const std::vector<Periode> jours = joursARendre(contexte);
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    const bool sontRendus = heures && estRepris(heures->VB_.ElementCum);
    for (const Periode& each : sansSesJoursLibres(contexte, jours)) {
        const QString salaire =
            formatAmount(payeEnTrop(contexte, {each}).salaire, contexte.decimales.montant);
        bulletin.say(sontRendus ? u"CALREN" : u"CALRET", FormateDate(each.debut),
                     FormateDate(each.fin), salaire);
    }
    if (!jours.empty() && jours.front().debut > bulletin.fiche().FP_Societe_.DateDEmbauche)
        remarkPaidDeparture(bulletin, addDays(jours.front().debut, -1));
}

// Whoever has a gross pay of the year without a payslip brings it from another program.
void remarkDaysToSettle(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (bulletin.fiche().FP_Salaire_.DateDeCloture == 0 &&
        CALCCST_LitValeurCumul(contexte, Cumul::Brut, ValeurCumul::Annee) != 0)
        return;
    JoursARegler jours = joursARegler(bulletin.contexte, bulletin.periode.debut);
    if (const auto autres = joursDUnAutreBulletin(bulletin))
        jours.impayes.push_back(*autres);
    for (const Periode& each : jours.impayes) {
        const bool mayHaveItsPayslip = situeFinDePaie(each.debut) != FinDePaie::HorsAnnee;
        bulletin.say(mayHaveItsPayslip ? u"CAL15" : u"CAL17", FormateDate(each.debut),
                     FormateDate(each.fin));
    }
    if (!jours.aRendre.empty())
        remarkDaysGivenBack(bulletin);
    if (jours.enTrop.empty() ||
        reprendDuSalaire(bulletin.contexte, jours.enTrop, ValeurCumul::Mois))
        return;
    // Of those on which he was absent he had been paid nothing.
    const std::vector<Periode> payes = sansSesAbsences(bulletin.contexte, jours.enTrop);
    const bool hisHours = nAPayeQueSesHeures(bulletin.contexte, jours.enTrop);
    const F_CUMSAL* acquis = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesAcquis);
    const bool leaveIsTyped = acquis && acquis->VB_.ElementCum.isTyped();
    if (hisHours ? !leaveIsTyped
                 : !reprendDuSalaire(bulletin.contexte, jours.enTrop, ValeurCumul::Intermediaire)) {
        for (const Periode& each : sansSesJoursLibres(bulletin.contexte, jours.enTrop)) {
            const bool caisse = comptesParLaCaisse(contexte);
            const QString remark = programText(hisHours ? caisse ? u"CALHOF" : u"CALHOC"
                                               : caisse ? u"CAL19F"
                                                        : u"CAL19")
                                       .arg(FormateDate(each.debut), FormateDate(each.fin));
            bulletin.remarques << remark + payeEnTropDe(bulletin.contexte, each);
        }
    }
    if (leaveIsTyped && !estRepris(acquis->VB_.ElementCum))
        remarkLeaveTakenBack(bulletin, payes, acquis->VB_.ElementCum.value());
    remarkLateStart(bulletin, payes);
    remarkDaysTakenBack(bulletin, payes);
}

void remarkPeriod(const BulletinCalcule& bulletin)
{
    const QString remark = remarqueFinDePaie(bulletin.periode.fin);
    if (!remark.isEmpty())
        bulletin.remarques << remark;
}

// A closed month that is paid late has today's value of whatever keeps none of before. Those that
// were given back for it have a recent date too.
void remarkFormerRates(const BulletinCalcule& bulletin)
{
    const DayNumber fin = bulletin.periode.fin;
    const FinDePaie place = situeFinDePaie(fin);
    const bool wasPaidHere = place == FinDePaie::AvantLeMois && fin >= premierMoisPaye();
    if (place != FinDePaie::AnneePrecedente && !wasPaidHere)
        return;
    const DayNumber typed = finDesSaisies(fin);
    QStringList changed;
    for (const F_CST& constante : records(bulletin.contexte.donnees->file<F_CST>(), 1)) {
        const DayNumber since = std::max(constante.CT_DateModification.get(),
                                         constante.CT_DateDeDebutDApplication.get());
        if (since > typed && !gardeSesValeurs(*bulletin.contexte.donnees, constante))
            changed << constante.CT_Code.text().trimmed();
    }
    if (!changed.isEmpty() &&
        !estAuxTauxDuMois(bulletin.contexte, {DonneDebutDeMois(fin), DonneFinDeMois(fin)}, changed))
        bulletin.say(u"CAL64", FormateDate(fin), changed.join(", "));
}

// Dated events add to what was typed in a variable of the month: the same leave, entered in both
// ways, counts twice. Typed as a whole that was less than theirs, it is below 0 once they go. That
// of days that were paid outside his contract is below 0 too, and was asked for. Days of leave
// without dates are paid by the employer, though a fund pays them.
void remarkTypedVariables(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    for (const F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        const Operand& operande = cumul->VB_.ElementCum;
        const double typed = operande.isCode() ? 0 : operande.value();
        const double dated = cumul->VB_.ValeurEvt;
        const bool paidTwice = typed > 0 && cumul->VB_Numero == Cumul::CongesPris &&
                               bulletin.fiche().FP_CodeCaisseDeCongesPayes != 0 &&
                               valueOrZero(contexte, "CP_REP_MB") > 0;
        if (typed == 0 || (dated <= 0 && typed > 0 && !paidTwice))
            continue;
        const F_CST* constante = contexte.donnees->constanteDuCumul(cumul->VB_Numero);
        if (!constante || !isVariableDuMois(*constante))
            continue;
        const QString title = constante->CT_Intitule.text();
        if (paidTwice)
            bulletin.say(u"CALCAI", title);
        else if (typed > 0)
            bulletin.say(u"CAL80", title, formatAmount(typed), formatAmount(dated));
        else if (typed + dated < 0 && !hasDaysToGiveBack(bulletin) &&
                 !suitSonDepart(bulletin.contexte))
            bulletin.say(u"CAL81", title, formatAmount(typed + dated));
    }
}

// A digit too many: 200 vouchers in a month take half of a pay.
void remarkTooManyMeals(const BulletinCalcule& bulletin)
{
    constexpr int mealsADay = 2;
    const ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber fin = bulletin.periode.fin;
    const int days = daysBetween(DonneDebutDeMois(fin), DonneFinDeMois(fin)) + 1;
    for (const int code : {Rubrique::Repas, Rubrique::TitresRestaurant}) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double nombre = ligne.estActive() ? ligne.valeur(Element::Nombre).get() : 0;
        if (nombre > mealsADay * days)
            bulletin.say(u"CALNBR", rubrique->RU_Intitule.text(), formatAmount(nombre),
                         QString::number(days));
    }
}

// His record has the number of a rate of accidents, which another establishment may not have: then
// his payslip has the rate of the constants, though that establishment has its own.
void remarkAccidentRate(const BulletinCalcule& bulletin)
{
    const std::size_t numero = bulletin.fiche().FP_DAS_.Taux_AT;
    const F_ETA* site = bulletin.contexte.donnees->etablissement(bulletin.fiche().FP_Etab_.Code);
    const auto isTyped = [](const TTarifAT& tarif) { return tarif.Taux != 0; };
    if (!site || numero == 0 || numero > site->ET_.AT_.size() ||
        isTyped(site->ET_.AT_[numero - 1]) || std::ranges::none_of(site->ET_.AT_, isTyped))
        return;
    if (const auto taux = valueOf(bulletin.contexte, "TX_AT"))
        bulletin.say(u"CALTAT", QString::number(numero), formatAmount(*taux));
}

// In the first month, whoever has a past must bring it. Later only his leave may still tell that it
// was never given; others may take theirs in advance.
void remarkPastElsewhere(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (isPremierMois()) {
        const QString missing = passeManquant(contexte);
        if (!missing.isEmpty())
            bulletin.remarques << missing;
        bulletin.remarques << defautsDuPasse(contexte, Reprise::Faite);
        return;
    }
    const double taken = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    // Those that a departure had settled, and that this payslip gives him again.
    const F_CUMSAL* ajoutes = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesSupplementaires);
    const double rendus = ajoutes && estRepris(ajoutes->VB_.ElementCum)
                              ? ajoutes->VB_.ValeurCum_.Intermediaire.get()
                              : 0;
    const double left = bulletin.fiche().FP_Conges_.ResteAPrendre + rendus - taken -
                        CALCCST_LitValeurCumul(contexte, Cumul::CongesPris, ValeurCumul::Mois);
    if (taken <= 0 || left >= 0 || bulletin.fiche().FP_CodeCaisseDeCongesPayes != 0)
        return;
    // In whole days (article L3141-7)
    const double earned =
        joursEntiers(bulletin.fiche().FP_Conges_.AcquisEnCours +
                     CALCCST_LitValeurCumul(contexte, Cumul::CongesAcquis) +
                     CALCCST_LitValeurCumul(contexte, Cumul::CongesAcquis, ValeurCumul::Mois));
    if (manqueDesCongesDAvant(contexte))
        bulletin.say(u"CAL58", formatAmount(left));
    else if (left + earned < 0 && bulletin.fiche().FP_Societe_.DateDepart == 0)
        bulletin.say(u"CAL101", formatAmount(-left - earned));
}

void remarkAll(const BulletinCalcule& bulletin)
{
    for (const auto remark : {remarkEmptyPayslip,
                              remarkUnplannedStay,
                              remarkUnplannedArrival,
                              remarkPartOfAPeriod,
                              remarkDaysToSettle,
                              remarkLeaveAfterDeparture,
                              remarkLeaveAfterHisReturn,
                              remarkLeaveGivenBackInPart,
                              remarkEndedContract,
                              remarkAbsenceNotWithheld,
                              remarkHoursTakenBack,
                              remarkBenefitsOfTheStoppages,
                              remarkSalaryKeptElsewhere,
                              remarkSalaryNotKept,
                              remarkSalaryKeptTooLate,
                              remarkAllowancesOfAHalfTime,
                              remarkSalaryKeptForDaysWorked,
                              remarkLeaveOfAbsence,
                              remarkLeaveOfASwappedPost,
                              remarkLeaveOfLastYear,
                              remarkUnpaidStandstill,
                              remarkWholeBonuses,
                              remarkBenefitOfTheArrival,
                              remarkVariablesWithoutLine,
                              remarkExtraHoursWithoutLine,
                              remarkLeaveNotWithheld,
                              remarkUnusedPass,
                              remarkStillSwitchedOff,
                              remarkInstalment,
                              remarkSeizure,
                              remarkExemptSums,
                              remarkDeparture,
                              remarkDepartureSums,
                              remarkSettledLeaveTakenBack,
                              remarkPeriod,
                              remarkFormerRates,
                              remarkStoppedLoans,
                              remarkLostAdvance,
                              remarkPendingAdvance,
                              remarkApprenticeship,
                              remarkOfficer,
                              remarkLateSalary,
                              remarkEndedAmendment,
                              remarkNoSalary,
                              remarkDailyWage,
                              remarkMinimumWage,
                              remarkHugeSalary,
                              remarkHugePriceOfLeave,
                              remarkUntypedHours,
                              remarkWeeksWithoutHours,
                              remarkTypedVariables,
                              remarkTooManyMeals,
                              remarkAccidentRate,
                              remarkForgottenOvertime,
                              remarkUnearnedRest,
                              remarkUnrecordedEvents,
                              remarkPastElsewhere,
                              remarkSplitLeave})
        remark(bulletin);
}

} // namespace

void situeLeBulletin(ContexteEvaluation& contexte, Periode periode)
{
    contexte.dateDePaie = contexte.fiche->FP_Salaire_.DateDePaie;
    contexte.debutPeriode = periode.debut;
    contexte.finPeriode = periode.fin;
    contexte.finDuMois = DonneFinDeMois(periode.fin);
    suisLesContrats(contexte);
}

QStringList remarquesDuBulletin(FileOwner& fichiers, Periode periode, bool signalerNegatifs,
                                bool indemnitesAVenir)
{
    ContexteEvaluation contexte(fichiers);
    situeLeBulletin(contexte, periode);
    QStringList remarques;
    RappelsDemandes rappels;
    const BulletinCalcule bulletin{contexte, periode, remarques, &rappels};
    if (signalerNegatifs) {
        remarkNegativePay(bulletin);
        remarkOwedNet(bulletin);
    }
    if (!indemnitesAVenir) {
        remarkMissingIndemnity(bulletin);
        remarkNotice(bulletin);
    }
    remarkAll(bulletin);
    suisLesRappelsDemandes(bulletin, remarkAll);
    return remarques;
}

} // namespace ravo

#include "core/payroll/remarks/payslip_remarks.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/former_rates.h"
#include "core/payroll/calculation/model_application.h"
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
    if (const F_RUB* rubrique = unpaidHealthCover(bulletin)) {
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
        if (amount < 0)
            bulletin.say(key, formatAmount(amount, decimals));
    }
}

// Closed payslips paid days outside his contract.
bool hasDaysToGiveBack(const BulletinCalcule& bulletin)
{
    return !joursARegler(bulletin.contexte, bulletin.periode.debut).enTrop.empty();
}

// A further payslip, of somebody who had left before: what is below 0 on it takes back what others
// paid.
bool followsHisDeparture(const BulletinCalcule& bulletin)
{
    return bulletin.fiche().FP_EtatPaieComplementaire != EtatComplementaire::Aucun &&
           estSonDernierBulletin(bulletin.fiche(), addDays(bulletin.periode.debut, -1));
}

// He would be paid nothing, and nothing else would tell. Whoever left stays in the payroll until
// that is taken back, and would have such a payslip each month.
void remarkEmptyPayslip(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const Class_BulletinSalarie& lignes = *contexte.bulletin;
    if (lignes.lignes<F_BNSSAL>().empty() && lignes.lignes<F_COTSAL>().empty())
        bulletin.remarques << programText(u"CAL95");
    else if (followsHisDeparture(bulletin) && CALCCST_LitValeurCumul(contexte, Cumul::Brut) == 0 &&
             CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer) == 0 &&
             !hasDaysToGiveBack(bulletin))
        bulletin.remarques << programText(u"CALCPV");
}

// What the days that are taken back from him leave on his payslip: they still raise his ceiling,
// and their income tax stays withheld.
void remarkDaysTakenBack(const BulletinCalcule& bulletin, const std::vector<Periode>& repris)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const F_CST* plafond = contexte.donnees->constanteDuCumul(Cumul::PlafondSalarie);
    const std::optional<double> mensuel = valueOf(contexte, "PLAF_MOIS");
    if (plafond && mensuel && bulletin.fiche().FP_NbFichesMUL == 0) {
        double attendu = CALCCST_CalculUneConstante(
            contexte, defautDuCumul(*contexte.donnees, *plafond,
                                    bulletin.fiche().FP_Salaire_.BulletinModele));
        attendu -= *mensuel * moisDe(repris);
        attendu = ArrondiDecimales(decimals, attendu);
        if (ArrondiDecimales(decimals, CALCCST_LitValeurCumul(contexte, Cumul::PlafondSalarie)) !=
            attendu)
            return bulletin.say(u"CAL85", formatAmount(attendu, decimals),
                                plafond->CT_Intitule.text()); // the tax depends on it
    }

    const double net = valueOrZero(contexte, "PAS_NET");
    if (net >= 0)
        return;
    // The default scale has no rate for it.
    const double impot = ArrondiDecimales(decimals, net * valueOrZero(contexte, "PAS_TAUX") / 100);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_CodeMemo.text() != memoImpot || !ligne.estActive())
            continue;
        const double rendu = ligne.valeur(Element::MontantSalarial);
        if (impot != 0 && rendu != impot)
            bulletin.say(u"CAL86", rubrique->RU_Intitule.text(), formatAmount(impot, decimals));
        else if (rendu == 0 && valueOrZero(contexte, "TX_IMPOT") < 0)
            bulletin.say(u"CAL87", rubrique->RU_Intitule.text());
    }
}

// Whether his payslips of those months paid the hours that he had worked, which somebody typed: no
// salary of the days that he wasn't there.
bool onlyPaidHisHours(const BulletinCalcule& bulletin, const std::vector<Periode>& jours)
{
    constexpr double rounding = 0.01;
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (bulletin.fiche().FP_Salaire_.Type != TypeSalaire::Horaire)
        return false;
    HistoriqueDePaie paie;
    paie.read(*contexte.salarie,
              {DonneDebutDeMois(jours.front().debut), DonneFinDeMois(jours.back().fin)});
    return std::ranges::none_of(paie.bulletins(), [](const BulletinPaye& paye) {
        const auto heures = paye.cumuls.find(Cumul::HeuresPeriode);
        const auto contrat = paye.cumuls.find(Cumul::HoraireContrat);
        return !paye.ouvert && heures != paye.cumuls.end() && contrat != paye.cumuls.end() &&
               std::abs(heures->second - contrat->second) < rounding;
    });
}

// His leave is on no payslip: a fund counts it.
bool comptesParLaCaisse(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_CodeCaisseDeCongesPayes != 0;
}

// What `compte` answers as if he had still been employed on these days.
template <typename Compte>
auto sansSonDepart(ContexteEvaluation& contexte, const Periode& jours, const Compte& compte)
{
    F_RENSSAL present = *contexte.fiche;
    auto& presence = present.FP_Societe_;
    presence.DateDEmbauche = std::min(presence.DateDEmbauche.get(), jours.debut);
    presence.DateDepart = 0;
    const QScopedValueRollback employed(contexte.fiche, &present);
    return compte();
}

// What a payslip paid for days that he wasn't there: their part of the planned hours of their
// month, or what his clock doesn't have. Absences may have withheld some of them.
QString salaireEnTrop(ContexteEvaluation& contexte, const Periode& jours)
{
    const HeuresPrevues prevues(contexte, jours);
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    auto absences = sansSonDepart(contexte, jours,
                                  [&] { return absencesParJour(contexte, evenements, jours); });
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    double heures = 0, salaire = 0, duMois = 0;
    ContratDuJour contrat;
    for (const DayNumber jour : joursDe(jours)) {
        if (jour == DonneDebutDeMois(jour) || !contient(contrat.jours, jour)) {
            contrat = contratConvenu(contexte, jour);
            duMois = heuresDuSalaire(contexte, jour);
        }
        const double payees =
            prevues(jour, HeuresPrevues::CommeLesAutresJours) - absences[jour].heures;
        const double part = duMois == 0 ? 0 : std::max(0.0, payees) / duMois;
        heures += part * contrat.heures;
        salaire += part * (isByTheHour ? contrat.heures * contrat.tauxHoraire : contrat.salaire);
    }
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    if (const std::optional<double> pointees = heuresPayeesEnTrop(contexte, mois)) {
        heures = *pointees;
        salaire = heures * contrat.tauxHoraire;
    }
    const int decimals = contexte.decimales.montant;
    const std::vector<Periode> repris(1, jours);
    const QString remark =
        programText(u"CAL19S").arg(formatAmount(ArrondiDecimales(decimals, salaire), decimals),
                                   formatAmount(ArrondiDecimales(2, heures)));
    return comptesParLaCaisse(contexte)
               ? remark
               : remark + programText(u"CAL19C").arg(formatAmount(ArrondiDecimales(
                              2, moisDe(repris) * valueOrZero(contexte, "CONGE1"))));
}

// Premiums and meals that closed payslips gave for these days. An absence that is learnt late gives
// them back by itself; after a departure nothing counts his days any more.
QString nombresEnTrop(ContexteEvaluation& contexte, const Periode& jours)
{
    constexpr std::pair<int, int> majorations[] = {{306, 101}, {307, 102}, {308, 103}};
    constexpr int panier = 8130;
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, mois);
    QStringList nombres;
    const auto add = [&](int item, const auto& deCesJours) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        const double donnes = rubrique ? paie.rubrique(item, int(Element::Nombre), mois) : 0;
        if (donnes <= 0)
            return;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const bool isTakenBack = ligne.estActive() && ligne.valeur(Element::Nombre) < 0;
        const double enTrop = ArrondiDecimales(2, std::min(donnes, deCesJours(donnes)));
        if (enTrop > 0 && !isTakenBack)
            nombres << formatAmount(enTrop) + " « " + rubrique->RU_Intitule.text() + " »";
    };
    for (const auto& [item, ponderation] : majorations) {
        add(item, [&, ponderation = ponderation](double) {
            return sansSonDepart(contexte, jours,
                                 [&] { return heuresPeseesPrevues(contexte, ponderation, jours); });
        });
    }
    const HeuresPrevues prevues(contexte, jours);
    int travail = 0;
    for (const DayNumber jour : joursDe(jours))
        travail += prevues(jour) > 0;
    const auto repas = [&](double donnes) {
        const double payes = sansSonDepart(contexte, mois, [&] {
            return joursAvecRepas(contexte, mois, PostesConnus::QuandPayes);
        });
        return travail * std::max(1.0, payes == 0 ? 1 : std::round(donnes / payes)); // a day
    };
    for (const int item : {Rubrique::Repas, panier, Rubrique::TitresRestaurant})
        add(item, repas);
    return nombres.isEmpty() ? QString() : programText(u"CAL19R").arg(nombres.join(", "));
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
    const DayNumber payes = AjouteMois(addDays(jours.fin, 1), -1);
    if (!isBefore(jours.debut, payes))
        return std::nullopt;
    return Periode{jours.debut, addDays(payes, -1)};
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
    if (jours.enTrop.empty() || reprendDuSalaire(bulletin.contexte, ValeurCumul::Mois))
        return;
    const bool hisHours = onlyPaidHisHours(bulletin, jours.enTrop);
    const F_CUMSAL* acquis = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesAcquis);
    const bool leaveIsTyped = acquis && acquis->VB_.ElementCum.isTyped();
    if (hisHours ? !leaveIsTyped
                 : !reprendDuSalaire(bulletin.contexte, ValeurCumul::Intermediaire)) {
        for (const Periode& each : jours.enTrop) {
            const bool caisse = comptesParLaCaisse(contexte);
            QString remark = programText(hisHours ? caisse ? u"CALHOF" : u"CALHOC"
                                         : caisse ? u"CAL19F"
                                                  : u"CAL19")
                                 .arg(FormateDate(each.debut), FormateDate(each.fin));
            if (!hisHours)
                remark += salaireEnTrop(bulletin.contexte, each);
            remark += nombresEnTrop(bulletin.contexte, each);
            bulletin.remarques << remark;
        }
    }
    if (leaveIsTyped)
        remarkLeaveTakenBack(bulletin, jours.enTrop, acquis->VB_.ElementCum.value());
    remarkDaysTakenBack(bulletin, jours.enTrop);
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
    QStringList changed;
    for (const F_CST& constante : records(bulletin.contexte.donnees->file<F_CST>(), 1)) {
        const DayNumber since = std::max(constante.CT_DateModification.get(),
                                         constante.CT_DateDeDebutDApplication.get());
        if (since > fin && !gardeSesValeurs(*bulletin.contexte.donnees, constante))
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
                 !followsHisDeparture(bulletin))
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
        bulletin.remarques << defautsDuPasse(contexte);
        return;
    }
    const double taken = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    const double left = bulletin.fiche().FP_Conges_.ResteAPrendre - taken -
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

} // namespace

QStringList remarquesDuBulletin(FileOwner& fichiers, Periode periode, bool signalerNegatifs,
                                bool indemnitesAVenir)
{
    ContexteEvaluation contexte(fichiers);
    contexte.dateDePaie = contexte.fiche->FP_Salaire_.DateDePaie;
    contexte.debutPeriode = periode.debut;
    contexte.finPeriode = periode.fin;
    contexte.finDuMois = DonneFinDeMois(periode.fin);
    suisLesContrats(contexte);
    QStringList remarques;
    const BulletinCalcule bulletin{contexte, periode, remarques};
    if (signalerNegatifs) {
        remarkNegativePay(bulletin);
        remarkOwedNet(bulletin);
    }
    if (!indemnitesAVenir) {
        remarkMissingIndemnity(bulletin);
        remarkNotice(bulletin);
    }
    for (const auto remark : {remarkEmptyPayslip,
                              remarkUnplannedStay,
                              remarkUnplannedArrival,
                              remarkPartOfAPeriod,
                              remarkDaysToSettle,
                              remarkLeaveAfterDeparture,
                              remarkLeaveAfterHisReturn,
                              remarkEndedContract,
                              remarkAbsenceNotWithheld,
                              remarkBenefitsOfTheStoppages,
                              remarkSalaryKeptElsewhere,
                              remarkSalaryNotKept,
                              remarkSalaryKeptTooLate,
                              remarkAllowancesOfAHalfTime,
                              remarkSalaryKeptForDaysWorked,
                              remarkLeaveOfAbsence,
                              remarkLeaveOfASwappedPost,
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
                              remarkUntypedHours,
                              remarkTypedVariables,
                              remarkTooManyMeals,
                              remarkAccidentRate,
                              remarkForgottenOvertime,
                              remarkUnearnedRest,
                              remarkUnrecordedEvents,
                              remarkPastElsewhere,
                              remarkSplitLeave})
        remark(bulletin);
    return remarques;
}

} // namespace ravo

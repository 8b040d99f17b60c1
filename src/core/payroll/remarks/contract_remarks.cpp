#include "core/payroll/calculation/salary_arrears.h"
#include "core/payroll/remarks/payslip_remark.h"

#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

double valeurDe(const BulletinPaye& paye, int item, Element element)
{
    const LignePayee* ligne = paye.ligne(item);
    return ligne ? ligne->valeurs[std::size_t(element)] : 0;
}

double cumulDe(const BulletinPaye& paye, int numero)
{
    const auto cumul = paye.cumuls.find(numero);
    return cumul == paye.cumuls.end() ? 0 : cumul->second;
}

// The payslips of his contract that were closed here this year without that item, which this one
// has. They are read only when none of this year had it.
std::vector<BulletinPaye> closedWithout(const BulletinCalcule& bulletin, const F_RUB& rubrique,
                                        Element amount)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const TotauxElement totaux = *LigneBulletin(*contexte.bulletin, rubrique).totaux(amount);
    if (totaux.mois + totaux.annee != 0)
        return {};
    const DayNumber contrat = debutDuContrat(bulletin.fiche());
    const double paid = CALCCST_LitValeurCumul(contexte, Cumul::Brut, ValeurCumul::Mois) +
                        CALCCST_LitValeurCumul(contexte, Cumul::Brut, ValeurCumul::Annee);
    if (paid == 0 || contrat == 0 || contrat >= bulletin.periode.debut)
        return {};
    const DayNumber newYear = JourDepuisDate(1, 1, DateDepuisJour(bulletin.periode.debut).annee);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie,
                     {std::max(contrat, newYear), addDays(bulletin.periode.debut, -1)});
    std::vector<BulletinPaye> without;
    for (const BulletinPaye& paye : paie.bulletins()) {
        if (!isRepris(paye.affectation) && !paye.ligne(rubrique.RU_Rubrique))
            without.push_back(paye);
    }
    return without;
}

Periode joursPayes(const BulletinCalcule& bulletin, const BulletinPaye& paye)
{
    const F_HAFF& paiement = paye.affectation;
    return {std::max(paiement.HA_DebutPaiement.get(), debutDuContrat(bulletin.fiche())),
            paiement.HA_FinPaiement};
}

QString titleOf(const BulletinCalcule& bulletin, int item)
{
    const F_RUB* rubrique = bulletin.contexte.donnees->rubrique(item);
    return rubrique ? rubrique->RU_Intitule.text() : QString();
}

// What this payslip has there.
double valeurDe(const BulletinCalcule& bulletin, const F_RUB& rubrique, Element element)
{
    return LigneBulletin(*bulletin.contexte.bulletin, rubrique).valeur(element);
}

bool isTyped(const Operand& operande)
{
    return operande.isTyped();
}

// With his other contributions, as his contract was learnt late.
bool isSettled(const BulletinCalcule& bulletin, const F_RUB& cotisation)
{
    const LigneBulletin ligne(*bulletin.contexte.bulletin, cotisation);
    return ligne && estRepris(ligne.operande(Element::MontantPatronal));
}

} // namespace

bool wasClosedWith(const BulletinCalcule& bulletin, const F_RUB& rubrique, DayNumber since)
{
    const DayNumber debut = bulletin.periode.debut;
    HistoriqueDePaie paie;
    paie.readEarlier(*bulletin.contexte.salarie, {AjouteMois(debut, -1), addDays(debut, -1)});
    return std::ranges::any_of(paie.bulletins(), [&](const BulletinPaye& paye) {
        return paye.affectation.HA_FinPaiement >= since && paye.ligne(rubrique.RU_Rubrique);
    });
}

// Who was recorded as an officer by mistake has earned no leave, nor was he insured.
void remarkFormerOfficer(const BulletinCalcule& bulletin, const F_RUB& chomage)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    double gross = 0;
    std::vector<Periode> paid;
    for (const BulletinPaye& paye : closedWithout(bulletin, chomage, Element::MontantPatronal)) {
        // An older plan may have insured him by another item.
        if (cumulDe(paye, Cumul::CongesAcquis) != 0)
            return;
        gross += cumulDe(paye, Cumul::Brut);
        paid.push_back(joursPayes(bulletin, paye));
    }
    const F_CUMSAL* acquis = gross == 0 ? nullptr : cumulNomme(contexte, "CP_ACQUIS");
    if (!acquis || isTyped(acquis->VB_.ElementCum) ||
        bulletin.fiche().FP_AssujettissementAssedic != 0 ||
        bulletin.fiche().FP_CodeCaisseDeCongesPayes != 0)
        return;
    const double days = moisDe(paid) * valueOrZero(contexte, "CONGE1");
    bulletin.say(u"CALDIR", FormateDate(debutDuContrat(bulletin.fiche())),
                 formatAmount(acquis->VB_.ValeurCum_.Intermediaire + days),
                 contexte.donnees->constanteDuCumul(acquis->VB_Numero)->CT_Intitule.text());
    if (isSettled(bulletin, chomage))
        return;
    bulletin.say(u"CALDIC", formatAmount(valeurDe(bulletin, chomage, Element::Base) + gross),
                 chomage.RU_Intitule.text(), titleOf(bulletin, Rubrique::Ags));
}

// Whoever is no employee any more takes no leave, and his payslips pay none. Whoever never was one
// has had an insurance and a reduction that he has no right to.
void remarkFormerEmployee(const BulletinCalcule& bulletin, const F_RUB& chomage)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (!wasClosedWith(bulletin, chomage) || isSettled(bulletin, chomage))
        return;
    const Periode mandat{debutDuContrat(fiche), addDays(bulletin.periode.debut, -1)};
    if (wasClosedWith(bulletin, chomage, mandat.debut)) {
        HistoriqueDePaie paie;
        paie.readEarlier(*contexte.salarie, mandat);
        const auto paid = [&](int item) {
            return paie.rubrique(item, int(Element::MontantPatronal), mandat);
        };
        return bulletin.say(u"CALMDT", FormateDate(mandat.debut),
                            formatAmount(paid(Rubrique::AssuranceChomage) + paid(Rubrique::Ags)),
                            formatAmount(-paid(Rubrique::ReductionGenerale) -
                                         paid(Rubrique::ReductionGeneraleRetraite)));
    }
    const SoldeConges solde = soldeDesConges(fiche, Get_PCumulSalarie(contexte.fichiers));
    if (const double days = solde.enCours + solde.restants;
        days > 0 && fiche.FP_CodeCaisseDeCongesPayes == 0)
        bulletin.say(u"CALDCP", formatAmount(days));
}

// An apprentice whose payslips were those of another employee has paid what he doesn't owe. What is
// left of it goes where his contributions of this month are taken off.
void remarkMissedExemption(const BulletinCalcule& bulletin, const F_RUB& exoneration)
{
    constexpr Element montant = Element::MontantSalarial;
    ContexteEvaluation& contexte = bulletin.contexte;
    double urssaf = 0, complementaire = 0, cotise = 0;
    for (const BulletinPaye& paye : closedWithout(bulletin, exoneration, montant)) {
        cotise += cumulDe(paye, Cumul::CotisationsSalariales);
        const double gross = cumulDe(paye, Cumul::Brut);
        const double limit = bulletin.value("SMIC_MENS") * bulletin.value("APP_TAUX") *
                             bulletin.value("APP_TEMPS") * moisDe({joursPayes(bulletin, paye)});
        const double free = std::min(gross, limit);
        const double paid = valeurDe(paye, Rubrique::CsgDeductible, Element::Base);
        const double due = bulletin.value("APP_ANCIEN") == 1
                               ? 0
                               : paid - free * (1 + bulletin.value("CSG_ABATT")) - (limit - free);
        const double taux = valeurDe(paye, Rubrique::CsgDeductible, Element::TauxSalarial) +
                            valeurDe(paye, Rubrique::CsgNonDeductible, Element::TauxSalarial);
        urssaf += (free * bulletin.value("APP_TX_SS") - (paid - std::max(0.0, due)) * taux) / 100;
        complementaire += free * bulletin.value("APP_TX_RC") / 100;
    }
    const F_RUB* retraite = contexte.donnees->rubrique(Rubrique::ExonerationApprentiRetraite);
    // An older plan may have exempted him by another item.
    if (urssaf == 0 || cotise < -urssaf - complementaire || !retraite ||
        !LigneBulletin(*contexte.bulletin, *retraite).estActive() ||
        isTyped(LigneBulletin(*contexte.bulletin, exoneration).operande(montant)))
        return;
    bulletin.say(u"CALAPE", FormateDate(debutDuContrat(bulletin.fiche())),
                 exoneration.RU_Intitule.text(),
                 formatAmount(valeurDe(bulletin, exoneration, montant) + urssaf),
                 formatAmount(valeurDe(bulletin, *retraite, montant) + complementaire),
                 retraite->RU_Intitule.text());
}

namespace {

// What was agreed with him from a day on.
struct Accord {
    DayNumber depuis = 0;
    double salaire = 0;
    double heures = 0; // none when the plan works them out
    bool aLHeure = false;
};

// What closed months lack of his agreements, the first of them first, after the one that his last
// payslip has still paid.
std::vector<Accord> accordsIgnores(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    // A salary may be corrected from his first day on. A history of that day stands for none.
    const auto isAChange = [=](DayNumber date) {
        return date > embauche || date == addDays(embauche, -1);
    };
    const auto agreedOn = [&](DayNumber jour) {
        ValeursDuContrat valeurs = readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type);
        F_RENSSAL alors = fiche;
        HST_RestaureALaDate(contexte.fichiers, alors, addDays(jour, -1),
                            EnsembleHistoriques().set(TypeHistorique::Salaire), &valeurs.salaire);
        const bool aLHeure = alors.FP_Salaire_.Type == TypeSalaire::Horaire;
        const Operand& salaire =
            aLHeure ? valeurs.salaire.SalaireHoraire : valeurs.salaire.SalaireBase;
        const Operand& heures = valeurs.salaire.HoraireBase;
        return salaire.isCode()
                   ? Accord()
                   : Accord{jour, salaire.value(), heures.isCode() ? 0 : heures.value(), aLHeure};
    };
    // The last day of a former salary, and the first one of the next.
    const auto lastBefore = [&](DayNumber jour) {
        const DayNumber date = HST_ChercheALaDate(contexte.fichiers, TypeHistorique::Salaire, fiche,
                                                  addDays(jour, -1));
        if (!isAChange(date))
            return std::pair(date, DayNumber(0));
        const auto historique = HST_OuvreHistoriqueSalarie(
                                    contexte.fichiers, TypeHistorique::Salaire, fiche.SA_Matricule)
                                    .as<F_HST_SALAIRE>();
        return std::pair(date, HST_JourDuNouveauSalaire(historique));
    };
    auto [date, depuis] = lastBefore(cloture);
    if (!isAChange(date)) // most have had no other salary, and no earlier month is read for them
        return {};
    const ContratDuJour dernier = contratDuJour(contexte, cloture);
    const auto hasItsSalary = [&](const Accord& accord) {
        return accord.salaire == (accord.aLHeure ? dernier.tauxHoraire : dernier.salaire);
    };
    const auto isPaid = [&](const Accord& accord) {
        constexpr double rounding = 0.01;
        const bool sameHours = !accord.aLHeure || accord.heures == 0 ||
                               std::abs(accord.heures - dernier.heures) <= rounding;
        return hasItsSalary(accord) && sameHours;
    };
    std::vector<Accord> accords;
    for (; isAChange(date); std::tie(date, depuis) = lastBefore(date)) {
        Accord accord = agreedOn(addDays(date, 1));
        if (accord.salaire <= 0 || isPaid(accord))
            return {};
        accord.depuis = depuis;
        accords.insert(accords.begin(), accord);
        const Accord avant = agreedOn(date);
        if (avant.salaire <= 0 || !hasItsSalary(avant))
            continue;
        accords.insert(accords.begin(), avant);
        return accords;
    }
    return {};
}

// About what closed payslips would have paid more, had they known these agreements: premiums and
// overtime are left out.
double estimatedSince(const BulletinCalcule& bulletin, const std::vector<Accord>& accords,
                      const std::vector<Periode>& wanted)
{
    if (wanted.empty() || accords.front().aLHeure != accords.back().aLHeure)
        return 0;
    ContexteEvaluation& contexte = bulletin.contexte;
    const int salaire = cumulDuSalaire(bulletin.fiche().FP_Salaire_.Type);
    const double avant = accords.front().salaire;
    const DayNumber depuis = accords[1].depuis;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {depuis, addDays(bulletin.periode.debut, -1)});
    double owed = 0;
    for (const BulletinPaye& paye : paie.bulletins()) {
        const Periode jours = joursPayes(bulletin, paye);
        const bool isWanted = std::ranges::any_of(wanted, [&](const Periode& unknown) {
            return contient(unknown, paye.affectation.HA_FinPaiement);
        });
        if (!isWanted || isRepris(paye.affectation) || jours.fin < depuis ||
            cumulDe(paye, salaire) != avant ||
            cumulDe(paye, Cumul::Brut) == 0) // away for the whole month
            continue;
        const auto since = std::ranges::find_if(
            accords | std::views::reverse, [&](const auto& a) { return a.depuis <= jours.fin; });
        const double convenu =
            since->depuis <= jours.debut ? since->salaire : salaireConvenu(contexte, jours);
        owed += cumulDe(paye, Cumul::SalairePeriode) * (convenu / avant - 1);
    }
    return owed;
}

constexpr double aEuro = 1;

double parMois(const BulletinCalcule& bulletin, const Accord& accord)
{
    const double heures = accord.heures != 0
                              ? accord.heures
                              : CALCCST_LitValeurCumul(bulletin.contexte, Cumul::HoraireContrat);
    return accord.salaire * (accord.aLHeure ? heures : 1);
}

// The salary of the months that were brought from another program, by their first day. Those of
// several months in one sum tell none.
std::map<DayNumber, double> salairesRepris(const BulletinCalcule& bulletin, Periode jours)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*bulletin.contexte.salarie, jours);
    std::map<DayNumber, double> salaires;
    for (const BulletinPaye& paye : paie.bulletins()) {
        if (!isRepris(paye.affectation) || estUnTotal(paye.affectation))
            continue;
        for (const F_RUB* rubrique : rubriquesDeSalaire(bulletin.contexte)) {
            const double montant = valeurDe(paye, rubrique->RU_Rubrique, Element::MontantSalarial);
            if (montant != 0)
                salaires[DonneDebutDeMois(paye.affectation.HA_Date)] += montant;
        }
    }
    return salaires;
}

// What the months that another program paid lack of these agreements, but for his absences. It may
// have known them.
double rappelDAilleurs(const BulletinCalcule& bulletin, const std::vector<Accord>& accords)
{
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber ici = premierJourRegleIci(fiche);
    const DayNumber premier =
        std::max(accords[1].depuis,
                 AjouteMois(DonneDebutDeMois(bulletin.periode.debut), -Loi::moisReclamables));
    if (ici == 0 || premier >= ici)
        return 0;
    const std::map<DayNumber, double> repris =
        salairesRepris(bulletin, {premier, addDays(ici, -1)});
    const double avant = parMois(bulletin, accords.front());
    double owed = 0;
    for (std::size_t rang = 1; rang < accords.size(); ++rang) {
        const double convenu = parMois(bulletin, accords[rang]);
        const DayNumber suivant = rang + 1 < accords.size() ? accords[rang + 1].depuis : ici;
        const DayNumber fin = addDays(std::min(suivant, ici), -1);
        for (DayNumber debut = std::max(premier, accords[rang].depuis); debut <= fin;
             debut = addDays(DonneFinDeMois(debut), 1)) {
            const DayNumber mois = DonneDebutDeMois(debut);
            const auto paye = repris.find(mois);
            if (paye != repris.end() && std::abs(paye->second - convenu) < aEuro)
                continue;
            owed += (convenu - avant) *
                    (daysBetween(debut, std::min(fin, DonneFinDeMois(debut))) + 1.0) /
                    (daysBetween(mois, DonneFinDeMois(mois)) + 1.0);
        }
    }
    return owed;
}

// In the first month nothing keeps a former salary but the pay that was brought: its months since
// he has his post have one, and the same.
void remarkSalaryOfTheFormerMonths(const BulletinCalcule& bulletin, const F_RUB& rubrique)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber poste = fiche.FP_Affectation_.DateEntree;
    const DayNumber ici = premierJourRegleIci(fiche);
    const double salaire = CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel);
    if (!isPremierMois() || fiche.FP_Salaire_.Type != TypeSalaire::Mensuel || salaire <= 0 ||
        poste <= fiche.FP_Societe_.DateDEmbauche || poste >= ici)
        return;
    const std::map<DayNumber, double> repris =
        salairesRepris(bulletin, {AjouteMois(DonneDebutDeMois(poste), -1), addDays(ici, -1)});
    if (repris.size() < 2)
        return;
    const double avant = repris.rbegin()->second;
    if (avant > salaire - aEuro || std::ranges::any_of(repris, [=](const auto& mois) {
            return std::abs(mois.second - avant) >= aEuro;
        }))
        return;
    const int decimals = contexte.decimales.montant;
    const double owed = ArrondiDecimales(
        decimals, rappelDAilleurs(bulletin, {{.salaire = avant}, {poste, salaire}}));
    bulletin.demandeUnRappel(owed, u"CALSLP", FormateDate(poste), formatAmount(avant, decimals),
                             formatAmount(salaire, decimals), formatAmount(owed, decimals),
                             rubrique.RU_Intitule.text());
}

// What closed payslips would have paid more, had each of their days had the contract that is known
// for it by now.
RappelDeSalaire rappelDesAccords(const BulletinCalcule& bulletin,
                                 const std::vector<Accord>& accords)
{
    const DayNumber depuis = accords[1].depuis;
    return calculDuRappel()
               ? calculDuRappel()(*bulletin.contexte.salarie, depuis, accords.front().aLHeure, {})
               : RappelDeSalaire{.inconnus = {{depuis, addDays(bulletin.periode.debut, -1)}}};
}

// Each line of each payslip is rounded by itself, and other hours round it otherwise.
bool isDue(double owed)
{
    constexpr double roundings = 0.05;
    return std::abs(owed) > roundings;
}

// Closed payslips have paid a change of contract that is corrected, moved or given up since. Or
// nobody answered this when it was first said.
void remarkRevisedSalary(const BulletinCalcule& bulletin, const F_RUB& rubrique)
{
    const DayNumber depuis = bulletin.fiche().FP_SalaireRevuDepuis;
    const std::optional<RappelDeSalaire> rappel = rappelDuContratRevu(bulletin.contexte);
    if (!rappel)
        return;
    const int decimals = bulletin.contexte.decimales.montant;
    const double owed = ArrondiDecimales(decimals, rappel->brut);
    if (!rappel->inconnus.empty())
        bulletin.say(u"CALSLI", FormateDate(depuis), rubrique.RU_Intitule.text());
    else if (isDue(owed))
        bulletin.demandeUnRappel(owed, u"CALSLC", FormateDate(depuis), formatAmount(owed, decimals),
                                 rubrique.RU_Intitule.text());
}

// Hours of closed days may come once the arrears are typed, and change them: the amount that was
// named without them isn't what is owed any more.
bool estSaisiSansSesHeures(const BulletinCalcule& bulletin, double saisi)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    if (fiche.FP_SalaireRevuDepuis == 0 || saisi == 0 || joursApprisTard(contexte).debut == 0)
        return false;
    const auto isOwed = [&] {
        const auto rappel = rappelDuContratRevu(contexte);
        return rappel && !isDue(rappel->brut - saisi);
    };
    if (isOwed())
        return false;
    const WithoutWaiting atOnce;
    Transaction undone;
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    int apprises = 0;
    for (const F_GHRSAL& e :
         evenementsValides(evenements, contexte.salarie->SA_No_Salarie, addDays(cloture, 1))) {
        if (e.EV_PeriodeDebut > cloture || isCancelled(e) || !countsAsWork(contexte, e))
            continue;
        if (!found(readRecord(evenements, e.NoEnreg)) || !written(SDETRUIRE(evenements)))
            return false;
        ++apprises;
    }
    return apprises != 0 && isOwed();
}

// A raise or an amendment that was learnt once its first month was closed. It is for the first
// payslip that has the new salary.
void remarkUnpaidSalary(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber cloture = bulletin.fiche().FP_Salaire_.DateDeCloture;
    const int salaire = cumulDuSalaire(bulletin.fiche().FP_Salaire_.Type);
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    if (salaire == 0 || !rubrique)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (ligne && ligne.operande(Element::MontantSalarial).isEntered() &&
        !estSaisiSansSesHeures(bulletin, ligne.valeur(Element::MontantSalarial)))
        return;
    if (cloture == 0)
        return remarkSalaryOfTheFormerMonths(bulletin, *rubrique);
    const std::vector<Accord> accords = accordsIgnores(bulletin);
    if (accords.empty())
        return remarkRevisedSalary(bulletin, *rubrique);
    const RappelDeSalaire rappel = rappelDesAccords(bulletin, accords);
    const int decimals = contexte.decimales.montant;
    const double ailleurs = ArrondiDecimales(decimals, rappelDAilleurs(bulletin, accords));
    const double owed = ArrondiDecimales(
        decimals, rappel.brut + estimatedSince(bulletin, accords, rappel.inconnus) + ailleurs);
    const Accord &avant = accords.front(), &actuel = accords.back();
    if (!isDue(owed))
        return;
    if (avant.aLHeure != actuel.aLHeure)
        bulletin.demandeUnRappel(owed, actuel.aLHeure ? u"CALSLO" : u"CALSLM",
                                 FormateDate(accords[1].depuis), formatAmount(owed, decimals),
                                 rubrique->RU_Intitule.text());
    else if (avant.salaire == actuel.salaire)
        bulletin.demandeUnRappel(owed, u"CALSLH", FormateDate(accords[1].depuis),
                                 formatAmount(avant.heures), formatAmount(actuel.heures),
                                 formatAmount(owed, decimals), rubrique->RU_Intitule.text());
    else
        bulletin.demandeUnRappel(owed, rappel.inconnus.empty() ? u"CALSLR" : u"CALSLT",
                                 FormateDate(accords[1].depuis), formatAmount(avant.salaire),
                                 formatAmount(actuel.salaire), formatAmount(owed, decimals),
                                 rubrique->RU_Intitule.text());
    if (isDue(ailleurs))
        bulletin.remarques.back() += programText(u"CALSLE").arg(formatAmount(ailleurs, decimals));
}

// What closed payslips owe of a new salary, whether this one pays it or not.
double rappelDuNouveauSalaire(const BulletinCalcule& bulletin)
{
    const std::vector<Accord> accords = accordsIgnores(bulletin);
    if (accords.empty())
        return rappelDuContratRevu(bulletin.contexte).value_or(RappelDeSalaire()).brut;
    const RappelDeSalaire rappel = rappelDesAccords(bulletin, accords);
    return rappel.brut + estimatedSince(bulletin, accords, rappel.inconnus) +
           rappelDAilleurs(bulletin, accords);
}

} // namespace

// An amendment that ended before the last closing, and goes on in his record, would count until
// then: first he has his former contract again, which another remark asks for.
void remarkLateSalary(const BulletinCalcule& bulletin)
{
    const DayNumber cloture = bulletin.fiche().FP_Salaire_.DateDeCloture;
    QStringList amendment;
    remarkEndedAmendment({bulletin.contexte, {cloture, cloture}, amendment});
    if (amendment.isEmpty())
        remarkUnpaidSalary(bulletin);
}

bool estPayeEnRappel(const BulletinCalcule& bulletin, double paye, double montant)
{
    constexpr double nearly = 0.99;
    return paye >= montant * nearly &&
           (paye <= montant / nearly ||
            paye - rappelDuNouveauSalaire(bulletin) >= montant * nearly);
}

bool attendUnRappel(FileOwner& fichiers, Periode periode)
{
    ContexteEvaluation contexte(fichiers);
    situeLeBulletin(contexte, periode);
    QStringList remarques;
    remarkUnpaidSalary({contexte, periode, remarques});
    return !remarques.isEmpty();
}

} // namespace ravo

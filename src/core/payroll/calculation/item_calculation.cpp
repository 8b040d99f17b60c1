// The pass over the items: operands, ceilings, formula, totals.
#include "core/datamodel/company/company.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/calculation/closed_limits.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_labels.h"
#include "core/payroll/calculation/month_away.h"
#include "core/payroll/calculation/typed_contributions.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/late_prices.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {

namespace {

constexpr double LargestAmount = 100'000'000;

// The employee's side of a line, or the employer's.
struct Share {
    Element taux;
    Element montant;
    int index;
};
constexpr Share Employee{Element::TauxSalarial, Element::MontantSalarial, 0};
constexpr Share Employer{Element::TauxPatronal, Element::MontantPatronal, 1};

// What each share has come to since the last total, or since the type of item changed.
using RunningTotals = std::array<double, 2>;

int labelOf(Element element)
{
    using namespace LibelleCalcul;
    return std::array{Nombre,
                      Base,
                      TauxSalarial,
                      MontantSalarial,
                      TauxPatronal,
                      MontantPatronal,
                      Plafond,
                      Plancher,
                      TrancheB,
                      TrancheC,
                      0,
                      BaseCotisation}[int(element)];
}

// The first factor of a formula has no sign before it.
QStringView signOf(int formule, Element element)
{
    const Role role = roleInFormula(formule, element);
    const bool isFirst =
        element == Element::Nombre ||
        (element == Element::Base && roleInFormula(formule, Element::Nombre) == Role::Unused);
    return role == Role::Divisor ? u"/ " : role == Role::Factor && !isFirst ? u"* " : u"";
}

class ItemCalculation {
public:
    ItemCalculation(ContexteCalcul& contexte, const LigneBulletin& ligne, RunningTotals& totals)
        : contexte_(contexte), rubrique_(*contexte.rubrique), ligne_(ligne),
          ligneDuModele_(contexte.modele, rubrique_), totals_(totals),
          isContribution_(rubrique_.RU_type == RubriqueCotisation)
    {
    }

    void run()
    {
        if (isContribution_)
            CALCUL_CalculePlafonds();
        CALCUL_PrelevePrets();
        CALCUL_CalculeElements();
        CALCUL_CalculeMontants();
        reportMontantRepete();
        CALCUL_TotaliseListeResultat();
        CALCUL_MetAJourCumulsRubrique(contexte_, amount(Employee), amount(Employer));
    }

private:
    double amount(Share share) const
    {
        return ligne_.has(share.montant) ? ligne_.valeur(share.montant).get() : 0;
    }

    // What was entered on the payslip, else on the model.
    const Operand* enteredOperand(Element element) const
    {
        if (const Operand& own = ligne_.operande(element); own.isEntered())
            return &own;
        const Operand* ofModel = ligneDuModele_.operande(element);
        return ofModel && ofModel->isEntered() ? ofModel : nullptr;
    }

    double evaluate(Element element, const Operand& fallback)
    {
        if (contexte_.journal.active())
            contexte_.journal.CALCCST_PrefixeLibelle(labelOf(element),
                                                     signOf(rubrique_.RU_Formule, element));
        const Operand* entered = enteredOperand(element);
        return CALCCST_CalculUneConstante(contexte_, entered ? *entered : fallback);
    }

    double CALCUL_ChoisitOperande(Element element)
    {
        if (element == Element::MontantSalarial && echeances_)
            return *echeances_;
        return evaluate(element, operandeDeRubrique(rubrique_, element));
    }

    double bracketLimit(Element element, double defaultRatio)
    {
        const Operand& ofItem = operandeDeRubrique(rubrique_, element);
        const double value =
            evaluate(element, ofItem.isEntered() ? ofItem : Operand::ofValue(defaultRatio));
        if (rubrique_.RU_RapportsTBTC)
            return value;
        // What is taken back of last year is below all of its limits.
        const double repris = plafonneDejaRetire(contexte_);
        return value * (ligne_.valeur(Element::Plafond) + repris) - repris;
    }

    void addEventValues(std::initializer_list<Element> elements)
    {
        for (const Element element : elements) {
            if (ligne_.has(element))
                ligne_.valeur(element) += ligne_.valeurEvenement(element);
        }
    }

    void CALCUL_CalculePlafonds()
    {
        using enum Element;
        contexte_.dejaCotise = 0;
        ligne_.valeur(Plafond) = CALCUL_ChoisitOperande(Plafond);
        ligne_.valeur(Plancher) = CALCUL_ChoisitOperande(Plancher);
        ligne_.valeur(RapportTB) = bracketLimit(RapportTB, parametresPaie().PP_RapportTB);
        ligne_.valeur(RapportTC) = bracketLimit(RapportTC, parametresPaie().PP_RapportTC);
        ligne_.valeur(BaseCotisation) = CALCUL_ChoisitOperande(BaseCotisation);
        addEventValues({Plafond, Plancher, RapportTB, RapportTC, BaseCotisation});
    }

    // The instalments are not typed, but who leaves may settle more than his, or less. What the
    // payslip may not withhold of them gets another date from its closing.
    void CALCUL_PrelevePrets()
    {
        if (!contexte_.rubriquesDePrets.contains(rubrique_.RU_Rubrique))
            return;
        const double due = CALCCST_MontantPrets(contexte_, contexte_.salarie->SA_Matricule,
                                                rubrique_.RU_Rubrique, MontantPret::Echeance);
        Operand& typed = ligne_.operande(Element::MontantSalarial);
        const bool leaves = estSonDernierBulletin(*contexte_.fiche, contexte_.finPeriode);
        if (typed.isEntered() && leaves)
            return;
        typed = {};
        ligne_.valeur(Element::MontantSalarial) = 0;
        const int decimals = contexte_.decimales.montant;
        const double most = retenuePermise(contexte_);
        const double others = retenuPourSesPrets(contexte_, contexte_.rubriquesDePrets);
        const double permitted = ArrondiDecimales(decimals, std::max(0.0, most - others));
        echeances_ = std::min(due, permitted);
        if (due > permitted && most > 0 && !leaves && !isToldAlready(due, permitted))
            contexte_.report(programText(u"CALPRT").arg(rubrique_.RU_Intitule.text(),
                                                        formatAmount(permitted, decimals),
                                                        formatAmount(due, decimals)));
    }

    // The amount is given, and the formula is not applied.
    bool isTyped(Share share) const
    {
        return rubrique_.RU_Formule == FormuleMontant || !ligne_.has(share.montant) ||
               enteredOperand(share.montant);
    }

    void computeElement(Element element, bool needed)
    {
        if (!ligne_.has(element))
            return;
        double value = 0;
        if (needed && formulaUses(rubrique_.RU_Formule, element)) {
            const auto closed = isContribution_ ? ligne_.totaux(element) : std::nullopt;
            contexte_.dejaCotise =
                closed ? closed->mois + closed->annee -
                             ecartTape(contexte_, *ligne_.cotisation(), rubrique_, element)
                       : 0;
            const double exact = CALCUL_ChoisitOperande(element);
            value = ArrondiDecimales(contexte_.decimales.of(element), exact);
            if (element == Element::Base &&
                operandeDeRubrique(rubrique_, element).flags & IndicateurElement::Exact)
                arrondiDeLaBase_ = exact - value;
        }
        ligne_.valeur(element) = value;
    }

    // Hours that were learnt late, or had another contract: a line has one price for all of its
    // hours. When as many are taken back as this month has, their difference is its base. What is
    // typed has no days.
    void priceTheDays()
    {
        using enum Element;
        const Operand& nombre = operandeDeRubrique(rubrique_, Nombre);
        if (isContribution_ || !nombre.isCode() || enteredOperand(Nombre) || enteredOperand(Base))
            return;
        const double now = ligne_.valeur(Base) + arrondiDeLaBase_, hours = ligne_.valeur(Nombre);
        const double difference = ecartDesPrix(contexte_, nombre.code(), hours, now);
        if (difference == 0)
            return;
        isDifference_ = hours == 0;
        const double exact = isDifference_ ? difference : now + difference / hours;
        ligne_.valeur(Base) = ArrondiDecimales(contexte_.decimales.of(Base), exact);
        arrondiDeLaBase_ = exact - ligne_.valeur(Base);
    }

    // A base may depend on the rate that its line or its model gives: some towns have no levy.
    void noteGivenRate(Share share)
    {
        const Operand* given = ligne_.has(share.taux) ? enteredOperand(share.taux) : nullptr;
        const F_CST* named = given && given->isCode()
                                 ? contexte_.donnees->BSEL_D_LitConstante(given->code())
                                 : nullptr;
        if (const Operand* value =
                named ? valeurDonnee(*contexte_.donnees, *named, figuresDe(contexte_)) : nullptr)
            given = value;
        if (given && !given->isCode())
            ligne_.valeur(share.taux) = given->value();
    }

    void CALCUL_CalculeElements()
    {
        using enum Element;
        noteGivenRate(Employee);
        noteGivenRate(Employer);
        const bool employeeTyped = isTyped(Employee);
        const bool employerTyped = isTyped(Employer);
        computeElement(MontantSalarial, employeeTyped);
        computeElement(MontantPatronal, employerTyped);
        computeElement(Nombre, !employeeTyped || !employerTyped);
        computeElement(Base, !employeeTyped || !employerTyped);
        if (!employeeTyped || !employerTyped)
            priceTheDays();
        computeElement(TauxSalarial, !employeeTyped);
        computeElement(TauxPatronal, !employerTyped);
        addEventValues({Nombre, Base, TauxSalarial, TauxPatronal});
    }

    double checkedAmount(Share share)
    {
        const std::optional<double> exact =
            isTyped(share) ? amount(share)
                           : applyFormula(rubrique_.RU_Formule,
                                          isDifference_ ? 1 : ligne_.valeur(Element::Nombre).get(),
                                          ligne_.valeur(Element::Base) + arrondiDeLaBase_,
                                          ligne_.valeur(share.taux), contexte_.decimales);
        const double rounded = ArrondiDecimales(contexte_.decimales.montant, exact.value_or(0));
        if (exact && std::abs(rounded) <= LargestAmount)
            return rounded;
        contexte_.report(
            LibelleCodeC(exact ? LibelleCalcul::Depassement : LibelleCalcul::DivisionParZero));
        return 0;
    }

    // The ceiling may count the line, which has no amount yet.
    double evaluateLimite()
    {
        ligne_.valeur(Element::MontantSalarial) = 0;
        const double most =
            CALCCST_CalculUneConstante(contexte_, operandeDeRubrique(rubrique_, Element::Plafond));
        return ArrondiDecimales(contexte_.decimales.montant, std::max(0.0, most));
    }

    // Events add their amount afterwards. What the plan asks by itself may wait for another
    // payslip, and what is typed in its place is meant.
    double limited(double montant)
    {
        const double ofEvents = ligne_.valeurEvenement(Element::MontantSalarial);
        const double asked = montant + ofEvents;
        const bool ofPlan = operandeDeRubrique(rubrique_, Element::MontantSalarial).isCode();
        if (!estLimitee(rubrique_) || asked <= 0 ||
            (ofPlan && enteredOperand(Element::MontantSalarial)))
            return montant;
        limite_ = evaluateLimite();
        if (ofPlan)
            return std::min(asked, *limite_) - ofEvents;
        if (!rubrique_.RU_gain)
            return withheldOf(asked) - ofEvents;
        const bool isPass = rubrique_.RU_CodeMemo.text() == memoTransport;
        const double passes = isPass ? passDesMoisPasses(contexte_, rubrique_, asked) : 0;
        if (passes != 0)
            contexte_.report(programText(u"CALTRM").arg(
                rubrique_.RU_Intitule.text(), formatAmount(passes, contexte_.decimales.montant)));
        if (asked <= *limite_)
            return montant + passes;
        if (!isPass || *limite_ > 0 || !passDejaArrete(contexte_, rubrique_))
            reportLimit(isPass ? u"CALTRP" : u"CALGAI", asked, *limite_, titleOfLimit());
        return *limite_ - ofEvents + passes;
    }

    // What is typed is asked for the month, however many payslips it has, and none withholds more
    // than it pays.
    double withheldOf(double asked)
    {
        const int decimals = contexte_.decimales.montant;
        const double taken = takenIn(contexte_.finPeriode);
        const double due = std::max(0.0, std::min(asked, *limite_) - taken);
        const double paid = std::max(0.0, CALCCST_LitValeurCumul(contexte_, Cumul::NetAPayer));
        const double result = ArrondiDecimales(decimals, std::min(due, paid));
        const double ofTheMonth = ArrondiDecimales(decimals, taken + result);
        const bool paysNothingMore = paid == 0 && (due == 0 || taken != 0);
        if (asked < taken)
            contexte_.report(programText(u"CALLID").arg(rubrique_.RU_Intitule.text(),
                                                        formatAmount(taken, decimals)));
        else if (ofTheMonth < asked && !paysNothingMore && !isToldAlready(asked, ofTheMonth))
            reportLimit(u"CALLIM", asked, ofTheMonth,
                        paid < due ? titleOf(contexte_.donnees->constanteDuCumul(Cumul::NetAPayer))
                                   : titleOfLimit());
        return result;
    }

    // An amount that is typed once for all months is due once in each, as half the price of a
    // monthly season ticket (article L3261-2). What is typed on another payslip of the month is
    // meant.
    double resteDuMois(Share share, double montant) const
    {
        const bool hasOwnRule = (estLimitee(rubrique_) && !rubrique_.RU_gain) ||
                                contexte_.rubriquesDePrets.contains(rubrique_.RU_Rubrique);
        const bool isOfEachMonth =
            operandeDeRubrique(rubrique_, share.montant).flags & IndicateurElement::Conserve &&
            !(ligne_.operande(share.montant).flags & IndicateurElement::ApresContrat);
        if (montant == 0 || !isOfEachMonth || hasOwnRule || !isTyped(share) ||
            !isFixed(share.montant) ||
            !suitUnBulletinDuMois(*contexte_.fiche, contexte_.debutPeriode))
            return montant;
        const double reste = montant - takenIn(contexte_.finPeriode, share.montant);
        return montant > 0 ? std::max(0.0, reste) : std::min(0.0, reste);
    }

    // What the closed payslips of a month have of it, which is the one that they pay: one that was
    // forgotten is another.
    double takenIn(DayNumber month, Element element = Element::MontantSalarial) const
    {
        const Periode days{DonneDebutDeMois(month), DonneFinDeMois(month)};
        return UTILGA_CumulRubriquePeriode(contexte_.fichiers, *contexte_.salarie, rubrique_,
                                           int(element),
                                           {.periode = days, .sansBulletinEnCours = true});
    }

    // A debt is often more than any month can pay.
    bool isToldAlready(double asked, double ofTheMonth) const
    {
        const double before = takenIn(AjouteMois(DonneDebutDeMois(contexte_.finPeriode), -1));
        return before > 0 && before < asked && ofTheMonth > 0;
    }

    void reportLimit(QStringView key, double asked, double given, const QString& reason)
    {
        const int decimals = contexte_.decimales.montant;
        contexte_.report(programText(key).arg(rubrique_.RU_Intitule.text(),
                                              formatAmount(asked, decimals),
                                              formatAmount(given, decimals), reason));
    }

    static QString titleOf(const F_CST* constante)
    {
        return constante ? constante->CT_Intitule.text() : QString();
    }

    QString titleOfLimit() const
    {
        const Operand& limite = operandeDeRubrique(rubrique_, Element::Plafond);
        return limite.isCode() ? titleOf(contexte_.donnees->BSEL_D_LitConstante(limite.code()))
                               : QString();
    }

    double CALCUL_CalculeMontantFormule(Share share)
    {
        const double sign = rubrique_.RU_gain ? 1 : -1;
        double& total = totals_[share.index];
        if (rubrique_.RU_Formule == FormuleTotal)
            return sign * std::exchange(total, 0) + 0.0; // never -0
        const double result = limited(resteDuMois(share, checkedAmount(share)));
        if (rubrique_.RU_imprimable != Commentaire)
            total += sign * result;
        return result;
    }

    void CALCUL_CalculeMontants()
    {
        for (const Share share : {Employee, Employer}) {
            if (!ligne_.has(share.montant))
                continue;
            ligne_.valeur(share.montant) =
                (endsWithContract(share) ? 0 : CALCUL_CalculeMontantFormule(share)) +
                ligne_.valeurEvenement(share.montant);
            if (contexte_.journal.active())
                contexte_.journal.CALCCST_EcritLigne(
                    0, "= " + CALCCST_FormateReel(0, contexte_.decimales.montant, amount(share)));
        }
        if (!contexte_.arretArme || !rubrique_.RU_ExclueGarantieNetAPayer ||
            (amount(Employee) == 0 && amount(Employer) == 0))
            return;
        contexte_.arretDeclenche = true;
        contexte_.aRefaire = rubriqueDeLaGarantie() != 0;
        ligne_.valeur(Element::MontantSalarial) = 0;
        if (isContribution_)
            ligne_.valeur(Element::MontantPatronal) = 0;
    }

    // Every payslip takes it whole, however few days it pays.
    bool isFixed(Element element) const
    {
        const Operand& ofItem = operandeDeRubrique(rubrique_, element);
        if (const Operand& own = ligne_.operande(element); own.isEntered())
            return ofItem.flags & IndicateurElement::Conserve &&
                   !(contexte_.apresContrat && own.flags & IndicateurElement::ApresContrat);
        const Operand* entered = enteredOperand(element);
        const Operand& given = entered ? *entered : ofItem;
        const F_CST* named =
            given.isCode() ? contexte_.donnees->BSEL_D_LitConstante(given.code()) : nullptr;
        return !given.isCode() ||
               (named && valeurDonnee(*contexte_.donnees, *named, figuresDe(contexte_)));
    }

    // Nothing was typed there since the last payslip.
    bool isKept(Element element) const
    {
        const Operand& typed = ligne_.operande(element);
        const auto kept = contexte_.apresContrat->find({rubrique_.RU_Rubrique, int(element)});
        return !typed.isEntered() ||
               (kept != contexte_.apresContrat->end() && kept->second == typed);
    }

    bool isAmountFixed(Share share) const
    {
        using enum Element;
        if (isTyped(share))
            return isFixed(share.montant);
        return rubrique_.RU_Formule != FormuleTotal &&
               std::ranges::all_of(std::array{Nombre, Base, share.taux}, [this](Element element) {
                   return !formulaUses(rubrique_.RU_Formule, element) ||
                          (isFixed(element) && ligne_.valeurEvenement(element) == 0);
               });
    }

    // What comes each month for his work, his journeys or his health cover ends with his contract,
    // unless it is typed again. Whatever else is withheld, as a seizure, is owed until it is paid.
    bool endsWithContract(Share share) const
    {
        using enum Element;
        return contexte_.apresContrat && (rubrique_.RU_gain || isContribution_) &&
               isAmountFixed(share) &&
               std::ranges::all_of(std::array{Nombre, Base, share.taux, share.montant},
                                   [this](Element element) { return isKept(element); });
    }

    // A formula that knows no period gives the month's amount once more to a payslip without days.
    bool repeatsMonth(double montant, double mois) const
    {
        return rubrique_.RU_type == RubriqueBrut && montant == mois &&
               !ligne_.operande(Element::MontantSalarial).isEntered() &&
               CALCCST_LitValeurCumul(contexte_, Cumul::HeuresPeriode) == 0;
    }

    // On a second payslip of the month, and on one that follows the departure.
    void reportMontantRepete()
    {
        const Element element = Element::MontantSalarial;
        const double montant = amount(Employee) - ligne_.valeurEvenement(element);
        const auto paye = *ligne_.totaux(element);
        const double mois = paye.mois;
        const DayNumber depart = contexte_.fiche->FP_Societe_.DateDepart;
        const bool isFurther = mois != 0 || (depart != 0 && depart < contexte_.debutPeriode);
        const bool givesBack = montant * (mois != 0 ? mois : paye.annee) < 0;
        if (montant == 0 || givesBack || !isFurther || (limite_ && !rubrique_.RU_gain) ||
            !(isAmountFixed(Employee) || repeatsMonth(montant, mois)))
            return;
        contexte_.report(programText(u"CAL14").arg(
            rubrique_.RU_Intitule.text(), formatAmount(montant, contexte_.decimales.montant)));
    }

    void CALCUL_TotaliseListeResultat()
    {
        ListeResultat* liste = contexte_.demande.resultat;
        if (!liste)
            return;
        liste->rubriques.push_back({rubrique_.RU_type, rubrique_.RU_Rubrique});
        if (rubrique_.RU_Formule == FormuleTotal || rubrique_.RU_imprimable == NonImprimee ||
            rubrique_.RU_imprimable == Commentaire)
            return;

        const auto gain = [&](Share share) {
            const Byte flags = operandeDeRubrique(rubrique_, share.montant).flags;
            return flags & IndicateurElement::Totalise
                       ? (rubrique_.RU_gain ? 1 : -1) * amount(share)
                       : 0;
        };
        if (rubrique_.RU_type == RubriqueBrut)
            liste->totalGains += gain(Employee);
        if (isContribution_) {
            liste->totalCotisationsSalariales -= gain(Employee);
            liste->totalCotisationsPatronales -= gain(Employer);
        }
    }

    ContexteCalcul& contexte_;
    const F_RUB& rubrique_;
    const LigneBulletin& ligne_;
    const OperandesDuModele ligneDuModele_;
    RunningTotals& totals_;
    const bool isContribution_;
    std::optional<double> echeances_; // of the loans that the line repays
    std::optional<double> limite_;    // of its amount, once it asks for one
    double arrondiDeLaBase_ = 0;      // what it took off, if the amount counts it
    bool isDifference_ = false;       // the base is an amount, and not that of an hour
};

// The watched item, when the journal is kept for one item only.
int CALCUL_RubriqueSurveillee(const ContexteLot* lot)
{
    return lot && !lot->constanteSurveillee ? lot->rubriqueSurveillee : 0;
}

void startJournalOfItem(ContexteCalcul& contexte, const F_RUB& rubrique, bool isOnPayslip)
{
    const int watched = CALCUL_RubriqueSurveillee(contexte.lot);
    if (watched != 0 && watched != rubrique.RU_Rubrique)
        contexte.lot->journal = false;
    if (!contexte.journal.active() || (!isOnPayslip && watched == 0))
        return;
    QString title = QString::number(rubrique.RU_Rubrique) + ' ' + rubrique.RU_Intitule.text();
    if (!isOnPayslip)
        title += " : " + LibelleCodeC(LibelleCalcul::RubriqueAbsente);
    contexte.journal.CALCCST_EcritLigne(0, title);
}

// What loans may take depends on the income tax, which a plan may have after them. They don't pass
// a total, which counts the lines above it.
std::vector<const F_RUB*> loansAfterTax(const ContexteCalcul& contexte)
{
    std::vector<const F_RUB*> rubriques = contexte.donnees->rubriquesActives();
    const auto isTax = [](const F_RUB* rubrique) {
        return rubrique->RU_type == RubriqueNet && rubrique->RU_CodeMemo.text() == memoImpot;
    };
    const auto startsAnew = [](const F_RUB* rubrique) {
        return rubrique->RU_type != RubriqueNet || rubrique->RU_Formule == FormuleTotal;
    };
    const auto tax = std::find_if(rubriques.rbegin(), rubriques.rend(), isTax);
    const auto start = std::find_if(tax, rubriques.rend(), startsAnew);
    std::stable_partition(start.base(), tax.base(), [&](const F_RUB* rubrique) {
        return !contexte.rubriquesDePrets.contains(rubrique->RU_Rubrique);
    });
    return rubriques;
}

} // namespace

void CALCUL_CalculeRubriques(ContexteCalcul& contexte)
{
    contexte.journal.CALCCST_FixeTypeJournal(TypeJournal::Rubriques);
    contexte.journal.writeHeading(LibelleCalcul::Rubriques);
    if (contexte.demande.resultat)
        *contexte.demande.resultat = {};

    RunningTotals totals{};
    int previousType = 0;
    std::vector<const F_RUB*> reordered;
    if (!contexte.rubriquesDePrets.empty())
        reordered = loansAfterTax(contexte);
    for (const F_RUB* rubrique :
         reordered.empty() ? contexte.donnees->rubriquesActives() : reordered) {
        if (contexte.typeDans(rubrique->RU_BulletinsInterdits) ||
            (contexte.arretDeclenche && rubrique->RU_ExclueGarantieNetAPayer))
            continue;
        const Journal::Saved saved(contexte.journal);
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        startJournalOfItem(contexte, *rubrique, ligne.estActive());
        if (!ligne.estActive())
            continue;
        if (std::exchange(previousType, rubrique->RU_type) != rubrique->RU_type) {
            totals = {};
            if (rubrique->RU_type == RubriqueCotisation && contexte.fiche->FP_NbFichesMUL != 0)
                partagePlafond(contexte);
        }

        // The reset has marked the line for writing.
        contexte.rubrique = rubrique;
        ItemCalculation(contexte, ligne, totals).run();
        if (const auto libelle = contexte.libelles.find(rubrique->RU_Rubrique);
            libelle != contexte.libelles.end())
            CALCUL_EcritLibellesRubrique(contexte, libelle->second);
    }
    contexte.rubrique = nullptr;
}

} // namespace ravo

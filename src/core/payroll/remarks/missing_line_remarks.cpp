#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/month_away.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/payslip_events.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

// What his payslip has, read once for what is asked of each line.
struct HisLines {
    std::vector<const F_BNSSAL*> pay;
    std::vector<const F_COTSAL*> contributions;
};

// Those whose amount was typed as 0, which the next payslips keep.
std::vector<const F_RUB*> rubriquesAZero(ContexteEvaluation& contexte, const HisLines& lines)
{
    using enum Element;
    const auto isZero = [](const Operand& tape) { return tape.isTyped() && tape.value() == 0; };
    std::vector<int> typed;
    for (const F_BNSSAL* ligne : lines.pay) {
        if (isZero(ligne->RB_Rub_.Element_MontantSal))
            typed.push_back(ligne->RB_Numero);
    }
    for (const F_COTSAL* ligne : lines.contributions) {
        const auto& tapes = ligne->CB_Rub_.Elements_;
        if (isZero(tapes.MontantSal) || isZero(tapes.MontantPat))
            typed.push_back(ligne->CB_Numero);
    }
    std::vector<const F_RUB*> aZero;
    for (const int code : typed) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique ||
            !(operandeDeRubrique(*rubrique, MontantSalarial).flags & IndicateurElement::Conserve))
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (ligne.estActive() && ligne.valeur(MontantSalarial) == 0 &&
            (!ligne.has(MontantPatronal) || ligne.valeur(MontantPatronal) == 0))
            aZero.push_back(rubrique);
    }
    return aZero;
}

bool lacksLinesOfHisModel(const ContexteEvaluation& contexte, const HisLines& lines)
{
    const DonneesDePaie::Modele* modele =
        contexte.donnees->modele(contexte.fiche->FP_Salaire_.BulletinModele);
    const auto isPaid = [](const F_BNSSAL* l) {
        return l->RB_Rub_.Mode_Active && l->RB_Rub_.Sal_Active;
    };
    const auto isOwed = [](const F_COTSAL* l) {
        return l->CB_Rub_.Mod_Active && l->CB_Rub_.Sal_Active;
    };
    return modele && std::ranges::count_if(lines.pay, isPaid) +
                             std::ranges::count_if(lines.contributions, isOwed) <
                         modele->actives;
}

// Whether he was away for a month of this year, or of the one before, of which only his model may
// tell that a line was taken off. Most haven't been, and their history need not be read.
bool mayLackLines(ContexteEvaluation& contexte, const HisLines& lines, double heures)
{
    double away = 0;
    for (const char* code : {"H_ABSENCE", "H_MALADIE"}) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        away += cumul ? cumul->VB_.ValeurCum_.Annee.get() : 0;
    }
    const F_CUMSAL* payslips = cumulNomme(contexte, "NB_PERIODE");
    return (away > 0 && away >= heures) || (payslips && payslips->VB_.ValeurCum_.Annee == 0 &&
                                            lacksLinesOfHisModel(contexte, lines));
}

// Those that his payslips had up to his absence, and this one hasn't: of his model, or kept from
// month to month. What was for a month only is nothing that he lacks.
std::vector<const F_RUB*> rubriquesPerdues(ContexteEvaluation& contexte,
                                           std::span<const BulletinPaye> bulletins)
{
    const DonneesDePaie::Modele* modele =
        contexte.donnees->modele(contexte.fiche->FP_Salaire_.BulletinModele);
    const std::set<int> duModele = modele ? rubriquesDuModele(modele->lignes) : std::set<int>();
    std::set<int> paid;
    for (const BulletinPaye& paye : bulletins) {
        for (const LignePayee& ligne : paye.lignes)
            paid.insert(ligne.rubrique);
    }
    std::vector<const F_RUB*> perdues;
    for (const int code : paid) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (rubrique && !LigneBulletin(*contexte.bulletin, *rubrique).estActive() &&
            (duModele.contains(code) ||
             operandeDeRubrique(*rubrique, Element::MontantSalarial).flags &
                 IndicateurElement::Conserve))
            perdues.push_back(rubrique);
    }
    return perdues;
}

// What an absence took to 0: its amount on the last payslip before. Nothing when it was 0 already.
std::optional<double> montantDAvant(std::span<const BulletinPaye> bulletins, int rubrique,
                                    const std::function<double(const BulletinPaye&)>& absence)
{
    for (const BulletinPaye& paye : bulletins | std::views::reverse) {
        const LignePayee* ligne = paye.ligne(rubrique);
        for (const Element element : {Element::MontantSalarial, Element::MontantPatronal}) {
            if (ligne && ligne->valeurs[std::size_t(element)] != 0)
                return ligne->valeurs[std::size_t(element)];
        }
        if (absence(paye) <= 0)
            break;
    }
    return std::nullopt;
}

} // namespace

// What is typed in a variable of the month counts by the line that takes it: hours without theirs
// aren't paid.
void remarkVariablesWithoutLine(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const bool paidByAFund = bulletin.fiche().FP_CodeCaisseDeCongesPayes != 0;
    for (const F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        const Operand& typed = cumul->VB_.ElementCum;
        const F_CST* constante = typed.isTyped() && typed.value() != 0
                                     ? contexte.donnees->constanteDuCumul(cumul->VB_Numero)
                                     : nullptr;
        if (!constante || !isVariableDuMois(*constante) ||
            (paidByAFund && cumul->VB_Numero == Cumul::CongesPris))
            continue;
        if (const int absente = rubriqueManquante(contexte, cumul->VB_Numero))
            bulletin.say(u"CALVSL", constante->CT_Intitule.text(), formatAmount(typed.value()),
                         contexte.donnees->rubrique(absente)->RU_Intitule.text());
    }
}

// Those of a part-timer may be typed, or come from his weeks, and have two lines for their
// premiums.
void remarkExtraHoursWithoutLine(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* heures = cumulNomme(contexte, "H_COMPL");
    const F_RUB* premieres = contexte.donnees->rubrique(Rubrique::HeuresCompl10);
    const F_RUB* suivantes = contexte.donnees->rubrique(Rubrique::HeuresCompl25);
    const auto isThere = [&](const F_RUB* rubrique) {
        return LigneBulletin(*contexte.bulletin, *rubrique).estActive();
    };
    if (!heures || heures->VB_.ValeurCum_.Intermediaire <= 0 || !premieres || !suivantes ||
        isThere(premieres) || isThere(suivantes))
        return;
    const F_CST* constante = contexte.donnees->constanteDuCumul(heures->VB_Numero);
    bulletin.say(u"CALVSL", constante->CT_Intitule.text(),
                 formatAmount(heures->VB_.ValeurCum_.Intermediaire), premieres->RU_Intitule.text());
}

// His leave would be paid on top of his salary.
void remarkLeaveNotWithheld(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* retenue = contexte.donnees->rubrique(Rubrique::AbsenceConges);
    const F_RUB* indemnite = contexte.donnees->rubrique(Rubrique::CongesPris);
    if (!retenue || !indemnite || bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire ||
        LigneBulletin(*contexte.bulletin, *retenue).estActive())
        return;
    const LigneBulletin paye(*contexte.bulletin, *indemnite);
    if (paye.estActive() && paye.valeur(Element::MontantSalarial) > 0 &&
        isSalaryWorkedOut(contexte))
        bulletin.say(u"CALCSR", indemnite->RU_Intitule.text(), retenue->RU_Intitule.text());
}

// The price of his pass is kept from month to month. A plan may pay it for the others alone.
void remarkUnusedPass(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (!estSansTrajet(contexte))
        return;
    for (const F_BNSSAL* ligne : contexte.bulletin->lignes<F_BNSSAL>()) {
        const F_RUB* rubrique = contexte.donnees->rubrique(ligne->RB_Numero);
        if (!rubrique || rubrique->RU_CodeMemo.text() != memoTransport)
            continue;
        const double montant =
            LigneBulletin(*contexte.bulletin, *rubrique).valeur(Element::MontantSalarial);
        if (montant > 0)
            bulletin.say(u"CALTRA", rubrique->RU_Intitule.text(),
                         formatAmount(montant, contexte.decimales.montant));
    }
}

// His health cover, his car or a bonus may have been typed as 0, or taken off his payslip, for an
// absence. They stay so after his return, until somebody takes that back.
void remarkStillSwitchedOff(const BulletinCalcule& bulletin)
{
    constexpr double nearlyAll = 0.8; // of the hours of a contract, which short months don't reach
    constexpr int longest = 37;       // a parental leave, in months
    if (bulletin.fiche().FP_Salaire_.DateDeCloture == 0) // nobody comes back to a first payslip
        return;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const double aMonth = nearlyAll * contrat;
    const Class_BulletinSalarie& his = *contexte.bulletin;
    const HisLines lines{his.lignes<F_BNSSAL>(), his.lignes<F_COTSAL>()};
    const std::vector<const F_RUB*> aZero = rubriquesAZero(contexte, lines);
    const bool mayLack = mayLackLines(contexte, lines, aMonth);
    if ((aZero.empty() && !mayLack) || CALCCST_LitValeurCumul(contexte, Cumul::Brut) <= 0 ||
        valueOrZero(contexte, "ABS_H_ICI") >= valueOrZero(contexte, "ABS_H_MOIS") ||
        estEnCongeToutLeMois(contexte))
        return;
    const bool isPaidByTheHour = bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire;
    const double joursDuMois = valueOrZero(contexte, "JOURSMOIS"); // of leave
    const auto absence = [&](const BulletinPaye& paye) {
        // A month that was taken over has its gross pay alone.
        const auto brut = paye.cumuls.find(Cumul::Brut);
        if (brut == paye.cumuls.end() || brut->second == 0)
            return contrat;
        // Of who is paid by the hour, a month without any may have no absence.
        const auto payees = paye.cumuls.find(Cumul::HeuresPeriode);
        if (isPaidByTheHour && paye.cumuls.contains(Cumul::HoraireContrat) &&
            (payees == paye.cumuls.end() || payees->second == 0))
            return contrat;
        double heures = 0;
        for (const char* code : {"H_ABSENCE", "H_MALADIE"}) {
            const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante(QString(code));
            const auto found = cumul ? paye.cumuls.find(cumul->CT_Operande1) : paye.cumuls.end();
            heures += found != paye.cumuls.end() ? found->second : 0;
        }
        // Some days of leave switch nothing off.
        const auto conges = paye.cumuls.find(Cumul::CongesPris);
        const double enConge = conges != paye.cumuls.end() && joursDuMois > 0
                                   ? conges->second * contrat / joursDuMois
                                   : 0;
        return heures + enConge < aMonth ? heures : heures + enConge;
    };
    const DayNumber veille = addDays(bulletin.periode.debut, -1);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {DonneDebutDeMois(veille), veille});
    if (paie.bulletins().empty() || absence(paie.bulletins().back()) < aMonth ||
        estDUnAncienSejour(paie.bulletins().back().affectation,
                           bulletin.fiche().FP_Societe_.DateDEmbauche))
        return;
    paie.readEarlier(*contexte.salarie, {AjouteMois(bulletin.periode.debut, -longest), veille});
    const auto name = [&](QStringView remark, const std::vector<const F_RUB*>& rubriques) {
        QStringList lignes;
        for (const F_RUB* rubrique : rubriques) {
            if (const auto avant = montantDAvant(paie.bulletins(), rubrique->RU_Rubrique, absence))
                lignes << QString("%1 (%2)").arg(rubrique->RU_Intitule.text(),
                                                 formatAmount(*avant, contexte.decimales.montant));
        }
        if (!lignes.isEmpty())
            bulletin.say(remark, lignes.join(", "));
    };
    name(u"CALABZ", aZero);
    if (mayLack)
        name(u"CALABR", rubriquesPerdues(contexte, paie.bulletins()));
}

} // namespace ravo

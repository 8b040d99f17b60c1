#include "core/payroll/instalments/loan_items.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/partial_instalments.h"
#include "core/payroll/instalments/schedule.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {

namespace {

std::vector<F_PRET> loansOf(ContexteEvaluation& contexte, const ShortString<10>& matricule)
{
    const auto prets = contexte.donnees->file<F_PRET>();
    PrepareClePret(*prets, 0, matricule, {});
    std::vector<F_PRET> loans;
    for (const F_PRET& pret : recordsOf(prets, 2, &F_PRET::SA_Matricule))
        loans.push_back(pret);
    return loans;
}

// Leaves the file on the first instalment of the loan that `wanted` accepts.
template <typename Predicate>
bool findInstalment(const File<F_AMORTIS>& echeances, const F_PRET& pret, const Predicate& wanted)
{
    PrepareCleEcheancePretNumero(*echeances, pret.PR_NoPret, 0);
    for (const F_AMORTIS& echeance : recordsOf(echeances, 1, &F_AMORTIS::PR_NoPret)) {
        if (wanted(echeance))
            return true;
    }
    return false;
}

bool mark(ContexteEvaluation& contexte, const File<F_AMORTIS>& echeances, EtatEcheance etat)
{
    echeances->AP_FlagagePret = etat;
    if (written(SMODIFIER(echeances)))
        return true;
    contexte.reportEcritureRefusee(echeances);
    return false;
}

double amountOf(const F_PRET& pret, const F_AMORTIS& echeance, MontantPret montant)
{
    switch (montant) {
    case MontantPret::Echeance:
        return echeance.AP_Annuite;
    case MontantPret::Interets:
        return echeance.AP_MontantDesInterets;
    case MontantPret::TVASurInterets:
        return pret.PR_TauxTva * echeance.AP_MontantDesInterets / 100;
    case MontantPret::InteretsIntercalaires:
        return echeance.AP_InteretsIntercalaires;
    case MontantPret::TVASurIntercalaires:
        return pret.PR_TauxTva * echeance.AP_InteretsIntercalaires / 100;
    case MontantPret::EcartArrondi:
        return echeance.AP_EcartArrondiSurEcheance;
    default:
        return 0;
    }
}

// Once that instalment is repaid, or what the payslip takes of it, and whatever happened to the
// earlier ones.
double amountAfter(const ContexteEvaluation& contexte, const F_PRET& pret,
                   const File<F_AMORTIS>& echeances, MontantPret montant)
{
    const DayNumber date = echeances->AP_DateEcheance;
    PretPartage apres{pret, echeancesDe(echeances, pret.PR_NoPret)};
    for (const PretPartage& partage :
         pretsPartages(*contexte.bulletin, *contexte.donnees, pret.SA_Matricule)) {
        if (partage.pret.PR_NoPret == pret.PR_NoPret)
            apres = partage;
    }
    const SituationPret situation = situationDuPret(apres.pret, apres.echeances, date);
    return montant == MontantPret::CapitalRestant     ? situation.due
           : montant == MontantPret::CapitalRembourse ? situation.rembourse
                                                      : double(situation.restantes.size());
}

} // namespace

bool isPreleve(const F_PRET& pret)
{
    return pret.PR_Pretdebloque && !pret.PR_Pretarrete && pret.RU_RubriqueRembourse != 0;
}

bool peutEtreRembourse(const F_PRET& pret)
{
    return pret.PR_Pretdebloque && !pret.PR_Pretsolde && pret.RU_RubriqueRembourse != 0;
}

double CALCCST_MontantPrets(ContexteEvaluation& contexte, const ShortString<10>& matricule,
                            int rubrique, MontantPret montant)
{
    const auto isOfThisMonth = [](const F_AMORTIS& echeance) {
        return EstDansMoisDePaie(echeance.AP_DateEcheance, echeance.AP_DateEcheance) &&
               echeance.AP_FlagagePret != EcheanceSoldee;
    };
    double total = 0;
    for (const F_PRET& pret : loansOf(contexte, matricule)) {
        if (!isPreleve(pret) || (rubrique != 0 && rubrique != pret.RU_RubriqueRembourse))
            continue;
        if (montant == MontantPret::Differentiel) {
            total += pret.PR_DifferentielMontant;
            continue;
        }
        const auto echeances = contexte.donnees->file<F_AMORTIS>();
        if (!findInstalment(echeances, pret, isOfThisMonth))
            continue;
        const double amount = montant >= MontantPret::CapitalRestant
                                  ? amountAfter(contexte, pret, echeances, montant)
                                  : amountOf(pret, *echeances, montant);
        total =
            montant == MontantPret::EcheancesRestantes ? std::max(total, amount) : total + amount;
        if (montant == MontantPret::Echeance && rubrique != 0 && !contexte.essai)
            mark(contexte, echeances, EcheancePrelevee);
    }
    return total;
}

RemboursementDePrets remboursementDeSesPrets(ContexteEvaluation& contexte)
{
    const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    RemboursementDePrets total;
    std::map<int, double> prelevees; // by the item that repays them
    for (const F_PRET& pret : loansOf(contexte, contexte.salarie->SA_Matricule)) {
        if (!pret.PR_Pretdebloque)
            continue;
        const std::vector<F_AMORTIS> echeances =
            echeancesDe(contexte.donnees->file<F_AMORTIS>(), pret.PR_NoPret);
        total.restent += situationDuPret(pret, echeances, fin).due;
        if (!peutEtreRembourse(pret))
            continue;
        double& siennes = prelevees[pret.RU_RubriqueRembourse];
        for (const F_AMORTIS& echeance : echeances)
            siennes += echeance.AP_FlagagePret == EcheancePrelevee ? echeance.AP_Annuite.get() : 0;
    }
    for (const auto& [code, echeances] : prelevees) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive())
            continue;
        const double retenu = ligne.valeur(Element::MontantSalarial);
        total.retenu += retenu;
        const bool tape = ligne.operande(Element::MontantSalarial).isEntered();
        total.tape |= tape;
        if (tape || retenu < echeances)
            total.restent -= retenu - echeances;
    }
    total.restent = ArrondiDecimales(contexte.decimales.montant, total.restent);
    return total;
}

std::map<int, double> pretsRestesArretes(ContexteEvaluation& contexte)
{
    // The last payslip of a leaver stops his loans on its own date. Users stop theirs for a reason,
    // or with a payment of another day.
    const auto stoppedByHisPayslip = [&](const F_PRET& pret) {
        const int salarie = contexte.salarie->SA_No_Salarie;
        const auto bulletins = contexte.donnees->file<F_HAFF>();
        PrepareCleHistoAffectation(*bulletins, salarie, pret.PR_DateArret, 0);
        for (const F_HAFF& first : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie))
            return first.HA_Date == pret.PR_DateArret;
        return false;
    };
    std::map<int, double> owed;
    for (const F_PRET& pret : loansOf(contexte, contexte.salarie->SA_Matricule)) {
        if (!peutEtreRembourse(pret) || !pret.PR_Pretarrete || pret.PR_Pretcontentieux ||
            !pret.TG_MotifArret.isBlank() || !stoppedByHisPayslip(pret))
            continue;
        const double due =
            situationDuPret(pret, echeancesDe(contexte.donnees->file<F_AMORTIS>(), pret.PR_NoPret))
                .due;
        if (due > 0)
            owed.emplace(pret.PR_NoPret, due);
    }
    return owed;
}

namespace {

// By the items of the net that have that memo code, and by `others`.
double retenuSousLeMemo(const ContexteEvaluation& contexte, QStringView memo,
                        const std::set<int>& others = {})
{
    double retenu = 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        if (rubrique->RU_type != RubriqueNet)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (ligne.estActive() &&
            (rubrique->RU_CodeMemo.text() == memo || others.contains(rubrique->RU_Rubrique)))
            retenu += ligne.valeur(Element::MontantSalarial);
    }
    return retenu;
}

// Of what short-time work, shares of the profit, cheques and indemnities pay: none is salary.
constexpr std::array csgHorsDuSalaire{Rubrique::CsgDeductibleActivitePartielle,
                                      Rubrique::CsgActivitePartielle,
                                      Rubrique::CsgDeductiblePartage,
                                      Rubrique::CsgPartage,
                                      Rubrique::CsgCheques,
                                      Rubrique::CsgPartPlacee,
                                      Rubrique::CsgIndemnite};

// By the cumuls of a payslip, the amounts of its lines, and its income tax.
double dixiemeDuSalaire(int decimals, const std::function<double(int)>& cumul,
                        const std::function<double(int)>& montant, double impot)
{
    double salaire = cumul(Cumul::Brut) - cumul(Cumul::CotisationsSalariales) -
                     cumul(Cumul::AvantagesEnNature) - impot;
    for (const int code : csgHorsDuSalaire)
        salaire += montant(code);
    return ArrondiDecimales(decimals, std::max(0.0, salaire / 10));
}

} // namespace

double retenuePermise(const ContexteEvaluation& contexte)
{
    const auto cumul = [&](int numero) { return CALCCST_LitValeurCumul(contexte, numero); };
    const auto montant = [&](int code) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            return 0.0;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        return ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0.0;
    };
    return dixiemeDuSalaire(contexte.decimales.montant, cumul, montant,
                            retenuSousLeMemo(contexte, memoImpot));
}

double retenuePermise(const ContexteEvaluation& contexte, const BulletinPaye& paye)
{
    const auto cumul = [&](int numero) {
        const auto found = paye.cumuls.find(numero);
        return found == paye.cumuls.end() ? 0 : found->second;
    };
    const auto montant = [&](int code) {
        const LignePayee* ligne = paye.ligne(code);
        return ligne ? ligne->valeurs[std::size_t(Element::MontantSalarial)] : 0;
    };
    double impot = 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        if (rubrique->RU_type == RubriqueNet && rubrique->RU_CodeMemo.text() == memoImpot)
            impot += montant(rubrique->RU_Rubrique);
    }
    return dixiemeDuSalaire(contexte.decimales.montant, cumul, montant, impot);
}

double retenuPourSesPrets(const ContexteEvaluation& contexte, const std::set<int>& rubriques)
{
    return retenuSousLeMemo(contexte, memoPret, rubriques);
}

std::set<int> CALCUL_RazEtatEcheancesPrets(ContexteEvaluation& contexte)
{
    const auto isTaken = [](const F_AMORTIS& echeance) {
        return echeance.AP_FlagagePret == EcheancePrelevee;
    };
    std::set<int> rubriques;
    for (const F_PRET& pret : loansOf(contexte, contexte.salarie->SA_Matricule)) {
        if (isPreleve(pret))
            rubriques.insert(pret.RU_RubriqueRembourse);
        const auto echeances = contexte.donnees->file<F_AMORTIS>();
        while (findInstalment(echeances, pret, isTaken)) {
            rubriques.insert(pret.RU_RubriqueRembourse);
            if (contexte.essai || !mark(contexte, echeances, EcheanceDue))
                break;
        }
    }
    return rubriques;
}

} // namespace ravo

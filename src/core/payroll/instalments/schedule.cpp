#include "core/payroll/instalments/schedule.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/forms/decimals.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {

namespace {

double arrondi(double montant)
{
    return ArrondiSelonDecimales(GenreDecimales::Montants, montant);
}

double tauxParEcheance(const F_PRET& pret)
{
    return pret.PR_TauxInteret / 100 * moisParEcheance(pret.PR_PeriodiciteEcheance) / 12;
}

template <typename Change>
bool changeEcheances(const File<F_AMORTIS>& echeances, int noPret, Change change)
{
    PrepareCleEcheancePretNumero(*echeances, noPret, 0);
    return changeGroup(
        echeances, 1, [=](const F_AMORTIS& e) { return e.PR_NoPret == noPret; }, change);
}

} // namespace

int moisParEcheance(int periodicite)
{
    return periodicite == Trimestrielle ? 3 : periodicite == Annuelle ? 12 : 1;
}

DayNumber PRET_L_DecaleDateEcheance(DayNumber date, int mois)
{
    const DayNumber debut = AjouteMois(DonneDebutDeMois(date), mois);
    const DayNumber fin = DonneFinDeMois(debut);
    return date == DonneFinDeMois(date)
               ? fin
               : std::min(addDays(debut, daysBetween(DonneDebutDeMois(date), date)), fin);
}

double montantEcheance(const F_PRET& pret, double capital, int nombre)
{
    if (nombre <= 0)
        return 0;
    const double taux = tauxParEcheance(pret) * (1 + pret.PR_TauxTva / 100);
    return arrondi(taux == 0 ? capital / nombre
                             : capital * taux / (1 - std::pow(1 + taux, -nombre)));
}

std::vector<F_AMORTIS> computeEcheancier(const F_PRET& pret, double capital, int premier)
{
    const int mois = moisParEcheance(pret.PR_PeriodiciteEcheance);
    std::vector<F_AMORTIS> echeances;
    for (int numero = premier; numero <= pret.PR_NbreEcheance; ++numero) {
        const bool derniere = numero == pret.PR_NbreEcheance;
        F_AMORTIS& e = echeances.emplace_back();
        e.PR_NoPret = pret.PR_NoPret;
        e.SA_Matricule = pret.SA_Matricule;
        e.AP_NoEcheance = Int16(numero);
        e.AP_DateEcheance =
            PRET_L_DecaleDateEcheance(pret.PR_DatePremierEcheance, (numero - 1) * mois);
        e.AP_DateEcheancePrevue = e.AP_DateEcheance;
        e.AP_MontantCapitalDu = capital;
        e.AP_MontantDesInterets = arrondi(capital * tauxParEcheance(pret));
        const double frais =
            e.AP_MontantDesInterets + arrondi(e.AP_MontantDesInterets * pret.PR_TauxTva / 100);
        e.AP_Annuite = derniere ? arrondi(capital + frais) : pret.PR_MontantEcheance.get();
        e.AP_CapitalAmorti = arrondi(e.AP_Annuite - frais);
        if (derniere)
            e.AP_EcartArrondiSurEcheance = arrondi(e.AP_Annuite - pret.PR_MontantEcheance);
        if (e.AP_CapitalAmorti <= 0 || (!derniere && e.AP_CapitalAmorti >= capital))
            return {};
        capital = arrondi(capital - e.AP_CapitalAmorti);
    }
    return echeances;
}

std::vector<F_AMORTIS> echeancesDe(const File<F_AMORTIS>& echeances, int noPret)
{
    std::vector<F_AMORTIS> siennes;
    PrepareCleEcheancePretNumero(*echeances, noPret, 0);
    for (const F_AMORTIS& echeance : recordsOf(echeances, 1, &F_AMORTIS::PR_NoPret))
        siennes.push_back(echeance);
    return siennes;
}

std::optional<QStringList> noteEcheancesManquees()
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    QStringList manquees;
    const auto echeances = openFile<F_AMORTIS>();
    const auto salaries = openFile<F_SAL>();
    for (const F_PRET& pret : records(openFile<F_PRET>(), 1)) {
        const auto note = [&](F_AMORTIS& e) {
            // One that a payslip has taken is lost too, when that payslip was never closed.
            if (e.AP_FlagagePret == EcheanceSoldee || e.AP_FlagagePret == EcheanceManquee ||
                e.AP_DateEcheance > mois.fin)
                return true;
            e.AP_FlagagePret = EcheanceManquee;
            const bool known = found(ChercheSalarie(salaries, pret.SA_Matricule));
            manquees << programText(u"PREMAN")
                            .arg(known ? salaries->SA_Nom.text() : pret.SA_Matricule.text())
                            .arg(pret.PR_NoPret)
                            .arg(formatAmount(e.AP_Annuite));
            return written(SMODIFIER(echeances));
        };
        if (isPreleve(pret) && !changeEcheances(echeances, pret.PR_NoPret, note))
            return std::nullopt;
    }
    return manquees;
}

namespace {

// Those that his closed payslips of a month have repaid through the item, or should have.
std::vector<F_AMORTIS> closedInstalments(const ShortString<10>& matricule, int rubrique,
                                         DayNumber date)
{
    std::vector<F_AMORTIS> closed;
    const Periode mois{DonneDebutDeMois(date), DonneFinDeMois(date)};
    const auto prets = openFile<F_PRET>();
    PrepareClePret(*prets, 0, matricule, {});
    for (const F_PRET& pret : recordsOf(prets, 2, &F_PRET::SA_Matricule)) {
        if (pret.RU_RubriqueRembourse != rubrique)
            continue;
        for (const F_AMORTIS& e : echeancesDe(openFile<F_AMORTIS>(), pret.PR_NoPret)) {
            if (e.AP_DateEcheance >= mois.debut && e.AP_DateEcheance <= mois.fin &&
                (e.AP_FlagagePret == EcheanceSoldee || e.AP_FlagagePret == EcheanceManquee))
                closed.push_back(e);
        }
    }
    return closed;
}

double sumOf(const std::vector<F_AMORTIS>& echeances)
{
    double sum = 0;
    for (const F_AMORTIS& e : echeances)
        sum += e.AP_Annuite;
    return arrondi(sum);
}

} // namespace

bool suitRetenueCorrigee(const ShortString<10>& matricule, int rubrique, DayNumber date,
                         double montant)
{
    const std::vector<F_AMORTIS> closed = closedInstalments(matricule, rubrique, date);
    const bool repaid = arrondi(montant) == sumOf(closed);
    if (!repaid && montant != 0)
        return true;
    const auto echeances = openFile<F_AMORTIS>();
    const auto prets = openFile<F_PRET>();
    return std::ranges::all_of(closed, [&](const F_AMORTIS& e) {
        if (!found(readRecord(echeances, e.NoEnreg)))
            return false;
        echeances->AP_FlagagePret = repaid ? EcheanceSoldee : EcheanceManquee;
        if (!written(SMODIFIER(echeances)))
            return false;
        PrepareClePretNumero(*prets, e.PR_NoPret);
        if (repaid || !found(SCHERCHER(prets, 1)) || !prets->PR_Pretsolde ||
            prets->PR_DRemboursementAnticipe != 0 || prets->PR_DateArret != 0)
            return !repaid || soldePretRembourse(e.PR_NoPret);
        prets->PR_Pretsolde = prets->PR_Pretarrete = 0; // its payslips alone had ended it
        return written(SMODIFIER(prets));
    });
}

QStringList pretsRetenusEnPartie(const ShortString<10>& matricule, int rubrique, DayNumber date,
                                 double montant)
{
    const std::vector<F_AMORTIS> closed = closedInstalments(matricule, rubrique, date);
    QStringList numbers;
    if (montant != 0 && arrondi(montant) != sumOf(closed)) {
        for (const F_AMORTIS& e : closed)
            numbers << QString::number(e.PR_NoPret);
    }
    return numbers;
}

bool soldePretRembourse(int noPret)
{
    const auto prets = openFile<F_PRET>();
    PrepareClePretNumero(*prets, noPret);
    if (!found(SCHERCHER(prets, 1)) ||
        situationDuPret(*prets, echeancesDe(openFile<F_AMORTIS>(), noPret)).due > 0)
        return true;
    prets->PR_Pretsolde = prets->PR_Pretarrete = 1;
    return written(SMODIFIER(prets));
}

bool replaceEcheancier(const File<F_AMORTIS>& echeances, const F_PRET& pret,
                       const std::vector<F_AMORTIS>& nouvelles)
{
    const int premier = nouvelles.empty() ? 1 : nouvelles.front().AP_NoEcheance.get();
    return changeEcheances(echeances, pret.PR_NoPret,
                           [&](const F_AMORTIS& e) {
                               return e.AP_NoEcheance < premier || written(SDETRUIRE(echeances));
                           }) &&
           std::ranges::all_of(nouvelles, [&](F_AMORTIS nouvelle) {
               nouvelle.NoEnreg = 0;
               nouvelle.PR_NoPret = pret.PR_NoPret;
               nouvelle.SA_Matricule = pret.SA_Matricule;
               *echeances = nouvelle;
               return written(SCREER(echeances));
           });
}

bool deleteEcheancier(const File<F_AMORTIS>& echeances, int noPret)
{
    return changeEcheances(echeances, noPret,
                           [&](const F_AMORTIS&) { return written(SDETRUIRE(echeances)); });
}

} // namespace ravo

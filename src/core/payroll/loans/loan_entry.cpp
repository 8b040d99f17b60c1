#include "core/payroll/loans/loan_entry.h"
#include "core/datamodel/employee/payroll_state.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/given_value.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

// The first code of that type that suits; blank when there is none.
template <typename Predicate>
F_TABGRH premierCode(int type, Predicate convient)
{
    const auto tables = openFile<F_TABGRH>();
    TABGRH_PrepareCle(*tables, type, {});
    for (const F_TABGRH& code : recordsOf(tables, 1, &F_TABGRH::TG_TypeTable)) {
        if (convient(code))
            return code;
    }
    return {};
}

bool contient(double inferieur, double superieur, double montant)
{
    return montant >= inferieur && (montant <= superieur || superieur == 0);
}

// What he sells is typed late in the month: until then the open payslip has his salary alone.
double permisDuDernierBulletin(const ContexteEvaluation& contexte)
{
    constexpr int months = 2; // the last payslip may be that of the month before the closed one
    const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    HistoriqueDePaie paie;
    paie.read(*contexte.salarie, {AjouteMois(debut, -months), DonneFinDeMois(debut)});
    const auto payes = paie.bulletins() | std::views::reverse;
    const auto dernier =
        std::ranges::find_if(payes, [](const BulletinPaye& paye) { return !paye.ouvert; });
    return dernier == payes.end() ? 0 : retenuePermise(contexte, *dernier);
}

} // namespace

std::optional<double> echeancePermise(const ShortString<10>& matricule)
{
    FileOwner owner;
    const auto salarie = owner.files().add<F_SAL>();
    if (!found(ChercheSalarie(salarie, matricule)) ||
        !LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout) || !computeEssai(owner))
        return std::nullopt;
    const ContexteEvaluation contexte(owner);
    const double permis = std::max(retenuePermise(contexte), permisDuDernierBulletin(contexte));
    if (permis == 0)
        return std::nullopt;
    return ArrondiDecimales(contexte.decimales.montant,
                            std::max(0.0, permis - retenuPourSesPrets(contexte)));
}

int numeroDePretSuivant()
{
    const int highest = GSOC_ModeSQL() ? 32767 : 65535;
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    parametres.Charge();
    // A workstation that saves parameters read earlier may put the counter back, so the loans
    // count.
    const auto prets = openFile<F_PRET>();
    const int last = hasRecord(SDERNIERE(prets, 1)) ? prets->PR_NoPret.get() : 0;
    const int numero = std::max<int>(parametres.DonneDerNoPret(), last) + 1;
    if (numero > highest)
        return 0;
    parametres.FixeDerNoPret(UInt16(numero));
    return parametres.Sauve() ? numero : 0;
}

int rubriqueDeRemboursementProposee()
{
    const auto prets = openFile<F_PRET>();
    if (hasRecord(SDERNIERE(prets, 1)) && prets->RU_RubriqueRembourse != 0)
        return prets->RU_RubriqueRembourse;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 2)) {
        if (rubrique.RU_CodeMemo.text() == memoPret)
            return rubrique.RU_Rubrique;
    }
    return 0;
}

F_TABGRH typeDePret(const ShortString<10>& code)
{
    const auto tables = openFile<F_TABGRH>();
    return TABGRH_ChercheCode(tables, TypeTableGRH::TypeDePret, code) ? *tables : F_TABGRH();
}

ShortString<10> typeDePretPropose()
{
    return premierCode(TypeTableGRH::TypeDePret,
                       [](const F_TABGRH& code) {
                           return code.TG_.ImpactPaie && !code.TG_.Paliers && !code.TG_.UtilBaremes;
                       })
        .TG_Table;
}

double tauxDuPalier(const F_PRET& pret)
{
    if (!typeDePret(pret.TG_TypeDePret).TG_.Paliers)
        return 0;
    return premierCode(TypeTableGRH::Palier,
                       [montant = pret.PR_MontantPret.get()](const F_TABGRH& code) {
                           return contient(code.TG_.MontantInfPal, code.TG_.MontantSupPal, montant);
                       })
        .TG_.TauxHT;
}

void proposeSelonType(F_PRET& pret, const F_SAL& salarie, double ancienTaux)
{
    using namespace TypeTableGRH;
    const F_TABGRH type = typeDePret(pret.TG_TypeDePret);
    const double montant = pret.PR_MontantPret;
    pret.PR_TauxTva = type.TG_.TauxTVA;
    double taux = pret.PR_TauxInteret;
    followCode(taux, ancienTaux, tauxDuPalier(pret));
    pret.PR_TauxInteret = taux;
    pret.TG_Bareme.clear();
    if (!type.TG_.UtilBaremes)
        return;
    const F_TABGRH affectation = premierCode(AffectationBareme, [&](const F_TABGRH& code) {
        return code.TG_.AvecAffectation && code.TG_.AffectCat == salarie.OR_Categorie;
    });
    const F_TABGRH bareme = premierCode(Bareme, [&](const F_TABGRH& code) {
        return affectation.TG_.AffectBar.isEmpty()
                   ? contient(code.TG_.MontantInfBar, code.TG_.MontantSupBar, montant)
                   : code.TG_Table.text().trimmed() == affectation.TG_.AffectBar.text().trimmed();
    });
    if (bareme.TG_Table.isEmpty())
        return;
    pret.TG_Bareme = bareme.TG_Table;
    pret.PR_DureePret = bareme.TG_.DureeMois;
    compteEcheances(pret);
}

void compteEcheances(F_PRET& pret)
{
    const int mois = moisParEcheance(pret.PR_PeriodiciteEcheance);
    pret.PR_NbreEcheance = Int16((pret.PR_DureePret + mois - 1) / mois);
}

void proposeMontantEcheance(F_PRET& pret)
{
    pret.PR_MontantEcheance = montantEcheance(pret, pret.PR_MontantPret, pret.PR_NbreEcheance);
}

void compteSelonMontantEcheance(F_PRET& pret)
{
    constexpr int longest = 999;
    const int mois = moisParEcheance(pret.PR_PeriodiciteEcheance);
    const double montant = pret.PR_MontantEcheance;
    int nombre = 1;
    while (nombre * mois <= longest &&
           montantEcheance(pret, pret.PR_MontantPret, nombre) > montant * (1 + 0.1 / nombre))
        ++nombre;
    pret.PR_NbreEcheance = nombre * mois <= longest ? Int16(nombre) : Int16(0);
    pret.PR_DureePret = Int16(pret.PR_NbreEcheance * mois);
}

bool writeEcheancier(const F_PRET& pret)
{
    const std::vector<F_AMORTIS> echeances = computeEcheancier(pret);
    return !echeances.empty() && replaceEcheancier(openFile<F_AMORTIS>(), pret, echeances);
}

bool createPret(F_PRET& pret)
{
    Transaction transaction;
    const int numero = numeroDePretSuivant();
    const auto prets = openFile<F_PRET>();
    *prets = pret;
    prets->NoEnreg = 0;
    prets->PR_NoPret = UInt16(numero);
    if (numero == 0 || !written(SCREER(prets)) || !writeEcheancier(prets))
        return false;
    const F_PRET created = *prets;
    if (!transaction.commit())
        return false;
    pret = created;
    return true;
}

bool removeRetenue(const ShortString<10>& matricule, int rubrique)
{
    FileOwner owner;
    if (!found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)))
        return true;
    LotDeTemps lot(owner);
    const IssueTemps issue = lot.process([=](ContexteEvaluation& contexte) {
        if (const F_RUB* ancienne = contexte.donnees->rubrique(rubrique)) {
            const LigneBulletin ligne(*contexte.bulletin, *ancienne);
            if (ligne) {
                ligne.operande(Element::MontantSalarial) = Operand();
                ligne.resetValues();
                ligne.store();
            }
        }
        setBackToCalculate(*contexte.fiche);
        return true;
    });
    lot.commit();
    return issue == IssueTemps::Fait && lot.perdus().isEmpty();
}

} // namespace ravo

#include "core/payroll/periods/salary_raise.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/past_salary.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/entry/given_values.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/remarks/told_arrears.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

constexpr double largestSalary = 100'000'000;

double toUnits(double value, ArrondiAugmentation arrondi)
{
    switch (arrondi) {
    case ArrondiAugmentation::Superieur:
        return ArrondiDecimales(0, value + 0.499);
    case ArrondiAugmentation::Inferieur:
        // Half a unit below a value of 0 would round away to -1.
        return std::max(ArrondiDecimales(0, value - 0.5), std::min(value, 0.0));
    case ArrondiAugmentation::AuPlusPres:
        return ArrondiDecimales(0, value);
    default:
        return value;
    }
}

} // namespace

std::optional<GenreSalaire> genreDeSalaire(const F_RENSSAL& fiche)
{
    if (fiche.FP_Salaire_.Type >= TypeSalaire::Aucun)
        return std::nullopt;
    return fiche.FP_Salaire_.Type == TypeSalaire::Horaire ? GenreSalaire::Horaire
                                                          : GenreSalaire::Mensuel;
}

AugmentationDesSalaires::AugmentationDesSalaires(FileOwner& fichiers,
                                                 const RegleAugmentation& regle,
                                                 const OptionsChangement& options)
    : ChangementDuPersonnel(fichiers, options), fichiers_(fichiers), regle_(regle)
{
}

Augmentation AugmentationDesSalaires::augmente(GenreSalaire genre)
{
    const Augmentation result = raise(genre);
    failed_ |= result.issue == Augmentation::Echec;
    return result;
}

Augmentation AugmentationDesSalaires::raise(GenreSalaire genre)
{
    const RecordLock lock(salarie_.salarie);
    const bool heldElsewhere = lock.status() == Status::Locked;
    if (!(lock || heldElsewhere) || !salarie_.read())
        return {Augmentation::Echec};
    const Byte etat = salarie_.salarie->SA_Etat_Paie;
    const DayNumber depart = salarie_.fiche.FP_Societe_.DateDepart;
    const bool leftBefore =
        depart != 0 && options_.dateEffet != 0 && depart < addDays(options_.dateEffet, 1);
    if (etat == EtatPaie::HorsPaie || leftBefore || genreDeSalaire(salarie_.fiche) != genre)
        return {Augmentation::NonConcerne};
    const RegleAugmentation::Tranche& tranche = regle_.tranches[int(genre)];
    const auto rappel = [&] {
        return rappelDeSalaire(*salarie_.salarie, addDays(options_.dateEffet, 1),
                               genre == GenreSalaire::Horaire, [&](PaieConvenue paie) {
                                   if (paie.aLHeure == (genre == GenreSalaire::Horaire))
                                       paie.salaire = raised(paie.salaire, tranche.montant);
                                   return paie;
                               });
    };
    if (etat == EtatPaie::Parti) {
        Augmentation due{Augmentation::Parti};
        if (regle_.avecRappel && !options_.simulation)
            due.rappel = rappel();
        const bool isOwed = due.rappel.brut != 0 || !due.rappel.inconnus.empty();
        return isOwed ? due : Augmentation{Augmentation::NonConcerne};
    }
    if (heldElsewhere)
        return {Augmentation::Verrouille};

    F_CUMSAL* cumul =
        CSAL_X_Free_Cum_sal(salarie_.cumuls, cumulDuSalaire(salarie_.fiche.FP_Salaire_.Type));
    if (!cumul)
        return {Augmentation::NonConcerne};
    if (cumul->VB_.ElementCum.isCode())
        return {Augmentation::Constante};

    const double before = cumul->VB_.ElementCum.value();
    if (before < tranche.minimum || (tranche.maximum != 0 && before > tranche.maximum))
        return {Augmentation::HorsBornes, before, before};
    const double after = raised(before, tranche.montant);
    if (after >= largestSalary)
        return {Augmentation::TropGrand, before, before};
    if (after < 0) // as his record would refuse it
        return {Augmentation::Negatif, before, before};
    const double former = beforeThisMonth(genre);
    constexpr double rounding = 0.001;
    const bool again = after > before && former > 0 && former < before * (1 - rounding);
    Augmentation result{Augmentation::Augmente, before, after,
                        again ? std::optional(former) : std::nullopt};
    if (options_.simulation || after == before)
        return result;
    if (regle_.avecRappel) {
        result.rappel = rappel();
        result.rappelSaisi = result.rappel.brut != 0 && saisitRappel(result.rappel);
    }
    if (genre == GenreSalaire::Mensuel)
        result.primes = primesDuSalaire(before, after);
    return store(*cumul, after, genre) ? result : Augmentation{Augmentation::Echec};
}

namespace {

// In %, when it is a whole one.
int partDuSalaire(double montant, double salaire)
{
    constexpr double aCent = 0.0101; // rounded one way or the other
    const int part = int(std::round(montant / salaire * 100));
    return std::abs(salaire * part / 100 - montant) < aCent ? part : 0;
}

} // namespace

std::vector<Augmentation::Prime> AugmentationDesSalaires::primesDuSalaire(double ancien,
                                                                          double nouveau)
{
    std::vector<Augmentation::Prime> primes;
    for (const F_CST_RUBRIQUE& prime : donnees_->rubriquesSommees("PRIME_BASE")) {
        const F_RUB* rubrique = donnees_->rubrique(prime.CRB_CodeRubrique);
        const LigneBulletin ligne(salarie_.bulletin, rubrique ? *rubrique : F_RUB());
        if (!rubrique || !ligne || !ligne.operande(Element::Base).isTyped() || ancien <= 0)
            continue;
        const double montant = ligne.operande(Element::Base).value();
        const int part = partDuSalaire(montant, ancien);
        // It may have been given for the new salary.
        if (part > 0 && partDuSalaire(montant, nouveau) == 0)
            primes.push_back({rubrique->RU_Intitule.text(), montant, part});
    }
    return primes;
}

// With what is typed there already.
bool AugmentationDesSalaires::saisitRappel(const RappelDeSalaire& rappel)
{
    const PlaceDeValeur place{int(Element::MontantSalarial), Rubrique::RappelDeSalaire};
    if (!hasOpenBulletin(*salarie_.salarie) || !donnees_->rubrique(place.numero))
        return false;
    ContexteEvaluation contexte(fichiers_, nullptr, donnees_);
    const Operand avant = valeurSaisie(contexte, place);
    const double montant = avant.value() + rappel.brut;
    if (saisitValeur(contexte, place, Operand::ofValue(montant, Operand::Entered), true) !=
        IssueDeValeur::Enregistree)
        return false;
    // His arrears have those of the leave and of the end of contract that his departure paid.
    const DayNumber depart = salarie_.fiche.FP_Societe_.DateDepart;
    const bool isGone = depart != 0 && depart < SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (const int suite : {Rubrique::ComplementDesConges, Rubrique::FinDeContrat}) {
        const F_RUB* rubrique = isGone ? donnees_->rubrique(suite) : nullptr;
        if (rubrique && LigneBulletin(salarie_.bulletin, *rubrique).estActive() &&
            saisitValeur(contexte, {int(Element::MontantSalarial), suite},
                         Operand::ofValue(0, Operand::Entered), true) != IssueDeValeur::Enregistree)
            return false;
    }
    setBackToCalculate(salarie_.fiche);
    return isGone || !rappel.inconnus.empty() ||
           noteLeRappelDUneHausse(contexte, avant, rappel.brut);
}

// What his last closed payslip was worked out with, whoever changed it since; without any, his
// histories may have it. For other hours, a monthly salary is another one at the same price.
double AugmentationDesSalaires::beforeThisMonth(GenreSalaire genre) const
{
    if (surLeDernierBulletin(salarie_.fiche, cumulDuSalaire(salarie_.fiche.FP_Salaire_.Type)) !=
        0) {
        ContexteEvaluation contexte(fichiers_, nullptr, donnees_);
        const ContratDuJour dernier =
            contratPaye(contexte, salarie_.fiche.FP_Salaire_.DateDeCloture);
        const double paye = genre == GenreSalaire::Horaire ? dernier.tauxHoraire : dernier.salaire;
        const double avant = dernier.heures;
        const F_CUMSAL* contrat = CSAL_X_Lire_Cum_sal(salarie_.cumuls, Cumul::HoraireContrat);
        const double heures =
            contrat && !contrat->VB_.ElementCum.isCode() ? contrat->VB_.ElementCum.value() : 0;
        if (genre == GenreSalaire::Horaire || avant <= 0 || heures <= 0 || avant == heures)
            return paye;
        return ArrondiDecimales(2, paye * heures / avant);
    }
    if (salarie_.fiche.FP_SalaireAvantAugmentation != 0)
        return salarie_.fiche.FP_SalaireAvantAugmentation;

    F_RENSSAL fiche = salarie_.fiche;
    ValeursSalaire salaire = valeursSalaire();
    const DayNumber effet = std::min(dateEffet(fiche), HST_DonneDateEffet(fiche));
    HST_RestaureALaDate(fichiers_, fiche, addDays(effet, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &salaire);
    const Operand& paie =
        genre == GenreSalaire::Horaire ? salaire.SalaireHoraire : salaire.SalaireBase;
    return paie.isCode() ? 0 : paie.value();
}

double AugmentationDesSalaires::raised(double value, const Operand& amount)
{
    ContexteEvaluation contexte(fichiers_, nullptr, donnees_);
    const auto& salaire = salarie_.fiche.FP_Salaire_;
    contexte.dateDePaie = salaire.DateDePaie;
    contexte.debutPeriode = salaire.DebutPeriodePaie;
    contexte.finPeriode = salaire.FinPeriodePaie;
    donnees_->cache.clear();
    const auto valueOf = [&](const Operand& operand) {
        return operand.isCode() ? CALCCST_CalculUneConstante(contexte, operand) : operand.value();
    };

    const double rate = valueOf(regle_.taux);
    return rate != 0 ? toUnits(value * (1 + rate / 100), regle_.arrondi) : value + valueOf(amount);
}

bool AugmentationDesSalaires::store(F_CUMSAL& cumul, double value, GenreSalaire genre)
{
    F_RENSSAL& fiche = salarie_.fiche;
    const F_RENSSAL before = fiche;
    const ValeursSalaire salaryBefore = valeursSalaire();
    if (fiche.FP_SalaireAvantAugmentation == 0 && surLeDernierBulletin(fiche, cumul.VB_Numero) == 0)
        fiche.FP_SalaireAvantAugmentation = cumul.VB_.ElementCum.value();

    cumul.VB_.ElementCum.setValue(value);
    CSAL_X_Ecr_Cum_Sal(salarie_.cumuls, cumul);
    if (genre == GenreSalaire::Mensuel)
        fiche.FP_InfosDADSU_.SalaireMoyen = Operand::ofValue(value);

    const EnsembleHistoriques changed =
        HST_DetecteChangements(before, fiche, !options_.historique).set(TypeHistorique::Salaire);
    const DayNumber premier = addDays(dateEffet(before), 1);
    if (!aChangeDeSalaireApres(fichiers_, before, premier))
        return followChangement(before, salaryBefore, changed) && salarie_.write();
    // Each salary that he has had since is raised.
    const auto raise = [&](ValeursSalaire& valeurs) {
        Operand& salaire =
            genre == GenreSalaire::Horaire ? valeurs.SalaireHoraire : valeurs.SalaireBase;
        if (!salaire.isCode() && salaire.value() != 0)
            salaire.setValue(raised(salaire.value(), regle_.tranches[int(genre)].montant));
    };
    noteSalaireRevu(fiche, premier);
    return changeSalairesDepuis(fichiers_, before, salaryBefore, premier, raise) &&
           followChangement(before, valeursSalaire(),
                            EnsembleHistoriques(changed).reset(TypeHistorique::Salaire)) &&
           salarie_.write();
}

} // namespace ravo

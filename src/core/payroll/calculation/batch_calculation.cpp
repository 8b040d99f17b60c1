#include "core/payroll/calculation/batch_calculation.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_PERIODECOMMUNE.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/owner_files.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {

namespace {

// A commit costs as much as many payslips, but other workstations cannot write until it comes.
constexpr int LargestGroup = 200;
constexpr int LongestGroupInMs = 500;

constexpr int MessageDejaCloture = 119;
constexpr int MessageHorsPaie = 121;
constexpr int MessageEnSommeil = 122;

int refusalMessage(const F_SAL& salarie)
{
    if (salarie.SA_Etat_Paie == EtatPaie::Cloture)
        return MessageDejaCloture;
    if (salarie.SA_Etat_Paie == EtatPaie::HorsPaie || salarie.SA_Etat_Paie == EtatPaie::Parti)
        return MessageHorsPaie;
    return salarie.SA_MiseEnSommeil ? MessageEnSommeil : 0;
}

// Answers whether there was anything to warn of.
bool warnOfNegativePay(FileOwner& fichiers, ContexteLot& lot)
{
    ContexteEvaluation contexte(fichiers, &lot);
    for (const auto& [cumul, key] :
         {std::pair(Cumul::Brut, u"CAL10"), {Cumul::NetAPayer, u"CAL11"}}) {
        const int decimals = contexte.decimales.montant;
        const double amount = ArrondiDecimales(decimals, CALCCST_LitValeurCumul(contexte, cumul));
        if (amount < 0)
            contexte.report(programText(key).arg(formatAmount(amount, decimals)));
    }
    return !contexte.anomalies.isEmpty();
}

// What earlier payslips that ended below 0 left, and this one doesn't take back. The plan adds it
// up in a cumul whose number was free before, so a company may have another one there.
bool warnOfOwedNet(FileOwner& fichiers, ContexteLot& lot)
{
    ContexteEvaluation contexte(fichiers, &lot);
    const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante("NET_DU");
    const F_CUMSAL* owed = cumul && cumul->CT_TypeCst == ConstanteCumul
                               ? CSAL_X_Lire_Cum_sal(*contexte.cumuls, cumul->CT_Operande1)
                               : nullptr;
    if (!owed)
        return false;
    const TValeursPeriodes& du = owed->VB_.ValeurCum_;
    const int decimals = contexte.decimales.montant;
    const double ofThisOne = std::max(0.0, -CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer));
    const double left =
        ArrondiDecimales(decimals, du.Mois + du.Annee + du.Intermediaire - ofThisOne);
    if (left > 0)
        contexte.report(programText(u"CAL40").arg(formatAmount(left, decimals)));
    return left > 0;
}

// Somebody whose hiring was typed after the closing: his days of the closed months stay unpaid.
// Whoever has a gross pay of the year without a payslip brings it from another program.
bool warnOfForgottenDays(FileOwner& fichiers, ContexteLot& lot, const F_RENSSAL& fiche,
                         DayNumber debut)
{
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    if (fiche.FP_Salaire_.DateDeCloture != 0 || embauche == 0 || !isBefore(embauche, debut))
        return false;
    ContexteEvaluation contexte(fichiers, &lot);
    if (CALCCST_LitValeurCumul(contexte, Cumul::Brut, ValeurCumul::Annee) != 0)
        return false;
    bool othersWerePaid = false;
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        if (bulletin.SA_No_Salarie == fiche.SA_No_Salarie)
            return false;
        othersWerePaid |=
            !isBefore(bulletin.HA_Date, embauche) && isBefore(bulletin.HA_Date, debut);
    }
    const bool inThisYear = situeFinDePaie(embauche) != FinDePaie::HorsAnnee;
    if (othersWerePaid)
        contexte.report(programText(inThisYear ? u"CAL15" : u"CAL17")
                            .arg(FormateDate(embauche), FormateDate(debut)));
    return othersWerePaid;
}

// Somebody who left after his last payslip, and came back: this one pays only his new stay.
bool warnOfUnpaidStay(FileOwner& fichiers, ContexteLot& lot, const F_RENSSAL& fiche,
                      DayNumber debut)
{
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    if (cloture == 0 || !isBefore(cloture, embauche))
        return false;
    F_RENSSAL avant = fiche;
    HST_RestaureALaDate(fichiers, avant, DayNumber(embauche - 2));
    const DayNumber depart = avant.FP_Societe_.DateDepart;
    const bool unpaid = depart != 0 && isBefore(cloture, depart) && isBefore(depart, debut);
    if (unpaid)
        ContexteEvaluation(fichiers, &lot)
            .report(
                programText(u"SAI102").arg(FormateDate(addDays(cloture, 1)), FormateDate(depart)));
    return unpaid;
}

// An advance that his payslips of the month took back, until somebody emptied their line.
bool warnOfLostAdvance(FileOwner& fichiers, ContexteLot& lot)
{
    ContexteEvaluation contexte(fichiers, &lot);
    std::set<int> items;
    for (const F_CUM2SAL* acompte : contexte.cumuls->lignes<F_CUM2SAL>())
        items.insert(acompte->VC_Cumul_.RubriqueAcompte);
    for (const int item : items) {
        const F_RUB* rubrique = item != 0 ? contexte.donnees->rubrique(item) : nullptr;
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne ||
            ligne.valeur(Element::MontantSalarial) + ligne.totaux(Element::MontantSalarial)->mois ==
                0)
            contexte.report(programText(u"SAI101").arg(item));
    }
    return !contexte.anomalies.isEmpty();
}

bool warnOfPeriod(FileOwner& fichiers, ContexteLot& lot, DayNumber fin)
{
    const QString remark = remarqueFinDePaie(fin);
    if (!remark.isEmpty())
        ContexteEvaluation(fichiers, &lot).report(remark);
    return !remark.isEmpty();
}

// --- The payslip keeps the period that it was calculated for: printing, closing and the next
// payslip go by it. His own comes back with the next calculation that doesn't give one for all.

bool findCommune(const File<F_PERIODECOMMUNE>& communes, const F_RENSSAL& fiche)
{
    PrepareClePeriodeCommune(*communes, fiche.SA_No_Salarie);
    return found(SCHERCHER(communes, 1));
}

DatesDePaie ownPeriode(const File<F_PERIODECOMMUNE>& communes, const F_RENSSAL& fiche)
{
    const DatesDePaie current = datesDePaie(fiche);
    const bool given = findCommune(communes, fiche) && communes->PC_Debut == current.debut &&
                       communes->PC_Fin == current.fin;
    return given ? DatesDePaie{communes->PC_DatePropre, communes->PC_DebutPropre,
                               communes->PC_FinPropre}
                 : current;
}

bool storeOwnPeriode(const File<F_PERIODECOMMUNE>& communes, const F_RENSSAL& fiche,
                     const DatesDePaie& own, bool replaced)
{
    const bool exists = findCommune(communes, fiche);
    if (!replaced)
        return !exists || written(SDETRUIRE(communes));
    PrepareClePeriodeCommune(*communes, fiche.SA_No_Salarie);
    communes->PC_Debut = fiche.FP_Salaire_.DebutPeriodePaie;
    communes->PC_Fin = fiche.FP_Salaire_.FinPeriodePaie;
    communes->PC_DebutPropre = own.debut;
    communes->PC_FinPropre = own.fin;
    communes->PC_DatePropre = own.dateDePaie;
    return written(exists ? SMODIFIER(communes) : SCREER(communes));
}

DatesDePaie sinceHired(DatesDePaie dates, const F_RENSSAL& fiche)
{
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    if (embauche <= dates.fin)
        dates.debut = std::max(dates.debut, embauche);
    return dates;
}

void setPeriode(F_RENSSAL& fiche, const DatesDePaie& dates)
{
    auto& paie = fiche.FP_Salaire_;
    paie.DebutPeriodePaie = dates.debut;
    paie.FinPeriodePaie = dates.fin;
    paie.DateDePaie = dates.dateDePaie;
}

} // namespace

bool BCAL_G_FiltreSalarie(const F_SAL& salarie, bool ignorerCalcules, bool messages)
{
    const int refusal = refusalMessage(salarie);
    if (refusal != 0 && messages)
        MAIN_AfficheMessage(Boite::Information, refusal);
    return refusal == 0 && !(ignorerCalcules && isCalculated(salarie));
}

CalculParLot::CalculParLot(FileOwner& fichiers, ContexteLot& lot, const OptionsCalcul& options)
    : fichiers_(fichiers), lot_(lot), options_(options), donnees_(fichiers),
      asksQuestions_(donneesDePaie(fichiers)->putQuestions())
{
    SocieteCourante->ChargeParametres();
}

IssueCalcul CalculParLot::BCAL_G_CalculeSalarie()
{
    const auto salarie = ownerFile<F_SAL>(fichiers_);
    const QString matricule = salarie->SA_Matricule;
    lot_.anomalies.clear();
    if (!parametresPaie().PP_Mois_Ouvert)
        return IssueCalcul::Ecarte;

    // No dialog may open inside a transaction, so a plan that asks questions gets no groups.
    if (!group_ && !asksQuestions_) {
        group_.emplace();
        groupAge_.start();
    }
    const IssueCalcul issue = calculateAndStore(salarie);
    note(matricule, issue);
    if (!group_ || group_->failed() || uncommitted_.size() >= LargestGroup ||
        groupAge_.hasExpired(LongestGroupInMs))
        commit();
    return issue;
}

IssueCalcul CalculParLot::calculateAndStore(const File<F_SAL>& salarie)
{
    // Locking reads the record again, so the filter sees what is stored now.
    const RecordLock lock(salarie);
    if (!lock)
        return lock.status() == Status::Locked ? IssueCalcul::Verrouille : IssueCalcul::Echec;
    if (!BCAL_G_FiltreSalarie(*salarie, options_.ignorerCalcules))
        return IssueCalcul::Ecarte;

    std::optional<Transaction> savepoint;
    if (group_)
        savepoint.emplace();
    TBaseF& set = employeeSet(fichiers_);
    const F_SAL before = *salarie;
    if (!LIRE_SAL(set, salarie->SA_No_Salarie, LireSal::Tout))
        return IssueCalcul::Echec;

    F_RENSSAL& fiche = *set.add<F_RENSSAL>();
    bringToPayMonth(fiche);
    const auto communes = set.add<F_PERIODECOMMUNE>();
    const DatesDePaie propre = ownPeriode(communes, fiche);
    setPeriode(fiche,
               options_.periodeCommune ? sinceHired(*options_.periodeCommune, fiche) : propre);
    salarie->SA_DateDePaie = fiche.FP_Salaire_.DateDePaie;
    const DatesDePaie own = datesDePaie(fiche);
    const int type = options_.typeBulletin.value_or(fiche.FP_TypeDuBulletin);
    const ResultatCalcul resultat = SUPERCAL_CalculeBulletinSalarie(
        fichiers_, {.lot = &lot_, .dates = own, .typeBulletin = type});
    if (!savepoint)
        savepoint.emplace();
    const bool stored = !resultat.ecritureRefusee &&
                        storeOwnPeriode(communes, fiche, propre, bool(options_.periodeCommune)) &&
                        CALCUL_ClotureEvenementsPeriode(fichiers_, own.debut, own.fin) &&
                        (*salarie == before || written(SMODIFIER(salarie))) &&
                        ecrire_Sal_0(set, salarie->SA_No_Salarie, LireSal::Tout) &&
                        savepoint->commit();
    if (!stored) {
        *salarie = before;
        return IssueCalcul::Echec;
    }
    const bool negative = options_.signalerNegatifs && warnOfNegativePay(fichiers_, lot_);
    const bool owed = options_.signalerNegatifs && warnOfOwedNet(fichiers_, lot_);
    const bool forgotten = warnOfForgottenDays(fichiers_, lot_, fiche, own.debut) ||
                           warnOfUnpaidStay(fichiers_, lot_, fiche, own.debut);
    const bool misplaced = warnOfPeriod(fichiers_, lot_, own.fin);
    const bool lost = warnOfLostAdvance(fichiers_, lot_);
    return resultat && !negative && !owed && !forgotten && !misplaced && !lost
               ? IssueCalcul::Calcule
               : IssueCalcul::AvecAnomalies;
}

void CalculParLot::note(const QString& matricule, IssueCalcul issue)
{
    switch (issue) {
    case IssueCalcul::AvecAnomalies:
        bilan_.avecAnomalies << matricule;
        [[fallthrough]];
    case IssueCalcul::Calcule:
        uncommitted_ << matricule;
        break;
    case IssueCalcul::Verrouille:
        bilan_.verrouilles << matricule;
        break;
    case IssueCalcul::Echec:
        bilan_.echecs << matricule;
        lot_.erreur = true;
        break;
    case IssueCalcul::Ecarte:
        break;
    }
}

void CalculParLot::commit()
{
    if (!group_ || group_->commit()) {
        bilan_.calcules += int(uncommitted_.size());
    } else {
        bilan_.echecs << uncommitted_;
        lot_.erreur = true;
    }
    group_.reset();
    uncommitted_.clear();
}

const BilanCalcul& CalculParLot::finish()
{
    commit();
    return bilan_;
}

} // namespace ravo

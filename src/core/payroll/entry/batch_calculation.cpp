#include "core/payroll/entry/batch_calculation.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_PERIODECOMMUNE.h"
#include "core/payroll/calculation/apprentice_month.h"
#include "core/payroll/calculation/typed_overtime.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"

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

bool partDansLeMois(const F_RENSSAL& fiche, const DatesDePaie& propre)
{
    return propre.fin == fiche.FP_Societe_.DateDepart &&
           propre.fin < SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
}

DayNumber sonJourDePaie(const F_RENSSAL& fiche, const DatesDePaie& propre, DayNumber jour,
                        bool estChoisi)
{
    const DayNumber finDuMois = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    const bool leaves = partDansLeMois(fiche, propre);
    if (propre.fin != finDuMois && !leaves)
        return propre.dateDePaie;
    if (leaves) {
        FileOwner apart;
        const DayNumber paid = dejaSorti(apart, {.salarie = fiche.SA_No_Salarie}).date();
        if (paid != 0)
            return paid;
        if (fiche.FP_Salaire_.EtaPaie == EtatPaie::ACloturer && propre.dateDePaie == propre.fin)
            return propre.fin;
    }
    if (estChoisi)
        return jour;
    const bool isUntyped = propre.dateDePaie == propre.fin || propre.dateDePaie == finDuMois ||
                           propre.dateDePaie == bankDay(finDuMois);
    const bool isForHisLastDay = leaves && DonneDateDuJour() <= propre.fin && propre.fin < jour &&
                                 bankDay(propre.fin) == propre.fin;
    return isUntyped && !isForHisLastDay ? jour : propre.dateDePaie;
}

bool BCAL_G_FiltreSalarie(const F_SAL& salarie, bool ignorerCalcules, bool messages)
{
    const int refusal = refusalMessage(salarie);
    if (refusal != 0 && messages)
        MAIN_AfficheMessage(Boite::Information, refusal);
    return refusal == 0 && !(ignorerCalcules && isCalculated(salarie));
}

CalculParLot::CalculParLot(FileOwner& fichiers, ContexteLot& lot, const OptionsCalcul& options)
    : fichiers_(fichiers), lot_(lot), options_(options), donnees_(std::in_place, fichiers),
      jourDePaie_(options.jourDePaie.value_or(jourDePaie()))
{
    const auto donnees = donneesDePaie(fichiers);
    asksQuestions_ = donnees->putQuestions();
    SocieteCourante->ChargeParametres();
}

IssueCalcul CalculParLot::BCAL_G_CalculeSalarie()
{
    const auto salarie = ownerFile<F_SAL>(fichiers_);
    const QString matricule = salarie->SA_Matricule;
    const int numero = salarie->SA_No_Salarie;
    lot_.anomalies.clear();
    parcourus_.insert(numero);
    if (!parametresPaie().PP_Mois_Ouvert)
        return IssueCalcul::Ecarte;

    // No dialog may open inside a transaction, so a plan that asks questions gets no groups.
    if (!group_ && !asksQuestions_) {
        group_.emplace();
        groupAge_.start();
    }
    const IssueCalcul issue = calculateAndStore(salarie);
    note(matricule, issue);
    if (issue == IssueCalcul::Calcule || issue == IssueCalcul::AvecAnomalies)
        calcules_.insert(numero);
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
    if (!BCAL_G_FiltreSalarie(*salarie, options_.ignorerCalcules && !again_))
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
    DatesDePaie propre = ownPeriode(communes, fiche);
    propre.dateDePaie = sonJourDePaie(fiche, propre, jourDePaie_, bool(options_.jourDePaie));
    setPeriode(fiche,
               options_.periodeCommune ? sinceHired(*options_.periodeCommune, fiche) : propre);
    salarie->SA_DateDePaie = fiche.FP_Salaire_.DateDePaie;
    const DatesDePaie own = datesDePaie(fiche);
    const int type = options_.typeBulletin.value_or(fiche.FP_TypeDuBulletin);
    const Cotisations avant = cotisationsDe(Get_PBulletinSalarie(set));
    const QStringList heuresSup = compteLesHeuresSupTapees(fichiers_, own.fin);
    const ResultatCalcul resultat = SUPERCAL_CalculeBulletinSalarie(
        fichiers_, {.lot = &lot_, .dates = own, .typeBulletin = type});
    if (!savepoint)
        savepoint.emplace();
    const bool stored = !resultat.ecritureRefusee &&
                        storeOwnPeriode(communes, fiche, propre, bool(options_.periodeCommune)) &&
                        CALCUL_ClotureEvenementsPeriode(fichiers_, own.fin) &&
                        (*salarie == before || written(SMODIFIER(salarie))) &&
                        ecrire_Sal_0(set, salarie->SA_No_Salarie, LireSal::Tout) &&
                        savepoint->commit();
    if (!stored) {
        *salarie = before;
        return IssueCalcul::Echec;
    }
    if (cotisationsDe(Get_PBulletinSalarie(set)) != avant)
        bilan_.cotisationsChangees.insert(own.fin);
    const QStringList remarques =
        heuresSup + remarquesDuBulletin(fichiers_, {own.debut, own.fin}, options_.signalerNegatifs);
    ContexteEvaluation rapport(fichiers_, &lot_);
    for (const QString& remarque : remarques)
        rapport.report(remarque);
    return resultat && remarques.isEmpty() ? IssueCalcul::Calcule : IssueCalcul::AvecAnomalies;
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

void CalculParLot::accordeLaTaxe(const std::function<bool()>& recalcule)
{
    std::vector<F_SAL> autrement = accordeTaxeDApprentissage(fichiers_);
    if (autrement.empty())
        return;
    donnees_.reset(); // they know the establishments as they were
    donnees_.emplace(fichiers_);

    const auto salarie = ownerFile<F_SAL>(fichiers_);
    const RecordNumber courant = salarie.recordNumber();
    const int calcules = bilan_.calcules;
    calcules_.clear();
    again_ = true;
    for (const F_SAL& sien : autrement) {
        if (!parcourus_.contains(sien.SA_No_Salarie) ||
            !found(ChercheSalarie(salarie, sien.SA_Matricule)))
            continue;
        if (!recalcule)
            BCAL_G_CalculeSalarie();
        else if (!recalcule())
            break;
    }
    commit();
    bilan_.calcules = calcules;
    bilan_.avecAnomalies.removeDuplicates();
    std::erase_if(autrement,
                  [&](const F_SAL& sien) { return calcules_.contains(sien.SA_No_Salarie); });
    bilan_.taxe = remarqueSurLaTaxe(autrement);
    readRecord(salarie, courant);
}

const BilanCalcul& CalculParLot::finish(const std::function<bool()>& recalcule)
{
    commit();
    if (!calcules_.empty())
        accordeLaTaxe(recalcule);
    return bilan_;
}

} // namespace ravo

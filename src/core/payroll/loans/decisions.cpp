#include "core/payroll/loans/decisions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"

#include <map>

namespace ravo {

namespace {

constexpr int TableDesRefus = 5800;

// A differential loan that recomputes itself may take the same decision again.
bool isFlexible(const F_PRET& pret)
{
    if (!pret.PR_CalculAutomatique)
        return false;
    FileOwner owner;
    const auto types = owner.files().add<F_TABGRH>();
    return TABGRH_ChercheCode(types, TypeTableGRH::TypeDePret, pret.TG_TypeDePret) &&
           types->TG_.Differentiel && !types->TG_.UtilBaremes;
}

double interetsIntercalaires(const F_PRET& pret, const F_AMORTIS& due, const DemandeDecision& d)
{
    if (d.franchise)
        return 0;
    const double taux = (pret.PR_TauxTva / 100 + 1) * pret.PR_TauxInteret *
                        moisParEcheance(pret.PR_PeriodiciteEcheance) / 12;
    return ArrondiSelonDecimales(GenreDecimales::Montants,
                                 d.nombre * taux * due.AP_MontantCapitalDu / 100);
}

// Each changes the loan and its instalments in memory, once it has checked what was typed.

RefusPret release(F_PRET& pret, std::vector<F_AMORTIS>& echeances, const DemandeDecision& d)
{
    if (d.premiere != 0 && d.premiere != pret.PR_DatePremierEcheance) {
        pret.PR_DatePremierEcheance = d.premiere;
        echeances = computeEcheancier(pret);
    }
    if (pret.PR_DatePremierEcheance < SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
        return RefusPret::PremiereEcheancePassee;
    if (d.effet > pret.PR_DatePremierEcheance)
        return RefusPret::DateInvalide;
    pret.PR_DateDeblocage = d.effet;
    pret.PR_ModeDePaiement = d.modePaiement;
    pret.PR_Pretdebloque = 1;
    return RefusPret::Aucun;
}

// At once, whatever the date. `reste` is the capital that is then due: no instalment tells it later
// when the payslips don't take them.
void markArret(F_PRET& pret, const DemandeDecision& d, double reste)
{
    pret.PR_Pretarrete = 1;
    if (pret.RU_RubriqueRembourse == 0)
        pret.PR_MontantRestant = reste;
    pret.PR_DateArret = d.effet;
    pret.PR_NoDecisionArret = d.numero;
    pret.PR_DateDecisionArret = d.date;
}

RefusPret stop(F_PRET& pret, const std::vector<F_AMORTIS>& echeances, const DemandeDecision& d)
{
    if (d.motif.isEmpty())
        return RefusPret::MotifManquant;
    if (d.effet < pret.PR_DatePremierEcheance)
        return RefusPret::DateInvalide;
    pret.TG_MotifArret = d.motif;
    markArret(pret, d, situationDuPret(pret, echeances).due);
    return RefusPret::Aucun;
}

RefusPret markAsContentieux(F_PRET& pret, const std::vector<F_AMORTIS>& echeances,
                            const DemandeDecision& d)
{
    if (d.montant < 0 || d.montant > situationDuPret(pret, echeances).due)
        return RefusPret::MontantInvalide;
    pret.PR_DateContentieux = d.effet;
    pret.PR_MontantContentieux = d.montant;
    pret.PR_NoContentieux = d.numero;
    pret.PR_DateDeContentieux = d.date;
    pret.PR_Pretcontentieux = 1;
    return RefusPret::Aucun;
}

F_AMORTIS& echeanceNumero(std::vector<F_AMORTIS>& echeances, int numero)
{
    return *std::ranges::find(echeances, numero,
                              [](const F_AMORTIS& e) { return e.AP_NoEcheance.get(); });
}

// The instalments that are left repay what is left. They keep their dates, which postponements may
// have moved, and the interest that these cost.
bool recomputeRestantes(F_PRET& pret, std::vector<F_AMORTIS>& echeances,
                        const std::vector<F_AMORTIS>& restantes, double reste)
{
    const int nombre = int(restantes.size());
    pret.PR_MontantEcheance = montantEcheance(pret, reste, nombre);
    const std::vector<F_AMORTIS> nouvelles =
        computeEcheancier(pret, reste, pret.PR_NbreEcheance - nombre + 1);
    if (nouvelles.size() != restantes.size())
        return false;
    for (int i = 0; i < nombre; ++i) {
        F_AMORTIS& e = echeanceNumero(echeances, restantes[i].AP_NoEcheance);
        const F_AMORTIS& nouvelle = nouvelles[i];
        e.AP_MontantCapitalDu = nouvelle.AP_MontantCapitalDu;
        e.AP_MontantDesInterets = nouvelle.AP_MontantDesInterets;
        e.AP_CapitalAmorti = nouvelle.AP_CapitalAmorti;
        e.AP_EcartArrondiSurEcheance = nouvelle.AP_EcartArrondiSurEcheance;
        e.AP_Annuite = nouvelle.AP_Annuite + e.AP_InteretsIntercalaires;
    }
    return true;
}

RefusPret remboursePartiellement(F_PRET& pret, std::vector<F_AMORTIS>& echeances,
                                 const DemandeDecision& d)
{
    const SituationPret situation = situationDuPret(pret, echeances);
    const std::vector<F_AMORTIS>& restantes = situation.restantes;
    if (d.montant <= 0 || d.montant >= situation.due)
        return RefusPret::MontantInvalide;
    const double reste = ArrondiSelonDecimales(GenreDecimales::Montants, situation.due - d.montant);
    if (!pret.PR_CalculAutomatique || restantes.empty())
        markArret(pret, d, reste);
    else if (!pret.PR_Pretarrete && estEnRetard(restantes.front()))
        return RefusPret::EcheanceImpayee;
    else if (!recomputeRestantes(pret, echeances, restantes, reste))
        return RefusPret::MontantInvalide;
    pret.PR_MontantRestant = reste;
    pret.PR_MontantRemboursePartiel = d.montant;
    pret.PR_DRemboursementPartiel = d.effet;
    pret.PR_NoRemboursePartiel = d.numero;
    pret.PR_DateRemboursePartiel = d.date;
    pret.PR_PretRemboursePartiel = 1;
    return RefusPret::Aucun;
}

RefusPret rembourseTotalement(F_PRET& pret, const std::vector<F_AMORTIS>& echeances,
                              const DemandeDecision& d)
{
    pret.PR_MontantRembourseTotal = situationDuPret(pret, echeances).due;
    pret.PR_DRemboursementAnticipe = d.effet;
    pret.PR_NoRembourseTotal = d.numero;
    pret.PR_DateRembourseTotal = d.date;
    pret.PR_Pretsolde = 1;
    markArret(pret, d, pret.PR_MontantRembourseTotal);
    return RefusPret::Aucun;
}

// Those that no payslip took are withheld from the pay month on, one at a time; the next ones make
// way for them.
void takeOverMissed(const F_PRET& pret, std::vector<F_AMORTIS>& echeances, int premiere, int nombre)
{
    const int mois = moisParEcheance(pret.PR_PeriodiciteEcheance);
    DayNumber libre =
        AjouteMois(SocieteCourante->DonnePAI().DonneMoisDePaie().debut, (nombre - 1) * mois);
    for (F_AMORTIS& e : echeances) {
        if (e.AP_NoEcheance < premiere || e.AP_FlagagePret == EcheanceSoldee)
            continue;
        while (e.AP_DateEcheance < libre)
            e.AP_DateEcheance = PRET_L_DecaleDateEcheance(e.AP_DateEcheance, mois);
        e.AP_FlagagePret = EcheanceDue;
        libre = AjouteMois(DonneDebutDeMois(e.AP_DateEcheance), mois);
    }
}

RefusPret postpone(F_PRET& pret, std::vector<F_AMORTIS>& echeances, const DemandeDecision& d)
{
    if (d.nombre < 1 || d.nombre > plusLongReport)
        return RefusPret::NombreInvalide;
    pret.PR_Franchise = d.franchise;
    pret.PR_NoReportEcheance = d.numero;
    pret.PR_DateReportEcheance = d.date;

    const F_AMORTIS due = situationDuPret(pret, echeances).restantes.front();
    const int premiere = due.AP_NoEcheance;
    F_AMORTIS& reportee = echeanceNumero(echeances, premiere);
    // A flexible loan may be postponed again: the interest of each time is due.
    const double interets = interetsIntercalaires(pret, reportee, d);
    const auto ajoute = [interets](Real& montant) {
        montant = ArrondiSelonDecimales(GenreDecimales::Montants, montant + interets);
    };
    ajoute(reportee.AP_InteretsIntercalaires);
    ajoute(reportee.AP_Annuite);
    reportee.AP_NombreReports = d.nombre;

    const int mois = moisParEcheance(pret.PR_PeriodiciteEcheance) * d.nombre;
    if (estEnRetard(due))
        takeOverMissed(pret, echeances, premiere, d.nombre);
    else
        for (F_AMORTIS& e : echeances) {
            if (e.AP_NoEcheance >= premiere && e.AP_FlagagePret != EcheanceSoldee)
                e.AP_DateEcheance = PRET_L_DecaleDateEcheance(e.AP_DateEcheance, mois);
        }
    return RefusPret::Aucun;
}

// He came back, or stays after all: the instalments that are left repay what he still owes.
RefusPret resume(F_PRET& pret, std::vector<F_AMORTIS>& echeances, const DemandeDecision& d)
{
    const int mois = moisParEcheance(pret.PR_PeriodiciteEcheance);
    const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const SituationPret situation = situationDuPret(pret, echeances);
    DayNumber date = d.premiere != 0 ? d.premiere : situation.restantes.front().AP_DateEcheance;
    if (d.premiere != 0 && date < debut)
        return RefusPret::PremiereEcheancePassee;
    while (date < debut)
        date = PRET_L_DecaleDateEcheance(date, mois);
    if (!recomputeRestantes(pret, echeances, situation.restantes, situation.due))
        return RefusPret::MontantInvalide;
    for (const F_AMORTIS& restante : situation.restantes) {
        F_AMORTIS& e = echeanceNumero(echeances, restante.AP_NoEcheance);
        e.AP_DateEcheance = std::exchange(date, PRET_L_DecaleDateEcheance(date, mois));
        e.AP_FlagagePret = EcheanceDue;
    }
    pret.PR_Pretarrete = 0;
    pret.PR_DateArret = pret.PR_DateDecisionArret = 0;
    pret.PR_NoDecisionArret.clear();
    pret.TG_MotifArret.clear();
    return RefusPret::Aucun;
}

RefusPret apply(F_PRET& pret, std::vector<F_AMORTIS>& echeances, const DemandeDecision& d)
{
    const RefusPret refus = decisionPossible(pret, echeances, d.decision, d.groupee);
    if (refus != RefusPret::Aucun)
        return refus;
    // Without one, the instalments repaid before it would count as due again.
    if (d.effet == 0 && d.decision != DecisionPret::Report && d.decision != DecisionPret::Reprise)
        return RefusPret::DateInvalide;
    switch (d.decision) {
    case DecisionPret::Arret:
        return stop(pret, echeances, d);
    case DecisionPret::Contentieux:
        return markAsContentieux(pret, echeances, d);
    case DecisionPret::RemboursementPartiel:
        return remboursePartiellement(pret, echeances, d);
    case DecisionPret::RemboursementTotal:
        return rembourseTotalement(pret, echeances, d);
    case DecisionPret::Deblocage:
        return release(pret, echeances, d);
    case DecisionPret::Report:
        return postpone(pret, echeances, d);
    case DecisionPret::Reprise:
        return resume(pret, echeances, d);
    }
    return RefusPret::Aucun;
}

// Whose payslip is still to come.
DayNumber premierMoisAPrelever(Byte etatDePaie)
{
    const Class_PAI& paie = SocieteCourante->DonnePAI();
    const bool isPaid = !paie.DonneMoisOuvert() || etatDePaie == EtatPaie::Cloture;
    return AjouteMois(paie.DonneMoisDePaie().debut, isPaid ? 1 : 0);
}

bool porteLaRubrique(const Class_BulletinSalarie& bulletin, int rubrique)
{
    return rubrique == 0 || bulletin.LireLigne<F_BNSSAL>(rubrique);
}

class Decideur {
public:
    explicit Decideur(const DemandeDecision& demande) : demande_(demande) {}

    void process(int numero)
    {
        QString designation = QString::number(numero);
        RefusPret refus = RefusPret::Aucun;
        PrepareClePretNumero(*prets_, numero);
        if (!found(SCHERCHER(prets_, 1)) || !found(ChercheSalarie(salaries_, prets_->SA_Matricule)))
            return;
        designation += " (" + matriculeEtNom(salaries_) + ')';
        const IssueTemps issue = lot_.process([&](ContexteEvaluation& contexte) {
            refus = decide(contexte, numero);
            return refus == RefusPret::Aucun;
        });
        if (issue != IssueTemps::Fait)
            refuses_ << designation + " : " +
                            (refus == RefusPret::Aucun ? raisonDuRefus(issue, lot_.anomalies())
                                                       : texteDuRefus(refus));
    }

    QStringList finish()
    {
        lot_.commit();
        for (const QString& matricule : lot_.perdus())
            refuses_ << matricule + " : " + raisonDuRefus(IssueTemps::Echec, {});
        return refuses_;
    }

private:
    // Everything is read again now that the employee is locked, and the loan too.
    RefusPret decide(ContexteEvaluation& contexte, int numero)
    {
        PrepareClePretNumero(*prets_, numero);
        if (!found(SCHERCHER(prets_, 1)))
            return RefusPret::SansEcheance;
        const RecordLock lock(prets_);
        if (!lock)
            return RefusPret::Verrouille;
        const std::vector<F_AMORTIS> avant = echeancesDe(echeances_, numero);
        std::vector<F_AMORTIS> apres = avant;
        F_PRET pret = *prets_;
        const bool starts = demande_.decision == DecisionPret::Deblocage ||
                            demande_.decision == DecisionPret::Reprise;
        if (starts && estPartiLe(*contexte.fiche, demande_.effet))
            return RefusPret::SalarieParti;
        const RefusPret refus = apply(pret, apres, demande_);
        if (refus != RefusPret::Aucun)
            return refus;
        if (demande_.decision == DecisionPret::Deblocage &&
            !porteLaRubrique(*contexte.bulletin, pret.RU_RubriqueRembourse))
            return RefusPret::RubriqueAbsente;

        *prets_ = pret;
        if (!written(SMODIFIER(prets_)))
            contexte.reportEcritureRefusee(prets_);
        else if (apres != avant && !replaceEcheancier(echeances_, pret, apres))
            contexte.reportEcritureRefusee(echeances_);
        setBackToCalculate(*contexte.fiche);
        return RefusPret::Aucun;
    }

    const DemandeDecision& demande_;
    FileOwner owner_;
    const File<F_SAL> salaries_ = owner_.files().add<F_SAL>();
    const File<F_PRET> prets_ = owner_.files().add<F_PRET>();
    const File<F_AMORTIS> echeances_ = owner_.files().add<F_AMORTIS>();
    LotDeTemps lot_{owner_};
    QStringList refuses_;
};

} // namespace

bool estPartiLe(const F_RENSSAL& fiche, DayNumber jour)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 &&
           isBefore(depart, std::max(jour, premierMoisAPrelever(fiche.FP_Salaire_.EtaPaie)));
}

QString texteDuRefus(RefusPret refus)
{
    return LibelleCodeTable(TableDesRefus, int(refus));
}

DayNumber premiereEcheanceProposee(const F_PRET& pret, const F_SAL& salarie)
{
    const DayNumber debut = premierMoisAPrelever(salarie.SA_Etat_Paie);
    DayNumber premiere = pret.PR_DatePremierEcheance;
    while (premiere != 0 && premiere < debut)
        premiere = PRET_L_DecaleDateEcheance(premiere, 1);
    return premiere;
}

RefusPret decisionPossible(const F_PRET& pret, const std::vector<F_AMORTIS>& echeances,
                           DecisionPret decision, bool groupee)
{
    using enum RefusPret;
    const bool recalcul = groupee && pret.PR_CalculAutomatique;
    const bool souple = !groupee && isFlexible(pret);
    const SituationPret situation = situationDuPret(pret, echeances);
    const auto& restantes = situation.restantes;
    const auto first = [](std::initializer_list<std::pair<bool, RefusPret>> tests) {
        const auto* failed = std::ranges::find_if(tests, [](const auto& t) { return t.first; });
        return failed == tests.end() ? Aucun : failed->second;
    };
    const std::pair<bool, RefusPret> bloque{!pret.PR_Pretdebloque, PasDebloque};
    const std::pair<bool, RefusPret> solde{pret.PR_Pretsolde, Solde};
    switch (decision) {
    case DecisionPret::Arret:
        return first({bloque, {pret.PR_Pretarrete, Arrete}});
    case DecisionPret::Contentieux:
        return first(
            {bloque, {pret.PR_Pretcontentieux, Contentieux}, {!pret.PR_Pretarrete, PasArrete}});
    case DecisionPret::RemboursementPartiel:
        return first({bloque,
                      solde,
                      {recalcul, CalculAutomatique},
                      {pret.PR_PretRemboursePartiel && !souple, DejaRembourse},
                      {situation.due <= 0, SansEcheance}});
    case DecisionPret::RemboursementTotal:
        return first({bloque, solde});
    case DecisionPret::Deblocage:
        return first({{pret.PR_Pretarrete, Arrete}, {pret.PR_Pretdebloque, DejaDebloque}});
    case DecisionPret::Report:
        return first({bloque,
                      solde,
                      {recalcul, CalculAutomatique},
                      {pret.PR_Pretcontentieux, Contentieux},
                      {pret.PR_Pretarrete && !souple, Arrete},
                      {restantes.empty(), SansEcheance},
                      {!restantes.empty() && restantes.front().AP_NombreReports > 0 && !souple,
                       DejaReporte}});
    case DecisionPret::Reprise:
        return first({bloque,
                      solde,
                      {!pret.PR_Pretarrete, EnCours},
                      {pret.PR_Pretcontentieux, Contentieux},
                      {restantes.empty() || situation.due <= 0, SansEcheance}});
    }
    return Aucun;
}

QStringList decidePrets(const std::vector<int>& prets, const DemandeDecision& demande)
{
    Decideur decideur(demande);
    for (const int numero : prets)
        decideur.process(numero);
    return decideur.finish();
}

bool rembourseAuDepart(const ShortString<10>& matricule, int rubrique, double montant,
                       DayNumber date)
{
    const auto prets = openFile<F_PRET>();
    const auto echeances = openFile<F_AMORTIS>();
    const auto forEachOfHis = [&](const auto& change) {
        PrepareClePret(*prets, 0, matricule, {});
        for (F_PRET& pret : recordsOf(prets, 2, &F_PRET::SA_Matricule)) {
            if (peutEtreRembourse(pret) && pret.RU_RubriqueRembourse == rubrique && !change(pret))
                return false;
        }
        return true;
    };
    std::map<int, double> amortis; // by the instalments that it covers
    return forEachOfHis([&](const F_PRET& pret) {
               for (F_AMORTIS& e : echeancesDe(echeances, pret.PR_NoPret)) {
                   if (e.AP_FlagagePret != EcheancePrelevee)
                       continue;
                   if (e.AP_Annuite <= montant) {
                       montant -= e.AP_Annuite;
                       amortis[pret.PR_NoPret] += e.AP_CapitalAmorti;
                       continue;
                   }
                   PrepareCleEcheancePretNumero(*echeances, pret.PR_NoPret, e.AP_NoEcheance);
                   if (!found(SCHERCHER(echeances, 1)))
                       return false;
                   echeances->AP_FlagagePret = EcheanceDue;
                   if (!written(SMODIFIER(echeances)))
                       return false;
               }
               return true;
           }) &&
           forEachOfHis([&](F_PRET& pret) {
               const double due =
                   situationDuPret(pret, echeancesDe(echeances, pret.PR_NoPret)).due -
                   amortis[pret.PR_NoPret];
               const double pris =
                   ArrondiSelonDecimales(GenreDecimales::Montants, std::min(montant, due));
               if (pris <= 0)
                   return true;
               montant -= pris;
               if (!pret.PR_Pretarrete)
                   markArret(pret, {.date = date, .effet = date}, due - pris);
               pret.PR_MontantRestant = due - pris;
               if (pris < due) {
                   pret.PR_MontantRemboursePartiel += pris;
                   pret.PR_DRemboursementPartiel = pret.PR_DateRemboursePartiel = date;
                   pret.PR_PretRemboursePartiel = 1;
               } else {
                   pret.PR_MontantRembourseTotal = pris;
                   pret.PR_DRemboursementAnticipe = pret.PR_DateRembourseTotal = date;
                   pret.PR_Pretsolde = 1;
               }
               return written(SMODIFIER(prets));
           });
}

bool rubriqueSurBulletin(int salarie, int rubrique)
{
    FileOwner owner;
    return LIRE_SAL(owner.files(), salarie, LireSal::Bulletin) &&
           porteLaRubrique(Get_PBulletinSalarie(owner.files()), rubrique);
}

} // namespace ravo

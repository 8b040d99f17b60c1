#include "core/payroll/periods/late_contributions.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/amounts.h"

#include <cmath>
#include <span>

namespace ravo {
namespace {

constexpr double halfACent = 0.005;

using Parts = std::map<int, PartsDeLigne>;

// What he was on a day, by what is known now.
struct Situation {
    F_RENSSAL fiche;
    int modele = 0;
};

Situation situationAu(const F_RENSSAL& fiche, DayNumber jour)
{
    using namespace TypeHistorique;
    EnsembleHistoriques types;
    for (const int type : {SecuriteSociale, Etablissement, Affectation, Contrat, DADSU})
        types.set(type);
    FileOwner owner;
    Situation alors{fiche};
    // A record of that date has the values that were his until then.
    const DayNumber veille = jour == DateSansFin ? jour : addDays(jour, -1);
    HST_RestaureALaDate(owner, alors.fiche, veille, types);
    F_RENSSAL paye = fiche;
    HST_RestaureALaDate(owner, paye, veille, EnsembleHistoriques().set(Salaire));
    alors.modele = paye.FP_Salaire_.BulletinModele;
    return alors;
}

// A closed payslip that is opened again in a trial, with those closed after it out of the way.
class CotisationsRefaites {
public:
    CotisationsRefaites(const F_SAL& salarie, const BulletinPaye& paye,
                        std::span<const F_HAFF> depuis, DayNumber precedent)
        : salarie_(salarie), paye_(paye), depuis_(depuis), precedent_(precedent)
    {
    }

    // False when what is known doesn't give the gross pay that it had.
    bool calcule(const Situation& situation)
    {
        parts_.clear();
        TBaseF& set = essai_.files();
        *set.add<F_SAL>() = salarie_;
        if (!LIRE_SAL(set, salarie_.SA_No_Salarie, LireSal::Tout) ||
            !computeEssai(essai_, [&] { return rouvre(situation) && saisitLeBrut(); }))
            return false;
        const F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(set), Cumul::Brut);
        const auto connu = paye_.cumuls.find(Cumul::Brut);
        if (std::abs((brut ? brut->VB_.ValeurCum_.Intermediaire.get() : 0) -
                     (connu == paye_.cumuls.end() ? 0 : connu->second)) >= halfACent)
            return false;
        const auto donnees = donneesDePaie(essai_);
        for (const F_RUB* rubrique : donnees->rubriquesActives()) {
            const LigneBulletin ligne(Get_PBulletinSalarie(set), *rubrique);
            if (rubrique->RU_type == RubriqueBrut || !ligne.estActive())
                continue;
            const auto montant = [&](Element element) {
                return ligne.has(element) ? ligne.valeur(element).get() : 0;
            };
            parts_[rubrique->RU_Rubrique] = {montant(Element::MontantSalarial),
                                             montant(Element::MontantPatronal)};
        }
        return true;
    }

    const Parts& parts() const { return parts_; }

private:
    bool rouvre(const Situation& situation)
    {
        const auto donnees = donneesDePaie(essai_);
        SalarieEnPaie salarie(essai_, *donnees);
        for (const F_HAFF& bulletin : depuis_ | std::views::reverse) {
            if (!retireBulletin(salarie, bulletin))
                return false;
        }
        const F_HAFF& bulletin = depuis_.front();
        auto periode = salarie.fiche.FP_Salaire_;
        salarie.fiche = situation.fiche;
        periode.DebutPeriodePaie = bulletin.HA_DebutPaiement;
        periode.FinPeriodePaie = bulletin.HA_FinPaiement;
        periode.DateDePaie = bulletin.HA_DatePaiement;
        periode.DateDeCloture = precedent_;
        periode.EtaPaie = salarie.salarie->SA_Etat_Paie = EtatPaie::ACalculer;
        salarie.fiche.FP_Salaire_ = periode;
        salarie.fiche.FP_SituationRevueDepuis = salarie.fiche.FP_SalaireRevuDepuis = 0;
        salarie.salarie->ET_Etablissement = situation.fiche.FP_Etab_.Code;
        salarie.salarie->OR_Categorie = situation.fiche.FP_Affectation_.Categorie;
        // What the open payslip has to settle goes first.
        if (!salarie.emptyPeriode(true) || (situation.modele != salarie.salarie->SA_Bulletin &&
                                            !changeDeModele(salarie.set, situation.modele)))
            return false;
        salarie.salarie->SA_Bulletin = salarie.fiche.FP_Salaire_.BulletinModele = situation.modele;
        return salarie.BCLO_G_InitialiseCumuls();
    }

    // Whatever it came from.
    bool saisitLeBrut()
    {
        const auto donnees = donneesDePaie(essai_);
        Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(essai_);
        for (const F_RUB* rubrique : donnees->rubriquesActives()) {
            if (rubrique->RU_type != RubriqueBrut || rubrique->RU_Formule == FormuleTotal)
                continue;
            const LignePayee* payee = paye_.ligne(rubrique->RU_Rubrique);
            if (!payee && !LigneBulletin(bulletin, *rubrique).estActive())
                continue;
            F_BNSSAL* ligne = BSal_x_Free_rub_sal<F_BNSSAL>(bulletin, rubrique->RU_Rubrique);
            if (!ligne)
                return false;
            ligne->RB_Rub_.Sal_Active = 1;
            ligne->RB_Rub_.Element_MontantSal = Operand::ofValue(
                payee ? payee->colonne(int(Element::MontantSalarial)) : 0, Operand::Entered);
            if (!BSal_x_ecr_rub_sal(bulletin, *ligne))
                return false;
        }
        return true;
    }

    const F_SAL salarie_;
    const BulletinPaye& paye_;
    const std::span<const F_HAFF> depuis_;
    const DayNumber precedent_;
    Parts parts_;
    FileOwner essai_;
};

PartsDeLigne payeSur(const BulletinPaye& paye, int rubrique)
{
    const LignePayee* ligne = paye.ligne(rubrique);
    return ligne
               ? PartsDeLigne{ligne->colonne(int(Element::MontantSalarial)),
                              ligne->cotisation ? ligne->colonne(int(Element::MontantPatronal)) : 0}
               : PartsDeLigne();
}

double distance(const Parts& parts, const BulletinPaye& paye)
{
    double sum = 0;
    for (const auto& [code, its] : parts) {
        const PartsDeLigne had = payeSur(paye, code);
        sum += std::abs(its.salariale - had.salariale) + std::abs(its.patronale - had.patronale);
    }
    for (const LignePayee& ligne : paye.lignes) {
        if (!parts.contains(ligne.rubrique) && ligne.cotisation)
            sum += std::abs(ligne.colonne(int(Element::MontantSalarial))) +
                   std::abs(ligne.colonne(int(Element::MontantPatronal)));
    }
    return sum;
}

bool estSurLeBulletin(FileOwner& owner, const F_RUB& rubrique)
{
    return LigneBulletin(Get_PBulletinSalarie(owner), rubrique).estDuMois();
}

bool estDeLAnnee(const F_HAFF& bulletin)
{
    return SocieteCourante->DonnePAI().DonnePositionPeriode(bulletin.HA_FinPaiement,
                                                            parametresPaie().PP_DebutAnnee) !=
           PositionPeriode::HorsAnnee;
}

// The open payslip works these out for the whole year, if it has them.
bool suitLAnnee(FileOwner& owner, const F_RUB& rubrique, const F_HAFF& bulletin)
{
    const int code = rubrique.RU_Rubrique;
    return (code == Rubrique::ReductionGenerale || code == Rubrique::ReductionGeneraleRetraite) &&
           estSurLeBulletin(owner, rubrique) && estDeLAnnee(bulletin);
}

// The open payslip has the exemption of its own year alone. What he gets back of contributions is
// income of this year.
double imposeAvantLAnnee(const BulletinPaye& paye, const Parts& connues)
{
    constexpr int exempt = Rubrique::SalaireDApprentiNonImpose;
    const auto its = connues.find(exempt);
    const auto net = paye.cumuls.find(Cumul::NetImposable);
    return its == connues.end() || net == paye.cumuls.end() || estDeLAnnee(paye.affectation)
               ? 0
               : std::min(net->second, its->second.salariale - payeSur(paye, exempt).salariale);
}

// What he was thought to be when it was closed gives the contributions that it had.
Parts cotisationsEues(CotisationsRefaites& refait, const F_RENSSAL& fiche, const BulletinPaye& paye,
                      DayNumber depuis)
{
    const F_HAFF& bulletin = paye.affectation;
    Parts eues = refait.parts();
    double nearest = distance(eues, paye);
    for (const DayNumber jour :
         {bulletin.HA_FinPaiement.get(), addDays(depuis, -1), DayNumber(DateSansFin)}) {
        if (nearest < halfACent)
            break;
        Situation crue = situationAu(fiche, jour);
        crue.fiche.FP_Etab_.Code = bulletin.ET_Etablissement;
        crue.fiche.FP_Affectation_.Categorie = bulletin.OR_Categorie;
        crue.fiche.FP_DAS_.Taux_AT = bulletin.HA_TauxAT;
        const double its = refait.calcule(crue) ? distance(refait.parts(), paye) : nearest;
        if (its >= nearest - halfACent)
            continue;
        nearest = its;
        eues = refait.parts();
    }
    return eues;
}

// What the open payslip has to have more for that one.
void addDues(std::map<int, PartsDeLigne>& dues, FileOwner& owner, const BulletinPaye& paye,
             const Parts& connues, const Parts& eues)
{
    const auto donnees = donneesDePaie(owner);
    for (const F_RUB* rubrique : donnees->rubriquesActives()) {
        const int code = rubrique->RU_Rubrique;
        const auto its = connues.find(code), had = eues.find(code);
        // Other lines follow the contributions, unless his payslip has them no more.
        if ((its == connues.end() && had == eues.end()) ||
            suitLAnnee(owner, *rubrique, paye.affectation) ||
            (rubrique->RU_type != RubriqueCotisation && its != connues.end()))
            continue;
        // One that was taken off his payslip stays off.
        const bool wasOff = had != eues.end() && !paye.ligne(code);
        PartsDeLigne& due = dues[code];
        if (its != connues.end() && !(wasOff && !estSurLeBulletin(owner, *rubrique)))
            due.add(its->second);
        if (had != eues.end() && !wasOff)
            due.add(its == connues.end() ? payeSur(paye, code) : had->second, -1);
    }
}

} // namespace

CotisationsEnRetard cotisationsEnRetard(const F_SAL& salarie, DayNumber depuis)
{
    CotisationsEnRetard retard;
    FileOwner owner;
    *owner.files().add<F_SAL>() = salarie;
    if (!LIRE_SAL(owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
        return retard;
    const F_RENSSAL fiche = *owner.files().add<F_RENSSAL>();
    const auto donnees = donneesDePaie(owner);
    const std::vector<F_HAFF> bulletins = bulletinsClotures(*donnees, salarie.SA_No_Salarie);
    HistoriqueDePaie paie;
    paie.readEarlier(salarie, {depuis, DateSansFin - 1});
    for (const BulletinPaye& paye : paie.bulletins()) {
        const F_HAFF& bulletin = paye.affectation;
        const auto depuisLui = std::ranges::find(bulletins, bulletin.NoEnreg, &F_HAFF::NoEnreg);
        if (bulletin.HA_FinPaiement < depuis || isRepris(bulletin) || depuisLui == bulletins.end())
            continue;
        CotisationsRefaites refait(
            salarie, paye, std::span(depuisLui, bulletins.end()),
            depuisLui == bulletins.begin() ? DayNumber(0) : std::prev(depuisLui)->HA_Date.get());
        if (!refait.calcule(situationAu(fiche, bulletin.HA_FinPaiement))) {
            retard.inconnus.push_back({bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement});
            continue;
        }
        const Parts connues = refait.parts();
        retard.imposeLAnPasse += imposeAvantLAnnee(paye, connues);
        addDues(retard.dues, owner, paye, connues, cotisationsEues(refait, fiche, paye, depuis));
    }
    std::erase_if(retard.dues, [](const auto& due) {
        return std::abs(due.second.salariale) < halfACent &&
               std::abs(due.second.patronale) < halfACent;
    });
    return retard;
}

} // namespace ravo

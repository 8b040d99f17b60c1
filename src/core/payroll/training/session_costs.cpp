#include "core/payroll/training/session_costs.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/employees/hidden_employees.h"

namespace ravo {

using namespace Cout;

namespace {

std::optional<TauxHoraires> tauxDe(const ShortString<10>& matricule, const Periode& periode)
{
    const F_SAL salarie = salarieDe(matricule);
    return salarie.SA_Matricule.isBlank() ? std::nullopt
                                          : std::optional(tauxHoraires(salarie, periode));
}

} // namespace

ReglesDeCout reglesDe(const SessionDeFormation& session)
{
    const F_FORMATION& fiche = session.fiche;
    ReglesDeCout regles{.effectif = session.effectif(),
                        .participants = session.participants(),
                        .heures = TotalHeuresConvention(fiche),
                        .jours = TotalJoursConvention(fiche)};
    if (const int periode = fiche.FO_[0].PeriodeDeCalcul)
        regles.taux = tauxPondere(periode, session.effectifs);
    regles.sansFormateur = !fiche.FO_StageInterne || fiche.SA_Matricule.isBlank();
    if (!regles.sansFormateur)
        regles.formateur = tauxDe(fiche.SA_Matricule, session.periode());
    return regles;
}

ReglesDeCout reglesDe(const Participation& participation, const F_FORMATION& session)
{
    return {.effectif = 1,
            .participants = 1,
            .heures = participation.heures(),
            .jours = participation.jours(),
            .taux = tauxDe(participation.fiche.SA_Matricule,
                           {session.FO_DateDebut, session.FO_DateFin}),
            .individuel = true};
}

namespace {

// The costs of a participant, with his pay as his payslips now make it. Without a payslip in the
// months of the session, such as one that was purged, what they gave stays. Whoever had left by
// then wasn't paid for it.
LignesDeCout coutsAJour(const F_PARTICIPANT& fiche, const F_FORMATION& session,
                        const LignesDeCout& budgets)
{
    LignesDeCout couts = coutsDuParticipant(fiche.IdPartic);
    if (std::ranges::none_of(couts, &LigneDeCout::isOfSalaire))
        return couts;
    if (departAvantLaSession(fiche, session) != 0) {
        for (LigneDeCout& ligne : couts) {
            if (ligne.isOfSalaire())
                ligne.montants[ReelIndividuel] = ligne.montants[ReelIndividuelDeductible] = 0;
        }
        return couts;
    }
    const Participation participation{.fiche = fiche, .conventions = conventionsDe(fiche.IdPartic)};
    const ReglesDeCout regles = reglesDe(participation, session);
    if (!regles.taux || (regles.taux->salaire == 0 && regles.taux->charges == 0))
        return couts;
    // Who enrolled before he was paid has nothing yet by which to share between several financings.
    std::set<QString> payees;
    for (const LigneDeCout& ligne : couts) {
        if (ligne.montants[ReelIndividuel] != 0)
            payees.insert(ligne.nature.text());
    }
    for (LigneDeCout& ligne : couts) {
        const LigneDeCout* budget = semblable(budgets, ligne);
        if (ligne.isOfSalaire() && budget && !payees.contains(ligne.nature.text()))
            ligne.montants[ReelIndividuel] = budget->montants[BudgetIndividuel];
    }
    computeSalaires(couts, regles);
    return couts;
}

// The pay of the employee who trains them, as his payslips now make it.
void followFormateur(LignesDeCout& couts, const F_FORMATION& fiche)
{
    if (!fiche.FO_StageInterne)
        return;
    const auto taux = tauxDe(fiche.SA_Matricule, {fiche.FO_DateDebut, fiche.FO_DateFin});
    if (!taux || (taux->salaire == 0 && taux->charges == 0))
        return;
    LignesDeCout payes = couts;
    computeSalaires(payes, {.heures = TotalHeuresConvention(fiche), .formateur = taux});
    for (std::size_t i = 0; i < couts.size(); ++i) {
        for (const int montant : {Reel, ReelDeductible})
            couts[i].montants[montant] = payes[i].montants[montant];
    }
}

bool isConnue(const LigneDeCout& ligne)
{
    return !codeGRH(TypeTableGRH::NatureCout, ligne.nature).TG_Table.isBlank();
}

// The lines of a session, in which the real costs of its participants are added up.
class CoutsCumules {
public:
    explicit CoutsCumules(const LignesDeCout& couts)
    {
        for (const LigneDeCout& ligne : couts) {
            const bool calculee = !ligne.estVide() && !ligne.collectif && isConnue(ligne);
            if (calculee && semblable(lignes_, ligne))
                continue;
            LigneDeCout& gardee = lignes_.emplace_back(ligne);
            servies_.push_back(!calculee);
            if (calculee)
                gardee.montants[Reel] = gardee.montants[ReelDeductible] = 0;
        }
    }

    void add(const LigneDeCout& sienne)
    {
        if (!isConnue(sienne))
            return;
        LigneDeCout* ligne = semblable(lignes_, sienne);
        if (!ligne) {
            // A cost of his own: the others, and those who enrol later, have none of it.
            ligne = &lignes_.emplace_back(sienne);
            ligne->identifiant = 0;
            ligne->cadre = "";
            ligne->montants = {};
            servies_.push_back(true);
        }
        servies_[ligne - lignes_.data()] = true;
        const auto ajoute = [](double& total, double montant) {
            total = ArrondiSelonDecimales(GenreDecimales::Montants, total + montant);
        };
        ajoute(ligne->montants[Reel], sienne.montants[ReelIndividuel]);
        ajoute(ligne->montants[ReelDeductible], sienne.montants[ReelIndividuelDeductible]);
    }

    // A line that nobody has left stays only where something else wants it.
    LignesDeCout utiles(const LignesDeCout& duStage) const
    {
        LignesDeCout utiles;
        for (std::size_t i = 0; i < lignes_.size(); ++i) {
            if (servies_[i] || isVoulue(lignes_[i]) || semblable(duStage, lignes_[i]))
                utiles.push_back(lignes_[i]);
        }
        return utiles;
    }

private:
    // By its budget, by what was typed, or in every session.
    static bool isVoulue(const LigneDeCout& ligne)
    {
        const MontantsDeCout& m = ligne.montants;
        const bool saisie = ligne.typeCalcul == TypeCalculCout::Saisi &&
                            (m[ReelIndividuel] != 0 || m[ReelIndividuelDeductible] != 0);
        return m[BudgetIndividuel] != 0 || m[BudgetIndividuelDeductible] != 0 || saisie ||
               codeGRH(TypeTableGRH::NatureCout, ligne.nature).TG_.CreationAutoSessions;
    }

    LignesDeCout lignes_;
    std::vector<bool> servies_; // by line: a participant has it, or it isn't worked out from them
};

void accumulate(LignesDeCout& couts, const F_FORMATION& fiche,
                const std::vector<LignesDeCout>& participants)
{
    followFormateur(couts, fiche);
    CoutsCumules cumules(couts);
    for (const LigneDeCout& sienne : participants | std::views::join)
        cumules.add(sienne);
    couts =
        cumules.utiles(fiche.ST_Stage.isBlank() ? LignesDeCout() : coutsDuStage(fiche.ST_Stage));
}

} // namespace

void accumulateParticipants(LignesDeCout& couts, const F_FORMATION& fiche)
{
    std::vector<LignesDeCout> siens;
    for (const F_PARTICIPANT& participant : participantsDe(fiche.FO_Code))
        siens.push_back(coutsAJour(participant, fiche, couts));
    accumulate(couts, fiche, siens);
}

bool PARTIC_G_ActualiseCoutsSession(const F_FORMATION& fiche)
{
    const LignesDeCout stockes = coutsDeLaSession(fiche.FO_Code);
    std::vector<LignesDeCout> siens;
    for (const F_PARTICIPANT& participant : participantsDe(fiche.FO_Code)) {
        const LignesDeCout avant = coutsDuParticipant(participant.IdPartic);
        siens.push_back(coutsAJour(participant, fiche, stockes));
        if (siens.back() != avant && !writeCoutsDuParticipant(participant.IdPartic, siens.back()))
            return false;
    }
    LignesDeCout couts = stockes;
    accumulate(couts, fiche, siens);
    return couts == stockes || writeCoutsDeLaSession(fiche.FO_Code, couts);
}

bool actualiseCoutsDesSessions(const std::function<bool(const F_FORMATION&)>& garde)
{
    Transaction transaction;
    for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 1)) {
        if (!estClose(session) && garde(session) && !PARTIC_G_ActualiseCoutsSession(session))
            return false;
    }
    return transaction.commit();
}

bool paieLUnDe(const SalariesCaches& caches, const F_FORMATION& session)
{
    const auto isHidden = [&](const auto& record) { return caches.contains(record.SA_Matricule); };
    return !caches.isEmpty() && ((session.FO_StageInterne && isHidden(session)) ||
                                 std::ranges::any_of(participantsDe(session.FO_Code), isHidden));
}

int TActualisationCout::CompteParticipants(const ShortString<10>& session)
{
    return int(participantsDe(session).size());
}

double TActualisationCout::TotalNaturesSession(const ShortString<10>& session, bool deductible,
                                               bool collectives)
{
    double total = 0;
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    PrepareCleNatureCout(*couts, session, "", 0);
    for (const F_FORMNATURESCOUTS& ligne : recordsOf(couts, 1, &F_FORMNATURESCOUTS::FO_Code)) {
        if (!collectives || ligne.FNC_TypeIndColl)
            total += deductible ? ligne.FNC_MontantReelDeductible : ligne.FNC_MontantReel;
    }
    return total;
}

double TActualisationCout::TotalNaturesParticipant(int participant, bool deductible)
{
    const MontantsDeCout total = totalDe(coutsDuParticipant(participant));
    return total[deductible ? ReelIndividuelDeductible : ReelIndividuel];
}

// Those of all participants add up to the session's: the last one has the cents that don't divide.
double TActualisationCout::CoutParticipant(const F_PARTICIPANT& fiche, bool deductible)
{
    const std::vector<F_PARTICIPANT> tous = participantsDe(fiche.FO_Formation);
    const std::vector<double> parts =
        partage(TotalNaturesSession(fiche.FO_Formation, deductible, true),
                std::vector<double>(tous.size(), 1));
    const auto lui = std::ranges::find(tous, fiche.IdPartic, &F_PARTICIPANT::IdPartic);
    return TotalNaturesParticipant(fiche.IdPartic, deductible) +
           (lui == tous.end() ? 0 : parts[lui - tous.begin()]);
}

} // namespace ravo

#include "core/payroll/training/gained_skills.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/payroll/training/participants.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

using P = ProprietaireCompetences;

bool grant(const ShortString<10>& matricule, F_DESCOMP competence, const Day& jour)
{
    const auto siennes = openFile<F_DESCOMP>();
    PrepareCleDescriptionCompetence(*siennes, P::Acquises, P::Salarie, matricule,
                                    competence.CCC_Code);
    if (found(SCHERCHER(siennes, 1))) {
        if (siennes->CCC_Niveau >= competence.CCC_Niveau)
            return true;
        siennes->CCC_NiveauAvant = Byte(siennes->CCC_Niveau + 1);
        siennes->CCC_DateAvant = siennes->CCC_Date;
        siennes->CCC_Niveau = competence.CCC_Niveau;
        siennes->CCC_Date = jour;
        return written(SMODIFIER(siennes));
    }
    competence.NoEnreg = 0;
    competence.CCC_TypeEntite = P::Salarie;
    competence.CCC_CodeEntite = matricule;
    competence.CCC_Date = jour;
    *siennes = competence;
    return written(SCREER(siennes));
}

} // namespace

bool apporteCompetences(const F_FORMATION& session)
{
    constexpr int nonObtenu = 2; // PA_ObtentionDiplome
    // One that nobody has taken further than its first step may not have taken place.
    F_PARFOR_ETA premiere;
    Get_PARFOR(0, premiere);
    if (session.FO_Statut == premiere.FE_.FORM_.CodeEtape)
        return true;
    if (session.ST_Stage.isBlank() || session.FO_DateFin == 0 ||
        !isBefore(session.FO_DateFin, DonneDateDuJour()))
        return true;
    const std::vector<F_DESCOMP> apportees =
        competencesEnregistrees({P::Acquises, P::Stage, session.ST_Stage});
    if (apportees.empty())
        return true;
    for (const F_PARTICIPANT& participant : participantsDe(session.FO_Code)) {
        if (!participant.PA_MAJCompetencesSalarie || participant.PA_ObtentionDiplome == nonObtenu ||
            departAvantLaSession(participant, session) != 0)
            continue;
        for (const F_DESCOMP& competence : apportees) {
            if (!grant(participant.SA_Matricule, competence, session.FO_DateFin))
                return false;
        }
    }
    return true;
}

std::vector<F_DESCOMP> competencesApportees(const F_PARTICIPANT& participant,
                                            const F_FORMATION& session)
{
    std::vector<F_DESCOMP> apportees;
    if (session.ST_Stage.isBlank())
        return apportees;
    const std::vector<F_DESCOMP> duStage =
        competencesEnregistrees({P::Acquises, P::Stage, session.ST_Stage});
    for (const F_DESCOMP& sienne :
         competencesEnregistrees({P::Acquises, P::Salarie, participant.SA_Matricule})) {
        const auto enseignee = std::ranges::find(duStage, sienne.CCC_Code, &F_DESCOMP::CCC_Code);
        if (enseignee != duStage.end() && sienne.CCC_Date == session.FO_DateFin &&
            sienne.CCC_Niveau == enseignee->CCC_Niveau)
            apportees.push_back(sienne);
    }
    return apportees;
}

bool retireCompetences(const std::vector<F_DESCOMP>& apportees)
{
    const auto lignes = openFile<F_DESCOMP>();
    Transaction transaction;
    return std::ranges::all_of(apportees,
                               [&](const F_DESCOMP& apportee) {
                                   if (!hasRecord(readRecord(lignes, apportee.NoEnreg)))
                                       return true;
                                   if (lignes->CCC_NiveauAvant == 0)
                                       return written(SDETRUIRE(lignes));
                                   lignes->CCC_Niveau =
                                       std::exchange(lignes->CCC_NiveauAvant, Byte(0)) - 1;
                                   lignes->CCC_Date = std::exchange(lignes->CCC_DateAvant, Day());
                                   return written(SMODIFIER(lignes));
                               }) &&
           transaction.commit();
}

} // namespace ravo

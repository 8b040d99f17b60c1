#include "core/payroll/training/wishes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/cost_lines.h"
#include "core/payroll/training/replaced_group.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

constexpr int enCours = 0; // TypeStatutSouhait

// What was decided last leaves it open.
bool attendUneReponse(const F_SOUHAIT& souhait)
{
    if (souhait.ZR_SO_FlagInfosGenerales & souhaitProvisoire ||
        participationDe(souhait).IdPartic != 0)
        return false;
    const std::vector<F_SOUHAITHISTOSTATUTS> statuts = statutsDe(souhait);
    return statuts.empty() || codeGRH(TypeTableGRH::StatutSouhait, statuts.back().SHS_CodeStatut)
                                      .TG_.TypeStatutSouhait == enCours;
}

} // namespace

F_SOUHAIT souhaitNumero(int identifiant)
{
    const auto souhaits = openFile<F_SOUHAIT>();
    PrepareCleSouhaitId(*souhaits, identifiant);
    return identifiant != 0 && found(SCHERCHER(souhaits, 3)) ? *souhaits : F_SOUHAIT();
}

std::vector<F_SOUHAIT> souhaitsDe(const ShortString<10>& matricule)
{
    if (matricule.isBlank())
        return {};
    const auto souhaits = openFile<F_SOUHAIT>();
    PrepareCleSouhait(*souhaits, matricule, Jour31Decembre1979);
    return readGroupe(souhaits, 1,
                      [&](const F_SOUHAIT& souhait) { return souhait.SA_Matricule == matricule; });
}

std::vector<F_SOUHAITHISTOSTATUTS> statutsDe(const F_SOUHAIT& souhait)
{
    const int numero = souhait.IdSouhait;
    if (numero == 0)
        return {};
    const auto fichier = openFile<F_SOUHAITHISTOSTATUTS>();
    PrepareCleStatutSouhait(*fichier, numero, Jour31Decembre1979, {}, 0);
    std::vector<F_SOUHAITHISTOSTATUTS> statuts =
        readGroupe(fichier, 1, [=](const F_SOUHAITHISTOSTATUTS& statut) {
            return statut.SO_IdSouhait == numero;
        });
    // The file has those of one day by their codes.
    std::ranges::sort(statuts, {}, [](const F_SOUHAITHISTOSTATUTS& statut) {
        return std::pair(DayNumber(statut.SHS_DateAffectation), int(statut.IdSouhaitHistoStatuts));
    });
    return statuts;
}

F_SOUHAITHISTOSTATUTS premierStatut(const F_SOUHAIT& souhait)
{
    F_SOUHAITHISTOSTATUTS premier;
    const auto codes = openFile<F_TABGRH>();
    TABGRH_PrepareCle(*codes, TypeTableGRH::StatutSouhait, {});
    for (const F_TABGRH& code : recordsOf(codes, 1, &F_TABGRH::TG_TypeTable)) {
        if (code.TG_.TypeStatutSouhait != enCours)
            continue;
        premier.SO_IdSouhait = souhait.IdSouhait;
        premier.SHS_CodeStatut = code.TG_Table;
        premier.SHS_DateAffectation = souhait.SO_DateDemande;
        break;
    }
    return premier;
}

F_PARTICIPANT participationDe(const F_SOUHAIT& souhait)
{
    const auto participants = openFile<F_PARTICIPANT>();
    PrepareCleParticipantSouhait(*participants, souhait.IdSouhait);
    return souhait.IdSouhait != 0 && found(SCHERCHER(participants, 5)) ? *participants
                                                                       : F_PARTICIPANT();
}

F_SOUHAIT souhaitPour(const ShortString<10>& matricule, const F_FORMATION& session)
{
    F_SOUHAIT parTheme;
    for (const F_SOUHAIT& souhait : souhaitsDe(matricule)) {
        const bool duStage = !souhait.ST_Stage.isBlank() && souhait.ST_Stage == session.ST_Stage;
        const bool duTheme = souhait.ST_Stage.isBlank() && !souhait.TG_ThemeSouhait.isBlank() &&
                             souhait.TG_ThemeSouhait == session.GT_Theme && parTheme.IdSouhait == 0;
        if (!(duStage || duTheme) || !attendUneReponse(souhait))
            continue;
        if (duStage)
            return souhait;
        parTheme = souhait;
    }
    return parTheme;
}

void attachToSouhait(F_PARTICIPANT& participation, const F_SOUHAIT& souhait)
{
    participation.PA_IdSouhait = souhait.IdSouhait;
    participation.PA_CompDemandeeLiee = souhait.SO_CompDemandeeLiee;
    if (souhait.IdSouhait == 0)
        return;
    participation.PA_AInitiativeDe = souhait.SO_AInitiativeDe;
    participation.PA_DateDemande = souhait.SO_DateDemande;
    participation.PA_Justificatif1 = souhait.SO_Justificatif1;
    participation.PA_Justificatif2 = souhait.SO_Justificatif2;
    participation.PA_Priorite = souhait.SO_Priorite;
    participation.GT_DomaineSouhait = souhait.TG_DomaineSouhait;
    participation.TG_ThemeSouhait = souhait.TG_ThemeSouhait;
    participation.ST_Stage = souhait.ST_Stage;
    if (!souhait.TG_Objectif.isBlank())
        participation.TG_Objectif = souhait.TG_Objectif;
}

} // namespace ravo

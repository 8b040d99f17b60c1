#include "core/payroll/training/session_selection.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/participants.h"
#include "core/runtime/dates.h"

namespace ravo {

bool SelectionSessions::keep(const F_FORMATION& session) const
{
    const DayNumber debut = session.FO_DateDebut != 0 ? session.FO_DateDebut.get()
                                                      : anneeDeFormation(session.FO_Exercice).debut;
    constexpr Byte reservation = 1;
    if ((session.ZR_FO_FlagInfosGenerales & reservation) || !sessions.contient(session.FO_Code) ||
        !stages.contient(session.ST_Stage) || !organismes.contient(session.OF_Organisme) ||
        !etapes.contains(session.FO_Statut.text()))
        return false;
    if (exercice != 0 ? session.FO_Exercice != exercice
                      : (dates.debut != 0 && isBefore(debut, dates.debut)) ||
                            (dates.fin != 0 && isBefore(dates.fin, debut)))
        return false;
    if (!(session.FO_StageInterne ? internes : externes))
        return false;
    const F_TABGRH cadre =
        codeGRH(TypeTableGRH::CadreFonctionnement, session.FO_CadreFonctionnement);
    if (cadre.TG_Table.isBlank() || cadresExclus.contains(cadre.NoEnreg))
        return false;
    return inscrits == Toutes ||
           (inscrits == AvecParticipants) == !participantsDe(session.FO_Code).empty();
}

std::vector<F_FORMATION> SelectionSessions::choisies() const
{
    std::vector<F_FORMATION> gardees;
    for (const F_FORMATION& session : records(openFile<F_FORMATION>(), exercice != 0 ? 1 : 2)) {
        if (keep(session))
            gardees.push_back(session);
    }
    return gardees;
}

LignesDeCout SelectionSessions::couts(const F_FORMATION& session) const
{
    LignesDeCout lignes = coutsDeLaSession(session.FO_Code);
    std::erase_if(lignes, [this](const LigneDeCout& ligne) {
        return financementsExclus.contains(
            codeGRH(TypeTableGRH::TypeFinancement, ligne.typeFinancement).NoEnreg);
    });
    return lignes;
}

} // namespace ravo

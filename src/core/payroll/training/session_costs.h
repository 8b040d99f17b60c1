// What a training session costs: what its participants and its trainer are paid follows their
// payslips, and is added up in the lines of the session.
#pragma once

#include "core/payroll/training/participants.h"

namespace ravo {

class SalariesCaches;

ReglesDeCout reglesDe(const SessionDeFormation& session);
// By the employee's own pay over the dates of the session.
ReglesDeCout reglesDe(const Participation& participation, const F_FORMATION& session);

// The real costs of the participants, whose pay is that of their payslips now, added up in the
// lines of their session.
void accumulateParticipants(LignesDeCout& couts, const F_FORMATION& fiche);
// PARTIC_G_: the same, stored: after its participants have changed, and before what relies on it.
[[nodiscard]] bool PARTIC_G_ActualiseCoutsSession(const F_FORMATION& fiche);
// Of the sessions that pass, but those of a closed exercise.
[[nodiscard]] bool actualiseCoutsDesSessions(const std::function<bool(const F_FORMATION&)>& garde);

// Whether one of these employees takes part or trains the others: what the session costs then tells
// his pay, which a user from whom he is hidden doesn't see in a total either (sansPaye).
bool paieLUnDe(const SalariesCaches& caches, const F_FORMATION& session);

class TActualisationCout {
public:
    static int CompteParticipants(const ShortString<10>& session);
    // Of all its lines, or only those shared by its participants.
    static double TotalNaturesSession(const ShortString<10>& session, bool deductible,
                                      bool collectives = false);
    static double TotalNaturesParticipant(int participant, bool deductible);
    // His own lines, and his share of the collective ones.
    static double CoutParticipant(const F_PARTICIPANT& fiche, bool deductible);
};

} // namespace ravo

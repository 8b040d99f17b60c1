// Which sessions a print takes, and the declaration with it.
#pragma once

#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/code_range.h"
#include "core/payroll/training/sessions.h"

#include <set>

namespace ravo {

struct SelectionSessions {
    enum Inscrits : Byte { Toutes, AvecParticipants, SansParticipant };

    IntervalleCodes sessions, stages, organismes;
    int exercice = 0; // 0: by their first day, or that of their exercise if they have none
    Periode dates;
    std::set<QString> etapes; // a session in another step is left out
    Byte inscrits = Toutes;
    bool internes = true;
    bool externes = true;
    EnsembleMarques cadresExclus; // codes of F_TABGRH
    EnsembleMarques financementsExclus;

    bool keep(const F_FORMATION& session) const;
    // By exercise, or by code.
    std::vector<F_FORMATION> choisies() const;
    // Without the lines of the financings left out. The declaration takes them all.
    LignesDeCout couts(const F_FORMATION& session) const;
};

} // namespace ravo

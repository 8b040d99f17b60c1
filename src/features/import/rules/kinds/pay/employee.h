// The employee whose payslip and time the lines being read are about, and what all kinds of such
// lines need.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/payroll_data.h"
#include "features/import/rules/kinds/pay/past_pay.h"
#include "features/import/rules/report.h"
#include "features/import/rules/told_before.h"

#include <map>

namespace ravo {

constexpr int importerSalarie = 11705;

struct ContexteEvaluation;

struct SalarieLu {
    SalarieLu(JournalImportation& report, bool always) : journal(report), toujoursCreer(always) {}

    // Two lines that give him one value don't add up: the second replaces the first.
    void noteSiDejaDonnee(const ValeurDonnee& valeur);
    bool estDonnee(const ValeurDonnee& valeur) const
    {
        return lignesDesValeurs.contains({matricule, valeur});
    }

    JournalImportation& journal;
    const bool toujoursCreer; // an event that comes again is another one
    FileOwner owner;
    const File<F_SAL> salarie = owner.files().add<F_SAL>();
    const File<F_RENSSAL> fiche = owner.files().add<F_RENSSAL>();
    DonneesDePaie donnees;
    DitAvant avant;
    QString matricule; // as it is stored; empty for nobody
    std::map<std::pair<QString, ValeurDonnee>, int> lignesDesValeurs;
};

// None of its days is in one of his stays.
bool estHorsDuContrat(const ContexteEvaluation& contexte, const F_GHRSAL& evenement);

// Why a value of the payslip would be lost; 0 when it wouldn't.
int sansBulletinOuvert(const SalarieLu& lu);

} // namespace ravo

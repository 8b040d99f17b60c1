// The payslip calculation. Its one entry works on the owner's current employee:
//
//     RecordLock lock(salaries);
//     LIRE_SAL(set, numero, LireSal::Tout);
//     SUPERCAL_CalculeBulletinSalarie(owner, {.lot = &lot, .dates = datesDePaie(*fiche)});
//     CALCUL_ClotureEvenementsPeriode(owner, fin); // unless it is a simulation
//     SMODIFIER(salaries); ecrire_Sal_0(set, numero, LireSal::Tout);
//
// It changes the lines, the cumuls and the two employee records in memory only. It does write the
// computed comments, the state of loan instalments, and the values and open history of events, in
// one transaction; all of that is the same after a second calculation. batch_calculation.h does the
// whole sequence.
#pragma once

#include "core/payroll/constants/journal.h"

#include <vector>

namespace ravo {

class Class_BulletinModele;
class Class_BulletinSalarie;
class Class_CumulSalarie;
class FileOwner;
struct F_RENSSAL;
struct F_SAL;

struct DatesDePaie {
    DayNumber dateDePaie = 0;
    DayNumber debut = 0;
    DayNumber fin = 0;
};

// Those of the employee's open payslip.
DatesDePaie datesDePaie(const F_RENSSAL& fiche);

// The items of the payslip, in the order of their calculation, and its three totals.
struct ListeResultat {
    struct Entree {
        int type;
        int rubrique;
    };
    std::vector<Entree> rubriques;
    double totalGains = 0;
    double totalCotisationsSalariales = 0;
    double totalCotisationsPatronales = 0;
};

struct DemandeCalcul {
    // Null for a screen with no run of its own: failures are then shown.
    ContexteLot* lot = nullptr;
    DatesDePaie dates = {};
    int typeBulletin = 0; // 0 to 7
    // When an item excluded from the net-pay guarantee has an amount, the adjustment item is solved
    // so that the net is what it would be without those items.
    bool garantieDuNet = true;
    ListeResultat* resultat = nullptr;

    // In a simulation these stand for the owner's buffers, which then keep their state.
    F_SAL* copieSalarie = nullptr;
    F_RENSSAL* copieFiche = nullptr;

    // Null: the owner's lines and cumuls, and the stored model of the employee.
    Class_BulletinSalarie* bulletin = nullptr;
    Class_CumulSalarie* cumuls = nullptr;
    const Class_BulletinModele* modele = nullptr;
};

struct ResultatCalcul {
    // What counted as 0, or could not be done. The payslip is calculated all the same.
    QStringList anomalies;
    // One of the calculation's own writes failed: the payslip must not be stored.
    bool ecritureRefusee = false;

    explicit operator bool() const { return anomalies.isEmpty() && !ecritureRefusee; }
};

ResultatCalcul SUPERCAL_CalculeBulletinSalarie(FileOwner& fichiers, const DemandeCalcul& demande);

// One after the other, for a screen with no run of its own.
void showAnomalies(const QStringList& anomalies, DayNumber dateDePaie);

} // namespace ravo

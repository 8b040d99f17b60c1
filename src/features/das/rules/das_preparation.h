// The preparation of the DAS: what each employee, establishment and fee beneficiary was paid in the
// payroll year, for the user to check before the file is written. The earlier preparation is
// replaced in one transaction, with the corrections made to it, or not at all.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

#include <functional>

namespace ravo {

struct F_RENSSAL;
struct F_SAL;

// The steps of a declaration. The parameters keep the day of each: DO_.DateHeure in F_DAS0, and
// R0_.CRC in F_CRC0.
namespace EtapeDeclaration {
enum : int {
    SalariesPrepares = 0,
    EtablissementsPrepares = 1,
    SalariesCorriges = 2,
    EtablissementsCorriges = 3,
    HonorairesPrepares = 4,
    DASEcrite = 7,
    CRCEcrite = 4
};
} // namespace EtapeDeclaration

enum class PartieDAS { Toutes = 0, Salaries = 1, Etablissements = 2, Honoraires = 3 };

// What the user should check. Nobody is left out for it, but by his own last payslip.
enum class RemarqueDAS {
    DatesDifferentes,
    SansHeures,
    HonorairesHorsAnnee,
    MoisOuvert,
    NonCalcule,
    HonorairesSansDate,
    MoisManquants,
};

struct DemandeDAS {
    int anneesAvant = 0; // as for periodeDeclaree()
    PartieDAS partie = PartieDAS::Toutes;
    QString deposant; // the code of the establishment that declares for all
    // Each employee reached, and how many there are; answering false gives up.
    std::function<bool(const F_SAL&, int total)> avance = {};
    std::function<void(RemarqueDAS, const QString& qui)> remarque = {};
};

struct BilanDAS {
    enum Issue { Preparee, Interrompue, Echec };
    Issue issue = Echec;
    int salaries = 0;
    int etablissements = 0;
    int honoraires = 0;
};

BilanDAS DAS_X2_PrepareDeclaration(const DemandeDAS& demande);

// The employees whose payslips would now give other amounts than were prepared; nothing when they
// could not be read.
std::optional<QStringList> DAS_X2_PaiesChangees();

// From the start of the payroll year to the end of its current month.
Periode DAS_X2_PeriodeDeclaration();
// So many payroll years ago: a declaration is still corrected and printed once its year is over.
Periode periodeDeclaree(int anneesAvant);
// That of the prepared DAS.
Periode periodeDeLaDAS();

// An employee's stays of the year, two at most, according to his record. Both bounds of the second
// are 0 when he did not come back.
struct PresenceDAS {
    Periode premiere;
    Periode seconde;
};
PresenceDAS DAS_X2_Presence(const F_RENSSAL& fiche, const Periode& annee);

// Whether his payslip of the open month is still to be calculated, and so in no declaration.
bool manqueAuMoisOuvert(const F_SAL& salarie, const F_RENSSAL& fiche);

} // namespace ravo

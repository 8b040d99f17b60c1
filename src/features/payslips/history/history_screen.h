// The closed payslips of one employee: their lines and cumuls, or their duplicates.
#pragma once

#include <functional>
#include <memory>

namespace ravo {

class ContexteEcran;
struct F_SAL;

constexpr int ecranHistoriqueBulletins = 316;
constexpr int ecranDuplicatas = 379;
constexpr int ecranCorrectionHistorique = 1186;

// A right is one of the first two plus one of the others.
namespace DroitHistorique {
constexpr int Bulletins = 17100;
constexpr int Duplicatas = 17200;
constexpr int Modifier = 2;
constexpr int Imprimer = 3;
constexpr int Consulter = 7;
} // namespace DroitHistorique

struct OuvertureHistorique {
    bool duplicatas = false;
    bool consultation = false;
    // Whether "previous" and "next" may stop on this employee, besides the user's rights.
    std::function<bool(const F_SAL&)> accepte = {};
    bool readOnly = false; // the screen is locked as a whole
};

// Checks the user's right on that employee, and says so when it is missing.
void BULLETIN_GereBulletinsSalarie(const F_SAL& salarie, const OuvertureHistorique& ouverture = {});

// For a page of the employee's window.
std::shared_ptr<ContexteEcran> createHistoriqueBulletins(const F_SAL& salarie,
                                                         const OuvertureHistorique& ouverture);

} // namespace ravo

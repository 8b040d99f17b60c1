// The kinds of report, by number. A feature registers its own at start-up.
#pragma once

#include "core/report-objects/employee_report.h"

namespace ravo {

// The options of a report that has none of its own. It says its `titre`.
constexpr int ecranPeriodeEtSalaries = 5410;

struct DescriptionEdition {
    int genre = 0;
    int ecran = ecranPeriodeEtSalaries;
    int fonction = 0; // the right that it needs, for each employee's confidentiality too
    QString masque = {};
    std::function<std::unique_ptr<TObjetEditionGA>()> fabrique = {};
    TraitsEdition traits = {};
};

template <std::derived_from<TObjetEditionGA> Objet>
std::unique_ptr<TObjetEditionGA> fabriqueDe()
{
    return std::make_unique<Objet>();
}

// Its number must be free.
void saveEdition(DescriptionEdition description);
// Null for a kind that nobody has registered.
const DescriptionEdition* descriptionEdition(int genre);

// The report of a kind, ready for its options and for execute(). A `fonction` replaces its own.
std::unique_ptr<TObjetEditionGA> createEdition(int genre, int sousGenre = 0, int fonction = 0);

} // namespace ravo

// Verifies that the records of the open company agree with each other. Every discrepancy becomes a
// line of the error list; blank organisation codes, the collective account of an auxiliary account
// and the establishment of a past assignment are also repaired.
#pragma once

#include "core/runtime/stored_types.h"

#include <QString>

#include <functional>

namespace ravo {

// The steps to run, in the two series that the screen offers.
struct EtapesDeCoherence {
    static constexpr int premieres = 15;
    static constexpr int secondes = 7;

    BitSet<2> serie1;
    BitSet<1> serie2;

    void coche(bool oui);
};

// "ERROR.RVB", in the company's own folder: among the companies it would pass for one.
QString FichierErreursCoherence();

// The last when the user has been told why there is no list.
enum class BilanCoherence { SansErreur, AvecErreurs, NonFait };

// `avance` is told the title of the step and how far it is; false gives up the rest of the check.
using SuiviCoherence = std::function<bool(const QString& titre, int faits, int total)>;

// Replaces the list of the last check.
BilanCoherence controlCoherence(const EtapesDeCoherence& etapes, const SuiviCoherence& avance);

} // namespace ravo

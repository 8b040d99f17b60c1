// Fills the open company from a DADS-U file: its establishments, then its employees, each as his
// last period left him. An employee who is known by his social security number is updated.
#pragma once

#include <QString>
#include <QStringList>

namespace ravo {

struct ImportDADSU {
    // Nothing was written: the file is not sound, or a write was refused.
    bool refuse = false;
    int etablissements = 0;
    int salaries = 0; // new ones
    int misAJour = 0;
    QStringList rapport;
};

// All or nothing, except that an employee who cannot be taken is only reported.
ImportDADSU importeDADSU(const QString& chemin);

} // namespace ravo

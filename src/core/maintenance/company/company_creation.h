// Making a company or a user plan from a template, filling an existing one, and deleting one.
#pragma once

#include "core/maintenance/company/template_copy.h"

namespace ravo {

struct CreationSociete {
    QString path; // its extension says whether it is a company or a plan
    QString raison;
    CopieModele copie = {};
    QString modele = {}; // unless the choice is `Aucun`
};

// What a company of that name left, when only its file was deleted, takes another name: its photos
// and payslips are not those of the new one.
[[nodiscard]] bool ecarteAnciensDossiers(const QString& path);

// No company is open, before or after, and no file has that name yet. A failure is reported and
// leaves nothing behind.
[[nodiscard]] bool createSociete(const CreationSociete& creation);

// Gives the open, empty base its parameters and the reference tables of the standard plan, and
// makes it the current company.
[[nodiscard]] bool PRGROOT_InitialiseNouvelleSociete(const QString& raison);

// Replaces the open company's payroll plan by the template's. Its identity, its period and its own
// settings stay. A failure is reported and leaves the company as it was.
[[nodiscard]] bool PRGROOT_MiseAJourStructure(const TDescripteurBase& modele,
                                              const CopieModele& copie);

// The base that has the same name in the same folder, as "DEMO.UPP" beside "DEMO.RVB": its photos,
// duplicates and declarations would be the same files. Empty when there is none.
QString baseDuMemeNom(const QString& path);

// Whether one of the `others` leads to the same database on a server.
bool baseReste(const QString& path, const QStringList& others);

// The base, which nobody has open, with its folder and its duplicates. On a server, a database to
// which one of the `others` leads too stays with these folders: only this way to it goes. So do the
// folders of which another base has the name.
[[nodiscard]] bool deleteSociete(const QString& path, const QStringList& others = {});

// Opens and is whole, once brought to this program's layout, and is not of a newer program.
[[nodiscard]] bool isUsablePlan(const QString& path);
// The base `newer` takes the place of a plan that nobody has open, once it has been checked and
// brought to this program's layout. The old plan is kept as a ".BAK" file; a failure leaves it.
[[nodiscard]] bool swapPlan(const QString& newer, const QString& path);

// Builds the standard plan from its text sources, unless it was already built from the same ones,
// comes from a package, or was changed since. False when such a plan was kept although the sources
// are others. Throws Error.
bool installStandardPlan();
// The standard plan comes from a package: installStandardPlan will leave it.
[[nodiscard]] bool keepPlanInstalle();

} // namespace ravo

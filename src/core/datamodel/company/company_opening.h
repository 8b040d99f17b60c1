// Creating, opening and closing a company with no window: for tools and tests, and the part of the
// work that the program's own screens share with them.
#pragma once

#include <QString>

namespace ravo {

// Gives the lower layers the company's dictionary, its SQL mappings and the standard binder. The
// routines below call it if the program has not.
void initialiseDatamodel();

// The right to open a company, at its level of confidentiality.
constexpr int droitOuvrir = 24600;

struct NouvelleSociete {
    QString raison;
    QString motPasse = {};
    // The first pay month; by default January of this year.
    int annee = 0;
    int mois = 1;
};

// Creates the base at `path` (a ".RVB" file, replaced if it exists), fills it with the defaults and
// leaves it open as the current company. It has no payroll item and no constant.
[[nodiscard]] bool createCompany(const QString& path, const NouvelleSociete& societe);

// Gives the open, empty base its parameter records, main establishment, sheets and analytic axes,
// in one transaction, and makes it the current company.
[[nodiscard]] bool initialiseCompany(const NouvelleSociete& societe);

// The company record of the open base, in whatever layout an older version gave it.
struct IdentiteStockee {
    bool lisible = false;
    bool presente = false;
    int flags = 0;
    QString version; // "2.09  "
};
IdentiteStockee readIdentiteStockee();

// False, and nothing is left open, when the base does not open, holds no company, or has the data
// of an older version: see VER_X_MiseAJourStructure. Whether the user may go in is the caller's to
// ask: see accesSociete.
[[nodiscard]] bool openCompany(const QString& path);

void closeCompany();

} // namespace ravo

// The four kinds of organisation unit that employees are attached to.
#pragma once

#include <QString>

namespace ravo {

// OR_Type
namespace TypeUnite {
enum : int { Departement, Service, Unite, Categorie };
} // namespace TypeUnite

void manageUnitesOrganisation(int type);

// Modal; changes `code` only when the user chose a unit. Codes below `depart` are not offered.
bool SelectionneUniteOrganisation(int type, QString& code, const QString& depart = {});

// Creates a unit, modally, starting from `code`.
void EcranUniteOrganisation(int type, QString& code);

void EditionUnitesOrganisation(int type);

void registerUnits();

} // namespace ravo

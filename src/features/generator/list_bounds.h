// Which items, constants or natures a list has lines for. Its record in the catalogue says it.
#pragma once

#include "core/report-objects/event_lines.h"
#include "core/session/records/FETATS.h"
#include "features/generator/list_template.h"

namespace ravo {

bool isInBounds(FETATS etat, int code);
bool isInBounds(FETATS etat, const QString& code);

// All of them, for lines of that type.
void openBornes(FETATS& etat, LigneGA ligne);
bool hasBornes(LigneGA ligne);
// Modal; true when the user validates, which alone changes `etat`.
bool enterBornes(FETATS& etat, LigneGA ligne);

// In which order a list of events has them.
ClassementEvenements classementDesEvenements(const FETATS& etat);

void declareEcranDesBornes();

} // namespace ravo

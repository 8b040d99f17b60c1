// The fields that the screens of working time have in common. A check that refuses has said why.
#pragma once

#include "core/datamodel/records/F_GHR.h"
#include "core/forms/pushed_end.h"
#include "core/forms/screen_context.h"

#include <optional>

namespace ravo {

// Shows the reason beside the field, and answers No.
Answer refuseAvec(const FieldCall& call, const QString& raison);

// Whether a field has something to check: it was changed, or its list was asked for.
inline bool needsCheck(const FieldCall& call)
{
    return call.validating() && (call.changed() || call.zoom());
}

// A handler that only makes the screen follow its field.
Answer reaffiche(FieldCall& call);

// A field that is greyed unless the condition holds.
void champSi(ContexteEcran& contexte, const FieldKey& champ, std::function<bool()> ouvert,
             FieldHandler valide = reaffiche);

std::optional<F_GHR> readItsNature(const QString& code);
QString intituleNature(const QString& code);

using FiltreNature = std::function<bool(const F_GHR&)>;
// Validates the code of a nature, whose leading zeros may be left out. An empty one is accepted.
Answer saisieNature(FieldCall& call, const FiltreNature& filtre = {});

// For the Display of a combo whose lines are free: "Aucun", then the company's own.
void offreLesTypes(const FieldCall& call);
void offreLesSousTypes(const FieldCall& call, int type, const QString& premier);
QString libelleSousType(int type, int sousType);

// As the table of that kind holds it; nothing when it does not fit the mask.
std::optional<QString> codeDeTableTemps(int genre, const QString& saisi);
// Validates a code of such a table. An empty one is accepted.
Answer saisieTableTemps(FieldCall& call, int genre);
QString intituleTableTemps(int genre, const QString& code);
// The title that the company gave assignment 0 to 3; empty when it does not use it.
QString titreAffectation(int rang);

QString intituleRubrique(int code);

// After a change to what plannings are generated from.
void annoncePlanningsGeneres();
// Whether there is a past that another planning or other hours would change.
bool desMoisSontPayes();

// A date that pushes or is refused by the other end of its period. Neither may be empty.
Answer saisieDebut(FieldCall& call, Day& fin, PushedEnd& poussee);
Answer saisieFin(FieldCall& call, DayNumber debut);

} // namespace ravo

// The reports that may run on a report-generator selection, whose conditions then choose the
// employees and whose sort fields are the levels. Nearly every report derives from this one.
#pragma once

#include "core/payroll/selection/generator_selection.h"
#include "core/report-objects/report.h"

namespace ravo {

class TObjetEditionGA : public TObjetEdition {
public:
    bool ConstruitSelection() override;
    // Set `traitement.avecSelectionGA` to ask for the company's current one.
    bool SelectionGAActive() const;

protected:
    // Whether an employee meets its conditions, which the selection has already seen to.
    bool ExtraitChampSalarie(const F_SAL& candidat) const;
    QString CodeDuNiveau(const LigneSelection& ligne, int critere) override;
    QString NomDuNiveau(int critere) override;
    QString LibelleDuGroupe(const GroupeTotal& groupe) override;

    // For reports that give an employee a line in each place where he was: whoever was anywhere
    // within the bounds is selected, and lieuDansLesBornes() then judges his lines.
    bool ConstruitSelectionPartout();
    bool lieuDansLesBornes(const F_SAL& place);

    // The sort field that a criterion stands for; null for any other.
    const TriGA* triDuCritere(int critere) const;
};

// The text of a value of the generator, from its stored bytes.
QString EDICHP_ValeurEnTexte(TypeValeurGA type, QByteArrayView valeur);

} // namespace ravo

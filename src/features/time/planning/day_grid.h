// The days of a month, or of a year, in a fixed grid ("tableur") where the user moves from day to
// day.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/dates.h"
#include "toolkit/fields/grids/fixed_grid.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

// "dimanche 1er février 2026"
QString jourEnToutesLettres(DayNumber jour);

struct AspectDeCase {
    QString texte;
    QColor fond = {};
    QColor encre = {};
};

class GrilleDeJours {
public:
    // `aspect` is asked for each day at each display.
    GrilleDeJours(ContexteStandard& contexte, DayNumber jour,
                  std::function<AspectDeCase(DayNumber)> aspect);

    // The handler of a grid: the month's starts on Monday, the year's has a row for each month.
    void declare(int champ);

    DayNumber jour() const { return jour_; }
    int annee() const;
    Periode periode() const;
    bool annuelle = false;

    // From the first day of this month; beeps outside the years.
    ScreenAnswer avance(int mois, int premiereAnnee, int derniereAnnee);

private:
    std::optional<DayNumber> dayAt(Cellule place) const;
    Cellule placeOf(DayNumber jour) const;
    Answer handle(FieldCall& call);
    void draw(TTableur2& control);

    ContexteStandard& contexte_;
    DayNumber jour_;
    std::function<AspectDeCase(DayNumber)> aspect_;
};

} // namespace ravo

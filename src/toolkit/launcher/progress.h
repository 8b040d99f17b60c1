// The progress screens, which open over a screen while it works and let the user stop.
//
//     progression.suitLaProchaineEdition();
//     IMPRESS_LanceEdition(masque, champs);
#pragma once

#include "core/report-objects/progress_screens.h"
#include "toolkit/screens/standard/standard_context.h"

#include <QElapsedTimer>

namespace ravo {

struct F_SAL;

// A member of the context, whose group 208 it takes.
class Progression {
public:
    explicit Progression(ContexteEcran& contexte);

    // Runs `travail` under that screen, which it keeps alive with avance().
    void pendant(const std::function<void()>& travail, int ecran = ecranProgression);
    // Shows the employee being processed, the next of `total`. False when the user asks to stop.
    bool avance(const F_SAL& courant, int total);
    // The same for work that is not on employees.
    bool avance(int faits, int total);

    // The next print job makes its pages under that screen; a stop delivers nothing. `courant` is
    // the record through which the job walks its `total` employees, if it does.
    void suitLaProchaineEdition(int ecran = ecranImpression, const F_SAL* courant = nullptr,
                                int total = 0);

private:
    void countOneOf(int total);
    bool show(const F_SAL* courant, int total);

    ContexteEcran& contexte_;
    QString name_;
    QString count_;
    int done_ = 0;
    int percent_ = 0;
    int page_ = 0;
    QElapsedTimer shown_;
};

} // namespace ravo

// The progress screens, which open over a screen while it works and let the user stop.
//
//     IMPRESS_LanceEdition(masque, champs, {.follower = progression.suivi()});
#pragma once

#include "core/report-objects/progress_screens.h"
#include "toolkit/screens/standard/standard_context.h"

#include <QElapsedTimer>

namespace ravo {

struct F_SAL;
struct SuiviEdition;

// A member of the context, whose group 208 it takes.
class Progression {
public:
    explicit Progression(ContexteEcran& contexte);

    // Runs `travail` under that screen, which it keeps alive with avance().
    void pendant(const std::function<void()>& travail, int ecran = ecranProgression);
    // Shows the employee being processed, the next of `total`. False when the user asks to stop.
    bool avance(const F_SAL& courant, int total);
    // The same for work that is not on employees; `travail` names a step of it.
    bool avance(int faits, int total, const QString& travail = {});

    // A print job given this makes its pages under that screen; a stop delivers nothing. `courant`
    // is the record through which the job walks its `total` employees, if it does.
    SuiviEdition suivi(int ecran = ecranImpression, const F_SAL* courant = nullptr, int total = 0);
    // Of a job that counts in `faits` the records that it has read.
    SuiviEdition suivi(const int& faits, int total);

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

// The bands of a working day, by which the hours of a planning have their weights.
#pragma once

#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/events/shift_times.h"

#include <array>
#include <vector>

namespace ravo {

// The columns of a table, of which the last, the night, also comes first: before the day starts.
enum Bande { NuitDAvant, AvantLArrivee, Matin, Pause, ApresMidi, ApresLeDepart, Nuit, Bandes };

// 0 and less are the end of the day.
int orMidnight(int time);

// Where each minute after the midnight of a day falls.
class Journee {
public:
    // An absence takes hours of work, whenever they are: the day is stretched to these, and has no
    // night in them.
    static Journee dAbsence(const THorairesJour& h);
    static Journee deTravail(const THorairesJour& h) { return deTravail(h, travailDe(h)); }
    // He worked at other times than those of the model.
    static Journee deTravail(const THorairesJour& h, const TravailDuJour& travail);

    int fin() const { return limites_.back(); }
    Bande operator()(int minute) const;
    // The minutes after which the band may be another one, or the day, up to the last.
    std::vector<int> limites(int debut, int fin) const;

private:
    void leDecoupe(const THorairesJour& h);

    std::array<int, Bandes - 1> limites_{};
    bool aDesNuits_ = false; // those between the end and the start of the day
    int debut_ = 0;
    int fin_ = 0;
};

template <typename Poids>
double minutesPesees(const Journee& journee, int debut, int fin, const Poids& poids)
{
    double minutes = 0;
    int depuis = debut;
    for (const int limite : journee.limites(debut, fin)) {
        if (limite > depuis)
            minutes += (limite - depuis) * poids(depuis, journee(depuis));
        depuis = limite;
    }
    return minutes;
}

} // namespace ravo

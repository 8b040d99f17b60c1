// The company's calendar and each employee's own: the public holidays that a company starts with,
// the days that the user marks, and the table of days that screens and reports draw.
#pragma once

#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/payroll/events/day_table.h"

namespace ravo {

struct ContexteEvaluation;
class DonneesDePaie;

constexpr int PremiereAnneeDuCalendrier = 1990;
constexpr int DerniereAnneeDuCalendrier = 2069;

// Those of France, in order, each once.
std::vector<DayNumber> joursFeries(int annee);
// The one that nobody is to work on, and that is paid to all (articles L3133-4 and L3133-5).
bool estLePremierMai(DayNumber jour);

// Gives the open company its default calendar when it has none; unless `force`, only when nobody
// else works in it. False when the file cannot be opened or written.
bool GHRCAL_VerifieCalendrier(bool force);

// Employee 0 is the company. Marking a day with the state that its own record already gives it,
// other than JourOuvre, removes that record. So does closing a Sunday that was opened.
[[nodiscard]] bool GHRCAL_MarqueJour(const File<F_GHRCAL>& calendriers, int salarie, DayNumber jour,
                                     EtatJour etat);
// Puts the record of that single day in the buffer; false, and a new one, when there is none.
bool GHRCAL_LitJour(const File<F_GHRCAL>& calendriers, int salarie, DayNumber jour);

// The states of a drawn day, beyond those of EtatJour.
namespace CodeJour {
constexpr int Erreur = 8;     // an event on a day that excludes it, or two on the same half
constexpr int Evenement = 17; // plus its sub-type, when all the sub-types are shown
constexpr int DeuxDemiJournees = 28;
constexpr int HorsEmploi = 29;
constexpr int Repos = 30; // no holiday, and he has no hours
} // namespace CodeJour

enum DemiJournee { AucuneMoitie = 0, Matin, ApresMidi, JourneeEntiere };

struct JourDessine {
    int code = JourOuvre;
    DemiJournee moitie = AucuneMoitie;
    int modele = 0;
    bool duSalarie = false; // set by his own calendar
    bool travail = false;   // work is planned, also if an event takes its place
    bool absent = false;    // its event is an absence
};

struct FiltreCalendrier {
    int type = 0;                // of the events shown; 0 for none
    std::optional<int> sousType; // from 1; nothing for all of them
};

// The company's.
std::vector<JourDessine> GHRCAL_ConstruitJours(DonneesDePaie& donnees, Periode periode);
// Those of the context's employee, by his planned hours.
std::vector<JourDessine> GHRCAL_ConstruitJours(ContexteEvaluation& contexte, Periode periode,
                                               const FiltreCalendrier& filtre);

// Colours are 0xRRGGBB.
struct AspectDuJour {
    int fond = 0xFFFFFF;
    int texte = 0;
    QString lettre;
};

// How the company has chosen to show each code.
class AspectsDuCalendrier {
public:
    explicit AspectsDuCalendrier(const FiltreCalendrier& filtre);
    AspectDuJour operator[](int code) const;

    // The title and the code of each aspect, for the legend of an employee's days or the company's.
    std::vector<std::pair<QString, int>> legende(bool duSalarie) const;

private:
    FiltreCalendrier filtre_;
    F_PARFOR_GHR_TST type_;
};

} // namespace ravo

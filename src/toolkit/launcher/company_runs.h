// A report or a batch run on several companies, one after the other, with nobody to answer it. What
// would be a message goes to a log that shows at the end.
#pragma once

#include "core/datamodel/company/company_access.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/forms/handlers.h"

#include <QStringList>

namespace ravo {

class FileOwner;

// The companies that the user has marked. The list of companies fills it.
extern std::function<SocietesDuLot()> SocietesMarquees;

// Called before the screen of a run opens: those marked on another day come back, once the user has
// seen which they are.
extern std::function<void()> ReprendSocietesMarquees;

inline SocietesDuLot societesDuLot()
{
    return SocietesMarquees ? SocietesMarquees() : SocietesDuLot();
}

// "janvier 2026"
QString nomDuMois(const Periode& mois);

// The month in which each of them is. Those that don't open have none.
struct MoisDeSociete {
    QString societe;
    Periode mois;
};
std::vector<MoisDeSociete> moisDesSocietesDuLot();

// An open plan has no month of its own: it takes the one that most of its companies share, which
// the screens of a run then propose.
void suitLeMoisDesSocietes();

// Labels of the log.
enum class LigneJournal {
    SansDroit = 985,
    Abandon = 988,
    BulletinPerime = 989,
    EditionInterrompue = 990,
    ErreursDeCalcul = 991,
    SocieteReservee = 992,
    AcompteNonRetenu = 993,
    BulletinNonVerifie = 994,
    Fin = 996,
    Societe = 997,
    RienATraiter = 998,
    OuvertureImpossible = 999,
};

// Does nothing outside such a run.
void AjouteLigneJournalEdition(LigneJournal ligne, const QString& parametre = {});

constexpr int ecranJournalEdition = 860;
void AfficheJournalEdition(const QStringList& lines);

// Closes the open base, calls `run` with each company open and the context's files on it, opens the
// base again and shows the log. Answers what `run` answered last. Companies that the user may not
// open, and those that follow once he has `givenUp`, are named there. Meanwhile messages go to the
// log too, and questions are answered "Non".
ScreenAnswer pourChaqueSociete(FileOwner& contexte, const std::function<ScreenAnswer()>& run,
                               const std::function<bool()>& givenUp = {});

} // namespace ravo

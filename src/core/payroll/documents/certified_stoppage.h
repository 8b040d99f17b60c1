// What the salary certificates share: the days around a stoppage, and the pay of those before it.
#pragma once

#include "core/payroll/calculation/other_gains.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/events/known_stoppages.h"

namespace ravo {

// The last day that he was to work before a stoppage, and the first one after it, by his planning.
struct ArretAtteste {
    DayNumber dernierJour = 0;
    DayNumber reprise = 0; // 0 while nobody knows, or when he left meanwhile

    bool operator==(const ArretAtteste&) const = default;
};

// The last time that he stopped working, until he came back, were it for some hours of each day. Of
// that kind, when he has had one.
enum class GenreDArret { Tous, AccidentDuTravail, Maladie };
std::optional<ArretConnu> dernierArret(DossierSalarie& dossier,
                                       GenreDArret genre = GenreDArret::Tous);

ArretAtteste joursAutour(DossierSalarie& dossier, const Periode& arret);
// Another last day may be that of another stoppage: the return is then its own, unless one was
// typed.
ArretAtteste suitLeDernierJour(DossierSalarie& dossier, const ArretAtteste& ancien,
                               ArretAtteste corrige);
// The other way round: the stoppage that is between them. One that nobody entered takes all the
// days between.
Periode joursDArret(DossierSalarie& dossier, const ArretAtteste& atteste);
// A day of these follows the dates that it was proposed from, and stays when the user typed
// another.
void suitLArret(Day& debut, Day& fin, const Periode& ancien, const Periode& corrige);
// His last stoppage, when it shares days with the one that was certified and is another.
std::optional<Periode> arretCorrige(DossierSalarie& dossier, const ArretAtteste& atteste);

// Whether he is still away on the day that the certificate is signed.
inline bool pasEncoreRepris(DayNumber reprise, DayNumber signature)
{
    return reprise == 0 || (signature != 0 && reprise > signature);
}
// What the certificate says of it follows its dates, unless the user said otherwise.
inline void suitLaReprise(Byte& nonRepris, bool avant, bool apres)
{
    if ((nonRepris != 0) == avant)
        nonRepris = Byte(apres);
}

// Whether his payslips advance the allowances of that stoppage, which are then the employer's, or
// have the lines to do so once its salary is kept.
bool avanceLesIndemnites(DossierSalarie& dossier, const Periode& arret);
// Whether they keep a part of his salary only.
bool maintientEnPartie(DossierSalarie& dossier, const Periode& arret);
// The days whose allowances they advance: all of them, or those that a part of his salary is kept
// for. The others are paid to him.
Periode joursAvances(DossierSalarie& dossier, const Periode& arret);

// The gross of a payslip of a reference period that starts on that day. None when one sum was
// imported for it and for months before.
std::optional<double> brutDeReference(const PaieDesDocuments& paie, const ZoneDeDocument& zone,
                                      const BulletinDeDocument& bulletin, DayNumber debut);
// Leave that is taken may be paid more than the salary of its days, which nothing is lost of.
constexpr ZoneDeDocument congesPayes{.element = 25};

// What days of one month bring, by his planning and the contract of that day.
struct SalaireDeJours {
    Periode jours = {};
    double heures = 0;
    double salaire = 0;
};
SalaireDeJours salaireDeCesJours(DossierSalarie& dossier, Periode jours, DayNumber contrat);
// The same of days that he has worked, whose hours a time clock may know.
SalaireDeJours salaireGagne(DossierSalarie& dossier, Periode jours);
double salaireDUnMois(DossierSalarie& dossier, DayNumber contrat);

// His record, whose last stay begins with the first employer of a contract that was transferred, if
// the pay of then was brought here.
F_RENSSAL ficheDuContrat(DossierSalarie& dossier);

// Whoever has just come has the allowances of a whole month (articles R323-8 and R433-6 of the
// social security code). Those of his first month before he came:
std::optional<SalaireDeJours> avantSonEmbauche(DossierSalarie& dossier,
                                               const PaieDesDocuments& paie, DayNumber mois);
// The payslip of the month in which he comes. While it isn't calculated, a trial gives it.
BulletinPaye bulletinDArrivee(DossierSalarie& dossier, const PaieDesDocuments& paie,
                              DayNumber embauche);
// His days before a stoppage in that month, when he wasn't here in the months before it whose pay
// the allowances follow: three for an illness, and the last one for an accident.
std::optional<Periode> premiersJours(DossierSalarie& dossier, const ArretAtteste& atteste,
                                     int reference);

// The allowances of who works by seasons, or now and then, follow the pay of a year (articles
// R323-4 and R433-4 of the social security code). Without any before this month, they are those of
// his first days.
bool estPayeSurUnAn(DossierSalarie& dossier, const ArretAtteste& atteste);

// The day by which the first pay of that period must have begun, or some is missing: he was there
// then, or his seniority tells of seasons before. 0 when he wasn't there at all.
DayNumber paieAttendueDes(DossierSalarie& dossier, const Periode& reference);
// From when it is known, when it is missing before; else 0.
DayNumber brutConnuDepuis(DossierSalarie& dossier, const PaieDesDocuments& paie,
                          const ZoneDeDocument& zone, const Periode& reference);

} // namespace ravo

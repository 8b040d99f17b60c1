// The dates of the personnel record: the order that they keep, and what follows from each. Nothing
// here speaks to the user.
#pragma once

#include "core/datamodel/lines/cumuls.h"
#include "core/runtime/stored_types.h"

#include <optional>
#include <vector>

namespace ravo {

class FileOwner;
struct F_RENSSAL;

struct DateHorsOrdre {
    enum Sens { TropTot = 913, TropTard = 914 }; // the numbers of their messages

    Sens sens;
    DayNumber borne;
};

// An empty date is always in order, and so is any date against an empty bound.
std::optional<DateHorsOrdre> checkOrdreDate(DayNumber date, DayNumber earliest,
                                            DayNumber latest = 0);

// It points into the record that it was made for.
struct RegleDate {
    Day* date = nullptr;
    const Day* apres = nullptr;       // it cannot precede this one
    bool suit = false;                // nor be given without it
    const Day* avant = nullptr;       // it cannot follow this one
    std::vector<Day*> emporte = {};   // these are cleared with it
    ShortString<10>* motif = nullptr; // and so is this
    Real4* anciennete = nullptr;      // the months that are counted from it
    bool applicable = true;

    // Whether he can have this date at all, as his record stands.
    bool ouverte() const { return applicable && !(suit && *apres == 0); }
    std::optional<DateHorsOrdre> check(DayNumber jour) const;
    // The seniority stays, since it may have been given by hand.
    void put(DayNumber jour) const;
    // The same for one that is given by itself. An end that precedes a new start is that of the
    // former contract, or stay.
    void putDebut(DayNumber jour) const;
    Day* finSeule() const; // when nothing else goes with this date
    void recomputeAnciennete() const;
};

// `date` is a member of `fiche`. Most dates are bound by nothing.
RegleDate regleDeDate(F_RENSSAL& fiche, Day& date);

// A hire and a departure, whoever writes them. `lue` is the record as it was before the edit. The
// dates that are the former one follow it, as do the seniorities that count from them.

// After a departure or after closed payslips, it is another stay.
void putDateDEmbauche(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue, DayNumber embauche);
// Before he has that establishment: the first day that nobody has paid is that of his entry there,
// by a move, unless his entry was typed or nobody has paid him yet. A move that is taken back takes
// both back.
void putMutation(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue,
                 const QString& etablissement);
// Taken back, it gives the other dates what his history has, and leaves a fixed-term contract its
// end. The company chooses whether leavers are deleted.
void putDateDeDepart(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue, DayNumber depart);
// The notice goes with the reason, unless another was typed: somebody's death has none.
void putMotifDeDepart(F_RENSSAL& fiche, const QString& motif);
// As the annual declaration numbers it; 0 for none.
namespace MotifDeclare {
enum : int {
    FinDeContrat = 8,
    Licenciement = 12,
    RuptureConventionnelle = 14,
    Deces = 18,
    Transfert = 24
};
} // namespace MotifDeclare
int motifDeclare(const F_RENSSAL& fiche);
// With the employer who takes him over, or as a permanent one: his leave is kept.
bool sonContratContinue(const F_RENSSAL& fiche);
// Makes his departure end his establishment, contract, post and declaration periods. False when one
// of them has no start or starts later, and was left alone.
bool carryDateDeDepart(F_RENSSAL& fiche);
// No payslip to come pays his last days or his untaken leave: his last one is closed and didn't
// know that he left, or he left in a month that is closed since. He needs a complementary one.
bool departDejaPaye(const F_RENSSAL& fiche);
// A payslip that ends that day is the last one of his contract, or a later one.
bool estSonDernierBulletin(const F_RENSSAL& fiche, DayNumber fin);
bool departReporte(const F_RENSSAL& fiche);
// That of his contract, or his hiring.
DayNumber debutDuContrat(const F_RENSSAL& fiche);
// The further payslip that his record announces is still to be closed. The record goes on
// announcing one until it is unticked or he comes back, as some are paid each month after they
// left.
bool attendSonComplementaire(const F_RENSSAL& fiche);
// The days of leave that nobody paid him, with those of his closed payslips of the month: his last
// one didn't know his departure.
double congesNonSoldes(const F_RENSSAL& fiche, Class_CumulSalarie& cumuls);
// The same when he comes back; 0 when his next contract keeps them.
double congesDUnDepartTardif(const F_RENSSAL& avant, Class_CumulSalarie& cumuls,
                             DayNumber embauche);
// Somebody with closed payslips whose hiring date, given or taken away, keeps him from being paid
// in the open month: most often a typing error, which nothing else would tell.
bool embaucheSortDeLaPaie(const F_RENSSAL& avant, const F_RENSSAL& fiche);

// His record with the dates of the departure that came before his last hiring; with none if he
// never left.
F_RENSSAL avantSonRetour(F_RENSSAL fiche);

// What his record says of his notice.
enum class Preavis : Byte { Effectue, NonEffectuePaye, NonEffectueNonPaye, SansObjet };
// The last day of the contract that his departure ends. A notice that is paid and not worked
// doesn't bring it forward (article L1234-4). 0 for whoever stays.
DayNumber finDeSonContrat(const F_RENSSAL& fiche);
bool followsContract(const F_RENSSAL& fiche, DayNumber debut);
// Whether another payslip, closed by now, has paid days of the month that starts so or of a later
// one: what comes each month was asked there.
bool suitUnBulletinDuMois(const F_RENSSAL& fiche, DayNumber debut);

// From the kind of his contract.
bool isFixedTerm(const F_RENSSAL& fiche);
// The end that his fixed-term contract had at first: it may have been prolonged since, or broken
// off. 0 for another contract.
DayNumber premierTerme(const F_RENSSAL& fiche);
bool serviceNationalEffectue(const F_RENSSAL& fiche);

} // namespace ravo

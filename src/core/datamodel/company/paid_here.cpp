#include "core/datamodel/company/paid_here.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_PAYEICI.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/calendar.h"

#include <set>

namespace ravo {
namespace {

// All zero when there is none.
F_PAYEICI readNotes(const File<F_PAYEICI>& file)
{
    return hasRecord(SPREMIERE(file, 1)) ? *file : F_PAYEICI();
}

bool writeNotes(const File<F_PAYEICI>& file, const F_PAYEICI& notes)
{
    *file = notes;
    return written(notes.NoEnreg != 0 ? SMODIFIER(file) : SCREER(file));
}

// A purge leaves no payslip of whoever had none since.
DayNumber derniereCloturePurgee(const std::set<int>& ontUnBulletin)
{
    DayNumber last = 0;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (!ontUnBulletin.contains(fiche.SA_No_Salarie))
            last = std::max(last, fiche.FP_Salaire_.DateDeCloture.get());
    }
    return last;
}

F_PAYEICI notesDesBulletins()
{
    std::set<int> ontUnBulletin;
    DayNumber premier = addDays(dernierJourClos(), 1);
    bool isFirstClosing = false;
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 1)) {
        if (bulletin.HA_Date == DateSansFin || bulletin.HA_No_Cloture == 0) // by another program
            continue;
        ontUnBulletin.insert(bulletin.SA_No_Salarie);
        const DayNumber mois = DonneDebutDeMois(bulletin.HA_Date);
        if (mois < premier)
            isFirstClosing = false;
        premier = std::min(premier, mois);
        isFirstClosing |= mois == premier && bulletin.HA_No_Cloture == 1;
    }
    F_PAYEICI notes;
    notes.PI_PremierMois = isFirstClosing ? premier : PremierJour;
    notes.PI_DernierePurge = derniereCloturePurgee(ontUnBulletin);
    if (!isFirstClosing)
        notes.PI_DernierePurge = std::max(notes.PI_DernierePurge.get(), addDays(premier, -1));
    return notes;
}

} // namespace

DayNumber premierMoisPaye()
{
    const DayNumber premier = readNotes(openFile<F_PAYEICI>()).PI_PremierMois;
    return premier != 0 ? premier : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

DayNumber debutDesBulletins()
{
    const F_PAYEICI notes = readNotes(openFile<F_PAYEICI>());
    const DayNumber premier = notes.PI_PremierMois;
    return premier == 0 ? premier : std::max(premier, addDays(notes.PI_DernierePurge, 1));
}

DayNumber finDesSaisies(DayNumber jour)
{
    const F_PAYEICI notes = readNotes(openFile<F_PAYEICI>());
    const bool isFirst = DonneDebutDeMois(jour) == notes.PI_PremierMois && notes.PI_ClosLe != 0;
    return isFirst ? notes.PI_ClosLe.get() : DonneFinDeMois(jour);
}

bool noteBulletinClos(DayNumber date)
{
    const auto file = openFile<F_PAYEICI>();
    const F_PAYEICI before = readNotes(file);
    F_PAYEICI notes = before;
    const DayNumber mois = DonneDebutDeMois(date);
    if (notes.PI_PremierMois == 0 || isBefore(mois, notes.PI_PremierMois))
        notes.PI_PremierMois = mois;
    const bool isOpen = mois == SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (isOpen && mois == notes.PI_PremierMois)
        notes.PI_ClosLe = DonneDateDuJour();
    return notes == before || writeNotes(file, notes);
}

bool notePurge(DayNumber limite)
{
    const auto file = openFile<F_PAYEICI>();
    F_PAYEICI notes = readNotes(file);
    if (notes.PI_PremierMois == 0)
        return true;
    notes.PI_DernierePurge = std::max(notes.PI_DernierePurge.get(), limite);
    return writeNotes(file, notes);
}

bool oubliePremierMois()
{
    return deleteAllRecords(openFile<F_PAYEICI>());
}

bool retrouvePremierMois()
{
    const auto file = openFile<F_PAYEICI>();
    const auto isNoted = [&] { return readNotes(file).PI_PremierMois != 0; };
    if (parametresPaie().PP_CompteurCloture == 0 || isNoted())
        return true;
    Transaction transaction; // other workstations may be opening it
    return isNoted() || (writeNotes(file, notesDesBulletins()) && transaction.commit());
}

bool isPremierMois()
{
    return parametresPaie().PP_CompteurCloture == 0;
}

} // namespace ravo

// What the last file said of each fact, by which a file that comes again is told from one that says
// something new: what was typed or corrected since the last one stays, and the report names it.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_DITPARFICHIER.h"

#include <set>

namespace ravo {

struct FaitDit {
    enum Genre : Byte { Valeur = 1, Pointage, Absence, Arret, Fiche, Autrefois };

    Genre genre;
    int salarie;
    QString quoi; // which one of that kind
    QString dit;
    Periode jours = {};   // of his record: only the last one, if an amendment gives it to him
    bool alterne = false; // he often goes back to a former one: no file is old for that
};

class DitAvant {
public:
    // The last file said the same, and the company had something else of it than `etat`, which it
    // has now.
    bool estCorrige(const FaitDit& fait, const QString& etat) const;
    // The last file said the same, and the company has what it had of it then.
    bool estRedit(const FaitDit& fait, const QString& etat) const;
    // The last file said it of his record when an amendment, which is over now, gave it to him.
    bool estRevolu(const FaitDit& fait) const;
    // The last day of what earlier files said of that kind from the same day on; 0 for nothing, or
    // when this may be an old file, which said the same.
    DayNumber finDite(const FaitDit& fait);
    // Whether it was in a former month that a file last told something of that kind ending then.
    bool estDitDUnAutreMois(FaitDit::Genre genre, int salarie, DayNumber fin) const;
    // So it stays, and what was said of it too: another absence of its days may come after it.
    void laisse(const FaitDit& fait) { laisses_.insert(cleDe(fait)); }
    // This file says it, and the company has that of it. `change`: there was something else before,
    // for all that the states can tell, and what earlier files said of an absence on these days is
    // no longer the last word. False when a write failed.
    [[nodiscard]] bool note(const FaitDit& fait, const QString& etat, bool change = true);
    // Whom this file gives back what a file of a former month had said, and a newer one replaced.
    // It is no old one if it says anything that no file had said.
    const std::set<int>& retours() const { return retours_; }
    bool ditDuNouveau() const { return ditDuNouveau_; }

private:
    // What the last one said of it, unless that is this one.
    bool chercheLeDernier(const FaitDit& fait) const;
    [[nodiscard]] bool metsParmiLesAnciens(const F_DITPARFICHIER& derniere);
    [[nodiscard]] bool remplaceLesAbsences(const FaitDit& fait);
    bool etaitDitAutrefois(const F_DITPARFICHIER& fiche);
    void noteSiCestAncien(const F_DITPARFICHIER& nouvelle, const F_DITPARFICHIER& derniere,
                          bool givesBack);
    bool oublieLesAnciens(const FaitDit& fait);

    using Cle = std::tuple<int, Byte, DayNumber, int>; // of index 1
    static Cle cleDe(const F_DITPARFICHIER& fiche);
    static Cle cleDe(const FaitDit& fait);

    const File<F_DITPARFICHIER> fiches_ = openFile<F_DITPARFICHIER>();
    std::set<Cle> deCeFichier_;
    std::set<Cle> laisses_;
    std::set<std::pair<int, Byte>> purges_;
    std::set<int> retours_;
    bool ditDuNouveau_ = false;
};

// A value as it is compared: nothing for one that isn't entered.
QString texteDe(const Operand& valeur);

} // namespace ravo

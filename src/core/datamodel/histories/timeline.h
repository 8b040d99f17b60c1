// One kind of an employee's history while an edit of his record is put into it. However often a
// value is changed and changed again, it leaves one row for each date of effect, with what it was
// before, and none once it is back.
#pragma once

#include "core/datamodel/histories/histories.h"
#include "core/runtime/dates.h"

namespace ravo {

class Chronologie {
public:
    // What a row would hold, as the whole buffer of the file.
    using Etat = std::vector<std::uint8_t>;

    // The changes made from `depuis` on may still be corrected. The file's buffer is used. A stay
    // that was told late has others after it, from `sejourSuivant` on: they are left alone.
    Chronologie(const RecordFile& historique, int type, const F_RENSSAL& fiche, Etat actuel,
                DayNumber depuis, DayNumber sejourSuivant = DateSansFin);

    // Before another stay is told, the present one takes its place among those that follow it.
    void range();
    // He had this stay from `embauche` on, before others that are known: the first of these began
    // on the day `prochain`, and the last one ended on the day `fin`.
    void insere(const Etat& apres, DayNumber embauche, DayNumber prochain, DayNumber fin);

    // A corrected hiring date is no change: his past takes it too.
    void corrigeEmbauche(const Etat& apres, DayNumber ancienne, DayNumber nouvelle);
    // Without `nouvelles`, only what the earlier changes left is put right. What changed on the day
    // `deplacee` moves to `date`.
    void change(const Etat& apres, DayNumber date, DateDEffet effet, bool nouvelles,
                std::optional<DayNumber> deplacee = {});
    // Keeps a row of that day, though nothing that it holds has changed.
    void keep(DayNumber date);

    [[nodiscard]] bool write();

private:
    struct Ligne {
        Etat etat;
        bool portait = false; // a change, when it was read
        bool gardee = false;
        bool modifiee = false;

        TeteHistorique& tete() { return *reinterpret_cast<TeteHistorique*>(etat.data()); }
        DayNumber date() const
        {
            return reinterpret_cast<const TeteHistorique*>(etat.data())->Date;
        }
    };
    struct Valeur {
        std::size_t offset;
        std::size_t size;
        bool date;
    };

    bool egale(const Valeur& valeur, const Etat& a, const Etat& b) const;
    bool egales(const Etat& a, const Etat& b) const;
    static void copy(const Valeur& valeur, const Etat& de, Etat& vers);
    // What follows a row in time.
    const Etat& suivant(std::size_t rang) const;
    // The first row that ends on that day or later.
    std::size_t rangDe(DayNumber date) const;
    // Whether it changed on that day.
    bool change(const Valeur& valeur, std::size_t rang) const;
    // Whether it changed only with his departure from that row on.
    bool neSuitQueLeDepart(const Valeur& valeur, std::size_t rang) const;
    Ligne& ligneDu(DayNumber date);
    void removeBlank();
    void remove(std::size_t rang);
    void separe(DayNumber prochain);

    const RecordFile historique_;
    std::vector<Valeur> valeurs_;
    std::vector<Ligne> lignes_;
    std::vector<Ligne> suite_; // of the stays that follow
    std::vector<RecordNumber> retirees_;
    Etat actuel_;
    DayNumber depuis_;
    DayNumber suivant_;
    DayNumber veilleDuDepart_;
};

} // namespace ravo

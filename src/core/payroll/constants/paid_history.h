// What one employee was paid, payslip by payslip: read once, then summed as often as the annual
// declarations ask. history_sums.h gives the same sums one at a time, from the files.
//
//     HistoriqueDePaie paie;
//     paie.read(salarie, annee);
//     const double brut = paie.rubrique(2200, ColonneRubrique::BaseCotisation, janvier);
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/history_sums.h"

#include <span>

namespace ravo {

class DonneesDePaie;

struct LignePayee {
    int rubrique = 0;
    bool cotisation = false;
    std::array<double, std::size_t(Element::BaseCotisation) + 1> valeurs{};

    double colonne(int colonne) const;
};

struct BulletinPaye {
    F_HAFF affectation;  // where he was, and the days paid; its date orders the payslips
    bool ouvert = false; // calculated but not closed: dated as if it closed with its month
    std::vector<LignePayee> lignes; // in the order of their items
    std::map<int, double> cumuls;

    const LignePayee* ligne(int rubrique) const;
};

// That of the open month, as the lines and cumuls that this owner holds have it.
BulletinPaye bulletinOuvert(FileOwner& fichiers, const F_SAL& salarie,
                            bool cotisationsSeules = false);

// His closed payslips, in the order of their dates.
std::vector<F_HAFF> bulletinsClotures(DonneesDePaie& donnees, int salarie);

class HistoriqueDePaie {
public:
    // The payslips dated within `periode`, with the open one if it is calculated. The employee's
    // files are read through cursors of this object. With `cotisationsSeules`, the other lines and
    // the cumuls are left out, which spares most of the reading.
    void read(const F_SAL& salarie, const Periode& periode, bool cotisationsSeules = false);
    // The closed ones alone, to compare the open one with them: it is dated with its whole month,
    // also when its period begins within it.
    void readEarlier(const F_SAL& salarie, const Periode& periode);

    void add(BulletinPaye bulletin) { bulletins_.push_back(std::move(bulletin)); }
    // Leaves the others out.
    void keep(const std::function<bool(const BulletinPaye&)>& test)
    {
        std::erase_if(bulletins_, std::not_fn(test));
    }
    void change(const std::function<void(BulletinPaye&)>& visit)
    {
        std::ranges::for_each(bulletins_, visit);
    }

    std::span<const BulletinPaye> bulletins() const { return bulletins_; }

    // The sums of the payslips dated within `periode`; `filtre` may leave some out.
    using Filtre = std::function<bool(const F_HAFF&)>;
    double rubrique(int code, int colonne, const Periode& periode, const Filtre& filtre = {}) const;
    double cumul(int numero, const Periode& periode, const Filtre& filtre = {}) const;
    // What a contribution was paid on by the employer. A line may stand with no rate, as that of an
    // apprentice in a small company.
    double assietteDue(int code, const Periode& periode, const Filtre& filtre = {}) const;
    // Whether a payslip of the period has the item at all.
    bool contient(int rubrique, const Periode& periode) const;
    // The last payslip dated within `periode` whose line passes the test; null for none.
    const LignePayee* derniereLigne(int rubrique, const Periode& periode,
                                    const std::function<bool(const LignePayee&)>& test = {}) const;
    // The days that the first and the last payslips with a value were paid for; 0 for none.
    Periode joursPayes(int rubrique, int colonne, const Periode& periode) const;

private:
    void readClosed(const F_SAL& salarie, const Periode& periode, bool cotisationsSeules);
    void addOpen(const F_SAL& salarie, bool cotisationsSeules);
    void sortLines();

    FileOwner owner_;
    std::vector<BulletinPaye> bulletins_;
};

} // namespace ravo

// An employee as his documents see him: his records and his establishment, read through files that
// are nobody else's, so that a screen's own stay where they are.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/runtime/calendar.h"

#include <optional>

namespace ravo {

struct F_RIB;

class DossierSalarie : public FileOwner {
public:
    DossierSalarie();
    explicit DossierSalarie(const F_SAL& salarie) : DossierSalarie() { read(salarie); }

    // False when he cannot be read; he is then blank.
    bool read(const F_SAL& salarie);
    bool readNumero(int numero);

    // The records end with the object, so none is asked of one that no variable keeps.
    const F_SAL& salarie() const& { return *salarie_; }
    F_RENSSAL& fiche() const& { return *fiche_; }
    const F_ETA& etablissement() const& { return *etablissement_; }
    const F_SAL& salarie() const&& = delete;
    F_RENSSAL& fiche() const&& = delete;
    const F_ETA& etablissement() const&& = delete;

    // Where he worked then, when a paper is about a former stay.
    void readEtablissement(const QString& code);

    // The company's account that pays him; none when it is not a French one.
    std::optional<F_RIB> banqueEmployeur();
    // Whether a document that goes up to this day needs a payslip that is still to be calculated.
    bool attendUnBulletin(DayNumber jour) const;

    // Whether his occupational health service is shared with other companies, as that of every
    // small one is, or of one that says so.
    bool aUnServiceDeSantePartage(bool declare);

private:
    File<F_SAL> salarie_;
    File<F_RENSSAL> fiche_;
    File<F_ETA> etablissement_;
};

} // namespace ravo

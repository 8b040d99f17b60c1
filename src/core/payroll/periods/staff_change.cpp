#include "core/payroll/periods/staff_change.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/situation_change.h"

namespace ravo {

ChangementDuPersonnel::ChangementDuPersonnel(FileOwner& fichiers, const OptionsChangement& options)
    : options_(options), plan_(fichiers), donnees_(donneesDePaie(fichiers)),
      salarie_(fichiers, *donnees_)
{
    if (!options.simulation)
        transaction_.emplace();
}

bool ChangementDuPersonnel::commit()
{
    const bool done = !failed_ && (!transaction_ || transaction_->commit());
    transaction_.reset();
    return done;
}

ValeursSalaire ChangementDuPersonnel::valeursSalaire() const
{
    const auto valueOf = [this](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(salarie_.cumuls, numero);
        Operand value = cumul ? cumul->VB_.ElementCum : Operand();
        value.flags &= ~Operand::Entered;
        return value;
    };
    using namespace CumulSalaire;
    return {valueOf(SalaireBase), valueOf(SalaireHoraire), valueOf(HoraireBase),
            valueOf(HoraireHebdo)};
}

DayNumber ChangementDuPersonnel::dateEffet(const F_RENSSAL& fiche) const
{
    return options_.dateEffet > 0 ? options_.dateEffet : HST_DonneDateEffet(fiche);
}

bool ChangementDuPersonnel::followChangement(const F_RENSSAL& avant, const ValeursSalaire& salaire,
                                             const EnsembleHistoriques& types)
{
    SuiviSituation suivi(donnees_->owner(), avant, salarie_.fiche, salaire, &salarie_.cumuls);
    if (options_.dateEffet > 0)
        suivi.setDateEffet(options_.dateEffet);
    // A declared change needs what he was before it.
    if (!suivi.correctsLeaver())
        suivi.types = suivi.aDeclarer ? types | suivi.detectes : types;
    suivi.sansDeclaration = !suivi.aDeclarer;
    // Nobody asks for rows where what he was is back.
    suivi.detectes |= types;
    return suivi.save(salarie_.fiche);
}

} // namespace ravo

#include "core/maintenance/checks/steps.h"

#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/runtime/choice_tables.h"

namespace ravo {

bool CodesConnus::affectation(int salarie, int date, int typeDeBulletin)
{
    if (std::exchange(salarie_, salarie) != salarie)
        affectations_.forget();
    return affectations_.contient(salarie, date, typeDeBulletin);
}

bool Coherence::execute(int etape)
{
    static constexpr std::array steps{
        &Coherence::etablissements,
        &Coherence::constantes,
        &Coherence::rubriques,
        &Coherence::salaries,
        &Coherence::fichesDePersonnel,
        &Coherence::fichesAnnexes<F_MUL>,
        &Coherence::fichesAnnexes<F_PER>,
        &Coherence::fichesAnnexes<F_DIP>,
        &Coherence::fichesAnnexes<F_ENF>,
        &Coherence::historiquesAdministratifs,
        &Coherence::comptesAuxiliaires,
        &Coherence::ventilations,
        &Coherence::pieces,
        &Coherence::ecritures,
        &Coherence::montants,
        &Coherence::analytiques,
        &Coherence::historiqueDesBruts,
        &Coherence::historiqueDesCotisations,
        &Coherence::historiqueDesConstantes,
        &Coherence::historiqueDesAffectations,
        &Coherence::lignesDeBulletins,
        &Coherence::lignesDeModeles,
    };
    constexpr int titles = 159;
    titre_ = LibelleCodeTable(titles, etape);
    echecSignale_ = false;
    const ReadGuard reads;
    (this->*steps.at(etape - 1))();
    // What could not be read was not checked, and must not pass for sound.
    if (reads.failed() && !echecSignale_)
        erreur(Incoherence::FichierIncomplet, {}, titre_);
    return !arrete_;
}

void Coherence::parcourt(const RecordFile& file, int genre, const std::function<void()>& examine)
{
    genre_ = genre;
    parcouru_ = file;
    if (!file)
        return ReadGuard::noteFailure();
    const int total = SFINFO(file).used;
    int faits = 0;
    for (Status status = SPREMIERE(file, 1); hasRecord(status); status = SAVANCER(file, 1)) {
        if (arrete_ = !avance_(titre_, ++faits, total); arrete_)
            return;
        examine();
    }
}

QString Coherence::position() const
{
    const RecordNumber number = parcouru_.recordNumber();
    return QString("%1 %2").arg(number & 0xFFFF).arg(number >> 16);
}

bool Coherence::emptyCodesBlancs(std::initializer_list<ShortString<10>*> codes)
{
    bool changed = false;
    for (ShortString<10>* code : codes) {
        if (!code->isEmpty() && code->isBlank()) {
            code->clear();
            changed = true;
        }
    }
    return changed;
}

void Coherence::constante(const Operand& element, const QString& premier)
{
    if (element.isCode() && !element.code().isBlank() &&
        !codes_.constantes.contient(element.code(), 0))
        erreur(Incoherence::ConstanteInconnue, premier, element.code().text());
}

} // namespace ravo

#include "core/payroll/employees/history_rows.h"

#include "core/database/file_set.h"
#include "core/datamodel/histories/change_reasons.h"
#include "core/datamodel/records/F_HST_COMMENT.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/lists/file_position.h"
#include "core/runtime/dates.h"
#include "core/runtime/system_record.h"

namespace ravo {
namespace {

bool isOnEmployee(const RecordFile& historique, const QString& matricule)
{
    return historique.recordNumber() != 0 &&
           historique.as<TeteHistorique>()->SA_Matricule == matricule;
}

// For the kinds that keep nothing of the personnel record.
template <class R>
bool writeWhole(const RecordFile& historique, const R& record, int type,
                const FicheHistorique& ligne, const F_RENSSAL& fiche)
{
    *historique.as<R>() = record;
    TeteHistorique& tete = historique.as<TeteHistorique>();
    tete = {tete.NoEnreg, fiche.SA_Matricule, Byte(type), ligne.date};
    historique.setRecordNumber(ligne.position);
    return written(ligne.position == 0 ? SCREER(historique) : SMODIFIER(historique));
}

DescriptionChangement describe(int type, const FicheHistorique& ligne)
{
    const auto& [base, horaire, mensuel, hebdomadaire] = ligne.salaire;
    DescriptionChangement changement{.types = EnsembleHistoriques().set(type),
                                     .date = ligne.date,
                                     .creation = ligne.position == 0,
                                     .salaire = {base, horaire, mensuel, hebdomadaire}};
    std::ranges::transform(ligne.commentaires, changement.commentaires.begin(),
                           &ShortString<58>::text);
    return changement;
}

} // namespace

FicheHistorique readLigneHistorique(int type, const RecordFile& historique, F_RENSSAL& fiche)
{
    FicheHistorique ligne;
    ligne.position = historique.recordNumber();
    ligne.date = historique.as<TeteHistorique>()->Date;
    if (const Day* debut = HST_DonneDateDebut(historique))
        ligne.debut = *debut;
    HST_CopieChamps(type, historique, fiche);

    if (type == TypeHistorique::Salaire) {
        const F_HST_SALAIRE& record = historique.as<F_HST_SALAIRE>();
        ligne.salaire = {record.AR_SalaireBase, record.AR_SalaireHoraire, record.AR_HoraireBase,
                         record.AR_HoraireHebdo};
    } else if (type == TypeHistorique::Commentaire) {
        ligne.commentaires = historique.as<F_HST_COMMENT>()->AD_Commentaire;
    } else if (type == TypeHistorique::Prevoyance) {
        ligne.prevoyance = *historique.as<F_HST_PREVOYANCE>();
    } else if (type == TypeHistorique::Changement) {
        ligne.changement = *historique.as<F_HST_CHANGEMENT>();
    }
    return ligne;
}

bool hasHistorique(int type, const QString& matricule, std::optional<DayNumber> date)
{
    FileOwner apart;
    const RecordFile historique =
        HST_PrepareCle(apart, type, matricule, date.value_or(Jour31Decembre1979));
    const Status status = SCHERCHER(historique, 1);
    return date ? found(status) : hasRecord(status) && isOnEmployee(historique, matricule);
}

DayNumber premierJourHistorique(int type, const QString& matricule, DayNumber debut)
{
    FileOwner apart;
    const RecordFile historique = HST_PrepareCle(apart, type, matricule, debut);
    if (debut == 0 || !found(SCHERCHER(historique, 1)))
        return debut;
    // What was changed on the very day that he came was never in force.
    const Day* precedent = HST_DonneDateDebut(historique);
    return precedent && *precedent == debut ? debut : addDays(debut, 1);
}

DayNumber dateNouvelHistorique(int type, const F_RENSSAL& salarie)
{
    const DayNumber cloture = salarie.FP_Salaire_.DateDeCloture;
    if (type == TypeHistorique::Changement && cloture != 0)
        return addDays(cloture, 1);
    // The record's own values last until the next change, which is dated of the last closing: a row
    // of that day or a later one would hide them.
    if (cloture != 0 && type != TypeHistorique::Commentaire) {
        DayNumber libre = addDays(cloture, -1);
        while (hasHistorique(type, salarie.SA_Matricule, libre))
            libre = addDays(libre, -1);
        return libre;
    }
    FileOwner apart;
    const DayNumber derniere = HST_ChercheALaDate(apart, type, salarie, DateSansFin);
    const DayNumber travail = DonneDateDeTravail();
    const bool libre = !hasHistorique(type, salarie.SA_Matricule) || isBefore(derniere, travail);
    return libre ? travail : addDays(derniere, 1);
}

RecordNumber writeLigneHistorique(int type, const FicheHistorique& ligne, const F_RENSSAL& fiche)
{
    FileOwner apart;
    const RecordFile historique = HST_OuvreHistoriqueSalarie(apart, type, fiche.SA_Matricule);
    if (ligne.position != 0 && !readAt(historique, ligne.position))
        return 0;

    bool saved = false;
    if (type == TypeHistorique::Prevoyance) {
        F_HST_PREVOYANCE record = ligne.prevoyance;
        if (ligne.position == 0) {
            const DayNumber precedente = HST_ChercheALaDate(apart, type, fiche, ligne.date);
            record.ACP_DateDebut =
                isOnEmployee(historique, fiche.SA_Matricule) ? precedente : ligne.date.get();
        }
        saved = writeWhole(historique, record, type, ligne, fiche);
    } else if (type == TypeHistorique::Changement) {
        F_HST_CHANGEMENT record = ligne.changement;
        record.ACH_Provenance = provenanceSaisie;
        saved = writeWhole(historique, record, type, ligne, fiche);
    } else {
        saved = HST_EcritHistoriques(apart, fiche, describe(type, ligne));
    }
    return saved ? historique.recordNumber() : 0;
}

} // namespace ravo

// Finds, writes and dates the records of an employee's histories.
#include "core/datamodel/histories/histories.h"

#include "core/database/transaction.h"
#include "core/datamodel/records/F_HST_COMMENT.h"
#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/requests/query_manager.h"
#include "core/forms/lists/file_position.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

TeteHistorique& headOf(const RecordFile& historique)
{
    return *historique.as<TeteHistorique>();
}

// After a read.
bool isOnEmployee(const RecordFile& historique, const F_RENSSAL& fiche)
{
    return historique.recordNumber() != 0 && headOf(historique).SA_Matricule == fiche.SA_Matricule;
}

void goToFirstRecord(FileOwner& owner, int type, const F_RENSSAL& fiche)
{
    constexpr DayNumber lowestKey = Jour31Decembre1979;
    SCHERCHER(HST_PrepareCle(owner, type, fiche.SA_Matricule, lowestKey), 1);
}

TGestionnaireRequetes& historyRequests(FileOwner& owner)
{
    constexpr int number = ObjectNumber::SecondQueryManager;
    if (auto* requests = OFIC_DonneObjet<TGestionnaireRequetes>(owner, number))
        return *requests;
    return *owner.files().AjouteObjet(std::make_unique<TGestionnaireRequetes>(owner), number);
}

void fillRecord(const RecordFile& historique, int type, const F_RENSSAL& fiche,
                const DescriptionChangement& changement)
{
    HST_CopieChamps(type, fiche, historique);
    if (type == TypeHistorique::Salaire) {
        F_HST_SALAIRE& record = historique.as<F_HST_SALAIRE>();
        record.AR_SalaireBase = changement.salaire.SalaireBase;
        record.AR_SalaireHoraire = changement.salaire.SalaireHoraire;
        record.AR_HoraireBase = changement.salaire.HoraireBase;
        record.AR_HoraireHebdo = changement.salaire.HoraireHebdo;
    } else if (type == TypeHistorique::Poste && changement.superieur) {
        historique.as<F_HST_POSTE>()->APO_MatriculeSuperieurHie = *changement.superieur;
    } else if (type == TypeHistorique::Commentaire) {
        auto& lines = historique.as<F_HST_COMMENT>()->AD_Commentaire;
        for (std::size_t line = 0; line < lines.size(); ++line)
            lines[line] = changement.commentaires[line].value_or(lines[line]);
    }
}

bool createRecord(FileOwner& owner, int type, const F_RENSSAL& fiche,
                  const DescriptionChangement& changement)
{
    const DayNumber debut = HST_ChercheALaDate(owner, type, fiche, changement.date);
    const RecordFile historique =
        HST_PrepareCleDateDebut(owner, type, debut, fiche, changement.date);
    fillRecord(historique, type, fiche, changement);
    return written(SCREER(historique));
}

bool rewriteRecord(FileOwner& owner, const RecordFile& historique, int type, const F_RENSSAL& fiche,
                   const DescriptionChangement& changement)
{
    if (!readAt(historique, historique.recordNumber()) || !isOnEmployee(historique, fiche))
        return false;
    if (headOf(historique).Date != changement.date)
        HST_RecaleDateDebut(owner, type, fiche, changement.date);
    headOf(historique).Date = changement.date;
    fillRecord(historique, type, fiche, changement);
    return written(SMODIFIER(historique));
}

// Each record starts when the one before it ends, and the first at `origin`. This covers the
// neighbours that a record leaves when its date moves, as well as those that it joins.
bool chainStartDates(FileOwner& owner, const RecordFile& historique, int type,
                     const F_RENSSAL& fiche, DayNumber origin)
{
    const RecordNumber current = historique.recordNumber();
    Day& debut = *HST_DonneDateDebut(historique);
    DayNumber previousEnd = origin;
    for (goToFirstRecord(owner, type, fiche); isOnEmployee(historique, fiche);
         SAVANCER(historique, 1)) {
        if (debut != previousEnd) {
            debut = previousEnd;
            if (!written(SMODIFIER(historique)))
                return false;
        }
        previousEnd = headOf(historique).Date;
    }
    return readAt(historique, current);
}

// The hiring date, or the start of the employee's first record when that is earlier.
DayNumber originOf(FileOwner& owner, const RecordFile& historique, int type, const F_RENSSAL& fiche)
{
    const FileBookmark bookmark(historique);
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    goToFirstRecord(owner, type, fiche);
    return isOnEmployee(historique, fiche)
               ? std::min(embauche, HST_DonneDateDebut(historique)->get())
               : embauche;
}

bool hasOpenRecord(FileOwner& owner, int type, const F_RENSSAL& fiche)
{
    return found(SCHERCHER(HST_PrepareCle(owner, type, fiche.SA_Matricule, DateSansFin), 1));
}

bool writeKind(FileOwner& owner, int type, const F_RENSSAL& fiche,
               const DescriptionChangement& changement)
{
    const RecordFile historique = HST_OuvreHistoriqueSalarie(owner, type, fiche.SA_Matricule);
    if (!historique)
        return false;
    if (changement.creation && changement.date == DateSansFin && hasOpenRecord(owner, type, fiche))
        return true;
    const DayNumber origin = originOf(owner, historique, type, fiche);
    if (changement.creation ? !createRecord(owner, type, fiche, changement)
                            : !rewriteRecord(owner, historique, type, fiche, changement))
        return false;
    return chainStartDates(owner, historique, type, fiche, origin);
}

} // namespace

RecordFile HST_OuvreHistoriqueSalarie(FileOwner& owner, int type, const QString& matricule)
{
    const int number = HST_NumeroFichier(type);
    TBaseF* holder = OFIC_DonneBaseF(owner, number);
    const RecordFile historique = (holder ? *holder : owner.files()).add(number);
    if (historique && !matricule.isEmpty()) {
        TGestionnaireRequetes& requests = historyRequests(owner);
        requests.AjouteRequete(number, TypeRequete::ParSalarie, historyRequest(type));
        requests.ExecuteRequete(number, TypeRequete::ParSalarie, {"", "", matricule});
    }
    return historique;
}

RecordFile HST_PrepareCle(FileOwner& owner, int type, ShortString<10> matricule, DayNumber date)
{
    const RecordFile historique = HST_OuvreHistoriqueSalarie(owner, type, matricule);
    if (historique) {
        SVIDER(historique);
        headOf(historique) = {headOf(historique).NoEnreg, matricule, Byte(type), date};
    }
    return historique;
}

RecordFile HST_PrepareCleDateDebut(FileOwner& owner, int type, DayNumber debut,
                                   const F_RENSSAL& fiche, DayNumber date)
{
    const RecordFile historique = HST_PrepareCle(owner, type, fiche.SA_Matricule, date);
    if (Day* start = HST_DonneDateDebut(historique))
        *start = debut;
    return historique;
}

DayNumber HST_ChercheALaDate(FileOwner& owner, int type, const F_RENSSAL& fiche, DayNumber date,
                             std::optional<DayNumber> limite)
{
    // An open record is no change, so the search stops short of it.
    const DayNumber after = date == DateSansFin ? date : DayNumber(date + 1);
    const RecordFile historique = HST_PrepareCle(owner, type, fiche.SA_Matricule, after);
    if (historique) {
        SCHERCHER(historique, 1);
        SRECULER(historique, 1);
        if (isOnEmployee(historique, fiche))
            return headOf(historique).Date;
    }
    return std::min(fiche.FP_Societe_.DateDEmbauche.get(), limite.value_or(DateSansFin));
}

void HST_RestaureALaDate(FileOwner& owner, F_RENSSAL& fiche, DayNumber date,
                         EnsembleHistoriques types, ValeursSalaire* salaire)
{
    for (int type = 0; type <= TypeHistorique::BTP && date != DateSansFin; ++type) {
        if (!types[type])
            continue;
        // The first change after the date kept the values that it ended.
        const RecordFile historique = HST_PrepareCle(owner, type, fiche.SA_Matricule, date + 1);
        if (!historique || !hasRecord(SCHERCHER(historique, 1)) || !isOnEmployee(historique, fiche))
            continue;
        HST_CopieChamps(type, historique, fiche);
        if (type == TypeHistorique::Salaire && salaire) {
            const F_HST_SALAIRE& record = historique.as<F_HST_SALAIRE>();
            *salaire = {record.AR_SalaireBase, record.AR_SalaireHoraire, record.AR_HoraireBase,
                        record.AR_HoraireHebdo};
        }
    }
}

bool HST_EcritHistoriques(FileOwner& owner, const F_RENSSAL& fiche,
                          const DescriptionChangement& changement)
{
    Transaction transaction;
    for (int type = 0; type <= TypeHistorique::Commentaire; ++type) {
        const bool hasFile = HST_PositionDateDebut(type) != 0;
        if (hasFile && changement.types[type] && !writeKind(owner, type, fiche, changement))
            return false;
    }
    return transaction.commit();
}

void HST_RecaleDateDebut(FileOwner& owner, int type, const F_RENSSAL& fiche, DayNumber date)
{
    const RecordFile historique = HST_OuvreHistoriqueSalarie(owner, type, fiche.SA_Matricule);
    Day* start = HST_DonneDateDebut(historique);
    if (!start)
        return;

    DayNumber debut = *start;
    {
        const FileBookmark bookmark(historique);
        const RecordNumber self = historique.recordNumber();
        const DayNumber lastChange = HST_ChercheALaDate(owner, type, fiche, date, debut);
        if (historique.recordNumber() != self)
            debut = lastChange;
    }
    *start = debut;
}

DayNumber HST_DonneDateEffet(const F_RENSSAL& fiche)
{
    if (fiche.FP_Salaire_.DateDeCloture != 0)
        return fiche.FP_Salaire_.DateDeCloture;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    return embauche != 0 ? embauche : DonneDateDuJour();
}

} // namespace ravo

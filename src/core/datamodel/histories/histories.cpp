// Finds, writes and dates the records of an employee's histories.
#include "core/datamodel/histories/histories.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/histories/timeline.h"
#include "core/datamodel/records/F_HST_COMMENT.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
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

void fillValues(const RecordFile& historique, int type, const F_RENSSAL& fiche,
                const ValeursSalaire& salaire)
{
    HST_CopieChamps(type, fiche, historique);
    if (type == TypeHistorique::Salaire) {
        F_HST_SALAIRE& record = historique.as<F_HST_SALAIRE>();
        record.AR_SalaireBase = salaire.SalaireBase;
        record.AR_SalaireHoraire = salaire.SalaireHoraire;
        record.AR_HoraireBase = salaire.HoraireBase;
        record.AR_HoraireHebdo = salaire.HoraireHebdo;
        record.AR_DernierJour = true;
    }
}

void fillRecord(const RecordFile& historique, int type, const F_RENSSAL& fiche,
                const DescriptionChangement& changement)
{
    fillValues(historique, type, fiche, changement.salaire);
    if (type == TypeHistorique::Commentaire) {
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
    return true;
}

// It is no other stay.
bool isHiringCorrected(const F_RENSSAL& fiche, const F_RENSSAL& nouvelle)
{
    const DayNumber ancienne = fiche.FP_Societe_.DateDEmbauche;
    return ancienne != nouvelle.FP_Societe_.DateDEmbauche && ancienne != 0 &&
           !HST_EstAutreSejour(fiche, nouvelle);
}

// The stays that were known before an earlier one.
struct SejoursSuivants {
    DayNumber ancienne = DateSansFin; // hired first after the stay that the record had
    DayNumber nouvelle = DateSansFin; // after the one that it takes
    DayNumber fin = 0;                // of the last one

    bool any() const { return ancienne != DateSansFin || nouvelle != DateSansFin; }
};

SejoursSuivants sejoursSuivants(const F_RENSSAL& fiche, const F_RENSSAL& nouvelle)
{
    SejoursSuivants suivants;
    const DayNumber ancienne = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber embauche = nouvelle.FP_Societe_.DateDEmbauche;
    if (ancienne == 0)
        return suivants;
    const auto add = [&](const TPresenceSociete& presence) {
        const DayNumber hired = presence.DateDEmbauche;
        if (hired > ancienne)
            suivants.ancienne = std::min(suivants.ancienne, hired);
        if (hired > embauche)
            suivants.nouvelle = std::min(suivants.nouvelle, hired);
        suivants.fin = std::max({suivants.fin, hired, presence.DateDepart.get()});
    };
    const auto history = openFile<F_HST_INFOSSOCIETE>();
    HST_PrepareCleInfosSociete(history, fiche.SA_Matricule, 0);
    for (const F_HST_INFOSSOCIETE& each :
         recordsOf(history, 1, &F_HST_INFOSSOCIETE::SA_Matricule)) {
        if (each.AI_Date != DateSansFin)
            add(each.AI_Societe_);
    }
    if (HST_EstAutreSejour(fiche, nouvelle))
        add(fiche.FP_Societe_);
    return suivants;
}

// The hiring date, or the start of the employee's first record when that is earlier. It follows a
// hiring date that is corrected, and not his return.
DayNumber originOf(FileOwner& owner, const RecordFile& historique, int type, const F_RENSSAL& fiche,
                   const F_RENSSAL* nouvelle)
{
    const FileBookmark bookmark(historique);
    const DayNumber ancienne = fiche.FP_Societe_.DateDEmbauche;
    const bool follows =
        nouvelle && (ancienne == 0 || !HST_EstRetour(fiche, nouvelle->FP_Societe_.DateDEmbauche));
    const DayNumber embauche = follows ? nouvelle->FP_Societe_.DateDEmbauche.get() : ancienne;
    goToFirstRecord(owner, type, fiche);
    const DayNumber debut =
        isOnEmployee(historique, fiche) ? HST_DonneDateDebut(historique)->get() : embauche;
    return debut == ancienne ? embauche : std::min(embauche, debut);
}

bool hasOpenRecord(FileOwner& owner, int type, const F_RENSSAL& fiche)
{
    return found(SCHERCHER(HST_PrepareCle(owner, type, fiche.SA_Matricule, DateSansFin), 1));
}

// The day of the changes that this edit moves: those that came with his departure follow it, and
// those of a post or a place, the day on which he took it. What he is declared as came with his
// post.
std::optional<DayNumber> movedDay(int type, const F_RENSSAL& fiche,
                                  const DescriptionChangement& changement)
{
    const auto& presence = fiche.FP_Societe_;
    if (changement.effet == DateDEffet::DuDepart && presence.DateDepart != 0)
        return DayNumber(presence.DateDepart - 1);
    if (changement.effet != DateDEffet::Saisie)
        return std::nullopt;
    const bool declared = type == TypeHistorique::DADSU;
    if ((type == TypeHistorique::Salaire || declared) && changement.finDAncienSalaire != 0)
        return changement.finDAncienSalaire;
    const std::optional<JourCorrige> corrected =
        HST_JourCorrige(declared ? int(TypeHistorique::Affectation) : type, fiche,
                        *changement.nouvelle, changement.salaire != changement.nouveauSalaire);
    return corrected ? std::optional(addDays(corrected->de, -1)) : std::nullopt;
}

// The kinds that follow his record: the comments are the user's.
bool followEdit(FileOwner& owner, const RecordFile& historique, int type, const F_RENSSAL& fiche,
                const DescriptionChangement& changement, const SejoursSuivants& suivants)
{
    const F_RENSSAL& nouvelle = *changement.nouvelle;
    const DayNumber origin = originOf(owner, historique, type, fiche, &nouvelle);
    const auto stateOf = [&](const F_RENSSAL& record, const ValeursSalaire& salaire) {
        HST_PrepareCle(owner, type, fiche.SA_Matricule, 0);
        fillValues(historique, type, record, salaire);
        const RecordBytes buffer = historique.buffer();
        return Chronologie::Etat(buffer.begin(), buffer.end());
    };
    const Chronologie::Etat avant = stateOf(fiche, changement.salaire);
    const Chronologie::Etat apres = stateOf(nouvelle, changement.nouveauSalaire);
    const DayNumber ancienne = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber embauche = nouvelle.FP_Societe_.DateDEmbauche;
    const bool autreSejour = HST_EstAutreSejour(fiche, nouvelle);
    DayNumber date = changement.date;
    DayNumber depuis = std::min(HST_DebutDesCorrections(fiche, nouvelle), date);
    // What changes in a stay that was told late changes before the next one.
    if (!autreSejour && suivants.ancienne != DateSansFin) {
        date = std::min(date, addDays(suivants.ancienne, -1));
        depuis = std::min({depuis, date, addDays(std::min(ancienne, embauche), -2)});
    }

    Chronologie chronologie(historique, type, fiche, avant, depuis, suivants.ancienne);
    if (autreSejour)
        chronologie.range();
    if (autreSejour && suivants.nouvelle != DateSansFin) {
        chronologie.insere(apres, embauche, suivants.nouvelle, suivants.fin);
        return chronologie.write() && chainStartDates(owner, historique, type, fiche, origin);
    }
    if (isHiringCorrected(fiche, nouvelle))
        chronologie.corrigeEmbauche(apres, ancienne, embauche);
    chronologie.change(apres, date, changement.effet, changement.types[type],
                       movedDay(type, fiche, changement));
    if (changement.demandes[type])
        chronologie.keep(date);
    return chronologie.write() && chainStartDates(owner, historique, type, fiche, origin);
}

bool writeKind(FileOwner& owner, int type, const F_RENSSAL& fiche,
               const DescriptionChangement& changement, const SejoursSuivants& suivants)
{
    const RecordFile historique = HST_OuvreHistoriqueSalarie(owner, type, fiche.SA_Matricule);
    if (!historique)
        return false;
    if (changement.creation && changement.date == DateSansFin && hasOpenRecord(owner, type, fiche))
        return true;
    if (changement.nouvelle && type != TypeHistorique::Commentaire)
        return followEdit(owner, historique, type, fiche, changement, suivants);
    const DayNumber origin = originOf(owner, historique, type, fiche, nullptr);
    if (changement.creation ? !createRecord(owner, type, fiche, changement)
                            : !rewriteRecord(owner, historique, type, fiche, changement))
        return false;
    const RecordNumber own = historique.recordNumber();
    return chainStartDates(owner, historique, type, fiche, origin) && readAt(historique, own);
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

DayNumber HST_JourDuNouveauSalaire(const F_HST_SALAIRE& ancien)
{
    const DayNumber date = ancien.AR_Date;
    return !ancien.AR_DernierJour && date == DonneDebutDeMois(date) ? date : addDays(date, 1);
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
    // What an edit takes back is taken back whether or not it leaves a trace of its own.
    EnsembleHistoriques changed;
    SejoursSuivants suivants;
    if (changement.nouvelle) {
        suivants = sejoursSuivants(fiche, *changement.nouvelle);
        changed = HST_DetecteChangements(fiche, *changement.nouvelle);
        const bool autreSalaire = changement.salaire != changement.nouveauSalaire;
        changed[TypeHistorique::Salaire] = changed[TypeHistorique::Salaire] || autreSalaire;
        // A post has its day on the record of his job.
        for (const int type : {int(TypeHistorique::Poste), int(TypeHistorique::DADSU)}) {
            if (changement.effet == DateDEffet::Saisie && movedDay(type, fiche, changement))
                changed.set(type);
        }
        // Whatever changed when he came back has the day of that.
        if (isHiringCorrected(fiche, *changement.nouvelle) ||
            (suivants.any() && HST_EstAutreSejour(fiche, *changement.nouvelle)))
            changed.set().reset(TypeHistorique::Commentaire);
    }
    Transaction transaction;
    for (int type = 0; type <= TypeHistorique::Commentaire; ++type) {
        const bool hasFile = HST_PositionDateDebut(type) != 0;
        if (hasFile && (changement.types[type] || changed[type]) &&
            !writeKind(owner, type, fiche, changement, suivants))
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

std::optional<JourCorrige> HST_JourCorrige(int type, const F_RENSSAL& ancienne,
                                           const F_RENSSAL& nouvelle, bool autreSalaire)
{
    if (ancienne.FP_Societe_.DateDEmbauche != nouvelle.FP_Societe_.DateDEmbauche)
        return std::nullopt;
    const auto corrected = [](DayNumber de, DayNumber vers, bool stays) {
        return stays && de != 0 && vers != 0 && de != vers ? std::optional(JourCorrige{de, vers})
                                                           : std::nullopt;
    };
    switch (type) {
    case TypeHistorique::Poste:
        return ancienne.PCC_Poste == nouvelle.PCC_Poste
                   ? HST_JourCorrige(TypeHistorique::Affectation, ancienne, nouvelle, autreSalaire)
                   : std::nullopt;
    case TypeHistorique::Affectation: {
        const auto& [avant, apres] = std::tie(ancienne.FP_Affectation_, nouvelle.FP_Affectation_);
        TAffectation deplacee = avant;
        deplacee.DateEntree = apres.DateEntree;
        const bool another = autreSalaire || deplacee != apres;
        return corrected(avant.DateEntree, apres.DateEntree,
                         avant.EmploiOccupe == apres.EmploiOccupe &&
                             ancienne.PCC_Poste == nouvelle.PCC_Poste &&
                             (!another || apres.DateEntree < avant.DateEntree));
    }
    case TypeHistorique::Etablissement: {
        const auto& [avant, apres] = std::tie(ancienne.FP_Etab_, nouvelle.FP_Etab_);
        return corrected(avant.DateDEntree, apres.DateDEntree, avant.Code == apres.Code);
    }
    case TypeHistorique::Contrat: {
        // One that he was paid for is not corrected: another of the same kind follows it.
        const auto& [avant, apres] = std::tie(ancienne.FP_Contrat_, nouvelle.FP_Contrat_);
        return corrected(avant.DateDebutt, apres.DateDebutt,
                         avant.Nature == apres.Nature &&
                             avant.DateDebutt > ancienne.FP_Salaire_.DateDeCloture);
    }
    default:
        return std::nullopt;
    }
}

DayNumber HST_DonneDateEffet(const F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    if (fiche.FP_Etab_.MiseEnSommeil && paie.DateDeCloture != 0 && paie.DebutPeriodePaie != 0)
        return std::max(paie.DateDeCloture.get(), DayNumber(paie.DebutPeriodePaie - 1));
    if (paie.DateDeCloture != 0)
        return paie.DateDeCloture;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    return embauche != 0 ? embauche : DonneDateDuJour();
}

bool HST_EstRetour(const F_RENSSAL& fiche, DayNumber embauche)
{
    const auto& presence = fiche.FP_Societe_;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    if (presence.DateDepart != 0 && embauche > presence.DateDepart)
        return true;
    const bool paid = cloture != 0 && cloture >= presence.DateDEmbauche;
    if (!paid || embauche <= cloture || presence.DateDepart != 0)
        return paid && embauche > cloture;
    // Who never left can't come back: his payslips were made for a hiring that was put off. Months
    // later, or after the end of his contract, his departure was not noted.
    const DayNumber fin = fiche.FP_Contrat_.DateFint;
    return embauche > AjouteMois(presence.DateDEmbauche, plusLongRetardDEmbauche) ||
           (fin != 0 && embauche > fin);
}

bool HST_EstAutreSejour(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle)
{
    const auto& avant = ancienne.FP_Societe_;
    const auto& apres = nouvelle.FP_Societe_;
    const DayNumber embauche = avant.DateDEmbauche;
    if (HST_EstRetour(ancienne, apres.DateDEmbauche))
        return true;
    if (apres.DateDepart == 0 || apres.DateDepart >= embauche)
        return false;
    // One that was never paid was typed on a wrong day.
    const JoursPayes payes(openFile<F_HAFF>(), ancienne.SA_No_Salarie, embauche);
    return std::ranges::any_of(payes.bulletins(), [=](const F_HAFF& bulletin) {
        return bulletin.HA_Embauche >= embauche &&
               (avant.DateDepart == 0 || bulletin.HA_Embauche <= avant.DateDepart);
    });
}

DayNumber HST_DebutDesCorrections(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle)
{
    const DayNumber cloture = HST_DonneDateEffet(ancienne);
    const DayNumber depart = ancienne.FP_Societe_.DateDepart;
    const bool corrige = depart != 0 && depart != nouvelle.FP_Societe_.DateDepart &&
                         !HST_EstAutreSejour(ancienne, nouvelle);
    return corrige ? std::min(cloture, DayNumber(depart - 1)) : cloture;
}

} // namespace ravo

// Works out and records the reasons of a change of situation.
#include "core/datamodel/histories/change_reasons.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <ranges>
#include <vector>

namespace ravo {
namespace {

// Reasons of the declaration's norm.
constexpr auto motifEmbauche = "001";
constexpr auto motifEntreeParTransfert = "020";
constexpr auto motifSommesApresDepart = "096";
constexpr auto motifFinDePortabilite = "144";
constexpr auto motifChangementDeSituation = "902";

constexpr int reasonsOfADay = 4;

// ACH_Activite
constexpr int activiteInterrompue = 1;
constexpr int activiteReprise = 2;

struct Reason {
    QString code;
    DayNumber date;
    int activite;
    int nature;
};

// Looks at one edit; see reasons() for the order of the rules.
class ReasonFinder {
public:
    ReasonFinder(FileOwner& owner, const ChangementSituation& changement)
        : owner_(owner), changement_(changement), ancienne_(changement.ancienne),
          nouvelle_(changement.nouvelle)
    {
    }

    // A departure is always declared. Of the other reasons only the first is, and only the entry
    // for an employee who has no past, or is left out of the declaration.
    std::vector<Reason> reasons() const
    {
        std::vector<Reason> result;
        const bool excluded = isExcluded();
        const auto add = [&result](const std::optional<Reason>& reason) {
            if (reason)
                result.push_back(*reason);
        };
        const auto stillOpen = [&] { return result.empty() && !excluded; };

        add(entry());
        if (stillOpen())
            add(chosenReason());
        add(departure());
        if (stillOpen())
            add(otherReason());
        return result;
    }

    // The change of situation that the edit would amount to if nothing else had changed.
    std::optional<Reason> situation() const
    {
        if (isExcluded())
            return std::nullopt;
        const std::optional<Reason> chosen = chosenReason();
        return chosen ? chosen : otherReason();
    }

    // What his record says of his entry and of his departure.
    std::optional<Reason> entryOf(const F_RENSSAL& fiche) const
    {
        return unlessEmpty({reasonOfCode(TypeTable::TypeEntree, fiche.FP_Etab_.TypeDEntree),
                            fiche.FP_Societe_.DateDEmbauche, activiteReprise,
                            MotifChangement::Entree});
    }
    std::optional<Reason> departureOf(const F_RENSSAL& fiche) const
    {
        const TPresenceSociete& presence = fiche.FP_Societe_;
        return unlessEmpty({reasonOfCode(TypeTable::MotifDepart, presence.MotifDepart),
                            presence.DateDepart, activiteInterrompue, MotifChangement::Sortie});
    }

    bool entryChanged() const
    {
        const bool otherKind = ancienne_.FP_Etab_.TypeDEntree != nouvelle_.FP_Etab_.TypeDEntree;
        return ancienne_.FP_Societe_.DateDEmbauche != nouvelle_.FP_Societe_.DateDEmbauche ||
               (otherKind && !changement_.avecPasse);
    }
    bool departureChanged() const
    {
        const TPresenceSociete& avant = ancienne_.FP_Societe_;
        const TPresenceSociete& apres = nouvelle_.FP_Societe_;
        return avant.DateDepart != apres.DateDepart || avant.MotifDepart != apres.MotifDepart;
    }

private:
    int activite() const { return nouvelle_.FP_InfosDADSUBTP_.Activite; }

    bool isExcluded() const
    {
        if (!changement_.avecPasse)
            return true;
        File<F_SAL> salarie = OFIC_DonneFichier<F_SAL>(owner_);
        if (!salarie)
            salarie = OFIC_DonneFichierParent<F_SAL>(owner_);
        return salarie->ZR_SA_FlagInfosGenerales & 1;
    }

    // Empty when the table has no such code, or gives it no reason.
    QString reasonOfCode(int type, const QString& code) const
    {
        const auto tables = openFile<F_TAB>();
        return tables && TABLE_ChercheCode(tables, type, code) ? tables->TA_CodeDADSU.text()
                                                               : QString();
    }

    static std::optional<Reason> unlessEmpty(const Reason& reason)
    {
        return reason.code.isEmpty() ? std::nullopt : std::optional(reason);
    }

    std::optional<Reason> entry() const
    {
        return entryChanged() && nouvelle_.FP_Societe_.DateDEmbauche != 0 ? entryOf(nouvelle_)
                                                                          : std::nullopt;
    }

    std::optional<Reason> departure() const
    {
        return departureChanged() && nouvelle_.FP_Societe_.DateDepart != 0 ? departureOf(nouvelle_)
                                                                           : std::nullopt;
    }

    std::optional<Reason> otherReason() const
    {
        if (situationChanged() || classificationChanged())
            return Reason{motifChangementDeSituation, changement_.date, 0,
                          MotifChangement::Situation};
        return complementaryPay();
    }

    std::optional<Reason> chosenReason() const
    {
        const auto& motif = nouvelle_.FP_AutresDADSU_.MotifChangSit;
        if (motif == ancienne_.FP_AutresDADSU_.MotifChangSit &&
            activite() == ancienne_.FP_InfosDADSUBTP_.Activite)
            return std::nullopt;
        return unlessEmpty({motif, changement_.date, activite(), MotifChangement::Situation});
    }

    bool situationChanged() const
    {
        const auto situation = [](const F_RENSSAL& fiche) {
            const auto& infos = fiche.FP_InfosDADSU_;
            const auto& fiscales = fiche.FP_Fiscales_;
            return std::tie(fiche.FP_Etab_.Code, infos.CaractActivite, infos.StatutCategoriel,
                            fiche.FP_DadsCRC_.DureeNombre, fiscales.TravailFrontalier,
                            fiscales.TravailALetranger, fiche.FP_AssujettissementAssedic,
                            fiche.FP_CodeAssujettissementAGS);
        };
        // A worker whose code was missing was one before.
        return situation(ancienne_) != situation(nouvelle_) ||
               (isReplaced(ancienne_.FP_InfosDADSU_.StatutProf,
                           nouvelle_.FP_InfosDADSU_.StatutProf) &&
                !statutConnuParSonPCS(ancienne_, nouvelle_)) ||
               isReplaced(ancienne_.FP_Affectation2_Convention.Convention,
                          nouvelle_.FP_Affectation2_Convention.Convention) ||
               contractChanged() || schemeChanged() || accidentRateChanged() || baseHoursChanged();
    }

    // What was missing until now is completed: his past lacked it too.
    static bool isReplaced(const auto& avant, const auto& apres)
    {
        return !avant.isBlank() && avant != apres;
    }

    bool accidentRateChanged() const
    {
        const Byte avant = ancienne_.FP_DAS_.Taux_AT;
        const Byte apres = nouvelle_.FP_DAS_.Taux_AT;
        return avant != 0 && apres != 0 && avant != apres;
    }

    bool contractChanged() const
    {
        const auto& nature = nouvelle_.FP_Contrat_.Nature;
        return isReplaced(ancienne_.FP_Contrat_.Nature, nature) &&
               !reasonOfCode(TypeTable::NatureContrat, nature).isEmpty();
    }

    // An employee is under one basic scheme, or has one for each risk. That of Alsace-Moselle adds
    // to it.
    bool schemeChanged() const
    {
        if (ancienne_.FP_AlsaceMoselle != nouvelle_.FP_AlsaceMoselle)
            return true;
        const auto risks = [](const F_RENSSAL& fiche) {
            const auto& autres = fiche.FP_AutresDADSU_;
            return std::tie(autres.CodeRisqueMalad, autres.CodeRisqueAT, autres.CodeRisqueVPat,
                            autres.CodeRisqueVSal);
        };
        const Byte oneScheme = ancienne_.FP_AutresDADSU_.EnRegBaseOblig;
        if (oneScheme != nouvelle_.FP_AutresDADSU_.EnRegBaseOblig)
            return true;
        return oneScheme ? isReplaced(ancienne_.FP_InfosDADSU_.RegimeBaseOblig,
                                      nouvelle_.FP_InfosDADSU_.RegimeBaseOblig)
                         : risks(ancienne_) != risks(nouvelle_);
    }

    bool baseHoursChanged() const
    {
        const Operand& apres = changement_.salaire.HoraireBase;
        Operand avant = changement_.ancienSalaire.HoraireBase;
        avant.flags = apres.flags;
        const auto isPartTime = [](const Operand& hours) {
            return !hours.isCode() && estSousLesHeuresLegales(hours.value());
        };
        return avant != apres &&
               (parametresPaie().PP_DossierBTP || isPartTime(avant) || isPartTime(apres));
    }

    // It is declared for these professional statuses only.
    bool classificationChanged() const
    {
        const int statut = nouvelle_.FP_InfosDADSU_.StatutProf.text().toInt();
        if (statut < 30 || statut > 71)
            return false;
        const auto batiment = [](const F_RENSSAL& fiche) {
            const auto& btp = fiche.FP_InfosDADSUBTP_;
            return std::tie(btp.Niveau, btp.Coefficient, btp.Position, btp.Echelon);
        };
        const auto general = [](const F_RENSSAL& fiche) {
            const TAffectation& poste = fiche.FP_Affectation_;
            return std::tie(poste.Niveau, poste.Coefficient, poste.Indice);
        };
        const auto isReclassified = [this](const auto& classification) {
            const F_RENSSAL none{};
            return classification(ancienne_) != classification(none) &&
                   classification(ancienne_) != classification(nouvelle_);
        };
        return parametresPaie().PP_DossierBTP ? isReclassified(batiment) : isReclassified(general);
    }

    std::optional<Reason> complementaryPay() const
    {
        constexpr int aucune = 0;
        constexpr int enCours = 2;
        const int etat = nouvelle_.FP_EtatPaieComplementaire;
        const bool portabilite = nouvelle_.FP_PortabiliteCouverture;
        const bool declared = etat == aucune || (etat == enCours && !portabilite);
        if (etat == ancienne_.FP_EtatPaieComplementaire || !declared)
            return std::nullopt;
        // What was learnt late of his last days is no pay after them, and his departure ends them.
        if (changement_.date != 0 && changement_.date <= nouvelle_.FP_Societe_.DateDepart)
            return std::nullopt;
        return Reason{portabilite ? motifFinDePortabilite : motifSommesApresDepart,
                      changement_.date, activite(), MotifChangement::Situation};
    }

    FileOwner& owner_;
    const ChangementSituation& changement_;
    const F_RENSSAL& ancienne_;
    const F_RENSSAL& nouvelle_;
};

// Goes to the first record of the day in the buffer. Unless `evenEntries`, false when that day has
// an entry.
bool findRecordOfDay(const File<F_HST_CHANGEMENT>& motifs, bool evenEntries)
{
    const F_HST_CHANGEMENT key = motifs;
    if (!found(SCHERCHER(motifs, 1)))
        return false;
    if (evenEntries)
        return true;

    const RecordNumber first = motifs.recordNumber();
    for (; motifs->SA_Matricule == key.SA_Matricule && motifs->ACH_Date == key.ACH_Date;
         SAVANCER(motifs, 1)) {
        if (HST_CodeChangementPresent(motifEmbauche, motifs) ||
            HST_CodeChangementPresent(motifEntreeParTransfert, motifs))
            return false;
    }
    return found(readRecord(motifs, first));
}

// The four reasons have two lengths.
QString reasonAt(const F_HST_CHANGEMENT& record, int rank)
{
    const std::array<QString, reasonsOfADay> reasons{
        record.ACH_CodeMotifDADSU, record.ACH_CodeMotifDADSU2, record.ACH_CodeMotifDADSU3,
        record.ACH_CodeMotifDADSU4};
    return reasons[rank];
}

void setReasonAt(F_HST_CHANGEMENT& record, int rank, const QString& code)
{
    switch (rank) {
    case 0:
        record.ACH_CodeMotifDADSU = code;
        break;
    case 1:
        record.ACH_CodeMotifDADSU2 = code;
        break;
    case 2:
        record.ACH_CodeMotifDADSU3 = code;
        break;
    default:
        record.ACH_CodeMotifDADSU4 = code;
    }
}

bool isTyped(const F_HST_CHANGEMENT& record, int rank)
{
    return record.ACH_Provenance & provenanceSaisie && !(record.ACH_Provenance >> (rank + 1) & 1);
}

// Gives the record back what it held before that reason came. False when the reason is not there,
// or is the user's own.
bool takeOutReason(F_HST_CHANGEMENT& record, const Reason& reason)
{
    std::vector<std::pair<QString, bool>> others;
    for (int rank = 0; rank < reasonsOfADay; ++rank) {
        const QString code = reasonAt(record, rank);
        if (!code.isEmpty() && (code != reason.code || isTyped(record, rank)))
            others.emplace_back(code, isTyped(record, rank));
    }
    const auto held = [&record](int rank) { return !reasonAt(record, rank).isEmpty(); };
    if (std::ssize(others) == std::ranges::count_if(std::views::iota(0, reasonsOfADay), held))
        return false;
    Byte provenance = record.ACH_Provenance & provenanceSaisie;
    others.resize(reasonsOfADay);
    for (int rank = 0; rank < reasonsOfADay; ++rank) {
        const auto& [code, typed] = others[rank];
        setReasonAt(record, rank, code);
        if (provenance & provenanceSaisie && !code.isEmpty() && !typed)
            provenance |= provenanceSaisie << (rank + 1);
    }
    record.ACH_Provenance = provenance;
    if (record.ACH_Activite == reason.activite)
        record.ACH_Activite = 0;
    return true;
}

// From the first of the days to the last.
bool withdraw(FileOwner& owner, const QString& matricule, const Reason& reason, DayNumber last)
{
    const File<F_HST_CHANGEMENT> motifs(
        HST_PrepareCle(owner, TypeHistorique::Changement, matricule, reason.date));
    if (!motifs)
        return false;
    std::vector<RecordNumber> numbers;
    for (Status status = SCHERCHER(motifs, 1);
         hasRecord(status) && motifs->SA_Matricule == matricule && motifs->ACH_Date <= last;
         status = SAVANCER(motifs, 1))
        numbers.push_back(motifs.recordNumber());
    return std::ranges::all_of(numbers, [&](RecordNumber number) {
        if (!found(readRecord(motifs, number)))
            return false;
        if (!takeOutReason(motifs, reason))
            return true;
        return written(reasonAt(motifs, 0).isEmpty() ? SDETRUIRE(motifs) : SMODIFIER(motifs));
    });
}

// The change of situation of a day goes with it when that day is corrected.
bool moveSituation(FileOwner& owner, const QString& matricule, const JourCorrige& day)
{
    const File<F_HST_CHANGEMENT> motifs(
        HST_PrepareCle(owner, TypeHistorique::Changement, matricule, day.de));
    if (!motifs || !found(SCHERCHER(motifs, 1)) || motifs->ACH_Provenance & provenanceSaisie ||
        !HST_CodeChangementPresent(motifChangementDeSituation, motifs))
        return true;
    const Reason reason{motifChangementDeSituation, day.de, 0, MotifChangement::Situation};
    return withdraw(owner, matricule, reason, day.de) &&
           HST_AjouteCodeChangement(owner, matricule, day.vers, reason.code, reason.activite,
                                    reason.nature);
}

// An edit beside those made before it, since his last closing.
struct EditReasons {
    std::vector<Reason> added;
    std::vector<Reason> withdrawn; // an entry or a departure on its day, the others from theirs on
};

EditReasons reasonsOf(FileOwner& owner, const ChangementSituation& changement)
{
    const F_RENSSAL& ancienne = changement.ancienne;
    const F_RENSSAL& nouvelle = changement.nouvelle;
    const ReasonFinder edit(owner, changement);
    if (!edit.entryChanged() && !edit.departureChanged() && !edit.situation())
        return {};
    using namespace TypeHistorique;
    EnsembleHistoriques ofSituation;
    for (const int type : {int(Etablissement), int(Affectation), int(Contrat), int(Salaire),
                           int(InfosSociete), int(DADSU), int(BTP)})
        ofSituation.set(type);
    const DayNumber debut = HST_DebutDesCorrections(ancienne, nouvelle);
    F_RENSSAL avant = ancienne;
    ValeursSalaire salaire = changement.ancienSalaire;
    if (changement.avecPasse)
        HST_RestaureALaDate(owner, avant, DayNumber(debut - 1), ofSituation, &salaire);

    const ChangementSituation sinceClosing{avant,   nouvelle,           changement.date,
                                           salaire, changement.salaire, changement.avecPasse};
    const std::optional<Reason> now = ReasonFinder(owner, sinceClosing).situation();
    const std::optional<Reason> before =
        ReasonFinder(owner, {avant, ancienne, debut, salaire, changement.ancienSalaire,
                             changement.avecPasse})
            .situation();

    EditReasons result;
    const bool returns = HST_EstAutreSejour(ancienne, nouvelle) && edit.entryChanged();
    const auto takeBack = [&](bool changed, const std::optional<Reason>& reason) {
        if (changed && !returns && reason && reason->date != 0)
            result.withdrawn.push_back(*reason);
    };
    takeBack(edit.entryChanged(), edit.entryOf(ancienne));
    takeBack(edit.departureChanged(), edit.departureOf(ancienne));
    if (before && (!now || now->code != before->code))
        result.withdrawn.push_back(*before);

    for (const Reason& reason : edit.reasons()) {
        const bool declaredAlready =
            before && before->code == reason.code && !changement.dateSaisie;
        const bool back = reason.nature == MotifChangement::Situation && (!now || declaredAlready);
        const bool sameStay = reason.nature == MotifChangement::Entree && changement.avecPasse &&
                              avant.FP_Societe_.DateDEmbauche == nouvelle.FP_Societe_.DateDEmbauche;
        if (!back && !sameStay)
            result.added.push_back(reason);
    }
    return result;
}

} // namespace

MotifChangement HST_CodeChangementEmploye(FileOwner& owner, const ChangementSituation& changement)
{
    const auto& choisi = changement.nouvelle.FP_AutresDADSU_.MotifChangSit;
    if (choisi != changement.ancienne.FP_AutresDADSU_.MotifChangSit)
        return {choisi};
    MotifChangement motif;
    for (const Reason& reason : reasonsOf(owner, changement).added) {
        if (!(motif.natures & MotifChangement::Entree))
            motif.code = reason.code;
        motif.natures |= reason.nature;
    }
    return motif;
}

bool HST_EnregistreMotifs(FileOwner& owner, const ChangementSituation& changement, bool declare)
{
    const EditReasons reasons = reasonsOf(owner, changement);
    const QString matricule = changement.nouvelle.SA_Matricule;
    const bool autreSalaire = changement.ancienSalaire != changement.salaire;
    Transaction transaction;
    for (const Reason& reason : reasons.withdrawn) {
        const DayNumber last =
            reason.nature == MotifChangement::Situation ? DateSansFin : reason.date;
        if (!withdraw(owner, matricule, reason, last))
            return false;
    }
    for (const int type : {int(TypeHistorique::Etablissement), int(TypeHistorique::Contrat),
                           int(TypeHistorique::Affectation)}) {
        const auto day =
            HST_JourCorrige(type, changement.ancienne, changement.nouvelle, autreSalaire);
        if (day && !moveSituation(owner, matricule, *day))
            return false;
    }
    const bool recorded = std::ranges::all_of(reasons.added, [&](const Reason& reason) {
        return (!declare && reason.nature == MotifChangement::Situation) ||
               HST_AjouteCodeChangement(owner, matricule, reason.date, reason.code, reason.activite,
                                        reason.nature);
    });
    return recorded && transaction.commit();
}

bool HST_AjouteCodeChangement(FileOwner& owner, const QString& matricule, DayNumber date,
                              const QString& code, int activite, int natures)
{
    const auto prepareKey = [&] {
        return File<F_HST_CHANGEMENT>(
            HST_PrepareCle(owner, TypeHistorique::Changement, matricule, date));
    };
    const File<F_HST_CHANGEMENT> motifs = prepareKey();
    if (!motifs)
        return false;

    const bool exists = findRecordOfDay(motifs, !(natures & MotifChangement::Sortie));
    if (!exists)
        prepareKey();
    int rank = 0;
    while (rank < reasonsOfADay && !reasonAt(motifs, rank).isEmpty())
        ++rank;
    if (HST_CodeChangementPresent(code, motifs) || rank == reasonsOfADay)
        return true;
    setReasonAt(motifs, rank, code);
    if (motifs->ACH_Provenance & provenanceSaisie)
        motifs->ACH_Provenance |= provenanceSaisie << (rank + 1);
    // A change of situation on the day that he enters or leaves leaves it that.
    if (activite != 0)
        motifs->ACH_Activite = activite;
    return written(exists ? SMODIFIER(motifs) : SCREER(motifs));
}

bool HST_CodeChangementPresent(const QString& code, const F_HST_CHANGEMENT& record)
{
    return record.ACH_CodeMotifDADSU == code || record.ACH_CodeMotifDADSU2 == code ||
           record.ACH_CodeMotifDADSU3 == code || record.ACH_CodeMotifDADSU4 == code;
}

} // namespace ravo

// Works out and records the reasons of a change of situation.
#include "core/datamodel/histories/change_reasons.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_tables.h"

#include <algorithm>
#include <vector>

namespace ravo {
namespace {

// Reasons of the declaration's norm.
constexpr auto motifEmbauche = "001";
constexpr auto motifEntreeParTransfert = "020";
constexpr auto motifSommesApresDepart = "096";
constexpr auto motifFinDePortabilite = "144";
constexpr auto motifChangementDeSituation = "902";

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
    // for an employee who is left out of the declaration.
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
        add(departure(excluded));
        if (stillOpen() && (situationChanged() || classificationChanged()))
            add(Reason{motifChangementDeSituation, changement_.date, 0,
                       MotifChangement::Situation});
        if (stillOpen())
            add(complementaryPay());
        return result;
    }

private:
    int activite() const { return nouvelle_.FP_InfosDADSUBTP_.Activite; }

    bool isExcluded() const
    {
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
        constexpr int activiteEntree = 2;
        const DayNumber embauche = nouvelle_.FP_Societe_.DateDEmbauche;
        if (embauche == ancienne_.FP_Societe_.DateDEmbauche)
            return std::nullopt;
        return unlessEmpty({reasonOfCode(TypeTable::TypeEntree, nouvelle_.FP_Etab_.TypeDEntree),
                            embauche, activiteEntree, MotifChangement::Entree});
    }

    std::optional<Reason> chosenReason() const
    {
        const auto& motif = nouvelle_.FP_AutresDADSU_.MotifChangSit;
        if (motif == ancienne_.FP_AutresDADSU_.MotifChangSit &&
            activite() == ancienne_.FP_InfosDADSUBTP_.Activite)
            return std::nullopt;
        return unlessEmpty({motif, changement_.date, activite(), MotifChangement::Situation});
    }

    std::optional<Reason> departure(bool excluded) const
    {
        const TPresenceSociete& avant = ancienne_.FP_Societe_;
        const TPresenceSociete& apres = nouvelle_.FP_Societe_;
        if (avant.DateDepart == apres.DateDepart && avant.MotifDepart == apres.MotifDepart)
            return std::nullopt;
        return unlessEmpty({reasonOfCode(TypeTable::MotifDepart, apres.MotifDepart),
                            apres.DateDepart, excluded ? 1 : activite(), MotifChangement::Sortie});
    }

    bool situationChanged() const
    {
        const auto situation = [](const F_RENSSAL& fiche) {
            const auto& infos = fiche.FP_InfosDADSU_;
            return std::tie(fiche.FP_Etab_.Code, infos.CaractActivite, infos.StatutProf,
                            infos.StatutCategoriel, fiche.FP_DadsCRC_.DureeNombre);
        };
        return situation(ancienne_) != situation(nouvelle_) || contractChanged() ||
               schemeChanged() || (parametresPaie().PP_DossierBTP && baseHoursChanged());
    }

    bool contractChanged() const
    {
        const auto& nature = nouvelle_.FP_Contrat_.Nature;
        return nature != ancienne_.FP_Contrat_.Nature &&
               !reasonOfCode(TypeTable::NatureContrat, nature).isEmpty();
    }

    // An employee is under one basic scheme, or has one for each risk.
    bool schemeChanged() const
    {
        const auto risks = [](const F_RENSSAL& fiche) {
            const auto& autres = fiche.FP_AutresDADSU_;
            return std::tie(autres.CodeRisqueMalad, autres.CodeRisqueAT, autres.CodeRisqueVPat,
                            autres.CodeRisqueVSal);
        };
        const Byte oneScheme = ancienne_.FP_AutresDADSU_.EnRegBaseOblig;
        if (oneScheme != nouvelle_.FP_AutresDADSU_.EnRegBaseOblig)
            return true;
        return oneScheme ? ancienne_.FP_InfosDADSU_.RegimeBaseOblig !=
                               nouvelle_.FP_InfosDADSU_.RegimeBaseOblig
                         : risks(ancienne_) != risks(nouvelle_);
    }

    bool baseHoursChanged() const
    {
        const Class_CumulSalarie* cumuls = changement_.cumuls;
        const F_CUMSAL* horaire =
            cumuls ? cumuls->LireLigne<F_CUMSAL>(CumulSalaire::HoraireBase) : nullptr;
        if (!horaire)
            return false;
        Operand ancien = changement_.ancienHoraire;
        ancien.flags = horaire->VB_.ElementCum.flags;
        return ancien != horaire->VB_.ElementCum;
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
        return parametresPaie().PP_DossierBTP ? batiment(ancienne_) != batiment(nouvelle_)
                                              : general(ancienne_) != general(nouvelle_);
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

// False when the four are taken.
bool putInFreeReason(F_HST_CHANGEMENT& record, const QString& code)
{
    const auto take = [&code](auto& reason) {
        const bool free = reason.isEmpty();
        if (free)
            reason = code;
        return free;
    };
    return take(record.ACH_CodeMotifDADSU) || take(record.ACH_CodeMotifDADSU2) ||
           take(record.ACH_CodeMotifDADSU3) || take(record.ACH_CodeMotifDADSU4);
}

} // namespace

std::optional<MotifChangement> HST_DetermineCodesChangement(FileOwner& owner,
                                                            const ChangementSituation& changement,
                                                            bool simulation)
{
    const std::vector<Reason> reasons = ReasonFinder(owner, changement).reasons();
    MotifChangement motif;
    for (const Reason& reason : reasons) {
        if (!(motif.natures & MotifChangement::Entree))
            motif.code = reason.code;
        motif.natures |= reason.nature;
    }
    if (simulation)
        return motif;

    Transaction transaction;
    const bool recorded = std::ranges::all_of(reasons, [&](const Reason& reason) {
        return HST_AjouteCodeChangement(owner, changement.nouvelle.SA_Matricule, reason.date,
                                        reason.code, reason.activite, reason.nature);
    });
    return recorded && transaction.commit() ? std::optional(motif) : std::nullopt;
}

MotifChangement HST_CodeChangementEmploye(FileOwner& owner, const ChangementSituation& changement)
{
    const auto& choisi = changement.nouvelle.FP_AutresDADSU_.MotifChangSit;
    if (choisi != changement.ancienne.FP_AutresDADSU_.MotifChangSit)
        return {choisi};
    return *HST_DetermineCodesChangement(owner, changement, true);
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
    if (HST_CodeChangementPresent(code, motifs) || !putInFreeReason(motifs, code))
        return true;
    motifs->ACH_Provenance = 0;
    motifs->ACH_Activite = activite;
    return written(exists ? SMODIFIER(motifs) : SCREER(motifs));
}

bool HST_CodeChangementPresent(const QString& code, const F_HST_CHANGEMENT& record)
{
    return record.ACH_CodeMotifDADSU == code || record.ACH_CodeMotifDADSU2 == code ||
           record.ACH_CodeMotifDADSU3 == code || record.ACH_CodeMotifDADSU4 == code;
}

bool HST_EnregistreChangements(FileOwner& owner, const F_RENSSAL& ancienne,
                               DescriptionChangement description, const ChangementSituation* motifs)
{
    description.creation = true;
    Transaction transaction;
    if (motifs && !HST_DetermineCodesChangement(owner, *motifs, false))
        return false;
    return HST_EcritHistoriques(owner, ancienne, description) && transaction.commit();
}

} // namespace ravo

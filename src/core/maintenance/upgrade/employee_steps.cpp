// Employees, their certificates, their provident contracts and their histories.
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_HST_ACCIDENTTRAVAIL.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_HST_ARRET.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_COMMENT.h"
#include "core/datamodel/records/F_HST_CONGE.h"
#include "core/datamodel/records/F_HST_CONTRAT.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_ETABLISSEMENT.h"
#include "core/datamodel/records/F_HST_FAMILLE.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_HST_MEDECINE.h"
#include "core/datamodel/records/F_HST_NATIONALITE.h"
#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_HST_SECU.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/upgrade/layout_moves.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/runtime/dates.h"

namespace ravo::upgrade {
namespace {

constexpr int historiqueDADSU = 14;

// The personnel record of an employee's code. The last one is kept: histories come in that order.
class Personnel {
public:
    const F_RENSSAL* find(const ShortString<10>& matricule)
    {
        if (lu_ && matricule == matricule_)
            return present_ ? &*fiches_ : nullptr;
        lu_ = true;
        matricule_ = matricule;
        PrepareCleSalarie(salaries_, matricule);
        present_ = found(SCHERCHER(salaries_, 1));
        if (present_) {
            PrepareCleFichePersonnel(fiches_, salaries_->SA_No_Salarie);
            present_ = found(SCHERCHER(fiches_, 1));
        }
        return present_ ? &*fiches_ : nullptr;
    }

private:
    File<F_SAL> salaries_ = openFile<F_SAL>();
    File<F_RENSSAL> fiches_ = openFile<F_RENSSAL>();
    ShortString<10> matricule_;
    bool lu_ = false;
    bool present_ = false;
};

// A history keeps what was true until its date, and now also says since when.
template <typename R>
bool putDebuts(Day R::*date, Day R::*debut)
{
    Personnel personnel;
    std::optional<ShortString<10>> matricule;
    std::optional<DayNumber> depuis;
    return each<R>(
        [&](R& historique) {
            if (matricule != historique.SA_Matricule) {
                matricule = historique.SA_Matricule;
                const F_RENSSAL* fiche = personnel.find(historique.SA_Matricule);
                depuis =
                    fiche ? std::optional(fiche->FP_Societe_.DateDEmbauche.get()) : std::nullopt;
            }
            if (depuis)
                historique.*debut = std::exchange(*depuis, (historique.*date).get());
        },
        1);
}

void infosDADSUSalarie(F_RENSSAL& fiche)
{
    auto& infos = fiche.FP_InfosDADSU_;
    const auto& das = fiche.FP_DAS_;
    if (das.RegimeSecu <= 2)
        infos.RegimeBaseOblig =
            codeDeTableComplet(TypeTable::RegimeBase, das.RegimeSecu == 2 ? "100" : "200");
    if (das.CategProfessionnelle <= 3) {
        static const char* const statuts[] = {"12", "13", "02", "02"};
        infos.StatutProf =
            codeDeTableComplet(TypeTable::StatutProfessionnel, statuts[das.CategProfessionnelle]);
    }
    const bool cadre = das.CategProfessionnelle == 2 || das.CategProfessionnelle == 3;
    infos.StatutCategoriel = cadre ? 3 : 0;
    static const Byte activites[] = {0, 3, 1, 4, 8};
    infos.CaractActivite = das.Cipdz < std::size(activites) ? activites[das.Cipdz] : 0;
    const int type = fiche.FP_Salaire_.Type;
    infos.UniteTempsTrav = infos.UniteTempsArret = type == 0 || type == 3 || type == 4 ? 2 : 0;
}

// The coding of 1.97, for the personnel record and for its history.
template <typename Regime>
void ajusteSituation(Byte& activite, Regime& regime, Byte& auRegime, Byte& emploisMultiples)
{
    if (activite == 8)
        activite = 25;
    if (regime == "120" || regime == "121") {
        regime.clear();
        auRegime = 0;
    }
    if (emploisMultiples < 2)
        emploisMultiples = 1 - emploisMultiples;
}

Byte categorielConvention(int statut)
{
    return statut <= 1 ? 0 : statut == 4 ? 2 : 1;
}

// How the work is done, and how much, from what the declaration called the activity.
void modalitesDuTravail(int activite, Byte& exercice, Byte& modalite)
{
    constexpr Byte sansObjet = 25;
    static const std::map<int, std::pair<Byte, Byte>> modalites{
        {0, {0, sansObjet}}, {1, {1, sansObjet}},
        {3, {0, 0}},         {4, {1, 1}},
        {5, {0, 2}},         {6, {0, 3}},
        {7, {0, 4}},         {8, {2, sansObjet}},
        {9, {0, sansObjet}}, {25, {sansObjet, sansObjet}}};
    if (const auto connue = modalites.find(activite); connue != modalites.end())
        std::tie(exercice, modalite) = connue->second;
}

// The professional status at the time of a change, as a number; 0 when it is none.
int statutAu(Personnel& personnel, const F_HST_CHANGEMENT& changement)
{
    const auto historiques = openFile<F_HST_DADSU>();
    historiques->SA_Matricule = changement.SA_Matricule;
    historiques->ZR_ADU_Entite = historiqueDADSU;
    const DayNumber veille = addDays(changement.ACH_Date, -1);
    for (const F_HST_DADSU& historique : recordsOf(historiques, 1, &F_HST_DADSU::SA_Matricule)) {
        if (!isBefore(historique.ADU_Date, veille))
            return historique.ADU_StatutProfessionnel.text().trimmed().toInt();
    }
    const F_RENSSAL* fiche = personnel.find(changement.SA_Matricule);
    return fiche ? fiche->FP_InfosDADSU_.StatutProf.text().trimmed().toInt() : 0;
}

int nombreOuZero(const QString& code)
{
    return std::ranges::all_of(code, [](QChar c) { return c.isDigit(); }) ? code.toInt() : 0;
}

void emptyFollowingMotifs(F_HST_CHANGEMENT& changement)
{
    changement.ACH_CodeMotifDADSU2.clear();
    changement.ACH_CodeMotifDADSU3.clear();
    changement.ACH_CodeMotifDADSU4.clear();
}

// The three files of provident contracts have the same fields under three prefixes.
template <typename Reference, typename Unite, typename Base>
void categoriePrevoyance(Reference& reference, BitSet<36>& ancienne, Unite& unite, Base& base,
                         Byte& nature, bool complete)
{
    ShortString<35> texte;
    static_assert(sizeof texte == sizeof ancienne);
    std::memcpy(&texte, ancienne.bytes, sizeof texte);
    moveValue(reference, texte);
    ancienne = {};
    unite.clear();
    base.clear();
    if (nature < 4)
        base = QString("0%1").arg(nature + 1).leftJustified(complete ? 10 : 2);
    nature = 0;
}

template <typename Libelle>
void libellePopulation(Libelle& libelle, int population)
{
    static const char* const libelles[] = {"Inutilisée",
                                           "Conjoint",
                                           "Famille",
                                           "Couple sans enfant",
                                           "Couple avec enfants",
                                           "Salarié marié + 1 enfant",
                                           "Salarié marié + 2 enfants",
                                           "Autre situation",
                                           "Isolé sans enfant",
                                           "Isolé avec enfant(s)",
                                           "Inconnue",
                                           "Non applicable"};
    if (population < int(std::size(libelles)))
        libelle = libelles[population];
}

} // namespace

bool VER_X_PostesEtInfosDADSU()
{
    return each<F_SAL>([](F_SAL& salarie) { salarie.PCC_poste.clear(); }) &&
           each<F_RENSSAL>([](F_RENSSAL& fiche) {
               fiche.PCC_Poste.clear();
               fiche.FP_InfosDADSU_.DateEntreeProf = fiche.FP_Societe_.DateDEmbauche;
               fiche.FP_InfosDADSU_.AncienneteProf = fiche.FP_Conges_.AncienneteSociete;
               infosDADSUSalarie(fiche);
           });
}

bool VER_X_DatesDebutHistoriques()
{
    return putDebuts(&F_HST_ADRESSE::AA_Date, &F_HST_ADRESSE::AA_DateDeDebut) &&
           putDebuts(&F_HST_NATIONALITE::AN_Date, &F_HST_NATIONALITE::AN_DateDeDebut) &&
           putDebuts(&F_HST_SECU::AS_Date, &F_HST_SECU::AS_DateDeDebut) &&
           putDebuts(&F_HST_FAMILLE::AF_Date, &F_HST_FAMILLE::AF_DateDeDebut) &&
           putDebuts(&F_HST_ETABLISSEMENT::AE_Date, &F_HST_ETABLISSEMENT::AE_DateDeDebut) &&
           putDebuts(&F_HST_AFFECTATION::AO_Date, &F_HST_AFFECTATION::AO_DateDeDebut) &&
           putDebuts(&F_HST_CONTRAT::AC_Date, &F_HST_CONTRAT::AC_DateDeDebut) &&
           putDebuts(&F_HST_SALAIRE::AR_Date, &F_HST_SALAIRE::AR_DateDeDebut) &&
           putDebuts(&F_HST_CONGE::AV_Date, &F_HST_CONGE::AV_DateDeDebut) &&
           putDebuts(&F_HST_MEDECINE::AM_Date, &F_HST_MEDECINE::AM_DateDeDebut) &&
           putDebuts(&F_HST_ACCIDENTTRAVAIL::AT_Date, &F_HST_ACCIDENTTRAVAIL::AT_DateDeDebut) &&
           putDebuts(&F_HST_INFOSSOCIETE::AI_Date, &F_HST_INFOSSOCIETE::AI_DateDeDebut) &&
           putDebuts(&F_HST_ARRET::AP_Date, &F_HST_ARRET::AP_DateDeDebut) &&
           putDebuts(&F_HST_PREVOYANCE::ACP_Date, &F_HST_PREVOYANCE::ACP_DateDebut) &&
           putDebuts(&F_HST_DADSU::ADU_Date, &F_HST_DADSU::ADU_DateDebut) &&
           putDebuts(&F_HST_POSTE::APO_Date, &F_HST_POSTE::APO_DateDebut) &&
           putDebuts(&F_HST_COMMENT::AD_Date, &F_HST_COMMENT::AD_DateDeDebut);
}

bool VER_X_DevisesSaliv()
{
    const ShortString<3> devise = premier<F_PAI>().PP_MonnaieTenuePaie.Code;
    return each<F_SALIV_A>([&](F_SALIV_A& attestation) {
        attestation.FA_.TabPeriodesDevise.fill(devise);
        attestation.FA_.PrimesInfosDevise.fill(devise);
    });
}

bool VER_X_InfosSalivA()
{
    return each<F_SALIV_A>([](F_SALIV_A& attestation) {
        auto& fiche = attestation.FA_;
        if (!fiche.AncienMatriculeMSA.isEmpty())
            fiche.MatriculeMSA = fiche.AncienMatriculeMSA;
        fiche.NoAffiliaCaisseSSSpeciale.clear();
        fiche.CongeDeReclassement = 0;
        fiche.EntretienPrealable = 0;
        fiche.DateReunionInstances = 0;
        fiche.LienDeParente = !fiche.LienParente.isEmpty();
        for (const int statut : {0, 5, 7, 9, 10, 14, 15})
            fiche.StatutInteresse.set(statut, false);
    });
}

bool VER_X_IdentifiantsEpargne()
{
    return each<F_RENSSAL>([](F_RENSSAL& fiche) {
        if (fiche.FP_IdentifiantEpargne.isEmpty())
            fiche.FP_IdentifiantEpargne = fiche.FP_Secu_.Numero;
        if (fiche.FP_CleIdentifiantEpargne.isEmpty())
            fiche.FP_CleIdentifiantEpargne =
                fiche.FP_Secu_.Cle.text().trimmed().rightJustified(2, u'0');
    });
}

bool VER_X_DIFSalaries()
{
    const auto entretiens = openFile<F_ENTREVAL>();
    return each<F_RENSSAL>([&](F_RENSSAL& fiche) {
        fiche.FP_DIF_ = {};
        PrepareCleEntretien(entretiens, fiche.SA_Matricule, 0);
        for (const F_ENTREVAL& entretien : recordsOf(entretiens, 1, &F_ENTREVAL::SA_Matricule))
            fiche.FP_DIF_.DIFDernierEntProf = entretien.ECC_DateEntretien;
    });
}

bool VER_X_ContratsPrevoyance()
{
    constexpr Byte ancienneInconnue = 8;
    constexpr Byte inconnue = 10;
    const auto contrats = openFile<F_PREVOYANCE>();
    const auto adhesions = openFile<F_PREVOYANCESALARIE>();
    return each<F_PREVOYANCE>([](F_PREVOYANCE& contrat) {
               if (contrat.CP_Population == ancienneInconnue)
                   contrat.CP_Population = inconnue;
           }) &&
           each<F_RENSSAL>([&](F_RENSSAL& fiche) {
               auto& propre = fiche.FP_Prevoyance_;
               if (propre.Code.isEmpty())
                   return true;
               PrepareClePrevoyance(contrats, propre.Code);
               if (!found(SCHERCHER(contrats, 1))) {
                   journalMiseAJour().note(QString("Salarié %1 : contrat de prévoyance %2 inconnu")
                                               .arg(fiche.SA_Matricule.text(), propre.Code.text()));
                   return true;
               }
               F_PREVOYANCESALARIE adhesion;
               adhesion.SA_Matricule = fiche.SA_Matricule;
               adhesion.CP_Code = contrats->CP_Code;
               adhesion.PS_DebutContrat = contrats->CP_DebutContrat;
               adhesion.PS_FinContrat = contrats->CP_FinContrat;
               adhesion.PS_Reference = contrats->CP_Reference;
               adhesion.ZR_PS_Filler = contrats->ZR_CP_Filler; // the reference, until 2.04
               adhesion.PS_Caisse = contrats->CP_Caisse;
               adhesion.PS_NatureDuContrat = contrats->CP_NatureDuContrat;
               adhesion.PS_Population = contrats->CP_Population;
               if (propre.ContratIndiv) {
                   adhesion.PS_DebutContrat = propre.DebutContrat;
                   adhesion.PS_FinContrat = propre.FinContrat;
                   adhesion.PS_Reference = propre.Reference;
                   adhesion.ZR_PS_Filler = {};
                   adhesion.PS_Caisse = propre.Caisse;
                   adhesion.PS_NatureDuContrat = propre.NatureDuContrat;
                   adhesion.PS_Population =
                       propre.Population == ancienneInconnue ? inconnue : Byte(propre.Population);
                   adhesion.PS_ContratIndiv = propre.ContratIndiv;
               }
               propre = {};
               return create(adhesions, adhesion);
           });
}

bool VER_X_AutresInfosDADSU()
{
    return each<F_RENSSAL>([](F_RENSSAL& fiche) {
               auto& autres = fiche.FP_AutresDADSU_;
               auto& infos = fiche.FP_InfosDADSU_;
               autres.EnRegBaseOblig = 1;
               autres.CodeRisqueMalad = autres.CodeRisqueAT = autres.CodeRisqueVPat =
                   autres.CodeRisqueVSal = "200";
               if (infos.RegimeBaseOblig.text().trimmed() == "100")
                   infos.RegimeBaseOblig.clear();
               if (infos.Filler6 != 0)
                   autres.MotifChangSit = codeMotifSituation(infos.Filler6);
               autres.CodeEmpMult = 1;
               if (infos.StatutCategoriel == 2)
                   infos.StatutCategoriel = 3;
           }) &&
           each<F_HST_DADSU>(
               [](F_HST_DADSU& historique) { historique.ADU_CodeEmploisMultiples = 1; });
}

bool VER_X_MotifsChangement()
{
    return each<F_HST_CHANGEMENT>([](F_HST_CHANGEMENT& changement) {
        const QString motif = changement.ACH_CodeMotifDADSU;
        if (QStringList{"028", "062", "072", "084", "115", "116"}.contains(motif))
            return Sort::Supprime;
        if (changement.ACH_Activite == 1)
            changement.ACH_Date = addDays(changement.ACH_Date, -1);
        if (motif == "003")
            changement.ACH_CodeMotifDADSU = "004";
        return Sort::Garde;
    });
}

bool VER_XKQ_PrevoyanceSalarieDADSU()
{
    Personnel personnel;
    return each<F_PREVOYANCESALARIE>([&](F_PREVOYANCESALARIE& adhesion) {
        adhesion.PS_AdherentALaDADSU = 1;
        if (const F_RENSSAL* fiche = personnel.find(adhesion.SA_Matricule))
            adhesion.PS_NbEnfantCouvert = fiche->FP_Famille_.NbEnfants;
    });
}

// Names were 30 characters long, in an area that is now shared by other fields.
bool VER_XKQ_NomsEtSituationDADSU()
{
    return each<F_SAL>([](F_SAL& salarie) {
               using Nom = ShortString<30>;
               constexpr std::size_t debut = offsetof(F_SAL, SA_EtatPaieComplementaire);
               static_assert(offsetof(F_SAL, SA_Prenom) == debut + sizeof(Nom));
               Byte* zone = reinterpret_cast<Byte*>(&salarie) + debut;
               Nom ancien;
               std::memcpy(&ancien, zone, sizeof ancien);
               moveValue(salarie.SA_Nom, ancien);
               std::memset(zone, 0, sizeof ancien);
           }) &&
           each<F_RENSSAL>([](F_RENSSAL& fiche) {
               ajusteSituation(
                   fiche.FP_InfosDADSU_.CaractActivite, fiche.FP_InfosDADSU_.RegimeBaseOblig,
                   fiche.FP_AutresDADSU_.EnRegBaseOblig, fiche.FP_AutresDADSU_.CodeEmpMult);
           }) &&
           each<F_HST_DADSU>([](F_HST_DADSU& historique) {
               ajusteSituation(historique.ADU_CaracteristiquesActivite,
                               historique.ADU_RegimedeBaseObligatoire,
                               historique.ADU_EnRegBaseOblig, historique.ADU_CodeEmploisMultiples);
           });
}

bool VER_XKQ_NettoieChangements()
{
    Personnel personnel;
    return each<F_HST_CHANGEMENT>([&](F_HST_CHANGEMENT& changement) {
        const QString motif = changement.ACH_CodeMotifDADSU;
        if (motif == "206" || motif == "210")
            return Sort::Supprime;
        if (motif != "230")
            return Sort::Garde;
        const int statut = statutAu(personnel, changement);
        return statut < 30 || statut > 71 ? Sort::Supprime : Sort::Garde;
    });
}

bool VER_XKQ_SituationPersonnel()
{
    return each<F_RENSSAL>([](F_RENSSAL& fiche) {
               Byte& statut = fiche.FP_InfosDADSU_.StatutCategoriel;
               fiche.FP_MoisDePlusDe60HAnneePre = 0;
               fiche.FP_CategorielConvention = categorielConvention(statut);
               if (statut == 4)
                   statut = 3;
               fiche.FP_CodeExtension = 3;
               fiche.FP_Convention = 0;
               fiche.FP_CodeClassification.clear();
               fiche.FP_InfoDateDeNaissance = 0;
               fiche.FP_IdRattachementCaisse = {};
               fiche.FP_Filler_Irca = {};
               for (auto& periode : fiche.FP_ZIRCANTEC_.Per_) {
                   if (periode.PlafondSecu == 2 || periode.PlafondSecu == 5)
                       periode.PlafondSecu = 0;
               }
           }) &&
           each<F_HST_DADSU>([](F_HST_DADSU& historique) {
               Byte& statut = historique.ADU_StatutCategoriel;
               historique.ADU_CategorielConvention = categorielConvention(statut);
               if (statut == 4)
                   statut = 3;
               historique.ADU_CodeExtension = 3;
           });
}

bool VER_XKQ_MotifsChangement()
{
    return each<F_HST_CHANGEMENT>([](F_HST_CHANGEMENT& changement) {
        QStringList motifs{changement.ACH_CodeMotifDADSU, changement.ACH_CodeMotifDADSU2,
                           changement.ACH_CodeMotifDADSU3, changement.ACH_CodeMotifDADSU4};
        motifs.removeIf([](const QString& motif) { return motif == "080" || motif == "232"; });
        if (motifs.join("").isEmpty())
            return Sort::Supprime;
        changement.ACH_CodeMotifDADSU = motifs.value(0);
        changement.ACH_CodeMotifDADSU2 = motifs.value(1);
        changement.ACH_CodeMotifDADSU3 = motifs.value(2);
        changement.ACH_CodeMotifDADSU4 = motifs.value(3);
        return Sort::Garde;
    });
}

bool VER_XKQ_CategoriesPrevoyance()
{
    return each<F_PREVOYANCE>([](F_PREVOYANCE& contrat) {
               categoriePrevoyance(contrat.CP_Reference, contrat.ZR_CP_Filler,
                                   contrat.CP_UniteDeGestion, contrat.CP_Base,
                                   contrat.CP_NatureDuContrat, true);
           }) &&
           each<F_PREVOYANCESALARIE>([](F_PREVOYANCESALARIE& adhesion) {
               categoriePrevoyance(adhesion.PS_Reference, adhesion.ZR_PS_Filler,
                                   adhesion.PS_UniteDeGestion, adhesion.PS_Base,
                                   adhesion.PS_NatureDuContrat, true);
           }) &&
           each<F_HST_PREVOYANCE>([](F_HST_PREVOYANCE& historique) {
               categoriePrevoyance(historique.ACP_Reference, historique.ZR_ACP_Filler,
                                   historique.ACP_UniteDeGestion, historique.ACP_Base,
                                   historique.ACP_NatureDuContrat, false);
           });
}

bool VER_XKQ_MotifsChangement206()
{
    static const std::set<int> supprimes = {16,  28,  64,  72,  80,  116, 126,
                                            206, 210, 218, 224, 226, 228, 232};
    static const std::set<int> sansDetail = {20, 22,  24,  26,  30,  32,  34,  36, 66,
                                             68, 128, 208, 212, 230, 234, 236, 442};
    static const std::set<int> avecDetail = {44, 46, 48, 50,  52,  54,  56,  60,  76,  78, 82,
                                             84, 86, 88, 106, 108, 110, 124, 214, 216, 220};
    return each<F_HST_CHANGEMENT>([](F_HST_CHANGEMENT& changement) {
        if (changement.ACH_CodeMotifDADSU.isEmpty())
            return Sort::Garde;
        const int motif = nombreOuZero(changement.ACH_CodeMotifDADSU);
        if (supprimes.contains(motif))
            return Sort::Supprime;
        emptyFollowingMotifs(changement);
        if (sansDetail.contains(motif) || avecDetail.contains(motif))
            changement.ACH_CodeMotifDADSU = "902";
        if (avecDetail.contains(motif))
            changement.ACH_CodeMotifDADSU2 = QString::number(motif - 1).rightJustified(3, u'0');
        if (motif == 202 || motif == 222)
            changement.ACH_CodeMotifDADSU = "008";
        return Sort::Garde;
    });
}

bool VER_XKQ_LibellesPopulation()
{
    return each<F_PREVOYANCE>([](F_PREVOYANCE& contrat) {
               libellePopulation(contrat.CP_CodePopulation, contrat.CP_Population);
           }) &&
           each<F_PREVOYANCESALARIE>([](F_PREVOYANCESALARIE& adhesion) {
               libellePopulation(adhesion.PS_CodePopulation, adhesion.PS_Population);
           }) &&
           each<F_HST_PREVOYANCE>([](F_HST_PREVOYANCE& historique) {
               libellePopulation(historique.ACP_CodePopulation, historique.ACP_Population);
           });
}

bool VER_XKQ_HierarchieEmploiType()
{
    constexpr int poste = 1;
    const auto postes = openFile<F_POSTE>();
    const auto fiches = openFile<F_RENSSAL>();
    const auto titulaires = openFile<F_RENSSAL>();
    return each<F_SAL>([&](F_SAL& salarie) {
        ShortString<10> superieur, emploi;
        PrepareClePoste(postes, poste, salarie.PCC_poste);
        if (!salarie.PCC_poste.isEmpty() && found(SCHERCHER(postes, 1))) {
            emploi = postes->PCC_EmploiType;
            if (!postes->PCC_CodePere.isEmpty()) {
                PrepareCleFichePersonnelPoste(titulaires, postes->PCC_CodePere);
                if (found(SCHERCHER(titulaires, 4)))
                    superieur = titulaires->SA_Matricule;
            }
        }
        salarie.SA_MatriculeSuperieurHie = superieur;
        PrepareCleFichePersonnel(fiches, salarie.SA_No_Salarie);
        if (!found(SCHERCHER(fiches, 1)))
            return true;
        fiches->FP_MatriculeSuperieurHie = superieur;
        fiches->FP_EmploiType = emploi;
        return modify(fiches);
    });
}

bool VER_XKQ_NaturePrevoyance()
{
    const auto oublie = [](Byte& nature, auto& base, auto& unite) {
        if (nature != 1)
            return;
        nature = 0;
        base.clear();
        unite.clear();
    };
    return each<F_PREVOYANCE>([&](F_PREVOYANCE& contrat) {
               oublie(contrat.CP_NatureDuContrat, contrat.CP_Base, contrat.CP_UniteDeGestion);
           }) &&
           each<F_PREVOYANCESALARIE>([&](F_PREVOYANCESALARIE& adhesion) {
               oublie(adhesion.PS_NatureDuContrat, adhesion.PS_Base, adhesion.PS_UniteDeGestion);
           });
}

bool VER_XKQ_Personnel209()
{
    return each<F_RENSSAL>([](F_RENSSAL& fiche) {
        auto& autres = fiche.FP_AutresDADSU_;
        const auto& infos = fiche.FP_InfosDADSU_;
        fiche.FP_PeriodiciteDePaiement = 5;
        if (autres.EnRegBaseOblig)
            autres.CodeRisqueMalad = autres.CodeRisqueAT = autres.CodeRisqueVPat =
                infos.RegimeBaseOblig;
        modalitesDuTravail(infos.CaractActivite, fiche.FP_ModaliteDExerciceDuTravail,
                           fiche.FP_ModaliteDeLActivite);
        static const Byte remunerations[] = {4, 5, 2, 0, 8, 2, 3, 6, 7, 1, 9};
        if (fiche.FP_ModaliteDeRemuneration < std::size(remunerations))
            fiche.FP_ModaliteDeRemuneration = remunerations[fiche.FP_ModaliteDeRemuneration];
        static const Byte categories[] = {6, 6, 5, 3};
        if (fiche.FP_DUCS_CategorieEffectifs < std::size(categories))
            fiche.FP_CategorielConvention = categories[fiche.FP_DUCS_CategorieEffectifs];
        if (fiche.FP_CodeLienDeParente == 5)
            fiche.FP_CodeLienDeParente = 6;
        if (fiche.FP_Societe_.DateDepart != 0)
            fiche.FP_AEDTransmise = 1;
        Byte& exoneration = fiche.FP_CodeExonerationChomage;
        if (fiche.FP_ExonereDAGFF)
            exoneration = 4;
        if (exoneration == 1 || exoneration == 2)
            exoneration = 3 - exoneration;
        if (autres.CodeRisqueVPat.text().trimmed() != "157")
            fiche.FP_CodeExtension = 4;
    });
}

bool VER_XKQ_HistoSalaire209()
{
    Personnel personnel;
    const auto historiques = openFile<F_HST_DADSU>();
    return each<F_HST_SALAIRE>(
        [&](F_HST_SALAIRE& salaire) {
            salaire.AR_PeriodiciteDePaiement = 5;
            salaire.AR_ModaliteDeRemuneration = 3;
            salaire.AR_ModaliteDExerciceDuTravail = 0;
            salaire.AR_ModaliteDeLActivite = 25;
            int activite = 0;
            if (const F_RENSSAL* fiche = personnel.find(salaire.SA_Matricule)) {
                salaire.AR_ModaliteDeRemuneration = fiche->FP_ModaliteDeRemuneration;
                activite = fiche->FP_InfosDADSU_.CaractActivite;
            }
            *historiques = {};
            historiques->SA_Matricule = salaire.SA_Matricule;
            historiques->ZR_ADU_Entite = historiqueDADSU;
            historiques->ADU_Date = salaire.AR_Date;
            if (hasRecord(SCHERCHER(historiques, 1)) &&
                historiques->SA_Matricule == salaire.SA_Matricule)
                activite = historiques->ADU_CaracteristiquesActivite;
            modalitesDuTravail(activite, salaire.AR_ModaliteDExerciceDuTravail,
                               salaire.AR_ModaliteDeLActivite);
        },
        1);
}

} // namespace ravo::upgrade

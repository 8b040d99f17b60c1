// The table of the history kinds, and what follows from it: copying and comparing their fields.
#include "core/datamodel/histories/history_kinds.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/kept_fields.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HST_ACCIDENTTRAVAIL.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_HST_ARRET.h"
#include "core/datamodel/records/F_HST_BTP.h"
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
#include "core/datamodel/records/F_RENSSAL.h"

#include <algorithm>

namespace ravo {
namespace {

// Does not compile unless the two fields have the same type.
template <typename InHistory, std::same_as<InHistory> InPersonnel>
constexpr std::size_t commonSize = sizeof(InHistory);

#define KEPT(History, field, personnelField)                                                       \
    KeptField                                                                                      \
    {                                                                                              \
        offsetof(History, field), offsetof(F_RENSSAL, personnelField),                             \
            commonSize<decltype(History::field), decltype(F_RENSSAL::personnelField)>              \
    }

constexpr KeptField onlyKept(KeptField field)
{
    field.compared = false;
    return field;
}

constexpr KeptField keptSince(std::size_t known, KeptField field)
{
    field.known = known;
    return field;
}

constexpr KeptField keptAdresse[] = {
    KEPT(F_HST_ADRESSE, AA_Adr, FP_Adr_),
};

constexpr KeptField keptNationalite[] = {
    KEPT(F_HST_NATIONALITE, AN_, FP_),
};

constexpr KeptField keptSecuriteSociale[] = {
    KEPT(F_HST_SECU, AS_Secu_, FP_Secu_),
    KEPT(F_HST_SECU, AS_AlsaceMoselle, FP_AlsaceMoselle),
    KEPT(F_HST_SECU, AS_Secu_NoOrganisme, FP_Secu_NoOrganisme),
};

constexpr KeptField keptFamille[] = {
    KEPT(F_HST_FAMILLE, AF_SituationFamiliale, FP_Famille_.Situation),
    KEPT(F_HST_FAMILLE, AF_Civilite, FP_Identite_.Civilite),
    KEPT(F_HST_FAMILLE, AF_Nom, FP_Identite_.Nom),
    KEPT(F_HST_FAMILLE, AF_NomJeuneFille, FP_Identite_.NomJeuneFille),
    KEPT(F_HST_FAMILLE, AF_Prenom, FP_Identite_.Prenom),
};

constexpr KeptField keptEtablissement[] = {
    KEPT(F_HST_ETABLISSEMENT, AE_Etab_, FP_Etab_),
    KEPT(F_HST_ETABLISSEMENT, AE_PortabiliteCouverture, FP_PortabiliteCouverture),
    KEPT(F_HST_ETABLISSEMENT, AE_EtatPaieComplementaire, FP_EtatPaieComplementaire),
};

constexpr KeptField keptAffectation[] = {
    KEPT(F_HST_AFFECTATION, AO_affectation_, FP_Affectation_),
};

constexpr KeptField keptContrat[] = {
    KEPT(F_HST_CONTRAT, AC_Contrat_, FP_Contrat_),
    KEPT(F_HST_CONTRAT, AC_SituationAdministrative, FP_SituationAdministrative),
};

constexpr KeptField keptSalaire[] = {
    KEPT(F_HST_SALAIRE, AR_Salaire_.Type, FP_Salaire_.Type),
    KEPT(F_HST_SALAIRE, AR_Salaire_.BulletinModele, FP_Salaire_.BulletinModele),
    onlyKept(KEPT(F_HST_SALAIRE, AR_Salaire_.DebutPeriodePaie, FP_Salaire_.DebutPeriodePaie)),
    onlyKept(KEPT(F_HST_SALAIRE, AR_Salaire_.FinPeriodePaie, FP_Salaire_.FinPeriodePaie)),
    KEPT(F_HST_SALAIRE, AR_Salaire_.BaseAnnuel, FP_Salaire_.BaseAnnuel),
    KEPT(F_HST_SALAIRE, AR_Salaire_.NbMois, FP_Salaire_.NbMois),
    KEPT(F_HST_SALAIRE, AR_Salaire_.RegulSystematique, FP_Salaire_.RegulSystematique),
    KEPT(F_HST_SALAIRE, AR_ModaliteDExerciceDuTravail, FP_ModaliteDExerciceDuTravail),
    KEPT(F_HST_SALAIRE, AR_PeriodiciteDePaiement, FP_PeriodiciteDePaiement),
    KEPT(F_HST_SALAIRE, AR_ModaliteDeRemuneration, FP_ModaliteDeRemuneration),
    KEPT(F_HST_SALAIRE, AR_ModaliteDeLActivite, FP_ModaliteDeLActivite),
};

constexpr KeptField keptConges[] = {
    KEPT(F_HST_CONGE, AV_DateDebutConges1, FP_Conges_.DateDebutConges1),
    KEPT(F_HST_CONGE, AV_DateFinConges1, FP_Conges_.DateFinConges1),
};

constexpr KeptField keptMedecine[] = {
    KEPT(F_HST_MEDECINE, AM_Medecine_, FP_Medecine_),
};

constexpr KeptField keptAccidentTravail[] = {
    KEPT(F_HST_ACCIDENTTRAVAIL, AT_AccidentT_, FP_AccidentT_),
};

constexpr KeptField keptInfosSociete[] = {
    KEPT(F_HST_INFOSSOCIETE, AI_Societe_, FP_Societe_),
    KEPT(F_HST_INFOSSOCIETE, AI_DateProfession, FP_InfosDADSU_.DateEntreeProf),
    KEPT(F_HST_INFOSSOCIETE, AI_Convention, FP_Affectation2_Convention.Convention),
};

constexpr KeptField keptArrets[] = {
    KEPT(F_HST_ARRET, AP_Arret_, FP_Arret),
};

constexpr KeptField keptDADSU[] = {
    KEPT(F_HST_DADSU, ADU_StatutProfessionnel, FP_InfosDADSU_.StatutProf),
    KEPT(F_HST_DADSU, ADU_StatutCategoriel, FP_InfosDADSU_.StatutCategoriel),
    KEPT(F_HST_DADSU, ADU_CaracteristiquesActivite, FP_InfosDADSU_.CaractActivite),
    KEPT(F_HST_DADSU, ADU_ElecContratDroit, FP_InfosDADSU_.ElecContratDroit),
    KEPT(F_HST_DADSU, ADU_UniteTempsTravail, FP_InfosDADSU_.UniteTempsTrav),
    KEPT(F_HST_DADSU, ADU_UniteTempsArret, FP_InfosDADSU_.UniteTempsArret),
    KEPT(F_HST_DADSU, ADU_RegimedeBaseObligatoire, FP_InfosDADSU_.RegimeBaseOblig),
    KEPT(F_HST_DADSU, ADU_TravailEtranger, FP_Fiscales_.TravailALetranger),
    KEPT(F_HST_DADSU, ADU_DecalageDePaie, FP_InfosDADSU_.DecalageDePaie),
    KEPT(F_HST_DADSU, ADU_TravailleurFrontalier, FP_Fiscales_.TravailFrontalier),
    KEPT(F_HST_DADSU, ADU_AuPourboire, FP_Fiscales_.AuPourboire),
    KEPT(F_HST_DADSU, ADU_PeriodicitePaiement, FP_InfosDADSU_.PerPaiementConge),
    KEPT(F_HST_DADSU, ADU_CodeBeneficiaireASSEDIC, FP_InfosDADSU_.CodeBenefAssedic),
    KEPT(F_HST_DADSU, ADU_TempsDArret, FP_InfosDADSUBTP_.TempsDArret),
    KEPT(F_HST_DADSU, ADU_NoAffiliationFNC, FP_InfosDADSUBTP_.NoAffilFNC),
    KEPT(F_HST_DADSU, ADU_Modalite, FP_Fiscales_.EnCharge_.Modalite),
    KEPT(F_HST_DADSU, ADU_AutresRemboursements, FP_InfosDADSUBTP_.AutresRembour),
    KEPT(F_HST_DADSU, ADU_CodeUniteDureeTravail, FP_InfosDADSUBTP_.CodeUniteTrav),
    KEPT(F_HST_DADSU, ADU_Taux, FP_Fiscales_.DeductionSupp_.Taux),
    KEPT(F_HST_DADSU, ADU_NbEnfants, FP_Famille_.NbEnfants),
    KEPT(F_HST_DADSU, ADU_EnfantsNonConnu, FP_InfosDADSU_.EnfantsNonConnu),
    KEPT(F_HST_DADSU, ADU_SiretLieuDeTravail, FP_InfosDADSU_.SiretLieuDeTrav),
    KEPT(F_HST_DADSU, ADU_StatutCotisant, FP_InfosDADSUBTP_.StatutCot),
    KEPT(F_HST_DADSU, ADU_Niveau, FP_InfosDADSUBTP_.Niveau),
    KEPT(F_HST_DADSU, ADU_Coefficient, FP_InfosDADSUBTP_.Coefficient),
    KEPT(F_HST_DADSU, ADU_Position, FP_InfosDADSUBTP_.Position),
    KEPT(F_HST_DADSU, ADU_Echelon, FP_InfosDADSUBTP_.Echelon),
    KEPT(F_HST_DADSU, ADU_Categorie, FP_InfosDADSUBTP_.Categorie),
    KEPT(F_HST_DADSU, ADU_CodeMetier, FP_InfosDADSUBTP_.CodeMetier),
    KEPT(F_HST_DADSU, ADU_NbMultiEmployeurs, FP_Salaire_.NbMultiEmployeur),
    KEPT(F_HST_DADSU, ADU_MultiEmployeursNonConnu, FP_InfosDADSU_.MultiEmpNonConnu),
    KEPT(F_HST_DADSU, ADU_EnRegBaseOblig, FP_AutresDADSU_.EnRegBaseOblig),
    KEPT(F_HST_DADSU, ADU_CodeRisqueMaladie, FP_AutresDADSU_.CodeRisqueMalad),
    KEPT(F_HST_DADSU, ADU_CodeRisqueAT, FP_AutresDADSU_.CodeRisqueAT),
    KEPT(F_HST_DADSU, ADU_CodeRisqueVPat, FP_AutresDADSU_.CodeRisqueVPat),
    KEPT(F_HST_DADSU, ADU_CodeRisqueVSal, FP_AutresDADSU_.CodeRisqueVSal),
    KEPT(F_HST_DADSU, ADU_MotifChangementSituation, FP_AutresDADSU_.MotifChangSit),
    KEPT(F_HST_DADSU, ADU_CodeEmploisMultiples, FP_AutresDADSU_.CodeEmpMult),
    KEPT(F_HST_DADSU, ADU_CodeINSEE, FP_DAS_.CodeINSEE),
    KEPT(F_HST_DADSU, ADU_DADSCRCDureeNombre, FP_DadsCRC_.DureeNombre),
    KEPT(F_HST_DADSU, ADU_EtablissementAgglomerant, FP_Fiscales_.EtabAgglomerant),
    KEPT(F_HST_DADSU, ADU_DateChangementSituation, FP_AutresDADSU_DateChangSit),
    KEPT(F_HST_DADSU, ADU_TauxAT, FP_DAS_.Taux_AT),
    KEPT(F_HST_DADSU, ADU_CategorielConvention, FP_CategorielConvention),
    KEPT(F_HST_DADSU, ADU_CodeExtension, FP_CodeExtension),
    KEPT(F_HST_DADSU, ADU_Convention, FP_Convention),
    KEPT(F_HST_DADSU, ADU_CodeClassification, FP_CodeClassification),
    KEPT(F_HST_DADSU, ADU_IdRattachementCaisse, FP_IdRattachementCaisse),
    KEPT(F_HST_DADSU, ADU_ExonereDAGFF, FP_ExonereDAGFF),
    KEPT(F_HST_DADSU, ADU_UniteDeTempsBTP, FP_UniteDeTempsBTP),
    KEPT(F_HST_DADSU, ADU_ComplementsPCS, FP_ComplementsPCS),
    KEPT(F_HST_DADSU, ADU_CodeLienDeParente, FP_CodeLienDeParente),
    keptSince(offsetof(F_HST_DADSU, ADU_AssujettissementConnu),
              KEPT(F_HST_DADSU, ADU_AssujettissementAssedic, FP_AssujettissementAssedic)),
    keptSince(offsetof(F_HST_DADSU, ADU_AssujettissementConnu),
              KEPT(F_HST_DADSU, ADU_CodeAssujettissementAGS, FP_CodeAssujettissementAGS)),
};

constexpr KeptField keptPoste[] = {
    KEPT(F_HST_POSTE, PCC_Poste, PCC_Poste),
    KEPT(F_HST_POSTE, APO_EmploiType, FP_EmploiType),
    KEPT(F_HST_POSTE, APO_MatriculeSuperieurHie, FP_MatriculeSuperieurHie),
};

constexpr KeptField keptBTP[] = {
    KEPT(F_HST_BTP, ABT_TauxActiviteTempsPartiel, FP_InfosBTP_.TauxActiviteTP),
    KEPT(F_HST_BTP, ABT_NaturePeriodeTravail, FP_InfosBTP_.NaturePeriodeTrav),
    KEPT(F_HST_BTP, ABT_CategorieProfessionnelle, FP_InfosBTP_.CategorieProf),
    KEPT(F_HST_BTP, ABT_QualificationProf, FP_InfosBTP_.QualificationProf),
    KEPT(F_HST_BTP, ABT_Etablissement, FP_InfosBTP_.Etablissement),
    KEPT(F_HST_BTP, ABT_DateEmbauche, FP_InfosBTP_.DateEmbauche),
    KEPT(F_HST_BTP, ABT_CodeTypeAffRetComp, FP_CodeTypeAffRetComp),
};

#undef KEPT

struct Kind {
    int type;
    const TableDescription& (*table)();
    std::size_t startDate; // its offset; 0 when there is none
    std::span<const KeptField> fields;
};

using namespace TypeHistorique;

constexpr Kind kinds[] = {
    {Adresse, &F_HST_ADRESSE::table, offsetof(F_HST_ADRESSE, AA_DateDeDebut), keptAdresse},
    {Nationalite, &F_HST_NATIONALITE::table, offsetof(F_HST_NATIONALITE, AN_DateDeDebut),
     keptNationalite},
    {SecuriteSociale, &F_HST_SECU::table, offsetof(F_HST_SECU, AS_DateDeDebut),
     keptSecuriteSociale},
    {Famille, &F_HST_FAMILLE::table, offsetof(F_HST_FAMILLE, AF_DateDeDebut), keptFamille},
    {Etablissement, &F_HST_ETABLISSEMENT::table, offsetof(F_HST_ETABLISSEMENT, AE_DateDeDebut),
     keptEtablissement},
    {Affectation, &F_HST_AFFECTATION::table, offsetof(F_HST_AFFECTATION, AO_DateDeDebut),
     keptAffectation},
    {Contrat, &F_HST_CONTRAT::table, offsetof(F_HST_CONTRAT, AC_DateDeDebut), keptContrat},
    {Salaire, &F_HST_SALAIRE::table, offsetof(F_HST_SALAIRE, AR_DateDeDebut), keptSalaire},
    {Conges, &F_HST_CONGE::table, offsetof(F_HST_CONGE, AV_DateDeDebut), keptConges},
    {Medecine, &F_HST_MEDECINE::table, offsetof(F_HST_MEDECINE, AM_DateDeDebut), keptMedecine},
    {AccidentTravail, &F_HST_ACCIDENTTRAVAIL::table,
     offsetof(F_HST_ACCIDENTTRAVAIL, AT_DateDeDebut), keptAccidentTravail},
    {InfosSociete, &F_HST_INFOSSOCIETE::table, offsetof(F_HST_INFOSSOCIETE, AI_DateDeDebut),
     keptInfosSociete},
    {Arrets, &F_HST_ARRET::table, offsetof(F_HST_ARRET, AP_DateDeDebut), keptArrets},
    {Prevoyance, &F_HST_PREVOYANCE::table, offsetof(F_HST_PREVOYANCE, ACP_DateDebut), {}},
    {DADSU, &F_HST_DADSU::table, offsetof(F_HST_DADSU, ADU_DateDebut), keptDADSU},
    {Poste, &F_HST_POSTE::table, offsetof(F_HST_POSTE, APO_DateDebut), keptPoste},
    {BTP, &F_HST_BTP::table, offsetof(F_HST_BTP, ABT_DateDebut), keptBTP},
    {Commentaire, &F_HST_COMMENT::table, offsetof(F_HST_COMMENT, AD_DateDeDebut), {}},
    {Changement, &F_HST_CHANGEMENT::table, 0, {}},
};

Kind kindOf(int type)
{
    const Kind* kind = std::ranges::find(kinds, type, &Kind::type);
    return kind != std::end(kinds) ? *kind : Kind{type, &F_HST_COMMENT::table, 0, {}};
}

// None when the file is not that of the kind.
std::span<const KeptField> fieldsIn(const RecordFile& historique, int type)
{
    const Kind kind = kindOf(type);
    return historique.buffer().size() == kind.table().bufferSize ? kind.fields
                                                                 : std::span<const KeptField>();
}

const Byte* bytesOf(const F_RENSSAL& fiche)
{
    return reinterpret_cast<const Byte*>(&fiche);
}

bool isSalaryEntered(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls)
{
    constexpr int payeALHeure = 1;
    constexpr int sansSalaireDeBase = 4;
    const auto entered = [&](int numero) {
        const F_CUMSAL* cumul = cumuls.LireLigne<F_CUMSAL>(numero);
        return cumul && cumul->VB_.ElementCum.isEntered();
    };

    if (entered(CumulSalaire::HoraireBase))
        return true;
    if (fiche.FP_Salaire_.Type == payeALHeure)
        return entered(CumulSalaire::SalaireHoraire);
    return fiche.FP_Salaire_.Type != sansSalaireDeBase &&
           (entered(CumulSalaire::SalaireBase) || entered(CumulSalaire::HoraireHebdo));
}

} // namespace

std::span<const KeptField> keptFields(int type)
{
    return kindOf(type).fields;
}

int HST_NumeroFichier(int type)
{
    return kindOf(type).table().number();
}

int historyRequest(int type)
{
    constexpr int firstRequest = 1100;
    constexpr int requestOfReasons = 1355;
    if (type == Changement)
        return requestOfReasons;
    return firstRequest + (type <= BTP ? type : Commentaire);
}

int HST_PositionDateDebut(int type)
{
    const std::size_t offset = kindOf(type).startDate;
    return offset == 0 ? 0 : int(offset - sizeof(TeteHistorique));
}

Day* HST_DonneDateDebut(const RecordFile& historique)
{
    for (const Kind& kind : kinds) {
        if (historique && &kind.table() == &historique.table() && kind.startDate != 0)
            return reinterpret_cast<Day*>(&historique.buffer()[kind.startDate]);
    }
    return nullptr;
}

void HST_CopieChamps(int type, const F_RENSSAL& fiche, const RecordFile& historique)
{
    for (const KeptField& field : fieldsIn(historique, type)) {
        std::memcpy(&historique.buffer()[field.inHistory], bytesOf(fiche) + field.inPersonnel,
                    field.size);
        if (field.known != 0)
            historique.buffer()[field.known] = 1;
    }
}

void HST_CopieChamps(int type, const RecordFile& historique, F_RENSSAL& fiche)
{
    for (const KeptField& field : fieldsIn(historique, type)) {
        if (field.known == 0 || historique.buffer()[field.known] != 0)
            std::memcpy(reinterpret_cast<Byte*>(&fiche) + field.inPersonnel,
                        &historique.buffer()[field.inHistory], field.size);
    }
}

EnsembleHistoriques HST_DetecteChangements(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle,
                                           bool ignoreSecondaires, const Class_CumulSalarie* cumuls)
{
    const auto differs = [&](const KeptField& field) {
        return field.compared &&
               std::memcmp(bytesOf(ancienne) + field.inPersonnel,
                           bytesOf(nouvelle) + field.inPersonnel, field.size) != 0;
    };
    EnsembleHistoriques changes;
    for (const Kind& kind : kinds)
        changes[kind.type] = std::ranges::any_of(kind.fields, differs);

    if (ignoreSecondaires) {
        for (const int type : {Nationalite, SecuriteSociale, Arrets})
            changes.reset(type);
        // His contributions and his declaration depend on this one.
        changes[SecuriteSociale] = ancienne.FP_AlsaceMoselle != nouvelle.FP_AlsaceMoselle;
    }
    if (cumuls && isSalaryEntered(nouvelle, *cumuls))
        changes.set(Salaire);
    changes[Changement] = ancienne.FP_DadsCRC_.DureeNombre != nouvelle.FP_DadsCRC_.DureeNombre;
    if (!parametresPaie().PP_DossierBTP)
        changes.reset(BTP);
    return changes;
}

} // namespace ravo

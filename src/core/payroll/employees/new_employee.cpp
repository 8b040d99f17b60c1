#include "core/payroll/employees/new_employee.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_database.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/owner_files.h"
#include "core/runtime/code_tables.h"
#include "core/session/rights.h"

namespace ravo {
namespace {

constexpr int droitCreation = 11701;
constexpr int droitConfidentialite = 11799;
constexpr int niveauxProposes = 8;
constexpr int tableCivilitesAbregees = 22;
// A reservation is among the latest records unless it was left long ago; typing its code frees it.
constexpr int recordsSearchedForReservations = 50;

QString lastCode()
{
    TBaseF set;
    const File<F_SAL> salaries = set.add<F_SAL>();
    return hasRecord(SDERNIERE(salaries, 1)) ? salaries->SA_Matricule.text() : QString();
}

QString numberAfter(const QString& code)
{
    return QString::number(code.trimmed().toLongLong() + 1);
}

// The lowest level, or the first that the user may choose when he may hire nobody there.
Byte firstAllowedLevel()
{
    if (UFILED_FonctionAutorisee(droitCreation, 0))
        return 0;
    for (Byte niveau = 1; niveau < niveauxProposes; ++niveau) {
        if (UFILED_FonctionAutorisee(droitConfidentialite, niveau) &&
            UFILED_FonctionAutorisee(droitCreation, niveau))
            return niveau;
    }
    return 0;
}

// A full-time employee of the general scheme who is no executive, paid by the month.
void SAL_G_DefautsDADSU(F_RENSSAL& fiche)
{
    fiche.FP_DAS_.Taux_AT = 1;
    fiche.FP_DAS_.CategProfessionnelle = 3;
    fiche.FP_DUCS_CategorieEffectifs = 2;
    fiche.FP_CategorielConvention = 5;
    fiche.FP_CodeExtension = 4;
    fiche.FP_InfosDADSUBTP_.StatutCot = 3;

    auto& risques = fiche.FP_AutresDADSU_;
    risques.EnRegBaseOblig = 1;
    risques.CodeRisqueMalad = risques.CodeRisqueAT = codeRegimeGeneral;
    risques.CodeRisqueVPat = risques.CodeRisqueVSal = codeRegimeGeneral;

    auto& infos = fiche.FP_InfosDADSU_;
    infos.DecalageDePaie = parametresPaie().PP_DebutAnnee == 1 ? 0 : 2;
    infos.RegimeBaseOblig = codeRegimeGeneral;
    infos.StatutProf = "02";
    infos.StatutCategoriel = 3;
    infos.UniteTempsTrav = infos.UniteTempsArret = 2;
}

// The defaults that depend neither on the user nor on an establishment.
void poseValeursUsuelles(F_RENSSAL& fiche)
{
    fiche.FP_Medecine_.Aptitude = 1;
    fiche.FP_Salaire_.RegulSystematique = parametresPaie().PP_Regularisation == 1;
    fiche.FP_ModaliteDeRemuneration = 3;
    fiche.FP_PeriodiciteDHoraire = 2;
    fiche.FP_PeriodiciteDePaiement = 5;
    fiche.FP_ModaliteDeLActivite = 25;
    fiche.FP_Banque._Etablissement_1 = fiche.FP_Banque._Choix_Etab_2 = 1;
    for (TRib& compte : fiche.FP_Banque_.Sal_)
        compte.CodePays = "FRA";
    SAL_G_DefautsDADSU(fiche);
}

} // namespace

bool libereCodeAbandonne(const File<F_SAL>& salaries)
{
    if (!estCodeReserve(*salaries))
        return false;
    const RecordLock lock(salaries);
    if (!lock || !estCodeReserve(*salaries))
        return false;
    F_SAL abandonne = *salaries;
    abandonne.SA_No_Salarie = DonneCompteurNumeroSalarie(abandonne);
    if (abandonne.SA_No_Salarie == 0)
        return written(SDETRUIRE(salaries));
    TBaseF set;
    set.add<F_SAL>();
    set.add<F_RENSSAL>();
    return SupprimeSalarie(set, abandonne);
}

void libereCodesAbandonnes()
{
    TBaseF set;
    const File<F_SAL> salaries = set.add<F_SAL>();
    std::vector<RecordNumber> reservations;
    Status status = SDERNIERE(salaries, 2);
    for (int seen = 0; hasRecord(status) && seen < recordsSearchedForReservations; ++seen) {
        if (estCodeReserve(*salaries))
            reservations.push_back(salaries.recordNumber());
        status = SRECULER(salaries, 2);
    }
    for (const RecordNumber reservation : reservations) {
        if (hasRecord(readRecord(salaries, reservation)))
            libereCodeAbandonne(salaries);
    }
}

QString numeroSuivantSalarie()
{
    return numberAfter(lastCode());
}

std::optional<QString> proposeMatricule()
{
    const QString last = lastCode();
    const qsizetype digits = MASQUE_Lit(masqueMatricule).forme.size();
    const auto server = sqlDatabase(GSOC_ConnexionADO());
    const QString number =
        server ? QString::number(server->GetMatriculeMaxPlusUn(int(digits)).value_or(0))
               : numberAfter(last);
    if (number == "0" || number.size() > digits)
        return std::nullopt;

    QString code = MASQUE_Applique(masqueMatricule, false, number);
    // The server has looked at every code, and the last one is not the highest number.
    if (number != numberAfter(last))
        return code;
    // The last code lends its prefix, such as zeros that the mask does not put.
    for (qsizetype at = 0; code < last && at < std::min(code.size(), last.size()); ++at)
        code[at] = last[at];
    return code > last ? std::optional(code) : std::nullopt;
}

QString conventionParDefaut(FileOwner& owner, const F_ETA* etablissement)
{
    const File<F_COL> conventions = ownerFile<F_COL>(owner);
    if (etablissement) {
        PrepareCleConvention(conventions, etablissement->CO_Convention);
        if (found(SCHERCHER(conventions, 1)))
            return conventions->CO_Code;
    }
    return hasRecord(SPREMIERE(conventions, 1)) ? conventions->CO_Code.text() : QString();
}

void prendCodePCS(F_RENSSAL& fiche, const F_TAB& emploi)
{
    if (!emploi.TA_CodeEmploiInsee.isBlank())
        fiche.FP_DAS_.CodeINSEE = emploi.TA_CodeEmploiInsee;
}

void suitLEtablissement(F_RENSSAL& fiche, const F_ETA& nouveau)
{
    FileOwner apart;
    const File<F_ETA> ancien = apart.files().add<F_ETA>();
    const bool known = ChercheEtablissement(ancien, fiche.FP_Etab_.Code);
    const auto follow = [known](auto& valeur, const auto& avant, const auto& apres) {
        if (!known || valeur == avant)
            valeur = apres;
    };
    follow(fiche.FP_Conges_.MoisCloture, ancien->ET_ClotureConges[0], nouveau.ET_ClotureConges[0]);
    follow(fiche.FP_InfosBTP_.Etablissement, ancien->ET_Code, nouveau.ET_Code);
    follow(fiche.FP_Affectation2_Convention.Convention,
           ShortString<10>(conventionParDefaut(apart, &*ancien)),
           ShortString<10>(conventionParDefaut(apart, &nouveau)));
    if (!fiche.FP_Etab_.LieuDifferent)
        follow(fiche.FP_InfosDADSU_.SiretLieuDeTrav, ShortString<14>(siretDe(*ancien)),
               ShortString<14>(siretDe(nouveau)));
}

QString siretDe(const F_ETA& etablissement)
{
    return etablissement.ET_SIREN.text() + etablissement.ET_NIC.text();
}

void SAL_G_DefautsSalarie(FileOwner& owner, F_RENSSAL& fiche)
{
    fiche = {};
    fiche.FP_Identite_.Confidentialite = firstAllowedLevel();
    fiche.FP_Secu_.Numero = "1";
    poseValeursUsuelles(fiche);

    fiche.FP_Etab_.Code = fiche.FP_InfosBTP_.Etablissement = parametresSociete().ET_Etablissement;
    const File<F_ETA> etablissement = ownerFile<F_ETA>(owner);
    const bool known = ChercheEtablissement(etablissement, fiche.FP_Etab_.Code);
    if (known) {
        fiche.FP_Election_.Section = etablissement->ET_SectionPrincipale;
        fiche.FP_Conges_.MoisCloture = moisClotureNonDefini;
        fiche.FP_InfosDADSU_.SiretLieuDeTrav = siretDe(*etablissement);
    }
    fiche.FP_Affectation2_Convention.Convention =
        conventionParDefaut(owner, known ? &*etablissement : nullptr);
}

void SAL_G_CompleteLibelleCompte(F_RENSSAL& fiche)
{
    auto& banque = fiche.FP_Banque;
    const auto& identite = fiche.FP_Identite_;
    if (identite.Nom.isBlank() || !banque._LibelleCompte_1.isEmpty() ||
        !banque._LibelleCompte_2.isEmpty())
        return;
    const QString nom = (identite.Nom.text() + ' ' + identite.Prenom.text()).simplified();
    const QString complet =
        LibelleCodeTable(tableCivilitesAbregees, identite.Civilite + 1) + ' ' + nom;
    const bool fits = std::size_t(complet.size()) <= banque._LibelleCompte_1.capacity;
    banque._LibelleCompte_1 = fits ? complet : nom;
}

void SAL_G_CopieModele(const F_RENSSAL& modele, F_RENSSAL& fiche)
{
#define COPIE(champ) fiche.champ = modele.champ
    COPIE(FP_AdresseOrganismeETA);
    COPIE(FP_Affectation2_Convention.Convention);
    COPIE(FP_Affectation_.Categorie);
    COPIE(FP_Affectation_.Coefficient);
    COPIE(FP_Affectation_.Departement);
    COPIE(FP_Affectation_.EmploiOccupe);
    COPIE(FP_Affectation_.Indice);
    COPIE(FP_Affectation_.Niveau);
    COPIE(FP_Affectation_.Qualification);
    COPIE(FP_Affectation_.SalaireMinima);
    COPIE(FP_Affectation_.Service);
    COPIE(FP_Affectation_.Unite);
    COPIE(FP_AlsaceMoselle);
    COPIE(FP_AssujettissementAssedic);
    COPIE(FP_AutresDADSU_.CodeEmpMult);
    COPIE(FP_AutresDADSU_.EnRegBaseOblig);
    COPIE(FP_BTPCaisseRetComplementaire);
    COPIE(FP_Banque._Etablissement_1);
    COPIE(FP_CategorielConvention);
    COPIE(FP_ChoixAdresse);
    COPIE(FP_ClauseDeNonConcurrence);
    COPIE(FP_CodeAssujettissementAGS);
    COPIE(FP_CodeCaisseDeCongesPayes);
    COPIE(FP_CodeClassification);
    COPIE(FP_CodeEmploi);
    COPIE(FP_CodeExonerationChomage);
    COPIE(FP_CodeExtension);
    COPIE(FP_CodeFctEntreprise);
    COPIE(FP_CodeRegimeAssuranceChomage);
    COPIE(FP_CodeTypeAffRetComp);
    COPIE(FP_Conges_.MoisCloture);
    COPIE(FP_Contrat_.Nature);
    COPIE(FP_DAS_.CategProfessionnelle);
    COPIE(FP_DAS_.Cipdz);
    COPIE(FP_DAS_.CodeINSEE);
    COPIE(FP_DAS_.RegimeSecu);
    COPIE(FP_DAS_.Taux_AT);
    COPIE(FP_DUCS_CategorieEffectifs);
    COPIE(FP_DadsCRC_.CPNorm);
    COPIE(FP_DadsCRC_.CentrePayeur);
    COPIE(FP_DadsCRC_.CodeDirigeant);
    COPIE(FP_DadsCRC_.CodeEXO);
    COPIE(FP_DadsCRC_.CodePCS);
    COPIE(FP_DadsCRC_.DureeChomagePart);
    COPIE(FP_DadsCRC_.DureeMaladie);
    COPIE(FP_DadsCRC_.DureeNombre);
    COPIE(FP_DadsCRC_.DureeU);
    COPIE(FP_DadsCRC_.LibreService);
    COPIE(FP_DadsCRC_.Maj_Id);
    COPIE(FP_DadsCRC_.Regime);
    COPIE(FP_DadsCRC_.Situation);
    COPIE(FP_Election_.College);
    COPIE(FP_Election_.Section);
    COPIE(FP_Etab_.Code);
    COPIE(FP_Etab_.TypeDEntree);
    COPIE(FP_ExonereDAGFF);
    COPIE(FP_Fiscales_.AuPourboire);
    COPIE(FP_Fiscales_.DeductionSupp_.Opt);
    COPIE(FP_Fiscales_.DeductionSupp_.Taux);
    COPIE(FP_Fiscales_.EnCharge_.FraisProf);
    COPIE(FP_Fiscales_.EnCharge_.Modalite);
    COPIE(FP_Fiscales_.EtabAgglomerant);
    COPIE(FP_Fiscales_.TravailALetranger);
    COPIE(FP_Fiscales_.TravailFrontalier);
    COPIE(FP_GHR_CodePAM);
    COPIE(FP_IdRattachementCaisse);
    COPIE(FP_InfosBTP_.CategorieProf);
    COPIE(FP_InfosBTP_.NaturePeriodeTrav);
    COPIE(FP_InfosBTP_.QualificationProf);
    COPIE(FP_InfosBTP_.TauxActiviteTP);
    COPIE(FP_InfosDADSUBTP_.AutresRembour);
    COPIE(FP_InfosDADSUBTP_.CodeMetier);
    COPIE(FP_InfosDADSUBTP_.CodeUniteTrav);
    COPIE(FP_InfosDADSUBTP_.StatutCot);
    COPIE(FP_InfosDADSU_.CaractActivite);
    COPIE(FP_InfosDADSU_.CodeBenefAssedic);
    COPIE(FP_InfosDADSU_.DecalageDePaie);
    COPIE(FP_InfosDADSU_.DetacheEtranger);
    COPIE(FP_InfosDADSU_.ElecContratDroit);
    COPIE(FP_InfosDADSU_.PerPaiementConge);
    COPIE(FP_InfosDADSU_.RegimeBaseOblig);
    COPIE(FP_InfosDADSU_.SalaireMoyen);
    COPIE(FP_InfosDADSU_.StatutCategoriel);
    COPIE(FP_InfosDADSU_.StatutProf);
    COPIE(FP_InfosDADSU_.UniteTempsArret);
    COPIE(FP_InfosDADSU_.UniteTempsTrav);
    COPIE(FP_ModaliteDeRemuneration);
    COPIE(FP_NoDeCaisseDeCongesPayes);
    COPIE(FP_PGNValidationQualigaz);
    COPIE(FP_PeriodiciteDHoraire);
    COPIE(FP_RemunereALaTache);
    COPIE(FP_Salaire_.BaseAnnuel);
    COPIE(FP_Salaire_.BulletinModele);
    COPIE(FP_Salaire_.ModeDePayement);
    COPIE(FP_Salaire_.NbMois);
    COPIE(FP_Salaire_.RegulSystematique);
    COPIE(FP_Salaire_.Type);
    COPIE(FP_SituationAdministrative);
    COPIE(FP_SynchronisationChantiers);
    COPIE(FP_UniteDeTempsBTP);
#undef COPIE
}

} // namespace ravo

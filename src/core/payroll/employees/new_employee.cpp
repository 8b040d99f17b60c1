#include "core/payroll/employees/new_employee.h"

#include "core/database/company/bases.h"
#include "core/database/record_backend.h"
#include "core/database/sql/sql_database.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/contract_kinds.h"
#include "core/datamodel/tables/given_value.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/pay_state.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/session/rights.h"

#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int droitCreation = 11701;
constexpr int droitModification = 11702;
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
        if (niveauAutorise(niveau, {}))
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
void putValeursUsuelles(F_RENSSAL& fiche)
{
    fiche.FP_Medecine_.Aptitude = apteAuTravail;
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

// What a hire has in common with his model: his job, his pay, and what declarations say of him.
template <typename Fiche>
auto emploiCommun(Fiche& f)
{
    return std::tie(
        f.FP_AdresseOrganismeETA, f.FP_Affectation2_Convention.Convention,
        f.FP_Affectation_.Categorie, f.FP_Affectation_.Coefficient, f.FP_Affectation_.Departement,
        f.FP_Affectation_.EmploiOccupe, f.FP_Affectation_.Indice, f.FP_Affectation_.Niveau,
        f.FP_Affectation_.Qualification, f.FP_Affectation_.SalaireMinima, f.FP_Affectation_.Service,
        f.FP_Affectation_.Unite, f.FP_CategorielConvention, f.FP_ChoixAdresse,
        f.FP_ClauseDeNonConcurrence, f.FP_CodeClassification, f.FP_CodeEmploi, f.FP_CodeExtension,
        f.FP_CodeFctEntreprise, f.FP_Contrat_.Nature, f.FP_Election_.College,
        f.FP_Election_.Section, f.FP_Etab_.Code, f.FP_Etab_.TypeDEntree, f.FP_GHR_CodePAM,
        f.FP_PGNValidationQualigaz, f.FP_SituationAdministrative, f.FP_SynchronisationChantiers);
}

template <typename Fiche>
auto paieCommune(Fiche& f)
{
    return std::tie(
        f.FP_AlsaceMoselle, f.FP_AssujettissementAssedic, f.FP_BTPCaisseRetComplementaire,
        f.FP_Banque._Etablissement_1, f.FP_CodeAssujettissementAGS, f.FP_CodeCaisseDeCongesPayes,
        f.FP_CodeExonerationChomage, f.FP_CodeRegimeAssuranceChomage, f.FP_CodeTypeAffRetComp,
        f.FP_Conges_.MoisCloture, f.FP_ExonereDAGFF, f.FP_Fiscales_.AuPourboire,
        f.FP_Fiscales_.DeductionSupp_.Opt, f.FP_Fiscales_.DeductionSupp_.Taux,
        f.FP_Fiscales_.EnCharge_.FraisProf, f.FP_Fiscales_.EnCharge_.Modalite,
        f.FP_Fiscales_.EtabAgglomerant, f.FP_Fiscales_.TravailALetranger,
        f.FP_Fiscales_.TravailFrontalier, f.FP_IdRattachementCaisse, f.FP_ModaliteDeRemuneration,
        f.FP_NoDeCaisseDeCongesPayes, f.FP_PeriodiciteDHoraire, f.FP_RemunereALaTache,
        f.FP_Salaire_.BaseAnnuel, f.FP_Salaire_.BulletinModele, f.FP_Salaire_.ModeDePayement,
        f.FP_Salaire_.NbMois, f.FP_Salaire_.RegulSystematique, f.FP_Salaire_.Type,
        f.FP_UniteDeTempsBTP);
}

template <typename Fiche>
auto declarationsCommunes(Fiche& f)
{
    return std::tie(f.FP_AutresDADSU_.CodeEmpMult, f.FP_AutresDADSU_.EnRegBaseOblig,
                    f.FP_DAS_.CategProfessionnelle, f.FP_DAS_.Cipdz, f.FP_DAS_.CodeINSEE,
                    f.FP_DAS_.RegimeSecu, f.FP_DAS_.Taux_AT, f.FP_DUCS_CategorieEffectifs,
                    f.FP_DadsCRC_.CPNorm, f.FP_DadsCRC_.CentrePayeur, f.FP_DadsCRC_.CodeDirigeant,
                    f.FP_DadsCRC_.CodeEXO, f.FP_DadsCRC_.CodePCS, f.FP_DadsCRC_.DureeChomagePart,
                    f.FP_DadsCRC_.DureeMaladie, f.FP_DadsCRC_.DureeNombre, f.FP_DadsCRC_.DureeU,
                    f.FP_DadsCRC_.LibreService, f.FP_DadsCRC_.Maj_Id, f.FP_DadsCRC_.Regime,
                    f.FP_DadsCRC_.Situation, f.FP_InfosBTP_.CategorieProf,
                    f.FP_InfosBTP_.NaturePeriodeTrav, f.FP_InfosBTP_.QualificationProf,
                    f.FP_InfosBTP_.TauxActiviteTP, f.FP_InfosDADSUBTP_.AutresRembour,
                    f.FP_InfosDADSUBTP_.CodeMetier, f.FP_InfosDADSUBTP_.CodeUniteTrav,
                    f.FP_InfosDADSUBTP_.StatutCot, f.FP_InfosDADSU_.CaractActivite,
                    f.FP_InfosDADSU_.CodeBenefAssedic, f.FP_InfosDADSU_.DecalageDePaie,
                    f.FP_InfosDADSU_.DetacheEtranger, f.FP_InfosDADSU_.ElecContratDroit,
                    f.FP_InfosDADSU_.PerPaiementConge, f.FP_InfosDADSU_.RegimeBaseOblig,
                    f.FP_InfosDADSU_.SalaireMoyen, f.FP_InfosDADSU_.StatutCategoriel,
                    f.FP_InfosDADSU_.StatutProf, f.FP_InfosDADSU_.UniteTempsArret,
                    f.FP_InfosDADSU_.UniteTempsTrav);
}

// Blank when there is none.
F_TAB codeDeTable(int type, const QString& code)
{
    const auto tables = openFile<F_TAB>();
    return TABLE_ChercheCode(tables, type, code) ? *tables : F_TAB();
}

// In capitals; empty without a model.
QString titreDuModele(const F_RENSSAL& fiche)
{
    const auto modeles = openFile<F_BMOD>();
    PrepareCleBulletinModele(*modeles, fiche.FP_Salaire_.BulletinModele);
    return found(SCHERCHER(modeles, 1)) ? foldText(modeles->BM_Intitule.text()) : QString();
}

bool estDApprenti(const QString& modele)
{
    return modele.contains("APPRENTI");
}

bool estDeCadre(const QString& modele)
{
    static const QRegularExpression cadre(R"((?<!NON.)\bCADRE)");
    return modele.contains(cadre);
}

} // namespace

bool niveauAutorise(int niveau, std::optional<int> ancien)
{
    return UFILED_FonctionAutorisee(droitConfidentialite, niveau) &&
           UFILED_FonctionAutorisee(ancien ? droitModification : droitCreation, niveau) &&
           (!ancien || UFILED_FonctionAutorisee(droitConfidentialite, *ancien));
}

bool releaseCodeAbandonne(const File<F_SAL>& salaries)
{
    // Locks do not keep the windows of one workstation apart.
    if (!isReservedCode(*salaries) || salaries.backend().holdsLock(salaries.recordNumber()))
        return false;
    const RecordLock lock(salaries);
    if (!lock || !isReservedCode(*salaries))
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

void releaseCodesAbandonnes()
{
    TBaseF set;
    const File<F_SAL> salaries = set.add<F_SAL>();
    std::vector<RecordNumber> reservations;
    Status status = SDERNIERE(salaries, 2);
    for (int seen = 0; hasRecord(status) && seen < recordsSearchedForReservations; ++seen) {
        if (isReservedCode(*salaries))
            reservations.push_back(salaries.recordNumber());
        status = SRECULER(salaries, 2);
    }
    for (const RecordNumber reservation : reservations) {
        if (hasRecord(readRecord(salaries, reservation)))
            releaseCodeAbandonne(salaries);
    }
}

QString numeroSuivantSalarie()
{
    return numberAfter(lastCode());
}

namespace {

// By the number that follows, written as the last code is.
std::optional<QString> codeOfNextNumber(const QString& last)
{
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

// "H010" after "H009". None after "H999": another length would sort before it.
std::optional<QString> codeAfter(const QString& last)
{
    QString code = last.trimmed();
    for (qsizetype at = code.size() - 1; at >= 0 && code[at] >= u'0' && code[at] <= u'9'; --at) {
        if (code[at] != u'9') {
            code[at] = QChar(code[at].unicode() + 1);
            return code;
        }
        code[at] = u'0';
    }
    return std::nullopt;
}

} // namespace

// Where the form wants a letter, the user types the first code, and the others follow it.
std::optional<QString> proposeMatricule()
{
    const QString last = lastCode();
    for (const std::optional<QString>& code : {codeOfNextNumber(last), codeAfter(last)}) {
        if (code && MASQUE_Verifie(masqueMatricule, *code))
            return code;
    }
    return std::nullopt;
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

void takeEmploi(F_RENSSAL& fiche, const F_RENSSAL& lue, const QString& emploi)
{
    const auto codePCS = [](const QString& code) {
        return codeDeTable(TypeTable::EmploiInsee, code).TA_CodeEmploiInsee;
    };
    auto& sien = fiche.FP_DAS_.CodeINSEE;
    const bool back = fiche.FP_CodeEmploi != emploi && lue.FP_CodeEmploi == emploi;
    followCode(sien, codePCS(fiche.FP_CodeEmploi), codePCS(emploi),
               back ? lue.FP_DAS_.CodeINSEE : decltype(lue.FP_DAS_.CodeINSEE)());
    fiche.FP_CodeEmploi = emploi;
}

void takeFonction(F_RENSSAL& fiche, const F_RENSSAL& lue, const QString& fonction)
{
    const auto emploiDe = [](const F_TAB& fonction) {
        const QString emploi = fonction.TA_CodeTableBis;
        return codeDeTable(TypeTable::EmploiInsee, emploi).TA_Code;
    };
    const F_TAB nouvelle = codeDeTable(TypeTable::FonctionEntreprise, fonction);
    if (!nouvelle.TA_Intitule.isBlank())
        fiche.FP_Affectation_.EmploiOccupe = nouvelle.TA_Intitule;
    const bool back = lue.FP_CodeFctEntreprise == fonction;
    ShortString<10> emploi = fiche.FP_CodeEmploi;
    followCode(emploi,
               emploiDe(codeDeTable(TypeTable::FonctionEntreprise, fiche.FP_CodeFctEntreprise)),
               emploiDe(nouvelle), back ? lue.FP_CodeEmploi : ShortString<10>());
    takeEmploi(fiche, lue, emploi);
    fiche.FP_CodeFctEntreprise = fonction;
}

void followEtablissement(F_RENSSAL& fiche, const F_ETA& nouveau)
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
    putValeursUsuelles(fiche);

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

void SAL_G_CompleteLibelleCompte(F_RENSSAL& fiche, QString& propose)
{
    auto& banque = fiche.FP_Banque;
    const auto& identite = fiche.FP_Identite_;
    const bool isFree = banque._LibelleCompte_1.isEmpty()
                            ? banque._LibelleCompte_2.isEmpty()
                            : banque._LibelleCompte_1.text() == propose;
    if (identite.Nom.isBlank() || !isFree)
        return;
    const QString nom = (identite.Nom.text() + ' ' + identite.Prenom.text()).simplified();
    const QString complet =
        LibelleCodeTable(tableCivilitesAbregees, identite.Civilite + 1) + ' ' + nom;
    const bool fits = std::size_t(complet.size()) <= banque._LibelleCompte_1.capacity;
    banque._LibelleCompte_1 = fits ? complet : nom;
    propose = banque._LibelleCompte_1;
}

QString natureDuModele(const F_RENSSAL& fiche)
{
    const QString modele = titreDuModele(fiche);
    // A « cadre dirigeant » has a contract of employment.
    const bool isOfficer = modele.contains("DIRIGEANT") && !estDeCadre(modele);
    if (!estDApprenti(modele) && !isOfficer)
        return {};
    for (const F_TAB& code : records(openFile<F_TAB>(), 1)) {
        if (code.TA_TypeTable == TypeTable::NatureContrat &&
            (isOfficer ? estMandat(code) : estApprentissage(code)))
            return code.TA_Code;
    }
    return {};
}

namespace {

// A departure ends the contract on its own day, which says nothing of what had been agreed, unless
// it was for that end. A dismissal pays the indemnity of a fixed term as well, and declares another
// reason.
bool sansTerme(const F_RENSSAL& fiche)
{
    constexpr QStringView avecIndemnite = u"1", finDeCDD = u"008";
    const DayNumber fin = fiche.FP_Contrat_.DateFint;
    if (fin == 0 || fin != fiche.FP_Societe_.DateDepart)
        return fin == 0;
    const F_TAB motif = codeDeTable(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart);
    return motif.TA_CodeBilanSocial.text().trimmed() != avecIndemnite ||
           motif.TA_CodeDADSU.text().trimmed() != finDeCDD;
}

// A company may have codes of its own.
QString codeDureeIndeterminee()
{
    const QString usuel = codeDeTableComplet(TypeTable::NatureContrat, "CDI");
    const auto tables = openFile<F_TAB>();
    if (TABLE_ChercheCode(tables, TypeTable::NatureContrat, usuel))
        return usuel;
    for (const F_TAB& code : records(tables, 1)) {
        if (code.TA_TypeTable == TypeTable::NatureContrat && estDureeIndeterminee(code))
            return code.TA_Code;
    }
    return {};
}

} // namespace

QString natureDuContrat(const F_RENSSAL& fiche)
{
    if (!fiche.FP_Contrat_.Nature.isBlank())
        return fiche.FP_Contrat_.Nature;
    const QString duModele = natureDuModele(fiche);
    const bool isPermanent = duModele.isEmpty() && sansTerme(fiche) &&
                             typeDeCategorie(fiche) != TypeCategorie::CadreDirigeant;
    return isPermanent ? codeDureeIndeterminee() : duModele;
}

std::optional<Byte> categorieDEffectif(const F_RENSSAL& fiche)
{
    enum Categorie : Byte { Apprenti, Ouvrier, Cadre = 3 };
    const QString modele = titreDuModele(fiche);
    if (estDApprenti(modele) || aUnApprentissage(fiche))
        return Apprenti;
    return estDeCadre(modele)                                 ? std::optional<Byte>(Cadre)
           : typeDeCategorie(fiche) == TypeCategorie::Ouvrier ? std::optional<Byte>(Ouvrier)
                                                              : std::nullopt;
}

constexpr Byte categorieApprenti = 2;

Byte categorieProfessionnelle(const F_RENSSAL& fiche)
{
    return aUnApprentissage(fiche) ? categorieApprenti : fiche.FP_DAS_.CategProfessionnelle;
}

bool estDeclareApprenti(const F_RENSSAL& fiche)
{
    return categorieProfessionnelle(fiche) == categorieApprenti;
}

bool aUnApprentissage(const F_RENSSAL& fiche)
{
    return estApprentissage(codeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature));
}

bool estMandataire(const F_RENSSAL& fiche)
{
    return estMandat(codeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature));
}

UsagesDesCollegues usagesDesCollegues(const QString& etablissement)
{
    constexpr int colleaguesAsked = 30; // an import hires hundreds
    const auto mostOf = [](const std::vector<Byte>& valeurs) {
        const auto given = std::ranges::find_if(valeurs, [](Byte valeur) { return valeur != 0; });
        const bool most = 2 * std::ranges::count(valeurs, 0) <= std::ssize(valeurs);
        return given != valeurs.end() && most ? *given : Byte(0);
    };
    std::vector<Byte> caisses, regimes;
    const auto fiches = openFile<F_RENSSAL>();
    Status status = SDERNIERE(fiches, 1);
    for (int seen = 0; hasRecord(status) && seen < colleaguesAsked; ++seen) {
        if (fiches->FP_Societe_.DateDEmbauche != 0 && fiches->FP_Societe_.DateDepart == 0) {
            caisses.push_back(fiches->FP_CodeCaisseDeCongesPayes);
            if (fiches->FP_Etab_.Code == etablissement)
                regimes.push_back(fiches->FP_AlsaceMoselle);
        }
        status = SRECULER(fiches, 1);
    }
    return {mostOf(caisses), mostOf(regimes)};
}

int nationaliteLocale()
{
    const auto codes = openFile<F_TAB>();
    TABLE_PrepareCle(*codes, TypeTable::Nationalite, {});
    for (const F_TAB& code : recordsOf(codes, 1, &F_TAB::TA_TypeTable)) {
        if (code.TA_CodeBilanSocial == "L")
            return code.TA_Code.text().toInt();
    }
    return 0;
}

std::optional<int> typeDeSonEmploi(const F_RENSSAL& fiche)
{
    const QString modele = titreDuModele(fiche);
    if (modele.contains("DIRIGEANT"))
        return TypeCategorie::CadreDirigeant;
    if (estDeCadre(modele))
        return TypeCategorie::AutreCadre;
    const F_TAB emploi = codeDeTable(TypeTable::EmploiInsee, fiche.FP_CodeEmploi);
    const QString pcs =
        emploi.TA_CodeEmploiInsee.isBlank() ? fiche.FP_DAS_.CodeINSEE : emploi.TA_CodeEmploiInsee;
    return typeSelonPCS(pcs);
}

int typeDeCategorie(const F_RENSSAL& fiche)
{
    return typeDeSonEmploi(fiche).value_or(TypeCategorie::Employe);
}

void SAL_G_CopieModele(const F_RENSSAL& modele, F_RENSSAL& fiche)
{
    emploiCommun(fiche) = emploiCommun(modele);
    paieCommune(fiche) = paieCommune(modele);
    declarationsCommunes(fiche) = declarationsCommunes(modele);
}

} // namespace ravo

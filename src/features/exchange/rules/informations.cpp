#include "features/exchange/rules/informations.h"

#include "core/database/company/bases.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "features/exchange/rules/exchange_lines.h"

#include <algorithm>

namespace ravo {
namespace {

using S = const SituationSalarie&;
constexpr auto vide = "[!VIDE]";
constexpr int aucun = -1;

QString nombreOuVide(double valeur, int decimales)
{
    return valeur == 0 ? QString() : Exter_FormateNombre(valeur, decimales);
}

QString dateOuVide(DayNumber jour)
{
    return Exter_ValeurOuVide(Exter_DateTexte(jour));
}

QString ouiNon(bool oui)
{
    return oui ? "01" : "02";
}

QString siOui(bool oui)
{
    return oui ? "01" : "";
}

// A day or a month that is not known is written 99.
QString naissanceInconnue(S s)
{
    enum { JourInconnu = 1, MoisInconnu = 2 };
    const int precision = s.fiche.FP_InfoDateDeNaissance;
    if (precision == 0)
        return {};
    const QDate date = toQDate(s.fiche.FP_Naissance_.Date);
    return (precision & JourInconnu ? "99" : date.toString("dd")) +
           (precision & MoisInconnu ? "99" : date.toString("MM")) + date.toString("yyyy");
}

QString employeurs(S s)
{
    return s.fiche.FP_InfosDADSU_.MultiEmpNonConnu     ? "03"
           : s.fiche.FP_Salaire_.NbMultiEmployeur != 0 ? "02"
                                                       : "01";
}

QString tauxTempsPartiel(S s)
{
    constexpr int activite = 354;
    if (Exter_CodeTable(activite, s.fiche.FP_InfosDADSU_.CaractActivite) != "02")
        return "0";
    if (s.horaireSalarie * s.horaireCollectif <= 0)
        return "0";
    return s.horaireSalarie >= s.horaireCollectif
               ? "99.99"
               : Exter_FormateNombre(s.horaireSalarie / s.horaireCollectif * 100, 2);
}

QString modalite(S s)
{
    return Exter_CodeTable(542, s.fiche.FP_ModaliteDeRemuneration);
}

QString uniteDeTemps(S s)
{
    static const std::map<QString, QString> unites = {
        {"10", "01"}, {"21", "01"}, {"31", "01"}, {"32", "01"}, {"33", "01"},
        {"34", "01"}, {"90", "01"}, {"12", "03"}, {"20", "03"}, {"36", "03"}};
    const auto unite = unites.find(modalite(s));
    return unite == unites.end() ? modalite(s) : unite->second;
}

QString travailHorsDeFrance(S s)
{
    const auto& fiscales = s.fiche.FP_Fiscales_;
    return fiscales.TravailFrontalier ? "01" : fiscales.TravailALetranger ? "02" : vide;
}

QString codeCaisseConges(S s)
{
    const int caisse = s.fiche.FP_CodeCaisseDeCongesPayes;
    return caisse >= 1 && caisse <= 4 ? QString("0%1").arg(caisse) : QString();
}

using namespace TypeHistorique;

// clang-format off
const InformationSalarie informations[] = {
    {1, aucun, "ADHESION_CIBTP", [](S s) { return Exter_ValeurOuVide(s.adhesionConges); }},
    {2, DADSU, "AFFILIATION_FNC", [](S s) { return s.fiche.FP_InfosDADSUBTP_.NoAffilFNC.text(); }},
    {3, BTP, "AFFILIATION_RETRAITE_BTP", [](S s) { return Exter_CodeTable(427, s.fiche.FP_CodeTypeAffRetComp); }},
    {4, aucun, "ANCIENNETE", [](S s) { return nombreOuVide(s.fiche.FP_Conges_.AncienneteSociete, 3); }},
    {5, aucun, "ANCIENNETE_PROF_BTP", [](S s) { return QString::number(int(s.fiche.FP_InfosDADSU_.AncienneteProf) / 12); }},
    {6, aucun, "ANCIENNETE_TYPE", [](S) { return QString("01"); }},
    {7, aucun, "ANCIENNETE_UNITE", [](S) { return QString("02"); }},
    {8, aucun, "ASSUJETTI_AGS", [](S s) { return Exter_CodeTable(504, s.fiche.FP_CodeAssujettissementAGS); }},
    {9, aucun, "ASSUJETTI_CHOMAGE", [](S s) { return Exter_CodeTable(442, s.fiche.FP_AssujettissementAssedic); }},
    {10, DADSU, "BENEFICIAIRE_ASSEDIC", [](S s) { return ouiNon(s.fiche.FP_InfosDADSU_.CodeBenefAssedic); }},
    {11, DADSU, "BUREAU_AT", [](S s) { return s.tarif ? s.tarif->CodeBureau.text() : vide; }},
    {12, DADSU, "CATEGORIE_SOCIOPRO", [](S s) { return s.fiche.FP_DAS_.CodeINSEE.text(); }},
    {13, DADSU, "CATEGORIEL_AA", [](S s) { return Exter_CodeTable(353, s.fiche.FP_InfosDADSU_.StatutCategoriel); }},
    {14, Contrat, "CODE_POPULATION", [](S s) { return Exter_CodeTable(356, s.fiche.FP_SituationAdministrative); }},
    {15, Affectation, "COEFFICIENT", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Affectation_.Coefficient); }},
    {16, aucun, "COLLEGE_PRUDHOMALE", [](S s) { const int college = s.fiche.FP_Election_.College; return college < 2 ? QString("0%1").arg(college + 1) : QString(); }},
    {17, DADSU, "COMPLEMENT_SOCIOPRO", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_ComplementsPCS); }},
    {18, aucun, "CONGES_RESTANTS", [](S s) { return nombreOuVide(s.congesRestants, 2); }},
    {19, aucun, "DATE_LICENCIEMENT", [](S s) { return Exter_DateTexte(s.fiche.FP_DateEngageLicenciement); }},
    {20, aucun, "DATE_NAISSANCE_INCONNUE", naissanceInconnue},
    {21, aucun, "DATE_NOTIFICATION_RUPTURE", [](S s) { return Exter_DateTexte(s.fiche.FP_DateNotificationRupture); }},
    {22, aucun, "DEBUT_CONTRAT_TRAVAIL", [](S s) { const DayNumber debut = s.fiche.FP_Contrat_.DateDebutt; return Exter_DateTexte(debut != 0 ? debut : s.fiche.FP_Societe_.DateDEmbauche.get()); }},
    {23, aucun, "DEBUT_PREAVIS", [](S s) { return Exter_DateTexte(s.fiche.FP_DateDebutTypeDePreavis); }},
    {24, DADSU, "DECALAGE_PAIE", [](S s) { return Exter_CodeTable(394, s.fiche.FP_InfosDADSU_.DecalageDePaie); }},
    {25, InfosSociete, "DERNIER_JOUR_TRAVAILLE", [](S s) { return dateOuVide(s.fiche.FP_Societe_.DernierJTravEtPaye); }},
    {26, aucun, "DROIT_CONTRAT", [](S s) { return Exter_CodeTable(357, s.fiche.FP_InfosDADSU_.ElecContratDroit); }},
    {27, DADSU, "EMPLOI_MULTIPLE", [](S s) { return Exter_CodeTable(426, s.fiche.FP_AutresDADSU_.CodeEmpMult); }},
    {28, DADSU, "EMPLOYEUR_MULTIPLE", employeurs},
    {29, aucun, "EXONERATION_RETRAITE", [](S s) { return Exter_CodeTable(505, s.fiche.FP_CodeExonerationChomage); }},
    {30, DADSU, "EXTENSION_CNBF", [](S s) { return Exter_ValeurOuVide(Exter_CodeTable(468, s.fiche.FP_CodeExtension)); }},
    {31, aucun, "FIN_PREAVIS", [](S s) { return Exter_DateTexte(s.fiche.FP_DateFinTypeDePreavis); }},
    {32, Affectation, "INDICE", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Affectation_.Indice); }},
    {33, Contrat, "INTITULE_CONTRAT", [](S s) { return s.codes.entree(TypeTable::NatureContrat, natureDuContrat(s.fiche)).TA_Variable.CodeMotifDebutPer.text(); }},
    {34, DADSU, "LIEN_PARENTE", [](S s) { return Exter_CodeTable(503, s.fiche.FP_CodeLienDeParente); }},
    {35, DADSU, "METIER_BTP", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_InfosDADSUBTP_.CodeMetier); }},
    {36, Salaire, "MODALITE_ACTIVITE", [](S s) { return Exter_CodeTable(543, s.fiche.FP_ModaliteDeLActivite); }},
    {37, Salaire, "MODALITE_REMUNERATION", modalite},
    {38, Salaire, "MODALITE_TRAVAIL", [](S s) { return Exter_CodeTable(540, s.fiche.FP_ModaliteDExerciceDuTravail); }},
    {39, aucun, "MOTIF_RUPTURE_CONTRAT", [](S s) { return s.codes.entree(TypeTable::MotifDepart, s.fiche.FP_Societe_.MotifDepart).TA_Variable.CodeMotifDebutPer.text(); }},
    {40, aucun, "NATURE_CAISSE_CP", codeCaisseConges},
    {41, Affectation, "NIVEAU", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Affectation_.Niveau); }},
    {42, aucun, "NON_CONCURRENCE", [](S s) { return siOui(s.fiche.FP_ClauseDeNonConcurrence); }},
    {43, aucun, "NUMERO_CAISSE_CP", [](S s) { return s.fiche.FP_NoDeCaisseDeCongesPayes.text(); }},
    {44, SecuriteSociale, "ORGANISME_MALADIE", [](S s) { return s.fiche.FP_Secu_NoOrganisme.text(); }},
    {45, Salaire, "PAIEMENT_SALAIRE", [](S s) { return Exter_CodeTable(541, s.fiche.FP_PeriodiciteDePaiement); }},
    {46, DADSU, "QUALIFIANT_TEMPS_TRAVAIL", [](S s) { return QString(s.fiche.FP_UniteDeTempsBTP == 1 ? "02" : "01"); }},
    {47, DADSU, "QUALIFICATION_BTP", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_CodeClassification); }},
    {48, aucun, "RANG_NAISSANCE", [](S s) { return QString::number(s.fiche.FP_RangDeNaissance); }},
    {49, aucun, "REF_CONTRAT_AIDE", [](S s) { return s.fiche.FP_RefConvPourLesEmpAid.text(); }},
    {50, aucun, "REF_CONTRAT_TRAVAIL", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_RefContratOuNoContratMi); }},
    {51, aucun, "REFERENCE_CONTRAT", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_RefContratOuNoContratMi); }},
    {52, DADSU, "REMUNERATION_POURBOIRE", [](S s) { return QString(s.fiche.FP_Fiscales_.AuPourboire ? "P" : vide); }},
    {53, DADSU, "REMUNERE_MULTIETAB", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Fiscales_.EtabAgglomerant); }},
    {54, DADSU, "RISQUE_AT", [](S s) { return s.tarif ? s.tarif->CodeRisque.text() : "99999"; }},
    {55, DADSU, "ROB_AT", [](S s) { return s.fiche.FP_AutresDADSU_.CodeRisqueAT.text(); }},
    {56, SecuriteSociale, "ROB_EXTENSION", [](S s) { return siOui(s.fiche.FP_AlsaceMoselle); }},
    {57, DADSU, "ROB_MALADIE", [](S s) { return s.fiche.FP_AutresDADSU_.CodeRisqueMalad.text(); }},
    {58, DADSU, "ROB_VIEILLESSE", [](S s) { return s.fiche.FP_AutresDADSU_.CodeRisqueVPat.text(); }},
    {59, Salaire, "SAL_HORAIRE_CONTRACTUEL", [](S s) { return Exter_FormateNombre(s.contractuel, 2); }},
    {60, DADSU, "SECTION_AT", [](S s) { return Exter_ValeurOuVide(s.tarif ? s.tarif->Section.text() : "99"); }},
    {61, aucun, "SECTION_PRUDHOMALE", [](S s) { return s.fiche.FP_Election_.College != 2 ? Exter_CodeTable(15, s.fiche.FP_Election_.Section) : vide; }},
    {62, aucun, "SIGNATURE_CONTRAT_AIDE", [](S s) { return Exter_DateTexte(s.fiche.FP_DateSignatureConvEmpAid); }},
    {63, DADSU, "STATUT_COTISANT", [](S s) { return Exter_CodeTable(1724, s.fiche.FP_InfosDADSUBTP_.StatutCot); }},
    {64, aucun, "TAUX_ABATTEMENT", [](S s) { return Exter_FormateNombre(s.fiche.FP_Fiscales_.DeductionSupp_.Taux, 3); }},
    {65, DADSU, "TAUX_AT", [](S s) { return Exter_ValeurOuVide(s.tarif ? nombreOuVide(s.tarif->Taux, 2) : "99.99"); }},
    {66, DADSU, "TRAVAIL_FRONTALIER", travailHorsDeFrance},
    {67, DADSU, "TX_TEMPS_PARTIEL", tauxTempsPartiel},
    {68, Salaire, "TYPE_HORAIRE", [](S s) { return ouiNon(s.fiche.FP_Salaire_.Type); }},
    {69, aucun, "TYPE_PREAVIS", [](S s) { return Exter_CodeTable(448, s.fiche.FP_TypeReaEtPaiementPreavis); }},
    {70, Salaire, "TYPE_SAL_MOYEN", [](S s) { return QString(s.fiche.FP_Salaire_.Type == 0 ? "02" : s.fiche.FP_Salaire_.Type == 1 ? "01" : "03"); }},
    {71, Salaire, "UNITE_TEMPS_TRAVAIL", uniteDeTemps},
    {72, Salaire, "UNITE_TRAVAIL_CONTRACTUEL", modalite},

    // These only appear among the changes.
    {0, Famille, "CodeSituationFamiliale", [](S s) { return codeSituationFamiliale(s.fiche.FP_Famille_.Situation); }},
    {0, Etablissement, "CodeEtablissement", [](S s) { return s.fiche.FP_Etab_.Code.text(); }},
    {0, Etablissement, "DateEntree", [](S s) { return Exter_DateTexte(s.fiche.FP_Etab_.DateDEntree); }},
    {0, Etablissement, "MotifEntree", [](S s) { return s.fiche.FP_Etab_.TypeDEntree.text(); }},
    {0, Etablissement, "LieuTravail", [](S s) { return QString::number(s.fiche.FP_Etab_.LieuDifferent); }},
    {0, Etablissement, "NumeroVoie", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Etab_.AL_.Rue1); }},
    {0, Etablissement, "Complement", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Etab_.AL_.Rue2); }},
    {0, Etablissement, "Ville", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Etab_.AL_.Commune); }},
    {0, Etablissement, "BureauDistributeur", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Etab_.AL_.BureauDistributeur); }},
    {0, Etablissement, "CodePostal", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Etab_.AL_.CodePostal); }},
    {0, Etablissement, "CodePays", [](S s) { return Exter_ValeurOuVide(s.fiche.FP_Etab_.AL_.Pays); }},
    {0, Affectation, "Emploi", [](S s) { return s.fiche.FP_Affectation_.EmploiOccupe.text(); }},
    {0, Contrat, "CodeContrat", [](S s) { return s.codes.entree(TypeTable::NatureContrat, natureDuContrat(s.fiche)).TA_CodeDADSU.text(); }},
    {0, Contrat, "DEBUT_CONTRAT_TRAVAIL", [](S s) { return Exter_DateTexte(s.fiche.FP_Contrat_.DateDebutt); }},
    {0, Contrat, "DateFinContrat", [](S s) { return dateOuVide(s.fiche.FP_Contrat_.DateFint); }},
    {0, InfosSociete, "DateEntree", [](S s) { return Exter_DateTexte(s.fiche.FP_Societe_.DateDEmbauche); }},
    {0, InfosSociete, "DateAnciennete", [](S s) { return Exter_DateTexte(s.fiche.FP_Societe_.DateAnciennete); }},
    {0, InfosSociete, "CodeConventionCollective", [](S s) { return Exter_ValeurOuVide(s.codes.convention(s.fiche.FP_Affectation2_Convention.Convention)); }},
    {0, DADSU, "CodeStatutConventionnel", [](S s) { return Exter_CodeTable(467, s.fiche.FP_CategorielConvention); }},
    {0, DADSU, "TauxDeductible", [](S s) { return Exter_ValeurOuVide(Exter_FormateNombre(s.fiche.FP_Fiscales_.DeductionSupp_.Taux, 3)); }},
    {0, DADSU, "NbEnfantACharge", [](S s) { return QString::number(s.fiche.FP_Famille_.NbEnfants); }},
    {0, DADSU, "SIREN", [](S s) { return Exter_ValeurOuVide(sirenDe(s.fiche.FP_InfosDADSU_.SiretLieuDeTrav)); }},
    {0, DADSU, "NIC", [](S s) { return Exter_ValeurOuVide(nicDe(s.fiche.FP_InfosDADSU_.SiretLieuDeTrav)); }},
};
// clang-format on

constexpr std::size_t elements = 72;

} // namespace

const F_TAB& CodesEchange::entree(int type, const QString& code)
{
    const auto [entree, isNew] = entrees_.try_emplace({type, code});
    if (isNew && !code.trimmed().isEmpty()) {
        const auto tables = openFile<F_TAB>();
        TABLE_PrepareCle(tables, type, code);
        if (found(SCHERCHER(tables, 1)))
            entree->second = *tables;
    }
    return entree->second;
}

QString CodesEchange::pays(const QString& pays)
{
    const F_TAB& parCode = entree(TypeTable::Pays, pays);
    if (!parCode.TA_Code.isEmpty())
        return parCode.TA_CodeISO2;
    if (paysParNom_.empty()) {
        for (const F_TAB& each : records(openFile<F_TAB>(), 1)) {
            if (each.TA_TypeTable == TypeTable::Pays)
                paysParNom_[foldText(each.TA_Intitule.text())] = each.TA_CodeISO2;
        }
    }
    const auto parNom = paysParNom_.find(foldText(pays.trimmed()));
    return parNom == paysParNom_.end() ? QString() : parNom->second;
}

QString CodesEchange::convention(const ShortString<10>& code)
{
    const auto [convention, isNew] = conventions_.try_emplace(code.text());
    if (isNew && !code.isEmpty()) {
        const auto conventions = openFile<F_COL>();
        PrepareCleConvention(conventions, code);
        if (found(SCHERCHER(conventions, 1)))
            convention->second = conventions->CO_CodeDADSU;
    }
    return convention->second;
}

QString Exter_CodeTable(int table, int valeur)
{
    return LibelleCodeTable(table, valeur + 1).left(2);
}

QString Exter_ValeurOuVide(QString valeur)
{
    while (valeur.endsWith(u' '))
        valeur.chop(1);
    return valeur.isEmpty() ? vide : valeur;
}

std::span<const InformationSalarie> Exter_Informations()
{
    return std::span(informations).first(elements);
}

std::vector<const InformationSalarie*> informationsDeLHistorique(int type)
{
    std::vector<const InformationSalarie*> kept;
    for (const InformationSalarie& information : informations) {
        if (information.historique == type)
            kept.push_back(&information);
    }
    return kept;
}

QString codeSituationFamiliale(int situation)
{
    constexpr const char* codes[] = {"01", "02", "05", "03", "04", "06", "07", "90", "91"};
    return situation >= 0 && situation < int(std::size(codes)) ? codes[situation] : "";
}

} // namespace ravo

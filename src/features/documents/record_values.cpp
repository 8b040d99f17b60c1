#include "features/documents/record_values.h"

#include "core/database/company/bases.h"
#include "core/database/generated.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/field_text.h"
#include "core/forms/lists/column_definitions.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/trade_category.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/official_numbers.h"
#include "core/runtime/texts.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"

namespace ravo {
namespace {

using enum SectionDeFiche;

// --- How the values are written

QString joined(const QStringList& parts, const QString& separator = " ")
{
    QStringList filled;
    for (const QString& part : parts) {
        if (!part.trimmed().isEmpty())
            filled << part.trimmed();
    }
    return filled.join(separator);
}

// The title of what a code names, or the code of what nothing knows.
QString named(NatureCode nature, const QString& code, int type = 0)
{
    const QString title = libelleCode(nature, code, type);
    return title.isEmpty() ? code.trimmed() : title;
}

QString inTable(int type, const QString& code)
{
    return named(NatureCode::CodeTable, code, type);
}

template <typename Address>
QString address(const Address& from)
{
    return joined({joined({from.Rue1, from.Rue2}), joined({from.CodePostal, from.Commune}),
                   inTable(TypeTable::Pays, from.Pays)},
                  ", ");
}

// Nobody without an account has a name for it.
QString account(DossierSalarie& dossier, const QString& iban, const QString& name)
{
    const QString its = valeurSalarie(dossier, iban);
    return its.isEmpty() ? QString() : joined({its, name}, ", ");
}

QString seniority(double months)
{
    return months < 1 ? QString() : anneesEtMois(int(months));
}

QString tradeCategory(const F_RENSSAL& fiche)
{
    const std::optional<Byte> category = categorieBTP(fiche);
    return category ? LibelleCodeTable(1706, *category + 1) : QString();
}

QString stoppage(const DossierSalarie& dossier, std::size_t rank)
{
    const TPeriodeArret& arret = dossier.fiche().FP_Arret[rank];
    return joined({FormateDate(arret.Debut), FormateDate(arret.Fin),
                   inTable(TypeTable::MotifAbsence, arret.Type)},
                  " - ");
}

// Its function may name a qualification.
QString qualificationOfFunction(const DossierSalarie& dossier)
{
    const auto functions = openFile<F_TAB>();
    const auto& code = dossier.fiche().FP_CodeFctEntreprise;
    return !code.isBlank() &&
                   TABLE_ChercheCode(functions, TypeTable::FonctionEntreprise, code.text())
               ? inTable(
                     TypeTable::CodeCerfa,
                     codeDeTableComplet(TypeTable::CodeCerfa, functions->TA_Variable.CodeTableLiee))
               : QString();
}

// A risk has a scheme of its own unless one covers them all.
QString scheme(const DossierSalarie& dossier, bool ofAll, const QString& code)
{
    return bool(dossier.fiche().FP_AutresDADSU_.EnRegBaseOblig) == ofAll
               ? inTable(TypeTable::RegimeBase, code)
               : QString();
}

QString bankOfEstablishment(const DossierSalarie& dossier, int number)
{
    constexpr int ofEstablishment = 0;
    const auto banks = openFile<F_RIB>();
    PrepareCleRib(*banks, ofEstablishment, dossier.fiche().FP_Etab_.Code.text(), number);
    return number != 0 && found(SCHERCHER(banks, 1))
               ? joined({banks->RI_LibelleCompte, banks->RI_NomBanque}, ", ")
               : QString();
}

// The first section is also what a record has in which nobody chose one.
bool hasSection(const F_RENSSAL& fiche)
{
    constexpr int noCollege = 2;
    return fiche.FP_Election_.College != noCollege && fiche.FP_Election_.Section != 0;
}

// --- The values of each section

struct Zone {
    SectionDeFiche section;
    const char* nom; // a field of the personnel record, which has a title; or the key of a title
    QString (*valeur)(DossierSalarie&) = nullptr; // none: the field itself, unless it is 0
};

// The macros keep each row of the table on one line.
#define TEXTE(expression) [](DossierSalarie& d) -> QString { return expression; }
#define CHOIX(table, field) TEXTE(LibelleCodeTable(table, d.fiche().field + 1))
#define CODE(type, field) TEXTE(inTable(TypeTable::type, d.fiche().field))
#define UNITE(type, field) TEXTE(named(NatureCode::UniteOrganisation, d.fiche().field, type))
#define MOT(name) TEXTE(valeurSalarie(d, name))

// clang-format off
constexpr Zone zones[] = {
    {EtatCivil, "FP_Identite_.Civilite", CHOIX(2, FP_Identite_.Civilite)},
    {EtatCivil, "FP_Identite_.NomJeuneFille"},
    {EtatCivil, "FP_Identite_.Prenom2"},
    {EtatCivil, "FP_InfosDADSU_.PrenomUsage"},
    {EtatCivil, "FP_InfosDADSU_.Surnom"},
    {EtatCivil, "FP_Naissance_.Date"},
    {EtatCivil, "FP_Naissance_.Departement"},
    {EtatCivil, "FP_Naissance_.Commune"},
    {EtatCivil, "FP_CodePays", CODE(Pays, FP_CodePays)},
    {EtatCivil, "FP_.Nation", MOT("SALFICHE_Nationalite")},
    {EtatCivil, "FP_.Etranger_.NoCarte"},
    {EtatCivil, "FP_.Etranger_.DateExpiration"},
    {EtatCivil, "FP_.Etranger_.CarteDelivre"},
    {EtatCivil, "FP_Secu_.Numero", TEXTE(officialNumberInGroups(numeroSecuEtCle(d.fiche())))},
    {EtatCivil, "FP_Secu_.Centre"},
    {EtatCivil, "FP_NumeroDeBadge"},
    {EtatCivil, "FP_Armee_.Situation", TEXTE(d.fiche().FP_Identite_.Civilite == 0 && d.fiche().FP_Armee_.DateDebut != 0
        ? LibelleCodeTable(23, d.fiche().FP_Armee_.Situation + 1) : QString())},
    {EtatCivil, "DOCMEM", TEXTE(d.salarie().SA_Memo.text().trimmed())},

    {Coordonnees, "FP_Adr_.Rue1", TEXTE(address(d.fiche().FP_Adr_))},
    {Coordonnees, "DOC11", TEXTE(address(d.fiche().FP_Adr2_))},
    {Coordonnees, "FP_Adr_.Telephone1"},
    {Coordonnees, "FP_NumeroDePortable"},
    {Coordonnees, "FP_EMail"},
    {Coordonnees, "FP_TelephoneProfessionnel"},
    {Coordonnees, "FP_TelephPortableProfessionnel"},
    {Coordonnees, "FP_AdresseMelProfessionnelle"},
    {Coordonnees, "DOC12", TEXTE(joined({d.fiche().FP_APrevenirPersonne01, d.fiche().FP_APrevenirTelephone01}, ", "))},
    {Coordonnees, "DOC12", TEXTE(joined({d.fiche().FP_APrevenirPersonne02, d.fiche().FP_APrevenirTelephone02}, ", "))},

    {Famille, "FP_Famille_.Situation", CHOIX(7, FP_Famille_.Situation)},
    {Famille, "FP_Famille_.NbEnfants"},
    {Famille, "FP_GHR_TypeConjoint"},

    {Presence, "FP_Societe_.DateDEmbauche"},
    {Presence, "FP_Etab_.TypeDEntree", CODE(TypeEntree, FP_Etab_.TypeDEntree)},
    {Presence, "FP_Etab_.Code", TEXTE(joined({d.etablissement().ET_Code, d.etablissement().ET_Intitule}))},
    {Presence, "FP_Etab_.DateDEntree"},
    {Presence, "FP_Etab_.DateDeSortie"},
    {Presence, "DOC13", TEXTE(address(d.fiche().FP_Etab_.AL_))},
    {Presence, "FP_Societe_.DateAnciennete"},
    {Presence, "FP_InfosDADSU_.DateEntreeProf"},
    {Presence, "FP_Conges_.AncienneteSociete", TEXTE(seniority(d.fiche().FP_Conges_.AncienneteSociete))},
    {Presence, "FP_Conges_.AncienneteEtab", TEXTE(seniority(d.fiche().FP_Conges_.AncienneteEtab))},
    {Presence, "FP_Conges_.AnciennetePoste", TEXTE(seniority(d.fiche().FP_Conges_.AnciennetePoste))},
    {Presence, "FP_InfosDADSU_.AncienneteProf", TEXTE(seniority(d.fiche().FP_InfosDADSU_.AncienneteProf))},
    {Presence, "FP_Societe_.DateDepart"},
    {Presence, "FP_Societe_.MotifDepart", CODE(MotifDepart, FP_Societe_.MotifDepart)},
    {Presence, "FP_Societe_.DernierJTravEtPaye"},
    {Presence, "FP_DateEngageLicenciement"},
    {Presence, "FP_DateNotificationRupture"},
    {Presence, "FP_TypeReaEtPaiementPreavis"},
    {Presence, "FP_DateDebutTypeDePreavis"},
    {Presence, "FP_DateFinTypeDePreavis"},

    {Poste, "FP_Affectation_.EmploiOccupe"},
    {Poste, "FP_Affectation_.Qualification"},
    {Poste, "FP_CodeFctEntreprise", CODE(FonctionEntreprise, FP_CodeFctEntreprise)},
    {Poste, "DOC14", TEXTE(qualificationOfFunction(d))},
    {Poste, "FP_CodeEmploi", CODE(EmploiInsee, FP_CodeEmploi)},
    {Poste, "PCC_Poste", TEXTE(named(NatureCode::Poste, d.fiche().PCC_Poste))},
    {Poste, "FP_EmploiType", TEXTE(named(NatureCode::TypeEmploi, d.fiche().FP_EmploiType))},
    {Poste, "FP_Affectation_.DateEntree"},
    {Poste, "FP_Affectation_.DateSortie"},
    {Poste, "FP_Affectation_.Departement", UNITE(0, FP_Affectation_.Departement)},
    {Poste, "FP_Affectation_.Service", UNITE(1, FP_Affectation_.Service)},
    {Poste, "FP_Affectation_.Unite", UNITE(2, FP_Affectation_.Unite)},
    {Poste, "FP_Affectation_.Categorie", UNITE(3, FP_Affectation_.Categorie)},
    {Poste, "FP_MatriculeSuperieurHie", TEXTE(named(NatureCode::Salarie, d.fiche().FP_MatriculeSuperieurHie))},
    {Poste, "FP_Contrat_.Nature", TEXTE(inTable(TypeTable::NatureContrat, natureDuContrat(d.fiche())))},
    {Poste, "FP_Contrat_.DateDebutt"},
    {Poste, "FP_Contrat_.DateFint"},
    {Poste, "FP_Contrat_.FinPeriodeEssai"},
    {Poste, "FP_Contrat_.Numero"},
    {Poste, "FP_Affectation2_Convention.Convention", MOT("SALEMPLOI_ConventionCollective")},
    {Poste, "FP_CategorielConvention", CHOIX(467, FP_CategorielConvention)},
    {Poste, "FP_CodeClassification", CODE(Classification, FP_CodeClassification)},
    {Poste, "FP_Affectation_.Niveau"},
    {Poste, "FP_Affectation_.Coefficient"},
    {Poste, "FP_Affectation_.Indice"},
    {Poste, "FP_Affectation_.SalaireMinima"},

    {Salaire, "FP_Salaire_.Type", CHOIX(1704, FP_Salaire_.Type)},
    {Salaire, "FP_Salaire_.BulletinModele", TEXTE(titreDuModele(d.fiche().FP_Salaire_.BulletinModele).value_or(""))},
    {Salaire, "FP_Salaire_.BaseAnnuel"},
    {Salaire, "FP_Salaire_.NbMois"},
    {Salaire, "FP_Salaire_.CompteAuxiliaire", TEXTE(joined({d.fiche().FP_Salaire_.CompteAuxiliaire, libelleCode(NatureCode::CompteAuxiliaire, d.fiche().FP_Salaire_.CompteAuxiliaire)}))},

    {Banque, "FP_Salaire_.ModeDePayement", CHOIX(65, FP_Salaire_.ModeDePayement)},
    {Banque, "FP_Banque._SalChoixPaiement", CHOIX(364, FP_Banque._SalChoixPaiement)},
    {Banque, "DOC15", TEXTE(account(d, "SALBQUE_IBANBanque1", d.fiche().FP_Banque._LibelleCompte_1))},
    {Banque, "DOC16", TEXTE(account(d, "SALBQUE_IBANBanque2", d.fiche().FP_Banque._LibelleCompte_2))},
    {Banque, "FP_Banque._Etablissement_1", TEXTE(bankOfEstablishment(d, d.fiche().FP_Banque._Etablissement_1))},
    {Banque, "FP_Banque._Choix_Etab_2", TEXTE(d.fiche().FP_Banque._Choix_Etab_2 == d.fiche().FP_Banque._Etablissement_1
        ? QString() : bankOfEstablishment(d, d.fiche().FP_Banque._Choix_Etab_2))},

    {Conges, "FP_Conges_.AcquisPrecedent"},
    {Conges, "FP_Conges_.AcquisEnCours"},
    {Conges, "FP_Conges_.ResteAPrendre"},
    {Conges, "FP_Conges_.DroitSupp"},
    {Conges, "FP_Conges_.CumulsRC"},
    {Conges, "FP_GHR_CodePAM", TEXTE(named(NatureCode::TableEvenements, d.fiche().FP_GHR_CodePAM, 6))},
    {Conges, "DOC17", TEXTE(stoppage(d, 0))},
    {Conges, "DOC17", TEXTE(stoppage(d, 1))},
    {Conges, "DOC17", TEXTE(stoppage(d, 2))},

    {Sante, "FP_Medecine_.DateVisite"},
    {Sante, "FP_Medecine_.Aptitude", MOT("SALSANTE_Aptitude")},
    {Sante, "FP_Medecine_.Date"},
    {Sante, "FP_Medecine_.Reclassement"},
    {Sante, "FP_Medecine_.MaladieProf"},
    {Sante, "FP_Handicape_.Travailleur"},
    {Sante, "FP_Handicape_.TauxInvalidite"},
    {Sante, "FP_Handicape_.DateCOTOREP"},
    {Sante, "FP_COTOREP_DateFin"},
    {Sante, "FP_AccidentT_.Date"},
    {Sante, "FP_AccidentT_.AvecArret"},
    {Sante, "FP_AccidentT_.Incapacite"},
    {Sante, "FP_AccidentT_.TauxGravite"},
    {Sante, "FP_AccidentT_.Mortel", TEXTE(d.fiche().FP_AccidentT_.Mortel ? LibelleCodeTable(11, d.fiche().FP_AccidentT_.TypeMortel + 1) : QString())},

    {Declarations, "FP_InfosDADSU_.StatutProf", CODE(StatutProfessionnel, FP_InfosDADSU_.StatutProf)},
    {Declarations, "FP_InfosDADSU_.StatutCategoriel", CHOIX(353, FP_InfosDADSU_.StatutCategoriel)},
    {Declarations, "FP_DAS_.Cipdz", CHOIX(1711, FP_DAS_.Cipdz)},
    {Declarations, "FP_DAS_.CategProfessionnelle", CHOIX(1713, FP_DAS_.CategProfessionnelle)},
    {Declarations, "FP_DAS_.CodeINSEE"},
    {Declarations, "FP_InfosDADSU_.RegimeBaseOblig", TEXTE(scheme(d, true, d.fiche().FP_InfosDADSU_.RegimeBaseOblig))},
    {Declarations, "FP_AutresDADSU_.CodeRisqueMalad", TEXTE(scheme(d, false, d.fiche().FP_AutresDADSU_.CodeRisqueMalad))},
    {Declarations, "FP_AutresDADSU_.CodeRisqueAT", TEXTE(scheme(d, false, d.fiche().FP_AutresDADSU_.CodeRisqueAT))},
    {Declarations, "FP_AutresDADSU_.CodeRisqueVPat", TEXTE(scheme(d, false, d.fiche().FP_AutresDADSU_.CodeRisqueVPat))},
    {Declarations, "FP_AutresDADSU_.CodeRisqueVSal", TEXTE(scheme(d, false, d.fiche().FP_AutresDADSU_.CodeRisqueVSal))},
    {Declarations, "FP_AlsaceMoselle"},
    {Declarations, "FP_DAS_.Taux_AT"},
    {Declarations, "FP_CodeRegimeAssuranceChomage", CODE(RegimeChomage, FP_CodeRegimeAssuranceChomage)},
    {Declarations, "FP_AutresDADSU_.MotifChangSit", CODE(MotifPeriode, FP_AutresDADSU_.MotifChangSit)},
    {Declarations, "FP_AutresDADSU_DateChangSit"},
    {Declarations, "FP_Election_.College", TEXTE(hasSection(d.fiche()) ? LibelleCodeTable(14, d.fiche().FP_Election_.College + 1) : QString())},
    {Declarations, "FP_Election_.Section", TEXTE(hasSection(d.fiche()) ? LibelleCodeTable(15, d.fiche().FP_Election_.Section + 1) : QString())},
    {Declarations, "FP_Fiscales_.EnCharge_.FraisProf", TEXTE(namesOfBits(d.fiche().FP_Fiscales_.EnCharge_.Modalite, 1719))},
    {Declarations, "FP_Fiscales_.DeductionSupp_.Taux"},
    {Declarations, "FP_Fiscales_.AuPourboire"},
    {Declarations, "FP_Fiscales_.TravailALetranger"},
    {Declarations, "FP_Fiscales_.TravailFrontalier"},

    {Batiment, "FP_InfosBTP_.Etablissement", TEXTE(named(NatureCode::Etablissement, d.fiche().FP_InfosBTP_.Etablissement))},
    {Batiment, "FP_InfosBTP_.DateEmbauche"},
    {Batiment, "FP_InfosDADSUBTP_.CodeMetier", CODE(Metier, FP_InfosDADSUBTP_.CodeMetier)},
    {Batiment, "FP_InfosBTP_.NaturePeriodeTrav", CODE(PeriodeTravailBTP, FP_InfosBTP_.NaturePeriodeTrav)},
    {Batiment, "FP_InfosBTP_.CategorieProf", TEXTE(tradeCategory(d.fiche()))},
    {Batiment, "FP_InfosBTP_.QualificationProf", CODE(QualificationBTP, FP_InfosBTP_.QualificationProf)},
    {Batiment, "FP_InfosBTP_.TauxActiviteTP"},
    {Batiment, "FP_InfosDADSUBTP_.Niveau"},
    {Batiment, "FP_InfosDADSUBTP_.Coefficient"},
    {Batiment, "FP_InfosDADSUBTP_.Position"},
    {Batiment, "FP_InfosDADSUBTP_.Echelon"},
    {Batiment, "FP_InfosDADSUBTP_.Categorie"},
    {Batiment, "FP_InfosDADSUBTP_.NoAffilFNC"},
    {Batiment, "FP_BTPCaisseRetComplementaire", TEXTE(namesOfBits(retraitesBTP(d.fiche()), 1708))},
    {Batiment, "FP_RemunereALaTache"},
    {Batiment, "FP_PGNDateObtention"},
};
// clang-format on

ValeurDeFiche valueOf(const Zone& zone, DossierSalarie& dossier)
{
    const NamedField& field = namedField(QString("F_RENSSAL.") + zone.nom);
    if (!field.field)
        return {programText(QString::fromLatin1(zone.nom)), zone.valeur(dossier)};
    const DefinedColumn column = colonneDuChamp(field);
    if (zone.valeur)
        return {column.title, zone.valeur(dossier)};
    F_RENSSAL& fiche = dossier.fiche();
    const ValueRef value =
        fieldValue({reinterpret_cast<Byte*>(&fiche), sizeof fiche}, *field.field);
    const bool blank = value.isText() ? value.text().trimmed().isEmpty() : value.number() == 0;
    return {column.title, blank ? QString() : displayText(column.champ, value)};
}

// What was agreed with him, each under the name that the payroll gives it.
void addAgreedPay(std::vector<ValeurDeFiche>& values, DossierSalarie& dossier,
                  const std::optional<ValeursSalaire>& past)
{
    const int type = dossier.fiche().FP_Salaire_.Type;
    ContexteEvaluation contexte(dossier);
    ValeursDuContrat agreed = readValeursDuContrat(Get_PCumulSalarie(dossier), type);
    if (past)
        agreed.salaire = *past;
    DonneesDePaie& plan = *contexte.donnees;
    const auto add = [&](const F_CST* constant, double value) {
        if (constant && value != 0)
            values.push_back({constant->CT_Intitule, formatAmount(value)});
    };
    for (const int cumul : cumulsDuContrat) {
        if (cumulDuType(cumul, type) && cumul != Cumul::TauxImpot) // which nobody agreed on
            add(plan.constanteDuCumul(cumul),
                CALCCST_CalculUneConstante(contexte, *agreed.operande(cumul)));
    }
    add(plan.constanteDuCumul(Cumul::BrutConges), agreed.brutConges);
    const QString training = "KELM_MTDIF"; // what his hours of training are worth
    add(plan.BSEL_D_LitConstante(training),
        CALCCST_CalculConstanteParCode(contexte, nullptr, training, 0));
}

} // namespace

std::vector<ValeurDeFiche> valeursDeFiche(SectionDeFiche section, DossierSalarie& dossier,
                                          const std::optional<ValeursSalaire>& salaire)
{
    std::vector<ValeurDeFiche> values;
    for (const Zone& zone : zones) {
        if (zone.section == section)
            values.push_back(valueOf(zone, dossier));
    }
    if (section == Salaire)
        addAgreedPay(values, dossier, salaire);
    std::erase_if(values, [](const ValeurDeFiche& each) { return each.valeur.isEmpty(); });
    return values;
}

} // namespace ravo

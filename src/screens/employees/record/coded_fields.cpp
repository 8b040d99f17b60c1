// The fields of the employee record that hold the code of another record, and their labels.
#include "datamodel/company/company.h"
#include "datamodel/employee/employee_access.h"
#include "datamodel/helpers/record_helpers.h"
#include "datamodel/records/F_GHRTAB.h"
#include "datamodel/records/F_POSTE.h"
#include "datamodel/sheets/general_sheets.h"
#include "datamodel/tables/code_masks.h"
#include "datamodel/tables/code_tables.h"
#include "datamodel/tables/lookups.h"
#include "runtime/interaction.h"
#include "screens/company/code_fields.h"
#include "screens/employees/record/employee_record.h"
#include "session/choosers.h"
#include "ui/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupeLibelles = 200;
constexpr int messageCodeInconnu = 102;
constexpr int messageReprendrePoste = 475;
constexpr int messageRoleEnDouble = 918;

void defineTableMask(FieldCall& call, int type)
{
    TABLE_DefinitMasqueCode(type);
    ReformateChamp(call.field);
}

bool isEmptyCode(ValueRef code)
{
    return code.isText() ? code.text().trimmed().isEmpty() : code.number() == 0;
}

Answer checkAgainst(FieldCall& call, const std::function<bool()>& exists)
{
    if (!call.changed() || isEmptyCode(call.value) || exists())
        return call.changed() ? Answer::YesRedisplay : Answer::Yes;
    MAIN_AfficheMessage(Boite::Information, messageCodeInconnu);
    return Answer::No;
}

} // namespace

Answer FicheSalarie::saisitCode(FieldCall& call, NatureCode nature, int type,
                                const std::function<void()>& choisi)
{
    if (!call.changed() && !call.zoom())
        return Answer::Yes;
    const IssueCode issue = ChoisitCodeParNature({*this, nature, call.value, call.zoom(), type});
    if (issue == IssueCode::Refuse)
        return Answer::No;
    if (issue == IssueCode::Vide)
        call.value.clear();
    else if (choisi && call.changed())
        choisi();
    return Answer::YesRedisplay;
}

Answer FicheSalarie::saisitCodeSansListe(FieldCall& call, NatureCode nature, int type,
                                         const std::function<bool()>& existe,
                                         const std::function<void()>& choisi)
{
    if (findChooser(nature))
        return saisitCode(call, nature, type, choisi);
    const Answer answer = checkAgainst(call, existe);
    if (answer == Answer::YesRedisplay && choisi && !isEmptyCode(call.value))
        choisi();
    return answer;
}

// --- Code tables

QString FicheSalarie::libelleDeTable(int type, const QString& code)
{
    return libelleCode(NatureCode::CodeTable, code, type);
}

// The handler and the label have the same number. Without its condition, the code is cleared.
void FicheSalarie::codeDeTable(int numero, int type, ValueRef code, std::function<bool()> condition,
                               std::function<void()> choisi)
{
    libelle(numero, [=, this] {
        return !condition || condition() ? libelleDeTable(type, code.text()) : QString();
    });
    onField(numero, [=, this](FieldCall& call) {
        if (call.validating())
            return saisitCode(call, NatureCode::CodeTable, type, choisi);
        defineTableMask(call, type);
        if (!condition || condition())
            return Answer::Yes;
        if (edited() && type != TypeTable::RegimeBase)
            call.value.clear();
        return Answer::Disabled;
    });
}

void FicheSalarie::declareCodesDeTables()
{
    using namespace TypeTable;
    F_RENSSAL& p = personnel_;
    const File<F_TAB> tables = files().add<F_TAB>();

    codeDeTable(31, MotifDepart, p.FP_Societe_.MotifDepart,
                [&p] { return p.FP_Societe_.DateDepart != 0; });
    codeDeTable(33, TypeEntree, p.FP_Etab_.TypeDEntree,
                [&p] { return p.FP_Etab_.DateDEntree != 0; });
    codeDeTable(41, NatureContrat, p.FP_Contrat_.Nature);
    codeDeTable(57, FonctionEntreprise, p.FP_CodeFctEntreprise, {}, [&p, tables] {
        p.FP_Affectation_.EmploiOccupe = tables->TA_Intitule;
        p.FP_CodeEmploi = tables->TA_Variable.CodeTableLiee;
    });
    codeDeTable(77, Pays, p.FP_CodePays);
    codeDeTable(144, EmploiInsee, p.FP_CodeEmploi, {},
                [&p, tables] { p.FP_DAS_.CodeINSEE = tables->TA_CodeEmploiInsee; });
    codeDeTable(166, RegimeBase, p.FP_InfosDADSU_.RegimeBaseOblig,
                [&p] { return p.FP_AutresDADSU_.EnRegBaseOblig != 0; });
    codeDeTable(167, StatutProfessionnel, p.FP_InfosDADSU_.StatutProf);
    codeDeTable(175, PeriodeTravailBTP, p.FP_InfosBTP_.NaturePeriodeTrav);
    codeDeTable(176, QualificationBTP, p.FP_InfosBTP_.QualificationProf);
    codeDeTable(180, Pays, p.FP_Etab_.AL_.Pays);
    codeDeTable(181, Pays, p.FP_Adr_.Pays);
    codeDeTable(188, ConditionTravailIrcantec, {});
    codeDeTable(189, FonctionIrcantec, {});
    codeDeTable(191, Metier, p.FP_InfosDADSUBTP_.CodeMetier);
    codeDeTable(251, RegimeChomage, p.FP_CodeRegimeAssuranceChomage);
    codeDeTable(290, MotifPeriode, p.FP_AutresDADSU_.MotifChangSit);
    codeDeTable(291, Classification, p.FP_CodeClassification, {},
                [&p, tables] { p.FP_Convention = tables->TA_Caisse; });
    // The INSEE code follows the job code when the table has that one.
    enabledIf(145,
              [&p, tables] { return !TABLE_ChercheCode(tables, EmploiInsee, p.FP_CodeEmploi); });

    // A risk always has a scheme.
    auto& risques = p.FP_AutresDADSU_;
    int fonction = 184;
    for (auto* code : {&risques.CodeRisqueMalad, &risques.CodeRisqueAT, &risques.CodeRisqueVPat,
                       &risques.CodeRisqueVSal}) {
        libelle(fonction, [this, code] { return libelleDeTable(RegimeBase, *code); });
        onField(fonction++, [this, code](FieldCall& call) {
            if (!call.validating()) {
                defineTableMask(call, RegimeBase);
                return Answer::Yes;
            }
            if (call.value.text().trimmed().isEmpty())
                call.value.setText(code->text());
            return saisitCode(call, NatureCode::CodeTable, RegimeBase);
        });
    }

    constexpr int premierLibelleArret = 401;
    for (int arret = 0; arret < std::ssize(p.FP_Arret); ++arret) {
        libelle(premierLibelleArret + arret, [this, &periode = p.FP_Arret[arret]] {
            return periode.Debut != 0 ? libelleDeTable(MotifAbsence, periode.Type) : QString();
        });
    }
    onField(40, [this](FieldCall& call) {
        if (call.validating())
            return saisitCode(call, NatureCode::CodeTable, MotifAbsence);
        defineTableMask(call, MotifAbsence);
        return arretDuChamp(personnel_, call.field).Debut != 0 ? Answer::Yes : Answer::Disabled;
    });

    // The record holds the nationality as a number, and the table as a code.
    constexpr int fonctionNationalite = 20;
    constexpr int champNationalite = 21;
    const auto codeNationalite = [&p] {
        return p.FP_.Nation != 0 ? QString::number(p.FP_.Nation).rightJustified(3) : QString();
    };
    bind(groupeLibelles, champNationalite, nationalite_);
    libelle(fonctionNationalite,
            [=, this] { return libelleDeTable(Nationalite, codeNationalite()); });
    onField(fonctionNationalite, [=, this](FieldCall& call) {
        if (!call.validating()) {
            nationalite_ = codeNationalite();
            defineTableMask(call, Nationalite);
            return Answer::Yes;
        }
        const Answer answer = saisitCode(call, NatureCode::CodeTable, Nationalite);
        if (answer == Answer::YesRedisplay)
            personnel_.FP_.Nation = EntierDepuisChaine(call.value.text());
        return answer;
    });
    // Only a foreigner has a residence permit.
    enabledIf(137, [=] {
        return !TABLE_ChercheCode(tables, Nationalite, codeNationalite()) ||
               tables->TA_CodeBilanSocial.text().trimmed() != "L";
    });
}

// --- Where he works

void FicheSalarie::declareAffectation()
{
    constexpr int fonctionConvention = 42;
    constexpr int fonctionDepartement = 43;
    constexpr int fonctionPlanning = 62;
    constexpr int affectationPlanning = 6;

    libelle(fonctionConvention, [this] {
        return libelleCode(NatureCode::ConventionCollective,
                           personnel_.FP_Affectation2_Convention.Convention);
    });
    onValidate(fonctionConvention, [this](FieldCall& call) {
        return saisitCode(call, NatureCode::ConventionCollective);
    });

    auto& affectation = personnel_.FP_Affectation_;
    const std::array niveaux{&affectation.Departement, &affectation.Service, &affectation.Unite,
                             &affectation.Categorie};
    for (int niveau = 0; niveau < std::ssize(niveaux); ++niveau) {
        libelle(fonctionDepartement + niveau, [niveau, code = niveaux[niveau]] {
            return libelleCode(NatureCode::UniteOrganisation, *code, niveau);
        });
        onValidate(fonctionDepartement + niveau, [this, niveau](FieldCall& call) {
            return saisitCode(call, NatureCode::UniteOrganisation, niveau);
        });
    }

    const auto planning = [this](const QString& code) {
        const File<F_GHRTAB> plannings = files().add<F_GHRTAB>();
        PrepareCleTableEvenement(plannings, affectationPlanning, code);
        return found(SCHERCHER(plannings, 1)) ? std::optional(plannings->GT_Intitule.text())
                                              : std::nullopt;
    };
    libelle(fonctionPlanning,
            [=, this] { return planning(personnel_.FP_GHR_CodePAM).value_or(""); });
    onValidate(fonctionPlanning, [=, this](FieldCall& call) {
        return saisitCodeSansListe(call, NatureCode::TableEvenements, affectationPlanning,
                                   [&] { return planning(call.value.text()).has_value(); });
    });
}

void FicheSalarie::declareEtablissement()
{
    constexpr int fonctionEtablissement = 32;
    constexpr int fonctionAutreEtablissement = 157;
    constexpr int libelleAgglomerant = 404;
    const File<F_ETA> etablissement = files().add<F_ETA>();
    const auto nomDe = [](const ShortString<5>& code) {
        return [&code] { return libelleCode(NatureCode::Etablissement, code); };
    };
    libelle(fonctionEtablissement, nomDe(personnel_.FP_Etab_.Code));
    libelle(fonctionAutreEtablissement, nomDe(personnel_.FP_InfosBTP_.Etablissement));
    libelle(libelleAgglomerant, nomDe(personnel_.FP_Fiscales_.EtabAgglomerant));

    const auto rejoint = [this, etablissement] {
        personnel_.FP_Conges_.MoisCloture = etablissement->ET_ClotureConges[0];
        personnel_.FP_InfosBTP_.Etablissement = etablissement->ET_Code;
        personnel_.FP_Etab_.LieuDifferent = 0;
        personnel_.FP_Affectation2_Convention.Convention =
            conventionParDefaut(*this, &*etablissement);
        if (creating())
            personnel_.FP_InfosDADSU_.SiretLieuDeTrav = siretDe(*etablissement);
    };
    onValidate(fonctionEtablissement, [this, rejoint](FieldCall& call) {
        return saisitCode(call, NatureCode::Etablissement, 0, rejoint);
    });
    onValidate(fonctionAutreEtablissement,
               [this](FieldCall& call) { return saisitCode(call, NatureCode::Etablissement); });
}

void FicheSalarie::declarePostes()
{
    enum Genre { TypeEmploi = 0, Poste = 1 };
    const File<F_POSTE> postes = files().add<F_POSTE>();

    const auto reprendPoste = [this, postes] {
        const F_POSTE poste = *postes;
        if (MAIN_AfficheMessage(Boite::Question, messageReprendrePoste) != Reponse::Oui)
            return;
        const auto take = [](ShortString<10>& niveau, const ShortString<10>& duPoste) {
            if (!duPoste.isBlank())
                niveau = duPoste;
        };
        auto& affectation = personnel_.FP_Affectation_;
        take(affectation.Departement, poste.PCC_Departement);
        take(affectation.Service, poste.PCC_Service);
        take(affectation.Unite, poste.PCC_Unite);
        take(affectation.Categorie, poste.PCC_Categorie);
        personnel_.FP_EmploiType = poste.PCC_EmploiType;
    };

    const auto declare = [&](int fonction, Genre genre, NatureCode nature,
                             const ShortString<10>& code, std::function<void()> choisi) {
        libelle(fonction, [postes, genre, &code] {
            PrepareClePoste(postes, genre, code);
            return found(SCHERCHER(postes, 1)) ? postes->PCC_Intitule.text() : QString();
        });
        onField(fonction, [=, this](FieldCall& call) {
            if (!call.validating()) {
                const TMasqueCode masque = SocieteCourante->DonneParforGCC().DonneMasquePoste();
                DefinitMasqueCode(masque.Forme, QLatin1Char(masque._Alphanum),
                                  QLatin1Char(masque._Numerique), QLatin1Char(masque._Alphabetique),
                                  masque.Justification);
                ReformateChamp(call.field);
                return Answer::Yes;
            }
            const auto existe = [&] {
                PrepareClePoste(postes, genre, call.value.text());
                return found(SCHERCHER(postes, 1));
            };
            return saisitCodeSansListe(call, nature, genre, existe, choisi);
        });
    };
    declare(17, Poste, NatureCode::Poste, personnel_.PCC_Poste, reprendPoste);
    declare(204, TypeEmploi, NatureCode::TypeEmploi, personnel_.FP_EmploiType, {});
}

// His superior, his two deputies and his assistant.
void FicheSalarie::declareHierarchie()
{
    constexpr int fonctionSuperieur = 205;
    constexpr int fonctionNiveau = 209;
    const std::array roles{&personnel_.FP_MatriculeSuperieurHie, &personnel_.FP_MatriculeSuppleant,
                           &personnel_.FP_MatriculeSuppleant_2, &personnel_.FP_MatriculeAssistant};
    const File<F_SAL> collegue = collegues_.files().add<F_SAL>();
    const auto exists = [collegue](const QString& code) {
        return found(ChercheSalarie(collegue, code)) && !estCodeReserve(*collegue);
    };

    const auto saisit = [=, this](FieldCall& call, const ShortString<10>* role) {
        if (call.zoom() &&
            !hasCode(ChoisitCodeParNature({collegues_, NatureCode::Salarie, call.value, true})))
            return Answer::No;
        const QString code = call.value.text();
        const auto taken = [&](const ShortString<10>* autre) {
            return autre != role && *autre == code;
        };
        if (call.changed() && !code.trimmed().isEmpty() &&
            (personnel_.SA_Matricule == code || std::ranges::any_of(roles, taken))) {
            MAIN_AfficheMessage(Boite::Information, messageRoleEnDouble);
            return Answer::No;
        }
        return checkAgainst(call, [&] { return exists(code); });
    };

    for (int rang = 0; rang < std::ssize(roles); ++rang) {
        ShortString<10>* role = roles[rang];
        const auto applies = [this, rang] {
            return rang == 0 || personnel_.FP_NiveauHierarchique != 0;
        };
        libelle(fonctionSuperieur + rang, [=] {
            return applies() && !role->isBlank() && exists(*role)
                       ? collegue->SA_Prenom.text() + ' ' + collegue->SA_Nom.text()
                       : QString();
        });
        dependant(
            fonctionSuperieur + rang, applies, [role] { role->clear(); },
            [=](FieldCall& call) { return saisit(call, role); });
    }
    dependant(fonctionNiveau, {});
}

} // namespace ravo

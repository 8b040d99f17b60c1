// The fields of the employee record that hold the code of another record, and their labels.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/category_change.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/employees/declaration_codes.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/record/field_numbers.h"
#include "toolkit/common/category_model.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int messageReprendrePoste = 475;
constexpr int messageRoleEnDouble = 918;

void defineTableMask(FieldCall& call, int type)
{
    TABLE_DefinitMasqueCode(type);
    ReformateChamp(call.field);
}

void definePostMask(FieldCall& call, GenrePoste genre)
{
    definitMasqueDesPostes(genre);
    ReformateChamp(call.field);
}

} // namespace

Answer FicheSalarie::enterCode(FieldCall& call, NatureCode nature, int type,
                               const std::function<void()>& choisi)
{
    if (!call.changed() && !call.zoom())
        return Answer::Yes;
    const auto& identite = personnel_.FP_Identite_;
    const IssueCode issue =
        ChoisitCodeParNature({.owner = *this,
                              .nature = nature,
                              .code = call.value,
                              .liste = call.zoom(),
                              .type = type,
                              .intitule = nature == NatureCode::CompteAuxiliaire
                                              ? identite.Nom.text() + ' ' + identite.Prenom.text()
                                              : QString()});
    if (issue == IssueCode::Refuse)
        return Answer::No;
    if (issue == IssueCode::Vide)
        call.value.clear();
    else if (choisi && call.changed())
        choisi();
    return Answer::YesRedisplay;
}

// Greyed while there is neither a list to pick from nor any code that could be typed.
void FicheSalarie::codeSansListe(ValueRef code, NatureCode nature, int type,
                                 const RecordFile& fichier,
                                 std::function<std::optional<QString>(const QString&)> titre,
                                 std::function<void()> choisi)
{
    libelle(code, [=] { return titre(code.text()).value_or(""); });
    onField(FieldKey::value(code), [=, this](FieldCall& call) {
        const bool typed = !call.value.text().trimmed().isEmpty();
        if (!call.validating()) {
            if (nature == NatureCode::Poste || nature == NatureCode::TypeEmploi)
                definePostMask(call, GenrePoste(type));
            const bool usable = typed || findChooser(nature) || hasRecord(SPREMIERE(fichier, 1));
            return usable ? Answer::Yes : Answer::Disabled;
        }
        if (findChooser(nature))
            return enterCode(call, nature, type, choisi);
        const Answer answer = checkCode(call, [&] { return titre(call.value.text()).has_value(); });
        if (answer == Answer::YesRedisplay && typed && choisi)
            choisi();
        return answer;
    });
}

// --- Code tables

QString FicheSalarie::libelleDeTable(int type, const QString& code)
{
    return libelleCode(NatureCode::CodeTable, code, type);
}

// Without its condition, the code is cleared.
void FicheSalarie::codeDeTable(ValueRef code, int type, std::function<bool()> condition,
                               std::function<void(const QString&)> change)
{
    libelle(code, [=, this] {
        return !condition || condition() ? libelleDeTable(type, code.text()) : QString();
    });
    const int regle = nombreDeRegles_++;
    onField(FieldKey::value(code), [=, this](FieldCall& call) {
        if (call.validating()) {
            const Answer answer = enterCode(call, NatureCode::CodeTable, type);
            if (change && accepts(answer) && call.changed())
                change(call.value.text());
            return answer;
        }
        defineTableMask(call, type);
        const auto efface = [&] {
            if (type != TypeTable::RegimeBase)
                call.value.clear();
        };
        return applies(regle, !condition || condition(), efface) ? Answer::Yes : Answer::Disabled;
    });
}

void FicheSalarie::declareCodesDeTables()
{
    using namespace TypeTable;
    F_RENSSAL& p = personnel_;
    const File<F_TAB> tables = files().add<F_TAB>();

    const auto proposeStatuts = [this] {
        saisie_.proposeCategorieDEffectif();
        saisie_.proposeStatuts();
    };

    codeDeTable(
        p.FP_Societe_.MotifDepart, MotifDepart, [&p] { return p.FP_Societe_.DateDepart != 0; },
        [this, &p](const QString& code) {
            putMotifDeDepart(p, code);
            // A new date has asked already.
            if (p.FP_Societe_.DateDepart == lue_.FP_Societe_.DateDepart &&
                changeSonDepart(lue_, p) && departDejaPaye(p))
                proposeSonComplementaire();
        });
    codeDeTable(p.FP_Etab_.TypeDEntree, TypeEntree, [&p] { return p.FP_Etab_.DateDEntree != 0; });
    codeDeTable(p.FP_Contrat_.Nature, NatureContrat, {}, [this, &p](const QString& code) {
        p.FP_Contrat_.Nature = code;
        saisie_.proposeCategorieDEffectif();
    });
    codeDeTable(p.FP_CodeFctEntreprise, FonctionEntreprise, {},
                [this, &p, proposeStatuts](const QString& code) {
                    takeFonction(p, lue_, code);
                    proposeStatuts();
                });
    codeDeTable(p.FP_CodePays, Pays);
    codeDeTable(p.FP_CodeEmploi, EmploiInsee, {}, [this, &p, proposeStatuts](const QString& code) {
        takeEmploi(p, lue_, code);
        proposeStatuts();
    });
    codeDeTable(p.FP_InfosDADSU_.RegimeBaseOblig, RegimeBase,
                [&p] { return p.FP_AutresDADSU_.EnRegBaseOblig != 0; });
    codeDeTable(p.FP_InfosDADSU_.StatutProf, StatutProfessionnel);
    codeDeTable(p.FP_InfosBTP_.NaturePeriodeTrav, PeriodeTravailBTP);
    codeDeTable(p.FP_InfosBTP_.QualificationProf, QualificationBTP);
    codeDeTable(p.FP_Etab_.AL_.Pays, Pays);
    codeDeTable(p.FP_Adr_.Pays, Pays);
    codeDeTable(p.FP_Adr2_.Pays, Pays);
    for (auto& periode : p.FP_ZIRCANTEC_.Per_) {
        codeDeTable(periode.CTravail, ConditionTravailIrcantec);
        codeDeTable(periode.CFonction, FonctionIrcantec);
    }
    codeDeTable(p.FP_InfosDADSUBTP_.CodeMetier, Metier);
    codeDeTable(p.FP_CodeRegimeAssuranceChomage, RegimeChomage);
    // The PCS code follows the job when the table gives it.
    enabledIf(p.FP_DAS_.CodeINSEE, [&p, tables] {
        return !TABLE_ChercheCode(tables, EmploiInsee, p.FP_CodeEmploi) ||
               tables->TA_CodeEmploiInsee.isBlank();
    });
    onValidate(p.FP_DAS_.CodeINSEE, [&p, proposeStatuts](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        p.FP_DAS_.CodeINSEE = call.value.text();
        proposeStatuts();
        return Answer::YesRedisplay;
    });

    // A risk always has a scheme.
    auto& risques = p.FP_AutresDADSU_;
    for (auto* code : {&risques.CodeRisqueMalad, &risques.CodeRisqueAT, &risques.CodeRisqueVPat,
                       &risques.CodeRisqueVSal}) {
        libelle(*code, [this, code] { return libelleDeTable(RegimeBase, *code); });
        onField(*code, [this, code](FieldCall& call) {
            if (!call.validating()) {
                defineTableMask(call, RegimeBase);
                return Answer::Yes;
            }
            if (call.value.text().trimmed().isEmpty())
                call.value.setText(code->text());
            return enterCode(call, NatureCode::CodeTable, RegimeBase);
        });
    }

    for (TPeriodeArret& arret : p.FP_Arret) {
        libelle(arret.Type, [this, &arret] {
            return arret.Debut != 0 ? libelleDeTable(MotifAbsence, arret.Type) : QString();
        });
        onField(arret.Type, [this, &arret](FieldCall& call) {
            if (call.validating())
                return enterCode(call, NatureCode::CodeTable, MotifAbsence);
            defineTableMask(call, MotifAbsence);
            return arret.Debut != 0 ? Answer::Yes : Answer::Disabled;
        });
    }

    bind("nationalite", nationalite_);
    libelle(nationalite_, [this, &p] { return libelleDeTable(Nationalite, codeNationalite(p)); });
    onField(nationalite_, [this, &p](FieldCall& call) {
        if (!call.validating()) {
            nationalite_ = codeNationalite(p);
            defineTableMask(call, Nationalite);
            return Answer::Yes;
        }
        const Answer answer = enterCode(call, NatureCode::CodeTable, Nationalite);
        if (answer == Answer::YesRedisplay)
            personnel_.FP_.Nation = EntierDepuisChaine(call.value.text());
        return answer;
    });
    // Only a foreigner has a residence permit.
    enabledIf(ChampFiche::TitreDeSejour, [tables, &p] {
        return !TABLE_ChercheCode(tables, Nationalite, codeNationalite(p)) ||
               tables->TA_CodeBilanSocial.text().trimmed() != "L";
    });
}

// Their lists offer only a part of their tables.
void FicheSalarie::declareCodesRestreints()
{
    const auto code = [this](const FieldKey& champ, int type, const FieldHandler& saisit) {
        onField(champ, [=](FieldCall& call) {
            if (call.validating())
                return call.changed() || call.zoom() ? saisit(call) : Answer::Yes;
            defineTableMask(call, type);
            return Answer::Yes;
        });
    };
    libelle(personnel_.FP_AutresDADSU_.MotifChangSit, [this] {
        const QString motif = personnel_.FP_AutresDADSU_.MotifChangSit;
        const QString titre = libelleDeTable(TypeTable::MotifPeriode, motif);
        return titre.isEmpty() ? titreDuCodeDNA(motif).value_or("") : titre;
    });
    code(personnel_.FP_AutresDADSU_.MotifChangSit, TypeTable::MotifPeriode, [](FieldCall& call) {
        return enterMotifDePeriode(call) == IssueCode::Refuse ? Answer::No : Answer::YesRedisplay;
    });

    libelle(personnel_.FP_CodeClassification,
            [this] { return titreDeLaClassification(personnel_); });
    code(personnel_.FP_CodeClassification, TypeTable::Classification,
         [this](FieldCall& call) { return enterClassification(call, personnel_); });
}

// --- Where he works

// The statuses follow, and the payslip model may have to: another one has other contributions.
void FicheSalarie::changeCategorie(const F_ORG& categorie)
{
    ravo::changeCategorie(personnel_, lue_, categorie);
    const int actuel = personnel_.FP_Salaire_.BulletinModele;
    if (actuel == 0)
        return;
    if (const auto modele =
            demandeModeleDeLaCategorie(*this, categorie.OR_Code, actuel, personnel_.SA_Matricule))
        saisie_.changeModele(*modele);
}

void FicheSalarie::declareAffectation()
{
    constexpr int affectationPlanning = 6;

    auto& convention = personnel_.FP_Affectation2_Convention.Convention;
    libelle(convention,
            [&convention] { return libelleCode(NatureCode::ConventionCollective, convention); });
    onValidate(convention, [this](FieldCall& call) {
        return enterCode(call, NatureCode::ConventionCollective);
    });

    auto& affectation = personnel_.FP_Affectation_;
    const std::array niveaux{&affectation.Departement, &affectation.Service, &affectation.Unite,
                             &affectation.Categorie};
    for (int niveau = 0; niveau < std::ssize(niveaux); ++niveau) {
        libelle(*niveaux[niveau], [niveau, code = niveaux[niveau]] {
            return libelleCode(NatureCode::UniteOrganisation, *code, niveau);
        });
        const bool isCategorie = niveaux[niveau] == &affectation.Categorie;
        onValidate(*niveaux[niveau], [=, this](FieldCall& call) {
            return enterCode(call, NatureCode::UniteOrganisation, niveau,
                             isCategorie ? [this] { changeCategorie(*files().add<F_ORG>()); }
                                         : std::function<void()>());
        });
    }

    const File<F_GHRTAB> plannings = files().add<F_GHRTAB>();
    const auto titreDuPlanning = [plannings](const QString& code) {
        PrepareCleTableEvenement(plannings, affectationPlanning, code);
        return found(SCHERCHER(plannings, 1)) ? std::optional(plannings->GT_Intitule.text())
                                              : std::nullopt;
    };
    codeSansListe(personnel_.FP_GHR_CodePAM, NatureCode::TableEvenements, affectationPlanning,
                  plannings, titreDuPlanning);

    constexpr int groupePlanning = 219;
    const auto planning = std::make_shared<F_GHRTAB>();
    bindGroup(groupePlanning, [=, this](int numero) {
        *planning = titreDuPlanning(personnel_.FP_GHR_CodePAM) ? *plannings : F_GHRTAB();
        return ResoutAdresseTableEvenement(*planning, numero);
    });
}

void FicheSalarie::declareEtablissement()
{
    const File<F_ETA> etablissement = files().add<F_ETA>();
    const auto champ = [this](ShortString<5>& code, const std::function<void()>& choisi) {
        libelle(code, [&code] { return libelleCode(NatureCode::Etablissement, code); });
        onValidate(code, [this, choisi](FieldCall& call) {
            return enterCode(call, NatureCode::Etablissement, 0, choisi);
        });
    };
    champ(personnel_.FP_InfosBTP_.Etablissement, {});
    champ(personnel_.FP_Fiscales_.EtabAgglomerant, {});

    // One without any account is paid for by another.
    const auto manqueUnCompte = [this](const F_ETA& site, int numero) {
        const File<F_RIB> comptes = files().add<F_RIB>();
        PrepareCleRib(comptes, 0, site.ET_Code, numero);
        if (found(SCHERCHER(comptes, 1)))
            return false;
        PrepareCleRib(comptes, 0, site.ET_Code, 0);
        return hasRecord(SCHERCHER(comptes, 1)) && comptes->RI_Type_Rib == 0 &&
               comptes->ET_Code.text() == site.ET_Code.text();
    };
    champ(personnel_.FP_Etab_.Code, [this, etablissement, manqueUnCompte] {
        const auto& banque = personnel_.FP_Banque;
        const int compte = banque._ChoixEtab ? banque._Choix_Etab_2 : banque._Etablissement_1;
        if (manqueUnCompte(*etablissement, compte))
            MAIN_AfficheBoite(Boite::Information, programText(u"ECH001").arg(compte));
        saisie_.changeEtablissement(*etablissement);
        if (creating())
            personnel_.FP_InfosDADSU_.SiretLieuDeTrav = siretDe(*etablissement);
    });
}

void FicheSalarie::declarePostes()
{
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
        const QString superieur = superieurSelonLePoste(poste);
        if (!superieur.isEmpty() && personnel_.SA_Matricule != superieur)
            personnel_.FP_MatriculeSuperieurHie = superieur;
    };

    // It leaves the buffer on the post that was typed.
    const auto titre = [postes](GenrePoste genre) {
        return [=](const QString& code) {
            PrepareClePoste(postes, int(genre), code);
            return found(SCHERCHER(postes, 1)) ? std::optional(postes->PCC_Intitule.text())
                                               : std::nullopt;
        };
    };
    codeSansListe(personnel_.PCC_Poste, NatureCode::Poste, int(GenrePoste::Poste), postes,
                  titre(GenrePoste::Poste), reprendPoste);
    codeSansListe(personnel_.FP_EmploiType, NatureCode::TypeEmploi, int(GenrePoste::EmploiType),
                  postes, titre(GenrePoste::EmploiType));
}

// His superior, his two deputies and his assistant.
void FicheSalarie::declareHierarchie()
{
    const std::array roles{&personnel_.FP_MatriculeSuperieurHie, &personnel_.FP_MatriculeSuppleant,
                           &personnel_.FP_MatriculeSuppleant_2, &personnel_.FP_MatriculeAssistant};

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
        return checkCode(call, [&] { return nomDuSalarie(code).has_value(); });
    };

    for (int rang = 0; rang < std::ssize(roles); ++rang) {
        ShortString<10>* role = roles[rang];
        const auto applies = [this, rang] {
            return rang == 0 || personnel_.FP_NiveauHierarchique != 0;
        };
        libelle(*role, [=] { return applies() ? nomDuSalarie(*role).value_or("") : QString(); });
        dependant(
            *role, applies, [role] { role->clear(); },
            [=](FieldCall& call) { return saisit(call, role); });
    }
}

} // namespace ravo

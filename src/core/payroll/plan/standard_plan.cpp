#include "core/payroll/plan/standard_plan.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/payroll/plan/plan_writer.h"
#include "core/platform/paths.h"

namespace ravo {

namespace {

constexpr int LastCodeTable = 33;
constexpr int LastOrganisationKind = 6;

// The one clause of an entry.
const PlanClause& onlyClause(const PlanEntry& entry, const QString& keyword)
{
    if (entry.clauses.size() != 1 || entry.clauses.front().keyword != keyword)
        entry.refuse("une seule clause est attendue : " + keyword);
    return entry.clauses.front();
}

void writeGroup(PlanWriter& writer, const PlanEntry& entry)
{
    F_GROUPE groupe;
    groupe.GRP_Code = entry.codeWithin(groupe.GRP_Code.capacity);
    groupe.GRP_Intitule = entry.titleWithin(groupe.GRP_Intitule.capacity);
    writer.create(entry, groupe);
}

void readDeclarationClause(const PlanClause& clause, F_KES& caisse)
{
    auto& ducs = caisse.KE_DUCS_;
    if (clause.keyword == "organisme") {
        ducs.CodeOrganisme = clause.word(0);
    } else if (clause.keyword == "codes") {
        ducs.Code.Longueur = Byte(clause.integer(0, 1, ducs.Code.Forme.capacity));
        ducs.Code.Forme = QString(ducs.Code.Longueur, u'A');
        if (clause.words.value(1) == "racine")
            ducs.Racine = Byte(clause.integer(2, 1, ducs.Code.Longueur));
    } else if (clause.keyword == "periodicite") {
        constexpr int moisPuisAnnee = 1;
        constexpr int trimestrePuisAnnee = 4;
        caisse.KE_PeriodeVersement = Byte(clause.choice(0, {"mois", "trimestre"}));
        ducs.P_.Periodicite = caisse.KE_PeriodeVersement == 0 ? moisPuisAnnee : trimestrePuisAnnee;
    } else if (clause.keyword == "arrondi") {
        ducs.P_.Base.Arrondi = ducs.P_.Montant.Arrondi =
            clause.choice(0, {"euro", "centime"}) == 0 ? TypeArrondi::Entier : TypeArrondi::Centime;
    } else if (clause.keyword == "echeance") {
        constexpr Byte debutDuMoisSuivant = 2;
        const TRegleJour rule{debutDuMoisSuivant, Int16(clause.integer(0, 1, 31) - 1)};
        ducs.P_.Exigible = ducs.P_.LimitDepot = ducs.P_.Paiement = rule;
    } else {
        clause.refuseKeyword();
    }
}

void writeFund(PlanWriter& writer, const PlanEntry& entry)
{
    F_KES caisse;
    initialiseCaisse(caisse);
    caisse.KE_Code = entry.number(LargestCode);
    caisse.KE_Intitule1 = entry.titleWithin(caisse.KE_Intitule1.capacity);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "nom")
            caisse.KE_Intitule2 = clause.words.join(' ');
        else if (clause.keyword == "nature")
            caisse.KE_NatureOrganisme = Byte(clause.choice(
                0, {"urssaf", "chomage", "retraite", "prevoyance", "mutuelle", "autre"}));
        else if (clause.keyword == "destinataire")
            caisse.KE_OrgDestin = clause.word(0);
        else
            readDeclarationClause(clause, caisse);
    }
    writer.create(entry, caisse);
}

void writeDucsCode(PlanWriter& writer, const PlanEntry& entry)
{
    F_TAB code;
    code.TA_TypeTable = TypeTable::CodeDUCS;
    code.TA_Code = entry.codeWithin(code.TA_Code.capacity);
    code.TA_Intitule = entry.titleWithin(code.TA_Intitule.capacity);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "caisse")
            code.TA_Caisse = clause.integer(0, 1, LargestCode);
        else if (clause.keyword == "forfait")
            code.TA_CodeDasCRC = "F";
        else if (clause.keyword == "groupe")
            code.TA_TypeTable = TypeTable::RuptureDUCS;
        else
            clause.refuseKeyword();
    }
    const auto caisses = writer.file<F_KES>();
    PoseCleNumero(*caisses, code.TA_Caisse);
    if (!found(SCHERCHER(caisses, 1)))
        entry.refuse("la caisse n'existe pas");
    if (code.TA_TypeTable == TypeTable::CodeDUCS)
        code.TA_MontantEDI =
            TObjetDUCS::TypeMontantEDI(caisses->KE_DUCS_.CodeOrganisme, code.TA_Code);
    writer.create(entry, code);
}

void writeCode(PlanWriter& writer, const PlanEntry& entry)
{
    F_TAB code;
    if (entry.clauses.empty() || entry.clauses.front().keyword != "table")
        entry.refuse("la première clause doit être table");
    code.TA_TypeTable = Byte(entry.clauses.front().integer(0, 0, LastCodeTable));
    const std::map<QString, ValueRef> texts = {{"dadsu", code.TA_CodeDADSU},
                                               {"crc", code.TA_CodeDasCRC},
                                               {"mouvement", code.TA_CodeMouvement},
                                               {"iso", code.TA_CodeISO2},
                                               {"chomage", code.TA_CodeASS},
                                               {"formation", code.TA_CodeCerfa2483},
                                               {"complement", code.TA_Variable.CodeMotifDebutPer},
                                               {"pays", code.TA_Variable.CodeTableLiee},
                                               {"liee", code.TA_Variable.CodeTableLiee}};
    for (const PlanClause& clause : entry.clauses | std::views::drop(1)) {
        const auto text = texts.find(clause.keyword);
        if (text != texts.end()) {
            ValueRef(text->second).setText(clause.word(0));
        } else if (clause.keyword == "locale") {
            code.TA_CodeBilanSocial = "L";
        } else if (clause.keyword == "bilan") {
            code.TA_CodeBilanSocial = QString::number(clause.integer(0, 0, 99));
        } else if (clause.keyword == "nature") {
            code.TA_TypeOrganismeDestinataire = Byte(clause.integer(0, 0, LastOrganisationKind));
        } else if (clause.keyword == "effectif") {
            code.TA_CompterDansDUE = 1;
        } else if (clause.keyword == "contrat") {
            code.TA_NatureDeContrat = Byte(clause.integer(0, 0, 3));
        } else if (clause.keyword == "motifs") {
            const auto motif = [&](int index) { return clause.word(index).remove('-'); };
            code.TA_Variable.CodeMotifDebutPer = motif(0);
            code.TA_Variable.CodeMotifFinPer = motif(1);
            enum Genre : Byte { Debut, LesDeux, Fin };
            code.TA_TypeMotifPeriodeDASU = motif(1).isEmpty()   ? Debut
                                           : motif(0).isEmpty() ? Fin
                                                                : LesDeux;
        } else {
            clause.refuseKeyword();
        }
    }
    code.TA_Code = codeDeTableComplet(code.TA_TypeTable, entry.codeWithin(code.TA_Code.capacity));
    code.TA_Intitule = entry.titleWithin(code.TA_Intitule.capacity);
    writer.create(entry, code);
}

void changeDefinition(const PlanEntry& entry, std::array<TDefinitionHeures, 3>& definition)
{
    for (const PlanClause& clause : entry.clauses) {
        const bool counted = clause.keyword == "cumuls";
        if (!counted && clause.keyword != "sauf")
            clause.refuseKeyword();
        for (const auto& [cumul, sign] : signedNumbers(clause)) {
            if (!isSetMember(cumul))
                clause.refuse(QString("le cumul %1 n'existe pas").arg(cumul));
            TDefinitionHeures& range = definition[BSEL_D_ClasseCumul(cumul)];
            range.Plus.set(BSEL_D_IndiceCumul(cumul), counted && sign > 0);
            range.Moins.set(BSEL_D_IndiceCumul(cumul), counted && sign < 0);
        }
    }
}

void setReverseMode(PlanWriter& writer, const PlanEntry& entry, F_PAI& pai)
{
    auto& modes = pai.PP_CalculEnvers_.Modes;
    if (entry.clauses.size() != 2 || entry.clauses[0].keyword != "mode" ||
        entry.clauses[1].keyword != "rubrique")
        entry.refuse("deux clauses sont attendues : mode et rubrique");
    auto& mode = modes[entry.clauses[0].integer(0, 1, int(modes.size())) - 1];
    mode.Rubrique = writer.item(entry.clauses[1], 0);
    mode.Intitule = entry.titleWithin(mode.Intitule.capacity);
}

// What the certificates read.
bool setCertificateParameter(const PlanEntry& entry, F_PAI& pai)
{
    const std::pair<const char*, Int16*> cumuls[] = {
        {"chomage-heures", &pai.PP_EA_ASSEDIC_NbHeuresTrav},
        {"chomage-jours", &pai.PP_EA_ASSEDIC_NbJours},
        {"maladie-heures", &pai.PP_EA_MALADIE_NbHReelles},
        {"maladie-complet", &pai.PP_EA_MALADIE_NbHComplet},
    };
    for (const auto& [name, value] : cumuls) {
        if (entry.code == name) {
            *value = signedNumbers(onlyClause(entry, "cumuls")).front().first;
            return true;
        }
    }
    const auto setLabel = [&entry](auto& labels) {
        labels[onlyClause(entry, "ligne").integer(0, 1, int(labels.size())) - 1] =
            entry.titleWithin(labels[0].capacity);
        return true;
    };
    return (entry.code == "chomage-prime" && setLabel(pai.PP_EA_ASSEDIC_PrimesIndem)) ||
           (entry.code == "solde-somme" && setLabel(pai.PP_EA_SOLDE_SommesPercues));
}

void setParameter(PlanWriter& writer, const PlanEntry& entry)
{
    F_PAI& pai = SocieteCourante->DonnePAI().fiche();
    if (entry.code == "calcul-envers") {
        setReverseMode(writer, entry, pai);
    } else if (entry.code == "repos-solde" || entry.code == "repos-reporte") {
        const PlanClause& compteurs = onlyClause(entry, "compteurs");
        for (int index = 0; index < compteurs.words.size(); ++index) {
            const int compteur = compteurs.integer(index, 1, CompteurLibre::Nombre);
            pai.PP_GHR_ModeCalcul_Compteurs[compteur - 1] = entry.code == "repos-solde"
                                                                ? CompteurLibre::SoldeCourant
                                                                : CompteurLibre::ReporteLeReste;
        }
    } else if (entry.code == "titres-restaurant") {
        pai.PP_RubriqueCmdTitreResto = writer.item(onlyClause(entry, "rubrique"), 0);
    } else if (entry.code == "heures-supplementaires") {
        for (const auto& [cumul, sign] : signedNumbers(onlyClause(entry, "cumuls")))
            BSEL_D_ModifieCumulEnsemble(pai.PP_DefHeuresSup.Ensembles, sign < 0, cumul);
    } else if (entry.code == "heures-absence") {
        changeDefinition(entry, pai.PP_DefAbsence_);
    } else if (entry.code == "heures-travaillees") {
        changeDefinition(entry, pai.PP_DefTotalHTrav_);
    } else if (entry.code == "heures-remunerees") {
        changeDefinition(entry, pai.PP_DefHeuresRemunerees_);
    } else if (entry.code == "compte-des-salaries") {
        pai.PP_CollectifSalarie = accountNamed(onlyClause(entry, "compte"));
    } else if (entry.code == "compte-d-attente") {
        pai.PP_GeneralAttente = accountNamed(onlyClause(entry, "compte"));
    } else if (entry.code == "section-d-attente") {
        pai.PP_AnalytiqueAttente = accountNamed(onlyClause(entry, "section"));
    } else if (entry.code == "epargne-brut") {
        pai.PP_CstBrutEpargne = writer.value(onlyClause(entry, "valeur"), 0);
    } else if (entry.code == "epargne-anciennete") {
        pai.PP_CstAncienneteEpargne = writer.value(onlyClause(entry, "valeur"), 0);
    } else if (!setCertificateParameter(entry, pai)) {
        entry.refuse("paramètre inconnu");
    }
}

void writeAssistantQuestion(PlanWriter& writer, const PlanEntry& entry)
{
    F_QUESTION question;
    question.QUEST_Code = entry.codeWithin(question.QUEST_Code.capacity);
    question.QUEST_Intitule = entry.titleWithin(question.QUEST_Intitule.capacity);
    question.QUEST_NatureDeLaQuestion = NatureQuestion::Assistant;
    question.QUEST_TypeDeLaQuestion = TypeReponse::NonOui;
    question.QUEST_EnActivite = 1;
    writer.create(entry, question);
}

struct PlanFile {
    const char* name;
    void (*write)(PlanWriter&, const PlanEntry&);
};

ResultatPlan load(const QString& folder, std::initializer_list<PlanFile> files)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    try {
        PlanWriter writer(folder);
        Transaction transaction;
        for (const PlanFile& file : files) {
            for (const PlanEntry& entry : writer.entries(file.name))
                file.write(writer, entry);
        }
        writer.checkReferences();
        if (!pai.Sauve() || !transaction.commit())
            throw PlanError(folder, "le plan ne peut être enregistré");
        SocieteCourante->DonneParforGHR().Charge();
        ActualiseLibellesSociete();
        return {};
    } catch (const PlanError& error) {
        pai.Charge();
        return {QString::fromUtf8(error.what())};
    }
}

} // namespace

QString dossierDuPlanStandard()
{
    return dataFolder() + "plan/";
}

ResultatPlan ChargePlanStandard(const QString& dossier)
{
    return load(dossier, {{"groupes.txt", writeGroup},
                          {"taux.txt", writeConstant},
                          {"constantes.txt", writeConstant},
                          {"valeurs.txt", writeConstant},
                          {"cumuls.txt", writeCumul},
                          {"caisses.txt", writeFund},
                          {"codes-ducs.txt", writeDucsCode},
                          {"rubriques.txt", writeItem},
                          {"constantes-temps.txt", writeConstant},
                          {"questions.txt", writeQuestion},
                          {"natures.txt", writeNature},
                          {"temps.txt", writeTimeSheet},
                          {"tables.txt", writeCode},
                          {"tables-grh.txt", writeHrCode},
                          {"indicateurs.txt", writeIndicator},
                          {"competences.txt", writeSkillScale},
                          {"comptes.txt", writeAccount},
                          {"journaux.txt", writeJournal},
                          {"ecritures.txt", writeEntryModel},
                          {"billets.txt", writeDenomination},
                          {"reponses.txt", writeAssistantQuestion},
                          {"montants.txt", writeAmount},
                          {"parametres.txt", setParameter}});
}

ResultatPlan ChargeModelesStandard(const QString& dossier)
{
    return load(dossier, {{"modeles.txt", writeModel}});
}

} // namespace ravo

// The questions that payslips ask, their answers, and actions.
#include "core/database/file_set.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_ACTE.h"
#include "core/datamodel/records/F_ACTION.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/field_input.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/questions/answers.h"
#include "core/payroll/questions/given_choices.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/kinds/records/replaced_lines.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

std::optional<F_QUESTION> readQuestion(const ShortString<10>& code)
{
    const auto questions = openFile<F_QUESTION>();
    PrepareCleQuestion(questions, code);
    return found(SCHERCHER(questions, 2)) ? std::optional(*questions) : std::nullopt;
}

void prepareQuestion(RecordBytes fiche)
{
    ficheDe<F_QUESTION>(fiche).QUEST_EnActivite = 1;
}

// What the answer goes to: an item, or a constant that holds a value of its own.
static int verifyLien(F_QUESTION& question)
{
    const QString code = question.QUEST_Entite.text().trimmed();
    const int type = question.QUEST_TypeDeLaQuestion;
    if (code.isEmpty())
        return type == TypeReponse::Rubrique || type == TypeReponse::Constante ? int(CleAbsente)
                                                                               : 0;
    if (type == TypeReponse::Rubrique || (type != TypeReponse::Constante && !code[0].isLetter())) {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, code.toInt());
        return found(SCHERCHER(rubriques, 2)) ? 0 : int(RubriqueInconnue);
    }
    const std::optional<F_CST> constante = readConstante(code);
    if (!constante)
        return Constante;
    question.QUEST_Entite = constante->CT_Code.text();
    const int nature = question.QUEST_NatureDeLaQuestion;
    const int wanted = nature == NatureQuestion::Societe    ? ConstanteValeur
                       : nature == NatureQuestion::Bulletin ? ConstanteCumul
                                                            : int(constante->CT_TypeCst);
    return constante->CT_TypeCst == wanted ? 0 : int(CleInvalide);
}

int verifyQuestion(FicheLue& ligne)
{
    F_QUESTION& question = ligne.lue<F_QUESTION>();
    if (question.QUEST_Code.text().startsWith('$'))
        return QuestionReservee;
    if (!ligne.nouvelle()) {
        const F_QUESTION& avant = ligne.avant<F_QUESTION>();
        if (avant.QUEST_NatureDeLaQuestion != question.QUEST_NatureDeLaQuestion ||
            avant.QUEST_TypeDeLaQuestion != question.QUEST_TypeDeLaQuestion)
            return QuestionDifferente;
    }
    return verifyLien(question);
}

static std::vector<F_CHOIX> choixDe(const ShortString<10>& question)
{
    std::vector<F_CHOIX> groupe;
    const auto choix = openFile<F_CHOIX>();
    PrepareCleChoix(choix, question, 0);
    for (const F_CHOIX& each : recordsOf(choix, 1, &F_CHOIX::QUEST_CODE))
        groupe.push_back(each);
    return groupe;
}

// Its choices follow it in the file.
bool completeQuestion(FicheLue& ligne)
{
    if (ligne.nouvelle())
        return true;
    const ShortString<10> code = ligne.lue<F_QUESTION>().QUEST_Code;
    const auto estALui = [code](const F_CHOIX& each) { return each.QUEST_CODE == code; };
    const auto poseCle = [code](const File<F_CHOIX>& choix) { PrepareCleChoix(choix, code, 0); };
    const auto garde = [=, previent = ligne.previent](const std::vector<F_CHOIX>& avant) {
        std::vector<F_CHOIX> apres = choixDe(code);
        const ChoixGardes gardes = gardeChoixDonnes(openFile<F_REPONSE>(), avant, apres);
        if (gardes.choix.empty())
            return true;
        previent(programText(u"CHXGAR").arg(gardes.textes()));
        const auto choix = openFile<F_CHOIX>();
        poseCle(choix);
        return deleteGroup(choix, 1, estALui) && std::ranges::all_of(apres, [&](F_CHOIX each) {
                   each.NoEnreg = 0;
                   *choix = each;
                   return written(SCREER(choix));
               });
    };
    return remplaceGroupe<F_CHOIX>(ligne, 1, poseCle, estALui, garde);
}

int verifyChoix(FicheLue& ligne)
{
    constexpr int dernier = 299;
    const F_CHOIX& choix = ligne.lue<F_CHOIX>();
    if (!readQuestion(choix.QUEST_CODE))
        return QuestionInconnue;
    if (choix.CHOIX_IndiceChoix < 0 || choix.CHOIX_IndiceChoix > dernier)
        return NumeroDeChoix;
    const std::vector<F_CHOIX> avant = choixDe(choix.QUEST_CODE);
    std::vector<F_CHOIX> apres = avant;
    std::erase_if(apres, [&](const F_CHOIX& each) {
        return each.CHOIX_IndiceChoix == choix.CHOIX_IndiceChoix;
    });
    apres.push_back(choix);
    const ChoixGardes gardes = gardeChoixDonnes(openFile<F_REPONSE>(), avant, apres);
    if (gardes.choix.empty())
        return 0;
    ligne.previent(programText(u"CHXGAR").arg(gardes.textes()));
    return FicheConservee;
}

// As an answer sheet shows it. Nothing for a text that is no answer to that question.
static std::optional<double> valeurDeReponse(const F_QUESTION& question, const QString& texte)
{
    switch (question.QUEST_TypeDeLaQuestion) {
    case TypeReponse::NonOui: {
        const QString word = foldText(texte);
        const bool yes = word == "OUI" || word == "1";
        return yes || word == "NON" || word == "0" ? std::optional<double>(yes) : std::nullopt;
    }
    case TypeReponse::Choix: {
        const auto choix = openFile<F_CHOIX>();
        PrepareCleChoix(choix, question.QUEST_Code, 0);
        for (const F_CHOIX& each : recordsOf(choix, 1, &F_CHOIX::QUEST_CODE)) {
            if (each.CHOIX_IntituleReponse.text() == texte ||
                QString::number(each.CHOIX_IndiceChoix) == texte)
                return each.CHOIX_IndiceChoix;
        }
        return std::nullopt;
    }
    case TypeReponse::Date: {
        const std::optional<DayNumber> date = parseDate(texte);
        return date ? std::optional<double>(*date) : std::nullopt;
    }
    case TypeReponse::Valeur:
    case TypeReponse::Rubrique:
    case TypeReponse::Constante:
        return mayHaveThousands(texte) ? std::nullopt : parseNumber(texte);
    default:
        return 0;
    }
}

// Stored, and passed on to what the question is linked to.
static int saveReponse(FicheLue& ligne, const F_QUESTION& question, ValeurReponse valeur)
{
    TBaseF& files = ligne.owner.files();
    const QString matricule = ligne.lue<F_REPONSE>().SA_Matricule;
    const auto salaries = files.add<F_SAL>();
    const auto fiche = files.add<F_RENSSAL>();
    const bool ofEmployee = !isBlank(matricule);
    if (ofEmployee) {
        if (!found(ChercheSalarie(salaries, matricule)) ||
            !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Tout))
            return SalarieInconnu;
        if (question.QUEST_NatureDeLaQuestion == NatureQuestion::Bulletin &&
            !hasOpenBulletin(*salaries))
            return SansBulletinOuvert;
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, EntierDepuisChaine(question.QUEST_Entite));
        if (found(SCHERCHER(rubriques, 2)) &&
            !activateRubrique(Get_PBulletinSalarie(files), rubriques))
            return BulletinPlein;
    }
    TGestionReponses reponses(ligne.owner, NiveauReponses(question.QUEST_NatureDeLaQuestion));
    reponses.ConstruitLignes(matricule);
    const auto own = std::ranges::find_if(reponses.lignes, [&](const LigneReponse& each) {
        return each.question.QUEST_Code == question.QUEST_Code;
    });
    if (own == reponses.lignes.end())
        return ReponseImpossible;
    own->valeur = std::move(valeur);
    if (!own->modifiee())
        return 0;
    if (!reponses.EnregistreReponses(matricule))
        return EcritureRefusee;
    if (!ofEmployee || question.QUEST_Entite.isBlank())
        return 0;
    setBackToCalculate(fiche);
    return saveSalarie(files) ? 0 : int(EcritureRefusee);
}

int verifyReponse(FicheLue& ligne)
{
    const F_REPONSE& reponse = ligne.lue<F_REPONSE>();
    const std::optional<F_QUESTION> question = readQuestion(reponse.QUEST_Code);
    if (question && question->QUEST_EnActivite == 0)
        return QuestionInactive;
    const int nature = question ? int(question->QUEST_NatureDeLaQuestion) : NatureQuestion::Toutes;
    const bool asked = nature == NatureQuestion::Societe || nature == NatureQuestion::Salarie ||
                       nature == NatureQuestion::Bulletin;
    if (!asked || (nature == NatureQuestion::Societe) != reponse.SA_Matricule.isBlank())
        return QuestionInconnue;
    const std::optional<double> valeur = valeurDeReponse(*question, ligne.texte(2));
    if (!valeur)
        return ReponseImpossible;
    const auto stored = openFile<F_REPONSE>();
    PrepareCleReponse(stored, reponse.SA_Matricule, reponse.QUEST_Code);
    const QString designation = (reponse.QUEST_Code.text() + ' ' + reponse.SA_Matricule.text());
    ligne.existait = found(SCHERCHER(stored, 1));
    if (ligne.existait && !ligne.remplace(designation.simplified()))
        return FicheConservee;
    const bool text = question->QUEST_TypeDeLaQuestion == TypeReponse::Texte;
    return saveReponse(ligne, *question, {*valeur, text ? ligne.texte(2) : QString()});
}

int verifyAction(FicheLue& ligne)
{
    return !ligne.nouvelle() && ligne.avant<F_ACTION>().ACTION_NatureDAction !=
                                    ligne.lue<F_ACTION>().ACTION_NatureDAction
               ? int(ActionDifferente)
               : 0;
}

// What an action does. The line may also describe the action itself.
int verifyDetailDAction(FicheLue& ligne)
{
    enum Nature { SurLaPaie = 0, AlEmbauche = 11 };
    enum Cible { UnModele = 0, UneConstante = 3 };
    const F_ACTE& acte = ligne.lue<F_ACTE>();
    const auto actions = openFile<F_ACTION>();
    PrepareCleAction(actions, acte.ACTION_Code);
    const bool exists = found(SCHERCHER(actions, 2));
    F_ACTION action = exists ? F_ACTION(*actions) : F_ACTION();
    const LigneDeFiche& lue = ligne.autre(F_ACTION::table());
    const int nature = action.ACTION_NatureDAction;
    lue.putInto(octetsDe(action));
    if (exists && action.ACTION_NatureDAction != nature)
        return ActionDifferente;
    const int cible = acte.ACTE_TypeDacte;
    const bool known = action.ACTION_NatureDAction == SurLaPaie    ? cible >= 2 && cible <= 4
                       : action.ACTION_NatureDAction == AlEmbauche ? cible <= 2
                                                                   : false;
    if (!known)
        return CibleDAction;
    const QString code = acte.ACTE_CodeEntite.text().trimmed();
    if (cible == UneConstante) {
        if (!readConstante(code))
            return Constante;
    } else if (cible == UnModele) {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(modeles, code.toInt());
        if (!found(SCHERCHER(modeles, 1)))
            return Modele;
    } else if (const int rubrique = code.toInt(); rubrique != 0) {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, rubrique);
        if (!found(SCHERCHER(rubriques, 2)))
            return RubriqueInconnue;
    }
    if (exists && (action == *actions || !ligne.canChange(actions, actions->ACTION_Intitule)))
        return 0;
    if (!exists)
        action.ACTION_Code = acte.ACTION_Code;
    *actions = action;
    if (!written(exists ? SMODIFIER(actions) : SCREER(actions)))
        return EcritureRefusee;
    ligne.noteEcrite(actions);
    return 0;
}

// An action keeps the details that the file gives it.
bool completeDetailDAction(FicheLue& ligne)
{
    const ShortString<10> action = ligne.lue<F_ACTE>().ACTION_Code;
    const auto actions = openFile<F_ACTION>();
    PrepareCleAction(actions, action);
    if (found(SCHERCHER(actions, 2)) && !ligne.canChange(actions, actions->ACTION_Intitule))
        return true;
    const auto actes = openFile<F_ACTE>();
    PrepareCleActe(actes, action, 0, "");
    return changeGroup(
        actes, 1, [&](const F_ACTE& acte) { return acte.ACTION_Code == action; },
        [&](const F_ACTE&) { return ligne.ecriteIci(actes) || written(SDETRUIRE(actes)); });
}

} // namespace ravo

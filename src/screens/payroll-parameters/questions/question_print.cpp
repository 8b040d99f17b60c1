#include "screens/payroll-parameters/questions/questions.h"

#include "database/company/bases.h"
#include "datamodel/company/company.h"
#include "datamodel/employee/employee_access.h"
#include "datamodel/lines/cumuls.h"
#include "datamodel/lines/payslip_lines.h"
#include "datamodel/records/F_CST.h"
#include "datamodel/records/F_REPONSE.h"
#include "datamodel/records/F_RUB.h"
#include "payroll/calculation/payslip_line.h"
#include "runtime/amounts.h"
#include "runtime/calendar.h"
#include "runtime/code_tables.h"
#include "runtime/dates.h"
#include "runtime/interaction.h"
#include "screens/company/range_print.h"
#include "ui/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Reponses = 1079, Questionnaire = 1081 };
enum Masque { DuQuestionnaire = 14, DesReponses = 15 };
constexpr int groupe = 200;
constexpr int groupeQuestion = 202;
constexpr int tableNonOui = 321;
constexpr int messageRienAImprimer = 138;

// Over a range of codes, whatever their natures.
class EditionQuestions : public EditionIntervalle {
protected:
    explicit EditionQuestions(Masque masque)
    {
        std::vector<Borne> codes;
        for (const F_QUESTION& each : records(question, 2))
            codes.push_back({each.QUEST_Code, each.QUEST_Intitule});
        declareRange(codes,
                     [](QString& code, const QString&) { return QUEST_L_ChoisitQuestion(code); });
        bindGroup(groupeQuestion,
                  [this](int numero) { return QUESTION_ResoutChamp(*question, numero); });
        InitEdition({.groupe = 4, .numeroMasque = masque, .fichier = question});
        onLevel(0, lectureDuFichier(question, 1, [this] { return takeQuestion(); }));
    }

    virtual bool wanted() const = 0;
    virtual void load() = 0;

    File<F_QUESTION> question = files().add<F_QUESTION>();

private:
    bool takeQuestion()
    {
        if (!inRange(question->QUEST_Code) || !wanted())
            return false;
        load();
        return true;
    }

    bool prepare() override
    {
        if (ChercheFicheFiltree(question, 1, true, [this] { return takeQuestion(); }))
            return true;
        MAIN_AfficheMessage(Boite::Information, messageRienAImprimer);
        return false;
    }
};

class EditionQuestionnaire : public EditionQuestions {
public:
    EditionQuestionnaire() : EditionQuestions(DuQuestionnaire)
    {
        for (auto& [nature, choisie] : natures_)
            bind(groupe, 20 + nature, choisie);
        bind(groupe, 7, avecChoix_);
        bind(groupe, 13, choixImprime_);
        onLevel(1,
                lectureDuTableau(choix_, [this](const QString& texte) { choixImprime_ = texte; }));
    }

private:
    bool wanted() const override
    {
        const auto nature = natures_.find(question->QUEST_NatureDeLaQuestion);
        return nature != natures_.end() && nature->second;
    }

    void load() override
    {
        choix_.clear();
        if (!avecChoix_)
            return;
        for (const auto& [numero, texte] : choixDeLaQuestion(question->QUEST_Code))
            choix_.push_back(QString("%1  %2").arg(numero).arg(texte));
    }

    std::map<int, bool> natures_ = {{NatureQuestion::Societe, true},
                                    {NatureQuestion::Salarie, true},
                                    {NatureQuestion::Bulletin, true}};
    bool avecChoix_ = true;
    std::vector<QString> choix_;
    QString choixImprime_;
};

class EditionReponses : public EditionQuestions {
public:
    EditionReponses(int nature, const F_SAL* salarie)
        : EditionQuestions(DesReponses), nature_(nature)
    {
        titre_ = LibelleCodeTable(tableNatures, nature + 1);
        if (salarie && nature >= NatureQuestion::Salarie) {
            matricule_ = salarie->SA_Matricule;
            titre_ = matricule_.trimmed() + "  " + salarie->SA_Nom + "  " + salarie->SA_Prenom;
            LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout);
        }
        setSubtitle(titre_);
        bind(groupe, 13, reponse_);
        bind(groupe, 14, titre_);
    }

private:
    bool wanted() const override
    {
        return question->QUEST_NatureDeLaQuestion == nature_ && question->QUEST_EnActivite;
    }

    void load() override
    {
        const auto reponses = files().add<F_REPONSE>();
        PrepareCleReponse(reponses, matricule_, question->QUEST_Code);
        const bool answered = found(SCHERCHER(reponses, 1));
        if (question->QUEST_TypeDeLaQuestion == TypeReponse::Texte)
            reponse_ = answered ? reponses->REP_ReponseTexte.text() : QString();
        else if (!question->QUEST_Entite.isBlank())
            reponse_ = text(linkedValue(), true);
        else
            reponse_ =
                text(answered ? std::optional<double>(reponses->REP_REPONSE) : std::nullopt, false);
    }

    static std::optional<double> literal(const Operand& operande)
    {
        return operande.isCode() ? std::nullopt : std::optional(operande.value());
    }

    // The answer to a linked question is in the item or the constant itself, or on the payslip.
    std::optional<double> linkedValue()
    {
        const QString entite = question->QUEST_Entite;
        const bool ofCompany = nature_ < NatureQuestion::Salarie;
        if (entite.toInt() == 0) {
            const auto constante = openFile<F_CST>();
            constante->CT_Code = entite;
            if (!found(SCHERCHER(constante, 1)))
                return std::nullopt;
            const F_CUMSAL* cumul =
                CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(files()), constante->CT_Operande1);
            return ofCompany ? literal(constante->CT_Constante1)
                   : cumul   ? double(cumul->VB_.ValeurCum_.Intermediaire)
                             : 0.0;
        }
        const auto rubrique = openFile<F_RUB>();
        const auto element = Element(question->QUEST_ELEM);
        PrepareCleRubrique(rubrique, entite.toInt());
        if (!found(SCHERCHER(rubrique, 2)) || element == Element::Assiette ||
            element > Element::BaseCotisation)
            return std::nullopt;
        if (ofCompany)
            return literal(operandeDeRubrique(*rubrique, element));
        const LigneBulletin ligne(Get_PBulletinSalarie(files()), *rubrique);
        return ligne && ligne.estActive() && ligne.has(element) ? double(ligne.valeur(element))
                                                                : 0.0;
    }

    // A constant holds a date as the number YYYYMMDD, an answer as a day number.
    QString text(std::optional<double> valeur, bool linked) const
    {
        if (!valeur)
            return {};
        switch (question->QUEST_TypeDeLaQuestion) {
        case TypeReponse::Choix:
            return choixDeLaQuestion(question->QUEST_Code)[int(*valeur)];
        case TypeReponse::NonOui:
            return LibelleCodeTable(tableNonOui, *valeur != 0 ? 2 : 1);
        case TypeReponse::Date:
            return FormateDate(linked ? ConvertitNombreEnDate(*valeur).value_or(0)
                                      : DayNumber(*valeur));
        default:
            return formatAmount(*valeur, parametresPaie().PP_NbDecimales_Constante);
        }
    }

    const int nature_;
    QString matricule_;
    QString titre_;
    QString reponse_;
};

} // namespace

void QUEST_E_ImprimeQuestionnaire()
{
    OuvreEcran(Questionnaire, std::make_shared<EditionQuestionnaire>());
}

void QUEST_E_ImprimeReponses(int nature, const F_SAL* salarie)
{
    OuvreEcran(Reponses, std::make_shared<EditionReponses>(nature, salarie));
}

} // namespace ravo

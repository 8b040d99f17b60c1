#include "features/parameters/questions/questions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/windows/open_screen.h"

#include <QHash>

namespace ravo {
namespace {

enum Masque {
    QuestionsExportees = 10,
    ReponsesExportees = 11,
    DuQuestionnaire = 14,
    DesReponses = 15,
    FeuilleDeReponses = 25
};
constexpr int groupe = 200;
constexpr int champNatures = 11;
constexpr int tableElements = 868;

// A constant holds a date as the number YYYYMMDD, an answer as a day number.
QString texteDe(const F_QUESTION& question, double valeur, bool linked = false)
{
    switch (question.QUEST_TypeDeLaQuestion) {
    case TypeReponse::Choix:
        return choixDeLaQuestion(question.QUEST_Code)[int(valeur)];
    case TypeReponse::NonOui:
        return LibelleCodeTable(tableNonOui, valeur != 0 ? 2 : 1);
    case TypeReponse::Date:
        return FormateDate(linked ? ConvertitNombreEnDate(valeur).value_or(0) : DayNumber(valeur));
    default:
        return formatAmount(valeur,
                            decimalsNeeded(valeur, 2, parametresPaie().PP_NbDecimales_Constante));
    }
}

// Over a range of the questions of some natures, by nature and then by code.
class EditionQuestions : public EditionIntervalle {
protected:
    EditionQuestions(Masque imprime, Masque exporte, std::map<int, bool> choisies)
        : natures(std::move(choisies)), imprime_(imprime), exporte_(exporte)
    {
        plage_.avant = [this](const QString& a, const QString& b) {
            return rangs_.value(a) < rangs_.value(b);
        };
        declareRange(codes(), [this](QString& code, const QString&) {
            const bool single = natures.size() == 1;
            return QUEST_L_ChoisitQuestion(code, single ? natures.begin()->first
                                                        : int(NatureQuestion::Toutes));
        });
        onLevel(0, lectureDuFichier(question, 1, [this] { return takeQuestion(); }));
        onLevel(1, lectureDuTableau(details_, [this](const QString& texte) { detail_ = texte; }));
        bind("feuille", feuille);
        bind("detail", detail_);
        bind("reponse", reponse_);
        bind("numero", numero_);
        bind("groupe", groupe_);
    }

    std::vector<Borne> codes()
    {
        std::vector<Borne> bornes;
        rangs_.clear();
        for (const F_QUESTION& each : records(question, 1)) {
            const auto nature = natures.find(each.QUEST_NatureDeLaQuestion);
            if (nature == natures.end() || !nature->second ||
                isStub(each.ZR_QUEST_FlagInfosGenerales))
                continue;
            rangs_[each.QUEST_Code] = bornes.size();
            bornes.push_back({each.QUEST_Code, each.QUEST_Intitule});
        }
        return bornes;
    }

    // Prepares what is printed of the question; false leaves it out.
    virtual bool load() = 0;

    void listChoices()
    {
        for (const auto& [numero, texte] : choixDeLaQuestion(question->QUEST_Code))
            details_.push_back(QString("%1  %2").arg(numero).arg(texte));
    }

    File<F_QUESTION> question = files().add<F_QUESTION>();
    std::map<int, bool> natures;
    bool feuille = false; // a file to fill in, in place of the print
    std::vector<QString> details_;
    QString reponse_;

private:
    bool takeQuestion()
    {
        if (!rangs_.contains(question->QUEST_Code) || !inRange(question->QUEST_Code) || !load())
            return false;
        PrepareCleGroupe(*groupes_, question->QUEST_Groupe);
        groupe_ = found(SCHERCHER(groupes_, 1)) ? groupes_->GRP_Intitule.text() : QString();
        numero_ = numberOf(question);
        return true;
    }

    // In the order of the print, which may read a question twice.
    int numberOf(const F_QUESTION& each)
    {
        int& number = numeros_[each.QUEST_Code];
        if (number == 0)
            number = int(numeros_.size());
        return number;
    }

    bool composeRangs() override
    {
        numeros_.clear();
        setMasque(4, feuille ? FeuilleDeReponses : export_ ? exporte_ : imprime_);
        if (!ChercheFicheFiltree(question, 1, true, [this] { return takeQuestion(); }))
            return nothingToPrint();
        if (feuille)
            output.code = destination_code::Export;
        return true;
    }

    const Masque imprime_;
    const Masque exporte_;
    const File<F_GROUPE> groupes_ = files().add<F_GROUPE>();
    QHash<QString, std::size_t> rangs_;
    QHash<QString, int> numeros_;
    QString detail_;
    int numero_ = 0;
    QString groupe_;
};

class EditionQuestionnaire : public EditionQuestions {
public:
    EditionQuestionnaire()
        : EditionQuestions(DuQuestionnaire, QuestionsExportees,
                           {{NatureQuestion::Societe, true},
                            {NatureQuestion::Salarie, true},
                            {NatureQuestion::Bulletin, true}})
    {
        for (auto& [nature, choisie] : natures)
            bind(groupe, premiereNature + nature, choisie);
        onValidate(champNatures, [this](FieldCall& call) { return takeNature(call); });
        bind("avecChoix", avecChoix_);
        onField(avecChoix_, [this](FieldCall& call) {
            return feuille && !call.validating() ? Answer::Disabled : Answer::Yes;
        });
        onValidate(feuille, [this](FieldCall& call) {
            if (call.changed() && call.value.integer())
                choixVoulus_ = std::exchange(avecChoix_, true);
            else if (call.changed())
                avecChoix_ = choixVoulus_;
            return Answer::YesRedisplay;
        });
    }

private:
    static constexpr int premiereNature = 20;

    // The range starts afresh. When the last nature is unticked, the one before it takes its place.
    Answer takeNature(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const auto nature = natures.find(call.field.CodeChamp - premiereNature);
        nature->second = call.value.integer();
        if (std::ranges::none_of(natures, [](const auto& each) { return each.second; }))
            std::prev(nature == natures.begin() ? natures.end() : nature)->second = true;
        setCodes(codes());
        return Answer::YesRedisplay;
    }

    bool load() override
    {
        details_.clear();
        if (!question->QUEST_EnActivite)
            details_.push_back("Question inactive");
        if (avecChoix_)
            describeAnswer();
        return true;
    }

    void describeAnswer()
    {
        const QString entite = question->QUEST_Entite.text().trimmed();
        if (entite.toInt() != 0)
            details_.push_back(
                QString("Alimente la rubrique %1 (%2)")
                    .arg(entite,
                         LibelleCodeTable(tableElements, question->QUEST_ELEM + 1).toLower()));
        else if (!entite.isEmpty())
            details_.push_back("Alimente la constante " + entite);
        if (question->QUEST_ValeurParDefaut != 0)
            details_.push_back("Par défaut : " +
                               texteDe(question, question->QUEST_ValeurParDefaut));
        listChoices();
    }

    bool avecChoix_ = true;
    bool choixVoulus_ = true; // before the answer sheet forced them
};

class EditionReponses : public EditionQuestions {
public:
    EditionReponses(int nature, const F_SAL* salarie)
        : EditionQuestions(DesReponses, ReponsesExportees, {{nature, true}}), nature_(nature)
    {
        titre_ = LibelleCodeTable(tableNatures, nature + 1);
        if (salarie && nature >= NatureQuestion::Salarie) {
            matricule_ = salarie->SA_Matricule;
            titre_ = matricule_.trimmed() + "  " + salarie->SA_Nom + "  " + salarie->SA_Prenom;
            LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout);
        }
        sousTitre = titre_;
        bind(groupe, 14, titre_);
        bind(groupe, 15, matricule_);
    }

private:
    bool load() override
    {
        const auto reponses = files().add<F_REPONSE>();
        PrepareCleReponse(reponses, matricule_, question->QUEST_Code);
        const bool answered = found(SCHERCHER(reponses, 1));
        reponse_.clear();
        details_.clear();
        if (feuille)
            listChoices();
        if (question->QUEST_TypeDeLaQuestion == TypeReponse::Texte) {
            reponse_ = answered ? reponses->REP_ReponseTexte.text() : QString();
        } else if (!question->QUEST_Entite.isBlank()) {
            if (const std::optional<double> valeur = linkedValue())
                reponse_ = texteDe(question, *valeur, true);
        } else if (answered) {
            reponse_ = texteDe(question, reponses->REP_REPONSE);
        }
        return question->QUEST_EnActivite;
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
            DonneesDePaie donnees;
            const Operand* given = valeurDonnee(donnees, *constante, figuresDuMois());
            return ofCompany ? literal(given ? *given : constante->CT_Constante1)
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

    const int nature_;
    QString matricule_;
    QString titre_;
};

} // namespace

void QUEST_E_ImprimeQuestionnaire()
{
    OuvreEcran(EcranEditionQuestionnaire, std::make_shared<EditionQuestionnaire>());
}

void QUEST_E_ImprimeReponses(int nature, const F_SAL* salarie)
{
    OuvreEcran(EcranEditionReponses, std::make_shared<EditionReponses>(nature, salarie));
}

} // namespace ravo

// The assistant as a run of pages: the choice of the subjects, the absences, then the questions.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/payslips/entry/assistant/answer_screens.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/assistant/questionnaire.h"
#include "features/payslips/entry/calculation_screens.h"
#include "features/payslips/entry/payslip_grids.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

namespace {

constexpr int ecranSujets = 1503;
constexpr int ecranQuestions = 1505;
constexpr int ecranAbsences = 1507;
constexpr int commandeSuivante = 201;
constexpr int commandePrecedente = 202;
constexpr int champBoutons = 803;
constexpr int champAvantLaFin = 16;
constexpr int champALaFin = 17;
constexpr int champSujet = 806;
constexpr int messageAucuneQuestion = 405;

class Assistant : public ContexteStandard {
public:
    explicit Assistant(NiveauReponses niveau) : questionnaire(niveau)
    {
        bind(200, 1, titre_);
        bind(200, 2, avancement_);
        bind(200, 3, sujet_.choisi);
        bind(200, 4, sujet_.intitule);
        declarePeriode(*this, questionnaire.bulletin.entete);
        onValidate(champSujet, [this](FieldCall& call) {
            sujets_[rows_.current()].choisi = call.value.integer() != 0;
            numberPages();
            return Answer::YesRedisplay;
        });
        onField(champBoutons, {.display = [this](FieldCall&) {
                    SUNT_ActiveBouton(page_ > 0, commandePrecedente);
                    SUNT_ActiveBouton(!onLastPage(), commandeSuivante);
                    return Answer::Yes;
                }});
        FIN_STD_DeclareCommande(commandeSuivante, [this] { return ChangePage(1); });
        FIN_STD_DeclareCommande(commandePrecedente, [this] { return ChangePage(-1); });
        FIN_STD_DeclareCommande(Commande::Valider,
                                [this] { return onLastPage() ? finish() : ChangePage(1); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return quit(); });
        onField(champAvantLaFin, {.display = [this](FieldCall&) {
                    return onLastPage() ? Answer::Hidden : Answer::Yes;
                }});
        onField(champALaFin, {.display = [this](FieldCall&) {
                    return onLastPage() ? Answer::Yes : Answer::Hidden;
                }});
    }

    // Answers the first screen.
    int start()
    {
        setSubtitle(questionnaire.sujet());
        if (questionnaire.ofEmployee() && questionnaire.bulletin.absences.hasNatures())
            sujets_.push_back({{}, programText(u"BSABS")});
        for (const LigneReponse& ligne : questionnaire.reponses.lignes) {
            if (sujets_.empty() || sujets_.back().groupe != ligne.question.QUEST_Groupe.text())
                sujets_.push_back({ligne.question.QUEST_Groupe.text(), ligne.groupe});
        }
        numberPages();
        return showPage();
    }

    Questionnaire questionnaire;

private:
    struct Sujet {
        std::optional<QString> groupe; // none for the absences
        QString intitule;
        bool choisi = false;
    };
    struct Page {
        int ecran;
        std::vector<int> lignes = {};
    };

    bool isChosen(const std::optional<QString>& groupe) const
    {
        return std::ranges::any_of(sujets_,
                                   [&](auto& s) { return s.choisi && s.groupe == groupe; });
    }

    // The company is asked everything.
    bool isAsked(const LigneReponse& ligne) const
    {
        return !questionnaire.ofEmployee() || isChosen(ligne.question.QUEST_Groupe.text());
    }

    bool onLastPage() const { return page_ + 1 == int(pages_.size()); }

    void numberPages()
    {
        pages_.clear();
        if (questionnaire.ofEmployee())
            pages_.push_back({ecranSujets});
        if (isChosen(std::nullopt))
            pages_.push_back({ecranAbsences});
        const auto asked = [this](const LigneReponse& ligne) { return isAsked(ligne); };
        for (const std::vector<int>& lignes : questionnaire.reponses.NumerotePages(asked))
            pages_.push_back({ecranQuestions, lignes});
    }

    int showPage()
    {
        const Page& page = pages_[page_];
        cases_.display(page.lignes);
        titre_ =
            page.lignes.empty() ? QString() : questionnaire.reponses.lignes[page.lignes[0]].groupe;
        avancement_ = programText(u"BSPAGE").arg(page_ + 1).arg(pages_.size());
        return page.ecran;
    }

    ScreenAnswer ChangePage(int direction)
    {
        page_ = std::clamp(page_ + direction, 0, int(pages_.size()) - 1);
        if (const int numero = showPage(); numero != ecran().NumeroEcran())
            SUNT_ChangeEcranActif(numero);
        return ScreenAnswer::RedisplayFirstField;
    }

    // What was typed on a subject that is no longer ticked is on no page any more.
    void forgetLeftOut()
    {
        for (LigneReponse& ligne : questionnaire.reponses.lignes) {
            if (!isAsked(ligne))
                ligne.valeur = ligne.initiale;
        }
        TTabABS& absences = questionnaire.bulletin.absences;
        if (absences.modifiee() && !isChosen(std::nullopt))
            absences.TABABS_ChargeAbsences();
    }

    ScreenAnswer finish()
    {
        forgetLeftOut();
        return confirmeAbsences(questionnaire.bulletin) && questionnaire.save()
                   ? ScreenAnswer::Close
                   : ScreenAnswer::Stay;
    }

    ScreenAnswer quit()
    {
        const int answer = questionnaire.isModified() ? MAIN_AfficheBoite(Boite::Enregistrer)
                                                      : Reponse::Abandonner;
        if (answer == Reponse::Enregistrer)
            return finish();
        return answer == Reponse::Abandonner ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    std::vector<Sujet> sujets_;
    Sujet sujet_;
    std::vector<Page> pages_;
    int page_ = 0;
    QString titre_;
    QString avancement_;
    MemoryRows rows_{*this, 2, [this] { return int(sujets_.size()); },
                     [this](int row) { sujet_ = sujets_[row]; }};
    CasesReponses cases_{*this, questionnaire.reponses};
    GrilleAbsences absences_{*this, questionnaire.bulletin.absences};
};

} // namespace

void ASSIST_LanceAssistantPaie(RecordNumber salarie, bool enPassant)
{
    constexpr auto niveau = NiveauReponses::Bulletin;
    const Reservation reservation = reserveReponses(niveau);
    if (!reservation)
        return;
    const VerrouSalarie verrou(salarie);
    const auto assistant = std::make_shared<Assistant>(niveau);
    Questionnaire& questionnaire = assistant->questionnaire;
    if (!verrou || !questionnaire.load(salarie))
        return;
    std::erase_if(questionnaire.reponses.lignes, ofDeparture);

    const int level = questionnaire.bulletin.salarie().SA_Confidentialite;
    if (!UFILED_FonctionAutorisee(droitDesReponses(niveau), level)) {
        if (!enPassant)
            reportMissingRight();
    } else if (!questionnaire.reponses.lignes.empty()) {
        OuvreEcran(assistant->start(), assistant, {.alwaysModal = true});
    } else if (!enPassant) {
        MAIN_AfficheMessage(Boite::Information, messageAucuneQuestion);
    }
}

void startAssistantDeCreation()
{
    const auto assistant = std::make_shared<Assistant>(NiveauReponses::Societe);
    if (assistant->questionnaire.load(0) && !assistant->questionnaire.reponses.lignes.empty())
        OuvreEcran(assistant->start(), assistant, {.alwaysModal = true});
}

bool hasQuestions(NiveauReponses niveau)
{
    constexpr int byGroup = 3;
    if (!GSOC_BasesOuvertes())
        return false;
    const auto questions = openFile<F_QUESTION>();
    PrepareCleQuestionGroupe(*questions, Byte(niveau), "", "");
    for (const F_QUESTION& question : recordsFromKey(questions, byGroup)) {
        if (question.QUEST_NatureDeLaQuestion != Byte(niveau))
            return false;
        if (!ofDeparture({.question = question}))
            return true;
    }
    return false;
}

void declareAssistantSamples(const std::function<RecordNumber()>& salarie)
{
    declareScreenSample(ecranSujets, [=] { ASSIST_LanceAssistantPaie(salarie()); });
    declareScreenSample(ecranQuestions, startAssistantDeCreation);
    declareScreenSample(ecranAbsences, [=] {
        const auto assistant = std::make_shared<Assistant>(NiveauReponses::Bulletin);
        assistant->questionnaire.load(salarie());
        assistant->start();
        OuvreEcran(ecranAbsences, assistant);
    });
    declareAnswerSamples();
}

} // namespace ravo

// The questions as a list: in a window of their own, or as a page of the employee record.
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/questions/questions.h"
#include "features/payslips/entry/assistant/answer_screens.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/assistant/questionnaire.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/common/record_extensions.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int commandeRepondre = 245;
constexpr int commandeRepondreDansLaFiche = 5245; // there, 245 is a subject of the help
constexpr int listeDeLaFiche = 13;
constexpr int commandeTousLesGroupes = 120; // then one for each group
constexpr int nombreDeGroupes = 9;

int screenOf(NiveauReponses niveau)
{
    return niveau == NiveauReponses::Societe ? 940 : niveau == NiveauReponses::Salarie ? 941 : 944;
}

class ListeQuestions : public ContexteStandard {
public:
    explicit ListeQuestions(const DemandeQuestions& demande)
        : demande_(demande), questionnaire_(demande.niveau)
    {
        FIN_STD_DeclareCommande(commandeRepondre, [this] { return answer(); });
        FIN_STD_DeclareCommande(Commande::Imprimer, [this] { return print(); });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return step(false); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return step(true); });
        for (int groupe = 0; groupe <= nombreDeGroupes; ++groupe)
            FIN_STD_DeclareCommande(commandeTousLesGroupes + groupe,
                                    [=, this] { return chooseGroup(groupe); });
        bind("groupe", libelleDuGroupe_);
    }

    void init() override
    {
        ContexteStandard::init();
        load();
        showGroup();
        for (const int commande : {Commande::Precedente, Commande::Suivante})
            MENU_RetireCommande(!questionnaire_.ofEmployee(), commande);
    }

private:
    bool load()
    {
        const bool loaded = questionnaire_.load(demande_.salarie);
        setSubtitle(questionnaire_.sujet());
        return loaded;
    }

    // From one group, any of the commands goes back to all of them.
    ScreenAnswer chooseGroup(int groupe)
    {
        liste_.groupeDePaie =
            liste_.groupeDePaie ? std::nullopt : std::optional(std::max(groupe, 1));
        showGroup();
        return ScreenAnswer::Redisplay;
    }

    void showGroup()
    {
        constexpr int tableDesGroupes = 36;
        const int choisi = liste_.groupeDePaie.value_or(0);
        libelleDuGroupe_ =
            choisi == 0 ? programText(u"ASSGRP") : LibelleCodeTable(tableDesGroupes, choisi + 1);
        for (int groupe = 0; groupe <= nombreDeGroupes; ++groupe)
            MENU_CocheCommande(groupe == choisi, commandeTousLesGroupes + groupe);
    }

    // The window that already has those questions of that employee.
    TMyMDIChild* windowOn(RecordNumber salarie) const
    {
        for (TMyMDIChild* window : TMyMDIChild::openScreens()) {
            const auto* autre = dynamic_cast<const ListeQuestions*>(&window->Contexte());
            if (autre && autre->demande_.salarie == salarie &&
                autre->demande_.niveau == demande_.niveau)
                return window;
        }
        return nullptr;
    }

    ScreenAnswer answer()
    {
        std::optional<Reservation> reservation;
        std::optional<VerrouSalarie> verrou;
        if (questionnaire_.ofEmployee() &&
            !(reservation.emplace(reserveReponses(demande_.niveau)) &&
              verrou.emplace(demande_.salarie)))
            return ScreenAnswer::Stay;
        if (load()) {
            liste_.SaisitReponses(questionnaire_.sujet(), [this] { return questionnaire_.save(); });
        }
        return ScreenAnswer::Redisplay;
    }

    ScreenAnswer print()
    {
        const F_SAL* salarie =
            questionnaire_.ofEmployee() ? &questionnaire_.bulletin.salarie() : nullptr;
        QUEST_E_ImprimeReponses(int(demande_.niveau), salarie);
        return ScreenAnswer::Stay;
    }

    bool accepts(const F_SAL& salarie) const
    {
        return !salarie.SA_MiseEnSommeil && salarie.SA_Etat_Paie != EtatPaie::Parti &&
               NiveauxVisibles(droitDesReponses(demande_.niveau))
                   .contient(salarie.SA_Confidentialite) &&
               (!demande_.accepte || demande_.accepte(salarie));
    }

    // Through the rows of the list that this window was opened from.
    ScreenAnswer step(bool forward)
    {
        auto* liste = dynamic_cast<ContexteStandard*>(parent());
        for (RecordNumber at = demande_.salarie; liste && at != 0;) {
            at = liste->neighbour(salarie_, at, forward).value_or(0);
            if (readAt(salarie_, at) && accepts(*salarie_)) {
                if (TMyMDIChild* ouverte = windowOn(at)) {
                    ouverte->bringForward();
                    return ScreenAnswer::Stay;
                }
                demande_.salarie = at;
                load();
                liste->followRecord(salarie_);
                return ScreenAnswer::Redisplay;
            }
        }
        bip_erreur();
        return ScreenAnswer::Stay;
    }

    DemandeQuestions demande_;
    QString libelleDuGroupe_;
    const File<F_SAL> salarie_ = files().add<F_SAL>();
    Questionnaire questionnaire_;
    ListeReponses liste_{*this, 1, questionnaire_.reponses};
};

// Its links go to the lines and cumuls that the record screen holds.
class PageQuestionnaire : public ExtensionFiche {
public:
    PageQuestionnaire(ContexteFiche& fiche, F_RENSSAL& personnel)
        : fiche_(fiche), personnel_(personnel), reponses_(fiche, NiveauReponses::Salarie),
          liste_(fiche, listeDeLaFiche, reponses_)
    {
        fiche.FIN_STD_DeclareCommande(commandeRepondreDansLaFiche, [this] {
            if (fiche_.FIN_STD_FicheModifiable())
                liste_.SaisitReponses({});
            return ScreenAnswer::Redisplay;
        });
    }

    void recordLoaded() override { reponses_.ConstruitLignes(matricule()); }
    bool modified() const override { return reponses_.modifiees(); }
    bool commit() override
    {
        if (modified())
            setBackToCalculate(personnel_);
        return reponses_.EnregistreReponses(matricule());
    }
    void saved() override { recordLoaded(); }

private:
    QString matricule() const { return personnel_.SA_Matricule; }

    ContexteFiche& fiche_;
    F_RENSSAL& personnel_;
    TGestionReponses reponses_;
    ListeReponses liste_;
};

} // namespace

void ASSIST_LanceAssistant(const DemandeQuestions& demande)
{
    OuvreEcran(screenOf(demande.niveau), std::make_shared<ListeQuestions>(demande),
               {.workspace = true});
}

void registerQuestionnairePage()
{
    const auto make = [](ContexteFiche& fiche, F_RENSSAL& personnel) {
        return std::make_unique<PageQuestionnaire>(fiche, personnel);
    };
    addRecordExtension("questionnaire", make, PageSalarie::Questionnaire,
                       [] { return hasQuestions(NiveauReponses::Salarie); });
}

} // namespace ravo

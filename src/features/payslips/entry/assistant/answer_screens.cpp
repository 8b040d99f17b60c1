#include "features/payslips/entry/assistant/answer_screens.h"

#include "core/payroll/constants/constant_rules.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int groupeCases = 223;
constexpr int groupeListe = 242;
constexpr int champReponse = 18;
constexpr int champBoutons = 803;

int screenOf(const LigneReponse& ligne)
{
    switch (ligne.genre()) {
    case TypeReponse::Choix:
        return 1082;
    case TypeReponse::NonOui:
        return 1085;
    case TypeReponse::Date:
        return 1084;
    case TypeReponse::Texte:
        return 1374;
    default:
        return 1083;
    }
}

class FicheReponse : public ContexteStandard {
public:
    FicheReponse(TGestionReponses& reponses, int first, const QString& sujet,
                 const std::function<bool()>& enregistre)
        : ligne(first), reponses_(reponses), avant_(reponses.lignes), sujet_(sujet),
          enregistre_(enregistre)
    {
        show();
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return validate(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return quit(); });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return step(-1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return step(1); });
        onField(champBoutons, {.display = [this](FieldCall&) {
                    SUNT_ActiveBouton(ligne > 0, Commande::Precedente);
                    SUNT_ActiveBouton(ligne + 1 < int(avant_.size()), Commande::Suivante);
                    return Answer::Yes;
                }});
    }

    int ligne;

private:
    void show()
    {
        cases_.display({ligne});
        const QString code = reponses_.lignes[ligne].question.QUEST_Code;
        setSubtitle(sujet_.isEmpty() ? code : sujet_ + " - " + code);
    }

    ScreenAnswer step(int direction)
    {
        ligne = std::clamp(ligne + direction, 0, int(avant_.size()) - 1);
        show();
        if (const int numero = screenOf(avant_[ligne]); numero != ecran().NumeroEcran())
            SUNT_ChangeEcranActif(numero);
        return ScreenAnswer::RedisplayFirstField;
    }

    ScreenAnswer validate()
    {
        return !enregistre_ || enregistre_() ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    ScreenAnswer quit()
    {
        if (std::ranges::equal(reponses_.lignes, avant_, {}, &LigneReponse::valeur,
                               &LigneReponse::valeur))
            return ScreenAnswer::Close;
        const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
        if (answer == Reponse::Enregistrer)
            return validate();
        if (answer != Reponse::Abandonner)
            return ScreenAnswer::Stay;
        reponses_.lignes = avant_;
        return ScreenAnswer::Close;
    }

    TGestionReponses& reponses_;
    const std::vector<LigneReponse> avant_;
    const QString sujet_;
    const std::function<bool()> enregistre_;
    CasesReponses cases_{*this, reponses_};
};

// Answers the row that the user ended on.
int answerFrom(TGestionReponses& reponses, int ligne, const QString& sujet,
               const std::function<bool()>& enregistre)
{
    const auto fiche = std::make_shared<FicheReponse>(reponses, ligne, sujet, enregistre);
    OuvreEcran(screenOf(reponses.lignes[ligne]), fiche, {.alwaysModal = true});
    return fiche->ligne;
}

} // namespace

CasesReponses::CasesReponses(ContexteEcran& contexte, TGestionReponses& reponses)
    : reponses_(reponses)
{
    for (int slot = 0; slot < int(cases_.size()); ++slot) {
        Case& own = cases_[slot];
        int tens = 0;
        for (const ValueRef value : std::initializer_list<ValueRef>{
                 own.question, own.controle, own.nombre, own.rang, own.date, own.texte})
            contexte.bind(groupeCases, 10 * ++tens + slot, value);
    }
    contexte.onField(champReponse, [this](FieldCall& call) { return answerField(call); });
}

void CasesReponses::display(const std::vector<int>& lignes)
{
    cases_.fill({});
    for (std::size_t slot = 0; slot < lignes.size(); ++slot) {
        const LigneReponse& ligne = reponses_.lignes[lignes[slot]];
        const double valeur = ligne.valeur.nombre;
        Case& own = cases_[slot];
        own.ligne = lignes[slot];
        own.question = (ligne.question.QUEST_Intitule.text() + ' ' + ligne.precision).trimmed();
        switch (ligne.genre()) {
        case TypeReponse::Choix:
            own.controle = Choix;
            own.rang = int(std::ranges::find(ligne.choix, valeur, &LigneReponse::Choix::numero) -
                           ligne.choix.begin());
            break;
        case TypeReponse::NonOui:
            own.controle = OuiNon;
            own.rang = valeur == 1;
            break;
        case TypeReponse::Date:
            own.controle = Date;
            own.date = DayNumber(wholePart(valeur, DernierJour));
            break;
        case TypeReponse::Texte:
            own.controle = Texte;
            own.texte = ligne.valeur.texte;
            break;
        default:
            own.controle = Nombre;
            own.nombre = valeur;
        }
    }
}

Answer CasesReponses::answerField(FieldCall& call)
{
    const Case& own = cases_[call.field.CodeChamp % 10];
    if (own.controle == Aucun)
        return Answer::Yes;
    LigneReponse& ligne = reponses_.lignes[own.ligne];
    if (call.displaying() && own.controle == Choix) {
        QStringList intitules;
        for (const LigneReponse::Choix& choix : ligne.choix)
            intitules << choix.intitule;
        FixeLignesCombo(call.field, intitules);
    }
    if (!call.validating() || !call.changed())
        return Answer::Yes;

    if (own.controle == Texte)
        ligne.valeur.texte = call.value.text();
    else if (own.controle == Choix)
        ligne.valeur.nombre = ligne.choix.at(call.value.integer()).numero;
    else
        ligne.valeur.nombre = call.value.number();
    return Answer::Yes;
}

ListeReponses::ListeReponses(ContexteEcran& contexte, int numero, TGestionReponses& reponses)
    : reponses_(reponses), rows_(
                               contexte, numero, [this] { return countRows(); },
                               [this](int row) {
                                   const LigneReponse& ligne = reponses_.lignes[listees_[row]];
                                   groupe_ = ligne.groupe;
                                   code_ = ligne.question.QUEST_Code;
                                   question_ = ligne.question.QUEST_Intitule;
                                   reponse_ = ligne.texteAffiche();
                               })
{
    contexte.bind(groupeListe, 1, groupe_);
    contexte.bind(groupeListe, 2, code_);
    contexte.bind(groupeListe, 3, question_);
    contexte.bind(groupeListe, 4, reponse_);
}

int ListeReponses::countRows()
{
    listees_.clear();
    for (int rang = 0; rang < std::ssize(reponses_.lignes); ++rang) {
        if (!groupeDePaie || reponses_.lignes[rang].question.QUEST_ancGroupe == *groupeDePaie)
            listees_.push_back(rang);
    }
    return int(listees_.size());
}

void ListeReponses::SaisitReponses(const QString& sujet, const std::function<bool()>& enregistre)
{
    if (!rows_.hasCurrent())
        return;
    const int derniere = answerFrom(reponses_, listees_[rows_.current()], sujet, enregistre);
    if (const auto row = std::ranges::find(listees_, derniere); row != listees_.end())
        rows_.select(int(row - listees_.begin()));
}

void declareAnswerSamples()
{
    for (const int numero : {1082, 1083, 1084, 1085, 1374}) {
        declareScreenSample(numero, [numero] {
            for (const auto niveau : {NiveauReponses::Societe, NiveauReponses::Salarie}) {
                FileOwner owner;
                TGestionReponses reponses(owner, niveau);
                reponses.ConstruitLignes();
                const auto ligne = std::ranges::find(reponses.lignes, numero, screenOf);
                if (ligne != reponses.lignes.end())
                    answerFrom(reponses, int(ligne - reponses.lignes.begin()), {}, {});
            }
        });
    }
}

} // namespace ravo

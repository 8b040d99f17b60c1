// The assistant of a departure: the record, the last month, the indemnities, then the payslip and
// the papers that the employee leaves with.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/payslips/entry/assistant/answer_screens.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/assistant/questionnaire.h"
#include "features/payslips/entry/calculation_screens.h"
#include "features/payslips/entry/payslip_grids.h"
#include "features/payslips/entry/payslip_screen.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/missed_sessions.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int boiteCalcul = 1358;
constexpr int dateNecessaire = 6211;

enum Ecran {
    Depart = 1531,
    DernierMois = 1532,
    Indemnites = 1533,
    AutresIndemnites = 1534,
    Bulletin = 1535,
    Documents = 1536,
    Fin = 1537,
};
// What the box asks before the payslip is calculated, by the page that is left.
enum Question { CalculerLeMois = 6216, CalculerLesIndemnites = 6217 };

constexpr std::size_t indemnitesParPage = 3;

class AssistantDepart : public ContexteStandard {
public:
    explicit AssistantDepart(RecordNumber salarie);

    bool load();

private:
    enum Commande {
        Suivante = 201,
        Precedente,
        Saisir,
        Imprimer,
        Transmission = 205,
        Certificat = 206,
        Solde,
        Attestation
    };
    enum Champ { DernierJour = 33, Boutons = 803 };

    void declareDeparture();
    void followDeparture();
    void proposeDeparture();
    void declareCommands();
    int page() const { return pages_[rank_]; }
    std::size_t firstQuestion() const;
    int show();
    void nameLegalMinimum();
    ScreenAnswer move(int direction);
    // What the page that is left has to write.
    bool leave();
    bool writeDeparture();
    bool estAVenir() const;
    bool calculate(int question);
    // His model may lack the item of the days that he has not taken.
    bool addCongesManquants();
    bool saveAnswers();
    ScreenAnswer quit();
    // Another feature works on him, and so takes his lock.
    ScreenAnswer run(int action);

    const RecordNumber position_;
    FileOwner dossier_;
    const File<F_SAL> salarie_ = dossier_.files().add<F_SAL>();
    SaisieSalarie saisie_{dossier_};
    F_RENSSAL proposee_; // nothing was typed while his record is this one
    bool motifPropose_ = false;
    std::optional<VerrouSalarie> lock_;

    Questionnaire questionnaire_{NiveauReponses::Bulletin};
    CasesReponses cases_{*this, questionnaire_.reponses};
    GrilleAbsences absences_{*this, questionnaire_.bulletin.absences};
    std::vector<int> pages_{Depart, DernierMois, Indemnites, Bulletin, Documents, Fin};
    std::size_t rank_ = 0;

    QString motif_;
    double brut_ = 0;
    double net_ = 0;
    QString suite_; // what is left to do
};

AssistantDepart::AssistantDepart(RecordNumber salarie) : position_(salarie)
{
    bindRecord(saisie_.fiche);
    bind("motif", motif_);
    bind("brut", brut_);
    bind("net", net_);
    bind("suite", suite_);
    declarePeriode(*this, questionnaire_.bulletin.entete);
    declareDeparture();
    declareCommands();
}

void AssistantDepart::declareDeparture()
{
    F_RENSSAL& fiche = saisie_.fiche;
    onValidate(fiche.FP_Societe_.DateDepart, [this, &fiche](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        const DayNumber date = typedDate(call);
        if (!dateInOrder(date, fiche.FP_Societe_.DateDEmbauche))
            return Answer::No;
        saisie_.changeDepart(date);
        if (std::exchange(motifPropose_, false)) // it was that of the contract's last day
            putMotifDeDepart(fiche, {});
        followDeparture();
        return Answer::YesRedisplay;
    });
    onField(fiche.FP_Societe_.MotifDepart, [this, &fiche](FieldCall& call) {
        if (call.displaying())
            motif_ = libelleCode(NatureCode::CodeTable, fiche.FP_Societe_.MotifDepart,
                                 TypeTable::MotifDepart);
        if (call.validating()) {
            const Answer answer = controlCode(call, NatureCode::CodeTable, TypeTable::MotifDepart);
            if (accepts(answer) && call.changed()) {
                motifPropose_ = false;
                putMotifDeDepart(fiche, call.value.text());
            }
            return answer;
        }
        return fiche.FP_Societe_.DateDepart != 0 ? Answer::Yes : Answer::Disabled;
    });
    constexpr int sansPreavis = 3;
    onValidate(fiche.FP_TypeReaEtPaiementPreavis, [](FieldCall&) { return Answer::YesRedisplay; });
    enabledIf(DernierJour, [&fiche] { return fiche.FP_TypeReaEtPaiementPreavis != sansPreavis; });
}

void AssistantDepart::followDeparture()
{
    F_RENSSAL& fiche = saisie_.fiche;
    carryDateDeDepart(fiche);
    fiche.FP_Societe_.DernierJTravEtPaye =
        dernierJourTravaille(dossier_, fiche.FP_Societe_.DateDepart);
}

void AssistantDepart::proposeDeparture()
{
    motifPropose_ = saisie_.proposeSonTerme();
    if (motifPropose_)
        followDeparture();
    proposee_ = saisie_.fiche;
}

void AssistantDepart::declareCommands()
{
    onField(Boutons, {.display = [this](FieldCall&) {
                SUNT_ActiveBouton(rank_ > 0, Precedente);
                SUNT_ActiveBouton(rank_ + 1 < pages_.size(), Suivante);
                return Answer::Yes;
            }});
    constexpr int champAvantLaFin = 16;
    constexpr int champALaFin = 17;
    visibleIf(champAvantLaFin, [this] { return rank_ + 1 < pages_.size(); });
    visibleIf(champALaFin, [this] { return rank_ + 1 == pages_.size(); });

    FIN_STD_DeclareCommande(Suivante, [this] { return move(1); });
    FIN_STD_DeclareCommande(Precedente, [this] { return move(-1); });
    FIN_STD_DeclareCommande(ravo::Commande::Valider, [this] {
        return rank_ + 1 < pages_.size() ? move(1) : ScreenAnswer::Close;
    });
    FIN_STD_DeclareCommande(ravo::Commande::Fermer, [this] { return quit(); });
    for (const auto& [command, action] :
         {std::pair<int, int>(Saisir, ActionSalarie::SaisirBulletin),
          {Imprimer, ActionSalarie::ImprimerBulletin},
          {Certificat, ActionSalarie::CertificatDeTravail},
          {Solde, ActionSalarie::SoldeDeToutCompte},
          {Attestation, ActionSalarie::AttestationChomage},
          {Transmission, ActionSalarie::AttestationDuDepart}})
        FIN_STD_DeclareCommande(command, [this, action = action] { return run(action); });
}

bool AssistantDepart::load()
{
    if (!lock_)
        lock_.emplace(position_);
    if (!*lock_ || !readAt(salarie_, position_) || !saisie_.load() ||
        !questionnaire_.load(position_))
        return false;
    if (page() == Depart)
        proposeDeparture();
    setSubtitle(identiteSalarie(*salarie_));
    std::erase_if(questionnaire_.reponses.lignes, [this](const LigneReponse& ligne) {
        return !suitsDeparture(ligne, saisie_.fiche);
    });
    const std::size_t asked = questionnaire_.reponses.lignes.size();
    if (page() == Depart) {
        pages_ = {Depart, DernierMois, Bulletin, Documents, Fin};
        if (asked != 0)
            pages_.insert(pages_.begin() + 2, Indemnites);
        if (sonContratContinue(saisie_.fiche)) // nothing is over
            std::erase(pages_, int(Documents));
    }
    const auto shown = [this] {
        return indemnitesParPage + std::ranges::count(pages_, int(AutresIndemnites)) *
                                       TGestionReponses::questionsParPage;
    };
    while (shown() < asked)
        pages_.insert(std::ranges::find(pages_, int(Bulletin)), AutresIndemnites);
    const auto total = [this](int cumul) {
        return questionnaire_.bulletin.cumul(cumul).VB_.ValeurCum_.Intermediaire.get();
    };
    brut_ = total(Cumul::Brut);
    net_ = total(Cumul::NetAPayer);
    const bool isPrinted = salarie_->SA_Etat_Paie == EtatPaie::ACloturer;
    suite_ = programText(isPrinted ? u"SAIEDI" : u"SAIAED");
    FileOwner apart;
    if (isPrinted && net_ > 0 && !dejaSorti(apart, {.salarie = salarie_->SA_No_Salarie}).present())
        suite_ +=
            ' ' + programText(u"SAIAPA").arg(FormateDate(saisie_.fiche.FP_Salaire_.DateDePaie));
    return true;
}

std::size_t AssistantDepart::firstQuestion() const
{
    if (page() != AutresIndemnites)
        return 0;
    const auto here = pages_.begin() + rank_;
    return indemnitesParPage +
           std::count(pages_.begin(), here, AutresIndemnites) * TGestionReponses::questionsParPage;
}

// Beside the question, for his payslip has just been calculated.
void AssistantDepart::nameLegalMinimum()
{
    BulletinEnSaisie& bulletin = questionnaire_.bulletin;
    const auto [rubrique, montant, sansPaie] =
        minimumDuDepart(bulletin, {bulletin.entete.debut, bulletin.entete.fin});
    for (LigneReponse& ligne : questionnaire_.reponses.lignes) {
        if (rubrique != 0 && montant > 0 && ligne.rubriqueLiee() == rubrique)
            ligne.precision = programText(u"SAILOI").arg(formatAmount(montant)) + ' ' + sansPaie;
    }
}

int AssistantDepart::show()
{
    if (page() == Indemnites || page() == AutresIndemnites)
        nameLegalMinimum();
    std::vector<int> questions;
    const std::size_t first = firstQuestion();
    const std::size_t last =
        std::min(questionnaire_.reponses.lignes.size(),
                 page() == AutresIndemnites ? first + TGestionReponses::questionsParPage
                                            : indemnitesParPage);
    for (std::size_t question = first; question < last; ++question)
        questions.push_back(int(question));
    cases_.display(questions);
    return page();
}

ScreenAnswer AssistantDepart::move(int direction)
{
    if (direction > 0 && !leave())
        return ScreenAnswer::Stay;
    if (direction > 0 && page() == Depart && estAVenir())
        return ScreenAnswer::Close;
    // A change of the departure reads his payslip again.
    const bool toDeparture = direction < 0 && rank_ == 1;
    if (toDeparture && questionnaire_.isModified() && !(saveAnswers() && load()))
        return ScreenAnswer::Stay;
    rank_ = std::clamp<int>(int(rank_) + direction, 0, int(pages_.size()) - 1);
    if (const int numero = show(); numero != ecran().NumeroEcran())
        SUNT_ChangeEcranActif(numero);
    return ScreenAnswer::RedisplayFirstField;
}

bool AssistantDepart::leave()
{
    const bool questions = page() == Indemnites || page() == AutresIndemnites;
    if (page() == Depart)
        return writeDeparture();
    if (page() == DernierMois)
        return confirmeAbsences(questionnaire_.bulletin) && calculate(CalculerLeMois);
    if (questions && pages_[rank_ + 1] != AutresIndemnites)
        return calculate(CalculerLesIndemnites);
    return true;
}

// His departure is noted, and the payslip of its month will pay it.
bool AssistantDepart::estAVenir() const
{
    const DayNumber depart = saisie_.fiche.FP_Societe_.DateDepart;
    if (!isBefore(SocieteCourante->DonnePAI().DonneMoisDePaie().fin, depart))
        return false;
    const CalendarDate mois = DateDepuisJour(depart);
    const F_PAI& pai = parametresPaie();
    const int decalage = (mois.annee - pai.PP_AnneeEnCours) * 12 + mois.mois - pai.PP_MoisEnCours;
    MAIN_AfficheBoite(Boite::Information,
                      programText(u"SAIDEP").arg(FormateDate(depart), duMoisDePaie(decalage)));
    return true;
}

bool AssistantDepart::writeDeparture()
{
    if (saisie_.fiche.FP_Societe_.DateDepart == 0) {
        MAIN_AfficheMessage(Boite::Information, dateNecessaire, programText(u"MOD001"));
        return false;
    }
    if (saisie_.fiche.FP_Societe_.MotifDepart.isBlank()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"SAIMOT"));
        static_cast<TMyMDIChild&>(ecran()).moveFocusTo(saisie_.fiche.FP_Societe_.MotifDepart);
        return false;
    }
    if (!saisie_.modifiee())
        return true;
    F_RENSSAL& fiche = saisie_.fiche;
    if (changeSonDepart(saisie_.lue, fiche) &&
        saisie_.lue.FP_EtatPaieComplementaire == EtatComplementaire::Aucun &&
        attendUnComplementaire(fiche) &&
        MAIN_AfficheMessage(Boite::Question, MessageStandard::DepartDejaPaye) == Reponse::Oui)
        fiche.FP_EtatPaieComplementaire = etatComplementairePour(fiche);
    std::vector<RefusSalarie> refused = saisie_.check();
    std::erase_if(refused, &RefusSalarie::isOverruled);
    if (refused.empty()) {
        if (const std::optional<RefusSalarie> refus = saisie_.prepare())
            refused.push_back(*refus);
    }
    if (!refused.empty()) {
        MAIN_AfficheMessage(Boite::Information, refused.front().motif);
        return false;
    }
    if (!saisie_.write()) {
        saisie_.cancel();
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return false;
    }
    const bool leaves = saisie_.fiche.FP_Societe_.DateDepart != saisie_.lue.FP_Societe_.DateDepart;
    saisie_.finish();
    QStringList remarks = saisie_.remarque().split('\n', Qt::SkipEmptyParts);
    std::ranges::transform(remarks, remarks.begin(), enPhrase);
    if (!remarks.isEmpty())
        MAIN_AfficheBoite(Boite::Information, remarks.join('\n'));
    if (leaves)
        proposeDeRetirerDesSessions({saisie_.fiche.SA_Matricule});
    return load();
}

bool AssistantDepart::calculate(int question)
{
    // Whoever typed no indemnity is still told what the law gives.
    const bool unasked = question == CalculerLesIndemnites && !questionnaire_.isModified();
    return (unasked || MAIN_AfficheMessage(boiteCalcul, question) == Reponse::Oui) &&
           (question != CalculerLeMois || addCongesManquants()) && questionnaire_.save() &&
           questionnaire_.bulletin.compute(question == CalculerLeMois) && load();
}

bool AssistantDepart::addCongesManquants()
{
    const std::optional<F_RUB> rubrique = rubriqueDesCongesManquante(questionnaire_.bulletin);
    return !rubrique ||
           MAIN_AfficheBoite(Boite::Question, programText(u"SAI104").arg(
                                                  rubrique->RU_Intitule.text())) != Reponse::Oui ||
           questionnaire_.bulletin.addRubrique(*rubrique);
}

bool AssistantDepart::saveAnswers()
{
    return confirmeAbsences(questionnaire_.bulletin) && questionnaire_.save();
}

// Each page is written as the user goes on from it.
ScreenAnswer AssistantDepart::quit()
{
    const bool departure = saisie_.modifiee() && saisie_.fiche != proposee_;
    if (!departure && !questionnaire_.isModified())
        return ScreenAnswer::Close;
    const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
    if (answer == Reponse::Abandonner)
        return ScreenAnswer::Close;
    const bool saved =
        answer == Reponse::Enregistrer && (departure ? writeDeparture() : saveAnswers());
    return saved ? ScreenAnswer::Close : ScreenAnswer::Stay;
}

ScreenAnswer AssistantDepart::run(int action)
{
    if (const EmployeeAction* work = findEmployeeAction(action)) {
        lock_.reset();
        (*work)({.salarie = salarie_, .commande = action});
        if (!load())
            return ScreenAnswer::Close;
        show();
    }
    return ScreenAnswer::Redisplay;
}

} // namespace

void startAssistantDeDepart(RecordNumber salarie)
{
    const Reservation reservation = reserveReponses(NiveauReponses::Bulletin);
    const auto assistant = std::make_shared<AssistantDepart>(salarie);
    if (reservation && assistant->load())
        OuvreEcran(Depart, assistant, {.alwaysModal = true});
}

void declareDepartureSamples(const std::function<RecordNumber()>& salarie)
{
    for (const int ecran :
         {Depart, DernierMois, Indemnites, AutresIndemnites, Bulletin, Documents, Fin})
        declareScreenSample(ecran, [=] {
            const auto assistant = std::make_shared<AssistantDepart>(salarie());
            if (assistant->load())
                OuvreEcran(ecran, assistant, {.alwaysModal = true});
        });
}

} // namespace ravo

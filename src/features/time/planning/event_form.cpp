#include "features/time/planning/event_form.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/natures.h"
#include "features/time/parameters/period_fields.h"
#include "features/time/parameters/table_fields.h"
#include "features/time/planning/shown_employee.h"
#include "features/time/planning/working_time.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/constant_values.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int tableMotifs = 0;
constexpr int tableElements = 55;
enum Ecran { FicheEvenement = 570, FicheAbsence = 1132, ListeValorisations = 1228 };
enum Message { SansDate = 347, SansAffectation, SansNombre };
enum Groupe { Textes = 210, Affectations, Numeros };
enum Champ {
    Date = 18,
    Affectation,
    NumeroAffectation = 22,
    TexteEtat = 25,
    TexteSansNombre,
    TexteMotif
};

struct OuvertureEvenement {
    bool nouveau = false;
    bool dejaSaisi = false; // shown again, since what was typed could not be stored
    std::function<bool(int)> hasVoisin = {};
};

class FicheEvt : public ContexteStandard {
public:
    FicheEvt(SalarieMontre& montre, F_GHRSAL& evenement, const OuvertureEvenement& ouverture)
        : montre_(montre), e_(evenement), nature_(*montre.nature(evenement.NE_CodeNature)),
          nouveau_(ouverture.nouveau), dejaSaisi_(ouverture.dejaSaisi),
          hasVoisin_(ouverture.hasVoisin), arret_(isOfStoppage(montre, evenement)),
          figee_(montre.consultation || arret_ ||
                 (!nouveau_ && isFrozen(evenement, &nature_, *montre.fiche)))
    {
        bindRecord(e_, "evenement");
        bindTexts(*this, Textes, [this](int numero) { return text(numero); });
        bindGroup(Affectations, [this](int rang) { return ValueRef(affectationDe(e_, rang - 1)); });
        bindGroup(Numeros, [this](int rang) { return ValueRef(numeroDAffectation(e_, rang - 1)); });
        for (const auto& [champ, numero] : {std::pair(TexteEtat, Etat),
                                            {TexteSansNombre, SansNombreSaisi},
                                            {TexteMotif, LibelleMotif}})
            visibleIf(champ, [this, numero = numero] { return !text(numero).isEmpty(); });
        declareQuantity();
        declareAssignments();
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            return figee_ || complete() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return leave(); });
        for (const auto& [commande, pas] :
             {std::pair(Commande::Precedente, -1), {Commande::Suivante, 1}})
            FIN_STD_DeclareCommande(commande, [this, pas = pas] {
                if (hasVoisin_(pas))
                    return leave();
                bip_erreur();
                return ScreenAnswer::Stay;
            });
        setSubtitle(nature_.NE_Code.text() + ' ' + nature_.NE_Intitule.text());
    }

    void init() override
    {
        ContexteStandard::init();
        ecran().FixeEnConsultation(figee_);
        for (const int commande : {Commande::Precedente, Commande::Suivante})
            MENU_RetireCommande(!hasVoisin_, commande);
    }

    bool figee() const { return figee_; }
    // Left by another way than the button that saves, then saved all the same.
    bool enregistreeEnFermant() const { return enregistreeEnFermant_; }

private:
    ScreenAnswer leave()
    {
        const bool modifiee = !figee_ && (dejaSaisi_ || e_ != proposee_);
        const bool quitte =
            !modifiee || askBeforeLosing([this] { return enregistreeEnFermant_ = complete(); });
        return quitte ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    static bool isOfStoppage(SalarieMontre& montre, const F_GHRSAL& evenement)
    {
        bool sien = false;
        montre.avecContexte([&](ContexteEvaluation& contexte) {
            sien = vientDUnArret(*contexte.donnees, evenement);
        });
        return sien;
    }

    enum Texte { LibelleMotif = 1, Etat, TitresDAffectations, SansNombreSaisi = 10 };

    QString text(int numero) const
    {
        if (numero == LibelleMotif)
            return nature_.NE_SaisieMotifArret == MotifAbsent
                       ? QString()
                       : libelleCode(NatureCode::CodeTable, e_.TA_Motif, tableMotifs);
        if (numero == SansNombreSaisi)
            return heuresSansNombre();
        if (numero == Etat)
            return arret_ ? programText(u"BSARRE") : figee_ ? programText(u"TPSFIG") : QString();
        return titreAffectation(numero - TitresDAffectations);
    }

    QString heuresSansNombre() const
    {
        QString texte;
        if (!figee_ && !nombreImpose_)
            montre_.avecContexte([&](ContexteEvaluation& contexte) {
                texte = ravo::heuresSansNombre(contexte, nature_, e_.EV_PeriodeDebut);
            });
        return texte;
    }

    void declareQuantity()
    {
        onField(e_.CT_Nombre,
                {.display =
                     [this](FieldCall& call) {
                         montre_.avecContexte([&](ContexteEvaluation& contexte) {
                             montreValeurDuCode(call.field, valeurPour(contexte, e_, e_.CT_Nombre));
                         });
                         return nombreImpose_ ? Answer::Disabled : Answer::Yes;
                     },
                 .enter = [this](FieldCall&) { return yesIf(!nombreImpose_); },
                 .validate = [](FieldCall& call) { return CST_ControleCodeConstante(call); }});
        onValidate(Date, [this](FieldCall& call) {
            const bool first = call.field.donnee == ValueRef(e_.EV_PeriodeDebut);
            const Answer answer = first ? saisieDebut(call, e_.EV_PeriodeFin, poussee_)
                                        : saisieFin(call, e_.EV_PeriodeDebut);
            if (answer != Answer::YesRedisplay)
                return answer;
            const Day jour(DayNumber(call.value.integer()));
            (first ? e_.EV_PeriodeDebut : e_.EV_PeriodeFin) = jour;
            e_.EV_DateValidite = validiteDuJour(&nature_, *montre_.fiche, e_.EV_PeriodeFin);
            followDates();
            return answer;
        });
        onValidate(e_.EV_DateValidite, [this](FieldCall& call) {
            const DayNumber jour =
                validiteDuJour(&nature_, *montre_.fiche, DayNumber(call.value.integer()));
            call.value.setNumber(std::max(jour, e_.EV_PeriodeFin.get()));
            return Answer::Yes;
        });
        visibleIf(e_.EV_UniteCaisseCP,
                  [this] { return parametresPaie().PP_DossierBTP || e_.EV_UniteCaisseCP != 0; });
        const Byte motif = nature_.NE_SaisieMotifArret;
        onField(e_.TA_Motif, {.display =
                                  [motif](FieldCall&) {
                                      return motif == MotifAbsent   ? Answer::Hidden
                                             : motif == MotifImpose ? Answer::Disabled
                                                                    : Answer::Yes;
                                  },
                              .enter = [motif](FieldCall&) { return yesIf(motif >= MotifSaisi); },
                              .validate =
                                  [](FieldCall& call) {
                                      const Answer answer =
                                          controlCode(call, NatureCode::CodeTable, tableMotifs);
                                      return answer == Answer::Yes && call.changed()
                                                 ? Answer::YesRedisplay
                                                 : answer;
                                  }});
    }

    void declareAssignments()
    {
        onField(Affectation,
                {.display =
                     [](FieldCall& call) {
                         const bool used = !titreAffectation(call.field.CodeChamp - 1).isEmpty();
                         return used ? Answer::Yes : Answer::Hidden;
                     },
                 .validate =
                     [this](FieldCall& call) {
                         const int rang = call.field.CodeChamp - 1;
                         const Answer answer = saisieTableTemps(call, rang);
                         const auto entree = readTableTemps(rang, call.value.text());
                         if (accepts(answer) && !(entree && entree->GT_SaisieNumero))
                             numeroDAffectation(e_, rang) = 0;
                         return accepts(answer) && call.changed() ? Answer::YesRedisplay : answer;
                     }});
        onField(NumeroAffectation, {.display = [this](FieldCall& call) {
                    const int rang = call.field.CodeChamp - 1;
                    const auto entree = readTableTemps(rang, affectationDe(e_, rang));
                    return entree && entree->GT_SaisieNumero ? Answer::Yes : Answer::Hidden;
                }});
    }

    // The number that the program gave a part of an absence, unless another was typed.
    void followDates()
    {
        if (nouveau_ || e_.CT_Nombre != nombrePropose_)
            return;
        e_.CT_Nombre = proposee_.CT_Nombre;
        montre_.avecContexte([this](ContexteEvaluation& contexte) {
            partageSelonLesDates(contexte, proposee_, e_);
        });
        nombrePropose_ = e_.CT_Nombre;
    }

    bool complete()
    {
        const bool dated = e_.EV_PeriodeDebut != 0 && e_.EV_PeriodeFin >= e_.EV_PeriodeDebut;
        const bool assigned = affectationsCompletes(e_);
        if (!dated || !assigned)
            MAIN_AfficheMessage(Boite::Information, dated ? SansAffectation : SansDate);
        if (dated && nouveau_ && !nombreImpose_)
            montre_.avecContexte(
                [this](ContexteEvaluation& contexte) { prendLesHeuresDeSesDates(contexte, e_); });
        const bool uncounted =
            nouveau_ && !nombreImpose_ && !e_.CT_Nombre.isCode() && e_.CT_Nombre.value() == 0;
        return dated && assigned &&
               (!uncounted || MAIN_AfficheMessage(Boite::Question, SansNombre) == Reponse::Oui);
    }

    SalarieMontre& montre_;
    F_GHRSAL& e_;
    const F_GHR nature_;
    PushedEnd poussee_;
    const F_GHRSAL proposee_ = e_;
    Operand nombrePropose_ = e_.CT_Nombre;
    // The number of an event that the program worked out is its own affair.
    const bool nombreImpose_ =
        hasFixedValue(e_) || (nature_.NE_NombreDefaut.flags & NombreNonSaisissable);
    const bool nouveau_;
    const bool dejaSaisi_;
    const std::function<bool(int)> hasVoisin_;
    const bool arret_; // a work stoppage made it, and is to be changed instead
    const bool figee_;
    bool enregistreeEnFermant_ = false;
};

// `pas` is then -1 or 1 when the user goes on to the event before or after.
bool openItsFiche(SalarieMontre& salarie, F_GHRSAL& evenement, const OuvertureEvenement& ouverture,
                  int& pas)
{
    const F_GHR* nature = salarie.nature(evenement.NE_CodeNature);
    if (!nature) {
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"CAL08").arg(FormateDate(evenement.EV_PeriodeDebut),
                                                    evenement.NE_CodeNature.text()));
        return false;
    }
    F_GHRSAL saisi = evenement;
    const auto fiche = std::make_shared<FicheEvt>(salarie, saisi, ouverture);
    const int ecran = isAbsence(*nature) ? FicheAbsence : FicheEvenement;
    const int reponse = OuvreEcran(ecran, fiche, {.alwaysModal = true});
    pas = (reponse == Commande::Suivante) - (reponse == Commande::Precedente);
    const bool gardee = reponse == Commande::Valider || fiche->enregistreeEnFermant();
    if (!gardee || fiche->figee())
        return false;
    // A number that was typed is no longer the nature's own.
    if (saisi.CT_Nombre != evenement.CT_Nombre && !(saisi.CT_Nombre.flags & NombrePartage))
        saisi.CT_Nombre.flags |= Operand::Entered;
    saisi.CT_Nombre.flags &= Byte(~JourParDefaut);
    evenement = saisi;
    return true;
}

// --- What the events are worth

class Valorisations : public ContexteStandard {
public:
    explicit Valorisations(SalarieMontre& montre)
    {
        const DayNumber paye = montre.fiche->FP_Salaire_.FinPeriodePaie;
        const DayNumber debut =
            std::min(montre.premierJourMontre({}), premierJourAPayer(*montre.fiche));
        const std::shared_ptr<DonneesDePaie> shared = donneesDePaie(*this);
        DonneesDePaie& donnees = *shared;
        for (const F_GHRSAL& e :
             evenementsValides(donnees.file<F_GHRSAL>(), montre.salarie->SA_No_Salarie, debut))
            for (const F_VALEURSGHRSAL& ligne : valorisationsDe(donnees, e)) {
                const Periode open{montre.premierJourMontre(e.NE_CodeNature), paye};
                if (!contient(open, ligne.VG_DateValidite) || isCancelled(e))
                    continue;
                Ligne& shown = lignes_[0].emplace_back();
                shown.ligne = ligne;
                shown.evenement = e;
                shown.motif = libelleCode(NatureCode::CodeTable, e.TA_Motif, tableMotifs);
                if (ligne.VG_Rubrique != 0)
                    shown.element = LibelleCodeTable(tableElements, ligne.VG_Element + 1);
                const F_GHR* nature = donnees.nature(ligne.VG_Nature);
                shown.nature = nature ? nature->NE_Intitule.text() : ligne.VG_Nature.text();
                const F_RUB* rubrique = donnees.rubrique(ligne.VG_Rubrique);
                const F_CST* cumul = ligne.VG_Constante != 0
                                         ? donnees.constanteDuCumul(ligne.VG_Constante)
                                         : nullptr;
                shown.cible = rubrique ? rubrique->RU_Intitule.text()
                              : cumul  ? cumul->CT_Intitule.text()
                                       : QString();
                lignes_[ligne.VG_Rubrique != 0    ? VersUneRubrique
                        : ligne.VG_Constante != 0 ? VersUnCumul
                                                  : SansCible]
                    .push_back(shown);
            }
        bindRecord(montree_.ligne, "ligne");
        bind("nature", montree_.nature);
        bind("cible", montree_.cible);
        bind("element", montree_.element);
        bind("motif", montree_.motif);
        bindRecord(montree_.evenement, "evenement");
        for (int liste = 0; liste < int(lignes_.size()); ++liste)
            MemoryRows::declare(*this, liste + 1, lignes_[liste],
                                [this](const Ligne& ligne) { montree_ = ligne; });
        setSubtitle(identiteSalarie(*montre.salarie));
    }

private:
    enum Liste { Toutes, VersUnCumul, VersUneRubrique, SansCible };
    struct Ligne {
        F_VALEURSGHRSAL ligne;
        F_GHRSAL evenement; // that it comes from
        QString nature;
        QString cible;
        QString element;
        QString motif;
    };

    std::array<std::vector<Ligne>, 4> lignes_;
    Ligne montree_;
};

} // namespace

F_GHRSAL enterEvenement(SalarieMontre& montre, bool absences, DayNumber jour)
{
    F_GHRSAL evenement;
    QString code;
    const FiltreNature typed = [=](const F_GHR& nature) { return !absences || isAbsence(nature); };
    const F_GHR* nature =
        GHR_M_ChoisitElement(code, typed) ? montre.nature(ShortString<4>(code)) : nullptr;
    if (!nature)
        return evenement;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    evenement.SA_No_Salarie = montre.salarie->SA_No_Salarie;
    giveNatureTo(evenement, *nature);
    evenement.EV_PeriodeDebut = evenement.EV_PeriodeFin =
        std::max(jour != 0 ? jour : mois, premierJourOuvert(nature, *montre.fiche));
    evenement.EV_DateValidite = validiteDuJour(nature, *montre.fiche, evenement.EV_PeriodeFin);
    int pas = 0;
    return openItsFiche(montre, evenement, {.nouveau = true}, pas) ? evenement : F_GHRSAL();
}

bool takeOverEvenement(SalarieMontre& montre, F_GHRSAL& evenement)
{
    int pas = 0;
    return openItsFiche(montre, evenement, {.nouveau = true, .dejaSaisi = true}, pas);
}

bool editEvenement(SalarieMontre& montre, const F_GHRSAL& lu, F_GHRSAL& evenement,
                   const std::function<bool(int)>& hasVoisin, int& pas)
{
    return openItsFiche(montre, evenement, {.dejaSaisi = evenement != lu, .hasVoisin = hasVoisin},
                        pas);
}

void showValorisations(SalarieMontre& montre)
{
    OuvreEcran(ListeValorisations, std::make_shared<Valorisations>(montre), {.alwaysModal = true});
}

} // namespace ravo

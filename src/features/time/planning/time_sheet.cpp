// The time sheet: the events of one employee over a period, their entry, and what they are worth.
#include "features/time/planning/working_time.h"

#include "core/datamodel/company/company.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/leave_during_stoppage.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/time/parameters/natures.h"
#include "features/time/planning/event_form.h"
#include "features/time/planning/shown_employee.h"
#include "toolkit/common/chosen_employees.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <QDate>
#include <QLocale>

namespace ravo {

namespace {

enum Ecran { Feuille = 569, Absences = 949 };
enum Groupe { Textes = 210 };
enum Action { Controler = 221, PeriodePrecedente = 224, PeriodeSuivante, Valorisations = 243 };
enum Filtre { NonComptes = 222, Saisis = 223, TousLesEvenements = 226 };
enum Message { DejaCompte = 340, Annulation = 369 };
enum Etat { Saisi = 1, Valorise, Enregistre = 4 };
constexpr int tableMotifs = 0;
constexpr int libelleAnnee = 220;

void createForAll(const EnsembleMarques& salaries, const F_GHRSAL& saisi)
{
    handleMarques(salaries, [&](ContexteEvaluation& contexte) {
        const F_GHR* nature = contexte.donnees->nature(saisi.NE_CodeNature);
        if (nature && nature->NE_ImprimableBulletin && estMandataire(*contexte.fiche)) {
            contexte.report(programText(u"TPSMAN"));
            return false;
        }
        return saisitCeQuIlNAPas(contexte, saisi);
    });
}

class FeuilleDeTemps : public ContexteListe {
public:
    FeuilleDeTemps(const DemandeSalarie& demande, bool absences, DayNumber jour)
        : absences_(absences), montre_(*this, demande)
    {
        readOnly_ = demande.readOnly;
        vue_ = jour != 0 ? Mois : DepuisMoisPrecedent;
        moment_ = jour != 0 ? jour : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = evenement_, .index = IndexEvenement::Periode});
        montre_.change = [this] {
            prepareCle(Bord::Debut);
            FSS_L_GardePosition();
        };
        declareValues();
        declareCommands();
    }

    void init() override
    {
        montre_.rereadPlan();
        ContexteListe::init();
        MENU_ActiveCommande(vue_ == Annee || vue_ == Mois, PeriodePrecedente);
        MENU_ActiveCommande(vue_ == Annee || vue_ == Mois, PeriodeSuivante);
        for (const int filtre : {NonComptes, Saisis, TousLesEvenements})
            MENU_CocheCommande(filtre == filtre_, filtre);
    }

private:
    enum Vue : Byte { Toutes, Annee, Mois, DepuisMoisPrecedent };

    // --- Rows

    const F_GHR* nature() const { return montre_.nature(evenement_->NE_CodeNature); }

    Periode periode() const
    {
        switch (vue_) {
        case Annee: {
            const int annee = DateDepuisJour(moment_).annee;
            return {JourDepuisDate(1, 1, annee), JourDepuisDate(31, 12, annee)};
        }
        case Mois:
            return {DonneDebutDeMois(moment_), DonneFinDeMois(moment_)};
        default:
            return {PremierJour, DateSansFin};
        }
    }

    bool passesFilter(const F_GHRSAL& e) const
    {
        using namespace EtatEvenement;
        const auto has = [&](int flag) { return e.EV_FlagsControl.test(flag); };
        if (filtre_ == NonComptes)
            return !has(CompteEnHeuresSup) && !has(ReposAcquis);
        if (filtre_ == Saisis)
            return !(has(Impose) || has(HeuresCalculees) || has(JoursCalcules)) ||
                   (has(HeuresCalculees) && has(ReposAcquis));
        return true;
    }

    RowAnswer acceptLigne() override
    {
        const F_GHRSAL& e = *evenement_;
        if (e.SA_No_Salarie != montre_.salarie->SA_No_Salarie)
            return RowAnswer::Stop;
        return acceptIf(isInView(e) && !isCancelled(e) && passesFilter(e) &&
                        (!absences_ || (nature() && isAbsence(*nature()))));
    }

    // What no payslip has taken yet, and last month's too: a stoppage is prolonged from there.
    bool isInView(const F_GHRSAL& e) const
    {
        if (vue_ != DepuisMoisPrecedent)
            return contient(periode(), e.EV_PeriodeFin);
        const DayNumber month = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        return e.EV_DateValidite >= montre_.premierJourMontre(e.NE_CodeNature) ||
               !isBefore(e.EV_PeriodeFin, AjouteMois(month, -1));
    }

    bool prepareCle(Bord bord) override
    {
        const int salarie = montre_.salarie->SA_No_Salarie;
        if (bord == Bord::Debut)
            PrepareCleEvenementPeriode(*evenement_, salarie, periode().debut, 0);
        else
            PrepareCleEvenementPeriode(*evenement_, salarie + 1, 0, 0);
        return true;
    }

    void loadLigne() override
    {
        const F_GHRSAL& e = *evenement_;
        intitule_ = nature() ? nature()->NE_Intitule.text() : QString();
        etat_ = isFrozen(e, nature(), *montre_.fiche) ? Enregistre : isValued(e) ? Valorise : Saisi;
        motif_ = libelleCode(NatureCode::CodeTable, e.TA_Motif, tableMotifs);
        nombre_ = e.CT_Nombre;
        if (nombre_.isCode()) // which its record shows
            montre_.avecContexte([&](ContexteEvaluation& contexte) {
                nombre_ = Operand::ofValue(valeurPour(contexte, e, e.CT_Nombre));
            });
    }

    // --- The period

    QString titreDeLaPeriode() const
    {
        const QDate jour = toQDate(moment_);
        return vue_ == Annee  ? LibelleCodeC(libelleAnnee) + ' ' + QString::number(jour.year())
               : vue_ == Mois ? QLocale(QLocale::French).toString(jour, "MMMM yyyy")
                              : QString();
    }

    ScreenAnswer step(int direction)
    {
        const DayNumber next =
            AjouteMois(DonneDebutDeMois(moment_), direction * (vue_ == Annee  ? 12
                                                               : vue_ == Mois ? 1
                                                                              : 0));
        if (next == 0) {
            bip_erreur();
            return ScreenAnswer::Stay;
        }
        moment_ = next;
        return showPeriod();
    }

    ScreenAnswer showPeriod()
    {
        prepareCle(Bord::Debut);
        FSS_L_GardePosition();
        init();
        return ScreenAnswer::Redisplay;
    }

    void declareValues()
    {
        bind("intitule", intitule_);
        bind("etat", etat_);
        bind("motif", motif_);
        bind("nombre", nombre_);
        bind("vue", vue_);
        bindTexts(*this, Textes, [this](int) { return titreDeLaPeriode(); });
        onValidate(FieldKey::value(vue_), [this](FieldCall& call) {
            vue_ = Vue(call.value.integer());
            showPeriod();
            return Answer::YesRedisplay;
        });
    }

    void declareCommands()
    {
        FIN_STD_DeclareCommande(PeriodePrecedente, [this] { return step(-1); });
        FIN_STD_DeclareCommande(PeriodeSuivante, [this] { return step(1); });
        for (const int filtre : {NonComptes, Saisis, TousLesEvenements})
            FIN_STD_DeclareCommande(filtre, [=, this] {
                filtre_ = filtre;
                return showPeriod();
            });
        FIN_STD_DeclareCommande(Valorisations, [this] {
            showValorisations(montre_);
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Controler, [this] {
            ControleSesEvenements(*montre_.salarie);
            return ScreenAnswer::Stay;
        });
        onListCommand(Commande::Modifier, [this] { modify(); });
        if (montre_.consultation)
            return;
        onListCommand(Commande::Creer, [this] { create(); });
        onListCommand(Commande::Supprimer, ContexteListe::Needs::Rows, [this] { cancel(); });
    }

    // --- Entry

    // An employee may be held elsewhere: what was typed for him is then shown again.
    void create()
    {
        F_GHRSAL saisi = enterEvenement(montre_, absences_, vue_ == Mois ? moment_ : 0);
        bool wanted = !saisi.NE_CodeNature.isBlank();
        while (wanted && !saveCreation(saisi))
            wanted = takeOverEvenement(montre_, saisi);
        if (wanted)
            createForMarked(saisi);
    }

    void createForMarked(const F_GHRSAL& saisi)
    {
        const EnsembleMarques autres = montre_.autresMarques(Boite::Question, u"TPSAAC");
        if (!autres.isEmpty())
            createForAll(autres, saisi);
    }

    bool saveCreation(const F_GHRSAL& saisi)
    {
        return confirme(saisi) && montre_.travaille([&](ContexteEvaluation& contexte) {
            return createEvenementSaisi(contexte, saisi, true) &&
                   finishSaisie(contexte, {&saisi, 1});
        });
    }

    bool confirme(const F_GHRSAL& saisi)
    {
        bool confirmee = false;
        montre_.avecContexte([&](ContexteEvaluation& contexte) {
            confirmee = confirmeLesAbsences(contexte, {&saisi, 1});
        });
        return confirmee;
    }

    // The row may be one part of an absence, which is changed whole.
    F_GHRSAL absenceDeLaLigne()
    {
        F_GHRSAL entiere;
        montre_.avecContexte([&](ContexteEvaluation& contexte) {
            entiere = evenementAMontrer(contexte, evenement_);
        });
        return entiere;
    }

    // What closed payslips took of it, for the user to know that it stays; empty otherwise.
    QString dejaPaye(const F_GHRSAL& evenement)
    {
        Periode jours;
        montre_.avecContexte(
            [&](ContexteEvaluation& contexte) { jours = joursDejaPayes(contexte, evenement); });
        return jours.debut == 0
                   ? QString()
                   : programText(u"TPSAPA").arg(FormateDate(jours.debut), FormateDate(jours.fin));
    }

    // The row before or after, past the other parts of the same absence.
    RecordNumber voisin(RecordNumber ligne, const F_GHRSAL& absence, int pas)
    {
        const FileBookmark bookmark(evenement_);
        do
            ligne = neighbour(evenement_, ligne, pas > 0).value_or(0);
        while (ligne != 0 && readAt(evenement_, ligne) && absenceDeLaLigne() == absence);
        return ligne;
    }

    void modify()
    {
        for (int pas = 1; pas != 0;) {
            const RecordNumber ligne = evenement_->NoEnreg;
            const F_GHRSAL lu = absenceDeLaLigne();
            F_GHRSAL saisi = lu;
            RecordNumber next = 0;
            const auto hasVoisin = [&](int sens) { return (next = voisin(ligne, lu, sens)) != 0; };
            bool changed = false;
            do {
                pas = 0;
                changed = editEvenement(montre_, lu, saisi, hasVoisin, pas) && saisi != lu;
            } while (changed && !saveModification(lu, saisi));
            if (pas == 0)
                return;
            if (!found(readRecord(evenement_, next)))
                return bip_erreur();
            followRecord(evenement_);
        }
    }

    bool saveModification(const F_GHRSAL& lu, const F_GHRSAL& saisi)
    {
        const auto& flags = lu.EV_FlagsControl;
        const bool counted =
            flags.test(EtatEvenement::CompteEnHeuresSup) || flags.test(EtatEvenement::ReposAcquis);
        if (counted && MAIN_AfficheMessage(Boite::Question, DejaCompte) != Reponse::Oui)
            return true;
        F_GHRSAL prevue = saisi;
        montre_.avecContexte(
            [&](ContexteEvaluation& contexte) { prepareSaisie(contexte, lu, prevue); });
        const QString paye = dejaPaye(lu);
        const bool moved =
            saisi.EV_PeriodeDebut != lu.EV_PeriodeDebut || saisi.EV_PeriodeFin != lu.EV_PeriodeFin;
        if (!confirme(prevue) || !montre_.travaille([&](ContexteEvaluation& contexte) {
                return editEvenementSaisi(contexte, lu, saisi) &&
                       finishSaisie(contexte, std::array{lu, saisi});
            }))
            return false;
        if (moved && !paye.isEmpty())
            MAIN_AfficheBoite(Boite::Information, paye);
        return true;
    }

    void cancel()
    {
        const F_GHRSAL lu = absenceDeLaLigne();
        const auto donnees = donneesDePaie(*this);
        if (vientDUnArret(*donnees, lu)) {
            MAIN_AfficheBoite(Boite::Information, programText(u"BSARRE"));
            return;
        }
        if (refuseAnnulation(lu, nature(), *montre_.fiche)) {
            MAIN_AfficheBoite(Boite::Information, programText(u"TPSFIG"));
            return;
        }
        const QString question = nature() && isAbsence(*nature())
                                     ? programText(u"TPSAAN").arg(FormateDate(lu.EV_PeriodeDebut),
                                                                  FormateDate(lu.EV_PeriodeFin))
                                     : numberedMessage(Boite::Question, Annulation).text();
        if (MAIN_AfficheBoite(Boite::Question, question, dejaPaye(lu)) == Reponse::Oui &&
            montre_.travaille([&](ContexteEvaluation& contexte) {
                return cancelEvenement(contexte, lu) && recomputeHeures(contexte, {&lu, 1});
            }))
            cancelForMarked(lu);
    }

    void cancelForMarked(const F_GHRSAL& lu)
    {
        constexpr int boxDefaultingToNo = 4951;
        const EnsembleMarques autres = montre_.autresMarques(boxDefaultingToNo, u"TPSAAM");
        if (autres.isEmpty())
            return;
        handleMarques(autres, [lu](ContexteEvaluation& contexte) {
            F_GHRSAL cherchee = lu;
            confieLeConge(contexte, cherchee); // it may be paid by a fund for some of them
            const std::vector<F_GHRSAL> siennes = absencesSaisiesPour(contexte, cherchee);
            const auto isClosed = [&](const F_GHRSAL& absence) {
                return refuseAnnulation(absence, contexte.donnees->nature(absence.NE_CodeNature),
                                        *contexte.fiche);
            };
            if (siennes.empty() || std::ranges::any_of(siennes, isClosed)) {
                contexte.report(programText(siennes.empty() ? u"TPSSAN" : u"TPSFIG"));
                return false;
            }
            return std::ranges::all_of(siennes, [&](const F_GHRSAL& absence) {
                return cancelEvenement(contexte, absence) &&
                       recomputeHeures(contexte, {&absence, 1});
            });
        });
    }

    const bool absences_;
    SalarieMontre montre_;
    const File<F_GHRSAL> evenement_ = files().add<F_GHRSAL>();
    Vue vue_ = DepuisMoisPrecedent;
    DayNumber moment_ = 0;
    int filtre_ = NonComptes;

    QString intitule_;
    Byte etat_ = 0;
    QString motif_;
    Operand nombre_;
};

} // namespace

std::function<void(const F_SAL&)> ControleSesEvenements;

bool isAbsence(const F_GHR& nature)
{
    const auto& options = nature.NE_BaseDeCalcul;
    return nature.NE_TypeNombre == TypeNature::Absences &&
           (options.test(OptionNature::AbsenceReelle) || options.test(OptionNature::AbsencePrevue));
}

void GHR_LanceFeuilleTemps(const DemandeSalarie& demande, bool absences, DayNumber jour)
{
    OuvreEcran(absences ? Absences : Feuille,
               std::make_shared<FeuilleDeTemps>(demande, absences, jour), {.workspace = true});
}

void enterForMarked(const DemandeSalarie& demande, bool absences)
{
    const auto apart = std::make_shared<ContexteStandard>();
    SalarieMontre montre(*apart, demande);
    const F_GHRSAL saisi = enterEvenement(montre, absences, 0);
    if (saisi.NE_CodeNature.isBlank())
        return;
    createForAll(salariesDe(demande), saisi);
}

} // namespace ravo

// The calendar of the company and those of its employees, by the month or by the year.
#include "features/time/parameters/nature_fields.h"
#include "features/time/parameters/planning_changes.h"
#include "features/time/planning/working_time.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/day_table.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/time/parameters/groups.h"
#include "features/time/planning/calendar_records.h"
#include "features/time/planning/day_grid.h"
#include "features/time/planning/shown_employee.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QDate>
#include <QLocale>

namespace ravo {

namespace {

enum Ecran { DuMois = 581, DeLaSociete = 585, DeLAnnee = 588, DesCompteurs = 624 };
enum Champ { GrilleDuMois = 1, GrilleDeLAnnee, Legende = 5 };
constexpr int Textes = 210;
// clang-format off
enum Action { Ferie = 201, Normal, Enregistrements = 204, FeuilleDeTemps, Ferme = 209, ChangeVue = 211,
              CeJour = 218, Compteurs = 220, MoisSuivant, MoisPrecedent, AnneeSuivante, AnneePrecedente };
// clang-format on
constexpr int reservationTables = 2252;

QString frenchDate(DayNumber jour, const QString& format)
{
    return QLocale(QLocale::French).toString(toQDate(jour), format);
}

// --- The free counters of an employee, with what the open payslip brings to them

class CompteursDuSalarie : public ContexteStandard {
public:
    CompteursDuSalarie(const F_SAL& salarie, Class_CumulSalarie& cumuls)
    {
        const std::shared_ptr<DonneesDePaie> shared = donneesDePaie(*this);
        DonneesDePaie& donnees = *shared;
        const auto ouvert = donnees.file<F_HCUM>();
        const auto valueOf = [&](int numero) {
            const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, numero);
            PrepareCleHistoConstante(*ouvert, salarie.SA_No_Salarie, numero, DateSansFin, 0);
            return (cumul ? cumul->VB_.ValeurCum_.Intermediaire.get() : 0) +
                   (found(SCHERCHER(ouvert, 1)) ? ouvert->HU_ValeurCumul.get() : 0);
        };
        for (int rang = 0; rang < CompteurLibre::Nombre; ++rang) {
            const int acquis = CompteurLibre::PremierAcquis + rang;
            const F_CST* definition = donnees.constanteDuCumul(acquis);
            const auto* compteur =
                CSAL_X_Lire_Cum2_Sal<F_CUMCOMPTEURSAL>(cumuls, NumeroCumul::PremierCompteur + rang);
            if (!definition && !compteur)
                continue;
            Ligne& ligne = lignes_.emplace_back();
            ligne.titre = definition ? definition->CT_Intitule.text() : QString();
            if (compteur)
                ligne.valeurs = {compteur->VL_Cumul_.AcquisAnneeEnCours,
                                 compteur->VL_Cumul_.AcquisAnneePrec,
                                 compteur->VL_Cumul_.ResteAPrendre};
            auto& [enCours, precedente, reste, pris, solde] = ligne.valeurs;
            enCours += valueOf(acquis);
            pris = valueOf(CompteurLibre::PremierPris + rang);
            const bool courant =
                parametresPaie().PP_GHR_ModeCalcul_Compteurs[rang] & CompteurLibre::SoldeCourant;
            solde = (courant ? enCours : reste) - pris;
        }
        bind("compteur", montree_.titre);
        bindGroup(Textes, [this](int numero) { return ValueRef(montree_.valeurs[numero - 1]); });
        MemoryRows::declare(*this, 1, lignes_, [this](const Ligne& ligne) { montree_ = ligne; });
    }

private:
    struct Ligne {
        QString titre;
        std::array<double, 5> valeurs{};
    };

    std::vector<Ligne> lignes_;
    Ligne montree_;
};

// --- The calendar

class EcranCalendrier : public ContexteStandard {
public:
    explicit EcranCalendrier(const DemandeSalarie* demande, bool annuelle)
        : demande_(demande ? *demande : DemandeSalarie())
    {
        grille_.annuelle = annuelle;
        if (demande) {
            montre_.emplace(*this, *demande);
            montre_->change = [this] { perime_ = true; };
            filtre_.type = type_ = TypeNature::Absences;
        }
        declareTexts();
        declareFields();
        declareCommands();
    }

    void init() override
    {
        if (montre_)
            montre_->rereadPlan();
        ContexteStandard::init();
        for (const int commande :
             {int(FeuilleDeTemps), int(Compteurs), Commande::Precedente, Commande::Suivante})
            MENU_RetireCommande(!montre_, commande);
        const bool readOnly = montre_ && montre_->consultation;
        for (const int commande : {Ferie, Ferme, Normal, CeJour, Enregistrements})
            MENU_ActiveCommande(!readOnly, commande);
        nameOtherView();
    }

private:
    void nameOtherView()
    {
        MENU_RenommeCommande(programText(grille_.annuelle ? u"TPSVMO" : u"TPSVAN"), ChangeVue);
    }

    int salarie() const { return montre_ ? montre_->salarie->SA_No_Salarie.get() : 0; }

    // Built again only after a change.
    const std::vector<JourDessine>& days()
    {
        if (std::exchange(perime_, false) || dessinee_ != grille_.periode()) {
            dessinee_ = grille_.periode();
            if (montre_) {
                montre_->avecContexte([this](ContexteEvaluation& c) {
                    jours_ = GHRCAL_ConstruitJours(c, dessinee_, filtre_);
                });
            } else {
                DonneesDePaie donnees;
                jours_ = GHRCAL_ConstruitJours(donnees, dessinee_);
            }
            aspects_.emplace(filtre_);
        }
        return jours_;
    }

    const JourDessine& today()
    {
        return days()[daysBetween(grille_.periode().debut, grille_.jour())];
    }

    // --- Texts

    void declareTexts()
    {
        bindTexts(*this, Textes, [this](int numero) -> QString {
            switch (numero) {
            case 1:
                return ConvertitCasse(
                    frenchDate(grille_.jour(), grille_.annuelle ? "yyyy" : "MMMM yyyy"),
                    Casse::Initiale);
            case 2: {
                const auto worked = std::ranges::count(days(), true, &JourDessine::travail);
                return accordeEnNombre(programText(u"TPSJTR").arg(worked).arg(days().size()));
            }
            case 3:
                return jourEnToutesLettres(grille_.jour());
            default:
                return dayModel();
            }
        });
    }

    QString dayModel()
    {
        F_PARFOR_GHR_PSEM modele;
        const int numero = today().modele;
        if (numero == 0 || !Get_PARFOR(numero, modele))
            return {};
        const double heures = modele.GS_.P_.Jours_[JourDeLaSemaine(grille_.jour())].HTrav;
        return programText(u"TPSMDJ").arg(titreDuGroupe(TypeFiche::ModeleHebdomadaire, numero),
                                          CALCCST_FormateReel(0, 2, heures));
    }

    // --- The grids

    AspectDeCase aspectOf(DayNumber jour)
    {
        const JourDessine& dessine = days()[daysBetween(dessinee_.debut, jour)];
        const AspectDuJour aspect = (*aspects_)[dessine.code];
        const QString numero =
            grille_.annuelle ? QString() : QString::number(DateDepuisJour(jour).jour) + ' ';
        const QString texte = numero + aspect.lettre + (dessine.duSalarie ? "*" : "");
        if (dessine.code == JourOuvre)
            return {texte};
        return {texte, QColor(aspect.fond), QColor(aspect.texte)};
    }

    // A column of cells, each in the colour that it explains.
    Answer legend(FieldCall& call)
    {
        auto* control = dynamic_cast<TTableur2*>(call.field.controle);
        if (!call.displaying() || !control)
            return yesIf(call.displaying());
        days();
        const auto legende = aspects_->legende(montre_.has_value());
        for (int rang = 0; rang < control->NbLignes(); ++rang) {
            const Cellule place{rang + 1, 1};
            const bool used = rang < int(legende.size());
            const AspectDuJour aspect = used ? (*aspects_)[legende[rang].second] : AspectDuJour();
            const QString lettre = aspect.lettre.isEmpty() ? QString() : aspect.lettre + " : ";
            control->FixeTexte(place, used ? lettre + legende[rang].first : QString());
            control->ColoreCellule(place, used ? QColor(aspect.fond) : QColor(Qt::transparent),
                                   QColor(aspect.texte));
        }
        return Answer::Yes;
    }

    void declareFields()
    {
        onField(Legende, [this](FieldCall& call) { return legend(call); });
        grille_.declare(GrilleDuMois);
        grille_.declare(GrilleDeLAnnee);
        bind("type", type_);
        bind("sousType", sousType_);
        onField(type_, [this](FieldCall& call) {
            if (call.displaying()) {
                if (!montre_)
                    return Answer::Hidden;
                offreLesTypes(call, true);
            }
            if (call.validating() && call.changed()) {
                filtre_ = {.type = int(call.value.integer())};
                sousType_ = 0;
                perime_ = true;
                return Answer::YesRedisplay;
            }
            return Answer::Yes;
        });
        onField(sousType_, [this](FieldCall& call) {
            if (call.displaying()) {
                if (!montre_)
                    return Answer::Hidden;
                offreLesSousTypes(call, type_, programText(u"TPSTOU"));
            }
            if (call.validating() && call.changed()) {
                const int chosen = int(call.value.integer());
                filtre_.sousType = chosen != 0 ? std::optional(chosen) : std::nullopt;
                perime_ = true;
                return Answer::YesRedisplay;
            }
            return type_ != 0 ? Answer::Yes : Answer::Disabled;
        });
    }

    // --- Commands

    void declareCommands()
    {
        for (const auto& [commande, etat] :
             {std::pair(Ferie, JourFerie), {Ferme, JourFerme}, {Normal, JourOuvre}})
            FIN_STD_DeclareCommande(commande, [this, etat = etat] { return mark(etat); });
        for (const auto& [commande, mois] : {std::pair(MoisSuivant, 1),
                                             {MoisPrecedent, -1},
                                             {AnneeSuivante, 12},
                                             {AnneePrecedente, -12}})
            FIN_STD_DeclareCommande(commande, [this, mois = mois] {
                return grille_.avance(mois, PremiereAnneeDuCalendrier, DerniereAnneeDuCalendrier);
            });
        FIN_STD_DeclareCommande(ChangeVue, [this] {
            grille_.annuelle = !grille_.annuelle;
            SUNT_ChangeEcranActif(grille_.annuelle ? DeLAnnee : montre_ ? DuMois : DeLaSociete);
            nameOtherView();
            return ScreenAnswer::Redisplay;
        });
        const auto opens = [this](int commande, std::function<void()> open) {
            FIN_STD_DeclareCommande(commande, [this, open] {
                open();
                perime_ = true;
                return ScreenAnswer::Redisplay;
            });
        };
        opens(CeJour, [this] { editJour(salarie(), grille_.jour()); });
        opens(Enregistrements, [this] { showJoursDuCalendrier(salarie(), grille_.jour()); });
        opens(FeuilleDeTemps, [this] {
            DemandeSalarie demande = demande_;
            demande.salarie = montre_->salarie;
            GHR_LanceFeuilleTemps(demande, false, grille_.jour());
        });
        FIN_STD_DeclareCommande(Compteurs, [this] {
            OuvreEcran(
                DesCompteurs,
                std::make_shared<CompteursDuSalarie>(*montre_->salarie, Get_PCumulSalarie(*this)),
                {.alwaysModal = true});
            return ScreenAnswer::Stay;
        });
    }

    ScreenAnswer mark(EtatJour etat)
    {
        const Reservation reservation = ReserveTraitementListe(reservationTables);
        if (!reservation)
            return ScreenAnswer::Stay;
        const auto calendriers = openFile<F_GHRCAL>();
        if (!GHRCAL_MarqueJour(calendriers, salarie(), grille_.jour(), etat) ||
            !markTheOthers(calendriers, etat))
            MAIN_AfficheBoite(Boite::Information, programText(u"TPSECH"));
        else
            saysWhatItLeaves();
        perime_ = true;
        return ScreenAnswer::Redisplay;
    }

    void saysWhatItLeaves()
    {
        if (!std::exchange(annonce_, true))
            annoncePlanningsGeneres();
        const bool isPaid =
            grille_.jour() >= premierMoisPaye() && grille_.jour() <= dernierJourClos();
        if (isPaid && !std::exchange(annoncePaye_, true))
            MAIN_AfficheBoite(Boite::Information, programText(u"TPSJPA"));
    }

    // One site may be closed, or open, on a day when the others aren't. Marking a day twice gives
    // it back to the company's calendar, and so whoever already has it as he does is left alone.
    bool markTheOthers(const File<F_GHRCAL>& calendriers, EtatJour etat)
    {
        const EnsembleMarques autres =
            montre_ ? montre_->autresMarques(Boite::Question, u"TPSCAL") : EnsembleMarques();
        const auto isMarked = [&](int numero) {
            return GHRCAL_LitJour(calendriers, numero, grille_.jour()) &&
                   calendriers->CL_Critere_.EtatJour == etat;
        };
        const bool marked = isMarked(salarie());
        Transaction transaction;
        const auto salaries = openFile<F_SAL>();
        for (const PositionMarque position : autres.positions()) {
            if (found(readRecord(salaries, position)) &&
                isMarked(salaries->SA_No_Salarie) != marked &&
                !GHRCAL_MarqueJour(calendriers, salaries->SA_No_Salarie, grille_.jour(), etat))
                return false;
        }
        return transaction.commit();
    }

    const DemandeSalarie demande_;
    std::optional<SalarieMontre> montre_;
    GrilleDeJours grille_{*this, SocieteCourante->DonnePAI().DonneMoisDePaie().debut,
                          [this](DayNumber jour) { return aspectOf(jour); }};

    Byte type_ = 0;
    Byte sousType_ = 0;
    FiltreCalendrier filtre_;
    bool perime_ = true;
    bool annonce_ = false; // that plannings are generated already: once is enough
    bool annoncePaye_ = false;
    Periode dessinee_;
    std::vector<JourDessine> jours_;
    std::optional<AspectsDuCalendrier> aspects_;
};

} // namespace

void GHR_LanceCalendrierSociete()
{
    if (GHRCAL_VerifieCalendrier(false))
        OuvreEcran(DeLaSociete, std::make_shared<EcranCalendrier>(nullptr, false),
                   {.workspace = true});
}

void GHRCAL_OuvreCalendrierSalarie(const DemandeSalarie& demande)
{
    if (GHRCAL_VerifieCalendrier(false))
        OuvreEcran(DeLAnnee, createCalendrierSalarie(demande), {.workspace = true});
}

std::shared_ptr<ContexteEcran> createCalendrierSalarie(const DemandeSalarie& demande)
{
    return std::make_shared<EcranCalendrier>(&demande, true);
}

} // namespace ravo

// The prints of the tables of working time.
#include "features/time/parameters/tables.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/valeur.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/session/rights.h"
#include "features/time/parameters/groups.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/employee_numbers.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int groupeMasques = 36;
enum Ecran { Edition = 577, EditionDuMois = 1034, EditionPlannings = 1135 };
enum Masque { Liste = 2, Plannings, Semaines, JoursDuMois, Export, Ventilations, ExportSemaines };

class EditionTables : public EditionIntervalle {
public:
    explicit EditionTables(int genre) : genre_(genre), titre_(titreTableTemps(genre))
    {
        std::vector<Borne> codes;
        for (const F_GHRTAB& each : records(entree, 1)) {
            if (isListed())
                codes.push_back({each.GT_Code, each.GT_Intitule});
        }
        declareRange(codes, [genre](QString& code, const QString&) {
            return GHRTAB_M_ChoisitTable(genre, code);
        });
        bind("titre", titre_);
        bind("demande", demande_);
        bind("detail", detail);
        onLevel(0, lectureDuFichier(entree, 1, [this] {
                    return isListed() && inRange(entree->GT_Code) && load();
                }));
    }

protected:
    // Reads what goes with the entry; false leaves it out.
    virtual bool load()
    {
        QStringList others;
        for (int rang = 0; rang < TableTemps::NombreAffectations; ++rang) {
            if (entree->GT_Sequence & (1 << rang))
                others << titreTableTemps(rang);
        }
        demande_ = others.join(", ");
        return !detail || hasVentilations(GenreVentilation::Affectation, entree->GT_Code, genre_);
    }

    bool composeRangs() override
    {
        setMasque(groupeMasques, detail ? Ventilations : export_ ? Export : Liste);
        onLevel(1, [this, lignes = files().add<F_VAN>(),
                    read = lectureVentilations(files(), GenreVentilation::Affectation, [this] {
                        return entree->GT_Code.text();
                    })](DemandeFiche demande) {
            int answer = read(demande);
            while (answer != ReponseFiche::Fin && lignes->RU_Rubrique != genre_)
                answer = read(DemandeFiche::Suivante);
            return answer;
        });
        return ChercheFicheFiltree(
                   entree, 1, true,
                   [this] { return isListed() && inRange(entree->GT_Code) && load(); }) ||
               nothingToPrint();
    }

    const File<F_GHRTAB> entree = files().add<F_GHRTAB>();
    bool detail = false; // the breakdowns, or the weeks of a planning

private:
    bool isListed() const
    {
        return entree->GT_TypeAffectation == genre_ && !isStub(entree->ZR_GT_FlagInfosGenerales);
    }

    const int genre_;
    QString titre_;
    QString demande_; // the other assignments that an event must then have
};

class EditionDesPlannings : public EditionTables {
public:
    explicit EditionDesPlannings(bool duMois)
        : EditionTables(TableTemps::Plannings), duMois_(duMois)
    {
        bind("modeleParDefaut", modeleParDefaut_);
        bind("heuresSup", heuresSup_);
        bind("avecSalaries", avecSalaries_);
        bind("semaine", shown_.semaine);
        bind("debut", shown_.debut);
        bind("fin", shown_.fin);
        bind("modele", shown_.modele);
        bind("intitule", shown_.intitule);
        bind("jourDeSemaine", shown_.jourDeSemaine);
        bind("arrivee", arrivee_);
        bind("depart", depart_);
        bind("pause", shown_.heures.Pause);
        bind("heures", shown_.heures.HTrav);
        bindRecord(salarie_, "salarie");
        onLevel(1, lectureDuTableau(lignes_, [this](const Ligne& ligne) { show(ligne); }));
        onLevel(2, lectureDuTableau(salaries_, [this](const F_SAL& each) { salarie_ = each; }));
    }

private:
    // A week, or a day.
    struct Ligne {
        int semaine = 0;
        Day debut;
        Day fin;
        int modele = 0;
        QString intitule;
        int jourDeSemaine = 0; // from Monday
        THorairesJour horaires;
        THeuresJour heures;
    };

    // A day without work has no times.
    void show(const Ligne& ligne)
    {
        shown_ = ligne;
        const bool works = ligne.heures.HTrav != 0;
        arrivee_ = works ? HEURE_Formate(ligne.horaires.DebutTrav) : QString();
        depart_ = works ? HEURE_Formate(ligne.horaires.FinTrav) : QString();
    }

    bool composeRangs() override
    {
        setMasque(groupeMasques, duMois_   ? JoursDuMois
                                 : export_ ? ExportSemaines
                                 : detail  ? Semaines
                                           : Plannings);
        return true;
    }

    bool load() override
    {
        modeleParDefaut_ =
            titreDuGroupe(TypeFiche::ModeleHebdomadaire, entree->GT_ModeleHebdoDefaut);
        heuresSup_ = titreDuGroupe(TypeFiche::HeuresSupplementaires, entree->GT_ParametreHS);
        lignes_.clear();
        for (const SemaineCalendrier& semaine : GHR_ConstruitCalendrierAnnuel(
                 calendriers_,
                 {.modeleHebdomadaire = entree->GT_ModeleHebdoDefaut, .code = entree->GT_Code})) {
            if (duMois_)
                addDaysOf(semaine);
            else if (semaine.debut <= DonneDatesPeriodeCourante(1).fin &&
                     (!export_ || semaine.modele != entree->GT_ModeleHebdoDefaut))
                lignes_.push_back(lineOf(semaine));
        }
        readFollowers();
        return true;
    }

    static Ligne lineOf(const SemaineCalendrier& semaine)
    {
        return {semaineAffichee(semaine.debut),
                semaine.debut,
                semaine.fin,
                semaine.modele,
                titreDuGroupe(TypeFiche::ModeleHebdomadaire, semaine.modele),
                0,
                {},
                {.HTrav = semaine.heures}};
    }

    void addDaysOf(const SemaineCalendrier& semaine)
    {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        const Periode jours{std::max(semaine.debut, mois.debut), std::min(semaine.fin, mois.fin)};
        if (jours.fin < jours.debut)
            return;
        F_PARFOR_GHR_PSEM fiche;
        Get_PARFOR(semaine.modele, fiche);
        const auto& modele = fiche.GS_.P_;
        const TableJours etats = CALCCST_ConstruitTableJours(calendriers_, jours, std::nullopt);
        for (const DayNumber jour : joursDe(jours)) {
            const bool off = estChome(fiche, etats[jour]);
            Ligne ligne = lineOf(semaine);
            ligne.debut = jour;
            ligne.jourDeSemaine = daysBetween(semaine.debut, jour);
            ligne.horaires = off ? THorairesJour() : modele.JoursH_[JourDeLaSemaine(jour)];
            ligne.heures = off ? THeuresJour() : modele.Jours_[JourDeLaSemaine(jour)];
            lignes_.push_back(ligne);
        }
    }

    void readFollowers()
    {
        salaries_.clear();
        if (!duMois_ || !avecSalaries_)
            return;
        const auto salaries = files().add<F_SAL>();
        for (const F_RENSSAL& fiche : records(files().add<F_RENSSAL>(), 1)) {
            // Whoever has no planning works by model 0, which is planning 0000's.
            if (fiche.FP_GHR_CodePAM.text().toInt() != entree->GT_Code.text().toInt())
                continue;
            PrepareCleSalarieCompteur(*salaries, fiche.SA_No_Salarie);
            if (found(SCHERCHER(salaries, 2)) &&
                UFILED_FonctionAutorisee(DroitSalarie::Consulter, salaries->SA_Confidentialite))
                salaries_.push_back(*salaries);
        }
    }

    const bool duMois_;
    const File<F_GHRCAL> calendriers_ = files().add<F_GHRCAL>();
    QString arrivee_;
    QString depart_;
    bool avecSalaries_ = true;
    QString modeleParDefaut_;
    QString heuresSup_;
    std::vector<Ligne> lignes_;
    Ligne shown_;
    std::vector<F_SAL> salaries_;
    F_SAL salarie_;
};

} // namespace

void GHRTAB_M_LanceEdition(int genre)
{
    if (genre == TableTemps::Plannings)
        OuvreEcran(EditionPlannings, std::make_shared<EditionDesPlannings>(false));
    else
        OuvreEcran(Edition, std::make_shared<EditionTables>(genre));
}

void GHRTAB_M_ImprimePlanningsModeles()
{
    OuvreEcran(EditionDuMois, std::make_shared<EditionDesPlannings>(true));
}

} // namespace ravo

// One work stoppage. It is written with its events under the employee's lock, not by the usual
// save.
#include "core/database/company/bases.h"
#include "core/database/lines_edit.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretRembo.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/documents/employee_dossier.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/stoppages/stoppages.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/clashes.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { FicheArret = 5807, Regularisation = 5808 };
enum Liste { Mois = 2, Remboursements, Regularisations };
enum CommandeArret { Regulariser = 300, RetirerRegularisation = 301 };
enum Message { SalarieManquant = 5810 };

enum Champ { NombreDuMois = 40, LigneDeRemboursement };

struct LigneMois {
    Periode jours;
    Operand nombre; // entered: typed for this month
    double valeur = 0;
    bool paye = false;
};

// The regularisation that is being typed.
struct SaisieRegul : ContexteEcran {
    F_ArretRegul ligne;
    SaisieRegul() { bindRecord(ligne); }
};

class SaisieArret : public ContexteStandard {
public:
    SaisieArret(const F_ArretDeTravail& arret, bool consultation)
        : ContexteStandard(consultation), arret_(arret)
    {
        bindRecord(arret_);
        bind("matricule", matricule_);
        bind("salarie", nom_);
        bind("nature", nature_);
        bind("jourDeLAccident", jourDeLAccident_);
        bind("solde", solde_);
        bind("annule", annule_);
        declareFields();
        declareLists();
        declareSaving([this] { return isModified(); }, [this] { return save(); });
        FIN_STD_DeclareCommande(Regulariser, [this] { return regularise(); });
        FIN_STD_DeclareCommande(RetirerRegularisation, [this] { return remove(); });
        declareChanging({Regulariser, RetirerRegularisation});
        read();
    }

    void init() override
    {
        ContexteStandard::init();
        showCommandes();
    }

private:
    bool creation() const { return arret_.IdArretDeTravail == 0; }
    const F_GHR* nature() { return donnees_.nature(arret_.NE_CodeNature); }

    void declareFields()
    {
        const auto seulementALaCreation = [this](FieldCall&) {
            return creation() ? Answer::Yes : Answer::Disabled;
        };
        onField(matricule_, {.display = seulementALaCreation,
                             .enter = seulementALaCreation,
                             .validate = [this](FieldCall& call) {
                                 const Answer answer = controlCode(call, NatureCode::Salarie);
                                 if (accepts(answer))
                                     changeSalarie(call.value.text());
                                 return answer;
                             }});
        onField(arret_.NE_CodeNature,
                {.display = [this](FieldCall&) { return siACorriger(); },
                 .enter = [this](FieldCall&) { return siACorriger(); },
                 .validate = [this](FieldCall& call) { return saisieNature(call); }});
        const auto date = [this](Day F_ArretDeTravail::*champ, bool debut) {
            const auto etat = [=, this](FieldCall&) { return debut ? siACorriger() : yesIf(true); };
            onField(arret_.*champ,
                    {.display = etat, .enter = etat, .validate = [=, this](FieldCall& call) {
                         if (!call.changed())
                             return Answer::Yes;
                         arret_.*champ = Day(DayNumber(call.value.integer()));
                         if (debut)
                             poussee_.follow(arret_.ARR_DateDeDebut, arret_.ARR_DateDeFin);
                         recompte();
                         return Answer::YesRedisplay;
                     }});
        };
        date(&F_ArretDeTravail::ARR_DateDeDebut, true);
        date(&F_ArretDeTravail::ARR_DateDeFin, false);
        onValidate(arret_.ARR_TypeDeFiche, [this](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            arret_.ARR_TypeDeFiche = Byte(call.value.integer());
            recompte();
            return Answer::YesRedisplay;
        });
        onValidate(arret_.ARR_JoursDeCarence, [this](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            arret_.ARR_JoursDeCarence = call.value.number();
            arret_.ARR_JoursIndemnises = joursIndemnises(arret_, nature());
            return Answer::YesRedisplay;
        });
        visibleIf(arret_.ARR_DateDeDebutArretInitial,
                  [this] { return arret_.ARR_TypeDeFiche == Prolongation; });
    }

    void declareLists()
    {
        bind("mois.debut", mois_.debut);
        bind("mois.fin", mois_.fin);
        bind("mois.nombre", ligneMois_.nombre);
        bind("mois.valeur", ligneMois_.valeur);
        bind("mois.paye", ligneMois_.paye);
        rows_ = &MemoryRows::declare(*this, Mois, lignesMois_, [this](const LigneMois& ligne) {
            ligneMois_ = ligne;
            mois_ = {ligne.jours.debut, ligne.jours.fin};
        });
        const auto siOuvert = [this](FieldCall&) {
            return lignesMois_[rows_->current()].paye || readOnly() ? Answer::Disabled
                                                                    : Answer::Yes;
        };
        onField(NombreDuMois,
                {.display = siOuvert, .enter = siOuvert, .validate = [this](FieldCall& call) {
                     const bool efface = call.key == Qt::Key_Delete;
                     if (!efface && !call.changed())
                         return Answer::Yes;
                     Operand nombre = *call.value.operand();
                     if (efface)
                         nombre = {};
                     else
                         nombre.flags |= Operand::Entered;
                     lignesMois_[rows_->current()].nombre = nombre;
                     modifie_ = true;
                     return Answer::YesRedisplay;
                 }});

        bindRecord(remboursement_);
        rembos_ =
            &MemoryRows::declare(*this, Remboursements, remboursements_,
                                 [this](const F_ArretRembo& ligne) { remboursement_ = ligne; });
        onField(LigneDeRemboursement, {.enter = [this](FieldCall&) { return yesIf(!readOnly()); },
                                       .validate =
                                           [this](FieldCall&) {
                                               F_ArretRembo& ligne =
                                                   remboursements_[rembos_->current()];
                                               if (ligne == remboursement_)
                                                   return Answer::Yes;
                                               ligne = remboursement_;
                                               modifie_ = true;
                                               addLigneVide();
                                               return Answer::YesRedisplay;
                                           }});

        bindRecord(regularisation_);
        reguls_ =
            &MemoryRows::declare(*this, Regularisations, regularisations_,
                                 [this](const F_ArretRegul& ligne) { regularisation_ = ligne; });
        reguls_->onSelection = [this] { showCommandes(); };
    }

    // The nature and the first day of a paid one may turn out to be others.
    Answer siACorriger() const
    {
        return readOnly() || (paye_ != 0 && !peutEtreCorrige(lu_)) ? Answer::Disabled : Answer::Yes;
    }

    void showCommandes()
    {
        // All that a cancelled one withheld was given back, and stays so.
        const bool counts = !creation() && !(lu_.ARR_Statut & StatutArret::Annule);
        MENU_ActiveCommande(counts, Regulariser);
        MENU_ActiveCommande(counts && !regularisations_.empty(), RetirerRegularisation);
    }

    // --- Reading

    void read()
    {
        if (!creation()) {
            if (const auto stocke = readArret())
                edition_.load(recordBytes(**stocke));
            const auto salaries = openFile<F_SAL>();
            PrepareCleSalarieCompteur(*salaries, arret_.SA_NumeroSal);
            if (found(SCHERCHER(salaries, 2)))
                changeSalarie(salaries->SA_Matricule);
        }
        edition_.markUnchanged();
        showDecisions();
        showNature();
        paye_ =
            creation() ? 0 : dernierJourPayeDeLArret(arret_, nature(), readFiche(), evenements_);
        initialPropose_ = debutInitial();
        carenceProposee_ = carence();
        readMois();
        rembourses_.load();
        regularisations_ = readLignes(&F_ArretRegul::ARG_IdArretDeTravail);
        addLigneVide();
        modifie_ = false;
    }

    std::optional<File<F_ArretDeTravail>> readArret()
    {
        const auto arrets = openFile<F_ArretDeTravail>();
        PrepareCleArretDeTravailId(*arrets, arret_.IdArretDeTravail);
        return found(SCHERCHER(arrets, 2)) ? std::optional(arrets) : std::nullopt;
    }

    void showNature()
    {
        constexpr int accident = 5; // of the sub-types of absences
        const F_GHR* sienne = nature();
        nature_ = sienne ? sienne->NE_Intitule.text() : QString();
        jourDeLAccident_ =
            sienne && sienne->NE_SousType == accident && arret_.ARR_TypeDeFiche != Prolongation
                ? programText(u"ARRACC")
                : QString();
    }

    void showDecisions()
    {
        solde_ = arret_.ARR_Statut & StatutArret::Solde;
        annule_ = arret_.ARR_Statut & StatutArret::Annule;
    }

    const F_RENSSAL& readFiche()
    {
        PrepareCleFichePersonnel(*fiches_, arret_.SA_NumeroSal);
        SCHERCHER(fiches_, 1);
        return *fiches_;
    }

    template <typename R>
    std::vector<R> readLignes(Int32 R::*arret)
    {
        std::vector<R> lignes;
        if (creation())
            return lignes;
        const auto fichier = openFile<R>();
        SVIDER(fichier);
        (*fichier).*arret = arret_.IdArretDeTravail;
        for (const R& ligne : recordsOf(fichier, 1, arret))
            lignes.push_back(ligne);
        return lignes;
    }

    void addLigneVide()
    {
        if (!readOnly() && (remboursements_.empty() || remboursements_.back().ARE_DateDuRembo != 0))
            remboursements_.emplace_back();
    }

    void readMois()
    {
        lignesMois_.clear();
        if (!creation()) {
            const DayNumber ouvert = premierJourOuvert(nature(), *fiches_);
            for (const F_GHRSAL& e : evenementsDeLArret(arret_, evenements_)) {
                const LigneMois ligne{{e.EV_PeriodeDebut, e.EV_PeriodeFin},
                                      e.CT_Nombre.isEntered() ? e.CT_Nombre : Operand(),
                                      e.EV_Valeur,
                                      e.EV_DateValidite < ouvert};
                if (!poursuitLeMois(ligne))
                    lignesMois_.push_back(ligne);
            }
        }
    }

    // A departure may have cut a month in two.
    bool poursuitLeMois(const LigneMois& ligne)
    {
        if (lignesMois_.empty() || lignesMois_.back().paye != ligne.paye ||
            DonneFinDeMois(lignesMois_.back().jours.debut) < ligne.jours.debut)
            return false;
        LigneMois& mois = lignesMois_.back();
        mois.jours.fin = ligne.jours.fin;
        mois.valeur += ligne.valeur;
        if (mois.nombre.isTyped())
            mois.nombre =
                Operand::ofValue(mois.nombre.value() + ligne.nombre.value(), mois.nombre.flags);
        return true;
    }

    // --- What follows from what is typed

    void changeSalarie(const QString& matricule)
    {
        const auto salaries = openFile<F_SAL>();
        if (!found(ChercheSalarie(salaries, matricule)))
            return;
        salarie_ = *salaries;
        matricule_ = matricule;
        arret_.SA_NumeroSal = salaries->SA_No_Salarie;
        nom_ = nomComplet(*salaries);
        setSubtitle(nom_);
    }

    Answer saisieNature(FieldCall& call)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        FileOwner apart;
        const auto natures = apart.files().add<F_GHR>();
        const IssueCode issue =
            ChoisitCodeParNature({.owner = apart,
                                  .nature = NatureCode::NatureEvenement,
                                  .code = call.value,
                                  .liste = call.zoom(),
                                  .accepte = [&] { return natures->NE_ArretsDeTravail != 0; }});
        if (issue == IssueCode::Refuse)
            return Answer::No;
        arret_.NE_CodeNature = call.value.text();
        recompte();
        return Answer::YesRedisplay;
    }

    // The days, and the months. A number that was typed holds for the days that it was typed for.
    void recompte()
    {
        showNature();
        proposeDebutInitial();
        proposeCarence();
        arret_.ARR_JoursIndemnises = joursIndemnises(arret_, nature());
        std::vector<LigneMois> nouvelles;
        for (const Periode& jours : moisDeLArret(arret_.ARR_DateDeDebut, arret_.ARR_DateDeFin)) {
            LigneMois ligne{.jours = jours};
            const auto ancienne = std::ranges::find_if(
                lignesMois_, [&](const LigneMois& l) { return l.jours.debut == jours.debut; });
            if (ancienne != lignesMois_.end() && ancienne->jours == jours)
                ligne = *ancienne;
            else if (ancienne != lignesMois_.end())
                ligne.paye = ancienne->paye;
            nouvelles.push_back(ligne);
        }
        lignesMois_ = nouvelles;
    }

    DayNumber debutInitial() const
    {
        if (arret_.ARR_TypeDeFiche != Prolongation)
            return arret_.ARR_DateDeDebut;
        DossierSalarie dossier(salarie_);
        return debutDeLArretInitial(dossier, arret_);
    }

    // One that the user typed for a prolongation stays.
    void proposeDebutInitial()
    {
        const DayNumber debut = debutInitial();
        if (arret_.ARR_TypeDeFiche != Prolongation ||
            arret_.ARR_DateDeDebutArretInitial == initialPropose_)
            arret_.ARR_DateDeDebutArretInitial = debut;
        initialPropose_ = debut;
    }

    double carence()
    {
        F_ArretDeTravail nouveau;
        nouveau.ARR_TypeDeFiche = arret_.ARR_TypeDeFiche;
        nouveau.ARR_DateDeDebut = arret_.ARR_DateDeDebut;
        nouveau.ARR_DateDeDebutArretInitial = arret_.ARR_DateDeDebutArretInitial;
        proposeJours(nouveau, nature());
        return nouveau.ARR_JoursDeCarence;
    }

    // Those that the user typed stay.
    void proposeCarence()
    {
        const double jours = carence();
        if (arret_.ARR_JoursDeCarence == carenceProposee_)
            arret_.ARR_JoursDeCarence = jours;
        carenceProposee_ = jours;
    }

    bool isModified()
    {
        applyDecisions();
        return modifie_ || arret_ != lu_;
    }

    void applyDecisions()
    {
        const int statut = arret_.ARR_Statut & ~(StatutArret::Solde | StatutArret::Annule);
        arret_.ARR_Statut =
            Byte(statut | (solde_ ? StatutArret::Solde : 0) | (annule_ ? StatutArret::Annule : 0));
    }

    // --- Writing

    // `confirme` puts its questions before anything is locked.
    bool sousVerrou(const TravailDeTemps& travail,
                    const std::function<bool(FileOwner&)>& confirme = {})
    {
        FileOwner owner;
        const auto salaries = owner.files().add<F_SAL>();
        if (arret_.SA_NumeroSal == 0 || !found(ChercheSalarie(salaries, matricule_))) {
            MAIN_AfficheMessage(Boite::Information, SalarieManquant);
            return false;
        }
        return requireRight(traitementArrets * 100 + (creation() ? 1 : 2),
                            salaries->SA_Confidentialite) &&
               (!confirme || confirme(owner)) && editTemps(owner, travail);
    }

    bool save()
    {
        applyDecisions();
        takeOverOthers();
        NombresArret nombres;
        for (const LigneMois& ligne : lignesMois_) {
            if (ligne.nombre.isEntered())
                nombres[ligne.jours.debut] = ligne.nombre.value();
        }
        F_ArretDeTravail arret = arret_;
        arret.ZR_ARR_InfosGenerales &= Byte(~ArretImporte);
        bool depasse = false;
        const bool done = sousVerrou(
            [&](ContexteEvaluation& contexte) {
                depasse = !estCommeLu();
                return !depasse && saveArret(contexte, arret, nombres) &&
                       recompteLaSuite(contexte, arret) &&
                       writeRemboursements(contexte, arret.IdArretDeTravail);
            },
            [&](FileOwner& salarie) { return confirmeArret(salarie, arret, nombres); });
        if (depasse)
            return save();
        if (!done) {
            ecran().Reaffiche(); // with what was changed elsewhere
            return false;
        }
        if (auto* liste = dynamic_cast<ContexteStandard*>(parent())) {
            const auto arrets = openFile<F_ArretDeTravail>();
            PrepareCleArretDeTravailId(*arrets, arret.IdArretDeTravail);
            if (found(SCHERCHER(arrets, 2)))
                liste->followRecord(arrets);
        }
        return true;
    }

    bool estCommeLu()
    {
        const auto stocke = creation() ? std::nullopt : readArret();
        return !stocke || (edition_.isAsRead(recordBytes(**stocke)) && rembourses_.isAsRead());
    }

    void takeOverOthers()
    {
        if (estCommeLu())
            return;
        const auto dates = [this] {
            return std::pair(arret_.ARR_DateDeDebut, arret_.ARR_DateDeFin);
        };
        const auto avant = dates();
        if (const auto stocke = readArret())
            chooseBetween(edition_.merge(recordBytes(**stocke)), ecran());
        chooseBetween(rembourses_.merge(), ecran());
        showDecisions();
        if (dates() != avant)
            recompte();
    }

    bool writeRemboursements(ContexteEvaluation& contexte, int arret)
    {
        const auto fichier = contexte.donnees->file<F_ArretRembo>();
        if (!SupprimeRemboursementsArret(fichier, arret))
            return false;
        for (F_ArretRembo ligne : remboursements_) {
            if (ligne.ARE_DateDuRembo == 0 && ligne.ARE_MontantDuRembo == 0)
                continue;
            ligne.NoEnreg = 0;
            ligne.IdArretRembo = 0;
            ligne.ARE_IdArretDeTravail = arret;
            *fichier = ligne;
            if (!written(SCREER(fichier)))
                return false;
        }
        return true;
    }

    ScreenAnswer regularise()
    {
        F_ArretRegul ligne;
        ligne.ARG_DateDeValidite = readFiche().FP_Salaire_.FinPeriodePaie;
        if (ARRET_G_SaisitRegularisation(ligne) &&
            sousVerrou(
                [&](ContexteEvaluation& contexte) { return regulariseArret(contexte, lu_, ligne); },
                [&](FileOwner& salarie) { return confirmeRegularisation(salarie, lu_, ligne); }))
            rereadRegularisations();
        return ScreenAnswer::Redisplay;
    }

    ScreenAnswer remove()
    {
        if (reguls_->hasCurrent() && sousVerrou([&](ContexteEvaluation& contexte) {
                return removeRegularisation(contexte, lu_, regularisations_[reguls_->current()]);
            }))
            rereadRegularisations();
        return ScreenAnswer::Redisplay;
    }

    void rereadRegularisations()
    {
        regularisations_ = readLignes(&F_ArretRegul::ARG_IdArretDeTravail);
        showCommandes();
    }

    F_ArretDeTravail arret_;
    PushedEnd poussee_;
    RecordEdit edition_{&F_ArretDeTravail::table(), recordBytes(arret_)};
    const F_ArretDeTravail& lu_ = recordBefore<F_ArretDeTravail>(edition_);
    bool modifie_ = false;
    DayNumber paye_ = 0;
    DayNumber initialPropose_ = 0;
    double carenceProposee_ = 0;
    bool solde_ = false;
    bool annule_ = false;
    F_SAL salarie_;
    QString matricule_;
    QString nom_;
    QString nature_;
    QString jourDeLAccident_;

    struct {
        Day debut, fin;
    } mois_;
    LigneMois ligneMois_;
    std::vector<LigneMois> lignesMois_;
    F_ArretRembo remboursement_;
    LinesEdit<F_ArretRembo> rembourses_{
        {.read = [this] { return readLignes(&F_ArretRembo::ARE_IdArretDeTravail); },
         .same = [](const F_ArretRembo& a,
                    const F_ArretRembo& b) { return a.IdArretRembo == b.IdArretRembo; },
         .name = [](const F_ArretRembo& ligne) { return FormateDate(ligne.ARE_DateDuRembo); }}};
    std::vector<F_ArretRembo>& remboursements_ = rembourses_.rows;
    F_ArretRegul regularisation_;
    std::vector<F_ArretRegul> regularisations_;
    MemoryRows* rows_ = nullptr;
    MemoryRows* rembos_ = nullptr;
    MemoryRows* reguls_ = nullptr;

    DonneesDePaie donnees_;
    const File<F_RENSSAL> fiches_ = openFile<F_RENSSAL>();
    const File<F_GHRSAL> evenements_ = openFile<F_GHRSAL>();
};

} // namespace

void ARRET_G_OuvreFiche(const F_ArretDeTravail& arret, bool consultation)
{
    OuvreEcran(FicheArret, std::make_shared<SaisieArret>(arret, consultation), {.workspace = true});
}

bool ARRET_G_SaisitRegularisation(F_ArretRegul& ligne)
{
    const auto saisie = std::make_shared<SaisieRegul>();
    saisie->ligne = ligne;
    if (OuvreEcran(Regularisation, saisie) != Commande::Valider)
        return false;
    ligne = saisie->ligne;
    return ligne.ARG_MontantDeLaRegul != 0;
}

} // namespace ravo

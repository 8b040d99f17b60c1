// The print of the sessions. What is printed is read first, then shown line by line. The yearly
// declaration of the training expenses is computed over the same selection.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/payroll/training/session_selection.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/report-objects/counted_payslips.h"
#include "core/report-objects/report.h"
#include "core/report-objects/report_period.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/tables/hr_tables.h"
#include "features/training/session_texts.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_range.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { EditionSessions = 803, Declaration = 1275 };
enum Masque { DesSessions, AvecParticipants, DesCouts, FichesDEvaluation = 4, Exporte = 13 };
enum Presentation { Evaluations = 3 }; // the others have the number of their mask
enum Champ {
    ChampDates = 17,
    PremiereEtape = 21,
    ChampForme = 61,
    ChampComplement = 63,
    ChampSections = 100
};
enum Commandes {
    ToutesLesSections = 50,
    AucuneSection,
    ExclureCadres = 231,
    ExclureFinancements,
    Consulter2483 = 237,
    Calculer2483 = 239
};

constexpr int CoutsNonDeclares = 7207;

// What describes a session or a participant: the labels of table 7218.
enum Renseignement {
    ADomaine = 1,
    ATheme,
    AObjectif,
    AAction,
    AClassification,
    AConvention,
    APeriode,
    ADossier,
    ACategories,
    ADemande,
    AService,
    ATuteur,
    AInscription,
    ADiplome,
    AAvis,
    AStage,
    AFormateur,
    ACadre,
    ANiveau,
    AJustification,
    ACategorie
};
constexpr int tableRenseignements = 7218;

bool refuse(int message)
{
    MAIN_AfficheMessage(Boite::Information, message);
    return false;
}

// --- The print

class EditionDesSessions : public TObjetEdition {
public:
    explicit EditionDesSessions(const QString& statut)
    {
        selection_.exercice = exercice_ = ExerciceFormationCourant();
        declareEtapes(statut);
        declareOptions();
        declareLignes();
    }

private:
    // The blocks of the masks.
    enum Bloc {
        PageDeSession = 9,
        Participant = 15,
        Session = 33,
        Categorie = 35,
        Detail = 39, // any other line; `genre` says which
        DetailFinance,
        DetailSansNombre,
        Lettre = 47,
        Critere,
        Signature,
        Date,
        Cout_ = 53,
        TotalDesCouts,
        Total = 60
    };

    // What the export may leave out.
    enum Section { Lieu, Convention, Dates, Inscrits, Couts, Commentaires, NombreDeSections };
    static constexpr Byte toutesSections = (1 << NombreDeSections) - 1;

    struct Ligne {
        int bloc = Session;
        bool page = false; // starts one
        F_FORMATION session;
        QString stage, organisme, formateur, cadre, etape, domaine, theme;
        QString objectif, action, classification, convention, periode, dossier, categories;
        QString lieu, avis;
        QString complement; // the step and the framework, as far as they are asked for
        int prevus = 0;
        int inscrits = 0;
        double heures = 0;
        double jours = 0;
        double heuresAuTravail = 0; // those on working time, among the hours
        double heuresHorsTravail = 0;
        double joursHorsTravail = 0;
        MontantsDeCout couts{}; // of the session, a nature or a participant
        // Of what the session has.
        QString genre, code, intitule, financement;
        F_FORMDATESSESSIONS date;
        int nombre = 0;
    };

    void declareEtapes(const QString& statut)
    {
        constexpr int nombreDEtapes = 7;
        for (int i = 0; i < nombreDEtapes; ++i) {
            F_PARFOR_ETA etape;
            Get_PARFOR(i, etape);
            const QString rang = QString::number(i + 1);
            etapes_[i] = etape.FE_.FORM_.CodeEtape;
            libelles_[i] = etape.FE_.FORM_.IntituleEtape;
            choisies_[i] = !etapes_[i].isEmpty() && (statut.isEmpty() || statut == etapes_[i]);
            bind("etape" + rang, choisies_[i]);
            bind("libelleEtape" + rang, libelles_[i]);
            // One of them at least stays ticked.
            onField(PremiereEtape + i,
                    {.display =
                         [=, this](FieldCall&) {
                             return etapes_[i].isEmpty() ? Answer::Hidden : Answer::Yes;
                         },
                     .validate =
                         [=, this](FieldCall& call) {
                             return yesIf(call.value.integer() != 0 ||
                                          std::ranges::count(choisies_, true) > 1);
                         }});
        }
    }

    void declareOptions()
    {
        bind("modele", modele_);
        bind("modePeriode", periode_);
        bind("exercice", exercice_);
        bind("du", du_);
        bind("au", au_);
        bind("inscrits", selection_.inscrits);
        bind("parPage", parPage_);
        bind("participants", participants_);
        bind("detail", detail_);
        bind("avecEtape", avecEtape_);
        bind("avecCadre", avecCadre_);
        bind("sections", sections_);
        bind("internes", selection_.internes);
        bind("externes", selection_.externes);
        bind("export", export_);
        onValidate(FieldKey::value(modele_), [this](FieldCall& call) {
            if (call.changed())
                parPage_ = participants_ = call.value.integer() == AvecParticipants;
            return Answer::YesRedisplay;
        });
        const auto option = [this](const FieldKey& champ,
                                   bool (EditionDesSessions::*offerte)() const) {
            onField(champ, {.display =
                                [=, this](FieldCall&) {
                                    return (this->*offerte)() ? Answer::Yes : Answer::Disabled;
                                },
                            .validate = [](FieldCall&) { return Answer::YesRedisplay; }});
        };
        option(ChampForme, &EditionDesSessions::chooseItsForm);
        option(detail_, &EditionDesSessions::showInscrits);
        option(ChampComplement, &EditionDesSessions::chooseItsForm);
        onField(ChampSections,
                {.display =
                     [this](FieldCall&) {
                         for (const int commande : {ToutesLesSections, AucuneSection})
                             SUNT_ActiveBouton(export_, commande);
                         return export_ ? Answer::Yes : Answer::Disabled;
                     },
                 .validate = [](FieldCall&) { return Answer::YesRedisplay; }});
        onValidate(export_, [](FieldCall&) { return Answer::YesRedisplay; });
        onValidate(periode_, [this](FieldCall& call) {
            const auto periode = ModePeriode(call.value.integer());
            if (periode < ModePeriode::Dates) {
                const Periode courante = *EDIPER_BornesPeriodeEdition(periode, true);
                du_ = courante.debut;
                au_ = courante.fin;
            }
            return Answer::YesRedisplay;
        });
        visibleIf(FieldKey::value(exercice_), [this] { return !parDates(); });
        onField(ChampDates, [this](FieldCall&) {
            return !parDates()                      ? Answer::Hidden
                   : periode_ == ModePeriode::Dates ? Answer::Yes
                                                    : Answer::Disabled;
        });
        const auto autre = [this](bool& choix, bool& opposee) {
            onValidate(choix, [&opposee](FieldCall& call) {
                opposee |= call.value.integer() == 0;
                return Answer::YesRedisplay;
            });
        };
        autre(selection_.internes, selection_.externes);
        autre(selection_.externes, selection_.internes);
        using enum NatureCode;
        declareIntervalle("sessions", selection_.sessions, SessionFormation);
        declareIntervalle("stages", selection_.stages, Stage);
        declareIntervalle("organismes", selection_.organismes, OrganismeFormation);
    }

    void declareIntervalle(const QString& nom, IntervalleCodes& intervalle, NatureCode nature)
    {
        declareBornes(
            *this, nom, intervalle,
            [=, this](FieldCall& call) {
                const QString etape = seuleEtape();
                if (nature != NatureCode::SessionFormation || !call.zoom() || etape.isEmpty())
                    return checkCodeDeFormation(call, nature);
                QString code = call.value.text();
                const bool choisie = FORM_L_ChoisitSession(code, etape);
                call.value.setText(code);
                return choisie ? Answer::YesRedisplay : Answer::No;
            },
            [=](const QString& code) { return libelleDeFormation(nature, code); });
    }

    // The step, when the print takes no other.
    QString seuleEtape() const
    {
        const auto choisie = std::ranges::find(choisies_, true);
        return std::ranges::count(choisies_, true) == 1 ? etapes_[choisie - choisies_.begin()]
                                                        : QString();
    }

    void declareLignes()
    {
        bindRecord(ligne_.session);
        bindRecord(ligne_.date);
        for (const auto& [nom, valeur] : std::initializer_list<std::pair<const char*, ValueRef>>{
                 {"stage", ligne_.stage},
                 {"organisme", ligne_.organisme},
                 {"formateur", ligne_.formateur},
                 {"cadre", ligne_.cadre},
                 {"etape", ligne_.etape},
                 {"domaine", ligne_.domaine},
                 {"theme", ligne_.theme},
                 {"objectif", ligne_.objectif},
                 {"action", ligne_.action},
                 {"classification", ligne_.classification},
                 {"convention", ligne_.convention},
                 {"periode", ligne_.periode},
                 {"dossierPresent", ligne_.dossier},
                 {"categories", ligne_.categories},
                 {"lieu", ligne_.lieu},
                 {"avis", ligne_.avis},
                 {"heuresAuTravail", ligne_.heuresAuTravail},
                 {"heuresHorsTravail", ligne_.heuresHorsTravail},
                 {"joursHorsTravail", ligne_.joursHorsTravail},
                 {"entreprise", entreprise_},
                 {"rue", rue_},
                 {"ville", ville_},
                 {"lieuEtDate", lieuEtDate_},
                 {"prevus", ligne_.prevus},
                 {"inscritsDeLaSession", ligne_.inscrits},
                 {"heures", ligne_.heures},
                 {"jours", ligne_.jours},
                 {"choix", choix_},
                 {"titreEtape", titreEtape_},
                 {"titreCadre", titreCadre_},
                 {"titreComplement", titreComplement_},
                 {"complement", ligne_.complement},
                 {"genre", ligne_.genre},
                 {"code", ligne_.code},
                 {"intitule", ligne_.intitule},
                 {"financement", ligne_.financement},
                 {"nombre", ligne_.nombre},
                 {"budget", ligne_.couts[Cout::Budget]},
                 {"budgetDeductible", ligne_.couts[Cout::BudgetDeductible]},
                 {"reel", ligne_.couts[Cout::Reel]},
                 {"deductible", ligne_.couts[Cout::ReelDeductible]},
                 {"reelIndividuel", ligne_.couts[Cout::ReelIndividuel]},
                 {"deductibleIndividuel", ligne_.couts[Cout::ReelIndividuelDeductible]}})
            bind(nom, valeur);
    }

    bool EvenementCommande(int commande) override
    {
        switch (commande) {
        case ExclureCadres:
            TABGRH_L_MarqueCodes(CadreFonctionnement, selection_.cadresExclus);
            return true;
        case ExclureFinancements:
            TABGRH_L_MarqueCodes(TypeFinancement, selection_.financementsExclus);
            return true;
        case ToutesLesSections:
        case AucuneSection:
            sections_ = commande == AucuneSection ? Byte(0) : toutesSections;
            return true;
        case Consulter2483:
            if (requireRight(CommandeFormation::Declaration * 100))
                consulteDeclaration();
            return true;
        case Calculer2483:
            if (requireRight(CommandeFormation::Declaration * 100) && takeSelection(true))
                computeDeclaration();
            return true;
        }
        return false;
    }

    static void consulteDeclaration()
    {
        TForm2483 forme;
        if (forme.Consulte())
            openDeclaration2483(forme, true);
        else
            refuse(MessageStandard::RienAImprimer);
    }

    void computeDeclaration()
    {
        const Periode periode = selection_.dates;
        TForm2483 forme;
        bool calculee = false;
        if (!actualise())
            return;
        progression_.pendant([&] {
            const int total = SFINFO(openFile<F_SAL>()).used;
            int faits = 0;
            calculee = forme.Calcule(
                periode, [this](const F_FORMATION& session) { return selection_.keep(session); },
                [&] { return progression_.avance(++faits, total); });
        });
        if (!calculee)
            return;
        reportNonDeclares(forme.nonDeclares);
        QStringList manque;
        if (EstDansMoisDePaie(periode.debut, periode.fin))
            manque << nonCalcules();
        if (forme.sansBulletin != 0)
            manque << programText(u"PRV007").arg(forme.sansBulletin);
        manque.removeAll(QString());
        openDeclaration2483(forme, false, manque.join(" - "));
    }

    // The participants may have been paid since their session was last saved.
    bool actualise() const
    {
        return actualiseCoutsDesSessions(
                   [this](const F_FORMATION& session) { return selection_.keep(session); }) ||
               refuse(MessageStandard::EcritureRefusee);
    }

    static void reportNonDeclares(const std::vector<TForm2483::CoutNonDeclare>& couts)
    {
        constexpr int nommes = 4;
        constexpr QStringView raisons[] = {u"FOR002", u"FOR003", u"FOR004"};
        QStringList lignes;
        for (const TForm2483::CoutNonDeclare& cout : couts | std::views::take(nommes))
            lignes << programText(raisons[int(cout.raison)])
                          .arg(cout.session.text().trimmed(), formatAmount(cout.montant));
        if (std::ssize(couts) > nommes)
            lignes << programText(u"FOR005").arg(std::ssize(couts) - nommes);
        if (!lignes.isEmpty())
            MAIN_AfficheMessage(Boite::Information, CoutsNonDeclares, lignes.join('\n'));
    }

    bool chooseItsForm() const { return !export_ && modele_ < DesCouts; }
    bool showInscrits() const { return export_ || (chooseItsForm() && participants_); }
    bool avec(Section section) const { return sections_ >> section & 1; }
    bool parDates() const { return periode_ != ModePeriode::Exercice; }

    // The declaration covers a period with two ends.
    bool takeSelection(bool declaration)
    {
        // A session is declared with its first day, whatever exercise it was planned in.
        const bool annee = declaration && !parDates();
        selection_.exercice = parDates() || declaration ? 0 : exercice_;
        selection_.dates = annee ? anneeDeFormation(exercice_) : Periode{du_, au_};
        selection_.etapes.clear();
        for (std::size_t i = 0; i < etapes_.size(); ++i) {
            if (choisies_[i])
                selection_.etapes.insert(etapes_[i]);
        }
        const bool ouverte = du_ == 0 || au_ == 0;
        const bool inverse = parDates() && (ouverte ? declaration : isBefore(au_, du_));
        return !inverse || refuse(MessageStandard::IntervalleInverse);
    }

    bool composeRangs() override
    {
        lignes_.clear();
        if (!composeLignes())
            return false;
        for (const Ligne& ligne : lignes_)
            addRang(
                ligne.bloc, [this, &ligne] { ligne_ = ligne; }, ligne.page);
        return true;
    }

    bool composeLignes()
    {
        if (!takeSelection(false))
            return false;
        const bool avecFiches = chooseItsForm() && (parPage_ || participants_);
        if (!actualise())
            return false;
        setMasque(tableDesMasquesDeFormation, export_                  ? int(Exporte)
                                              : avecFiches             ? int(AvecParticipants)
                                              : modele_ == DesCouts    ? int(DesCouts)
                                              : modele_ == Evaluations ? int(FichesDEvaluation)
                                                                       : int(DesSessions));
        decritLeChoix();
        if (!export_ && modele_ == Evaluations)
            return prepareEvaluations();
        horsNiveau_ = 0;
        bool payeCachee = false;
        Ligne total{.bloc = Total};
        for (const F_FORMATION& session : selection_.choisies()) {
            const Ligne ligne = read(session);
            payeCachee |= paieLUnDe(caches_, session);
            lignes_.push_back(ligne);
            total.inscrits += ligne.inscrits;
            total.heures += ligne.heures;
            ++total.nombre;
            for (std::size_t i = 0; i < total.couts.size(); ++i)
                total.couts[i] += ligne.couts[i];
            ajouteDetails(ligne);
        }
        if (lignes_.empty())
            return refuse(MessageStandard::RienAImprimer);
        lignes_.push_back(total);
        if (horsNiveau_ != 0)
            choix_ += " - " + programText(u"HORNIV").arg(horsNiveau_);
        if (payeCachee)
            choix_ += " - " + programText(u"FORNIV");
        return true;
    }

    // A letter for each participant, with the choices of each criterion to tick.
    bool prepareEvaluations()
    {
        const auto etablissements = openFile<F_ETA>();
        if (ChercheEtablissement(etablissements, parametresSociete().ET_Etablissement)) {
            const TAdresse& adresse = etablissements->ET_Adr;
            entreprise_ = etablissements->ET_Intitule;
            rue_ = (adresse.Rue1.text() + ' ' + adresse.Rue2.text()).trimmed();
            ville_ = (adresse.CodePostal.text().trimmed() + ' ' + adresse.Commune.text()).trimmed();
            lieuEtDate_ = lieuEtDate(adresse.Commune, DonneDateDuJour());
        }
        const auto& criteres = SocieteCourante->DonneParforPG().fiche().PF_.FORM_.Evaluation;
        const auto salaries = openFile<F_SAL>();
        for (const F_FORMATION& session : selection_.choisies()) {
            const Ligne description = read(session);
            for (const F_PARTICIPANT& inscrit : participantsDe(session.FO_Code)) {
                if (caches_.contains(inscrit.SA_Matricule) ||
                    !found(ChercheSalarie(salaries, inscrit.SA_Matricule)))
                    continue;
                constexpr int civilites = 2;
                constexpr int civilitesAbregees = 22;
                Ligne& lettre = add(description, Lettre);
                lettre.page = true;
                lettre.code = LibelleCodeTable(civilites, salaries->SA_Civilite + 1);
                lettre.intitule = LibelleCodeTable(civilitesAbregees, salaries->SA_Civilite + 1) +
                                  ' ' + salaries->SA_Prenom.text().trimmed() + ' ' +
                                  salaries->SA_Nom.text().trimmed();
                for (std::size_t i = 0; i < criteres.size(); ++i) {
                    if (criteres[i].isBlank())
                        continue;
                    Ligne& critere = add(description, Critere);
                    critere.intitule = criteres[i].text().trimmed();
                    critere.financement = casesDuCritere(int(i));
                }
                add(description, Signature);
            }
        }
        return !lignes_.empty() || refuse(MessageStandard::RienAImprimer);
    }

    // What the top of each page says: the steps that were chosen, unless each session has its own.
    void decritLeChoix()
    {
        const bool etape = export_ || (avecEtape_ && chooseItsForm());
        const bool cadre = export_ || (avecCadre_ && chooseItsForm());
        titreEtape_ = etape ? programText(u"SESETA") : QString();
        titreCadre_ = cadre ? programText(u"SESCAD") : QString();
        titreComplement_ = joints(titreEtape_, titreCadre_);
        const auto jour = [](DayNumber jour) {
            return jour == 0 ? QString("…") : FormateDate(jour);
        };
        choix_ = parDates() ? programText(u"SESDAT").arg(jour(du_), jour(au_))
                            : QString::number(exercice_);
        if (etape)
            return;
        QStringList etapes;
        for (std::size_t i = 0; i < etapes_.size(); ++i) {
            if (choisies_[i])
                etapes << libelles_[i];
        }
        choix_ += " - " + programText(u"SESETP").arg(etapes.join(", "));
    }

    static QString joints(const QString& etape, const QString& cadre)
    {
        return etape + (etape.isEmpty() || cadre.isEmpty() ? "" : ", ") + cadre;
    }

    LignesDeCout coutsDe(const SessionDeFormation& session) const
    {
        LignesDeCout couts = selection_.couts(session.fiche);
        if (paieLUnDe(caches_, session.fiche))
            couts = sansPaye(couts);
        totalLignes(couts, {.effectif = session.effectif()});
        return couts;
    }

    Ligne read(const F_FORMATION& f) const
    {
        const SessionDeFormation session = readSession(f);
        Ligne ligne{.session = f,
                    .stage = libelleDeFormation(NatureCode::Stage, f.ST_Stage),
                    .organisme = libelleDeFormation(NatureCode::OrganismeFormation, f.OF_Organisme),
                    .formateur = f.FO_StageInterne
                                     ? libelleDeFormation(NatureCode::Salarie, f.SA_Matricule)
                                     : f.FO_NomIntervenant.text(),
                    .cadre = intituleGRH(CadreFonctionnement, f.FO_CadreFonctionnement),
                    .domaine = intituleGRH(Domaine, f.GT_Domaine),
                    .theme = intituleGRH(Theme, f.GT_Theme),
                    .objectif = intituleGRH(Objectif, f.GT_Objectif),
                    .action = intituleGRH(TypeAction, f.FO_TypeDAction),
                    .classification = intituleGRH(ActionFormation, f.FO_ClassificationAF),
                    .convention = intituleGRH(TypeConvention, f.FO_TypeConvention),
                    .periode = periodeDeCalcul(f),
                    .dossier = documentsPresents(f),
                    .categories = inscritsParCategorie(f),
                    .lieu = lieuDeFormation(f.FO_NomLieu, f.FO_Adr, f.FO_Batiment, f.FO_EtageSalle,
                                            f.FO_CommentaireLieu),
                    .avis = avisDeFormation(f.FO_ImpressionGenerale, f.FO_Commentaire[0],
                                            f.FO_Commentaire[1]),
                    .prevus = session.effectif(),
                    .inscrits = TActualisationCout::CompteParticipants(f.FO_Code),
                    .heures = TotalHeuresConvention(f),
                    .jours = TotalJoursConvention(f),
                    .heuresAuTravail = TotalHeuresAbsenceConvention(f),
                    .couts = totalDe(coutsDe(session))};
        const auto etape = std::ranges::find(etapes_, f.FO_Statut.text());
        if (etape != etapes_.end())
            ligne.etape = libelles_[etape - etapes_.begin()];
        if (titreEtape_.isEmpty())
            ligne.etape.clear();
        if (titreCadre_.isEmpty())
            ligne.cadre.clear();
        ligne.complement = joints(ligne.etape, ligne.cadre);
        if (chooseItsForm() && parPage_) {
            ligne.bloc = PageDeSession;
            ligne.page = true;
        }
        return ligne;
    }

    Ligne& add(const Ligne& session, int bloc, const QString& genre = {})
    {
        Ligne& ligne = lignes_.emplace_back(session);
        ligne.bloc = bloc;
        ligne.genre = genre;
        ligne.page = false;
        ligne.heures = ligne.jours = 0;
        ligne.heuresAuTravail = ligne.heuresHorsTravail = ligne.joursHorsTravail = 0;
        ligne.couts = {};
        ligne.financement.clear();
        return ligne;
    }

    void ajouteDetails(const Ligne& session)
    {
        const F_FORMATION& f = session.session;
        const bool fiche = session.bloc == PageDeSession;
        const SessionDeFormation complete = readSession(f);
        if (export_ && avec(Lieu)) {
            Ligne& ligne = add(session, Detail, "L");
            ligne.intitule = session.lieu;
            ligne.code = f.OF_Organisme;
            ligne.financement = session.organisme;
            constexpr int niveaux = 1720;
            for (const auto& [nature, texte] :
                 {std::pair(AStage, session.stage),
                  {AFormateur, session.formateur},
                  {ACadre, session.cadre},
                  {ANiveau, LibelleCodeTable(niveaux, f.FO_NiveauRequis + 1)},
                  {ADomaine, session.domaine},
                  {ATheme, session.theme},
                  {AObjectif, session.objectif},
                  {AAction, session.action},
                  {AClassification, session.classification},
                  {AConvention, session.convention},
                  {APeriode, session.periode},
                  {ADossier, session.dossier},
                  {ACategories, session.categories}})
                renseigne(session, "I", nature, texte);
        }
        for (const auto& annee : f.FO_) {
            if (!export_ || !avec(Convention) || (annee.Heures == 0 && annee.Jours == 0))
                continue;
            Ligne& ligne = add(session, Detail, "V");
            ligne.intitule = programText(u"SESCON").arg(int(annee.Annee));
            ligne.heures = annee.Heures;
            ligne.jours = annee.Jours;
            ligne.heuresAuTravail = annee.HeuresAbsenceSociete;
        }
        if (export_ ? avec(Dates) : fiche) {
            for (const F_FORMDATESSESSIONS& date : complete.dates) {
                Ligne& ligne = add(session, Date);
                ligne.date = date;
                ligne.intitule = horairesDeFormation(date.FDS_HeureDebut, date.FDS_HeureFin);
            }
        }
        if (export_ ? avec(Couts) : modele_ == DesCouts)
            addCouts(session, complete);
        if (export_ && avec(Commentaires) && !session.avis.isEmpty())
            add(session, Detail, "R").intitule = session.avis;
        if (export_ ? avec(Inscrits) : fiche) {
            for (const EffectifPrevu& effectif : complete.effectifs) {
                if (effectif.effectif == 0 && effectif.participants == 0)
                    continue;
                Ligne& ligne = add(session, Categorie);
                ligne.code = effectif.categorie;
                ligne.intitule = effectif.intitule;
                ligne.prevus = effectif.effectif;
                ligne.inscrits = effectif.participants;
            }
        }
        if (export_ ? avec(Inscrits) : chooseItsForm() && participants_) {
            for (const F_PARTICIPANT& inscrit : participantsDe(f.FO_Code)) {
                if (caches_.contains(inscrit.SA_Matricule))
                    ++horsNiveau_;
                else
                    addParticipant(session, inscrit);
            }
        }
    }

    // "Objectif : S'adapter à son poste", or in two cells of an export.
    Ligne* renseigne(const Ligne& session, const QString& genre, int nature, const QString& texte)
    {
        if (texte.trimmed().isEmpty())
            return nullptr;
        const QString libelle = LibelleCodeTable(tableRenseignements, nature).trimmed();
        Ligne& ligne = add(session, Detail, genre);
        ligne.intitule = export_ ? libelle : libelle + " : " + texte.trimmed();
        ligne.financement = texte.trimmed();
        if (!export_)
            ligne.bloc = DetailSansNombre;
        return &ligne;
    }

    void addCouts(const Ligne& session, const SessionDeFormation& complete)
    {
        for (const LigneDeCout& cout : coutsDe(complete)) {
            Ligne& ligne = add(session, Cout_);
            ligne.code = cout.nature;
            ligne.intitule = intituleGRH(NatureCout, cout.nature);
            ligne.financement = financementDeFormation(cout.typeFinancement, cout.organisme);
            ligne.couts = cout.montants;
        }
        if (!export_)
            add(session, TotalDesCouts).couts = session.couts;
    }

    void addParticipant(const Ligne& session, const F_PARTICIPANT& inscrit)
    {
        const auto siens = [](Ligne& ligne, const MontantsDeCout& montants) {
            ligne.couts[Cout::Reel] = montants[Cout::ReelIndividuel];
            ligne.couts[Cout::ReelDeductible] = montants[Cout::ReelIndividuelDeductible];
        };
        const Participation participation = readParticipation(inscrit);
        Ligne& ligne = add(session, Participant);
        ligne.code = inscrit.SA_Matricule;
        ligne.intitule = libelleDeFormation(NatureCode::Salarie, inscrit.SA_Matricule);
        ligne.heures = participation.heures();
        ligne.jours = participation.jours();
        for (const F_PARTICCONVENTIONS& annee : participation.conventions) {
            ligne.heuresAuTravail += annee.PTC_NbHeuresAbsenceSociete;
            ligne.heuresHorsTravail += annee.PTC_NbHeuresHorsTravail;
            ligne.joursHorsTravail += annee.PTC_NbJoursHorsTravail;
        }
        siens(ligne, totalDe(participation.couts));
        if (!detail_)
            return;
        constexpr int tableCategories = 7207;
        for (const auto& [nature, texte] :
             {std::pair(ADemande, askFor(inscrit)),
              {AObjectif, intituleGRH(Objectif, inscrit.TG_Objectif)},
              {AAction, intituleGRH(TypeAction, inscrit.PA_TypeDAction)},
              {AClassification, intituleGRH(ActionFormation, inscrit.PA_ClassificationAF)},
              {AConvention, intituleGRH(TypeConvention, inscrit.PA_TypeConvention)},
              {ACategorie,
               inscrit.PA_CategorieDeclaration == 0
                   ? QString()
                   : LibelleCodeTable(tableCategories, inscrit.PA_CategorieDeclaration + 1)},
              {AJustification,
               inscrit.PA_Justificatif1.text() + ' ' + inscrit.PA_Justificatif2.text()},
              {AService, serviceDe(inscrit)},
              {ATuteur, libelleDeFormation(NatureCode::Salarie, inscrit.PA_Tuteur)},
              {AInscription, inscrit.PA_DateInscription == 0
                                 ? QString()
                                 : FormateDate(inscrit.PA_DateInscription)},
              {ADiplome, diplomeDe(inscrit)},
              {AAvis, avisDeFormation(inscrit.PA_ImpressionGenerale, inscrit.PA_Commentaire1,
                                      inscrit.PA_Commentaire2)}}) {
            if (Ligne* renseignement = renseigne(session, "PI", nature, texte))
                renseignement->code = inscrit.SA_Matricule;
        }
        const auto detail = [&](const QString& genre, const QString& intitule, double heures,
                                double jours) -> Ligne& {
            Ligne& ligne = add(session, Detail, genre);
            ligne.code = inscrit.SA_Matricule;
            ligne.intitule = intitule;
            ligne.heures = heures;
            ligne.jours = jours;
            return ligne;
        };
        const auto dates = [](DayNumber debut, DayNumber fin) {
            return programText(u"SESDAT").arg(FormateDate(debut), FormateDate(fin));
        };
        for (const F_PARTICCONVENTIONS& annee : participation.conventions)
            horaires(
                detail("PV", programText(u"SESCON").arg(int(annee.PTC_Annee)), annee.PTC_NbHeures,
                       annee.PTC_NbJours),
                annee.PTC_NbHeuresAbsenceSociete, annee.PTC_NbHeuresHorsTravail,
                annee.PTC_NbJoursHorsTravail,
                financementDeFormation(annee.PTC_TypeFinancement, annee.PTC_OrganismeFinancement));
        for (const auto& [date, absences] : participation.dates)
            horaires(
                detail("PD",
                       dates(date.PDS_DateDebut, date.PDS_DateFin) +
                           horairesDeFormation(date.PDS_HeureDebut, date.PDS_HeureFin),
                       date.PDS_NbHeures, date.PDS_NbJours),
                date.PDS_NbHeuresAbsenceSociete, date.PDS_NbHeuresHorsTravail,
                date.PDS_NbJoursHorsTravail,
                financementDeFormation(date.PDS_TypeFinancement, date.PDS_OrganismeFinancement));
        const auto& criteres = SocieteCourante->DonneParforPG().fiche().PF_.FORM_.Evaluation;
        const std::array avis{inscrit.PA_CritereEvaluation1, inscrit.PA_CritereEvaluation2,
                              inscrit.PA_CritereEvaluation3, inscrit.PA_CritereEvaluation4,
                              inscrit.PA_CritereEvaluation5};
        for (std::size_t i = 0; i < avis.size(); ++i) {
            if (const QString note = intituleGRH(PremierCritereEvaluation + int(i), avis[i]);
                !note.isEmpty())
                detail("PE", criteres[i].text().trimmed() + " : " + note, 0, 0);
        }
        for (const LigneDeCout& cout : participation.couts) {
            Ligne& paye = detail("PC", intituleGRH(NatureCout, cout.nature), 0, 0);
            siens(paye, cout.montants);
            finance(paye, financementDeFormation(cout.typeFinancement, cout.organisme));
        }
        for (const auto& [date, absences] : participation.dates) {
            for (const F_ABSENCE_PARTIC& absence : absences) {
                Ligne& ligne =
                    detail("PA",
                           libelleDeFormation(NatureCode::NatureEvenement, absence.NE_CodeNature) +
                               ' ' + datesDe(absence),
                           0, 0);
                if (!export_)
                    ligne.bloc = DetailSansNombre;
            }
        }
    }

    static QString datesDe(const F_ABSENCE_PARTIC& absence)
    {
        const QString jours = programText(u"SESDAT").toLower().arg(
            FormateDate(absence.AB_PeriodeDebut) +
                (absence.AB_ApresMidi ? programText(u"FOR012") : QString()),
            FormateDate(absence.AB_PeriodeFin) +
                (absence.AB_Matin ? programText(u"FOR013") : QString()));
        const Operand& nombre = absence.AB_Nombre;
        return nombre.isCode() || nombre.value() != 0
                   ? jours + programText(u"FOR014").arg(LibelleOperande(nombre).trimmed())
                   : jours;
    }

    // On paper, who pays has a line of his own under what he pays.
    void finance(Ligne& ligne, const QString& financement) const
    {
        ligne.financement = financement;
        if (!export_ && !financement.isEmpty())
            ligne.bloc = DetailFinance;
    }

    // The page has no column for what is out of the ordinary: the line says it.
    void horaires(Ligne& ligne, double auTravail, double heuresDehors, double joursDehors,
                  const QString& financement) const
    {
        finance(ligne, financement);
        ligne.heuresAuTravail = auTravail;
        ligne.heuresHorsTravail = heuresDehors;
        ligne.joursHorsTravail = joursDehors;
        if (export_)
            return;
        if (auTravail != ligne.heures)
            ligne.intitule += programText(u"FOR007").arg(formatAmount(auTravail));
        if (heuresDehors != 0 || joursDehors != 0)
            ligne.intitule +=
                programText(u"FOR008").arg(formatAmount(heuresDehors), formatAmount(joursDehors));
    }

    SelectionSessions selection_;
    QString entreprise_, rue_, ville_, lieuEtDate_; // of the letters
    int modele_ = DesSessions;
    ModePeriode periode_ = ModePeriode::Exercice;
    int exercice_ = 0;
    Day du_, au_;
    bool parPage_ = false;
    bool participants_ = false;
    bool detail_ = false; // of each participant
    bool avecEtape_ = false;
    bool avecCadre_ = true;
    Byte sections_ = toutesSections;
    QString choix_, titreEtape_, titreCadre_, titreComplement_;
    std::array<QString, 7> etapes_;
    std::array<QString, 7> libelles_;
    std::array<bool, 7> choisies_{};
    const SalariesCaches caches_{100 * CommandeFormation::ImprimerSessions};
    int horsNiveau_ = 0; // participants who are left out
    std::vector<Ligne> lignes_;
    Ligne ligne_;
    Progression progression_{*this};
};

} // namespace

void ImprimeSessionsFormation(const QString& statut)
{
    OuvreEcran(EditionSessions, std::make_shared<EditionDesSessions>(statut));
}

void registerTrainingPrints()
{
    for (const int commande :
         {int(CommandeFormation::ImprimerSessions), int(CommandeFormation::Declaration)})
        registerCommand({.numero = commande,
                         .prealables = {Prealable::Societe},
                         .run = [] { ImprimeSessionsFormation(); },
                         .droit = commande * 100});
    declareScreenSample(EditionSessions, [] { ImprimeSessionsFormation(); });
    declareScreenSample(Declaration, [] {
        TForm2483 forme;
        if (forme.Calcule(
                anneeDeFormation(ExerciceFormationCourant()),
                [](const F_FORMATION&) { return true; }, [] { return true; }))
            openDeclaration2483(forme, true);
    });
}

} // namespace ravo

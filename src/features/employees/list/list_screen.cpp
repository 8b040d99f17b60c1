#include "features/employees/list/list_screen.h"

#include "core/datamodel/employee/change_notices.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/user_settings.h"
#include "core/payroll/alerts/alerts.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/selection/user_selections.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/rights.h"
#include "core/session/widgets/widget_store.h"
#include "features/employees/list/list_messages.h"
#include "features/employees/record/employee_entry.h"
#include "features/employees/record/employee_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/launcher/criteria_screen.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

using namespace CommandeListe;

namespace {

// What a row shows beside its record: groups of values, and handlers of fields.
constexpr int groupeEtat = 201; // the state of his pay, in words
constexpr int groupeListe = 202;
enum ValeurDeListe { CodeEtat = 1, Filtres };
constexpr int groupeTitre = 206;
constexpr int champEtat = 151;
constexpr int champMarques = 154;
constexpr int tableCriteres = 38;
constexpr int tableEtats = 1740;
constexpr int tableActivites = 1741;
constexpr int nombreDEtats = int(FiltreEtat::EnAlerte) + 1;
constexpr int nombreDeWidgets = 8; // those that the menu offers as filters
constexpr int PremierWidget = 247; // the command of the first
constexpr int nombreDActivites = int(FiltreActivite::EnSommeil) + 1;

constexpr std::pair<int, Volet> panes[] = {{VoletOrganisation, Volet::Organisation},
                                           {VoletNiveaux, Volet::Niveaux},
                                           {VoletSuperieurs, Volet::Superieurs}};

constexpr int commandeDAffectation(int genre)
{
    if (genre == 0)
        return ToutesAffectations;
    return genre == GenreCritere::Etablissement
               ? ParEtablissement
               : ParDepartement + genre - GenreCritere::Departement;
}

// What the tree shows, and the sort screen proposes, until the user has chosen an order.
F_SEL usualOrder()
{
    F_SEL criteres;
    TRIS_RazCriteres(criteres);
    for (int position = 0; const int genre : {GenreCritere::Etablissement,
                                              GenreCritere::Departement, GenreCritere::Service})
        TRIS_InsereCritere(criteres, genre, ++position);
    return criteres;
}

// Green tells whose payslip of the month is under way.
CellLook lookOfState(const F_SAL& salarie, GenreListe genre)
{
    const QColor green(24, 115, 60);
    if (!estPresent(salarie) || salarie.SA_MiseEnSommeil)
        return {.text = Qt::darkGray};
    const bool isClosed = genre == GenreListe::HistoriqueBulletins;
    return isClosed || salarie.SA_Etat_Paie == EtatPaie::ACalculer ? CellLook()
                                                                   : CellLook{.text = green};
}

} // namespace

ListeSalaries::ListeSalaries(const ProfilListe& profil, const ChoixSalarie* choix,
                             const QString& matricule)
    : profil_(profil), choix_(choix ? std::optional(*choix) : std::nullopt),
      arbres_(*this, [this](const F_SAL& candidat) { return isConcerned(candidat); }),
      modeAffichage_(EcranFicheClassique), ouverture_(profil.ouverture)
{
    salarie->SA_Matricule = matricule;
    FSS_L_InitContexteListe({.fichier = salarie,
                             .mode = choix ? ModeListe::Choix : ModeListe::Gestion,
                             .marques = profil.marquage ? &marques : nullptr,
                             .choixCoche = true,
                             .sansCreation = true});
    FSS_L_DeclareRecherche(salarie->SA_Matricule, salarie->SA_Nom);
    FSS_L_FixeDroitListe(salarie->SA_Confidentialite);
    // Only those whom the filters let through are ticked.
    if (profil.marquage)
        FIN_STD_DeclareCommande(Commande::ToutMarquer,
                                FIN_STD_ChercheCommande(Commande::MarquerLignes)->action);
    if (genre() == GenreListe::Temps || genre() == GenreListe::Planning)
        activite_ = FiltreActivite::Actifs;

    declareColumns();
    declareFilters();
    if (choix)
        return;
    declarePanes();
    declareRecordCommands();
    declareDisplayModes();
    declareActions();
    declareTimeViews();
    loadCriteres();
}

void ListeSalaries::init()
{
    for (auto& [affectation, titre] : titres_)
        titre = Affectation{affectation.first, affectation.second}.libelle();
    ContexteListe::init();
    if (const QString usage = textKey(u"SLGE", int(genre()), 2); !choix_ && hasProgramText(usage))
        FIN_STD_FixeTitre(ecran(), programText(usage));
    if (TList2* controle = checkListe())
        controle->reportLigneDisparue = [this] {
            if (!SFINFO(salarie).failed) // the user knows that the server is lost
                MAIN_AfficheMessage(Boite::Information, MessageListe::PlusDansLaListe);
        };
    arbres_.perime();
    if (findEmployeeAction(ActionSalarie::Alertes)) {
        const QStringList matricules = salariesEnAlerte();
        enAlerte_ = {matricules.begin(), matricules.end()};
    }
    for (const int commande : retirees_)
        MENU_RetireCommande(true, commande);
    const TWidgets* widgets = widgetsCourants();
    for (int rank = 0; widgets && rank < std::min(widgets->nombre(), nombreDeWidgets); ++rank)
        MENU_RenommeCommande(widgets->widget(rank)->nom, PremierWidget + rank);
}

bool ListeSalaries::autorise(int fonction) const
{
    return NiveauxVisibles(fonction).contient(salarie->SA_Confidentialite);
}

bool ListeSalaries::exige(int fonction) const
{
    const int niveau = salarie->SA_Confidentialite;
    return requireRight(fonction, niveau) &&
           (autorise(fonction) || requireRight(DroitSalarie::Consulter, niveau));
}

bool ListeSalaries::canConsult() const
{
    return autorise(DroitSalarie::Modifier) || autorise(DroitSalarie::Consulter);
}

bool ListeSalaries::canReadPayslip() const
{
    return autorise(DroitBulletin::Modifier) || autorise(DroitBulletin::Consulter);
}

// --- Rows

// What does not change while the user goes through the filters and the trees.
bool ListeSalaries::isConcerned(const F_SAL& candidat) const
{
    return !isReservedCode(candidat) &&
           (!criteres_ || TRIS_SalarieDansCriteres(candidat, *criteres_));
}

bool ListeSalaries::acceptActivite(const F_SAL& candidat) const
{
    const bool enSommeil = candidat.SA_MiseEnSommeil;
    if ((profil_.presentsSeuls && !estPresent(candidat)) ||
        (genre() == GenreListe::Acomptes && enSommeil))
        return false;
    if (activite_ != FiltreActivite::Actifs)
        return activite_ == FiltreActivite::Tous || enSommeil;
    const bool presenceCounts = genre() == GenreListe::Fiches ||
                                genre() == GenreListe::Entretiens ||
                                genre() == GenreListe::DemandesFormation;
    return !enSommeil && (!presenceCounts || estPresent(candidat));
}

RowAnswer ListeSalaries::acceptLigne()
{
    const F_SAL& candidat = salarie;
    if (!arbres_.accepte(candidat) || !affectation_.contient(candidat) ||
        !acceptEtat(etat_, candidat) || !isConcerned(candidat))
        return RowAnswer::Reject;
    if (etat_ == FiltreEtat::EnAlerte && !enAlerte_.contains(candidat.SA_Matricule))
        return RowAnswer::Reject;
    if (widget_ && !widget_->Contient(candidat.SA_CompteurNumero))
        return RowAnswer::Reject;
    if (choix_ && !choix_->borneInferieure.isEmpty() &&
        foldText(candidat.SA_Matricule.text()) < foldText(choix_->borneInferieure))
        return RowAnswer::Reject;
    if (choix_ && choix_->accepte && !choix_->accepte(candidat))
        return RowAnswer::Reject;
    // The two hierarchy trees show a whole team, whoever of it is away.
    return acceptIf(arbres_.choisitUneEquipe() || acceptActivite(candidat));
}

bool ListeSalaries::confirmeLesMarques()
{
    return ravo::confirmeLesMarques(*this, marques);
}

EnsembleMarques ListeSalaries::employesChoisis()
{
    const EnsembleMarques wanted = marquesOuSelection(*this, profil_.marquage ? &marques : nullptr);
    EnsembleMarques choisis;
    const FileBookmark place(salarie);
    for (const RecordNumber position : wanted.positions()) {
        if (readAt(salarie, position) && canMark())
            choisis.add(position);
    }
    return choisis;
}

RowAnswer ListeSalaries::FSS_L_TraiteRequete(RowRequest requete)
{
    if (requete == RowRequest::Refresh && takeAvisSalaries(files().add<F_MAILRES>()))
        arbres_.perime();
    return ContexteListe::FSS_L_TraiteRequete(requete);
}

void ListeSalaries::loadLigne()
{
    codeEtat_ = DonneEtatPaieAffiche(*salarie);
    libelleEtat_ = libelleEtatPaie(codeEtat_);
    personnelLu_ = false;
    if (genre() != GenreListe::HistoriqueBulletins)
        return;
    // The payslip that is open has no history yet.
    personnelLu_ = LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Fiche);
    const DayNumber closed = personnel->FP_Salaire_.DateDeCloture;
    libelleEtat_ = !personnelLu_ || closed == 0 ? programText(u"SLHRIE")
                                                : programText(u"SLHCLO").arg(FormateDate(closed));
}

void ListeSalaries::declareColumns()
{
    bindGroup(groupeEtat, [this](int) { return ValueRef(libelleEtat_); });
    bindGroup(groupeAffectations, [this](int genre) {
        const Affectation affectation{genre, codeDAffectation(salarie, genre)};
        const auto [titre, nouveau] = titres_.try_emplace({genre, affectation.code.text()});
        if (nouveau)
            titre->second = affectation.libelle();
        if (titre->second.isEmpty())
            titre->second = affectation.code.text();
        return ValueRef(titre->second);
    });
    bind(groupeListe, CodeEtat, codeEtat_);
    bind(groupeListe, Filtres, libelleFiltres_);
    bindTexts(*this, groupeTitre, [this](int) { return ecran().title(); });

    onField(champEtat, [this](FieldCall& call) {
        if (enAlerte_.contains(salarie->SA_Matricule))
            TList2::FixeAspect(call.field, {.text = Qt::darkRed, .icon = "dialog-warning"});
        else
            TList2::FixeAspect(call.field, lookOfState(salarie, genre()),
                               !estPresent(salarie) || salarie->SA_MiseEnSommeil);
        return Answer::Yes;
    });
    // The personnel record is read only for the rows in sight, and only if a column shows it.
    onField(champColonnePersonnel, [this](FieldCall& call) {
        if (!canConsult() || !pageAutorisee(call.value))
            return Answer::Dashes;
        if (!std::exchange(personnelLu_, true))
            LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Fiche);
        return Answer::Yes;
    });
    onField(libelleFiltres_, [this](FieldCall&) {
        libelleFiltres_ = descriptionDesFiltres();
        return libelleFiltres_.isEmpty() ? Answer::Hidden : Answer::Yes;
    });
    visibleIf(champMarques, [this] { return profil_.marquage.has_value(); });
}

// A value asks for the right to its page of the record here too.
bool ListeSalaries::pageAutorisee(const ValueRef& valeur)
{
    for (const RecordFile& fichier : {RecordFile(salarie), RecordFile(files().add<F_RENSSAL>())}) {
        const auto offset = std::size_t(valeur.bytes().data() - fichier.buffer().data());
        if (offset < fichier.buffer().size())
            return champDeFicheAutorise(fichier.table(), offset);
    }
    return true;
}

bool ListeSalaries::canMark()
{
    return UFILED_FonctionAutorisee(profil_.marquage.value_or(0), salarie->SA_Confidentialite);
}

void ListeSalaries::ligneChoisie()
{
    SAL_L_EtatMenus();
}

// --- Filters

void ListeSalaries::declareFilters()
{
    for (int etat = 0; etat < nombreDEtats; ++etat) {
        FIN_STD_DeclareCommande(PremierEtat + etat, [this, etat] {
            etat_ = FiltreEtat(etat);
            widget_.reset();
            return ScreenAnswer::Redisplay;
        });
    }
    declareWidgets();
    if (!findEmployeeAction(ActionSalarie::Alertes))
        retirees_.push_back(PremierEtat + int(FiltreEtat::EnAlerte));

    for (int activite = 0; activite < nombreDActivites; ++activite) {
        onListCommand(PremiereActivite + activite, Needs::Nothing,
                      [this, activite] { activite_ = FiltreActivite(activite); });
    }
    for (int critere = 0; critere <= GenreCritere::Etablissement; ++critere) {
        onListCommand(commandeDAffectation(critere), Needs::Nothing,
                      [this, critere] { filtreParAffectation(critere); });
    }
    onListCommand(SansFiltre, Needs::Nothing, [this] { removeFiltres(); });
    if (choix_) {
        retirees_.insert(retirees_.end(),
                         {Trier, Selectionner, VoletOrganisation, VoletNiveaux, VoletSuperieurs});
        return;
    }
    onListCommand(Trier, Needs::Nothing, [this] { TRI_ChoisitTriSelection(false); });
    onListCommand(Selectionner, Needs::Nothing, [this] { TRI_ChoisitTriSelection(true); });
}

// The menu has a row for each of the first widgets.
void ListeSalaries::declareWidgets()
{
    const int shown = widgetsCourants() ? widgetsCourants()->nombre() : 0;
    for (int rank = 0; rank < nombreDeWidgets; ++rank) {
        if (rank >= shown) {
            retirees_.push_back(PremierWidget + rank);
            continue;
        }
        FIN_STD_DeclareCommande(PremierWidget + rank, [this, rank] {
            etat_ = FiltreEtat::Tous;
            widget_.emplace();
            widget_->Charge(rank);
            widget_->actualise = [this] { ecran().Reaffiche(); };
            return ScreenAnswer::Redisplay;
        });
    }
}

void ListeSalaries::declarePanes()
{
    arbres_.volet = Volet(std::clamp(interfaceSettings().ArbreSalaries, 0, int(Volet::Superieurs)));
    for (const auto& [commande, pane] : panes) {
        FIN_STD_DeclareCommande(commande, [this, volet = pane] {
            arbres_.volet = arbres_.volet == volet ? Volet::Aucun : volet;
            interfaceSettings().ArbreSalaries = int(arbres_.volet);
            return ScreenAnswer::Redisplay;
        });
    }
}

void ListeSalaries::filtreParAffectation(int genreCritere)
{
    QString code = affectation_.genre == genreCritere ? affectation_.code.text() : QString();
    if (genreCritere == 0 || chooseBorne(genreCritere, code))
        affectation_ = {genreCritere, code};
}

void ListeSalaries::removeFiltres()
{
    etat_ = FiltreEtat::Tous;
    widget_.reset();
    activite_ = FiltreActivite::Tous;
    affectation_ = {};
    if (!selection_)
        return;
    setSelectionCourante(SelectionCourante::Criteres);
    loadCriteres();
}

// The order lasts until the user changes it, a selection only while the company stays open.
void ListeSalaries::loadCriteres()
{
    FileOwner apart;
    const File<F_SEL> stored = apart.files().add<F_SEL>();
    selection_ = selectionCourante() == SelectionCourante::Liste &&
                 findSelectionUtilisateur(stored, TypeSelection::Liste);
    criteres_.reset();
    if (selection_ || findSelectionUtilisateur(stored, TypeSelection::Criteres))
        criteres_ = *stored;

    sortBy({});
    if (criteres_)
        sortBy([this] { return cleDeTri(salarie, *criteres_); });
    const F_SEL levels = criteres_.value_or(usualOrder());
    std::vector<int> genres;
    for (const Critere& critere : criteresDe(levels)) {
        if (isCritereDAffectation(critere.No))
            genres.push_back(critere.No);
    }
    arbres_.setNiveaux(std::move(genres));
}

void ListeSalaries::TRI_ChoisitTriSelection(bool selection)
{
    FileOwner apart;
    const File<F_SEL> stored = apart.files().add<F_SEL>();
    const TypeSelection type = selection ? TypeSelection::Liste : TypeSelection::Criteres;
    F_SEL edited = findSelectionUtilisateur(stored, type) ? *stored : usualOrder();
    if (!SEL_G_ChoisitSelection(edited, {.ecran = selection ? EcranSelection : EcranTri}))
        return;

    if (ChargeSelectionUtilisateur(stored, type) != LectureSelection::Echec) {
        stored->SE_NbCriteres = edited.SE_NbCriteres;
        stored->SE_Ventil = edited.SE_Ventil;
        if (written(SMODIFIER(stored))) {
            setSelectionCourante(selection ? SelectionCourante::Liste
                                           : SelectionCourante::Criteres);
            return loadCriteres();
        }
    }
    MAIN_AfficheBoite(Boite::Information, programText(u"SLECRI"));
}

// Rows never go missing without a word.
QString ListeSalaries::descriptionDesFiltres() const
{
    QStringList filtres;
    if (etat_ != FiltreEtat::Tous)
        filtres << LibelleCodeTable(tableEtats, int(etat_) + 1);
    if (widget_)
        filtres << widget_->nom();
    if (activite_ != FiltreActivite::Tous)
        filtres << LibelleCodeTable(tableActivites, int(activite_) + 1);
    if (affectation_.genre != 0) {
        filtres << QString("%1 %2").arg(LibelleCodeTable(tableCriteres, affectation_.genre + 1),
                                        affectation_.code.text().trimmed());
    }
    if (criteres_ && restreint(*criteres_))
        filtres << programText(selection_ ? u"SLSELE" : u"SLBORN");
    return filtres.isEmpty() ? QString() : programText(u"SLFILT").arg(filtres.join(", "));
}

void ListeSalaries::SAL_L_EtatMenus()
{
    for (int etat = 0; etat < nombreDEtats; ++etat)
        MENU_CocheCommande(etat == int(etat_), PremierEtat + etat);
    for (int activite = 0; activite < nombreDActivites; ++activite)
        MENU_CocheCommande(activite == int(activite_), PremiereActivite + activite);
    for (int critere = 0; critere <= GenreCritere::Etablissement; ++critere)
        MENU_CocheCommande(critere == affectation_.genre, commandeDAffectation(critere));
    for (const auto& [commande, pane] : panes)
        MENU_CocheCommande(pane == arbres_.volet, commande);
    MENU_CocheCommande(criteres_ && !selection_, Trier);
    MENU_CocheCommande(selection_, Selectionner);
    MENU_CocheCommande(ficheCompacte_, FicheCompacte);
    for (const auto& [commande, action] : vuesDuTemps)
        MENU_CocheCommande(action == ouverture_, commande);
    if (const QString opened = textKey(u"SL", ouverture_, 4); hasProgramText(opened))
        MENU_RenommeCommande(programText(opened), Commande::Modifier);
    for (const int mode : modesDAffichage) {
        if (profil_.ouverture == 0)
            MENU_CocheCommande(SAL_G_EcranDePage(EcranFicheClassique, mode) == modeAffichage_,
                               commandeDuMode(mode));
    }
    for (int page = PageSalarie::EtatCivil; page <= PageSalarie::Temps; ++page)
        MENU_CocheCommande(modeAffichage_ == PremierEcranDePage + page, commandeDOuverture(page));
}

} // namespace ravo

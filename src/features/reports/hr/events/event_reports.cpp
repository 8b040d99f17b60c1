#include "features/reports/hr/events/event_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/start_up.h"
#include "features/time/parameters/natures.h"
#include "toolkit/launcher/report_screen.h"

#include <QRegularExpression>

namespace ravo {

namespace {

enum Cellule { Prevu = 141, Realise = 143, Ecart = 145 };
constexpr int champNature = 827;
constexpr int cumulDeLaLettre = 224;
constexpr int tableCivilites = 22;
constexpr int tableVariantes = 5430;
constexpr int messageDeuxNatures = 5405;
constexpr int messageAucuneNature = 5408;
constexpr int blocSousTitre = 27, blocRegroupement = 29;

QString codeOf(const F_GHR& nature)
{
    return nature.NE_Code.text();
}

} // namespace

void TObjetEditionEvenements::CreeEnvironnement()
{
    TObjetEditionRien::CreeEnvironnement();
    lecture = LireSal::Fiche;
    avecTotaux = avecTotalGeneral = true;
    exclus.emplace();
}

void TObjetEditionEvenements::EnregistreGestionnaires()
{
    TObjetEditionRien::EnregistreGestionnaires();
    bindRecord(ligne_.evenement, "evenement");
    bindComputed("groupe", [this] { return ligne_.groupe; });
    bindComputed("libelleGroupe", [this] { return libelleDeGroupe(ligne_); });
    // It starts after noon, or ends at noon.
    const auto half = [this](Byte F_GHRSAL::*moitie) {
        return QString(ligne_.evenement.*moitie != 0 ? "½" : "");
    };
    bindComputed("demiDebut", [=] { return half(&F_GHRSAL::EV_ApresMidi); });
    bindComputed("demiFin", [=] { return half(&F_GHRSAL::EV_Matin); });
    bindComputed("motif", [this] {
        const QString code = ligne_.evenement.TA_Motif;
        const auto codes = apart_.add<F_TAB>();
        TABLE_PrepareCle(*codes, TypeTable::MotifAbsence, code);
        return !code.isEmpty() && found(SCHERCHER(codes, 1)) ? codes->TA_Intitule.text()
                                                             : QString();
    });
    // What an event has without being told repeats the name of its nature.
    bindComputed("commentaire", [this] {
        const QString own = ligne_.evenement.EV_Commentaire;
        return ligne_.nature && own == commentaireParDefaut(*ligne_.nature) ? QString() : own;
    });
    onField(champNature, [this](FieldCall& call) { return chooseNature(call); });
}

void TObjetEditionEvenements::bindNature(const QString& nom, ShortString<4>& code)
{
    bind(nom, code);
    bindComputed(nom + "Libelle", [this, &code] {
        const F_GHR* own = nature(code);
        return own ? own->NE_Intitule.text() : QString();
    });
}

Answer TObjetEditionEvenements::chooseNature(FieldCall& call)
{
    if (!call.validating() || (!call.zoom() && (!call.changed() || call.value.text().isEmpty())))
        return Answer::Yes;
    FileOwner apart;
    const auto nature = apart.files().add<F_GHR>();
    const IssueCode issue = ChoisitCodeParNature({.owner = apart,
                                                  .nature = NatureCode::NatureEvenement,
                                                  .code = call.value,
                                                  .liste = call.zoom(),
                                                  .accepte = [&] { return propose(*nature); }});
    selectionModifiee();
    return hasCode(issue) ? Answer::YesRedisplay : Answer::NoRedisplay;
}

void TObjetEditionEvenements::SupprimeFichiersTravail()
{
    TObjetEditionRien::SupprimeFichiersTravail();
    natures_.clear();
    lignes_.clear();
}

const std::map<QString, F_GHR>& TObjetEditionEvenements::natures()
{
    if (natures_.empty()) {
        for (const F_GHR& nature : records(apart_.add<F_GHR>(), 1))
            natures_[codeOf(nature)] = nature;
    }
    return natures_;
}

const F_GHR* TObjetEditionEvenements::nature(const QString& code)
{
    const auto found = natures().find(code);
    return found == natures_.end() ? nullptr : &found->second;
}

bool TObjetEditionEvenements::ValideEvenement(const F_SAL& candidat, bool)
{
    return !evenementsDe(candidat).empty();
}

std::vector<F_GHRSAL> TObjetEditionEvenements::sansLesAbsences(std::vector<F_GHRSAL> evenements)
{
    if (std::ranges::none_of(evenements, estCommePrevu))
        return evenements;
    const Periode jours = periode();
    const std::map<DayNumber, AbsenceDuJour> absences =
        absencesParJour(evaluation(),
                        evenementsFinissant(apart_.add<F_GHRSAL>(), salarie->SA_No_Salarie,
                                            {jours.debut, DateSansFin}),
                        jours);
    std::erase_if(evenements, [&](F_GHRSAL& event) {
        const auto absence = absences.find(event.EV_PeriodeDebut);
        if (!estCommePrevu(event) || absence == absences.end())
            return false;
        const auto& [heures, conge] = absence->second;
        event.EV_Valeur = sansBruit(event.EV_Valeur * (1 - std::min(conge, 1.0)) - heures);
        return event.EV_Valeur <= 0;
    });
    return evenements;
}

// --- The lines

void TObjetEditionEvenements::AvantColonneSalarie(Colonne&)
{
    lignes_ = lignesDe(*salarie);
}

bool TObjetEditionEvenements::FicheSuivante(bool premiere)
{
    variante = true;
    if (premiere) {
        rang_ = 0;
        if (phase == Phase::Totaux && naturesEnColonnes()) {
            lignes_ = {LigneEvenement()};
        } else if (phase == Phase::Totaux) {
            lignes_.clear();
            for (const auto& [code, nature] : natures()) {
                const GroupeTotal& groupe = colonnes.front().groupe;
                cleLigne = {int(nature.NoEnreg)};
                if (totalDe(groupe, Prevu) != 0 || totalDe(groupe, Realise) != 0)
                    lignes_.push_back({.nature = &nature});
            }
        }
    } else if (!retenue) {
        // The buffers stay on the group that ends, for its totals.
        const QString groupe = lignes_[rang_++].groupe;
        retenue = !groupe.isEmpty() && (rang_ >= lignes_.size() || lignes_[rang_].groupe != groupe);
        if (retenue)
            return rang_ < lignes_.size();
    }
    if (rang_ >= lignes_.size())
        return false;
    take(rang_);
    return true;
}

void TObjetEditionEvenements::take(std::size_t rang)
{
    ligne_ = lignes_[rang];
    *naturePrinted_ = ligne_.nature ? *ligne_.nature : F_GHR();
    cleLigne = {naturesEnColonnes() ? 0 : int(naturePrinted_->NoEnreg)};
}

void TObjetEditionEvenements::EtapeAfficheFiche()
{
    nouvellePage |= rang_ > 0 && ligne_.page != lignes_[rang_ - 1].page;
}

void TObjetEditionEvenements::BlocsFicheVariante(Blocs& blocs)
{
    // A total of columns says it all.
    if (phase == Phase::Totaux && naturesEnColonnes())
        return void(blocs.set(BlocEdition::Fiche));
    if (!ligne_.regroupement.isEmpty())
        return void(blocs.set(blocRegroupement));
    TObjetEditionRien::BlocsFicheVariante(blocs);
    if (ligne_.sousTitre)
        blocs.set(blocSousTitre);
}

QString TObjetEditionEvenements::libelleDeGroupe(const LigneEvenement& ligne) const
{
    return ligne.nature ? ligne.nature->NE_Intitule.text() : QString();
}

double TObjetEditionEvenements::ValeurCumul(const CelluleEdition& cellule)
{
    if (naturesEnColonnes())
        return ligne_.colonnes[cellule.numero - 1];
    switch (cellule.type) {
    case Prevu:
        return ligne_.prevu;
    case Realise:
        return ligne_.realise;
    case Ecart:
        return ligne_.sansReel ? 0 : sansBruit(ligne_.realise - ligne_.prevu);
    default:
        return 0;
    }
}

double TObjetEditionEvenements::totalDe(const GroupeTotal& groupe, int type, int colonne) const
{
    return sansBruit(totaux.ValeurElement(groupe, {cleLigne, type, colonne}));
}

double TObjetEditionEvenements::sommeDeColonne(int colonne,
                                               const std::optional<QString>& groupe) const
{
    double sum = 0;
    for (const LigneEvenement& ligne : lignes_) {
        if (ligne.regroupement.isEmpty() && (!groupe || ligne.groupe == *groupe))
            sum += ligne.colonnes[colonne - 1];
    }
    return sansBruit(sum);
}

double TObjetEditionEvenements::ValeurRubriqueLigne(const CelluleEdition& cellule)
{
    return totalDe(cellule.colonne.groupe, cellule.type, cellule.numero);
}

double TObjetEditionEvenements::ValeurRubrique(const CelluleEdition& cellule)
{
    return totalDe({}, cellule.type, cellule.numero);
}

// --- The listing

void TObjetEvStd::CreeEnvironnement()
{
    TObjetEditionEvenements::CreeEnvironnement();
    if (sousGenre == ParAffectation)
        classement_.tri = TriEvenements::ParAxe;
    else if (sousGenre == ParGroupeDeNatures)
        classement_.tri = TriEvenements::ParGroupe;
    const int rank = sousGenre == AuChoix ? 1 : sousGenre + 1;
    titre = LibelleCodeTable(tableVariantes, rank);
}

void TObjetEvStd::EnregistreGestionnaires()
{
    TObjetEditionEvenements::EnregistreGestionnaires();
    bind("tri", classement_.tri);
    bind("triSecondaire", classement_.puis);
    bind("chaqueEvenement", classement_.detail);
    bind("enColonnes", classement_.enColonnes);
    bindComputed("classement", [this] { return classement_.libelle(); });
    bindComputed("sousGroupe", [this] { return ligne_.sousGroupe; });
    bindComputed("libelleSousGroupe",
                 [this] { return classement_.libelleDuSousGroupe(ligne_.sousGroupe); });
    // What its codes begin with.
    bindComputed("regroupement", [this] {
        static const QRegularExpression any("_+$");
        return QString(ligne_.regroupement).remove(any);
    });
    bindComputed("libelleRegroupement",
                 [this] { return classement_.libelleDuRegroupement(ligne_.regroupement); });
    bindComputed("totalDuRegroupement", [this] { return ligne_.realise; });
    for (int colonne = 1; colonne <= LigneDEvenements::nombreDeColonnes; ++colonne) {
        const auto named = [colonne](const char* name) { return name + QString::number(colonne); };
        bindComputed(named("titreColonne"), [this, colonne] { return titreDeColonne(colonne); });
        bindComputed(named("totalDuGroupe"),
                     [this, colonne] { return sommeDeColonne(colonne, ligne_.groupe); });
        bindComputed(named("totalDuRegroupement"),
                     [this, colonne] { return ligne_.colonnes[colonne - 1]; });
        bindComputed(named("total"), [this, colonne] {
            return phase == Phase::Totaux ? totalDe(colonnes.front().groupe, Realise, colonne)
                                          : sommeDeColonne(colonne);
        });
    }
    bind("parNature", parNature_);
    bind("heuresDeRepos", heuresDeRepos_);
    bind("pageParSalarie", pageParGroupe);
    // Each variant has its own options.
    const auto only = [this](const FieldKey& champ, std::initializer_list<int> variantes) {
        const bool offered = std::ranges::count(variantes, sousGenre) != 0;
        onField(
            champ,
            {.display = [offered](FieldCall&) { return offered ? Answer::Yes : Answer::Hidden; },
             .validate = [](FieldCall&) { return Answer::YesRedisplay; }});
    };
    only(classement_.tri, {AuChoix});
    visibleIf(classement_.puis, [this] { return classement_.parAxe(); });
    only(classement_.detail, {ParAffectation, AuChoix});
    only(parNature_, {Absences, AbsencesPrevues});
    only(heuresDeRepos_, {Repos});
    // No nature may have a column.
    visibleIf(classement_.enColonnes, [this] {
        return (sousGenre == Tous || sousGenre == AuChoix) &&
               std::ranges::any_of(natures(),
                                   [](const auto& each) { return each.second.NE_CumulEdition; });
    });
    only(lignesAZero, {AbsencesPrevues});
}

QString TObjetEvStd::titreDeColonne(int colonne)
{
    QStringList titles;
    for (const auto& [code, nature] : natures()) {
        if (nature.NE_CumulEdition == colonne && !natureExclue(nature))
            titles << (nature.NE_IntituleCourt.isEmpty() ? nature.NE_Intitule.text()
                                                         : nature.NE_IntituleCourt.text());
    }
    return titles.join(", ");
}

Lancement TObjetEvStd::LanceImpression()
{
    switch (sousGenre) {
    case HeuresSup:
        masque = "EVHS1";
        break;
    case Repos:
        masque = heuresDeRepos_ ? "EVRC1" : "EVRC2";
        break;
    case ParAffectation:
        masque = classement_.detail ? "EVAFF1" : "EVAFF2";
        break;
    case ParGroupeDeNatures:
        masque = "EVNAT1";
        break;
    case Automatiques:
        masque = "EVAUTO1";
        break;
    case Absences:
        masque = "EVABSE1";
        break;
    case AbsencesPrevues:
        if (std::ranges::none_of(natures(), [](const auto& each) {
                return each.second.NE_BaseDeCalcul.test(OptionNature::AbsencePrevue);
            })) {
            tell(messageAucuneNature);
            return Lancement::Arret;
        }
        masque = "EVHTHS1";
        break;
    default:
        masque = classement_.enColonnes ? "EVCOLS" : pageParGroupe ? "EVSTD1" : "EVSTD2";
    }
    if (sousGenre == Absences || sousGenre == AbsencesPrevues)
        classement_.tri = parNature_ ? TriEvenements::ParNatureEtDate : TriEvenements::ParEvenement;
    return TObjetEditionEvenements::LanceImpression();
}

bool TObjetEvStd::retient(const F_GHRSAL& evenement, const F_GHR& nature) const
{
    const auto& flags = evenement.EV_FlagsControl;
    // What was typed is paid like what was worked out.
    const auto isOf = [&](int type) { return nature.NE_TypeNombre == type; };
    switch (sousGenre) {
    case HeuresSup:
        return flags.test(EtatEvenement::Impose) || isOf(TypeNature::HeuresSupplementaires);
    case Repos:
        return flags.test(EtatEvenement::JoursCalcules) ||
               (heuresDeRepos_ && flags.test(EtatEvenement::HeuresCalculees));
    case Automatiques:
        return flags.test(EtatEvenement::CreeParLot);
    case Absences:
        return isOf(TypeNature::Absences) &&
               !nature.NE_BaseDeCalcul.test(OptionNature::AbsencePrevue);
    case AbsencesPrevues:
        return nature.NE_BaseDeCalcul.test(OptionNature::AbsencePrevue) &&
               (valeurEvenement(evenement) != 0 || lignesAZero);
    default:
        return true;
    }
}

bool TObjetEvStd::ValideEvenement(const F_SAL& candidat, bool force)
{
    return TObjetEditionEvenements::ValideEvenement(candidat, force) || soldeDeRepos(candidat) != 0;
}

double TObjetEvStd::soldeDeRepos(const F_SAL& candidat)
{
    if (sousGenre != Repos)
        return 0;
    SalarieEnPaie own(ofBalance_, *evaluation().donnees);
    *own.salarie = candidat;
    return own.read() ? reposDu(own.fiche, own.cumuls) : 0;
}

std::vector<F_GHRSAL> TObjetEvStd::evenementsDe(const F_SAL& salarie)
{
    std::vector<F_GHRSAL> events =
        evenementsFinissant(apart_.add<F_GHRSAL>(), salarie.SA_No_Salarie, periode());
    std::erase_if(events, [this](const F_GHRSAL& event) {
        const F_GHR* own = nature(event.NE_CodeNature);
        return isCancelled(event) || !own || natureExclue(*own) || !retient(event, *own) ||
               (classement_.parAxe() && classement_.groupeDe(event, *own).isEmpty());
    });
    return events;
}

std::vector<LigneEvenement> TObjetEvStd::lignesDe(const F_SAL& salarie)
{
    std::vector<LigneEvenement> lines;
    const auto own = [this](const ShortString<4>& code) { return nature(code); };
    LigneEvenement total;
    const auto endTotal = [&](const QString& next) {
        if (!total.regroupement.isEmpty() && total.regroupement != next)
            lines.push_back(total);
        if (total.regroupement != next)
            total = {.regroupement = next};
    };
    const std::vector<F_GHRSAL> events = sansLesAbsences(evenementsDe(salarie));
    for (const LigneDEvenements& each :
         lignesDEvenements(*evaluation().donnees, own, events, periode(), classement_)) {
        endTotal(each.regroupement);
        total.realise = sansBruit(total.realise + each.valeur);
        for (std::size_t colonne = 0; colonne < each.colonnes.size(); ++colonne)
            total.colonnes[colonne] = sansBruit(total.colonnes[colonne] + each.colonnes[colonne]);
        lines.push_back({.nature = each.nature,
                         .evenement = each.evenement,
                         .realise = each.valeur,
                         .groupe = each.groupe,
                         .sousGroupe = each.sousGroupe,
                         .sousTitre = each.debutDeSousGroupe,
                         .colonnes = each.colonnes});
    }
    endTotal({});
    if (const double due = soldeDeRepos(salarie); due != 0) {
        intituleDuSolde_.NE_Intitule = programText(u"BULREP");
        LigneEvenement& solde =
            lines.emplace_back(LigneEvenement{.nature = &intituleDuSolde_, .realise = due});
        solde.evenement.EV_PeriodeFin = fiche->FP_Salaire_.FinPeriodePaie;
    }
    return lines;
}

QString TObjetEvStd::libelleDeGroupe(const LigneEvenement& ligne) const
{
    return classement_.libelleDuGroupe(ligne.groupe, ligne.nature);
}

// --- The letter

void TObjetLettreAbsences::CreeEnvironnement()
{
    TObjetEvStd::CreeEnvironnement();
    titre = LibelleCodeTable(tableVariantes, AbsencesPrevues + 2);
    avecTotaux = false;
    pageParGroupe = true;
    classement_.tri = TriEvenements::ParNatureEtDate;
}

void TObjetLettreAbsences::EnregistreGestionnaires()
{
    TObjetEvStd::EnregistreGestionnaires();
    bindNature("premiereNature", premiere_);
    bindNature("secondeNature", seconde_);
    bindComputed("destinataire", [this] {
        const auto& identite = fiche->FP_Identite_;
        return QString("%1 %2 %3")
            .arg(LibelleCodeTable(tableCivilites, identite.Civilite + 1), identite.Nom.text(),
                 identite.Prenom.text());
    });
    bindComputed("lieuEtDate",
                 [this] { return lieuEtDate(etablissement->ET_Adr.Commune, DonneDateDuJour()); });
    // A company that keeps that cumul tells each of them where he stands.
    bindComputed("solde", [this] {
        const double solde = OBJETEDI_ValeurColonne(colonnes.front(), cumulDeLaLettre);
        return solde == 0 ? QString() : programText(u"EVTSOL").arg(formatAmount(solde));
    });
}

Lancement TObjetLettreAbsences::LanceImpression()
{
    if (premiere_.isEmpty() && seconde_.isEmpty()) {
        tell(messageDeuxNatures);
        return Lancement::Arret;
    }
    masque = "EVLETTRE";
    return TObjetEditionEvenements::LanceImpression();
}

bool TObjetLettreAbsences::propose(const F_GHR& nature) const
{
    return nature.NE_BaseDeCalcul.test(OptionNature::AbsenceReelle) ||
           nature.NE_BaseDeCalcul.test(OptionNature::AbsencePrevue);
}

bool TObjetLettreAbsences::retient(const F_GHRSAL&, const F_GHR& nature) const
{
    return nature.NE_Code == premiere_ || nature.NE_Code == seconde_;
}

namespace {

void chooseNaturesExclues(TObjetEditionGA& edition)
{
    const auto natures = openFile<F_GHR>();
    QStringList codes;
    for (const F_GHR& nature : records(natures, 1)) {
        if (edition.exclus->contains(nature.NoEnreg))
            codes << nature.NE_Code;
    }
    GHR_M_ExclutDesNatures(codes, {});
    for (const F_GHR& nature : records(natures, 1))
        edition.exclus->set(nature.NoEnreg, codes.contains(nature.NE_Code.text()));
    edition.selectionModifiee();
}

} // namespace

const AtStartUp atStartUp([] {
    ChoisitNaturesExclues = chooseNaturesExclues;
    registerReport(541, {GenreEdition::Absences,
                         5413,
                         0,
                         "EVLETTRE",
                         fabriqueDe<TObjetLettreAbsences>,
                         {.horsPaie = true}});
    registerReport(
        330,
        {GenreEdition::Evenements, 5412, 0, "EVSTD2", fabriqueDe<TObjetEvStd>, {.horsPaie = true}});
    const std::pair<int, int> variants[] = {{300, TObjetEvStd::AuChoix},
                                            {331, TObjetEvStd::HeuresSup},
                                            {332, TObjetEvStd::Repos},
                                            {333, TObjetEvStd::ParAffectation},
                                            {334, TObjetEvStd::ParGroupeDeNatures},
                                            {335, TObjetEvStd::Automatiques},
                                            {411, TObjetEvStd::Absences},
                                            {496, TObjetEvStd::AbsencesPrevues}};
    for (const auto& [commande, variante] : variants)
        registerCommand(
            {.numero = commande, .prealables = {Prealable::Societe}, .run = [commande, variante] {
                 LanceEditionParNumero(GenreEdition::Evenements, variante, commande);
             }});
});

} // namespace ravo

#include "features/import/rules/pay/pay_import.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/past_elsewhere.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/entry/typed_numbers.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/records/field_checks.h"
#include "features/import/rules/records/lookups.h"
#include "features/import/rules/records/record_kinds.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

using namespace ErreurImportation;

constexpr int groupeValeur = 200;
constexpr int groupeEvenement = 215;
constexpr int typeCumul = 255; // in place of an element
constexpr int choixCumul = 12; // among the wordings of the elements
constexpr int sansElement = 254;
constexpr int premierAutreCumul = 257;

constexpr int importerSalarie = 11705;

template <DictionaryRecord R>
int storeIn(Class_CumulSalarie& cumuls, int numero, const std::function<void(R&)>& fill)
{
    R* cumul = CSAL_X_Free_Cum2_Sal<R>(cumuls, numero);
    if (!cumul)
        return BulletinPlein;
    fill(*cumul);
    return CSAL_X_Ecr_Cum2_Sal(cumuls, *cumul) ? 0 : int(BulletinPlein);
}

int storeCumul(ContexteEvaluation& contexte, int numero, const Operand& operande)
{
    Class_CumulSalarie& cumuls = *contexte.cumuls;
    if (numero < premierAutreCumul)
        return storeIn<F_CUMSAL>(cumuls, numero,
                                 [&](F_CUMSAL& cumul) { cumul.VB_.ElementCum = operande; });
    if (numero >= NumeroCumul::PremierAcompte && numero <= NumeroCumul::DernierAcompte) {
        Acompte acompte = acompteASaisir(contexte.fichiers.files(), numero);
        acompte.ElementAVerser = operande;
        return saisitAcompte(contexte, numero, acompte);
    }
    if (numero == NumeroCumul::Participation)
        return storeIn<F_CUMPARTSAL>(cumuls, numero, [&](F_CUMPARTSAL& cumul) {
            cumul.PB_Cumul_.ElementRepartition = operande;
        });
    if (numero >= NumeroCumul::PremierCompteur && numero <= NumeroCumul::DernierCompteur &&
        !operande.isCode())
        return storeIn<F_CUMCOMPTEURSAL>(cumuls, numero, [&](F_CUMCOMPTEURSAL& cumul) {
            cumul.VL_Cumul_.ResteAPrendre = operande.value();
        });
    return ElementInconnu;
}

// One that says when it was made is the same event when it comes again.
std::optional<F_GHRSAL> evenementCree(const File<F_GHRSAL>& file, const F_GHRSAL& evenement)
{
    constexpr int parCreation = 4;
    PrepareCleEvenementCreation(file, evenement.EV_DateCreation, evenement.EV_HeureCreation,
                                evenement.EV_Utilisateur);
    return evenement.EV_DateCreation != 0 && found(SCHERCHER(file, parCreation))
               ? std::optional(*file)
               : std::nullopt;
}

bool memeNombre(const F_GHRSAL& a, const F_GHRSAL& b)
{
    const Operand &first = a.CT_Nombre, &second = b.CT_Nombre;
    return first.isCode() == second.isCode() &&
           (first.isCode() ? first.code() == second.code() : first.value() == second.value());
}

// Of the same nature and period; generated, as those that a time clock gives, or entered. A day may
// have an absence and its correction: the one with the same number comes first.
std::optional<F_GHRSAL> evenementStocke(const File<F_GHRSAL>& file, const F_GHRSAL& evenement,
                                        bool genere, const std::set<int>& pris = {})
{
    std::optional<F_GHRSAL> stored;
    PrepareCleEvenementSalarie(file, evenement.SA_No_Salarie, evenement.NE_CodeNature,
                               evenement.EV_PeriodeDebut, 0);
    for (const F_GHRSAL& each : recordsOf(file, 1, &F_GHRSAL::SA_No_Salarie,
                                          &F_GHRSAL::NE_CodeNature, &F_GHRSAL::EV_PeriodeDebut)) {
        if (each.EV_PeriodeFin != evenement.EV_PeriodeFin || isGenerated(each) != genere ||
            isCancelled(each) || pris.contains(each.IdGHrSal))
            continue;
        if (memeNombre(each, evenement))
            return each;
        if (!stored)
            stored = each;
    }
    return stored;
}

bool memeChantier(const F_GHRSAL& a, const F_GHRSAL& b)
{
    const auto affectations = [](const F_GHRSAL& e) {
        return std::tuple(e.GT_Affectation1.text(), e.GT_Affectation2.text(),
                          e.GT_Affectation3.text(), e.GT_Affection4.text(),
                          e.EV_NoAffectation1.get(), e.EV_NoAffectation2.get(),
                          e.EV_NoAffectation3.get(), e.EV_NoAffectation4.get());
    };
    return affectations(a) == affectations(b);
}

// The first may have been clocked in several parts, with time between them.
bool seRecouvrent(const F_GHRSAL& premieres, const F_GHRSAL& heures)
{
    const int debut = premieres.EV_HeureDebut, fin = premieres.EV_HeureFin;
    return debut < fin && heures.EV_HeureDebut < fin && debut < heures.EV_HeureFin &&
           !premieres.CT_Nombre.isCode() &&
           premieres.CT_Nombre.value() == DureeEnHeures(debut, fin);
}

// What he has been paid so far.
auto totauxDe(const ContexteEvaluation& contexte)
{
    const auto lines = []<typename R>(std::type_identity<R>, const auto& table) {
        std::vector<R> copies;
        for (const R* line : table.template lignes<R>())
            copies.push_back(*line);
        return copies;
    };
    return std::tuple(lines(std::type_identity<F_BNSSAL>(), *contexte.bulletin),
                      lines(std::type_identity<F_COTSAL>(), *contexte.bulletin),
                      lines(std::type_identity<F_CUMSAL>(), *contexte.cumuls));
}

} // namespace

ImportPaie::ImportPaie(JournalImportation& journal, bool toujoursCreer)
    : journal_(journal), toujoursCreer_(toujoursCreer)
{
}

ValueRef ImportPaie::champ(const DescripteurChamp& champ)
{
    if (champ.CodeFile == groupeValeur) {
        const std::array<ValueRef, 5> values{ValueRef(), typeElement_, ValueRef(), reference_,
                                             valeur_.operande};
        return champ.CodeChamp < std::ssize(values) ? values[champ.CodeChamp] : ValueRef();
    }
    if (const NamedField& named = namedField(champ.NomDonnee); named.table == &F_GHRSAL::table())
        return fieldValue({reinterpret_cast<Byte*>(&evenement_), sizeof evenement_}, *named.field);
    if (champ.CodeFile != groupeEvenement)
        return {};
    F_GHRSAL& e = evenement_;
    const std::map<int, ValueRef> fields = {
        {2, e.NE_CodeNature},    {3, e.EV_PeriodeDebut}, {4, e.EV_PeriodeFin},
        {5, e.CT_Nombre},        {21, e.TA_Motif},       {24, e.EV_Commentaire},
        {35, e.EV_DateValidite}, {36, e.EV_ApresMidi},   {37, e.EV_Matin}};
    const auto known = fields.find(champ.CodeChamp);
    return known != fields.end() ? known->second : ValueRef();
}

// --- The employee

int ImportPaie::open(const QString& matricule, int cle)
{
    typeElement_ = sansElement;
    reference_.clear();
    valeur_ = {};
    evenement_ = {};
    heuresLues_ = 0;
    const QString code = codeDeSalarie()(matricule.trimmed());
    if (code.trimmed().isEmpty())
        return matricule.startsWith('$') ? SalarieInconnu : Matricule;
    if (code != ouvert_) {
        if (!save())
            return EcritureRefusee;
        ouvert_.clear();
        if (const int error = openSalarie(code))
            return error;
        ouvert_ = code;
    }
    return importDePaieAutorise(cle, salarie_->SA_Confidentialite) ? 0 : int(DroitManquant);
}

int ImportPaie::litBadge(const QString& badge, QString& matricule)
{
    QStringList porteurs, presents;
    const auto salaries = openFile<F_SAL>();
    const auto fiches = openFile<F_RENSSAL>();
    fiches->FP_NumeroDeBadge = badge;
    for (const F_RENSSAL& fiche : recordsFromKey(fiches, 2)) {
        if (badge.isEmpty() || foldText(fiche.FP_NumeroDeBadge.text()) != foldText(badge))
            break;
        porteurs << fiche.SA_Matricule;
        if (found(ChercheSalarie(salaries, fiche.SA_Matricule)) && hasOpenBulletin(*salaries))
            presents << fiche.SA_Matricule;
    }
    const QStringList& retenus = presents.isEmpty() ? porteurs : presents;
    if (retenus.size() != 1)
        return retenus.isEmpty() ? BadgeInconnu : BadgePartage;
    matricule = retenus.front();
    return 0;
}

int ImportPaie::openSalarie(const QString& matricule)
{
    if (!found(ChercheSalarie(salarie_, matricule)))
        return hasLostZeros(matricule) ? ZerosPerdus : SalarieInconnu;
    bulletinOuvert_ = hasOpenBulletin(*salarie_);
    if (!UFILED_FonctionAutorisee(importerSalarie, salarie_->SA_Confidentialite))
        return DroitManquant;
    // Held until the transaction ends.
    if (!found(SLOCK(salarie_)))
        return SalarieVerrouille;
    return LIRE_SAL(owner_.files(), salarie_->SA_No_Salarie, LireSal::Fiche) ? 0
                                                                             : int(SalarieInconnu);
}

void ImportPaie::takeValeur()
{
    valeur_.ligne = journal_.ligne;
    valeur_.element = typeElement_;
    if (valeur_.numero == 0)
        journal_.refuse(texteErreur(ElementInconnu));
    else if (!bulletinOuvert_)
        journal_.refuse(texteErreur(SansBulletinOuvert));
    else if (valeur_.operande.isEntered())
        valeurs_.push_back(valeur_);
    else
        journal_.note(LigneImportation::Avertissement, texteErreur(SansValeur));
}

void ImportPaie::takeEvenement(bool pointage)
{
    const F_GHR* nature = donnees_.nature(evenement_.NE_CodeNature);
    if (!nature)
        return journal_.refuse(texteErreur(NatureEvenement));
    if (evenement_.EV_PeriodeDebut == 0 || evenement_.EV_PeriodeFin == 0)
        return journal_.refuse(texteErreur(DateEvenement));
    if (nature->NE_ImprimableBulletin) { // as the leave that it may repeat is stored
        LIRE_SAL(owner_.files(), salarie_->SA_No_Salarie, LireSal::Cumuls); // his contract's hours
        ContexteEvaluation contexte(owner_);
        confieLeConge(contexte, evenement_);
        nature = donnees_.nature(evenement_.NE_CodeNature);
    }
    if (pointage && isSeuil(evenement_.NE_CodeNature) &&
        !nature->NE_BaseDeCalcul.test(OptionNature::DansLaGrille))
        return journal_.refuse(texteErreur(HeuresCalculees));
    if (!affectationsCompletes(evenement_))
        return journal_.refuse(texteErreur(AffectationIncomplete));
    // What is imported are the hours of the day, as those of a time clock.
    const bool heures = evenement_.NE_CodeNature == parametresTemps().NatureHTrav;
    if (heures && evenement_.EV_PeriodeDebut == evenement_.EV_PeriodeFin)
        pointage = true;
    else if (heures && heuresLues_ == 0)
        pointage = false; // those of a week, say, are shared out among its days
    if (heures && !evenement_.CT_Nombre.isEntered() && heuresLues_ == 1)
        return journal_.refuse(texteErreur(HeureManquante));
    if (heures && !evenement_.CT_Nombre.isEntered() &&
        evenement_.EV_HeureDebut != evenement_.EV_HeureFin)
        evenement_.CT_Nombre = Operand::ofValue(
            DureeEnHeures(evenement_.EV_HeureDebut, evenement_.EV_HeureFin), Operand::Entered);
    bool tardif = false;
    if (evenement_.EV_DateValidite == 0) {
        // An absence from a month that was paid here is late. Any other event may be history, so it
        // is stored as it is written.
        evenement_.EV_DateValidite = nature->NE_TypeNombre == TypeNature::Absences
                                         ? validiteDuJour(nature, *fiche_, evenement_.EV_PeriodeFin)
                                         : evenement_.EV_PeriodeFin.get();
        tardif = evenement_.EV_DateValidite != evenement_.EV_PeriodeFin;
        if (evenement_.EV_DateValidite < premierJourOuvert(nature, *fiche_))
            journal_.note(LigneImportation::Avertissement, texteErreur(MoisClos));
    }
    if (heures && pointage)
        return takePointage(tardif);
    // Whole days are absent only once: a line was copied twice.
    const auto same = [this](const Evenement& lu) {
        const F_GHRSAL &a = lu.evenement, &b = evenement_;
        return !a.CT_Nombre.isEntered() && a.NE_CodeNature == b.NE_CodeNature &&
               a.EV_PeriodeDebut == b.EV_PeriodeDebut && a.EV_PeriodeFin == b.EV_PeriodeFin &&
               a.EV_ApresMidi == b.EV_ApresMidi && a.EV_Matin == b.EV_Matin;
    };
    if (!pointage && !toujoursCreer_ && !evenement_.CT_Nombre.isEntered() &&
        evenement_.EV_HeureDebut == evenement_.EV_HeureFin &&
        std::ranges::any_of(absencesLues_[ouvert_], same))
        return journal_.refuse(texteErreur(EvenementEnregistre));
    evenements_.push_back({journal_.ligne, evenement_, pointage, tardif});
    if (!pointage && !toujoursCreer_) {
        dernierAvant(openFile<F_GHRSAL>());
        absencesLues_[ouvert_].push_back(evenements_.back());
    }
}

// A day counts as a whole, also when lines of others stand between its own.
void ImportPaie::takePointage(bool tardif)
{
    std::vector<Evenement>& journee = journees_[{ouvert_, evenement_.EV_PeriodeDebut}];
    std::erase_if(evenements_, [this](const Evenement& each) {
        return each.pointage && each.evenement.NE_CodeNature == evenement_.NE_CodeNature &&
               each.evenement.EV_PeriodeDebut == evenement_.EV_PeriodeDebut;
    });
    if (!completeLaJournee(journee))
        journee.push_back({journal_.ligne, evenement_, true, tardif});
    evenements_.insert(evenements_.end(), journee.begin(), journee.end());
}

// A day that is clocked in two parts has the hours of both: of one site together.
bool ImportPaie::completeLaJournee(std::vector<Evenement>& journee)
{
    const F_GHRSAL& seconde = evenement_;
    const auto premiere = std::ranges::find_if(journee, [&](const Evenement& each) {
        return memeChantier(each.evenement, seconde) || seRecouvrent(each.evenement, seconde);
    });
    if (premiere == journee.end())
        return false;
    if (premiere->repris)
        premiere->ligne = journal_.ligne;
    premiere->repris = false;
    F_GHRSAL& jour = premiere->evenement;
    const bool apart =
        seconde.EV_HeureDebut != seconde.EV_HeureFin &&
        (seconde.EV_HeureDebut >= jour.EV_HeureFin || seconde.EV_HeureFin <= jour.EV_HeureDebut);
    if (!apart || jour.CT_Nombre.isCode() || seconde.CT_Nombre.isCode()) {
        journal_.note(LigneImportation::Avertissement,
                      texteErreur(ValeurRemplacee).arg(premiere->ligne));
        *premiere = {journal_.ligne, seconde, true};
        return true;
    }
    jour.CT_Nombre =
        Operand::ofValue(jour.CT_Nombre.value() + seconde.CT_Nombre.value(), Operand::Entered);
    jour.EV_HeureDebut = std::min(jour.EV_HeureDebut.get(), seconde.EV_HeureDebut.get());
    jour.EV_HeureFin = std::max(jour.EV_HeureFin.get(), seconde.EV_HeureFin.get());
    return true;
}

void ImportPaie::takeTravail(TravailDePaie travail, bool duBulletin,
                             std::vector<ValeurDonnee> donnees)
{
    if (duBulletin && !bulletinOuvert_)
        return journal_.refuse(texteErreur(SansBulletinOuvert));
    travaux_.push_back(
        {.ligne = journal_.ligne, .fait = std::move(travail), .donnees = std::move(donnees)});
}

void ImportPaie::takePasse(TravailDePaie travail, const std::optional<MoisRepris::Ligne>& mois)
{
    travaux_.push_back({journal_.ligne, std::move(travail), true, mois});
}

void ImportPaie::noteSiDejaDonnee(const ValeurDonnee& valeur)
{
    int& ligne = lignesDesValeurs_[{ouvert_, valeur}];
    if (ligne != 0)
        journal_.note(LigneImportation::Avertissement, texteErreur(ValeurRemplacee).arg(ligne));
    ligne = journal_.ligne;
}

// --- Writing

bool ImportPaie::save()
{
    if (valeurs_.empty() && evenements_.empty() && travaux_.empty())
        return true;
    const QScopedValueRollback line(journal_.ligne);
    const QScopedValueRollback key(journal_.cle, ouvert_.trimmed());
    const IssueTemps issue = lot_.process([this](ContexteEvaluation& contexte) {
        for (const Valeur& valeur : valeurs_) {
            journal_.ligne = valeur.ligne;
            const std::pair<int, int> place = placeDe(contexte, valeur);
            const bool again =
                !lignesDesValeurs_.contains({ouvert_, {place.first, place.second}}) &&
                saisie(contexte, valeur.element, valeur.numero) == valeur.operande;
            if (const int error = put(contexte, valeur)) {
                journal_.refuse(texteErreur(error));
                continue;
            }
            setBackToCalculate(*contexte.fiche);
            repeteDesValeurs_ |= again;
            noteSiDejaDonnee({place.first, place.second});
            ValeurLue& lue = valeursLues_[place];
            lue.ligne = valeur.ligne;
            lue.matricules.insert(ouvert_);
            if (const double paye = dejaPaye(contexte, valeur))
                journal_.note(LigneImportation::Avertissement,
                              texteErreur(DejaPayeeCeMois).arg(formatAmount(paye)));
        }
        for (const Valeur& valeur : valeurs_) {
            journal_.ligne = valeur.ligne;
            const int absente =
                valeur.element == typeCumul ? rubriqueManquante(contexte, valeur.numero) : 0;
            if (absente != 0)
                journal_.note(LigneImportation::Avertissement,
                              texteErreur(SansRubrique).arg(absente));
            if (replacesElements(valeur))
                journal_.note(LigneImportation::Avertissement, programText(u"RAP970"));
        }
        if (std::ranges::none_of(travaux_, &Travail::passe))
            writeTravaux(contexte);
        else if (!writePasse(contexte))
            return false;
        std::vector<F_GHRSAL> saisis;
        pointes_.clear();
        for (const Evenement& each : evenements_) {
            journal_.ligne = each.ligne;
            if (!create(contexte, each, saisis))
                return false;
        }
        retireLesPointagesRemplaces(contexte);
        return evenements_.empty() || finishSaisie(contexte, saisis);
    });
    lot_.commit();
    for (const QString& anomalie : lot_.anomalies())
        journal_.note(LigneImportation::Avertissement, anomalie);
    for (const Evenement& each : evenements_) {
        const auto journee = journees_.find({ouvert_, each.evenement.EV_PeriodeDebut});
        if (each.pointage && journee != journees_.end())
            std::ranges::for_each(journee->second, [](Evenement& heures) { heures.repris = true; });
    }
    valeurs_.clear();
    evenements_.clear();
    travaux_.clear();
    const bool done = issue == IssueTemps::Fait && lot_.perdus().isEmpty();
    journal_.echec |= !done;
    return done;
}

// A day that was clocked on several sites may have fewer of them now.
void ImportPaie::retireLesPointagesRemplaces(ContexteEvaluation& contexte)
{
    const auto stored = contexte.donnees->file<F_GHRSAL>();
    for (const Evenement& each : evenements_) {
        const F_GHRSAL& lu = each.evenement;
        const F_GHR* nature = donnees_.nature(lu.NE_CodeNature);
        if (!each.pointage || lu.NE_CodeNature != parametresTemps().NatureHTrav)
            continue;
        const std::vector<F_GHRSAL> duJour = evenementsDuJour(
            stored, contexte.salarie->SA_No_Salarie, lu.NE_CodeNature, lu.EV_PeriodeDebut);
        if (std::ranges::none_of(
                duJour, [this](const F_GHRSAL& e) { return pointes_.contains(e.IdGHrSal); }))
            continue;
        for (const F_GHRSAL& e : duJour) {
            if (isGenerated(e) && e.EV_FlagsControl.test(EtatEvenement::Importe) &&
                !isCancelled(e) && !pointes_.contains(e.IdGHrSal) &&
                !isFrozen(e, nature, *contexte.fiche))
                deleteEvenement(contexte, e);
        }
    }
}

void ImportPaie::writeTravaux(ContexteEvaluation& contexte)
{
    for (const Travail& each : travaux_) {
        journal_.ligne = each.ligne;
        const int error = each.fait(contexte);
        if (error == CompteurRemplace)
            journal_.note(LigneImportation::Avertissement, texteErreur(error));
        else if (error != 0)
            journal_.refuse(texteErreur(error));
        if (error == 0)
            std::ranges::for_each(each.donnees, [this](auto& donnee) { noteSiDejaDonnee(donnee); });
    }
}

bool ImportPaie::writePasse(ContexteEvaluation& contexte)
{
    const auto totaux = totauxDe(contexte);
    std::vector<MoisRepris::Ligne> mois;
    for (const Travail& each : travaux_) {
        if (each.mois)
            mois.push_back(*each.mois);
    }
    Passe& passe = passes_[ouvert_];
    if (!compteLesHeuresReduites(contexte, false) || !passe.mois.remplace(contexte, mois))
        return false;
    writeTravaux(contexte);
    QStringList totauxDates;
    if (!dateLesTotaux(contexte, totauxDates) || !soldeLeBrutDesConges(contexte) ||
        !compteLesHeuresReduites(contexte, true))
        return false;
    passe.ligne = journal_.ligne;
    passe.salarie = contexte.salarie->SA_No_Salarie;
    passe.defauts = defautsDuPasse(contexte) + totauxDates;
    // Who came back has a past that precedes his hiring.
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const auto before = std::ranges::find_if(
        mois, [&](const MoisRepris::Ligne& each) { return isBefore(each.jours.fin, embauche); });
    if (embauche != 0 && before != mois.end() &&
        avantSonRetour(*contexte.fiche).FP_Societe_.DateDepart == 0)
        passe.defauts << programText(u"IMDEMB").arg(FormateDate(before->jours.fin),
                                                    FormateDate(embauche));
    passe.apresSonDepart |= departDejaPaye(*contexte.fiche) && totauxDe(contexte) != totaux;
    return true;
}

// An amount is paid as it stands: the number, the base and the rate given beside it show as 0.
bool ImportPaie::replacesElements(const Valeur& montant)
{
    const int amount = int(Element::MontantSalarial);
    const F_RUB* rubrique = montant.element == amount ? donnees_.rubrique(montant.numero) : nullptr;
    return rubrique && rubrique->RU_type != RubriqueCotisation &&
           std::ranges::any_of(valeurs_, [&](const Valeur& autre) {
               return autre.numero == montant.numero && autre.element < amount;
           });
}

// An amount that an earlier file gave, or that was typed, would be paid in the place of this
// number.
bool ImportPaie::replacesAmount(const F_RUB& rubrique, const Valeur& valeur) const
{
    const int amount = int(Element::MontantSalarial);
    return rubrique.RU_type != RubriqueCotisation && valeur.element < amount &&
           !lignesDesValeurs_.contains({ouvert_, {amount, valeur.numero}}) &&
           std::ranges::none_of(valeurs_, [&](const Valeur& autre) {
               return autre.numero == valeur.numero && autre.element == amount;
           });
}

// Many people may lack the same part, which one line tells.
void ImportPaie::noteDefautsDuPasse()
{
    struct Defaut {
        int ligne = 0;
        QStringList matricules;
    };
    std::map<QString, Defaut> defauts;
    for (const auto& [matricule, passe] : passes_) {
        QStringList textes = passe.defauts + passe.mois.remarques(donnees_, passe.salarie);
        if (passe.apresSonDepart)
            textes << programText(u"IMDPAR");
        for (const QString& defaut : textes) {
            Defaut& seen = defauts[defaut];
            seen.ligne = std::max(seen.ligne, passe.ligne);
            seen.matricules << matricule.trimmed();
        }
    }
    for (const auto& [texte, defaut] : defauts)
        journal_.noteEnsemble(texte, defaut.ligne, defaut.matricules);
}

int saisitAcompte(ContexteEvaluation& contexte, int numero, const Acompte& saisi)
{
    TBaseF& set = contexte.fichiers.files();
    if (replaceAcompteVerse(set, numero, saisi))
        return AcompteVerse;
    return SAL_L_EcritAcompte(set, numero, saisi) ? 0 : int(BulletinPlein);
}

// The number of a line may be a variable of the month, which a file can give by either name.
std::pair<int, int> ImportPaie::placeDe(ContexteEvaluation& contexte, const Valeur& valeur)
{
    if (valeur.element == typeCumul)
        return {valeur.element, valeur.numero};
    const VariableDuNombre source =
        variableDuNombre(donnees_, *contexte.bulletin, contexte.fiche->FP_Salaire_.BulletinModele,
                         *donnees_.rubrique(valeur.numero), Element(valeur.element));
    return source.constante ? std::pair(typeCumul, int(source.constante->CT_Operande1))
                            : std::pair(valeur.element, valeur.numero);
}

int ImportPaie::put(ContexteEvaluation& contexte, const Valeur& valeur)
{
    if (contexte.salarie->SA_MiseEnSommeil && isDuMois(valeur.element, valeur.numero))
        return EnSommeil;
    if (valeur.element == typeCumul)
        return storeCumul(contexte, valeur.numero, valeur.operande);
    const F_RUB& rubrique = *donnees_.rubrique(valeur.numero);
    if (!rubrique.RU_activite)
        return RubriqueDesactivee;
    if (!LigneBulletin(*contexte.bulletin, rubrique).estActive() &&
        !activateRubrique(*contexte.bulletin, rubrique))
        return BulletinPlein;
    const LigneBulletin ligne(*contexte.bulletin, rubrique);
    const VariableDuNombre source =
        variableDuNombre(donnees_, *contexte.bulletin, contexte.fiche->FP_Salaire_.BulletinModele,
                         rubrique, Element(valeur.element));
    if (source.fermee)
        return NombreDeVariable;
    if (source.constante && !saisitNombre(*contexte.cumuls, *source.constante, valeur.operande))
        return BulletinPlein;
    const DayNumber debut = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    ligne.operande(Element(valeur.element)) =
        source.constante ? Operand() : saisiePour(*contexte.fiche, debut, valeur.operande);
    if (replacesAmount(rubrique, valeur))
        ligne.operande(Element::MontantSalarial) = {};
    if (!ligne.store())
        return BulletinPlein;
    proposeMaintienAvec(donnees_, *contexte.bulletin, rubrique, Element(valeur.element),
                        valeur.operande);
    return 0;
}

// Typed for this payslip alone: the next one starts without it.
bool ImportPaie::isDuMois(int element, int numero)
{
    if (element == typeCumul) {
        const F_CST* cumul =
            numero < premierAutreCumul ? donnees_.constanteDuCumul(numero) : nullptr;
        return cumul && isVariableDuMois(*cumul);
    }
    const Operand& ofItem = operandeDeRubrique(*donnees_.rubrique(numero), Element(element));
    return !(ofItem.flags & IndicateurElement::Conserve);
}

// What is typed there now for this payslip.
Operand ImportPaie::saisie(ContexteEvaluation& contexte, int element, int numero)
{
    if (!isDuMois(element, numero))
        return {};
    if (element == typeCumul) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
        if (!cumul || !cumul->VB_.ElementCum.isEntered())
            return {};
        // A default comes back by itself, and may stand there as if it had been typed.
        Operand defaut = defautDuCumul(donnees_, *donnees_.constanteDuCumul(numero),
                                       contexte.fiche->FP_Salaire_.BulletinModele);
        defaut.flags = cumul->VB_.ElementCum.flags;
        return cumul->VB_.ElementCum == defaut ? Operand() : cumul->VB_.ElementCum;
    }
    const F_RUB& rubrique = *donnees_.rubrique(numero);
    return LigneBulletin(*contexte.bulletin, rubrique).estActive()
               ? elementSaisi(donnees_, *contexte.bulletin, *contexte.cumuls,
                              contexte.fiche->FP_Salaire_.BulletinModele, rubrique,
                              Element(element))
               : Operand();
}

// By a payslip of this month that was closed alone. The next contract of an extra has its own
// values.
double ImportPaie::dejaPaye(ContexteEvaluation& contexte, const Valeur& valeur)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const bool nothing = !valeur.operande.isCode() && valeur.operande.value() == 0;
    const bool isBack = fiche.FP_Societe_.DateDEmbauche > fiche.FP_Salaire_.DateDeCloture;
    if (nothing || isBack || !isDuMois(valeur.element, valeur.numero))
        return 0;
    if (valeur.element == typeCumul)
        return CALCCST_LitValeurCumul(contexte, valeur.numero, ValeurCumul::Mois);
    const LigneBulletin ligne(*contexte.bulletin, *donnees_.rubrique(valeur.numero));
    const auto totaux = ligne.totaux(Element::MontantSalarial);
    return totaux ? totaux->mois : 0;
}

bool ImportPaie::isSeuil(const ShortString<4>& nature)
{
    if (!seuils_) {
        seuils_.emplace();
        for (const F_PARFOR_GHR_PHS& fiche : records(openFile<F_PARFOR_GHR_PHS>(), 1)) {
            for (const auto& seuil : fiche.GH_.GHR_ParametresHS_.Seuils_)
                seuils_->insert(seuil.NatureEvenement.text());
        }
    }
    return !nature.isBlank() && seuils_->contains(nature.text());
}

int ImportPaie::dernierAvant(const File<F_GHRSAL>& file)
{
    constexpr int parNumero = 5;
    if (!dernierAvant_)
        dernierAvant_ = hasRecord(SDERNIERE(file, parNumero)) ? file->IdGHrSal.get() : 0;
    return *dernierAvant_;
}

void ImportPaie::finish()
{
    for (const auto& [matricule, lus] : absencesLues_)
        nameDisparues(matricule, lus);
    if (repeteDesValeurs_ || repeteDesAbsences_)
        nameAbsents();
    noteDefautsDuPasse();
}

// Whoever was taken out of a corrected file keeps what its former version gave him.
void ImportPaie::nameAbsents()
{
    std::vector<Evenement> absences;
    for (const auto& [matricule, lus] : absencesLues_)
        absences.insert(absences.end(), lus.begin(), lus.end());
    std::map<std::pair<int, int>, QStringList> gardent;
    QStringList absents;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        const QString matricule = salarie.SA_Matricule;
        if (!hasOpenBulletin(salarie) ||
            !UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        if (repeteDesAbsences_ && !absencesLues_.contains(matricule) &&
            !absencesImportees(salarie.SA_No_Salarie, absences).empty())
            absents << matricule.trimmed();
        if (!repeteDesValeurs_)
            continue;
        *salarie_ = salarie;
        if (!LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Tout))
            continue;
        ContexteEvaluation contexte(owner_);
        for (const auto& [valeur, lue] : valeursLues_) {
            const Operand sienne = lue.matricules.contains(matricule)
                                       ? Operand()
                                       : saisie(contexte, valeur.first, valeur.second);
            if (sienne.isEntered() && (sienne.isCode() || sienne.value() != 0))
                gardent[valeur] << matricule.trimmed();
        }
    }
    for (const auto& [valeur, matricules] : gardent) {
        const auto& [element, numero] = valeur;
        const F_CST* cumul = element == typeCumul ? donnees_.constanteDuCumul(numero) : nullptr;
        const QString titre =
            cumul ? cumul->CT_Intitule.text() : donnees_.rubrique(numero)->RU_Intitule.text();
        journal_.noteEnsemble(programText(u"IMDGAR").arg(titre), valeursLues_[valeur].ligne,
                              matricules);
    }
    if (!absents.isEmpty())
        journal_.noteEnsemble(programText(u"IMDGAB"), absences.back().ligne, absents);
}

// That were there before this import, of the natures and in the months that the lines speak of.
std::vector<F_GHRSAL> ImportPaie::absencesImportees(int salarie, const std::vector<Evenement>& lus)
{
    const auto file = openFile<F_GHRSAL>();
    std::map<QString, std::vector<Periode>> mois;
    Periode jours{DateSansFin, 0};
    for (const Evenement& lu : lus) {
        if (valeurEvenement(lu.evenement) < 0) // it corrects one, and leaves the others
            continue;
        const Periode siens{DonneDebutDeMois(lu.evenement.EV_PeriodeDebut),
                            DonneFinDeMois(lu.evenement.EV_PeriodeFin)};
        mois[lu.evenement.NE_CodeNature.text()].push_back(siens);
        jours = Periode{std::min(jours.debut, siens.debut), std::max(jours.fin, siens.fin)};
    }
    if (mois.empty())
        return {};
    const DayNumber ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    std::vector<F_GHRSAL> stored = evenementsDeLaPeriode(file, salarie, jours);
    // Once a month is paid, a file that repeats nothing only brings what was forgotten.
    std::erase_if(stored, [&](const F_GHRSAL& e) {
        return !e.EV_FlagsControl.test(EtatEvenement::Importe) || isGenerated(e) ||
               e.IdGHrSal > dernierAvant(file) || valeurEvenement(e) < 0 ||
               (!repeteDesAbsences_ && e.EV_DateValidite < ouvert);
    });
    std::vector<F_GHRSAL> absences;
    for (const PartiesDAbsence& parties : rassembleLesParties(stored)) {
        const F_GHRSAL absence = absenceEntiere(donnees_, parties);
        // What began in a month that is closed was in the file of that one.
        const bool isRest = absence.EV_FlagsControl.test(EtatEvenement::Suite);
        const DayNumber began = addDays(absence.EV_PeriodeDebut, isRest ? -1 : 0);
        if (std::ranges::any_of(mois[absence.NE_CodeNature.text()], [&](Periode siens) {
                return contient(siens, began) || (began >= ouvert && began < siens.debut &&
                                                  absence.EV_PeriodeFin >= siens.debut);
            }))
            absences.push_back(absence);
    }
    return absences;
}

// A corrected file no longer has what its former version gave. Another file may have given it, for
// other days of the same month: so it is named, and stays.
void ImportPaie::nameDisparues(const QString& matricule, const std::vector<Evenement>& lus)
{
    const auto salaries = openFile<F_SAL>();
    if (!found(ChercheSalarie(salaries, matricule)))
        return;
    const QScopedValueRollback line(journal_.ligne, lus.back().ligne);
    const QScopedValueRollback key(journal_.cle, matricule.trimmed());
    for (const F_GHRSAL& absence : absencesImportees(salaries->SA_No_Salarie, lus)) {
        const bool there = std::ranges::any_of(lus, [&](const Evenement& lu) {
            return lu.evenement.NE_CodeNature == absence.NE_CodeNature &&
                   lu.evenement.EV_PeriodeDebut == absence.EV_PeriodeDebut &&
                   lu.evenement.EV_PeriodeFin == absence.EV_PeriodeFin;
        });
        if (!there)
            journal_.note(
                LigneImportation::Avertissement,
                texteErreur(EvenementDisparu)
                    .arg(FormateDate(absence.EV_PeriodeDebut), FormateDate(absence.EV_PeriodeFin)));
    }
}

// With the same dates, times and number. The calculation cuts an absence where a payslip ends: its
// parts are those of one day to the next, and add up.
bool ImportPaie::isSaved(const File<F_GHRSAL>& file, const F_GHRSAL& evenement)
{
    std::vector<F_GHRSAL> parts = evenementsDeLaPeriode(
        file, evenement.SA_No_Salarie, {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin});
    std::erase_if(parts, [&](const F_GHRSAL& each) {
        return each.NE_CodeNature != evenement.NE_CodeNature || isGenerated(each) ||
               each.IdGHrSal > dernierAvant(file);
    });
    const auto says = [&](const F_GHRSAL& first, const F_GHRSAL& last) {
        return first.EV_PeriodeDebut == evenement.EV_PeriodeDebut &&
               first.EV_HeureDebut == evenement.EV_HeureDebut &&
               first.EV_ApresMidi == evenement.EV_ApresMidi &&
               last.EV_PeriodeFin == evenement.EV_PeriodeFin &&
               last.EV_HeureFin == evenement.EV_HeureFin && last.EV_Matin == evenement.EV_Matin;
    };
    const Operand& nombre = evenement.CT_Nombre;
    if (std::ranges::any_of(parts, [&](auto& e) { return says(e, e) && memeNombre(e, evenement); }))
        return true;
    std::ranges::sort(parts, {}, [](const F_GHRSAL& e) { return e.EV_PeriodeDebut.get(); });
    const auto gap = std::ranges::adjacent_find(parts, [](const F_GHRSAL& a, const F_GHRSAL& b) {
        return addDays(a.EV_PeriodeFin, 1) != b.EV_PeriodeDebut;
    });
    double sum = 0;
    for (const F_GHRSAL& part : parts)
        sum += part.CT_Nombre.isCode() ? 0 : part.CT_Nombre.value();
    constexpr double negligible = 1e-6;
    return parts.size() > 1 && gap == parts.end() && says(parts.front(), parts.back()) &&
           !nombre.isCode() && std::abs(sum - nombre.value()) < negligible;
}

// A payslip counts an event from values that were valid when it was: one that came too late has
// only later ones.
bool ImportPaie::estDejaCompte(const F_GHRSAL& evenement)
{
    return std::ranges::any_of(valorisationsDe(donnees_, evenement), [&](const auto& ligne) {
        return ligne.VG_DateValidite <= evenement.EV_DateValidite;
    });
}

// On some of its days: a corrected file gives what a closed payslip may have counted already.
// One that was given back is none, nor is what costs him nothing, as a training.
bool ImportPaie::hasOtherAbsence(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const auto file = donnees_.file<F_GHRSAL>();
    const std::vector<F_GHRSAL> autres = evenementsDeLaPeriode(
        file, evenement.SA_No_Salarie, {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin});
    return std::ranges::any_of(autres, [&](const F_GHRSAL& autre) {
        return estUneAbsence(donnees_, autre) && !isCancelled(autre) &&
               valeurEvenement(autre) >= 0 && autre.IdGHrSal <= dernierAvant(file) &&
               !estRendu(contexte, autres, autre.NE_CodeNature, autre.EV_PeriodeDebut);
    });
}

bool ImportPaie::create(ContexteEvaluation& contexte, const Evenement& lu,
                        std::vector<F_GHRSAL>& saisis)
{
    F_GHRSAL evenement = lu.evenement;
    const F_GHR& nature = *donnees_.nature(evenement.NE_CodeNature);
    const bool heures = lu.pointage && nature.NE_Code == parametresTemps().NatureHTrav;
    evenement.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
    const auto stored = contexte.donnees->file<F_GHRSAL>();
    const std::optional<F_GHRSAL> connu = lu.pointage
                                              ? evenementStocke(stored, evenement, true, pointes_)
                                          : toujoursCreer_ ? std::nullopt
                                                           : evenementCree(stored, evenement);
    if (toujoursCreer_ && !lu.pointage) {
        evenement.EV_DateCreation = 0; // it gets a stamp of its own
        evenement.EV_HeureCreation = 0;
        evenement.EV_Utilisateur.clear();
    }
    if (connu) {
        if (connu->SA_No_Salarie != evenement.SA_No_Salarie ||
            connu->NE_CodeNature != evenement.NE_CodeNature ||
            isFrozen(*connu, &nature, *contexte.fiche)) {
            if (!lu.repris)
                journal_.refuse(texteErreur(EvenementDouble));
            return true;
        }
        if (heures)
            pointes_.insert(connu->IdGHrSal);
        evenement.NoEnreg = connu->NoEnreg;
        evenement.IdGHrSal = connu->IdGHrSal;
        evenement.EV_FlagsControl = connu->EV_FlagsControl;
        evenement.EV_Valeur = connu->EV_Valeur;
        if (lu.pointage)
            evenement.EV_FlagsControl.set(EtatEvenement::Importe);
        evenement.EV_DateCreation = connu->EV_DateCreation;
        evenement.EV_HeureCreation = connu->EV_HeureCreation;
        evenement.EV_Utilisateur = connu->EV_Utilisateur;
        saisis.insert(saisis.end(), {*connu, evenement});
        return editEvenementSaisi(contexte, *connu, evenement);
    }
    if (!lu.pointage)
        prendLesHeuresDeSesDates(contexte, evenement);
    const Operand& nombre = evenement.CT_Nombre;
    if (!lu.pointage && !nombre.isEntered() && !nombre.isCode() && nombre.value() == 0) {
        journal_.refuse(texteErreur(SansNombre));
        return true;
    }
    // Hours worked of several days are shared out among them.
    if (nature.NE_Code == parametresTemps().NatureHTrav && !lu.pointage)
        return createEvenementSaisi(contexte, evenement, true);
    roundHoraires(contexte, evenement, nature);
    if (lu.pointage) {
        evenement.EV_FlagsControl.set(EtatEvenement::DeLaGrille);
    } else if (!toujoursCreer_ && isSaved(stored, evenement)) {
        std::optional<F_GHRSAL> oublie = evenementStocke(stored, evenement, false);
        if (!oublie || isFrozen(evenement, &nature, *contexte.fiche) ||
            !isFrozen(*oublie, &nature, *contexte.fiche) || estDejaCompte(*oublie)) {
            repeteDesAbsences_ = true;
            journal_.refuse(texteErreur(EvenementEnregistre));
            return true;
        }
        // It came without the date that says which payslip counts it.
        oublie->EV_DateValidite = evenement.EV_DateValidite;
        oublie->EV_FlagsControl.set(EtatEvenement::Valorise, false);
        saisis.push_back(*oublie);
        if (lu.tardif)
            journal_.note(LigneImportation::Avertissement, programText(u"RAP972"));
        return reecritEvenement(contexte, *oublie);
    } else if (!toujoursCreer_ && valeurEvenement(evenement) >= 0 && // or it gives days back
               evenementStocke(stored, evenement, false)) {
        journal_.note(LigneImportation::Avertissement, texteErreur(EvenementRepete));
    }
    // What gives days back corrects an absence too, but can only be meant for the open payslip.
    const bool corrige =
        lu.tardif && valeurEvenement(evenement) >= 0 && hasOtherAbsence(contexte, evenement);
    if (corrige)
        evenement.EV_DateValidite = evenement.EV_PeriodeFin;
    if (departDejaPaye(*contexte.fiche) && !isFrozen(evenement, &nature, *contexte.fiche))
        journal_.note(LigneImportation::Avertissement, texteErreur(SansBulletinAVenir));
    else if (lu.tardif)
        journal_.note(LigneImportation::Avertissement,
                      corrige ? texteErreur(MoisClos) : programText(u"RAP972"));
    evenement.EV_FlagsControl.set(EtatEvenement::Importe);
    if (!createEvenement(contexte, evenement))
        return false;
    if (heures) { // the week adds up what they are worth
        pointes_.insert(evenement.IdGHrSal);
        evenement.EV_FlagsControl.set(EtatEvenement::Valorise);
        valoriseA(contexte, nature, evenement,
                  valeurPour(contexte, evenement, evenement.CT_Nombre));
    }
    saisis.push_back(evenement);
    DonneesDePaie& donnees = *contexte.donnees;
    const auto evaluate = [&](const Operand& o) { return CALCCST_CalculUneConstante(contexte, o); };
    return GHR_CreeEvenementsSuivants(evaluate, donnees.file<F_GHR>(), donnees.file<F_GHRSAL>(),
                                      true, donnees.horodatage);
}

// --- The checks

void ImportPaie::declare()
{
    constexpr int kind = 1225;
    constexpr int reference = 1226;
    constexpr int operand = 1227;
    checkChamp(kind, [](const ChampLu& champ) {
        if (champ.valeur.integer() == choixCumul)
            champ.valeur.setNumber(typeCumul);
        const long long element = champ.valeur.integer();
        return element == typeCumul || (element >= 0 && element <= int(Element::RapportTC)) ||
               element == int(Element::BaseCotisation) || refuseChamp(TypeDElement);
    });
    checkChamp(reference, [this](const ChampLu& champ) {
        const int error = checkElement(champ.valeur.text().trimmed());
        return error == 0 || refuseChamp(error);
    });
    checkChamp(operand, [](const ChampLu& champ) {
        return constanteExiste(*champ.valeur.operand()) || refuseChamp(Constante);
    });

    constexpr int nature = 166;
    constexpr int date = 169;
    constexpr int reason = 172;
    // As on the screens, 100 is 0100: a spreadsheet drops the zeros that a code starts with.
    checkChamp(nature, [this](const ChampLu& champ) {
        champ.valeur.setText(codeDeNature()(champ.valeur.text().trimmed()));
        const F_GHR* known = donnees_.nature(champ.valeur.text());
        if (!known)
            return refuseChamp(NatureEvenement);
        giveNatureTo(evenement_, *known);
        return true;
    });
    checkChamp(date, [this](const ChampLu& champ) {
        const bool ordered = evenement_.EV_PeriodeFin == 0 ||
                             !isBefore(evenement_.EV_PeriodeFin, evenement_.EV_PeriodeDebut);
        const F_GHR* known = donnees_.nature(evenement_.NE_CodeNature);
        const bool open = champ.valeur != ValueRef(evenement_.EV_DateValidite) ||
                          evenement_.EV_DateValidite >= premierJourOuvert(known, *fiche_);
        return (ordered && open) || refuseChamp(DateEvenement);
    });
    constexpr int assignment = 170;
    checkChamp(assignment, [this](const ChampLu& champ) {
        const Recherche table{&F_GHRTAB::table(),
                              "GT_Code",
                              1,
                              {{"GT_TypeAffectation", champ.rang}},
                              codeDeTemps(champ.rang)};
        return findRecord(owner_, table, champ.valeur) || refuseChamp(Affectation);
    });
    checkChamp(reason, [this](const ChampLu& champ) {
        const F_GHR* own = donnees_.nature(evenement_.NE_CodeNature);
        if (!own || own->NE_SaisieMotifArret != MotifSaisi) {
            champ.reprend();
            return true;
        }
        const QString code = codeDeTableComplet(TypeTable::MotifAbsence, champ.valeur.text());
        return TABLE_ChercheCode(openFile<F_TAB>(), TypeTable::MotifAbsence, code)
                   ? champ.valeur.setText(code)
                   : refuseChamp(MotifAbsence);
    });
}

// Payslip entry shows that constant beside the variable of the month, as its value.
const F_CST* ImportPaie::variableQuiPropose(const F_CST& constante)
{
    for (int numero = 1; numero < premierAutreCumul; ++numero) {
        const F_CST* cumul = donnees_.constanteDuCumul(numero);
        if (cumul && isVariableDuMois(*cumul) && cumul->CT_Constante1.isCode() &&
            cumul->CT_Constante1.code() == constante.CT_Code)
            return cumul;
    }
    return nullptr;
}

int ImportPaie::checkElement(const QString& texte)
{
    if (typeElement_ == sansElement)
        return TypeDElement;
    bool number = false;
    valeur_.numero = texte.toInt(&number);
    if (typeElement_ == typeCumul) {
        if (number)
            return valeur_.numero >= premierAutreCumul || donnees_.constanteDuCumul(valeur_.numero)
                       ? 0
                       : int(ElementInconnu);
        const F_CST* constante = donnees_.BSEL_D_LitConstante(texte);
        if (constante && constante->CT_TypeCst != ConstanteCumul)
            constante = variableQuiPropose(*constante);
        else if (!constante)
            return ElementInconnu;
        if (!constante)
            return NonImportable;
        valeur_.numero = constante->CT_Operande1;
        return 0;
    }
    const F_RUB* rubrique = number ? donnees_.rubrique(valeur_.numero) : nullptr;
    return rubrique ? refusElement(*rubrique, typeElement_) : int(ElementInconnu);
}

} // namespace ravo

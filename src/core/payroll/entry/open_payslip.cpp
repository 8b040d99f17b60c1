#include "core/payroll/entry/open_payslip.h"

#include "core/database/company/bases.h"
#include "core/database/record_edit.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/calculation/apprentice_month.h"
#include "core/payroll/calculation/item_labels.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/typed_overtime.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

EnteteBulletin enteteDe(const F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    return {paie.DebutPeriodePaie,
            paie.FinPeriodePaie,
            paie.DateDePaie,
            fiche.FP_TypeDuBulletin,
            {fiche.FP_Commentaire[0].Texte, fiche.FP_Commentaire[1].Texte, fiche.FP_Commentaire03}};
}

void apply(const EnteteBulletin& entete, F_RENSSAL& fiche)
{
    fiche.FP_Salaire_.DebutPeriodePaie = entete.debut;
    fiche.FP_Salaire_.FinPeriodePaie = entete.fin;
    fiche.FP_Salaire_.DateDePaie = entete.dateDePaie;
    fiche.FP_TypeDuBulletin = entete.type;
    fiche.FP_Commentaire[0].Texte = entete.commentaires[0];
    fiche.FP_Commentaire[1].Texte = entete.commentaires[1];
    fiche.FP_Commentaire03 = entete.commentaires[2];
}

// His last day is proposed as long as he is there, but for a weekend.
void proposeSonJourDePaie(F_RENSSAL& fiche)
{
    const DatesDePaie propre = datesDePaie(fiche);
    if (fiche.FP_Salaire_.EtaPaie == EtatPaie::ACalculer && propre.dateDePaie == propre.fin &&
        partDansLeMois(fiche, propre) &&
        (propre.fin < DonneDateDuJour() || bankDay(propre.fin) != propre.fin))
        fiche.FP_Salaire_.DateDePaie = sonJourDePaie(fiche, propre, jourDePaie(), false);
}

template <typename Line>
bool activate(Class_BulletinSalarie& bulletin, int rubrique, auto Line::*body)
{
    Line* ligne = BSal_x_Free_rub_sal<Line>(bulletin, rubrique);
    if (!ligne)
        return false;
    (ligne->*body).Sal_Active = 1;
    return BSal_x_ecr_rub_sal(bulletin, *ligne);
}

template <typename Line>
void deactivate(Class_BulletinSalarie& bulletin, int rubrique, auto Line::*body)
{
    if (Line* ligne = BSal_x_Lire_rub_sal<Line>(bulletin, rubrique)) {
        (ligne->*body).Sal_Active = 0;
        BSal_x_ecr_rub_sal(bulletin, *ligne);
    }
}

// Those of the model, or for an employee who has none, those that a model starts with.
QStringList groupesDuModele(DonneesDePaie& plan, int modele)
{
    QStringList groupes;
    const auto liens = plan.file<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(*liens, modele, "");
    for (const F_GROUPEBMOD& lien : recordsOf(liens, 1, &F_GROUPEBMOD::BM_BulletinModele))
        groupes << lien.GRP_Code;
    if (groupes.isEmpty())
        groupes = QStringList(GroupesDUnNouveauModele.begin(), GroupesDUnNouveauModele.end());
    return groupes;
}

// The standard plan works out the salary that is kept during a stoppage. That item stays on the
// payslips that follow, whose stoppages may be unpaid: so its amount is proposed for one payslip,
// to whoever adds the item or types the benefits that come with it. Two sums of the plan tell which
// items these are.
const QString maintienPropose = "MAINTIEN";
const QString maintienDeSalaire = "ABS_MAINTI";
const QString indemnitesBrutes = "IJ_BRUTES";

bool isIn(DonneesDePaie& plan, const QString& somme, const F_RUB& rubrique)
{
    return std::ranges::any_of(plan.rubriquesSommees(somme), [&](const F_CST_RUBRIQUE& each) {
        return each.CRB_CodeRubrique == rubrique.RU_Rubrique;
    });
}

// Whether that changed anything.
bool proposeMaintien(DonneesDePaie& plan, Class_BulletinSalarie& lignes, bool voulu)
{
    const std::vector<const F_RUB*>& rubriques = plan.rubriquesActives();
    const auto known = std::ranges::find_if(rubriques, [&](const F_RUB* each) {
        return isIn(plan, maintienDeSalaire, *each) && LigneBulletin(lignes, *each).estActive();
    });
    if (known == rubriques.end() || !plan.BSEL_D_LitConstante(maintienPropose))
        return false;
    const Element montant = Element::MontantSalarial;
    const LigneBulletin ligne(lignes, **known);
    Operand& typed = ligne.operande(montant);
    if (!elementSaisissable(**known, ligne, montant) ||
        (voulu ? typed.isEntered() : !estPropose(typed)))
        return false;
    typed = voulu ? Operand::ofCode(maintienPropose, Operand::Entered) : Operand();
    if (!voulu)
        ligne.valeur(montant) = 0;
    return ligne.store();
}

bool bringsMaintien(DonneesDePaie& plan, const F_RUB& rubrique, Element element)
{
    return element == Element::MontantSalarial && isIn(plan, indemnitesBrutes, rubrique);
}

void say(QStringView key, const F_SAL& salarie)
{
    MAIN_AfficheBoite(Boite::Information,
                      programText(key).arg(salarie.SA_Matricule.text().trimmed()));
}

} // namespace

bool estPropose(const Operand& saisi)
{
    return saisi.isEntered() && saisi.isCode() && saisi.code() == maintienPropose;
}

bool elementSaisissable(const F_RUB& rubrique, const LigneBulletin& ligne, Element element)
{
    const bool employerRate = element == Element::TauxPatronal;
    return ligne && element != Element::Assiette && ligne.has(element) &&
           formulaUses(rubrique.RU_Formule, employerRate ? Element::TauxSalarial : element);
}

bool activateRubrique(Class_BulletinSalarie& lignes, const F_RUB& rubrique)
{
    return rubrique.RU_type == RubriqueCotisation
               ? activate(lignes, rubrique.RU_Rubrique, &F_COTSAL::CB_Rub_)
               : activate(lignes, rubrique.RU_Rubrique, &F_BNSSAL::RB_Rub_);
}

void desactiveRubrique(Class_BulletinSalarie& lignes, const F_RUB& rubrique)
{
    if (rubrique.RU_type == RubriqueCotisation)
        deactivate(lignes, rubrique.RU_Rubrique, &F_COTSAL::CB_Rub_);
    else
        deactivate(lignes, rubrique.RU_Rubrique, &F_BNSSAL::RB_Rub_);
}

// So has another payslip of the month been paid what comes each month, and takes what is typed.
Operand saisiePour(const F_RENSSAL& fiche, DayNumber debut, Operand saisie)
{
    if (followsContract(fiche, debut) || suitUnBulletinDuMois(fiche, debut))
        saisie.flags |= IndicateurElement::ApresContrat;
    return saisie;
}

void proposeMaintienAvec(DonneesDePaie& plan, Class_BulletinSalarie& lignes, const F_RUB& rubrique,
                         Element element, const Operand& donne)
{
    if (bringsMaintien(plan, rubrique, element) && (donne.isCode() || donne.value() != 0))
        proposeMaintien(plan, lignes, true);
}

BulletinEnSaisie::BulletinEnSaisie() = default;
BulletinEnSaisie::~BulletinEnSaisie() = default;

bool BulletinEnSaisie::load(RecordNumber salarie)
{
    maintienSuitIndemnites_ &= salarie == position_;
    position_ = salarie;
    const bool exists = salarie != 0 && found(readRecord(salarie_, salarie));
    if (!exists)
        *salarie_ = {};
    const bool read = LIRE_SAL(files(), salarie_->SA_No_Salarie, LireSal::Tout);
    plan_ = std::make_unique<DonneesDePaie>();
    bringToPayMonth(*fiche_);
    proposeSonJourDePaie(*fiche_);
    lue_ = *fiche_;
    entete = enteteLu_ = enteteDe(lue_);
    changes_ = 0;
    ++readings_;

    commentaires_.clear();
    commentairesModifies_.clear();
    ContexteEvaluation contexte(*this);
    for (const auto& [rubrique, saisi] : libellesSaisis(contexte))
        commentaires_[rubrique] = {{saisi.HM_Commentaire1, saisi.HM_Commentaire2}, saisi.HM_Report};

    absences.TABABS_ChargeAbsences();
    absencesPrevues.TABABS_ChargeAbsences();
    listeRubriques();
    listeVariables();
    return exists && read;
}

bool BulletinEnSaisie::isModified() const
{
    return changes_ > 0 || entete != enteteLu_ || absences.modifiee() || absencesPrevues.modifiee();
}

bool BulletinEnSaisie::isUpToDate() const
{
    return isCalculated(*salarie_) && !isModified();
}

BulletinEnSaisie::Version BulletinEnSaisie::version() const
{
    return {readings_, changes_, absences.changes(), absencesPrevues.changes(), entete};
}

void BulletinEnSaisie::copyInto(FileOwner& autre)
{
    *autre.files().add<F_SAL>() = *salarie_;
    F_RENSSAL& fiche = *autre.files().add<F_RENSSAL>() = *fiche_;
    apply(entete, fiche);
    Get_PBulletinSalarie(autre).restore(Get_PBulletinSalarie(*this).save());
    Get_PCumulSalarie(autre).restore(Get_PCumulSalarie(*this).save());
}

// --- Lines

void BulletinEnSaisie::listeRubriques()
{
    rubriques_.clear();
    for (const F_RUB* rubrique : plan_->rubriquesActives()) {
        if (ligne(*rubrique).estActive())
            rubriques_.push_back(*rubrique);
    }
}

LigneBulletin BulletinEnSaisie::ligne(const F_RUB& rubrique)
{
    return LigneBulletin(Get_PBulletinSalarie(*this), rubrique);
}

bool BulletinEnSaisie::addRubrique(const F_RUB& rubrique)
{
    if (ligne(rubrique).estActive())
        return true;
    // Taken off and added again, it is the model's as before.
    Class_BulletinSalarie& lignes = Get_PBulletinSalarie(*this);
    const DonneesDePaie::Modele* modele = plan_->modele(salarie_->SA_Bulletin);
    const bool duModele =
        modele && rubriquesDuModele(modele->lignes).contains(rubrique.RU_Rubrique);
    const bool added = duModele ? BMOD_AppliqueModeleAuBulletin(
                                      lignes, modele->lignes, {.ajoutees = {rubrique.RU_Rubrique}})
                                : activateRubrique(lignes, rubrique);
    changes_ += added;
    plan_ = std::make_unique<DonneesDePaie>(); // the item may have just been created
    listeRubriques();
    if (added && (isIn(*plan_, maintienDeSalaire, rubrique) ||
                  rubrique.RU_Rubrique == Rubrique::IndemnitesBrutesEnPartie))
        changes_ += proposeMaintien(*plan_, lignes, true);
    return added;
}

void BulletinEnSaisie::removeRubrique(const F_RUB& rubrique)
{
    if (!ligne(rubrique).estActive())
        return;
    const bool indemnites = isIn(*plan_, indemnitesBrutes, rubrique);
    desactiveRubrique(Get_PBulletinSalarie(*this), rubrique);
    commente(rubrique.RU_Rubrique, {});
    ++changes_;
    listeRubriques();
    if (indemnites)
        maintienSuit(false);
}

VariableDuNombre BulletinEnSaisie::variable(const F_RUB& rubrique, Element element)
{
    return variableDuNombre(*plan_, Get_PBulletinSalarie(*this), fiche_->FP_Salaire_.BulletinModele,
                            rubrique, element);
}

Operand BulletinEnSaisie::saisi(const F_RUB& rubrique, Element element)
{
    return elementSaisi(*plan_, Get_PBulletinSalarie(*this), Get_PCumulSalarie(*this),
                        fiche_->FP_Salaire_.BulletinModele, rubrique, element);
}

void BulletinEnSaisie::enter(const F_RUB& rubrique, Element element, const Operand& operande,
                             std::optional<double> evenements)
{
    const LigneBulletin own = ligne(rubrique);
    if (!elementSaisissable(rubrique, own, element))
        return;
    Operand& stored = own.operande(element);
    const VariableDuNombre source = variable(rubrique, element);
    if (source.fermee && operande.isEntered())
        return;
    if (source.constante && !source.fermee) {
        if (!operande.isEntered() && !stored.isEntered()) {
            giveBackCumul(*source.constante);
            return;
        }
        if (operande.isEntered()) {
            if (!saisitNombre(Get_PCumulSalarie(*this), *source.constante, operande, evenements))
                return;
            ++changes_;
            // What the line itself held would be paid in its place.
            return stored.isEntered() ? enter(rubrique, element, {}) : void();
        }
    }
    const Operand typed =
        operande.isEntered() ? saisiePour(*fiche_, entete.debut, operande) : Operand();
    if (stored == typed || (!stored.isEntered() && !typed.isEntered()))
        return;
    stored = typed;
    if (!operande.isEntered())
        own.valeur(element) = 0; // or what was entered would still show
    own.store();
    ++changes_;
    if (bringsMaintien(*plan_, rubrique, element))
        maintienSuit(operande.isCode() || operande.value() != 0);
}

// Benefits that are taken back take back the salary that they brought, and no other: it is due also
// for a stoppage without them.
void BulletinEnSaisie::maintienSuit(bool indemnites)
{
    if (!indemnites && !std::exchange(maintienSuitIndemnites_, false))
        return;
    const bool changed = proposeMaintien(*plan_, Get_PBulletinSalarie(*this), indemnites);
    maintienSuitIndemnites_ |= indemnites && changed;
    changes_ += changed;
}

Operand BulletinEnSaisie::operandeParDefaut(const F_RUB& rubrique, Element element)
{
    const DonneesDePaie::Modele* modele = plan_->modele(fiche_->FP_Salaire_.BulletinModele);
    const Operand* ofModel = modele ? operandeDeModele(modele->lignes, rubrique, element) : nullptr;
    return ofModel && ofModel->isEntered() ? *ofModel : operandeDeRubrique(rubrique, element);
}

CommentaireRubrique BulletinEnSaisie::commentaire(int rubrique) const
{
    const auto known = commentaires_.find(rubrique);
    return known != commentaires_.end() ? known->second : CommentaireRubrique();
}

void BulletinEnSaisie::commente(int rubrique, const CommentaireRubrique& texte)
{
    if (texte == commentaire(rubrique))
        return;
    commentaires_[rubrique] = texte;
    commentairesModifies_.insert(rubrique);
    ++changes_;
}

// --- Cumuls

void BulletinEnSaisie::listeVariables()
{
    variables_.clear();
    std::set<int> listed;
    const auto groupe = plan_->file<F_GROUPE>();
    for (const QString& code : groupesDuModele(*plan_, fiche_->FP_Salaire_.BulletinModele)) {
        PrepareCleGroupe(*groupe, code);
        if (!found(SCHERCHER(groupe, 1)))
            continue;
        for (const auto& [numero, constante] : plan_->constantesDesCumuls()) {
            if (BSEL_D_CumulDansEnsemble(groupe->GRP_EnsConstantes.Ensembles, numero) &&
                listed.insert(numero).second)
                variables_.push_back({groupe->GRP_Intitule, constante});
        }
    }
}

F_CUMSAL BulletinEnSaisie::cumul(int numero)
{
    const F_CUMSAL* own = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(*this), numero);
    return own ? *own : F_CUMSAL();
}

bool BulletinEnSaisie::enterOneCumul(int numero, Operand operande)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(*this);
    F_CUMSAL* own = CSAL_X_Free_Cum_sal(cumuls, numero);
    if (!own)
        return false;
    constexpr int ofTheFormerOne = IndicateurElement::Repris | NombreEntier;
    operande.flags = Byte((own->VB_.ElementCum.flags & ~ofTheFormerOne) | Operand::Entered);
    own->VB_.ElementCum = operande;
    ++changes_;
    return CSAL_X_Ecr_Cum_Sal(cumuls, *own);
}

bool BulletinEnSaisie::giveBackCumul(const F_CST& constante)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(*this);
    F_CUMSAL* own = CSAL_X_Lire_Cum_sal(cumuls, constante.CT_Operande1);
    const Operand defaut = defautDuCumul(*plan_, constante, fiche_->FP_Salaire_.BulletinModele);
    if (!own || own->VB_.ElementCum == defaut)
        return true;
    own->VB_.ElementCum = defaut;
    ++changes_;
    return CSAL_X_Ecr_Cum_Sal(cumuls, *own);
}

// --- Storing

DemandeCalcul BulletinEnSaisie::askCalcul() const
{
    return {.dates = {entete.dateDePaie, entete.debut, entete.fin}, .typeBulletin = entete.type};
}

// Another window of this workstation may have changed the two records since they were read.
bool BulletinEnSaisie::rereadSalarie()
{
    return found(readRecord(salarie_, position_)) &&
           LIRE_SAL(files(), salarie_->SA_No_Salarie, LireSal::Fiche);
}

bool BulletinEnSaisie::writeCommentaire(int rubrique)
{
    const CommentaireRubrique texte = commentaire(rubrique);
    F_HCOM saisi;
    saisi.HM_Commentaire1 = texte.lignes[0];
    saisi.HM_Commentaire2 = texte.lignes[1];
    saisi.HM_Report = texte.report;
    return replaceLibelles(plan_->file<F_HCOM>(), *salarie_, rubrique, saisi);
}

bool BulletinEnSaisie::writeAbsences(TTabABS& table)
{
    if (table.TABABS_EnregistreAbsences())
        return true;
    const QString nature = natureSupprimee();
    const QString raison =
        nature.isEmpty() ? table.refus().join('\n') : programText(u"BSNATU").arg(nature);
    if (!raison.isEmpty())
        reportRefusal(raison);
    return false;
}

bool BulletinEnSaisie::write()
{
    if (!rereadSalarie())
        return false;
    if (entete != enteteLu_) {
        bringToPayMonth(*fiche_);
        F_RENSSAL saisie = lue_;
        apply(entete, saisie);
        *fiche_ = withChanges<F_RENSSAL>(*fiche_, lue_, saisie);
    }
    // A change of his model may have deleted a line that was typed on: it is then created again.
    Class_BulletinSalarie& lignes = Get_PBulletinSalarie(*this);
    lignes.restore(lignes.save());
    setBackToCalculate(*fiche_);
    const auto comment = [this](int rubrique) { return writeCommentaire(rubrique); };
    return std::ranges::all_of(commentairesModifies_, comment) && writeAbsences(absences) &&
           writeAbsences(absencesPrevues) && saveSalarie(files());
}

void BulletinEnSaisie::apresEcriture()
{
    if (absences.lignesDisparues() + absencesPrevues.lignesDisparues() > 0)
        say(u"BSDISP", *salarie_);
    if (!absences.valorise(*this) || !absencesPrevues.valorise(*this))
        say(u"BSVALO", *salarie_);

    // The plan may have lost an item while a value was typed on its line.
    const std::vector<F_RUB> before = rubriques_;
    recharge();
    std::set<int> known;
    for (const F_RUB* rubrique : plan_->rubriquesActives())
        known.insert(rubrique->RU_Rubrique);
    for (const F_RUB& rubrique : before) {
        if (!known.contains(rubrique.RU_Rubrique))
            MAIN_AfficheBoite(Boite::Information,
                              programText(u"BSRUBS").arg(rubrique.RU_Intitule.text()));
    }
}

// That of an absence which cannot be written any more.
QString BulletinEnSaisie::natureSupprimee() const
{
    const auto natures = openFile<F_GHR>(); // the tables' own still hold it
    for (const TTabABS* table : {&absences, &absencesPrevues}) {
        for (int row = 0; row < table->count(); ++row) {
            const ShortString<4> code = table->ligne(row).NE_CodeNature;
            if (!code.isBlank() && !readNature(natures, code))
                return code;
        }
    }
    return {};
}

bool BulletinEnSaisie::save()
{
    if (!isModified())
        return true;
    Transaction transaction;
    if (!write() || !transaction.commit()) {
        transaction.rollback();
        rereadSalarie();
        say(u"BSECR", *salarie_);
        return false;
    }
    apresEcriture();
    return true;
}

bool BulletinEnSaisie::calculateAndStore()
{
    // Before the transaction, since a constant may ask the user a question.
    const ResultatCalcul resultat = SUPERCAL_CalculeBulletinSalarie(*this, askCalcul());

    Transaction transaction;
    const bool stored = !resultat.ecritureRefusee &&
                        CALCUL_ClotureEvenementsPeriode(*this, entete.fin) &&
                        saveSalarie(files()) && transaction.commit();
    if (!stored) {
        transaction.rollback();
        say(u"BSECR", *salarie_);
    }
    return stored;
}

bool BulletinEnSaisie::compute(bool indemnitesAVenir)
{
    const DayNumber jour = entete.dateDePaie; // may be typed
    if (!save() || !recharge() || !BCAL_G_FiltreSalarie(*salarie_, false, true))
        return false;
    fiche_->FP_Salaire_.DateDePaie = entete.dateDePaie = enteteLu_.dateDePaie = jour;
    const Cotisations avant = cotisationsDe(Get_PBulletinSalarie(*this));
    const QStringList heuresSup = compteLesHeuresSupTapees(*this, entete.fin);
    bool stored = calculateAndStore();
    std::vector<F_SAL> autresTaxes;
    if (stored)
        autresTaxes = accordeTaxeDApprentissage(*this);
    if (std::erase_if(autresTaxes, [this](const F_SAL& sien) {
            return sien.SA_No_Salarie == salarie_->SA_No_Salarie;
        }) != 0)
        stored = recharge() && calculateAndStore();
    QStringList remarques;
    if (stored) {
        remarques = heuresSup +
                    remarquesDuBulletin(*this, {entete.debut, entete.fin}, true, indemnitesAVenir);
        if (cotisationsDe(Get_PBulletinSalarie(*this)) != avant)
            remarques << declarationsDepassees({entete.fin});
        remarques << remarqueSurLaTaxe(autresTaxes);
        remarques.removeAll({});
    }
    const bool reread = recharge();
    showAnomalies(remarques, entete.dateDePaie);
    return reread && stored;
}

} // namespace ravo

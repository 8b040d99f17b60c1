#include "features/training/session_print.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/payroll/training/session_costs.h"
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
#include "features/training/session_texts.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_range.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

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

} // namespace

bool EditionDesSessions::composeLignes()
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
        return refuseFormation(MessageStandard::RienAImprimer);
    lignes_.push_back(total);
    if (horsNiveau_ != 0)
        choix_ += " - " + programText(u"HORNIV").arg(horsNiveau_);
    if (payeCachee)
        choix_ += " - " + programText(u"FORNIV");
    return true;
}

// A letter for each participant, with the choices of each criterion to tick.
bool EditionDesSessions::prepareEvaluations()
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
            lettre.intitule = LibelleCodeTable(civilitesAbregees, salaries->SA_Civilite + 1) + ' ' +
                              salaries->SA_Prenom.text().trimmed() + ' ' +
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
    return !lignes_.empty() || refuseFormation(MessageStandard::RienAImprimer);
}

// What the top of each page says: the steps that were chosen, unless each session has its own.
void EditionDesSessions::decritLeChoix()
{
    const bool etape = export_ || (avecEtape_ && chooseItsForm());
    const bool cadre = export_ || (avecCadre_ && chooseItsForm());
    titreEtape_ = etape ? programText(u"SESETA") : QString();
    titreCadre_ = cadre ? programText(u"SESCAD") : QString();
    titreComplement_ = joints(titreEtape_, titreCadre_);
    const auto jour = [](DayNumber jour) { return jour == 0 ? QString("…") : FormateDate(jour); };
    choix_ =
        parDates() ? programText(u"SESDAT").arg(jour(du_), jour(au_)) : QString::number(exercice_);
    if (etape)
        return;
    QStringList etapes;
    for (std::size_t i = 0; i < etapes_.size(); ++i) {
        if (choisies_[i])
            etapes << libelles_[i];
    }
    choix_ += " - " + programText(u"SESETP").arg(etapes.join(", "));
}

QString EditionDesSessions::joints(const QString& etape, const QString& cadre)
{
    return etape + (etape.isEmpty() || cadre.isEmpty() ? "" : ", ") + cadre;
}

LignesDeCout EditionDesSessions::coutsDe(const SessionDeFormation& session) const
{
    LignesDeCout couts = selection_.couts(session.fiche);
    if (paieLUnDe(caches_, session.fiche))
        couts = sansPaye(couts);
    totalLignes(couts, {.effectif = session.effectif()});
    return couts;
}

EditionDesSessions::Ligne EditionDesSessions::read(const F_FORMATION& f) const
{
    const SessionDeFormation session = readSession(f);
    Ligne ligne{
        .session = f,
        .stage = libelleDeFormation(NatureCode::Stage, f.ST_Stage),
        .organisme = libelleDeFormation(NatureCode::OrganismeFormation, f.OF_Organisme),
        .formateur = f.FO_StageInterne ? libelleDeFormation(NatureCode::Salarie, f.SA_Matricule)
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
        .avis = avisDeFormation(f.FO_ImpressionGenerale, f.FO_Commentaire[0], f.FO_Commentaire[1]),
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

EditionDesSessions::Ligne& EditionDesSessions::add(const Ligne& session, int bloc,
                                                   const QString& genre)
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

void EditionDesSessions::ajouteDetails(const Ligne& session)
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
EditionDesSessions::Ligne* EditionDesSessions::renseigne(const Ligne& session, const QString& genre,
                                                         int nature, const QString& texte)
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

void EditionDesSessions::addCouts(const Ligne& session, const SessionDeFormation& complete)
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

void EditionDesSessions::addParticipant(const Ligne& session, const F_PARTICIPANT& inscrit)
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
          {AJustification, inscrit.PA_Justificatif1.text() + ' ' + inscrit.PA_Justificatif2.text()},
          {AService, serviceDe(inscrit)},
          {ATuteur, libelleDeFormation(NatureCode::Salarie, inscrit.PA_Tuteur)},
          {AInscription,
           inscrit.PA_DateInscription == 0 ? QString() : FormateDate(inscrit.PA_DateInscription)},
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
        horaires(detail("PV", programText(u"SESCON").arg(int(annee.PTC_Annee)), annee.PTC_NbHeures,
                        annee.PTC_NbJours),
                 annee.PTC_NbHeuresAbsenceSociete, annee.PTC_NbHeuresHorsTravail,
                 annee.PTC_NbJoursHorsTravail,
                 financementDeFormation(annee.PTC_TypeFinancement, annee.PTC_OrganismeFinancement));
    for (const auto& [date, absences] : participation.dates)
        horaires(detail("PD",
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

QString EditionDesSessions::datesDe(const F_ABSENCE_PARTIC& absence)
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
void EditionDesSessions::finance(Ligne& ligne, const QString& financement) const
{
    ligne.financement = financement;
    if (!export_ && !financement.isEmpty())
        ligne.bloc = DetailFinance;
}

// The page has no column for what is out of the ordinary: the line says it.
void EditionDesSessions::horaires(Ligne& ligne, double auTravail, double heuresDehors,
                                  double joursDehors, const QString& financement) const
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

} // namespace ravo

#include "features/reports/hr/skills/interview_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/skills/interviews.h"
#include "core/runtime/dates.h"
#include "core/session/start_up.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

bool dansLaPeriode(const Periode& periode, const F_ENTREVAL& entretien)
{
    return !isBefore(entretien.ECC_DateEntretien, periode.debut) &&
           !isBefore(periode.fin, entretien.ECC_DateEntretien);
}

} // namespace

// --- Without an interview

bool TObjetSansEntretien::ValideEvenement(const F_SAL& candidat, bool)
{
    if (candidat.SA_Etat_Paie == EtatPaie::HorsPaie || candidat.SA_Etat_Paie == EtatPaie::Parti)
        return false;
    return std::ranges::none_of(entretiensDe(candidat.SA_Matricule), [this](const F_ENTREVAL& e) {
        return dansLaPeriode(periode(), e) && (!professionnels_ || e.ECC_EntretienProfessionnel);
    });
}

void TObjetSansEntretien::EnregistreGestionnaires()
{
    bind("professionnels", professionnels_);
    onValidate(professionnels_, [this](FieldCall&) {
        selectionModifiee();
        return Answer::YesRedisplay;
    });
    bind("matricule", personne_.matricule);
    bind("nom", personne_.nom);
    bind("emploi", emploi_);
    bind("anciennete", anciennete_);
    bindRecord(dernier_, "dernier");
    bind("responsable", responsable_);
}

// Who held the last one, else the holder of the post above.
QString TObjetSansEntretien::responsableDe(const Personne& personne, const F_ENTREVAL& dernier)
{
    if (!dernier.ECC_MatriculeManager.isBlank())
        return nomVisible(dernier.ECC_MatriculeManager);
    const auto poste = readPoste(GenrePoste::Poste, personne.poste);
    const std::vector<F_RENSSAL> titulaires =
        poste ? titulairesDuPoste(poste->PCC_CodePere) : std::vector<F_RENSSAL>();
    return titulaires.empty() ? QString() : nomVisible(titulaires.front().SA_Matricule);
}

bool TObjetSansEntretien::composeRangs()
{
    if (!recueille())
        return false;
    for (const Personne& personne : personnes)
        addRang(Ligne, [&personne, this] {
            const std::vector<F_ENTREVAL> siens = entretiensDe(personne.matricule);
            personne_ = personne;
            emploi_ = emploiDe(personne);
            anciennete_ = duree(personne.anciennete);
            dernier_ = siens.empty() ? F_ENTREVAL() : siens.back();
            responsable_ = responsableDe(personne, dernier_);
        });
    return true;
}

// --- The interviews

// An interview is yearly. Those of a single employee are all proposed.
void TObjetEntretiens::CreeEnvironnement()
{
    TObjetEditionCarrieres::CreeEnvironnement();
    modePeriode = ModePeriode::Annee;
    CalculePeriodeParDefaut();
    seulSalarie = sousGenre;
    const auto salarie = openFile<F_SAL>();
    if (seulSalarie == 0 || !readAt(salarie, seulSalarie))
        return;
    const std::vector<F_ENTREVAL> siens = entretiensDe(salarie->SA_Matricule);
    if (siens.empty())
        return;
    modePeriode = ModePeriode::Dates;
    setPeriode({siens.front().ECC_DateEntretien, siens.back().ECC_DateEntretien});
}

void TObjetEntretiens::EnregistreGestionnaires()
{
    bind("parResponsable", parResponsable_);
    bind("detail", detail_);
    bind("export", export_);

    bind("groupe", groupe_);
    bindRecord(entretien_);
    bind("salarie", salarie_);
    bind("responsable", responsable_);
    bind("poste", poste_);
    bind("posteResponsable", posteResponsable_);
    bindRecord(demande_);
    bindComputed("competence", [this] {
        return libelleCode(NatureCode::Competence, demande_.TCC_CodeCompetence);
    });
    bindComputed("stage", [this] {
        const auto stages = openFile<F_STAGE>();
        PrepareCleStage(*stages, demande_.ST_Stage);
        return !demande_.ST_Stage.isBlank() && found(SCHERCHER(stages, 1))
                   ? stages->ST_Intitule.text()
                   : QString();
    });
    const auto codeGRH = [this](const char* nom, const ShortString<10>& code, int type) {
        bindComputed(nom,
                     [&code, type] { return libelleCode(NatureCode::CodeTableGRH, code, type); });
    };
    codeGRH("theme", demande_.TG_Theme, TypeTableGRH::Theme);
    codeGRH("domaine", demande_.TG_Domaine, TypeTableGRH::Domaine);
    codeGRH("objectif", demande_.TG_Objectif, TypeTableGRH::Objectif);
}

Lancement TObjetEntretiens::LanceImpression()
{
    masque = genre == GenreEdition::Entretiens ? (detail_ ? "EntEvaD" : "EntEva")
                                               : (detail_ ? "EntSuiS" : "EntSui");
    return TObjetEditionCarrieres::LanceImpression();
}

// That of whoever held it, on that day.
QString TObjetEntretiens::posteDuResponsable(const F_ENTREVAL& entretien)
{
    const ShortString<10>& responsable = entretien.ECC_MatriculeManager;
    const auto salaries = openFile<F_SAL>();
    if (nomVisible(responsable).isEmpty() || !found(ChercheSalarie(salaries, responsable)))
        return {};
    // A past post was his until the day of the change.
    const auto passes = openFile<F_HST_POSTE>();
    PrepareCleHistoriquePoste(*passes, responsable, addDays(entretien.ECC_DateEntretien, 1));
    const bool passe = hasRecord(SCHERCHER(passes, 1)) && passes->SA_Matricule == responsable;
    return titreDe(GenrePoste::Poste, passe ? passes->PCC_Poste : salaries->PCC_poste);
}

void TObjetEntretiens::addDemandes(const F_ENTREVAL& entretien)
{
    enum { Demande = 42, Commentaire, Formation };
    for (const F_COMPETENCESDEMANDEES& demande :
         competencesDemandeesA(entretien.ECC_CompteurNumero, true)) {
        addRang(Demande, [this, demande] { demande_ = demande; });
        if (!demande.ST_Stage.isBlank() || !demande.TG_Theme.isBlank() ||
            !demande.TG_Domaine.isBlank() || !demande.TG_Objectif.isBlank())
            addRang(Formation);
        if (!demande.CD_Commentaire.isBlank())
            addRang(Commentaire);
    }
}

bool TObjetEntretiens::composeRangs()
{
    if (!recueille())
        return false;
    QHash<QString, std::vector<F_ENTREVAL>> parPersonne;
    for (const F_ENTREVAL& entretien : records(openFile<F_ENTREVAL>(), 1)) {
        const QString personne =
            parResponsable_ ? entretien.ECC_MatriculeManager : entretien.SA_Matricule;
        // Whoever holds it, an interview is as confidential as the employee.
        if (!(entretien.ZR_ECC_InfosGenerales & entretienProvisoire) &&
            dansLaPeriode(periode(), entretien) && selectionnee(personne) &&
            (!parResponsable_ || !nomVisible(entretien.SA_Matricule).isEmpty()))
            parPersonne[personne.trimmed()].push_back(entretien);
    }

    enum { AvisDuResponsable = 3, AvisDuSalarie };
    const bool fiches = genre == GenreEdition::Entretiens;
    bool premier = true;
    for (const Personne& personne : personnes) {
        std::vector<F_ENTREVAL> siens = parPersonne.value(personne.matricule);
        std::ranges::stable_sort(siens, isBefore, &F_ENTREVAL::ECC_DateEntretien);
        for (const F_ENTREVAL& entretien : siens) {
            const auto montre = [this, entretien,
                                 groupe = personne.matricule + "  " + personne.nom] {
                groupe_ = groupe;
                entretien_ = entretien;
                salarie_ = nomVisible(entretien.SA_Matricule);
                responsable_ = nomVisible(entretien.ECC_MatriculeManager);
                poste_ = titreDe(GenrePoste::Poste, entretien.ECC_Poste);
                posteResponsable_ = posteDuResponsable(entretien);
            };
            // A detailed sheet has a page of its own.
            const bool nouvellePage = fiches && detail_ && !std::exchange(premier, false);
            if (!fiches && &entretien == &siens.front())
                addRang(Titre, montre);
            addRang(Ligne, montre, nouvellePage);
            if (fiches)
                addDemandes(entretien);
            if (!fiches && detail_ && !entretien.ECC_CommentaireManager.isBlank())
                addRang(AvisDuResponsable, montre);
            if (!fiches && detail_ && !entretien.ECC_CommentaireCollaborateur.isBlank())
                addRang(AvisDuSalarie, montre);
        }
    }
    return true;
}

const AtStartUp atStartUp([] {
    registerReport(
        402, {GenreEdition::EntretiensSuivi, 7007, 0, "EntSui", fabriqueDe<TObjetEntretiens>});
    registerReport(403,
                   {GenreEdition::Entretiens, 7008, 0, "EntEva", fabriqueDe<TObjetEntretiens>});
    registerReport(
        406, {GenreEdition::SansEntretien, 7006, 0, "SansEnt", fabriqueDe<TObjetSansEntretien>});
});

} // namespace ravo

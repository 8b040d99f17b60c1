#include "core/payroll/selection/processing_context.h"

#include "core/database/read_guard.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int messageConfirmerArret = 145;
constexpr int skillType = 0;

int postType(GenreEntite genre)
{
    return genre == GenreEntite::Postes ? 1 : 0;
}

bool walksWorkFile(const ContexteTraitement& contexte)
{
    return contexte.trie && contexte.genreEntite == contexte.genreTrie;
}

Status searchEntity(const ContexteTraitement& contexte, const QString& code)
{
    const RecordFile file = contexte.fichierEntites();
    if (contexte.genreEntite == GenreEntite::Salaries)
        PrepareCleSalarie(*file.as<F_SAL>(), code);
    else if (contexte.genreEntite == GenreEntite::Competences)
        PrepareCleTableCompetences(*file.as<F_TABGCC>(), skillType, code);
    else
        PrepareClePoste(*file.as<F_POSTE>(), postType(contexte.genreEntite), code);
    return SCHERCHER(file, 1);
}

// From the record of the work file that was just read, to the first whose entity still exists.
bool reachEntity(ContexteTraitement& contexte, Status status)
{
    for (; hasRecord(status); status = SAVANCER(contexte.tri.fichier(), IndexSelection::Tri)) {
        if (LitEntiteTriee(contexte))
            return true;
        if (contexte.fichierEntites().status() == Status::Failed)
            break;
    }
    return false;
}

// A walk that a failed read cuts short ends as one that the user has stopped.
class WalkGuard {
public:
    explicit WalkGuard(ContexteTraitement& contexte) : contexte_(contexte) {}
    ~WalkGuard() { contexte_.interrompu |= reads_.failed(); }

private:
    ContexteTraitement& contexte_;
    const ReadGuard reads_;
};

bool userStops(ContexteTraitement& contexte)
{
    contexte.interrompu =
        contexte.arretDemande && contexte.arretDemande() &&
        MAIN_AfficheMessage(Boite::Question, messageConfirmerArret) == Reponse::Oui;
    return contexte.interrompu;
}

constexpr int firstSortKind = 199;

// One criterion for each sort field, so that reports break and total on them.
void takeSortFieldsAsCriteria(F_SEL& criteres, const SelectionGA& selection)
{
    criteres.SE_Ventil = {};
    criteres.SE_NbCriteres = 0;
    for (const TriGA& tri : selection.tris()) {
        Critere& critere = criteres.SE_Ventil[criteres.SE_NbCriteres];
        critere.No = firstSortKind - criteres.SE_NbCriteres++;
        critere.BorneSup = "ZZZZZZZZZZ";
        critere.Rupture = critere.Total = tri.rupture;
    }
}

} // namespace

ContexteTraitement::ContexteTraitement(FileOwner& owner) : fichiers(owner), tri(owner)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    moisDePaie = pai.DonneMoisDePaie();
    dateDePaie = std::clamp(DonneDateDuJour(), moisDePaie.debut, moisDePaie.fin);

    ownerFile<F_SAL>(owner);
    ownerFile<F_RENSSAL>(owner);
    attachQueryManager(owner);
    if (criteres().SE_NbCriteres == 0)
        TRIS_RazCriteres(criteres());
    criteresConserves = criteres();
}

F_SEL& ContexteTraitement::criteres() const
{
    return *ownerFile<F_SEL>(fichiers);
}

RecordFile ContexteTraitement::fichierEntites() const
{
    if (genreEntite == GenreEntite::Salaries)
        return ownerFile<F_SAL>(fichiers);
    if (genreEntite == GenreEntite::Competences)
        return ownerFile<F_TABGCC>(fichiers);
    return ownerFile<F_POSTE>(fichiers);
}

bool TRIS_AjouteCritereSansMarque(ContexteTraitement& contexte, int genre, int position,
                                  bool rupture, bool total)
{
    if (genre == GenreCritere::Nom || genre == GenreCritere::NomDeNaissance)
        contexte.parNomDeNaissance = genre == GenreCritere::NomDeNaissance;
    contexte.aReconstruire = true;
    return TRIS_InsereCritere(contexte.criteres(), genre, position, rupture, total);
}

bool TRIS_AjouteCritere(ContexteTraitement& contexte, int genre, int position, bool rupture,
                        bool total)
{
    if (!TRIS_AjouteCritereSansMarque(contexte, genre, position, rupture, total))
        return false;
    if (std::size_t(genre) < contexte.criteresImposes.size())
        contexte.criteresImposes.set(genre);
    return true;
}

bool PrepareSelectionTraitement(ContexteTraitement& contexte, bool sansTri)
{
    const ReadGuard reads;
    contexte.enConstruction = true;
    contexte.horsNiveauDit = false;
    const bool ready =
        TRIS_PrepareSelection(contexte.tri, contexte.aReconstruire,
                              {.preparer = contexte.trie,
                               .sansTri = sansTri,
                               .periode = contexte.avecPeriode ? contexte.periode : Periode(),
                               .optionChargement = contexte.optionChargement,
                               .garderSelectionGA = contexte.garderSelectionGA,
                               .choisis = contexte.choisis ? &*contexte.choisis : nullptr});
    contexte.enConstruction = false;
    contexte.aReconstruire |= reads.failed();
    return ready && !reads.failed();
}

QString ditHorsNiveau(ContexteTraitement& contexte)
{
    const int count = contexte.unique ? 0 : contexte.tri.horsNiveau();
    return count == 0 || std::exchange(contexte.horsNiveauDit, true)
               ? QString()
               : programText(u"HORNIV").arg(count);
}

bool FinDeSelection(const ContexteTraitement& contexte)
{
    const RecordFile file = contexte.fichierEntites();
    if (file.recordNumber() == 0)
        return true;
    if (contexte.genreEntite == GenreEntite::Salaries)
        return false;
    if (contexte.genreEntite == GenreEntite::Competences)
        return file.as<F_TABGCC>()->TCC_Type != skillType;
    return file.as<F_POSTE>()->PCC_Type != postType(contexte.genreEntite);
}

bool LitEntiteTriee(ContexteTraitement& contexte)
{
    return found(searchEntity(contexte, contexte.tri.fichier()->SA_Matricule));
}

bool PasseAuPremierSalarie(ContexteTraitement& contexte)
{
    contexte.interrompu = false;
    const WalkGuard guard(contexte);
    if (walksWorkFile(contexte) && !contexte.unique) {
        const File<F_SAL> selection = contexte.tri.fichier();
        if (!selection || !hasRecord(SPREMIERE(selection, IndexSelection::Tri)))
            return false;
        if (contexte.surPremiereEntite)
            contexte.surPremiereEntite(selection);
        if (!reachEntity(contexte, selection.status()))
            return false;
    } else {
        if (!contexte.unique)
            searchEntity(contexte, {});
        if (FinDeSelection(contexte))
            return false;
    }
    RafraichitRequetesTraitement(contexte, EtapeParcours::Premier);
    return true;
}

bool PasseAuSalarieSuivant(ContexteTraitement& contexte)
{
    if (contexte.unique || userStops(contexte))
        return false;
    const WalkGuard guard(contexte);
    if (walksWorkFile(contexte)) {
        const File<F_SAL> selection = contexte.tri.fichier();
        if (!selection || !reachEntity(contexte, SAVANCER(selection, IndexSelection::Tri)))
            return false;
    } else if (!hasRecord(SAVANCER(contexte.fichierEntites(), 1)) || FinDeSelection(contexte)) {
        return false;
    }
    ++contexte.compteCourant;
    RafraichitRequetesTraitement(contexte, EtapeParcours::Suivant);
    return true;
}

void RafraichitRequetesTraitement(ContexteTraitement& contexte, EtapeParcours etape)
{
    TGestionnaireRequetes& requetes = attachQueryManager(contexte.fichiers);
    if (contexte.surRequetes)
        contexte.surRequetes(requetes, etape);
    requetes.MarqueRequetesType(TypeRequete::ParFichier);
    requetes.MarqueRequetesType(TypeRequete::ParSalarie);
    requetes.ExecuteRequetesType(TypeRequete::ParSalarie);
}

bool ChargeSelectionGAContexte(ContexteTraitement& contexte, bool avecTri)
{
    SelectionGA* selection = selectionGACourante();
    if (!selection || !contexte.avecSelectionGA)
        return true;

    // Another screen may have loaded its own since.
    const QString nom =
        contexte.nomSelectionGA.isEmpty() ? nomSelectionGACourante() : contexte.nomSelectionGA;
    *selection = {};
    const bool loaded =
        nom.isEmpty() ? ChoisitSelectionGA && ChoisitSelectionGA() : SELGA_Lit(nom, *selection);
    if (!loaded || SelectionGAAbsente())
        return false;

    if (avecTri) {
        takeSortFieldsAsCriteria(contexte.criteres(), *selectionGACourante());
        contexte.nomSelectionGA = nom.isEmpty() ? nomSelectionGACourante() : nom;
    } else {
        // Its conditions choose among those whom the criteria let through, and the criteria order.
        selectionGACourante()->nbTris = 0;
        // The report may have changed their bounds and totals for itself.
        F_SEL& criteres = contexte.criteres();
        if (criteres.SE_NbCriteres == 0 || TRIS_ChercheCritere(criteres, firstSortKind))
            criteres = contexte.criteresConserves;
    }
    contexte.aReconstruire = true;
    return true;
}

} // namespace ravo

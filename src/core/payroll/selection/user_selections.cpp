#include "core/payroll/selection/user_selections.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/session/processings.h"

namespace ravo {
namespace {

struct KeptSelection {
    RecordFile file;
    F_SEL criteria;
    std::shared_ptr<const SelectionGA> generator;
    bool due = false; // to be built when it is first read
};

struct UserSelections {
    SelectionCourante current = SelectionCourante::Aucune;
    KeptSelection byCriteria;
    KeptSelection list;
};

UserSelections& kept()
{
    static UserSelections selections;
    return selections;
}

// The employee's record for a work file; empty when he does not belong there.
std::vector<std::uint8_t> workRecord(const KeptSelection& selection, const F_SAL& salarie)
{
    FileOwner files; // the writer's buffers must stay as they are
    const F_SAL copy = copyTri(files, salarie, selection.criteria);
    std::vector<std::uint8_t> record(selection.file.buffer().size());
    std::memcpy(record.data(), &copy, sizeof copy);

    const RecordBytes sortValues = std::span(record).subspan(sizeof copy);
    const SelectionGA* generator = selection.generator.get();
    const bool belongs =
        (!sortValues.empty() || TRIS_SalarieDansCriteres(copy, selection.criteria)) &&
        (!generator || EvaluateurGA(*generator).EvalueSelectionGA(copy, sortValues));
    return belongs ? record : std::vector<std::uint8_t>();
}

// A modified employee who was not in the file stays out: a filter may be the reason.
void follow(const KeptSelection& selection, const F_SAL& salarie, ChangementSalarie changement)
{
    if (!selection.file)
        return;
    const File<F_SAL> file = selection.file.as<F_SAL>();
    const RecordNumber listRow = file.recordNumber();
    SVIDER(file);
    file->SA_No_Salarie = salarie.SA_No_Salarie;
    const bool present = found(SCHERCHER(file, IndexSelection::Numero));

    std::vector<std::uint8_t> record;
    if (changement == ChangementSalarie::Creation ||
        (present && changement == ChangementSalarie::Modification))
        record = workRecord(selection, salarie);

    // A work file refuses no write.
    const bool removesRow = present && record.empty() && file.recordNumber() == listRow;
    if (!record.empty()) {
        std::ranges::copy(std::span(record).subspan(sizeof(RecordPosition)), file.data().begin());
        std::ignore = present ? SMODIFIER(file) : SCREER(file);
    } else if (present) {
        std::ignore = SDETRUIRE(file);
    }
    // Whoever is walking the file goes on from where he was.
    if (!removesRow)
        readRecord(file, listRow);
}

void employeeWritten(TBaseF& set, int numero, ChangementSalarie changement)
{
    if (set.bases() || (!kept().byCriteria.file && !kept().list.file))
        return;
    // After the commit: by then his F_SAL record is written too, and nothing can be undone.
    databaseOf()->afterCommit([numero, changement] {
        const File<F_SAL> salarie = openFile<F_SAL>();
        PrepareCleSalarieCompteur(salarie, numero);
        const bool exists = found(SCHERCHER(salarie, 2));
        salarie->SA_No_Salarie = numero;
        for (const KeptSelection* selection : {&kept().byCriteria, &kept().list})
            follow(*selection, salarie, exists ? changement : ChangementSalarie::Suppression);
    });
}

File<F_SAL> build(KeptSelection& selection, FileOwner& owner, DemandeTri demande)
{
    SFERMER(selection.file);
    selection.due = false;
    if (!demande.selectionGA)
        demande.candidats = TClasseEnvironnementTriSurliste(owner).candidats();
    selection.criteria = *ownerFile<F_SEL>(owner);
    selection.generator =
        demande.selectionGA ? std::make_shared<SelectionGA>(*demande.selectionGA) : nullptr;
    selection.file = TRIS_TrieSalaries(owner, selection.criteria, demande);
    CrochetSalarieEcrit = employeeWritten;
    return selection.file.as<F_SAL>();
}

void close(KeptSelection& selection)
{
    SFERMER(selection.file);
    selection = {};
}

} // namespace

SelectionCourante selectionCourante()
{
    return kept().current;
}

void setSelectionCourante(SelectionCourante selection)
{
    kept().current = selection;
}

File<F_SAL> TRIS_PrepareSelectionUtilisateur(TClasseEnvironnementTri& tri, bool reconstruire)
{
    FileOwner& owner = tri.owner();
    if (!findSelectionUtilisateur(ownerFile<F_SEL>(owner), TypeSelection::Criteres)) {
        TRIS_FermeSelection();
        return ownerFile<F_SAL>(owner);
    }
    if (!reconstruire && kept().byCriteria.file && PRCI_AutresUtilisateurs().isEmpty())
        return selectionDeCriteres();
    return build(kept().byCriteria, owner, {});
}

File<F_SAL> TRIS_PrepareSelectionListe(TClasseEnvironnementTri& tri, const FiltreSalarie& filtre)
{
    const SelectionGA* generator = SelectionListeIssueGA() ? selectionGACourante() : nullptr;
    return build(kept().list, tri.owner(), {.filtre = filtre, .selectionGA = generator});
}

File<F_SAL> selectionDeCriteres()
{
    KeptSelection& selection = kept().byCriteria;
    FileOwner files;
    if (selection.due && findSelectionUtilisateur(ownerFile<F_SEL>(files), TypeSelection::Criteres))
        build(selection, files, {});
    return selection.file ? selection.file.as<F_SAL>() : File<F_SAL>();
}

void TRIS_FermeSelection()
{
    close(kept().byCriteria);
}

void TRIS_FermeSelectionListe()
{
    close(kept().list);
}

void TRIS_ChargeSelectionSociete(FileOwner& owner)
{
    TRIS_LibereSelectionsSociete();
    FileOwner files(&owner);
    if (!findSelectionUtilisateur(ownerFile<F_SEL>(files), TypeSelection::Criteres))
        return;
    setSelectionCourante(SelectionCourante::Criteres);
    // Sorting every employee now would delay the opening, and following them every batch.
    kept().byCriteria.due = true;
}

void TRIS_LibereSelectionsSociete()
{
    TRIS_FermeSelection();
    TRIS_FermeSelectionListe();
    setSelectionCourante(SelectionCourante::Aucune);
}

bool TRIS_SelectionTrieeActive(const FileOwner& owner, const RecordFile& fichier)
{
    return fichier && fichier != OFIC_DonneFichierParent<F_SAL>(owner) &&
           fichier != OFIC_DonneFichier<F_SAL>(owner);
}

} // namespace ravo

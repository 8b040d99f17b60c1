#include "features/dadsu/rules/declaration_tree.h"

#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/runtime/calendar.h"
#include "features/dadsu/rules/parameters.h"
#include "features/dadsu/rules/records/F_TDU_BASEBRUTE.h"
#include "features/dadsu/rules/records/F_TDU_BASEPLAFONNEE.h"
#include "features/dadsu/rules/records/F_TDU_BASEPREV.h"
#include "features/dadsu/rules/records/F_TDU_BENEFICIAIRE.h"
#include "features/dadsu/rules/records/F_TDU_CONTACT.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_EVENEMENT.h"
#include "features/dadsu/rules/records/F_TDU_EXONERATION.h"
#include "features/dadsu/rules/records/F_TDU_HONORAIRE.h"
#include "features/dadsu/rules/records/F_TDU_ISOLEE.h"
#include "features/dadsu/rules/records/F_TDU_MONTANT.h"
#include "features/dadsu/rules/records/F_TDU_MOTIFPREV.h"
#include "features/dadsu/rules/records/F_TDU_ORGANISME.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "features/dadsu/rules/records/F_TDU_PREAVIS.h"
#include "features/dadsu/rules/records/F_TDU_PREVETAB.h"
#include "features/dadsu/rules/records/F_TDU_PREVOYANCE.h"
#include "features/dadsu/rules/records/F_TDU_PRIME.h"
#include "features/dadsu/rules/records/F_TDU_RAPPEL.h"
#include "features/dadsu/rules/records/F_TDU_RECAP.h"
#include "features/dadsu/rules/records/F_TDU_SALARIE.h"

#include <QTime>

namespace ravo {
namespace {

// The records of a table that have the values of their parent in the first fields of that index.
struct Branch {
    const TableNotes& (*notes)();
    const char* structure;
    int index;
    std::vector<std::string_view> link; // fields of both the record and its parent
    std::vector<Branch> children = {};
    bool again = false; // shown a second time
};

const std::vector<Branch>& branches()
{
    static const std::vector<std::string_view> declaration = {"TDU_Declaration"};
    static const std::vector<std::string_view> employee = {"TDU_Declaration", "NumeroSalarie"};
    static const std::vector<std::string_view> period = {"IdPeriode"};
    static const std::vector<std::string_view> contract = {"IdContrat"};
    static const std::vector<Branch> tree = {
        {&F_TDU_ENTETE::notes,
         "S10",
         1,
         declaration,
         {{&F_TDU_CONTACT::notes, "S10", 1, {"IdEntete"}}}},
        {&F_TDU_ENTETE::notes, "S20", 1, declaration, {}, true},
        {&F_TDU_SALARIE::notes,
         "S30",
         1,
         declaration,
         {{&F_TDU_PERIODE::notes,
           "S41",
           2,
           employee,
           {{&F_TDU_BASEBRUTE::notes, "S41", 1, period},
            {&F_TDU_BASEPLAFONNEE::notes, "S41", 1, period},
            {&F_TDU_ISOLEE::notes, "S41", 1, period},
            {&F_TDU_EXONERATION::notes, "S41", 1, period},
            {&F_TDU_ORGANISME::notes, "", 1, period},
            {&F_TDU_PRIME::notes, "", 1, period},
            {&F_TDU_MONTANT::notes, "", 1, period},
            {&F_TDU_PREAVIS::notes, "", 1, period},
            {&F_TDU_RAPPEL::notes, "", 1, period},
            {&F_TDU_PREVOYANCE::notes,
             "S45",
             1,
             period,
             {{&F_TDU_MOTIFPREV::notes, "S45", 1, contract},
              {&F_TDU_BASEPREV::notes, "S45", 1, contract}}}}},
          {&F_TDU_EVENEMENT::notes, "S46", 1, employee}}},
        {&F_TDU_BENEFICIAIRE::notes,
         "S70",
         2,
         declaration,
         {{&F_TDU_HONORAIRE::notes, "S70", 1, {"IdBeneficiaire"}}}},
        {&F_TDU_ETABLISSEMENT::notes, "S80", 1, declaration},
        {&F_TDU_PREVETAB::notes, "", 1, declaration},
        {&F_TDU_RECAP::notes, "", 1, declaration},
    };
    return tree;
}

struct Record {
    const TableDescription* table;
    std::vector<Byte> bytes;

    ValueRef value(std::string_view field) { return fieldValue(bytes, *table->field(field)); }
    void takeLink(const Branch& branch, Record& parent)
    {
        for (const std::string_view field : branch.link)
            value(field).setNumber(parent.value(field).number());
    }
};

class Tree {
public:
    explicit Tree(const BaseDADSU& base, const SalariesCaches& hidden = SalariesCaches())
        : base_(base), hidden_(hidden)
    {
    }

    // The declaration, as the parent of the first branches.
    static Record root(int declaration)
    {
        Record root{&F_TDU_ENTETE::table(), std::vector<Byte>(sizeof(F_TDU_ENTETE))};
        root.value("TDU_Declaration").setNumber(declaration);
        return root;
    }

    const RecordFile& file(const Branch& branch)
    {
        RecordFile& file = files_[&branch];
        if (!file)
            openTable(&base_.bases(), file, branch.notes().table);
        return file;
    }

    std::vector<Record> records(const Branch& branch, Record& parent)
    {
        const RecordFile& records = file(branch);
        const TableDescription& table = branch.notes().table;
        Record wanted{&table, std::vector<Byte>(table.bufferSize)};
        wanted.takeLink(branch, parent);
        std::ranges::copy(wanted.bytes, records.buffer().begin());

        std::vector<Record> found;
        for (Status status = SCHERCHER(records, branch.index); hasRecord(status);
             status = SAVANCER(records, branch.index)) {
            Record record{&table, {records.buffer().begin(), records.buffer().end()}};
            if (!std::ranges::all_of(branch.link, [&](std::string_view field) {
                    return record.value(field).number() == wanted.value(field).number();
                }))
                break;
            found.push_back(std::move(record));
        }
        return found;
    }

    void visit(const std::vector<Branch>& branches, Record& parent, const QString& who,
               const std::function<void(const FicheDADSU&)>& visitor)
    {
        for (const Branch& branch : branches) {
            for (Record& record : records(branch, parent)) {
                FicheDADSU fiche{&branch.notes(), record.bytes, branch.structure, who};
                name(fiche);
                const auto* employee = fiche.en<F_TDU_SALARIE>();
                if (employee && hidden_.contains(employee->Matricule)) {
                    ++hiddenCount;
                    continue;
                }
                visitor(fiche);
                visit(branch.children, record, fiche.qui, visitor);
            }
        }
    }

    int hiddenCount = 0;

    bool remove(const std::vector<Branch>& branches, Record& parent)
    {
        for (const Branch& branch : branches) {
            for (Record& record : records(branch, parent)) {
                if (!remove(branch.children, record))
                    return false;
                std::ranges::copy(record.bytes, file(branch).buffer().begin());
                if (!written(SDETRUIRE(file(branch))))
                    return false;
            }
        }
        return true;
    }

    bool copy(const std::vector<Branch>& branches, Record& from, Record& to)
    {
        for (const Branch& branch : branches) {
            if (branch.again)
                continue;
            for (Record& record : records(branch, from)) {
                Record twin = record;
                twin.takeLink(branch, to);
                for (const FieldDescription& field : twin.table->fields) {
                    if (field.counter)
                        fieldValue(twin.bytes, field).clear();
                }
                const RecordFile& target = file(branch);
                std::ranges::copy(twin.bytes, target.buffer().begin());
                if (!written(SCREER(target)))
                    return false;
                std::ranges::copy(target.buffer(), twin.bytes.begin());
                if (!copy(branch.children, record, twin))
                    return false;
            }
        }
        return true;
    }

private:
    static void name(FicheDADSU& fiche)
    {
        if (const auto* employee = fiche.en<F_TDU_SALARIE>())
            fiche.qui =
                QString("%1 %2 %3").arg(employee->Matricule, employee->Nom, employee->Prenoms);
        else if (const auto* paid = fiche.en<F_TDU_BENEFICIAIRE>())
            fiche.qui =
                paid->RaisonSociale.isBlank() ? paid->Nom.text() : paid->RaisonSociale.text();
        else if (const auto* site = fiche.en<F_TDU_ETABLISSEMENT>())
            fiche.qui = site->NomComplet;
        else if (const auto* heading = fiche.en<F_TDU_ENTETE>())
            fiche.qui = heading->Siege_Nom;
    }

    const BaseDADSU& base_;
    const SalariesCaches hidden_; // by their matricules
    std::map<const Branch*, RecordFile> files_;
};

File<F_TDU_DECLARATION> find(const BaseDADSU& base, int declaration)
{
    const auto declarations = base.fichier<F_TDU_DECLARATION>();
    PrepareCleDeclarationDADSU(declarations, declaration);
    return found(SCHERCHER(declarations, 1)) ? declarations : File<F_TDU_DECLARATION>();
}

bool walk(const BaseDADSU& base, int declaration, const SalariesCaches& hidden,
          const std::function<void(const FicheDADSU&)>& visite, int* hiddenCount = nullptr)
{
    const ReadGuard reads;
    Record root = Tree::root(declaration);
    Tree tree(base, hidden);
    tree.visit(branches(), root, {}, visite);
    if (hiddenCount)
        *hiddenCount = tree.hiddenCount;
    return find(base, declaration) && !reads.failed();
}

} // namespace

bool walkDeclaration(const BaseDADSU& base, int declaration,
                     const std::function<void(const FicheDADSU&)>& visite)
{
    return walk(base, declaration, SalariesCaches(), visite);
}

bool walkVisibleDeclaration(const BaseDADSU& base, int declaration,
                            const std::function<void(const FicheDADSU&)>& visite, int* horsNiveau)
{
    return walk(base, declaration, SalariesCaches(droitDeclarationsDADSU), visite, horsNiveau);
}

bool declareQuelquUn(const BaseDADSU& base, int declaration)
{
    const auto employees = base.fichier<F_TDU_SALARIE>();
    PrepareCleSalarieDADSU(employees, declaration, 0);
    if (hasRecord(SCHERCHER(employees, 2)) && employees->TDU_Declaration == declaration)
        return true;
    const auto entetes = base.fichier<F_TDU_ENTETE>();
    PrepareCleEnteteDADSU(entetes, declaration);
    const auto beneficiaries = base.fichier<F_TDU_BENEFICIAIRE>();
    PrepareCleBeneficiaireDADSU(beneficiaries, declaration);
    return found(SCHERCHER(entetes, 1)) && entetes->Nature.text() == natureHonoraires &&
           hasRecord(SCHERCHER(beneficiaries, 2)) && beneficiaries->TDU_Declaration == declaration;
}

bool deleteDeclaration(const BaseDADSU& base, int declaration)
{
    const ReadGuard reads;
    Transaction transaction(base.bases());
    Record root = Tree::root(declaration);
    const bool emptied = Tree(base).remove(branches(), root);
    const auto known = find(base, declaration);
    return emptied && known && !reads.failed() && written(SDETRUIRE(known)) && transaction.commit();
}

bool rectifieDeclaration(const BaseDADSU& base, int declaration)
{
    constexpr auto rectificative = "53";
    const ReadGuard reads;
    Transaction transaction(base.bases());
    const auto known = find(base, declaration);
    if (!known)
        return false;
    known->IdDeclaration = 0;
    known->Rectifie = declaration;
    known->DateTransfert = 0;
    known->DateCreation = DonneDateDuJour();
    known->MinuteCreation = std::int16_t(QTime::currentTime().msecsSinceStartOfDay() / 60000);
    if (!written(SCREER(known)))
        return false;
    Record from = Tree::root(declaration);
    Record to = Tree::root(known->IdDeclaration);
    if (!Tree(base).copy(branches(), from, to))
        return false;
    const auto headings = base.fichier<F_TDU_ENTETE>();
    PrepareCleEnteteDADSU(headings, known->IdDeclaration);
    if (!found(SCHERCHER(headings, 1)))
        return false;
    headings->TypeDeclaration = rectificative;
    return written(SMODIFIER(headings)) && !reads.failed() && transaction.commit();
}

} // namespace ravo

// Deleting an employee with all that hangs on him.
#include "core/datamodel/employee/administrative_documents.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/records/F_SALIV_E.h"
#include "core/datamodel/records/dictionary.h"
#include "employee_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class Deletion : public EmployeeTest {
protected:
    F_SAL hireWithEverything(const QString& matricule, const QString& compte)
    {
        const int numero = hireWithLines(matricule);
        fiche().FP_Salaire_.CompteAuxiliaire = compte;
        EXPECT_TRUE(save());

        const auto his = [&](auto& record) { record.SA_Matricule = matricule; };
        const auto ofNumber = [&](auto& record) { record.SA_No_Salarie = numero; };
        create<F_ENF>(his);
        create<F_HST_ADRESSE>([&](F_HST_ADRESSE& history) {
            his(history);
            history.AA_Date = JourDepuisDate(1, 1, 1975);
        });
        create<F_GHRSAL>(ofNumber);
        const int entretien = create<F_ENTREVAL>(his).ECC_CompteurNumero;
        create<F_PIECESJOINTES>([&](F_PIECESJOINTES& piece) {
            piece.PJ_Type = 102;
            piece.PJ_Numero = entretien;
        });
        create<F_COMPETENCESDEMANDEES>(
            [&](F_COMPETENCESDEMANDEES& asked) { asked.ECC_CompteurEntretien = entretien; });
        for (const int cumul : {8, 262}) {
            create<F_HCUM>([&](F_HCUM& history) {
                ofNumber(history);
                history.HU_Constante = cumul;
            });
        }
        for (const auto genre : {GenreDocument::FicheAssedic, GenreDocument::DeclarationEmbauche})
            EXPECT_TRUE(written(SCREER(SALIV_PrepareCle(files(), numero, genre))));
        return *files().file<F_SAL>();
    }

    template <typename... Records>
    std::vector<int> counts()
    {
        return {int(all<Records>().size())...};
    }
    std::vector<int> attached()
    {
        return counts<F_SAL, F_RENSSAL, F_COTSAL, F_CUM2SAL, F_ENF, F_HST_ADRESSE, F_GHRSAL,
                      F_ENTREVAL, F_PIECESJOINTES, F_COMPETENCESDEMANDEES, F_SALIV_A>();
    }
};

TEST_F(Deletion, TakesAllOfHimOrNothingAndLeavesTheOthers)
{
    create<F_CPX>([](F_CPX& compte) { compte.CX_Compte = "PARTAGE"; });
    const F_SAL first = hireWithEverything("0001", "PARTAGE");
    const F_SAL last = hireWithEverything("00010", "PARTAGE");
    const std::string other = stored(last.SA_No_Salarie);

    failEachWrite([&] { return SupprimeSalarie(files(), first); },
                  [&] { EXPECT_EQ(attached(), std::vector(11, 2)); });
    EXPECT_EQ(attached(), std::vector(11, 1));
    EXPECT_EQ(stored(last.SA_No_Salarie), other);
    EXPECT_THAT((counts<F_HCUM, F_SALIV_E, F_CPX>()), ElementsAre(3, 2, 1));

    ASSERT_TRUE(SupprimeSalarie(files(), last));
    EXPECT_EQ(attached(), std::vector(11, 0));
    EXPECT_TRUE(all<F_CPX>().empty());

    reopen();
    EXPECT_EQ(hire("00010"), 3) << "the pay history of number 2 is still there";
}

// One record for each way that a file refers to an employee, in every file of the dictionary.
class EveryReference : public EmployeeTest {
protected:
    // A new record that refers to him, alone in its unique keys.
    RecordFile refer(const Reference& reference, F_SAL salarie)
    {
        const RecordFile file;
        EXPECT_TRUE(openTable(nullptr, file, tableOf(reference)));
        for (const ReferencePart& part : reference.parts) {
            const ValueRef field = fieldValue(file.buffer(), file.table().fields[part.field]);
            if (part.target < 0) {
                field.setNumber(part.value);
                continue;
            }
            const ValueRef his = fieldValue({reinterpret_cast<Byte*>(&salarie), sizeof salarie},
                                            F_SAL::table().fields[part.target]);
            field.isText() ? field.setText(his.text()) : field.setNumber(his.number());
        }
        ++records_;
        for (const IndexDescription& index : file.table().indexes) {
            for (const KeySegment& segment : index.segments) {
                const FieldDescription& description = file.table().fields[segment.field];
                const ValueRef field = fieldValue(file.buffer(), description);
                const bool refers = std::ranges::count(reference.parts, std::int16_t(segment.field),
                                                       &ReferencePart::field) > 0;
                if (!index.unique || description.counter || refers || field.number() != 0 ||
                    !field.text().isEmpty())
                    continue;
                field.isText() ? field.setText(QString::number(records_))
                               : field.setNumber(records_);
            }
        }
        EXPECT_TRUE(written(SCREER(file)));
        return file;
    }

    static const TableDescription& tableOf(const Reference& reference)
    {
        return *companyDictionary().byStructure(reference.from);
    }

    int records_ = 0;
};

TEST_F(EveryReference, IsGoneWhenTheNextEmployeeTakesTheCode)
{
    hire("0001");
    const F_SAL stays = *files().file<F_SAL>();
    hire("0002");
    const F_SAL goes = *files().file<F_SAL>();

    struct Seed {
        const Reference* reference;
        RecordFile his;
        RecordNumber other;
    };
    std::vector<Seed> seeds;
    for (const Reference& reference : companyDictionaryReferences()) {
        // The two records of an employee are there already.
        if (reference.to != F_SAL::table().structure || reference.from == reference.to ||
            reference.from == F_RENSSAL::table().structure)
            continue;
        SCOPED_TRACE(tableOf(reference).name);
        seeds.push_back(
            {&reference, refer(reference, goes), refer(reference, stays).recordNumber()});
    }
    ASSERT_GT(seeds.size(), 70u);
    for (F_SAL& salarie : records(files().file<F_SAL>(), 1)) {
        salarie.SA_MatriculeSuperieurHie = "0002";
        ASSERT_TRUE(written(SMODIFIER(files().file<F_SAL>())));
    }

    ASSERT_TRUE(SupprimeSalarie(files(), goes));

    for (const auto& [reference, his, other] : seeds) {
        SCOPED_TRACE(tableOf(*reference).name);
        const RecordFile file;
        ASSERT_TRUE(openTable(nullptr, file, tableOf(*reference)));
        const bool there = hasRecord(readRecord(file, his.recordNumber()));
        EXPECT_EQ(there, reference->action != OnDeletion::Delete);
        if (there) {
            EXPECT_EQ(std::ranges::equal(file.data(), his.data()),
                      reference->action != OnDeletion::Empty);
        }
        EXPECT_TRUE(hasRecord(readRecord(file, other)));
    }
    EXPECT_EQ(all<F_SAL>()[0].SA_MatriculeSuperieurHie, "");
}

TEST_F(EveryReference, IsDeclaredForEachFieldThatHoldsAnEmployee)
{
    // Codes that other organisations give.
    const std::set<std::string_view> theirs{"RS_Matricule2", "FP_DadsCRC_Matricule2",
                                            "FA_MatriculeMSA", "FA_AncienMatriculeMSA"};
    std::set<std::pair<int, std::string_view>> declared;
    for (const Reference& reference : companyDictionaryReferences()) {
        for (const ReferencePart& part : reference.parts) {
            if (reference.to == F_SAL::table().structure)
                declared.emplace(reference.from, tableOf(reference).fields[part.field].name);
        }
    }
    for (const TableDescription* table : companyDictionary().tables) {
        // One field is enough where both say whose the record is.
        const auto isWhose = [&](const auto& each) {
            return each.first == table->structure && each.second.starts_with("SA_");
        };
        const bool whose = table == &F_SAL::table() || std::ranges::any_of(declared, isWhose);
        for (const FieldDescription& field : table->fields) {
            const bool isNumber = field.type == FieldType::EmployeeNumber;
            const bool isCode = isShortString(field.type) && !theirs.contains(field.name) &&
                                field.name.find("Matricule") != field.name.npos;
            if ((isCode || isNumber) && !(whose && (isNumber || field.name == "SA_Matricule"))) {
                EXPECT_TRUE(declared.contains({table->structure, field.name}))
                    << table->name << ' ' << field.name;
            }
        }
    }
}

} // namespace
} // namespace ravo::test

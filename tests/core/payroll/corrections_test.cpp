// A mistake that is put right equals a mistake never made: two copies of a company play the same
// months, one of them with mistakes, and all that is kept of each employee is then the same. A new
// kind of correction is a line of the table.
#include "core/database/database.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/employee_edit.h"
#include "support/payroll/month_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using Edit = std::function<void(SaisieSalarie&)>;

struct Correction {
    const char* of;
    std::vector<Edit> mistaken;   // in February, each saved apart
    std::vector<Edit> right = {}; // what the user would have typed at once
};

DayNumber february(int jour)
{
    return JourDepuisDate(jour, 2, 2026);
}

Operand typed(double value)
{
    return Operand::ofValue(value, Operand::Entered);
}

QString nature(const char* code)
{
    return codeDeTableComplet(TypeTable::NatureContrat, code);
}

Edit leave(DayNumber date, const char* motif)
{
    return [=](SaisieSalarie& saisie) {
        saisie.changeDepart(date);
        saisie.fiche.FP_Societe_.MotifDepart = motif;
        reporteDateDeDepart(saisie.fiche);
    };
}

Edit hire(DayNumber date)
{
    return [=](SaisieSalarie& saisie) { saisie.changeEmbauche(date); };
}

void stay(SaisieSalarie& saisie)
{
    saisie.changeDepart(0);
}

// One value, then the one that he had.
template <typename Member, typename Value>
std::vector<Edit> thereAndBack(Member member, Value wrong)
{
    const auto before = std::make_shared<
        std::optional<std::decay_t<decltype(member(std::declval<F_RENSSAL&>()))>>>();
    return {[=](SaisieSalarie& saisie) {
                *before = member(saisie.fiche);
                member(saisie.fiche) = wrong;
            },
            [=](SaisieSalarie& saisie) { member(saisie.fiche) = **before; }};
}

#define CHANGED(field, wrong)                                                                      \
    thereAndBack(                                                                                  \
        [](F_RENSSAL & f) -> auto& { return f.field; }, wrong)

const DayNumber hired = JourDepuisDate(1, 1, 2026);

std::vector<Correction> corrections()
{
    return {
        {"departure", {leave(february(20), "DEM"), stay}},
        {"departure put off",
         {leave(february(13), "DEM"), leave(february(20), "DEM")},
         {leave(february(20), "DEM")}},
        {"reason of departure",
         {leave(february(20), "DEM"), leave(february(20), "LIC")},
         {leave(february(20), "LIC")}},
        {"return",
         {leave(february(13), "DEM"), hire(february(16)), hire(hired)},
         {leave(february(13), "DEM")}},
        {"hiring date", {hire(hired - 7), hire(hired)}},
        {"complementary payslip", CHANGED(FP_EtatPaieComplementaire, 1)},
        {"site", CHANGED(FP_Etab_.Code, "   2")},
        {"suspension", CHANGED(FP_Etab_.MiseEnSommeil, 1)},
        {"nature of the contract", CHANGED(FP_Contrat_.Nature, nature("CDD"))},
        {"end of the contract", CHANGED(FP_Contrat_.DateFint, february(28))},
        {"professional status", CHANGED(FP_InfosDADSU_.StatutProf, "13")},
        {"part time", CHANGED(FP_DadsCRC_.DureeNombre, Operand::ofValue(80))},
        {"job", CHANGED(FP_Affectation_.EmploiOccupe, "Soudeur")},
        {"service", CHANGED(FP_Affectation_.Service, "ATELIER")},
        {"coefficient", CHANGED(FP_Affectation_.Coefficient, "300")},
        {"post", CHANGED(PCC_Poste, "SOUDEUR")},
        {"address", CHANGED(FP_Adr_.Commune, "Pau")},
        {"marriage", CHANGED(FP_Famille_.Situation, 2)},
        {"children", CHANGED(FP_Famille_.NbEnfants, 3)},
        {"model", CHANGED(FP_Salaire_.BulletinModele, ModeleCadre)},
        {"salary",
         {[](SaisieSalarie& s) { s.valeurs.salaire.SalaireBase = typed(3000); },
          [](SaisieSalarie& s) { s.valeurs.salaire.SalaireBase = typed(2000); }}},
        {"hours",
         {[](SaisieSalarie& s) { s.valeurs.salaire.HoraireBase = typed(100); },
          [](SaisieSalarie& s) {
              Operand& hours = s.valeurs.salaire.HoraireBase = Operand::ofCode(u"HORAISOC");
              hours.flags |= Operand::Entered;
          }}},
        {"raise corrected",
         {[](SaisieSalarie& s) { s.valeurs.salaire.SalaireBase = typed(2200); },
          [](SaisieSalarie& s) { s.valeurs.salaire.SalaireBase = typed(2100); }},
         {[](SaisieSalarie& s) { s.valeurs.salaire.SalaireBase = typed(2100); }}},
    };
}

class Corrections : public ::testing::Test {
protected:
    // By table, all that is kept of an employee but the time of its last change.
    using Trace = std::map<std::string, std::vector<QByteArray>>;

    static QString matricule(std::size_t rank)
    {
        return QString("%1").arg(rank + 1, 4, 10, QChar('0'));
    }

    static Trace traceOf(const QString& matricule)
    {
        Trace trace;
        TBaseF set;
        const auto salaries = openFile<F_SAL>();
        for (const TableDescription* table : salaries.database()->dictionary().tables) {
            const FieldDescription* owner = table->field("SA_Matricule");
            if (!owner || table->name.find("SUIVI") != std::string_view::npos)
                continue;
            const RecordFile file = set.add(table->number());
            for (Status read = SPREMIERE(file, 1); hasRecord(read); read = SAVANCER(file, 1)) {
                const auto* text = reinterpret_cast<const char*>(&file.buffer()[owner->offset]);
                if (QByteArray(text + 1, text[0]).trimmed() != matricule.toLatin1())
                    continue;
                QByteArray kept;
                for (const FieldDescription& field : table->fields) {
                    const bool stamp = field.name.find("Modif") != std::string_view::npos ||
                                       field.name.find("ModiFiche") != std::string_view::npos;
                    if (!stamp && !field.counter)
                        kept.append(reinterpret_cast<const char*>(&file.buffer()[field.offset]),
                                    field.size);
                }
                trace[std::string(table->name)].push_back(kept);
            }
            std::ranges::sort(trace[std::string(table->name)]);
        }
        return trace;
    }

    static std::vector<Trace> play(const std::vector<Correction>& played,
                                   std::vector<Edit> Correction::*edits)
    {
        MonthCompany company;
        company.create<F_ETA>([](F_ETA& other) { other.ET_Code = "   2"; });
        for (std::size_t rank = 0; rank < played.size(); ++rank)
            company.hirePaid(matricule(rank), 2000);
        company.runMonths(1);
        for (std::size_t rank = 0; rank < played.size(); ++rank) {
            for (const Edit& edit : played[rank].*edits) {
                company.select(matricule(rank));
                SaisieSalarie saisie(company.owner());
                EXPECT_TRUE(saisie.charge());
                edit(saisie);
                EXPECT_TRUE(saisie.controle().empty() && !saisie.prepare() && saisie.ecrit())
                    << played[rank].of;
                saisie.termine();
            }
        }
        company.runMonths(2);
        std::vector<Trace> traces;
        for (std::size_t rank = 0; rank < played.size(); ++rank)
            traces.push_back(traceOf(matricule(rank)));
        return traces;
    }

    RecordedInteraction user;
};

TEST_F(Corrections, LeaveNoTrace)
{
    const std::vector<Correction> all = corrections();
    const std::vector<Trace> mistaken = play(all, &Correction::mistaken);
    const std::vector<Trace> right = play(all, &Correction::right);
    for (std::size_t rank = 0; rank < all.size(); ++rank) {
        for (const auto& [table, records] : right[rank])
            EXPECT_TRUE(mistaken[rank].at(table) == records)
                << all[rank].of << ": " << table << ", " << mistaken[rank].at(table).size()
                << " records for " << records.size();
    }
}

} // namespace
} // namespace ravo::test

// What the scenarios of the employee screens share. They play in February 2026.
#pragma once

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/calculation/payslip_calculation.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/staff/provident.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/dates.h"
#include "features/employees/record/employee_entry.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/bars/explorer_bar.h"
#include "toolkit/windows/field_control.h"

#include <QLabel>

namespace ravo::test {

// An employee as he is stored.
struct OnFile : FileOwner {
    explicit OnFile(const QString& matricule)
        : exists(found(ChercheSalarie(salarie, matricule)) &&
                 LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout))
    {
    }

    F_CUMSAL cumul(int numero)
    {
        const F_CUMSAL* line = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(*this), numero);
        return line ? *line : F_CUMSAL();
    }
    double salaire() { return cumul(Cumul::SalaireMensuel).VB_.ElementCum.value(); }
    double brutCalcule()
    {
        SUPERCAL_CalculeBulletinSalarie(*this, {.dates = datesDePaie(*fiche)});
        return cumul(Cumul::Brut).VB_.ValeurCum_.Intermediaire;
    }

    File<F_SAL> salarie = files().add<F_SAL>();
    File<F_RENSSAL> fiche = files().add<F_RENSSAL>();
    bool exists;
};

template <class R>
std::vector<R> all()
{
    TBaseF set;
    std::vector<R> rows;
    for (const R& row : records(set.add<R>(), 1))
        rows.push_back(row);
    return rows;
}

template <class R>
void store(const R& record)
{
    const auto file = openFile<R>();
    *file = record;
    ASSERT_TRUE(written(SCREER(file)));
}

inline F_SAL employee(const QString& matricule)
{
    const auto salaries = openFile<F_SAL>();
    ChercheSalarie(salaries, matricule);
    return *salaries;
}

inline F_PREVOYANCE storeContract(const QString& code, Byte nature = 0)
{
    F_PREVOYANCE contrat;
    contrat.CP_Code = code;
    contrat.CP_Intitule = "Régime " + code;
    contrat.CP_Reference = "REF-1";
    contrat.CP_NatureDuContrat = nature;
    store(contrat);
    return contrat;
}

inline void affiliate(const QString& matricule, const F_PREVOYANCE& contrat,
                      bool individuel = false)
{
    F_PREVOYANCESALARIE copie;
    takeOverContrat(contrat, copie);
    copie.SA_Matricule = matricule;
    copie.PS_ContratIndiv = individuel;
    store(copie);
}

inline QStringList references()
{
    QStringList found;
    for (const auto& copie : all<F_PREVOYANCESALARIE>())
        found << copie.PS_Reference;
    return found;
}

class EmployeeScenario : public ProgramTest {
protected:
    using ProgramTest::ProgramTest;

    // So that a test can count the rows that it makes itself.
    static void forgetSubFilesAndHistories()
    {
        FileOwner owner;
        std::vector<RecordFile> files{owner.files().add<F_PREVOYANCE>(),
                                      owner.files().add<F_PREVOYANCESALARIE>()};
        for (const int genre : {Annexe::Enfants, Annexe::Permis, Annexe::Diplomes})
            files.push_back(DonneFichierAnnexe(owner, genre));
        for (int type = TypeHistorique::Adresse; type <= TypeHistorique::Poste; ++type)
            files.push_back(owner.files().add(HST_NumeroFichier(type)));

        Transaction transaction;
        for (const RecordFile& file : files) {
            while (hasRecord(SPREMIERE(file, 1)))
                ASSERT_TRUE(written(SDETRUIRE(file)));
        }
        const File<F_RENSSAL> personnel = owner.files().add<F_RENSSAL>();
        for (F_RENSSAL& fiche : records(personnel, 1)) {
            fiche.FP_NbFichesENF = fiche.FP_Famille_.NbEnfants = fiche.FP_NbPermis =
                fiche.FP_NbDiplome = 0;
            ASSERT_TRUE(written(SMODIFIER(personnel)));
        }
        ASSERT_TRUE(transaction.commit());
    }

    void open(const QString& matricule, OuvertureSalarie ouverture = {})
    {
        ouverture.record = employee(matricule).NoEnreg;
        user.run([=] { openFicheSalarie(ouverture); });
    }
    void open(int page, const QString& matricule = "0001", bool consultation = false)
    {
        open(matricule, {.commande = commandeDePage(page), .consultation = consultation});
    }
    void page(int numero)
    {
        auto* bar = user.screen().find<TQNExplorerBar>();
        if (!bar)
            throw std::runtime_error("no pages here: " + user.boxText().toStdString());
        user.run([=] { bar->select(commandeDePage(numero)); });
    }
    static int history(int type) { return PageSalarie::PremierHistorique + type; }

    // The texts of the fields that have no box.
    QString labels() const
    {
        QStringList texts;
        for (const TEditChamps* field : user.screen().fields()) {
            if (const auto* label = qobject_cast<QLabel*>(field->editor()))
                texts << label->text();
        }
        return texts.join('|');
    }

    void expectMessage(int number)
    {
        ASSERT_THAT(user.messages(), testing::Not(testing::IsEmpty()));
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.press(Qt::Key_Escape);
    }
};

} // namespace ravo::test

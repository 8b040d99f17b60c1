#include "support/payroll/month_fixture.h"

#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_SAISIEGARDEE.h"
#include "core/datamodel/records/F_VERSEMENT.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/employees/pay_state.h"
#include "support/payroll/hands.h"

#include <QRegularExpression>

namespace ravo::test {

void MonthCompany::calculateAndPrint(const QStringList& printed)
{
    EXPECT_TRUE(calculateAll().echecs.isEmpty());
    Transaction transaction;
    for (const F_SAL& salarie : records(files().add<F_SAL>(), 1)) {
        if (isActif(salarie) && (printed.isEmpty() || printed.contains(salarie.SA_Matricule))) {
            EXPECT_TRUE(markBulletinEdite(files()));
        }
    }
    EXPECT_TRUE(transaction.commit());
}

void MonthCompany::runMonths(int count)
{
    for (int month = 0; month < count; ++month) {
        calculateAndPrint();
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_TRUE(openNextMonth());
    }
}

std::map<QString, double> MonthCompany::payNamedArrears()
{
    static const QRegularExpression amount("tapez (-?[\\d\\s\u00a0]+),(\\d+) sur « Rappel");
    std::map<QString, double> named;
    CalculParLot calcul(owner(), lot);
    for (const F_SAL& salarie : records(files().add<F_SAL>(), 1)) {
        calcul.BCAL_G_CalculeSalarie();
        if (const auto match = amount.match(lot.anomalies.join('\n')); match.hasMatch())
            named[salarie.SA_Matricule.text()] =
                (match.captured(1).remove(QRegularExpression("\\s")) + '.' + match.captured(2))
                    .toDouble();
    }
    calcul.finish();
    for (const auto& [matricule, due] : named)
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, due)(matricule);
    return named;
}

int MonthCompany::stateOf(const QString& matricule)
{
    select(matricule);
    EXPECT_EQ(files().add<F_SAL>()->SA_Etat_Paie, fiche().FP_Salaire_.EtaPaie);
    return fiche().FP_Salaire_.EtaPaie;
}

TValeursPeriodes MonthCompany::totalsOf(const QString& matricule, int cumul)
{
    select(matricule);
    return CSAL_X_Free_Cum_sal(Get_PCumulSalarie(files()), cumul)->VB_.ValeurCum_;
}

void MonthCompany::giveAdvance(const QString& matricule, int slot, double amount, int etat)
{
    select(matricule);
    auto& acompte = CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(Get_PCumulSalarie(files()),
                                                    NumeroCumul::PremierAcompte + slot - 1)
                        ->VC_Cumul_;
    acompte.EtatAcompte = Byte(etat);
    acompte.ValeurAVerser = amount;
    save();
}

QStringList MonthCompany::closedPayslips()
{
    QStringList lines;
    for (const F_HBNS& ligne : all<F_HBNS>())
        lines << QString("%1 %2 item %3: %4 %5")
                     .arg(ligne.SA_Matricule.text().trimmed(), FormateDate(ligne.HB_Date))
                     .arg(ligne.HB_Rubrique)
                     .arg(ligne.HB_Nombre)
                     .arg(ligne.HB_Montant);
    for (const F_HCUM& cumul : all<F_HCUM>()) {
        if (cumul.HU_ValeurCumul != 0)
            lines << QString("%1 %2 cumul %3: %4")
                         .arg(cumul.SA_Matricule.text().trimmed(), FormateDate(cumul.HU_Date))
                         .arg(cumul.HU_Constante)
                         .arg(cumul.HU_ValeurCumul);
    }
    lines.sort();
    return lines;
}

QByteArray MonthCompany::snapshot()
{
    QByteArray bytes;
    const auto append = [&](const RecordFile& file) {
        for (Status read = SPREMIERE(file, 1); hasRecord(read); read = SAVANCER(file, 1))
            bytes.append(reinterpret_cast<const char*>(file.data().data()),
                         qsizetype(file.data().size()));
    };
    TBaseF set;
    constexpr int parameters = 8, establishments = 4, employees = 5;
    for (const int number : {parameters, establishments, employees, 44, 45, 46, 47,
                             HST_NumeroFichier(TypeHistorique::Salaire)})
        append(set.add(number));
    for (const RecordFile& file : std::initializer_list<RecordFile>{
             openFile<F_BNSSAL>(), openFile<F_COTSAL>(), openFile<F_CUMSAL>(),
             openFile<F_VERSEMENT>(), openFile<F_SAISIEGARDEE>()})
        append(file);
    // Each write stamps the end of the personnel record.
    for (const F_RENSSAL& stored : all<F_RENSSAL>())
        bytes.append(reinterpret_cast<const char*>(&stored), offsetof(F_RENSSAL, FP_ModiFiche_));
    return bytes;
}

} // namespace ravo::test

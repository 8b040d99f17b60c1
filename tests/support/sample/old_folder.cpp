#include "support/sample/old_folder.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/platform/code_pages.h"
#include "core/runtime/calendar.h"
#include "core/runtime/files.h"
#include "core/runtime/system_record.h"
#include "core/session/records/FETATS.h"
#include "core/session/records/F_USER.h"
#include "support/core/sandbox.h"

#include <QDir>
#include <gtest/gtest.h>

namespace ravo::test {
namespace {

const QString folder = "SOC1/";
constexpr auto folderThere = "C:\\PAIE\\SOC1\\";
constexpr int lineSlots = 30; // in each part of a payslip
constexpr int rawSlots = 60;  // the same in raw files

// A file whose records end after their first fields.
template <DictionaryRecord R>
class ShorterFile {
public:
    ShorterFile(const QString& path, int fields)
    {
        const TableDescription& today = R::table();
        const FieldDescription& last = today.fields[fields - 1];
        table_ = today;
        table_.fields = today.fields.first(fields);
        table_.bufferSize = last.offset + last.size;
        table_.indexes = today.indexes.first(1);
        EXPECT_TRUE(opened(SCREERFICHIER(table_, path, 100)));
        EXPECT_TRUE(opened(SOUVRIR(file_, path, true)));
    }
    ~ShorterFile() { SFERMER(file_); }

    void add(const R& record) const
    {
        std::memcpy(file_.buffer().data(), &record, file_.buffer().size());
        ASSERT_TRUE(written(SCREER(file_)));
    }

private:
    TableDescription table_;
    const RecordFile file_;
};

// Employees, in the order of their codes.
std::vector<F_SAL> employees()
{
    std::vector<F_SAL> all;
    for (const F_SAL& employee : records(openFile<F_SAL>(), 1))
        all.push_back(employee);
    return all;
}

F_RENSSAL sheetOf(const F_SAL& employee)
{
    for (const F_RENSSAL& sheet : records(openFile<F_RENSSAL>(), 1)) {
        if (sheet.SA_No_Salarie == employee.SA_No_Salarie)
            return sheet;
    }
    ADD_FAILURE();
    return {};
}

// His lines, without what events give: 108 and 408 bytes each.
QByteArray payslipOf(const F_SAL& employee, int perPart = lineSlots)
{
    constexpr int today[] = {140, 496}, then[] = {108, 408};
    Class_BulletinSalarie table;
    EXPECT_TRUE(table.LireFichier(employee.SA_CompteurNumero));
    const auto block = table.block({perPart, today[0], perPart, today[1]});
    QByteArray old;
    auto line = block.begin();
    for (int i = 0; i < 2 * perPart && line != block.end(); ++i) {
        const int part = i >= perPart;
        old.append(reinterpret_cast<const char*>(&*line), then[part]);
        line += today[part];
    }
    return old;
}

// What he earned, by cumul: intermediate, month, quarter and year.
std::map<int, TValeursPeriodes> cumulsOf(const F_SAL& employee)
{
    std::map<int, TValeursPeriodes> values;
    for (const F_CUMSAL& cumul : records(openFile<F_CUMSAL>(), 0)) {
        if (cumul.SA_No_Salarie == employee.SA_No_Salarie)
            values[cumul.VB_Numero] = cumul.VB_.ValeurCum_;
    }
    return values;
}

// Bank details were all in one place.
void giveOldBank(F_RENSSAL& sheet)
{
    for (std::size_t i = 0; i < sheet.FP_Banque._CFONB_.size(); ++i) {
        const TRibCFONB bank = std::exchange(sheet.FP_Banque._CFONB_[i], {});
        sheet.FP_Banque_.Sal_[i] = {bank.CodeBanque.text(), bank.CodeGuichet.text(),
                                    bank.NumeroCompte, bank.Cle};
    }
}

void giveOldForm(F_SAL& employee)
{
    const ShortString<30> name = employee.SA_Nom.text();
    employee.SA_Nom.clear();
    employee.SA_CompteurNumero = 0;
    std::memcpy(reinterpret_cast<char*>(&employee) + 4 + 12, &name, sizeof name);
}

void giveOldForm(F_RENSSAL& sheet)
{
    giveOldBank(sheet);
}

void giveOldForm(F_BMOD& model)
{
    model.BM_CompteurNumero = 0;
}

void giveOldForm(auto&) {}

template <DictionaryRecord R>
void writeRecords(
    const QString& path,
    const std::function<void(R&)>& age = [](R& record) { giveOldForm(record); })
{
    OwnFile file(path, sizeof(R) - 4);
    for (R record : records(openFile<R>(), 0)) {
        age(record);
        file.add({reinterpret_cast<const char*>(&record) + 4, sizeof record - 4});
    }
}

} // namespace

void writeOwnFormatInstallation(const QString& installation, const QString& password,
                                const char* version)
{
    const bool first = QByteArray(version) < "0.59";
    const QString company = installation + '/' + folder;
    const auto path = [&](const char* number) { return company + "ZOK" + number + oldCode; };
    writeFile(installation + "/ZOK.MAS", "");
    ASSERT_TRUE(QDir().mkpath(company));
    {
        Block line(88);
        line.string(0, 4, oldCode);
        line.string(5, 30, "Ancienne société");
        line.string(36, 51, folderThere);
        OwnFile(installation + "/ZOK.SOC", 88, 5).add(line.bytes());
    }
    {
        F_PSC parameters;
        for (const F_PSC& current : records(openFile<F_PSC>(), 0))
            parameters = current;
        parameters.PS_NoVersion = version;
        parameters.PS_MotPasse = password;
        OwnFile(path("00"), sizeof parameters - 4)
            .add({reinterpret_cast<const char*>(&parameters) + 4, sizeof parameters - 4});
    }
    writeRecords<F_ETA>(path("03"));
    writeRecords<F_SAL>(path("04"));
    writeRecords<F_PAI>(path("07"), [first](F_PAI& pay) {
        // These counts came with 0.16 and 0.35.
        pay.PP_MaxiBNSMod = pay.PP_MaxiCOTMod = pay.PP_MaxiBNSSal = pay.PP_MaxiCOTSal =
            first ? 0 : lineSlots;
        pay.PP_MaxiCumul = first ? 0 : 100;
        pay.PP_MaxiCumul2 = 0;
    });
    writeRecords<F_RENSSAL>(path("10"));
    writeRecords<F_RUB>(path("23"), [first](F_RUB& item) {
        if (first)
            std::swap(item.RU_PartSalariale, item.RU_PartPatronal);
    });
    writeRecords<F_BMOD>(path("27"));
    writeRecords<F_HCUM>(path("31"));

    // By employee number: 100 cumuls of 54 bytes.
    QByteArray payslips, cumuls;
    for (const F_SAL& employee : employees()) {
        const int place = employee.SA_No_Salarie - 1;
        const QByteArray payslip = payslipOf(employee);
        payslips.resize(std::max(payslips.size(), (place + 1) * payslip.size()));
        payslips.replace(place * payslip.size(), payslip.size(), payslip);
        Block block(100 * 54);
        int rank = 0;
        for (const auto& [number, values] : cumulsOf(employee)) {
            if (number > 100)
                continue;
            block.word(54 * rank, number);
            block.put(54 * rank++ + 14, values);
        }
        cumuls.resize(std::max(cumuls.size(), (place + 1) * block.bytes().size()));
        cumuls.replace(place * block.bytes().size(), block.bytes().size(), block.bytes());
    }
    writeFile(path("52"), payslips);
    writeFile(path("54"), cumuls);
}

void writeRawInstallation(const QString& installation, const QString& password)
{
    const QString company = installation + '/' + folder;
    const auto write = [&](int number, const QByteArray& bytes) {
        writeFile(company + "QJ" + QString::number(number) + oldCode, bytes);
    };
    writeFile(installation + "/PAIEKR4.MAS", "");
    Block system(40 + 4 + 30 + 52);
    system.text(40, 4, oldCode);
    system.text(44, 30, "Ancienne société");
    system.string(74, 51, folderThere);
    writeFile(installation + "/PARSYS", system.bytes());

    const std::vector<F_SAL> all = employees();
    std::vector<F_RUB> items;
    for (const F_RUB& item : records(openFile<F_RUB>(), 1))
        items.push_back(item);
    // The plan's come with the new company, so those that were added are enough.
    const auto isOfThePlan = [](const F_RUB& item) { return item.RU_Rubrique <= 9900; };
    if (!std::ranges::all_of(items, isOfThePlan))
        std::erase_if(items, isOfThePlan);
    const int places = int(all.size()) + 1; // one is free

    Block head(502);
    head.text(0, 50, "Ancienne société");
    head.text(110, 30, "Lyon");
    head.text(194, 6, "1/85");
    for (const int capacity : {206, 210, 212, 216, 220})
        head.word(capacity, 1);
    for (const int constants : {208, 224, 226}) // the last one is the company's own
        head.word(constants, 3);
    head.word(214, int(items.size()));
    head.word(234, int(items.size()));
    head.word(218, places);
    head.word(248, int(all.size()));
    for (const int count : {222, 230, 232, 242, 254})
        head.word(count, 1);
    for (const int lines : {244, 246})
        head.word(lines, 2);
    for (const int lines : {250, 252})
        head.word(lines, rawSlots);
    const F_PAI& pay = parametresPaie();
    head.byte(260, pay.PP_MoisEnCours);
    head.word(262, 1);
    head.word(264, pay.PP_AnneeEnCours);
    head.byte(266, 5);
    head.byte(286, pay.PP_Mois_Ouvert);
    for (const int length : {296, 298, 300})
        head.word(length, 8);
    for (const int fill : {302, 303, 304})
        head.byte(fill, '0');
    for (const int decimals : {406, 407, 408, 409})
        head.byte(decimals, 2);
    head.string(410, 6, password);
    head.string(482, 13, "471");
    head.string(498, 3, "PAI");
    write(0, head.bytes());

    Block constants(3 * (10 + 2 + 30 + 52));
    int rank = 0;
    for (const auto& [code, value] :
         {std::pair{"TP_AT", 2.3}, {"PLAFOND_SS", 12000.0}, {"PRIME", 12.5}}) {
        constants.text(10 * rank, 10, code);
        constants.word(30 + 2 * rank, 4);
        constants.text(36 + 30 * rank, 30, "Ancienne constante");
        constants.put(126 + 52 * rank++ + 8, Operand::ofValue(value));
    }
    write(1, constants.bytes());

    const auto count = qsizetype(items.size());
    Block plan(count * (4 + 30 + 2 + 170));
    for (qsizetype i = 0; i < count; ++i) {
        const F_RUB& item = items[i];
        plan.text(4 * i, 4, QString::number(item.RU_Rubrique));
        plan.text(4 * count + 30 * i, 30, item.RU_Intitule);
        plan.text(34 * count + 2 * i, 2, " 1");
        Block body(170);
        body.put(0, item.RU_type);
        body.put(1, item.RU_Formule);
        body.put(2, item.RU_Elements_);
        body.put(86, std::array{item.RU_plafond, item.RU_plancher, item.RU_BaseCotisation,
                                item.RU_PlafondTB, item.RU_PlafondTC});
        body.put(146, item.RU_activite);
        body.put(147, item.RU_imprimable);
        body.put(148, item.RU_gain);
        body.put(150, item.RU_AAjouter);
        body.put(154, item.RU_ASoustraire);
        body.put(164, item.RU_PartSalariale); // one byte further than today
        body.put(165, item.RU_PartPatronal);
        for (qsizetype offset = 0; offset < body.bytes().size(); ++offset)
            plan.byte(36 * count + 170 * i + offset, body.bytes()[offset]);
    }
    write(2, plan.bytes());

    Block model(2 + 30 + 158 + 2 * 52 + 2 * 136);
    model.text(0, 2, "1");
    model.text(2, 30, "Employés");
    model.put(32, Operand::ofValue(151.67));
    model.word(32 + 158, items.front().RU_Rubrique);
    write(3, model.bytes());

    constexpr qsizetype heads = 4 + 8 + 8 + 30 + 20 + 4 + 2 + 4;
    Block staff(places * heads);
    for (int i = 0; i < int(all.size()); ++i) {
        staff.text(4 * i, 4, QString::number(i + 1).rightJustified(4));
        staff.text(places * 4 + 8 * i, 8, i == 0 ? "31/01/26" : "");
        staff.text(places * 12 + 8 * i, 8, "");
        staff.text(places * 20 + 30 * i, 30, all[i].SA_Nom);
        staff.text(places * 50 + 20 * i, 20, all[i].SA_Prenom);
        staff.text(places * 70 + 4 * i, 4, "VENT");
        staff.text(places * 74 + 2 * i, 2, "1");
        staff.text(places * 76 + 4 * i, 4, "   1");
    }
    for (int i = 0; i < places; ++i) {
        Block record(814 + 2560);
        const auto block = [&](qsizetype offset) { return 814 + offset; };
        QByteArray payslip(rawSlots * (108 + 408), '\0');
        if (i < int(all.size())) {
            const F_RENSSAL sheet = sheetOf(all[i]);
            const TRibCFONB& bank = sheet.FP_Banque._CFONB_[0];
            record.byte(0, 1);
            record.byte(34, 1);
            record.word(36, 12000); // the child's birth date
            record.text(52, 13, "1800169123456");
            record.text(65, 2, "12");
            record.word(362, sheet.FP_Societe_.DateDEmbauche);
            record.text(556, 5, bank.CodeBanque);
            record.text(592, 5, bank.CodeGuichet);
            record.text(628, 11, bank.NumeroCompte);
            record.text(648, 2, bank.Cle);
            record.byte(650, sheet.FP_Salaire_.Type);
            record.byte(651, sheet.FP_Salaire_.EtaPaie - 1);
            const auto cumuls = cumulsOf(all[i]);
            for (int k = 8; k <= 15; ++k) { // cumuls 8 down to 1
                const auto values = cumuls.find(16 - k);
                if (values != cumuls.end())
                    record.put(block(1280 + 32 * k), values->second);
            }
            payslip = payslipOf(all[i], rawSlots);
        }
        staff.append(record.bytes() + payslip);
    }
    write(4, staff.bytes());

    Block department(34);
    department.text(0, 4, "VENT");
    department.text(4, 30, "Ventes");
    write(5, department.bytes());

    Block fund(22);
    fund.text(0, 2, " 1");
    fund.text(2, 20, "URSSAF de Lyon");
    write(6, fund.bytes());

    Block establishment(54 + 868);
    establishment.text(0, 4, "   1");
    establishment.text(4, 50, "Siège");
    establishment.text(54 + 60, 26, "Lyon");
    establishment.text(54 + 488, 5, "30002");
    establishment.text(54 + 566, 11, "0000999999X");
    write(7, establishment.bytes());

    // One entry, on account 421, of the item of gross pay.
    Block accounting(28 + 7742);
    accounting.text(0, 4, "   1");
    accounting.text(4, 24, "Salaires");
    accounting.word(28, 1);
    accounting.text(28 + 2, 13, "421");
    accounting.byte(28 + 244 + 180, 1);
    accounting.word(28 + 244 + 232, items.front().RU_Rubrique);
    write(8, accounting.bytes());

    // January's gross pay of the first employee.
    const DayNumber january = JourDepuisDate(31, 1, pay.PP_AnneeEnCours);
    Block cumul(14);
    cumul.word(0, 1);
    cumul.byte(2, 8);
    cumul.word(4, january);
    cumul.real(6, 2000);
    OwnFile(company + "QJ13" + oldCode, 14, 6).add(cumul.bytes());
    Block line(94);
    line.word(0, 1);
    line.word(2, items.front().RU_Rubrique);
    line.word(4, january);
    line.real(6 + 24, 2000);
    OwnFile(company + "QJ12" + oldCode, 94, 6).add(line.bytes());
}

void writeOldInstallationFiles()
{
    {
        // What a user had then: no login name, and a password in the clear.
        const ShorterFile<F_USER> users("RVO.USR", 5);
        for (const auto& [code, name, password] :
             {std::tuple{"   ", "Administrateur", ""}, {"JM ", "Jeanne Martin", "secret"}}) {
            F_USER user;
            user.US_Code = code;
            user.US_Nom = name;
            user.US_MotDePasse = password;
            users.add(user);
        }
        DeleteF("RVO.PWD");
    }
    {
        const ShorterFile<FETATS> reports("RVO.FGA", 4);
        FETATS report;
        report.ET_Genre = 1;
        report.ET_Nom = "LISTE";
        report.ET_Titre.assignBytes(std::string_view("Anciennet\x82")); // in the page of DOS
        reports.add(report);
    }
    Block selection(9412);
    selection.byte(0, 1);
    selection.word(1, 0x1234);
    selection.byte(3, 7);
    selection.byte(9101, 1);
    selection.word(9102, 0x4321);
    writeFile("GA/SEL00001.SEL", selection.bytes());
    writeFile("UTIL/RVO.DAT", QByteArray(100, 'x'));
    writeFile("UTIL/RVOJM_.INI", "[RVO]\r\nLANGUE=1\r\nECRAN_150=3\r\n"
                                 "[DEFINE_ECRAN_175_CHAMPS]\r\nX=1\r\n[AUTRE]\r\nA=1\r\n");

    F_PSC company;
    company.PS_NoVersion = "0.67  ";
    F_CST constant;
    constant.CT_Code = "PRIMEMAIS";
    constant.CT_TypeCst = 4;
    const auto plan = [](const char* name, const auto& record) {
        OwnFile(name, sizeof record - 4)
            .add({reinterpret_cast<const char*>(&record) + 4, sizeof record - 4});
    };
    plan("RVO.F00", company);
    plan("RVO.F07", F_PAI());
    plan("RVO.F11", constant);

    EnregistrementSysteme system = LitEnregistrementSysteme();
    system.version = "0.67  ";
    EcritEnregistrementSysteme(system);
}

} // namespace ravo::test

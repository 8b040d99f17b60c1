// How the records of the DAS file are written: das_file.cpp has their order and the sender, and
// each of das_establishment.cpp, das_employee.cpp, das_fees.cpp and das_totals.cpp those of its
// name.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/runtime/dates.h"
#include "features/das/rules/annual_writer.h"

#include <QDate>

namespace ravo::das_writing {

constexpr int groupesParFiche = 5;
constexpr int casDeclares = 5; // the sixth is shared by other amounts
constexpr int autresRevenus = 5;

using namespace das_texts;

// What the detail records add up to; the totals are written in this order.
enum Total {
    Assiette,
    BaseDAS,
    CasParticuliers,
    NonDeduites,
    AutresRevenus, // the eight incomes
    Avantages,
    Frais,
    Cheques,
    Imposable,
    Imposable1,
    Imposable2,
    Retenue,
    Honoraires, // eleven of them
    Csg = Honoraires + 11,
    HeuresExonerees,
    NonDeduitesNegatives,
    NegAssiette,
    NegBaseDAS,
    NegCas,
    NegCsg,
    TaxeSalaire,
    Effectifs,
    Formation, // four bases
    NbTotaux = Formation + 4
};
using Totaux = std::array<double, NbTotaux>;

inline QString zeroLed(const QString& text, int width)
{
    return text.trimmed().rightJustified(width, '0');
}

inline QString orZeros(const QString& text)
{
    return text.trimmed().isEmpty() ? "00000" : text;
}

inline bool hasDigit(const QString& text)
{
    return std::ranges::any_of(text, [](QChar c) { return c.isDigit(); });
}

inline bool isCorsican(const QString& code)
{
    return code.startsWith("2A") || code.startsWith("2B");
}

inline QString letterIf(bool condition, const char* letter)
{
    return condition ? letter : " ";
}

inline QString choice(int index, std::initializer_list<const char*> texts, const char* other = " ")
{
    return index >= 0 && index < int(texts.size()) ? texts.begin()[index] : other;
}

class Redaction : RedactionAnnuelle {
public:
    explicit Redaction(const OptionsFichierDAS& options)
        : options_(options), full_(!options.blocsCourts)
    {
    }

    FichierDAS run();

private:
    using Identity = std::pair<QString, QString>;
    struct Person {
        double base1 = 0;
        double base2 = 0;
        QString payer;         // the establishment that is taxed for him
        bool together = false; // one record declares the bases of all
    };

    static Identity identityOf(const F_DAS& das) { return {das.FP_NumeroSecu, das.SA_No_Salarie}; }

    void load();
    QString partsOfAnotherYear() const;
    QString leftOut() const;

    // --- Anomalies

    void anomaly(int degree, int what, int zone);
    // Short blocks report some of them with no degree.
    int degreeIfFull(int degree) const { return full_ ? degree : 0; }

    // --- Values

    // Zeros for a negative one, which then has no part in the total.
    QString positive(int width, double value, std::optional<Total> total = {});
    QString negative(int width, double value, std::optional<Total> total = {});
    static QString dayMonth(DayNumber day) { return toQDate(day).toString("ddMM"); }

    static QString blanks(int width) { return QString(width, ' '); }
    QString ifFull(const QString& text) const { return full_ ? text : QString(); }

    void add(const EnregistrementDAS& record);
    void placeYear(EnregistrementDAS& record);
    void identify(EnregistrementDAS& record);

    // --- The sender

    void writeHeader();
    void writeEnd(QStringView code);
    // The number in the prefix of the first and last records ends in 5.
    void addWithFive(const EnregistrementDAS& record);
    // The company, or the establishment when each sends its own.
    void writeSender(const F_ETA* site);

    // --- An establishment

    void writeSite(const F_DAS2& site);
    void writeSiteHeader();
    void checkInsee(const QString& code, int degree);
    // The accident risk groups, five to a record; the first one always.
    void writeRisks();
    void writeRisks(const std::array<TGroupeRisque, groupesParFiche>& groups, int offset);
    void checkRisk(const TTarifAT& rate, const TGroupeRisque& group);

    // --- An employee

    // True when he also has a record of negative amounts.
    bool writeEmployee(const F_DAS& das);
    void placeNumber(EnregistrementDAS& record, const F_DAS& das, bool negatives);
    // Positions 23 to 332, the same in both records.
    void placeIdentity(EnregistrementDAS& record, const F_DAS& das, bool negatives);
    // Both when they fit.
    QString firstNames() const;
    void checkNames();
    void placeSituation(EnregistrementDAS& record, const F_DAS& das);
    void placePay(EnregistrementDAS& record, const F_DAS& das);
    void placeBases(EnregistrementDAS& record, const F_DAS& das);
    void placeElection(EnregistrementDAS& record);
    // One who has several records is taxed in one of them, on the bases of all.
    void placePayer(EnregistrementDAS& record, const F_DAS& das);
    QString scheme(const F_DAS& das);
    // What was taken back from him.
    void writeNegatives(const F_DAS& das);

    // --- A beneficiary of fees

    void writeFee(const F_DASHONO& fee);
    void checkBeneficiary(const F_BEN& b);

    // --- Totals

    // From `position` on, `count` totals of 12 characters.
    void placeTotals(EnregistrementDAS& record, int position, const Totaux& totals, int first,
                     int count);
    void writeSiteTotals(bool negatives);
    // The three bases, zeros up to that of the CSG, then a headcount of none.
    void placeNegatives(EnregistrementDAS& record, int bases, int csg, int headCount,
                        const Totaux& totals);
    void writeGrandTotals();

    const OptionsFichierDAS& options_;
    const bool full_;
    const File<F_DAS0> parametres_ = openFile<F_DAS0>();
    const File<F_ETA> eta_ = openFile<F_ETA>();
    const File<F_RENSSAL> fiche_ = openFile<F_RENSSAL>();
    const File<F_TAB> tables_ = openFile<F_TAB>();
    int year_ = 0;
    Periode period_;
    std::vector<F_DAS2> sites_;
    std::map<QString, std::vector<F_DAS>> employees_;
    std::map<QString, std::vector<F_DASHONO>> fees_;
    std::map<Identity, Person> persons_;

    F_DAS2 current_;
    Totaux site_{};
    Totaux sender_{};
    bool anyNegative_ = false;
    bool namedAlone_ = false;
    FichierDAS counted_; // what the totals already written include
};

} // namespace ravo::das_writing

#include "declarations/das-crc/rules/das_file.h"

#include "database/company/bases.h"
#include "database/read_guard.h"
#include "database/transaction.h"
#include "datamodel/company/company.h"
#include "datamodel/records/F_BEN.h"
#include "datamodel/records/F_DAS.h"
#include "datamodel/records/F_DAS2.h"
#include "datamodel/records/F_DAS2SUITE.h"
#include "datamodel/records/F_DASHONO.h"
#include "datamodel/records/F_RENSSAL.h"
#include "datamodel/tables/code_tables.h"
#include "datamodel/tables/das_parameters.h"
#include "datamodel/tables/lookups.h"
#include "declarations/das-crc/rules/das_zones.h"
#include "platform/code_pages.h"
#include "platform/paths.h"
#include "platform/staged_file.h"
#include "runtime/amounts.h"
#include "runtime/calendar.h"
#include "runtime/code_tables.h"
#include "runtime/dates.h"
#include "runtime/text.h"
#include "runtime/texts.h"

#include <QDate>
#include <QDir>
#include <QTime>

namespace ravo {
namespace {

constexpr int groupesParFiche = 5;
constexpr int casDeclares = 5; // the sixth is shared by other amounts
constexpr int autresRevenus = 5;

// The labels of the anomalies (data/messages/das.txt).
namespace Zone {
enum : int {
    Siren = 660,
    Siret = 661,
    Naf = 662,
    RaisonSociale = 663,
    Commune = 664,
    Bureau = 665,
    Urssaf = 666,
    Activite = 667,
    SectionAT = 668,
    BaseAT = 669,
    Heures = 670,
    HeuresHebdo = 671,
    NumeroSecu = 672,
    Nom = 673,
    CodePostal = 674,
    Emploi = 675,
    Presence = 676,
    BasePlafonnee = 678,
    EffectifMoyen = 679,
    NonDeduitNegatif = 680,
    Prenom = 682,
    CodeInsee = 683,
    NomDeNaissance = 685,
    Prenoms = 689,
    NomUsage = 690,
};
} // namespace Zone

namespace Anomalie {
enum : int {
    NonRenseignee = 691,
    EgaleAuCas = 861,
    RegimeSansCas = 862,
    RegimeAvecCas = 863,
    CasNegatifs = 864,
    NomIncorrect = 865,
    OrdreIncorrect = 867,
    TauxAT = 937,
    AnneeDeNaissance = 940,
    CodeIncorrect = 941,
    ChiffreDansLaCommune = 944,
    RisqueIncorrect = 936,
    Sexe = 983,
    TiretDouble = 984,
};
} // namespace Anomalie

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

constexpr Real F_DASHONO::*honoraires[] = {
    &F_DASHONO::DH_Vacations,        &F_DASHONO::DH_Commissions,       &F_DASHONO::DH_Courtages,
    &F_DASHONO::DH_Ristournes,       &F_DASHONO::DH_JetonDePresence,   &F_DASHONO::DH_DroitAuteur,
    &F_DASHONO::DH_DroitInventeur,   &F_DASHONO::DH_AutreRemuneration, &F_DASHONO::DH_Indemnite,
    &F_DASHONO::DH_AvantageEnNature, &F_DASHONO::DH_Retenueimpots,
};

bool declaresEmployees(ModeDAS mode, int type, bool withFees)
{
    const bool salaries = type == 2 || type == 5;
    return (mode == ModeDAS::Salaires && salaries) ||
           (mode == ModeDAS::SalairesEtHonoraires && type == 0 && withFees) ||
           (mode == ModeDAS::Tous && (salaries || (type == 0 && withFees)));
}

bool declaresFees(ModeDAS mode, int type)
{
    switch (mode) {
    case ModeDAS::Salaires:
        return false;
    case ModeDAS::SalairesEtHonoraires:
        return type == 0;
    case ModeDAS::Honoraires:
        return type == 1;
    case ModeDAS::Tous:
        return type <= 1;
    case ModeDAS::HonorairesSeuls:
        return type == 4;
    }
    return false;
}

// Declared with nothing in it.
bool isNamedAlone(ModeDAS mode, int type)
{
    return (type == 3 || type == 6) && (mode == ModeDAS::Salaires || mode == ModeDAS::Tous);
}

QString zeroLed(const QString& text, int width)
{
    return text.trimmed().rightJustified(width, '0');
}

QString orZeros(const QString& text)
{
    return text.trimmed().isEmpty() ? "00000" : text;
}

bool isCorsican(const QString& code)
{
    return code.startsWith("2A") || code.startsWith("2B");
}

bool hasDigit(const QString& text)
{
    return std::ranges::any_of(text, [](QChar c) { return c.isDigit(); });
}

bool hasDoubleSign(const QString& name)
{
    const auto isDouble = [](const QString& pair) { return pair == "''" || pair == "--"; };
    return name.size() > 1 && (isDouble(name.left(2)) || isDouble(name.right(2)));
}

QString letterIf(bool condition, const char* letter)
{
    return condition ? letter : " ";
}

QString choice(int index, std::initializer_list<const char*> texts, const char* other = " ")
{
    return index >= 0 && index < int(texts.size()) ? texts.begin()[index] : other;
}

class Redaction {
public:
    explicit Redaction(const OptionsFichierDAS& options)
        : options_(options), full_(!options.blocsCourts)
    {
    }

    FichierDAS run()
    {
        const ReadGuard reads;
        if (!ChargeParametresDAS(parametres_) || parametres_->D0_AnneeDeclaree == 0)
            return refuse(LibelleCodeC(6601));
        year_ = parametres_->D0_AnneeDeclaree;
        period_ = {parametres_->D0_DebutPeriode, parametres_->D0_FinPeriode};
        load();
        if (full_)
            writeHeader();
        if (!options_.emetteurParEtablissement)
            writeSender(nullptr);
        for (const F_DAS2& site : sites_)
            writeSite(site);
        if (!options_.emetteurParEtablissement)
            writeGrandTotals();
        if (full_)
            writeEnd(u"TD990A");
        if (reads.failed())
            return refuse(LibelleCodeC(6602));
        if (!tooLong_.isEmpty())
            return refuse(tooLong_);
        if (result_.salaries + result_.beneficiaires == 0 && !namedAlone_)
            return refuse(LibelleCodeC(6603));
        return std::move(result_);
    }

private:
    using Identity = std::pair<QString, QString>;
    struct Person {
        double base1 = 0;
        double base2 = 0;
        QString payer; // the establishment that is taxed for him
    };

    static FichierDAS refuse(const QString& reason)
    {
        FichierDAS none;
        none.refus = reason;
        return none;
    }

    static Identity identityOf(const F_DAS& das) { return {das.FP_NumeroSecu, das.SA_No_Salarie}; }

    void load()
    {
        for (const F_DAS2& site : records(openFile<F_DAS2>(), 1))
            sites_.push_back(site);
        constexpr int byMatricule = 4;
        for (const F_DAS& das : records(openFile<F_DAS>(), byMatricule)) {
            employees_[das.ET_Etablissement].push_back(das);
            Person& person = persons_[identityOf(das)];
            person.base1 += das.DS_BaseImposableTaux1;
            person.base2 += das.DS_BaseImposableTaux2;
            if (das.DS_AgglomerantPayeur == 1)
                person.payer = das.ET_Etablissement;
        }
        for (const F_DASHONO& fee : records(openFile<F_DASHONO>(), 1))
            fees_[fee.ET_Etablissement].push_back(fee);
    }

    // --- Anomalies

    void remark(int degree, const QString& text)
    {
        result_.remarques.push_back({who_, text, degree});
    }

    void missing(int degree, int zone, const QString& value)
    {
        if (value.trimmed().isEmpty())
            remark(degree, LibelleCodeC(Anomalie::NonRenseignee) + LibelleCodeC(zone));
    }

    void anomaly(int degree, int what, int zone)
    {
        remark(degree, LibelleCodeC(what) + " : " + LibelleCodeC(zone));
    }

    // Short blocks report some of them with no degree.
    int degreeIfFull(int degree) const { return full_ ? degree : 0; }

    // --- Values

    QString amount(int width, double value, int decimals = 0)
    {
        const QString text = DECL_UT_Montant(decimals, width, value);
        if (text.size() > width && tooLong_.isEmpty())
            tooLong_ = LibelleCodeC(6604).arg(who_, text);
        return text;
    }

    // Zeros for a negative one, which then has no part in the total.
    QString positive(int width, double value, std::optional<Total> total = {})
    {
        if (value < 0)
            return QString(width, '0');
        if (total)
            site_[*total] += ArrondiDecimales(0, value);
        return amount(width, value);
    }

    QString negative(int width, double value, std::optional<Total> total = {})
    {
        if (value >= 0)
            return QString(width, '0');
        if (total)
            site_[*total] += ArrondiDecimales(0, value);
        return amount(width, -value);
    }

    static QString dayMonth(DayNumber day) { return toQDate(day).toString("ddMM"); }

    static QString blanks(int width) { return QString(width, ' '); }
    QString ifFull(const QString& text) const { return full_ ? text : QString(); }

    void add(const EnregistrementDAS& record)
    {
        const QString text = full_ ? record.complet() : record.court();
        result_.contenu += toCp1252(DECL_UT_ChaineMajuscule(text));
    }

    void placeYear(EnregistrementDAS& record)
    {
        if (full_)
            record.place(17, 2, QString::number(year_).right(2));
        else
            record.place(17, 4, QString::number(year_), 2);
    }

    void identify(EnregistrementDAS& record)
    {
        record.place(1, 9, eta_->ET_SIREN);
        record.place(10, 5, eta_->ET_NIC);
        record.place(15, 2, zeroLed(current_.DE_SectionEtablissement, 2));
        placeYear(record);
        record.place(19, 1, QString::number(current_.DE_TypeDas));
    }

    // The post office is that of the town when none is given.
    template <typename Address>
    static QString officeOf(const Address& address)
    {
        return address.BureauDistributeur.isBlank() ? address.Commune.text()
                                                    : address.BureauDistributeur.text();
    }

    template <typename Address>
    static void placeAddress(EnregistrementDAS& record, int position, const Address& address,
                             const QString& insee)
    {
        record.place(position, 32, address.Rue2);
        record.place(position + 33, 32, address.Rue1);
        record.place(position + 65, 5, insee);
        record.place(position + 71, 26, address.Commune);
        record.place(position + 97, 5, address.CodePostal);
        record.place(position + 103, 26, officeOf(address));
    }

    // --- The sender

    void writeHeader()
    {
        who_ = LibelleCodeC(6605);
        EnregistrementDAS record(u"TD000A", 1);
        if (!options_.emetteurParEtablissement)
            missing(3, Zone::Siren, options_.siret);
        // 30, 31 and 32 of the block, whose data begin at 9.
        record.place(22, 1, "5");
        record.place(23, 1, options_.mode == ModeDAS::HonorairesSeuls ? "2" : "1");
        record.place(24, 14, options_.siret);
        addWithFive(record);
    }

    void writeEnd(QStringView code)
    {
        EnregistrementDAS record(code, 1);
        record.place(22, 1, "5");
        addWithFive(record);
    }

    // The number in the prefix of the first and last records ends in 5.
    void addWithFive(const EnregistrementDAS& record)
    {
        constexpr int position = 5;
        QString text = record.complet();
        text[position] = '5';
        result_.contenu += toCp1252(DECL_UT_ChaineMajuscule(text));
    }

    // The company, or the establishment when each sends its own.
    void writeSender(const F_ETA* site)
    {
        const F_PSC& company = parametresSociete();
        const QString siret =
            site ? site->ET_SIREN.text() + site->ET_NIC.text() : company.PS_Siret.text();
        const QString naf = site ? site->ET_APE.text() : company.PS_CodeNAF2008.text();
        const QString name = site ? site->ET_Intitule.text() : company.PS_Raison.text();
        const TAdresse& address = site ? site->ET_Adr : company.PS_Adr;
        who_ = name;

        EnregistrementDAS record(u"TD010A", 4);
        record.place(1, 9, siret);
        missing(3, Zone::Siren, siret.left(9));
        if (!full_)
            record.place(20, 2, "00", 2);
        record.place(23, 14, ifFull(siret));
        record.place(37, 5, naf);
        if (full_) {
            missing(3, Zone::Siret, siret);
            missing(0, Zone::Naf, naf);
        }
        record.place(46, 50, name);
        missing(3, Zone::RaisonSociale, name);
        placeAddress(record, 96, address,
                     site ? orZeros(site->ET_CodeInseeCommune)
                          : company.PS_CodeInseeCommune.text());
        missing(3, Zone::Commune, address.Commune.text() + address.BureauDistributeur);
        missing(3, Zone::CodePostal, address.CodePostal);
        missing(3, Zone::Bureau, officeOf(address));
        if (!full_) {
            record.place(231, 2, "00", 2);
            record.place(231, 1, choice(options_.support, {"F", "G", "H", "U"}));
        }
        const auto declaring =
            std::ranges::find_if(sites_, [](const F_DAS2& each) { return each.DE_Deposant != 0; });
        const auto etablissement = openFile<F_ETA>();
        if (site || (declaring != sites_.end() &&
                     ChercheEtablissement(etablissement, declaring->ET_Code))) {
            const F_ETA& sender = site ? *site : *etablissement;
            record.place(232, 9, sender.ET_SIREN);
            record.place(241, 5, sender.ET_NIC);
            placeAddress(record, 251, sender.ET_Adr, orZeros(sender.ET_CodeInseeCommune));
        }
        if (!full_)
            record.place(380, 1, "E");
        add(record);
    }

    // --- An establishment

    void writeSite(const F_DAS2& site)
    {
        const int type = site.DE_TypeDas;
        const auto& employees = employees_[site.ET_Code];
        const auto& fees = fees_[site.ET_Code];
        const bool salaries = declaresEmployees(options_.mode, type, !fees.empty());
        const bool payments = declaresFees(options_.mode, type);
        const bool anySalary = salaries && !employees.empty();
        const bool anyPayment = payments && !fees.empty();
        current_ = site;
        const bool known = ChercheEtablissement(eta_, site.ET_Code);
        who_ = QString("%1 %2").arg(site.ET_Code.text().trimmed(), eta_->ET_Intitule.text());
        if (!salaries && !employees.empty())
            remark(0, LibelleCodeC(6606).arg(employees.size()));
        if (!payments && !fees.empty())
            remark(0, LibelleCodeC(6607).arg(fees.size()));
        const bool alone = isNamedAlone(options_.mode, type);
        if (!known || (!anySalary && !anyPayment && !alone))
            return;
        namedAlone_ |= alone;

        if (options_.emetteurParEtablissement)
            writeSender(eta_.operator->());
        writeSiteHeader();
        if (!anySalary && !anyPayment)
            return;
        bool negatives = false;
        if (anySalary) {
            if (full_)
                writeRisks();
            for (const F_DAS& das : employees)
                negatives |= writeEmployee(das);
        }
        if (anyPayment) {
            for (const F_DASHONO& fee : fees)
                writeFee(fee);
        }
        writeSiteTotals(negatives);
        if (options_.emetteurParEtablissement)
            writeGrandTotals();
    }

    void writeSiteHeader()
    {
        const F_ETA& e = eta_;
        EnregistrementDAS record(u"TD020A", 4);
        identify(record);
        missing(3, Zone::Siren, e.ET_SIREN.text() + e.ET_NIC);
        record.place(23, 9, ifFull(e.ET_SIREN));
        record.place(32, 5, ifFull(e.ET_NIC));
        record.place(37, 5, e.ET_CodeNAF2008);
        const QString former = e.ZR_ET_Filler1.text() + e.ZR_ET_Filler2;
        if (full_ && !former.isEmpty()) {
            record.place(42, 9, e.ZR_ET_Filler1);
            record.place(51, 5, e.ZR_ET_Filler2);
        } else {
            record.place(42, 14, QString(14, '0'));
        }
        record.place(56, 4, ifFull(e.KE_URSAFF));
        record.place(60, 20, ifFull(e.No_Cotisant));
        record.place(80, 17, ifFull(e.ET_CRAM));
        record.place(97, 50, e.ET_Intitule);
        placeAddress(record, 147, e.ET_Adr, orZeros(e.ET_CodeInseeCommune));
        checkInsee(e.ET_CodeInseeCommune, 0);
        missing(2, Zone::Commune, e.ET_Adr.Commune.text() + e.ET_Adr.BureauDistributeur);
        if (full_) {
            missing(3, Zone::Siret, e.ET_NIC);
            missing(0, Zone::Naf, e.ET_CodeNAF2008);
            missing(3, Zone::Urssaf, e.KE_URSAFF);
            missing(3, Zone::RaisonSociale, e.ET_Intitule);
            missing(3, Zone::CodePostal, e.ET_Adr.CodePostal);
        }
        if (!DECL_UT_QueDesChiffres(e.ET_Adr.CodePostal))
            anomaly(3, Anomalie::CodeIncorrect, Zone::CodePostal);
        record.place(276, 40, e.ET_Activite);
        missing(0, Zone::Activite, e.ET_Activite);
        if (!full_)
            record.place(361, 8, blanks(8), 8);
        const bool indicators[] = {e.ET_TaxeSurSalaire == 0, e.ET_AssujTaxeProf != 0,
                                   e.ET_AssujFormationProf != 0, e.ET_ContribSupplemDApprent != 0};
        for (int rank = 0; rank < int(std::size(indicators)); ++rank)
            record.place(361 + rank, 1, indicators[rank] ? "I" : "N");
        ++result_.etablissements;
        add(record);
    }

    void checkInsee(const QString& code, int degree)
    {
        if (!DECL_UT_QueDesChiffres(code) && !isCorsican(code))
            anomaly(degreeIfFull(degree), Anomalie::CodeIncorrect, Zone::CodeInsee);
    }

    // The accident risk groups, five to a record; the first one always.
    void writeRisks()
    {
        writeRisks(current_.DE_Code_, 0);
        const auto others = openFile<F_DAS2SUITE>();
        PrepareCleSuiteDAS2(others, current_.ET_Code, 0);
        for (const F_DAS2SUITE& suite : recordsFromKey(others, 1)) {
            if (suite.ET_Code != current_.ET_Code)
                break;
            writeRisks(suite.DE_Code_, suite.DE_Bloc * groupesParFiche);
        }
    }

    void writeRisks(const std::array<TGroupeRisque, groupesParFiche>& groups, int offset)
    {
        constexpr int groupWidth = 80;
        const auto& rates = eta_->ET_.AT_;
        const bool noCode = std::ranges::all_of(
            rates, [](const TTarifAT& each) { return each.CodeRisque.isBlank(); });
        EnregistrementDAS record(u"TD130A", 4);
        identify(record);
        for (int rank = 0; rank < groupesParFiche; ++rank) {
            const TTarifAT& rate = rates[offset + rank];
            TGroupeRisque group = groups[rank];
            const bool coded = !rate.CodeRisque.isBlank();
            const int start = 23 + rank * groupWidth;
            const QString none = noCode && offset == 0 ? "99999" : "00000";
            if (coded)
                checkRisk(rate, group);
            else if (group.BaseDAS2 != 0)
                anomaly(3, Anomalie::RisqueIncorrect, Zone::BaseAT);
            if (!coded || rate.Taux == 0) {
                group.BaseDAS2 = 0;
                group.Trimestre1 = group.Trimestre2 = group.Trimestre3 = group.Trimestre4 = 0;
            }
            record.place(start, 2, zeroLed(rate.Section, 2));
            record.place(start + 2, 5, coded ? rate.CodeRisque.text() : none);
            record.place(start + 7, 1, rate.CodeBureau);
            record.place(start + 8, 5, coded ? amount(5, rate.Taux, 2) : none);
            record.place(start + 13, 12, amount(12, coded ? group.BaseDAS2.get() : 0));
            const int quarters[] = {group.Trimestre1, group.Trimestre2, group.Trimestre3,
                                    group.Trimestre4};
            for (int quarter = 0; quarter < int(std::size(quarters)); ++quarter)
                record.place(start + 37 + 6 * quarter, 6, zeroPadded(quarters[quarter], 6));
            record.place(start + 61, 6, zeroPadded(coded ? int(group.Moyenne) : 0, 6));
            record.place(start + 67, 3, amount(3, coded ? group.Hebdo.get() : 0, 1));
            record.place(start + 70, 10, amount(10, coded ? group.TotalTravaillees.get() : 0));
        }
        add(record);
    }

    void checkRisk(const TTarifAT& rate, const TGroupeRisque& group)
    {
        const QString code = rate.CodeRisque;
        missing(3, Zone::SectionAT, rate.Section);
        if (code.size() != 5 || !DECL_UT_QueDesChiffres(code.left(3)) || !code[3].isLetter() ||
            !code[4].isLetter())
            anomaly(3, Anomalie::RisqueIncorrect, Zone::SectionAT);
        if (rate.Taux == 0)
            anomaly(3, Anomalie::TauxAT, Zone::BaseAT);
        const std::pair<int, double> needed[] = {{Zone::BaseAT, group.BaseDAS2},
                                                 {Zone::EffectifMoyen, double(group.Moyenne)},
                                                 {Zone::Heures, group.TotalTravaillees}};
        for (const auto& [zone, value] : needed)
            missing(3, zone, value == 0 ? "" : "x");
        missing(0, Zone::HeuresHebdo, group.Hebdo == 0 ? "" : "x");
    }

    // --- An employee

    // True when he also has a record of negative amounts.
    bool writeEmployee(const F_DAS& das)
    {
        who_ = QString("%1 %2").arg(das.SA_Matricule.text().trimmed(), das.SA_No_Salarie.text());
        PrepareCleFichePersonnel(fiche_, das.SA_NumeroSal);
        if (!found(SCHERCHER(fiche_, 1))) {
            if (tooLong_.isEmpty())
                tooLong_ = LibelleCodeC(6608).arg(who_);
            return false;
        }
        EnregistrementDAS record(u"TD200A", 5);
        identify(record);
        placeIdentity(record, das, false);
        placeSituation(record, das);
        placePay(record, das);
        add(record);
        ++result_.salaries;

        const bool below = das.DS_Assiette < 0 || das.DS_BaseDAS < 0 || das.DS_BaseCsg < 0 ||
                           std::ranges::any_of(das.DS_CasPart_ | std::views::take(casDeclares),
                                               [](const auto& part) {
                                                   return part.RemPlafonne < 0 || part.Taux < 0;
                                               });
        if (full_ && below)
            writeNegatives(das);
        return full_ && below;
    }

    void placeNumber(EnregistrementDAS& record, const F_DAS& das, bool negatives)
    {
        const QString given = fiche_->FP_Secu_.Numero.text();
        const QString number = DECL_UT_NumeroSecu(given);
        missing(negatives ? 0 : 2, Zone::NumeroSecu, given);
        if (!given.isEmpty() && !negatives) {
            if (number[0] != '1' && number[0] != '2')
                anomaly(3, Anomalie::Sexe, Zone::NumeroSecu);
            if (!DECL_UT_QueDesChiffres(number.right(3)))
                anomaly(3, Anomalie::OrdreIncorrect, Zone::NumeroSecu);
        }
        if (number.mid(1, 2) == "00")
            anomaly(2, Anomalie::AnneeDeNaissance, Zone::NumeroSecu);
        record.place(33, 13, number);
        const QString key = das.DS_CleSecu;
        record.place(46, 2, key.size() == 2 ? key : "00");
    }

    // Positions 23 to 332, the same in both records.
    void placeIdentity(EnregistrementDAS& record, const F_DAS& das, bool negatives)
    {
        const F_RENSSAL& f = fiche_;
        record.place(23, 10, ifFull(f.SA_Matricule));
        placeNumber(record, das, negatives);
        const auto& birth = f.FP_Naissance_;
        if (full_)
            record.place(48, 6,
                         birth.Date == 0 ? "000000" : toQDate(birth.Date).toString("ddMMyy"));
        else
            record.place(
                48, 8, birth.Date == 0 ? "00000000" : toQDate(birth.Date).toString("ddMMyyyy"), 2);
        record.place(54, 2, birth.Departement);
        record.place(56, 3, zeroLed(birth.CodeCommune, 3));
        record.place(59, 26, birth.Commune);

        constexpr int civilites = 200;
        const auto& who = f.FP_Identite_;
        const bool madame = who.Civilite == 1;
        record.place(85, 3, LibelleCodeTable(civilites, who.Civilite + 1));
        record.place(88, 30, DECL_UT_NomDeNaissance(fiche_));
        record.place(118, 20, firstNames());
        record.place(138, 30, madame ? who.Nom.text() : QString());
        missing(3, Zone::Nom, who.Nom.text() + who.Prenom);
        if (!negatives)
            checkNames();

        placeAddress(record, 168, f.FP_Adr_, orZeros(f.FP_CodeInseeCommune));
        checkInsee(f.FP_CodeInseeCommune, 2);
        missing(2, Zone::Commune, f.FP_Adr_.Commune.text() + f.FP_Adr_.BureauDistributeur);
        missing(2, Zone::CodePostal, f.FP_Adr_.CodePostal);
        if (f.FP_Adr_.CodePostal.text().size() < 5)
            record.place(265, 5, "00000");
        if (!negatives) {
            if (hasDigit(f.FP_Adr_.Commune))
                anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Commune);
            if (hasDigit(f.FP_Adr_.BureauDistributeur))
                anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Bureau);
        }
        record.place(297, 30, f.FP_Affectation_.EmploiOccupe);
        missing(2, Zone::Emploi, f.FP_Affectation_.EmploiOccupe);
        record.place(327, 4, f.FP_DAS_.CodeINSEE);
        if (full_) {
            constexpr int nationalites = 4;
            const bool french =
                TABLE_ChercheCode(tables_, nationalites, zeroPadded(f.FP_.Nation, 3)) &&
                !tables_->TA_CodeBilanSocial.isBlank();
            record.place(331, 1, french ? " " : "E");
        } else {
            record.place(331, 1, letterIf(das.DS_NAvantagesNature.text().contains('C'), "C"));
        }
        record.place(332, 1, full_ ? choice(f.FP_DAS_.CategProfessionnelle, {"C", "D", "A"}) : " ");
    }

    // Both when they fit.
    QString firstNames() const
    {
        const QString first = fiche_->FP_Identite_.Prenom;
        const QString second = fiche_->FP_Identite_.Prenom2;
        constexpr int width = 20;
        if (second.isEmpty() || second.size() >= width - first.size())
            return first;
        const auto joins = [](QChar sign) { return sign == '\'' || sign == '-'; };
        const bool joined = first.isEmpty() || joins(first.back()) || joins(second.front());
        return first + (joined ? "" : " ") + second;
    }

    void checkNames()
    {
        const auto& who = fiche_->FP_Identite_;
        const bool madame = who.Civilite == 1;
        if (hasDoubleSign(madame ? who.NomJeuneFille : who.Nom))
            anomaly(3, Anomalie::TiretDouble, Zone::Nom);
        if (madame && who.NomJeuneFille.isEmpty())
            remark(0, LibelleCodeC(Anomalie::NonRenseignee) + LibelleCodeC(Zone::NomDeNaissance));
        if (hasDoubleSign(who.Prenom) || hasDoubleSign(who.Prenom2) || hasDoubleSign(firstNames()))
            anomaly(3, Anomalie::TiretDouble, Zone::Prenoms);
        if (madame && hasDoubleSign(who.Nom))
            anomaly(3, Anomalie::TiretDouble, Zone::NomUsage);
        if (!full_)
            missing(0, Zone::Prenom, who.Prenom.text() + who.Prenom2);
    }

    void placeSituation(EnregistrementDAS& record, const F_DAS& das)
    {
        const auto& d = fiche_->FP_DAS_;
        const auto& fiscal = fiche_->FP_Fiscales_;
        constexpr int sansPeriode = 4;
        const Periode stays[] = {{das.DS_PeriodeDebutDas1, das.DS_PeriodeFinDas1},
                                 {das.DS_PeriodeDebutDas2, das.DS_PeriodeFinDas2}};
        QString dates[] = {"0000", "0000", "0000", "0000"};
        int position = 0;
        for (const Periode& stay : stays) {
            if (stay.debut == 0 || (stay.fin != 0 && stay.fin < period_.debut))
                continue;
            const DayNumber first = std::max(stay.debut, period_.debut);
            const DayNumber last = stay.fin != 0 ? std::min(stay.fin, period_.fin) : period_.fin;
            dates[position++] = dayMonth(first);
            dates[position++] = dayMonth(std::max(first, last));
        }
        if (d.Cipdz == sansPeriode)
            dates[0] = dates[1] = "9999";
        else if (position == 0)
            missing(3, Zone::Presence, {});
        for (int rank = 0; rank < int(std::size(dates)); ++rank)
            record.place(333 + 4 * rank, 4, dates[rank]);
        record.place(349, 2, ifFull(das.DS_MoisPlusEt1200));
        record.place(351, 1, choice(d.Cipdz, {"C", "I", "P", "D", "Z"}));
        record.place(352, 1,
                     fiscal.TravailALetranger ? "E" : letterIf(fiscal.TravailFrontalier, "F"));
        const DayNumber exit = d.DateSortie_2 != 0   ? d.DateSortie_2
                               : d.DateEntree_2 == 0 ? d.DateSortie_1
                                                     : Day();
        record.place(353, 1, letterIf(exit != 0 && exit <= period_.fin, "D"));
    }

    void placePay(EnregistrementDAS& record, const F_DAS& das)
    {
        const auto& fiscal = fiche_->FP_Fiscales_;
        if (full_) {
            placeBases(record, das);
            placeElection(record);
        } else {
            record.place(354, 80, {});
        }
        if (das.DS_NonDeduites < 0) {
            site_[NonDeduitesNegatives] += das.DS_NonDeduites;
            remark(0, LibelleCodeC(Zone::NonDeduitNegatif));
        }
        const auto& other = das.DS_CasPart_[autresRevenus];
        record.place(434, 7, positive(7, das.DS_NonDeduites, NonDeduites));
        record.place(441, 7, positive(7, other.RemPlafonne, AutresRevenus));
        record.place(448, 7, positive(7, das.DS_Expatriation, AutresRevenus));
        record.place(455, 7, positive(7, das.DS_VAvantagesNature, Avantages));
        const QString benefits = das.DS_NAvantagesNature;
        int position = 462;
        for (const char* const letter : {"N", "L", "V", "A", "T"})
            record.place(position++, 1, letterIf(benefits.contains(letter), letter));
        record.place(467, 6, positive(6, das.DS_RetenueSurSalaire));
        record.place(473, 1, letterIf(fiscal.AuPourboire, "P"));
        record.place(474, 7, positive(7, das.DS_FraisProfessionnels, Frais));
        position = 481;
        int bit = 0;
        for (const char* const letter : {"F", "R", "P", "D"})
            record.place(position++, 1, letterIf(fiscal.EnCharge_.Modalite >> bit++ & 1, letter));
        record.place(485, 6, positive(6, das.DS_ChequesVacances, Cheques));
        record.place(491, 4, ifFull("0000"));
        record.place(495, 1, " ");
        record.place(496, 7, positive(7, das.DS_TotalImposable, Imposable));
        placePayer(record, das);
        record.place(523, 6, positive(6, das.DS_RetenueSource, Retenue));
        record.place(529, 6, positive(6, das.DS_ImputPlafondEpargneRetraite));
        record.place(535, 1, full_ ? scheme(das) : " ");
        record.place(536, 1, das.DS_CodeAbsenceMontant);
        record.place(539, 7, full_ ? positive(7, das.DS_BaseCsg, Csg) : QString());
        record.placeFixe(546, 7, positive(7, das.DS_RevenusDActivite, AutresRevenus));
        record.placeFixe(553, 4, positive(4, das.DS_HeureSalarie));
        record.placeFixe(557, 7, positive(7, das.DS_AutresRevenusNetsImp, AutresRevenus));
        record.placeFixe(564, 6, positive(6, other.Taux));
        record.placeFixe(570, 7, amount(7, das.DS_RemunerationHSEtHCExo));
        site_[HeuresExonerees] += ArrondiDecimales(0, das.DS_RemunerationHSEtHCExo);
        record.placeFixe(577, 7, amount(7, das.DS_SommesProvenantDUnCET));
    }

    void placeBases(EnregistrementDAS& record, const F_DAS& das)
    {
        record.place(354, 7, positive(7, das.DS_Assiette, Assiette));
        record.place(361, 7, positive(7, das.DS_BaseDAS, BaseDAS));
        if (das.DS_BaseDAS > das.DS_Assiette)
            missing(2, Zone::BasePlafonnee, {});
        for (int cas = 0; cas < casDeclares; ++cas) {
            const auto& part = das.DS_CasPart_[cas];
            const bool below = part.RemPlafonne < 0 || part.Taux < 0;
            record.place(368 + 11 * cas, 4, below ? "0000" : amount(4, part.Taux, 2));
            record.place(372 + 11 * cas, 7,
                         below ? QString(7, '0') : positive(7, part.RemPlafonne, CasParticuliers));
        }
        const auto same = std::ranges::find_if(
            das.DS_CasPart_ | std::views::take(casDeclares),
            [&](const auto& part) { return part.RemPlafonne == das.DS_BaseDAS; });
        const auto rank = same - das.DS_CasPart_.begin();
        if (das.DS_BaseDAS != 0 && rank < casDeclares)
            remark(3, LibelleCodeC(Anomalie::EgaleAuCas) + " " + QString::number(rank + 1));
    }

    void placeElection(EnregistrementDAS& record)
    {
        const auto& election = fiche_->FP_Election_;
        const bool votes = election.College < 2;
        record.place(423, 5, {});
        record.place(428, 2, choice(election.College, {"01", "02"}, "00"));
        record.place(430, 2,
                     votes ? choice(election.Section, {"01", "02", "03", "04", "05"}, "04") : "00");
        record.place(432, 2, votes ? "01" : "00");
    }

    // One who has several records is taxed in one of them, on the bases of all.
    void placePayer(EnregistrementDAS& record, const F_DAS& das)
    {
        const Person& person = persons_[identityOf(das)];
        QString code;
        double base1 = 0;
        double base2 = 0;
        switch (das.DS_AgglomerantPayeur) {
        case 0:
            base1 = das.DS_BaseImposableTaux1;
            base2 = das.DS_BaseImposableTaux2;
            break;
        case 1:
            code = "A";
            [[fallthrough]];
        case 3:
            base1 = person.base1;
            base2 = person.base2;
            break;
        case 2: {
            const auto payer = openFile<F_ETA>();
            if (!person.payer.isEmpty() && ChercheEtablissement(payer, person.payer))
                code = "P" + payer->ET_NIC.text();
            break;
        }
        }
        record.place(503, 6, code);
        record.place(509, 7, positive(7, base1, Imposable1));
        record.place(516, 7, positive(7, base2, Imposable2));
    }

    QString scheme(const F_DAS& das)
    {
        const auto cases = das.DS_CasPart_ | std::views::take(casDeclares);
        const int regime = fiche_->FP_DAS_.RegimeSecu;
        if (regime == 1 && std::ranges::none_of(cases, [](const auto& part) {
                return part.RemPlafonne != 0 && part.Taux != 0;
            }))
            remark(3, LibelleCodeC(Anomalie::RegimeSansCas));
        if (regime == 2 &&
            std::ranges::any_of(cases, [](const auto& part) { return part.RemPlafonne != 0; }))
            remark(3, LibelleCodeC(Anomalie::RegimeAvecCas));
        return choice(regime, {"1", "2", "3"});
    }

    // What was taken back from him.
    void writeNegatives(const F_DAS& das)
    {
        const F_RENSSAL& f = fiche_;
        EnregistrementDAS record(u"TD202A", 5);
        identify(record);
        placeIdentity(record, das, true);
        record.place(333, 18, "999999990000000000");
        record.place(351, 1, choice(f.FP_DAS_.Cipdz, {"C", "I", "P", "D", "Z"}));
        record.place(352, 1,
                     f.FP_Fiscales_.TravailALetranger
                         ? "E"
                         : letterIf(f.FP_Fiscales_.TravailFrontalier, "F"));
        record.place(353, 1,
                     letterIf(f.FP_DAS_.DateSortie_2 != 0 ||
                                  (f.FP_DAS_.DateSortie_1 != 0 && f.FP_DAS_.DateEntree_2 == 0),
                              "D"));
        record.place(354, 7, negative(7, das.DS_Assiette, NegAssiette));
        record.place(361, 7, negative(7, das.DS_BaseDAS, NegBaseDAS));
        double cases = 0;
        for (int cas = 0; cas < casDeclares; ++cas) {
            const auto& part = das.DS_CasPart_[cas];
            const bool below = part.RemPlafonne < 0 || part.Taux < 0;
            record.place(368 + 11 * cas, 4, below ? amount(4, std::abs(part.Taux), 2) : "0000");
            record.place(372 + 11 * cas, 7,
                         below ? amount(7, std::abs(part.RemPlafonne)) : QString(7, '0'));
            if (below)
                site_[NegCas] += ArrondiDecimales(0, part.RemPlafonne);
            cases += std::min(part.RemPlafonne.get(), 0.0);
        }
        if (cases < 0 && das.DS_BaseDAS > cases)
            remark(3, LibelleCodeC(Anomalie::CasNegatifs));
        record.place(423, 11, QString(11, '0'));
        record.place(434, 7, negative(7, das.DS_NonDeduites));
        record.place(441, 7, QString(7, '0'));
        record.place(448, 7, negative(7, das.DS_Expatriation));
        record.place(455, 7, negative(7, das.DS_VAvantagesNature));
        record.place(462, 4, {});
        record.place(467, 6, negative(6, das.DS_RetenueSurSalaire));
        record.place(473, 1, {});
        record.place(474, 7, negative(7, das.DS_FraisProfessionnels));
        record.place(481, 4, {});
        record.place(485, 6, negative(6, das.DS_ChequesVacances));
        record.place(491, 4, "0000");
        record.place(495, 1, {});
        record.place(496, 7, negative(7, das.DS_TotalImposable));
        record.place(503, 6, {});
        record.place(509, 14, QString(14, '0'));
        record.place(523, 6, negative(6, das.DS_RetenueSource));
        record.place(535, 1, choice(f.FP_DAS_.RegimeSecu, {"1", "2", "3"}));
        const QString absence = das.DS_CodeAbsenceMontant;
        record.place(536, 1,
                     absence == "A"                     ? "S"
                     : absence == "D"                   ? "P"
                     : absence == "P" || absence == "S" ? absence
                                                        : " ");
        const QString attached = das.DS_AnneeRattache;
        record.place(537, 2, attached == QString::number(year_).right(2) ? QString() : attached);
        record.place(539, 7, negative(7, das.DS_BaseCsg, NegCsg));
        record.place(546, 7, {});
        record.place(553, 4, negative(4, das.DS_HeureSalarie));
        add(record);
        ++result_.salariesNegatifs;
    }

    // --- A beneficiary of fees

    void writeFee(const F_DASHONO& fee)
    {
        const auto beneficiaire = openFile<F_BEN>();
        PrepareCleBeneficiaire(beneficiaire, fee.BN_Beneficiaire);
        who_ = fee.BN_Beneficiaire;
        if (!found(SCHERCHER(beneficiaire, 1))) {
            if (tooLong_.isEmpty())
                tooLong_ = LibelleCodeC(6608).arg(who_);
            return;
        }
        const F_BEN& b = beneficiaire;
        EnregistrementDAS record(u"TD210A", 4);
        identify(record);
        record.place(23, 9, b.BN_Siren.text().leftJustified(9, '0'));
        record.place(32, 5, b.BN_Nic.text().leftJustified(5, '0'));
        record.place(37, 30, b.BN_Nom);
        record.place(67, 20, b.BN_Prenom);
        record.place(87, 50, b.BN_RaisonSocial);
        record.place(137, 30, b.BN_Activite);
        placeAddress(record, 167, b.BN_Adr, "00000");
        const QString postal = b.BN_Adr.CodePostal;
        if (postal.size() < 5)
            record.place(264, 5, "00000");
        checkBeneficiary(b);

        int position = 296;
        int total = Honoraires;
        for (Real F_DASHONO::*const sum : honoraires) {
            record.place(position, 10, amount(10, fee.*sum));
            site_[total++] += ArrondiDecimales(0, fee.*sum);
            position += 10;
        }
        if (fee.DH_AvantageEnNature > 0) {
            const QString kinds = b.BN_NatureAvantage;
            for (const char* const letter : {"N", "L", "V", "A"})
                record.place(position++, 1, letterIf(kinds.contains(letter), letter));
            record.place(position, 1, letterIf(b.BN_OutilsIssusDesNTIC, "T"));
        } else {
            record.place(406, 5, {});
        }
        const bool allowance = fee.DH_Indemnite > 0;
        record.place(411, 1, letterIf(allowance && b.BN_Modalite & 1, "F"));
        record.place(412, 1, letterIf(allowance && b.BN_Modalite & 2, "R"));
        record.place(413, 1, letterIf(allowance && b.BN_Modalite & 4, "P"));
        record.place(414, 1, letterIf(b.BN_Taux & 1, "R"));
        record.place(415, 1, letterIf(b.BN_Taux & 2, "D"));
        record.place(416, 10, amount(10, fee.DH_TVANette));
        add(record);
        ++result_.beneficiaires;
    }

    void checkBeneficiary(const F_BEN& b)
    {
        const QString name = b.BN_Nom;
        const bool readable = std::ranges::any_of(
            name, [](QChar c) { return c.isLetterOrNumber() && c.toUpper() != 'X'; });
        if (b.BN_TypePersonne && !readable)
            remark(3, LibelleCodeC(Anomalie::NomIncorrect));
        if (!full_ && !name.isEmpty())
            missing(0, Zone::Prenom, b.BN_Prenom);
        missing(2, Zone::Commune, b.BN_Adr.Commune.text() + b.BN_Adr.BureauDistributeur);
        const QString postal = b.BN_Adr.CodePostal;
        missing(2, Zone::CodePostal, postal);
        if (full_ && !DECL_UT_QueDesChiffres(postal) && !isCorsican(postal))
            anomaly(2, Anomalie::CodeIncorrect, Zone::CodePostal);
        if (hasDigit(b.BN_Adr.Commune))
            anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Commune);
        if (hasDigit(b.BN_Adr.BureauDistributeur))
            anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Bureau);
    }

    // --- Totals

    // From `position` on, `count` totals of 12 characters.
    void placeTotals(EnregistrementDAS& record, int position, const Totaux& totals, int first,
                     int count)
    {
        for (int rank = 0; rank < count; ++rank)
            record.place(position + 12 * rank, 12, amount(12, totals[first + rank]));
    }

    void writeSiteTotals(bool negatives)
    {
        who_ = QString("%1 %2").arg(current_.ET_Code.text().trimmed(), eta_->ET_Intitule.text());
        const bool fees = current_.DE_TypeDas == 1 || current_.DE_TypeDas == 4;
        site_[TaxeSalaire] = current_.DE_Deposant && !fees ? current_.DE_TaxeSalaire.get() : 0;
        site_[Effectifs] = fees ? 0 : int(current_.DE_Effectifs);
        site_[Formation] = current_.DE_BaseImposable_TACDA;
        site_[Formation + 1] = current_.DE_BaseImposable_FPC_Moins10;
        site_[Formation + 2] = current_.DE_BaseImposable_FPCCDD;
        site_[Formation + 3] = current_.DE_ContribSupplDApprentissage;

        EnregistrementDAS record(u"TD300A", 5);
        identify(record);
        if (full_)
            placeTotals(record, 23, site_, Assiette, 3);
        else
            record.place(23, 36, {});
        placeTotals(record, 59, site_, NonDeduites, 9);
        placeTotals(record, 167, site_, Honoraires, 11);
        placeTotals(record, 311, site_, TaxeSalaire, 1);
        placeTotals(record, 323, site_, full_ ? Csg : HeuresExonerees, 1);
        record.place(335, 6, amount(6, site_[Effectifs]));
        placeTotals(record, 341, site_, Formation, 4);
        record.place(475, 50, (options_.nom + " " + options_.prenom).trimmed());
        record.place(525, 10, options_.renseignements);
        record.place(535, 60, options_.texte);
        add(record);
        if (negatives) {
            EnregistrementDAS below(u"TD302A", 5);
            identify(below);
            placeNegatives(below, 23, 323, 335, site_);
            below.place(475, 30, options_.nom);
            below.place(505, 20, options_.prenom);
            below.place(525, 39, options_.renseignements);
            add(below);
            anyNegative_ = true;
        }
        for (int total = 0; total < NbTotaux; ++total)
            sender_[total] += site_[total];
        site_ = {};
    }

    // The three bases, zeros up to that of the CSG, then a headcount of none.
    void placeNegatives(EnregistrementDAS& record, int bases, int csg, int headCount,
                        const Totaux& totals)
    {
        for (int rank = 0; rank < 3; ++rank)
            record.place(bases + 12 * rank, 12, amount(12, std::abs(totals[NegAssiette + rank])));
        record.place(bases + 36, 240, QString(240, '0'));
        record.place(csg - 12, 12, QString(12, '0'));
        record.place(csg, 12, amount(12, std::abs(totals[NegCsg])));
        record.place(headCount, 6, "000000");
        record.place(headCount + 6, 12, {});
    }

    void writeGrandTotals()
    {
        who_ = LibelleCodeC(6605);
        const int sites = result_.etablissements - counted_.etablissements;
        EnregistrementDAS record(u"TD310A", 4);
        record.place(1, 9, eta_->ET_SIREN);
        if (!full_)
            record.place(20, 2, "99", 2);
        record.place(23, 5, zeroPadded(sites, 5));
        record.place(28, 6, zeroPadded(result_.salaries - counted_.salaries, 6));
        record.place(34, 6, zeroPadded(result_.beneficiaires - counted_.beneficiaires, 6));
        placeTotals(record, 40, sender_, Assiette, 12);
        placeTotals(record, 184, sender_, Honoraires, 11);
        placeTotals(record, 328, sender_, TaxeSalaire, 1);
        placeTotals(record, 340, sender_, full_ ? Csg : HeuresExonerees, 1);
        record.place(352, 6, amount(6, sender_[Effectifs]));
        placeTotals(record, 358, sender_, Formation, 4);
        add(record);
        if (anyNegative_) {
            EnregistrementDAS below(u"TD312A", 4);
            below.place(1, 9, eta_->ET_SIREN);
            placeNegatives(below, 40, 340, 352, sender_);
            below.place(23, 5, "00000");
            below.place(28, 6, zeroPadded(result_.salariesNegatifs - counted_.salariesNegatifs, 6));
            below.place(34, 6, "000000");
            add(below);
        }
        result_.totaux[0] += sender_[NonDeduites];
        result_.totaux[1] += sender_[Assiette] + sender_[NegAssiette];
        result_.totaux[3] += sender_[Csg] + sender_[NegCsg];
        result_.totaux[4] += std::abs(sender_[NonDeduitesNegatives]);
        counted_ = {.refus = {},
                    .contenu = {},
                    .remarques = {},
                    .etablissements = result_.etablissements,
                    .salaries = result_.salaries,
                    .salariesNegatifs = result_.salariesNegatifs,
                    .beneficiaires = result_.beneficiaires};
        sender_ = {};
        anyNegative_ = false;
    }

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
    QString who_;
    QString tooLong_;
    FichierDAS result_;
    FichierDAS counted_; // what the totals already written include
};

} // namespace

FichierDAS BDAS_G_ConstruitFichier(const OptionsFichierDAS& options)
{
    return Redaction(options).run();
}

QString BDAS_G_CheminFichier(bool blocsCourts)
{
    const auto parametres = openFile<F_DAS0>();
    const int year = ChargeParametresDAS(parametres) ? int(parametres->D0_AnneeDeclaree) : 0;
    return productPath("TRANSFERT/") + (blocsCourts ? "SIRZN" : "DADS") +
           zeroPadded(year % 100, 2) + ".TXT";
}

QString BDAS_G_EcritFichier(const FichierDAS& fichier, const QString& chemin, bool blocsCourts)
{
    StagedFile file(chemin, fichier.contenu);
    if (!file.publish())
        return file.failure();
    const auto parametres = openFile<F_DAS0>();
    Transaction transaction(parametres);
    if (!ChargeParametresDAS(parametres))
        return LibelleCodeC(6609);
    const QTime now = QTime::currentTime();
    constexpr int written_ = 7;
    TDateHeure& stamp = parametres->DO_.DateHeure[written_];
    stamp.date = DonneDateDuJour();
    stamp.heure = now.hour() * 10000 + now.minute() * 100 + now.second();
    parametres->D0_TypeFichierGenere = blocsCourts ? 2 : 1;
    return written(SMODIFIER(parametres)) && transaction.commit() ? QString() : LibelleCodeC(6609);
}

} // namespace ravo

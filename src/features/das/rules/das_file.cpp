#include "features/das/rules/das_file.h"

#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_DAS2SUITE.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/datamodel/tables/lookups.h"
#include "core/platform/paths.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_preparation.h"
#include "features/das/rules/das_writing.h"
#include <QDir>

namespace ravo {
namespace das_writing {
namespace {

constexpr int positionDuCinq = 5;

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

// The names of the kinds of establishments that a content declares.
QStringList typesOf(ModeDAS mode)
{
    constexpr int types = 6603;
    constexpr int count = 7;
    QStringList names;
    for (int type = 0; type < count; ++type) {
        if (declaresEmployees(mode, type, true) || declaresFees(mode, type))
            names += LibelleCodeTable(types, type + 1);
    }
    return names;
}

bool isCorsican(const QString& code)
{
    return code.startsWith("2A") || code.startsWith("2B");
}

} // namespace

FichierDAS Redaction::run()
{
    const ReadGuard reads;
    if (!ChargeParametresDAS(parametres_) || parametres_->D0_AnneeDeclaree == 0)
        return refuse(LibelleCodeC(Texte::NonPrepares));
    year_ = parametres_->D0_AnneeDeclaree;
    period_ = {parametres_->D0_DebutPeriode, parametres_->D0_FinPeriode};
    load();
    if (const QString old = partsOfAnotherYear(); !old.isEmpty())
        return refuse(LibelleCodeC(Texte::AutreAnnee).arg(old).arg(year_));
    if (const QString left = leftOut(); !left.isEmpty())
        return refuse(LibelleCodeC(Texte::SansEtablissement).arg(left));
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
        return refuse(LibelleCodeC(Texte::LectureIncomplete));
    if (!abandoned_.isEmpty())
        return refuse(abandoned_);
    if (result_.salaries + result_.beneficiaires == 0 && !namedAlone_)
        return refuse(
            LibelleCodeC(Texte::RienADeclarer).arg(typesOf(options_.mode).join(" » ou « ")));
    return std::move(result_);
}

void Redaction::load()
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
        person.together |= das.DS_AgglomerantPayeur == 1 || das.DS_AgglomerantPayeur == 3;
    }
    for (const F_DASHONO& fee : records(openFile<F_DASHONO>(), 1))
        fees_[fee.ET_Etablissement].push_back(fee);
}

// What holds records, but was not prepared with the others since the year began.
QString Redaction::partsOfAnotherYear() const
{
    constexpr int partsOfTheDeclaration = 6601;
    const bool fees = options_.mode != ModeDAS::Salaires && !fees_.empty();
    const bool employees = options_.mode != ModeDAS::HonorairesSeuls && !employees_.empty();
    QStringList old;
    for (const auto& [part, held, step] :
         {std::tuple(PartieDAS::Salaries, employees, int(EtapeDeclaration::SalariesPrepares)),
          {PartieDAS::Etablissements, !sites_.empty(), EtapeDeclaration::EtablissementsPrepares},
          {PartieDAS::Honoraires, fees, EtapeDeclaration::HonorairesPrepares}}) {
        if (held && parametres_->DO_.DateHeure[step].date == 0)
            old += LibelleCodeTable(partsOfTheDeclaration, int(part) + 1);
    }
    return old.join(" », « ");
}

// Who is declared by an establishment that was not prepared.
QString Redaction::leftOut() const
{
    QStringList names;
    const auto isPrepared = [this](const QString& code) {
        return std::ranges::find(sites_, code, [](const F_DAS2& site) {
                   return site.ET_Code.text();
               }) != sites_.end();
    };
    for (const auto& [code, employees] : employees_) {
        for (const F_DAS& das : employees) {
            if (!isPrepared(code))
                names += matriculeEtNom(das.SA_Matricule, das.SA_No_Salarie);
        }
    }
    for (const auto& [code, fees] : fees_) {
        for (const F_DASHONO& fee : fees) {
            if (!isPrepared(code))
                names += fee.BN_Beneficiaire.text().trimmed();
        }
    }
    constexpr int readable = 12;
    const qsizetype others = names.size() - readable;
    return names.mid(0, readable).join(", ") + (others > 0 ? QString(" (+ %1)").arg(others) : "");
}

// --- Anomalies
void Redaction::anomaly(int degree, int what, int zone)
{
    remark(degree, LibelleCodeC(what) + " : " + LibelleCodeC(zone));
}

// --- Values
QString Redaction::positive(int width, double value, std::optional<Total> total)
{
    if (value < 0)
        return QString(width, '0');
    if (total)
        site_[*total] += ArrondiDecimales(0, value);
    return amount(width, value);
}

QString Redaction::negative(int width, double value, std::optional<Total> total)
{
    if (value >= 0)
        return QString(width, '0');
    if (total)
        site_[*total] += ArrondiDecimales(0, value);
    return amount(width, -value);
}

void Redaction::add(const EnregistrementDAS& record)
{
    result_.contenu += full_ ? DECL_UT_EcritBlocs(record.complet(), EnregistrementDAS::tailleBloc)
                             : DECL_UT_EcritBlocs(record.court(), EnregistrementDAS::tailleDonnees);
}

void Redaction::placeYear(EnregistrementDAS& record)
{
    if (full_)
        record.place(17, 2, QString::number(year_).right(2));
    else
        record.place(17, 4, QString::number(year_), 2);
}

void Redaction::identify(EnregistrementDAS& record)
{
    record.place(1, 9, eta_->ET_SIREN);
    record.place(10, 5, eta_->ET_NIC);
    record.place(15, 2, zeroLed(current_.DE_SectionEtablissement, 2));
    placeYear(record);
    record.place(19, 1, QString::number(current_.DE_TypeDas));
}

// --- The sender
void Redaction::writeHeader()
{
    who_ = LibelleCodeC(Texte::Emetteur);
    EnregistrementDAS record(u"TD000A", 1);
    if (!options_.emetteurParEtablissement)
        missing(3, Zone::Siren, options_.siret);
    // 30, 31 and 32 of the block, whose data begin at 9.
    record.place(22, 1, "5");
    record.place(23, 1, options_.mode == ModeDAS::HonorairesSeuls ? "2" : "1");
    record.place(24, 14, options_.siret);
    addWithFive(record);
}

void Redaction::writeEnd(QStringView code)
{
    EnregistrementDAS record(code, 1);
    record.place(22, 1, "5");
    addWithFive(record);
}

void Redaction::addWithFive(const EnregistrementDAS& record)
{
    QString text = record.complet();
    text[positionDuCinq] = '5';
    result_.contenu += DECL_UT_EcritBlocs(text, EnregistrementDAS::tailleBloc);
}

void Redaction::writeSender(const F_ETA* site)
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
                 site ? orZeros(site->ET_CodeInseeCommune) : company.PS_CodeInseeCommune.text());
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
    if (site ||
        (declaring != sites_.end() && ChercheEtablissement(etablissement, declaring->ET_Code))) {
        const F_ETA& sender = site ? *site : *etablissement;
        record.place(232, 9, sender.ET_SIREN);
        record.place(241, 5, sender.ET_NIC);
        placeAddress(record, 251, sender.ET_Adr, orZeros(sender.ET_CodeInseeCommune));
    }
    if (!full_)
        record.place(380, 1, "E");
    const qsizetype start = result_.contenu.size();
    add(record);
    if (result_.estDans)
        return;
    // The first sender, without the name and the address that may be corrected.
    const int identity = 36 + (full_ ? EnregistrementDAS::taillePrefixe : 0);
    result_.estDans = [emetteur = result_.contenu.sliced(start, identity)](
                          const QByteArray& existant) { return existant.contains(emetteur); };
}

// --- An establishment
void Redaction::writeSite(const F_DAS2& site)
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
        remark(0, LibelleCodeC(Texte::SalariesNonDeclares).arg(employees.size()));
    if (!payments && !fees.empty())
        remark(0, LibelleCodeC(Texte::HonorairesNonDeclares).arg(fees.size()));
    if (salaries && employees.empty() && !anyPayment)
        remark(0, LibelleCodeC(Texte::SansSalarie));
    const bool alone = isNamedAlone(options_.mode, type);
    // A head office declares the payroll tax of all, even when it employs nobody itself.
    const bool taxed = site.DE_Deposant && site.DE_TaxeSalaire != 0 && employees.empty() &&
                       declaresEmployees(options_.mode, type, true);
    if (!known || (!anySalary && !anyPayment && !alone && !taxed))
        return;
    namedAlone_ |= alone;

    if (options_.emetteurParEtablissement)
        writeSender(eta_.operator->());
    writeSiteHeader();
    if (!anySalary && !anyPayment && !taxed)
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

void Redaction::writeSiteHeader()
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
    missing(3, Zone::Commune, e.ET_Adr.Commune.text() + e.ET_Adr.BureauDistributeur);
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

void Redaction::checkInsee(const QString& code, int degree)
{
    if (!DECL_UT_QueDesChiffres(code) && !isCorsican(code))
        anomaly(degreeIfFull(degree), Anomalie::CodeIncorrect, Zone::CodeInsee);
}

void Redaction::writeRisks()
{
    writeRisks(current_.DE_Code_, 0);
    const auto others = openFile<F_DAS2SUITE>();
    PrepareCleSuiteDAS2(others, current_.ET_Code, 0);
    for (const F_DAS2SUITE& suite : recordsOf(others, 1, &F_DAS2SUITE::ET_Code))
        writeRisks(suite.DE_Code_, suite.DE_Bloc * groupesParFiche);
}

void Redaction::writeRisks(const std::array<TGroupeRisque, groupesParFiche>& groups, int offset)
{
    constexpr int groupWidth = 80;
    const auto& rates = eta_->ET_.AT_;
    const bool noCode =
        std::ranges::all_of(rates, [](const TTarifAT& each) { return each.CodeRisque.isBlank(); });
    EnregistrementDAS record(u"TD130A", 4);
    identify(record);
    for (int rank = 0; rank < groupesParFiche; ++rank) {
        const TTarifAT& rate = rates[offset + rank];
        TGroupeRisque group = groups[rank];
        const bool coded = !rate.CodeRisque.isBlank();
        const int start = 23 + rank * groupWidth;
        const QString none = noCode && offset == 0 ? "99999" : "00000";
        const bool counted =
            group.Trimestre1 + group.Trimestre2 + group.Trimestre3 + group.Trimestre4 != 0;
        if (coded)
            checkRisk(rate, group);
        else if (group.BaseDAS2 != 0 || counted)
            anomaly(3, Anomalie::RisqueIncorrect, Zone::BaseAT);
        if (!coded || rate.Taux == 0)
            group.Trimestre1 = group.Trimestre2 = group.Trimestre3 = group.Trimestre4 = 0;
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

void Redaction::checkRisk(const TTarifAT& rate, const TGroupeRisque& group)
{
    const QString code = rate.CodeRisque;
    missing(3, Zone::SectionAT, rate.Section);
    if (code.size() != 5 || !DECL_UT_QueDesChiffres(code.left(3)) || !code[3].isLetter() ||
        !code[4].isLetter())
        anomaly(3, Anomalie::RisqueIncorrect, Zone::SectionAT);
    if (!rate.CodeBureau.isBlank() && rate.CodeBureau != "B")
        anomaly(3, Anomalie::CodeIncorrect, Zone::BureauAT);
    if (rate.Taux == 0)
        anomaly(3, Anomalie::TauxAT, Zone::BaseAT);
    const std::pair<int, double> needed[] = {{Zone::BaseAT, group.BaseDAS2},
                                             {Zone::EffectifMoyen, double(group.Moyenne)},
                                             {Zone::Heures, group.TotalTravaillees}};
    for (const auto& [zone, value] : needed)
        missing(3, zone, value == 0 ? "" : "x");
    missing(0, Zone::HeuresHebdo, group.Hebdo == 0 ? "" : "x");
}

// --- A beneficiary of fees
void Redaction::writeFee(const F_DASHONO& fee)
{
    const auto beneficiaire = openFile<F_BEN>();
    PrepareCleBeneficiaire(beneficiaire, fee.BN_Beneficiaire);
    who_ = fee.BN_Beneficiaire;
    if (!found(SCHERCHER(beneficiaire, 1))) {
        abandon(LibelleCodeC(Texte::FicheDisparue).arg(who_));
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
    placeAddress(record, 167, b.BN_Adr, {});
    record.place(233, 5, "00000"); // the code of the town, one place further than elsewhere
    const QString postal = b.BN_Adr.CodePostal;
    if (postal.size() < 5)
        record.place(264, 5, "00000");
    checkBeneficiary(b);

    int position = 296;
    int total = Honoraires;
    for (Real F_DASHONO::*const sum : MontantsHonoraires<F_DASHONO>::montants) {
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

void Redaction::checkBeneficiary(const F_BEN& b)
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
void Redaction::placeTotals(EnregistrementDAS& record, int position, const Totaux& totals,
                            int first, int count)
{
    for (int rank = 0; rank < count; ++rank)
        record.place(position + 12 * rank, 12, amount(12, totals[first + rank]));
}

void Redaction::writeSiteTotals(bool negatives)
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

void Redaction::placeNegatives(EnregistrementDAS& record, int bases, int csg, int headCount,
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

void Redaction::writeGrandTotals()
{
    who_ = LibelleCodeC(Texte::Emetteur);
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
    result_.totaux.baseBrute += sender_[Assiette] + sender_[NegAssiette];
    result_.totaux.baseCsg += sender_[Csg] + sender_[NegCsg];
    result_.totaux.nonDeduites += sender_[NonDeduites];
    result_.totaux.nonDeduitesNegatives += std::abs(sender_[NonDeduitesNegatives]);
    counted_ = {.refus = {},
                .contenu = {},
                .estDans = {},
                .remarques = {},
                .etablissements = result_.etablissements,
                .salaries = result_.salaries,
                .salariesNegatifs = result_.salariesNegatifs,
                .beneficiaires = result_.beneficiaires};
    sender_ = {};
    anyNegative_ = false;
}

} // namespace das_writing

FichierDAS BDAS_G_ConstruitFichier(const OptionsFichierDAS& options)
{
    return das_writing::Redaction(options).run();
}

QString BDAS_G_CheminFichier(bool blocsCourts)
{
    const auto parametres = openFile<F_DAS0>();
    const int year = ChargeParametresDAS(parametres) ? int(parametres->D0_AnneeDeclaree) : 0;
    return productPath("TRANSFERT/") + (blocsCourts ? "SIRZN" : "DADS") +
           zeroPadded(year % 100, 2) + ".TXT";
}

QByteArray BDAS_G_AjouteAuFichier(const QByteArray& existant, const FichierDAS& fichier,
                                  bool blocsCourts)
{
    using Fiche = EnregistrementDAS;
    if (blocsCourts) {
        const int block = DECL_UT_Longueur(Fiche::tailleDonnees, Fiche::tailleDonnees);
        const int record = DECL_UT_Longueur(Fiche::tailleCourte, Fiche::tailleDonnees);
        const int mark = 3 * block + 23; // the "E" of the sender's record
        const bool same =
            existant.size() >= record && existant.size() % record == 0 && existant[mark] == 'E';
        return same ? existant + fichier.contenu : QByteArray();
    }
    const int block = DECL_UT_Longueur(Fiche::tailleBloc, Fiche::tailleBloc);
    const auto ends = [&existant, block](qsizetype start) {
        return existant[start + das_writing::positionDuCinq] == '5';
    };
    const bool same = existant.size() >= 2 * block && existant.size() % block == 0 && ends(0) &&
                      ends(existant.size() - block);
    return same ? existant.chopped(block) + fichier.contenu.mid(block) : QByteArray();
}

EcritureVolumes BDAS_G_EcritFichier(const QByteArray& contenu, const QString& chemin,
                                    bool blocsCourts)
{
    using Fiche = EnregistrementDAS;
    const int block = blocsCourts ? DECL_UT_Longueur(Fiche::tailleCourte, Fiche::tailleDonnees)
                                  : DECL_UT_Longueur(Fiche::tailleBloc, Fiche::tailleBloc);
    EcritureVolumes done = DECL_UT_EcritVolumes(contenu, chemin, [&](qsizetype place) {
        place -= place % block;
        // A record begins with its block number 1.
        while (!blocsCourts && place > 0 && contenu[place + Fiche::taillePrefixe - 1] != '1')
            place -= block;
        return place;
    });
    if (!done.echec.isEmpty())
        return done;
    const auto parametres = openFile<F_DAS0>();
    Transaction transaction(parametres);
    const bool known = ChargeParametresDAS(parametres);
    parametres->DO_.DateHeure[EtapeDeclaration::DASEcrite] = DECL_UT_Maintenant();
    parametres->D0_TypeFichierGenere = blocsCourts ? 2 : 1;
    if (!known || !written(SMODIFIER(parametres)) || !transaction.commit())
        done.echec = LibelleCodeC(das_texts::Texte::DateNonNotee);
    return done;
}

} // namespace ravo

#include "features/das/rules/das_file.h"

#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/lookups.h"
#include "core/platform/paths.h"
#include "core/runtime/amounts.h"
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
        writeSender(&*eta_);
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

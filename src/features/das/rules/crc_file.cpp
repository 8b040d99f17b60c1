#include "features/das/rules/crc_file.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC0.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/platform/paths.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/das/rules/annual_writer.h"

#include <QDate>

namespace ravo {
namespace {

using namespace das_texts;

constexpr int recordSize = 564;
constexpr int blocs = 5;
constexpr int currencyPosition = 22;

using Totaux = std::array<double, montantsCRC>;

int lengthOfRecord()
{
    return DECL_UT_Longueur(recordSize, EnregistrementDAS::tailleDonnees);
}

QString shortDate(DayNumber day, const char* format)
{
    return day == 0 ? "000000" : toQDate(day).toString(format);
}

// The establishments of a file, each with its year and with what tells the fund: its affiliation
// and the contract, either of which may be missing at first.
QByteArrayList declaredSites(QByteArray contenu)
{
    constexpr int siretAndYear = 18;
    contenu.replace("\r\n", "");
    QByteArrayList sites;
    for (qsizetype start = 0; start + recordSize <= contenu.size(); start += recordSize) {
        const QByteArray record = contenu.sliced(start, recordSize);
        if (record.sliced(19, 3) != "020")
            continue;
        for (const QByteArray& fund : {record.sliced(531, 16), record.sliced(551)}) {
            if (!fund.trimmed().isEmpty())
                sites << record.first(siretAndYear) + fund.trimmed();
        }
    }
    return sites;
}

class RedactionCRC : RedactionAnnuelle {
public:
    explicit RedactionCRC(const OptionsFichierCRC& options) : options_(options) {}

    FichierDAS run()
    {
        const ReadGuard reads;
        for (const F_CRC2& site : records(openFile<F_CRC2>(), 1)) {
            if (site.RE_NoCaisse == options_.caisse)
                sites_.push_back(site);
        }
        for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
            if (line.RS_NoCaisse == options_.caisse)
                employees_[line.ET_Etablissement].push_back(line);
        }
        if (sites_.empty() || employees_.empty())
            return refuse(LibelleCodeC(Texte::CaisseNonPreparee));
        inEuros_ = hasRecord(SPREMIERE(parametres_, 1)) && parametres_->R0_CRCEnEuro;
        institution_ = options_.institution.isEmpty() ? sites_.front().RE_Numero_I.text()
                                                      : options_.institution;
        contract_ = options_.contrat.isEmpty() ? sites_.front().RE_NumeroContratSoc_I.text()
                                               : options_.contrat;
        writeHeader();
        writeCompany();
        for (const F_CRC2& site : sites_)
            writeSite(site);
        if (!employees_.empty())
            return refuse(LibelleCodeC(Texte::EtablissementNonPrepare)
                              .arg(employees_.begin()->first.trimmed()));
        writeGrandTotals();
        writeEnd();
        result_.estDans = [own = declaredSites(result_.contenu)](const QByteArray& existant) {
            return std::ranges::any_of(declaredSites(existant), [&own](const QByteArray& site) {
                return own.contains(site);
            });
        };
        if (reads.failed())
            return refuse(LibelleCodeC(Texte::LectureIncomplete));
        return abandoned_.isEmpty() ? std::move(result_) : refuse(abandoned_);
    }

private:
    void add(const EnregistrementDAS& record)
    {
        result_.contenu +=
            DECL_UT_EcritBlocs(record.court().left(recordSize), EnregistrementDAS::tailleDonnees);
    }

    // What names the fund ends every record but the first and the last.
    void placeFund(EnregistrementDAS& record)
    {
        record.place(548, 4, institution_);
        record.place(552, 13, contract_);
    }

    void writeHeader()
    {
        who_ = LibelleCodeC(Texte::Emetteur);
        EnregistrementDAS record(u"CR000A", blocs);
        if (inEuros_)
            record.place(currencyPosition, 1, "5");
        record.place(23, 1, options_.codeEntete);
        record.place(24, 14, options_.siret);
        missing(3, Zone::Siret, options_.siret);
        add(record);
    }

    void writeEnd()
    {
        EnregistrementDAS record(u"CR990A", blocs);
        if (inEuros_)
            record.place(currencyPosition, 1, "5");
        add(record);
    }

    void writeCompany()
    {
        const F_PSC& company = parametresSociete();
        EnregistrementDAS record(u"CR010A", blocs);
        record.place(1, 9, company.PS_Siret);
        record.place(23, 14, company.PS_Siret);
        record.place(37, 4, company.PS_Ape);
        record.place(46, 50, company.PS_Raison);
        placeAddress(record, 96, company.PS_Adr, {});
        placeFund(record);
        missing(3, Zone::Siret, company.PS_Siret);
        missing(3, Zone::Naf, company.PS_Ape);
        missing(3, Zone::RaisonSociale, company.PS_Raison);
        missing(2, Zone::Rue, company.PS_Adr.Rue1);
        missing(2, Zone::Commune,
                company.PS_Adr.Commune.text() + company.PS_Adr.BureauDistributeur);
        missing(2, Zone::Bureau, officeOf(company.PS_Adr));
        missing(2, Zone::CodePostal, company.PS_Adr.CodePostal);
        missing(3, Zone::Institution, institution_);
        missing(3, Zone::Contrat, contract_);
        add(record);
    }

    void identify(EnregistrementDAS& record, const F_CRC2& site)
    {
        record.place(1, 14, site.RE_Siret);
        record.place(17, 2, site.RE_Val);
        record.place(19, 1, site.RE_TypeD.isBlank() ? "0" : site.RE_TypeD.text());
        placeFund(record);
    }

    static void placePeriod(EnregistrementDAS& record, const F_CRC2& site)
    {
        record.place(520, 6, shortDate(site.RE_DebutPeriode, "yyMMdd"));
        record.place(526, 6, shortDate(site.RE_FinPeriode, "yyMMdd"));
        record.place(532, 16, site.RE_NumeroEtab_I);
    }

    void writeSite(const F_CRC2& site)
    {
        who_ = QString("%1 %2").arg(site.ET_CodeEtab.text().trimmed(), site.RE_RaisonSocial.text());
        EnregistrementDAS record(u"CR020A", blocs);
        identify(record, site);
        record.place(23, 14, site.RE_Siret);
        record.place(37, 4, site.RE_APE);
        record.place(42, 14, site.RE_Siret2.isBlank() ? QString(14, '0') : site.RE_Siret2.text());
        record.place(97, 50, site.RE_RaisonSocial);
        placeAddress(record, 147, site.RE_Adr, {});
        constexpr QStringView shifts = u" DRAS";
        record.place(518, 1,
                     site.RE_ModeDecalage < shifts.size() ? QString(shifts[site.RE_ModeDecalage])
                                                          : QString());
        record.place(519, 1, site.RE_CCP);
        placePeriod(record, site);
        missing(3, Zone::Siret, site.RE_Siret);
        missing(3, Zone::Naf, site.RE_APE);
        missing(3, Zone::RaisonSociale, site.RE_RaisonSocial);
        missing(2, Zone::Rue, site.RE_Adr.Rue1);
        missing(2, Zone::CodePostal, site.RE_Adr.CodePostal);
        missing(2, Zone::Bureau, officeOf(site.RE_Adr));
        missing(3, Zone::DebutPeriode, site.RE_DebutPeriode == 0 ? "" : "x");
        missing(3, Zone::FinPeriode, site.RE_FinPeriode == 0 ? "" : "x");
        missing(3, Zone::NumeroEtablissement, site.RE_NumeroEtab_I);
        if (site.RE_FinPeriode != 0 && site.RE_FinPeriode < site.RE_DebutPeriode)
            remark(3, LibelleCodeC(Anomalie::PeriodeInversee));
        add(record);
        ++result_.etablissements;

        const auto employees = employees_.extract(site.ET_CodeEtab);
        if (!employees)
            return;
        Totaux totals{};
        for (const F_CRC& line : employees.mapped())
            writeEmployee(line, site, totals);
        EnregistrementDAS sums(u"CR300A", blocs);
        identify(sums, site);
        sums.place(23, 6, zeroPadded(int(employees.mapped().size()), 6));
        placeTotals(sums, 29, totals);
        sums.place(299, 30, options_.nom);
        sums.place(329, 20, options_.prenom);
        sums.place(349, 39, options_.renseignements);
        placePeriod(sums, site);
        add(sums);
    }

    // A letter, left out with an amount of 0, then the amount.
    void placeTotals(EnregistrementDAS& record, int position, const Totaux& totals)
    {
        for (int rang = 0; rang < montantsCRC; ++rang, position += 13) {
            const bool shown = rang == 0 || totals[rang] != 0;
            record.place(position, 1, shown ? codes_[rang] : QString());
            record.place(position + 1, 12, amount(12, totals[rang]));
        }
    }

    void writeEmployee(const F_CRC& line, const F_CRC2& site, Totaux& totals)
    {
        who_ = matriculeEtNom(line.SA_Matricule, line.SA_NomPatronymique);
        PrepareCleFichePersonnel(fiche_, line.SA_No_Salarie);
        if (!found(SCHERCHER(fiche_, 1))) {
            abandon(LibelleCodeC(Texte::FicheDisparue).arg(who_));
            return;
        }
        EnregistrementDAS record(u"CR200A", blocs);
        identify(record, site);
        placeIdentity(record, line);
        placeCareer(record, line);
        int position = 368;
        const auto amounts = montantsDe(line);
        for (int rang = 0; rang < montantsCRC; ++rang, position += 8) {
            const auto& [value, code] = amounts[rang];
            record.place(position, 1, rang == 0 || value != 0 ? code : QString());
            record.place(position + 1, 7, amount(7, value));
            totals[rang] += value;
            if (rang >= lettresFixes)
                codes_[rang] = code;
        }
        if (amounts[0].valeur == 0)
            missing(3, Zone::SalaireTotal, {});
        placePeriod(record, site);
        add(record);
        ++result_.salaries;
        for (int rang = 0; rang < montantsCRC; ++rang)
            result_.totauxDeLaCaisse[rang] += amounts[rang].valeur;
    }

    void placeIdentity(EnregistrementDAS& record, const F_CRC& line)
    {
        const F_RENSSAL& f = fiche_;
        const auto& who = f.FP_Identite_;
        record.place(23, 10, line.SA_Matricule);
        record.place(33, 13, DECL_UT_NumeroSecu(f.FP_Secu_.Numero));
        missing(3, Zone::NumeroSecu, f.FP_Secu_.Numero);
        record.place(46, 2, f.FP_Secu_.Cle.text().size() == 2 ? f.FP_Secu_.Cle.text() : "00");
        record.place(48, 6, shortDate(f.FP_Naissance_.Date, "ddMMyy"));
        record.place(54, 2, f.FP_Naissance_.Departement);
        record.place(56, 3,
                     f.FP_Naissance_.Departement == "99" ? f.FP_Naissance_.CodeCommune.text()
                                                         : "000");
        record.place(59, 26, f.FP_Naissance_.Commune);
        record.place(85, 3, LibelleCodeTable(200, who.Civilite + 1));
        record.place(88, 30, DECL_UT_NomDeNaissance(fiche_));
        missing(3, Zone::Nom, who.Nom.text() + who.Prenom);
        record.place(118, 20, who.Prenom);
        record.place(138, 30, estUnNomDUsage(who) ? who.Nom.text() : QString());
        placeAddress(record, 168, f.FP_Adr_,
                     f.FP_CodeInseeCommune.isBlank() ? "00000" : f.FP_CodeInseeCommune.text());
        if (f.FP_Adr_.CodePostal.text().size() < 5)
            record.place(265, 5, "00000");
        missing(3, Zone::CodePostal, f.FP_Adr_.CodePostal);
        missing(3, Zone::Bureau, officeOf(f.FP_Adr_));
        record.place(297, 30, line.FP_EmploiOccupe);
        missing(2, Zone::Emploi, line.FP_EmploiOccupe);
    }

    void placeCareer(EnregistrementDAS& record, const F_CRC& line)
    {
        record.place(327, 2, line.FP_Situation);
        missing(3, Zone::Situation, line.FP_Situation);
        record.place(329, 3, line.RS_CPNorm.text().rightJustified(3, '0'));
        missing(3, Zone::CategorieProfessionnelle, line.RS_CPNorm);
        record.place(332, 7, line.RS_Regime);
        if (line.RS_GenerationDate && line.RS_DateDEntree == 0 && line.RS_DateDSortie == 0)
            missing(2, Zone::DatesPresence, {});
        constexpr int departures = 1;
        constexpr int arrivals = 3;
        placeMovement(record, 339, line.RS_DateDEntree, arrivals, line.RS_TypeDEntree.text(),
                      Zone::MotifEntree);
        placeMovement(record, 347, line.RS_DateDSortie, departures, line.RS_CodeDSortie.text(),
                      Zone::MotifSortie);
        record.place(355, 5, amount(5, line.RS_DureeNombre));
        record.place(360, 1, line.RS_DureeU);
        record.place(361, 3, amount(3, line.RS_DureeMaladie));
        record.place(364, 4, amount(4, line.RS_DureeChomagePart));
        record.place(440, 4, line.RS_CodePCS.text().rightJustified(4, '0'));
        record.place(444, 3, line.RS_CodeEXO);
        record.place(447, 1, line.RS_CodeDirigeant);
        if (!QStringView(u" Dd").contains(line.RS_CodeDirigeant.text()))
            remark(0, LibelleCodeC(Anomalie::CodeDirigeant));
        record.place(456, 6, line.RS_CentrePayeur);
        record.place(480, 26, line.RS_LibreService);
        record.place(506, 1, line.RS_MajIdentifiant);
        if (!QStringView(u" 123").contains(line.RS_MajIdentifiant.text()))
            remark(0, LibelleCodeC(Anomalie::MajIdentifiant));
        record.place(507, 13, line.RS_Matricule2);
    }

    void placeMovement(EnregistrementDAS& record, int position, DayNumber date, int table,
                       const QString& reason, int zone)
    {
        const bool known = date != 0 && TABLE_ChercheCode(tables_, table, reason);
        const QString code = known ? tables_->TA_CodeDasCRC.text() : QString();
        record.place(position, 2, code);
        record.place(position + 2, 6, shortDate(date, "ddMMyy"));
        if (date != 0)
            missing(2, zone, code);
    }

    void writeGrandTotals()
    {
        who_ = LibelleCodeC(Texte::Emetteur);
        EnregistrementDAS record(u"CR310A", blocs);
        record.place(1, 9, parametresSociete().PS_Siret);
        record.place(23, 5, zeroPadded(result_.etablissements, 5));
        record.place(28, 6, zeroPadded(result_.salaries, 6));
        placeTotals(record, 34, result_.totauxDeLaCaisse);
        placeFund(record);
        add(record);
    }

    const OptionsFichierCRC& options_;
    const File<F_CRC0> parametres_ = openFile<F_CRC0>();
    const File<F_RENSSAL> fiche_ = openFile<F_RENSSAL>();
    const File<F_TAB> tables_ = openFile<F_TAB>();
    std::vector<F_CRC2> sites_;
    std::map<QString, std::vector<F_CRC>> employees_;
    // Those of the last three amounts are the employees' own.
    static constexpr int lettresFixes = 6;
    std::array<QString, montantsCRC> codes_ = {"T", "A", "B", "C", "S", "D"};
    bool inEuros_ = false;
    QString institution_;
    QString contract_;
};

} // namespace

FichierDAS BCRC_G_ConstruitFichier(const OptionsFichierCRC& options)
{
    return RedactionCRC(options).run();
}

QString BCRC_G_CheminFichier(int caisse)
{
    QString year;
    for (const F_CRC2& site : records(openFile<F_CRC2>(), 1)) {
        if (site.RE_NoCaisse == caisse)
            year = site.RE_Val;
    }
    return productPath("TRANSFERT/CRC") + year + ".TXT";
}

QByteArray BCRC_G_AjouteAuFichier(const QByteArray& existant, const FichierDAS& fichier)
{
    const int record = lengthOfRecord();
    const bool same = existant.size() >= 2 * record && existant.size() % record == 0 &&
                      existant[currencyPosition - 1] == fichier.contenu[currencyPosition - 1];
    return same ? existant.chopped(record) + fichier.contenu.mid(record) : QByteArray();
}

EcritureVolumes BCRC_G_EcritFichier(const QByteArray& contenu, const QString& chemin)
{
    EcritureVolumes done = DECL_UT_EcritVolumes(
        contenu, chemin, [](qsizetype place) { return place - place % lengthOfRecord(); });
    if (!done.echec.isEmpty())
        return done;
    const auto parametres = openFile<F_CRC0>();
    const bool known = hasRecord(SPREMIERE(parametres, 1));
    parametres->R0_.CRC[EtapeDeclaration::CRCEcrite] = DECL_UT_Maintenant();
    parametres->R0_TypeFichierGenere = 1;
    if (!known || !written(SMODIFIER(parametres)))
        done.echec = LibelleCodeC(Texte::DateNonNotee);
    return done;
}

} // namespace ravo

// The sample company from February 2026 on, as its user lives it: each method is a run of the
// program, with what its screen proposes. At the end it tells what went out, read in the files that
// others get, and what the payslips owe.
#pragma once

#include "features/reports/payroll/sample_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/platform/paths.h"
#include "core/printing/output/xml_output.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_output.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/payments/accounting/entry_report.h"
#include "features/payments/transfers.h"
#include "support/core/sandbox.h"
#include "support/payroll/mark_printed.h"

#include <QDir>
#include <QXmlStreamReader>

namespace ravo::test {

using namespace GenreEdition;

constexpr int prime = 310;
const QString aubry = "0001";
constexpr int february = 2;

struct CarefulUser : RecordedInteraction {
    int showMessage(const BoxMessage& message) override
    {
        const bool twice = !refused && message.text().contains("en entier");
        const bool advance = message.text().contains("retenir sur le");
        took |= advance && takesBackAtOnce;
        answers = {twice                                 ? Reponse::Annuler
                   : advance && !takesBackAtOnce         ? Reponse::Non
                   : message.box == Boite::Avertissement ? ouiMalgreTout
                                                         : Reponse::Oui};
        return RecordedInteraction::showMessage(message);
    }

    bool refused = false;         // the bank has not taken the files
    bool takesBackAtOnce = false; // an advance, when he is asked
    bool took = false;

    QString told() const
    {
        QStringList texts;
        for (const BoxMessage& message : messages)
            texts << message.text();
        return texts.join('\n');
    }
};

class Life : public SampleReports {
public:
    void TestBody() override {}

    Life()
    {
        EXPECT_TRUE(installXmlModels());
        QDir(productPath("TRANSFERT")).removeRecursively(); // of the life before
        agreeWithFunds();
        print();
    }

    // --- What the user does

    void print()
    {
        calculateFebruary();
        markAllPrinted();
    }
    void correct(const QString& matricule, double bonus)
    {
        const auto salaries = openFile<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
        BulletinEnSaisie bulletin;
        ASSERT_TRUE(bulletin.load(salaries.recordNumber()));
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(*rubriques, prime);
        ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
        bulletin.enter(*rubriques, Element::MontantSalarial,
                       Operand::ofValue(bonus, Operand::Entered));
        ASSERT_TRUE(bulletin.save());
        print();
    }
    void run(int genre, int ofMonth = 0, const QString& alone = {})
    {
        const std::unique_ptr<TObjetEditionGA> edition = createEdition(genre);
        if (auto* payments = dynamic_cast<TObjetPaiements*>(edition.get()); payments && ofMonth) {
            payments->bulletinEnCours = false;
            payments->avecHistorique = true;
            edition->modePeriode = ModePeriode::Dates;
            edition->setPeriode(periodOfMonths(ofMonth, 2026, 1));
        }
        if (!alone.isEmpty())
            edition->traitement.tri.filtre = [=](const F_SAL& s) {
                return s.SA_Matricule == alone;
            };
        edition->execute();
        pays |= genre == Virements;
        if (std::exchange(user.took, false)) {
            settled_ += std::exchange(advance_, 0);
            print();
        }
        if (genre == PontBancaire || genre == PontBancaireAcomptes)
            importBridge();
        if (genre == Ecritures)
            importEntries();
    }
    // The bank sends its files back.
    void payAgain(int genre)
    {
        QDir(productPath("TRANSFERT")).removeRecursively();
        user.refused = true;
        run(genre);
        user.refused = false;
    }
    void changeRecord(const QString& matricule, const std::function<void(F_RENSSAL&)>& change)
    {
        FileOwner owner;
        TBaseF& set = owner.files();
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), matricule)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Tout));
        change(set.file<F_RENSSAL>());
        ASSERT_TRUE(saveSalarie(set));
    }
    // His payslip stops on that day, and another one has the rest of the month.
    void divide(const QString& matricule, int day)
    {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        const DayNumber last = addDays(mois.debut, day - 1);
        bool begun = true;
        changeRecord(matricule, [&](F_RENSSAL& fiche) {
            begun = !isBefore(last, fiche.FP_Salaire_.DebutPeriodePaie);
            if (begun) {
                fiche.FP_Salaire_.FinPeriodePaie = last;
                fiche.FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
            }
        });
        if (!begun) // an earlier payslip has these days
            return;
        print();
        closeAlone(matricule, day);
    }
    void closeAlone(const QString& matricule, int day)
    {
        FileOwner owner;
        const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        ClotureParLot cloture(owner,
                              {.mode = ModeCloture::Individuelle, .date = addDays(debut, day - 1)});
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
        const IssueCloture issue = cloture.BCLO_G_ClotureSalarie();
        ASSERT_TRUE(issue == IssueCloture::Cloture || issue == IssueCloture::Complete);
        cloture.BCLO_G_TermineCloture();
        print();
    }
    void openNext()
    {
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_TRUE(openNextMonth());
    }
    void nextMonth()
    {
        openNext();
        print();
    }
    // As each fund's next period is proposed. He also declares the older ones that are named.
    BilanDUCS declare()
    {
        OptionsDUCS options{.plage = PlageDUCS::entiere(), .edi = true};
        const auto agrees = [](const QStringList&) { return true; };
        const BilanDUCS bilan = DUCS_E_LanceCalcul(options, {}, agrees);
        EXPECT_NE(bilan.issue, BilanDUCS::Echec);
        for (const F_DUCS1& older : bilan.anterieures) {
            options.genre = genreDeDeclaration(older);
            options.periode = PeriodeDUCS(older);
            options.plage.premiereCaisse = options.plage.derniereCaisse = older.EC_Caisse;
            EXPECT_NE(DUCS_E_LanceCalcul(options, {}, agrees).issue, BilanDUCS::Echec);
        }
        return bilan;
    }
    // The file, with the dates that its screen has.
    void send()
    {
        const Class_PAI& paie = SocieteCourante->DonnePAI();
        const SelectionDUCS file{
            .plage = PlageDUCS::entiere(),
            .periode = {paie.DonneDatesPeriode(-1).debut, paie.DonneDatesPeriode().fin},
            .sortie = SelectionDUCS::EDI};
        std::vector<F_DUCS1> sent;
        for (const DeclarationDUCS& declaration : declarationsRetenues(file)) {
            const F_DUCS1& entete = declaration.entete();
            const Periode periode = PeriodeDUCS(entete);
            EXPECT_TRUE(sent_
                            .emplace(Sent(entete.EC_Caisse, entete.ET_Etablissement, periode.fin),
                                     cents(declaration.aPayer))
                            .second)
                << "sent twice";
            for (const PartieDUCS& partie : declaration.parties)
                sent.push_back(partie.entete);
        }
        ASSERT_TRUE(markTransmises(sent));
    }

    void typeAdvance(double amount)
    {
        FileOwner owner;
        TBaseF& set = owner.files();
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), aubry)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Tout));
        Acompte acompte = acompteASaisir(set, NumeroCumul::PremierAcompte);
        acompte.ElementAVerser = Operand::ofValue(amount);
        ASSERT_TRUE(SAL_L_EcritAcompte(set, NumeroCumul::PremierAcompte, acompte) &&
                    saveSalarie(set));
        advance_ = amount;
    }
    void noteAdvance()
    {
        FileOwner owner;
        TBaseF& set = owner.files();
        ASSERT_TRUE(found(ChercheSalarie(set.add<F_SAL>(), aubry)));
        ASSERT_TRUE(LIRE_SAL(set, set.file<F_SAL>()->SA_No_Salarie, LireSal::Tout));
        ASSERT_TRUE(payAcompte(set, NumeroCumul::PremierAcompte, advance_, january.fin) &&
                    saveSalarie(set));
    }
    void takeAdvanceBack()
    {
        noteAdvance();
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), aubry)));
        DonneesDePaie donnees;
        SalarieEnPaie employee(owner, donnees);
        ASSERT_EQ(integreAcomptes(employee, *donnees.rubrique(8500), 1, january.fin).total,
                  advance_);
        print();
    }

    // In the history of February.
    void correctNet(double more)
    {
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), aubry)));
        DonneesDePaie donnees;
        SalarieEnPaie employee(owner, donnees);
        const F_HAFF payslip = bulletinsClotures(donnees, employee.salarie->SA_No_Salarie).back();
        std::vector<LigneCloturee> cumuls = cumulsDuBulletin(donnees, payslip);
        const auto net = std::ranges::find(cumuls, int(Cumul::NetAPayer), &LigneCloturee::code);
        ASSERT_NE(net, cumuls.end());
        net->valeurs[std::size_t(Element::MontantSalarial)] += more;
        ASSERT_FALSE(corrigeHistorique(employee, {*net}));
    }

    // --- What became of it, in cents by matricule

    // Read in the files that the banks get.
    Amounts paid() const
    {
        Amounts sums;
        QDir folder(productPath("TRANSFERT"));
        for (const QString& name : folder.entryList({"*-Vir*.xml"}, QDir::Files)) {
            QFile file(folder.filePath(name));
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            QXmlStreamReader xml(&file);
            QString matricule;
            while (!xml.atEnd()) {
                xml.readNext();
                if (xml.isStartElement() && xml.name() == u"EndToEndId")
                    matricule = xml.readElementText().section('-', 0, 0);
                else if (xml.isStartElement() && xml.name() == u"InstdAmt")
                    sums[matricule] += cents(xml.readElementText().toDouble());
            }
        }
        return sums;
    }
    // The nets of those who are paid by transfer, closed after that day or open.
    Amounts due(DayNumber after = january.fin)
    {
        Amounts sums = paidInFebruary(Cumul::NetAPayer);
        for (const F_HCUM& line : records(files.add<F_HCUM>(), 1)) {
            if (line.HU_Constante == Cumul::NetAPayer && line.HU_Date > after)
                sums[line.SA_Matricule] += cents(line.HU_ValeurCumul);
        }
        sums[aubry] += cents(settled_ + advance_);
        std::erase_if(sums, [this](const auto& each) {
            EXPECT_TRUE(found(ChercheSalarie(files.add<F_SAL>(), each.first)));
            LIRE_SAL(files, files.add<F_SAL>()->SA_No_Salarie, LireSal::Fiche);
            return files.add<F_RENSSAL>()->FP_Salaire_.ModeDePayement != ModePaiement::Virement;
        });
        return sums;
    }
    // The employees' accounts, by month: what the payslips owe them.
    const std::map<int, Amounts>& booked() const { return booked_; }
    const std::map<QString, long long>& bridged() const { return bridged_; }
    // What all the closed payslips give.
    Amounts closedNets()
    {
        Amounts sums;
        for (const F_HCUM& line : records(files.add<F_HCUM>(), 1)) {
            if (line.HU_Constante == Cumul::NetAPayer)
                sums[line.SA_Matricule] += cents(line.HU_ValeurCumul);
        }
        return sums;
    }
    // By fund, of the periods that are over: what the files ask it to be paid, and what the
    // declarations hold by now. Who corrects a payslip after the file types the difference himself.
    std::map<int, long long> sent() const
    {
        std::map<int, long long> sums;
        for (const auto& [declaration, amount] : sent_) {
            if (std::get<DayNumber>(declaration) <= dernierJourClos())
                sums[std::get<int>(declaration)] += amount;
        }
        return sums;
    }
    std::map<int, long long> declared() const
    {
        std::map<int, long long> sums;
        for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
            const DayNumber fin = PeriodeDUCS(entete).fin;
            if (fin > dernierJourClos())
                continue;
            sums[entete.EC_Caisse] += cents(sommeDesLignes(entete));
            EXPECT_TRUE(sent_.contains(Sent(entete.EC_Caisse, entete.ET_Etablissement, fin)));
        }
        return sums;
    }
    static std::map<int, long long> owed()
    {
        std::map<int, int> funds;
        for (const F_RUB& item : TablesDUCS().cotisations)
            funds[item.RU_Rubrique] = item.RU_Caisse;
        std::map<int, long long> sums;
        for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
            const auto fund = funds.find(line.HC_Rubrique);
            if (fund != funds.end() &&
                line.HC_Date <= dernierePeriodeFinie(periodOf(fund->second)).fin)
                sums[fund->second] += cents(line.HC_Montant_Salarial + line.HC_Montant_Patronal);
        }
        return sums;
    }
    void settleAdvance()
    {
        takeAdvanceBack();
        settled_ += std::exchange(advance_, 0);
    }
    bool hasAdvance() const { return advance_ != 0; }

    CarefulUser user;
    bool pays = false;

private:
    enum Fund { Urssaf = 1, Pensions, Provident, Health };
    static GenreDUCS periodOf(int fund)
    {
        return fund == Urssaf   ? GenreDUCS::Mois
               : fund == Health ? GenreDUCS::Annee
                                : GenreDUCS::Trimestre;
    }
    static void agreeWithFunds()
    {
        const auto attachments = openFile<F_ETC>();
        for (F_ETC& each : records(attachments, 1)) {
            constexpr Byte toTheCent = 3;
            auto& rules = each.EC_PDUCS_;
            const GenreDUCS period = periodOf(each.EC_NoCaisse);
            rules.Periodicite = period == GenreDUCS::Mois    ? PeriodiciteDUCS::Mois
                                : period == GenreDUCS::Annee ? PeriodiciteDUCS::Annee
                                                             : PeriodiciteDUCS::Trimestre;
            rules.Base.Arrondi = rules.Montant.Arrondi = toTheCent;
            EXPECT_TRUE(written(SMODIFIER(attachments)));
        }
    }
    static long long amountOf(const QString& line)
    {
        const long long amount = cents(line.mid(84, 20).trimmed().replace(',', '.').toDouble());
        return line[83] == u'D' ? amount : -amount;
    }
    void importEntries()
    {
        QDir folder(productPath("TRANSFERT"));
        for (const QString& name : folder.entryList({"*-??.PNM"}, QDir::Files)) {
            for (const QString& line :
                 QString::fromLatin1(contentOf(folder.filePath(name))).split('\n')) {
                if (line.mid(11, 3) == "421" && line[24] == u'X')
                    booked_[line.mid(5, 2).toInt()][line.mid(25, 13).trimmed()] -= amountOf(line);
            }
            folder.remove(name);
        }
    }
    void importBridge()
    {
        const QString path = productPath("TRANSFERT/PONTCPT.PNM");
        for (const QString& line : QString::fromLatin1(contentOf(path)).split('\n')) {
            if (line.size() > 100)
                bridged_[line.mid(11, 3)] += amountOf(line);
        }
        QFile::remove(path);
    }

    double advance_ = 0;
    double settled_ = 0; // of those that payslips took back
    std::map<QString, long long> bridged_;
    std::map<int, Amounts> booked_;
    using Sent = std::tuple<int, QString, DayNumber>; // fund, site, last day
    std::map<Sent, long long> sent_;
};

} // namespace ravo::test

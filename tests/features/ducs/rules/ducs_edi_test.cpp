// The electronic declaration, read back with no code of ours that writes it.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/payroll/employees/new_employee.h"
#include "core/printing/output/xml_output.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_xml.h"
#include "support/core/child_process.h"
#include "support/core/little_room.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/sample/sample_fixture.h"

#include <QProcess>
#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::ContainsRegex;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

using Segment = QStringList; // its elements, from its name

// Splits at a character that no "?" precedes.
QStringList split(const QString& text, QChar separator)
{
    QStringList parts{""};
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'?')
            parts.back() += text.mid(i++, 2);
        else if (text[i] == separator)
            parts << "";
        else
            parts.back() += text[i];
    }
    return parts;
}

std::vector<Segment> segmentsOf(const QByteArray& file)
{
    EXPECT_TRUE(file.startsWith("UNA:+.? '"));
    std::vector<Segment> segments;
    for (const QString& text : split(QString::fromLatin1(file.mid(9)), u'\''))
        segments.push_back(split(text, u'+'));
    EXPECT_EQ(segments.back(), Segment{""});
    segments.pop_back();
    return segments;
}

// The order of the segments in the UN directory: "UNH BGM ... SG1(PNA ADR ...)", as a pattern in
// which each segment may come back.
QString patternOf(const QString& group, const std::map<QString, QStringList>& directory)
{
    QString pattern;
    const QStringList fields = directory.at(group);
    for (qsizetype i = 0; i + 2 < fields.size(); i += 3) {
        const bool mandatory = fields[i + 1] == "M";
        const bool repeated = fields[i + 2] != "1";
        const QString unit =
            fields[i].startsWith("SG") ? patternOf(fields[i], directory) : fields[i] + ' ';
        pattern += "(?:" + unit + ')' + (repeated ? (mandatory ? "+" : "*") : mandatory ? "" : "?");
    }
    return pattern;
}

QRegularExpression copaym()
{
    QFile file("/usr/share/perl5/Business/EDI/data/edifact/untdid/EDMD.d99b.csv");
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << "libbusiness-edi-perl";
    std::map<QString, QStringList> directory;
    for (const QByteArray& line : file.readAll().split('\n')) {
        const QStringList fields = QString::fromLatin1(line).trimmed().split(u';');
        if (fields[0].startsWith("COPAYM:D:99B:UN::"))
            directory[fields[0].section(':', 5)] = fields.mid(2);
    }
    return QRegularExpression("^" + patternOf("", directory) + "$");
}

double amount(const Segment& segment)
{
    return segment[1].section(u':', 1, 1).toDouble();
}

class ElectronicDeclaration : public ::testing::Test {
protected:
    ElectronicDeclaration()
    {
        EXPECT_TRUE(installXmlModels());
        const OptionsDUCS options{.plage = PlageDUCS::entiere(),
                                  .genre = GenreDUCS::Mois,
                                  .periode = periodOfMonths(1, 2026, 1),
                                  .edi = true};
        EXPECT_EQ(DUCS_E_LanceCalcul(options).declarations(), 8);
    }

    bool generate() const
    {
        const SelectionDUCS selection{.plage = PlageDUCS::entiere(),
                                      .periode = periodOfMonths(1, 2026, 12),
                                      .sortie = SelectionDUCS::EDI};
        return writeXmlDUCS(declarationsRetenues(selection), EmetteurDUCS::deLaSociete(),
                            fichiers.xml);
    }

    ElementDUCS document() const
    {
        EXPECT_TRUE(generate());
        EXPECT_EQ(QProcess::execute("xmllint", {"--noout", fichiers.xml}), 0)
            << contentOf(fichiers.xml).right(600).toStdString();
        return readXmlDUCS(fichiers.xml);
    }

    RecordedInteraction user;
    const OpenSample sample;
    const FichiersDUCS fichiers = FichiersDUCS::deLaSociete();
};

TEST_F(ElectronicDeclaration, FollowsTheUnitedNationsMessageAndAgreesWithTheHeaders)
{
    const std::vector<Segment> segments =
        segmentsOf(convertToEDI(document(), QDateTime(QDate(2026, 2, 10), QTime(9, 30))));
    ASSERT_EQ(segments.front()[0], "UNB");
    EXPECT_EQ(segments.back()[0], "UNZ");
    EXPECT_EQ(segments.back()[1], "8");

    const QRegularExpression order = copaym();
    std::vector<double> due, paid;
    QString names;
    int count = 0;
    for (const Segment& segment : segments) {
        if (segment[0] == "UNH") {
            names.clear();
            count = 0;
            paid.push_back(0);
        }
        names += segment[0] + ' ';
        ++count;
        if (segment[0] == "MOA" && segment[1].startsWith("9:"))
            due.push_back(amount(segment));
        if (segment[0] == "MOA" && segment[1].startsWith("12:"))
            paid.back() += amount(segment);
        if (segment[0] == "UNT") {
            EXPECT_EQ(segment[1].toInt(), count);
            EXPECT_TRUE(order.match(names).hasMatch()) << names.toStdString();
        }
    }
    std::vector<double> stored;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 2))
        stored.push_back(entete.D1_MontantAPayer);
    EXPECT_EQ(due, stored);
    for (std::size_t i = 0; i < due.size(); ++i)
        EXPECT_NEAR(paid[i], due[i], 0.005);
    const auto named = std::ranges::find_if(segments, [](const Segment& segment) {
        return segment.back() == "1:Siège et atelier d?'Angers";
    });
    EXPECT_NE(named, segments.end());
}

TEST_F(ElectronicDeclaration, OfAYearCountsEachKindOfContractAndPaysIntoTheFundsAccount)
{
    const auto entetes = openFile<F_DUCS1>();
    ASSERT_TRUE(hasRecord(SPREMIERE(entetes, 2)));
    entetes->D1_TypeDUCS = TypeDUCS::AnnuelleAssedic;
    entetes->D1_EffAss_.F_CDD = 12;
    entetes->D1_RemBruteDADS = 98765;
    entetes->Banque_[0].TypePaiement = "30";
    entetes->D1_ReferenceSociale[0] = "99S2";
    ASSERT_TRUE(written(SMODIFIER(entetes)));
    const auto organismes = openFile<F_ETC>();
    PrepareCleAdresseOrganismeNumero(*organismes, entetes->ET_Etablissement, entetes->EC_Caisse);
    ASSERT_TRUE(found(SCHERCHER(organismes, 2)));
    organismes->EC_CFONB_ = {"99903", "00001", "00000000001", "42"};
    organismes->EC_No_Affiliation = "A49-7";
    ASSERT_TRUE(written(SMODIFIER(organismes)));
    ASSERT_TRUE(writeXmlDUCS(declarationsRetenues({.plage = PlageDUCS::entiere(),
                                                   .periode = periodOfMonths(1, 2026, 12),
                                                   .sortie = SelectionDUCS::EDI,
                                                   .annuelleAssedic = true}),
                             EmetteurDUCS::deLaSociete(), fichiers.xml));
    const ElementDUCS document = readXmlDUCS(fichiers.xml);
    const ElementDUCS* site =
        document.enfantsNommes("Declaration").at(0)->enfantsNommes("Etablissement").at(0);
    EXPECT_EQ((*site->enfantsNommes("Effectifs").at(0))["nom"], (*site)["nom"]);
    const QByteArray edi = convertToEDI(document, QDateTime::currentDateTime());
    EXPECT_THAT(edi.toStdString(), HasSubstr("QTY+ZZZ:12:11'"));
    EXPECT_THAT(edi.toStdString(), ContainsRegex("QTY.ZZZ:[0-9:]+'RFF.ACD:A49-7'"));
    EXPECT_THAT(edi.toStdString(), HasSubstr("MOA+125:98765.00'"));
    EXPECT_THAT(edi.toStdString(), HasSubstr("FII+BF+99903000010000000000142:"));
    EXPECT_THAT(edi.toStdString(), HasSubstr("RFF+PQ:99S2'"));
}

// Only a pension or provident fund is told of them: what it is owed, or what it owes as an advance.
TEST_F(ElectronicDeclaration, GivesRegularisationsToThoseWhoTakeThem)
{
    const auto entetes = openFile<F_DUCS1>();
    const auto totals = [&](double regularisation) {
        for (const F_DUCS1& each : records(openFile<F_DUCS1>(), 2)) {
            readRecord(entetes, each.NoEnreg);
            entetes->D1_AcomptesVerses = 10;
            entetes->D1_RegulDiverses = regularisation;
            EXPECT_TRUE(written(SMODIFIER(entetes)));
        }
        std::set<QString> funds, others;
        const ElementDUCS whole = document();
        for (const ElementDUCS* declaration : whole.enfantsNommes("Declaration")) {
            const ElementDUCS* site = declaration->enfantsNommes("Etablissement").at(0);
            EXPECT_FALSE((*site)["commune"].isEmpty() || (*site)["affiliation"].isEmpty());
            const ElementDUCS* each = declaration->enfantsNommes("Totaux").at(0);
            (TObjetDUCS::EstCaisse((*declaration)["organisme"]) ? funds : others)
                .insert((*each)["acomptes"] + ' ' + (*each)["regularisations"]);
        }
        return std::pair(funds, others);
    };
    using Sums = std::set<QString>;
    EXPECT_EQ(totals(4), std::pair(Sums{"10.00 4.00"}, Sums{"10.00 "}));
    EXPECT_EQ(totals(-4), std::pair(Sums{"14.00 0.00"}, Sums{"10.00 "}));
}

// A nil one pays no wages; the main establishment is abroad, and its pension fund knows it.
TEST_F(ElectronicDeclaration, TellsWhoIsWhereAndSinceWhenNobodyIsPaid)
{
    const auto etablissements = openFile<F_ETA>();
    ASSERT_TRUE(hasRecord(SPREMIERE(etablissements, 1)));
    etablissements->ET_Adr.Pays = "BEL";
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    const auto entetes = openFile<F_DUCS1>();
    for (F_DUCS1& entete : records(entetes, 2)) {
        entete.D1_DeclarationNeant = entete.EC_Caisse == 4;
        ASSERT_TRUE(written(SMODIFIER(entetes)));
    }
    const ElementDUCS whole = document();
    for (const ElementDUCS* declaration : whole.enfantsNommes("Declaration")) {
        const bool nil = (*declaration)["neant"] == "1";
        const ElementDUCS& site = *declaration->enfantsNommes("Etablissement").at(0);
        EXPECT_EQ(site["versement"].isEmpty(), nil);
        const bool abroad = site["siret"] == siretDe(*etablissements);
        EXPECT_EQ(site["codePays"], abroad ? "BE" : "FR");
        for (const ElementDUCS* party : declaration->enfantsNommes("Partie")) {
            const bool main = (*party)["siret"] == siretDe(*etablissements);
            const bool told = main && TObjetDUCS::EstCaisse((*declaration)["organisme"]);
            EXPECT_EQ((*party)["ape"], told ? "203Z" : "");
            EXPECT_EQ((*party)["affiliation"].isEmpty(), !told);
        }
    }
    EXPECT_THAT(convertToEDI(whole, QDateTime::currentDateTime()).toStdString(), HasSubstr("+BE'"));
}

TEST_F(ElectronicDeclaration, IsWholeOrAsItWasWhenItsWritingIsKilled)
{
    ASSERT_TRUE(generate());
    const QByteArray before = contentOf(fichiers.xml);
    const auto etablissements = openFile<F_ETA>();
    SPREMIERE(etablissements, 1);
    etablissements->ET_Intitule = "Siège, atelier et magasin d'Angers";
    ASSERT_TRUE(written(SMODIFIER(etablissements)));

    constexpr int Steps = 7;
    for (int step = 0; step <= Steps + 1; ++step) {
        const ChildProcess writer([&](const std::function<void()>& written) {
            const LittleRoom disk(before.size() * step / Steps, SIG_DFL);
            if (generate())
                written();
        });
        EXPECT_EQ(writer.isReady(), step > Steps) << step;
        EXPECT_EQ(contentOf(fichiers.xml) == before, step <= Steps) << step;
    }
    EXPECT_EQ(readXmlDUCS(fichiers.xml).enfantsNommes("Declaration").size(), 8u);
}

TEST_F(ElectronicDeclaration, KeepsItsSegmentsWhateverTheNamesHold)
{
    const auto etablissements = openFile<F_ETA>();
    ASSERT_TRUE(hasRecord(SPREMIERE(etablissements, 1)));
    etablissements->ET_Intitule = "L'atelier “Cœur+chêne” ?";
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    const std::vector<Segment> segments =
        segmentsOf(convertToEDI(document(), QDateTime(QDate(2026, 2, 10), QTime(9, 30))));
    bool named = false;
    int length = 0;
    for (const Segment& segment : segments) {
        length = segment[0] == "UNH" ? 1 : length + 1;
        if (segment[0] == "UNT") {
            EXPECT_EQ(segment[1].toInt(), length);
        }
        named |= segment.back().contains("L?'atelier \"Coeur?+chêne\" ??");
    }
    EXPECT_TRUE(named);
}

TEST_F(ElectronicDeclaration, IsRefusedWithAReasonForEachFault)
{
    const auto errors = [this] {
        const ElementDUCS whole = document();
        return checkDUCS(whole, convertToEDI(whole, QDateTime::currentDateTime()));
    };
    for (const ErreurEDI& erreur : errors())
        ADD_FAILURE() << erreur.texte.toStdString() << erreur.valeur.toStdString();

    const auto etablissements = openFile<F_ETA>();
    SPREMIERE(etablissements, 1);
    etablissements->ET_NIC = "00014";
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    const auto entetes = openFile<F_DUCS1>();
    SDERNIERE(entetes, 2);
    entetes->Banque_[0].Montant += 1;
    ASSERT_TRUE(written(SMODIFIER(entetes)));

    std::set<int> found;
    for (const ErreurEDI& erreur : errors())
        found.insert(erreur.numero);
    EXPECT_THAT(found, ElementsAre(2, 4, 10));

    const ElementDUCS whole = document();
    const QByteArray file = convertToEDI(whole, QDateTime::currentDateTime());
    constexpr int incomplete = 12;
    EXPECT_EQ(checkDUCS(whole, file.left(file.size() / 2)).back().numero, incomplete);
    EXPECT_EQ(checkDUCS(whole, QByteArray(file).replace("'DTM+137", "?'DTM+137")).back().numero,
              incomplete);
}

} // namespace
} // namespace ravo::test

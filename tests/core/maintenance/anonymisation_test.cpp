// The anonymisation of the sample company.
#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/maintenance/checks/coherence_check.h"
#include "core/maintenance/conversion/anonymisation.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/platform/code_pages.h"
#include "core/platform/switches.h"
#include "core/runtime/dates.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/sample/sample_fixture.h"

#include <gmock/gmock.h>

#include <QProcess>

namespace ravo::test {
namespace {

// By an outside tool.
bool allValid(const char* kind, const QByteArray& numbers)
{
    QProcess python;
    python.start("/usr/bin/python3",
                 {"-c", QString("import sys, stdnum.fr.%1 as n\n"
                                "sys.exit(not all(n.is_valid(l.strip()) for l in sys.stdin))")
                            .arg(kind)});
    python.write(numbers);
    python.closeWriteChannel();
    return python.waitForFinished() && python.exitCode() == 0;
}

// On the engine, then on a server.
class Anonymisation : public ::testing::TestWithParam<bool> {
protected:
    Anonymisation()
    {
        QByteArray names;
        for (int i = 0; i < 200; ++i)
            names += "NOM" + QByteArray::number(i) + "\r\n";
        writeFile("ListeDesNoms.txt", names);
        setArguments({"/CONVERTDOSSIER"});
    }

    void run(int answer = Reponse::Oui)
    {
        user.answers = {answer};
        CONVERSION_X_ConvertitDossier();
    }

    template <DictionaryRecord R>
    static std::vector<R> all()
    {
        std::vector<R> result;
        for (const R& record : records(openFile<R>(), 1))
            result.push_back(record);
        return result;
    }

    RecordedInteraction user;
    const std::unique_ptr<SqlServer> server = GetParam() ? std::make_unique<SqlServer>() : nullptr;
    OpenSample sample;
};

INSTANTIATE_TEST_SUITE_P(BothBackEnds, Anonymisation, testing::Bool());

TEST_P(Anonymisation, GivesEverybodyInventedDataAndKeepsThePay)
{
    const auto salaries = all<F_SAL>();
    const auto fiches = all<F_RENSSAL>();
    const auto cumuls = all<F_HCUM>();
    run();

    std::set<QString> names;
    QByteArray nirs;
    const auto after = all<F_RENSSAL>();
    ASSERT_EQ(after.size(), fiches.size());
    for (std::size_t i = 0; i < after.size(); ++i) {
        const auto& identite = after[i].FP_Identite_;
        EXPECT_THAT(identite.Nom.text().toStdString(), testing::StartsWith("NOM"));
        EXPECT_EQ(identite.NomJeuneFille.isBlank(), fiches[i].FP_Identite_.NomJeuneFille.isBlank());
        names.insert(identite.Nom);
        const auto& secu = after[i].FP_Secu_;
        EXPECT_EQ(secu.Numero.isBlank(), fiches[i].FP_Secu_.Numero.isBlank());
        if (!secu.Numero.isBlank()) {
            EXPECT_NE(secu.Numero, fiches[i].FP_Secu_.Numero);
            nirs += (secu.Numero.text() + secu.Cle.text()).toUtf8() + '\n';
        }
        const DayNumber born = fiches[i].FP_Naissance_.Date;
        const DayNumber now = after[i].FP_Naissance_.Date;
        EXPECT_EQ(DateDepuisJour(now).annee, born == 0 ? 0 : DateDepuisJour(born).annee + 1);
    }
    EXPECT_GT(names.size(), after.size() / 2);
    EXPECT_TRUE(allValid("nir", nirs));
    EXPECT_TRUE(allValid("siret", parametresSociete().PS_Siret.text().toUtf8()));
    EXPECT_EQ(parametresSociete().PS_Raison, "jeu d'essai");
    EXPECT_TRUE(all<F_HCUM>() == cumuls);
    EXPECT_FALSE(duplicataExiste(fiches[0].SA_No_Salarie, 1));

    EtapesDeCoherence etapes;
    etapes.coche(true);
    EXPECT_EQ(controlCoherence(etapes, [](const auto&...) { return true; }),
              BilanCoherence::SansErreur);

    const auto etablissements = all<F_ETA>();
    ASSERT_GE(etablissements.size(), 2U);
    EXPECT_EQ(etablissements[1].ET_Intitule, "ETA002");
    EXPECT_EQ(etablissements[1].ET_Adr.CodePostal, "75011");
}

// What the user and the guide call replaced, wherever a screen or an upgrade has copied it. The
// histories keep theirs, as the guide says.
TEST_P(Anonymisation, LeavesNoFormerValueInAnyRecord)
{
    std::set<QByteArray> former;
    const auto isReplaced = [&](const auto&... texts) {
        for (const QString& text : {QString(texts.text())...}) {
            if (text.trimmed().size() > 4)
                former.insert(toCp1252(text.trimmed()));
        }
    };
    const auto file = openFile<F_RENSSAL>();
    for (F_RENSSAL& fiche : records(file, 1)) {
        const QString rank = QString::number(fiche.NoEnreg);
        fiche.FP_IdentifiantEpargne = fiche.FP_Secu_.Numero;
        fiche.FP_AdresseMelProfessionnelle = "pro" + rank + "@martin.fr";
        fiche.FP_NumeroDePortable = "06990100" + rank;
        fiche.FP_APrevenirPersonne01 = "Proche " + rank;
        fiche.FP_.Etranger_.NoCarte = "CARTE" + rank;
        ASSERT_TRUE(written(SMODIFIER(file)));
        isReplaced(fiche.FP_Identite_.Nom, fiche.FP_Identite_.NomJeuneFille, fiche.FP_Secu_.Numero,
                   fiche.FP_EMail, fiche.FP_AdresseMelProfessionnelle, fiche.FP_NumeroDePortable,
                   fiche.FP_TelephoneProfessionnel, fiche.FP_Adr_.Telephone1,
                   fiche.FP_APrevenirPersonne01, fiche.FP_APrevenirTelephone01,
                   fiche.FP_.Etranger_.NoCarte, fiche.FP_InfosDADSU_.SiretLieuDeTrav,
                   fiche.FP_Banque._CFONB_[0].NumeroCompte, fiche.FP_Banque._CFONB_[1].NumeroCompte,
                   fiche.FP_Banque._LibelleCompte_1);
    }
    const F_PSC& societe = parametresSociete();
    isReplaced(societe.PS_Raison, societe.PS_Siret, societe.PS_Mel, societe.PS_Telephone,
               societe.PS_NomResponsable, societe.PS_ResponsableDUCS1);
    for (const F_CONTACT& contact : all<F_CONTACT>())
        isReplaced(contact.CNT_Nom, contact.CNT_Mel, contact.CNT_Adr.Telephone1);
    for (const F_RIB& compte : all<F_RIB>())
        isReplaced(compte.RI_CFONB_.NumeroCompte, compte.RI_TitulaireCompte);
    for (const F_CONTACT& contact : all<F_CONTACT>())
        former.erase(toCp1252(contact.CNT_CodeContact.text().trimmed())); // which may be his name
    EXPECT_GT(former.size(), 80U);
    run();
    for (const TableDescription* table : GSOC_Dictionnaire()->tables) {
        const RecordFile file;
        if (table->name.starts_with("F_HST") ||
            !opened(SOUVRIRSTRUCTURE(file, table->structure, *databaseOf())))
            continue;
        for (Status read = SPREMIERE(file, 0); hasRecord(read); read = SAVANCER(file, 0)) {
            const QByteArray bytes(reinterpret_cast<const char*>(file.buffer().data()),
                                   qsizetype(file.buffer().size()));
            for (const QByteArray& value : former)
                EXPECT_FALSE(bytes.contains(value))
                    << table->name << ' ' << fromCp1252(value).toStdString();
        }
    }
}

TEST_P(Anonymisation, ChangesNothingWithoutTheSwitchANameOrTheUsersAgreement)
{
    const auto before = all<F_RENSSAL>();
    run(Reponse::Non);
    setArguments({});
    run();
    EXPECT_EQ(user.messages.size(), 1U);
    setArguments({"/CONVERTDOSSIER"});
    writeFile("ListeDesNoms.txt", "\r\n");
    run();
    EXPECT_EQ(user.messages.size(), 2U);
    EXPECT_TRUE(all<F_RENSSAL>() == before);
}

TEST_P(Anonymisation, IsAllOrNothing)
{
    const auto fiches = all<F_RENSSAL>();
    for (int rank = 1;; rank = rank * 2 + 1) {
        const FailingWrite failure(rank);
        run();
        if (!failure.reached())
            break;
        EXPECT_TRUE(all<F_RENSSAL>() == fiches) << rank;
        EXPECT_NE(parametresSociete().PS_Raison, "jeu d'essai") << rank;
    }
    EXPECT_EQ(parametresSociete().PS_Raison, "jeu d'essai");
}

TEST_P(Anonymisation, AKillLeavesTheCompanyAsItWas)
{
    const auto fiches = all<F_RENSSAL>();
    const int kills = killAtSomeWrites(
        [this] {
            takeOwnSession();
            run();
            return parametresSociete().PS_Raison == "jeu d'essai";
        },
        [&] {
            waitForKilledSessions();
            EXPECT_TRUE(all<F_RENSSAL>() == fiches);
        });
    EXPECT_GT(kills, 3);
    EXPECT_FALSE(all<F_RENSSAL>() == fiches); // the last run was left alone
}

} // namespace
} // namespace ravo::test

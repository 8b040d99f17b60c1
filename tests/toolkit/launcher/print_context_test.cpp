#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/printing/output/printers.h"
#include "core/report-objects/report.h"
#include "core/runtime/texts.h"
#include "core/session/function_list.h"
#include "core/session/processings.h"
#include "core/session/records/FTGA.h"
#include "core/session/records/F_INSTANCE.h"
#include "support/database/staff.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"
#include "toolkit/launcher/mask_writing.h"
#include "toolkit/launcher/record_field_maps.h"
#include "toolkit/launcher/running_processings.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

constexpr int OptionsScreen = 29001;

struct EditionAgents : TObjetEdition {
    explicit EditionAgents(const File<F_AGENT>& agents)
    {
        bind(5, 1, agents->Nom);
        bind(200, 1, export_);
        onLevel(0, lectureDuFichier(agents, 1, [agents] { return !(agents->Nom == "Parti"); }));
        onField(54, [this](FieldCall&) { return yesIf(++printed); });
    }

    bool composeRangs() override
    {
        setMasque(99, export_);
        return true;
    }

    int printed = 0;
};

class BoundScreen : public testing::Test {
protected:
    BoundScreen()
    {
        KeyedTexts texts = former;
        texts["I99A  "] = "AGENTS;Q12";
        texts["I99B  "] = "AGENTSX";
        installProgramTexts(texts);
        installMask("AGENTS", compileMask("block 0\nrow | {5.1 text handler=54}", "a"),
                    RepertoireDonnees());
        installMask("AGENTSX", compileMask("forms sheet\nblock 0\nline \"{5.1 text 7}.\"", "b"),
                    RepertoireDonnees());
        user.defineScreen(OptionsScreen, R"(<Ecran Title="Agents" Boutons="ok-annuler">
            <Champ Label="Exporter" TypeChamp="case" CodeFile="200" CodeChamp="1"/></Ecran>)");
        user.open(OptionsScreen, edition);
    }
    ~BoundScreen() override { installProgramTexts(former); }

    const KeyedTexts former = programTexts();
    Staff staff{{"Émile", "Parti", "Zoé"}};
    std::shared_ptr<EditionAgents> edition = std::make_shared<EditionAgents>(staff.file);
    PrintedPdf pdf;
    Scenario user;
};

TEST_F(BoundScreen, PrintsItsRecordsThroughItsMaskEntry)
{
    user.click("OK");
    EXPECT_EQ(pdf.text().simplified(), "Émile Zoé");
    EXPECT_EQ(edition->printed, 2);
    EXPECT_EQ(user.result(), Commande::Valider);
}

TEST_F(BoundScreen, StaysOpenUntilItsExportIsWritten)
{
    user.click("Exporter");
    user.click("OK"); // the file dialog is cancelled
    EXPECT_EQ(edition->resultat, ResultatEdition::NonLancee);
    user.file = "/dev/full";
    user.click("OK");
    EXPECT_THAT(user.takeErrors(), ElementsAre(Holds("place sur disque")));
    ASSERT_EQ(user.screenNumber(), OptionsScreen);

    user.file = "agents.txt";
    user.click("OK");
    EXPECT_EQ(fromCp1252(contentOf("agents.txt")), "Émile  .\r\nZoé    .\r\n");
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST(MaskWriting, AMaskBuiltAtRunTimePrintsThroughAFieldMap)
{
    writeFile("etats/BATI.dtb", "");
    QFile mask("etats/BATI.dtb");
    ASSERT_TRUE(mask.open(QIODevice::WriteOnly));
    FTGA field;
    field.TG_Descripteur.bytes[MaskDescriptor::Kind] = Byte(FieldKind::SmallInt);
    field.TG_Descripteur.bytes[MaskDescriptor::Field] = 3;
    OBJETTRT_EcritBloc(mask, {MaskKind::Level});
    OBJETTRT_EcritBloc(mask, {MaskKind::Blocks});
    OBJETTRT_EcritBloc(mask, {.kind = MaskKind::Blocks, .step = MaskStep::Item, .numero = 7});
    OBJETTRT_EcritLigne(mask, QByteArray(200, 'a'));
    OBJETTRT_EcritChamp(mask, 4, field, "01");
    OBJETTRT_EcritBloc(mask, {MaskKind::Blocks, MaskStep::End});
    OBJETTRT_EcritBloc(mask, {MaskKind::Repeat});
    OBJETTRT_EcritBloc(mask, {MaskKind::Repeat, MaskStep::End});
    OBJETTRT_EcritBloc(mask, {MaskKind::Level, MaskStep::End});
    mask.close();

    std::vector<Byte> record(20);
    record[11] = 42;
    IMPRESS_LanceEdition(
        "BATI", [&](const DescripteurChamp& champ) { return OBJETTRT_ChampsA(champ, {}, record); },
        {.levels =
             {{0,
               {{}, [] { return Blocs{7}; }, [](int count, const Blocs&) { return count == 1; }}}},
         .output = {.code = destination_code::Export, .fileName = "out.txt", .nameGiven = true}});
    EXPECT_EQ(contentOf("out.txt"), (QByteArray(200, 'a') + "  42").repeated(2));

    DescripteurChamp unmapped;
    unmapped.CodeChamp = 45;
    int fallback = 0;
    EXPECT_EQ(OBJETTRT_ChampsB(
                  unmapped, [&](const DescripteurChamp&) { return ValueRef(fallback); }, record),
              ValueRef(fallback));
}

TEST(RunningProcessings, AreListedOnlyWhileTheyAreRegistered)
{
    Scenario user;
    user.run(AfficheTraitementsEnCours);
    EXPECT_EQ(user.screenNumber(), 0);

    ASSERT_TRUE(PRCI_Ouvre());
    installFunctionList({{"A     ", "Calcul;M14000;"}});
    DemandeTraitement demande;
    demande.numero = 140;
    demande.utilisateur = "ANA";
    Reservation held = PRCI_DebutTraitement(demande);
    user.run(AfficheTraitementsEnCours);
    EXPECT_THAT(user.rows(), ElementsAre(Holds("ANA|140|Calcul")));
    user.click("Fermer");
    held.release();
    PRCI_Ferme();
    installFunctionList({});
}

} // namespace
} // namespace ravo::test

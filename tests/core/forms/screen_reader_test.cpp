#include "core/forms/screen_reader.h"
#include "core/forms/user_settings.h"
#include "support/core/sandbox.h"

namespace ravo::test {
namespace {

class ScreenReader : public testing::Test {
protected:
    ~ScreenReader() override { setScreenOverrideFolder({}); }

    static ScreenDescription read(const QByteArray& xml)
    {
        writeFile("screens/ECRAN_009900.XML", xml);
        setScreenOverrideFolder(QDir::current().filePath("screens"));
        return readScreen(9900);
    }
};

TEST_F(ScreenReader, ReadsTheFlatSpellingWithItsLinksListKindAndCloseCommand)
{
    const ScreenDescription screen = read(R"(<?xml version="1.0"?><!-- note -->
        <Ecran Title="Essai"><Font Name="x"/>
          <Champ Class="QNEcran" ExitEcran="32" MsgClose="5" EcranFils="7" ToolbarName="TB1"/>
          <Champ Class="Inconnue"/>
          <Champ Class="QNType" TypeChamp="9" LG="12" EtatChamp="4" Pere="3" Wx="8">Taux
            <RensChamps Decimales="9" Signe="True"/></Champ>
          <Champ Class="QNListe" TypeChamp="15" TypeDeListe="10"><RensChamps NoListe="4" Code="2"/>
            <Colonnes><C TypeChamp="2" Largeur="30">Nom</C></Colonnes></Champ>
        </Ecran>)");

    EXPECT_EQ(screen.entete.ExitEcran, 32);
    EXPECT_EQ(screen.entete.MsgClose, 5);
    EXPECT_EQ(screen.entete.EcranFils, 7);
    ASSERT_EQ(screen.root.children.size(), 2u);
    const ScreenItem& taux = screen.root.children[0];
    EXPECT_EQ(taux.text, "Taux");
    EXPECT_EQ(taux.champ.Decimales, 9);
    EXPECT_EQ(taux.champ.Signe, 1);
    EXPECT_FALSE(taux.champ.has(FieldFlag::Input));
    EXPECT_EQ(taux.number("Pere"), 3);
    const ScreenItem& list = screen.root.children[1];
    EXPECT_EQ(list.number("TypeDeListe"), 10);
    ASSERT_EQ(list.children.size(), 1u);
    EXPECT_EQ(list.children[0].text, "Nom");
    EXPECT_EQ(list.children[0].champ.colonne, 30);
    EXPECT_EQ(list.children[0].champ.NoListe, 4);
}

TEST_F(ScreenReader, IncludesAFragmentWithItsParametersAndHandsFamiliesDown)
{
    writeFile("screens/ville.xml",
              R"(<Fragment><Champ Label="Ville" CodeFile="{Groupe}"/></Fragment>)");
    const ScreenDescription screen = read(
        R"(<Ecran><Groupe Famille="3"><Inclure Fichier="ville.xml" Groupe="53"/></Groupe></Ecran>)");
    const DescripteurChamp& ville = screen.root.children.at(0).children.at(0).champ;
    EXPECT_EQ(ville.CodeFile, 53);
    EXPECT_EQ(ville.Famille, 3);
}

TEST_F(ScreenReader, AFieldKeepsItsKeyWhenOthersAreAddedBeforeIt)
{
    const int before =
        read(R"(<Ecran><Champ Label="Nom" Donnee="F_SAL.SA_Nom"/></Ecran>)").root.children[0].id;
    const ScreenDescription later = read(R"(<Ecran><Champ Label="Code" Donnee="F_SAL.SA_Matricule"/>
        <Champ Label="Nom de famille" Donnee="F_SAL.SA_Nom"/>
        <Champ Donnee="F_SAL.SA_Nom" Lecture="1"/></Ecran>)");
    EXPECT_EQ(later.root.children[1].id, before);
    EXPECT_NE(later.root.children[0].id, before);
    EXPECT_NE(later.root.children[2].id, before);
}

TEST_F(ScreenReader, RefusesWhatIsWrong)
{
    for (const char* xml :
         {"", "<Ecran><Champ></Ecran>", "<Ecran><Grope/></Ecran>",
          R"(<Ecran><Champ TypeChamp="48"/></Ecran>)", R"(<Ecran><Champ LG="dix"/></Ecran>)",
          R"(<Ecran Boutons="trois"/>)", R"(<Ecran><Inclure Fichier="ECRAN_009900.XML"/></Ecran>)"})
        EXPECT_THROW(read(xml), ScreenFileError) << xml;
    EXPECT_THROW(readScreen(9901), ScreenFileError);
}

TEST(UserSettings, WorkOnCopiesInTheWorkFolderAndPutThemBack)
{
    const QString work =
        QDir::current().filePath("un dossier de travail au nom bien plus long que trente");
    QDir().mkpath(work);
    writeFile("RVO.INI",
              "[DEFINE_CONFIGURATION]\nRepertoireTravail=" + work.toUtf8() + "\nEcranPerso=x\n");

    LitConfiguration("RVO.INI", "RVORSC.INI");
    EXPECT_EQ(interfaceSettings().EcranPerso, 0);
    EXPECT_EQ(configurationFile().fileName(), work + "/RVO.INI");
    interfaceSettings().ArbreSalaries = 3;
    EcritConfiguration();
    EXPECT_TRUE(QDir(work).isEmpty());

    LitConfiguration("RVO.INI", "RVORSC.INI");
    EXPECT_EQ(interfaceSettings().ArbreSalaries, 3);
    EcritConfiguration();
}

} // namespace
} // namespace ravo::test

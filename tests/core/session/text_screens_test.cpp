// A screen of the report generator, written here and drawn on the characters of the old interface.
#include "core/session/text_screens.h"

#include "core/database/own-format/own_files.h"
#include "support/core/sandbox.h"

#include <QDir>

namespace ravo::test {
namespace {

TEST(TextScreens, AreDrawnFromTheirFiles)
{
    QDir().mkpath("GA");
    ASSERT_TRUE(opened(SCREERFICHIER(FTGA::table(), "GA/FEN00012.TGA", 10)));
    const File<FTGA> file;
    ASSERT_TRUE(opened(SOUVRIR(file, "GA/FEN00012.TGA")));
    QByteArray list;
    const auto add = [&](const ElementEcranGA& shape, const QString& text, FieldKind type = {},
                         const QString& key = {}) {
        SVIDER(file);
        file->TG_Numero = int(list.size()) / 2 + 1;
        file->TG_Libelle = text;
        file->TG_Libelle2 = key;
        file->TG_Descripteur.bytes[2] = 10;
        file->TG_Descripteur.bytes[9] = Byte(type);
        std::memcpy(static_cast<void*>(&file->TG_Attributs), &shape, sizeof shape);
        ASSERT_TRUE(written(SCREER(file)));
        list.append(char(file->TG_Numero)).append('\0');
    };
    using enum ElementEcranGA::Genre;
    const auto single = Byte(Trait::Simple);
    add({.genre = Cadre, .largeur = 20, .hauteur = 5, .trait = Byte(Trait::Double)}, "");
    add({.genre = Separation, .colonne = 1, .ligne = 2, .largeur = 18, .trait = single}, "Suite");
    add({.genre = Texte, .colonne = 2, .ligne = 3}, "Fin");
    add({.colonne = 2, .ligne = 1, .colonneDuChamp = 8, .ligneDuChamp = 1}, "Nom", FieldKind::Text,
        "PAR_NOM");
    add({.colonne = 10, .ligne = 3, .ecran = 340}, "Voir", FieldKind::Button);
    SFERMER(file);
    writeFile("GA/FEN00012.TXT", "FO090209" + QByteArray(25, ' ') +
                                     QByteArray::number(list.size() / 2).rightJustified(5, ' ') +
                                     QByteArray(10, ' ') + list);

    GAUTIL_FixeEcran("FEN", 12);
    EcranTexte screen;
    EcranGA drawn;
    drawn.GAUTIL_AfficheEcran(screen);
    EXPECT_EQ(screen.texte(0), "╔══════════════════╗");
    EXPECT_EQ(screen.texte(1), "║ Nom              ║");
    EXPECT_EQ(screen.texte(2), "╟ Suite ───────────╢");
    EXPECT_EQ(screen.texte(3), "║ Fin      Voir    ║");
    ASSERT_EQ(drawn.champs().size(), 2u);
    EXPECT_EQ(drawn.champs()[0].colonne, 8);
    EXPECT_EQ(drawn.GAUTIL_TexteCle(1), "PAR_NOM");
    EXPECT_EQ(drawn.GAUTIL_EcranBouton(2), 340);

    EcranTexte blank;
    drawn.GAUTIL_AfficheEcran(blank); // it was named for one display
    EXPECT_EQ(blank.texte(0), "");
}

} // namespace
} // namespace ravo::test

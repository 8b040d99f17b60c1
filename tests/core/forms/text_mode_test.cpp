// The editors of the old screens, played with a list of keys.
#include "core/forms/text-mode/text_fields.h"

#include "core/runtime/choice_tables.h"
#include "core/runtime/mask_container.h"
#include "core/runtime/texts.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

class TextMode : public ::testing::Test {
protected:
    // "~" is Return, "<" Backspace, "!" Esc and "\t" Tab; "[75]" is an extended code.
    LecteurTouches typing(const QString& keys)
    {
        return [keys, at = qsizetype(0)]() mutable -> ToucheGrille {
            if (at >= keys.size())
                return {};
            const QChar key = keys[at++];
            if (key == u'[') {
                const qsizetype end = keys.indexOf(u']', at);
                const int code = keys.mid(at, end - at).toInt();
                at = end + 1;
                return {0, code};
            }
            return key == u'~'   ? touche::Entree
                   : key == u'<' ? touche::Retour
                   : key == u'!' ? touche::Echap
                                 : ToucheGrille{key.unicode()};
        };
    }
    SaisieGrille entry(const QString& keys, int width)
    {
        return {.ecran = screen, .touches = typing(keys), .zone = {5, 3, width}};
    }

    EcranTexte screen;
    test::RecordedInteraction user;
};

QString nameOf(const ToucheGrille& key)
{
    return key == touche::Entree       ? "Return"
           : key == touche::Echap      ? "Esc"
           : key == touche::Tabulation ? "Tab"
                                       : QString::number(key.etendue);
}

TEST_F(TextMode, ATextIsEdited)
{
    const struct {
        const char *keys, *text, *end;
    } cases[]{
        {"XY~", "XYnt", "Return"},
        {"[79]é~", "Venté", "Return"},
        {"[79]<\t", "Ven", "Tab"},
        {"[77][82]~", "V ent", "Return"},
        {"[83][83]~", "nt", "Return"},
        {"[119]Ab[117]~", "Vent", "Return"},
        {"Zut!", "Vent", "Esc"},
        {"Zut", "Vent", "Esc"}, // no key is left
        {"[119]~", "", "Return"},
        {"[79]12345678~", "Vent12", "Return"},
        {"M[77][75][75]N[80]", "Nent", "80"},
    };
    for (const auto& [keys, text, end] : cases) {
        QString typed = "Vent";
        SaisieGrille field = entry(keys, 6);
        field.etendues = touches({touche::Bas});
        EXPECT_EQ(nameOf(SaisitTexteGrille(field, typed)), end) << keys;
        EXPECT_EQ(typed, text) << keys;
    }
    QString code;
    EXPECT_EQ(SaisitTexteGrille(entry("ABCDEFG", 6), code, {.finQuandPlein = true}),
              touche::Entree);
    EXPECT_EQ(code, "ABCDEF");
    EXPECT_EQ(screen.texte(3), "     ABCDEF");
    QString password;
    EXPECT_EQ(SaisitMotDePasseGrille(entry("sel<l~", 8), password), touche::Entree);
    EXPECT_EQ(password, "sel");
    EXPECT_EQ(screen.texte(3), "     ***");
}

TEST_F(TextMode, ANumberIsEdited)
{
    const struct {
        const char* keys;
        double value;
        const char* end;
        int refusals;
    } cases[]{
        {"12,5~", 12.5, "Return", 0},
        {"-7,25\t", -7.25, "Tab", 0},
        {"1234~", 123, "Return", 1},
        {"12,345~", 12.34, "Return", 1},
        {"9!", 0, "Esc", 0},
        {"45<~", 4, "Return", 0},
        {"<~", 0, "Return", 1},
        {"[104]~", 36, "Return", 0},
        {"[95]6*7=A~", 42, "Return", 0},
    };
    for (const auto& [keys, value, end, refusals] : cases) {
        user.beeps = 0;
        double typed = 0;
        EXPECT_EQ(
            nameOf(SaisitNombreGrille(entry(keys, 7), typed,
                                      {.decimales = 2, .signe = true, .valeursGardees = {36}})),
            end)
            << keys;
        EXPECT_EQ(typed, value) << keys;
        EXPECT_EQ(user.beeps, refusals) << keys;
    }
    EXPECT_EQ(ChiffresEntiersLargeur(7, 2, false), 3);
    EXPECT_EQ(ChiffresEntiersLargeur(12, 2, true), 6);
}

TEST_F(TextMode, ADateIsEdited)
{
    using enum GenreDateGrille;
    const DayNumber before = JourDepuisDate(2, 3, 2025);
    const struct {
        const char* keys;
        GenreDateGrille kind;
        const char *date, *end;
    } cases[]{
        {"150726~", Jour, "15/07/2026", "Return"},
        {"310226~", Jour, "", "Return"}, // which does not exist
        {"[77]12\t", Jour, "02/12/2025", "Tab"},
        {"1226~", FinDeMois, "31/12/2026", "Return"},
        {"0226~", DebutDeMois, "01/02/2026", "Return"},
        {"28~", JourSeul, "28/03/2025", "Return"},
        {"15!", Jour, "02/03/2025", "Esc"},
    };
    for (const auto& [keys, kind, date, end] : cases) {
        DayNumber day = before;
        EXPECT_EQ(nameOf(SaisitDateGrille(entry(keys, 10), day, kind)), end) << keys;
        EXPECT_EQ(FormateDate(day), date) << keys;
    }
}

TEST_F(TextMode, ARowIsChosen)
{
    TableauGrille table{.largeurs = {8}, .lignes = {}, .visibles = 2};
    for (const char* text : {"^Paris", "^Lyon", "──", "^Nantes", "^Brest"})
        table.lignes.push_back({{text}});
    table.lignes.push_back({{"^Caché"}, true});
    const struct {
        const char* keys;
        int row;
        const char* end;
    } cases[]{
        {"[80]~", 1, "Return"},  {"[80][80]\t", 3, "Tab"}, {"[72]~", 4, "Return"}, {"n", 3, "Tab"},
        {"[79][80]!", 0, "Esc"}, {"c~", 0, "Return"},      {"3~", 1, "Return"},
    };
    for (const auto& [keys, row, end] : cases) {
        int chosen = 0;
        EXPECT_EQ(nameOf(ChoisitDansTableau(entry(keys, 10), table, chosen)), end) << keys;
        EXPECT_EQ(chosen, row) << keys;
    }
    int chosen = 0;
    EXPECT_EQ(ChoisitDansTableau(entry("~", 10), {}, chosen), touche::Echap);
    int code = 1; // month M, of the table of months
    EXPECT_EQ(ChoixCodeTable(entry("[80][80]~", 10), 7602, code), touche::Entree);
    EXPECT_EQ(LibelleCodeTable(7602, code), "Février");
}

TEST_F(TextMode, TheCalculatorAppliesEachPendingSign)
{
    const std::pair<const char*, double> cases[]{
        {"0-5+1=A", -4},      {"6/4=A", 1.5},
        {"2^10=A", 1024},     {"200*10%A", 20},
        {"5SA", -5},          {"7MS2C3MR2A", 7},
        {"1/0=A", 0},         {"9XA", 81},
        {"12<A", 1},          {"1000000*1000000*2=A", 0},
        {"100+10%+5=A", 115}, {"100-3S*2=A", 206},
        {"2+*3=A", 6},
    };
    for (const auto& [keys, value] : cases) {
        std::array<double, 10> memories{};
        const auto result = Calculatrice(entry(keys, 20), 0, memories);
        ASSERT_TRUE(result) << keys;
        EXPECT_NEAR(*result, value, 1e-9) << keys;
    }
}

TEST_F(TextMode, HelpLeadsFromOneMaskToAnother)
{
    const auto mask = [](const char* text) {
        QByteArray image;
        for (const char* each = text; *each; ++each)
            image.append(*each).append(char(7));
        return image;
    };
    const QByteArray first = mask("Un"), second = mask("Deux");
    const auto link = [](int column, int target) {
        QByteArray field(25, '\0');
        field[0] = char(column);
        field[2] = 1;
        field[4] = 'H';
        field[6] = char(target);
        return field;
    };
    const QByteArray links = link(0, 1) + link(1, 2);
    QByteArray head = QByteArray::fromHex("0200") + QByteArray(32, '\0');
    const auto index = [&](int offset, const QByteArray& image, const QByteArray& fields) {
        for (const int byte : {offset, 0, 0, 0, int(image.size()), 0, int(fields.size()), 0})
            head.append(char(byte));
    };
    const int start = int(head.size()) + 16;
    index(start, first, links);
    index(int(start + first.size() + links.size()), second, {});
    test::writeFile("A.HLP", head + first + links + second);

    QStringList seen;
    SaisieGrille user = entry("[80]~!", 0);
    user.touches = [this, &seen, keys = user.touches] {
        seen << screen.texte(0);
        return keys();
    };
    ChoisitMasqueAide(user, *ConteneurMasques::open("A.HLP"), 1);
    EXPECT_EQ(seen, QStringList({"Un", "Un", "Deux"}));
    EXPECT_EQ(screen.texte(0), "");
}

TEST_F(TextMode, FieldsShowTheirMarksAndKeepTheirRange)
{
    Byte shared = 1;
    std::array<Byte, 2> members{0, 2}; // code 9
    int line = 0;
    const auto show = [&](FieldKind type, int value, ValueRef data) {
        DescripteurChamp field;
        field.TypeChamp = type;
        field.CodeMulti = 7604;
        field.Valeur = value;
        field.LG = 12;
        field.ligne = line++;
        field.donnee = data;
        SAISVARS_AfficheChamp(screen, field);
        return screen.texte(field.ligne);
    };
    EXPECT_EQ(show(FieldKind::Radio, 0, shared), "( ) Non");
    EXPECT_EQ(show(FieldKind::Radio, 1, shared), "(•) Oui");
    EXPECT_EQ(show(FieldKind::SetMember, 1, members), "[ ] Oui");
    EXPECT_EQ(show(FieldKind::SetMember, 9, members), "[*]");

    DescripteurChamp number;
    number.TypeChamp = FieldKind::Byte;
    number.LG = 5;
    number.donnee = shared;
    for (const auto& [keys, value] :
         {std::pair{"<255~", 255}, std::pair{"<<<300~", 255}, std::pair{"<<<7~", 7}}) {
        SAISVARS_SaisitChamp(entry(keys, 0), number);
        EXPECT_EQ(int(shared), value) << keys;
    }
}

TEST_F(TextMode, LinesAndFramesJoin)
{
    screen.GADRAW_Cadre({0, 0, 12, 5}, Trait::Double, "Titre", CadrageTitre::Centre);
    screen.GADRAW_LigneHorizontale(1, 2, 10, Trait::Simple);
    screen.GADRAW_Cadre({5, 1, 1, 3}, Trait::Simple); // one column wide: a vertical line
    EXPECT_EQ(screen.texte(0), "╔══ Titre ═╗");
    EXPECT_EQ(screen.texte(2), "╟────┼─────╢");
    EXPECT_EQ(screen.texte(4), "╚════╧═════╝");
}

} // namespace
} // namespace ravo

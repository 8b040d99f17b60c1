#include "features/generator/list_mask.h"

#include "core/payroll/selection/field_dictionary.h"
#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/printing/mask/page_geometry.h"
#include "core/printing/print_job.h"
#include "core/runtime/program.h"

#include <cmath>

namespace ravo {

namespace {

// In millimetres, as the masks count.
constexpr double portrait = 186;
constexpr double landscape = 273;
constexpr double insideLetter = 170;
constexpr double perCharacter = 1.9;
constexpr double padding = 3;
constexpr double itemHeight = 5.2; // of the style
constexpr int usualSize = 9;
constexpr int smallestSize = 5;

QString escaped(QString text)
{
    for (const char* special : {"\\", "|", "{", "[", "\""})
        text.replace(QLatin1String(special), QLatin1String("\\") + QLatin1String(special));
    return text.simplified();
}

QString typeOf(const ColonneGA& colonne)
{
    const char* thousands = colonne.ecriture == EcritureGA::SansMilliers ? "plain" : "grouped";
    // Those that may have no value.
    if (!colonne.champ || isSolde(*colonne.champ) ||
        (colonne.isMontant() && colonne.champ->CR_Groupe == GroupeGA::Constantes))
        return QString("amount dec=%1 %2 handler=%3")
            .arg(colonne.decimales)
            .arg(thousands)
            .arg(champCalculeGA);
    if (colonne.isMontant())
        return QString("amount dec=%1 %2").arg(colonne.decimales).arg(thousands);
    if (colonne.isNombre())
        return "integer";
    switch (TypeValeurGA(colonne.champ->CR_Type)) {
    case TypeValeurGA::Date:
        return "date";
    case TypeValeurGA::Booleen:
        return "yesno";
    case TypeValeurGA::Ensemble:
        return QString("choice table=%1").arg(colonne.champ->CR_Table);
    default:
        return colonne.ecriture == EcritureGA::Capitales ? "text upper" : "text";
    }
}

// As the masks name it after the width of a column.
const char* alignmentOf(const ColonneGA& colonne)
{
    switch (colonne.cadrage) {
    case CadrageGA::Gauche:
        return "";
    case CadrageGA::Centre:
        return "c";
    case CadrageGA::Droite:
        return "r";
    default:
        return colonne.isNombre() ? "r" : "";
    }
}

// The caption takes the columns before the first total, or a line of its own when they are narrow.
QStringList totalRows(const ListeGA& liste, const QString& style, const QString& caption)
{
    const auto& colonnes = liste.colonnes;
    constexpr int roomForCaption = 30;
    const int before =
        int(std::ranges::find_if(colonnes,
                                 [](const ColonneGA& colonne) { return colonne.total != 0; }) -
            colonnes.begin());
    int room = 0;
    for (int rank = 0; rank < before; ++rank)
        room += colonnes[rank].largeur;
    const bool beside = room >= roomForCaption;
    const int spanned = beside ? before : int(colonnes.size());
    QStringList rows{QString("  row %1 | [left span=%2] %3").arg(style).arg(spanned).arg(caption)};
    if (!beside) {
        rows << QString("  row %1").arg(style);
        for (int rank = 0; rank < before; ++rank)
            rows.back() += " | ";
    }
    for (int rank = before; rank < std::ssize(colonnes); ++rank)
        rows.back() += colonnes[rank].total ? " | " + GA_ChampDuMasque(colonnes[rank], rank + 1)
                                            : QString(" | ");
    return rows;
}

double widthOf(const ListeGA& liste)
{
    double width = liste.marge * perCharacter;
    for (const ColonneGA& colonne : liste.colonnes)
        width += colonne.largeur * perCharacter + padding;
    return width;
}

// In whole twips: rounded up, many columns would not fit the room that they share.
double whole(double millimetres)
{
    return std::floor(millimetres * TwipsPerMillimetre) / TwipsPerMillimetre;
}

// The columns of a list, narrowed to the room that they have.
struct Grid {
    QString columns = "columns";
    QString size{}; // of the text, when it is smaller than usual
    QString titles{};
    QStringList rules{};

    Grid(const ListeGA& liste, double room)
    {
        const double scale = std::min(1.0, room / widthOf(liste));
        const int points = std::max(smallestSize, int(std::floor(usualSize * scale)));
        if (points != usualSize)
            size = QString(" size=%1").arg(points);
        double x = whole(liste.marge * perCharacter * scale);
        if (x != 0)
            columns += QString(" x=%1").arg(x, 0, 'f', 4);
        for (int rank = 0; rank < std::ssize(liste.colonnes); ++rank) {
            const ColonneGA& colonne = liste.colonnes[rank];
            const double shown = whole((colonne.largeur * perCharacter + padding) * scale);
            columns += QString(" %1%2").arg(shown, 0, 'f', 4).arg(alignmentOf(colonne));
            titles += " | " + escaped(colonne.titre);
            x += shown;
            if (colonne.filet && rank + 1 < std::ssize(liste.colonnes))
                rules << QString("  rule %1 0 0 %2 stroke=#DCE1E8 thickness=0.1")
                             .arg(x, 0, 'f', 1)
                             .arg(itemHeight);
        }
    }
};

} // namespace

bool GA_TientSurUneFeuille(const ListeGA& liste)
{
    return landscape / widthOf(liste) >= double(smallestSize) / usualSize - 0.05;
}

QString CadreGA::section(const char* nom, const QString& document)
{
    return document.isEmpty() ? QString() : nom + ('\n' + document) + "  space 3\n";
}

QString CadreGA::sectionEntete() const
{
    const QString start =
        pied.isEmpty() ? QString() : QString("heading\n  call %1\n").arg(debutDePageGA);
    return start + section("heading", entete);
}

QString GA_TableauDuMasque(const ListeGA& liste)
{
    const Grid grid(liste, insideLetter);
    QString texts;
    for (int rank = 1; rank <= std::ssize(liste.colonnes); ++rank)
        texts += QString(" | {t%1 text 120}").arg(rank);
    const QStringList lines{grid.columns,
                            "block 1",
                            "  space 2",
                            "  row head" + grid.size + grid.titles,
                            "block 2",
                            "  row item" + grid.size + texts,
                            grid.rules.join('\n'),
                            "block 3",
                            "  row subtotal" + grid.size + texts};
    return lines.join('\n') + '\n';
}

QString GA_ChampDuMasque(const ColonneGA& colonne, int rang)
{
    return QString("{c%1 %2}").arg(rang).arg(typeOf(colonne));
}

QString GA_SourceDuMasque(const ListeGA& liste, const QString& titre, const CadreGA& cadre)
{
    const bool wide = widthOf(liste) > portrait;
    const Grid grid(liste, wide ? landscape : portrait);
    const auto cell = [&liste](int rank) {
        const ColonneGA& colonne = liste.colonnes[rank];
        QString field = GA_ChampDuMasque(colonne, rank + 1);
        if (liste.ligne == LigneGA::Rubrique && colonne.isMontant())
            field.replace("}", " nozero}");
        return field;
    };
    QString item = "  row item" + grid.size;
    for (int rank = 0; rank < std::ssize(liste.colonnes); ++rank)
        item += " | " + cell(rank);

    QStringList lines{"title \"" + escaped(titre) + '"'};
    if (wide)
        lines.prepend("landscape");
    const auto blankLines = [](int count) {
        return count == 0 ? QString() : QString("  space %1").arg(count * itemHeight, 0, 'f', 1);
    };
    lines << "columns 70 *"
          << "heading"
          << "  row nosheet pad=0 top height=6 | [bold] {periode text 40} | [right muted] {niveaux "
             "text 200}{manquants text 200}"
          << cadre.sectionEntete() + grid.columns << "heading" << blankLines(liste.lignesAvant)
          << (liste.sansTitres ? QString() : "  row head" + grid.size + grid.titles)
          << CadreGA::section("summary", cadre.fin) + CadreGA::section("footer", cadre.pied) +
                 "block 2"
          << item << blankLines(liste.lignesEntre) << grid.rules;
    if (liste.ligne != LigneGA::Salarie)
        lines
            << "block 8"
            << QString("  row group | [left span=%1] {entete text 120}").arg(liste.colonnes.size());
    const bool totalled = liste.hasTotals();
    if (totalled && liste.totalParFiche())
        lines << "block 6" << totalRows(liste, "subtotal" + grid.size, "{groupe text 60}");
    if (liste.totalParFiche()) {
        QString sums = "  row subtotal" + grid.size;
        for (int rank = 0; rank < std::ssize(liste.colonnes); ++rank) {
            const ColonneGA& colonne = liste.colonnes[rank];
            const bool shown = colonne.total || !colonne.isNombre();
            sums += " | " + (shown ? cell(rank) : QString());
        }
        lines << "block 12" << sums << "block 13" << sums;
    } else if (totalled) {
        const QString framed = liste.totalEncadre ? " fill=none below=#1F3A5F" : "";
        lines << "block 12"
              << totalRows(liste, "subtotal" + grid.size,
                           "{entete text 100} ({effectif integer 6})")
              << "block 13"
              << totalRows(liste, "total" + grid.size + framed,
                           "{entete text 100} ({effectif integer 6})");
    } else {
        lines << "block 12"
              << "  space 2"
              << "block 13"
              << "  space 2";
    }
    return lines.join('\n') + '\n';
}

QString GA_ConstruitMasque(const ListeGA& liste, const QString& titre, const CadreGA& cadre)
{
    const QString name = "GALISTE" + userFileTag();
    try {
        installMask(name, compileMask(GA_SourceDuMasque(liste, titre, cadre), name),
                    productPath({}));
    } catch (const std::exception&) {
        return {};
    }
    return name;
}

bool GA_ImprimeSpecimen(ListeGA liste, const QString& titre)
{
    static const F_CRT text = [] {
        F_CRT field;
        field.CR_Type = Byte(TypeValeurGA::Chaine);
        return field;
    }();
    for (ColonneGA& colonne : liste.colonnes)
        colonne.champ = &text;
    const QString masque = GA_ConstruitMasque(liste, titre);
    if (masque.isEmpty())
        return false;
    QString value;
    const auto valueOf = [&](const DescripteurChamp& champ) -> ValueRef {
        const auto rank = std::size_t(champ.NomDonnee.mid(1).toInt()) - 1;
        const bool isColumn = champ.NomDonnee.startsWith(u'c') && rank < liste.colonnes.size();
        return value = isColumn ? QString(liste.colonnes[rank].largeur, u'X') : QString();
    };
    IMPRESS_LanceEdition(masque, valueOf, {.levels = {{0, {uneFiche, [] { return Blocs{2}; }}}}});
    return true;
}

} // namespace ravo

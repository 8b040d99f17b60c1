#include "toolkit/fields/word-processor/letter_dialogs.h"

#include "core/forms/screen_context.h"
#include "core/runtime/interaction.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

using namespace ecran_lettre;
enum Alignement { Gauche, Centre, Droite, Justifie };
constexpr std::array alignments{Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight, Qt::AlignJustify};
constexpr std::array lineHeights{100, 115, 150, 200};
constexpr double PixelsPerMillimetre = 96 / 25.4;
constexpr int OK = 1;

class SaisieRecherche : public ContexteEcran {
public:
    explicit SaisieRecherche(const TexteCherche& cherche) : saisie(cherche)
    {
        bind("texte", saisie.texte);
        bind("remplacement", saisie.remplacement);
        bind("casse", saisie.casse);
        bind("motEntier", saisie.motEntier);
    }

    TexteCherche saisie;
};

int openSearch(int screen, TexteCherche& wanted)
{
    constexpr int replaces = 2;
    const auto typed = std::make_shared<SaisieRecherche>(wanted);
    const int answer = OuvreEcran(
        screen, typed,
        {.modes = screen == Remplace ? JeuModes{0, replaces} : JeuModes{0}, .alwaysModal = true});
    if (answer == int(Remplacement::Aucun) || typed->saisie.texte.isEmpty())
        return int(Remplacement::Aucun);
    wanted = typed->saisie;
    return answer;
}

// A length in tenths of a millimetre, which keeps the one it shows until it is typed over.
struct Longueur {
    int property;
    const char* name;
    int first = 0;
    int typed = 0;
};

class SaisieParagraphe : public ContexteEcran {
public:
    explicit SaisieParagraphe(const QTextBlockFormat& format)
    {
        for (Longueur& each : longueurs) {
            each.first = each.typed =
                qRound(format.doubleProperty(each.property) / PixelsPerMillimetre);
            bind(each.name, each.typed);
        }
        for (int rank = 0; rank < std::ssize(alignments); ++rank) {
            if (format.alignment() & alignments[rank])
                alignement = rank;
        }
        const int height = format.lineHeightType() == QTextBlockFormat::ProportionalHeight
                               ? qRound(format.lineHeight())
                               : lineHeights.front();
        interligne = int(std::ranges::lower_bound(lineHeights, height) - lineHeights.begin());
        interligne = std::min(interligne, int(lineHeights.size()) - 1);
        saut = bool(format.pageBreakPolicy() & QTextFormat::PageBreak_AlwaysBefore);
        premiers_ = {alignement, interligne, saut};
        bind("alignement", alignement);
        bind("interligne", interligne);
        bind("saut", saut);
    }

    // Each of the chosen paragraphs keeps the rest.
    QTextBlockFormat changes() const
    {
        constexpr int Longest = 150;
        QTextBlockFormat format;
        for (const Longueur& each : longueurs) {
            if (each.typed != each.first)
                format.setProperty(each.property,
                                   std::clamp(each.typed, -Longest, Longest) * PixelsPerMillimetre);
        }
        const auto [avantAlignement, avantInterligne, avantSaut] = premiers_;
        if (alignement != avantAlignement)
            format.setAlignment(alignments.at(std::clamp(alignement, 0, 3)));
        if (interligne != avantInterligne)
            format.setLineHeight(lineHeights.at(std::clamp(interligne, 0, 3)),
                                 QTextBlockFormat::ProportionalHeight);
        if (saut != avantSaut)
            format.setPageBreakPolicy(saut ? QTextFormat::PageBreak_AlwaysBefore
                                           : QTextFormat::PageBreak_Auto);
        return format;
    }

private:
    std::array<Longueur, 5> longueurs{{{QTextFormat::BlockLeftMargin, "gauche"},
                                       {QTextFormat::BlockRightMargin, "droite"},
                                       {QTextFormat::TextIndent, "premiere"},
                                       {QTextFormat::BlockTopMargin, "avant"},
                                       {QTextFormat::BlockBottomMargin, "apres"}}};
    int alignement = Gauche;
    int interligne = 0;
    bool saut = false;
    std::tuple<int, int, bool> premiers_;
};

class SaisieImage : public ContexteEcran {
public:
    SaisieImage(PlaceImage ou, double combien)
        : place(int(ou)), largeur(qRound(combien / PixelsPerMillimetre)), initiale(largeur)
    {
        bind("place", place);
        bind("largeur", largeur);
    }

    int place;
    int largeur;
    int initiale;
};

} // namespace

bool enterRecherche(TexteCherche& cherche)
{
    return openSearch(Recherche, cherche) == OK;
}

Remplacement enterRemplacement(TexteCherche& cherche)
{
    return Remplacement(openSearch(Remplace, cherche));
}

int askWhetherToReplace()
{
    return MAIN_AfficheBoite(Occurrence);
}

bool enterParagraphe(QTextBlockFormat& format)
{
    const auto typed = std::make_shared<SaisieParagraphe>(format);
    if (OuvreEcran(Paragraphe, typed, {.alwaysModal = true}) != OK)
        return false;
    format = typed->changes();
    return true;
}

bool enterImage(PlaceImage& place, double& largeur)
{
    constexpr int Widest = 170;
    const auto typed = std::make_shared<SaisieImage>(place, largeur);
    if (OuvreEcran(Image, typed, {.alwaysModal = true}) != OK)
        return false;
    place = PlaceImage(std::clamp(typed->place, 0, 2));
    if (typed->largeur != typed->initiale)
        largeur = std::clamp(typed->largeur, 1, Widest) * PixelsPerMillimetre;
    return true;
}

} // namespace ravo

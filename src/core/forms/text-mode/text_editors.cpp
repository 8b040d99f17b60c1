#include "core/forms/text-mode/text_editors.h"

#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {

namespace {

bool ends(const ToucheGrille& key)
{
    return key == touche::Tabulation || key == touche::Entree || key == touche::Echap;
}

void openCalculator(const SaisieGrille& entry, double& value)
{
    std::array<double, 10> memories{};
    if (const std::optional<double> result = Calculatrice(entry, value, memories))
        value = *result;
}

// True for the keys that every editor answers by help.
bool showsHelp(const SaisieGrille& entry, const ToucheGrille& key, int fieldHelp)
{
    const bool window = key.etendue == touche::F1, field = key.etendue == touche::AideDuChamp;
    if ((window || field) && entry.aide)
        entry.aide(window ? 0 : fieldHelp);
    return window || field;
}

} // namespace

JeuTouches toutesLesLettres()
{
    JeuTouches all;
    for (std::size_t code = ' '; code < all.size(); ++code)
        all.set(code);
    return all;
}

JeuTouches touches(std::initializer_list<int> codes)
{
    JeuTouches set;
    for (const int code : codes)
        set.set(code);
    return set;
}

ToucheGrille SaisieGrille::LireCalu(JeuTouches editing, bool anyCharacter) const
{
    for (;;) {
        const ToucheGrille key = touches();
        if (key == ToucheGrille())
            return touche::Echap;
        if (key.caractere == 0 ? key.etendue < 256 && (etendues | editing)[key.etendue]
                               : anyCharacter || ends(key) || key == touche::Retour ||
                                     (key.caractere < 256 && caracteres[key.caractere]))
            return key;
    }
}

// --- Texts

ToucheGrille SaisitTexteGrille(const SaisieGrille& saisie, QString& texte,
                               const OptionsTexteGrille& options)
{
    const JeuTouches editing =
        touches({touche::F1, touche::AideDuChamp, touche::Debut, touche::Gauche, touche::Droite,
                 touche::Fin, touche::Insertion, touche::Suppression, touche::Calculatrice,
                 touche::Restaure, touche::Vide});
    const int width = saisie.zone.largeur;
    const QString first = trimmedRight(texte.left(width));
    QString typed = first;
    qsizetype at = std::clamp<qsizetype>(options.position, 0, typed.size());
    const auto store = [&] { texte = typed.left(options.longueurMaximale); };
    const auto show = [&] {
        saisie.ecran.AfficheTexteZone(saisie.attribut, saisie.zone,
                                      typed.leftJustified(width, options.remplissage));
    };
    for (;;) {
        show();
        const ToucheGrille key = saisie.LireCalu(editing);
        if (key == touche::Echap)
            return key;
        if (ends(key)) {
            if (!options.videAccepte && typed.isEmpty())
                continue;
            store();
            return key;
        }
        if (key == touche::Retour) {
            if (at > 0)
                typed.remove(--at, 1);
        } else if (key.caractere != 0) {
            if (at >= width)
                continue;
            typed.replace(at++, 1, QChar(key.caractere));
            if (options.finQuandPlein && at == width) {
                show();
                store();
                return touche::Entree;
            }
        } else if (showsHelp(saisie, key, options.aide)) {
            continue;
        } else if (key.etendue == touche::Debut) {
            at = 0;
        } else if (key.etendue == touche::Gauche) {
            at = std::max<qsizetype>(at - 1, 0);
        } else if (key.etendue == touche::Droite) {
            at = std::min(at + 1, typed.size());
        } else if (key.etendue == touche::Fin) {
            at = typed.size();
        } else if (key.etendue == touche::Insertion) {
            if (typed.size() < width && at < typed.size())
                typed.insert(at, u' ');
        } else if (key.etendue == touche::Suppression) {
            typed.remove(at, 1);
        } else if (key.etendue == touche::Calculatrice) {
            double unused = 0;
            openCalculator(saisie, unused);
        } else if (key.etendue == touche::Restaure) {
            typed = first;
            at = typed.size();
        } else if (key.etendue == touche::Vide) {
            typed.clear();
            at = 0;
        } else {
            store();
            return key;
        }
    }
}

ToucheGrille SaisitMotDePasseGrille(const SaisieGrille& saisie, QString& texte)
{
    texte.clear();
    while (texte.size() < saisie.zone.largeur) {
        saisie.ecran.AfficheTexteZone(saisie.attribut, saisie.zone, QString(texte.size(), u'*'));
        const ToucheGrille key = saisie.LireCalu({}, true);
        if (key == touche::Retour)
            texte.chop(1);
        else if (key.caractere >= u' ')
            texte += QChar(key.caractere);
        else
            return key;
    }
    saisie.ecran.AfficheTexteZone(saisie.attribut, saisie.zone, QString(texte.size(), u'*'));
    return touche::Entree;
}

// --- Numbers

int ChiffresEntiersLargeur(int largeur, int decimales, bool separateurs)
{
    const int places = largeur - (decimales > 0 ? decimales + 1 : 0) - 1;
    return separateurs && places > 3 ? (3 * places + 3) / 4 : places;
}

ToucheGrille SaisitNombreGrille(const SaisieGrille& saisie, double& valeur,
                                const OptionsNombreGrille& options)
{
    constexpr int FirstKept = 104, LastKept = 113, MostDigits = 20;
    const int room = std::min(
        ChiffresEntiersLargeur(saisie.zone.largeur, options.decimales, options.separateurs),
        MostDigits);
    JeuTouches editing = touches({touche::F1, touche::AideDuChamp, touche::Calculatrice});
    for (int code = FirstKept; code <= LastKept; ++code)
        editing.set(code);

    const double first = valeur;
    bool negative = false, inDecimals = false;
    QString whole, decimals;
    const auto split = [&](double value) {
        negative = value < 0;
        const QString text = QString::number(std::abs(value), 'f', options.decimales);
        whole = text.section(u'.', 0, 0);
        decimals = text.section(u'.', 1);
        while (decimals.endsWith(u'0'))
            decimals.chop(1);
        if (whole.size() > room) {
            whole = whole.right(std::max(room, 1));
            bip_erreur();
        }
    };
    const auto join = [&] {
        const double value = (whole + u'.' + decimals + u'0').toDouble();
        return negative ? -value : value;
    };
    split(valeur);
    for (;;) {
        valeur = join();
        saisie.ecran.AfficheMontant(saisie.attribut, saisie.zone, options.decimales, options.signe,
                                    options.separateurs, valeur);
        const ToucheGrille key = saisie.LireCalu(editing, true);
        QString& part = inDecimals ? decimals : whole;
        if (key == touche::Echap) {
            valeur = first;
            return key;
        }
        if (ends(key))
            return key;
        if (key == touche::Retour) {
            if (inDecimals && decimals.isEmpty())
                inDecimals = false;
            else if (part.isEmpty() || part == u"0")
                bip_erreur();
            else
                part.chop(1);
            if (whole.isEmpty())
                whole = "0";
        } else if (key.caractere >= u'0' && key.caractere <= u'9') {
            if (part == u"0" && !inDecimals)
                part.clear();
            if (part.size() >= (inDecimals ? options.decimales : room))
                bip_erreur();
            else
                part += QChar(key.caractere);
        } else if (key.caractere == u'+' || key.caractere == u'-') {
            if (whole == u"0" && !inDecimals && (key.caractere == u'+' || options.signe))
                negative = key.caractere == u'-';
            else
                bip_erreur();
        } else if (key.caractere == u',' || key.caractere == u'.') {
            inDecimals = options.decimales > 0;
        } else if (key.caractere != 0) {
            bip_erreur();
        } else if (showsHelp(saisie, key, 0)) {
            continue;
        } else if (key.etendue == touche::Calculatrice) {
            openCalculator(saisie, valeur);
            split(valeur);
        } else if (key.etendue >= FirstKept && key.etendue <= LastKept) {
            split(options.valeursGardees[key.etendue - FirstKept]);
        } else {
            return key;
        }
    }
}

// --- Dates

ToucheGrille SaisitDateGrille(const SaisieGrille& saisie, DayNumber& jour, GenreDateGrille genre)
{
    using enum GenreDateGrille;
    enum Part { DayPart, Month, Year };
    std::vector<Part> parts{DayPart, Month, Year};
    if (genre == DebutDeMois || genre == FinDeMois)
        parts = {Month, Year};
    else if (genre == JourSeul)
        parts = {DayPart};

    const JeuTouches editing = touches(
        {touche::F1, touche::AideDuChamp, touche::Calculatrice, touche::Gauche, touche::Droite});
    std::array<int, 3> values{};
    if (jour != 0) {
        const CalendarDate date = DateDepuisJour(jour);
        values = {date.jour, date.mois, date.annee % 100};
    }
    const auto rebuilt = [&]() -> DayNumber {
        const auto [day, month, year] = values;
        if (month == 0 || (day == 0 && (genre <= JourSansSeparateur || genre == JourSeul)))
            return 0;
        const int full = widenYear(year);
        if (genre == DebutDeMois)
            return JourDepuisDate(1, month, full);
        return genre == FinDeMois ? JourDepuisDate(0, month + 1, full)
                                  : checkedDay(day, month, full).value_or(0);
    };
    const auto show = [&] {
        QStringList shown;
        for (const Part part : parts)
            shown << (values[part] == 0 && part != Year ? QString("..")
                                                        : zeroPadded(values[part], 2));
        saisie.ecran.AfficheTexteZone(saisie.attribut, saisie.zone,
                                      shown.join(genre == JourSansSeparateur ? "" : "/"));
    };
    std::size_t rank = 0;
    bool oneDigit = false;
    for (;;) {
        show();
        const ToucheGrille key = saisie.LireCalu(editing, true);
        if (key == touche::Echap)
            return key;
        const bool callers = key.caractere == 0 && !editing[key.etendue];
        if (ends(key) || callers) {
            jour = rebuilt();
            if (jour == 0)
                saisie.ecran.AfficheTexteZone(saisie.attribut, saisie.zone, "../../..");
            else
                show();
            return key;
        }
        if (key.caractere >= u'0' && key.caractere <= u'9') {
            int& value = values[parts[rank]];
            value = (oneDigit ? value % 10 * 10 : 0) + key.caractere - u'0';
            oneDigit = !oneDigit;
            if (!oneDigit && rank + 1 < parts.size())
                ++rank;
        } else if (key == touche::Retour) {
            values[parts[rank]] = 0;
            oneDigit = false;
        } else if (showsHelp(saisie, key, 0)) {
            continue;
        } else if (key.etendue == touche::Calculatrice) {
            double unused = 0;
            openCalculator(saisie, unused);
        } else if (key.etendue == touche::Gauche || key.etendue == touche::Droite) {
            const bool back = key.etendue == touche::Gauche;
            rank = back ? rank - (rank > 0) : std::min(rank + 1, parts.size() - 1);
            oneDigit = false;
        } else {
            bip_erreur();
        }
    }
}

// --- Tables

namespace {

// A row that can be shown: a "^" before one of its letters makes that letter choose it.
struct Row {
    QString text;
    QChar hotKey;
    bool separator = false;
};

std::vector<Row> rowsOf(const TableauGrille& tableau)
{
    constexpr std::size_t mostColumns = 10;
    const std::size_t columns = std::min(tableau.largeurs.size(), mostColumns);
    std::vector<Row> rows;
    for (const LigneTableau& source : tableau.lignes) {
        if (source.cachee)
            continue;
        Row row;
        for (std::size_t column = 0; column < columns; ++column) {
            QString text = column < source.textes.size() ? source.textes[column] : QString();
            if (const qsizetype mark = text.indexOf(u'^'); mark >= 0 && mark + 1 < text.size()) {
                row.hotKey = foldCharacter(text[mark + 1]);
                text.remove(mark, 1);
            }
            row.text += fixedWidth(text, tableau.largeurs[column]) + u' ';
        }
        row.separator = row.text.startsWith(u'─');
        rows.push_back(row);
    }
    return rows;
}

} // namespace

ToucheGrille ChoisitDansTableau(const SaisieGrille& saisie, const TableauGrille& tableau,
                                int& ligne)
{
    if (tableau.largeurs.empty()) {
        MessageAvecTrace(programText(u"TXTVID"));
        return touche::Echap;
    }
    const std::vector<Row> rows = rowsOf(tableau);
    if (std::ranges::all_of(rows, &Row::separator))
        return touche::Echap;

    const int frame = tableau.cadre != Trait::Aucun;
    const int width = std::min(int(rows.front().text.size()) + 2 * frame, EcranTexte::colonnes - 1);
    const int visible =
        std::clamp(tableau.visibles, 1, std::min(int(rows.size()), 22 - saisie.zone.ligne));
    const ZoneTexte window{std::min(saisie.zone.colonne, EcranTexte::colonnes - 1 - width),
                           saisie.zone.ligne, width, visible + 2 * frame};
    const auto beneath = saisie.ecran.save(window);
    if (frame)
        saisie.ecran.GADRAW_Cadre(window, tableau.cadre, tableau.titre, tableau.cadrage);

    const int last = int(rows.size()) - 1;
    // To a row that can be chosen, in the direction of the move; past an end it goes to the other.
    const auto goTo = [&](int target, int step) {
        do {
            ligne = target < 0 ? last : target > last ? 0 : target;
            target = ligne + step;
        } while (rows[ligne].separator);
    };
    goTo(std::clamp(ligne, 0, last), 1);
    int top = ligne - visible / 2;
    ToucheGrille key;
    do {
        top = std::clamp(top, std::max(ligne - visible + 1, 0), ligne);
        top = std::clamp(top, 0, last + 1 - visible);
        for (int shown = 0; shown < visible; ++shown) {
            constexpr int Highlight = 112;
            saisie.ecran.AfficheTexteZone(
                top + shown == ligne ? Highlight : saisie.attribut,
                {window.colonne + frame, window.ligne + frame + shown, width - 2 * frame},
                rows[top + shown].text);
        }
        key = saisie.LireCalu(
            touches({touche::F1, touche::AideDuChamp, touche::Debut, touche::Haut, touche::PageHaut,
                     touche::Fin, touche::Bas, touche::PageBas, touche::Calculatrice}));
        const auto pressed = [&](int extended, char16_t character) {
            return key.caractere == 0 ? key.etendue == extended : key.caractere == character;
        };
        const auto picked = std::ranges::find_if(rows, [&](const Row& row) {
            return !row.hotKey.isNull() && row.hotKey == foldCharacter(key.caractere);
        });
        if (ends(key) || showsHelp(saisie, key, 2)) {
            continue;
        } else if (key.caractere != 0 && picked != rows.end()) {
            ligne = int(picked - rows.begin());
            key = touche::Tabulation;
        } else if (pressed(touche::Debut, u'7')) {
            goTo(0, 1);
        } else if (pressed(touche::Fin, u'1')) {
            goTo(last, -1);
        } else if (pressed(touche::Haut, u'8')) {
            goTo(ligne - 1, -1);
        } else if (pressed(touche::Bas, u'2') || key.caractere == u' ') {
            goTo(ligne + 1, 1);
        } else if (pressed(touche::PageHaut, u'9')) {
            goTo(std::max(ligne - visible, 0), 1);
        } else if (pressed(touche::PageBas, u'3')) {
            goTo(std::min(ligne + visible, last), -1);
        } else if (key.etendue == touche::Calculatrice) {
            double unused = 0;
            openCalculator(saisie, unused);
        } else if (key.caractere == 0) {
            break;
        }
    } while (!ends(key));
    saisie.ecran.restore(window, beneath);
    return key;
}

ToucheGrille ChoixCodeTable(const SaisieGrille& saisie, int table, int& code)
{
    const CodeTable choices = codeTable(table);
    if (choices.entries.empty()) {
        MessageAvecTrace(programText(u"TXTTAB") + QString::number(table));
        return touche::Echap;
    }
    TableauGrille grid{
        .largeurs = {0}, .lignes = {}, .cadre = Trait::Simple, .titre = choices.title};
    int row = 0;
    for (const CodeTable::Entry& entry : choices.entries) {
        grid.largeurs[0] = std::max(grid.largeurs[0], int(entry.text.size()));
        if (entry.code == code)
            row = int(grid.lignes.size());
        grid.lignes.push_back({{entry.text}});
    }
    const ToucheGrille key = ChoisitDansTableau(saisie, grid, row);
    if (key != touche::Echap)
        code = choices.entries[row].code;
    return key;
}

} // namespace ravo

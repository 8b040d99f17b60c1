#include "core/payroll/payslips/payslip_pages.h"

#include "core/payroll/payslips/payslip_content.h"
#include "core/printing/print_job.h"

namespace ravo {

namespace {

// The groups and blocks of the masks in data/masks/payslips/.
enum Group { Heading = 200, Line = 201, Situation = 202, Cumuls = 203, FreeZones = 204 };
constexpr int firstLineBlock = 1; // then one for each kind of line
constexpr int footBlock = 20;
constexpr int leaveBlock = 21; // the next one for who has his from a fund

ValueRef nth(int number, std::initializer_list<ValueRef> values)
{
    return number >= 1 && number <= std::ssize(values) ? values.begin()[number - 1] : ValueRef();
}

// Field 12 is the second value of the first row.
template <typename Rows, typename Values>
ValueRef cellOf(Rows& rows, int number, const Values& values)
{
    const int row = number / 10 - 1;
    return row >= 0 && row < std::ssize(rows) ? values(rows[row], number % 10) : ValueRef();
}

ValueRef valueOf(ContenuBulletin& c, LigneImprimee& line, int group, int number)
{
    const auto mention = [](Mention& m, int n) { return nth(n, {m.titre, m.valeur}); };
    switch (group) {
    case Heading:
        return nth(number,
                   {c.employeur, c.adresseEmployeur, c.immatriculation, c.salarie, c.adresseSalarie,
                    c.mois, c.debut, c.fin, c.paiement, c.monnaie, c.netAPayer, c.netEnLettres,
                    c.congesAcquis, c.congesPris, c.congesRestants, c.congesEnCours});
    case Line:
        return nth(number, {line.code, line.libelle, line.nombre, line.base, line.taux, line.gain,
                            line.retenue, line.tauxPatronal, line.montantPatronal});
    case Situation:
        return cellOf(c.situation, number, mention);
    case Cumuls:
        return cellOf(c.cumuls, number, [](CumulImprime& cumul, int n) {
            return nth(n, {cumul.titre, cumul.periode, cumul.annee});
        });
    case FreeZones:
        return cellOf(c.zonesLibres, number, mention);
    }
    return {};
}

// The titles of the columns that a line stands in, for a page that starts with it.
std::optional<LigneImprimee::Genre> titleOver(const std::vector<LigneImprimee>& lines,
                                              std::size_t rank)
{
    using enum LigneImprimee::Genre;
    const auto isTitle = [](const LigneImprimee& line) {
        return line.genre >= TitreSalaire && line.genre <= TitreImpot;
    };
    const auto above = std::views::reverse(std::span(lines).first(rank));
    const auto title = std::ranges::find_if(above, isTitle);
    const LigneImprimee::Genre own = lines[rank].genre;
    const bool inColumns =
        title != above.end() &&
        (title->genre == TitreSalaire ? own == Rubrique
                                      : own >= Groupe && own <= CotisationDuGroupe);
    return inColumns ? std::optional(title->genre) : std::nullopt;
}

} // namespace

bool writePagesDuBulletin(ContenuBulletin& contenu, const QString& spool)
{
    // The foot is one more record, after the lines.
    const std::size_t foot = contenu.lignes.size();
    std::size_t rank = 0;
    LigneImprimee line;
    bool startsPage = false;
    const auto read = [&](DemandeFiche demande) {
        rank += demande == DemandeFiche::Suivante;
        startsPage = demande == DemandeFiche::NouvellePage;
        if (rank < foot)
            line = contenu.lignes[rank];
        return ReponseFiche::preteSi(rank <= foot);
    };
    const auto choose = [&] {
        if (rank == foot)
            return Blocs{footBlock, leaveBlock + contenu.congesParLaCaisse};
        Blocs blocks{firstLineBlock + line.genre};
        const auto title = startsPage ? titleOver(contenu.lignes, rank) : std::nullopt;
        if (title)
            blocks.set(firstLineBlock + *title);
        return blocks;
    };
    const bool detailed = contenu.forme == FormeBulletin::Detaillee;
    return IMPRESS_LanceEdition(
               detailed ? "BULLETINDETAIL" : "BULLETIN",
               [&](const DescripteurChamp& champ) {
                   return valueOf(contenu, line, champ.CodeFile, champ.CodeChamp);
               },
               {.levels = {{0, {read, choose}}}, .output = pagesTo(ModeSortie::Spool, spool)}) ==
           ResultatEdition::Faite;
}

} // namespace ravo

#include "core/report-objects/event_lines.h"

#include "core/database/company/bases.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/time_tables.h"
#include "core/report-objects/report_totals.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {

namespace {

constexpr int tableClassements = 5431;
constexpr int tableTriSecondaire = 125;

// One of the days of an event, as an event of its own.
F_GHRSAL dayOf(F_GHRSAL evenement, DayNumber jour)
{
    if (jour != evenement.EV_PeriodeDebut)
        evenement.EV_ApresMidi = 0;
    if (jour != evenement.EV_PeriodeFin)
        evenement.EV_Matin = 0;
    evenement.EV_PeriodeDebut = evenement.EV_PeriodeFin = jour;
    return evenement;
}

// The entry of the second series of assignment 0 to 3 that unites this code with others: in
// "AB______" a "_" stands for any character. Of several, the one that says most.
std::optional<F_GHRTAB> regroupementDAffectations(int rang, const QString& code)
{
    constexpr QChar anyCharacter = u'_';
    const auto unites = [&](const QString& forme) {
        for (qsizetype place = 0; place < std::max(forme.size(), code.size()); ++place) {
            const QChar wanted = place < forme.size() ? forme[place] : u' ';
            const QChar own = place < code.size() ? code[place] : u' ';
            if (wanted != anyCharacter && wanted.toUpper() != own.toUpper())
                return false;
        }
        return true;
    };
    std::optional<F_GHRTAB> regroupement;
    const auto libre = [](const F_GHRTAB& entree) {
        return entree.GT_Code.text().count(anyCharacter);
    };
    const auto tables = openFile<F_GHRTAB>();
    PrepareCleTableEvenement(*tables, rang + TableTemps::SecondeSerie, "");
    for (const F_GHRTAB& entree : recordsOf(tables, 1, &F_GHRTAB::GT_TypeAffectation)) {
        if (unites(entree.GT_Code) && (!regroupement || libre(entree) < libre(*regroupement)))
            regroupement = entree;
    }
    return regroupement;
}

} // namespace

// --- The order

QString ClassementEvenements::groupeDe(F_GHRSAL evenement, const F_GHR& nature) const
{
    if (parAxe())
        return affectationDe(evenement, axe());
    if (tri == TriEvenements::ParNatureEtDate)
        return nature.NE_Code;
    return tri == TriEvenements::ParGroupe ? nature.GT_CodeRegroupement.text() : QString();
}

QString ClassementEvenements::sousGroupeDe(F_GHRSAL evenement) const
{
    if (!parAxe() || puis == Aucun)
        return {};
    if (puis < Numero)
        return affectationDe(evenement, puis - Affectation);
    const int numero = numeroDAffectation(evenement, puis - Numero);
    // Aligned, so that 9 comes before 10.
    return numero == 0
               ? QString()
               : QString::number(numero).rightJustified(F_GHRSAL().GT_Affectation1.capacity);
}

QString ClassementEvenements::regroupementDe(const QString& groupe) const
{
    const auto entry = parAxe() ? regroupementDAffectations(axe(), groupe) : std::nullopt;
    return entry ? entry->GT_Code.text() : QString();
}

QString ClassementEvenements::libelleDuGroupe(const QString& groupe, const F_GHR* nature) const
{
    if (!parAxe() && tri != TriEvenements::ParGroupe)
        return nature ? nature->NE_Intitule.text() : QString();
    const auto entry = readTableTemps(parAxe() ? axe() : int(TableTemps::Groupes), groupe);
    return entry ? entry->GT_Intitule.text() : groupe;
}

QString ClassementEvenements::libelleDuSousGroupe(const QString& sousGroupe) const
{
    if (puis >= Numero)
        return LibelleCodeTable(tableTriSecondaire, puis + 1);
    const auto entry = readTableTemps(puis - Affectation, sousGroupe);
    return entry ? entry->GT_Intitule.text() : QString();
}

QString ClassementEvenements::libelleDuRegroupement(const QString& regroupement) const
{
    const auto entry = readTableTemps(axe() + TableTemps::SecondeSerie, regroupement);
    return entry ? entry->GT_Intitule.text() : QString();
}

QString ClassementEvenements::libelle() const
{
    const QString first = LibelleCodeTable(tableClassements, tri + 1);
    return parAxe() && puis != Aucun
               ? programText(u"TPS101").arg(first, LibelleCodeTable(tableTriSecondaire, puis + 1))
               : first;
}

// --- The lines

class LignesEnOrdre {
public:
    LignesEnOrdre(const ClassementEvenements& classement) : classement_(classement) {}

    void add(const F_GHRSAL& evenement, const F_GHR& nature, double valeur)
    {
        const QString groupe = classement_.groupeDe(evenement, nature);
        auto regroupement = regroupements_.find(groupe);
        if (regroupement == regroupements_.end())
            regroupement = regroupements_.emplace(groupe, classement_.regroupementDe(groupe)).first;
        LigneDEvenements& line = lines_.emplace_back(
            LigneDEvenements{.nature = &nature,
                             .evenement = evenement,
                             .valeur = valeur,
                             .regroupement = regroupement->second,
                             .groupe = groupe,
                             .sousGroupe = classement_.sousGroupeDe(evenement)});
        const int column = nature.NE_CumulEdition;
        if (column >= 1 && column <= int(line.colonnes.size()))
            line.colonnes[column - 1] = valeur;
    }

    std::vector<LigneDEvenements> finish()
    {
        if (classement_.tri == TriEvenements::ParEvenement)
            return std::move(lines_);
        std::ranges::stable_sort(lines_, {}, [this](const LigneDEvenements& line) {
            return std::tuple(line.regroupement.isEmpty(), line.regroupement, line.groupe,
                              line.sousGroupe, dayIn(line), natureIn(line));
        });
        std::vector<LigneDEvenements> kept;
        for (const LigneDEvenements& line : lines_) {
            const bool follows = !kept.empty() && kept.back().groupe == line.groupe &&
                                 kept.back().sousGroupe == line.sousGroupe;
            if (follows && summed() && dayIn(kept.back()) == dayIn(line) &&
                natureIn(kept.back()) == natureIn(line)) {
                add(kept.back(), line);
                continue;
            }
            kept.push_back(line);
            kept.back().debutDeSousGroupe = !follows && !isBlank(line.sousGroupe);
        }
        return kept;
    }

private:
    bool byDay() const { return classement_.tri == TriEvenements::ParJour; }
    bool shared() const { return classement_.enColonnes && (byDay() || classement_.parAxe()); }
    bool summed() const
    {
        return classement_.tri <= TriEvenements::ParGroupe || !classement_.detail || shared();
    }

    DayNumber dayIn(const LigneDEvenements& line) const
    {
        return byDay() ? line.evenement.EV_PeriodeDebut.get() : DayNumber(0);
    }
    QString natureIn(const LigneDEvenements& line) const
    {
        return summed() && !shared() ? line.evenement.NE_CodeNature.text() : QString();
    }

    static void add(LigneDEvenements& sum, const LigneDEvenements& line)
    {
        sum.valeur = sansBruit(sum.valeur + line.valeur);
        for (std::size_t column = 0; column < sum.colonnes.size(); ++column)
            sum.colonnes[column] = sansBruit(sum.colonnes[column] + line.colonnes[column]);
        if (sum.nature != line.nature)
            sum.nature = nullptr;
    }

    const ClassementEvenements& classement_;
    std::map<QString, QString> regroupements_; // by group
    std::vector<LigneDEvenements> lines_;
};

std::vector<LigneDEvenements>
lignesDEvenements(DonneesDePaie& donnees,
                  const std::function<const F_GHR*(const ShortString<4>&)>& nature,
                  const std::vector<F_GHRSAL>& evenements, Periode periode,
                  const ClassementEvenements& classement)
{
    LignesEnOrdre lines(classement);
    for (const F_GHRSAL& evenement : evenements) {
        const F_GHR& own = *nature(evenement.NE_CodeNature);
        if (classement.tri != TriEvenements::ParJour) {
            lines.add(evenement, own, valeurEvenement(evenement));
            continue;
        }
        const bool oneDay = evenement.EV_PeriodeDebut == evenement.EV_PeriodeFin;
        for (int jour = std::max(evenement.EV_PeriodeDebut.get(), periode.debut);
             jour <= evenement.EV_PeriodeFin; ++jour) {
            const double valeur = valeurDuJour(donnees, evenement, DayNumber(jour));
            if (valeur != 0 || oneDay)
                lines.add(dayOf(evenement, DayNumber(jour)), own, valeur);
        }
    }
    return lines.finish();
}

} // namespace ravo

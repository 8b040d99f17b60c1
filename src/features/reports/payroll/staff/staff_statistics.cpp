#include "features/reports/payroll/staff/staff_statistics.h"

#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/report-objects/counted_payslips.h"
#include "core/report-objects/report.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

#include <set>

namespace ravo {

namespace {

constexpr int ecran = 5407;
constexpr int droit = 18500;
constexpr int groupeMasques = 54;
constexpr int categories = 4;
constexpr int nationaliteFrancaise = 100;
constexpr int plusHauts = 10;
constexpr int tempsPartiel = 2;

// Each part counts the employees by the codes of a table, whose title is its own.
enum Partie {
    Sexes = 5410,
    Nationalites,
    Embauches,
    Ages,
    TypesDeSalaire,
    Anciennetes,
    TempsDeTravail = 1711,
};
constexpr std::pair<Partie, int> parties[] = {
    {Sexes, 2},          {Nationalites, 3}, {Embauches, 1},     {Ages, 5},
    {TypesDeSalaire, 5}, {Anciennetes, 6},  {TempsDeTravail, 5}};
enum Textes { Montants = 5416, Resultats, TablesDeCodes };

using ParCategorie = std::array<double, categories + 1>;

// The rank of the first bound that the value is below.
int band(double value, std::initializer_list<double> bounds)
{
    return int(std::ranges::upper_bound(bounds, value) - bounds.begin());
}

int yearsBetween(DayNumber from, DayNumber to)
{
    const CalendarDate first = DateDepuisJour(from);
    const CalendarDate last = DateDepuisJour(to);
    return last.annee - first.annee -
           (std::pair(last.mois, last.jour) < std::pair(first.mois, first.jour));
}

class Statistiques {
public:
    explicit Statistiques(int anneesAvant)
        : pastYear_(anneesAvant != 0),
          year_(periodOfMonths(1, parametresPaie().PP_AnneeEnCours - anneesAvant, 12))
    {
        const Sablier waiting;
        // Alone in his category, an employee can be read from its totals.
        const NiveauxVisibles visibles(droit);
        for (const F_SAL& salarie : records(files_.add<F_SAL>(), 1)) {
            if (!visibles.contient(salarie.SA_Confidentialite)) {
                ++horsNiveau_;
                continue;
            }
            LIRE_SAL(files_, salarie.SA_No_Salarie, LireSal::Fiche | LireSal::Cumuls);
            const std::vector<F_RENSSAL> stays = staysOf(*fiche_);
            category_ = categorieProfessionnelle(stays.empty() ? *fiche_ : stays.back());
            if (category_ >= categories)
                category_ = 0;
            if (!stays.empty())
                count(stays.back());
            for (const F_RENSSAL& stay : stays)
                countDeparture(stay.FP_Societe_);
            addAmounts(salarie, *fiche_);
        }
    }

    std::vector<LigneStatistique> lignes() const
    {
        std::vector<LigneStatistique> rows;
        if (horsNiveau_ != 0)
            rows.push_back(
                {LigneStatistique::TitreSociete, programText(u"HORNIV").arg(horsNiveau_)});
        for (const auto& [part, size] : parties) {
            if (part == Embauches && valueAt(counts_, {part, 0}) == everybody())
                continue; // it says something of those who lack the date
            rows.push_back({LigneStatistique::Titre, codeTable(part).title});
            for (int rank = 0; rank < size; ++rank)
                rows.push_back({LigneStatistique::Effectif, LibelleCodeTable(part, rank + 1),
                                valueAt(counts_, {part, rank})});
        }
        addCodes(rows, TypeTable::NatureContrat);
        addCodes(rows, TypeTable::MotifDepart);
        rows.push_back({LigneStatistique::Titre, codeTable(Montants).title});
        rows.push_back({LigneStatistique::Montant, LibelleCodeTable(Montants, 1), paid_});
        addResults(rows);
        return rows;
    }

private:
    // Whoever has no hiring date counts all the same.
    std::vector<F_RENSSAL> staysOf(const F_RENSSAL& fiche) const
    {
        return fiche.FP_Societe_.DateDEmbauche == 0 ? std::vector{fiche}
                                                    : sejoursEntre(fiche, year_);
    }

    void add(ParCategorie& sums, double value) const
    {
        sums[category_] += value;
        sums[categories] += value;
    }

    void count(const F_RENSSAL& fiche)
    {
        const auto in = [this](Partie part, int rank) { add(counts_[{part, rank}], 1); };
        const int nation = fiche.FP_.Nation;
        in(Sexes, fiche.FP_Identite_.Civilite != 0);
        in(Nationalites, nation == nationaliteFrancaise ? 0 : nation != 0 ? 1 : 2);
        if (fiche.FP_Societe_.DateDEmbauche != 0)
            in(Embauches, 0);
        if (const DayNumber birth = fiche.FP_Naissance_.Date)
            in(Ages, band(yearsBetween(birth, year_.fin), {25, 36, 46, 56}));
        in(TypesDeSalaire, std::min<int>(fiche.FP_Salaire_.Type, 4));
        in(Anciennetes, band(fiche.FP_Conges_.AncienneteSociete, {12, 36, 72, 120, 192}));
        in(TempsDeTravail, fiche.FP_DAS_.Cipdz);
        add(codes_[{TypeTable::NatureContrat, natureDuContrat(fiche)}], 1);
    }

    // One that is known already may be of the next year.
    void countDeparture(const TPresenceSociete& presence)
    {
        if (presence.DateDepart != 0 && !isBefore(year_.fin, presence.DateDepart))
            add(codes_[{TypeTable::MotifDepart, presence.MotifDepart}], 1);
    }

    // Those who are not counted were paid all the same.
    void addAmounts(const F_SAL& salarie, const F_RENSSAL& fiche)
    {
        if (pastYear_) {
            paie_.read(salarie, year_);
            gardeLaPaieDIci(paie_, fiche);
        }
        const auto ofYear = [&](int numero) {
            if (pastYear_)
                return paie_.cumul(numero, year_);
            const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(files_), numero);
            if (!cumul)
                return 0.0;
            const TValeursPeriodes& values = cumul->VB_.ValeurCum_;
            return values.Annee + (isCalculated(salarie) ? values.Intermediaire.get() : 0) +
                   (salarie.SA_Etat_Paie == EtatPaie::Cloture ? 0 : values.Mois.get());
        };
        add(paid_, ofYear(Cumul::NetAPayer));
        gross_.insert(ofYear(Cumul::Brut));
        hours_ += ofYear(Cumul::HeuresTravaillees);
        // In January those of the last closing are those at the end of the past year.
        const SoldeConges conges = sansAvance(
            pastYear_ ? SoldeConges{fiche.FP_Conges_.AcquisEnCours, fiche.FP_Conges_.ResteAPrendre}
                      : soldeDesConges(fiche, Get_PCumulSalarie(files_)));
        leaveLeft_ += conges.restants;
        leaveEarned_ += conges.enCours;
    }

    template <typename Map>
    static ParCategorie valueAt(const Map& map, const typename Map::key_type& key)
    {
        const auto found = map.find(key);
        return found == map.end() ? ParCategorie() : found->second;
    }

    void addCodes(std::vector<LigneStatistique>& rows, int table) const
    {
        const int title = table == TypeTable::NatureContrat ? 1 : 2;
        constexpr int notGiven = 3;
        rows.push_back({LigneStatistique::Titre, LibelleCodeTable(TablesDeCodes, title)});
        TBaseF apart;
        const auto codes = apart.add<F_TAB>();
        for (const auto& [key, sums] : codes_) {
            if (key.first != table)
                continue;
            TABLE_PrepareCle(*codes, Byte(table), key.second);
            const QString label = key.second.isEmpty() ? LibelleCodeTable(TablesDeCodes, notGiven)
                                  : found(SCHERCHER(codes, 1)) ? codes->TA_Intitule.text()
                                                               : key.second;
            rows.push_back({LigneStatistique::Effectif, label, sums});
        }
        if (rows.back().genre == LigneStatistique::Titre) // nobody has left
            rows.pop_back();
    }

    ParCategorie everybody() const
    {
        ParCategorie staff = valueAt(counts_, {Sexes, 0});
        std::ranges::transform(staff, valueAt(counts_, {Sexes, 1}), staff.begin(), std::plus());
        return staff;
    }

    void addResults(std::vector<LigneStatistique>& rows) const
    {
        const ParCategorie staff = everybody();
        const auto per = [](double sum, double number) { return number == 0 ? 0 : sum / number; };
        const double upper = per(paid_[0] + paid_[1], staff[0] + staff[1]);
        const double lower = per(paid_[2] + paid_[3], staff[2] + staff[3]);
        const double all = staff[categories];
        double highest = 0;
        int taken = 0;
        for (const double amount : gross_ | std::views::reverse) {
            if (++taken > std::min<double>(plusHauts, all))
                break;
            highest += amount;
        }
        rows.push_back({LigneStatistique::TitreSociete, codeTable(Resultats).title});
        constexpr int salariesATempsPartiel = 4;
        int code = 0;
        for (const double result : {upper, lower, per(upper, lower),
                                    valueAt(counts_, {TempsDeTravail, tempsPartiel})[categories],
                                    std::accumulate(gross_.begin(), gross_.end(), 0.0), hours_,
                                    per(leaveLeft_, all), per(leaveEarned_, all), highest}) {
            ++code;
            rows.push_back({code == salariesATempsPartiel ? LigneStatistique::Nombre
                                                          : LigneStatistique::Resultat,
                            LibelleCodeTable(Resultats, code),
                            {0, 0, 0, 0, result}});
        }
    }

    const bool pastYear_; // the employees' totals are those of the current one
    const Periode year_;
    HistoriqueDePaie paie_;
    TBaseF files_;
    const File<F_RENSSAL> fiche_ = files_.add<F_RENSSAL>();
    std::size_t category_ = 0;
    std::map<std::pair<Partie, int>, ParCategorie> counts_;
    std::map<std::pair<int, QString>, ParCategorie> codes_;
    ParCategorie paid_{};
    std::multiset<double> gross_;
    double hours_ = 0;
    double leaveLeft_ = 0;
    double leaveEarned_ = 0;
    int horsNiveau_ = 0;
};

struct EditionStatistiques : TObjetEdition {
    LigneStatistique ligne;

    EditionStatistiques()
    {
        setMasque(groupeMasques);
        bind("libelle", ligne.libelle);
        for (int rank = 0; rank <= categories; ++rank) {
            bind(QString("valeur%1").arg(rank + 1), ligne.valeurs[rank]);
            if (rank < categories)
                bind(QString("categorie%1").arg(rank + 1),
                     titres_[rank] = LibelleCodeTable(1713, rank + 1));
        }
        bind("anneesAvant", anneesAvant_);
        onValidate(anneesAvant_, [](FieldCall&) { return Answer::YesRedisplay; });
        bindComputed("annee", [this] { return annee(); });
        // The payslips of a past year are closed.
        const auto missing = [this] { return anneesAvant_ == 0 ? nonCalcules() : QString(); };
        bindComputed("nonCalcules", missing);
        visibleIf(champNonCalcules, [missing] { return !missing().isEmpty(); });
    }

    bool composeRangs() override
    {
        for (const LigneStatistique& rang : statistiquesDuPersonnel(anneesAvant_))
            addRang(rang.genre, [this, rang] { ligne = rang; });
        return true;
    }

private:
    // "2026, jusqu'au 28/02/2026" until its last month.
    QString annee() const
    {
        const QString annee = QString::number(parametresPaie().PP_AnneeEnCours - anneesAvant_);
        const DayNumber jour = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        return anneesAvant_ != 0 || DateDepuisJour(jour).mois == 12
                   ? annee
                   : programText(u"STAJUS").arg(annee, FormateDate(jour));
    }

    std::array<QString, categories> titres_;
    Byte anneesAvant_ = Byte(anneesAvantADeclarer());
};

} // namespace

std::vector<LigneStatistique> statistiquesDuPersonnel(int anneesAvant)
{
    return Statistiques(anneesAvant).lignes();
}

void BIL_E_Lance()
{
    OuvreEcran(ecran, std::make_shared<EditionStatistiques>());
}

const AtStartUp atStartUp([] {
    registerCommand({.numero = 185,
                     .prealables = {Prealable::Societe},
                     .travaux = {Travail::Ventilation},
                     .run = BIL_E_Lance,
                     .droit = droit});
    declareScreenSample(ecran, BIL_E_Lance);
});

} // namespace ravo

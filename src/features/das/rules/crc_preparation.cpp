#include "features/das/rules/crc_preparation.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC0.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_zones.h"

namespace ravo {
namespace {

using Groupe = F_CRC::T_RS_;

struct Colonne {
    ShortString<1> Groupe::*code;
    Real Groupe::*valeur;
    const char* lettre;
};
constexpr Colonne colonnes[montantsCRC] = {
    {&Groupe::CodeMontant01, &Groupe::SalaireTotal, "T"},
    {&Groupe::CodeMontant02, &Groupe::TrancheA, "A"},
    {&Groupe::CodeMontant03, &Groupe::TrancheB, "B"},
    {&Groupe::CodeMontant04, &Groupe::TrancheC, "C"},
    {&Groupe::CodeMontant05, &Groupe::SommesIsolees, "S"},
    {&Groupe::CodeMontant06, &Groupe::SalaireReconstitue, "D"},
    {&Groupe::CodeMontant07, &Groupe::AssietteForfaitaire, "E"},
    {&Groupe::CodeMontant08, &Groupe::AvenantA49AGIRC, "F"},
    {&Groupe::CodeMontant09, &Groupe::IndemnitesPrevoyance, "U"},
};

template <typename R>
bool deleteLines(const File<R>& file, Int16 R::*caisse, int wanted)
{
    std::vector<RecordNumber> earlier;
    for (const R& line : records(file, 1)) {
        if (line.*caisse == wanted)
            earlier.push_back(line.NoEnreg);
    }
    return std::ranges::all_of(earlier, [&file](RecordNumber number) {
        return hasRecord(readRecord(file, number)) && written(SDETRUIRE(file));
    });
}

class PreparationCRC {
public:
    explicit PreparationCRC(const DemandeCRC& demande) : demande_(demande) {}

    BilanDAS run()
    {
        const ReadGuard reads;
        SocieteCourante->DonnePAI().Charge();
        annee_ = periodeDeclaree(demande_.anneesAvant);
        periode_ = {demande_.periode.debut != 0 ? demande_.periode.debut : annee_.debut,
                    demande_.periode.fin != 0 ? demande_.periode.fin : annee_.fin};
        horodatage_ = DECL_UT_Maintenant();
        if (const auto parametres = openFile<F_CRC0>(); hasRecord(SPREMIERE(parametres, 1)))
            communes_ = *parametres;

        Transaction transaction;
        loadItems();
        const auto employees = openFile<F_SAL>();
        int total = 0;
        for ([[maybe_unused]] const F_SAL& salarie : records(employees, 1))
            ++total;
        for (const F_SAL& salarie : records(employees, 1)) {
            if (demande_.avance && !demande_.avance(salarie, total))
                return {.issue = BilanDAS::Interrompue};
            if (!LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Tout))
                continue;
            const F_RENSSAL& fiche = owner_.files().add<F_RENSSAL>();
            if (demande_.nonCalcule && manqueAuMoisOuvert(salarie, fiche) &&
                !isBefore(periode_.fin, SocieteCourante->DonnePAI().DonneMoisDePaie().debut))
                demande_.nonCalcule(matriculeEtNom(salarie));
            addEmployee(salarie, fiche);
        }
        // Both parts declare the same days: where these change, the other one follows.
        const bool staff = demande_.partie != PartieDAS::Etablissements || hasOtherDates();
        const bool sites = demande_.partie != PartieDAS::Salaries;
        const bool done = (!staff || replace(lines_, &F_CRC::RS_NoCaisse)) &&
                          (sites ? writeEstablishments() : dateEstablishments()) && stamp();
        if (!done || reads.failed() || !transaction.commit())
            return {};
        return {.issue = BilanDAS::Preparee,
                .salaries = staff ? int(lines_.size()) : 0,
                .etablissements = sites ? int(sites_.size()) : 0};
    }

    // The lines that nobody has corrected since are compared with what they would be now.
    std::optional<QStringList> changed()
    {
        const ReadGuard reads;
        SocieteCourante->DonnePAI().Charge();
        std::vector<F_CRC> prepared;
        for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
            if (line.RS_NoCaisse == demande_.caisse)
                prepared.push_back(line);
        }
        if (prepared.empty())
            return QStringList();
        annee_ = anneeDeclaree(prepared.front());
        periode_ = {prepared.front().RS_DebutPeriode, prepared.front().RS_FinPeriode};
        loadItems();
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            if (LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Tout))
                addEmployee(salarie, owner_.files().add<F_RENSSAL>());
        }
        const auto stamp = [](const F_CRC& line) {
            return std::pair(line.RS_DateDerniereModif.get(), line.RS_HeureDerniereModif.get());
        };
        const auto first = stamp(std::ranges::min(prepared, {}, stamp));
        QStringList changed;
        for (const F_CRC& line : lines_) {
            const auto isHis = [&](const F_CRC& other) {
                return other.SA_Matricule == line.SA_Matricule;
            };
            const auto sumOf = [&](const std::vector<F_CRC>& lines) {
                std::array<double, montantsCRC> sums{};
                for (const F_CRC& each : lines | std::views::filter(isHis)) {
                    for (int rang = 0; rang < montantsCRC; ++rang)
                        sums[rang] += each.RS_.*colonnes[rang].valeur;
                }
                return sums;
            };
            const bool corrected = std::ranges::any_of(
                prepared, [&](const F_CRC& each) { return isHis(each) && stamp(each) != first; });
            if (!corrected && sumOf(lines_) != sumOf(prepared))
                changed << matriculeEtNom(line.SA_Matricule, line.FP_NomMarital.isBlank()
                                                                 ? line.SA_NomPatronymique
                                                                 : line.FP_NomMarital);
        }
        changed.removeDuplicates();
        return reads.failed() ? std::nullopt : std::optional(changed);
    }

    // A payslip belongs to the stay that its first day is in, even when it is dated after the exit.
    bool recompute(F_CRC& line, std::span<const Periode> autres)
    {
        const ReadGuard reads;
        const DayNumber endOfYear = anneeDeclaree(line).fin;
        periode_ = {demande_.periode.debut, endOfYear};
        const DayNumber exit = demande_.periode.fin;
        DayNumber until = exit;
        loadItems();
        const auto salarie = openFile<F_SAL>();
        if (!found(ChercheSalarie(salarie, line.SA_Matricule)))
            return false;
        const auto fiche = openFile<F_RENSSAL>();
        PrepareCleFichePersonnel(fiche, salarie->SA_No_Salarie);
        if (!found(SCHERCHER(fiche, 1)))
            return false;
        // After a departure, what completes its last payslip follows.
        const DayNumber end = line.RS_DateDSortie;
        DayNumber last = endOfYear;
        for (const F_RENSSAL& stay : sejoursDans(fiche)) {
            if (end != 0 && end == stay.FP_Societe_.DateDepart)
                until = last;
            last = addDays(stay.FP_Societe_.DateDEmbauche, -1);
        }
        paie_.read(*salarie, periode_, true);
        gardeLaPaieDIci(paie_, fiche);
        F_CRC computed = line;
        for (const Colonne& colonne : colonnes)
            computed.RS_.*colonne.valeur = 0;
        addAmounts(computed, [&](const F_HAFF& a) {
            const DayNumber first = a.HA_DebutPaiement != 0 ? a.HA_DebutPaiement : a.HA_Date;
            return a.ET_Etablissement == line.ET_Etablissement &&
                   (first <= exit || a.HA_Date <= until) &&
                   std::ranges::none_of(autres, [first](const Periode& other) {
                       return first >= other.debut && first <= other.fin;
                   });
        });
        if (reads.failed())
            return false;
        line.RS_ = computed.RS_;
        return true;
    }

private:
    // Time in one establishment. Who left and came back has one for each hiring: the last is 0.
    struct Stay {
        QString site;
        std::size_t hiring = 0;

        bool operator==(const Stay&) const = default;
    };

    // His record as it was in each of his stays in the company, the last one first.
    static std::vector<F_RENSSAL> sejoursDans(const F_RENSSAL& fiche)
    {
        std::vector<F_RENSSAL> stays;
        for (const TPresenceSociete& presence : presencesDe(fiche) | std::views::reverse)
            stays.push_back(sejourDu(fiche, presence.DateDEmbauche));
        stays.push_back(sejourDu(fiche, PremierJour)); // payslips from before the first one
        return stays;
    }

    void loadItems()
    {
        for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
            if (rubrique.RU_type == RubriqueCotisation && rubrique.RU_Caisse == demande_.caisse)
                items_.push_back(rubrique);
        }
    }

    void addEmployee(const F_SAL& salarie, const F_RENSSAL& fiche)
    {
        paie_.read(salarie, periode_, true);
        gardeLaPaieDIci(paie_, fiche);
        const std::vector<F_RENSSAL> hirings = sejoursDans(fiche);
        const auto stayOf = [&hirings](const F_HAFF& a) {
            const auto own = std::ranges::find_if(hirings, [&a](const F_RENSSAL& each) {
                return a.HA_Date >= each.FP_Societe_.DateDEmbauche;
            });
            return Stay{a.ET_Etablissement, std::size_t(own - hirings.begin())};
        };
        std::vector<Stay> stays;
        std::map<std::size_t, Stay> firsts; // by hiring
        std::map<std::size_t, Stay> lasts;
        for (const BulletinPaye& bulletin : paie_.bulletins()) {
            const Stay stay = stayOf(bulletin.affectation);
            if (std::ranges::find(stays, stay) == stays.end())
                stays.push_back(stay);
            firsts.try_emplace(stay.hiring, stay);
            lasts[stay.hiring] = stay;
        }
        for (const Stay& stay : stays) {
            const DayNumber left = hirings[stay.hiring].FP_Societe_.DateDepart;
            F_CRC line = identity(
                salarie,
                ficheAuJour(fiche, left != 0 && left < periode_.fin ? left : periode_.fin));
            line.ET_Etablissement = stay.site;
            const auto here = [&](const F_HAFF& a) { return stayOf(a) == stay; };
            if (!addAmounts(line, here))
                continue;
            setMovements(line, hirings[stay.hiring], here, stay.hiring != 0,
                         firsts[stay.hiring] == stay, lasts[stay.hiring] == stay);
            sites_.insert(stay.site);
            lines_.push_back(line);
            const auto amounts = montantsDe(line);
            if (demande_.sansMontant && std::ranges::all_of(amounts, [](const MontantCRC& each) {
                    return each.valeur == 0;
                }))
                demande_.sansMontant(matriculeEtNom(salarie));
        }
    }

    // False when he paid nothing to the fund there.
    bool addAmounts(F_CRC& line, const HistoriqueDePaie::Filtre& here)
    {
        bool member = false;
        for (const F_RUB& rubrique : items_) {
            member |= std::ranges::any_of(paie_.bulletins(), [&](const BulletinPaye& bulletin) {
                return here(bulletin.affectation) && bulletin.ligne(rubrique.RU_Rubrique);
            });
            for (int rang = 0; rang < montantsCRC; ++rang) {
                const int sens = sensDeclare(rubrique, Declaration::Prevoyance, rang);
                if (sens == 0)
                    continue;
                const int colonne = rang == 0 ? ColonneRubrique::BaseCotisation : 1;
                line.RS_.*colonnes[rang].valeur +=
                    sens * paie_.rubrique(rubrique.RU_Rubrique, colonne, periode_, here);
            }
        }
        for (const Colonne& colonne : colonnes) {
            line.RS_.*colonne.code = colonne.lettre;
            line.RS_.*colonne.valeur = ArrondiDecimales(0, line.RS_.*colonne.valeur) + 0.0;
        }
        return member;
    }

    QString yearDeclared() const
    {
        return QString::number(parametresPaie().PP_AnneeEnCours - demande_.anneesAvant).right(2);
    }

    F_CRC identity(const F_SAL& salarie, const F_RENSSAL& fiche)
    {
        F_CRC line;
        const auto& who = fiche.FP_Identite_;
        const auto& fund = fiche.FP_DadsCRC_;
        line.SA_No_Salarie = salarie.SA_No_Salarie;
        line.SA_Matricule = salarie.SA_Matricule;
        line.FP_NumeroSecu = fiche.FP_Secu_.Numero;
        line.FP_CleSecu = fiche.FP_Secu_.Cle;
        line.SA_NomPatronymique = DECL_UT_NomDeNaissance(fiche);
        line.FP_NomMarital = estUnNomDUsage(who) ? salarie.SA_Nom.text().left(30) : QString();
        line.SA_Prenom = who.Prenom;
        line.RS_Titre = LibelleCodeTable(200, who.Civilite + 1).left(3);
        line.RS_Section = "00";
        line.RS_AnneeDeclaration = yearDeclared();
        line.RS_TypeD = "1";
        line.FP_DateDeNaissance = fiche.FP_Naissance_.Date;
        line.RS_Departement = departementDeNaissance(fiche);
        line.RS_Commune = fiche.FP_Naissance_.Commune;
        line.FP_Adr = fiche.FP_Adr_;
        line.FP_EmploiOccupe = fiche.FP_Affectation_.EmploiOccupe;
        line.FP_Situation = fund.Situation;
        line.RS_CPNorm = fund.CPNorm;
        line.RS_Regime = fund.Regime;
        line.RS_CodeEXO = fund.CodeEXO;
        line.RS_LibreService = fund.LibreService;
        line.RS_MajIdentifiant = fund.Maj_Id;
        line.RS_Matricule2 = fund.Matricule2;
        line.RS_CodePCS = fund.CodePCS;
        line.RS_CodeDirigeant = fund.CodeDirigeant;
        line.RS_CentrePayeur = fund.CentrePayeur;
        line.RS_DureeU = fund.DureeU;
        line.RS_DureeNombre = valueOf(fund.DureeNombre, communes_.R0_DureeTravail);
        line.RS_DureeMaladie = valueOf(fund.DureeMaladie, communes_.R0_DureeMaladie);
        line.RS_DureeChomagePart = valueOf(fund.DureeChomagePart, communes_.R0_DureeChomage);
        line.RS_DebutPeriode = periode_.debut;
        line.RS_FinPeriode = periode_.fin;
        line.RS_NoContratSoc_I = demande_.contrat;
        line.RS_NoCaisse = demande_.caisse;
        line.ZR_RS_TypeGeneration = 1;
        line.RS_DateDerniereModif = horodatage_.date;
        line.RS_HeureDerniereModif = horodatage_.heure;
        return line;
    }

    double valueOf(const Operand& own, const Operand& common)
    {
        const bool hasOwn = own.isCode() || own.value() != 0;
        const Operand& operand = hasOwn ? own : common;
        if (!operand.isCode())
            return operand.value();
        ContexteEvaluation evaluation(owner_);
        evaluation.dateDePaie = evaluation.finPeriode = periode_.fin;
        return CALCCST_CalculUneConstante(evaluation, operand);
    }

    // Only who is hired, leaves or moves within the year has dates.
    void setMovements(F_CRC& line, const F_RENSSAL& fiche, const HistoriqueDePaie::Filtre& here,
                      bool former, bool first, bool last)
    {
        Periode paid;
        for (const BulletinPaye& bulletin : paie_.bulletins()) {
            const F_HAFF& a = bulletin.affectation;
            if (!here(a))
                continue;
            if (paid.debut == 0)
                paid.debut = a.HA_DebutPaiement;
            paid.fin = a.HA_FinPaiement;
        }
        const auto inYear = [this](DayNumber date) {
            return date >= annee_.debut && date <= annee_.fin ? date : DayNumber(0);
        };
        line.RS_DateDEntree = first ? inYear(fiche.FP_Societe_.DateDEmbauche) : paid.debut;
        const DayNumber left = inYear(fiche.FP_Societe_.DateDepart);
        line.RS_DateDSortie = last && (left != 0 || !former) ? left : paid.fin;
        line.RS_TypeDEntree = fiche.FP_Etab_.TypeDEntree;
        line.RS_CodeDSortie = fiche.FP_Societe_.MotifDepart;
        line.RS_GenerationDate = line.RS_DateDEntree != 0 || line.RS_DateDSortie != 0;
    }

    bool writeEstablishments()
    {
        const auto etablissement = openFile<F_ETA>();
        std::vector<F_CRC2> lines;
        for (const QString& code : sites_) {
            if (!ChercheEtablissement(etablissement, code))
                continue;
            const F_ETA& e = etablissement;
            F_CRC2 line;
            line.ET_CodeEtab = code;
            line.RE_Sect = "00";
            line.RE_Val = yearDeclared();
            line.RE_Siret = e.ET_SIREN.text() + e.ET_NIC.text();
            line.RE_APE = e.ET_APE;
            line.RE_RaisonSocial = e.ET_Intitule;
            line.RE_Adr = e.ET_Adr;
            line.RE_Siret2 = e.ZR_ET_Filler1.text() + e.ZR_ET_Filler2.text();
            line.RE_DebutPeriode = periode_.debut;
            line.RE_FinPeriode = periode_.fin;
            line.RE_NumeroEtab_I = affiliationOf(code);
            line.RE_Numero_I = demande_.institution;
            line.RE_NumeroContratSoc_I = demande_.contrat;
            line.RE_NoCaisse = demande_.caisse;
            line.RE_TypeGeneration = 1;
            line.RE_Date_DerniereModif = horodatage_.date;
            line.RE_Heure_DerniereModif = horodatage_.heure;
            lines.push_back(line);
        }
        return replace(lines, &F_CRC2::RE_NoCaisse);
    }

    std::vector<F_CRC2> storedEstablishments() const
    {
        std::vector<F_CRC2> lines;
        for (const F_CRC2& line : records(openFile<F_CRC2>(), 1)) {
            if (line.RE_NoCaisse == demande_.caisse)
                lines.push_back(line);
        }
        return lines;
    }

    bool hasOtherDates() const
    {
        return std::ranges::any_of(storedEstablishments(), [this](const F_CRC2& line) {
            return line.RE_DebutPeriode != periode_.debut || line.RE_FinPeriode != periode_.fin;
        });
    }

    bool dateEstablishments() const
    {
        std::vector<F_CRC2> lines = storedEstablishments();
        for (F_CRC2& line : lines) {
            line.RE_DebutPeriode = periode_.debut;
            line.RE_FinPeriode = periode_.fin;
        }
        return replace(lines, &F_CRC2::RE_NoCaisse);
    }

    QString affiliationOf(const QString& site) const
    {
        for (const F_ETC& link : records(openFile<F_ETC>(), 1)) {
            if (link.ET_Code == site && link.EC_NoCaisse == demande_.caisse)
                return link.EC_No_Affiliation;
        }
        return {};
    }

    // The lines of the other funds stay.
    template <typename R>
    bool replace(const std::vector<R>& lines, Int16 R::*caisse) const
    {
        const auto file = openFile<R>();
        return deleteLines(file, caisse, demande_.caisse) &&
               std::ranges::all_of(lines, [&file](const R& line) {
                   *file = line;
                   return written(SCREER(file));
               });
    }

    bool stamp() const
    {
        const auto parametres = openFile<F_CRC0>();
        const bool exists = hasRecord(SPREMIERE(parametres, 1));
        if (demande_.partie != PartieDAS::Etablissements)
            parametres->R0_.CRC[EtapeDeclaration::SalariesPrepares] = horodatage_;
        if (demande_.partie != PartieDAS::Salaries)
            parametres->R0_.CRC[EtapeDeclaration::EtablissementsPrepares] = horodatage_;
        parametres->R0_CodeInstitution = demande_.codeInstitution;
        parametres->R0_NoInstitution = demande_.institution.left(3);
        parametres->R0_NoContratSoc = demande_.contrat;
        parametres->R0_CRCEnEuro = parametresPaie().PP_MonnaieTenuePaie.Code.text() ==
                                   LibelleCodeC(LibelleMonnaie::CodeEuro);
        return written(exists ? SMODIFIER(parametres) : SCREER(parametres));
    }

    const DemandeCRC& demande_;
    Periode annee_;
    Periode periode_;
    TDateHeure horodatage_;
    F_CRC0 communes_; // the durations of who has none of his own
    FileOwner owner_;
    HistoriqueDePaie paie_;
    std::vector<F_RUB> items_;
    std::vector<F_CRC> lines_;
    std::set<QString> sites_;
};

} // namespace

BilanDAS CRC_X_LancePreparation(const DemandeCRC& demande)
{
    return PreparationCRC(demande).run();
}

std::optional<QStringList> CRC_X_PaiesChangees(int caisse)
{
    const DemandeCRC demande{.caisse = caisse};
    return PreparationCRC(demande).changed();
}

int anneesDepuis(const F_CRC& ligne)
{
    constexpr int century = 100;
    bool known = false;
    const int declared = ligne.RS_AnneeDeclaration.text().toInt(&known);
    return known ? (parametresPaie().PP_AnneeEnCours - declared) % century : 0;
}

Periode anneeDeclaree(const F_CRC& ligne)
{
    return periodeDeclaree(anneesDepuis(ligne));
}

bool CRC_X_RecalculeSalarie(F_CRC& ligne, std::span<const Periode> autres)
{
    const Periode year = anneeDeclaree(ligne);
    const DemandeCRC demande{
        .caisse = ligne.RS_NoCaisse,
        .periode = {std::max<DayNumber>(ligne.RS_DateDEntree, year.debut),
                    ligne.RS_DateDSortie != 0 ? ligne.RS_DateDSortie.get() : year.fin}};
    return PreparationCRC(demande).recompute(ligne, autres);
}

bool CRC_X_SupprimeLignes(int caisse)
{
    const ReadGuard reads;
    Transaction transaction;
    return deleteLines(openFile<F_CRC>(), &F_CRC::RS_NoCaisse, caisse) && !reads.failed() &&
           transaction.commit();
}

std::array<MontantCRC, montantsCRC> montantsDe(const F_CRC& ligne)
{
    std::array<MontantCRC, montantsCRC> amounts;
    for (int rang = 0; rang < montantsCRC; ++rang)
        amounts[rang] = {ligne.RS_.*colonnes[rang].valeur, ligne.RS_.*colonnes[rang].code};
    return amounts;
}

} // namespace ravo

#include "features/das/rules/das_preparation.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/record_edit.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_DAS2SUITE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_amounts.h"
#include "features/das/rules/das_zones.h"

namespace ravo {
namespace {

constexpr int moisParAn = 12;
constexpr int groupesParFiche = 5;

bool isOutside(const Periode& stay, const Periode& year)
{
    if (stay == Periode{})
        return false;
    return (stay.debut < year.debut && stay.fin < year.debut) ||
           (stay.debut > year.fin && (stay.fin == 0 || stay.fin > year.fin));
}

PresenceDAS presenceDans(const Periode& year, PresenceDAS p)
{
    if (isOutside(p.premiere, year)) {
        p.premiere = std::exchange(p.seconde, {});
        if (isOutside(p.premiere, year))
            p.premiere = {};
    } else if (isOutside(p.seconde, year)) {
        p.seconde = {};
    }
    const auto clip = [&year](Periode& stay) {
        stay.debut = std::max(stay.debut, year.debut);
        stay.fin = std::max(stay.fin == 0 ? year.fin : std::min(stay.fin, year.fin), stay.debut);
    };
    clip(p.premiere);
    if (p.seconde.debut != 0)
        clip(p.seconde);
    else
        p.seconde = {};
    if (p.seconde.debut != 0 && p.seconde.debut <= p.premiere.fin) {
        p.premiere.fin = p.seconde.fin;
        p.seconde = {};
    }
    return p;
}

class Preparation {
public:
    explicit Preparation(const DemandeDAS& demande) : demande_(demande) {}

    BilanDAS run()
    {
        const ReadGuard reads;
        SocieteCourante->DonnePAI().Charge();
        periode_ = periodeDeclaree(demande_.anneesAvant);
        annee_ = parametresPaie().PP_AnneeEnCours - demande_.anneesAvant;
        horodatage_ = DECL_UT_Maintenant();

        Transaction transaction;
        if (!ChargeParametresDAS(parametres_))
            return {};
        if (parametresPaie().PP_Mois_Ouvert && demande_.anneesAvant == 0)
            remark(RemarqueDAS::MoisOuvert);
        if (does(PartieDAS::Salaries) || does(PartieDAS::Etablissements)) {
            if (!readEmployees())
                return {.issue = BilanDAS::Interrompue};
        }
        if (does(PartieDAS::Salaries) && !writeEmployees())
            return {};
        if (does(PartieDAS::Etablissements) && !writeEstablishments())
            return {};
        if (does(PartieDAS::Honoraires) && !writeFees())
            return {};
        if (!writeParameters() || reads.failed() || !transaction.commit())
            return {};
        bilan_.issue = BilanDAS::Preparee;
        return bilan_;
    }

    // The lines that nobody has corrected since are compared with what they would be now.
    std::optional<QStringList> changed()
    {
        const ReadGuard reads;
        SocieteCourante->DonnePAI().Charge();
        periode_ = periodeDeLaDAS();
        if (!ChargeParametresDAS(parametres_) || !readEmployees() || reads.failed())
            return std::nullopt;
        QStringList changed;
        const auto prepared = openFile<F_DAS>();
        const TDateHeure& stamp = parametres_->DO_.DateHeure[EtapeDeclaration::SalariesPrepares];
        for (const F_DAS& now : employees_) {
            DAS_PrepareCleSalarie(*prepared, now.FP_NumeroSecu, now.SA_No_Salarie, now.SA_Matricule,
                                  now.ET_Etablissement);
            if (!found(SCHERCHER(prepared, 2)))
                *prepared = {};
            else if (prepared->DS_DateDerniereModif != stamp.date ||
                     prepared->DS_HeureDerniereModif != stamp.heure)
                continue;
            if (!sameAmounts(now, prepared))
                changed << matriculeEtNom(now.SA_Matricule, now.SA_No_Salarie);
        }
        changed.removeDuplicates();
        return reads.failed() ? std::nullopt : std::optional(changed);
    }

private:
    static bool sameAmounts(F_DAS now, F_DAS before)
    {
        return std::ranges::all_of(F_DAS::table().fields, [&](const FieldDescription& field) {
            return field.type != FieldType::Real ||
                   fieldValue(recordBytes(now), field).number() ==
                       fieldValue(recordBytes(before), field).number();
        });
    }

    bool does(PartieDAS part) const
    {
        return demande_.partie == PartieDAS::Toutes || demande_.partie == part;
    }

    void remark(RemarqueDAS remarque, const QString& qui = {}) const
    {
        if (demande_.remarque)
            demande_.remarque(remarque, qui);
    }

    // --- Employees

    bool readEmployees()
    {
        for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1))
            items_.push_back(rubrique);
        const auto employees = openFile<F_SAL>();
        int total = 0;
        for ([[maybe_unused]] const F_SAL& salarie : records(employees, 1))
            ++total;
        const auto& fiche = owner_.files().add<F_RENSSAL>();
        for (const F_SAL& salarie : records(employees, 1)) {
            if (demande_.avance && !demande_.avance(salarie, total))
                return false;
            PrepareCleFichePersonnel(fiche, salarie.SA_No_Salarie);
            if (!found(SCHERCHER(fiche, 1)))
                continue;
            if (demande_.anneesAvant == 0 && manqueAuMoisOuvert(salarie, fiche))
                remark(RemarqueDAS::NonCalcule, matriculeEtNom(salarie));
            readEmployee(salarie, fiche);
        }
        return true;
    }

    void readEmployee(const F_SAL& salarie, const F_RENSSAL& fiche)
    {
        paie_.read(salarie, periode_);
        gardeLaPaieDIci(paie_, fiche);
        if (!paie_.bulletins().empty()) {
            const Periode ailleurs = joursSansBulletin(fiche, periode_);
            if (ailleurs.debut <= ailleurs.fin)
                remark(RemarqueDAS::MoisManquants,
                       QString("%1, du %2 au %3")
                           .arg(matriculeEtNom(salarie), FormateDate(ailleurs.debut),
                                FormateDate(ailleurs.fin)));
        }
        for (const auto& [site, stays] : staysBySite()) {
            const PaieDAS paie{owner_, paie_, periode_, [&site](const F_HAFF& affectation) {
                                   return affectation.ET_Etablissement == site;
                               }};
            if (does(PartieDAS::Salaries))
                addEmployee(salarie, fiche, site, paie, stays);
            if (does(PartieDAS::Etablissements))
                addToEstablishment(salarie, fiche, site, paie);
        }
    }

    // The days that he was paid for in each establishment, which he may have come back to. The
    // first and the last reach the bounds of the year.
    std::map<QString, std::vector<Periode>> staysBySite() const
    {
        std::map<QString, std::vector<Periode>> stays;
        QString last;
        for (const BulletinPaye& bulletin : paie_.bulletins()) {
            const F_HAFF& a = bulletin.affectation;
            const QString site = a.ET_Etablissement;
            const DayNumber debut = std::min(a.HA_DebutPaiement.get(), a.HA_Date.get());
            if (stays.empty())
                stays[site].push_back({periode_.debut, 0});
            else if (site != last)
                stays[site].push_back({debut, 0});
            stays[site].back().fin = a.HA_FinPaiement;
            last = site;
        }
        if (!stays.empty())
            stays[last].back().fin = periode_.fin;
        return stays;
    }

    void addEmployee(const F_SAL& salarie, const F_RENSSAL& fiche, const QString& site,
                     const PaieDAS& paie, const std::vector<Periode>& sejours)
    {
        F_DAS das;
        das.SA_NumeroSal = salarie.SA_No_Salarie;
        das.FP_NumeroSecu = fiche.FP_Secu_.Numero;
        das.DS_CleSecu = fiche.FP_Secu_.Cle;
        das.SA_No_Salarie = salarie.SA_Nom.text().left(decltype(das.SA_No_Salarie)::capacity);
        das.SA_Matricule = salarie.SA_Matricule;
        das.ET_Etablissement = site;
        DAS_X2_CumuleRubriquesSalarie(das, paie, items_, parametres_);
        DAS_X2_CodeAbsenceMontant(das);
        DAS_X2_ArrondiSalarie(das);
        setPresence(das, fiche, sejours);
        das.DS_AnneeRattache = QString::number(annee_).right(2);
        setPayer(das, fiche);
        das.DS_DateDerniereModif = horodatage_.date;
        das.DS_HeureDerniereModif = horodatage_.heure;
        employees_.push_back(das);
    }

    // The record has room for two stays: the later ones make one.
    void setPresence(F_DAS& das, const F_RENSSAL& fiche, const std::vector<Periode>& sejours)
    {
        std::vector<Periode> presence;
        for (const Periode& jours : sejours) {
            const PresenceDAS p = DAS_X2_Presence(fiche, jours);
            presence.push_back(p.premiere);
            if (p.seconde.debut != 0)
                presence.push_back(p.seconde);
        }
        const Periode second =
            presence.size() > 1 ? Periode{presence[1].debut, presence.back().fin} : Periode();
        das.DS_PeriodeDebutDas1 = presence.front().debut;
        das.DS_PeriodeFinDas1 = presence.front().fin;
        das.DS_PeriodeDebutDas2 = second.debut;
        das.DS_PeriodeFinDas2 = second.fin;

        const QList<DayNumber> declared = {presence.front().debut, presence.front().fin,
                                           second.debut, second.fin};
        const auto& dates = fiche.FP_DAS_;
        const Periode jours{sejours.front().debut, sejours.back().fin};
        const auto isLeftOut = [&](DayNumber date) {
            return date >= jours.debut && date <= jours.fin && !declared.contains(date);
        };
        // He was paid, so he cannot have left before the year, nor come after it.
        const Periode last = dates.DateEntree_2 != 0
                                 ? Periode{dates.DateEntree_2, dates.DateSortie_2}
                                 : Periode{dates.DateEntree_1, dates.DateSortie_1};
        if (isLeftOut(dates.DateEntree_1) || isLeftOut(dates.DateSortie_1) ||
            isLeftOut(dates.DateEntree_2) || isLeftOut(dates.DateSortie_2) ||
            (last.fin != 0 && last.fin < periode_.debut) || last.debut > periode_.fin)
            remark(RemarqueDAS::DatesDifferentes,
                   matriculeEtNom(das.SA_Matricule, das.SA_No_Salarie));
    }

    // One who has several records is taxed in one of them: 1 where his record names it, else 3
    // while he has no other; 2 in the others.
    void setPayer(F_DAS& das, const F_RENSSAL& fiche)
    {
        enum : Byte { Nomme = 1, Autre = 2, Seul = 3 };
        const bool named = das.ET_Etablissement == fiche.FP_Fiscales_.EtabAgglomerant;
        const bool taxed = das.DS_TotalImposable != 0 || das.DS_BaseImposableTaux1 != 0 ||
                           das.DS_BaseImposableTaux2 != 0;
        auto& others = persons_[{das.FP_NumeroSecu.text(), das.SA_No_Salarie.text()}];
        if (named || taxed) {
            for (const std::size_t other : others) {
                Byte& payer = employees_[other].DS_AgglomerantPayeur;
                if (payer == Seul)
                    payer = Autre;
            }
            das.DS_AgglomerantPayeur = named ? Nomme : others.empty() ? Seul : Autre;
        }
        others.push_back(employees_.size());
    }

    bool writeEmployees()
    {
        bilan_.salaries = int(employees_.size());
        stamp(EtapeDeclaration::SalariesPrepares);
        return replaceAll(employees_);
    }

    // --- Establishments

    StatistiquesDAS& establishment(const QString& code)
    {
        StatistiquesDAS& site = sites_[code];
        site.fiche.ET_Code = code;
        return site;
    }

    void addToEstablishment(const F_SAL& salarie, const F_RENSSAL& fiche, const QString& code,
                            const PaieDAS& paie)
    {
        StatistiquesDAS& site = establishment(code);
        const QString contrat =
            ficheAuJour(fiche, periode_.fin).FP_Contrat_.Nature.text().trimmed();
        if (contrat == "SRA" || contrat == "SIVP")
            return;
        const bool apprentice = contrat == "CAP" || contrat == "APPRENTI";
        const auto groups = DAS_X2_CumuleEtablissement(site, paie, items_, apprentice);
        countQuarters(site, fiche, code);
        if (isThereAtTheEnd(fiche, code))
            ++site.fiche.DE_Effectifs;
        if (groups.none())
            return;
        const double hours = DAS_X2_HeuresTravaillees(paie, parametres_);
        if (hours == 0)
            remark(RemarqueDAS::SansHeures, matriculeEtNom(salarie));
        const double weeks = hours == 0 ? 0 : divisor(salarie);
        for (int rang = 0; rang < groupesDeRisque; ++rang) {
            if (!groups.test(rang))
                continue;
            site.groupes[rang].TotalTravaillees += hours;
            if (weeks != 0)
                site.heures[rang] += hours / weeks;
            ++site.salaries[rang];
        }
    }

    // On the last day of a quarter, once in each of his groups of the months when he was there; but
    // not for a last month that only differs from two equal ones.
    void countQuarters(StatistiquesDAS& site, const F_RENSSAL& fiche, const QString& code) const
    {
        constexpr int moisParTrimestre = 3;
        const auto groups = groupsByMonth(fiche);
        for (int first = 0; first < moisParAn; first += moisParTrimestre) {
            const DayNumber end = std::min(monthOf(first + moisParTrimestre - 1).fin, lastClosed());
            if (!isThereOn(fiche, end) ||
                !isThereIn(rangDansAnneeDePaie(DateDepuisJour(end).mois) - 1, code))
                continue;
            std::vector<int> months;
            for (int mois = first; mois < first + moisParTrimestre; ++mois) {
                if (groups[mois] != 0 && isThereIn(mois, code))
                    months.push_back(groups[mois]);
            }
            if (months.size() == moisParTrimestre && months[0] == months[1])
                months.pop_back();
            for (const int group : std::set<int>(months.begin(), months.end())) {
                if (group > groupesDeRisque)
                    continue;
                TGroupeRisque& totals = site.groupes[group - 1];
                Int16* const quarters[] = {&totals.Trimestre1, &totals.Trimestre2,
                                           &totals.Trimestre3, &totals.Trimestre4};
                ++*quarters[first / moisParTrimestre];
            }
        }
    }

    // His record has those of the current year; his payslips, those of a year that is over.
    std::array<int, moisParAn> groupsByMonth(const F_RENSSAL& fiche) const
    {
        std::array<int, moisParAn> groups{};
        if (demande_.anneesAvant == 0) {
            std::ranges::copy(fiche.FP_Salaire_.Effectifs, groups.begin());
            return groups;
        }
        for (const BulletinPaye& bulletin : paie_.bulletins()) {
            const int mois = DateDepuisJour(bulletin.affectation.HA_Date).mois;
            groups[std::size_t(rangDansAnneeDePaie(mois) - 1)] = bulletin.affectation.HA_TauxAT;
        }
        return groups;
    }

    // By its rank in the year, from 0.
    Periode monthOf(int mois) const
    {
        const CalendarDate start = DateDepuisJour(periode_.debut);
        return periodOfMonths(start.mois + mois, start.annee, 1);
    }

    bool isThereIn(int mois, const QString& code) const
    {
        const Periode month = monthOf(mois);
        return std::ranges::any_of(paie_.bulletins(), [&](const BulletinPaye& bulletin) {
            const F_HAFF& a = bulletin.affectation;
            return a.ET_Etablissement == code && a.HA_Date >= month.debut && a.HA_Date <= month.fin;
        });
    }

    DayNumber lastClosed() const { return std::min(periode_.fin, dernierJourClos()); }

    static bool isThereOn(const F_RENSSAL& fiche, DayNumber jour)
    {
        const DayNumber left = sejourDu(fiche, jour).FP_Societe_.DateDepart;
        return left == 0 || left >= jour;
    }

    // On the last day of the last closed month.
    bool isThereAtTheEnd(const F_RENSSAL& fiche, const QString& code) const
    {
        const DayNumber end = lastClosed();
        return isThereOn(fiche, end) &&
               std::ranges::any_of(paie_.bulletins(), [&](const BulletinPaye& bulletin) {
                   const F_HAFF& a = bulletin.affectation;
                   return a.ET_Etablissement == code &&
                          std::min(a.HA_Date, a.HA_DebutPaiement) <= end &&
                          std::max(a.HA_Date, a.HA_FinPaiement) >= end;
               });
    }

    double divisor(const F_SAL& salarie)
    {
        const Operand& value = parametres_->D0_Diviseur;
        if (!value.isCode())
            return value.value();
        if (!evaluation_)
            evaluation_.emplace(owner_);
        constexpr int everything = 0xFF;
        return CALCCST_CalculConstanteParCode(*evaluation_, &salarie, value.code().text(),
                                              everything);
    }

    bool writeEstablishments()
    {
        double payrollTax = 0;
        for (const auto& [code, site] : sites_)
            payrollTax += site.taxeSurSalaires;
        std::vector<F_DAS2> fiches;
        std::vector<F_DAS2SUITE> others;
        for (const F_ETA& etablissement : records(openFile<F_ETA>(), 1)) {
            StatistiquesDAS& site = establishment(etablissement.ET_Code);
            DAS_X2_MoyennesEtablissement(site);
            complete(site.fiche, etablissement, payrollTax);
            std::ranges::copy(site.groupes | std::views::take(groupesParFiche),
                              site.fiche.DE_Code_.begin());
            fiches.push_back(site.fiche);
            for (int bloc = 1; bloc * groupesParFiche < groupesDeRisque; ++bloc) {
                F_DAS2SUITE suite;
                suite.ET_Code = etablissement.ET_Code;
                suite.DE_Bloc = Byte(bloc);
                const auto groups = site.groupes | std::views::drop(bloc * groupesParFiche) |
                                    std::views::take(groupesParFiche);
                std::ranges::copy(groups, suite.DE_Code_.begin());
                if (std::ranges::any_of(groups, [](const auto& g) { return g != TGroupeRisque(); }))
                    others.push_back(suite);
            }
        }
        bilan_.etablissements = int(fiches.size());
        stamp(EtapeDeclaration::EtablissementsPrepares);
        return replaceAll(fiches) && replaceAll(others);
    }

    void complete(F_DAS2& fiche, const F_ETA& etablissement, double payrollTax) const
    {
        fiche.DE_Deposant = etablissement.ET_Code == demande_.deposant;
        if (fiche.DE_Deposant)
            fiche.DE_TaxeSalaire = ArrondiDecimales(0, payrollTax);
        const QString section = etablissement.ET_CodeSection;
        fiche.DE_SectionEtablissement = section == "11" ? "00" : section;
        fiche.DE_TypeDas = etablissement.ET_TypeDas;
        fiche.DE_DateDerniereModif = horodatage_.date;
        fiche.DE_HeureDerniereModif = horodatage_.heure;
        if (!etablissement.ET_AssujTaxeProf)
            fiche.DE_BaseImposable_TACDA = 0;
        if (!etablissement.ET_AssujFormationProf)
            fiche.DE_BaseImposable_FPC_Moins10 = fiche.DE_BaseImposable_FPCCDD = 0;
        if (!etablissement.ET_ContribSupplemDApprent)
            fiche.DE_ContribSupplDApprentissage = 0;
    }

    // --- Fees: those of a beneficiary in an establishment are one record

    bool writeFees()
    {
        constexpr auto& sums = MontantsHonoraires<F_DASHONO>::montants;
        constexpr auto& amounts = MontantsHonoraires<F_HONO>::montants;
        std::vector<F_DASHONO> fees;
        int outside = 0;
        int undated = 0;
        for (const F_HONO& honoraire : records(openFile<F_HONO>(), 1)) {
            // Those of the year before are kept until they have been declared.
            const DayNumber paid = honoraire.HO_DateHonoraire;
            if (paid < periode_.debut || paid > periode_.fin) {
                ++(paid == 0 ? undated : outside);
                continue;
            }
            if (fees.empty() || fees.back().BN_Beneficiaire != honoraire.BN_Beneficiaire ||
                fees.back().ET_Etablissement != honoraire.ET_Etablissement) {
                F_DASHONO& first = fees.emplace_back();
                first.BN_Beneficiaire = honoraire.BN_Beneficiaire;
                first.ET_Etablissement = honoraire.ET_Etablissement;
                first.DH_DateHONO = honoraire.HO_DateHonoraire;
            }
            for (std::size_t nature = 0; nature < sums.size(); ++nature)
                fees.back().*sums[nature] += honoraire.*amounts[nature];
            fees.back().DH_TVANette += honoraire.HO_TVANette;
        }
        for (F_DASHONO& each : fees) {
            for (Real F_DASHONO::*const sum : sums)
                each.*sum = ArrondiDecimales(0, each.*sum);
            each.DH_TVANette = ArrondiDecimales(0, each.DH_TVANette);
        }
        if (outside != 0)
            remark(RemarqueDAS::HonorairesHorsAnnee, QString::number(outside));
        if (undated != 0)
            remark(RemarqueDAS::HonorairesSansDate, QString::number(undated));
        bilan_.honoraires = int(fees.size());
        stamp(EtapeDeclaration::HonorairesPrepares);
        return replaceAll(fees);
    }

    // --- Writing

    template <typename R>
    static bool replaceAll(const std::vector<R>& fiches)
    {
        const auto file = openFile<R>();
        if (!deleteAllRecords(file))
            return false;
        return std::ranges::all_of(fiches, [&file](const R& fiche) {
            *file = fiche;
            return written(SCREER(file));
        });
    }

    void stamp(int etape) { parametres_->DO_.DateHeure[etape] = horodatage_; }

    // What is not prepared with the first part of a year, or of a later month, is still that of the
    // earlier one.
    void forgetOtherParts()
    {
        const auto forget = [this](PartieDAS part, std::initializer_list<int> steps) {
            for (const int step : steps) {
                if (!does(part))
                    parametres_->DO_.DateHeure[step] = {};
            }
        };
        forget(PartieDAS::Salaries,
               {EtapeDeclaration::SalariesPrepares, EtapeDeclaration::SalariesCorriges});
        forget(PartieDAS::Etablissements, {EtapeDeclaration::EtablissementsPrepares,
                                           EtapeDeclaration::EtablissementsCorriges});
        forget(PartieDAS::Honoraires, {EtapeDeclaration::HonorairesPrepares});
    }

    bool writeParameters()
    {
        parametres_->D0_EtablissementDeposant = demande_.deposant;
        parametres_->ZR_D0_Filler.set(0, parametresPaie().PP_MonnaieTenuePaie.Code.text() ==
                                             LibelleCodeC(LibelleMonnaie::CodeEuro));
        // The file's dates stop with the last closed month.
        const DayNumber closed = lastClosed();
        const DayNumber fin = closed > periode_.debut ? closed : periode_.fin;
        if (parametres_->D0_AnneeDeclaree != annee_ || parametres_->D0_FinPeriode != fin)
            forgetOtherParts();
        parametres_->D0_AnneeDeclaree = annee_;
        parametres_->D0_DebutPeriode = periode_.debut;
        parametres_->D0_FinPeriode = fin;
        return written(SMODIFIER(parametres_));
    }

    const DemandeDAS& demande_;
    BilanDAS bilan_;
    Periode periode_;
    int annee_ = 0;
    TDateHeure horodatage_;
    FileOwner owner_;
    const File<F_DAS0> parametres_ = openFile<F_DAS0>();
    HistoriqueDePaie paie_;
    std::vector<F_RUB> items_;
    std::vector<F_DAS> employees_;
    std::map<std::pair<QString, QString>, std::vector<std::size_t>> persons_;
    std::map<QString, StatistiquesDAS> sites_;
    std::optional<ContexteEvaluation> evaluation_;
};

} // namespace

bool manqueAuMoisOuvert(const F_SAL& salarie, const F_RENSSAL& fiche)
{
    return parametresPaie().PP_Mois_Ouvert && attendSonBulletin(salarie, fiche) &&
           !salarie.SA_MiseEnSommeil;
}

std::optional<QStringList> DAS_X2_PaiesChangees()
{
    const DemandeDAS salaries{.partie = PartieDAS::Salaries};
    return Preparation(salaries).changed();
}

PresenceDAS DAS_X2_Presence(const F_RENSSAL& fiche, const Periode& annee)
{
    const auto& dates = fiche.FP_DAS_;
    PresenceDAS stays{{dates.DateEntree_1, dates.DateSortie_1},
                      {dates.DateEntree_2, dates.DateSortie_2}};
    // A return that only his record as an employee tells of.
    const DayNumber hired = fiche.FP_Societe_.DateDEmbauche;
    if (stays.seconde.debut == 0 && hired > stays.premiere.debut) {
        const DayNumber left = stays.premiere.fin != 0
                                   ? stays.premiere.fin
                                   : avantSonRetour(fiche).FP_Societe_.DateDepart.get();
        if (left != 0 && left < hired) {
            std::vector<Periode> siens{{stays.premiere.debut, left}};
            for (F_RENSSAL each = fiche; each.FP_Societe_.DateDEmbauche > left;
                 each = avantSonRetour(each))
                siens.insert(siens.begin() + 1,
                             {each.FP_Societe_.DateDEmbauche, each.FP_Societe_.DateDepart});
            // He may have come back since.
            while (siens.size() > 1 && siens.back().debut > annee.fin)
                siens.pop_back();
            // The record has room for two stays of the year: the later ones make one.
            while (siens.size() > 2 && siens[0].fin < annee.debut)
                siens.erase(siens.begin());
            stays = {siens[0],
                     siens.size() > 1 ? Periode{siens[1].debut, siens.back().fin} : Periode{}};
        }
    }
    // A departure that was only noted on the record of the company.
    Periode& last = stays.seconde.debut != 0 ? stays.seconde : stays.premiere;
    if (last.fin == 0 && fiche.FP_Societe_.DateDepart >= last.debut)
        last.fin = fiche.FP_Societe_.DateDepart;
    return presenceDans(annee, stays);
}

BilanDAS DAS_X2_PrepareDeclaration(const DemandeDAS& demande)
{
    return Preparation(demande).run();
}

Periode DAS_X2_PeriodeDeclaration()
{
    const Class_PAI& paie = SocieteCourante->DonnePAI();
    return {paie.DonneDatesPeriode().debut, paie.DonneMoisDePaie().fin};
}

Periode periodeDeclaree(int anneesAvant)
{
    return anneesAvant == 0 ? DAS_X2_PeriodeDeclaration()
                            : SocieteCourante->DonnePAI().DonneDatesPeriode(-anneesAvant);
}

Periode periodeDeLaDAS()
{
    const auto parametres = openFile<F_DAS0>();
    const int declared = ChargeParametresDAS(parametres) ? int(parametres->D0_AnneeDeclaree) : 0;
    return periodeDeclaree(declared == 0 ? 0 : parametresPaie().PP_AnneeEnCours - declared);
}

} // namespace ravo

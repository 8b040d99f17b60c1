#include "toolkit/common/breakdowns.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/common/employee_numbers.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecranVentilation = 5640;
constexpr int tableDesGenres = 5605;
constexpr int messageNonEnregistree = 5604;
constexpr int messagePartsIncompletes = 5614;
constexpr int messagePlanDAutreChose = 5609;
constexpr int highestAxis = 10;
enum Groupe { Part = 201 };
enum Colonne { Compte = 1, Titre, Pourcentage, Selon, Valeur };
enum Champ { SaisieCompte = 20, SaisiePart };

bool isByAxis(int genre)
{
    return genre == GenreVentilation::Rubrique || genre == GenreVentilation::Cumul ||
           genre >= GenreVentilation::RubriqueDuSalarie;
}

bool isOfEmployee(int genre)
{
    return genre >= GenreVentilation::RubriqueDuSalarie;
}

// The right that guards each kind; 0 for those of working time, which their lists guard.
int droitDuGenre(int genre)
{
    constexpr std::array droits{0, 16300, 16400, 16500, 16600, 16700, 16800, 11952, 11852};
    return std::size_t(genre) < droits.size() ? droits[genre] : 0;
}

// The two files hold the same, by date for the past payslips.
template <typename R>
struct Source;

template <>
struct Source<F_VAN> {
    static bool sameDate(const F_VAN&, DayNumber, int) { return true; }
    static void date(F_VAN&, DayNumber, int) {}
};

template <>
struct Source<F_HVAN> {
    static bool sameDate(const F_HVAN& part, DayNumber date, int type)
    {
        return part.KE_DateEffet == date && part.HV_TypeBulletin == type;
    }
    static void date(F_HVAN& part, DayNumber date, int type)
    {
        part.KE_DateEffet = date;
        part.HV_TypeBulletin = Byte(type);
    }
};

template <typename R>
class EcranVentilation : public ContexteStandard {
public:
    EcranVentilation(int genre, const QString& code, int numero, int type, DayNumber date, int plan,
                     bool consultation)
        : ContexteStandard(consultation), genre_(genre), code_(code), numero_(numero), type_(type),
          date_(date), plan_(Byte(plan))
    {
        bind("genre", libelle_ = describe());
        bind("plan", plan_);
        bind("titrePlan", titrePlan_);
        bind("total", total_);
        onValidate(SaisieCompte,
                   [this](FieldCall& call) { return controlCode(call, natureDuCompte(), plan_); });
        onValidate(SaisiePart, [](FieldCall&) { return Answer::YesRedisplay; });
        onField(plan_, {.display =
                            [this](FieldCall&) {
                                showPlan();
                                return Answer::Yes;
                            },
                        .validate = [this](FieldCall& call) { return changesPlan(call); }});
        declareSaving(
            [this] {
                keepRows();
                return parts_ != stored_;
            },
            [this] {
                keepRows();
                if (!mayLeaveARest())
                    return false;
                if (save())
                    return true;
                MAIN_AfficheMessage(Boite::Information, messageNonEnregistree);
                return false;
            });
        read();
        stored_ = parts_;
        showRows();
    }

private:
    QString describe() const
    {
        QString text = LibelleCodeTable(tableDesGenres, genre_ + 1);
        for (const QString& part : {code_.trimmed(), numero_ ? QString::number(numero_) : QString(),
                                    date_ ? FormateDate(date_) : QString()})
            text += part.isEmpty() ? part : ' ' + part;
        return (text + "  " + titreDuCode()).trimmed();
    }

    QString titreDuCode() const
    {
        using namespace GenreVentilation;
        if (genre_ >= Departement && genre_ <= Categorie)
            return libelleCode(NatureCode::UniteOrganisation, code_, genre_ - Departement);
        if (genre_ == Etablissement)
            return libelleCode(NatureCode::Etablissement, code_);
        if (genre_ == Salarie || isOfEmployee(genre_))
            return libelleCode(NatureCode::Salarie, code_);
        DonneesDePaie donnees;
        if (genre_ == Rubrique) {
            const F_RUB* item = donnees.rubrique(numero_);
            return item ? item->RU_Intitule.text() : QString();
        }
        if (genre_ == Cumul) {
            const F_CST* constante = donnees.constanteDuCumul(numero_);
            return constante ? constante->CT_Intitule.text() : QString();
        }
        return {};
    }

    bool isOurs(const R& part) const
    {
        return part.VA_Ventilation == genre_ && part.VA_CptGeneraux.text() == code_;
    }

    void read()
    {
        const auto file = files().template add<R>();
        SVIDER(file);
        file->VA_Ventilation = Byte(genre_);
        file->VA_CptGeneraux = code_;
        for (const R& part : recordsFromKey(file, 1)) {
            if (!isOurs(part))
                break;
            if (isEdited(part))
                parts_[part.AXE_Code].push_back(part);
        }
    }

    bool isEdited(const R& part) const
    {
        return part.RU_Rubrique == numero_ && Source<R>::sameDate(part, date_, type_) &&
               !(part.ZR_VA_FlagInfosGenerales & ventilationProvisoire);
    }

    // The main axis has a single plan.
    NatureCode natureDuCompte() const
    {
        return isByAxis(genre_) && plan_ != 0 ? NatureCode::CompteDAxe
                                              : NatureCode::CompteAnalytique;
    }

    void keepRows()
    {
        parts_[plan_] = rows_.lignes();
        std::erase_if(parts_, [](const auto& plan) { return plan.second.empty(); });
    }
    void showRows() { rows_.set(parts_[plan_]); }

    static double totalOf(const std::vector<R>& parts)
    {
        double total = 0;
        for (const R& part : parts)
            total += part.VA_Pourcentage;
        return total;
    }

    // The shares of an item or a cumul leave the rest to those of its employee or of his unit.
    bool mayLeaveARest() const
    {
        constexpr double tolerance = 0.0009;
        return genre_ > GenreVentilation::Salarie ||
               std::ranges::all_of(parts_, [](const auto& plan) {
                   const double total = totalOf(plan.second);
                   return plan.second.empty() || std::abs(total - 100) < tolerance ||
                          MAIN_AfficheMessage(Boite::Confirmation, messagePartsIncompletes,
                                              formatAmount(total, 3)) == Reponse::Oui;
               });
    }

    void showPlan()
    {
        FileOwner apart;
        const auto axes = apart.files().template add<F_AXE>();
        PrepareCleAxe(axes, plan_);
        titrePlan_ = !isByAxis(genre_)
                         ? libelleCode(NatureCode::PlanAnalytique, QString::number(plan_))
                     : found(SCHERCHER(axes, 1)) ? axes->AXE_Intitule.text()
                                                 : QString();
        total_ = totalOf(rows_.lignes());
    }

    // Shares of a plan that goes by another criterion would serve for nothing.
    bool isRead(int code)
    {
        FileOwner apart;
        const auto plans = apart.files().template add<F_PLAN>();
        if (isByAxis(genre_) || !CherchePlan(plans, code) || planConvient(plans, genre_, numero_))
            return true;
        MAIN_AfficheMessage(Boite::Information, messagePlanDAutreChose, QString::number(code));
        return false;
    }

    Answer changesPlan(FieldCall& call)
    {
        const Answer answer = !isByAxis(genre_) ? controlCode(call, NatureCode::PlanAnalytique)
                                                : yesIf(call.value.integer() <= highestAxis);
        if (!accepts(answer) || !isRead(int(call.value.integer())))
            return Answer::No;
        keepRows();
        plan_ = Byte(call.value.integer());
        showRows();
        return Answer::YesRedisplay;
    }

    bool save()
    {
        Transaction transaction;
        const auto file = files().template add<R>();
        SVIDER(file);
        file->VA_Ventilation = Byte(genre_);
        file->VA_CptGeneraux = code_;
        const bool cleared = changeGroup(
            file, 1, [this](const R& part) { return isOurs(part); },
            [&](const R& part) { return !isEdited(part) || written(SDETRUIRE(file)); });
        const auto write = [&](const auto& plan) {
            return std::ranges::all_of(plan.second, [&](const R& part) {
                *file = part;
                file->NoEnreg = 0;
                file->VA_Ventilation = Byte(genre_);
                file->VA_CptGeneraux = code_;
                file->RU_Rubrique = numero_;
                file->AXE_Code = plan.first;
                Source<R>::date(*file, date_, type_);
                return written(SCREER(file));
            });
        };
        return cleared && std::ranges::all_of(parts_, write) && transaction.commit();
    }

    const int genre_;
    const QString code_;
    const int numero_;
    const int type_;
    const DayNumber date_;
    Byte plan_;
    QString libelle_;
    QString titrePlan_;
    QString titreCompte_;
    double total_ = 0;
    std::map<Byte, std::vector<R>> parts_; // by plan
    std::map<Byte, std::vector<R>> stored_;
    LignesSaisies<R> rows_{
        *this, 1, Part,
        [this](R& part, int colonne) -> ValueRef {
            switch (colonne) {
            case Compte:
                return part.VA_CptAnalytique;
            case Titre:
                return titreCompte_ = libelleCode(natureDuCompte(), part.VA_CptAnalytique, plan_);
            case Pourcentage:
                return part.VA_Pourcentage;
            case Selon:
                return part.VA_TypeVentilation;
            default:
                return part.VA_Valeur;
            }
        },
        [](const R& part) { return part.VA_CptAnalytique.text().trimmed().isEmpty(); }};
};

} // namespace

void ANA_VentilationEntite(int genre, const QString& code, int numero, int typeBulletin,
                           DayNumber date, int plan)
{
    const int droit = droitDuGenre(genre);
    if (droit != 0 && !requireRight(droit))
        return;
    bool consultation = false;
    if (genre == GenreVentilation::Salarie) {
        const auto salaries = openFile<F_SAL>();
        const int niveau = found(ChercheSalarie(salaries, code)) ? salaries->SA_Confidentialite : 0;
        if (!exigeSalarieVisible(code, droit))
            return;
        consultation = !UFILED_FonctionAutorisee(DroitSalarie::Modifier, niveau);
    }
    const JeuModes modes = isOfEmployee(genre) ? JeuModes{0, 1} : JeuModes{0};
    const auto open = [&]<typename R>(std::type_identity<R>) {
        OuvreEcran(ecranVentilation,
                   std::make_shared<EcranVentilation<R>>(genre, code, numero, typeBulletin, date,
                                                         plan, consultation),
                   {.modes = modes, .alwaysModal = true});
    };
    date == 0 ? open(std::type_identity<F_VAN>()) : open(std::type_identity<F_HVAN>());
}

void declareBreakdownSample()
{
    declareScreenSample(ecranVentilation, [] { ANA_VentilationEntite(1, "ATEL"); });
}

} // namespace ravo

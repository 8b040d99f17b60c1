// The print of the natures: a list, a sheet for each, or their analytic breakdowns.
#include "features/time/parameters/natures.h"

#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/choice_tables.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranEdition = 567;
constexpr int groupeMasques = 60;
constexpr int tableElements = 55;
constexpr int tableOptions = 6009;
constexpr int tableAxes = 6014;
constexpr int tableTotauxDuJour = 6016;
enum ChampImprime { SiGeneree = 85, SiArret, SiVentilee };
enum Genre { Liste = 0, Detail, Ventilations };
enum Masque { MasqueDetail = 1, MasqueVentilations, MasqueExport = 5, MasqueListe };

class EditionNatures : public EditionIntervalle {
public:
    EditionNatures()
    {
        std::vector<Borne> codes, planned;
        for (const F_GHR& each : records(nature_, 1)) {
            if (isStub(each.ZR_NE_FlagInfosGenerales))
                continue;
            codes.push_back({each.NE_Code, each.NE_Intitule});
            if (each.NE_BaseDeCalcul.test(OptionNature::DansLaGrille))
                planned.push_back(codes.back());
        }
        declareRange(codes,
                     [](QString& code, const QString&) { return GHR_M_ChoisitElement(code); });
        // At first from the first nature of the grid to the last.
        if (!planned.empty())
            plage_.set(planned.front(), planned.back());
        bind("genre", genre_);
        bind("uneParPage", uneParPage_);
        bind("sousType", sousType_);
        bind("saisissable", saisissable_);
        bind("monetaire", monetaire_);
        bind("controles", controles_);
        bind("cumulVentile", cumulVentile_);
        bind("options", options_);
        bind("axes", axes_);
        bind("ajoute", ajoute_);
        bind("retire", retire_);
        for (std::size_t rang = 0; rang < ensembles_.size(); ++rang)
            bind(QString("ensemble%1").arg(rang + 1), ensembles_[rang]);
        bind("cible", shown_.cible);
        bind("codeCible", shown_.code);
        bind("signe", shown_.signe);
        bindRecord(shown_.ligne, "ligne");
        enabledIf(uneParPage_, [this] { return genre_ == Detail; });
        const auto prints = [this](int champ, std::function<bool()> si) {
            onField(champ, [si](FieldCall&) { return yesIf(si()); });
        };
        prints(SiGeneree, [this] {
            return nature_->NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique);
        });
        prints(SiArret, [this] { return nature_->NE_ArretsDeTravail != 0; });
        prints(SiVentilee,
               [this] { return nature_->NE_BaseDeCalcul.test(OptionNature::VentileRubrique); });
        onLevel(0, [this, read = lectureDuFichier(nature_, 1, [this] { return wanted(); })](
                       DemandeFiche demande) {
            const int answer = read(demande);
            const bool turns =
                genre_ == Detail && uneParPage_ && !export_ && demande == DemandeFiche::Suivante;
            return answer == ReponseFiche::Prete && turns ? ReponseFiche::SurNouvellePage : answer;
        });
    }

private:
    struct Cible {
        F_ACUMULERGHR ligne;
        QString code;
        QString cible;
        QString signe;
    };

    bool composeRangs() override
    {
        if (genre_ == Ventilations) {
            setMasque(groupeMasques, MasqueVentilations);
            onLevel(1, lectureVentilations(files(), GenreVentilation::Nature,
                                           [this] { return nature_->NE_Code.text(); }));
            return requireVentilations(files(), GenreVentilation::Nature,
                                       [this](const QString& code) { return inRange(code); });
        }
        setMasque(groupeMasques, export_            ? MasqueExport
                                 : genre_ == Detail ? MasqueDetail
                                                    : MasqueListe);
        onLevel(1, lectureDuTableau(cibles_, [this](const Cible& cible) { shown_ = cible; }));
        return hasRecord(SPREMIERE(nature_, 1)) || nothingToPrint();
    }

    bool wanted()
    {
        if (isStub(nature_->ZR_NE_FlagInfosGenerales) || !inRange(nature_->NE_Code))
            return false;
        if (genre_ == Ventilations)
            return hasVentilations(GenreVentilation::Nature, nature_->NE_Code);
        sousType_ = libelleSousType(nature_->NE_TypeNombre, nature_->NE_SousType);
        describe();
        cibles_.clear();
        for (const F_ACUMULERGHR& ligne : donnees_.accumulations(nature_->NE_Code)) {
            const int sens = sensDeLAccumulation(ligne);
            cibles_.push_back(targetOf(ligne));
            cibles_.back().signe = sens > 0 ? "+" : sens < 0 ? "-" : "";
        }
        return true;
    }

    Cible targetOf(const F_ACUMULERGHR& ligne)
    {
        if (ligne.ACG_Type != VersCumul) {
            const QString code = QString::number(ligne.ACG_Rubrique);
            const F_RUB* rubrique = donnees_.rubrique(ligne.ACG_Rubrique);
            return {ligne, code,
                    QString("%1 %2 (%3)")
                        .arg(code, rubrique ? rubrique->RU_Intitule.text() : QString(),
                             LibelleCodeTable(tableElements, ligne.ACG_Element + 1))};
        }
        const F_CST* cumul = donnees_.constanteDuCumul(ligne.ACG_Constante);
        if (!cumul)
            return {ligne};
        const QString code = cumul->CT_Code.text().trimmed();
        return {ligne, code, code + ' ' + cumul->CT_Intitule.text()};
    }

    static QStringList members(const auto& set, const auto& text)
    {
        QStringList found;
        for (int member = 0; member < set.capacity; ++member) {
            if (set.test(member))
                found << text(member);
        }
        return found;
    }

    // What the record keeps in sets and flags.
    void describe()
    {
        const F_GHR& nature = *nature_;
        saisissable_ = !(nature.NE_NombreDefaut.flags & NombreNonSaisissable);
        monetaire_ = nature.NE_NombreDefaut.flags & NombreMonetaire;
        const F_CST* ventile = cumulVentileDe(donnees_, nature);
        cumulVentile_ = ventile ? ventile->CT_Code.text().trimmed() : QString();

        QStringList counted;
        for (const F_CST& compteur : compteurs_) {
            const int numero = compteur.CT_Operande1;
            const bool adds = nature.NE_CtrlAAjouter.test(numero);
            if (adds || nature.NE_CtrlASoustraire.test(numero))
                counted << (adds ? "+ " : "- ") + compteur.CT_Intitule.text();
        }
        controles_ = counted.join(", ");

        const auto names = [](const auto& set, int table) {
            return members(set, [&](int each) { return LibelleCodeTable(table, each + 1); })
                .join(", ");
        };
        options_ = names(nature.NE_BaseDeCalcul, tableOptions);
        axes_ = names(nature.NE_Axes, tableAxes);
        ajoute_ = names(nature.NE_TravailAAjouter, tableTotauxDuJour);
        retire_ = names(nature.NE_TravailASoustraire, tableTotauxDuJour);
        // As an import reads them.
        const auto numbers = [](const auto& set) {
            const QStringList found = members(set, [](int each) { return QString::number(each); });
            return found.isEmpty() ? QString("-") : found.join(' ');
        };
        ensembles_ = {numbers(nature.NE_BaseDeCalcul),    numbers(nature.NE_Axes),
                      numbers(nature.NE_CtrlAAjouter),    numbers(nature.NE_CtrlASoustraire),
                      numbers(nature.NE_TravailAAjouter), numbers(nature.NE_TravailASoustraire)};
    }

    const File<F_GHR> nature_ = files().add<F_GHR>();
    DonneesDePaie donnees_;
    Genre genre_ = Liste;
    bool uneParPage_ = false;
    QString sousType_;
    const std::vector<F_CST> compteurs_ = cumulsDeControle();
    bool saisissable_ = true;
    bool monetaire_ = false;
    QString controles_;
    QString cumulVentile_;
    QString options_;
    QString axes_;
    QString ajoute_; // to the totals of the day
    QString retire_;
    std::array<QString, 6> ensembles_;
    std::vector<Cible> cibles_;
    Cible shown_;
};

} // namespace

void GHR_M_LanceEdition()
{
    OuvreEcran(ecranEdition, std::make_shared<EditionNatures>());
}

} // namespace ravo

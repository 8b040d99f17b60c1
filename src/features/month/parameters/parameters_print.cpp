// The print of the payroll parameters, and of the cumuls as those parameters sort them.
#include "features/month/registration.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/period_totals.h"
#include "core/report-objects/report.h"
#include "core/runtime/texts.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/launcher/record_field_maps.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranParametres = 198;
constexpr int groupeMasque = 4;

// The blocks of the mask.
enum Bloc { Parametres = 1, Section = 2, Ligne = 3 };

// The titles "PAS<n>", and the remarks "PAR<n>".
enum Titre {
    Travaillees = 1,
    Absences,
    Supplementaires,
    Presence,
    Participation,
    Remis,
    Libres,
    Envers
};
enum Remarque {
    Aucune = 0,
    Ajoute,
    Soustrait,
    Conserve,
    ReporteLeReste,
    SoldeCourant,
    AuDebut,
    ALaFin
};

// Bits of CT_Operande2: when a free cumul is evaluated.
constexpr int evaluatedFirst = 0x20;
constexpr int evaluatedLast = 0x40;

QString remark(Remarque remarque)
{
    return programText(textKey(u"PAR", remarque, 1));
}

// Nothing for a cumul that is not of the section.
using Description = std::optional<QString>;

Description signIn(const EnsembleCumuls& plus, const EnsembleCumuls& minus, int numero)
{
    if (BSEL_D_CumulDansEnsemble(plus, numero))
        return remark(Ajoute);
    return BSEL_D_CumulDansEnsemble(minus, numero) ? Description(remark(Soustrait)) : std::nullopt;
}

Description signIn(const std::array<TDefinitionHeures, 3>& sets, int numero)
{
    return signIn({sets[0].Plus, sets[1].Plus, sets[2].Plus},
                  {sets[0].Moins, sets[1].Moins, sets[2].Moins}, numero);
}

// The variable-pay items fill the groups in turn; those left over are in none.
QString groupOf(const F_PAI& pai, int numero)
{
    const Byte* item = pai.PP_VarPaie_.Items.bytes;
    const Byte* const end = std::end(pai.PP_VarPaie_.Items.bytes);
    for (std::size_t group = 0; group < pai.PP_Groupes.size(); ++group) {
        for (int left = pai.PP_VarPaie_.NbItems[group]; left > 0 && item != end; --left) {
            if (*item++ == numero)
                return pai.PP_Groupes[group];
        }
    }
    return {};
}

Description describeReset(const F_CST& cumul)
{
    if (!(cumul.CT_Operande2 & OptionCumul::RemisALaCloture))
        return std::nullopt;
    const F_PAI& pai = parametresPaie();
    QStringList parts{groupOf(pai, cumul.CT_Operande1)};
    if (cumul.CT_Operande2 & OptionCumul::Conserve)
        parts << remark(Conserve);
    if (const int counter = cumul.CT_Operande1 - CompteurLibre::PremierAcquis;
        counter >= 0 && counter < CompteurLibre::Nombre) {
        const Byte options = pai.PP_GHR_ModeCalcul_Compteurs[counter];
        parts << remark(options & CompteurLibre::ReporteLeReste ? ReporteLeReste
                        : options & CompteurLibre::SoldeCourant ? SoldeCourant
                                                                : Aucune);
    }
    parts.removeAll(QString());
    return parts.join(", ");
}

Description describeFree(const F_CST& cumul)
{
    const int n = cumul.CT_Operande1;
    if (!(n >= 128 && n <= 159) && !(n >= 192 && n <= 223) &&
        !(n >= Cumul::PremierBis && n < Cumul::PremierUtilisateur))
        return std::nullopt;
    const int options = cumul.CT_Operande2;
    return remark(options & evaluatedFirst ? AuDebut : options & evaluatedLast ? ALaFin : Aucune);
}

class EditionParametres : public TObjetEdition {
public:
    EditionParametres()
    {
        setMasque(groupeMasque, 1);
        bind(200, 1, shown_.numero);
        bind(200, 2, shown_.code);
        bind(200, 3, shown_.intitule);
        bind(200, 4, shown_.remarque);
        bind("historiques", historiques_);
        bind("congesReportes", congesReportes_);
        bind("ventilationGardee", ventilationGardee_);
        bind("regularisation", regularisation_);
        bind("collectif", collectif_);
        bind("journal", journal_);
        bind("groupes", groupes_);
        for (std::size_t rang = 0; rang < codes_.size(); ++rang)
            bind(QString("cumul%1").arg(rang + 1), codes_[rang]);
        onLevel(
            0, [this](DemandeFiche demande) { return read(demande); },
            [this] { return Blocs{shown_.bloc}; });
    }

private:
    struct Row {
        int bloc = Parametres;
        int numero = 0;
        QString code = {};
        QString intitule = {};
        QString remarque = {};
    };

    int read(DemandeFiche demande)
    {
        if (demande == DemandeFiche::Premiere)
            collect();
        else if (demande == DemandeFiche::Suivante && ++next_ == rows_.size())
            return ReponseFiche::Fin;
        shown_ = rows_[next_];
        return ReponseFiche::Prete;
    }

    void addTitle(Titre titre)
    {
        rows_.push_back({.bloc = Section, .intitule = programText(textKey(u"PAS", titre, 1))});
    }

    void addSection(Titre titre, const std::function<Description(const F_CST&)>& describe)
    {
        bool titled = false;
        for (const auto& [numero, cumul] : donnees_->constantesDesCumuls()) {
            const Description remarque = describe(cumul);
            if (!remarque)
                continue;
            if (!std::exchange(titled, true))
                addTitle(titre);
            rows_.push_back({Ligne, numero, cumul.CT_Code.text(), cumul.CT_Intitule, *remarque});
        }
    }

    // What the parameters only name by a number or a code.
    void describe(const F_PAI& pai)
    {
        enum { SurDemande = 0, Toujours = 1, Jamais = 2 };
        historiques_ = pai.PP_HistoriquesAuto.test(0)  ? Toujours
                       : pai.PP_HistoriquesNon.test(0) ? Jamais
                                                       : SurDemande;
        congesReportes_ = pai.PP_ReportConges & reporteLesConges;
        ventilationGardee_ = pai.PP_ReportConges & conserveLesVentilations;
        regularisation_ =
            libelleCode(NatureCode::NatureEvenement, pai.PP_NatureDeRegularisationIJSS);
        collectif_ = libelleCode(NatureCode::CompteGeneral, pai.PP_CollectifSalarie);
        const auto journaux = openFile<F_JNL>();
        journal_ = hasRecord(SPREMIERE(journaux, 1))
                       ? journaux->JL_Code.text() + ' ' + journaux->JL_Intitule
                       : QString();

        const int numeros[] = {pai.PP_EA_ASSEDIC_NbHeuresTrav, pai.PP_EA_ASSEDIC_NbJours,
                               pai.PP_EA_MALADIE_NbHReelles,   pai.PP_EA_MALADIE_NbHComplet,
                               pai.PP_BUL_Cst_ZonesLibres[0],  pai.PP_BUL_Cst_ZonesLibres[1],
                               pai.PP_BUL_Cst_ZonesLibres[2]};
        for (std::size_t rang = 0; rang < codes_.size(); ++rang) {
            const F_CST* cumul = donnees_->constanteDuCumul(numeros[rang]);
            codes_[rang] =
                cumul && numeros[rang] != 0 ? cumul->CT_Code.text().trimmed() : QString();
        }

        QStringList groupes{pai.PP_GroupeAbsConges.text()};
        for (const auto& groupe : pai.PP_Groupes)
            groupes << groupe.text();
        groupes.removeAll(QString());
        groupes_ = groupes.join(", ");
    }

    void collect()
    {
        SocieteCourante->DonnePAI().Charge();
        const F_PAI& pai = parametresPaie();
        donnees_.emplace();
        describe(pai);
        rows_ = {Row()};
        next_ = 0;

        addTitle(Envers);
        for (const auto& mode : pai.PP_CalculEnvers_.Modes) {
            if (const F_RUB* rubrique = donnees_->rubrique(mode.Rubrique))
                rows_.push_back({Ligne, mode.Rubrique, {}, rubrique->RU_Intitule, mode.Intitule});
        }
        if (rows_.back().bloc == Section)
            rows_.pop_back();

        const EnsembleCumuls& overtime = pai.PP_DefHeuresSup.Ensembles;
        addSection(Travaillees,
                   [&](const F_CST& c) { return signIn(pai.PP_DefTotalHTrav_, c.CT_Operande1); });
        addSection(Absences,
                   [&](const F_CST& c) { return signIn(pai.PP_DefAbsence_, c.CT_Operande1); });
        addSection(Supplementaires,
                   [&](const F_CST& c) { return signIn(overtime, {}, c.CT_Operande1); });
        addSection(Presence, [&](const F_CST& c) {
            const int n = c.CT_Operande1;
            const bool present = n == Cumul::HeuresPeriode ||
                                 (n >= 90 && n <= 99 && !BSEL_D_CumulDansEnsemble(overtime, n));
            return present ? Description(QString()) : std::nullopt;
        });
        if (OBJETTRT_SortieFichier()) {
            addSection(Participation, [&](const F_CST& c) {
                return signIn({pai.PP_Part_CstAAjouter, pai.PP_Part_CstAAjouterBis,
                               pai.PP_Part_CstAAjouterUtilis},
                              {pai.PP_Part_CstASoustraire, pai.PP_Part_CstASoustraireBis,
                               pai.PP_Part_CstASoustraireUtilis},
                              c.CT_Operande1);
            });
        }
        addSection(Remis, describeReset);
        addSection(Libres, describeFree);
    }

    std::optional<DonneesDePaie> donnees_;
    Byte historiques_ = 0;
    bool congesReportes_ = false;
    bool ventilationGardee_ = false;
    QString regularisation_;
    QString collectif_;
    QString journal_;
    QString groupes_;              // of values
    std::array<QString, 7> codes_; // of the certificates, then of the payslip's free zones
    std::vector<Row> rows_;
    std::size_t next_ = 0;
    Row shown_;
};

} // namespace

void PAI_E_LanceEdition()
{
    OuvreEcran(ecranParametres, std::make_shared<EditionParametres>());
}

} // namespace ravo

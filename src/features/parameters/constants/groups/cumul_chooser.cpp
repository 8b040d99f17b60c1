#include "features/parameters/constants/groups/cumul_chooser.h"

#include "core/datamodel/records/F_GROUPE.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/constant_definition.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "features/parameters/constants/groups/cumul_rows.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran { UnEnsemble = 1280, DeuxEnsembles = 1282 };
enum Liste { Disponibles = 1, Choisies = 2 };
enum CommandeCumuls { Ajouter = 180, Retirer = 181, EnPlus = 182, EnMoins = 183 };

constexpr int firstOptionBit = 3;

class ChoixCumuls : public ContexteStandard {
public:
    EnsembleCumuls plus;
    EnsembleCumuls moins;

    ChoixCumuls(const EnsembleCumuls& first, const EnsembleCumuls& second, int options)
        : plus(first), moins(second), options_(options)
    {
        leave();
        declareList(Disponibles, 200, disponibles_);
        declareList(Choisies, 201, choisies_);
        bind("groupe", groupe_);
        bind("intituleGroupe", intituleGroupe_);
        bind("signe", signe_);
        onValidate(groupe_, [this](FieldCall& call) { return CUMCST_SaisieGroupe(call); });
        for (const int commande : {Ajouter, EnPlus, EnMoins, Retirer})
            FIN_STD_DeclareCommande(commande, [this, commande] { return move(commande); });
    }

private:
    void init() override
    {
        ContexteStandard::init();
        enableButtons();
    }

    void declareList(int numero, int group, const std::vector<LigneCumul>& rows)
    {
        LigneCumul& shown = shown_[numero - 1];
        bind(group, 1, shown.code);
        bind(group, 12, shown.intitule);
        MemoryRows::declare(*this, numero, rows, [this, &shown](const LigneCumul& row) {
            shown = row;
            signe_ = BSEL_D_CumulDansEnsemble(plus, shown.numero) ? "+" : "–";
        });
    }

    void leave()
    {
        disponibles_.clear();
        choisies_.clear();
        for (const LigneCumul& cumul : cumuls_) {
            if (BSEL_D_CumulDansEnsemble(plus, cumul.numero) ||
                BSEL_D_CumulDansEnsemble(moins, cumul.numero))
                choisies_.push_back(cumul);
            else if (!(cumul.flags >> firstOptionBit & options_) &&
                     (!filtre_ || BSEL_D_CumulDansEnsemble(*filtre_, cumul.numero)))
                disponibles_.push_back(cumul);
        }
    }

    void enableButtons()
    {
        for (const int commande : {Ajouter, EnPlus, EnMoins})
            SUNT_ActiveBouton(!disponibles_.empty(), commande);
        SUNT_ActiveBouton(!choisies_.empty(), Retirer);
    }

    ScreenAnswer move(int commande)
    {
        const bool removes = commande == Retirer;
        for (const std::size_t row : lignesChoisies(removes ? Choisies : Disponibles)) {
            const int numero = (removes ? choisies_ : disponibles_)[row].numero;
            BSEL_D_ModifieCumulEnsemble(plus, removes || commande == EnMoins, numero);
            BSEL_D_ModifieCumulEnsemble(moins, commande != EnMoins, numero);
        }
        leave();
        enableButtons();
        return ScreenAnswer::Redisplay;
    }

    Answer CUMCST_SaisieGroupe(FieldCall& call)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const auto groupe = files().add<F_GROUPE>();
        QString code = call.value.text();
        const auto exists = [&] {
            PrepareCleGroupe(*groupe, code);
            return found(SCHERCHER(groupe, 1));
        };
        if ((call.zoom() || (!code.isEmpty() && !exists())) && !ChoisitElementParametre(code))
            return Answer::No;
        const bool filtered = !code.isEmpty() && exists();
        call.value.setText(code);
        intituleGroupe_ = filtered ? groupe->GRP_Intitule.text() : QString();
        filtre_ = filtered ? std::optional(groupe->GRP_EnsConstantes.Ensembles) : std::nullopt;
        leave();
        enableButtons();
        return Answer::YesRedisplay;
    }

    const std::vector<LigneCumul> cumuls_ = constantesDeCumul();
    int options_;
    std::vector<LigneCumul> disponibles_;
    std::vector<LigneCumul> choisies_;
    std::array<LigneCumul, 2> shown_;
    QString signe_;
    QString groupe_;
    QString intituleGroupe_;
    std::optional<EnsembleCumuls> filtre_;
};

} // namespace

std::vector<LigneCumul> constantesDeCumul()
{
    TBaseF files;
    const auto file = files.add<F_CST>();
    BSEL_D_PoseCleCodeType(*file, ConstanteCumul, "");
    std::vector<LigneCumul> cumuls;
    for (const F_CST& c : recordsOf(file, 3, &F_CST::CT_TypeCst)) {
        if (estListee(c) && isSetMember(c.CT_Operande1))
            cumuls.push_back({c.CT_Code.text(), c.CT_Intitule, c.CT_Operande1,
                              c.ZR_CT_FlagInfosGenerales, c.NoEnreg});
    }
    return cumuls;
}

bool CUMCST_ModifieEnsembles(EnsembleCumuls& plus, EnsembleCumuls* moins, int options)
{
    const auto choix =
        std::make_shared<ChoixCumuls>(plus, moins ? *moins : EnsembleCumuls(), options);
    if (OuvreEcran(moins ? DeuxEnsembles : UnEnsemble, choix, {.alwaysModal = true}) !=
        Commande::Valider)
        return false;
    plus = choix->plus;
    if (moins)
        *moins = choix->moins;
    return true;
}

bool CUMCST_ChoisitConstantesCumul(EnsembleMarques& plus, EnsembleMarques* moins, int options)
{
    EnsembleCumuls first = CUMCST_EnsemblesDesMarques(plus);
    EnsembleCumuls second = moins ? CUMCST_EnsemblesDesMarques(*moins) : EnsembleCumuls();
    if (!CUMCST_ModifieEnsembles(first, moins ? &second : nullptr, options))
        return false;
    CUMCST_MarqueEnsembles(plus, first);
    if (moins)
        CUMCST_MarqueEnsembles(*moins, second);
    return true;
}

void CUMCST_MarqueEnsembles(EnsembleMarques& marques, const EnsembleCumuls& ensemble)
{
    marques.clear();
    for (const LigneCumul& cumul : constantesDeCumul()) {
        if (BSEL_D_CumulDansEnsemble(ensemble, cumul.numero))
            marques.add(cumul.position);
    }
}

EnsembleCumuls CUMCST_EnsemblesDesMarques(const EnsembleMarques& marques)
{
    EnsembleCumuls ensemble{};
    for (const LigneCumul& cumul : constantesDeCumul()) {
        if (marques.contains(cumul.position))
            BSEL_D_AjouteCumulEnsemble(ensemble, cumul.numero);
    }
    return ensemble;
}

void registerCumulChooser()
{
    setEditeurEnsembles([](FileOwner&, EnsembleCumuls& plus, EnsembleCumuls* moins) {
        return CUMCST_ModifieEnsembles(plus, moins);
    });
    for (const int ecran : {UnEnsemble, DeuxEnsembles}) {
        declareScreenSample(ecran, [ecran] {
            EnsembleCumuls plus{}, moins{};
            BSEL_D_AjouteCumulEnsemble(plus, Cumul::Brut);
            BSEL_D_AjouteCumulEnsemble(moins, Cumul::CotisationsSalariales);
            CUMCST_ModifieEnsembles(plus, ecran == DeuxEnsembles ? &moins : nullptr);
        });
    }
}

} // namespace ravo

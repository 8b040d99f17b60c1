#include "toolkit/launcher/exclusion_lists.h"

#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/constant_rules.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

enum Ecran { Cumuls = 474, Rubriques = 475, Pieces = 502, Ecritures = 503 };
constexpr int commandeDetail = 200;

class ListeExclusions : public ContexteListe {
protected:
    // Without a set, everything is ticked for good.
    void liste(const RecordFile& fichier, int index, EnsembleMarques* exclus)
    {
        exclus_ = exclus;
        FSS_L_InitContexteListe({.fichier = fichier, .index = index});
        bind("marque", marque_);
        bind("nbExclus", nbExclus_ = SELECT_Compte(exclus));
        FIN_STD_DeclareRaccourci(Qt::Key_Plus, {Command::Field, Commande::Marquer});
        FIN_STD_DeclareRaccourci(Qt::Key_Minus, {Command::Field, Commande::Demarquer});
        for (const int commande : {Commande::Marquer, Commande::Demarquer})
            onListCommand(commande, Needs::Rows, [this, commande] {
                if (isExclu() == (commande == Commande::Marquer))
                    exclude(!isExclu());
            });
        onListCommand(Commande::Modifier, Needs::Rows, [this] { exclude(!isExclu()); });
        for (const int commande : {Commande::MarquerLignes, Commande::DemarquerLignes})
            FIN_STD_DeclareCommande(commande, [this, commande] {
                exclutTout(commande == Commande::DemarquerLignes);
                return ScreenAnswer::Redisplay;
            });
    }

    bool isExclu() const { return SELECT_EstMarque(exclus_, fichierListe().recordNumber()); }

    // The record in the buffer.
    virtual void exclude(bool exclu)
    {
        if (exclus_)
            exclus_->set(fichierListe().recordNumber(), exclu);
        nbExclus_ = SELECT_Compte(exclus_);
    }

private:
    void loadLigne() override { marque_ = isExclu() ? " " : "*"; }

    void exclutTout(bool exclu)
    {
        const RecordFile& fichier = fichierListe();
        const RecordNumber current = fichier.recordNumber();
        for (Status read = SPREMIERE(fichier, 0); hasRecord(read); read = SAVANCER(fichier, 0)) {
            if (acceptLigne() == RowAnswer::Accept)
                exclude(exclu);
        }
        readRecord(fichier, current);
    }

    EnsembleMarques* exclus_ = nullptr;
    QString marque_;
    int nbExclus_ = 0;
};

struct ListeRubriques : ListeExclusions {
    explicit ListeRubriques(EnsembleMarques& exclues) { liste(files().add<F_RUB>(), 1, &exclues); }
};

struct ListeCumuls : ListeExclusions {
    File<F_CST> constante = files().add<F_CST>();

    explicit ListeCumuls(EnsembleMarques& exclus) { liste(constante, 1, &exclus); }
    RowAnswer acceptLigne() override { return acceptIf(constante->CT_TypeCst == ConstanteCumul); }
};

bool belongsTo(const F_ECR& ecriture, const F_ENT& piece)
{
    return ecriture.EG_TypeEcriture == piece.PC_TypeEcriture &&
           ecriture.ZR_EG_NoLien == piece.PC_NoLien;
}

class ListeEcritures : public ListeExclusions {
public:
    ListeEcritures(EnsembleMarques* exclues, const F_ENT& piece) : piece_(piece)
    {
        prepareCle(Bord::Debut);
        liste(ecriture_, 1, exclues);
    }

private:
    RowAnswer acceptLigne() override
    {
        return belongsTo(*ecriture_, piece_) ? RowAnswer::Accept : RowAnswer::Stop;
    }

    bool prepareCle(Bord bord) override
    {
        UTILGA_PrepareCleEnteteEcriture(*ecriture_, piece_.PC_TypeEcriture,
                                        piece_.PC_NoLien + (bord == Bord::Fin), 0);
        return true;
    }

    const F_ENT piece_;
    File<F_ECR> ecriture_ = files().add<F_ECR>();
};

class ListePieces : public ListeExclusions {
public:
    ListePieces(EnsembleMarques* exclues, EnsembleMarques& ecritures, bool details)
        : ecrituresExclues_(ecritures), details_(details)
    {
        liste(piece_, 1, exclues);
        onListCommand(commandeDetail, [this] {
            if (details_ && !isExclu())
                SELECR_OuvreSelection(&ecrituresExclues_, nullptr, false, &*piece_);
        });
    }

private:
    void ligneChoisie() override { MENU_ActiveCommande(details_, commandeDetail); }

    void exclude(bool exclu) override
    {
        ListeExclusions::exclude(exclu);
        UTILGA_PrepareCleEnteteEcriture(*ecriture_, piece_->PC_TypeEcriture, piece_->PC_NoLien, 0);
        for (const F_ECR& ecriture : recordsFromKey(ecriture_, 1)) {
            if (!belongsTo(ecriture, *piece_))
                break;
            ecrituresExclues_.set(ecriture.NoEnreg, exclu);
        }
    }

    EnsembleMarques& ecrituresExclues_;
    const bool details_;
    File<F_ENT> piece_ = files().add<F_ENT>();
    File<F_ECR> ecriture_ = files().add<F_ECR>();
};

void show(Ecran ecran, std::shared_ptr<ContexteEcran> liste)
{
    OuvreEcran(ecran, std::move(liste), {.alwaysModal = true});
}

} // namespace

void chooseRubriquesExclues(EnsembleMarques& exclues)
{
    show(Rubriques, std::make_shared<ListeRubriques>(exclues));
}

void chooseCumulsExclus(EnsembleMarques& exclus)
{
    show(Cumuls, std::make_shared<ListeCumuls>(exclus));
}

void SELECR_OuvreSelection(EnsembleMarques* exclus, EnsembleMarques* ecritures, bool details,
                           const F_ENT* piece)
{
    if (ecritures)
        show(Pieces, std::make_shared<ListePieces>(exclus, *ecritures, details));
    else
        show(Ecritures, std::make_shared<ListeEcritures>(exclus, piece ? *piece : F_ENT()));
}

void declareExclusionSamples()
{
    const auto declare = [](Ecran ecran, void (*open)(EnsembleMarques&)) {
        declareScreenSample(ecran, [open] {
            EnsembleMarques exclus;
            open(exclus);
        });
    };
    declare(Rubriques, chooseRubriquesExclues);
    declare(Cumuls, chooseCumulsExclus);
    declare(Ecritures, [](EnsembleMarques& set) { SELECR_OuvreSelection(&set, nullptr, false); });
    declare(Pieces, [](EnsembleMarques& set) {
        EnsembleMarques ecritures;
        SELECR_OuvreSelection(&set, &ecritures, true);
    });
}

} // namespace ravo

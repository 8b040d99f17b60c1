// The models of the accounting entries: the pieces, and the lines of each. A piece is edited in
// memory with all that hangs on its lines, and saved whole.
#include "features/company/accounting/accounting.h"

#include "core/database/transaction.h"
#include "core/forms/input_masks.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/employees/criteria.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int traitement = 563;
enum Ecran { Liste = 5650, FichePiece, FicheLigne };
enum CommandeDeLigne { Ajouter = 201, Inserer, Modifier, Retirer, Dupliquer };
enum Message {
    PieceIncomplete = 5605,
    LigneIncomplete,
    ElementInconnu,
    PasEnregistree,
    ElementEnDouble = 5619
};

// --- A line

enum Champ {
    CodeElement = 22,
    TypeElement,
    Critere_,
    Borne,
    SaisieSection = 28,
    Part,
    Matricule = 43
};
enum Groupe { Montants = 201, Cles, Criteres, Sections, Axes };

class LigneDeModele : public ContexteStandard {
public:
    explicit LigneDeModele(const LigneEcriture& modele, bool consultation = false)
        : ContexteStandard(consultation), ligne(modele)
    {
        bindRecord(ligne.ecriture);
        bindRecord(ligne.selection);
        bind("titreCompte", titreCompte_);
        bind("titreAuxiliaire", titreAuxiliaire_);
        declareAccounts();
        declareAmounts();
        declareSelection();
        declareBreakdown();
        proposee_ = typed();
        declareSaving([this] { return typed() != proposee_; }, [this] { return takeRows(); });
    }

    LigneEcriture ligne;

private:
    void declareAccounts()
    {
        const auto declare = [this](const FieldKey& champ, NatureCode nature, QString& titre) {
            onField(champ, {.display =
                                [&titre, nature](FieldCall& call) {
                                    titre = libelleCode(nature, call.value.text());
                                    return Answer::Yes;
                                },
                            .validate =
                                [nature](FieldCall& call) {
                                    const Answer answer = controlCode(call, nature);
                                    return answer == Answer::Yes ? Answer::YesRedisplay : answer;
                                }});
        };
        declare(ligne.ecriture.EG_CompteGeneral, NatureCode::CompteGeneral, titreCompte_);
        declare(ligne.ecriture.CX_Compte, NatureCode::CompteAuxiliaire, titreAuxiliaire_);
    }

    void declareAmounts()
    {
        onValidate(TypeElement, [](FieldCall& call) {
            return call.changed() ? Answer::YesRedisplay : Answer::Yes;
        });
        const auto element = [this](LignesSaisies<F_MOD>& rows) {
            return [&rows](FieldCall& call) { return takeElement(call, rows.courante()); };
        };
        onValidate(CodeElement, element(montants_));
        onValidate(CodeElement + 100, element(cles_));
        const auto elements = ligne.elements();
        montants_.set({elements.begin(), elements.end()});
        const auto cle = ligne.cle();
        cles_.set({cle.begin(), cle.end()});
    }

    static Answer takeElement(FieldCall& call, F_MOD& montant)
    {
        const bool item = !isConstante(montant);
        if (call.zoom()) {
            FileOwner apart;
            int code = montant.MO_CodeElement.text().toInt();
            QString constante = montant.MO_CodeElement;
            const DemandeCode demande{.owner = apart,
                                      .nature = item ? NatureCode::Rubrique : NatureCode::Constante,
                                      .code = item ? ValueRef(code) : ValueRef(constante),
                                      .liste = true};
            if (!hasCode(ChoisitCodeParNature(demande)))
                return Answer::No;
            call.value.setText(item ? QString::number(code) : constante);
        }
        F_MOD typed = montant;
        typed.MO_CodeElement = call.value.text().trimmed().toUpper();
        if (!typed.MO_CodeElement.isEmpty() && intituleDeLElement(typed).isEmpty()) {
            MAIN_AfficheMessage(Boite::Information, ElementInconnu, typed.MO_CodeElement);
            return Answer::No;
        }
        call.value.setText(typed.MO_CodeElement.text());
        prendLeBonMontant(typed);
        montant.MO_TypeElement = typed.MO_TypeElement;
        montant.MO_Ajout = typed.MO_Ajout;
        return Answer::YesRedisplay;
    }

    static LignesSaisies<F_MOD> elements(ContexteEcran& contexte, int liste, int groupe,
                                         QString& titre, int type, int ajout)
    {
        F_MOD nouvelle;
        nouvelle.MO_TypeElement = Byte(type);
        nouvelle.MO_Ajout = Byte(ajout);
        return {contexte,
                liste,
                groupe,
                [&titre](F_MOD& montant, int colonne) -> ValueRef {
                    switch (colonne) {
                    case 1:
                        return montant.MO_TypeElement;
                    case 2:
                        return montant.MO_CodeElement;
                    case 3:
                        return titre = intituleDeLElement(montant);
                    default:
                        return montant.MO_Ajout;
                    }
                },
                [](const F_MOD& montant) { return montant.MO_CodeElement.isEmpty(); },
                nouvelle};
    }

    // The last criterion is always the employee.
    void declareSelection()
    {
        std::vector<Critere> criteres(criteresDe(ligne.selection).begin(),
                                      criteresDe(ligne.selection).end());
        dernier_ = dernierCritere(ligne.selection);
        if (!criteres.empty())
            criteres.pop_back();
        criteres_.set(criteres);
        bind("parSalarie", parSalarie_ = !dernier_.Rupture);
        bind("premierMatricule", dernier_.BorneInf);
        bind("dernierMatricule", dernier_.BorneSup);
        // In the form that the company gives to its employees' numbers, as their records hold them.
        onValidate(Matricule, siChange([](FieldCall& call) {
                       if (const QString code = call.value.text().trimmed(); !code.isEmpty())
                           call.value.setText(MASQUE_Applique(masqueMatricule, false, code));
                       return Answer::Yes;
                   }));
        onValidate(Critere_, [](FieldCall&) { return Answer::YesRedisplay; });
        onValidate(Borne, [this](FieldCall& call) {
            const int genre = criteres_.courante().No;
            return genre == GenreCritere::Etablissement
                       ? controlCode(call, NatureCode::Etablissement)
                       : controlCode(call, NatureCode::UniteOrganisation, genre - 1);
        });
    }

    void declareBreakdown()
    {
        using namespace ModeVentilation;
        const auto mode = [this] { return int(ligne.selection.SE_Ventilation); };
        const auto broken = [this] { return ligne.ecriture.ZR_EG_IndiceAnalytique != 0; };
        const auto redisplay = [](FieldCall&) { return Answer::YesRedisplay; };
        onValidate(ligne.ecriture.ZR_EG_IndiceAnalytique, redisplay);
        onField(ligne.selection.SE_Ventilation,
                {.display = [=](FieldCall&) { return broken() ? Answer::Yes : Answer::Disabled; },
                 .validate = redisplay});
        onValidate(SaisieSection,
                   [](FieldCall& call) { return controlCode(call, NatureCode::CompteAnalytique); });
        onValidate(Part, redisplay);
        visibleIf(VoitSections, [=] { return broken() && mode() == Fixe; });
        visibleIf(VoitCles, [=] { return broken() && mode() >= PremiereCle; });
        enabledIf(VoitAxes, broken);
        sections_.set(ligne.analytiques);
        for (int axe = 0; axe <= dernierAxe; ++axe)
            axes_[axe] = ligne.selection.SE_Axes.test(axe);
        bindGroup(Axes, [this](int axe) -> ValueRef { return axes_.at(axe - 1); });
    }

    // The line as the screen shows it.
    LigneEcriture typed() const
    {
        LigneEcriture ligne = this->ligne;
        ligne.montants = montants_.lignes();
        const auto cle = cles_.lignes();
        ligne.montants.insert(ligne.montants.end(), cle.begin(), cle.end());
        ligne.analytiques = sections_.lignes();
        std::vector<Critere> criteres = criteres_.lignes();
        criteres.resize(std::min(criteres.size(), ligne.selection.SE_Ventil.size() - 1));
        for (Critere& critere : criteres) {
            if (critere.BorneSup.isEmpty())
                critere.BorneSup = critere.BorneInf;
        }
        criteres.push_back(dernier_);
        criteres.back().Rupture = !parSalarie_;
        ligne.selection.SE_Ventil = {};
        std::ranges::copy(criteres, ligne.selection.SE_Ventil.begin());
        ligne.selection.SE_NbCriteres = Byte(criteres.size());
        for (int axe = 0; axe <= dernierAxe; ++axe)
            ligne.selection.SE_Axes.set(axe, axes_[axe]);
        return ligne;
    }

    bool takeRows()
    {
        ligne = typed();
        std::ranges::for_each(ligne.montants, prendLeBonMontant);
        if (ligne.ecriture.EG_CompteGeneral.isEmpty() || ligne.elements().empty()) {
            MAIN_AfficheMessage(Boite::Information, LigneIncomplete);
            return false;
        }
        // One whose kind was changed once its code was typed.
        for (const F_MOD& montant : ligne.montants) {
            if (intituleDeLElement(montant).isEmpty()) {
                MAIN_AfficheMessage(Boite::Information, ElementInconnu, montant.MO_CodeElement);
                return false;
            }
            if (std::ranges::count_if(ligne.montants, [&](const F_MOD& each) {
                    return memeElement(each, montant);
                }) > 1) {
                MAIN_AfficheMessage(Boite::Information, ElementEnDouble, montant.MO_CodeElement);
                return false;
            }
        }
        return true;
    }

    enum { VoitSections = 40, VoitCles, VoitAxes };

    LigneEcriture proposee_;
    QString titreCompte_;
    QString titreAuxiliaire_;
    QString titreElement_;
    QString titreCle_;
    QString titreSection_;
    Critere dernier_;
    bool parSalarie_ = false;
    std::array<bool, dernierAxe + 1> axes_{};
    LignesSaisies<F_MOD> montants_ =
        elements(*this, 1, Montants, titreElement_, ElementComptable::MontantSalarial, 1);
    LignesSaisies<F_MOD> cles_ =
        elements(*this, 2, Cles, titreCle_, ElementComptable::CleRubrique, 3);
    LignesSaisies<Critere> criteres_{*this, 3, Criteres,
                                     [](Critere& critere, int colonne) -> ValueRef {
                                         switch (colonne) {
                                         case 1:
                                             return critere.No;
                                         case 2:
                                             return critere.BorneInf;
                                         case 3:
                                             return critere.BorneSup;
                                         default:
                                             return critere.Rupture;
                                         }
                                     },
                                     [](const Critere& critere) { return critere.No == 0; }};
    LignesSaisies<F_ANA> sections_{
        *this, 4, Sections,
        [this](F_ANA& part, int colonne) -> ValueRef {
            if (colonne == 1)
                return part.CA_Compte;
            if (colonne == 2)
                return titreSection_ = libelleCode(NatureCode::CompteAnalytique, part.CA_Compte);
            return part.ZR_EA_TauxMontant;
        },
        [](const F_ANA& part) { return part.CA_Compte.text().trimmed().isEmpty(); }};
};

// --- A piece

class PieceDeModele : public ContexteStandard {
public:
    PieceDeModele(PieceEcriture modele, bool consultation)
        : ContexteStandard(consultation), modele_(std::move(modele)), ouvert_(modele_)
    {
        bindRecord(modele_.piece);
        bindRecord(ecriture_);
        bind("titreJournal", titreJournal_);
        bind("titreCompte", titreCompte_);
        onField(
            modele_.piece.JL_Journal,
            {.display =
                 [this](FieldCall&) {
                     titreJournal_ = libelleCode(NatureCode::Journal, modele_.piece.JL_Journal);
                     return Answer::Yes;
                 },
             .validate = [](FieldCall& call) { return controlCode(call, NatureCode::Journal); }});
        FIN_STD_DeclareCommande(Ajouter, [this] { return edits(modele_.lignes.size(), true); });
        FIN_STD_DeclareCommande(Inserer, [this] { return edits(lignes_.current(), true); });
        FIN_STD_DeclareCommande(Modifier, [this] {
            return lignes_.hasCurrent() ? edits(lignes_.current(), false) : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Dupliquer, [this] {
            if (!lignes_.hasCurrent())
                return ScreenAnswer::Stay;
            const std::size_t row = lignes_.current();
            modele_.lignes.insert(modele_.lignes.begin() + row + 1,
                                  LigneEcriture(modele_.lignes[row]));
            lignes_.select(int(row) + 1);
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Retirer, [this] {
            if (lignes_.hasCurrent())
                modele_.lignes.erase(modele_.lignes.begin() + lignes_.current());
            return ScreenAnswer::Redisplay;
        });
        declareSaving([this] { return modele_ != ouvert_; }, [this] { return saves(); });
        declareChanging({Ajouter, Inserer, Dupliquer, Retirer});
    }

private:
    ScreenAnswer edits(std::size_t row, bool isNew)
    {
        row = std::min(row, modele_.lignes.size());
        LigneEcriture ligne = isNew ? nouvelleLigneEcriture() : modele_.lignes[row];
        if (isNew) {
            ligne.ecriture.EG_Libelle = modele_.piece.PC_Libelle;
            ligne.ecriture.EG_Reference = modele_.piece.PC_Reference;
        }
        const auto contexte = std::make_shared<LigneDeModele>(ligne, readOnly());
        if (OuvreEcran(FicheLigne, contexte, {.alwaysModal = true}) != Commande::Valider)
            return ScreenAnswer::Redisplay;
        if (isNew)
            modele_.lignes.insert(modele_.lignes.begin() + row, contexte->ligne);
        else
            modele_.lignes[row] = contexte->ligne;
        lignes_.select(int(row));
        return ScreenAnswer::Redisplay;
    }

    bool saves()
    {
        if (modele_.piece.JL_Journal.isEmpty() || modele_.lignes.empty()) {
            MAIN_AfficheMessage(Boite::Information, PieceIncomplete);
            return false;
        }
        PieceEcriture stored = modele_; // a failure leaves no number drawn
        Transaction transaction;
        if (writeModele(files(), stored) && transaction.commit())
            return true;
        transaction.rollback();
        MAIN_AfficheMessage(Boite::Information, PasEnregistree);
        return false;
    }

    PieceEcriture modele_;
    const PieceEcriture ouvert_;
    F_ECR ecriture_; // the row being shown
    QString titreJournal_;
    QString titreCompte_;
    MemoryRows lignes_{*this, 1, [this] { return int(modele_.lignes.size()); },
                       [this](int row) {
                           ecriture_ = modele_.lignes[row].ecriture;
                           titreCompte_ =
                               libelleCode(NatureCode::CompteGeneral, ecriture_.EG_CompteGeneral);
                       }};
};

struct ListeModeles : ContexteListe {
    File<F_ENT> piece = files().add<F_ENT>();

    explicit ListeModeles(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = piece, .mode = mode});
        FSS_L_DeclareRecherche(piece->JL_Journal, piece->PC_Libelle);
        onListCommand(Commande::Creer, [] { edits({}); });
        onListCommand(Commande::Modifier, [this](const OptionsFiche& options) {
            FileOwner apart;
            edits(lisModele(apart.files(), *piece), options.consultation);
        });
        onListCommand(Commande::Imprimer, [] { runCommand(174); });
        onListCommand(Commande::Supprimer, [this] {
            const F_ENT removed = *piece;
            FSS_S_OuvreFiche(*this, piece, {.after = [=] { return deleteLignes(removed); }});
        });
    }

    RowAnswer acceptLigne() override { return acceptIf(piece->PC_TypeEcriture == typeModele); }

    static void edits(const PieceEcriture& modele, bool consultation = false)
    {
        OuvreEcran(FichePiece, std::make_shared<PieceDeModele>(modele, consultation),
                   {.alwaysModal = true});
    }

    static bool deleteLignes(const F_ENT& removed)
    {
        FileOwner apart;
        return deleteLignesEcriture(apart.files(), removed);
    }
};

void manageModeles()
{
    EXECUTE2_OuvreListe<ListeModeles>(traitement, Liste, ModeListe::Gestion);
}

} // namespace

void registerEntryModels()
{
    registerCommand({.numero = traitement, .run = manageModeles});
    declareScreenSample(Liste, manageModeles);
    const auto sample = [] {
        FileOwner apart;
        const std::vector<PieceEcriture> modeles = lisModeles(apart.files());
        return modeles.empty() ? PieceEcriture() : modeles.front();
    };
    declareScreenSample(FichePiece, [=] { ListeModeles::edits(sample()); });
    declareScreenSample(FicheLigne, [=] {
        const PieceEcriture modele = sample();
        OuvreEcran(FicheLigne,
                   std::make_shared<LigneDeModele>(modele.lignes.empty() ? nouvelleLigneEcriture()
                                                                         : modele.lignes.front()));
    });
}

} // namespace ravo

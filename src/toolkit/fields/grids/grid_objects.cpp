#include "toolkit/fields/grids/grid_objects.h"

#include "core/database/transaction.h"
#include "core/forms/screen_context.h"
#include "toolkit/fields/grids/list_grid.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int usualStep = 10;
constexpr int indexDesLignes = 1;

struct CellStyle {
    Answer answer;
    QColor colour;
    bool locked;
};

constexpr CellStyle cellStyles[] = {
    {StyleCellule::GrisVerrouille, QColor(0xDC, 0xE1, 0xE8), true},
    {StyleCellule::Blanc, QColor(0xFF, 0xFF, 0xFF), false},
    {StyleCellule::NoirVerrouille, QColor(0x00, 0x00, 0x00), true},
    {StyleCellule::GrisClairVerrouille, QColor(0xEC, 0xEF, 0xF3), true},
    {StyleCellule::Jaune, QColor(0xFF, 0xFB, 0xCC), false},
};

} // namespace

// --- Rows

ContexteEcran& TCustomGrilleLigne::Contexte() const
{
    return grille_->Contexte();
}

Answer TCustomGrilleLigne::EtatCellule(FieldCall& call, Answer reponse)
{
    const CellStyle* style = std::ranges::find(cellStyles, reponse, &CellStyle::answer);
    if (style != std::end(cellStyles)) {
        if (call.displaying())
            ColoreCellule(call.field, style->colour);
        reponse = call.entering() && style->locked ? Answer::LockCell : Answer::Yes;
    }
    if (call.validating() && accepts(reponse)) {
        // A check, a choice or what a zoom found is not in the edit row yet.
        ValueCopy(call.value).storeInto(call.field.donnee);
        grille_->SynchroniseLigneCourante();
    }
    return reponse;
}

// --- Grids

TCustomGrille::TCustomGrille(ContexteEcran& contexte, int identifiant, ClasseLigne classe,
                             int noListe)
    : contexte_(contexte), identifiant_(identifiant), classe_(std::move(classe)),
      liste_(std::make_shared<DescripteurListe>()), travail_(classe_(*this)),
      edition_(classe_(*this))
{
    liste_->numero = noListe;
    liste_->procLigne = [this](RowRequest requete) { return TraiteRequete(requete); };
    contexte.handlers().addList(noListe, liste_);
}

// The screen's tables may outlive the grid.
TCustomGrille::~TCustomGrille()
{
    liste_->procLigne = {};
    liste_->nbLignes = 0;
}

void TCustomGrille::FixeNbLignes(int nombre)
{
    while (NbLignes() < nombre)
        lignes_.push_back(classe_(*this));
    lignes_.resize(std::max(nombre, 0));
    if (!enChargement_)
        liste_->nbLignes = NbLignes();
}

TCustomGrilleLigne* TCustomGrille::Ligne(int numero) const
{
    return numero >= 1 && numero <= NbLignes() ? lignes_[numero - 1].get() : nullptr;
}

bool TCustomGrille::Valide() const
{
    return std::ranges::all_of(lignes_, &TCustomGrilleLigne::EstValide);
}

void TCustomGrille::Reinitialise()
{
    ligneCourante_ = 1;
    aRouvrir_ = true;
    modifiee_ = false;
}

void TCustomGrille::FinEdition()
{
    enChargement_ = false;
    liste_->nbLignes = NbLignes();
}

void TCustomGrille::EffaceLignes()
{
    for (const auto& ligne : lignes_)
        ligne->Efface();
}

RowAnswer TCustomGrille::TraiteRequete(RowRequest requete)
{
    if (requete == RowRequest::Current && std::exchange(aRouvrir_, false))
        LigneCouranteMemoire = 1;
    if (requete != RowRequest::Load && requete != RowRequest::Selected)
        return RowAnswer::Reject;

    ligneCourante_ = LigneCouranteMemoire;
    if (const TCustomGrilleLigne* ligne = Ligne(ligneCourante_)) {
        ligne->CopieVers(*travail_);
        if (requete == RowRequest::Load)
            ligne->CopieVers(*edition_);
    }
    return RowAnswer::Accept;
}

void TCustomGrille::keepLigneEdition()
{
    modifiee_ = modifiee_ || edition_->Differe(*travail_);
    if (TCustomGrilleLigne* ligne = Ligne(ligneCourante_)) {
        edition_->CopieVers(*ligne);
        ligne->CopieVers(*travail_);
    }
}

void TCustomGrille::SynchroniseLigneCourante()
{
    keepLigneEdition();
    if (TTableurL* controle = Controle())
        controle->AfficheLigne();
}

void TCustomGrille::ValideLigne()
{
    if (edition_->EstVide())
        edition_->Efface();
    keepLigneEdition();
    if (pas_ > 0 && ligneCourante_ >= NbLignes())
        FixeNbLignes(NbLignes() + pas_);
}

TTableurL* TCustomGrille::Controle() const
{
    return static_cast<TTableurL*>(controle_.data());
}

void TCustomGrille::AttacheControle(TTableurL& controle)
{
    controle_ = &controle;
    controle.FixeRequeteLigne(identifiant_);
}

void TCustomGrille::DetacheControle()
{
    controle_.clear();
}

void TCustomGrille::FigeColonnes(int nombre) const
{
    if (TTableurL* controle = Controle())
        controle->FixeColonnesFigees(nombre);
}

void TCustomGrille::VerrouilleLigne(int ligne) const
{
    if (TTableurL* controle = Controle())
        controle->VerrouilleLigne(ligne);
}

// --- Grids over a file

bool TGrilleDB::firstRecord()
{
    SVIDER(Fichier());
    PrepareCle();
    return hasRecord(SCHERCHER(Fichier(), indexDesLignes));
}

void TGrilleDB::Reinitialise()
{
    TCustomGrille::Reinitialise();
    EffaceLignes();
    const RecordFile file = Fichier();
    if (!file)
        return;
    int numero = 0;
    for (bool more = firstRecord(); more; more = hasRecord(SAVANCER(file, indexDesLignes))) {
        if (!AccepteEnregistrement())
            continue;
        if (++numero >= NbLignes())
            FixeNbLignes(std::max(NbLignes(), usualStep) + (Pas() > 0 ? Pas() : usualStep));
        static_cast<TGrilleLigneDB*>(Ligne(numero))->LitEnregistrement();
    }
    readFailed_ = file.status() == Status::Failed;
}

bool TGrilleDB::Sauvegarde(bool creation)
{
    const RecordFile file = Fichier();
    if (!Modifiee() || !file)
        return true;
    if (readFailed_)
        return false;
    Transaction transaction(file);
    if ((!creation && !EffaceEnregistrements()) || !EcritLignes())
        return false;
    transaction.afterCommit([this] { FixeModifiee(false); });
    return transaction.commit();
}

bool TGrilleDB::EffaceEnregistrements()
{
    const RecordFile file = Fichier();
    for (bool more = file && firstRecord(); more;
         more = hasRecord(SAVANCER(file, indexDesLignes))) {
        if (AccepteEnregistrement() && !written(SDETRUIRE(file)))
            return false;
    }
    return true;
}

bool TGrilleDB::EcritLignes()
{
    const RecordFile file = Fichier();
    for (int numero = 1; numero <= NbLignes(); ++numero) {
        const auto& ligne = static_cast<const TGrilleLigneDB&>(*Ligne(numero));
        if (ligne.EstVide() || !ligne.EstValide())
            continue;
        SVIDER(file);
        ligne.EcritEnregistrement();
        if (!written(SCREER(file)))
            return false;
    }
    return true;
}

// --- The grids of a screen

void TGestionGrilles::add(std::unique_ptr<TCustomGrille> grille)
{
    grille->gestion_ = this;
    grilles_.push_back(std::move(grille));
}

TCustomGrille* TGestionGrilles::Grille(int noListe) const
{
    const auto found = std::ranges::find(grilles_, noListe, &TCustomGrille::NoListe);
    return found == grilles_.end() ? nullptr : found->get();
}

void TGestionGrilles::FinEditionTout()
{
    std::ranges::for_each(grilles_, &TCustomGrille::FinEdition);
}

void TGestionGrilles::ReinitialiseTout()
{
    std::ranges::for_each(grilles_, &TCustomGrille::Reinitialise);
}

void TGestionGrilles::DetacheTout()
{
    std::ranges::for_each(grilles_, &TCustomGrille::DetacheControle);
}

bool TGestionGrilles::SauvegardeTout(bool creation)
{
    Transaction transaction;
    const auto saved = [=](const auto& grille) { return grille->Sauvegarde(creation); };
    return std::ranges::all_of(grilles_, saved) && transaction.commit();
}

Answer TGestionGrilles::TraiteCellule(FieldCall& call)
{
    TCustomGrille* grille = Grille(call.field.NoListe);
    if (!grille)
        return Answer::No;
    TCustomGrilleLigne& ligne = grille->LigneEdition();
    return ligne.EtatCellule(call, ligne.TraiteChamp(call));
}

Answer TGestionGrilles::TraiteEvenement(FieldCall& call)
{
    TCustomGrille* grille = Grille(call.field.NoListe);
    auto* controle = dynamic_cast<TTableurL*>(call.field.controle);
    if (grille && controle && !grille->Controle())
        grille->AttacheControle(*controle);
    return call.validating() && call.command == premiereCommande ? Answer::YesRedisplay
                                                                 : Answer::Yes;
}

std::optional<ScreenAnswer> TGestionGrilles::ValideLigne(int requete)
{
    const auto found = std::ranges::find(grilles_, requete, &TCustomGrille::Identifiant);
    if (found == grilles_.end())
        return std::nullopt;
    (*found)->ValideLigne();
    return ScreenAnswer::Redisplay;
}

} // namespace ravo

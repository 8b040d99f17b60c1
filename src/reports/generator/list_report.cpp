#include "reports/generator/list_report.h"

#include "reports/generator/catalogue.h"
#include "reports/generator/list_mask.h"
#include "runtime/texts.h"

namespace ravo {

namespace {

constexpr int messageListeAbsente = 7610;
constexpr int valeurConstante = 254;

} // namespace

void TObjetEditionGASimple::Initialise()
{
    if (const std::optional<FETATS> etat = etatDuCatalogue(sousGenre)) {
        nom_ = etat->ET_Nom;
        titre = etat->ET_Titre;
        liste_ = GAEDITE_ChargeListe(nom_);
        if (liste_)
            liste_->ligne = LigneGA(int(etat->ET_Type));
    }
}

void TObjetEditionGASimple::CreeEnvironnement()
{
    TObjetEditionPaiements::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    avecTotaux = avecTotalGeneral = true;
}

void TObjetEditionGASimple::EnregistreGestionnaires()
{
    TObjetEditionPaiements::EnregistreGestionnaires();
    bindComputed("entete", [this] { return entete(); });
    onField(champCalculeGA, [this](FieldCall& call) {
        const auto rang = std::size_t(call.field.NomDonnee.mid(1).toInt()) - 1;
        const bool employee = !colonnes.empty() && colonnes.front().estSalarie();
        return yesIf(!employee || (rang < valeurs_.size() && !valeurs_[rang].vide));
    });
}

Lancement TObjetEditionGASimple::LanceImpression()
{
    if (TObjetEditionPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    masque = liste_ && !liste_->colonnes.empty() ? GA_ConstruitMasque(*liste_, titre) : QString();
    if (!masque.isEmpty())
        return Lancement::Continue;
    tell(messageListeAbsente, titre);
    return Lancement::Arret;
}

// A total goes on down the page, unless the selection asks for another.
void TObjetEditionGASimple::AvantTri()
{
    TObjetEditionPaiements::AvantTri();
    if (!SelectionGAActive())
        return;
    const auto tris = selectionGACourante()->tris();
    auto& criteres = traitement.criteres().SE_Ventil;
    for (std::size_t rang = 0; rang < std::min(tris.size(), criteres.size()); ++rang)
        criteres[rang].Rupture = tris[rang].saut;
}

// An amount that names no period is that of the line's payslip, or of the report's period; one that
// names no item is that of the line's.
OptionsGA TObjetEditionGASimple::optionsDe(const ColonneGA& colonne) const
{
    OptionsGA options = colonne.options;
    const int groupe = colonne.champ ? int(colonne.champ->CR_Groupe) : GroupeGA::Constantes;
    const Fiche& fiche = fiches_[fiche_];
    if (groupe == GroupeGA::Rubriques && options.occurrence() == 0) {
        const Int16 rubrique = fiche.rubrique;
        std::memcpy(options.designation.data(), &rubrique, sizeof rubrique);
    }
    const bool ofPayslip = liste_->ligne == LigneGA::Bulletin;
    const bool open = ofPayslip && fiche.bulletin.HA_Date == DateSansFin;
    if (options.periode == OptionsGA::Aucune && !open &&
        (groupe == GroupeGA::Rubriques || groupe == GroupeGA::Constantes)) {
        options.periode = OptionsGA::Dates;
        options.debut = ofPayslip ? fiche.bulletin.HA_Date : debut;
        options.fin = ofPayslip ? fiche.bulletin.HA_Date : fin;
    }
    return options;
}

TObjetEditionGASimple::Valeur TObjetEditionGASimple::valeurDe(const ColonneGA& colonne)
{
    Valeur valeur;
    if (colonne.champ && colonne.champ->CR_Groupe == F_HAFF::table().number()) {
        F_HAFF bulletin = fiches_[fiche_].bulletin;
        if (bulletin.HA_Date == DateSansFin)
            bulletin.HA_Date = traitement.dateDePaie;
        const ValueRef stored = HAFF_ResoutChamp(bulletin, colonne.champ->CR_Numero);
        valeur.lue = {stored.number(), stored.text()};
    } else if (colonne.champ) {
        valeur.lue = champs_.value(champDe(*colonne.champ), optionsDe(colonne));
    }
    valeur.jour = DayNumber(valeur.lue.nombre);
    if (colonne.champ)
        return valeur;

    const auto terme = [&](const QString& texte) -> std::optional<double> {
        if (texte.startsWith(u'&')) {
            OptionsGA options = optionsDe(colonne);
            options.designation =
                std::bit_cast<decltype(options.designation)>(ShortString<13>(texte.mid(1)));
            ChampGA constante;
            constante.groupe = GroupeGA::Constantes;
            constante.numero = valeurConstante;
            constante.type = TypeValeurGA::Double;
            return champs_.value(constante, options).nombre;
        }
        // An expression may name the columns that are read from the payslip, and no other.
        const ColonneGA* citee = liste_->colonne(texte.mid(1).toInt());
        if (!citee || !citee->champ)
            return std::nullopt;
        const auto rang = std::size_t(citee - liste_->colonnes.data());
        return rang < valeurs_.size() ? valeurs_[rang].lue.nombre : valeurDe(*citee).lue.nombre;
    };
    const std::optional<double> resultat = calcule(colonne.calcul, terme);
    valeur.vide = !resultat;
    valeur.lue.nombre = sansBruit(resultat.value_or(0));
    return valeur;
}

// The column has its period by now.
void TObjetEditionGASimple::ApresLigne(Colonne& colonne)
{
    TObjetEditionPaiements::ApresLigne(colonne);
    champs_.setEmployee(colonne.ligne.salarie);
    fiches_.clear();
    if (liste_->ligne == LigneGA::Rubrique) {
        std::set<int> paid;
        for (const auto& [cle, valeurs] : rubriquesDe(colonne).lignes())
            paid.insert(cle.numero);
        for (const int rubrique : paid)
            fiches_.push_back({.rubrique = rubrique, .bulletin = {}});
        rubriques_.merge(paid);
    } else if (liste_->ligne == LigneGA::Bulletin) {
        for (const F_HAFF& bulletin :
             lecteurDePaie().bulletins(colonne.ligne.salarie, demandeDe(colonne)))
            fiches_.push_back({.rubrique = 0, .bulletin = bulletin});
    } else {
        fiches_.emplace_back();
    }
    OBJETEDI_ConstruitCleTri(colonne, {{}, TypeValeur::Nombre}, 1);
}

bool TObjetEditionGASimple::FicheSuivante(bool premiere)
{
    TObjetEditionPaiements::FicheSuivante(premiere);
    const bool total = phase == Phase::Totaux;
    if (premiere && total)
        prendRubriquesDuTotal();
    fiche_ = premiere ? 0 : fiche_ + 1;
    if (fiche_ >= fiches_.size()) {
        fiche_ = 0;
        return false;
    }
    litValeurs();
    return true;
}

// The groups of a list of items have a line for each item that was paid there.
void TObjetEditionGASimple::prendRubriquesDuTotal()
{
    fiches_.assign(1, {});
    fiche_ = 0;
    if (liste_->ligne != LigneGA::Rubrique)
        return;
    std::vector<Fiche> paid;
    for (const int rubrique : rubriques_) {
        fiches_.front().rubrique = rubrique;
        for (int rang = 1; rang <= std::ssize(liste_->colonnes); ++rang) {
            if (totaux.ValeurElement(colonnes.front().groupe, cleDe(rang)) != 0) {
                paid.push_back(fiches_.front());
                break;
            }
        }
    }
    fiches_ = paid;
}

void TObjetEditionGASimple::litValeurs()
{
    Colonne& colonne = colonnes.front();
    valeurs_.clear();
    for (const ColonneGA& chaque : liste_->colonnes) {
        if (!colonne.estSalarie()) {
            // What an item is called is the same for everybody.
            const bool named = chaque.champ && !chaque.estNombre() &&
                               chaque.champ->CR_Groupe == GroupeGA::Rubriques;
            valeurs_.push_back(named ? valeurDe(chaque) : Valeur());
            continue;
        }
        valeurs_.push_back(valeurDe(chaque));
        if (chaque.total)
            OBJETEDI_ConstruitCleTri(colonne, cleDe(int(valeurs_.size())),
                                     valeurs_.back().lue.nombre);
    }
}

void TObjetEditionGASimple::BlocsPremiereFiche(Blocs& blocs)
{
    if (phase != Phase::Totaux || liste_->ligne == LigneGA::Rubrique)
        TObjetEditionPaiements::BlocsPremiereFiche(blocs);
}

QString TObjetEditionGASimple::entete() const
{
    if (colonnes.empty())
        return {};
    const Colonne& shown = colonnes.front();
    const F_SAL& salarie = shown.ligne.salarie;
    const QString name = QStringList{salarie.SA_Matricule.text().trimmed(), salarie.SA_Nom,
                                     shown.estSalarie() ? salarie.SA_Prenom.text() : QString()}
                             .join(u' ')
                             .trimmed();
    if (shown.estSalarie())
        return name;
    return shown.genre == GenreColonne::Total ? programText(u"GATOTG")
                                              : programText(u"GATOT").arg(name);
}

ValueRef TObjetEditionGASimple::resolve(const DescripteurChamp& champ)
{
    const bool effectif = champ.NomDonnee == u"effectif";
    const int rang = champ.NomDonnee.startsWith(u'c') ? champ.NomDonnee.mid(1).toInt() : 0;
    if ((rang == 0 && !effectif) || colonnes.empty())
        return TObjetEditionPaiements::resolve(champ);
    const Colonne& shown = colonnes.front();
    if (effectif) {
        montant_ = totaux.ValeurElement(shown.groupe, {{}, TypeValeur::Nombre});
        return montant_;
    }
    if (std::size_t(rang) > valeurs_.size())
        return {};
    Valeur& valeur = valeurs_[rang - 1];
    const ColonneGA& colonne = liste_->colonnes[rang - 1];
    if (!shown.estSalarie() && colonne.estNombre()) {
        montant_ = sansBruit(totaux.ValeurElement(shown.groupe, cleDe(rang)));
        return montant_;
    }
    if (colonne.estNombre())
        return valeur.lue.nombre;
    switch (TypeValeurGA(colonne.champ->CR_Type)) {
    case TypeValeurGA::Date:
        return valeur.jour;
    case TypeValeurGA::Booleen:
    case TypeValeurGA::Ensemble:
        return valeur.lue.nombre;
    default:
        return valeur.lue.texte;
    }
}

} // namespace ravo

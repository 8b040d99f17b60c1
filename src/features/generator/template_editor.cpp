#include "features/generator/template_editor.h"

#include "core/database/own-format/own_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/generator/catalogue.h"
#include "features/generator/field_chooser.h"
#include "features/generator/list_designer.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

namespace commande = commande_modele;

constexpr int catalogue = 192;
constexpr int calculatriceDuProgramme = 26;
constexpr int messageSansTitre = 7611;
constexpr int messageEcriture = 7603;
constexpr int messageTropDeChamps = 7620;
constexpr int messageUneSeuleListe = 7656;

struct SaisieProprietes : ContexteEcran {
    FETATS fiche;

    explicit SaisieProprietes(const FETATS& initiale) : fiche(initiale)
    {
        constexpr int champDocument = 4;
        bindRecord(fiche);
        onField(champDocument, chooseDocumentNearby);
    }
};

} // namespace

EditeurDeModele::EditeurDeModele(const File<FETATS>& etat, bool consultation)
    : ContexteStandard(consultation), etat_(etat), fiche_(*etat)
{
    setSubtitle(fiche_.ET_Titre);
    declare(commande::InsereChamp, [this] {
        std::set<const F_CRT*> used;
        for (const auto& [numero, champ] : champs)
            used.insert(champ.champ);
        if (const F_CRT* champ = GA_ChoisitChamp(source, 0, used))
            addChamp(champ);
    });
    declare(commande::InsereCalcul, [this] { addChamp(nullptr); });
    using namespace GroupeGA;
    for (const auto& [commande, groupe, numero] :
         {std::tuple(commande::InsereTexte, Textes, texteLibre),
          {commande::InsereLibelleDuTotal, Totaux, libelleDuTotal},
          {commande::InsereLibelleDeRupture, Ruptures, libelleDeRupture},
          {commande::InsereCodeDeRupture, Ruptures, codeDeRupture},
          {commande::InsereEffectif, Effectifs, effectif},
          {commande::InsereListe, Textes, liste}})
        declare(commande, [this, champ = entreeDictionnaire(groupe, numero)] {
            if (champ)
                addChamp(champ);
        });
    declare(commande::ModifieChamp, [this] { editChamps(); });
    declare(commande::Proprietes, [this] { enterProprietes(); });
    declare(commande::Enregistre, [this] { save(); });
    declare(commande::EnregistreSous, [this] { sauveSous(); });
    declare(commande::Calculatrice, [] { runCommand(calculatriceDuProgramme); });
    declareSaving([this] { return documentModifie() || proprietesModifiees(); },
                  [this] { return save(); });
    FIN_STD_DeclareCommande(commande::Fermer, FIN_STD_ChercheCommande(Commande::Fermer)->action);
    declareChanging({commande::InsereChamp, commande::InsereCalcul, commande::InsereTexte,
                     commande::InsereLibelleDuTotal, commande::InsereLibelleDeRupture,
                     commande::InsereCodeDeRupture, commande::InsereEffectif, commande::InsereListe,
                     commande::ModifieChamp, commande::SupprimeChamp, commande::Proprietes,
                     commande::Enregistre, commande::EnregistreSous});
}

void EditeurDeModele::declare(int commande, const std::function<void()>& action)
{
    FIN_STD_DeclareCommande(commande, [action] {
        action();
        return ScreenAnswer::Stay;
    });
}

// None for a calculated one.
void EditeurDeModele::addChamp(const F_CRT* champ)
{
    if (std::ssize(champs) >= ListeGA::colonnesMaximum) {
        MAIN_AfficheMessage(Boite::Information, messageTropDeChamps);
        return;
    }
    if (champ && champ == entreeDictionnaire(GroupeGA::Textes, GroupeGA::liste) && hasList()) {
        MAIN_AfficheMessage(Boite::Information, messageUneSeuleListe);
        return;
    }
    ColonneGA column = colonneSur(champ);
    column.numero = prochainNumero();
    if (champ)
        column.largeur = std::clamp<int>(champ->CR_Taille, 1, ColonneGA::largeurMaximale);
    else
        column.titre = programText(u"GACALC");
    if (!editChamp(column))
        return;
    champs[column.numero] = column;
    insert(column.numero);
}

void EditeurDeModele::editChamps()
{
    const std::vector<int> chosen = champsChoisis();
    if (chosen.empty())
        return bip_erreur();
    for (const int numero : chosen) {
        const auto field = champs.find(numero);
        if (field == champs.end()) {
            bip_erreur();
            continue;
        }
        ColonneGA changed = field->second;
        if (editChamp(changed))
            changeChamp(changed);
    }
}

// A change makes another field, and others of the calculations that name it: what Undo brings back
// is then still what it was.
void EditeurDeModele::changeChamp(const ColonneGA& change)
{
    const int former = change.numero;
    std::map<int, int> nouveaux;
    const auto add = [&](ColonneGA champ) {
        const int numero = prochainNumero();
        nouveaux[champ.numero] = numero;
        champ.numero = numero;
        champs[numero] = std::move(champ);
    };
    add(change);
    std::map<int, int> numeros;
    std::vector<ColonneGA> calculs;
    for (const auto& [numero, champ] : champs) {
        numeros[numero] = numero == former ? nouveaux.at(former) : numero;
        if (!champ.champ && champsCites(champ.calcul).contains(former))
            calculs.push_back(champ);
    }
    for (ColonneGA& calcul : calculs) {
        calcul.calcul = renumeroteCalcul(calcul.calcul, numeros);
        add(calcul);
    }
    replace(nouveaux);
}

std::optional<int> EditeurDeModele::copyChamp(int numero, const QString& description)
{
    const int copy = prochainNumero();
    const auto known = champs.find(numero);
    if (known != champs.end() && decritPourCopie(known->second) == description) {
        champs[copy] = known->second;
    } else if (const std::optional<ColonneGA> described = champDecrit(description)) {
        champs[copy] = *described;
    } else {
        return std::nullopt;
    }
    champs[copy].numero = copy;
    return copy;
}

bool EditeurDeModele::editChamp(ColonneGA& champ) const
{
    if (champ.champ && champ.champ->CR_Groupe == GroupeGA::Textes &&
        champ.champ->CR_Numero == GroupeGA::liste) {
        const auto chosen = chooseDocumentGA(catalogue, {GenreDocumentGA::Liste});
        if (chosen)
            champ.titre = chosen->ET_Nom.text().trimmed() + ".TXT";
        return chosen.has_value();
    }
    ListeGA others{.genre = etat_->ET_Genre, .source = source};
    for (const auto& [numero, other] : champs)
        others.colonnes.push_back(other);
    return editColonneGA(champ, others);
}

bool EditeurDeModele::enterProprietes()
{
    const auto typed = std::make_shared<SaisieProprietes>(fiche_);
    if (OuvreEcran(ecranProprietes, typed, {.alwaysModal = true}) != Commande::Valider)
        return false;
    fiche_ = typed->fiche;
    setSubtitle(fiche_.ET_Titre);
    return true;
}

bool EditeurDeModele::proprietesModifiees() const
{
    return fiche_.ET_Titre != etat_->ET_Titre || fiche_.ET_Entete != etat_->ET_Entete ||
           fiche_.ET_Pied != etat_->ET_Pied || fiche_.ET_Protege != etat_->ET_Protege;
}

// The template's files come first, and the catalogue names them last.
bool EditeurDeModele::save()
{
    if (fiche_.ET_Titre.isBlank() && !enterProprietes())
        return false;
    if (fiche_.ET_Titre.isBlank()) {
        MAIN_AfficheMessage(Boite::Information, messageSansTitre);
        return false;
    }
    const bool known = !etat_->ET_Nom.isBlank();
    const QString nom = known ? etat_->ET_Nom.text().trimmed() : GA_NouveauNom(etat_->ET_Genre);
    const FETATS before = *etat_;
    bool done = !nom.isEmpty() && write(nom);
    if (done) {
        etat_->ET_Source = source;
        etat_->ET_Nom = nom;
        etat_->ET_Titre = fiche_.ET_Titre;
        etat_->ET_Entete = fiche_.ET_Entete;
        etat_->ET_Pied = fiche_.ET_Pied;
        etat_->ET_Protege = fiche_.ET_Protege;
        done = known ? written(SMODIFIER(etat_)) : VARINST_CreeAvecExtension(etat_);
    }
    if (!done) {
        *etat_ = before;
        MAIN_AfficheMessage(Boite::Information, messageEcriture, fiche_.ET_Titre);
        return false;
    }
    noteEnregistrement();
    return enregistre = true;
}

void EditeurDeModele::sauveSous()
{
    const FETATS saved = *etat_, typed = fiche_;
    fiche_.ET_Titre = titreDeCopie(fiche_.ET_Titre);
    fiche_.ET_Protege = 0;
    bool done = enterProprietes();
    if (done) {
        prepareNouveauDocument(etat_, saved.ET_Genre);
        done = save();
        if (!done && saved.NoEnreg != 0)
            readRecord(etat_, saved.NoEnreg);
    }
    if (!done) {
        fiche_ = typed;
        setSubtitle(fiche_.ET_Titre);
    }
}

QString decritPourCopie(const ColonneGA& champ)
{
    const auto hex = [](const auto& value) {
        return QString::fromLatin1(
            QByteArray(reinterpret_cast<const char*>(&value), sizeof value).toHex());
    };
    if (!champ.champ)
        return PrefixeProgramme() + ";#;" + champ.calcul.text();
    return QString("%1;%2;%3;%4;%5;")
               .arg(PrefixeProgramme())
               .arg(int(champ.champ->CR_Groupe))
               .arg(int(champ.champ->CR_Numero))
               .arg(int(champ.largeur))
               .arg(hex(champ.options)) +
           champ.titre.text();
}

// A calculation names fields of its own template, and means nothing in another.
std::optional<ColonneGA> champDecrit(const QString& description)
{
    const QStringList parts = description.split(u';');
    const QByteArray options = QByteArray::fromHex(parts.value(4).toLatin1());
    const F_CRT* field = entreeDictionnaire(parts.value(1).toInt(), parts.value(2).toInt());
    if (parts.front() != PrefixeProgramme() || !field || options.size() != sizeof(OptionsGA))
        return std::nullopt;
    ColonneGA column = colonneSur(field);
    column.largeur = std::clamp(parts[3].toInt(), 1, ColonneGA::largeurMaximale);
    column.titre = parts.mid(5).join(u';');
    std::memcpy(static_cast<void*>(&column.options), options.constData(), sizeof column.options);
    return column;
}

} // namespace ravo

#include "features/import/screens/workbook_columns.h"

#include "core/database/own-format/own_files.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "features/generator/documents.h"
#include "features/generator/list_template.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecranColonnes = 8002;
constexpr int messageSansTitre = 8000;
constexpr int groupeColonnes = 202;

// By which the document remembers its list.
int numeroDe(const ContenuImport& contenu)
{
    constexpr int digitsAndLetters = 36;
    return contenu.code.left(longueurCleImport).toInt(nullptr, digitsAndLetters);
}

// The column of that document for this title of the format.
const ColonneGA* colonneDe(const ListeGA& liste, const QString& donnee)
{
    const QString ancienne = ancienTitre(donnee);
    const auto own = std::ranges::find_if(liste.colonnes, [&](const ColonneGA& each) {
        const QString named = each.calcul.text();
        return named == donnee.left(decltype(each.calcul)::capacity) ||
               (!ancienne.isEmpty() && named == ancienne);
    });
    return own == liste.colonnes.end() ? nullptr : &*own;
}

class ColonnesDuClasseur : public ContexteStandard {
public:
    ColonnesDuClasseur(const File<FETATS>& etat, bool consultation)
        : ContexteStandard(consultation), etat_(etat), titre_(etat->ET_Titre)
    {
        const std::optional<ListeGA> stored = GAEDITE_ChargeListe(etat_->ET_Nom);
        for (Byte rank = 0; stored && rank < contenus_.size(); ++rank) {
            if (numeroDe(contenus_[rank]) == stored->source)
                contenu_ = rank;
        }
        load();
        for (Colonne& colonne : colonnes_) {
            if (stored) {
                const ColonneGA* own = colonneDe(*stored, colonne.donnee);
                colonne.titre = own ? own->titre.text() : QString();
            }
        }
        bind("titre", titre_);
        bind("contenu", contenu_);
        bindGroup(groupeColonnes, [this](int numero) {
            Colonne& row = colonnes_[rows_.current()];
            return numero == 1 ? ValueRef(row.donnee) : ValueRef(row.titre);
        });
        onField(contenu_, [this](FieldCall& call) { return manageContenu(call); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return save(); });
    }

    bool enregistree = false;

private:
    struct Colonne {
        QString donnee; // its title in the format
        ShortString<50> titre;
    };

    void load()
    {
        colonnes_.clear();
        for (const QString& donnee : contenus_[contenu_].colonnes())
            colonnes_.push_back({donnee, donnee});
    }

    Answer manageContenu(FieldCall& call)
    {
        if (call.displaying()) {
            QStringList titles;
            for (const ContenuImport& contenu : contenus_)
                titles << contenu.titre;
            FixeLignesCombo(call.field, titles);
        }
        if (call.event != FieldEvent::Validate)
            return Answer::Yes;
        contenu_ = Byte(call.value.integer());
        load();
        return Answer::YesRedisplay;
    }

    static ScreenAnswer refuse(int message)
    {
        MAIN_AfficheMessage(Boite::Information, message);
        return ScreenAnswer::Stay;
    }

    // The catalogue names the document once its files are there.
    ScreenAnswer save()
    {
        if (titre_.isBlank())
            return refuse(messageSansTitre);
        ListeGA liste;
        liste.source = numeroDe(contenus_[contenu_]);
        for (const Colonne& each : colonnes_) {
            if (each.titre.isBlank())
                continue;
            ColonneGA colonne;
            colonne.numero = liste.prochainNumero();
            colonne.titre = each.titre.text().simplified();
            colonne.calcul = each.donnee;
            liste.colonnes.push_back(colonne);
        }
        const bool known = !etat_->ET_Nom.isBlank();
        const QString nom =
            known ? etat_->ET_Nom.text().trimmed() : GA_NouveauNom(GenreDocumentGA::Import);
        if (nom.isEmpty() || !GAEDITE_EnregistreListe(nom, liste))
            return refuse(MessageStandard::EcritureRefusee);
        etat_->ET_Genre = GenreDocumentGA::Import;
        etat_->ET_Nom = nom;
        etat_->ET_Titre = titre_;
        enregistree = known ? written(SMODIFIER(etat_)) : VARINST_CreeAvecExtension(etat_);
        return enregistree ? ScreenAnswer::Close : refuse(MessageStandard::EcritureRefusee);
    }

    const File<FETATS> etat_;
    const std::vector<ContenuImport>& contenus_ = contenusStandard();
    ShortString<30> titre_;
    Byte contenu_ = 0;
    std::vector<Colonne> colonnes_;
    MemoryRows rows_{*this, 1, [this] { return int(colonnes_.size()); }, [](int) {}};
};

QString formatPersonnel()
{
    return "@@@@@" + currentUserCode();
}

QString fichierDuFormat(const QString& format)
{
    return "imports/" + format + ".dti";
}

bool editColonnes(const File<FETATS>& etat, bool consultation)
{
    const auto colonnes = std::make_shared<ColonnesDuClasseur>(etat, consultation);
    OuvreEcran(ecranColonnes, colonnes, {.alwaysModal = true});
    return colonnes->enregistree;
}

} // namespace

std::vector<ContenuImport> contenusPersonnels()
{
    std::vector<ContenuImport> contenus;
    const File<FETATS> catalogue = openCatalogueGA();
    if (!catalogue)
        return contenus;
    for (const FETATS& etat : records(catalogue, 1)) {
        const auto liste = etat.ET_Genre == GenreDocumentGA::Import
                               ? GAEDITE_ChargeListe(etat.ET_Nom)
                               : std::nullopt;
        const auto standard =
            std::ranges::find(contenusStandard(), liste ? liste->source : -1, numeroDe);
        if (standard == contenusStandard().end())
            continue;
        ContenuImport& own = contenus.emplace_back(*standard);
        own.titre = etat.ET_Titre;
        own.personnel = true;
        for (FormatImport::Element& champ : own.champs) {
            const ColonneGA* colonne = colonneDe(*liste, champ.cle);
            champ.cle = colonne ? colonne->titre.text() : QString();
        }
    }
    return contenus;
}

QString formatDuContenu(const ContenuImport& contenu)
{
    if (!contenu.personnel)
        return formatStandard;
    ListeImport liste{contenu.code, contenu.titre, {}, {}};
    for (const FormatImport::Element& element : contenu.champs)
        liste.champs.push_back({element.cle, element.champ});
    return replaceFile(fichierDuFormat(formatPersonnel()), compiledImportFormat({liste}))
               ? formatPersonnel()
               : QString();
}

void oublieFormat(const ContenuImport& contenu)
{
    if (contenu.personnel)
        DeleteF(fichierDuFormat(formatPersonnel()));
}

void registerWorkbookColumns()
{
    saveDocumentGA(GenreDocumentGA::Import, editColonnes);
    declareScreenSample(ecranColonnes, [] { editColonnes(openCatalogueGA(), false); });
}

} // namespace ravo

#include "features/generator/samples.h"

#include "core/database/own-format/own_files.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/generator/condition_screen.h"
#include "features/generator/documents.h"
#include "features/generator/template_samples.h"

#include <QFile>

namespace ravo {

namespace {

namespace Identite {
constexpr int groupe = 31, nom = 3, prenom = 5;
}
constexpr int groupePresence = 33, dateDEmbauche = 1, etablissement = 11;
constexpr int groupeAffectation = 34, qualification = 6;
constexpr int groupeConges = 37, resteAPrendre = 2, acquisDeLAnnee = 4;
constexpr int valeurConstante = 254;

class Colonnes {
public:
    explicit Colonnes(int genre) { liste_.genre = genre; }

    void add(int groupe, int numero, const QString& nomFusion = {}, const QString& constante = {})
    {
        ColonneGA colonne = colonneSur(entreeDictionnaire(groupe, numero));
        if (!constante.isEmpty()) {
            colonne.options.designation =
                std::bit_cast<decltype(colonne.options.designation)>(ShortString<13>(constante));
            colonne.titre = programText("GAX" + constante.left(3));
        }
        colonne.nomFusion = nomFusion;
        add(colonne);
    }

    void addTitled(int groupe, int numero, const QString& titre)
    {
        ColonneGA colonne = colonneSur(entreeDictionnaire(groupe, numero));
        colonne.titre = titre;
        add(colonne);
    }

    void addCalcul(const QString& titre, const QString& calcul)
    {
        ColonneGA colonne = colonneSur(nullptr);
        colonne.titre = titre;
        colonne.calcul = calcul;
        add(colonne);
    }

    const ListeGA& liste() const { return liste_; }

private:
    void add(ColonneGA colonne)
    {
        colonne.numero = liste_.prochainNumero();
        liste_.colonnes.push_back(colonne);
    }

    ListeGA liste_;
};

ListeGA mergeList()
{
    Colonnes colonnes(GenreDocumentGA::Fusion);
    colonnes.add(Identite::groupe, Identite::nom, "NOM");
    colonnes.add(Identite::groupe, Identite::prenom, "PRENOM");
    colonnes.add(groupePresence, dateDEmbauche, "EMBAUCHE");
    colonnes.add(GroupeGA::Constantes, valeurConstante, "BRUT", "BRUT");
    colonnes.add(GroupeGA::Constantes, valeurConstante, "NET", "NET_PAYER");
    return colonnes.liste();
}

void add(const File<FETATS>& catalogue, const ListeGA& liste, const QString& titre)
{
    const QString nom = GA_NouveauNom(liste.genre);
    if (nom.isEmpty() || !GAEDITE_EnregistreListe(nom, liste))
        return;
    SVIDER(catalogue);
    catalogue->ET_Genre = liste.genre;
    catalogue->ET_Source = liste.source;
    catalogue->ET_Nom = nom;
    catalogue->ET_Titre = titre;
    if (!VARINST_CreeAvecExtension(catalogue))
        detruitFichiersGA(nom);
}

void add(const QString& code, const QString& titre, const SelectionGA& selection)
{
    const File<F_SGA>& catalogue = listeSelectionsGA();
    SVIDER(catalogue);
    catalogue->SG_Nom = code;
    if (found(SCHERCHER(catalogue, 1)) || !SELGA_Ecrit(code, selection))
        return;
    SVIDER(catalogue);
    catalogue->SG_Nom = code;
    catalogue->SG_Intitule = titre;
    if (!VARINST_CreeAvecExtension(catalogue))
        DeleteF("GA/" + code + ".SEL");
}

SelectionGA byEstablishment()
{
    SelectionGA selection;
    selection.nbTris = 2;
    selection.tousTris[0].champ = champDe(*entreeDictionnaire(groupePresence, etablissement));
    selection.tousTris[0].rupture = 1;
    selection.tousTris[1].champ = champDe(*entreeDictionnaire(Identite::groupe, Identite::nom));
    return selection;
}

SelectionGA managers()
{
    SelectionGA selection = byEstablishment();
    selection.nbConditions = 1;
    ConditionGA& condition = selection.toutesConditions[0];
    condition = conditionOuverte(*entreeDictionnaire(groupeAffectation, qualification));
    const ShortString<ChampGA::maxSize> value("Cadre");
    condition.minimum = condition.maximum = std::bit_cast<ConditionGA::Borne>(value);
    return selection;
}

} // namespace

ListeGA listeBrutEtNet()
{
    Colonnes colonnes(GenreDocumentGA::Liste);
    colonnes.add(Identite::groupe, Identite::nom);
    colonnes.add(Identite::groupe, Identite::prenom);
    colonnes.add(GroupeGA::Constantes, valeurConstante, {}, "BRUT");
    colonnes.add(GroupeGA::Constantes, valeurConstante, {}, "NET_PAYER");
    colonnes.addCalcul(programText(u"GAXRET"), "#3-#4");
    return colonnes.liste();
}

std::optional<FETATS> soldesDeConges()
{
    const QString titre = programText(u"GAXCON");
    const auto find = [&]() -> std::optional<FETATS> {
        for (const FETATS& etat : records(openCatalogueGA(), 1)) {
            if (etat.ET_Genre == GenreDocumentGA::Liste && etat.ET_Titre.text().trimmed() == titre)
                return etat;
        }
        return std::nullopt;
    };
    if (const std::optional<FETATS> etat = find())
        return etat;
    Colonnes colonnes(GenreDocumentGA::Liste);
    colonnes.add(Identite::groupe, Identite::nom);
    colonnes.add(Identite::groupe, Identite::prenom);
    colonnes.addTitled(groupeConges, resteAPrendre, programText(u"GAXRES"));
    colonnes.addTitled(groupeConges, acquisDeLAnnee, programText(u"GAXACQ"));
    constexpr int firstNameWidth = 29; // so that the table is as wide as the sheet
    ListeGA liste = colonnes.liste();
    liste.colonnes[1].largeur = firstNameWidth;
    if (const File<FETATS> catalogue = openCatalogueGA())
        add(catalogue, liste, titre);
    return find();
}

void installExemplesGA()
{
    const File<FETATS> catalogue = openCatalogueGA();
    const QString done = productPath("GA/EXEMPLES.TXT"); // so that none comes back once deleted
    if (!catalogue || hasRecord(SPREMIERE(catalogue, 1)) || QFile::exists(done))
        return;
    add(catalogue, listeBrutEtNet(), programText(u"GAX1"));
    add(catalogue, mergeList(), programText(u"GAX2"));
    if (!installLettresGA())
        bip_erreur();
    if (listeSelectionsGA()) {
        add("PARETAB", programText(u"GAX3"), byEstablishment());
        add("CADRES", programText(u"GAX4"), managers());
        SPREMIERE(listeSelectionsGA(), 1);
    }
    StagedFile mark(done, programText(u"GAX5").toUtf8());
    if (!mark.publish())
        bip_erreur();
}

} // namespace ravo

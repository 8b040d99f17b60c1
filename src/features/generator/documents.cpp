#include "features/generator/documents.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "features/generator/list_report.h"
#include "features/generator/template_files.h"

#include <QFile>

namespace ravo {

namespace {

constexpr int parNom = 2;
constexpr std::array extensions{".TGA", ".HED", ".FOR", ".TXT"};

std::vector<DocumentGA>& documents()
{
    using namespace GenreDocumentGA;
    static std::vector<DocumentGA> kinds{
        {Liste, "LST"},        {Lettre, "DOW"},  {Ecran, "SCR"},      {Masque, "ECR"},
        {Fenetre, "FEN"},      {Import, "IMP"},  {Formulaire, "FOR"}, {Fusion, "FUS"},
        {EtatDesMenus, "ETA"}, {Bulletin, "BUL"}};
    return kinds;
}

QString fileOf(const QString& nom, const char* extension)
{
    return "GA/" + nom + extension;
}

} // namespace

void saveDocumentGA(int genre, decltype(DocumentGA::edite) edite, int edition)
{
    const auto kind = std::ranges::find(documents(), genre, &DocumentGA::genre);
    kind->edite = std::move(edite);
    kind->edition = edition;
}

const DocumentGA* documentGA(int genre)
{
    const auto kind = std::ranges::find(documents(), genre, &DocumentGA::genre);
    return kind == documents().end() ? nullptr : &*kind;
}

int editionDuDocument(const FETATS& etat)
{
    const DocumentGA* document = documentGA(etat.ET_Genre);
    return etat.ET_Genre == GenreDocumentGA::Liste ? genreDeLaListe(etat)
           : document                              ? document->edition
                                                   : 0;
}

File<FETATS> openCatalogueGA()
{
    const File<FETATS> catalogue;
    SOUVRIRREPARER(catalogue, PrefixeProgramme() + ".FGA");
    return catalogue;
}

std::optional<FETATS> etatDuCatalogue(int numero)
{
    const File<FETATS> catalogue = openCatalogueGA();
    return catalogue && found(readRecord(catalogue, numero)) ? std::optional<FETATS>(*catalogue)
                                                             : std::nullopt;
}

std::optional<FETATS> etatNomme(const QString& nom)
{
    const File<FETATS> catalogue = openCatalogueGA();
    SVIDER(catalogue);
    catalogue->ET_Nom = nom;
    return catalogue && found(SCHERCHER(catalogue, parNom)) ? std::optional<FETATS>(*catalogue)
                                                            : std::nullopt;
}

QString GA_NouveauNom(int genre)
{
    const DocumentGA* document = documentGA(genre);
    const File<FETATS> apart = openCatalogueGA();
    if (!document || !apart)
        return {};
    // Names that no delivered document will ever have.
    const bool own = genre != GenreDocumentGA::EtatDesMenus && ParametrePresent(u"/GAACCES");
    const QString prefix = own ? u'_' + document->prefixe : document->prefixe;
    const int digits = own ? 4 : 5;
    const int last = own ? 9999 : 99999;
    // One that is gone, but that another document still prints, would come back in its place.
    const auto held = utilisateursDesDocuments();
    for (int numero = 1; numero <= last; ++numero) {
        const QString nom = prefix + zeroPadded(numero, digits);
        if (held.contains(nom))
            continue;
        SVIDER(apart);
        apart->ET_Nom = nom;
        if (!found(SCHERCHER(apart, parNom)))
            return nom;
    }
    return {};
}

QString titreDeCopie(const QString& titre)
{
    return titre.size() < int(decltype(FETATS::ET_Titre)::capacity) ? titre + u'*' : titre;
}

void prepareNouveauDocument(const File<FETATS>& catalogue, int genre)
{
    SVIDER(catalogue);
    catalogue.setRecordNumber(0);
    catalogue->ET_Genre = genre;
}

bool copyFichiersGA(const QString& source, const QString& nom)
{
    if (!isPlainFileName(source) || !isPlainFileName(nom))
        return false;
    const bool copied = std::ranges::all_of(extensions, [&](const char* extension) {
        const QString from = fileOf(source, extension);
        return !QFile::exists(productPath(from)) ||
               VARINST_CopieFichier(from, fileOf(nom, extension));
    });
    if (!copied)
        detruitFichiersGA(nom);
    return copied;
}

void detruitFichiersGA(const QString& nom)
{
    for (const char* extension : extensions) {
        if (isPlainFileName(nom) && QFile::exists(productPath(fileOf(nom, extension))))
            DeleteF(fileOf(nom, extension));
    }
}

} // namespace ravo

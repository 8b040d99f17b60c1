#include "core/datamodel/employee/administrative_documents.h"

namespace ravo {
namespace {

constexpr std::pair<GenreDocument, int> documentFiles[] = {
    {GenreDocument::FicheAssedic, 33},         {GenreDocument::AttestationMaladie, 34},
    {GenreDocument::SoldeDeToutCompte, 35},    {GenreDocument::DeclarationEmbauche, 36},
    {GenreDocument::AttestationAccident, 113},
};

} // namespace

File<TEnteteDocument> SALIV_PrepareCle(TBaseF& set, int numero, GenreDocument genre,
                                       const RecordFile& autre)
{
    File<TEnteteDocument> file(autre);
    for (const auto& [kind, fileNumber] : documentFiles) {
        if (kind == genre)
            file = set.add(fileNumber).as<TEnteteDocument>();
    }
    SVIDER(file);
    file->SA_No_Salarie = numero;
    file->Entite = genre;
    return file;
}

} // namespace ravo

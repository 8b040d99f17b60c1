#include "features/documents/document_list.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/documents/hiring_declaration.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/documents/employee_prints.h"
#include "features/documents/hiring_screen.h"
#include "features/employees/list/employee_list.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/screens/lists/list_context.h"

namespace ravo {
namespace {

constexpr int ecranDocuments = 1346;
constexpr int Transmettre = 201;
constexpr int tableDesEtats = 6205;
constexpr int messageDejaTransmise = 452;

// In the order of the choice on the screen.
constexpr int genres[] = {ImpressionSalarie::Embauche, ImpressionSalarie::Maladie,
                          ImpressionSalarie::Accident, ImpressionSalarie::Chomage,
                          ImpressionSalarie::Solde};

class ListeDocuments : public ContexteListe {
public:
    ListeDocuments();

protected:
    RowAnswer acceptLigne() override;
    void loadLigne() override;
    bool canMark() override;
    Answer FSS_L_ProcListe(FieldCall& call) override;

private:
    enum Champ { SiPeriode = 23, SiEmbauche = 24 };
    enum Filtre : Byte { ATransmettre, DansLaPeriode, Tous };

    int genre() const { return genres[genre_]; }
    bool isHiring() const { return genre_ == 0; }
    void declareFilters();
    void markForSending();
    bool readSalarie();
    // The employees of these rows, those that a filter hides left out.
    std::vector<int> salariesDesLignes(EnsembleMarques lignes);

    EnsembleMarques marques_;
    const File<F_SAL> salarie_ = files().add<F_SAL>();
    const File<F_SALIV_E> declarations_ = files().add<F_SALIV_E>();
    File<TEnteteDocument> documents_;

    Byte genre_ = 0;
    Byte filtre_ = ATransmettre;
    bool marqueesSeules_ = false;
    bool dejaTransmise_ = false; // among those that are being ticked
    Day debut_;
    Day fin_;
    Day date_;
    QString etat_;
};

ListeDocuments::ListeDocuments()
    : documents_(SALIV_PrepareCle(files(), 0, fichierDuDocument(genres[0])))
{
    debut_ = fin_ = DonneDateDeTravail();
    bindRecord(*salarie_);
    bind("genre", genre_);
    bind("filtre", filtre_);
    bind("marquees", marqueesSeules_);
    bind("debut", debut_);
    bind("fin", fin_);
    bind("date", date_);
    bind("etat", etat_);
    declareFilters();
    markForSending();
    FSS_L_InitContexteListe({.fichier = documents_, .marques = &marques_});

    onListCommand(Commande::Creer, [this] {
        QString matricule;
        if (SAL_L_ChoisitSalarie(matricule) && found(ChercheSalarie(salarie_, matricule)))
            ImprimeDocumentSalarie(genre(), *salarie_);
    });
    onListCommand(Commande::Modifier, [this] {
        if (readSalarie())
            ImprimeDocumentSalarie(genre(), *salarie_, ModeDocument::Conserve);
    });
    onListCommand(Commande::Imprimer, Needs::Marks, [this] {
        printDocumentsConserves(genre(), salariesDesLignes(marquesOuSelection(*this, &marques_)));
    });
    needMarks(Transmettre);
    FIN_STD_DeclareCommande(Transmettre, [this] {
        transmetDeclarations(salariesDesLignes(marques_));
        marques_.clear();
        return ScreenAnswer::Redisplay;
    });
}

void ListeDocuments::declareFilters()
{
    onValidate(genre_, [this](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        genre_ = Byte(call.value.integer());
        if (!isHiring() && filtre_ == ATransmettre)
            filtre_ = DansLaPeriode;
        marques_.clear();
        markForSending();
        documents_ = SALIV_PrepareCle(files(), 0, fichierDuDocument(genre()));
        changeSource(documents_, 1);
        return Answer::YesRedisplay;
    });
    for (const FieldKey& champ :
         {FieldKey(filtre_), FieldKey(marqueesSeules_), FieldKey(SiPeriode)})
        onValidate(champ, [](FieldCall&) { return Answer::YesRedisplay; });
    enabledIf(SiPeriode, [this] { return filtre_ == DansLaPeriode; });
    onField(SiEmbauche, [this](FieldCall&) {
        return !isHiring()                           ? Answer::Hidden
               : salariesDesLignes(marques_).empty() ? Answer::Disabled
                                                     : Answer::Yes;
    });
}

// The declarations that only wait to be sent.
void ListeDocuments::markForSending()
{
    if (!isHiring())
        return;
    for (const F_SALIV_E& declaration : records(openFile<F_SALIV_E>(), 1)) {
        if (declaration.EM_.DUE_Version == DeclarationEmbauche::ATransmettre &&
            DUE_EstComplete(declaration))
            marques_.add(declaration.NoEnreg);
    }
}

bool ListeDocuments::canMark()
{
    dejaTransmise_ |=
        isHiring() && declarations_->EM_.DUE_Version == DeclarationEmbauche::Transmise;
    return true;
}

Answer ListeDocuments::FSS_L_ProcListe(FieldCall& call)
{
    dejaTransmise_ = false;
    const Answer answer = ContexteListe::FSS_L_ProcListe(call);
    if (dejaTransmise_)
        MAIN_AfficheMessage(Boite::Information, messageDejaTransmise);
    return answer;
}

// He may have been deleted since.
bool ListeDocuments::readSalarie()
{
    PrepareCleSalarieCompteur(salarie_, documents_->SA_No_Salarie);
    return found(SCHERCHER(salarie_, 2));
}

RowAnswer ListeDocuments::acceptLigne()
{
    const bool wanted = filtre_ == ATransmettre
                            ? declarations_->EM_.DUE_Version == DeclarationEmbauche::ATransmettre
                            : filtre_ == Tous || (documents_->DateAttestation >= debut_ &&
                                                  documents_->DateAttestation <= fin_);
    return acceptIf(
        wanted && (!marqueesSeules_ || marques_.contains(documents_.recordNumber())) &&
        readSalarie() &&
        UFILED_FonctionAutorisee(droitDuDocument(genre()), salarie_->SA_Confidentialite));
}

void ListeDocuments::loadLigne()
{
    readSalarie(); // the filter read everybody before this row shows
    date_ = documents_->DateAttestation;
    etat_.clear();
    if (!isHiring())
        return;
    etat_ = LibelleCodeTable(tableDesEtats, declarations_->EM_.DUE_Version + 1);
    if (!DUE_EstComplete(*declarations_))
        etat_ += programText(u"DOCINC");
}

std::vector<int> ListeDocuments::salariesDesLignes(EnsembleMarques lignes)
{
    std::vector<int> numbers;
    const FileBookmark here(documents_);
    for (PositionMarque at = 0; SELECT_LitSuivant(at, documents_, &lignes);) {
        if (acceptLigne() == RowAnswer::Accept)
            numbers.push_back(documents_->SA_No_Salarie);
    }
    return numbers;
}

} // namespace

void SALIV_L_ListeDocuments()
{
    OuvreEcran(ecranDocuments, std::make_shared<ListeDocuments>(), {.workspace = true});
}

} // namespace ravo

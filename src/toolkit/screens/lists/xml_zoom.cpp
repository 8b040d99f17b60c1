#include "toolkit/screens/lists/xml_zoom.h"

#include "core/forms/lists/xml_list_document.h"
#include "core/forms/lists/xml_resources.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

namespace {

constexpr int ecranZoom = 1357;
constexpr int groupeColonnes = 100;

TGenXmlDoc documentOf(const DemandeZoom& demande)
{
    return TGenXmlDoc(xmlResource(demande.fichier), [&](const QStringList& valeurs) {
        return !demande.externe || demande.externe->Filtre(valeurs);
    });
}

class TXmlZoom : public ContexteEcran {
public:
    TXmlZoom(const DemandeZoom& demande, const TGenXmlDoc& document, const QString& cle)
        : demande_(demande), document_(document), cellules_(document.Colonnes().size()),
          ligne_(document.LigneCle(cle))
    {
        for (int rank = 0; QString & cellule : cellules_)
            bind(groupeColonnes, rank++, cellule);
        onRequest(1, [this](ScreenCall& call) {
            const bool nothingToChoose = call.request == Commande::Choisir && isEmpty();
            return nothingToChoose ? ScreenAnswer::Stay : ScreenAnswer::Close;
        });
    }

    int ligne() const { return ligne_; }

    void init() override
    {
        if (demande_.externe)
            demande_.externe->Demarre(*this);
        if (!demande_.titre.isEmpty())
            ecran().setTitle(demande_.titre);
        SAISVARS_DeclareListe({.nbLignes = int(document_.Lignes().size()),
                               .procLigne = [this](RowRequest request) { return row(request); }});
        FixeOptionListeChamp(1, Commande::Choisir);
        if (TList2* list = TList2::find())
            addColumns(*list);
    }

private:
    static bool isEmpty() { return !TList2::find() || TList2::find()->rowCount() == 0; }

    void addColumns(TList2& list) const
    {
        for (int rank = 0; const ColonneXml& colonne : document_.Colonnes()) {
            DescripteurChamp champ;
            champ.LG = colonne.Length;
            champ.CodeFile = groupeColonnes;
            champ.CodeChamp = rank++;
            if (colonne.Visible)
                list.AjouteColonne(champ, colonne.Caption);
        }
    }

    RowAnswer row(RowRequest request)
    {
        if (request == RowRequest::Current) {
            LigneCouranteMemoire = ligne_;
        } else if (request == RowRequest::Load) {
            std::ranges::copy(document_.Lignes()[LigneCouranteMemoire - 1], cellules_.begin());
        } else if (request == RowRequest::Selected) {
            ligne_ = LigneCouranteMemoire;
            SUNT_ActiveBouton(!isEmpty(), Commande::Choisir);
        }
        if (demande_.externe)
            demande_.externe->Requete(request, {cellules_.begin(), cellules_.end()});
        return RowAnswer::Accept;
    }

    const DemandeZoom& demande_;
    const TGenXmlDoc& document_;
    std::vector<QString> cellules_;
    int ligne_;
};

} // namespace

int TExterne::NumeroEcran() const
{
    return ecranZoom;
}

std::optional<QStringList> ChoisitDansListeXML(const DemandeZoom& demande, const QString& cle)
{
    const TGenXmlDoc document = documentOf(demande);
    if (document.Erreur()) {
        interaction().showError("Liste indisponible",
                                QString("La liste %1 ne peut pas être lue : %2.")
                                    .arg(demande.fichier, document.raison()));
        return std::nullopt;
    }
    const auto zoom = std::make_shared<TXmlZoom>(demande, document, cle);
    const int numero = demande.externe ? demande.externe->NumeroEcran() : ecranZoom;
    if (OuvreEcran(numero, zoom, {.alwaysModal = true}) != Commande::Choisir)
        return std::nullopt;
    return document.ValeursSelectionnees(zoom->ligne());
}

Answer ZoomListeXML(FieldCall& call, const DemandeZoom& demande)
{
    if (!call.zoom())
        return Answer::Yes;
    if (const auto valeurs = ChoisitDansListeXML(demande, call.value.text()))
        call.value.setText(valeurs->join(QString()));
    return Answer::YesRedisplay;
}

Answer ZoomCodeLibelleXML(FieldCall& call, const DemandeZoom& demande, QString& complement)
{
    if (!call.zoom())
        return Answer::Yes;
    if (const auto valeurs = ChoisitDansListeXML(demande, call.value.text())) {
        call.value.setText(valeurs->value(0));
        complement = valeurs->value(2, valeurs->value(1));
    }
    return Answer::YesRedisplay;
}

std::optional<QStringList> ChercheValeurListeXML(const DemandeZoom& demande, const QString& valeur,
                                                 int colonne)
{
    const TGenXmlDoc document = documentOf(demande);
    const QStringList valeurs = document.ValeursSelectionnees(document.LigneCle(valeur));
    if (colonne < 0 || colonne >= valeurs.size() || valeurs[colonne] != valeur)
        return std::nullopt;
    return valeurs;
}

} // namespace ravo

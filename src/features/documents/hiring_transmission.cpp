#include "features/documents/hiring_transmission.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/named_values.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"
#include "features/documents/document_screen.h"

#include <QBuffer>
#include <QDomDocument>
#include <QFile>
#include <QTime>

namespace ravo {
namespace {

constexpr int libelleDeclaration = 290;
constexpr int tableDesRapports = 72;
constexpr int rapportIncomplet = 16;
constexpr int tableCivilites = 22;
constexpr int tableNationalites = 6222;
constexpr int tableDeclarants = 6221;
const char* const ownHealthService = "999";

QString clock(int minutes)
{
    return QString("%1%2")
        .arg(minutes / 60, 2, 10, QChar('0'))
        .arg(minutes % 60, 2, 10, QChar('0'));
}

QString inTable(int type, const QString& code)
{
    return libelleCode(NatureCode::CodeTable, code, type);
}

// 0261910040 as people read it.
QString inPairs(QString telephone)
{
    constexpr int complete = 10;
    for (qsizetype at = telephone.size() == complete ? complete - 2 : 0; at > 0; at -= 2)
        telephone.insert(at, ' ');
    return telephone;
}

QString listed(QStringList parts)
{
    parts.removeAll(QString());
    parts.removeDuplicates();
    return parts.join(", ");
}

// Typed on the declaration as a code, else in the company's parameters as a code or in words.
QString legalForm(const QString& code)
{
    const QString company = parametresSociete().PS_FormeJuridique;
    const QString known = inTable(TypeTable::FormeJuridique, code.isEmpty() ? company : code);
    return known.isEmpty() ? company : known;
}

// Those that are typed as codes, else the one that the establishment pays.
QString recipients(const F_SALIV_E::T_EM_& zones, const QString& etablissement)
{
    const QString typed = listed({inTable(TypeTable::CodeUrssaf, zones.DUE_URSSAFDest),
                                  inTable(TypeTable::CodeUrssaf, zones.DUE_URSSAFRec)});
    if (!typed.isEmpty())
        return typed;
    for (const F_KES& fund : records(openFile<F_KES>(), 1)) {
        if (fund.KE_NatureOrganisme != NatureCaisse::Urssaf)
            continue;
        const F_KES its = caisseDeLEtablissement(etablissement, fund.KE_Code).value_or(fund);
        return (its.KE_Intitule1.text() + ' ' + its.KE_Adr.Commune.text()).simplified();
    }
    return {};
}

// As the establishment has it, unless the declaration says something else.
QString healthService(const DeclarationEmbauche& declaration, const F_ETA& site)
{
    const auto& zones = declaration.image.EM_;
    if (!zones.DUE_MedecineTravExterne)
        return programText(declaration.dossier.aUnServiceDeSantePartage(false) ? u"DUESSE"
                                                                               : u"DUESSI");
    const auto& service = site.ET_MedecineTrav_;
    const QString named =
        declaration.nommeLeServiceDe(site)
            ? listed({service.nom, service.adresse,
                      (service.CodePostal.text() + ' ' + service.commune.text()).trimmed()})
            : listed({zones.DUE_NomMedecineTrav, zones.DUE_AdrMedecineTrav});
    return named.isEmpty() ? programText(u"DUESSE") : named;
}

// The template that ships with the program, unless the product folder has one.
QDomDocument templateDocument()
{
    const QString name = "DUEEDIDocument.xml";
    QFile own(productPath("RSC/XML/" + name));
    QFile shipped(dataFolder() + "xml/" + name);
    QFile& file = own.exists() ? own : shipped;
    QDomDocument document;
    if (!file.open(QIODevice::ReadOnly) || !document.setContent(&file))
        throw Error(file.fileName() + " ne peut être lu.");
    return document;
}

void fill(QDomDocument& document, const QString& parent, const QString& name, const QString& text)
{
    const QDomElement holder = document.elementsByTagName(parent).at(0).toElement();
    QDomElement element = name.isEmpty() ? holder : holder.firstChildElement(name);
    if (element.isNull())
        throw Error("DUEEDIDocument.xml : " + parent + '/' + name + " manque.");
    while (element.hasChildNodes())
        element.removeChild(element.firstChild());
    element.appendChild(document.createTextNode(text));
}

} // namespace

ValeursDeclaration::ValeursDeclaration(DeclarationEmbauche& declaration)
{
    const auto& zones = declaration.image.EM_;
    if (const std::optional<F_CONTACT> person = readContact(zones.DUE_Contact)) {
        contact = nomDuContact(*person) + ' ' + person->CNT_Prenom.text();
        telephone = person->CNT_Adr.Telephone1;
        contactEtTelephone = listed({contact, telephone});
    }
    entiers = declaration.textesEntiers();
    civilite = LibelleCodeTable(tableCivilites, zones.DUE_civilite + 1);
    nationalite = zones.DUE_CatNationalite ? zones.DUE_NomNationalite.text()
                                           : LibelleCodeTable(tableNationalites, 1);
    paysNaissance = inTable(TypeTable::Pays, zones.DUE_PaysNaissance);
    lieuDeNaissance = listed({zones.DUE_CommuneOuPaysNais, paysNaissance});
    qualification = inTable(TypeTable::CodeCerfa, zones.DUE_NatureEmploiQualif);
    if (qualification.isEmpty())
        qualification = declaration.dossier.fiche().FP_Affectation_.EmploiOccupe;
    formation = inTable(TypeTable::NiveauFormation, zones.DUE_NiveauFormation);
    telephoneEmployeur = inPairs(zones.DUE_TelephoneEtab);
    formeJuridique = legalForm(zones.DUE_FormeJuridique);
    urssaf = recipients(zones, declaration.dossier.etablissement().ET_Code);
    sante = healthService(declaration, declaration.dossier.etablissement());
    if (zones.DUE_DureePeriodeDEssai != 0)
        periodeDEssai =
            accordeEnNombre(programText(u"DUEJRS").arg(zones.DUE_DureePeriodeDEssai.get()));
    medecine = zones.DUE_MedecineTravExterne ? zones.DUE_CodeMedecineTrav.text() : ownHealthService;
    const bool byAgent = zones.DUE_TypeDeclarant == 1;
    typeDeclarant = byAgent ? "P" : "M";
    declarant = LibelleCodeTable(tableDeclarants, zones.DUE_TypeDeclarant + 1);
    if (byAgent) {
        mandataire = zones.DUE_NomDeclarant;
        declarant += ", " + mandataire;
    }
    contrat = LibelleCodeTable(6202, zones.DUE_ContratCDD + 1);
    const int durations[] = {zones.DUE_DureeTravailHebdo, zones.DUE_DureeTravailMensuelle,
                             zones.DUE_DureeTravailAnnuelle};
    const int choice = std::min<int>(zones.DUE_ChoixDureeDuTravail, 2);
    heures = durations[choice];
    // The declaration has whole hours where his contract says 151,67.
    const double agreed = choice == 1 ? declaration.heuresDuContrat() : heures;
    const bool isCut = int(agreed) == heures && agreed != heures;
    duree = QString("%1 h %2").arg(isCut ? formatAmount(agreed) : QString::number(heures),
                                   LibelleCodeTable(6203, choice + 1));
    heure = clock(zones.DUE_HeurePrevisibleEmbauche);
    salaire = declaration.salaireMensuel();
    etablieLe = DonneDateDeTravail();
    const QTime now = QTime::currentTime();
    etablieA = clock(now.hour() * 60 + now.minute());
}

void declareValeurs(ValeursDeclaration& valeurs,
                    const std::function<void(const QString&, ValueRef)>& declare)
{
    declare("contactNom", valeurs.contact);
    declare("contactEtTelephone", valeurs.contactEtTelephone);
    declare("nomDeNaissance", valeurs.entiers.nomDeNaissance);
    declare("nomDEpouse", valeurs.entiers.nomDEpouse);
    declare("adresse", valeurs.entiers.adresse);
    declare("etablissement", valeurs.entiers.etablissement);
    declare("adresseDuSite", valeurs.entiers.adresseDuSite);
    declare("civilite", valeurs.civilite);
    declare("nationalite", valeurs.nationalite);
    declare("paysNaissance", valeurs.paysNaissance);
    declare("qualification", valeurs.qualification);
    declare("formation", valeurs.formation);
    declare("contrat", valeurs.contrat);
    declare("duree", valeurs.duree);
    declare("heures", valeurs.heures);
    declare("heure", valeurs.heure);
    declare("salaire", valeurs.salaire);
    declare("formeJuridique", valeurs.formeJuridique);
    declare("telephoneEmployeur", valeurs.telephoneEmployeur);
    declare("urssaf", valeurs.urssaf);
    declare("santeAuTravail", valeurs.sante);
    declare("lieuDeNaissance", valeurs.lieuDeNaissance);
    declare("periodeDEssai", valeurs.periodeDEssai);
    declare("medecine", valeurs.medecine);
    declare("declarant", valeurs.declarant);
    declare("typeDeclarant", valeurs.typeDeclarant);
    declare("mandataire", valeurs.mandataire);
    declare("etablieLe", valeurs.etablieLe);
    declare("etablieA", valeurs.etablieA);
}

QString texteDPAE(DeclarationEmbauche& declaration)
{
    ValeursDeclaration valeurs(declaration);
    NamedValues names;
    names.bindRecord(declaration.image);
    declareValeurs(valeurs, [&](const QString& name, ValueRef value) { names.bind(name, value); });
    QBuffer text;
    text.open(QIODevice::WriteOnly);
    const ResultatEdition result = IMPRESS_LanceEdition(
        "DPAE", std::cref(names),
        {.output = {.code = destination_code::Export, .nameGiven = true}, .exportDevice = &text});
    return result == ResultatEdition::Faite ? QString::fromLatin1(text.data()) : QString();
}

QString documentDPAE(const F_SALIV_E& declaration, const QString& texte)
{
    QDomDocument document = templateDocument();
    const QString date = toQDate(declaration.EM_DateAttestation).toString(Qt::ISODate);
    fill(document, "T_IDENTIF_REDEVABLE", "SIRET", declaration.EM_.DUE_SiretEtab);
    fill(document, "T_IDENTIF_REDEVABLE", "NOM_SOCIETE", declaration.EM_.DUE_NomEtab);
    fill(document, "T_IDENTIF_DECLARATION", "DEBUT_PERIODE", date);
    fill(document, "T_IDENTIF_DECLARATION", "FIN_PERIODE", date);
    fill(document, "DUE", {}, texte);
    return document.toString(1);
}

ReponseEnLigne EnvoieDPAE(DeclarationEmbauche& declaration)
{
    auto& zones = declaration.image.EM_;
    TKelmLiaisonDeclarative liaison(GenreDeclaration::Embauche);
    const QString date = toQDate(declaration.date()).toString(Qt::ISODate);
    liaison.declaration = {LibelleCodeC(libelleDeclaration), date, date, zones.DUE_SiretEtab,
                           zones.DUE_NomEtab};
    liaison.document = "DPAE.xml";
    ReponseEnLigne reponse;
    try {
        const QString texte = texteDPAE(declaration);
        const QString document = documentDPAE(declaration.image, texte);
        if (ParametrePresent(u"/DECLARE", Qt::CaseInsensitive) &&
            !(replaceFile("TRANSFERT/DPAE.txt", toCp1252(texte)) &&
              replaceFile("TRANSFERT/DPAE.xml", document.toUtf8())))
            throw Error(fileErrorText());
        reponse = liaison.Transmet(document);
    } catch (const Error& error) {
        reponse.motif = error.reason();
    }
    // What the portal accepted before stays declared when it refuses to have it twice.
    if (reponse)
        zones.DUE_Version = DeclarationEmbauche::Transmise;
    else if (zones.DUE_Version != DeclarationEmbauche::Transmise)
        zones.DUE_Version = DeclarationEmbauche::ATransmettre;
    if (!declaration.save())
        reponse.motif = numberedMessage(0, 30).text();
    return reponse;
}

void printZonesManquantes(const std::vector<DeclarationIncomplete>& declarations)
{
    DeclarationIncomplete shown;
    QString zone;
    NamedValues names;
    names.bind("salarie", shown.salarie);
    names.bind("zone", zone);
    std::vector<QString> zones;
    const auto readZone = [&, read = lectureDuTableau(zones, [&](const QString& each) {
                                  zone = each;
                              })](DemandeFiche demande) {
        if (demande == DemandeFiche::Premiere)
            zones.assign(shown.zones.begin(), shown.zones.end());
        return read(demande);
    };
    IMPRESS_LanceEdition(
        LibelleCodeI(tableDesRapports, rapportIncomplet), std::cref(names),
        {.levels = {{0, {lectureDuTableau(declarations, [&](const auto& each) { shown = each; })}},
                    {1, {readZone}}}});
}

} // namespace ravo

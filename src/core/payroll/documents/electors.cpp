#include "core/payroll/documents/electors.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/stays.h"
#include "core/platform/code_pages.h"
#include "core/platform/staged_file.h"
#include "core/runtime/dates.h"
#include "core/runtime/record_templates.h"
#include "core/runtime/text_forms.h"

#include <QDate>

namespace ravo {
namespace {

constexpr int recordSize = 564;

// 14 characters; a site without any identifier has zeros.
QString identifier(const F_ETA& site)
{
    constexpr int width = 14;
    const QString known = identifiantPrudhommes(site);
    return known.isEmpty() ? QString(width, '0') : fixedWidth(known, width);
}

QString employerType(int type)
{
    return type == 1 ? "01" : type == 2 ? "03" : "";
}

// Where the parts of an address go; the street is written in two unequal halves.
template <typename Address>
void placeAddress(QString& record, int offset, const Address& address, const QString& inseeCode)
{
    placeText(record, offset, 32, address.Rue2);
    placeText(record, offset + 33, 32, address.Rue1);
    placeText(record, offset + 65, 5, inseeCode);
    placeText(record, offset + 71, 26, address.Commune);
    placeText(record, offset + 97, 5, address.CodePostal);
    placeText(record, offset + 103, 26, address.BureauDistributeur);
}

QString headerRecord()
{
    QString record = recordTemplate(u"TP000A", recordSize);
    const File<F_ETA> site = openFile<F_ETA>();
    if (ChercheEtablissement(site, parametresSociete().ET_Etablissement))
        placeText(record, 23, 14, identifiantPrudhommes(*site));
    return record;
}

QString siteRecord(const F_ETA& site)
{
    QString record = recordTemplate(u"TP020A", recordSize);
    placeText(record, 0, 14, identifier(site));
    placeText(record, 14, 2, site.ET_SuffixeIdentifiant);
    placeText(record, 22, 14, identifier(site));
    placeText(record, 36, 4, site.ET_APE);
    placeText(record, 96, 50, site.ET_Intitule);
    placeAddress(record, 146, site.ET_Adr, site.ET_CodeInseeCommune);
    placeText(record, 361, 2, employerType(site.ET_TypeEmployeur));
    return record;
}

QString electorRecord(const F_ETA& site, const F_RENSSAL& fiche)
{
    const auto& identity = fiche.FP_Identite_;
    const bool hasBoth = estUnNomDUsage(identity);
    const DayNumber birth = fiche.FP_Naissance_.Date;
    QString record = recordTemplate(u"TP200A", recordSize);
    placeText(record, 0, 14, identifier(site));
    placeText(record, 14, 2, site.ET_SuffixeIdentifiant);
    placeText(record, 32, 13, numeroSecuComplet(fiche));
    placeText(record, 45, 2, fiche.FP_Secu_.Cle);
    placeText(record, 47, 6, birth == 0 ? QString() : toQDate(birth).toString("ddMMyy"));
    placeText(record, 53, 2, departementDeNaissance(fiche));
    placeText(record, 58, 26, fiche.FP_Naissance_.Commune);
    placeText(record, 87, 30, hasBoth ? identity.NomJeuneFille.text() : identity.Nom.text());
    placeText(record, 117, 20, identity.Prenom);
    placeText(record, 137, 30, hasBoth ? identity.Nom.text() : QString());
    placeAddress(record, 167, fiche.FP_Adr_, fiche.FP_CodeInseeCommune);
    placeText(record, 528, 1, QString::number(fiche.FP_Election_.College + 1));
    placeText(record, 529, 1, QString::number(fiche.FP_Election_.Section + 1));
    return record;
}

} // namespace

bool isElecteur(const F_RENSSAL& fiche, DayNumber date)
{
    constexpr int noCollege = 2;
    return fiche.FP_Election_.College != noCollege && fiche.FP_Salaire_.EtaPaie != 0 &&
           estPresent(sejourDu(fiche, date).FP_Societe_, date);
}

QString identifiantPrudhommes(const F_ETA& etablissement)
{
    return etablissement.ET_No_MSA.isBlank()
               ? (etablissement.ET_SIREN.text() + etablissement.ET_NIC.text()).trimmed()
               : etablissement.ET_No_MSA.text().trimmed();
}

int DeclarationPrudhommes::electeurs() const
{
    int total = 0;
    for (const Etablissement& site : sites_)
        total += int(site.electeurs.size());
    return total;
}

void DeclarationPrudhommes::add(const DossierSalarie& dossier)
{
    const F_ETA& site = dossier.etablissement();
    if (sites_.empty() || sites_.back().fiche.ET_Code != site.ET_Code) {
        closeEstablishment();
        sites_.push_back({site});
        add(siteRecord(site));
    }
    const F_RENSSAL& fiche = dossier.fiche();
    add(electorRecord(site, fiche));
    sites_.back().electeurs.push_back(
        {fiche.SA_Matricule, fiche.FP_Identite_.Nom.text() + ' ' + fiche.FP_Identite_.Prenom,
         numeroSecuEtCle(fiche), fiche.FP_Naissance_.Date, fiche.FP_Election_.College,
         fiche.FP_Election_.Section});
}

void DeclarationPrudhommes::closeEstablishment()
{
    if (sites_.empty())
        return;
    const auto& [site, electors] = sites_.back();
    QString record = recordTemplate(u"TP300A", recordSize);
    placeText(record, 0, 14, identifier(site));
    placeText(record, 14, 2, site.ET_SuffixeIdentifiant);
    placeText(record, 334, 6, zeroPadded(int(electors.size()), 6));
    add(record);
}

void DeclarationPrudhommes::add(QString record)
{
    records_ += toCp1252(foldText(record)) + "\r\n";
}

bool DeclarationPrudhommes::write(const QString& chemin)
{
    const QByteArray body = std::exchange(records_, {});
    add(headerRecord());
    records_ += body;
    closeEstablishment();
    add(recordTemplate(u"TP990A", recordSize));
    StagedFile file(chemin, records_);
    return file.publish();
}

} // namespace ravo

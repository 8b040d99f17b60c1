#include "core/datamodel/tables/funds.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"

namespace ravo {

void initialiseCaisse(F_KES& caisse)
{
    auto& ducs = caisse.KE_DUCS_;
    ducs.Code.Longueur = 5;
    ducs.Code.Forme = "AAAAA";
    ducs.Code._Numerique = ducs.Code._Alphanum = ducs.Code._Alphabetique = ' ';
    ducs.P_.Taux.NbDecimales = 4;
    ducs.P_.Forfait.NbDecimales = 2;
    ducs.P_.Taux.Arrondi = ducs.P_.Forfait.Arrondi = 2;
    enum : Byte { FinDuMois = 1, DebutDuMoisSuivant = 2 };
    ducs.P_.Exigible = ducs.P_.LimitDepot = ducs.P_.Paiement = {DebutDuMoisSuivant, 14};
    ducs.P_.Versement = {FinDuMois, 0};
    caisse.KE_DucsV2.Version = 2;
}

std::optional<F_KES> readCaisse(int code, const TDescripteurBase* bases)
{
    const auto caisses = openFile<F_KES>(bases);
    PoseCleNumero(*caisses, code);
    return found(SCHERCHER(caisses, 1)) ? std::optional(*caisses) : std::nullopt;
}

TMasqueCode masqueDesCodesDucs(const F_KES& caisse)
{
    const auto& code = caisse.KE_DUCS_.Code;
    TMasqueCode masque;
    masque.Longueur = code.Longueur;
    masque.Forme = code.Forme.text();
    masque._Numerique = code._Numerique;
    masque._Alphanum = code._Alphanum;
    masque._Alphabetique = code._Alphabetique;
    masque.Justification = code.Justification;
    return masque;
}

void setCaissePrincipale(F_ETA& etablissement, const F_KES& caisse)
{
    const bool isAnother =
        etablissement.KE_Caisse != 0 && etablissement.KE_Caisse != caisse.KE_Code;
    etablissement.KE_Caisse = caisse.KE_Code;
    etablissement.ET_Caisse = caisse.KE_Intitule1;
    etablissement.ET_AdrCaisse = caisse.KE_Adr;
    if (isAnother || !caisse.KE_No_Affiliation.isBlank()) // else he may have typed his own
        etablissement.No_Cotisant = caisse.KE_No_Affiliation;
}

QString seuleRetraiteComplementaire()
{
    constexpr int complementaire = 0; // TA_TypeOrganismeDestinataire
    QStringList codes;
    for (const F_TAB& each : records(openFile<F_TAB>(), 1)) {
        if (each.TA_TypeTable == TypeTable::OrganismeDestinataire &&
            each.TA_TypeOrganismeDestinataire == complementaire)
            codes << each.TA_Code.text().trimmed();
    }
    return codes.size() == 1 ? codes.front() : QString();
}

QString nomDeLaCaisse(int code, const TDescripteurBase* bases)
{
    return readCaisse(code, bases).value_or(F_KES()).KE_Intitule1;
}

} // namespace ravo

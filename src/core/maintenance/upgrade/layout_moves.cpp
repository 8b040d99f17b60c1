#include "core/maintenance/upgrade/layout_moves.h"

#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/upgrade/steps.h"

namespace ravo::upgrade {
namespace {

constexpr int lastWithRawMemos = 28;
constexpr int lastWithHoursPaid = 24;

// A record as the older base holds it.
struct Ancien {
    const TableDescription& table;
    RecordBytes bytes;
    int version; // 22 for "2.2"
    RecordNumber rang;

    // From the field to the end of the record; empty when there is no such field.
    std::string_view depuis(std::string_view champ) const
    {
        const FieldDescription* field = table.field(champ);
        if (!field)
            return {};
        const RecordBytes reste = bytes.subspan(field->offset);
        return {reinterpret_cast<const char*>(reste.data()), reste.size()};
    }
    int octet(std::string_view champ) const
    {
        const std::string_view valeur = depuis(champ);
        return valeur.empty() ? 0 : std::uint8_t(valeur[0]);
    }
    bool hasChampBrut(std::string_view champ) const
    {
        const FieldDescription* field = table.field(champ);
        return field && !isShortString(field->type);
    }
};

std::string_view texteA(std::string_view zone, std::size_t offset)
{
    return offset < zone.size() ? zone.substr(offset + 1, std::uint8_t(zone[offset]))
                                : std::string_view();
}

template <typename T>
T valeurA(std::string_view zone, std::size_t offset)
{
    T valeur{};
    if (offset + sizeof valeur <= zone.size())
        std::memcpy(&valeur, zone.data() + offset, sizeof valeur);
    return valeur;
}

// The block of a bank account was 27 bytes, followed by the account's label and what comes after.
template <typename R, typename Suite>
void repriseBanque(const Ancien& ancien, std::string_view champ, std::string_view libelle,
                   R& record, TRib& rib, Suite& suite)
{
    constexpr std::size_t guichet = 6, compte = 12, cle = 24, fin = 27;
    const std::string_view bloc = ancien.depuis(champ);
    if (ancien.version > lastWithRawMemos || bloc.size() < fin)
        return;
    rib = {};
    rib.Code_Banque.assignBytes(texteA(bloc, 0));
    rib.Code_Guichet.assignBytes(texteA(bloc, guichet));
    rib.NoCompte.assignBytes(texteA(bloc, compte));
    rib.Cle.assignBytes(texteA(bloc, cle));
    if (ancien.table.field(libelle))
        return;
    const std::size_t place =
        reinterpret_cast<Byte*>(&record) + sizeof record - reinterpret_cast<Byte*>(&suite);
    std::memcpy(&suite, bloc.data() + fin, std::min(bloc.size() - fin, place));
}

template <std::size_t N>
void repriseMemo(const Ancien& ancien, std::string_view champ, ShortString<N>& memo)
{
    if (ancien.version <= lastWithRawMemos && ancien.hasChampBrut(champ))
        memo.assignBytes(VER_KQ_TexteMemo(ancien.depuis(champ)));
}

void reprisePeriodes(const Ancien& ancien, F_RENSSAL& fiche)
{
    constexpr std::size_t taille = 15;
    const std::string_view zone = ancien.depuis("FP_HeureRemunere");
    if (ancien.version > lastWithHoursPaid || zone.empty())
        return;
    for (std::size_t i = 0; i < fiche.FP_ZIRCANTEC_.Per_.size(); ++i) {
        const std::string_view entree = zone.substr(std::min(i * taille, zone.size()), taille);
        auto& periode = fiche.FP_ZIRCANTEC_.Per_[i];
        periode.Debut = valeurA<std::int16_t>(entree, 0);
        periode.Fin = valeurA<std::int16_t>(entree, 2);
        periode.Duree = valeurA<std::int16_t>(entree, 4);
        if (const std::string_view condition = texteA(entree, 6); !condition.empty())
            periode.CTravail = codeDeTableComplet(TypeTable::ConditionTravailIrcantec,
                                                  QString::fromLatin1(condition));
        periode.CFonction.assignBytes(texteA(entree, 8));
        periode.PlafondSecu = valeurA<Byte>(entree, 12);
        periode.Exercice = valeurA<std::int16_t>(entree, 13);
    }
}

// A code that this version made the key. Records without any would share an empty one.
template <typename Nouveau, typename Ancienne>
void repriseCle(const Ancien& ancien, int version, Nouveau& code, const Ancienne& ancienCode)
{
    if (!code.isEmpty() || depart().version >= version)
        return;
    if (ancienCode.isEmpty())
        code = '?' + QString::number(ancien.rang);
    else
        code = ancienCode;
}

template <DictionaryRecord R>
std::pair<int, std::function<void(const Ancien&, RecordBytes)>> pour(void (*reprise)(const Ancien&,
                                                                                     R&))
{
    return {R::table().structure, [reprise](const Ancien& ancien, RecordBytes nouveau) {
                reprise(ancien, *reinterpret_cast<R*>(nouveau.data()));
            }};
}

const std::map<int, std::function<void(const Ancien&, RecordBytes)>>& reprises()
{
    static const std::map<int, std::function<void(const Ancien&, RecordBytes)>> toutes{
        pour<F_KES>([](const Ancien& ancien, F_KES& caisse) {
            repriseBanque(ancien, "KE_RIB_Code_Banque", "KE_LibelleCompte", caisse, caisse.KE_.RIB_,
                          caisse.KE_.LibelleCompte);
        }),
        pour<F_RIB>([](const Ancien& ancien, F_RIB& banque) {
            repriseBanque(ancien, "RI_Code_Banque", "RI_LibelleCompte", banque, banque.RI_,
                          banque.RI_LibelleCompte);
        }),
        pour<F_SAL>([](const Ancien& ancien, F_SAL& salarie) {
            repriseMemo(ancien, "SA_Memo", salarie.SA_Memo);
        }),
        pour<F_PSC>([](const Ancien& ancien, F_PSC& societe) {
            repriseMemo(ancien, "PS_EnvoiBull_Message", societe.PS_EnvoiBull_Message);
        }),
        pour<F_TABGCC>([](const Ancien& ancien, F_TABGCC& competence) {
            repriseMemo(ancien, "TCC_Commentaire", competence.TCC_Commentaire);
        }),
        pour<F_ENTREVAL>([](const Ancien& ancien, F_ENTREVAL& entretien) {
            repriseMemo(ancien, "ECC_CommentaireManager", entretien.ECC_CommentaireManager);
            repriseMemo(ancien, "ECC_CommentaireCollaborateur",
                        entretien.ECC_CommentaireCollaborateur);
        }),
        pour<F_DESCOMP>([](const Ancien& ancien, F_DESCOMP& competence) {
            repriseMemo(ancien, "CCC_Commentaire", competence.CCC_Commentaire);
        }),
        pour<F_POSTE>([](const Ancien& ancien, F_POSTE& poste) {
            repriseMemo(ancien, "PCC_Commentaire", poste.PCC_Commentaire);
        }),
        pour<F_HST_POSTE>([](const Ancien& ancien, F_HST_POSTE& historique) {
            repriseMemo(ancien, "APO_Commentaire", historique.APO_Commentaire);
        }),
        pour<F_COMPETENCESDEMANDEES>([](const Ancien& ancien, F_COMPETENCESDEMANDEES& demande) {
            repriseMemo(ancien, "CD_Commentaire", demande.CD_Commentaire);
        }),
        pour<F_RENSSAL>([](const Ancien& ancien, F_RENSSAL& fiche) {
            reprisePeriodes(ancien, fiche);
            if (fiche.FP_Secu_NoOrganisme.isEmpty())
                fiche.FP_Secu_NoOrganisme.assignBytes(
                    texteA(ancien.depuis("FP_Secu_AncNoOrganisme"), 0));
        }),
        pour<F_HST_DADSU>([](const Ancien& ancien, F_HST_DADSU& historique) {
            if (historique.ADU_MotifChangementSituation.isEmpty())
                historique.ADU_MotifChangementSituation =
                    codeMotifSituation(ancien.octet("ZR_ADU_MotifChangSit"));
        }),
        pour<F_FORMATION>([](const Ancien& ancien, F_FORMATION& session) {
            if (ancien.hasChampBrut("FO_TypeDeFinancement"))
                session.FO_TypeDeFinancement =
                    QString::number(ancien.octet("FO_TypeDeFinancement"));
        }),
        pour<F_CPA>([](const Ancien& ancien, F_CPA& compte) {
            repriseCle(ancien, 178, compte.CA_Compte, compte.ZR_CA_Zonereservee);
        }),
        pour<F_GHRTAB>([](const Ancien& ancien, F_GHRTAB& code) {
            repriseCle(ancien, 208, code.GT_Code, code.ZR_GT_AncCode);
        }),
    };
    return toutes;
}

} // namespace

std::string VER_KQ_TexteMemo(std::string_view zone)
{
    constexpr std::size_t longueurMaximale = 254;
    std::size_t fin = 0;
    while (fin < zone.size() && zone[fin] != 0)
        fin = std::min(zone.find('\0', fin), zone.size()) + 2;
    return std::string(zone.substr(0, std::min(fin, longueurMaximale)));
}

QString codeMotifSituation(int motif)
{
    static const char* const codes[] = {"",    "004", "006", "014", "042", "046", "052",
                                        "064", "070", "072", "076", "078", "080", "112",
                                        "114", "206", "214", "220", "302"};
    return motif < int(std::size(codes)) ? codes[motif] : QString();
}

UpgradeStep VER_KQ_ConvertitFichier(Database& from, Database& to, int structure, const QString&,
                                    const QString& current)
{
    const auto reprise = reprises().find(structure);
    if (reprise == reprises().end())
        return UpgradeStep::NotHandled;
    const int version = QString(current).remove('.').toInt();
    const auto complete = [&](const TableDescription& table, RecordBytes ancien,
                              RecordBytes nouveau) {
        RecordPosition rang;
        std::memcpy(&rang, ancien.data(), sizeof rang);
        reprise->second({table, ancien, version, rang}, nouveau);
    };
    return GSOC_CopieStructure(from, to, structure, complete) ? UpgradeStep::Done
                                                              : UpgradeStep::Failed;
}

} // namespace ravo::upgrade

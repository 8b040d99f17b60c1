#include "core/runtime/program.h"

#include "core/platform/desktop.h"
#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/trace.h"

#include <QDir>

#include <sys/resource.h>

#include <algorithm>
#include <cstdlib>

namespace ravo {
namespace {

constexpr int maxPrefixLength = 80;
const char* const productKey = R"(Software\Kelm\Brevane)";
const char* const serverPathValue = "ServerPath";

const DocumentType documentTypes[] = {
    {".RVB", "CV30RVO", "Société Ravo", "x-office-address-book", true},
    {".SPO", "CV30SPO", "Édition Ravo", "x-office-document"},
    {".SPP", "CV30SPP", "Plan de paie Ravo", "x-office-spreadsheet"},
};

QString userCode = "   ";

bool holdsMarker(const QString& folder)
{
    return !folder.isEmpty() && QFile::exists(resolvePath("RVO.SYS", folder));
}

QString findProductFolder()
{
    const QString serverPath = resolvePath(OREGISTR_LitValeur(productKey, serverPathValue));
    // Not always programFolder(), which is that of the module when this code runs in one.
    const QFileInfo mainProgram(QFileInfo("/proc/self/exe").canonicalFilePath());
    const std::pair<const char*, QString> candidates[] = {
        {" Cur Dir = ", RepertoireCourant()},
        {" Module file = ", programFolder()},
        {" Value Registry = ", serverPath.left(serverPath.lastIndexOf('/') + 1)},
        {" Module a NIL  = ", withFinalSlash(mainProgram.path())},
    };
    for (const auto& [label, folder] : candidates) {
        DEBUGW_EcritTrace(label + folder);
        if (holdsMarker(folder))
            return folder;
    }
    return {};
}

// Every account of the machine can read the arguments of a running program.
void hidePasswords(int argc, char** argv)
{
    for (int i = 1; i < argc; ++i) {
        for (const char* key : {"/P=", "/PS="}) {
            if (qstrnicmp(argv[i], key, qstrlen(key)) == 0)
                std::fill_n(argv[i] + qstrlen(key), qstrlen(argv[i]) - qstrlen(key), ' ');
        }
    }
}

// The last "/NH=" that is a number says how many files the program may hold open.
void reserveFileHandles()
{
    rlim_t wanted = 0;
    for (const QString& argument : arguments()) {
        bool isNumber = false;
        const double number = QStringView(argument).mid(4).toDouble(&isNumber);
        if (argument.startsWith(u"/NH=") && isNumber && number >= 0)
            wanted = rlim_t(std::min(number, 1e6));
    }
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || wanted <= limit.rlim_cur)
        return;
    limit.rlim_cur = std::min(wanted, limit.rlim_max);
    if (setrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur < wanted)
        DEBUGW_EcritTrace("/NH= : " + QString::number(limit.rlim_cur));
}

} // namespace

QString PrefixeProgramme()
{
    const QString name = switchValue(u"/N=").value_or("").left(maxPrefixLength);
    if (name == "NULL")
        return {};
    return name.isEmpty() ? "RVO" : name;
}

QString PrefixeProgrammeW()
{
    return PrefixeProgramme() + 'W';
}

QString PrefixeMessages()
{
    return switchValue(u"/DM=").value_or(PrefixeProgramme()).left(maxPrefixLength);
}

QString PrefixeMessagesW()
{
    return PrefixeMessages() + 'W';
}

QString RepertoireTemporaire()
{
    return switchValue(u"/TEMP=").value_or("");
}

const QString& currentUserCode()
{
    return userCode;
}

void setCurrentUserCode(const QString& code)
{
    userCode = fixedWidth(code, 3);
}

QString userFileTag()
{
    const QString tag =
        isBlank(userCode) ? lastSwitchValue(u"/SUP=").value_or("").left(3) : userCode.trimmed();
    if (isBlank(tag))
        return "___";
    if (!isPlainFileName(tag))
        throw Error("Le code utilisateur « " + tag + " » ne peut pas nommer un fichier.");
    return tag;
}

void INITAPP()
{
    DEBUGW_EcritTrace(u"INITAPP Produits RVO");
    setProductFolder(findProductFolder());
    DEBUGW_EcritTrace(" PATH PRODUIT = " + RepertoireDonnees());
}

void TraceChargementUnite(QStringView tag)
{
    if (ParametrePresent(u"?"))
        DEBUGW_EcritTraceEntiers(tag);
}

void NPRG_Initialise(int argc, char** argv)
{
    QStringList given;
    for (int i = 1; i < argc; ++i)
        given << QString::fromLocal8Bit(argv[i]);
    setArguments(given);
    hidePasswords(argc, argv);
    DEBUGW_Initialise();
    QNEXCEPTION_Initialise();
    TraceChargementUnite(u"NPRG");
    INITAPP();
    reserveFileHandles();

    if (ParametrePresent(u"/REGSERVER") || ParametrePresent(u"/regserver")) {
        NPRG_Enregistre();
        std::exit(1);
    }
    if (ParametrePresent(u"/UNREGSERVER") || ParametrePresent(u"/unregserver")) {
        NPRG_Desenregistre();
        std::exit(1);
    }
    if (!RepertoireDonnees().isEmpty())
        QDir().mkdir(productPath("UTIL"));
    TraceChargementUnite(u"NPRG");
}

void NPRG_Enregistre()
{
    OREGISTR_EcritValeur(productKey, serverPathValue,
                         RepertoireDonnees().isEmpty() ? programFolder() : RepertoireDonnees());
    for (const DocumentType& type : documentTypes)
        OREGISTR_AssocieExtension(type, programFile(), RepertoireDonnees());
}

void NPRG_Desenregistre()
{
    OREGISTR_SupprimeValeur(productKey, serverPathValue);
    for (const DocumentType& type : documentTypes)
        OREGISTR_SupprimeAssociation(type);
}

} // namespace ravo

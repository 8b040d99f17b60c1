// A small table of people to print, and the means to read back what a job wrote.
#pragma once

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_hooks.h"
#include "core/printing/print_job.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {

class JobTest : public testing::Test {
protected:
    ~JobTest() override { printHooks() = {}; }

    static int next(DemandeFiche mode, int& position, int count)
    {
        if (mode != DemandeFiche::NouvellePage)
            position = mode == DemandeFiche::Premiere ? 1 : position + 1;
        return ReponseFiche::preteSi(position <= count);
    }

    static void useMask(const QString& source, const QString& name = "ESSAI")
    {
        installMask(name, compileMask(source, "essai.mask"), RepertoireDonnees());
    }

    // 1.1 is the row number; 1.2 and up are `values`.
    FieldBinder binder()
    {
        return [this](const DescripteurChamp& field) {
            return field.CodeChamp == 1 ? ValueRef(row) : values[field.CodeChamp];
        };
    }

    ResultatEdition launch(const QString& mask = "ESSAI")
    {
        options.levels = levels;
        return IMPRESS_LanceEdition(mask, binder(), std::exchange(options, {}));
    }

    ResultatEdition printTo(const QString& code, const QString& file = "out.txt")
    {
        options.output.code = code;
        options.output.fileName = file;
        options.output.nameGiven = true;
        return launch();
    }

    QString printed(const QString& code)
    {
        EXPECT_EQ(printTo(code), ResultatEdition::Faite);
        return fromCp1252(contentOf("out.txt"));
    }

    static QStringList temporaryFiles() { return QDir("UTIL").entryList(QDir::Files); }

    RecordedInteraction user;
    int rows = 1;
    int row = 0;
    std::map<int, ValueRef> values;
    JobOptions options; // of the next job
    std::map<int, NiveauEdition> levels{
        {0, {[this](DemandeFiche mode) { return next(mode, row, rows); }, {}, {}}}};
};

} // namespace ravo::test

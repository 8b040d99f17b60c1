// Writes and reads the duplicates of payslips; payroll/payslips/duplicates.h says where they are.
#pragma once

#include "core/platform/staged_file.h"

#include <QByteArray>

#include <map>
#include <optional>

namespace ravo {

class SqlDatabase;

// The duplicates of the payslips that one transaction issues, which wait for the disk together.
class LotDeDuplicatas {
public:
    // For all of them first. Nothing that is stored changes yet.
    void prepare(int salarie, int cloture, const QByteArray& pages);
    // On the disk, with only the renaming left: for whoever cannot undo what goes with it.
    [[nodiscard]] bool secure(int salarie);
    // Replaces any other of that closing. On a server it belongs to the caller's transaction.
    [[nodiscard]] bool write(int salarie);
    // Before the commit.
    [[nodiscard]] bool finish();

private:
    struct Duplicata {
        int cloture = 0;
        QByteArray pages;
        std::optional<StagedFile> file;
        std::optional<bool> mayReplace; // on a server, once it was asked
    };

    bool askForEarlier(SqlDatabase& base);

    std::map<int, Duplicata> prepared_; // by employee
    bool hasNewFiles_ = false;
};

bool duplicataExiste(int salarie, int cloture);
std::optional<QByteArray> readDuplicata(int salarie, int cloture);

} // namespace ravo

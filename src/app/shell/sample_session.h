// The program as the administrator finds it on the sample company, freshly installed in a folder
// and without its main window: for the screen gallery and the scenarios.
#pragma once

#include "core/maintenance/sample/sample_company.h"

#include <functional>
#include <memory>

namespace ravo {

class Workstation;

class SampleSession {
public:
    explicit SampleSession(const QString& folder, SampleCompany company = SampleCompany::Demo,
                           const std::function<void(SampleCompany)>& provide = createSampleCompany);
    ~SampleSession();

private:
    std::unique_ptr<Workstation> workstation_;
};

} // namespace ravo

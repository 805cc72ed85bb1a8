#pragma once
#include "install/apply/install_plan.h"

class ZInstallRecord;
class ZPackage;

// The step writes to a bundle or file that another user of this machine has installed.
bool LeadsToOthers(const ZInstallStep& step);
// Takes the steps out of the plan that lead into another user's plug-in: his serves both, and nothing is made inside
// it. Gives what to tell of those that are of another version.
ZStringArray LeaveToOthers(ZInstallPlan& plan, const ZPackage& package);

// Gives what is in an installation's way, and isn't ours, another name that hosts don't load. What equals the package's
// is taken over. What gets no successor after all, since the installation has failed, goes back to its place.
class ZUsersFiles {
public:
    ZUsersFiles() = default;
    ~ZUsersFiles();
    ZUsersFiles(const ZUsersFiles&) = delete;
    ZUsersFiles& operator=(const ZUsersFiles&) = delete;

    void MakeRoom(const ZInstallPlan& plan, const ZInstallRecord& record, const ZPackage& package);
    // What to tell of those that have a successor now.
    ZStringArray Describe() const;

private:
    std::vector<std::pair<ZString, ZString>> m_kept;
};

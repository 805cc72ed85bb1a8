#include "install/apply/package_programs.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "platform/error.h"
#include "platform/process.h"
#include "runtime/log.h"
#include <algorithm>

std::vector<ZPackageProgram> GetPrograms(const ZXmlItem& script, const ZStringArray& plugins, const ZInstallPlan& plan)
{
    std::vector<ZPackageProgram> programs;
    if (!script.GetAttributeBool("enabled"))
        return programs;
    const ZString folder = script.GetAttribute("currentpath").ToText();
    const ZPluginFilter filter(script, plugins);
    for (const ZXmlItem& item : script.SubItems("execute")) {
        ZPackageProgram program{
            JoinUntrustedPath(folder, item.GetValue().ToText()), ZFile::CutParameters(item.GetAttributeText("params"))};
        if (HasExtension(program.path, u"exe")
            || !filter.Wants(MakeRemovalStep(ZInstallStep::Kind::DeleteFile, folder, program.path)))
            continue;
        const bool isOwn = std::ranges::any_of(plan, [&](const ZInstallStep& step) {
            return step.kind == ZInstallStep::Kind::WriteFile && step.path == program.path && step.rewritable;
        });
        if (!isOwn)
            throw ZException(ZFormat("The package starts \"{0}\", which it doesn't bring.", program.path),
                ZErrorCode::CorruptContent);
        programs.push_back(std::move(program));
    }
    return programs;
}

void StartProgram(const ZPackageProgram& program, DownloadProgress& progress)
{
    WriteToLog("Executing " + program.path);
    if (!platform::IsProgram(ToSystemPath(program.path))) {
        ZFile::Execute(program.path);
        return;
    }
    progress.Show(ZFormat("Waiting for {0}...", program.path), progress.GetStatus().value);
    int exitCode = 0;
    bool isStopped = false;
    if (int error = platform::StartProgram(ToSystemPath(program.path), program.parameters, &exitCode,
            ToSystemPath(GetDirectory(program.path)), [&] { return isStopped = progress.IsAbortRequested(); }))
        throw ZException(ZFormat("Could not execute file \"{0}\". {1}", program.path, platform::ErrorText(error)));
    if (isStopped)
        throw ZException(ZFormat("The program \"{0}\" has been stopped.", program.path));
    // Installers have codes of their own for "already there" and "restart".
    WriteToLog(ZFormat("    Its exit code is {0}.", exitCode));
}

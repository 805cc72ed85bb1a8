/*
 * Writes the manual of a control as an HTML page with a folder of pictures and has an outside
 * converter make a PDF of it. The page goes out as one stream in the order of head, controls,
 * kinds of controls and end tags; the kinds are gathered while the controls are written, so
 * WriteUsedControls has to come after DocumentSubWindow. Errors travel as exceptions up to
 * GenerateDocumentation, which shows them and, if the conversion fails, adds where the page is.
 */
#include "gui/dialogs/documentation.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/scanner.h"
#include "gui/core/global_settings.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/dialogs/help_text.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_dialog.h"
#include "platform/process.h"
#include "runtime/context.h"
#include "runtime/folders.h"

constexpr const char* Converter = "wkhtmltopdf";

static bool IsIntroduction()
{
    return ZGlobalSettings::Get().doc == 2;
}

static ZString GetHtmlFolder()
{
    // With test features the page goes to the folder that was set when the program was built.
    return ZGlobalSettings::Get().testFeatures ? ZString::FromFileName(CORVINTA_DOCUMENTATION "/HTML")
                                               : GetDataPath_Global("Documentations/HTML");
}

static ZString GetPageTitle(const ZControl& control)
{
    // A root window is called by its name even if it has a caption. The title can come out empty,
    // and then the page goes right into the HTML folder.
    const bool hasOwnTitle = !control.IsRoot() && !control.GetCaptionText().IsEmpty();
    ZString title = WithoutMakerName(hasOwnTitle ? control.GetCaptionText() : control.name);
    title.Trim();
    return title;
}

static void WriteHead(ZDocumentationWriter& writer, const ZString& title)
{
    // The declared encoding fits whatever the page holds, as the writer turns characters above 126
    // into references.
    writer.WriteLines({
        "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.01 Transitional//EN\">",
        "<?xml version=\"1.0\" encoding=\"iso-8859-1\"?><html xmlns=\"http://www.w3.org/1999/xhtml\">",
        "<head>",
        "<title>" + EscapeXmlText(title) + " documentation</title>",
        ZLibraryContext::GetText("DTAGS"),
        "</head>",
        "<body>",
    });
    if (ZGlobalSettings::Get().doc)
        writer.WriteLines({ZLibraryContext::GetText("DBEGIN")});
}

static void WriteUsedControls(ZDocumentationWriter& writer)
{
    writer.WriteLines({"", "", "", "", "<div class=\"container1\"><h2>Used controls</h2>", "",
        "<p>Here we discuss the general properties of all application controls. As a most important rule you should "
        "note, that you can always use any question mark button or F1 (or Ctrl+F1 or Ctrl+H) key with the mouse cursor "
        "over a specified control to get detailed information about what it does and how to use it.</p>"});
    for (const ZString& section : writer.GetKindSections())
        writer.WriteLines({section, "", ""});
    writer.WriteLines({"</div>"});
}

ZString WriteDocumentationPage(ZControl& control)
{
    const ZString title = GetPageTitle(control);
    const ZString folder = title.IsEmpty() ? GetHtmlFolder() : JoinUntrustedPath(GetHtmlFolder(), title);
    const ZString page = ZFile::CombinePath(folder, "index.htm");
    const ZString images = ZFile::CombinePath(folder, "images");
    // A dialog leaves the kinds to its owner's page. For a control without a help text they are all that there is to
    // say.
    const bool listsKinds
        = !IsIntroduction() && (!control.GetOwnerWindow() || (!control.IsRoot() && control.GetHelpText().IsEmpty()));

    ZFile::CreatePath(folder);
    ZFileStream file(page, ZFileMode::Create);
    // Pictures of an earlier run would take the names, and the new ones would get numbers behind
    // theirs.
    Attempt("old documentation pictures", [&] { ZFile::DeleteFolder(images); });
    Attempt("folder of documentation pictures", [&] { ZFile::CreatePath(images); });

    ZDocumentationWriter writer(file, images, listsKinds ? &control.GetWindow() : nullptr);
    WriteHead(writer, title);
    writer.DocumentSubWindow(control);
    if (listsKinds)
        WriteUsedControls(writer);
    writer.WriteLines({"</body>"});
    // The converter reads the page from the disk, so it has to be complete before the path is
    // given out.
    file.Close();
    return page;
}

// From version 0.12.6 on the converter reads a page's pictures only when it is told to; older ones needn't be told.
static bool ConverterBlocksLocalFiles()
{
    platform::ProgramResult result;
    if (platform::RunProgram(Converter, {"--version"}, result))
        return false;
    std::array<int32_t, 3> version{};
    ZTextScanner(ZString(Converter) + " {0}.{1}.{2}", ZString::FromUtf8(result.output))
        .GetInt(version[0])
        .GetInt(version[1])
        .GetInt(version[2]);
    // Compares number by number: 0.12.5 is below, 0.12.6 and 1.0.0 are not.
    return version >= std::array{0, 12, 6};
}

static ZString Quoted(ZString argument)
{
    // Keeps a path with spaces one argument; a"b becomes "a\"b".
    argument.ReplaceAll(u"\"", u"\\\"");
    return "\"" + argument + "\"";
}

static void ConvertToPdf(const ZString& page, const ZString& pdf)
{
    // Or it would pass for the result of a converter that fails.
    if (ZFile::Exists(pdf))
        ZFile::Delete(pdf);
    // The page's bare name is enough, as the converter is started in the page's folder.
    ZStringArray arguments = {"--zoom 2", Quoted(GetFileName(page)), Quoted(pdf)};
    if (ConverterBlocksLocalFiles())
        arguments.insert(arguments.begin(), "--enable-local-file-access");
    ZFile::Execute(Converter, &arguments, GetDirectory(page), true);
}

void GenerateDocumentation(ZControl& control)
{
    // Taken now, as the control may be gone once the progress dialog has been shown.
    const ZString pdfName = WithoutMakerName(control.name) + (IsIntroduction() ? "_intro.pdf" : ".pdf");
    const ZControlPtr alive(&control);
    RunOrShowError(&control, [&] {
        ZProgressDialog progress(&control, "Generating documentation", {.maximum = 2});
        progress.Show();
        if (!alive)
            return;
        const ZString page = WriteDocumentationPage(control);
        progress.AddProgress(1);

        // The PDF lies beside the HTML folder rather than in it: for Documentations/HTML it goes
        // into Documentations.
        const ZString pdf = JoinUntrustedPath(GetDirectory(GetHtmlFolder()), pdfName);
        ZFile::CreatePath(GetDirectory(pdf));
        progress.SetText("Converting output to " + pdf, 0, true);
        // Opening the PDF is covered too, so if only that fails the user still learns where the
        // page is.
        try {
            ConvertToPdf(page, pdf);
            progress.AddProgress(1);
            ZFile::Execute(pdf);
        } catch (const ZException& exception) {
            throw ZException(ZFormat("{0}\n\nAs HTML, the manual is in {1}", exception.GetMessage(), page));
        }
    });
}

#pragma once
#include "foundation/text/string.h"

class ZControl;

// A program's manual, made from the help texts and pictures of its controls. With "Doc" in the global settings (1, or
// 2 for an introduction without the kinds of controls) the page also covers what buttons open: see
// ZDocumentationWriter.

// Writes "index.htm" and the folder "images" for a control that is on the screen, into a folder of its name below
// Documentations/HTML of the data folder. Gives the page's path; throws when anything fails.
ZString WriteDocumentationPage(ZControl& control);

// Writes the page, has the program "wkhtmltopdf" make a PDF file of it, and opens that. A failure is shown in an error
// box.
void GenerateDocumentation(ZControl& control);

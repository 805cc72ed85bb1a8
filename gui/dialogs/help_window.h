#pragma once

class ZControl;

// Shows the help that applies to the control in a modal window. Without any, only an explicit request (a help button)
// gets an answer.
void ShowControlHelp(ZControl& control, bool isExplicit);

#pragma once

class ZXmlItem;

// Components of packages that are installed once and never removed, since other programs may need them. A file of the
// user's data folder names them. Only a script that is switched on can hold one.

bool IsInstalledForGood(const ZXmlItem& script);
void RememberComponent(const ZXmlItem& script);

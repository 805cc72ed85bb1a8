#pragma once

// Lets descriptions name the controls of this folder.
void RegisterControlKeywords();

#pragma once

/** What the settings page says about the product and its makers. */
namespace corvel::credits
{

constexpr auto model = "Corvel", version = "1.0.7", dspDesigner = "Sorrelton", guiDesigner = "Sorrelton";

} // namespace corvel::credits

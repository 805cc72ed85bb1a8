#pragma once

/** What the settings page says about the product and its makers. */
namespace bramblet::credits
{

constexpr auto model = "Bramblet", version = "1.5.0", dspDesigner = "Sorrelton", guiDesigner = "Sorrelton";

} // namespace bramblet::credits

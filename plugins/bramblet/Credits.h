#pragma once

/** What the settings page says about the product and its makers. */
namespace bramblet::credits
{

constexpr auto model = "Bramblet", version = PRODUCT_VERSION, dspDesigner = "Sorrelton", guiDesigner = "Sorrelton";

} // namespace bramblet::credits

#pragma once

/** What the settings page says about the product and its makers. */
namespace corvel::credits
{

constexpr auto model = "Corvel", version = PRODUCT_VERSION, dspDesigner = "Sorrelton", guiDesigner = "Sorrelton";

} // namespace corvel::credits

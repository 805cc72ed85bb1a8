Draws the lines of the grid. Positions are pixels from the top left.

#vertex___
#version 330

in vec2 aPosition;
uniform vec2 resolution;
uniform vec2 magnifier;         // its factor; the column that stays in place
out vec2 pixel;

void main()
{
    pixel = vec2 (magnifier.y + (aPosition.x - magnifier.y) * magnifier.x, aPosition.y);
    vec2 position = (floor (pixel) + 0.5) / resolution * 2.0 - 1.0;
    gl_Position = vec4 (position.x, -position.y, 0.0, 1.0);
}

#fragment___
#version 330

in vec2 pixel;
uniform vec4 lineColour;
uniform vec4 maskH, maskV;      // nothing shows outside x and y, everything between z and w
uniform vec2 resolution;
uniform bool darkenScreenCenter;
out vec4 FragColor;

float vignette (vec4 mask, float x)
{
    return smoothstep (mask.x, mask.z, x) * (1.0 - smoothstep (mask.w, mask.y, x));
}

void main()
{
    float height = resolution.y, light = 1.0;

    if (darkenScreenCenter)
        light -= smoothstep (0.0, 0.6 * height, pixel.y) * (1.0 - smoothstep (0.4 * height, height, pixel.y));

    FragColor = vec4 (light * lineColour.rgb, lineColour.a * vignette (maskH, pixel.x) * vignette (maskV, pixel.y));
}

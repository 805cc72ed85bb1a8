Draws all curves, the crosshair and the DC bars in one pass over the plot. Positions are pixels from the top left,
colours are linear light. With HIGH_QUALITY defined, the curves are cubic between their columns.

#vertex___
#version 330

in vec2 aPosition;
uniform vec2 resolution;
out vec2 screenPixel;

void main()
{
    screenPixel = (aPosition + 1.0) / 2.0 * resolution;
    gl_Position = vec4 (aPosition.x, -aPosition.y, 0.0, 1.0);
}

#fragment___
#version 330

in vec2 screenPixel;
out vec4 FragColor;

uniform vec2 resolution;
uniform vec2 magnifier;             // its factor; the column that stays in place
uniform vec4 maskH, maskV;          // a tenth shows outside x and y, everything between z and w
uniform vec3 backgroundColour;
uniform float lineThickness, ridgeLineMode, dividerY, time;
uniform vec2 auditoryMasking;       // on; inverted
uniform vec3 mousePosAndAlpha;
uniform vec4 mousePosHarmonics;

uniform sampler2D materialTex;      // the data image, see PlotScene
uniform int numColumns;

// Only the curves that show, from back to front. A loop of this length is what a software renderer skips best.
uniform int numCurves;
uniform vec4 lineColour[4];         // with alpha 0 a spectrum marker
uniform vec4 lineShape[4];          // row of the data image; alpha; style; row of the DC level
uniform vec3 lineBox[4];            // left; right; top

const int firstMaskingRow = 4;

// Unlike smoothstep it is defined for equal edges.
float rise (float from, float to, float x)
{
    float t = clamp ((x - from) / max (to - from, 0.0001), 0.0, 1.0);
    return t * t * (3.0 - 2.0 * t);
}

float vignette (vec4 mask, float x)
{
    return rise (mask.x, mask.z, x) * (1.0 - rise (mask.w, mask.y, x));
}

float fetch (int row, int column)
{
    vec3 bytes = floor (texelFetch (materialTex, ivec2 (clamp (column, 0, numColumns - 1), row), 0).rgb * 255.0 + 0.5);
    return dot (bytes, vec3 (65536.0, 256.0, 1.0)) / 512.0 - 200.0;
}

vec4 fetchAround (int row, int column)
{
    return vec4 (fetch (row, column - 1), fetch (row, column), fetch (row, column + 1), fetch (row, column + 2));
}

#ifdef HIGH_QUALITY
// The slopes at the middle two of four values, with which the cubic between them doesn't overshoot.
vec2 monotoneSlopes (vec4 y)
{
    vec3 d = y.yzw - y.xyz;
    vec4 m = vec4 (d.x, d.x * d.y < 0.0 ? 0.0 : (d.x + d.y) / 2.0, d.y * d.z < 0.0 ? 0.0 : (d.y + d.z) / 2.0, d.z);

    m.xy *= min (1.0, 3.0 * abs (d.x) / max (length (m.xy), 1.0e-9));
    m.yz *= min (1.0, 3.0 * abs (d.y) / max (length (m.yz), 1.0e-9));
    m.zw *= min (1.0, 3.0 * abs (d.z) / max (length (m.zw), 1.0e-9));
    return m.yz;
}

float hermite (vec4 y, vec2 m, float t)
{
    float d = y.z - y.y;
    return y.y + t * (m.x + t * (3.0 * d - 2.0 * m.x - m.y + t * (m.x + m.y - 2.0 * d)));
}

float interpolate (vec4 y, float t)     { return hermite (y, monotoneSlopes (y), t); }
#else
float interpolate (vec4 y, float t)     { return mix (y.y, y.z, t); }
#endif

float sampleRow (int row, float x)
{
    float column = x / resolution.x * float (numColumns);
    return interpolate (fetchAround (row, int (column)), fract (column));
}

float distanceToSegment (vec2 p, vec2 a, vec2 b)
{
    vec2 along = b - a;
    return length (p - a - along * clamp (dot (p - a, along) / dot (along, along), 0.0, 1.0));
}

// From the pixel to the three spans around a column, whose values are y.
float distanceToCurve (int row, float column, vec4 y, float pixelY)
{
    float spanWidth = resolution.x * magnifier.x / float (numColumns);
    vec2 p = vec2 (fract (column) * spanWidth, pixelY);

#ifdef HIGH_QUALITY
    vec4 spans[3] = vec4[3] (vec4 (fetch (row, int (column) - 2), y.xyz), y,
                             vec4 (y.yzw, fetch (row, int (column) + 3)));
    float nearest = 1.0e9;

    for (int span = 0; span < 3; ++span)
    {
        vec2 slopes = monotoneSlopes (spans[span]);
        vec2 from = vec2 (float (span - 1) * spanWidth, spans[span].y);

        for (int piece = 1; piece <= 4; ++piece)
        {
            vec2 to = vec2 (from.x + spanWidth / 4.0, hermite (spans[span], slopes, float (piece) / 4.0));
            nearest = min (nearest, distanceToSegment (p, from, to));
            from = to;
        }
    }

    return nearest;
#else
    vec2 left = vec2 (0.0, y.y), right = vec2 (spanWidth, y.z);

    return min (distanceToSegment (p, left, right),
                min (distanceToSegment (p, vec2 (-spanWidth, y.x), left),
                     distanceToSegment (p, vec2 (2.0 * spanWidth, y.w), right)));
#endif
}

vec3 getColour (vec4 colour, float x)
{
    if (colour.a > 0.0)
        return colour.rgb;

    // The shortest wavelength, the span and the white in it: of the rainbow, the warm and the cold colours.
    vec3 run = colour.g > 0.0 ? vec3 (440.0, 240.0, 0.06) : colour.r > 0.0 ? vec3 (570.0, 100.0, 0.06)
             : vec3 (440.0, 120.0, 0.2);
    float t = clamp ((run.x + (1.0 - x / resolution.x) * run.y - 400.0) / 300.0, 0.0, 1.0);
    vec3 away = vec3 (3.54541723, 2.86670055, 2.29421995) * (t - vec3 (0.69548916, 0.49416934, 0.28269708));
    return mix (clamp (1.0 - away * away - vec3 (0.02320775, 0.15936245, 0.53520021), 0.0, 1.0), vec3 (1.0), run.z);
}

float hash (vec2 p)
{
    vec2 q = 50.0 * fract (p * 0.3183099 + vec2 (0.71, 0.113));
    return fract (q.x * q.y * (q.x + q.y));
}

float valueNoise (vec2 p)
{
    vec2 corner = floor (p), u = smoothstep (0.0, 1.0, fract (p));

    return mix (mix (hash (corner), hash (corner + vec2 (1.0, 0.0)), u.x),
                mix (hash (corner + vec2 (0.0, 1.0)), hash (corner + 1.0), u.x), u.y);
}

float getSmoke (vec2 p)
{
    return (valueNoise (p / 2.2 + vec2 (cos (0.2 * time), 1.4 * time))
            + valueNoise (p / 4.5 + vec2 (sin (0.2 * time), 2.45 * time))
            + valueNoise (p / 8.0 + vec2 (sin (0.8 * time), 2.6 * time))) / 2.0;
}

vec4 drawCurve (vec4 under, int k, vec2 pixel, float smoke)
{
    int row = int (lineShape[k].x);
    float alpha = lineShape[k].y, style = lineShape[k].z, reach = 1.5 * lineThickness;
    float column = pixel.x / resolution.x * float (numColumns);
    vec4 y = fetchAround (row, int (column));
    float depth = pixel.y - interpolate (y, fract (column)), below = step (0.0, depth), line = 0.0;

    if (any (greaterThan (y, vec4 (pixel.y - reach))) && any (lessThan (y, vec4 (pixel.y + reach))))
        line = 1.0 - smoothstep (0.0, reach, distanceToCurve (row, column, y, pixel.y));

    float glow = 0.12 / max ((0.05 + depth / resolution.y) * 2.0, 0.01);
    float fill = below * 0.55 * abs (style) * mix (0.9, 0.18 + glow * glow, max (0.0, style));
    float cover = alpha * max (fill, line);

    if (auditoryMasking.x > 0.0)
    {
        float masked = sampleRow (row + firstMaskingRow, pixel.x) / resolution.y;
        masked = smoothstep (0.0, 1.0, masked * (0.4 + 0.6 * smoke));
        cover *= 0.1 + 0.9 * mix (1.0 - masked, masked, auditoryMasking.y);
    }

    return mix (under * (1.0 - ridgeLineMode * below), vec4 (getColour (lineColour[k], pixel.x), 1.0), cover);
}

vec4 drawMark (vec4 under, vec3 colour, float strength, float opacity)
{
    return vec4 (mix (under.rgb, colour, strength), max (under.a, opacity * strength));
}

vec4 drawCrosshair (vec4 colour, vec2 pixel)
{
    vec2 here = floor (screenPixel), mouse = mousePosAndAlpha.xy;
    float fade = mousePosAndAlpha.z, vertical = float (here.x == mouse.x);

    if (mousePosHarmonics.x != mousePosHarmonics.y)
    {
        float dashed = float (mod (here.y, 8.0) < 6.0), dotted = float (mod (here.y, 4.0) < 1.0);
        vec4 hit = step (abs (pixel.x - mousePosHarmonics), vec4 (0.5 / magnifier.x));
        vertical += dot (hit, vec4 (0.5 * dashed, 0.65 * dotted, 0.25 * dashed, 0.35 * dotted));
    }

    vertical *= 1.0 - smoothstep (0.5, resolution.y, mouse.y - here.y);
    float horizontal = float (here.y == mouse.y) * (1.0 - smoothstep (0.5, resolution.x / 4.0, here.x - mouse.x));
    float gap = 200.0 * (1.0 - fade);
    float away = smoothstep (5.0 * lineThickness + gap, 30.0 * lineThickness + gap, distance (here, mouse));

    // A dotted line leads from where the crosshair meets each curve to the ruler.
    for (int k = 0; k < numCurves && here.x < mouse.x && mod (here.x, 4.0) < 2.0; ++k)
    {
        int row = int (lineShape[k].x);

        if (here.y == floor (sampleRow (row, mouse.x)))
        {
            float masked = clamp (sampleRow (row + firstMaskingRow, mouse.x) / resolution.y, 0.0, 1.0);
            masked = auditoryMasking.x * mix (masked, 1.0 - masked, auditoryMasking.y);
            colour = drawMark (colour, getColour (lineColour[k], mouse.x), (1.0 - 0.5 * masked) * lineShape[k].y * fade,
                               0.8);
        }
    }

    return drawMark (colour, vec3 (0.96, 0.97, 0.99), max (vertical, horizontal) * (0.4 + 0.6 * away) * fade, 0.8);
}

vec4 drawDcBar (vec4 under, int k, float y)
{
    float level = lineShape[k].w;
    float bar = max (0.3 * step (level - 1.0, y), 1.0 - smoothstep (0.0, 3.0 * lineThickness, abs (y - level)));
    float loud = smoothstep (-20.0 * lineThickness, 20.0 * lineThickness, dividerY - y);
    return drawMark (under, getColour (lineColour[k], 0.0), bar * lineShape[k].y * (0.3 + 0.7 * loud), 1.0);
}

void main()
{
    vec2 pixel = vec2 (magnifier.y + (screenPixel.x - magnifier.y) / magnifier.x, screenPixel.y);
    vec4 colour = vec4 (backgroundColour, 0.0);
    float smoke = 1.0;

    if (auditoryMasking.x > 0.0)
        smoke = getSmoke (pixel);

    for (int k = 0; k < numCurves; ++k)
        if (pixel.x > lineBox[k].x && pixel.x < lineBox[k].y && pixel.y > lineBox[k].z)
            colour = drawCurve (colour, k, pixel, smoke);

    if (mousePosAndAlpha.z > 0.0)
        colour = drawCrosshair (colour, pixel);

    colour.a *= 0.1 + 0.9 * vignette (maskH, pixel.x) * vignette (maskV, pixel.y);

    for (int k = 0; k < numCurves && pixel.x < 7.0 * lineThickness; ++k)
        colour = drawDcBar (colour, k, pixel.y);

    float dither = (fract (sin (dot (pixel, vec2 (12.9898, 78.233))) * 43758.5453) - 0.5) / 255.0;
    FragColor = vec4 (pow (max (colour.rgb + dither, 0.0), vec3 (1.0 / 2.2)), colour.a);
}

// X-Curve for cinemas, ISO 2969

function octaves(f, from)
{
    return Math.log(f / from) / Math.LN2;
}

function main(f)
{
    var gain = 3 * octaves(f, 1000);

    if (f > 2000)
        gain += 3 * octaves(f, 2000);

    if (f > 10000)
        gain += 3 * octaves(f, 10000);

    if (f < 63)
        gain -= 3 * octaves(f, 63);

    return gain;
}

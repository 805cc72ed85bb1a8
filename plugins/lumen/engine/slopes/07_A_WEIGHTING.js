// A-weighting, IEC 61672:2003, 0 dB at 1 kHz

function gain(f)
{
    var f2 = f * f;
    return f2 * f2 / ((f2 + 20.6 * 20.6) * Math.sqrt((f2 + 107.7 * 107.7) * (f2 + 737.9 * 737.9)) * (f2 + 12194 * 12194));
}

function main(f)
{
    return Lumen.lin2db(gain(f) / gain(1000));
}

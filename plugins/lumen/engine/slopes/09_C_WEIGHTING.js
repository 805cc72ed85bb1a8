// C-weighting, IEC 61672-1:2013, 0 dB at 1 kHz

function gain(f)
{
    var f2 = f * f;
    return f2 / ((f2 + 20.6 * 20.6) * (f2 + 12194 * 12194));
}

function main(f)
{
    return Lumen.lin2db(gain(f) / gain(1000));
}

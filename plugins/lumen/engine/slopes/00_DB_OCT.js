// A straight slope: so many decibels per octave, 0 dB at the centre frequency

function main(f)
{
    return Lumen.slope_dB_Oct * Math.log(f / Lumen.slope_center_freq_Hz) / Math.LN2;
}

// The integrated RIAA recording curve: how far the stylus moves

var T1 = 75e-6;
var T2 = 318e-6;
var T3 = 3180e-6;
var curve = S_Biquad.serial(T1, 1, T2, 1, T3, 1, 1, 0);
curve.applyGain(1 / curve.getResponse(2 * Math.PI * 1000));

function main(f)
{
    return Lumen.lin2db(curve.getResponse(2 * Math.PI * f));
}

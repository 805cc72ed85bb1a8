// D-weighting for aircraft noise, IEC 537

function main(f)
{
    var f2 = f * f;
    var a = 1037918.48 - f2;
    var b = 9837328 - f2;
    var h = (a * a + 1080768.16 * f2) / (b * b + 11723776 * f2);
    return Lumen.lin2db(f / 6.8966888496476e-5 * Math.sqrt(h / ((f2 + 79919.29) * (f2 + 1345600))));
}

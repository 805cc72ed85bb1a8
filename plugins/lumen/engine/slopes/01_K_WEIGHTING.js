// K-weighting for loudness, ITU-R BS.1770

var highpass = S_Biquad.highpassFlt(0.5).applyf0(38.031366);
var shelf = S_Biquad.highshelfFlt(Lumen.db2lin(4.0), Math.SQRT1_2).applyf0(1503.92407);

function main(f)
{
    var w = 2 * Math.PI * f;
    return Lumen.lin2db(highpass.getResponse(w) * shelf.getResponse(w));
}

// Equal loudness: the inverted contour of ISO 226:2023 for 80 phon, C-weighting above 20 kHz

var freqs = [20, 25, 31.5, 40, 50, 63, 80, 100, 125, 160, 200, 250, 315, 400, 500, 630, 800, 1000, 1250, 1600, 2000,
             2500, 3150, 4000, 5000, 6300, 8000, 10000, 12500];
var gains = [-38.99, -34.23, -29.65, -25.34, -21.72, -18.36, -15.17, -12.48, -10.09, -7.817, -5.918, -4.309, -2.895,
             -1.68, -0.8651, -0.1753, 0.3292, -0.01381, -2.485, -3.743, -0.5885, 2.114, 2.923, 1.686, -1.62, -6.81,
             -11.41, -11.74, -5.408];

// The curve is smooth over the logarithm of the frequency.
var points = [];
var slopes = [];
var last = freqs.length - 1;

for (var i = 0; i <= last; i++)
    points[i] = Math.log(freqs[i]);

slopes[0] = (gains[1] - gains[0]) / (points[1] - points[0]);
slopes[last] = 0;

for (var i = 1; i < last; i++)
    slopes[i] = (gains[i + 1] - gains[i - 1]) / (points[i + 1] - points[i - 1]);

function cGain(f)
{
    var f2 = f * f;
    return Lumen.lin2db(12194 * 12194 * f2 / ((f2 + 20.6 * 20.6) * (f2 + 12194 * 12194)));
}

function cWeighting(f)
{
    return cGain(f) - cGain(1000);
}

var end = Math.log(20000);
var endGain = cWeighting(20000);
var endSlope = (cWeighting(Math.exp(end + 1e-6)) - endGain) / 1e-6;

function main(f)
{
    var x = Math.log(f);

    if (f < 20)
        return gains[0] + (x - points[0]) * slopes[0];

    if (f >= 20000)
        return cWeighting(f);

    if (f >= 10000)
        return Lumen.interpolate(points[last - 1], gains[last - 1], slopes[last - 1], end, endGain, endSlope, x);

    var j = 0;

    while (f > freqs[j + 1])
        j++;

    return Lumen.interpolate(points[j], gains[j], slopes[j], points[j + 1], gains[j + 1], slopes[j + 1], x);
}

#include "rtc/media/rate/RateModel.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace qivmme {
namespace {

using SizeRow = std::array<uint16_t, 14>;

/// The picture sizes of the table's columns, in thousands of pixels.
constexpr SizeRow Anchors{25, 75, 100, 200, 300, 400, 500, 600, 700, 800, 900, 1300, 1700, 2000};

/// Row n holds the bit rates from which on more than n + 1 frames a second are sent.
constexpr std::array<SizeRow, 29> FrameRateSteps{{
    {12, 26, 32, 52, 69, 85, 99, 113, 126, 138, 150, 194, 234, 262},
    {19, 42, 51, 83, 110, 135, 157, 179, 199, 219, 238, 307, 371, 416},
    {28, 59, 73, 118, 157, 192, 224, 255, 284, 312, 338, 438, 528, 592},
    {31, 67, 82, 133, 177, 217, 253, 288, 321, 352, 382, 495, 597, 669},
    {37, 80, 98, 159, 211, 259, 302, 344, 383, 420, 456, 590, 712, 798},
    {41, 88, 108, 176, 233, 285, 334, 379, 422, 463, 503, 651, 786, 880},
    {46, 99, 121, 196, 261, 319, 373, 423, 472, 518, 562, 727, 878, 984},
    {52, 111, 136, 221, 293, 359, 419, 477, 531, 583, 633, 819, 988, 1107},
    {58, 126, 154, 250, 332, 406, 475, 539, 601, 660, 716, 927, 1118, 1253},
    {66, 143, 175, 284, 378, 462, 540, 614, 683, 750, 815, 1054, 1272, 1425},
    {76, 164, 200, 325, 432, 528, 618, 702, 782, 859, 932, 1206, 1455, 1630},
    {87, 189, 231, 375, 498, 609, 712, 809, 901, 989, 1074, 1389, 1676, 1878},
    {102, 219, 268, 435, 578, 707, 827, 939, 1047, 1149, 1248, 1614, 1948, 2182},
    {119, 257, 315, 511, 679, 831, 971, 1104, 1229, 1350, 1466, 1896, 2288, 2563},
    {142, 307, 375, 609, 809, 989, 1157, 1314, 1464, 1607, 1745, 2258, 2724, 3052},
    {170, 366, 447, 727, 965, 1181, 1380, 1568, 1747, 1918, 2083, 2695, 3251, 3643},
    {178, 385, 471, 765, 1015, 1242, 1452, 1650, 1838, 2018, 2191, 2834, 3420, 3832},
    {187, 403, 493, 801, 1064, 1302, 1522, 1729, 1926, 2115, 2296, 2970, 3584, 4016},
    {195, 421, 515, 837, 1112, 1360, 1590, 1806, 2012, 2209, 2399, 3103, 3744, 4195},
    {203, 439, 537, 872, 1158, 1417, 1656, 1882, 2096, 2301, 2499, 3233, 3900, 4370},
    {211, 456, 558, 906, 1203, 1472, 1721, 1955, 2178, 2391, 2596, 3359, 4053, 4541},
    {219, 473, 578, 939, 1247, 1526, 1784, 2026, 2257, 2478, 2691, 3481, 4201, 4707},
    {227, 489, 598, 971, 1290, 1578, 1845, 2096, 2335, 2563, 2784, 3601, 4345, 4868},
    {234, 505, 617, 1003, 1332, 1629, 1904, 2163, 2410, 2646, 2873, 3717, 4484, 5025},
    {241, 520, 636, 1033, 1372, 1678, 1962, 2229, 2483, 2726, 2960, 3829, 4620, 5177},
    {248, 535, 654, 1062, 1411, 1726, 2018, 2292, 2553, 2804, 3044, 3938, 4752, 5324},
    {254, 549, 672, 1091, 1449, 1772, 2072, 2354, 2622, 2879, 3126, 4044, 4879, 5467},
    {261, 563, 688, 1118, 1486, 1817, 2124, 2413, 2688, 2952, 3205, 4146, 5003, 5606},
    {267, 576, 705, 1145, 1521, 1860, 2175, 2471, 2752, 3022, 3282, 4245, 5122, 5739},
}};

size_t nearestColumn(uint32_t pixels) {
    const uint32_t size = pixels / 1000;
    const auto above = std::ranges::upper_bound(Anchors, size);
    if (above == Anchors.begin())
        return 0;
    if (above == Anchors.end())
        return Anchors.size() - 1;
    const size_t column = above - Anchors.begin();
    return *above - size > size - Anchors[column - 1] ? column - 1 : column;
}

double sizeComplexity(double pixels) {
    return pixels / 100'000 * std::pow(100'000 / (pixels + 0.1), 0.3);
}

} // namespace

double pictureComplexity(double pixels, double frameRate) {
    return (1.1195 - 0.0097 * frameRate) * (frameRate / 10) * sizeComplexity(pixels);
}

RequiredBitrates RequiredBitrates::of(double pixels, double frameRate) {
    const double complexity = pictureComplexity(pixels, frameRate);
    const double smallestPicture = std::max(0.0784 * pixels, 12'288.0);
    return {static_cast<float>(400 * complexity), static_cast<float>(160 * complexity),
            static_cast<float>(100 * pictureComplexity(smallestPicture, 5))};
}

uint32_t frameRateCarriedBy(uint32_t kbps, uint32_t pixels) {
    const size_t column = nearestColumn(pixels);
    for (uint32_t row = 0; row < FrameRateSteps.size(); ++row)
        if (FrameRateSteps[row][column] > kbps)
            return row + 1;
    const uint32_t last = FrameRateSteps[28][column];
    return 30 + (kbps - last) / (last - FrameRateSteps[27][column]);
}

} // namespace qivmme

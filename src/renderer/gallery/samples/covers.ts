/** Cover art for the sample games, drawn here and of nothing that exists. */

type Scene = (palette: Palette) => string;

/** From the darkest colour to the lightest; the last one is the light in the picture. */
export type Palette = [night: string, shade: string, middle: string, bright: string, light: string];

/**
 * Width and height set the viewBox and the reach of the helpers below. The scenes also write 300
 * and 400 straight into their paths, so changing these two alone would leave the drawings at the
 * old size.
 */
const width = 300;
const height = 400;

/**
 * Each scene turns a palette into SVG markup without the outer element. SVG paints in document
 * order, so the sky comes first and nearer things follow; moving a line can hide a shape. Using
 * satisfies checks the functions yet keeps the literal keys, from which drawCover and the game
 * rows take their allowed scene names.
 */
export const scenes = {
  // The three ridges go from middle to night as their baselines drop from 236 to 340, so nearer
  // hills are darker. Lanterns at odd positions hang 22 higher: the one at x 118 has its top at
  // 282, the one at x 52 at 304.
  ridges: ([night, shade, middle, bright, light]) => `
    ${sky(night, middle)}
    ${stars(light, 3, 26, 170)}
    <path d="M226 68a40 40 0 1 0 24 54a36 36 0 0 1-24-54z" fill="${light}"/>
    ${ridge(middle, 11, 236, 46)}${ridge(shade, 5, 286, 40)}${ridge(night, 8, 340, 26)}
    ${[52, 118, 176, 246]
      .map(
        (x, index) => `
      <path d="M${x} ${306 - (index % 2) * 22}v-26" stroke="${bright}" stroke-width="2"/>
      <circle cx="${x}" cy="${312 - (index % 2) * 22}" r="22" fill="${light}" opacity=".2"/>
      <rect x="${x - 6}" y="${304 - (index % 2) * 22}" width="12" height="16" rx="4" fill="${light}"/>`,
      )
      .join("")}`,

  // The clip path lets the sun through in bands only, leaving gaps such as 142 to 150. Road lines
  // fan out from 14 units per step of spread at the horizon to 74 at the bottom, so spread 6 runs
  // from x 234 to 594, cut off by the viewBox. Gaps between the cross lines grow from 8 to 50,
  // which gives the depth.
  highway: ([night, shade, middle, bright, light]) => `
    ${sky(night, middle)}
    <clipPath id="sun"><path d="M0 0h300v142H0zM0 150h300v14H0zM0 174h300v11H0zM0 197h300v8H0z"/></clipPath>
    <circle cx="150" cy="150" r="82" fill="${light}" clip-path="url(#sun)"/>
    ${ridge(shade, 21, 212, 26)}
    <path d="M0 228h300v172H0z" fill="${night}"/>
    <g stroke="${bright}" stroke-width="1.6" opacity=".75">
      ${[-9, -6, -4, -2.4, -1.2, 0, 1.2, 2.4, 4, 6, 9]
        .map((spread) => `<path d="M${150 + spread * 14} 228L${150 + spread * 74} 400"/>`)
        .join("")}
      ${[232, 240, 252, 270, 296, 332, 382].map((y) => `<path d="M0 ${y}h300"/>`).join("")}
    </g>
    <path d="M112 352l12-26h52l12 26v22h-76z" fill="${shade}"/>
    <path d="M128 332h44l7 18h-58z" fill="${night}"/>
    <path d="M114 358h16v7h-16zM170 358h16v7h-16z" fill="${light}"/>`,

  // The first wave lies behind the hull and covers the foot of the sun; the other three are
  // painted after the hull, so the one at 262 laps over its lower edge at 266.
  ferry: ([night, shade, middle, bright, light]) => `
    ${sky(night, middle)}
    ${stars(light, 14, 20, 130)}
    <circle cx="150" cy="178" r="70" fill="${light}"/>
    ${wave(bright, 226, 12, 0)}
    <path d="M92 236h116l-18 30h-80z" fill="${night}"/>
    <path d="M118 212h62v24h-62zM134 190h16v22h-16z" fill="${night}"/>
    <path d="M126 219h8v8h-8zM142 219h8v8h-8zM158 219h8v8h-8z" fill="${light}"/>
    ${wave(middle, 262, 14, 40)}${wave(shade, 306, 16, 10)}${wave(night, 352, 14, 60)}`,

  // The ring is two half ellipses with the planet painted between them. The upper half comes first
  // and passes behind the disc, the lower half comes last and passes in front.
  comet: ([night, shade, middle, bright, light]) => `
    ${sky(night, shade)}
    ${stars(light, 31, 46, 400)}
    <g transform="rotate(-18 104 296)">
      <path d="M-32 296a136 28 0 0 1 272 0" fill="none" stroke="${light}" stroke-width="8"/>
      <circle cx="104" cy="296" r="84" fill="${middle}"/>
      <path d="M24 270a84 84 0 0 1 160 0c-50 16-110 16-160 0z" fill="${bright}" opacity=".6"/>
      <path d="M-32 296a136 28 0 0 0 272 0" fill="none" stroke="${light}" stroke-width="8"/>
    </g>
    <path d="M212 96L300 8v58z" fill="${bright}" opacity=".5"/>
    <path d="M206 102L300 20v22z" fill="${light}" opacity=".8"/>
    <path d="M184 92l34-8-8 34-18 8z" fill="${light}"/>`,

  // The dashes form the teeth of a gear: a circle of radius 116 is about 729 round, and a dash
  // plus a gap is 60.8, which gives twelve. A new radius needs new dash lengths to close evenly.
  fox: ([night, shade, middle, bright, light]) => `
    ${sky(shade, night)}
    <g fill="none" stroke="${middle}">
      <circle cx="150" cy="206" r="116" stroke-width="14" stroke-dasharray="30.4 30.4"/>
      <circle cx="150" cy="206" r="100" stroke-width="8"/>
    </g>
    <path d="M76 124l50 34h48l50-34-12 96-62 78-62-78z" fill="${bright}"/>
    <path d="M88 140l34 24-30 30zM212 140l-34 24 30 30z" fill="${night}" opacity=".55"/>
    <path d="M88 220l46 12 16 66zM212 220l-46 12-16 66z" fill="${light}"/>
    <path d="M104 204l26 8-18 8zM196 204l-26 8 18 8zM138 282h24l-12 16z" fill="${night}"/>`,

  // Twelve rays, 30 degrees apart, turn about 150,190, which is also the centre of the sun painted
  // over the point where they meet.
  castle: ([night, shade, middle, bright, light]) => `
    ${sky(middle, bright)}
    <g fill="${light}" opacity=".22">
      ${[0, 30, 60, 90, 120, 150, 180, 210, 240, 270, 300, 330]
        .map((turn) => `<path d="M150 190L132-120h36z" transform="rotate(${turn} 150 190)"/>`)
        .join("")}
    </g>
    <circle cx="150" cy="190" r="56" fill="${light}"/>
    <path d="M104 300V196h12v12h12v-12h12v26h8v-62l12-18 12 18v62h8v-26h12v12h12v-12h12v104z" fill="${night}"/>
    <path d="M160 142v-26l20 8-20 8z" fill="${shade}"/>
    <path d="M150 300v-26a12 12 0 0 1 24 0v26z" fill="${light}"/>
    ${ridge(shade, 42, 288, 22)}${ridge(night, 17, 334, 24)}`,

  // Tentacles end at three depths in turn, 330, 352 and 374, because the curve finishes 10 below
  // the computed end. The bell is painted after them and hides their upper ends at 180.
  jellyfish: ([night, shade, middle, bright, light]) => `
    ${sky(shade, night)}
    <circle cx="150" cy="150" r="130" fill="${middle}" opacity=".28"/>
    <g fill="none" stroke="${bright}" stroke-width="5" stroke-linecap="round" opacity=".85">
      ${[88, 112, 136, 160, 184, 208]
        .map((x, index) => {
          const end = 320 + (index % 3) * 22;
          return `<path d="M${x} 180c-22 40 22 60 0 100s14 ${end - 300} 0 ${end - 270}"/>`;
        })
        .join("")}
    </g>
    <path d="M66 184c0-118 168-118 168 0-14 12-28 12-42 0-14 12-28 12-42 0-14 12-28 12-42 0-14 12-28 12-42 0z" fill="${light}"/>
    <path d="M92 160c6-46 36-60 58-62-30 14-40 34-44 62z" fill="#fff" opacity=".5"/>
    ${stars(light, 77, 24, 400)}`,

  // The mountain and its snow cap both start at 150,108, so the peak has to be moved in both
  // paths.
  summit: ([night, shade, middle, bright, light]) => `
    ${sky(shade, bright)}
    <g fill="none" stroke="${light}" stroke-width="4" opacity=".7">
      <path d="M116 92a48 48 0 0 1 68 0M100 74a72 72 0 0 1 100 0M84 56a96 96 0 0 1 132 0"/>
    </g>
    <path d="M150 108l150 220H0z" fill="${middle}"/>
    <path d="M150 108l52 76-24-8-18 20-20-18-22 14-16-14z" fill="${light}"/>
    <path d="M148 108l2-20 2 20z" stroke="${night}" stroke-width="5"/>
    ${ridge(shade, 3, 292, 34)}${ridge(night, 26, 342, 26)}`,

  dunes: ([night, shade, middle, bright, light]) => `
    ${sky(middle, bright)}
    <circle cx="206" cy="126" r="58" fill="${light}"/>
    <path d="M0 236c80-50 140-40 300 14v150H0z" fill="${bright}"/>
    <path d="M0 286c110-66 170 10 300-38v152H0z" fill="${middle}"/>
    <path d="M0 330c90-30 190 26 300-24v94H0z" fill="${shade}"/>
    <path d="M64 282l14-16h34l20 14h18v14H60z" fill="${night}"/>
    <circle cx="80" cy="295" r="9" fill="${night}"/><circle cx="132" cy="295" r="9" fill="${night}"/>
    <path d="M60 290C40 276 20 282 0 268v32c20-2 40 0 60-2z" fill="${light}" opacity=".45"/>`,

  // The second path is the lower half of the fruit, laid over it as shade. It starts one radius
  // left of the centre and spans two: for 96, 196, 34 it runs from x 62 to 130.
  orchard: ([night, shade, middle, bright, light]) => `
    ${sky(night, middle)}
    ${stars(light, 55, 34, 300)}
    <path d="M144 340c8-60-4-90-44-130M152 340c-2-70 0-120 6-180M156 340c0-70 16-100 52-128" stroke="${shade}" stroke-width="13" fill="none" stroke-linecap="round"/>
    ${[
      [96, 196, 34],
      [158, 138, 44],
      [212, 200, 32],
      [128, 250, 16],
      [196, 262, 18],
    ]
      .map(
        ([x, y, r], index) => `
      <circle cx="${x}" cy="${y}" r="${r}" fill="${index % 2 ? light : bright}"/>
      <path d="M${Number(x) - Number(r)} ${y}a${r} ${r} 0 0 0 ${Number(r) * 2} 0z" fill="${night}" opacity=".22"/>`,
      )
      .join("")}
    <path d="M0 350c90-40 210-40 300 0v50H0z" fill="${shade}"/>`,

  // A cube is 104 wide and its centre is the corner where the three faces meet. Columns 104 apart
  // and rows 90 apart make neighbours touch without gaps. The cubes at index 0 and 3, both at x
  // 150, get the light top.
  cubes: ([night, shade, middle, bright, light]) => `
    ${sky(shade, night)}
    ${[
      [150, 92],
      [98, 182],
      [202, 182],
      [150, 272],
      [46, 272],
      [254, 272],
    ]
      .map(
        ([x, y], index) => `<g transform="translate(${x} ${y})">
      <path d="M0-60l52 30L0 0l-52-30z" fill="${index % 3 === 0 ? light : bright}"/>
      <path d="M-52-30L0 0v60l-52-30z" fill="${middle}"/><path d="M52-30L0 0v60l52-30z" fill="${shade}"/>
    </g>`,
      )
      .join("")}
    <path d="M150 12l12 20h-24z" fill="${light}"/>`,

  crane: ([night, shade, middle, bright, light]) => `
    ${sky(light, bright)}
    <circle cx="150" cy="160" r="88" fill="${middle}"/>
    <path d="M30 132c50-8 86 8 116 50 18-50 60-86 128-92-30 30-44 62-74 92l62 18c-50 12-84 14-112 4-20 34-44 54-84 64 26-26 36-46 40-74-32-10-54-32-76-62z" fill="${night}"/>
    <path d="M146 182c18-50 60-86 128-92-50 22-88 56-104 100z" fill="${shade}"/>
    ${ridge(bright, 61, 312, 24)}${ridge(shade, 12, 352, 18)}`,
} satisfies Record<string, Scene>;

/**
 * Returns the picture as a data URI, so an image source can use it with no file to load. Equal
 * arguments give an equal string, since the scenes draw their randomness from fixed seeds.
 */
export function drawCover(scene: keyof typeof scenes, palette: Palette): string {
  // The xmlns is required because the SVG is loaded as an image of its own. That also keeps ids
  // such as "sky" and "sun" from clashing between covers on one page.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${scenes[scene](palette)}</svg>`;
  // Runs of whitespace shrink to one space to shorten the URI. Encoding is needed because a bare #
  // in a colour or in url(#sky) would start the URI's fragment and cut the picture short.
  return `data:image/svg+xml,${encodeURIComponent(svg.replace(/\s+/g, " "))}`;
}

/**
 * With x2 at 0 and y2 at 1 the gradient runs straight down instead of SVG's default left to right.
 */
function sky(top: string, bottom: string): string {
  return `<linearGradient id="sky" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>
    <path d="M0 0h${width}v${height}H0z" fill="url(#sky)"/>`;
}

/**
 * Scatters dots over the full width but only down to depth, which keeps them out of the ground:
 * 170 confines them to the upper part, 400 covers the picture.
 */
function stars(color: string, seed: number, count: number, depth: number): string {
  const random = randomNumbers(seed);
  const dots = Array.from({ length: count }, () => {
    // The three draws happen in a fixed order, so an extra draw here would move the stars in every
    // scene that has them. The radius falls between 0.7 and 2.2.
    const [x, y, size] = [random() * width, random() * depth, 0.7 + random() * 1.5];
    return `<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="${size.toFixed(1)}"/>`;
  });
  return `<g fill="${color}" opacity=".85">${dots.join("")}</g>`;
}

/**
 * Nine points, 37.5 apart, reach exactly from the left edge to the right, then the shape closes
 * along the bottom. Even points dip below the baseline and odd ones rise above it, by 30 to 100
 * percent of the relief: with baseline 236 and relief 46, peaks lie between 190 and about 222,
 * dips between about 250 and 282.
 */
function ridge(color: string, seed: number, baseline: number, relief: number): string {
  const random = randomNumbers(seed);
  const points = Array.from({ length: 9 }, (_, index) => {
    const y = baseline + (index % 2 ? -1 : 1) * relief * (0.3 + random() * 0.7);
    return `L${((index * width) / 8).toFixed(0)} ${y.toFixed(0)}`;
  });
  return `<path d="M0 ${height}${points.join("")}V${height}z" fill="${color}"/>`;
}

/**
 * One repeat is a crest and its mirrored trough, 80 wide. A quadratic curve reaches half the
 * height of its control point, hence swell times two. Seven repeats span 560, so even a start 60
 * left of the edge still passes 300.
 */
function wave(color: string, y: number, swell: number, offset: number): string {
  const crests = Array.from({ length: 7 }, () => `q20-${swell * 2} 40 0t40 0`).join("");
  return `<path d="M${-offset} ${y}${crests}V${height}H0z" fill="${color}"/>`;
}

/**
 * A seeded generator rather than Math.random, so a cover looks the same on each load. Every call
 * to randomNumbers keeps its own state, and scenes do not disturb one another.
 */
function randomNumbers(seed: number): () => number {
  let state = seed * 2654435761;
  return () => {
    // Math.imul keeps the low 32 bits that an ordinary product would round away. The final >>> 0
    // makes the state non-negative, so dividing by 2 ** 32 gives a number from 0 up to but not
    // including 1.
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 3266489917) >>> 0;
    return state / 2 ** 32;
  };
}

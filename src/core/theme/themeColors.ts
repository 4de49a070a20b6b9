/** The page's palette for code that draws: charts can't use style classes. `theme.css` holds the same values. */

const SHADES = [50, 100, 200, 300, 400, 500, 600, 700, 800, 900, 950] as const

type Shade = (typeof SHADES)[number]
type ColorScale = Readonly<Record<Shade, string>>

/**
 * Pairs colours with shades by position: in `blue` the sixth word, `4285f4`, becomes shade 500. A
 * list needs eleven colours without `#`, parted by single blanks. The cast hides a miscount from
 * the type checker: a missing colour would leave its shade undefined.
 */
const scale = (colors: string) =>
  Object.fromEntries(colors.split(' ').map((color, index) => [SHADES[index], `#${color}`])) as ColorScale

/**
 * One scale under two names, so `primary` and `blue` can't drift apart in code.
 */
const blue = scale('e8f4ff d1e9ff b3dcff 84c5ff 5eaaff 4285f4 2463d9 1d4faf 1a4090 1b3876 142549')

export const THEME_COLORS = {
  gray: scale('f8f9fa f1f3f5 eff2f7 dee2e6 adb5bd 74788d 495057 343a40 2a3042 212529 1a1d29'),
  primary: blue,
  blue,
  green: scale('e8fcf4 cff8e6 a3f0cd 6be4af 34d294 34c38f 2aa876 24875f 206c4d 1d5940 0e3225'),
  red: scale('fef2f2 fee5e5 fecdcd fda8a8 fb7c7c f46a6a e84545 c93232 a62c2c 892a2a 4b1212'),
  orange: scale('fff7ed ffecd6 fed5ad fcb579 fa8d43 f1734f e25527 bb3e1c 95341c 792d1b 41150c'),
  yellow: scale('fffbeb fef4d1 fde6a3 fcd06a fac03f f1b44c e09112 ba6f0c 96560f 7b4710 472505'),
  cyan: scale('e8f7fe d1effd a8dffc 73c9f9 50b7f6 50a5f1 3d82ce 2d67a8 275689 244772 182d4c'),
  indigo: scale('f3f1ff e8e5ff d4cfff b7a9ff 9478ff 7755f5 564ab1 4d3aa0 413183 372a6c 211948'),
  purple: scale('faf5ff f3ebff e9d7fe d8b4fe be84fc a05ff7 8944e8 6f42c1 5e35a3 4e2e85 30195a'),
  sky: scale('f0f9ff e0f2fe bae6fd 7dd3fc 38bdf8 0ea5e9 0284c7 0369a1 075985 0c4a6e 082f49'),
  amber: scale('fffbeb fef3c7 fde68a fcd34d fbbf24 f59e0b d97706 b45309 92400e 78350f 451a03'),
  pink: scale('fdf2f8 fce7f3 fbcfe8 f9a8d4 f472b6 ec4899 db2777 be185d 9d174d 831843 500724'),
  teal: scale('f0fdfa ccfbf1 99f6e4 5eead4 2dd4bf 14b8a6 0d9488 0f766e 115e59 134e4a 042f2e'),
  emerald: scale('ecfdf5 d1fae5 a7f3d0 6ee7b7 34d399 10b981 059669 047857 065f46 064e3b 022c22'),
} as const

/**
 * Violet has only these two shades, so it isn't built with `scale`. The test beside this module
 * compares `colors` with `theme.css`, so a colour added here has to be added there as well.
 */
const theme = {
  colors: { ...THEME_COLORS, violet: { 800: '#5b21b6', 900: '#4c1d95' } },
  margin: { 1: '0.25rem', 2: '0.5rem', 3: '0.75rem', 4: '1rem' },
  width: { 2: '0.5rem', 3: '0.75rem', 4: '1rem' },
  height: { 2: '0.5rem', 3: '0.75rem', 4: '1rem' },
  borderRadius: { sm: '3px', md: '4px', lg: '6px' },
} as const

/**
 * Hands out the same object each time; `as const` guards it only at compile time, so a caller must
 * not change it.
 */
export const getThemeConfig = () => theme

/** What charts draw beside their data. */
export const CHART_COLORS = {
  textColor: { dark: '#878e9d', light: THEME_COLORS.gray[500] },
  gridColor: { dark: '#262a33', light: THEME_COLORS.gray[300] },
  tooltipTitleColor: { dark: '#e4e7ec', light: THEME_COLORS.gray[900] },
  tooltipBodyColor: { dark: '#a8afbc', light: THEME_COLORS.gray[600] },
  tooltipBgColor: { dark: '#1d2027', light: '#ffffff' },
  tooltipBorderColor: { dark: '#3b404c', light: THEME_COLORS.gray[300] },
} as const

/** `#4285f4` gives `66, 133, 244`, ready for `rgba(…, alpha)`. */
export function hexToRgbTriplet(hex: string) {
  // The offsets skip the `#` and take two digits each. The short form doesn't work: `#fff` would
  // give `255, 15, NaN`.
  return [1, 3, 5].map(start => Number.parseInt(hex.slice(start, start + 2), 16)).join(', ')
}

/** A gradient that rises with the chart: stop 0 lies on its lower edge, stop 1 on its upper one. */
export function createChartGradient(
  context: CanvasRenderingContext2D,
  area: { top: number; bottom: number },
  stops: { stop: number; color: string }[],
) {
  // Canvas heights grow downwards, hence the start at `bottom`. With a bottom of 300 and a top of
  // 20, stop 0.5 lies at 160.
  const gradient = context.createLinearGradient(0, area.bottom, 0, area.top)
  // The canvas throws for a stop outside 0 to 1.
  for (const { stop, color } of stops) gradient.addColorStop(stop, color)
  return gradient
}

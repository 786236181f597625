// The seven looks a diagram can have. They are constant: nobody stores or edits them.
export interface MapTheme {
  /**
   * Matched exactly and case-sensitively by `getTheme`: `dark` finds its look, while `Dark` gets
   * the first one. With duplicate ids the earlier entry would win.
   */
  id: string
  name: string
  background: string
  /** `tint`: shapes are filled with their own colour; `fixed`: with `fill`. */
  fillMode: 'tint' | 'fixed'
  /**
   * Required in both modes, so the `tint` looks carry a value here too.
   */
  fill: string
  /**
   * From 0 to 1. The `fixed` looks are all opaque at 1; the `tint` ones range from 0.12 to 0.9.
   */
  fillOpacity: number
  /** `shape`: outlines in the shape's own colour; `fixed`: in `stroke`. */
  strokeMode: 'shape' | 'fixed'
  stroke: string
  /**
   * Can be 0, as in Vivid, so a fallback for it has to test for undefined and not for a falsy
   * value.
   */
  strokeWidth: number
  /**
   * Has to be legible on the filled shape: Vivid sets white text on a white background and relies
   * on its 0.9 fill for contrast.
   */
  textColor: string
  fontFamily: string
  /**
   * Label wrapping depends on it: at 12, a box 100 wide holds floor(100 / (12 * 0.52)) = 16 units
   * a line, and each line is 12 * 1.25 = 15 high.
   */
  fontSize: number
  /**
   * Set apart from `stroke`: the two are equal in Pastel but differ in Blueprint.
   */
  line: string
  lineWidth: number
  grid: string
  /** Swatches of the colour choosers. */
  palette: readonly string[]
}

/**
 * The double quotes around the name with spaces are part of the value, so it must be escaped
 * before it goes into an SVG attribute, as `attributes` in `text.ts` does.
 */
export const SYSTEM_FONT = 'Inter, -apple-system, "Segoe UI", system-ui, sans-serif'

/** The first one also stands for every id that names none. */
export const THEMES: readonly [MapTheme, ...MapTheme[]] = [
  {
    id: 'ombrix',
    name: 'Ombrix',
    background: '#ffffff',
    fillMode: 'tint',
    fill: '#ffffff',
    fillOpacity: 0.12,
    strokeMode: 'shape',
    stroke: '#2563eb',
    strokeWidth: 2,
    textColor: '#1c1917',
    fontFamily: SYSTEM_FONT,
    fontSize: 12,
    line: '#64748b',
    lineWidth: 1.5,
    grid: '#e7e5e4',
    palette: ['#2563eb', '#16a34a', '#d97706', '#dc2626', '#7c3aed', '#0891b2', '#475569', '#db2777', '#65a30d', '#0f172a'],
  },
  {
    id: 'classic',
    name: 'Classic',
    background: '#ffffff',
    fillMode: 'fixed',
    fill: '#ffffff',
    fillOpacity: 1,
    strokeMode: 'fixed',
    stroke: '#1f2937',
    strokeWidth: 1.5,
    textColor: '#111827',
    fontFamily: 'Arial, Helvetica, sans-serif',
    fontSize: 12,
    line: '#1f2937',
    lineWidth: 1.25,
    grid: '#e5e7eb',
    palette: ['#1f2937', '#6b7280', '#2563eb', '#16a34a', '#dc2626', '#f59e0b', '#ffffff', '#f3f4f6'],
  },
  {
    id: 'pastel',
    name: 'Pastel',
    background: '#fffdf8',
    fillMode: 'tint',
    fill: '#ffffff',
    fillOpacity: 0.28,
    strokeMode: 'shape',
    stroke: '#94a3b8',
    strokeWidth: 1.5,
    textColor: '#334155',
    fontFamily: SYSTEM_FONT,
    fontSize: 12,
    line: '#94a3b8',
    lineWidth: 1.5,
    grid: '#f1ece2',
    palette: ['#93c5fd', '#86efac', '#fcd34d', '#fca5a5', '#c4b5fd', '#67e8f9', '#f9a8d4', '#cbd5e1'],
  },
  {
    id: 'vivid',
    name: 'Vivid',
    background: '#ffffff',
    fillMode: 'tint',
    fill: '#ffffff',
    fillOpacity: 0.9,
    strokeMode: 'shape',
    stroke: '#2563eb',
    strokeWidth: 0,
    textColor: '#ffffff',
    fontFamily: SYSTEM_FONT,
    fontSize: 12,
    line: '#334155',
    lineWidth: 2,
    grid: '#e7e5e4',
    palette: ['#2563eb', '#16a34a', '#ea580c', '#dc2626', '#9333ea', '#0891b2', '#db2777', '#0f172a'],
  },
  {
    id: 'blueprint',
    name: 'Blueprint',
    background: '#0b3a6b',
    fillMode: 'fixed',
    fill: '#0b3a6b',
    fillOpacity: 1,
    strokeMode: 'fixed',
    stroke: '#e0f2fe',
    strokeWidth: 1.5,
    textColor: '#e0f2fe',
    fontFamily: '"SF Mono", Menlo, Consolas, monospace',
    fontSize: 12,
    line: '#bae6fd',
    lineWidth: 1.25,
    grid: '#13497f',
    palette: ['#e0f2fe', '#7dd3fc', '#fde68a', '#fca5a5', '#86efac', '#c4b5fd'],
  },
  {
    id: 'dark',
    name: 'Dark',
    background: '#16171c',
    fillMode: 'tint',
    fill: '#16171c',
    fillOpacity: 0.22,
    strokeMode: 'shape',
    stroke: '#60a5fa',
    strokeWidth: 2,
    textColor: '#ecebf3',
    fontFamily: SYSTEM_FONT,
    fontSize: 12,
    line: '#a3a2b0',
    lineWidth: 1.5,
    grid: '#2a2b33',
    palette: ['#60a5fa', '#4ade80', '#fbbf24', '#f87171', '#a78bfa', '#22d3ee', '#f472b6', '#e5e7eb'],
  },
  {
    id: 'mono',
    name: 'Monochrome',
    background: '#ffffff',
    fillMode: 'fixed',
    fill: '#f5f5f4',
    fillOpacity: 1,
    strokeMode: 'fixed',
    stroke: '#44403c',
    strokeWidth: 1.5,
    textColor: '#1c1917',
    fontFamily: SYSTEM_FONT,
    fontSize: 12,
    line: '#57534e',
    lineWidth: 1.5,
    grid: '#e7e5e4',
    palette: ['#1c1917', '#44403c', '#78716c', '#a8a29e', '#d6d3d1', '#f5f5f4', '#ffffff'],
  },
]

/**
 * An undefined or unknown id matches nothing and falls back to the first look; the tuple type of
 * `THEMES` guarantees that there is one. The result is the shared object itself, not a copy, so
 * changing it would change the look for every later caller.
 */
export const getTheme = (id?: string): MapTheme => THEMES.find((theme) => theme.id === id) ?? THEMES[0]

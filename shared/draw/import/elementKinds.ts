// Which elements of an SVG file become objects, and what is said of the others.
import type { SvgElement } from './tree.ts'

const NEVER_DRAWN: ReadonlySet<string> = new Set([
  ...['defs', 'symbol', 'linearGradient', 'radialGradient', 'pattern', 'clipPath', 'mask', 'marker', 'filter', 'stop', 'view'],
  ...['title', 'desc', 'metadata', 'style', 'cursor', 'font', 'font-face', 'color-profile', 'hatch', 'solidColor', 'meshgradient'],
])
const ANIMATIONS: ReadonlySet<string> = new Set([
  ...['animate', 'animateColor', 'animateMotion', 'animateTransform', 'set', 'mpath', 'discard'],
])
const SUPPORTED: ReadonlySet<string> = new Set([
  ...['g', 'a', 'switch', 'svg', 'use', 'text', 'image', 'foreignObject'],
  ...['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon'],
])
export const isCandidate = ({ isSvg, name }: SvgElement): boolean =>
  isSvg && (SUPPORTED.has(name) || ANIMATIONS.has(name) || name === 'script')

/** Whether a `switch` may show it. */
export const passesSwitch = (element: SvgElement): boolean => {
  const language = element.get('systemLanguage')
  if (element.get('requiredExtensions')?.trim()) return false
  return language === undefined || language.split(',').some((one) => /^en\b/i.test(one.trim()))
}

type Note = (key: string, one: string, many: string, loss?: boolean) => void

/** Whether anything can be made of such an element; where something is lost, `note` is told. */
export function isDrawn(name: string, note: Note): boolean {
  if (NEVER_DRAWN.has(name)) return false
  if (name === 'script') {
    note(
      'script',
      '1 script was removed; nothing in an imported file is ever run.',
      '{n} scripts were removed; nothing in an imported file is ever run.',
      false,
    )
    return false
  }
  if (ANIMATIONS.has(name)) {
    note(
      'anim',
      '1 animation was not imported (OmbrixDraw artwork is still).',
      '{n} animations were not imported (OmbrixDraw artwork is still).',
    )
    return false
  }
  if (!SUPPORTED.has(name)) {
    note(
      `unknown:${name}`,
      `1 <${name}> element is not supported and was not imported.`,
      `{n} <${name}> elements are not supported and were not imported.`,
    )
    return false
  }
  return true
}

// The style of an element: what it has from its ancestors, its attributes, and the rules that hold for it.
import { parseSvgLength } from './lengths.ts'
import { cascadeDeclarations, type SvgStyleSheets } from './sheets.ts'
import type { SvgElement } from './tree.ts'

export const INHERITED: ReadonlySet<string> = new Set([
  ...['fill', 'fill-opacity', 'fill-rule', 'clip-rule', 'color', 'visibility', 'paint-order'],
  ...['stroke', 'stroke-opacity', 'stroke-width', 'stroke-linecap', 'stroke-linejoin', 'stroke-miterlimit'],
  ...['stroke-dasharray', 'stroke-dashoffset', 'marker-start', 'marker-mid', 'marker-end'],
  ...['font-family', 'font-weight', 'font-style', 'text-anchor', 'letter-spacing', 'white-space', 'writing-mode', 'dominant-baseline'],
  ...['shape-rendering', 'image-rendering', 'text-rendering'],
])
const OWN: ReadonlySet<string> = new Set([
  ...['opacity', 'display', 'clip-path', 'mask', 'filter', 'vector-effect', 'stop-color', 'stop-opacity'],
  ...['text-decoration', 'overflow', 'font-size', 'transform-origin'],
])
const isPresentation = (name: string): boolean => INHERITED.has(name) || OWN.has(name)

const NONE: ReadonlyMap<string, string> = new Map()

export class SvgComputedStyle {
  /** What the content of the element begins with. */
  readonly inherited: ReadonlyMap<string, string>
  readonly #own: ReadonlyMap<string, string>
  readonly fontSize: number
  /** What "rem" counts in. */
  readonly rootFontSize: number

  constructor(inherited: ReadonlyMap<string, string> = NONE, own: ReadonlyMap<string, string> = NONE, fontSize = 16, rootFontSize = 16) {
    this.inherited = inherited
    this.#own = own
    this.fontSize = fontSize
    this.rootFontSize = rootFontSize
  }
  get(name: string): string | undefined {
    return this.#own.get(name) ?? this.inherited.get(name)
  }
  /** A property that says "none" is as good as one that is not there. */
  has(name: string): boolean {
    const value = this.get(name)
    return value !== undefined && value !== 'none'
  }
}
export const INITIAL_STYLE = new SvgComputedStyle()

type SetProperty = (name: string, value: string) => void
const FONT =
  /^((?:(?:italic|oblique|normal|small-caps|bold|bolder|lighter|[1-9]00)\s+)*)([\d.]+(?:px|pt|em|rem|%|mm|cm|in|pc)?)(?:\s*\/\s*\S+)?\s+(.+)$/is
export function expandFontShorthand(value: string, set: SetProperty): void {
  const match = FONT.exec(value.trim())
  if (!match) return
  const [, words = '', size = '', family = ''] = match
  for (const word of words.toLowerCase().split(/\s+/)) {
    if (word === 'italic' || word === 'oblique') set('font-style', word)
    else if (/^(?:bold|bolder|lighter|\d00)$/.test(word)) set('font-weight', word)
  }
  set('font-size', size)
  set('font-family', family)
}

const SIZES: Readonly<Record<string, number>> = {
  'xx-small': 9,
  'x-small': 10,
  small: 13,
  medium: 16,
  large: 18,
  'x-large': 24,
  'xx-large': 32,
}
const MOST_SIZE = 100_000
function fontSizeOf(value: string | undefined, parent: number, rootFontSize: number): number {
  if (value === undefined || value === 'inherit') return parent
  const share = /^([\d.+-]+)\s*%$/.exec(value)
  const size = share
    ? (parent * (Number(share[1]) || 100)) / 100
    : Object.hasOwn(SIZES, value)
      ? SIZES[value]
      : parseSvgLength(value, 'other', { vw: 0, vh: 0, fontSize: parent, rootFontSize })
  return size !== undefined && size > 0 && size < MOST_SIZE ? size : parent
}

export function computeStyle(element: SvgElement, parent: SvgComputedStyle, sheets: SvgStyleSheets): SvgComputedStyle {
  let inherited: Map<string, string> | undefined
  let own: Map<string, string> | undefined
  let size: string | undefined
  const put = (name: string, value: string | undefined) => {
    if (INHERITED.has(name)) {
      inherited ??= new Map(parent.inherited)
      if (value === undefined) inherited.delete(name)
      else inherited.set(name, value)
      return
    }
    own ??= new Map()
    if (value === undefined) own.delete(name)
    else own.set(name, value)
  }
  const apply: SetProperty = (name, given) => {
    const value = given.trim()
    if (name === 'font-size') size = value
    else if (name === 'font') expandFontShorthand(value, apply)
    else if (name === 'marker') for (const place of ['start', 'mid', 'end']) apply(`marker-${place}`, value)
    else put(name, value === 'inherit' ? parent.get(name) : value)
  }
  for (const { name, space, value } of element.attributes) {
    if (space === '' && isPresentation(name)) apply(name, value)
    else if (space === 'xml' && name === 'space' && value === 'preserve') apply('white-space', 'pre')
  }
  for (const [name, value] of cascadeDeclarations(element, sheets)) apply(name, value)
  const fontSize = fontSizeOf(size, parent.fontSize, parent.rootFontSize)
  return new SvgComputedStyle(inherited ?? parent.inherited, own, fontSize, element.parent ? parent.rootFontSize : fontSize)
}

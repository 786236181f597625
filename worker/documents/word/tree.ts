// Markup as a tree, and what Word's own markup can hold of it.
import { parseDocument } from 'htmlparser2'
import { hexColor } from '../ooxml.ts'

export type Node = ReturnType<typeof parseDocument>['children'][number]
export type Element = Extract<Node, { attribs: Record<string, string> }>

export const parseMarkup = (html: string): Node[] => parseDocument(html).children
export const isElement = (node: Node | undefined): node is Element => !!node && 'attribs' in node
export const childrenOf = (node: Element): Node[] => node.children as Node[]
export const elementsOf = (node: Element): Element[] => childrenOf(node).filter(isElement)
export const textOf = (node: Node): string =>
  'data' in node && node.type === 'text' ? node.data : isElement(node) ? childrenOf(node).map(textOf).join('') : ''

/** The rules of a style attribute. */
export function stylesOf({ attribs }: Element): ReadonlyMap<string, string> {
  const rules = (attribs.style ?? '').split(';').map((rule) => {
    const at = rule.indexOf(':')
    return [rule.slice(0, at).trim().toLowerCase(), rule.slice(at + 1).trim()] as const
  })
  return new Map(rules)
}

// ── highlights: Word has a few strong colours, documents have pale ones ──────
const HIGHLIGHTS = { yellow: 'fdf0c4', green: 'bbf7d0', cyan: 'a5f3fc', magenta: 'fbcfe8', red: 'fecaca', lightGray: 'f5f5f4' } as const
export type HighlightName = keyof typeof HIGHLIGHTS

export function highlightName(color: string | undefined): HighlightName {
  const [r = 0, g = 0, b = 0] = (hexColor(color)?.match(/../g) ?? []).map((channel) => Number.parseInt(channel, 16))
  const most = Math.max(r, g, b)
  const range = most - Math.min(r, g, b)
  if (!color || !hexColor(color)) return 'yellow'
  if (range < 12) return 'lightGray'
  const sixth = most === r ? (((g - b) / range) % 6) + (g < b ? 6 : 0) : most === g ? (b - r) / range + 2 : (r - g) / range + 4
  const hue = sixth * 60
  if (hue < 15 || hue >= 345) return 'red'
  // Its strong blue hides dark words.
  return hue < 75 ? 'yellow' : hue < 165 ? 'green' : hue < 260 ? 'cyan' : 'magenta'
}
export const highlightColor = (name: string): string => `#${HIGHLIGHTS[name as HighlightName] ?? HIGHLIGHTS.lightGray}`
export const HIGHLIGHT_NAMES = Object.keys(HIGHLIGHTS)

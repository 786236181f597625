// Labels as SVG text. There are no font metrics here: a line's width is
// estimated from its characters, the same way in the core and in the window.
import { fmt } from '../numbers.ts'
import type { ShapeTextBox } from '../shapes/kit.ts'
import { esc, type ResolvedNodeStyle } from '../styles.ts'

export const LINE_HEIGHT = 1.25

/** Texts of these alone have one code unit a character, all about equally wide. */
const PLAIN = /^[\t\n\r -\u02ff\u2010-\u2027]*$/
const WIDE =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6\u{1f000}-\u{1ffff}\u{20000}-\u{3ffff}]/u
const segmenter = new Intl.Segmenter()
const characters = (text: string): string[] => (PLAIN.test(text) ? [...text] : Array.from(segmenter.segment(text), (part) => part.segment))

/** Length in ordinary characters; those of East Asia and pictures count twice. */
export function textUnits(text: string): number {
  if (PLAIN.test(text)) return text.length
  return characters(text).reduce((sum, character) => sum + (WIDE.test(character) ? 2 : 1), 0)
}

/** The longest beginning of at most `max` units (at least one character), and the rest. */
function breakAt(text: string, max: number): [head: string, rest: string] {
  if (PLAIN.test(text)) return [text.slice(0, max), text.slice(max)]
  let [head, units] = ['', 0]
  for (const character of characters(text)) {
    units += WIDE.test(character) ? 2 : 1
    if (units > max && head) break
    head += character
  }
  return [head, text.slice(head.length)]
}

/** The label's lines. A text that does not fit ends in an ellipsis. */
export function wrapText(label: string, widthPx: number, fontSize: number, maxLines: number): string[] {
  const max = Math.max(3, Math.floor(widthPx / (fontSize * 0.52)))
  const most = Math.max(1, maxLines)
  const lines: string[] = []
  for (const paragraph of label.split(/\r?\n/)) {
    // What follows the last visible line is not looked at.
    if (lines.length > most) break
    let line = ''
    for (const word of paragraph.split(/\s+/)) {
      if (line && word && textUnits(line) + 1 + textUnits(word) > max) {
        lines.push(line)
        line = word
      } else if (word) line = line ? `${line} ${word}` : word
      while (textUnits(line) > max) {
        const [head, rest] = breakAt(line, max)
        lines.push(head)
        line = rest
      }
    }
    // An empty paragraph is an empty line; nothing remains of one whose last word was cut to its end.
    if (line || !paragraph.trim()) lines.push(line)
  }
  if (lines.length <= most) return lines
  const last = lines[most - 1] ?? ''
  return [...lines.slice(0, most - 1), `${textUnits(last) < max ? last : breakAt(last, max - 1)[0]}…`]
}

type TextStyle = Pick<
  ResolvedNodeStyle,
  'fontFamily' | 'fontSize' | 'bold' | 'italic' | 'underline' | 'strike' | 'textColor' | 'textAlign' | 'vAlign'
>

function attributes(style: TextStyle, anchor: string, weight = style.bold ? 700 : 500): string {
  const decoration = [style.underline && 'underline', style.strike && 'line-through'].filter(Boolean).join(' ')
  return [
    `font-family="${esc(style.fontFamily)}" font-size="${style.fontSize}" font-weight="${weight}"`,
    style.italic ? ' font-style="italic"' : '',
    decoration ? ` text-decoration="${decoration}"` : '',
    ` fill="${esc(style.textColor)}" text-anchor="${anchor}" dominant-baseline="central"`,
  ].join('')
}

/** The label in a rectangle; `vertical` writes it unwrapped and turned, as swimlanes do. */
export function textBlock(text: string, rect: ShapeTextBox, style: TextStyle, { vertical = false } = {}): string {
  if (!text) return ''
  const { fontSize, textAlign, vAlign } = style
  const [cx, cy] = [fmt(rect.x + rect.w / 2), fmt(rect.y + rect.h / 2)]
  if (vertical) {
    const line = text.replace(/\s+/g, ' ').trim()
    return `<text x="${cx}" y="${cy}" transform="rotate(-90 ${cx} ${cy})" ${attributes(style, 'middle', 600)}>${esc(line)}</text>`
  }
  const height = LINE_HEIGHT * fontSize
  const lines = wrapText(text, Math.max(8, rect.w), fontSize, Math.floor(rect.h / height))
  const spare = rect.h - lines.length * height
  const top = rect.y + height / 2 + (vAlign === 'top' ? 0 : vAlign === 'bottom' ? spare : spare / 2)
  const anchor = { left: 'start', center: 'middle', right: 'end' }[textAlign]
  const x = textAlign === 'left' ? fmt(rect.x + 2) : textAlign === 'right' ? fmt(rect.x + rect.w - 2) : cx
  const shared = attributes(style, anchor)
  return lines.map((line, i) => (line ? `<text x="${x}" y="${fmt(top + i * height)}" ${shared}>${esc(line)}</text>` : '')).join('')
}

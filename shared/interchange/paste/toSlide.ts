// Whatever arrives, as elements of a slide, from their common corner on.
import { readContent } from '../../design/copies.ts'
import { toSlideElements } from '../../design/interchange.ts'
import { newId } from '../../newId.ts'
import { sanitizeCellFormat } from '../../sheets/sanitise.ts'
import { boundsOf, moveElement } from '../../slides/arrange.ts'
import { isSlideElement } from '../../slides/deck.ts'
import { resolveTheme } from '../../slides/themes.ts'
import { type CellLook, SLIDE_H, SLIDE_W, type SlideElement, type TableElement } from '../../slides/types.ts'
import { isPlainColour } from '../../writing/headingStyles.ts'
import { isNumeric } from '../cells/look.ts'
import { normaliseLines, paragraphNode, pickBestForm, type RowsForm } from '../forms.ts'
import { cameAsPicture, joinLosses, lossesOf, pictureFrom } from '../losses.ts'
import { addressOfSvg, fitInto, linkText } from './pictures.ts'
import { explainInsertRefusal, nothingToInsert } from './refusals.ts'
import { docNodesToSlideParagraphs, textBoxOf } from './slideText.ts'
import type { BodyOf, Conversion, Converted, Incoming } from './types.ts'

const fresh = <E extends object>(element: E): SlideElement => ({ ...element, id: newId(), z: 1 }) as unknown as SlideElement

export const pictureElement = (src: string, alt: string, size: { width: number; height: number }, isSized = true): SlideElement =>
  fresh({
    type: 'image',
    src,
    ...(alt && { alt }),
    x: 0,
    y: 0,
    w: size.width,
    h: size.height,
    fit: 'contain',
    ...(isSized && { lockAspect: true, naturalW: size.width, naturalH: size.height }),
  })

export function tableElement({ rows, header }: RowsForm, { w, h }: { w: number; h: number }): SlideElement {
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 1)
  const cells = rows.map((row) => Array.from({ length: width }, (_, at) => row[at] ?? ''))
  const tallest = Math.round(0.9 * h)
  const fontSize = cells.length * 40 > tallest ? Math.max(9, Math.floor(tallest / cells.length / 1.9)) : width > 6 ? 14 : 18
  return fresh({
    type: 'table',
    x: 0,
    y: 0,
    w: Math.round(Math.min(0.9 * w, Math.max(Math.min(400, 0.9 * w), width * 180))),
    h: Math.min(tallest, cells.length * 40),
    cells,
    headerRow: header,
    fontSize,
  })
}

/** Of the words in each cell; figures stand on the right, as in a sheet. */
function looksOfWords(rows: readonly (readonly string[])[], formats: BodyOf<'sheet'>['formats'] = {}): Pick<TableElement, 'looks'> {
  const looks = rows.flatMap((row, r) =>
    row.flatMap((text, c): [string, CellLook][] => {
      const { bold, italic, underline, color, align = isNumeric(text) ? 'right' : 'left' } = sanitizeCellFormat(formats[`${r},${c}`]) ?? {}
      const look: CellLook = {
        ...(bold && { bold }),
        ...(italic && { italic }),
        ...(underline && { underline }),
        ...(isPlainColour(color) && { color }),
        ...(align !== 'left' && { align }),
      }
      return Object.keys(look).length ? [[`${r},${c}`, look]] : []
    }),
  )
  return looks.length ? { looks: Object.fromEntries(looks) } : {}
}

/** Colours and merged cells, which tables of a slide have too. */
function looksOfCells({ formats = {}, merges = [], rows, colWidths }: BodyOf<'sheet'>) {
  const fills = Object.entries(formats).flatMap(([key, format]) => {
    const bg = sanitizeCellFormat(format)?.bg
    return bg && isPlainColour(bg) ? [[key, bg] as const] : []
  })
  const joined = merges.filter(({ r1, c1, r2, c2 }) => r2 >= r1 && c2 >= c1 && r2 < rows.length)
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 0)
  return {
    ...(fills.length && { fills: Object.fromEntries(fills) }),
    ...(joined.length && { merges: joined.map(({ r1, c1, r2, c2 }) => ({ r: r1, c: c1, rows: r2 - r1 + 1, cols: c2 - c1 + 1 })) }),
    ...(colWidths && { columnWidths: Array.from({ length: width }, (_, c) => colWidths[c] ?? 100) }),
  }
}

export function placedAtCorner(elements: readonly SlideElement[]): SlideElement[] {
  const { x, y } = boundsOf(elements) ?? { x: 0, y: 0 }
  return elements.map((element) => moveElement(element, -x, -y))
}

/** For a slide and for a page alike, where there is nothing that only one of them has. */
export function elementsOf({
  body,
  forms,
  verb,
  size = { w: SLIDE_W, h: SLIDE_H },
  theme = resolveTheme(null),
}: Incoming): { elements: SlideElement[]; lossy: string[] } | null {
  const best = pickBestForm(forms, ['rows', 'docNodes', 'image', 'svg', 'text', 'link'])
  const room = { width: Math.round(0.8 * size.w), height: Math.round(0.8 * size.h) }
  switch (best?.kind) {
    case 'rows': {
      if (!best.value.rows.length) return null
      const { rows, looks } = best.value
      const cells = body?.kind === 'sheet' ? body : looks && { kind: 'sheet' as const, rows, ...looks }
      const element = tableElement(best.value, size)
      const own = { ...element, ...looksOfWords(rows, cells?.formats), ...(cells && looksOfCells(cells)) }
      return { elements: [own], lossy: [...best.lossy] }
    }
    case 'docNodes': {
      const [only] = best.value
      // A picture alone is a picture; among words it would have to be left out.
      if (best.value.length === 1 && only?.type === 'image' && only.attrs?.src) {
        const width = Number(only.attrs.width) || 480
        return {
          elements: [
            pictureElement(String(only.attrs.src), String(only.attrs.alt ?? ''), { width, height: Math.round(width * 0.66) }, false),
          ],
          lossy: [],
        }
      }
      const { paragraphs, lossy } = docNodesToSlideParagraphs(best.value, theme)
      if (!paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim()))) return null
      const { box, cut } = textBoxOf(paragraphs, theme, size)
      return { elements: [fresh(box)], lossy: joinLosses(best.lossy, lossy, cut ? ['Only the beginning of a long text came along.'] : []) }
    }
    case 'image': {
      const { src, alt = '', width, height } = best.value
      const isSized = !!width && !!height
      return {
        elements: [pictureElement(src, alt, fitInto({ width: width || 480, height: height || 320 }, room), isSized)],
        lossy: [...best.lossy],
      }
    }
    case 'svg': {
      const { app, width, height, vector } = best.value
      const note = body || !vector ? [cameAsPicture(app)] : []
      return {
        elements: [pictureElement(addressOfSvg(best.value), pictureFrom(app), fitInto({ width, height }, room))],
        lossy: joinLosses(note, best.lossy),
      }
    }
    case 'text':
    case 'link': {
      const text = best.kind === 'link' ? linkText(best.value) : normaliseLines(best.value).trim()
      if (!text) return null
      const { paragraphs } = docNodesToSlideParagraphs(text.split('\n').map(paragraphNode), theme)
      return { elements: [fresh(textBoxOf(paragraphs, theme, size).box)], lossy: [...best.lossy] }
    }
    default:
      return verb && null
  }
}

export const toSlide: Conversion<'slide'> = (incoming): Converted<'slide'> => {
  const { body, verb } = incoming
  const made = (elements: readonly SlideElement[], lossy: readonly string[] = []): Converted<'slide'> =>
    elements.length ? { ok: true, body: { kind: 'slide', elements: placedAtCorner(elements) }, lossy: [...lossy] } : nothingToInsert(verb)
  if (body?.kind === 'slide') return made(structuredClone(body.elements.filter(isSlideElement)))
  if (body?.kind === 'design') {
    const content = readContent(structuredClone(body))
    const elements = toSlideElements(content)
    return made(elements, lossesOf([elements.length < content.elements.length && 'linkedFrames']))
  }
  const found = elementsOf(incoming)
  return found ? made(found.elements, found.lossy) : explainInsertRefusal(body, 'slide', verb)
}

// Elements of a slide or a laid-out page in the forms of other places: their words as text, a table as rows, and a group of shapes as
// the picture that it is.
import { elementHtml } from '../../design/render/elementHtml.ts'
import { boundsOf, inFront, moveElement } from '../../slides/arrange.ts'
import { hasWords, paragraphText, type WordElement } from '../../slides/text.ts'
import type { Paragraph, SlideElement, TableElement } from '../../slides/types.ts'
import { type ClipboardForm, type DocNode, form, type SvgForm, tableNode } from '../forms.ts'
import { lossesOf } from '../losses.ts'
import { plainTextOfNodes } from '../nodes.ts'

/** Type from this size on, and above all the rest, is a heading. */
const HEADING = { least: 28, above: 1.25 }

/**
 * In a heading bold is dropped, while italic and underline stay. "a\nb" becomes text, break, text,
 * and an empty line adds only its break, so no text node is ever empty.
 */
function wordsOf({ runs }: Paragraph, isHeading: boolean): DocNode[] {
  return runs.flatMap(({ text, bold, italic, underline }): DocNode[] => {
    const marks = [
      ...(bold && !isHeading ? [{ type: 'bold' }] : []),
      ...(italic ? [{ type: 'italic' }] : []),
      ...(underline ? [{ type: 'underline' }] : []),
    ]
    return text
      .split('\n')
      .flatMap((line, at) => [
        ...(at ? [{ type: 'hardBreak' }] : []),
        ...(line ? [{ type: 'text', text: line, ...(marks.length && { marks }) }] : []),
      ])
  })
}
/**
 * The largest run decides. Runs without a size count as 0, so a paragraph with no sizes becomes a
 * heading only through the title role.
 */
const sizeOf = ({ runs }: Paragraph) => Math.max(0, ...runs.map(({ fontSize = 0 }) => fontSize))

/**
 * Turns a flat run of paragraphs with list levels into nested lists. `open` holds the lists that
 * can still grow, the outermost first and with rising levels; its nodes already hang in `blocks`,
 * so pushing an item there changes the result.
 */
function blocksOfText(element: WordElement, usual: number): DocNode[] {
  const { paragraphs } = element
  const isTitle = element.type === 'text' && element.styleRole === 'title'
  const blocks: DocNode[] = []
  const open: { type: string; level: number; node: DocNode }[] = []
  for (const paragraph of paragraphs) {
    const { listStyle = 'none', bulletLevel = 0, align } = paragraph
    // A blank paragraph is passed over before the lists are closed, so items on both sides of it
    // stay in one list.
    if (!paragraphText(paragraph).trim()) continue
    // Both limits have to be met: with a usual size of 24 the bar is 30, with 16 it would be 20
    // and the least of 28 decides.
    const isHeading = isTitle || (sizeOf(paragraph) >= HEADING.least && sizeOf(paragraph) >= usual * HEADING.above)
    const content = wordsOf(paragraph, isHeading)
    const attrs = align && align !== 'left' ? { textAlign: align } : {}
    if (listStyle === 'none') {
      open.length = 0
      blocks.push(
        isHeading
          ? { type: 'heading', attrs: { level: 2, ...attrs }, content }
          : { type: 'paragraph', ...(align && align !== 'left' && { attrs }), content },
      )
      continue
    }
    const type = listStyle === 'number' ? 'orderedList' : 'bulletList'
    // Closes what is deeper, and a list of the other kind on the same level. A numbered item on
    // level 0 after bullets on levels 0 and 1 closes both and starts a list of its own.
    while (open.length && ((open.at(-1)?.level ?? 0) > bulletLevel || (open.at(-1)?.level === bulletLevel && open.at(-1)?.type !== type)))
      open.pop()
    let list = open.at(-1)
    if (!list || list.level < bulletLevel) {
      const node: DocNode = { type, content: [] }
      // A deeper list belongs inside the last item of the list above it. A jump from level 0 to 2
      // still makes just one inner list.
      const item = list?.node.content?.at(-1)
      if (item) item.content = [...(item.content ?? []), node]
      else blocks.push(node)
      list = { type, level: bulletLevel, node }
      open.push(list)
    }
    list.node.content?.push({ type: 'listItem', content: [{ type: 'paragraph', content }] })
  }
  return blocks
}

/**
 * The rows are copied, so a form does not share its arrays with the element.
 */
const rowsOf = ({ cells, headerRow }: TableElement) => ({ rows: cells.map((row) => [...row]), header: headerRow === true })

/** From the top down, and from left to right where they stand side by side. */
const inReadingOrder = (elements: readonly SlideElement[]): SlideElement[] =>
  [...elements].sort((one, other) => {
    // Side by side means an overlap of more than half the lower height. With y 0 and h 100, an
    // element at y 60 with h 40 overlaps by 40, more than 20, so x decides; at y 90 the overlap is
    // 10 and y decides.
    const sideBySide = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y) > Math.min(one.h, other.h) / 2
    return sideBySide ? one.x - other.x : one.y - other.y
  })

function nodesOf(elements: readonly SlideElement[]): DocNode[] {
  const sizes = elements.flatMap((element) => (hasWords(element) ? element.paragraphs.map(sizeOf) : [])).sort((a, b) => a - b)
  // The lower middle of the sorted sizes: 16 and 40 give 16, so one large title does not become
  // the norm. Without any words it is 0.
  const usual = sizes[Math.floor((sizes.length - 1) / 2)] ?? 0
  return inReadingOrder(elements).flatMap((element): DocNode[] => {
    if (hasWords(element)) return blocksOfText(element, usual)
    if (element.type === 'table') return [tableNode(rowsOf(element))]
    if (element.type === 'image')
      return [{ type: 'image', attrs: { src: element.src, alt: element.alt ?? '', width: Math.round(element.w) } }]
    return element.type === 'widget' ? [{ type: 'widgetEmbed', attrs: { widgetId: element.widgetId } }] : []
  })
}

/** Markup inside a picture has to be closed everywhere, and to say what is drawn. */
const asPicture = (markup: string): string =>
  markup.replace(/<(img|col)\b([^>]*?)\/?>/g, '<$1$2/>').replace(/<svg (?!xmlns)/g, '<svg xmlns="http://www.w3.org/2000/svg" ')

export function elementsPicture(elements: readonly SlideElement[], app: string): SvgForm | null {
  const box = boundsOf(elements)
  if (!box) return null
  const edge = 4
  // The box is rounded up and gets the edge on both sides: a width of 100.2 becomes 109.
  const [width, height] = [Math.ceil(box.w) + 2 * edge, Math.ceil(box.h) + 2 * edge]
  // Moves everything by the same distance, so that the corner of the common box lands at the edge
  // and the places relative to each other stay.
  const inside = inFront(elements).map((element) => elementHtml(moveElement(element, edge - box.x, edge - box.y)))
  const style = `position:relative;width:${width}px;height:${height}px;line-height:1.25;font-family:Inter,system-ui,sans-serif`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"><foreignObject x="0" y="0" width="${width}" height="${height}"><div xmlns="http://www.w3.org/1999/xhtml" style="${style}">${asPicture(inside.join(''))}</div></foreignObject></svg>`
  return { svg, width, height, vector: false, app }
}

/** `native`: what the elements are to the editor that they come from. */
export function elementForms(elements: readonly SlideElement[], native: ClipboardForm, app: string): ClipboardForm[] {
  const forms: ClipboardForm[] = [native]
  const [only] = elements
  if (!only) return forms
  const nodes = nodesOf(elements)
  const text = plainTextOfNodes(nodes)
  const isRead = elements.every(({ type }) => type === 'text' || type === 'table' || type === 'image' || type === 'widget')
  const table = elements.find((element): element is TableElement => element.type === 'table')
  // A lone picture is passed on as it is, with neither a drawing nor text beside it.
  if (elements.length === 1 && only.type === 'image') {
    const { src, alt = '', w, h } = only
    return [...forms, form('image', { src, alt, width: Math.round(w), height: Math.round(h) })]
  }
  const picture = elementsPicture(elements, app)
  const asText = nodes.length ? [form('docNodes', nodes, lossesOf([!isRead && 'shapes']))] : []
  // Only the first table is offered as rows. Alone it goes ahead of the text and the picture;
  // among other elements it comes behind them and names what is lost.
  const rows = table ? [form('rows', rowsOf(table), lossesOf([elements.length > 1 && 'tableOnly']))] : []
  if (elements.length === 1) forms.push(...rows)
  // Shapes and lines say something by where they stand: a text of their words would not.
  if (isRead) forms.push(...asText, ...(picture ? [form('svg', picture)] : []))
  else forms.push(...(picture ? [form('svg', picture)] : []), ...asText)
  if (elements.length > 1) forms.push(...rows)
  if (text)
    forms.push(
      form('text', text, lossesOf(['stylesPlain', !isRead && 'shapes', elements.some(({ type }) => type === 'image') && 'pictures'])),
    )
  return forms
}

// How a stored document looks, for files and paper: there it cannot be shown live.
import type { Document } from '../../../../shared/records/document.ts'
import { api } from '../api/index.ts'
import { type DocumentEditorEntry, documentEditorOf } from '../documents/editors.tsx'

export interface DocumentPicture {
  src: string
  title: string
}
type Cells = NonNullable<Awaited<ReturnType<NonNullable<DocumentEditorEntry['cells']>>>> & { title: string }

/** More would make a file that no program opens. */
export const MOST_ROWS = 2000

export const restOf = (count: number) => (count > MOST_ROWS ? `<p>The first ${MOST_ROWS} of ${count} rows.</p>` : '')

export function pictureMarkup({ src, title }: DocumentPicture, width: number): HTMLElement {
  const picture = new Image()
  picture.src = src
  picture.alt = title
  if (width) picture.setAttribute('width', String(width))
  return picture
}

interface Place {
  w: number
  h: number
}

/** Null for what cannot be drawn, and for a written text that has no place to fill. Cells come as they are. */
export async function lookOfDocument(id: string, place?: Place): Promise<DocumentPicture | Cells | null> {
  try {
    const document = await api.documents.get(id)
    if (!document) return null
    const { cells } = documentEditorOf(document.docType) ?? {}
    if (cells) {
      const shown = await cells(document.body, MOST_ROWS)
      return shown && { ...shown, title: document.title }
    }
    const drawn = await DRAWN[document.docType]?.(document, place)
    return drawn ? await pictureOf(drawn.svg, document.title) : null
  } catch (error) {
    console.warn('[paste] a document could not be drawn', error)
    return null
  }
}

/** Sharp on a whole sheet of paper. A poster has many times as many pixels. */
const LONGEST_SIDE = 3200

async function pictureOf(svg: string, title: string): Promise<DocumentPicture | null> {
  const { drawAsPixels } = await import('./drawMarkup.ts')
  const src = await drawAsPixels(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`, LONGEST_SIDE)
  return src ? { src, title } : null
}

/** Also of cells and texts: as much as the place shows. */
export async function pictureOfDocument(id: string, place: Place): Promise<DocumentPicture | null> {
  const look = await lookOfDocument(id, place)
  if (!look || 'src' in look) return look
  const { renderCellsSvg, ROW } = await import('../../../../shared/interchange/cells/picture.ts')
  const drawn = renderCellsSvg(look.rows.slice(0, Math.max(1, Math.round(place.h / ROW))), look.body)
  return drawn && pictureOf(drawn.value.svg, look.title)
}

/** Of markup for paper: as much as the place shows. What lies below is seen through it, unless it has a ground. */
export async function pictureOfMarkup(
  markup: string,
  title: string,
  place: Place,
  ground = 'transparent',
): Promise<DocumentPicture | null> {
  const drawn = await drawnPaper(markup, place, `.paper { background: ${ground}; } ${ROWS_OF_DESK}`)
  return pictureOf(drawn.svg, title)
}

/** No row that is seen in the place may be missing on paper. */
const ROWS_OF_DESK = '.paper:has(> table:first-child) { padding: 0; } .paper > table:first-child :is(th, td) { padding: 2px 8px; }'

type Draw = (document: Document, place?: Place) => Promise<{ svg: string } | undefined>

/** As they are shown in other documents: the first slide, the open page, the open artboard. */
const DRAWN: Partial<Record<Document['docType'], Draw>> = {
  async doc({ body }, place) {
    if (!place) return undefined
    const { readOnlyText } = await import('../richText/readOnlyText.ts')
    const text = document.createElement('div')
    text.append(readOnlyText(body))
    return drawnPaper(text.innerHTML, place)
  },
  async slides({ body }) {
    const { migrateSlidesBody } = await import('../../../../shared/slides/deck.ts')
    const { resolveTheme } = await import('../../../../shared/slides/themes.ts')
    const { SLIDE_H, SLIDE_W } = await import('../../../../shared/slides/types.ts')
    const { SLIDE_STYLE, slideHtml } = await import('../../../../shared/design/render/slideHtml.ts')
    const { slides, theme } = migrateSlidesBody(body)
    return slides[0] && drawnPage(`<style>${SLIDE_STYLE}</style>${slideHtml(slides[0], resolveTheme(theme))}`, SLIDE_W, SLIDE_H)
  },
  async design({ body }) {
    const { normalizeDesignBody } = await import('../../../../shared/design/body.ts')
    const { designToHtml } = await import('../../../../shared/design/render/pagesHtml.ts')
    const design = normalizeDesignBody(body)
    return drawnPage(designToHtml(design), design.width, design.height)
  },
  async draw({ body }) {
    const { normalizeDrawDoc } = await import('../../../../shared/draw/doc/normalise.ts')
    const { drawDocToSvg } = await import('../../../../shared/draw/render/svg.ts')
    const doc = normalizeDrawDoc(body)
    return { svg: drawDocToSvg(doc, { artboardId: doc.activeArtboardId }) }
  },
  map: drawnContent,
  widget: drawnContent,
}

async function drawnContent(document: Document) {
  const { snippetBodyFromDocument } = await import('../../../../shared/snippets/ofDocument.ts')
  const { offerOfBody } = await import('./offerOfBody.ts')
  const { body } = snippetBodyFromDocument(document)
  const { forms } = body ? await offerOfBody(body) : { forms: [] }
  return forms.find((form) => form.kind === 'svg')?.value
}

async function drawnPaper(markup: string, { w, h }: Place, look = '') {
  const { paperCss } = await import('../../../../shared/writing/paperLook.ts')
  const page = `.paper { height: ${h}px; padding: 14px 18px; overflow: hidden; background: #fff; font-size: 14px; }`
  return drawnPage(`<style>${paperCss()}${page}${look}</style><div class="paper">${markup}</div>`, w, h)
}

/** The markup of a page as a picture, which can load nothing: its own pictures are put inside. */
async function drawnPage(html: string, width: number, height: number) {
  const { pictureInside } = await import('./drawMarkup.ts')
  let whole = html
  for (const address of new Set(html.match(/zv-file:\/\/[\w-]+/g)))
    whole = whole.replaceAll(address, (await pictureInside(address)) ?? address)
  const page = new DOMParser().parseFromString(whole, 'text/html')
  page.body.prepend(...page.head.querySelectorAll('style'))
  const inside = new XMLSerializer().serializeToString(page.body)
  const size = `width="${width}" height="${height}"`
  return { svg: `<svg xmlns="http://www.w3.org/2000/svg" ${size}><foreignObject ${size}>${inside}</foreignObject></svg>` }
}

// How a stored document looks, for files and paper: there it cannot be shown live.
import type { Document } from '../../../../shared/records/document.ts'
import { api } from '../api/index.ts'

export interface DocumentPicture {
  src: string
  title: string
  /** Of cells, whose words are as large as those around them. Everything else fills its place. */
  width?: number
}

/** Null for what has no look of its own, such as a written text, and for what cannot be drawn. */
export async function pictureOfDocument(id: string): Promise<DocumentPicture | null> {
  try {
    const document = await api.documents.get(id)
    const drawn = document && (await DRAWN[document.docType]?.(document))
    if (!drawn) return null
    const { drawAsPixels } = await import('./drawMarkup.ts')
    const src = await drawAsPixels(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawn.svg)}`)
    return src ? { src, title: document.title, ...(drawn.width && { width: drawn.width }) } : null
  } catch (error) {
    console.warn('[paste] a document could not be drawn', error)
    return null
  }
}

type Draw = (document: Document) => Promise<{ svg: string; width?: number } | undefined>

/** As they are shown in other documents: the first slide, the open page, the open artboard. */
const DRAWN: Partial<Record<Document['docType'], Draw>> = {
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
  sheet: drawnContent,
  async map(document) {
    const drawn = await drawnContent(document)
    return drawn && { svg: drawn.svg }
  },
  async widget(document) {
    const drawn = await drawnContent(document)
    return drawn && { svg: drawn.svg }
  },
}

async function drawnContent(document: Document) {
  const { snippetBodyFromDocument } = await import('../../../../shared/snippets/ofDocument.ts')
  const { offerOfBody } = await import('./offerOfBody.ts')
  const { body } = snippetBodyFromDocument(document)
  const { forms } = body ? await offerOfBody(body) : { forms: [] }
  return forms.find((form) => form.kind === 'svg')?.value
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

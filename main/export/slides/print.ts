// A deck on paper: each slide is a page of its own size.
import { SLIDE_STYLE, slideHtml } from '../../../shared/design/render/slideHtml.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import { resolveTheme } from '../../../shared/slides/themes.ts'
import { SLIDE_H, SLIDE_W } from '../../../shared/slides/types.ts'
import { fontFaces } from '../render/fonts.ts'
import { NO_MARGINS, type PrintRender } from '../render/render.ts'

export async function slidesPrintRender(body: unknown, title = ''): Promise<PrintRender> {
  const deck = migrateSlidesBody(body)
  const theme = resolveTheme(deck.theme)
  const slides = deck.slides.map((slide) => slideHtml(slide, theme)).join('')
  const head = `<title>${escapeHtml(title || 'Presentation')}</title><style>${await fontFaces(slides)}${SLIDE_STYLE}</style>`
  const size = { width: SLIDE_W, height: SLIDE_H }
  return {
    html: `<!doctype html><html><head>${head}</head><body>${slides}</body></html>`,
    size,
    pdf: {
      background: true,
      landscape: true,
      preferPageRule: true,
      paper: { width: SLIDE_W / 96, height: SLIDE_H / 96 },
      margins: NO_MARGINS,
    },
  }
}

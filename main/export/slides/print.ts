// A deck on paper: each slide is a page of its own size.
import { elementHtml } from '../../../shared/design/render/elementHtml.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { safeColor, safeFont, styleText } from '../../../shared/printing/safeStyle.ts'
import { inFront } from '../../../shared/slides/arrange.ts'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import { slideInk } from '../../../shared/slides/ink.ts'
import { resolveTheme } from '../../../shared/slides/themes.ts'
import { SLIDE_H, SLIDE_W, type Slide, type SlideTheme } from '../../../shared/slides/types.ts'
import { fontFaces } from '../render/fonts.ts'
import { NO_MARGINS, type PrintRender } from '../render/render.ts'

const ground = ({ background }: Slide, theme: SlideTheme): string =>
  (background?.type === 'solid' && safeColor(background.color)) || safeColor(theme.background) || '#ffffff'

/** Of a slide that has only its first words yet. */
function outline({ title, bullets = [] }: Slide, { titleStyle }: SlideTheme): string {
  const lines = bullets.filter((text) => text.trim()).map((text) => `<li>${escapeHtml(text)}</li>`)
  const head = `<p style="margin:0;font-size:${Number(titleStyle.fontSize) || 54}px;font-weight:700">${escapeHtml(title ?? '')}</p>`
  return `<div style="padding:80px">${head}<ul>${lines.join('')}</ul></div>`
}

export function slideHtml(slide: Slide, theme: SlideTheme): string {
  const style = styleText({
    background: ground(slide, theme),
    color: safeColor(slideInk(slide, theme)) || '#1c1917',
    'font-family': safeFont(theme.fontBody),
    'font-size': `${Number(theme.bodyStyle.fontSize) || 26}px`,
  })
  const inside = slide.elements.length ? inFront(slide.elements).map(elementHtml).join('') : outline(slide, theme)
  return `<section class="slide" style="${style}">${inside}</section>`
}

const STYLE = `
*, *::before, *::after { box-sizing: border-box; }
@page { size: ${SLIDE_W}px ${SLIDE_H}px; margin: 0; }
body { margin: 0; line-height: 1.35; }
.slide { position: relative; width: ${SLIDE_W}px; height: ${SLIDE_H}px; overflow: hidden; break-after: page; }
.slide:last-child { break-after: auto; }`

export async function slidesPrintRender(body: unknown, title = ''): Promise<PrintRender> {
  const deck = migrateSlidesBody(body)
  const theme = resolveTheme(deck.theme)
  const slides = deck.slides.map((slide) => slideHtml(slide, theme)).join('')
  const head = `<title>${escapeHtml(title || 'Presentation')}</title><style>${await fontFaces(slides)}${STYLE}</style>`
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

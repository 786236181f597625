// A slide as markup, for paper, files and pictures.
import { escapeHtml } from '../../printing/escapeHtml.ts'
import { safeColor, safeFont, styleText } from '../../printing/safeStyle.ts'
import { inFront } from '../../slides/arrange.ts'
import { slideInk } from '../../slides/ink.ts'
import { SLIDE_H, SLIDE_W, type Slide, type SlideTheme } from '../../slides/types.ts'
import { elementHtml } from './elementHtml.ts'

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

export const SLIDE_STYLE = `
*, *::before, *::after { box-sizing: border-box; }
@page { size: ${SLIDE_W}px ${SLIDE_H}px; margin: 0; }
body { margin: 0; line-height: 1.35; }
.slide { position: relative; width: ${SLIDE_W}px; height: ${SLIDE_H}px; overflow: hidden; break-after: page; }
.slide:last-child { break-after: auto; }`

// The looks a deck can have. The first one is that of a new deck.
import type { Slide, SlideDeck, SlideElement, SlideTheme } from './types.ts'

const SANS = 'Inter, system-ui, sans-serif'

function theme(
  id: string,
  name: string,
  [background, accent, textColor]: readonly [string, string, string],
  [heading, body]: readonly [string, string],
  [titleSize, titleColor]: readonly [number, string],
  [bodySize, bodyColor]: readonly [number, string],
): SlideTheme {
  return {
    id,
    name,
    background,
    fontHeading: heading,
    fontBody: body,
    accent,
    textColor,
    titleStyle: { fontSize: titleSize, bold: true, color: titleColor },
    bodyStyle: { fontSize: bodySize, color: bodyColor },
  }
}
const SERIF = 'Georgia, "Times New Roman", serif'
const MONO = '"JetBrains Mono", ui-monospace, monospace'

const DEFAULT_THEME = theme('ombri-default', 'Ombrix', ['#ffffff', '#6d5dfc', '#1c1917'], [SANS, SANS], [54, '#1c1917'], [26, '#44403c'])

export const BUILTIN_THEMES: readonly SlideTheme[] = [
  DEFAULT_THEME,
  theme('midnight', 'Midnight', ['#0f172a', '#38bdf8', '#e2e8f0'], [SANS, SANS], [54, '#f8fafc'], [26, '#cbd5e1']),
  theme('editorial', 'Editorial', ['#fdfaf3', '#b45309', '#292524'], [SERIF, SERIF], [52, '#1c1917'], [26, '#44403c']),
  theme('bold', 'Bold', ['#6d5dfc', '#fde047', '#ffffff'], [SANS, SANS], [58, '#ffffff'], [26, '#f5f3ff']),
  theme('mono', 'Mono', ['#fafaf9', '#0d9488', '#1c1917'], [MONO, MONO], [46, '#0f766e'], [24, '#292524']),
]

export const resolveTheme = (given: string | SlideTheme | null | undefined): SlideTheme =>
  typeof given === 'object' && given !== null ? given : (BUILTIN_THEMES.find(({ id }) => id === given) ?? DEFAULT_THEME)

function restyle(element: SlideElement, { fontHeading, fontBody, titleStyle, bodyStyle }: SlideTheme): SlideElement {
  if (element.type !== 'text' || !element.styleRole) return element
  const isTitle = element.styleRole === 'title'
  const { fontSize, color } = isTitle ? titleStyle : bodyStyle
  return {
    ...element,
    fontFamily: isTitle ? fontHeading : fontBody,
    paragraphs: element.paragraphs.map((paragraph) => ({
      ...paragraph,
      runs: paragraph.runs.map((run) => ({ ...run, color, fontSize, ...(isTitle && { bold: titleStyle.bold }) })),
    })),
  }
}

export const applyThemeToDeck = (deck: SlideDeck, next: SlideTheme): SlideDeck => ({
  ...deck,
  theme: next.id,
  slides: deck.slides.map((slide) => ({
    ...slide,
    background: { type: 'solid', color: next.background },
    elements: slide.elements.map((element) => restyle(element, next)),
  })),
})

/** It has the colour of a shape behind it, which no theme changes. */
const standsOnShape = ({ elements }: Slide, { x, y, w, h, z }: SlideElement): boolean =>
  elements.some(
    (one) =>
      one.type === 'shape' &&
      one.fill?.type !== 'none' &&
      one.z <= z &&
      one.x <= x &&
      one.y <= y &&
      one.x + one.w >= x + w &&
      one.y + one.h >= y + h,
  )

/** What the user wrote in a colour of the old theme goes on being readable in the next one. */
export function changeTheme(deck: SlideDeck, next: SlideTheme): SlideDeck {
  const old = resolveTheme(deck.theme)
  const colours = new Map([
    [old.accent, next.accent],
    [old.bodyStyle.color, next.bodyStyle.color],
    [old.titleStyle.color, next.titleStyle.color],
    [old.textColor, next.textColor],
  ])
  const recolour = (slide: Slide, element: SlideElement): SlideElement =>
    element.type !== 'text' || element.styleRole || element.fill?.type === 'solid' || standsOnShape(slide, element)
      ? element
      : {
          ...element,
          paragraphs: element.paragraphs.map((paragraph) => ({
            ...paragraph,
            runs: paragraph.runs.map((run) => {
              const color = colours.get(run.color ?? '')
              return color ? { ...run, color } : run
            }),
          })),
        }
  const slides = deck.slides.map((slide) => ({ ...slide, elements: slide.elements.map((element) => recolour(slide, element)) }))
  return applyThemeToDeck({ ...deck, slides }, next)
}

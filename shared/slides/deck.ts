// Reads a stored deck of whatever age. One that is sound comes back as the very same object, so that nobody takes it for changed.
import { newId } from '../newId.ts'
import { isObject } from '../records/common.ts'
import { bodyElement, titleElement } from './layouts.ts'
import { BUILTIN_THEMES, resolveTheme } from './themes.ts'
import { ELEMENT_TYPES, SLIDE_H, SLIDE_W, type Slide, type SlideDeck, type SlideElement } from './types.ts'

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const isRow = (row: unknown) => Array.isArray(row) && row.every((cell) => typeof cell === 'string')
const isParagraph = (value: unknown) =>
  isObject(value) && Array.isArray(value.runs) && value.runs.every((run) => isObject(run) && typeof run.text === 'string')

/** What every view needs of an element of its type. */
const PARTS: Readonly<Partial<Record<string, (element: Record<string, unknown>) => boolean>>> = {
  text: ({ paragraphs }) => Array.isArray(paragraphs) && paragraphs.every(isParagraph),
  shape: ({ paragraphs }) => paragraphs === undefined || (Array.isArray(paragraphs) && paragraphs.every(isParagraph)),
  image: ({ src }) => typeof src === 'string',
  widget: ({ widgetId }) => typeof widgetId === 'string',
  table: ({ cells }) => Array.isArray(cells) && cells.every(isRow),
  chart: ({ chart }) =>
    isObject(chart) &&
    isObject(chart.data) &&
    Array.isArray(chart.data.categories) &&
    Array.isArray(chart.data.series) &&
    chart.data.series.every((series) => isObject(series) && typeof series.name === 'string' && Array.isArray(series.values)),
}

export function isSlideElement(value: unknown): value is SlideElement {
  if (!isObject(value) || !value.id || typeof value.id !== 'string') return false
  const type = ELEMENT_TYPES.find((known) => known === value.type)
  return !!type && [value.x, value.y, value.w, value.h].every(Number.isFinite) && (PARTS[type]?.(value) ?? true)
}

const isSound = (slide: unknown): slide is Slide =>
  isObject(slide) && slide.schemaVersion === 2 && !!slide.id && Array.isArray(slide.elements) && slide.elements.every(isSlideElement)

/** A slide that has elements keeps them, whatever its version says. */
export function migrateSlide(value: unknown): Slide {
  if (isSound(value)) return value
  const slide = isObject(value) ? value : {}
  const layout = textOf(slide.layout) || 'title-content'
  const kept = (Array.isArray(slide.elements) ? slide.elements : []).filter(isSlideElement)
  const bullets = (Array.isArray(slide.bullets) ? slide.bullets : []).map(textOf)
  const hasBody = layout !== 'title' && layout !== 'section' && bullets.some((text) => text.trim())
  const made = () => [titleElement(textOf(slide.title), layout), ...(hasBody ? [bodyElement(bullets)] : [])]
  const isCurrent = slide.schemaVersion === 2 && Array.isArray(slide.elements)
  return {
    ...slide,
    id: textOf(slide.id) || newId(),
    layout: layout === 'bullets' ? 'title-content' : layout,
    elements: kept.length || isCurrent ? kept.map((element) => ({ ...element, z: Number.isFinite(element.z) ? element.z : 1 })) : made(),
    transition: textOf(slide.transition) || 'none',
    background: isObject(slide.background)
      ? (slide.background as Slide['background'])
      : { type: 'solid', color: resolveTheme(null).background },
    schemaVersion: 2,
  }
}

export const emptySlidesBody = (): SlideDeck =>
  migrateSlidesBody({ slides: [{ id: newId(), title: 'Title slide', bullets: [], notes: '', layout: 'title' }] })

export function migrateSlidesBody(body: unknown): SlideDeck {
  if (!isObject(body) || (body.schemaVersion === 2 && !Array.isArray(body.slides))) return emptySlidesBody()
  const slides = Array.isArray(body.slides) ? body.slides : []
  const ids = new Set(slides.map((slide) => isObject(slide) && slide.id))
  if (body.schemaVersion === 2 && slides.every(isSound) && ids.size === slides.length) return body as unknown as SlideDeck
  const seen = new Set<string>()
  const { size } = body
  return {
    ...body,
    slides: slides.map((slide) => {
      const next = migrateSlide(slide)
      const id = seen.has(next.id) ? newId() : next.id
      seen.add(id)
      return id === next.id ? next : { ...next, id }
    }),
    theme: typeof body.theme === 'string' || isObject(body.theme) ? (body.theme as SlideDeck['theme']) : (BUILTIN_THEMES[0]?.id ?? ''),
    size: isObject(size) && Number(size.w) > 0 && Number(size.h) > 0 ? (size as { w: number; h: number }) : { w: SLIDE_W, h: SLIDE_H },
    schemaVersion: 2,
  }
}

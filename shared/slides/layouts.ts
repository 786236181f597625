// The boxes a slide begins with.
import { newId } from '../newId.ts'
import { resolveTheme } from './themes.ts'
import type { Box, Paragraph, Slide, SlideElement, SlideTheme, TextElement } from './types.ts'

export const SLIDE_LAYOUTS = [
  { id: 'title', label: 'Title slide' },
  { id: 'section', label: 'Section' },
  { id: 'title-content', label: 'Title and content' },
  { id: 'two-content', label: 'Two columns' },
  { id: 'image-caption', label: 'Picture with caption' },
  { id: 'blank', label: 'Blank' },
] as const

const box = (x: number, y: number, w: number, h: number): Box => ({ x, y, w, h })
const isCentred = (layout: string | undefined) => layout === 'title' || layout === 'section'

interface TextOptions {
  text?: string
  centred?: boolean
}

export function titleBox(theme: SlideTheme, at: Box, { text = '', centred = false }: TextOptions = {}): TextElement {
  return {
    id: newId(),
    type: 'text',
    ...at,
    z: 1,
    styleRole: 'title',
    fontFamily: theme.fontHeading,
    vAlign: centred ? 'middle' : 'top',
    paragraphs: [{ runs: [{ text, ...theme.titleStyle }], align: centred ? 'center' : 'left' }],
  }
}

export function bodyBox(theme: SlideTheme, at: Box, paragraphs: readonly Paragraph[] = []): TextElement {
  const empty: Paragraph = { runs: [{ text: '', ...theme.bodyStyle }], align: 'left' }
  return {
    id: newId(),
    type: 'text',
    ...at,
    z: 2,
    styleRole: 'body',
    fontFamily: theme.fontBody,
    vAlign: 'top',
    paragraphs: paragraphs.length ? [...paragraphs] : [empty],
  }
}

/** From the title of a slide that had no elements. */
export function titleElement(text: string, layout: string | undefined, theme: SlideTheme = resolveTheme(null)): TextElement {
  const centred = isCentred(layout)
  return titleBox(theme, centred ? box(140, 280, 1000, 130) : box(80, 60, 1120, 130), { text: text || 'Untitled', centred })
}

export function bodyElement(bullets: readonly string[], theme: SlideTheme = resolveTheme(null)): TextElement {
  const paragraphs = bullets
    .filter((text) => text.trim())
    .map((text): Paragraph => ({ runs: [{ text, ...theme.bodyStyle }], align: 'left', bulletLevel: 0, listStyle: 'bullet' }))
  return bodyBox(theme, box(80, 210, 1120, 450), paragraphs)
}

interface LayoutBoxes {
  title?: Box
  titleText?: string
  bodies: readonly Box[]
}
const CONTENT: LayoutBoxes = { title: box(80, 60, 1120, 110), bodies: [box(80, 200, 1120, 460)] }
const BOXES: Readonly<Record<string, LayoutBoxes>> = {
  title: { title: box(140, 250, 1000, 140), titleText: 'Presentation title', bodies: [box(140, 400, 1000, 80)] },
  section: { title: box(140, 300, 1000, 140), titleText: 'Section', bodies: [] },
  'two-content': { title: box(80, 60, 1120, 110), bodies: [box(80, 200, 540, 460), box(660, 200, 540, 460)] },
  'image-caption': { title: box(80, 60, 1120, 100), bodies: [box(80, 580, 1120, 90)] },
  blank: { bodies: [] },
}

export function layoutPlaceholders(layout: string, theme: SlideTheme): TextElement[] {
  const { title, titleText, bodies } = BOXES[layout] ?? CONTENT
  const centred = isCentred(layout)
  const below = bodies.map((at) => {
    const body = bodyBox(theme, at)
    return centred ? { ...body, paragraphs: body.paragraphs.map((paragraph) => ({ ...paragraph, align: 'center' as const })) } : body
  })
  return title ? [titleBox(theme, title, { ...(titleText && { text: titleText }), centred }), ...below] : below
}

const isBlank = (element: SlideElement) =>
  element.type === 'text' && element.paragraphs.every(({ runs }) => runs.every(({ text }) => !text.trim()))

/** Title and text move into the boxes of the new layout; what it has no box for stays, unless it is an empty placeholder. */
export function applyLayout(slide: Slide, layout: string, theme: SlideTheme): Slide {
  const wanted = layoutPlaceholders(layout, theme)
  const taken = new Set<string>()
  const placed = wanted.map((placeholder): SlideElement => {
    const found = slide.elements.find(
      (element) => element.type === 'text' && element.styleRole === placeholder.styleRole && !taken.has(element.id),
    )
    if (found?.type !== 'text') return placeholder
    taken.add(found.id)
    const { x, y, w, h, vAlign } = placeholder
    const align = placeholder.paragraphs[0]?.align ?? 'left'
    return { ...found, x, y, w, h, ...(vAlign && { vAlign }), paragraphs: found.paragraphs.map((paragraph) => ({ ...paragraph, align })) }
  })
  const rest = slide.elements.filter((element) => {
    const isPlaceholder = element.type === 'text' && element.styleRole !== undefined
    return !taken.has(element.id) && !(isPlaceholder && isBlank(element))
  })
  return { ...slide, layout, elements: [...placed, ...rest] }
}

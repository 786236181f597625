// Elements of a design on their way to another place: copied, pasted, kept as a snippet. They bring their stories and swatches along.
import { newId } from '../newId.ts'
import type { BrandKit } from '../records/document.ts'
import { besides, boundsOf, copyElements, moveElement } from '../slides/arrange.ts'
import type { SlideElement } from '../slides/types.ts'
import { brandSwatches, normalizeSwatch, tintColor } from './brand.ts'
import { changeShown, editedMaster } from './changes.ts'
import { storyFrames } from './flow/reflow.ts'
import { type DesignText, isStoryEmpty, normalizeContent } from './text.ts'
import { drawableElements, isTextFrame, storyIdOf } from './threads.ts'
import type { DesignBody, DesignElement, DesignSwatch } from './types.ts'

export interface DesignContent {
  elements: DesignElement[]
  stories?: Record<string, DesignText>
  swatches?: DesignSwatch[]
}

type Filled = { swatchId?: string; tint?: number; color?: string } | undefined
export const fillOf = (element: DesignElement): Filled => ('fill' in element ? (element.fill as Filled) : undefined)

function withoutFlow(element: DesignElement): DesignElement {
  if (!isTextFrame(element)) return element
  const { flowLines: _, overset: __, ...rest } = element
  return rest as DesignElement
}

/** What can be put elsewhere: frames of a story in their order, and only what they need. */
export function contentOf(design: DesignBody, elements: readonly DesignElement[]): DesignContent {
  const ids = new Set(elements.map(({ id }) => id))
  const stories: Record<string, DesignText> = {}
  const orders = new Map<string, number>()
  for (const storyId of new Set(elements.flatMap((element) => storyIdOf(element) ?? []))) {
    const story = design.stories?.[storyId]
    if (!story || isStoryEmpty(story)) continue
    stories[storyId] = story
    const frames = storyFrames(design, storyId).filter(({ element }) => ids.has(element.id))
    for (const [at, { element }] of frames.entries()) orders.set(element.id, at + 1)
  }
  const used = new Set(elements.flatMap((element) => fillOf(element)?.swatchId ?? []))
  const swatches = design.swatches?.filter(({ id }) => used.has(id)) ?? []
  return {
    elements: elements.map((element) => {
      const own = withoutFlow(element)
      const storyOrder = orders.get(element.id)
      return storyOrder ? ({ ...own, storyOrder } as DesignElement) : own
    }),
    ...(Object.keys(stories).length && { stories }),
    ...(swatches.length && { swatches }),
  }
}

/** With ids, groups and stories of their own. */
export function freshCopies(
  { elements, stories = {} }: DesignContent,
  by: { x: number; y: number },
  present: readonly DesignElement[] = [],
) {
  const names = new Map<string, string>()
  const copies = (copyElements(elements as SlideElement[], present as SlideElement[], by) as DesignElement[]).map((copy): DesignElement => {
    const element = withoutFlow(copy)
    const storyId = storyIdOf(element)
    if (!storyId || !isTextFrame(element)) return element
    if (!stories[storyId]) {
      const { storyId: _, storyOrder: __, ...loose } = element
      return loose as DesignElement
    }
    const name = names.get(storyId) ?? newId()
    names.set(storyId, name)
    return { ...element, paragraphs: [], storyId: name } as DesignElement
  })
  const own = [...names].flatMap(([before, name]) => (stories[before] ? [[name, stories[before]] as const] : []))
  return { elements: copies, stories: Object.fromEntries(own) as Record<string, DesignText> }
}

const sameName = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

/** Swatches of another design are those of the same name here, or join them. */
function takeSwatches(design: DesignBody, content: DesignContent, kit?: BrandKit) {
  let swatches: DesignSwatch[] | null = null
  const known = new Map<string, DesignSwatch>()
  const find = (id: string): DesignSwatch | undefined => {
    const given = content.swatches?.find((one) => one.id === id)
    if (!given) return undefined
    swatches ??= [...(design.swatches ?? brandSwatches(kit))]
    const own = known.get(id) ?? swatches.find(({ name }) => sameName(name, given.name))
    if (own) return own
    const { locked: _, ...free } = given
    const made = { ...free, id: swatches.some((one) => one.id === id) ? newId() : id }
    swatches.push(made)
    known.set(id, made)
    return made
  }
  const elements = content.elements.map((element) => {
    const fill = fillOf(element)
    if (!fill?.swatchId) return element
    const swatch = find(fill.swatchId)
    const { swatchId: _, ...loose } = fill
    return {
      ...element,
      fill: swatch ? { ...fill, swatchId: swatch.id, color: tintColor(swatch.color, fill.tint) } : loose,
    } as DesignElement
  })
  return { elements, swatches: swatches as DesignSwatch[] | null }
}

export const MASTER_REFUSES_STORIES = 'Threaded text cannot go on a master page. Stop editing the master and insert it on a page.'

export interface Insertion {
  /** The middle of where they go; without it a little aside of where they came from. */
  at?: { x: number; y: number } | undefined
  kit?: BrandKit
}
/** Onto the open page or master. Null where it takes no stories. */
export function insertContent(
  design: DesignBody,
  content: DesignContent,
  { at, kit }: Insertion = {},
): { design: DesignBody; ids: string[] } | null {
  const present = (editedMaster(design) ?? design).elements
  const bounds = boundsOf(content.elements as SlideElement[])
  if (!bounds) return { design, ids: [] }
  const isFramed = content.elements.some((element) => content.stories?.[storyIdOf(element) ?? ''])
  if (isFramed && editedMaster(design)) return null
  const { elements: filled, swatches } = takeSwatches(design, content, kit)
  const within = (wanted: number, length: number, limit: number) => Math.round(Math.max(0, Math.min(wanted, limit - length)))
  const by = at
    ? {
        x: within(at.x - bounds.w / 2, bounds.w, design.width) - bounds.x,
        y: within(at.y - bounds.h / 2, bounds.h, design.height) - bounds.y,
      }
    : besides(bounds, { w: design.width, h: design.height })
  const { elements, stories } = freshCopies({ ...content, elements: filled }, by, present)
  const next = {
    ...design,
    ...(swatches && { swatches }),
    ...(Object.keys(stories).length && { stories: { ...design.stories, ...stories } }),
  }
  return {
    design: changeShown(next, (shown) => ({ elements: [...shown.elements, ...elements] })),
    ids: elements.map(({ id }) => id),
  }
}

/** From their common corner on, as a saved piece is kept. */
export function atCorner(content: DesignContent): DesignContent {
  const bounds = boundsOf(content.elements as SlideElement[]) ?? { x: 0, y: 0 }
  return {
    ...content,
    elements: content.elements.map((element) => moveElement(element as SlideElement, -bounds.x, -bounds.y) as DesignElement),
  }
}

/** Of whatever age or source. */
export function readContent(raw: {
  elements: readonly unknown[]
  stories?: Record<string, unknown>
  swatches?: readonly unknown[]
}): DesignContent {
  const stories = Object.entries(raw.stories ?? {}).flatMap(([id, story]) => {
    const text = normalizeContent(story)
    return text.blocks.length ? [[id, text] as const] : []
  })
  const swatches = (raw.swatches ?? []).flatMap((swatch) => normalizeSwatch(swatch) ?? [])
  return {
    elements: drawableElements(raw.elements),
    ...(stories.length && { stories: Object.fromEntries(stories) }),
    ...(swatches.length && { swatches }),
  }
}

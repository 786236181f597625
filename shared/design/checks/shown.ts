// What the checks look at: everything that can be seen on a page, and what stands behind its words.
import { mixColours, readColour } from '../../colours.ts'
import { inFront } from '../../slides/arrange.ts'
import { isSlideElement } from '../../slides/deck.ts'
import type { Fill, SlideElement } from '../../slides/types.ts'
import { elementVisible, masterForPage, pageCountOf, pageNumberOf, resolveMasterElements } from '../pages.ts'
import type { DesignBody, DesignElement } from '../types.ts'

/** From the back to the front, those of the master first. */
export function shownElements(design: DesignBody, index: number): DesignElement[] {
  const page = design.pages[index]
  const master = masterForPage(design, page)
  const numbers = { page: pageNumberOf(design, index), pages: pageCountOf(design) }
  const drawn = (elements: readonly DesignElement[]) =>
    inFront(elements.filter((element) => isSlideElement(element) && elementVisible(design, element)) as SlideElement[]) as DesignElement[]
  const own = drawn(page?.elements ?? [])
  return master ? [...drawn(resolveMasterElements({ elements: master.elements.filter(isSlideElement) }, numbers)), ...own] : own
}

const SEE_THROUGH = /^rgba\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)[\s,/]+([\d.]+)\s*\)$/i

/** The colour that is seen where it lies on another one. */
export function seenOn(color: string, ground: string): string {
  const [, red, green, blue, opacity] = SEE_THROUGH.exec(color) ?? []
  if (!red || !opacity) return color
  const hex = [red, green, blue].map((channel) => Math.round(Number(channel)).toString(16).padStart(2, '0')).join('')
  return mixColours(ground, `#${hex}`, Number(opacity))
}

/** Null: no single colour. Undefined: nothing at all. */
function colourOf(fill: Fill | undefined, below: string | null): string | null | undefined {
  if (!fill || fill.type === 'none') return undefined
  if (fill.type !== 'solid' || !fill.color) return null
  const color = below ? seenOn(fill.color, below) : fill.color
  return readColour(color) ? color : null
}

/** The one colour behind the middle of an element; null where a picture or a gradient lies there. */
export function groundOf(design: DesignBody, index: number, element: DesignElement, shown: readonly DesignElement[]): string | null {
  const page = design.pages[index]
  const [x, y] = [element.x + element.w / 2, element.y + element.h / 2]
  let ground = colourOf(page?.background ?? design.background, '#ffffff')
  ground = ground === undefined ? '#ffffff' : ground
  for (const below of shown.slice(0, shown.indexOf(element))) {
    const isBehind = x >= below.x && x <= below.x + below.w && y >= below.y && y <= below.y + below.h
    if (!isBehind) continue
    if (below.type === 'shape' || below.type === 'text') {
      const own = colourOf(below.fill, ground)
      if (own !== undefined) ground = own
    } else if (below.type !== 'line') ground = null
  }
  const own = 'fill' in element ? colourOf(element.fill, ground) : undefined
  return own === undefined ? ground : own
}

// What of a page the hand reaches: nothing that is hidden, and nothing on a locked layer.
import { isLocked } from '../../../../shared/design/layers.ts'
import { elementVisible } from '../../../../shared/design/pages.ts'
import type { DesignBody, DesignElement } from '../../../../shared/design/types.ts'
import { isSlideElement } from '../../../../shared/slides/deck.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import type { DesignSession } from './session.ts'

/** What came from outside unchecked is passed over where it cannot be drawn. */
export const visibleOf = (design: DesignBody, elements: readonly DesignElement[]): SlideElement[] =>
  elements.filter((element) => isSlideElement(element) && elementVisible(design, element)) as SlideElement[]

export const lockedOf = (design: DesignBody, elements: readonly DesignElement[]): ReadonlySet<string> =>
  new Set(elements.flatMap((element) => (isLocked(design, element) ? element.id : [])))

/** In the order in which Tab goes through them. */
export function openElements({ design, elements }: DesignSession): SlideElement[] {
  const own = elements as readonly DesignElement[]
  const locked = lockedOf(design, own)
  return visibleOf(design, own).filter(({ id }) => !locked.has(id))
}
export const selectOpen = (session: DesignSession) => session.select(openElements(session).map(({ id }) => id))

// Whatever arrives on a slide or page from elsewhere, as elements of its own: where there is room, or around the point where it was dropped.

import { fitElements } from '../../../shared/design/rescale.ts'
import type { ClipboardOffer } from '../../../shared/interchange/forms.ts'
import { boundsOf, copyElements } from '../../../shared/slides/arrange.ts'
import { isSlideElement } from '../../../shared/slides/deck.ts'
import type { SlideElement } from '../../../shared/slides/types.ts'
import type { InsertTarget } from '../lib/pastePayload/insertOffer.ts'
import type { Point } from './canvas/canvasProps.ts'
import type { ElementHost } from './host.ts'
import { chosenWhenFree, placedFree, placePicture } from './place.ts'

export function insertElements(host: ElementHost, elements: readonly SlideElement[], at?: Point, pageId = host.pageId): boolean {
  const bounds = boundsOf(elements)
  if (!bounds) return false
  const { x, y } = placedFree(host, bounds, at, pageId)
  const made = copyElements(elements, host.elements, { x: x - bounds.x, y: y - bounds.y })
  return host.changeElements((present) => [...present, ...made], {
    pageId,
    ...(pageId === host.pageId && chosenWhenFree(made.map(({ id }) => id))),
  })
}

export function elementsTarget(host: ElementHost, at?: Point): InsertTarget<'slide'> {
  // Reading takes a while, in which another slide may be opened.
  const { pageId, size, theme } = host
  return {
    kind: 'slide',
    size,
    theme,
    insert({ elements }) {
      const own = elements.filter(isSlideElement)
      const [only] = own
      // A picture alone goes into the room that a layout keeps for one.
      if (own.length === 1 && only?.type === 'image' && pageId === host.pageId) {
        void placePicture(host, only.src, only.alt, at)
        return true
      }
      return insertElements(host, fitElements(own, size), at, pageId)
    },
  }
}

/** What was kept from a slide comes as it was, a picture with its frame. */
export const keptElementsTarget = (host: ElementHost): InsertTarget<'slide'> => ({
  ...elementsTarget(host),
  insert: ({ elements }) => insertElements(host, elements.filter(isSlideElement)),
})

export const isEmptyOffer = ({ forms, refused }: ClipboardOffer): boolean => !forms.length && !refused

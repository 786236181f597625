// The menu under the pointer, for what stands there or for the page, and where on the page the pointer is.
import type { MouseEvent, RefObject } from 'react'
import type { MenuAction } from '../../editorKit/index.ts'
import { isAskedByKey, openMenu } from '../../lib/menu/openMenu.ts'
import type { ElementHost } from '../host.ts'
import type { Point } from './canvasProps.ts'
import { isTyping } from './stage.ts'

/** `groupsFor`: the rows between two lines; without an element they are those of the page. */
export function openElementMenu(event: MouseEvent, host: ElementHost, groupsFor: (id: string | undefined) => MenuAction[][]): void {
  const target = event.target as Element
  const isByKey = target === event.currentTarget && isAskedByKey(event)
  if (host.readOnly || !(isByKey || target.closest('[data-slide-canvas]')) || isTyping(target)) return
  event.preventDefault()
  event.stopPropagation()
  const id = isByKey ? [...host.selected][0] : target.closest<HTMLElement>('[data-element-id]')?.dataset.elementId
  if (!id) host.select([])
  else if (!host.selected.has(id)) host.select([id])
  const groups = groupsFor(id).filter(({ length }) => length)
  openMenu(
    event,
    groups.flatMap((group, at) => (at ? [{ separator: true } as const, ...group] : group)),
  )
}

/** In its middle while it is not shown. */
export function pagePoint(
  room: RefObject<HTMLElement | null>,
  { clientX, clientY }: MouseEvent,
  { w, h }: { w: number; h: number },
): Point {
  const box = room.current?.querySelector('[data-slide-canvas]')?.getBoundingClientRect()
  if (!box) return { x: w / 2, y: h / 2 }
  return { x: ((clientX - box.left) / box.width) * w, y: ((clientY - box.top) / box.height) * h }
}

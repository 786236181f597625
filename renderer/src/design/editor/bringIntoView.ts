/** Scrolls that one room and nothing around it: a desk around the editor would move too. */
export function bringIntoView(element: Element | null, room: Element | null | undefined): void {
  if (!element || !room) return
  const [own, frame] = [element.getBoundingClientRect(), room.getBoundingClientRect()]
  const scale = frame.width / ((room as HTMLElement).offsetWidth || frame.width) || 1
  const beyond = (start: number, end: number, from: number, to: number) => Math.min(0, start - from) + Math.max(0, end - to)
  const x = beyond(own.left, own.right, frame.left, frame.right)
  const y = beyond(own.top, own.bottom, frame.top, frame.bottom)
  if (x || y) room.scrollBy(x / scale, y / scale)
}

// Where a menu stands: at the pointer, inside the window, and clear of the other things that float. All lengths are screen lengths.

export interface Rect {
  left: number
  top: number
  width: number
  height: number
}

const MARGIN = 8
const SUBMENU_WIDTH = 200
const within = (value: number, length: number, whole: number) => Math.max(MARGIN, Math.min(value, whole - MARGIN - length))

function overlap(a: Rect, b: Rect): number {
  const width = Math.min(a.left + a.width, b.left + b.width) - Math.max(a.left, b.left)
  const height = Math.min(a.top + a.height, b.top + b.height) - Math.max(a.top, b.top)
  return width > 0 && height > 0 ? width * height : 0
}

export function placeMenu(
  at: { x: number; y: number },
  size: { width: number; height: number },
  whole: { width: number; height: number },
  obstacles: readonly Rect[],
): { left: number; top: number } {
  let place: Rect = { left: within(at.x, size.width, whole.width), top: within(at.y, size.height, whole.height), ...size }
  for (let attempt = 0; attempt < 6; attempt++) {
    let worst: Rect | null = null
    for (const obstacle of obstacles) if (overlap(place, obstacle) > (worst ? overlap(place, worst) : 0)) worst = obstacle
    if (!worst) break
    const candidates = [
      { ...place, left: worst.left - MARGIN - size.width },
      { ...place, left: worst.left + worst.width + MARGIN },
      { ...place, top: worst.top - MARGIN - size.height },
      { ...place, top: worst.top + worst.height + MARGIN },
    ]
    const distance = (one: Rect) => Math.abs(one.left - place.left) + Math.abs(one.top - place.top)
    const fits = candidates.filter(
      (one) =>
        one.left >= MARGIN &&
        one.top >= MARGIN &&
        one.left + one.width <= whole.width - MARGIN &&
        one.top + one.height <= whole.height - MARGIN,
    )
    const [first, ...rest] = fits
    if (!first) break
    place = rest.reduce((best, one) => (distance(one) < distance(best) ? one : best), first)
  }
  return { left: place.left, top: place.top }
}

/** Beside its row: at the right, or at the left where the window ends. */
export function placeSubmenu(row: Rect, size: { width: number; height: number }, whole: { width: number; height: number }) {
  const right = row.left + row.width - 2
  const width = Math.max(SUBMENU_WIDTH, size.width)
  const left = right + width > whole.width - MARGIN ? Math.max(MARGIN, row.left - width + 2) : right
  return { left: within(left, size.width, whole.width), top: within(Math.max(MARGIN, row.top - 5), size.height, whole.height) }
}

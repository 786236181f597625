// Finds a free place for a box near to where it was meant to stand.
import type { PlainBox } from '../boxes.ts'

/** Boxes that only touch do not overlap. */
export const overlaps = (a: PlainBox, b: PlainBox): boolean => a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h

const MOST_TRIES = 400

/** Moves the box in place, beside whatever it overlaps; at worst to the right of everything. */
export function nudgeOffObstacles(box: PlainBox, obstacles: readonly PlainBox[], gap: number): void {
  const start = { x: box.x, y: box.y }
  const hits = (x: number, y: number) => obstacles.filter((other) => overlaps({ x, y, w: box.w, h: box.h }, other))
  const tried = new Set<string>()
  const candidates: { x: number; y: number; away: number }[] = []
  const add = (x: number, y: number) => {
    const key = `${x} ${y}`
    if (tried.has(key)) return
    tried.add(key)
    candidates.push({ x, y, away: (x - start.x) ** 2 + (y - start.y) ** 2 })
  }
  const addAround = (x: number, y: number, blocking: readonly PlainBox[]) => {
    for (const other of blocking) {
      add(Math.ceil(other.x + other.w + gap), y)
      add(Math.floor(other.x - box.w - gap), y)
      add(x, Math.ceil(other.y + other.h + gap))
      add(x, Math.floor(other.y - box.h - gap))
    }
  }
  const first = hits(box.x, box.y)
  if (!first.length) return
  addAround(box.x, box.y, first)
  for (let tries = 0; tries < MOST_TRIES && candidates.length; tries++) {
    let best = 0
    for (let i = 1; i < candidates.length; i++) {
      const [a, b] = [candidates[i], candidates[best]]
      if (a && b && (a.away - b.away || a.y - b.y || a.x - b.x) < 0) best = i
    }
    const [nearest] = candidates.splice(best, 1)
    if (!nearest) break
    const blocking = hits(nearest.x, nearest.y)
    if (!blocking.length) {
      box.x = nearest.x
      box.y = nearest.y
      return
    }
    addAround(nearest.x, nearest.y, blocking)
  }
  box.x = Math.ceil(obstacles.reduce((most, other) => Math.max(most, other.x + other.w), Number.NEGATIVE_INFINITY) + gap)
}

// biome-ignore-all lint/style/noNonNullAssertion: all arrays are as long as the list of shapes
// Shapes push each other away, lines pull them together, until they settle.
import { fnv1aHash } from '../../textHash.ts'
import { connectedComponents, type Positions, packBlocksInRows, type Sizes, sizeOf } from './blocks.ts'
import type { Pair } from './links.ts'

export function organicLayout(ids: readonly string[], sizes: Sizes, pairs: readonly Pair[], gap: number): Positions {
  const parts = connectedComponents(ids, pairs).map((part) => {
    const inside = new Set(part)
    return settle(
      part,
      sizes,
      pairs.filter(([from, to]) => inside.has(from) && inside.has(to)),
      gap,
    )
  })
  return packBlocksInRows(parts, sizes, 2 * gap)
}

function settle(ids: readonly string[], sizes: Sizes, pairs: readonly Pair[], gap: number): Positions {
  const count = ids.length
  if (count === 1) return new Map([[ids[0]!, { x: 0, y: 0 }]])
  const widths = Float64Array.from(ids, (id) => sizeOf(sizes, id).w)
  const heights = Float64Array.from(ids, (id) => sizeOf(sizes, id).h)
  const radii = widths.map((w, i) => Math.hypot(w, heights[i]!) / 2)
  const ideal = 1.5 * Math.max(gap, 30)
  const spread = Math.sqrt(count) * ((2 * radii.reduce((sum, r) => sum + r, 0)) / count + ideal)
  const random = seededRandom(fnv1aHash(ids.join('|')) ^ count)
  const x = new Float64Array(count)
  const y = new Float64Array(count)
  for (let i = 0; i < count; i++) {
    x[i] = (random() - 0.5) * spread
    y[i] = (random() - 0.5) * spread
  }
  const place = new Map(ids.map((id, i) => [id, i]))
  const joined = pairs.map(([from, to]) => [place.get(from)!, place.get(to)!] as const)

  const rounds = count <= 400 ? 300 : 120
  const cooling = spread / 4 / (rounds + 1)
  let step = spread / 4
  const fx = new Float64Array(count)
  const fy = new Float64Array(count)
  for (let round = 0; round < rounds; round++) {
    fx.fill(0)
    fy.fill(0)
    repel(x, y, radii, fx, fy, ideal * ideal)
    for (const [a, b] of joined) {
      const dx = x[b]! - x[a]!
      const dy = y[b]! - y[a]!
      const distance = Math.sqrt(dx * dx + dy * dy) || 1
      const apart = Math.max(0, distance - radii[a]! - radii[b]!)
      const pull = (apart * apart) / ideal / distance
      fx[a]! += dx * pull
      fy[a]! += dy * pull
      fx[b]! -= dx * pull
      fy[b]! -= dy * pull
    }
    for (let i = 0; i < count; i++) {
      const forceX = fx[i]! - x[i]! * 0.02 * (ideal / 10)
      const forceY = fy[i]! - y[i]! * 0.02 * (ideal / 10)
      const force = Math.hypot(forceX, forceY)
      if (force === 0) continue
      const move = Math.min(force, step) / force
      x[i]! += forceX * move
      y[i]! += forceY * move
    }
    step = Math.max(0.5, step - cooling)
  }
  pushApart(x, y, widths, heights, gap / 2)
  return new Map(ids.map((id, i) => [id, { x: x[i]! - widths[i]! / 2, y: y[i]! - heights[i]! / 2 }]))
}

function repel(x: Float64Array, y: Float64Array, radii: Float64Array, fx: Float64Array, fy: Float64Array, strength: number): void {
  const count = x.length
  for (let i = 0; i < count; i++) {
    const xi = x[i]!
    const yi = y[i]!
    const ri = radii[i]!
    let sumX = 0
    let sumY = 0
    for (let j = i + 1; j < count; j++) {
      let dx = xi - x[j]!
      let dy = yi - y[j]!
      let distance = Math.sqrt(dx * dx + dy * dy)
      if (distance < 1e-6) {
        // Two shapes on one point part in a fixed direction.
        const angle = (((i * 7919 + j * 104729) % 360) * Math.PI) / 180
        dx = Math.cos(angle)
        dy = Math.sin(angle)
        distance = 1
      }
      const apart = distance - ri - radii[j]!
      const push = strength / Math.max(apart, 1) / distance
      sumX += dx * push
      sumY += dy * push
      fx[j]! -= dx * push
      fy[j]! -= dy * push
    }
    fx[i]! += sumX
    fy[i]! += sumY
  }
}

function pushApart(x: Float64Array, y: Float64Array, widths: Float64Array, heights: Float64Array, space: number): void {
  const count = x.length
  for (let pass = 0; pass < 50; pass++) {
    let clean = true
    for (let i = 0; i < count; i++) {
      for (let j = i + 1; j < count; j++) {
        const across = (widths[i]! + widths[j]!) / 2 + space - Math.abs(x[i]! - x[j]!)
        if (across <= 0) continue
        const down = (heights[i]! + heights[j]!) / 2 + space - Math.abs(y[i]! - y[j]!)
        if (down <= 0) continue
        clean = false
        const [centres, by] = across < down ? [x, across / 2] : [y, down / 2]
        const sign = centres[i]! <= centres[j]! ? 1 : -1
        centres[i]! -= sign * by
        centres[j]! += sign * by
      }
    }
    if (clean) return
  }
}

/** Numbers in [0, 1) that are the same for the same seed (Mulberry32). */
export function seededRandom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 1831565813) >>> 0
    let t = Math.imul(state ^ (state >>> 15), state | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
}

// A large page for tests and measurements, the same on every run.
import type { MapEdge, MapNode } from '../types.ts'

export function seeded(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}

/** Shapes in rows of 32, most lines between neighbours, a few across the page, ten swimlanes around them. */
export function seededPage(shapes: number, lines: number, seed = 7): { nodes: MapNode[]; edges: MapEdge[] } {
  const random = seeded(seed)
  const row = 32
  const kinds = ['process', 'process', 'decision', 'terminator', 'data']
  const nodes: MapNode[] = []
  for (let i = 0; i < shapes; i++) {
    const lane = i < 10
    const x = (i % row) * 200
    const y = Math.floor(i / row) * 120
    const shape = lane ? 'lane' : (kinds[Math.floor(random() * kinds.length)] ?? 'process')
    nodes.push({ id: `n${i}`, x, y, label: `${i}`, shape, color: '#2563eb', ...(lane && { width: 190, height: 110 }) })
  }
  const edges: MapEdge[] = []
  while (edges.length < lines) {
    const from = 10 + Math.floor(random() * (shapes - 10))
    const near = [1, row, row + 1, row - 1, 2][Math.floor(random() * 5)] ?? 1
    const to = random() < 0.98 ? from + near : 10 + Math.floor(random() * (shapes - 10))
    if (to < shapes && to !== from) edges.push({ id: `e${edges.length}`, source: `n${from}`, target: `n${to}`, style: 'solid' })
  }
  return { nodes, edges }
}

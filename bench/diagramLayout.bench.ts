// Arranging and routing large diagrams, beside two layout packages on the same graph.
import { layout as dagreLayout, Graph } from '@dagrejs/dagre'
import ELK from 'elkjs/lib/elk.bundled.js'
import { layeredLayout } from '../shared/diagrams/layout/layered.ts'
import type { Pair } from '../shared/diagrams/layout/links.ts'
import { organicLayout } from '../shared/diagrams/layout/organic.ts'
import { segmentCrossing } from '../shared/diagrams/routing/lines.ts'
import { createPageRouter, routeAll } from '../shared/diagrams/routing/page.ts'
import { seeded, seededPage } from '../shared/diagrams/routing/seededPage.ts'
import type { MapPoint } from '../shared/diagrams/types.ts'
import { median, type Row } from './row.ts'

export const title = 'Diagram layout and routing'

const SIZE = { w: 120, h: 48 }

/** A process as people draw them: mostly forward, with branches and a few ways back. */
function seededProcess(steps: number, lines: number): { ids: string[]; pairs: Pair[] } {
  const random = seeded(5)
  const ids = Array.from({ length: steps }, (_, i) => `s${i}`)
  const pairs: Pair[] = []
  for (let i = 1; i < steps; i++) pairs.push([`s${Math.max(0, i - 1 - Math.floor(random() * 6))}`, `s${i}`])
  while (pairs.length < lines) {
    const from = Math.floor(random() * steps)
    const to = from + Math.floor(random() * 16) - 3
    if (to >= 0 && to < steps && to !== from) pairs.push([`s${from}`, `s${to}`])
  }
  return { ids, pairs }
}

/** Crossings of the straight lines between the shapes: the same measure for every layout. */
function countCrossings(places: ReadonlyMap<string, MapPoint>, pairs: readonly Pair[]): number {
  const lines = pairs.flatMap(([from, to]) => {
    const [a, b] = [places.get(from), places.get(to)]
    return a && b ? [{ from, to, a, b }] : []
  })
  let count = 0
  lines.forEach((one, i) => {
    for (let k = i + 1; k < lines.length; k++) {
      const other = lines[k] as (typeof lines)[number]
      const joined = one.from === other.from || one.from === other.to || one.to === other.from || one.to === other.to
      if (!joined && segmentCrossing(one.a, one.b, other.a, other.b)) count++
    }
  })
  return count
}

async function withDagre(ids: string[], pairs: Pair[]): Promise<Map<string, MapPoint>> {
  const graph = new Graph({ multigraph: true })
  graph.setGraph({ rankdir: 'TB', nodesep: 40, ranksep: 80 })
  for (const id of ids) graph.setNode(id, { width: SIZE.w, height: SIZE.h })
  pairs.forEach(([from, to], i) => {
    graph.setEdge(from, to, {}, `${i}`)
  })
  dagreLayout(graph)
  return new Map(ids.map((id) => [id, graph.node(id) as unknown as MapPoint]))
}

async function withElk(ids: string[], pairs: Pair[]): Promise<Map<string, MapPoint>> {
  const drawn = await new ELK().layout({
    id: 'page',
    layoutOptions: { 'elk.algorithm': 'layered', 'elk.direction': 'DOWN' },
    children: ids.map((id) => ({ id, width: SIZE.w, height: SIZE.h })),
    edges: pairs.map(([from, to], i) => ({ id: `${i}`, sources: [from], targets: [to] })),
  })
  return new Map((drawn.children ?? []).map(({ id, x = 0, y = 0 }) => [id, { x, y }]))
}

export async function run(): Promise<Row[]> {
  const { ids, pairs } = seededProcess(1000, 1465)
  const sizes = new Map(ids.map((id) => [id, SIZE]))
  const ours = () => layeredLayout(ids, sizes, pairs, 40, 80)
  const crossings = countCrossings(ours(), pairs)
  const peers: { name: string; time: number; crossings: number }[] = []
  for (const [name, layout] of [
    ['dagre', withDagre],
    ['elkjs', withElk],
  ] as const) {
    const start = performance.now()
    const places = await layout(ids, pairs)
    peers.push({ name, time: performance.now() - start, crossings: countCrossings(places, pairs) })
  }
  const least = (key: 'time' | 'crossings') => {
    const best = peers.reduce((a, b) => (b[key] < a[key] ? b : a))
    return { name: best.name, value: best[key] }
  }
  const fewest = least('crossings')

  const { nodes, edges } = seededPage(1000, 1500)
  const router = createPageRouter()
  router(nodes, edges)
  let dragged = nodes
  const drag = () => {
    dragged = dragged.map((node) => (node.id === 'n500' ? { ...node, x: node.x + 3 } : node))
    router(dragged, edges, { draft: true })
  }
  return [
    { name: 'hierarchy of 1,000 shapes', value: await median(5, ours), unit: 'ms', target: 500, peer: least('time') },
    { name: 'its crossings', value: crossings, unit: 'crossings', target: fewest.value, peer: fewest },
    { name: 'organic layout of 1,000 shapes', value: await median(1, () => organicLayout(ids, sizes, pairs, 40)), unit: 'ms' },
    { name: 'all 1,500 lines of a page routed', value: await median(3, () => routeAll(nodes, edges)), unit: 'ms', target: 1500 },
    { name: 'lines routed in one step of a drag', value: await median(30, drag), unit: 'ms', target: 16 },
    { name: 'the full pass after the drag', value: await median(1, () => router(dragged, edges)), unit: 'ms' },
  ]
}

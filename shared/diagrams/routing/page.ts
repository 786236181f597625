// Routes all lines of a page. A router keeps what it found, so that after a
// change only the lines which the change can have touched are routed again; the
// result is always that of a full pass.
import { type BoxBounds, nodeBox, parsePort, portId, rectsTouch, sideOf } from '../boxes.ts'
import { isContainer } from '../layers.ts'
import { getShape } from '../registry.ts'
import type { Port } from '../shapes/kit.ts'
import type { MapEdge, MapNode, MapPoint, Routing } from '../types.ts'
import { branchPorts } from './branches.ts'
import { jumpLines } from './lineJumps.ts'
import { countCrossings } from './lines.ts'
import { type FullOptions, type RouteBox, type RouteRequest, type RouteResult, readOptions } from './route.ts'
import { makeObstacle, type Obstacle, type TracedRoute, traceRoute } from './routeEdge.ts'
import type { Reach } from './search.ts'

export interface PageRoutingOptions {
  /** Routing of the lines that have none of their own. */
  defaultRouting?: Routing
  cornerRadius?: number
  margin?: number
  gridStep?: number
  /** Draw a small bow where one line crosses another. */
  lineJumps?: boolean
  jumpRadius?: number
  /**
   * While a shape is dragged: only lines at changed shapes and those now run over are routed.
   * The next call without it brings all others up to date.
   */
  draft?: boolean
  /** In a draft those run over wait as well: on a large page it would cost more than it shows. */
  runOver?: boolean
}

export type PageRoutes = Map<string, RouteResult>

/** One line, or several between the same two shapes that are spread into lanes. */
interface Job {
  edges: MapEdge[]
  loopIndex: number
  /** By which each may enter its target, when it is one of several that leave a shape the same way. */
  entries: (readonly Port[] | undefined)[]
}

interface Done extends Job {
  source: Place
  target: Place
  routes: RouteResult[]
  reaches: Reach[]
  /** Left as it was by a draft, though the page around it has changed. */
  stale?: boolean
}

interface Place {
  node: MapNode
  box: RouteBox
  obstacle?: Obstacle
}

const LANE_GAP = 12

/** Every line whose two shapes are there and visible gets a route; the others have none. */
export const routeAll = (nodes: readonly MapNode[], edges: readonly MapEdge[], options: PageRoutingOptions = {}): PageRoutes =>
  createPageRouter()(nodes, edges, options)

/** For a page that is edited: call it again after each change. Unchanged routes keep their identity, as does the whole map. */
export function createPageRouter(): (nodes: readonly MapNode[], edges: readonly MapEdge[], options?: PageRoutingOptions) => PageRoutes {
  let places = new Map<string, Place>()
  let done = new Map<string, Done>()
  let drawn: PageRoutes = new Map()
  let optionsBefore = ''

  return (nodes, edges, options = {}) => {
    const { cornerRadius, margin, gridStep } = options
    const full = readOptions({ cornerRadius, margin, gridStep })
    const routing = options.defaultRouting ?? 'orthogonal'
    const optionsNow = JSON.stringify([full, routing])
    if (optionsNow !== optionsBefore) {
      places = new Map()
      done = new Map()
      optionsBefore = optionsNow
    }
    const placesNow = new Map<string, Place>()
    for (const node of nodes) placesNow.set(node.id, keepPlace(places.get(node.id), node, full.margin))
    const obstacles: Obstacle[] = []
    for (const { obstacle } of placesNow.values()) if (obstacle) obstacles.push(obstacle)
    const changed = changedBounds(places, placesNow)

    const doneNow = new Map<string, Done>()
    const found = new Map<string, RouteResult>()
    for (const job of jobsOf(edges, placesNow, branchPorts(edges, placesNow))) {
      const first = job.edges[0] as MapEdge
      const source = placesNow.get(first.source) as Place
      const target = placesNow.get(first.target) as Place
      const old = done.get(first.id)
      const current = old && fits(old, job, source, target) && keepRoute(old, changed, obstacles, options) ? old : undefined
      const result = current ?? { ...job, source, target, ...route(job, source, target, obstacles, full, routing) }
      doneNow.set(first.id, result)
      for (let i = 0; i < job.edges.length; i++) found.set((job.edges[i] as MapEdge).id, result.routes[i] as RouteResult)
    }
    places = placesNow
    done = doneNow

    const routed = edges.filter((edge) => found.has(edge.id))
    if (options.lineJumps) {
      const paths = jumpLines(
        routed.map((edge) => ({
          points: (found.get(edge.id) as RouteResult).points,
          routing: edge.routing ?? routing,
          cornerRadius: edge.cornerRadius ?? full.cornerRadius,
        })),
        Math.max(1, options.jumpRadius ?? 5),
      )
      for (const [i, path] of paths) {
        const { id } = routed[i] as MapEdge
        const plain = found.get(id) as RouteResult
        const before = drawn.get(id)
        found.set(id, before?.path === path && before.points === plain.points ? before : { ...plain, path })
      }
    }
    if (routed.length !== drawn.size || routed.some((edge) => drawn.get(edge.id) !== found.get(edge.id))) {
      drawn = new Map(routed.map((edge) => [edge.id, found.get(edge.id) as RouteResult]))
    }
    return drawn
  }
}

function keepPlace(old: Place | undefined, node: MapNode, margin: number): Place {
  if (old?.node === node) return old
  const fresh = nodeBox(node)
  const box = old && sameBox(old.box, fresh) ? old.box : fresh
  const stands = !node.hidden && !isContainer(node)
  const kept = old?.box === box ? old.obstacle : undefined
  return { node, box, obstacle: stands ? (kept ?? makeObstacle(box, margin)) : undefined }
}

const sameBox = (a: RouteBox, b: RouteBox) => a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h && a.rotation === b.rotation

/** Where shapes appeared, moved or went. */
function changedBounds(before: Map<string, Place>, now: Map<string, Place>): BoxBounds[] {
  const changed: BoxBounds[] = []
  for (const [id, { obstacle }] of now) {
    const old = before.get(id)?.obstacle
    if (old === obstacle) continue
    if (old) changed.push(old)
    if (obstacle) changed.push(obstacle)
  }
  for (const [id, { obstacle }] of before) if (obstacle && !now.has(id)) changed.push(obstacle)
  return changed
}

function stillHolds({ region, narrower }: Reach, changed: readonly BoxBounds[], obstacles: readonly Obstacle[]): boolean {
  if (!changed.length) return true
  if (!region || changed.some((box) => rectsTouch(box, region))) return false
  return !narrower || obstacles.some((box) => !rectsTouch(box, narrower))
}

/** Whether a route was found for the same lines between the same two boxes. */
const fits = (old: Done, job: Job, source: Place, target: Place) =>
  old.source.box === source.box &&
  old.target.box === target.box &&
  old.source.node.shape === source.node.shape &&
  old.target.node.shape === target.node.shape &&
  old.loopIndex === job.loopIndex &&
  old.edges.length === job.edges.length &&
  old.edges.every((edge, i) => edge === job.edges[i] && old.entries[i] === job.entries[i])

function keepRoute(
  old: Done,
  changed: readonly BoxBounds[],
  obstacles: readonly Obstacle[],
  { draft, runOver }: PageRoutingOptions,
): boolean {
  if (!old.stale && old.reaches.every((reach) => stillHolds(reach, changed, obstacles))) return true
  if (!draft) return false
  old.stale = true
  return runOver || !old.routes.some((each) => changed.some((box) => runsThrough(each.points, box)))
}

/** Whether a line of level and upright pieces enters a box. */
function runsThrough(points: readonly MapPoint[], box: BoxBounds): boolean {
  for (let i = 1; i < points.length; i++) {
    const a = points[i - 1] as MapPoint
    const b = points[i] as MapPoint
    const apart =
      Math.max(a.x, b.x) <= box.x1 || Math.min(a.x, b.x) >= box.x2 || Math.max(a.y, b.y) <= box.y1 || Math.min(a.y, b.y) >= box.y2
    if (!apart) return true
  }
  return false
}

/** What there is to route: lanes between the same two shapes together, every other line by itself. */
function jobsOf(edges: readonly MapEdge[], places: Map<string, Place>, entries: ReadonlyMap<MapEdge, readonly Port[]>): Job[] {
  const jobs: Job[] = []
  const lanes = new Map<string, Job>()
  const loops = new Map<string, number>()
  for (const edge of edges) {
    const source = places.get(edge.source)?.node
    const target = places.get(edge.target)?.node
    if (!source || !target || source.hidden || target.hidden) continue
    let loopIndex = 0
    if (source === target) {
      loopIndex = loops.get(source.id) ?? 0
      loops.set(source.id, loopIndex + 1)
    } else if (!parsePort(edge.sourceHandle) && !parsePort(edge.targetHandle) && !edge.waypoints?.length) {
      const pair = JSON.stringify(source.id < target.id ? [source.id, target.id] : [target.id, source.id])
      const lane = lanes.get(pair)
      if (lane) {
        lane.edges.push(edge)
        lane.entries.push(entries.get(edge))
        continue
      }
      const job: Job = { edges: [edge], loopIndex, entries: [entries.get(edge)] }
      lanes.set(pair, job)
      jobs.push(job)
      continue
    }
    jobs.push({ edges: [edge], loopIndex, entries: [entries.get(edge)] })
  }
  return jobs
}

interface Traced {
  routes: RouteResult[]
  reaches: Reach[]
}

function route(job: Job, source: Place, target: Place, obstacles: readonly Obstacle[], options: FullOptions, routing: Routing): Traced {
  const first = job.edges[0] as MapEdge
  const request = (edge: MapEdge, at = 0): RouteRequest => {
    const [from, to] = edge.source === first.source ? [source, target] : [target, source]
    return {
      source: from.box,
      target: to.box,
      sourcePort: edge.sourceHandle,
      targetPort: edge.targetHandle,
      sourcePorts: getShape(from.node.shape).ports,
      targetPorts: job.entries[at] ?? getShape(to.node.shape).ports,
      routing: edge.routing ?? routing,
      waypoints: edge.waypoints,
      labelPos: edge.labelPos,
      loopIndex: job.loopIndex,
    }
  }
  if (job.edges.length > 1)
    return routeParallel(
      job.edges.map((edge, at) => request(edge, at)),
      obstacles,
      options,
    )
  const own = first.cornerRadius === undefined ? options : { ...options, cornerRadius: first.cornerRadius }
  const traced = traceRoute(request(first), obstacles, own)
  return { routes: [traced.route], reaches: traced.reaches }
}

/** Moves a port along its side. */
function shiftPort(port: string, by: number, box: RouteBox): string {
  const [fx, fy] = parsePort(port) ?? [0.5, 0.5]
  const inside = (value: number) => Math.max(0.1, Math.min(0.9, value))
  const side = sideOf(fx, fy)
  if (side === 'left' || side === 'right') return portId(side === 'left' ? 0 : 1, inside(fy + by / Math.max(1, box.h)))
  return portId(inside(fx + by / Math.max(1, box.w)), side === 'top' ? 0 : 1)
}

/** Lanes side by side: of four ways to order them at the two shapes, the first that crosses least. */
function routeParallel(requests: readonly RouteRequest[], obstacles: readonly Obstacle[], options: FullOptions): Traced {
  const first = requests[0] as RouteRequest
  const base = traceRoute(first, obstacles, options)
  const reaches = [...base.reaches]
  let best: RouteResult[] = []
  let least = Number.POSITIVE_INFINITY
  for (const [farSign, channelSign] of [
    [1, 1],
    [1, -1],
    [-1, 1],
    [-1, -1],
  ] as const) {
    const lanes = requests.map((request, i): TracedRoute => {
      const offset = (i - (requests.length - 1) / 2) * LANE_GAP
      const near = shiftPort(base.route.sourcePort, offset, first.source)
      const far = shiftPort(base.route.targetPort, farSign * offset, first.target)
      const along = request.source === first.source
      const ports = along ? { sourcePort: near, targetPort: far } : { sourcePort: far, targetPort: near }
      return traceRoute({ ...request, ...ports, channelOffset: channelSign * offset }, obstacles, options)
    })
    reaches.push(...lanes.flatMap((lane) => lane.reaches))
    const routes = lanes.map((lane) => lane.route)
    const crossings = countAllCrossings(routes, least)
    if (crossings < least) {
      least = crossings
      best = routes
    }
    if (least === 0) break
  }
  return { routes: best, reaches }
}

function countAllCrossings(routes: readonly RouteResult[], enough: number): number {
  let count = 0
  for (let i = 0; i < routes.length && count < enough; i++) {
    for (let k = i + 1; k < routes.length; k++) count += countCrossings(routes[i]?.points ?? [], routes[k]?.points ?? [])
  }
  return count
}

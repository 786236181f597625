/*
 * Tests page routing in two ways: small pages with exact expected points, and laws that must hold
 * on random pages. routeAll starts with a fresh router each time and so serves as the reference.
 * The last test edits one page through a single lasting router and compares it with that
 * reference, which is what guards the reuse of earlier routes.
 */
import fc from 'fast-check'
import { describe, expect, test, vi } from 'vitest'
import { aabb, nodeBox, parsePort, portPoint } from '../boxes.ts'
import type { MapEdge, MapNode, MapPoint } from '../types.ts'
import { createPageRouter, routeAll } from './page.ts'
import type { RouteResult } from './route.ts'
import { seededPage } from './seededPage.ts'

// The laws below take a second; a busy machine may need far more.
vi.setConfig({ testTimeout: 60_000 })

/**
 * Shapes are 100 by 60 unless told otherwise, so the middle of the right side lies at x + 100, y +
 * 30. The expected coordinates below rest on this.
 */
const node = (id: string, x: number, y: number, more: Partial<MapNode> = {}): MapNode => ({
  id,
  x,
  y,
  width: 100,
  height: 60,
  label: id,
  shape: 'process',
  color: '#000',
  ...more,
})
/**
 * The id comes from the two ends, so several lines between the same shapes need ids of their own;
 * routes are stored by id.
 */
const edge = (source: string, target: string, more: Partial<MapEdge> = {}): MapEdge => ({
  id: `${source}-${target}`,
  source,
  target,
  style: 'solid',
  ...more,
})
/**
 * Routes one line on a page with no history. The cast hides a missing route, which then shows up
 * as a failure in the test.
 */
const only = (nodes: MapNode[], line: MapEdge) => routeAll(nodes, [line]).get(line.id) as RouteResult

describe('one line', () => {
  test('goes straight to the neighbour', () => {
    const route = only([node('a', 0, 0), node('b', 300, 0)], edge('a', 'b'))
    expect(route).toMatchObject({
      points: [
        { x: 100, y: 30 },
        { x: 300, y: 30 },
      ],
      path: 'M100,30 L300,30',
      sourceSide: 'right',
      targetSide: 'left',
      labelPoint: { x: 200, y: 30 },
    })
  })

  test('leaves a turned shape where its port lies on the screen', () => {
    // Turned by 90 degrees about its centre (50,30), the right port, 50 from the centre, comes to
    // lie below it at y = 80.
    const route = only([node('a', 0, 0, { rotation: 90 }), node('b', 300, 300)], edge('a', 'b', { sourceHandle: 'right' }))
    expect(route.sourceSide).toBe('bottom')
    expect(route.points[0]?.y).toBeCloseTo(80)
  })

  // A fraction beyond the shape is pulled back to its edge, the middle of a side is reported by
  // name, and an unreadable port is treated as if none were given.
  test.each([
    ['p:0.25:1', 'p:0.25:1'],
    ['p:1.5:0', 'p:1:0'],
    ['p:0.5:0', 'top'],
    ['1.2.3', 'right'],
  ])('from the port %s', (handle, port) => {
    expect(only([node('a', 0, 0), node('b', 300, 0)], edge('a', 'b', { sourceHandle: handle })).sourcePort).toBe(port)
  })

  test('finds an end even when there is no way', () => {
    // These shapes overlap the target itself and crowd it on its sides, so the usual distance
    // cannot be kept.
    const walls = [
      node('w', 380, -20, { width: 20, height: 100 }),
      node('x', 380, -20),
      node('y', 520, -20),
      node('z', 380, 50, { width: 200 }),
    ]
    const route = only([node('a', 0, 0), node('b', 420, 0), ...walls], edge('a', 'b'))
    expect(route.points.length).toBeGreaterThan(1)
  })

  test('passes its own bends', () => {
    const bends = [
      { x: 50, y: 200 },
      { x: 400, y: 250 },
    ]
    const { points } = only([node('a', 0, 0), node('b', 300, 0)], edge('a', 'b', { waypoints: bends }))
    // A bend need not be a point of the route, as the line may run straight through it; lying on a
    // piece is enough.
    for (const bend of bends) expect(points.some((point, i) => i > 0 && onSegment(points[i - 1] as MapPoint, point, bend))).toBe(true)
  })

  test('straight lines end on the borders, curves stand out of their sides', () => {
    const nodes = [node('a', 0, 0), node('b', 300, 300)]
    // The centres are (50,30) and (350,330), a slope of 45 degrees. The line leaves the lower
    // border at y = 60, so x = 80, and enters the upper one at y = 300, so x = 320.
    expect(only(nodes, edge('a', 'b', { routing: 'straight' })).points).toEqual([
      { x: 80, y: 60 },
      { x: 320, y: 300 },
    ])
    const curve = only([node('a', 0, 0), node('b', 1100, 0)], edge('a', 'b', { routing: 'curved' }))
    // The control points stand level with the ports, 400 out from each, so the curve leaves and
    // arrives at right angles to the sides.
    expect(curve.path).toBe('M100,30 C500,30 700,30 1100,30')
    expect(curve).toMatchObject({ startAngle: 180, endAngle: 0 })
  })
})

test('lines without both visible shapes have no route', () => {
  const nodes = [node('a', 0, 0), node('b', 300, 0, { hidden: true })]
  expect(routeAll(nodes, [edge('a', 'b'), edge('a', 'gone')]).size).toBe(0)
})

test('loops reach further out one after the other', () => {
  const routes = [...routeAll([node('a', 0, 0)], [edge('a', 'a', { id: '1' }), edge('a', 'a', { id: '2' })]).values()]
  // The second loop lies 12 further out than the first, at 132 instead of 120, and its ports move
  // along their sides too, so the two do not touch.
  expect(routes.map((route) => route.path)).toEqual([
    'M100,18 L120,18 L120,-20 L70,-20 L70,0',
    'M100,25.2 L132,25.2 L132,-32 L58,-32 L58,0',
  ])
})

test('lines to several shapes beyond one end at the sides that face it, and their words do not meet', () => {
  const below = [node('a', 100, 0, { shape: 'decision' }), node('b', 0, 140), node('c', 200, 140)]
  const lines = [edge('a', 'b', { label: 'Yes' }), edge('a', 'c', { label: 'Not yet' })]
  const routes = [...routeAll(below, lines).values()]
  expect(routes.map(({ targetSide }) => targetSide)).toEqual(['top', 'top'])
  // Only the distance across is tested: both labels may sit at the same height, so they must be
  // apart in x.
  expect(Math.abs((routes[0]?.labelPoint.x ?? 0) - (routes[1]?.labelPoint.x ?? 0))).toBeGreaterThan(60)
  // The router first sees one line alone, then both. The route kept from the first call must not
  // be reused, although the shapes and the edge object are the same.
  const router = createPageRouter()
  router(below, lines.slice(0, 1))
  // The first line is another one as soon as there is a second.
  expect([...router(below, lines).values()]).toEqual(routes)
})

test('lines between the same two shapes run in lanes, the middle one on the ports', () => {
  const edges = [edge('a', 'b', { id: '1' }), edge('b', 'a', { id: '2' }), edge('a', 'b', { id: '3' })]
  const routes = [...routeAll([node('a', 0, 0), node('b', 300, 0)], edges).values()]
  // Lanes are 12 apart around the port at y = 30, giving offsets of -12, 0 and 12. The second line
  // runs the other way, so its first point lies at b, yet still at height 30.
  expect(routes.map((route) => route.points[0]?.y)).toEqual([18, 30, 42])
  expect(routes.map((route) => route.points.length)).toEqual([2, 2, 2])
})

test('the later of two crossing lines hops', () => {
  const nodes = [node('a', 0, 200), node('b', 400, 200), node('c', 200, 0), node('d', 200, 400)]
  const edges = [edge('a', 'b', { routing: 'straight' }), edge('c', 'd', { routing: 'straight' })]
  const [first, second] = [...routeAll(nodes, edges, { lineJumps: true }).values()]
  expect(first?.path).toBe('M100,230 L400,230')
  // The lines cross at (250,230), and with the default radius of 5 the hop runs from 225 to 235.
  // The first line stays plain because only the later one hops.
  expect(second?.path).toBe('M250,60 L250,225 A5,5 0 0 0 250,235 L250,400')
})

/**
 * Tests the box around a piece, which equals the piece itself only when it is level or upright. Do
 * not use it for slanted lines.
 */
const onSegment = (a: MapPoint, b: MapPoint, p: MapPoint) =>
  p.x >= Math.min(a.x, b.x) - 1e-6 &&
  p.x <= Math.max(a.x, b.x) + 1e-6 &&
  p.y >= Math.min(a.y, b.y) - 1e-6 &&
  p.y <= Math.max(a.y, b.y) + 1e-6

/** Shapes at least 30 apart in a loose raster, with lines between any two of them. */
const pages = fc
  .record({
    cells: fc.array(fc.record({ dx: fc.integer({ min: 0, max: 40 }), dy: fc.integer({ min: 0, max: 40 }), gone: fc.boolean() }), {
      minLength: 4,
      maxLength: 25,
    }),
    pairs: fc.array(fc.tuple(fc.nat(24), fc.nat(24)), { minLength: 1, maxLength: 12 }),
  })
  .map(({ cells, pairs }) => {
    // The first three shapes stay, so the modulo below never divides by zero. Columns 180 apart,
    // less a width of 100 and a shift of up to 40, leave at least 40 between neighbours.
    const nodes = cells.flatMap(({ dx, dy, gone }, i) =>
      gone && i > 2 ? [] : [node(`n${i}`, (i % 5) * 180 + dx, Math.floor(i / 5) * 140 + dy)],
    )
    // Indexes wrap around the shapes that are left. Pairs that meet the same shape are dropped, so
    // there are no loops here and a page may have no lines at all. Repeated pairs stay and run as
    // lanes.
    const edges = pairs.flatMap(([a, b], i) => {
      const [source, target] = [nodes[a % nodes.length], nodes[b % nodes.length]]
      return source && target && source !== target ? [edge(source.id, target.id, { id: `e${i}` })] : []
    })
    return { nodes, edges }
  })

describe('on any page', () => {
  test('lines are level and upright, end on their ports and keep away from foreign shapes', () => {
    fc.assert(
      fc.property(pages, ({ nodes, edges }) => {
        for (const [id, route] of routeAll(nodes, edges)) {
          const line = edges.find((each) => each.id === id) as MapEdge
          for (const [end, port, point] of [
            [line.source, route.sourcePort, route.points[0]],
            [line.target, route.targetPort, route.points.at(-1)],
          ] as const) {
            const [fx, fy] = parsePort(port) ?? [-1, -1]
            const place = portPoint(nodeBox(nodes.find((each) => each.id === end) as MapNode), fx, fy)
            // Compares the end with the port the route reports, not the one the edge asked for, as
            // these edges name none.
            expect(Math.hypot((point?.x ?? 0) - place.x, (point?.y ?? 0) - place.y)).toBeLessThan(0.1)
          }
          for (let i = 1; i < route.points.length; i++) {
            const [a, b] = [route.points[i - 1] as MapPoint, route.points[i] as MapPoint]
            // One of the two differences must vanish, which makes the piece level or upright.
            expect(Math.min(Math.abs(a.x - b.x), Math.abs(a.y - b.y))).toBeLessThan(1e-6)
            for (const foreign of nodes) {
              // A line has to touch its own two shapes, so only the others must be kept clear.
              if (foreign.id === line.source || foreign.id === line.target) continue
              const box = aabb(nodeBox(foreign))
              // A piece is near when it overlaps the shape's bounding box widened by 11.99. That
              // is just short of 12, so a line at a distance of exactly 12 passes.
              const near =
                Math.max(a.x, b.x) > box.x1 - 11.99 &&
                Math.min(a.x, b.x) < box.x2 + 11.99 &&
                Math.max(a.y, b.y) > box.y1 - 11.99 &&
                Math.min(a.y, b.y) < box.y2 + 11.99
              expect(near, `${id} runs over ${foreign.id}`).toBe(false)
            }
          }
        }
      }),
    )
  })

  test('a page moved as a whole moves its lines with it', () => {
    fc.assert(
      fc.property(pages, ({ nodes, edges }) => {
        const moved = routeAll(
          nodes.map((each) => ({ ...each, x: each.x + 1024, y: each.y - 512 })),
          edges,
        )
        for (const [id, route] of routeAll(nodes, edges)) {
          // Points are compared exactly, without tolerance, so the shift must not change any
          // choice of way or add rounding.
          expect(moved.get(id)?.points).toEqual(route.points.map(({ x, y }) => ({ x: x + 1024, y: y - 512 })))
        }
      }),
      { numRuns: 40 },
    )
  })
})

test('after any changes an edited page has the routes of a full pass', () => {
  const { nodes, edges } = seededPage(120, 160)
  const router = createPageRouter()
  router(nodes, edges)
  fc.assert(
    fc.property(
      fc.array(
        fc.tuple(fc.integer({ min: 10, max: 119 }), fc.integer({ min: -300, max: 300 }), fc.constantFrom('move', 'hide', 'drop', 'turn')),
        {
          minLength: 1,
          maxLength: 4,
        },
      ),
      (changes) => {
        // Each run starts from the first page again, but the router still remembers the last run.
        // It therefore also has to cope with shapes that come back or jump home.
        let now = nodes
        for (const [at, by, what] of changes) {
          const id = `n${at}`
          // Changes add up within a run. One that names a shape already dropped does nothing, and
          // the draft below then sees an unchanged page.
          if (what === 'drop') now = now.filter((each) => each.id !== id)
          else if (what === 'hide') now = now.map((each) => (each.id === id ? { ...each, hidden: true } : each))
          else if (what === 'turn') now = now.map((each) => (each.id === id ? { ...each, rotation: 45 } : each))
          else now = now.map((each) => (each.id === id ? { ...each, x: each.x + by, y: each.y + by / 2 } : each))
          // Each step is a draft, which may leave routes stale, and the sign of the shift decides
          // whether lines now run over wait too. Both kinds of draft get mixed this way.
          router(now, edges, { draft: true, runOver: by > 0 })
        }
        // The call without draft has to route again whatever the drafts left behind; a stale mark
        // that got lost would show here.
        expect(router(now, edges)).toEqual(routeAll(now, edges))
      },
    ),
    { numRuns: 25 },
  )
  const before = router(nodes, edges)
  // A new array of the same node objects is no change, so the very same map must come back.
  // Callers can thus compare by identity to skip work.
  expect(router([...nodes], edges)).toBe(before)
})

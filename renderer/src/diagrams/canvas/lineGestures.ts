// What a press on a port or a line begins: drawing a new line, bending one, moving its label.
import { nodeBox, portId, portPoint } from '../../../../shared/diagrams/boxes.ts'
import { isShown } from '../../../../shared/diagrams/layers.ts'
import { shapePorts } from '../../../../shared/diagrams/registry.ts'
import { createPageRouter } from '../../../../shared/diagrams/routing/page.ts'
import { routeFractionNearPoint } from '../../../../shared/diagrams/styles.ts'
import type { MapEdge, MapNode, MapPoint } from '../../../../shared/diagrams/types.ts'
import { addLink } from '../actions/shapes.ts'
import type { DiagramGraph } from '../graph/graph.ts'
import { type Gesture, steady, wayFrom } from './gestures.ts'
import { routingOf } from './marks.ts'
import type { DiagramView } from './view.ts'

const POINTER = '\0pointer'
const PORT_REACH = 14

/** Draws a line from a port; its way is looked for while it is drawn. */
export function drawLink(
  view: DiagramView,
  press: PointerEvent,
  node: MapNode,
  port: string,
  onNowhere: (event: PointerEvent) => void,
): Gesture {
  const { session, passing } = view
  const { camera, settings } = session
  const { nodes, layers } = session.page
  const shown = nodes.filter((one) => isShown(one, layers))
  const router = createPageRouter()
  const wayOf = wayFrom(view, press)
  /** The shape under the pointer, and its port when the pointer is near one. */
  const targetAt = (event: PointerEvent): { node: MapNode; port?: string } | null => {
    const { x, y } = camera.onPage(event)
    const reach = PORT_REACH / camera.view.zoom
    const under = document
      .elementsFromPoint(event.clientX, event.clientY)
      .map((element) => element.closest<SVGElement>('[data-node]')?.dataset.node)
      .find((id) => id !== undefined)
    const near = (one: MapNode) => {
      const box = nodeBox(one)
      return shapePorts(one.shape).find(([fx, fy]) => {
        const at = portPoint(box, fx, fy)
        return Math.hypot(at.x - x, at.y - y) <= reach
      })
    }
    const beside = (one: MapNode) => {
      const { x: left, y: top, w, h } = nodeBox(one)
      return x > left - reach && x < left + w + reach && y > top - reach && y < top + h + reach && near(one)
    }
    const found = shown.find(({ id }) => id === under && id !== node.id) ?? shown.findLast((one) => one.id !== node.id && beside(one))
    // Back on the shape itself it is a loop, once it has gone to another port.
    const target = found ?? (under === node.id ? node : undefined)
    if (!target) return null
    const at = near(target)
    const id = at && portId(...at)
    if (target === node && (!id || id === port)) return null
    return { node: target, ...(id && { port: id }) }
  }
  const stop = () => {
    passing.link = null
  }
  return {
    follows: true,
    move(event) {
      if (!wayOf(event)) return
      const target = targetAt(event)
      const { x, y } = camera.onPage(event)
      const pointer: MapNode = { id: POINTER, x: x - 0.5, y: y - 0.5, width: 1, height: 1, label: '', shape: 'process', color: '' }
      const line: MapEdge = { id: POINTER, source: node.id, target: target?.node.id ?? POINTER, style: 'solid', sourceHandle: port }
      if (target?.port) line.targetHandle = target.port
      const routes = router(target ? shown : [...shown, pointer], [line], { defaultRouting: settings.defaultRouting ?? 'orthogonal' })
      passing.link = { path: routes.get(POINTER)?.path ?? '', target: target?.node.id ?? null }
      view.request()
    },
    end(event) {
      stop()
      if (!wayOf(event)) return
      const target = targetAt(event)
      if (target) addLink(session, node.id, target.node.id, port, target.port)
      else onNowhere(event)
    },
    cancel: stop,
  }
}

const withEdge = (graph: DiagramGraph, id: string, change: (edge: MapEdge) => MapEdge): DiagramGraph => ({
  ...graph,
  edges: graph.edges.map((edge) => (edge.id === id ? change(edge) : edge)),
})
export function withWaypoints(edge: MapEdge, waypoints: readonly MapPoint[]): MapEdge {
  const { waypoints: _, ...bare } = edge
  return waypoints.length ? { ...bare, waypoints: [...waypoints] } : bare
}
const CURVE_BENDS = 6

/** The points of a line that can be dragged: those of its own for a curve, else the corners it was given. */
export function bendsOf(view: DiagramView, edge: MapEdge): readonly MapPoint[] {
  if (routingOf(edge, view.session.settings.defaultRouting) === 'curved') return edge.waypoints ?? []
  return view.stage.routes.get(edge.id)?.points.slice(1, -1) ?? []
}

export function bendLine(view: DiagramView, press: PointerEvent, edge: MapEdge, kind: string, index: number): Gesture {
  const bends = bendsOf(view, edge)
  return steady(view, press, edge.id, (event) => {
    const { x, y } = view.session.camera.onPage(event)
    const point = { x: Math.round(x), y: Math.round(y) }
    const points =
      kind === 'bend'
        ? bends.with(index, point)
        : kind === 'insert'
          ? bends.toSpliced(index, 0, point)
          : [...bends, point].slice(-CURVE_BENDS)
    return (graph) => withEdge(graph, edge.id, (now) => withWaypoints(now, points))
  })
}

export function slideLabel(view: DiagramView, press: PointerEvent, edge: MapEdge): Gesture {
  const points = view.stage.routes.get(edge.id)?.points ?? []
  return steady(view, press, edge.id, (event) => {
    const labelPos = routeFractionNearPoint(points, view.session.camera.onPage(event))
    return (graph) => withEdge(graph, edge.id, (now) => ({ ...now, labelPos }))
  })
}

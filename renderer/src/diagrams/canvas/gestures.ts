// What a press on the canvas begins: moving, resizing, turning and joining shapes, bending lines, choosing with a frame, panning.
import { center, nodeBox, type PlainBox, rotatePt } from '../../../../shared/diagrams/boxes.ts'
import { isContainer, isLocked, isShown } from '../../../../shared/diagrams/layers.ts'
import { getShape, nodeSize } from '../../../../shared/diagrams/registry.ts'
import type { MapNode, MapPoint } from '../../../../shared/diagrams/types.ts'
import { boundsOfNodes, type DiagramGraph, reparentIntoContainers, selectionOf, withNested } from '../graph/graph.ts'
import { computeSnapGuides } from '../graph/guides.ts'
import { CORNERS } from './marks.ts'
import { type DiagramView, NOBODY } from './view.ts'

export interface Gesture {
  move: (event: PointerEvent) => void
  end: (event: PointerEvent) => void
  /** Escape, or the pointer was taken away: all is as before. */
  cancel?: () => void
  /** The page follows when the pointer comes to an edge of the canvas. */
  follows?: boolean
}

const EDGE = 28
const MOST_STEP = 14
/** A hand is never quite still. */
export const SLACK = 3

export function runGesture(view: DiagramView, press: PointerEvent, gesture: Gesture): void {
  const { camera } = view.session
  const cursor = press.target instanceof Element ? getComputedStyle(press.target).cursor : ''
  let isCovered = false
  camera.hold(true)
  let last: PointerEvent | null = null
  let frame = 0
  const follow = () => {
    frame = 0
    if (!last) return
    const { x, y } = camera.onCanvas(last)
    const { w, h } = camera.size
    const pull = (at: number, size: number) => Math.max(0, EDGE - at) - Math.max(0, EDGE - (size - at))
    const [dx, dy] = [pull(x, w), pull(y, h)].map((by) => Math.sign(by) * Math.min(MOST_STEP, Math.abs(by) / 2)) as [number, number]
    if (!dx && !dy) return
    camera.panBy(dx, dy)
    gesture.move(last)
    frame = requestAnimationFrame(follow)
  }
  const move = (event: PointerEvent) => {
    last = event
    // Not before: a click has to reach what was pressed.
    if (!isCovered && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > SLACK) {
      isCovered = true
      view.coverPage(cursor)
    }
    gesture.move(event)
    if (gesture.follows && !frame) frame = requestAnimationFrame(follow)
  }
  const stop = () => {
    cancelAnimationFrame(frame)
    view.uncoverPage()
    last = null
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', end)
    removeEventListener('pointercancel', cancel)
    removeEventListener('blur', cancel)
    removeEventListener('keydown', onKey, true)
  }
  const end = (event: PointerEvent) => {
    stop()
    gesture.end(event)
    camera.hold(false)
    view.request()
  }
  const cancel = () => {
    stop()
    gesture.cancel?.()
    camera.hold(false)
    view.request()
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    cancel()
  }
  addEventListener('keydown', onKey, true)
  addEventListener('pointermove', move)
  addEventListener('pointerup', end)
  addEventListener('pointercancel', cancel)
  addEventListener('blur', cancel)
}

export function pan(view: DiagramView, press: PointerEvent): Gesture {
  const { camera } = view.session
  let at = camera.onCanvas(press)
  return {
    move(event) {
      const now = camera.onCanvas(event)
      camera.panBy(now.x - at.x, now.y - at.y)
      at = now
    },
    end: () => undefined,
  }
}

/** The way of the pointer on the page; null until it has left its place for good. */
export function wayFrom(view: DiagramView, press: PointerEvent): (event: PointerEvent) => MapPoint | null {
  const { camera } = view.session
  const from = camera.onPage(press)
  let isMoving = false
  return (event) => {
    isMoving ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > SLACK
    const now = camera.onPage(event)
    return isMoving ? { x: now.x - from.x, y: now.y - from.y } : null
  }
}

/** A guide at most so far away, in screen lengths, takes a shape along. */
const PULL = 6
const LEAST_ZOOM = 0.2

export function moveShapes(view: DiagramView, press: PointerEvent, primary: MapNode, onStill: () => void): Gesture {
  const { session } = view
  const { nodes, layers } = session.page
  const chosen = nodes.filter((node) => session.state.selection.nodes.has(node.id) && !isLocked(node, layers))
  const moving = withNested(nodes, new Set(chosen.map(({ id }) => id)))
  const moved = nodes.filter(({ id }) => moving.has(id))
  const whole = boundsOfNodes(moved)
  const others = nodes.filter((node) => !moving.has(node.id) && !isContainer(node) && isShown(node, layers)).map(nodeBox)
  const wayOf = wayFrom(view, press)
  const { gridSize = 16, snap, guides } = session.settings
  let last = { dx: 0, dy: 0 }
  let begun = false
  const letGo = () => {
    view.moving = NOBODY
    view.held = NOBODY
  }
  const finish = () => {
    letGo()
    const tops = moved.filter(({ parentId }) => parentId === undefined || !moving.has(parentId)).map(({ id }) => id)
    if (last.dx || last.dy) session.update((graph) => reparentIntoContainers(graph, tops), false)
    session.endLive()
  }
  return {
    follows: true,
    move(event) {
      const way = wayOf(event)
      if (!way || session.readOnly || !moved.length) return
      const reach = PULL / Math.max(LEAST_ZOOM, session.camera.view.zoom)
      const at = { ...whole, x: whole.x + way.x, y: whole.y + way.y }
      const found = guides === false ? null : computeSnapGuides(at, others, reach)
      const onGrid = (start: number, by: number) => (snap === false ? by : Math.round((start + by) / gridSize) * gridSize - start)
      const dx = found?.snapsX ? way.x + found.dx : onGrid(primary.x, way.x)
      const dy = found?.snapsY ? way.y + found.dy : onGrid(primary.y, way.y)
      if (dx === last.dx && dy === last.dy) return
      // Only now: a shape that stays on its place of the grid is no step, and must not cost what can be redone.
      if (!begun) {
        begun = true
        // Lines that are still on their way would start from a wrong place.
        while (view.stage.isUnfinished) view.draw()
        session.checkpoint()
        view.moving = moving
        view.held = moving
        session.startLive()
      }
      last = { dx, dy }
      const places = new Map(moved.map((node) => [node.id, { x: Math.round(node.x + dx), y: Math.round(node.y + dy) }]))
      session.update(
        (graph) => ({ ...graph, nodes: graph.nodes.map((node) => (places.has(node.id) ? { ...node, ...places.get(node.id) } : node)) }),
        false,
        { guides: found?.guides ?? [] },
      )
    },
    end() {
      if (begun) finish()
      else onStill()
    },
    cancel() {
      letGo()
      if (begun) session.callOffLive()
    },
  }
}

const withNode = (graph: DiagramGraph, id: string, patch: Partial<MapNode>): DiagramGraph => ({
  ...graph,
  nodes: graph.nodes.map((node) => (node.id === id ? { ...node, ...patch } : node)),
})

/** Many small changes of one thing that are one step to undo. */
export function steady(
  view: DiagramView,
  press: PointerEvent,
  id: string,
  onMove: (event: PointerEvent) => (graph: DiagramGraph) => DiagramGraph,
): Gesture {
  const { session } = view
  const wayOf = wayFrom(view, press)
  let begun = false
  const finish = () => {
    view.held = NOBODY
    if (begun) session.endLive()
  }
  return {
    move(event) {
      if (!wayOf(event) || session.readOnly) return
      if (!begun) {
        begun = true
        view.held = new Set([id])
        session.checkpoint()
        session.startLive()
      }
      session.update(onMove(event), false)
    },
    end: finish,
    cancel() {
      view.held = NOBODY
      if (begun) session.callOffLive()
    },
  }
}

export function resizeShape(view: DiagramView, press: PointerEvent, node: MapNode, corner: number): Gesture {
  const { camera, settings } = view.session
  const [hx, hy] = CORNERS[corner] ?? [1, 1]
  const box = nodeBox(node)
  const { rotation } = box
  const shape = getShape(node.shape)
  const least = { w: shape.minW ?? 24, h: shape.minH ?? 16 }
  const middle = center(box)
  /** The opposite side stays where it is. */
  const still = rotatePt({ x: middle.x - (hx * box.w) / 2, y: middle.y - (hy * box.h) / 2 }, middle, rotation)
  const { gridSize = 16 } = settings
  return steady(view, press, node.id, (event) => {
    const point = camera.onPage(event)
    if (settings.snap !== false && !rotation) {
      point.x = Math.round(point.x / gridSize) * gridSize
      point.y = Math.round(point.y / gridSize) * gridSize
    }
    const out = rotatePt({ x: point.x - still.x, y: point.y - still.y }, { x: 0, y: 0 }, rotation && -rotation)
    let w = hx ? Math.max(least.w, hx * out.x) : box.w
    let h = hy ? Math.max(least.h, hy * out.y) : box.h
    if (shape.aspectLocked || (event.shiftKey && hx && hy)) {
      const factor = Math.max(w / box.w, h / box.h)
      w = box.w * factor
      h = box.h * factor
    }
    w = Math.round(w)
    h = Math.round(h)
    const from = rotatePt({ x: (hx * w) / 2, y: (hy * h) / 2 }, { x: 0, y: 0 }, rotation)
    const place = { x: Math.round(still.x + from.x - w / 2), y: Math.round(still.y + from.y - h / 2) }
    return (graph) => withNode(graph, node.id, { ...place, width: w, height: h })
  })
}

export function turnShape(view: DiagramView, press: PointerEvent, node: MapNode): Gesture {
  const { camera } = view.session
  const middle = center(nodeBox(node))
  const angleAt = (event: PointerEvent) => {
    const { x, y } = camera.onPage(event)
    return (Math.atan2(y - middle.y, x - middle.x) * 180) / Math.PI
  }
  const from = angleAt(press) - (node.rotation ?? 0)
  return steady(view, press, node.id, (event) => {
    const raw = angleAt(event) - from
    const angle = event.shiftKey ? Math.round(raw / 15) * 15 : Math.round(raw)
    const rotation = ((angle % 360) + 360) % 360
    return (graph) => {
      const { rotation: _, ...upright } = graph.nodes.find(({ id }) => id === node.id) ?? node
      const next = rotation ? { ...upright, rotation } : upright
      return { ...graph, nodes: graph.nodes.map((one) => (one.id === node.id ? next : one)) }
    }
  })
}

const boxBetween = (a: MapPoint, b: MapPoint): PlainBox => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  w: Math.abs(a.x - b.x),
  h: Math.abs(a.y - b.y),
})
const touches = (a: PlainBox, b: PlainBox) => a.x < b.x + b.w && a.x + a.w > b.x && a.y < b.y + b.h && a.y + a.h > b.y
const holds = (outer: PlainBox, { x, y }: MapPoint) => x >= outer.x && x <= outer.x + outer.w && y >= outer.y && y <= outer.y + outer.h

export function chooseWithin(view: DiagramView, press: PointerEvent, expand: (ids: Iterable<string>) => Set<string>): Gesture {
  const { session, passing } = view
  const { camera } = session
  const from = camera.onPage(press)
  const wayOf = wayFrom(view, press)
  const before = press.shiftKey ? session.state.selection : selectionOf([])
  const { nodes, edges, layers } = session.page
  const shown = nodes.filter((node) => isShown(node, layers))
  const stop = () => {
    passing.marquee = null
  }
  return {
    follows: true,
    move(event) {
      if (!wayOf(event)) return
      const area = boxBetween(from, camera.onPage(event))
      const corner = camera.toCanvas(area)
      const { zoom } = camera.view
      passing.marquee = { ...corner, w: area.w * zoom, h: area.h * zoom }
      // A container is meant only when all of it is.
      const inside = shown.filter((node) => {
        const box = nodeBox(node)
        return isContainer(node) ? holds(area, box) && holds(area, { x: box.x + box.w, y: box.y + box.h }) : touches(area, box)
      })
      const lines = edges.filter(({ id }) => view.stage.routes.get(id)?.points.every((point) => holds(area, point)))
      session.select(selectionOf([...before.nodes, ...expand(inside.map(({ id }) => id))], [...before.edges, ...lines.map(({ id }) => id)]))
      view.request()
    },
    end(event) {
      stop()
      if (!wayOf(event) && !press.shiftKey) session.select(selectionOf([]))
    },
    cancel: stop,
  }
}

/** A click places the shape in its own size, a drag draws it. */
export function drawShape(view: DiagramView, press: PointerEvent, shape: string, onDrawn: (box: PlainBox) => void): Gesture {
  const { passing, session } = view
  const { camera, settings } = session
  const { gridSize = 16 } = settings
  const onGrid = ({ x, y }: MapPoint) =>
    settings.snap === false ? { x, y } : { x: Math.round(x / gridSize) * gridSize, y: Math.round(y / gridSize) * gridSize }
  const at = camera.onPage(press)
  const from = onGrid(at)
  const wayOf = wayFrom(view, press)
  const stop = () => {
    passing.outline = null
  }
  return {
    move(event) {
      if (!wayOf(event)) return
      const area = boxBetween(from, onGrid(camera.onPage(event)))
      passing.outline = { ...camera.toCanvas(area), w: area.w * camera.view.zoom, h: area.h * camera.view.zoom }
      view.request()
    },
    end(event) {
      stop()
      const area = boxBetween(from, onGrid(camera.onPage(event)))
      if (wayOf(event) && area.w >= 8 && area.h >= 8) return onDrawn(area)
      const { w, h } = nodeSize({ shape })
      const corner = onGrid({ x: at.x - w / 2, y: at.y - h / 2 })
      onDrawn({ ...corner, w: 0, h: 0 })
    },
    cancel: stop,
  }
}

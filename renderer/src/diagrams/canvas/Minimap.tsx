// The whole page in a corner, with what is seen of it. Pressing in it goes there.
import { type PointerEvent, useEffect, useRef } from 'react'
import type { PlainBox } from '../../../../shared/diagrams/boxes.ts'
import { nodeBox } from '../../../../shared/diagrams/boxes.ts'
import { isContainer, isShown } from '../../../../shared/diagrams/layers.ts'
import { isMinimapShown } from '../editor/minimapShown.ts'
import { useDiagramAtRest } from '../editor/session.ts'
import { boundsOfNodes } from '../graph/graph.ts'
import styles from './canvas.module.css'
import type { DiagramView } from './view.ts'

const [WIDTH, HEIGHT] = [168, 112]
const MARGIN = 8

interface Scale {
  by: number
  left: number
  top: number
}

function scaleOf(all: PlainBox): Scale {
  const by = Math.min((WIDTH - 2 * MARGIN) / Math.max(1, all.w), (HEIGHT - 2 * MARGIN) / Math.max(1, all.h), 0.2)
  return { by, left: (WIDTH - all.w * by) / 2 - all.x * by, top: (HEIGHT - all.h * by) / 2 - all.y * by }
}

function draw(canvas: HTMLCanvasElement, view: DiagramView): Scale | null {
  const context = canvas.getContext('2d')
  const { nodes, layers } = view.session.page
  const shown = nodes.filter((node) => isShown(node, layers))
  if (!context) return null
  const scale = scaleOf(boundsOfNodes(shown))
  const ratio = devicePixelRatio
  canvas.width = WIDTH * ratio
  canvas.height = HEIGHT * ratio
  context.scale(ratio, ratio)
  const box = ({ x, y, w, h }: PlainBox): [number, number, number, number] => [
    x * scale.by + scale.left,
    y * scale.by + scale.top,
    Math.max(1, w * scale.by),
    Math.max(1, h * scale.by),
  ]
  for (const node of shown) {
    context.fillStyle = node.color
    context.globalAlpha = isContainer(node) ? 0.12 : 0.55
    context.fillRect(...box(nodeBox(node)))
  }
  context.globalAlpha = 1
  context.strokeStyle = getComputedStyle(canvas).getPropertyValue('--draw-select')
  context.lineWidth = 1.5
  const [left, top, width, height] = box(view.session.camera.seen)
  const [x, y] = [Math.max(1, left), Math.max(1, top)]
  context.strokeRect(x, y, Math.min(WIDTH - 1, left + width) - x, Math.min(HEIGHT - 1, top + height) - y)
  return scale
}

export function Minimap({ view }: { view: DiagramView }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const scale = useRef<Scale | null>(null)
  const { camera } = view.session
  const isShownNow = useDiagramAtRest(({ body }) => isMinimapShown(body.settings, view.session.page.nodes.length))
  const body = useDiagramAtRest((state) => state.body)
  const page = useDiagramAtRest((state) => state.page)
  // biome-ignore lint/correctness/useExhaustiveDependencies: drawn again for another body or page
  useEffect(() => {
    let frame = 0
    const paint = () => {
      frame = 0
      if (canvas.current) scale.current = draw(canvas.current, view)
    }
    paint()
    const stop = camera.store.subscribe(() => {
      frame ||= requestAnimationFrame(paint)
    })
    return () => {
      stop()
      cancelAnimationFrame(frame)
    }
  }, [view, camera, body, page, isShownNow])
  if (!isShownNow) return null

  const go = (event: PointerEvent) => {
    const own = canvas.current
    const now = scale.current
    if (!own || !now || !(event.buttons & 1)) return
    const box = own.getBoundingClientRect()
    const at = { x: ((event.clientX - box.left) / box.width) * WIDTH, y: ((event.clientY - box.top) / box.height) * HEIGHT }
    const { size, view: seen } = camera
    const to = { x: (at.x - now.left) / now.by, y: (at.y - now.top) / now.by }
    camera.set({ x: size.w / 2 - to.x * seen.zoom, y: size.h / 2 - to.y * seen.zoom, zoom: seen.zoom })
  }
  return (
    <canvas
      ref={canvas}
      className={styles.minimap}
      style={{ width: WIDTH, height: HEIGHT }}
      aria-label="Overview of the page"
      onPointerDown={go}
      onPointerMove={go}
    />
  )
}

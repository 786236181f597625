import { memo, type PointerEvent, useMemo, useRef, useState } from 'react'
import { SERIES_COLOURS } from '../../../../shared/charts/chartKinds.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { useJsonDraft } from '../kit/useDraft.ts'
import styles from './sketch.module.css'
import { eraseAt, extentOf, outlineOf, type Point, readScratchpad, type Stroke } from './strokes.ts'

const COLOURS = ['#78716c', ...SERIES_COLOURS]
const SIZES = [2, 4, 8, 14]

export const Strokes = memo(({ strokes }: { strokes: readonly Stroke[] }) =>
  strokes.map((stroke, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: strokes have no names, and stay in their order
    <path key={at} d={outlineOf(stroke)} fill={stroke.color} />
  )),
)

function pointOf(event: PointerEvent<SVGSVGElement>): Point {
  const { clientX, clientY, pressure, currentTarget: pad } = event
  const { left, top, width, height } = pad.getBoundingClientRect()
  return [((clientX - left) * pad.clientWidth) / (width || 1), ((clientY - top) * pad.clientHeight) / (height || 1), pressure || 0.5]
}

export default function ScratchpadWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const isActive = useWidgetStore(({ activeWidgetId }) => activeWidgetId === widget.id)
  const [{ strokes }, change, flush] = useJsonDraft(widget, readScratchpad, 0)
  const [tool, setTool] = useState<'pen' | 'eraser'>('pen')
  const [color, setColor] = useState<string>(COLOURS[0] as string)
  const [size, setSize] = useState(SIZES[1] as number)
  // Outside of React's state: the press ends once by "up" and once by "leave".
  const running = useRef<{ stroke?: Stroke; before: Stroke[] } | null>(null)
  const line = useRef<SVGPathElement>(null)
  const now = useRef(strokes)
  now.current = strokes
  const canDraw = editable && (inline || isActive)
  const extent = useMemo(() => extentOf(strokes), [strokes])

  function put(next: Stroke[]) {
    now.current = next
    change({ strokes: next })
  }
  function step(label: string, before: Stroke[], toast?: string) {
    const write = (list: Stroke[]) => JSON.stringify({ strokes: list })
    recordContentStep({ widgetId: widget.id, label, before: write(before), after: write(now.current), toast, merge: mergeElements })
    void flush()
  }
  function begin(event: PointerEvent<SVGSVGElement>) {
    if (!canDraw || event.button !== 0) return
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    const point = pointOf(event)
    running.current = { before: now.current, ...(tool === 'pen' && { stroke: { points: [point], color, size } }) }
    if (tool === 'eraser') put(eraseAt(now.current, point[0], point[1]))
    else drawRunning()
  }
  const drawRunning = () => {
    const stroke = running.current?.stroke
    line.current?.setAttribute('d', stroke ? outlineOf(stroke) : '')
    line.current?.setAttribute('fill', stroke?.color ?? 'none')
  }
  function go(event: PointerEvent<SVGSVGElement>) {
    if (!running.current) return
    const { stroke } = running.current
    const point = pointOf(event)
    if (stroke) {
      const { clientWidth: width, clientHeight: height } = event.currentTarget
      const isPast = ([x, y]: Point) => x >= width || y >= height
      // Past the edge nobody sees the line, and the sheet would grow by it.
      if (isPast(point) && stroke.points.slice(-1).some(isPast)) return
      stroke.points.push([Math.min(point[0], width), Math.min(point[1], height), point[2]])
      drawRunning()
    } else if (event.buttons & 1) {
      const left = eraseAt(now.current, point[0], point[1])
      if (left !== now.current) put(left)
    }
  }
  function end() {
    const done = running.current
    running.current = null
    if (!done) return
    if (done.stroke) {
      put([...now.current, done.stroke])
      step('Draw on the scratchpad', done.before)
      drawRunning()
    } else if (done.before !== now.current) step('Erase on the scratchpad', done.before)
  }
  function clear() {
    const before = now.current
    if (!before.length) return
    put([])
    step('Clear the scratchpad', before, 'Cleared the scratchpad')
  }
  return (
    <WidgetBodyFrame widget={widget} label="Scratchpad" inline={inline} flush>
      <div className={styles.pad}>
        {editable && (
          <div className={styles.tools} role="toolbar" aria-label="Scratchpad">
            <IconButton small icon="edit" label="Pen" on={tool === 'pen'} onClick={() => setTool('pen')} />
            <IconButton small icon="ink_eraser" label="Eraser" on={tool === 'eraser'} onClick={() => setTool('eraser')} />
            {COLOURS.map((hex) => (
              <button
                key={hex}
                type="button"
                className={styles.colour}
                style={{ background: hex }}
                aria-label={`Colour ${hex}`}
                aria-pressed={color === hex}
                data-tip={hex}
                onClick={() => {
                  setColor(hex)
                  setTool('pen')
                }}
              />
            ))}
            {SIZES.map((px) => (
              <button
                key={px}
                type="button"
                className={styles.size}
                aria-label={`${px}px`}
                aria-pressed={size === px}
                data-tip={`${px}px`}
                onClick={() => setSize(px)}
              >
                <i style={{ width: px, height: px }} />
              </button>
            ))}
            <IconButton small icon="delete_sweep" label="Clear" className={styles.last} onClick={clear} />
          </div>
        )}
        <div className={styles.sheet}>
          <svg
            className={styles.paper}
            // In full view one draws on a larger sheet than the widget shows.
            style={{ minWidth: extent.width, minHeight: extent.height }}
            data-tool={canDraw ? tool : undefined}
            role="img"
            aria-label={`${strokes.length} ${strokes.length === 1 ? 'stroke' : 'strokes'}`}
            onPointerDown={begin}
            onPointerMove={go}
            onPointerUp={end}
            onPointerLeave={end}
            onPointerCancel={end}
            // Where words are chosen, the browser would drag them away and break the stroke off.
            onDragStart={(event) => event.preventDefault()}
          >
            <Strokes strokes={strokes} />
            <path ref={line} />
          </svg>
        </div>
        {editable && !canDraw && <span className={styles.hint}>Click to draw</span>}
      </div>
    </WidgetBodyFrame>
  )
}

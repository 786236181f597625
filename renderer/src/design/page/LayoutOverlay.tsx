// The marks above a page: margins, columns, guides, what text keeps clear of, and how stories run from frame to frame.
import { wrapBox } from '../../../../shared/design/flow/reflow.ts'
import { baselines, columnBoxes, marginBox } from '../../../../shared/design/grid.ts'
import { isTextFrame } from '../../../../shared/design/threads.ts'
import type { DesignBody, DesignElement } from '../../../../shared/design/types.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import styles from './page.module.css'

export interface LayoutOverlayProps {
  design: DesignBody
  /** What stands on the canvas. */
  elements: readonly SlideElement[]
  /** Pixels of the screen for one of the page. */
  scale: number
  show: { margins: boolean; columns: boolean; guides: boolean; wrap: boolean; baseline: boolean }
  /** Its frames are joined by a line. */
  storyId?: string | undefined
  onRemoveGuide?: ((axis: 'v' | 'h', position: number) => void) | undefined
  onContinue?: ((storyId: string) => void) | undefined
}

const LEAST_SCALE = 0.01
const LEAST_LINE = 0.5
const MARK = 14
const PORT = 10

export function LayoutOverlay({ design, elements, scale, show, storyId, onRemoveGuide, onContinue }: LayoutOverlayProps) {
  const line = Math.max(LEAST_LINE, 1 / Math.max(scale, LEAST_SCALE))
  const { width, height, guides, margins, bleed = 0 } = design
  const box = marginBox(design)
  const columns = columnBoxes(design)
  const frames = (elements as readonly DesignElement[]).filter(isTextFrame).filter((frame) => frame.storyId)
  return (
    <div className={styles.overlay} style={{ width, height, '--line': `${line}px` } as React.CSSProperties}>
      {show.margins && bleed > 0 && <i className={styles.bleed} style={{ inset: -bleed }} />}
      {show.margins && margins && <i className={styles.margins} style={{ left: box.x, top: box.y, width: box.w, height: box.h }} />}
      {show.columns &&
        columns.length > 1 &&
        columns.map(({ x, y, w, h }) => <i key={x} className={styles.column} style={{ left: x, top: y, width: w, height: h }} />)}
      {show.baseline &&
        baselines(design).map((y) => <i key={y} className={styles.baseline} style={{ left: box.x, top: y, width: box.w }} />)}
      {show.wrap &&
        (elements as readonly DesignElement[]).map((element) => {
          if (element.wrap?.mode !== 'square') return null
          const { x, y, w, h } = wrapBox(element as SlideElement, element.wrap.offset)
          return <i key={element.id} className={styles.wrap} style={{ left: x, top: y, width: w, height: h }} />
        })}
      {storyId && <Threads frames={frames.filter((frame) => frame.storyId === storyId)} line={line} />}
      {frames.map(({ id, x, y, storyOrder }) => (
        <i
          key={id}
          className={styles.port}
          data-tip={`Threaded frame ${storyOrder ?? '?'}`}
          style={{ left: x, top: y, width: PORT / scale, height: PORT / scale }}
        />
      ))}
      {show.guides &&
        (['v', 'h'] as const).flatMap((axis) =>
          (guides?.[axis] ?? []).map((at) => (
            <button
              key={`${axis}${at}`}
              type="button"
              tabIndex={-1}
              className={styles.guide}
              data-axis={axis}
              data-tip={onRemoveGuide && 'Click to remove this guide'}
              aria-label={`Remove the guide at ${at}`}
              disabled={!onRemoveGuide}
              style={
                axis === 'v'
                  ? { left: at - 1.5 * line, width: 3 * line, top: 0, height }
                  : { top: at - 1.5 * line, height: 3 * line, left: 0, width }
              }
              onPointerDown={(event) => event.stopPropagation()}
              onClick={() => onRemoveGuide?.(axis, at)}
            />
          )),
        )}
      {frames.map(
        ({ id, x, y, w, h, overset, storyId: story }) =>
          overset && (
            <button
              key={id}
              type="button"
              tabIndex={-1}
              className={styles.overset}
              aria-label="Text is still waiting"
              data-tip="This frame is full — text is still waiting. Link another frame or make this one bigger."
              data-testid="design-overset"
              disabled={!onContinue}
              style={{
                left: x + w - MARK / scale,
                top: y + h - MARK / scale,
                width: MARK / scale,
                height: MARK / scale,
                fontSize: 12 / scale,
              }}
              onPointerDown={(event) => event.stopPropagation()}
              onClick={() => story && onContinue?.(story)}
            >
              +
            </button>
          ),
      )}
    </div>
  )
}

/** From the end of each frame to the start of the next. */
function Threads({
  frames,
  line,
}: {
  frames: readonly { id: string; x: number; y: number; w: number; h: number; storyOrder?: number }[]
  line: number
}) {
  const ordered = [...frames].sort((a, b) => (a.storyOrder ?? 0) - (b.storyOrder ?? 0))
  return (
    <svg className={styles.threads} aria-hidden="true">
      {ordered.slice(1).map((next, at) => {
        const from = ordered[at]
        if (!from) return null
        const [x1, y1, x2, y2] = [from.x + from.w, from.y + from.h, next.x, next.y]
        const bend = Math.max(20 * line, Math.abs(x2 - x1) / 2)
        return <path key={next.id} d={`M${x1},${y1} C${x1 + bend},${y1} ${x2 - bend},${y2} ${x2},${y2}`} strokeWidth={1.5 * line} />
      })}
    </svg>
  )
}

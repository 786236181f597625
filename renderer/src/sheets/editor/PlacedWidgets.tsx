// Work widgets that live on the sheet: held by a cell, or floating over it.
import { type PointerEvent, useEffect } from 'react'
import type { PlacedWidget } from '../../../../shared/sheets/body.ts'
import { readEmbedDisplay, WorkWidgetEmbed } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { widgetName } from '../../lib/widgetKinds.ts'
import { COLUMN_HEADER, ROW_HEADER } from '../grid/axis.ts'
import { scaleOf } from '../grid/gridPointer.ts'
import type { Cell } from '../grid/types.ts'
import styles from './placed.module.css'
import { type SheetSession, sheetOf, useSheet, useSheetSession } from './session.ts'

const STRIP = 20
const LEAST = { w: 120, h: 80 }

/** Where a cell begins on the scrolled content, heads included. */
const originOf = ({ rows, columns }: SheetSession, { r, c }: Cell) => ({
  x: ROW_HEADER + columns.start(c),
  y: COLUMN_HEADER + rows.start(r),
})

/** The cell at a point of the scrolled content; null beyond the last one. */
export function cellAt({ rows, columns }: SheetSession, x: number, y: number): Cell | null {
  const [left, top] = [x - ROW_HEADER, y - COLUMN_HEADER]
  const isInside = left >= 0 && top >= 0 && left < columns.total && top < rows.total
  return isInside ? { r: rows.at(top), c: columns.at(left) } : null
}

function change(session: SheetSession, id: string, part: Partial<PlacedWidget>, run?: string): void {
  const to = (widget: PlacedWidget) => (widget.id === id ? { ...widget, ...part } : widget)
  session.change((sheet) => ({ ...sheet, widgets: (sheet.widgets ?? []).map(to) }), run === undefined ? {} : { run })
}
const remove = (session: SheetSession, id: string) =>
  session.change((sheet) => ({ ...sheet, widgets: (sheet.widgets ?? []).filter((widget) => widget.id !== id) }))

/** Moves or resizes while the button is held, as one step. */
function drag(session: SheetSession, event: PointerEvent, onMove: (dx: number, dy: number) => Partial<PlacedWidget>, id: string): void {
  if (event.button !== 0 || session.readOnly || !session.scroller.current) return
  event.preventDefault()
  const scale = scaleOf(session.scroller.current)
  const run = `widget ${id} ${event.timeStamp}`
  let isMoved = false
  const move = (now: globalThis.PointerEvent) => {
    isMoved = true
    change(session, id, onMove((now.clientX - event.clientX) / scale, (now.clientY - event.clientY) / scale), run)
  }
  const end = ({ type }: globalThis.PointerEvent) => {
    if (isMoved && type === 'pointercancel') change(session, id, onMove(0, 0), run)
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', end)
    removeEventListener('pointercancel', end)
    session.endRun()
    session.focus()
  }
  addEventListener('pointermove', move)
  addEventListener('pointerup', end)
  addEventListener('pointercancel', end)
  cancelByEscape()
}

async function noteName(session: SheetSession, widgetId: string): Promise<void> {
  const { resolveWidgetById } = await import('../../files/index.ts')
  // A widget that is gone prints without its name.
  const found = await resolveWidgetById(widgetId).catch(() => null)
  const name = found && widgetName(found.widget)
  if (name) session.widgetNames[widgetId] = name
}

export function PlacedWidgets() {
  const session = useSheetSession()
  const widgets = useSheet(({ body }) => sheetOf(body).widgets)
  // They follow the rows and columns below them.
  useSheet(() => session.rows)
  useSheet(() => session.columns)
  return widgets?.map((widget) => <Placed key={widget.id} widget={widget} session={session} />)
}

function Placed({ widget, session }: { widget: PlacedWidget; session: SheetSession }) {
  const { id, mode, w, h, widgetId } = widget
  const { readOnly } = session
  useEffect(() => void noteName(session, widgetId), [session, widgetId])
  const place = mode === 'cell' ? originOf(session, widget) : { x: widget.x, y: widget.y }
  const toggle = () =>
    mode === 'cell'
      ? change(session, id, { mode: 'float', ...place })
      : change(session, id, { mode: 'cell', ...(cellAt(session, widget.x, widget.y) ?? { r: 0, c: 0 }) })
  const moved = (dx: number, dy: number): Partial<PlacedWidget> => {
    const [x, y] = [Math.max(ROW_HEADER, Math.round(place.x + dx)), Math.max(COLUMN_HEADER, Math.round(place.y + dy))]
    return mode === 'cell' ? (cellAt(session, x + 8, y + 8) ?? {}) : { x, y }
  }
  const sized = (dx: number, dy: number) => ({ w: Math.max(LEAST.w, Math.round(w + dx)), h: Math.max(LEAST.h, Math.round(h + dy)) })
  const tip =
    mode === 'cell' ? 'Anchored to a cell — click to float it over the sheet' : 'Floating over the sheet — click to anchor it to a cell'
  return (
    <section
      className={styles.placed}
      style={{ left: place.x, top: place.y, width: w, height: h }}
      aria-label="Work widget"
      data-placed-widget={id}
    >
      <header style={{ height: STRIP }} onPointerDown={(event) => drag(session, event, moved, id)}>
        <button
          type="button"
          disabled={readOnly}
          data-tip={tip}
          onPointerDown={(event) => event.stopPropagation()}
          onMouseDown={(event) => event.preventDefault()}
          onClick={toggle}
        >
          {mode === 'cell' ? 'In cell' : 'Floating'}
        </button>
        {!readOnly && (
          <button
            type="button"
            aria-label="Remove from this sheet"
            data-tip="Remove from this sheet"
            onPointerDown={(event) => event.stopPropagation()}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => remove(session, id)}
          >
            <SymbolIcon name="close" size={14} />
          </button>
        )}
      </header>
      <div style={{ height: h - STRIP }}>
        <WorkWidgetEmbed
          widgetId={widgetId}
          display={readEmbedDisplay(widget.embedDisplay)}
          hostNoun="this sheet"
          {...(!readOnly && {
            onRemove: () => remove(session, id),
            onDisplayChange: (embedDisplay) => change(session, id, { embedDisplay }),
          })}
        />
      </div>
      {!readOnly && <i className={styles.corner} onPointerDown={(event) => drag(session, event, sized, id)} />}
    </section>
  )
}

// A part of the sheet that scrolls in its own way: the cells, the frozen ones beside or above them, and what is marked among them.
import { type CSSProperties, memo, useMemo } from 'react'
import type { Merge } from '../../../../shared/sheets/body.ts'
import { TWO_LINES } from '../../../../shared/sheets/figureRoom.ts'
import { ensureOfficeFont } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import type { Axis } from './axis.ts'
import { inkOn } from './colours.ts'
import styles from './grid.module.css'
import type { CellLook, Painter } from './painter.ts'
import { SheetSparkline } from './SheetSparkline.tsx'
import { fittingText, roomFor, surelyFits } from './textWidth.ts'
import type { Cell } from './types.ts'

export interface PaneArea {
  r0: number
  r1: number
  c0: number
  c1: number
}
interface PaneProps extends PaneArea {
  rows: Axis
  columns: Axis
  /** Where the pane begins on the sheet. */
  top: number
  left: number
  painter: Painter
  editing: Cell | null
  shift?: number
}

const covers = ({ r1, c1, r2, c2 }: Merge, r: number, c: number) => r >= r1 && r <= r2 && c >= c1 && c <= c2
const NO_MERGES: readonly Merge[] = []

function styleOf({ format, align, color, bg }: CellLook, place: CSSProperties): CSSProperties {
  const style: CSSProperties & { '--ink'?: string } = { ...place }
  if (align !== 'left') style.textAlign = align
  const ink = color ?? (bg ? inkOn(bg) : undefined)
  if (ink) style['--ink'] = ink
  if (bg) style.background = bg
  if (!format) return style
  if (format.bold) style.fontWeight = 650
  if (format.italic) style.fontStyle = 'italic'
  if (format.underline) style.textDecoration = 'underline'
  if (format.fontFamily) style.fontFamily = `"${ensureOfficeFont(format.fontFamily)}"`
  return style
}

interface CellProps {
  r: number
  c: number
  look: CellLook
  place: CSSProperties
  width: number
  height: number
  merged?: boolean
  /** How far its text may run on, over empty cells. */
  room?: number
}

function drawCell({ r, c, look, place, width, height, merged, room = width }: CellProps) {
  const { text, bar, icon, sparkline, invalid, choices, color, bg, found } = look
  const wraps = height >= TWO_LINES
  const written = wraps && !look.isNumber ? text : fittingText(look, room)
  const isOver = merged || room > width
  const mayBeCut = wraps || !surelyFits(look, room)
  // Only where there is more to read: each change of a title costs the style of its cell anew.
  const hint = look.reason ?? (mayBeCut || written !== text ? text : '')
  if (text === '' && !bg && !sparkline && !invalid && !choices && !merged) return null
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field of the active cell
    // biome-ignore lint/a11y/useSemanticElements: a table would lay out every row again when one is drawn
    <div
      key={c}
      role="gridcell"
      aria-colindex={c + 1}
      data-cell={`${r} ${c}`}
      className={join(
        styles.cell,
        isOver && styles.over,
        (bar || invalid || choices) && styles.holds,
        (merged || (mayBeCut && !wraps)) && styles.clips,
        (color || bg) && styles.ink,
        bg && styles.filled,
        merged && styles.merged,
        found && styles.found,
        choices && styles.hasChoices,
        room > width && styles.runsOn,
        wraps && styles.wraps,
      )}
      style={styleOf(look, room > width ? { ...place, minWidth: width, maxWidth: room } : place)}
      title={hint || undefined}
    >
      {bar && <i className={styles.bar} style={{ width: `${bar.fraction * 100}%`, background: bar.color }} />}
      {sparkline ? (
        <SheetSparkline sparkline={sparkline} width={width - 16} />
      ) : icon ? (
        <>
          <b style={{ color: icon.color }}>{icon.char}</b> {written}
        </>
      ) : (
        written
      )}
      {invalid && <i className={styles.invalid} title="Value does not match this cell's data validation" />}
      {choices && (
        <button type="button" tabIndex={-1} className={styles.choose} title="Choose a value" data-choices={`${r} ${c}`}>
          <SymbolIcon name="arrow_drop_down" size={16} />
        </button>
      )}
    </div>
  )
}

interface RowProps {
  r: number
  c0: number
  c1: number
  top: number
  height: number
  left: number
  columns: Axis
  painter: Painter
  merges: readonly Merge[]
  /** The column whose text is being typed again; -1 for none. */
  edited: number
}

const GridRow = memo(function GridRow({ r, c0, c1, top, height, left, columns, painter, merges, edited }: RowProps) {
  const cells = []
  // Cells follow each other; only what lies over others has a place of its own. That is drawn a good deal sooner.
  let end = left
  const own = merges.length ? merges.filter((merge) => r >= merge.r1 && r <= merge.r2) : merges
  for (let c = c0; c <= c1; c++) {
    const width = columns.size(c)
    if (!width || own.some((merge) => covers(merge, r, c))) continue
    const look = painter.look(r, c)
    const freeAt = (step: number) => {
      const at = c + step
      const isFree = at <= c1 && at !== edited && !own.some((merge) => covers(merge, r, at)) && painter.isEmpty(r, at)
      return isFree ? columns.size(at) : 0
    }
    const room = c === edited || height >= TWO_LINES ? width : roomFor(look, width, freeAt)
    const start = columns.start(c)
    const isOver = room > width
    const place = isOver ? { left: start - left } : { width, marginLeft: start - end || undefined }
    const cell = drawCell({ r, c, look, place, width, height, room })
    if (!cell) continue
    cells.push(cell)
    if (!isOver) end = start + width
  }
  // A row without cells would be one that is not read to its end.
  const row = cells.length > 0 && { role: 'row', 'aria-rowindex': r + 1 }
  return (
    <div {...row} className={styles.row} style={{ top, height }}>
      {cells}
    </div>
  )
})

export const GridPane = memo(function GridPane({ rows, columns, r0, r1, c0, c1, top, left, painter, editing, shift = 0 }: PaneProps) {
  const all = painter.sheet.merges ?? NO_MERGES
  const merges = useMemo(
    () => (all.length ? all.filter((merge) => merge.r1 <= r1 && merge.r2 >= r0 && merge.c1 <= c1 && merge.c2 >= c0) : all),
    [all, r0, r1, c0, c1],
  )
  if (r1 < r0 || c1 < c0) return null
  const [from, to] = [rows.start(r0) - top, rows.start(r1 + 1) - top]
  const lines = []
  for (let c = c0; c <= c1; c++)
    if (columns.size(c))
      lines.push(<i key={c} className={styles.line} style={{ left: columns.start(c + 1) - left - 1, top: from, height: to - from }} />)
  const drawn = []
  for (let r = r0; r <= r1; r++) {
    const height = rows.size(r)
    const edited = editing?.r === r ? editing.c : -1
    if (height)
      drawn.push(<GridRow key={r - shift} {...{ r, c0, c1, height, left, columns, painter, merges, edited }} top={rows.start(r) - top} />)
  }
  return (
    <>
      {lines}
      {drawn}
      {merges.map((merge) => {
        const width = columns.start(merge.c2 + 1) - columns.start(merge.c1)
        const height = rows.start(merge.r2 + 1) - rows.start(merge.r1)
        if (!width || !height) return null
        const place = { left: columns.start(merge.c1) - left, top: rows.start(merge.r1) - top, width, height }
        const look = painter.look(merge.r1, merge.c1)
        const row = { role: 'row', 'aria-rowindex': merge.r1 + 1 }
        return (
          <div key={`${merge.r1} ${merge.c1}`} {...row}>
            {drawCell({ r: merge.r1, c: merge.c1, look, place, width, height, merged: true })}
          </div>
        )
      })}
    </>
  )
})

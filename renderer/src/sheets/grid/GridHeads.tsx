// The heads of rows and columns.
import { memo, useState } from 'react'
import { columnLetters, headerDisplayName } from '../../../../shared/sheets/address.ts'
import type { OutlineGroup } from '../../../../shared/sheets/body.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { type Axis, COLUMN_HEADER, ROW_HEADER } from './axis.ts'
import styles from './grid.module.css'

interface HeadProps {
  axis: Axis
  from: number
  to: number
  /** Where the pane begins on the sheet. */
  origin: number
  /** First and last of those that are selected whole; those that only hold selected cells are marked more lightly. */
  whole: readonly [number, number] | null
  touched: readonly [number, number] | null
  groups: readonly OutlineGroup[] | undefined
  /** A drag is over this one. */
  over: number | null
  canGroup: boolean
}

const within = (range: readonly [number, number] | null, index: number) => !!range && index >= range[0] && index <= range[1]

function GroupToggle({ groups, at, kind }: { groups: readonly OutlineGroup[] | undefined; at: number; kind: 'row' | 'col' }) {
  const index = groups?.findIndex((group) => group.start === at) ?? -1
  const group = groups?.[index]
  if (!group) return null
  const words = group.collapsed ? 'Expand group' : 'Collapse group'
  return (
    <button type="button" tabIndex={-1} className={styles.toggle} aria-label={words} data-tip={words} data-group={`${kind} ${index}`}>
      {group.collapsed ? '▸' : '▾'}
    </button>
  )
}

interface ColumnHeadsProps extends HeadProps {
  headers: readonly string[]
  readOnly: boolean
  filterActive: boolean
  filters: Readonly<Record<number, readonly string[]>> | undefined
  openFilter: number | null
  onRename: (c: number, text: string) => void
  onEnterName: (c: number) => void
  onEndName: () => void
  onLeaveName: () => void
  onUndo: (isRedo: boolean) => void
}

/** Names are typed one after another, as cells are. */
function enterNameBeside(field: HTMLInputElement, c: number): boolean {
  const next = field.closest('[data-sheet-grid]')?.querySelector<HTMLInputElement>(`[data-column-head="${c}"] input`)
  next?.select()
  return !!next
}

export const ColumnHeads = memo(function ColumnHeads(props: ColumnHeadsProps) {
  const { axis, from, to, origin, whole, touched, groups, over, canGroup, headers, readOnly, filterActive, filters, openFilter } = props
  /** The name that is being typed: "Bill" in column B begins with what is none. */
  const [typed, setTyped] = useState<number | null>(null)
  const heads = []
  const edges = []
  for (let c = from; c <= to; c++) {
    const width = axis.size(c)
    if (!width) continue
    const letters = columnLetters(c)
    heads.push(
      <div
        key={c}
        className={join(
          styles.columnHead,
          within(touched, c) && styles.touched,
          within(whole, c) && styles.whole,
          over === c && styles.dropBefore,
        )}
        style={{ left: axis.start(c) - origin, width, height: COLUMN_HEADER }}
        data-column-head={c}
      >
        <div>
          {canGroup && <GroupToggle groups={groups} at={c} kind="col" />}
          <span data-tip="Click to select column · drag to select several">{letters}</span>
          {filterActive && (
            <button
              type="button"
              tabIndex={-1}
              className={join(styles.funnel, !!filters?.[c]?.length && styles.filtering)}
              aria-label="Filter this column"
              aria-expanded={openFilter === c}
              data-tip="Filter this column"
              data-filter={c}
            >
              <SymbolIcon name="filter_alt" size={14} />
            </button>
          )}
        </div>
        <input
          aria-label={`Column ${letters} name`}
          value={typed === c ? (headers[c] ?? '') : headerDisplayName(headers[c] ?? '', c)}
          readOnly={readOnly}
          tabIndex={-1}
          onChange={(event) => {
            setTyped(c)
            props.onRename(c, event.target.value)
          }}
          onFocus={() => props.onEnterName(c)}
          onBlur={() => {
            setTyped(null)
            props.onLeaveName()
          }}
          onKeyDown={(event) => {
            event.stopPropagation()
            if ((event.ctrlKey || event.metaKey) && /^[zy]$/i.test(event.key)) {
              // A name is a step like any other, and a command of the bar may have come since.
              event.preventDefault()
              setTyped(null)
              props.onUndo(event.shiftKey || /y/i.test(event.key))
            }
            if (event.key === 'Tab' && enterNameBeside(event.currentTarget, event.shiftKey ? c - 1 : c + 1)) event.preventDefault()
            if ((event.key !== 'Enter' && event.key !== 'Escape') || event.nativeEvent.isComposing) return
            // The key ends the name, and the keyboard goes back to the cells without it.
            event.preventDefault()
            props.onEndName()
            event.currentTarget
              .closest('[data-sheet-grid]')
              ?.querySelector<HTMLElement>('[data-cell-field]')
              ?.focus({ preventScroll: true })
          }}
        />
      </div>,
    )
    edges.push(
      <i
        key={`edge ${c}`}
        className={styles.columnEdge}
        style={{ left: axis.start(c) + width - origin }}
        data-column-head={c}
        data-column-edge={c}
        data-tip="Drag to resize · double-click to fit"
      />,
    )
  }
  // Above all heads: an edge is caught on either side of its line.
  return [heads, edges]
})

export const RowHeads = memo(function RowHeads({
  axis,
  from,
  to,
  origin,
  whole,
  touched,
  groups,
  over,
  canGroup,
  canResize,
  shift,
}: HeadProps & { canResize: boolean; shift: number }) {
  const heads = []
  const edges = []
  for (let r = from; r <= to; r++) {
    const height = axis.size(r)
    if (!height) continue
    heads.push(
      <div
        key={r - shift}
        className={join(
          styles.rowHead,
          within(touched, r) && styles.touched,
          within(whole, r) && styles.whole,
          over === r && styles.dropBefore,
        )}
        style={{ top: axis.start(r) - origin, width: ROW_HEADER, height }}
        data-row-head={r}
        data-tip="Click to select row · drag to select several · right-click for options"
      >
        {canGroup && <GroupToggle groups={groups} at={r} kind="row" />}
        <span>{r + 1}</span>
      </div>,
    )
    if (!canResize) continue
    edges.push(
      <i
        key={`edge ${r - shift}`}
        className={styles.rowEdge}
        style={{ top: axis.start(r) + height - origin }}
        data-row-head={r}
        data-row-edge={r}
        data-tip="Drag to resize row"
      />,
    )
  }
  return [heads, edges]
})

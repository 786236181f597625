// What the views of a table have in common.
import { type KeyboardEvent, type ReactNode, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { emptyFieldValue } from '../../../../../shared/fieldTypes.ts'
import type { SelectOption, TableColumn, TableRow } from '../../../../../shared/records/table.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { SelectField } from '../../../lib/kit/Field.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { AttachmentDropZone } from '../../fields/AttachmentEditor.tsx'
import { FieldEditor } from '../../fields/FieldEditor.tsx'
import { GroupHeader } from '../filters/GroupHeader.tsx'
import { groupKeyOf } from '../filters/groups.ts'
import { layLines, toggleGroup } from '../gridLines.ts'
import type { TableViewProps } from '../types.ts'
import styles from './views.module.css'

type Actions = Pick<TableViewProps, 'commitCell' | 'readCell'>

/** One cell, edited in place. */
export function ViewField({
  row,
  column,
  autoFocus,
  commitCell,
  readCell,
}: { row: TableRow; column: TableColumn; autoFocus?: boolean } & Actions) {
  const { id, type } = column
  const commit = (value: unknown, added?: SelectOption) => commitCell(row.id, id, value, added)
  const value = row.cells[id] ?? emptyFieldValue(type)
  const field = <FieldEditor def={column} value={value} variant="cell" autoFocus={autoFocus} takesOptions onCommit={commit} />
  if (type !== 'attachment') return field
  return (
    <AttachmentDropZone className={styles.drop} current={() => readCell(row.id, id)} commit={commit}>
      {field}
    </AttachmentDropZone>
  )
}

/** All columns but the title, each under its name. */
export const OtherFields = ({
  columns,
  title,
  ...rest
}: { columns: readonly TableColumn[]; title?: TableColumn; row: TableRow } & Actions) =>
  columns
    .filter((column) => column !== title)
    .map((column) => (
      <div key={column.id} className={styles.field} data-type={column.type}>
        <span>{column.label}</span>
        <ViewField column={column} {...rest} />
      </div>
    ))

export const DeleteRow = ({ id, deleteRow }: { id: string } & Pick<TableViewProps, 'deleteRow'>) => (
  <IconButton small iconSize={14} icon="close" label="Delete row" className={styles.delete} onClick={() => deleteRow(id)} />
)

interface NothingProps extends Pick<TableViewProps, 'addRow'> {
  icon: string
  title: string
  button?: string
  /** Makes what the view lacks. */
  mend?: { label: string; run: () => unknown }
  children?: ReactNode
}
export const Nothing = ({ icon, title, button = 'Add a row', mend, addRow, children }: NothingProps) => (
  <EmptyState
    className={styles.nothing}
    icon={icon}
    title={title}
    action={
      <div className={styles.ways}>
        {mend && (
          <Button tone="primary" onClick={mend.run}>
            {mend.label}
          </Button>
        )}
        <Button onClick={() => void addRow()}>{button}</Button>
      </div>
    }
  >
    {children}
  </EmptyState>
)

interface ChooserProps {
  label: string
  columns: readonly TableColumn[]
  chosen: TableColumn
  onChange: (id: string) => void
}
export const Chooser = ({ label, columns, chosen, onChange }: ChooserProps) => (
  <span className={styles.chooser}>
    {label}
    <SelectField
      aria-label={label.replace(':', '')}
      value={chosen.id}
      onChange={onChange}
      options={columns.map((column) => ({ value: column.id, label: column.label || 'Untitled' }))}
    />
  </span>
)

/** Scrolls what lies inside the widget, and only that: the browser's own way would move the desk too. */
function reveal(element: Element) {
  for (let around = element.parentElement; around && !around.matches('[data-widget-body]'); around = around.parentElement) {
    const [own, room] = [element.getBoundingClientRect(), around.getBoundingClientRect()]
    const outside = (from: number, to: number, first: number, last: number) => (to > last ? to - last : Math.min(0, from - first))
    around.scrollBy(outside(own.left, own.right, room.left, room.right), outside(own.top, own.bottom, room.top, room.bottom))
  }
}

/** The row that was added last. */
let newest = ''

function writeIn(card: HTMLElement) {
  newest = card.dataset.row ?? ''
  reveal(card)
  card.querySelector<HTMLElement>('input, textarea')?.focus({ preventScroll: true })
}

/** A new row is there to be written in: its name takes the keyboard. Rows are marked with `data-row`. */
export const addNamedRow = (addRow: TableViewProps['addRow']) => async () => {
  const cards = () => [...document.querySelectorAll<HTMLElement>('[data-row]')]
  // Rows of a group that has just been opened for the new one are old ones.
  flushSync(() => {})
  const known = new Set(cards())
  const adding = addRow()
  // It can be drawn long before the core has answered, and the next key means it already.
  flushSync(() => {})
  const card = cards().find((one) => !known.has(one))
  if (card) writeIn(card)
  const row = await adding
  if (row && !card) {
    requestAnimationFrame(() => {
      const late = cards().find((one) => one.dataset.row === row.id)
      if (late) writeIn(late)
    })
  }
  return row
}

/** Who writes a list goes on in the next row, as in the grid: around the table the next name would be commands. */
export const goOnWith = (id: string, add: () => unknown) => (event: KeyboardEvent) => {
  const { target, key, shiftKey, nativeEvent } = event
  const isName = target instanceof HTMLInputElement && target === event.currentTarget.querySelector('input, textarea')
  if (id === newest && key === 'Enter' && !shiftKey && !nativeEvent.isComposing && isName && target.value.trim()) add()
}

/** Rows below the heads of their groups, or the rows alone. Long lists grow as their end comes into sight. */
export function useLines({ schema, rows, groups, config, setViewConfig, addRow }: TableViewProps) {
  const laid = useMemo(() => layLines({ rows, groups }, config), [rows, groups, config])
  const { shown, end } = useGrowing(laid.lines)
  const { group } = config
  const toggle = (key: string) => setViewConfig(toggleGroup(config, key))
  const draw = (drawRow: (row: TableRow) => ReactNode) =>
    shown.map((line) => {
      if ('group' in line) {
        const { key } = line.group
        return (
          <div key={`group ${key}`} className={styles.group}>
            <GroupHeader {...line} onToggle={() => toggle(key)} />
          </div>
        )
      }
      const row = laid.rows[line.row]
      return row && drawRow(row)
    })
  const add = () => {
    const column = schema.columns.find(({ id }) => id === group?.columnId)
    const key = column && groupKeyOf(column, undefined).key
    // A closed group would hide the new row.
    if (key && group?.collapsed.includes(key)) toggle(key)
    return addNamedRow(addRow)()
  }
  return { draw, end, add }
}

const STEP = 60
/** Long lists grow as their end comes into sight. `end` stands behind the last of them. */
export function useGrowing<T>(all: readonly T[]): { shown: readonly T[]; end: ReactNode } {
  const [count, setCount] = useState(STEP)
  const watch = (element: Element | null) => {
    if (!element) return
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && setCount(count + STEP), { rootMargin: '400px' })
    observer.observe(element)
    return () => observer.disconnect()
  }
  // Another element each time: one that is still in sight says nothing more.
  return { shown: all.slice(0, count), end: count < all.length && <i key={count} ref={watch} /> }
}

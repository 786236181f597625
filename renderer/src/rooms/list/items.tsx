// What every way of showing a thing has in common: opening it, its menu, its mark while selecting, and dragging it.
import type { DragEvent, MouseEvent } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import styles from './IndexView.module.css'
import type { IndexViewConfig } from './types.ts'

export interface ListTools<T> {
  config: IndexViewConfig<T>
  isSelecting: boolean
  selected: ReadonlySet<string>
  toggle: (id: string) => void
  canReorder: boolean
  draggedId: string | null
  setDragged: (id: string | null) => void
  dropOn: (id: string) => void
}

export function openItem<T>({ config, isSelecting, toggle }: ListTools<T>, item: T) {
  if (isSelecting) toggle(config.idOf(item))
  else config.onOpen(item)
}

export const menuOn =
  <T,>({ itemMenu }: Pick<IndexViewConfig<T>, 'itemMenu'>, item: T) =>
  (event: MouseEvent) => {
    const rows = itemMenu?.(item) ?? []
    if (!rows.length) return
    event.preventDefault()
    openMenu(event, rows)
  }

export function dragProps<T>({ config, canReorder, draggedId, setDragged, dropOn }: ListTools<T>, item: T) {
  if (!canReorder) return {}
  const id = config.idOf(item)
  return {
    draggable: true,
    'data-dragged': draggedId === id || undefined,
    onDragStart(event: DragEvent) {
      event.dataTransfer.effectAllowed = 'move'
      setDragged(id)
    },
    onDragOver: (event: DragEvent) => draggedId && event.preventDefault(),
    onDrop(event: DragEvent) {
      event.preventDefault()
      dropOn(id)
    },
    // Comes also when the drag was given up, or ended outside the list.
    onDragEnd: () => setDragged(null),
  }
}

/** The title is the button; it is stretched over the whole card or row, below the small buttons on it. */
export function ItemTitle<T>({ tools, item }: { tools: ListTools<T>; item: T }) {
  const { config, isSelecting, selected } = tools
  return (
    <span className={styles.titleLine}>
      <button
        type="button"
        className={styles.title}
        aria-pressed={isSelecting ? selected.has(config.idOf(item)) : undefined}
        onClick={() => openItem(tools, item)}
      >
        {config.titleOf(item)}
      </button>
      {config.badge?.(item)}
    </span>
  )
}

export function SelectionMark<T>({ tools: { config, isSelecting, selected }, item }: { tools: ListTools<T>; item: T }) {
  if (!isSelecting) return null
  const on = selected.has(config.idOf(item))
  return <SymbolIcon name={on ? 'check_circle' : 'circle'} filled={on} size={20} className={on ? styles.markOn : styles.mark} />
}

type MenuOfItem<T> = Pick<IndexViewConfig<T>, 'itemMenu' | 'itemActions' | 'titleOf'>

export function QuickActions<T>({ config, item }: { config: MenuOfItem<T>; item: T }) {
  const actions = config.itemActions?.(item) ?? []
  return (
    <span className={styles.quick}>
      {actions.map(({ key, icon, label, title, onClick }) => (
        <IconButton
          key={key}
          small
          icon={icon}
          label={label}
          aria-description={config.titleOf(item)}
          data-tip={title ?? label}
          onClick={onClick}
        />
      ))}
      {config.itemMenu && (
        <IconButton
          small
          icon="more_horiz"
          label={`More for “${config.titleOf(item)}”`}
          data-tip="More"
          aria-haspopup="menu"
          onClick={(event) => openMenu(event.currentTarget, config.itemMenu?.(item) ?? [])}
        />
      )}
    </span>
  )
}

// A screen of many things of one kind: searched, filtered, grouped, selected and put in order, in the way the user likes to see them.
import { useEffect, useMemo, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { groupByMonth, groupItems, reorder, selectVisible } from './arrange.ts'
import styles from './IndexView.module.css'
import type { ListTools } from './items.tsx'
import { Board, Gallery, ItemTable, List, Timeline } from './modes.tsx'
import { type IndexViewConfig, MODES, type Mode } from './types.ts'
import { useCards, useFresh } from './useCards.ts'

const MODE_OPTIONS: { value: Mode; label: string; icon: string }[] = [
  { value: 'gallery', label: 'Gallery', icon: 'grid_view' },
  { value: 'list', label: 'List', icon: 'view_list' },
  { value: 'table', label: 'Table', icon: 'table_rows' },
  { value: 'kanban', label: 'Board', icon: 'view_kanban' },
  { value: 'timeline', label: 'Timeline', icon: 'timeline' },
]

/** A choice that outlives the window, as plain text. */
function useKept(key: string, fallback: string): [string, (value: string) => void] {
  const [value, setValue] = useState(() => localStorage.getItem(key) ?? fallback)
  const keep = (next: string) => {
    setValue(next)
    localStorage.setItem(key, next)
  }
  return [value, keep]
}

export function IndexView<T>(config: IndexViewConfig<T>) {
  const { storageKey, items, idOf, filters, groups, searchText, timelineDate, bulkActions, onReorder, onNew, newLabel = 'New' } = config
  const [storedMode, setMode] = useKept(`${storageKey}.mode`, 'gallery')
  const mode = MODES.find((one) => one === storedMode) ?? 'gallery'
  const [groupKey, setGroup] = useKept(`${storageKey}.group`, groups[0]?.key ?? 'none')
  const [filterKey, setFilter] = useKept(`${storageKey}.filter`, 'all')
  const [search, setSearch] = useState('')
  const [draggedId, setDragged] = useState<string | null>(null)
  const [selecting, setSelecting] = useState(false)
  const [chosen, setChosen] = useState<readonly string[]>([])
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const cards = useCards(scroller)
  const fresh = useFresh()

  const visible = useMemo(
    () => selectVisible({ items, filters, searchText }, filterKey, search),
    [items, filters, searchText, filterKey, search],
  )
  const ids = useMemo(() => visible.map(idOf), [visible, idOf])
  const group = groups.find(({ key }) => key === groupKey)
  const buckets = useMemo(
    () =>
      mode === 'timeline' ? groupByMonth(visible, timelineDate) : groupItems(visible, mode === 'kanban' ? (group ?? groups[0]) : group),
    [visible, mode, group, groups, timelineDate],
  )

  const canSelect = !!bulkActions && mode !== 'kanban' && mode !== 'timeline'
  const isSelecting = selecting && canSelect
  // What a search or filter hides is no longer selected: an action must not reach what nobody sees.
  const selection = useMemo(() => {
    const shown = new Set(ids)
    return chosen.filter((id) => shown.has(id))
  }, [chosen, ids])
  const selected = useMemo(() => new Set(selection), [selection])
  useEffect(() => {
    if (selection.length !== chosen.length) setChosen(selection)
  }, [selection, chosen])
  const endSelection = () => {
    setSelecting(false)
    setChosen([])
  }
  const isAll = ids.length > 0 && selection.length === ids.length

  const tools: ListTools<T> = {
    config,
    isSelecting,
    selected,
    toggle: (id) => setChosen(selected.has(id) ? selection.filter((one) => one !== id) : [...selection, id]),
    canReorder: !!onReorder && !group && !search.trim() && filterKey === 'all' && !isSelecting,
    draggedId,
    setDragged,
    dropOn(id) {
      const order = draggedId && reorder(ids, draggedId, id)
      setDragged(null)
      if (order) onReorder?.(order, draggedId)
    },
  }
  const newButton = onNew && (
    <Button tone="primary" icon="add" onClick={onNew}>
      {newLabel}
    </Button>
  )
  const shown = { tools, buckets, scroller }

  return (
    <div ref={setScroller} className={join(styles.page, fresh && styles.fresh, mode === 'kanban' && visible.length > 0 && styles.whole)}>
      <PageHeader
        title={config.title}
        subtitle={config.subtitle}
        actions={
          <>
            {config.headerActions}
            {/* An empty list has this button in its middle. */}
            {(items.length > 0 || search.trim()) && newButton}
          </>
        }
      />
      {items.length > 0 && (
        <div className={styles.controls}>
          <Segmented
            iconsOnly
            label="Show as"
            value={mode}
            options={MODE_OPTIONS}
            onChange={(next) => {
              setMode(next)
              if (next === 'kanban' || next === 'timeline') endSelection()
            }}
          />
          <input
            type="search"
            className="zv-field"
            placeholder="Search"
            aria-label="Search"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          {groups.length > 0 && (
            <Choice caption="Group" value={groupKey} none="none" noneLabel="None" options={groups} onChange={setGroup} />
          )}
          {filters.length > 0 && (
            <Choice caption="Filter" value={filterKey} none="all" noneLabel="All" options={filters} onChange={setFilter} />
          )}
          {canSelect && !isSelecting && (
            <Button tone="plain" icon="check_circle" onClick={() => setSelecting(true)}>
              Select
            </Button>
          )}
          <span className={styles.count} role="status">
            {visible.length} item{visible.length === 1 ? '' : 's'}
          </span>
        </div>
      )}
      {isSelecting && (
        <div className={styles.bar} role="toolbar" aria-label="Selected items">
          <b>{selection.length} selected</b>
          <Button tone="plain" small onClick={() => setChosen(isAll ? [] : ids)}>
            {isAll ? 'Select none' : 'Select all'}
          </Button>
          <hr />
          {bulkActions?.(selection, endSelection).map(({ key, icon, label, onClick }) => (
            <Button key={key} tone="plain" small icon={icon} disabled={!selection.length} onClick={onClick}>
              {label}
            </Button>
          ))}
          <Button small onClick={endSelection}>
            Done
          </Button>
        </div>
      )}
      {!visible.length && (
        <Nothing
          search={search.trim()}
          clear={() => setSearch('')}
          filter={items.length > 0 && filters.find(({ key }) => key === filterKey)?.label}
          showAll={() => setFilter('all')}
          text={config.nothingYet ?? 'Create the first one and it will live here.'}
          action={newButton}
        />
      )}
      {visible.length > 0 && mode === 'gallery' && <Gallery {...shown} {...cards} />}
      {visible.length > 0 && mode === 'list' && <List {...shown} />}
      {visible.length > 0 && mode === 'table' && <ItemTable {...shown} />}
      {visible.length > 0 && mode === 'kanban' && <Board {...shown} />}
      {visible.length > 0 && mode === 'timeline' && <Timeline {...shown} />}
    </div>
  )
}

interface ChoiceProps {
  caption: string
  value: string
  none: string
  noneLabel: string
  options: readonly { key: string; label: string }[]
  onChange: (key: string) => void
}

const Choice = ({ caption, value, none, noneLabel, options, onChange }: ChoiceProps) => (
  <span className={styles.choice}>
    <span aria-hidden="true">{caption}</span>
    <SelectField
      aria-label={caption}
      value={options.some(({ key }) => key === value) ? value : none}
      options={[{ value: none, label: noneLabel }, ...options.map(({ key, label }) => ({ value: key, label }))]}
      onChange={onChange}
    />
  </span>
)

interface NothingProps {
  search: string
  clear: () => void
  filter: string | false | undefined
  showAll: () => void
  text: string
  action: React.ReactNode
}
function Nothing({ search, clear, filter, showAll, text, action }: NothingProps) {
  // The filter is remembered: whoever comes back must not think that everything has gone.
  if (search) {
    const action = (
      <>
        {filter && <Button onClick={showAll}>Show all</Button>} <Button onClick={clear}>Clear search</Button>
      </>
    )
    return (
      <EmptyState className={styles.empty} icon="search_off" title="Nothing matches" action={action}>
        No results for “{search}”.{filter && ` The filter “${filter}” is on.`}
      </EmptyState>
    )
  }
  if (filter) {
    return (
      <EmptyState className={styles.empty} icon="filter_alt" title="Nothing matches" action={<Button onClick={showAll}>Show all</Button>}>
        The filter “{filter}” hides everything here.
      </EmptyState>
    )
  }
  return (
    <EmptyState className={styles.empty} icon="grid_view" title="Nothing here yet" action={action}>
      {text}
    </EmptyState>
  )
}

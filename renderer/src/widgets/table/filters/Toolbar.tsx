// The line above the rows: what narrows them, what gathers them, and how many are left.
import { useRef, useState } from 'react'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { type ContextMenuItem, joinMenuGroups } from '../../../lib/menu/items.ts'
import { openMenu } from '../../../lib/menu/openMenu.ts'
import { iconOfType } from '../../fields/fieldContent.ts'
import type { TableToolbarProps } from '../types.ts'
import { FilterPanel } from './FilterPanel.tsx'
import styles from './filters.module.css'
import { isGroupable } from './groups.ts'

export function Toolbar({ columns, config, setViewConfig, shownCount, totalCount }: TableToolbarProps) {
  const { filter, group } = config
  const [isOpen, setIsOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const grouped = columns.find(({ id }) => id === group?.columnId)
  const count = filter?.rules.length ?? 0
  const direction = group?.direction ?? 'asc'

  const groupBy = (columnId: string | null) => () =>
    setViewConfig({ ...config, group: columnId === null ? undefined : { columnId, collapsed: [], direction } })
  const choices = (): ContextMenuItem[] =>
    joinMenuGroups([
      [{ label: 'No grouping', checked: !grouped, onClick: groupBy(null) }],
      columns
        .filter(isGroupable)
        .map(({ id, type, label }) => ({ label, icon: iconOfType(type), checked: id === grouped?.id, onClick: groupBy(id) })),
    ])
  return (
    <div className={join(styles.toolbar, 'widget-nodrag')}>
      <button
        ref={button}
        type="button"
        className={join(styles.tool, count > 0 && styles.on)}
        title="Filter rows by any column"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <SymbolIcon name="filter_list" size={16} /> Filter {count > 0 && <b>{count}</b>}
      </button>
      <button
        type="button"
        className={join(styles.tool, grouped && styles.on)}
        title="Group rows by a column"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => openMenu(currentTarget, choices(), { label: 'Group rows' })}
      >
        <SymbolIcon name="splitscreen" size={16} />{' '}
        <span className={styles.words}>{grouped ? `Grouped by ${grouped.label}` : 'Group'}</span>
      </button>
      {grouped && group && (
        <IconButton
          small
          iconSize={14}
          icon={direction === 'asc' ? 'arrow_upward' : 'arrow_downward'}
          label={`Group order: ${direction === 'asc' ? 'ascending' : 'descending'}`}
          onClick={() => setViewConfig({ ...config, group: { ...group, direction: direction === 'asc' ? 'desc' : 'asc' } })}
        />
      )}
      <span className={styles.total} role="status">
        {shownCount < totalCount ? `${shownCount} of ${totalCount} rows` : `${totalCount} ${totalCount === 1 ? 'row' : 'rows'}`}
      </span>
      {isOpen && <FilterPanel {...{ columns, config, setViewConfig }} anchor={button} onClose={() => setIsOpen(false)} />}
    </div>
  )
}

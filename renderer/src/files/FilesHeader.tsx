// The head of the Files screen: what can be added, where one is, and how the entries are shown.
import type { DragEvent } from 'react'
import { useState } from 'react'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { join } from '../lib/kit/join.ts'
import { Segmented } from '../lib/kit/Tabs.tsx'
import { PageHeader } from '../lib/page/PageHeader.tsx'
import { attempt } from './actions.ts'
import { canDropInFolder, dropInFolder } from './drop/move.ts'
import styles from './FilesView.module.css'
import { showFolder } from './showEntry.ts'
import type { ViewMode } from './store/browser.ts'
import { useFilesViewStore } from './store/filesView.ts'
import type { SortKey, TypeFilter } from './store/kinds.ts'

export interface Adding {
  newFolder: () => void
  addFiles: () => void
  importFolder: () => void
  addDocument: () => void
}

export function FilesHeader({ newFolder, addFiles, importFolder, addDocument }: Adding) {
  const canUndo = useFilesViewStore((state) => state.past.length > 0)
  const canRedo = useFilesViewStore((state) => state.future.length > 0)
  const { undo, redo } = useFilesViewStore.getState()
  return (
    <PageHeader
      title="Files"
      actions={
        <>
          <IconButton icon="undo" label="Undo" disabled={!canUndo} onClick={() => void undo()} />
          <IconButton icon="redo" label="Redo" disabled={!canRedo} onClick={() => void redo()} />
          <IconButton icon="drive_folder_upload" label="Import folder" onClick={importFolder} />
          <IconButton icon="post_add" label="Add document" onClick={addDocument} />
          <Button icon="create_new_folder" onClick={newFolder}>
            New folder
          </Button>
          <Button icon="upload_file" onClick={addFiles}>
            Add files
          </Button>
        </>
      }
    />
  )
}

function Crumb({ id, name, current }: { id: string | null; name: string; current: boolean }) {
  const [over, setOver] = useState(false)
  const onDragOver = (event: DragEvent) => {
    if (!canDropInFolder(event.dataTransfer)) return
    event.preventDefault()
    event.stopPropagation()
    setOver(true)
  }
  return (
    <button
      type="button"
      aria-current={current ? 'page' : undefined}
      className={join(styles.crumb, over && styles.crumbOver)}
      onClick={() => attempt(showFolder(id))}
      onDragOver={onDragOver}
      onDragLeave={() => setOver(false)}
      onDrop={(event) => {
        setOver(false)
        if (!dropInFolder(event.dataTransfer, id)) return
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      {name}
    </button>
  )
}

export function Crumbs() {
  const crumbs = useFilesViewStore((state) => state.crumbs)
  return (
    <nav aria-label="Folders" className={styles.crumbs}>
      <Crumb id={null} name="Files" current={!crumbs.length} />
      {crumbs.map(({ id, name }, at) => (
        <span key={id}>
          <SymbolIcon name="chevron_right" size={16} />
          <Crumb id={id} name={name} current={at === crumbs.length - 1} />
        </span>
      ))}
    </nav>
  )
}

const SORTS: readonly [SortKey, string][] = [
  ['name', 'Name'],
  ['size', 'Size'],
  ['type', 'Type'],
  ['created', 'Date added'],
  ['modified', 'Date modified'],
]
const MODES: readonly { value: ViewMode; label: string; icon: string }[] = [
  { value: 'list', label: 'List', icon: 'view_list' },
  { value: 'small', label: 'Small icons', icon: 'grid_view' },
  { value: 'large', label: 'Large icons', icon: 'grid_on' },
  { value: 'preview', label: 'Large preview', icon: 'photo_library' },
]

export function ShownAs({ options }: { options: readonly { value: TypeFilter; label: string }[] }) {
  const viewMode = useFilesViewStore((state) => state.viewMode)
  const typeFilter = useFilesViewStore((state) => state.typeFilter)
  const sortKey = useFilesViewStore((state) => state.sortKey)
  const { setTypeFilter, setSort, setViewMode } = useFilesViewStore.getState()
  return (
    <>
      <select
        className={join('zv-field', styles.choice, typeFilter !== 'all' && styles.narrowed)}
        aria-label="Show only one type"
        data-tip="Show only one type"
        value={typeFilter}
        onChange={(event) => setTypeFilter(event.target.value as TypeFilter)}
      >
        {options.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      {viewMode !== 'list' && (
        <select
          className={join('zv-field', styles.choice)}
          aria-label="Sort by"
          data-tip="Sort by"
          value={sortKey}
          onChange={(event) => setSort(event.target.value as SortKey)}
        >
          {SORTS.map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
      )}
      <Segmented label="View" iconsOnly value={viewMode} options={MODES} onChange={setViewMode} />
    </>
  )
}

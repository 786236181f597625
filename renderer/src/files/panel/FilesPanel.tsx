// Files beside any screen: one folder at a time, searched, sorted into, and carried onto the desk.
import { type ComponentProps, type DragEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { searchEverything } from '../../lib/services/commandPalette.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { isWritingOn } from '../../lib/writingOn.ts'
import { addToDesk, attempt, entryMenu, openEntry, trashEntries } from '../actions.ts'
import { TagsDialog } from '../dialogs.tsx'
import { hasFilesDrag } from '../drag/drag.ts'
import { canDropInFolder, dropInFolder } from '../drop/move.ts'
import { EntryArea } from '../list/EntryArea.tsx'
import { useHeldPlace } from '../list/heldPlace.ts'
import { buildFilesBackgroundMenu } from '../menus.ts'
import { FoundMore, NotFiled, useNotFiled } from '../NotFiled.tsx'
import { useFilesPanelBrowserStore } from '../store/browser.ts'
import { useFilesViewStore } from '../store/filesView.ts'
import { sortFileEntries } from '../store/kinds.ts'
import { useListFocus, useOpenedByKey, useUndoKeys } from '../useListKeys.ts'
import { usePastedFiles } from '../usePastedFiles.ts'
import { PanelRow, PanelTile, Preview } from './entries.tsx'
import styles from './panel.module.css'

export interface FilesPanelProps {
  /** `tile`: a piece of a page, without a frame of its own. */
  host: 'flyout' | 'float' | 'tile'
  onClose?: () => void
  /** Makes the header what the panel is moved by. */
  header?: ComponentProps<'header'> & { 'data-tip'?: string }
}

const { openFolder, setSelection, select, refresh, runSearch, clearSearch } = useFilesPanelBrowserStore.getState()
/** All that is in it, whatever was searched for before. */
function showFolder(id: string | null): Promise<void> {
  clearSearch()
  return openFolder(id)
}
const currentFolder = () => useFilesPanelBrowserStore.getState().cwd
const LEAST_TILE = 92

export function FilesPanel({ host, onClose, header }: FilesPanelProps) {
  const root = useRef<HTMLElement>(null)
  const { entries, searchResults, search, searching, loading, selectedIds, selectedId, crumbs, sortKey, sortDir } =
    useFilesPanelBrowserStore()
  const view = useFilesPanelStore((state) => state.view)
  const width = useFilesPanelStore((state) => (host === 'float' ? (state.float?.w ?? 380) : state.width))
  const [renaming, setRenaming] = useState<string | null>(null)
  const [tagged, setTagged] = useState<FileEntry | null>(null)
  const [previewed, setPreviewed] = useState<FileEntry | null>(null)
  const [over, setOver] = useState(false)
  const isSearch = !!search.trim()
  const listed = isSearch ? searchResults : entries
  const sorted = useMemo(() => sortFileEntries(listed, sortKey, sortDir), [listed, sortKey, sortDir])
  const visible = useHeldPlace(sorted, renaming)
  const unfiled = useNotFiled(entries, search)
  const notFiled = isSearch || (!crumbs.length && host !== 'tile') ? unfiled : []

  useEffect(() => {
    void refresh()
    // Documents are named and thrown away elsewhere too.
    return useDocumentsStore.subscribe((state, before) => {
      if (state.list !== before.list) void refresh()
    })
  }, [])
  usePastedFiles(root, currentFolder)
  useUndoKeys(root, false)
  useOpenedByKey(root)

  const store = useFilesViewStore.getState()
  const newFolder = () =>
    typeIntoNext(async () => {
      clearSearch()
      const folder = await store.createFolder('New folder', currentFolder())
      await refresh()
      if (isWritingOn()) return
      select(folder.id)
      setRenaming(folder.id)
    })
  const adding = {
    newFolder: () => attempt(newFolder(), 'The folder was not made'),
    addFiles: () => attempt(store.importFiles(currentFolder()), 'The files were not added'),
    importFolder: () => attempt(store.importFolder(currentFolder()).then(refresh), 'The folder was not imported'),
  }
  const open = (entry: FileEntry) => openEntry(entry, showFolder)
  const up = () => {
    if (currentFolder()) attempt(openFolder(crumbs.at(-2)?.id ?? null))
  }
  const listFocus = useListFocus(up)
  const onMenu = (at: Element | { x: number; y: number }, entry: FileEntry) => {
    const chosen = new Set(useFilesPanelBrowserStore.getState().selectedIds)
    openMenu(
      at,
      entryMenu(entry, {
        openFolder: showFolder,
        entries: chosen.has(entry.id) ? visible.filter(({ id }) => chosen.has(id)) : [entry],
        besideDesk: true,
        rename: () => setRenaming(entry.id),
        tags: () => setTagged(entry),
        showInFiles: () => useViewStore.getState().goFiles({ entryId: entry.id }),
      }),
    )
  }
  const columns = view === 'grid' ? Math.max(2, Math.floor((width - 16) / LEAST_TILE)) : 1
  const name = (entry: FileEntry) => ({
    renaming: renaming === entry.id,
    onRename: (text: string) => attempt(store.rename(entry.id, text), 'The name was not changed'),
    onRenamed: () => setRenaming(null),
  })

  return (
    <section ref={root} aria-label="Files" data-takes-files="" className={styles.panel}>
      <PanelHeader host={host} onClose={onClose} header={header} adding={adding} />
      <div className={styles.searchLine}>
        <input
          type="search"
          className="zv-field"
          aria-label="Search Files"
          placeholder="Search all files"
          value={search}
          onChange={(event) => void runSearch(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Escape' || !search) return
            event.stopPropagation()
            clearSearch()
          }}
        />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: every way to add something stands in the header's menu too */}
      <div
        {...listFocus}
        className={join(styles.body, over && styles.over)}
        // What was found stands below, by itself.
        hidden={isSearch && !visible.length && notFiled.length > 0}
        onContextMenu={(event) => {
          if (event.defaultPrevented || isEditableTarget(event.target)) return
          event.preventDefault()
          const ids = visible.map(({ id }) => id)
          openMenu(event, buildFilesBackgroundMenu({ ...adding, ...(ids[0] && { selectAll: () => setSelection(ids, ids[0]) }) }))
        }}
        onDragOver={(event: DragEvent) => {
          if (event.defaultPrevented || !canDropInFolder(event.dataTransfer)) return setOver(false)
          event.preventDefault()
          event.dataTransfer.dropEffect = hasFilesDrag(event.dataTransfer) ? 'move' : 'copy'
          setOver(!hasFilesDrag(event.dataTransfer))
        }}
        onDragLeave={(event) => event.currentTarget.contains(event.relatedTarget as Element | null) || setOver(false)}
        onDrop={(event) => {
          setOver(false)
          if (event.defaultPrevented || !dropInFolder(event.dataTransfer, currentFolder())) return
          event.preventDefault()
          event.stopPropagation()
        }}
      >
        {visible.length > 0 ? (
          <EntryArea
            label="Entries"
            entries={visible}
            selectedIds={selectedIds}
            selectedId={selectedId}
            onSelect={(ids, focus) => {
              setSelection(ids, focus)
              if (previewed) setPreviewed(visible.find(({ id }) => id === focus) ?? null)
            }}
            onOpen={open}
            onMenu={onMenu}
            onRename={({ id }) => setRenaming(id)}
            onTrash={(chosen) => attempt(trashEntries(chosen), 'Not everything went to the Trash')}
            onUp={up}
            onPreview={(entry) => setPreviewed(previewed?.id === entry.id ? null : entry)}
            onAdd={addToDesk}
            source="files-panel"
            columns={columns}
            lineHeight={columns > 1 ? 104 : 28}
            draw={(entry) =>
              columns > 1 ? <PanelTile entry={entry} {...name(entry)} /> : <PanelRow entry={entry} searching={isSearch} {...name(entry)} />
            }
            className={styles.entries}
          />
        ) : (
          !loading &&
          !searching && (
            <EmptyState
              icon={isSearch ? 'search' : 'folder_open'}
              title={isSearch ? `Nothing is called “${search.trim()}”` : 'This folder is empty'}
              action={
                isSearch && (
                  <Button small onClick={() => searchEverything(search.trim())}>
                    Search inside files
                  </Button>
                )
              }
            >
              {!isSearch && 'Drop files here, or add them from the menu.'}
            </EmptyState>
          )
        )}
      </div>
      {isSearch && <FoundMore count={listed.length} />}
      <NotFiled documents={notFiled} entries={entries} />
      {previewed && <Preview entry={previewed} onClose={() => setPreviewed(null)} />}
      {tagged && <TagsDialog entry={tagged} onClose={() => setTagged(null)} />}
    </section>
  )
}

type HeaderProps = FilesPanelProps & { adding: { newFolder: () => void; addFiles: () => void; importFolder: () => void } }

function PanelHeader({ host, onClose, header, adding }: HeaderProps) {
  const crumbs = useFilesPanelBrowserStore((state) => state.crumbs)
  const view = useFilesPanelStore((state) => state.view)
  const pinned = useFilesPanelStore((state) => state.pinned)
  const { setView, setPinned, openFloating, openBeside } = useFilesPanelStore.getState()
  const toFolder = (id: string | null) => () => attempt(showFolder(id))
  const way = (): ContextMenuItem[] => [
    { label: 'Files', icon: 'home_storage', onClick: toFolder(null) },
    ...crumbs.map(({ id, name }, depth) => ({ label: `${'\u2003'.repeat(depth + 1)}${name}`, icon: 'folder', onClick: toFolder(id) })),
  ]
  const more = (): ContextMenuItem[] => [
    { label: 'New folder', icon: 'create_new_folder', onClick: adding.newFolder },
    { label: 'Add files…', icon: 'upload_file', onClick: adding.addFiles },
    { label: 'Import folder…', icon: 'drive_folder_upload', onClick: adding.importFolder },
    { separator: true },
    ...(host === 'flyout'
      ? [
          { label: 'Keep beside the work', icon: 'push_pin', checked: pinned, onClick: () => setPinned(!pinned) },
          { label: 'Open floating', icon: 'picture_in_picture_alt', onClick: openFloating },
        ]
      : [{ label: 'Dock at the left', icon: 'dock_to_right', onClick: openBeside }]),
    { label: 'Open full screen', icon: 'open_in_full', onClick: () => useViewStore.getState().goFiles() },
  ]
  return (
    <header className={styles.header} {...header}>
      <button
        type="button"
        className={styles.path}
        aria-haspopup="menu"
        onClick={(event) => openMenu(event.currentTarget, way(), { label: 'Folders' })}
      >
        <SymbolIcon name={crumbs.length ? 'folder' : 'home_storage'} size={16} filled />
        <span>{crumbs.at(-1)?.name ?? 'Files'}</span>
        <SymbolIcon name="expand_more" size={16} />
      </button>
      <IconButton
        small
        icon={view === 'grid' ? 'view_list' : 'grid_view'}
        label={view === 'grid' ? 'Show as a list' : 'Show as pictures'}
        onClick={() => setView(view === 'grid' ? 'list' : 'grid')}
      />
      <IconButton small icon="more_horiz" label="More" aria-haspopup="menu" onClick={(event) => openMenu(event.currentTarget, more())} />
      {onClose && <IconButton small icon="close" label="Close Files" onClick={onClose} />}
    </header>
  )
}

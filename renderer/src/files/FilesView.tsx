// The Files screen: folders, stored files and filed documents. Everything it shows and writes goes through its store.
import { type DragEvent, useCallback, useEffect, useRef, useState } from 'react'
import type { FileEntry } from '../../../shared/records/file.ts'
import { typeIntoNext } from '../lib/earlyKeys.ts'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { join } from '../lib/kit/join.ts'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { openMenu } from '../lib/menu/openMenu.ts'
import { searchEverything } from '../lib/services/commandPalette.ts'
import { onVisit } from '../lib/view/viewStore.ts'
import type { ViewKinds } from '../lib/view/views.ts'
import { isEditableTarget } from '../lib/widgetFrame/bodyHelpers.ts'
import { isWritingOn } from '../lib/writingOn.ts'
import { attempt, entryMenu, openEntry, trashEntries } from './actions.ts'
import { FilingDialog, TagsDialog } from './dialogs.tsx'
import { hasFilesDrag } from './drag/drag.ts'
import { canDropInFolder, dropInFolder } from './drop/move.ts'
import { Crumbs, FilesHeader, ShownAs } from './FilesHeader.tsx'
import styles from './FilesView.module.css'
import { useHeldPlace } from './list/heldPlace.ts'
import { EntryTable, EntryTiles } from './list/layouts.tsx'
import { buildFilesBackgroundMenu } from './menus.ts'
import { FoundMore, NotFiled, useNotFiled } from './NotFiled.tsx'
import { showEntry, showEntryById, showFolder } from './showEntry.ts'
import { useFilesViewStore } from './store/filesView.ts'
import { TagLine } from './TagLine.tsx'
import { TrashPane } from './TrashPane.tsx'
import { useFilesList } from './useFilesList.ts'
import { useListFocus, useUndoKeys } from './useListKeys.ts'
import { usePastedFiles } from './usePastedFiles.ts'

/** `tile`: one piece of a larger page, which keeps its own undo. */
export type FilesViewProps = ViewKinds['files'] & { tile?: boolean }

const { openFolder, setSelection, refresh, runSearch, setTypeFilter } = useFilesViewStore.getState()

const currentFolder = () => useFilesViewStore.getState().cwd
const goUp = () => {
  const { cwd, crumbs } = useFilesViewStore.getState()
  if (cwd) attempt(openFolder(crumbs.at(-2)?.id ?? null))
}

export default function FilesView({ folderId, entryId, only, inTrash: startsInTrash = false, tile = false }: FilesViewProps) {
  const root = useRef<HTMLElement>(null)
  const [renaming, setRenaming] = useState<string | null>(null)
  const [tagged, setTagged] = useState<FileEntry | null>(null)
  const [filing, setFiling] = useState(false)
  const [inTrash, setInTrash] = useState(startsInTrash)
  const { visible, listed, options, isFolder } = useFilesList()
  const viewMode = useFilesViewStore((state) => state.viewMode)
  const search = useFilesViewStore((state) => state.search)
  const isLoading = useFilesViewStore((state) => state.loading || state.searching)
  const selectedIds = useFilesViewStore((state) => state.selectedIds)
  const here = useFilesViewStore((state) => state.entries)
  const isTop = useFilesViewStore((state) => state.cwd === null)
  const showsDocuments = useFilesViewStore(({ typeFilter }) => typeFilter === 'all' || typeFilter === 'documents')
  const isNarrowed = useFilesViewStore(({ typeFilter }) => typeFilter !== 'all')
  const unfiled = useNotFiled(here, search)
  const notFiled = showsDocuments && !inTrash && (search.trim() || (isTop && isFolder && !tile)) ? unfiled : []
  const selectedId = useFilesViewStore((state) => state.selectedId)

  useEffect(() => {
    const show = () => {
      setInTrash(false)
      if (entryId) attempt(showEntryById(entryId))
      else if (folderId) void openFolder(folderId)
    }
    if (entryId || folderId) show()
    else if (!only) void refresh()
    // Asked for once more, it may be out of sight by now.
    return onVisit((view) => {
      if (view.kind === 'files' && (entryId || folderId) && view.entryId === entryId && view.folderId === folderId) show()
    })
  }, [folderId, entryId, only])
  useEffect(() => {
    if (!only) return
    setTypeFilter(only)
    void openFolder(null)
    return () => setTypeFilter('all')
  }, [only])
  useUndoKeys(root, !tile)
  usePastedFiles(root, currentFolder)
  const { over, ...dropHere } = useDropHere()
  const listFocus = useListFocus(goUp)

  const store = useFilesViewStore.getState()
  const newFolder = () =>
    typeIntoNext(async () => {
      const folder = await store.createFolder('New folder')
      // Showing it ends a search, and whoever went on writes in that.
      if (isWritingOn()) return
      await showEntry(folder)
      setRenaming(folder.id)
    })
  /** What was added lies in the folder, and would not be seen in the Trash or among what was looked for. */
  const showAdded = async (adding: Promise<unknown>) => {
    if (!(await adding) || isWritingOn()) return
    setInTrash(false)
    setTypeFilter('all')
    if (!isFolder) await showFolder(currentFolder())
  }
  const adding = {
    newFolder: () => {
      setInTrash(false)
      attempt(newFolder(), 'The folder was not made')
    },
    addFiles: () => attempt(showAdded(store.importFiles()), 'The files were not added'),
    importFolder: () => attempt(showAdded(store.importFolder()), 'The folder was not imported'),
    addDocument: () => {
      setInTrash(false)
      setFiling(true)
    },
  }
  const onName = useCallback(
    (id: string, name: string) => attempt(useFilesViewStore.getState().rename(id, name), 'The name was not changed'),
    [],
  )
  const onRenamed = useCallback(() => setRenaming(null), [])

  const open = (entry: FileEntry) => openEntry(entry, showFolder)
  const entries = useHeldPlace(visible, renaming)
  const area = {
    entries,
    selectedIds,
    selectedId,
    onSelect: setSelection,
    onOpen: open,
    onRename: ({ id }: FileEntry) => setRenaming(id),
    onTrash: (entries: readonly FileEntry[]) => attempt(trashEntries(entries), 'Not everything went to the Trash'),
    onUp: goUp,
    onMenu: (at: Element | { x: number; y: number }, entry: FileEntry) => {
      const chosen = new Set(useFilesViewStore.getState().selectedIds)
      const entries = chosen.has(entry.id) ? visible.filter(({ id }) => chosen.has(id)) : [entry]
      openMenu(
        at,
        entryMenu(entry, {
          openFolder: showFolder,
          entries,
          besideDesk: false,
          rename: () => setRenaming(entry.id),
          tags: () => setTagged(entry),
          ...(!isFolder && { showInFiles: () => attempt(showEntry(entry)) }),
        }),
      )
    },
    source: 'files-view' as const,
    renaming,
    onName,
    onRenamed,
  }
  const openBackgroundMenu = (event: React.MouseEvent) => {
    if (event.defaultPrevented || isEditableTarget(event.target)) return
    event.preventDefault()
    const selectAll = visible.length
      ? () =>
          setSelection(
            visible.map(({ id }) => id),
            visible[0]?.id ?? null,
          )
      : undefined
    openMenu(event, buildFilesBackgroundMenu({ ...adding, selectAll }))
  }

  const content = () => {
    if (inTrash) return <TrashPane />
    if (visible.length) return viewMode === 'list' ? <EntryTable {...area} /> : <EntryTiles {...area} mode={viewMode} />
    if (isLoading) return <Skeleton lines={6} className={styles.waiting} />
    if (listed.length) {
      return (
        <EmptyState
          icon="filter_alt_off"
          title="Nothing of this type here."
          action={<Button onClick={() => setTypeFilter('all')}>Show all types</Button>}
        />
      )
    }
    const wanted = search.trim()
    if (wanted) {
      return (
        <EmptyState
          icon="search"
          title={`Nothing is called “${wanted}”`}
          action={<Button onClick={() => searchEverything(wanted)}>Search inside files</Button>}
        />
      )
    }
    if (!isFolder) return <EmptyState icon="search" title="Nothing here yet" />
    return (
      <EmptyState
        icon="folder_open"
        title="This folder is empty"
        action={
          <span className={styles.choices}>
            <Button icon="create_new_folder" onClick={adding.newFolder}>
              New folder
            </Button>
            <Button icon="upload_file" onClick={adding.addFiles}>
              Add files
            </Button>
          </span>
        }
      >
        Drag files in, or use the buttons below.
      </EmptyState>
    )
  }

  return (
    <section
      ref={root}
      aria-label="Files"
      data-takes-files=""
      className={join(styles.page, tile && styles.tile)}
      // Also beside the list: what missed it would be gone without a word.
      {...(!inTrash && dropHere)}
    >
      <FilesHeader {...adding} />
      <div className={styles.controls}>
        {inTrash ? (
          <>
            <Button small tone="plain" icon="arrow_back" onClick={() => setInTrash(false)}>
              Back to Files
            </Button>
            <h2 className={styles.trash}>Trash</h2>
          </>
        ) : (
          <>
            <Crumbs />
            <input
              type="search"
              className={join('zv-field', styles.search)}
              aria-label="Search Files"
              placeholder="Search all files"
              value={search}
              onChange={(event) => void runSearch(event.target.value)}
            />
            <ShownAs options={options} />
            <IconButton icon="delete" label="Trash" onClick={() => setInTrash(true)} />
          </>
        )}
      </div>
      {!inTrash && <TagLine />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: every way to add something is a button too */}
      <div
        {...listFocus}
        className={join(styles.sheet, over && styles.over)}
        // What was found stands below, by itself.
        hidden={(!!search.trim() || isNarrowed) && !visible.length && notFiled.length > 0}
        onContextMenu={inTrash ? undefined : openBackgroundMenu}
      >
        {content()}
      </div>
      {search.trim() && <FoundMore count={listed.length} />}
      <NotFiled documents={notFiled} entries={here} />
      {tagged && <TagsDialog entry={tagged} onClose={() => setTagged(null)} />}
      {filing && <FilingDialog onClose={() => setFiling(false)} />}
    </section>
  )
}

/** What is dropped beside the entries goes into the folder that is shown. */
function useDropHere() {
  const [over, setOver] = useState(false)
  return {
    over,
    onDragOver(event: DragEvent) {
      if (event.defaultPrevented || !canDropInFolder(event.dataTransfer)) return setOver(false)
      event.preventDefault()
      event.dataTransfer.dropEffect = hasFilesDrag(event.dataTransfer) ? 'move' : 'copy'
      // Entries of this folder that are only carried about need no invitation.
      setOver(!hasFilesDrag(event.dataTransfer))
    },
    onDragLeave(event: DragEvent) {
      if (!event.currentTarget.contains(event.relatedTarget as Element | null)) setOver(false)
    },
    onDrop(event: DragEvent) {
      setOver(false)
      if (event.defaultPrevented || !dropInFolder(event.dataTransfer, useFilesViewStore.getState().cwd)) return
      event.preventDefault()
    },
  }
}

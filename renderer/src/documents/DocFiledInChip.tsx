// Where a document is filed, and the way to file it elsewhere.
import { type MouseEvent, useCallback, useEffect, useState } from 'react'
import type { FileLocation } from '../../../shared/records/file.ts'
import { api } from '../lib/api/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { join } from '../lib/kit/join.ts'
import { openMenu } from '../lib/menu/openMenu.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askForText } from '../lib/prompt/prompts.ts'
import { isElsewhere, tellElsewhere } from '../lib/services/elsewhere.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './DocFiledInChip.module.css'

interface DocFiledInChipProps {
  documentId: string
  compact?: boolean
  className?: string
}

/**
 * The longest list of folders a menu shows, both when browsing and for search results.
 */
const MOST = 40

/**
 * A click checks where the document belongs, then opens a menu on the chip itself. Each folder
 * picked there calls choose again one level deeper or higher, until file stores the choice and the
 * chip reads its place afresh.
 */
export function DocFiledInChip({ documentId, compact, className }: DocFiledInChipProps) {
  // Three states: a location, null for a document filed nowhere, and 'loading' for not known,
  // which also covers a failed lookup.
  const [place, setPlace] = useState<FileLocation | null | 'loading'>('loading')
  const load = useCallback(() => {
    // Unknown, and so not offered as if it were filed nowhere.
    return api.fileManager.locateDocument(documentId).catch(() => 'loading' as const)
  }, [documentId])
  useEffect(() => {
    // When documentId changes or the chip goes, a late answer for the former document is dropped
    // instead of being shown for the new one.
    let isCurrent = true
    setPlace('loading')
    void load().then((found) => isCurrent && setPlace(found))
    return () => {
      isCurrent = false
    }
  }, [load])

  // A null folderId files at the top level. Errors end here in a notice, so menu entries can call
  // this without a catch of their own.
  const file = async (folderId: string | null) => {
    try {
      // Files may stand open beside it.
      const { useFilesViewStore } = await import('../files/index.ts')
      await useFilesViewStore.getState().fileExistingDocument(documentId, folderId)
      // The place is read back rather than worked out from folderId, since the chip needs the
      // whole path. load turns its own failure into 'loading', so a failed lookup after a
      // successful filing does not raise the notice below.
      setPlace(await load())
    } catch (error) {
      console.error('[documents] could not file a document', error)
      showNotice({ text: 'The document could not be filed there.', icon: 'warning' }, 8000)
    }
  }
  /** Where a menu would be too long. */
  const find = async (button: Element) => {
    const name = (await askForText({ title: 'Find a folder', placeholder: 'Name', confirmLabel: 'Find' }))?.trim()
    // A dismissed prompt and a name of nothing but spaces both end here.
    if (!name) return
    const found = (await api.fileManager.search(name, 'folder')).slice(0, MOST)
    if (!found.length) showNotice({ text: `No folder is called “${name}”.`, icon: 'info' }, 8000)
    // A found folder is opened in the menu, not filed into at once, so its subfolders can still be
    // chosen.
    const rows = found.map((folder) => ({ label: folder.name, icon: 'folder', onClick: () => choose(button, folder.id) }))
    openMenu(button, rows, { label: 'Found folders' })
  }
  /** Folder by folder, in the menu itself. */
  const choose = async (button: Element, folderId: string | null) => {
    const [entries, path] = await Promise.all([api.fileManager.list(folderId), api.fileManager.path(folderId)])
    const all = entries.filter(({ kind }) => kind === 'folder')
    // The rest is counted in the menu: with 43 folders, 40 are listed and the last entry reads “3
    // more: find a folder…”.
    const folders = all.slice(0, MOST)
    // The path ends with the folder being shown and is empty at the top level. In Work › Plans,
    // here is Plans and Back opens Work; in Work itself path.at(-2) is undefined, so Back goes to
    // null, the top level.
    const here = path.at(-1)
    const newFolder = async () => {
      const name = (await askForText({ title: 'New folder', placeholder: 'Name', confirmLabel: 'Create and file here' }))?.trim()
      // The new folder is made inside the one being shown, and the document is filed into it by
      // the id that comes back. Without a name neither happens.
      if (name) await file((await api.fileManager.createFolder(folderId, name)).id)
    }
    openMenu(
      button,
      [
        { label: here ? `File in “${here.name}”` : 'File at the top level', icon: 'drive_file_move', onClick: () => file(folderId) },
        ...(here ? [{ label: 'Back', icon: 'arrow_back', onClick: () => choose(button, path.at(-2)?.id ?? null) }] : []),
        ...(folders.length ? [{ separator: true } as const] : []),
        ...folders.map(({ id, name }) => ({ label: name, icon: 'folder', onClick: () => choose(button, id) })),
        ...(all.length > MOST ? [{ label: `${all.length - MOST} more: find a folder…`, icon: 'search', onClick: () => find(button) }] : []),
        { separator: true },
        { label: 'New folder…', icon: 'create_new_folder', onClick: newFolder },
      ],
      { label: 'File this document' },
    )
  }
  const start = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation()
    const known = place === 'loading' ? null : place
    // Read now, because currentTarget is reset once the event has been handled, while the menu
    // needs its anchor after the awaits below.
    const button = event.currentTarget
    const open = async () => {
      const about = await api.documents.about(documentId)
      // The menu starts at the folder the document lies in, or at the top level if that is
      // unknown. A document that isElsewhere gets tellElsewhere instead of a menu, with a way to
      // open it.
      if (!about || !isElsewhere(about)) return choose(button, known?.parentId ?? null)
      tellElsewhere({ name: about.title, orgId: about.orgId }, () => useViewStore.getState().goDocument(documentId))
    }
    // open returns the promise of choose, so this one catch covers both the lookup of the document
    // and the first reading of the folders.
    open().catch(() => showNotice({ text: 'The folders could not be read.', icon: 'warning' }, 8000))
  }

  // A list of documents would flicker with them.
  if (place === 'loading') return compact ? null : <span className={join(styles.chip, className)}>…</span>
  // A filed document with an empty path lies at the top level, which is different from a place of
  // null. Folders Work and Plans give “Work › Plans”.
  const path = place ? place.path.map(({ name }) => name).join(' › ') || 'Top level' : ''
  const words = place ? `${compact ? '' : 'Filed in '}${path}` : compact ? 'File it' : 'Not filed — file it'
  return (
    <button
      type="button"
      className={join(styles.chip, !place && styles.loose, className)}
      data-tip={place ? `Filed in ${path} — click to move` : 'Not filed yet — click to file it'}
      data-testid="doc-filed-in"
      data-filed={place !== null}
      onClick={start}
    >
      <SymbolIcon name={place ? 'folder' : 'folder_off'} size={13} />
      {words}
    </button>
  )
}

// Chooses a folder of Files.
import { useEffect, useState } from 'react'
import type { FileEntry, FolderStep } from '../../../../shared/records/file.ts'
import { useFilesViewStore } from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import styles from './picker.module.css'

/**
 * Lets someone walk through folders or search them, and hands the chosen folder's id, or null for
 * the top level, to onPick. The folder in view drives everything: changing it loads its
 * sub-folders and the path to it. Text in the search field puts matches in place of that list and
 * hides the path and the row for new folders; opening a match clears the text again. Picking only
 * reports the choice, so closing the dialog afterwards is up to the caller.
 */
interface Props {
  title?: string
  /**
   * Only puts a check mark beside that folder. The dialog starts at the top level whatever is
   * given here.
   */
  currentParentId?: string | null
  /** Null for the top level. */
  onPick(folderId: string | null): void
  onClose(): void
}
/**
 * Milliseconds of quiet in the search field before a search is sent.
 */
const SEARCH_MS = 160
const foldersOf = (entries: readonly FileEntry[]) => entries.filter(({ kind }) => kind === 'folder')

export function FolderPickerDialog({ title = 'Choose a folder', currentParentId, onPick, onClose }: Props) {
  // The folder in view, with null for the top level. It is also where a new folder is made and
  // what the primary button picks.
  const [shown, setShown] = useState<string | null>(null)
  // Null while loading, and an empty list when there is nothing to show or loading failed. The
  // same holds for found.
  const [folders, setFolders] = useState<FileEntry[] | null>(null)
  const [path, setPath] = useState<FolderStep[]>([])
  const [text, setText] = useState('')
  const [found, setFound] = useState<FileEntry[] | null>(null)
  const [name, setName] = useState('')
  const [busy, setBusy] = useState(false)
  // Trimmed, so that adding a space after "plans" leaves the value as it was and the search effect
  // does not run again.
  const wanted = text.trim()

  useEffect(() => {
    // Guards against answers out of order: if a second folder is opened before the first has
    // answered, the first answer is ignored.
    let isHere = true
    // Brings up the loading line at once, so the former folder's entries cannot be clicked as if
    // they belonged to the new one.
    setFolders(null)
    // List and path are waited for together, so that both change to the new folder in the same
    // step.
    Promise.all([api.fileManager.list(shown), api.fileManager.path(shown)]).then(
      ([entries, steps]) => {
        if (!isHere) return
        setFolders(foldersOf(entries))
        setPath(steps)
      },
      () => isHere && setFolders([]),
    )
    return () => {
      isHere = false
    }
  }, [shown])
  useEffect(() => {
    // Old matches go as soon as the text changes, so none of them stands under words it was not
    // found for.
    setFound(null)
    if (!wanted) return
    let isHere = true
    // Each change of the text starts the wait anew. Three letters typed 100 ms apart send one
    // search, 160 ms after the last.
    const timer = setTimeout(() => {
      api.fileManager.search(wanted, 'folder').then(
        (entries) => isHere && setFound(foldersOf(entries)),
        () => isHere && setFound([]),
      )
    }, SEARCH_MS)
    // Both parts are needed: the timer stops a search not yet sent, and the flag drops the answer
    // to one already under way.
    return () => {
      isHere = false
      clearTimeout(timer)
    }
  }, [wanted])

  const open = (id: string | null) => {
    // While there is text, the matches are listed and not the folder in view, so it has to be
    // emptied for the opened folder to appear.
    setText('')
    setShown(id)
  }
  async function create() {
    // The disabled button does not stop the Enter key, so a blank name or a second request during
    // the first is turned away here.
    if (!name.trim() || busy) return
    setBusy(true)
    try {
      const made = await useFilesViewStore.getState().createFolder(name.trim(), shown)
      // Emptied only after success, so a name that failed is still there to be tried again.
      setName('')
      // Goes into the new folder, which makes it the one that the primary button files into.
      open(made.id)
    } catch (error) {
      showNotice({ text: `The folder could not be made: ${error instanceof Error ? error.message : error}`, icon: 'error' }, 8000)
    } finally {
      setBusy(false)
    }
  }
  // Null from either source means that the answer is still awaited, so one loading line serves
  // both.
  const list = wanted ? found : folders
  return (
    <Dialog
      title={title}
      width={440}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      actions={
        <>
          <Button onClick={() => onPick(null)}>File at top level</Button>
          <Button tone="primary" onClick={() => onPick(shown)}>
            File in {path.at(-1)?.name ?? 'Top level'}
          </Button>
        </>
      }
    >
      <div className={styles.picker}>
        <input
          type="search"
          className="zv-field"
          aria-label="Search folders"
          placeholder="Search folders"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        {!wanted && (
          <nav className={styles.path} aria-label="Where you are">
            <button type="button" aria-current={shown === null || undefined} onClick={() => open(null)}>
              Top level
            </button>
            {path.map((step) => (
              <span key={step.id}>
                <SymbolIcon name="chevron_right" size={14} />
                <button type="button" aria-current={step.id === shown || undefined} onClick={() => open(step.id)}>
                  {step.name}
                </button>
              </span>
            ))}
          </nav>
        )}
        <div className={styles.list}>
          {!list && <p>Loading…</p>}
          {list?.length === 0 && <p>{wanted ? 'No folders match.' : 'No sub-folders here.'}</p>}
          {list?.map((folder) => (
            <div key={folder.id}>
              <button type="button" title="Open this folder" onClick={() => open(folder.id)}>
                <SymbolIcon name="folder" size={18} />
                <span>{folder.name}</span>
                {folder.id === currentParentId && <SymbolIcon name="check" size={16} />}
              </button>
              <Button tone="plain" small onClick={() => onPick(folder.id)}>
                File here
              </Button>
            </div>
          ))}
        </div>
        {!wanted && (
          <div className={styles.create}>
            <input
              type="text"
              className="zv-field"
              aria-label="New folder name"
              placeholder="New folder name"
              value={name}
              onChange={(event) => setName(event.target.value)}
              onKeyDown={(event) => event.key === 'Enter' && void create()}
            />
            <Button disabled={busy || !name.trim()} onClick={() => void create()}>
              Create
            </Button>
          </div>
        )}
      </div>
    </Dialog>
  )
}

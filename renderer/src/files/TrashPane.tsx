// What was thrown away: brought back with all below it, or deleted for good.
import { useCallback, useEffect, useState } from 'react'
import type { FileEntry } from '../../../shared/records/file.ts'
import { api } from '../lib/api/index.ts'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { attempt } from './actions.ts'
import { EntryPicture } from './list/pieces.tsx'
import { useFilesViewStore } from './store/filesView.ts'
import { fileTypeLabel, secondaryLine } from './store/kinds.ts'
import styles from './TrashPane.module.css'

export function TrashPane() {
  const trashed = useFilesViewStore((state) => state.trashed)
  const { loadTrash, restoreFromTrash, purge } = useFilesViewStore.getState()
  const [state, setState] = useState<'reading' | 'read' | 'failed'>('reading')
  const read = useCallback(async () => {
    try {
      await loadTrash()
      setState('read')
    } catch (error) {
      console.error('[files] the trash could not be read', error)
      setState('failed')
    }
  }, [loadTrash])
  useEffect(() => void read(), [read])
  const restore = async ({ id, name }: FileEntry) => {
    await restoreFromTrash(id)
    showNotice({ text: `“${name || 'Untitled'}” is back`, icon: 'restore_from_trash' }, 5000)
  }
  const deleteForGood = async ({ id, name, kind }: FileEntry) => {
    const isShown = await api.fileManager.isStillShown(id)
    const body = [
      kind === 'folder' && 'The files in it go with it, and what was deleted in it before. Other documents and work widgets stay.',
      isShown &&
        `${kind === 'folder' ? 'Some of it' : 'It'} still stands on a desk, in a document or in a task, and will be missing there.`,
      'This cannot be undone.',
    ]
    const title = `Delete “${name || 'Untitled'}” for good?`
    if (
      await askToConfirm({
        title,
        body: body.filter(Boolean).join(' '),
        confirmLabel: 'Delete for good',
        danger: true,
        cancelIsDefault: true,
      })
    )
      await purge(id)
  }
  if (state === 'failed') {
    return (
      <EmptyState icon="error" title="The Trash could not be read" action={<Button onClick={read}>Try again</Button>}>
        What is in it is still there.
      </EmptyState>
    )
  }
  if (!trashed.length && state === 'reading') return null
  if (!trashed.length) {
    return (
      <EmptyState
        icon="delete"
        title="The Trash is empty"
        action={<Button onClick={() => useViewStore.getState().goTrash()}>Deleted desks and rooms</Button>}
      >
        What you move here stays for seven days.
      </EmptyState>
    )
  }
  return (
    <ul className={styles.list} aria-label="Trash">
      {trashed.map((entry) => (
        <li key={entry.id} className={styles.row}>
          <EntryPicture entry={entry} iconSize={18} className={styles.picture} />
          <span className={styles.name}>{entry.name || 'Untitled'}</span>
          <span className={styles.detail}>{entry.kind === 'folder' ? secondaryLine(entry) : fileTypeLabel(entry)}</span>
          <Button small onClick={() => attempt(restore(entry), 'It could not be brought back')}>
            Restore
          </Button>
          <IconButton small icon="delete_forever" label={`Delete ${entry.name} for good`} onClick={() => attempt(deleteForGood(entry))} />
        </li>
      ))}
    </ul>
  )
}

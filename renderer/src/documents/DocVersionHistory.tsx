// The earlier versions of a document. Going back to one keeps the present state as a version too.

import { useEffect, useState } from 'react'
import type { DocSnapshot } from '../../../shared/records/document.ts'
import { api } from '../lib/api/index.ts'
import { formatFullMoment } from '../lib/dates.ts'
import { settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { useDocHistoryStore } from '../lib/documents/history.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { ModalDialog } from '../lib/kit/ModalDialog.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import styles from './DocVersionHistory.module.css'

/** The list alone, for a pane beside the document. */
export function VersionList({ docId }: { docId: string }) {
  // Null means the list has not been answered yet and shows the loading line; an empty array means
  // there are no versions to show.
  const [versions, setVersions] = useState<readonly DocSnapshot[] | null>(null)
  const [restoring, setRestoring] = useState<string | null>(null)
  // The body revision of the open document, used to fetch the list again. For a document that is
  // not the active one it stays 0, so there the effect depends on docId alone.
  const rev = useDocumentsStore(({ active }) => (active?.id === docId ? active.bodyRev : 0))

  // biome-ignore lint/correctness/useExhaustiveDependencies: every save may have left a version
  useEffect(() => {
    // An answer that arrives after docId or rev has moved on is ignored, so an older list cannot
    // replace a newer one.
    let isCurrent = true
    api.documents.listSnapshots(docId).then(
      (list) => isCurrent && setVersions(list),
      () => isCurrent && setVersions([]),
    )
    return () => {
      isCurrent = false
    }
  }, [docId, rev])

  // The order is fixed: settle the document, restore, reopen it if it is still on screen, then
  // read the list again. Each step is awaited, and a failure in one skips those after it.
  const restore = async ({ id: snapshotId, at }: DocSnapshot) => {
    const sure = await askToConfirm({
      title: `Go back to the version of ${formatFullMoment(at)}?`,
      body: 'It takes the place of all that stands there now. The present state is kept as a version, so you can come back to it.',
      confirmLabel: 'Restore',
    })
    if (!sure) return
    setRestoring(snapshotId)
    try {
      // If this rejects, restoreSnapshot is not called at all.
      await settleDocument(docId)
      const restored = await api.documents.restoreSnapshot(snapshotId)
      // An empty result is turned into an error so that it takes the same way out as a rejected
      // call.
      if (!restored) throw new Error('The version or its document is gone.')
      // The store is read after the awaits because somebody may have opened another document
      // meanwhile. Reopening without the check would pull them back to this one.
      const store = useDocumentsStore.getState()
      if (store.active?.id === docId) await store.open(docId)
      // The effect cannot be relied on here: for a document that is not active, rev stays 0 and
      // nothing would trigger a new fetch.
      setVersions(await api.documents.listSnapshots(docId))
    } catch (error) {
      console.error('[documents] a version could not be restored', error)
      showNotice({ text: 'That version could not be restored. Nothing has changed.', icon: 'warning' }, 8000)
    } finally {
      // Runs after success and failure alike; otherwise the other Restore buttons would stay
      // disabled.
      setRestoring(null)
    }
  }
  return (
    <div className={styles.versions}>
      {!versions && <p>Loading versions…</p>}
      {versions && !versions.length && (
        <p>No versions yet. A version is saved automatically every few minutes while you edit, so this list fills up as you work.</p>
      )}
      {versions?.map((version, index) => {
        // The “newest” chip goes to index 0, so it relies on the list arriving newest first. While
        // a restore runs, the other rows are disabled; the pressed row stays enabled, and its
        // click handler drops further clicks.
        const { id, at, label } = version
        return (
          <div key={id} className={styles.version}>
            <span>
              {formatFullMoment(at)}
              {index === 0 && <Chip>newest</Chip>}
              {label && <small>{label}</small>}
            </span>
            {/* The one that was pressed keeps the keyboard. */}
            <Button small disabled={restoring !== null && restoring !== id} onClick={() => restoring === null && restore(version)}>
              {restoring === id ? 'Restoring…' : 'Restore'}
            </Button>
          </div>
        )
      })}
      {!!versions?.length && <footer>Restoring saves the current state first, so you can always come back.</footer>}
    </div>
  )
}

/** Shown whenever somebody asks for a document's versions. */
export default function DocVersionHistoryPanel() {
  // The store decides whether the dialog is there: a set docId shows it, and close is expected to
  // take the id away. The list inside is the same one DocumentView offers as a pane.
  const { docId, close } = useDocHistoryStore()
  if (!docId) return null
  return (
    <ModalDialog label="Version history" className={styles.sheet} onClose={close}>
      <header>
        <h2>Version history</h2>
        <IconButton icon="close" label="Close" small onClick={close} />
      </header>
      <VersionList docId={docId} />
    </ModalDialog>
  )
}

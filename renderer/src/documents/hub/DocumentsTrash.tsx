// Documents in the trash, to bring back or to delete for good.
import { useEffect, useState } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import styles from './DocumentsView.module.css'
import { faceOf } from './kinds.ts'

interface Props {
  startsOpen: boolean
  isListed(document: DocumentMeta): boolean
  onFault(sentence: string): void
}

export function DocumentsTrash({ startsOpen, isListed, onFault }: Props) {
  const trashed = useDocumentsStore((state) => state.trashed).filter(isListed)
  const [open, setOpen] = useState(startsOpen)
  const [isUnread, setUnread] = useState(false)
  const { restore, purge, refreshTrashed } = useDocumentsStore.getState()
  const read = () =>
    refreshTrashed().then(
      () => setUnread(false),
      (error: unknown) => {
        console.error('[documents] the trash could not be read', error)
        setUnread(true)
      },
    )
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => void read(), [])
  // An empty trash would say that what was deleted is gone.
  if (isUnread) {
    return (
      <p className={styles.trash} role="alert">
        The trash could not be read. What is in it is still there.{' '}
        <Button small onClick={read}>
          Try again
        </Button>
      </p>
    )
  }
  if (!trashed.length) return null
  const deleteForever = async (id: string, title: string) => {
    const sure = await askToConfirm({
      title: `Delete "${title}" forever?`,
      body: 'This removes it permanently, including from the cloud mirror. It cannot be undone.',
      confirmLabel: 'Delete forever',
      danger: true,
    })
    if (sure) await purge(id).catch(() => onFault('The document could not be deleted.'))
  }
  return (
    <section className={styles.trash}>
      <button type="button" aria-expanded={open} className={styles.fold} onClick={() => setOpen(!open)}>
        <SymbolIcon name={open ? 'expand_more' : 'chevron_right'} size={16} />
        Trash ({trashed.length})
      </button>
      {open && (
        <div className={styles.grid}>
          {trashed.map(({ id, docType, title }) => (
            <article key={id} className={styles.card}>
              <span className={styles.gone}>
                <SymbolIcon name={faceOf(docType).icon} size={20} />
                <span className={styles.words}>
                  <s>{title || 'Untitled'}</s>
                  <small>In trash</small>
                </span>
              </span>
              <Button
                small
                data-testid="doc-restore"
                onClick={() => restore(id).catch(() => onFault('The document could not be restored.'))}
              >
                Restore
              </Button>
              <Button small tone="plain" data-testid="doc-purge" onClick={() => deleteForever(id, title || 'Untitled')}>
                Delete forever
              </Button>
            </article>
          ))}
        </div>
      )}
    </section>
  )
}

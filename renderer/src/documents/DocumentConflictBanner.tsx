// Two versions of a document, and the user decides which one stays.
import type { Document } from '../../../shared/records/document.ts'
import { Button } from '../lib/kit/Button.tsx'
import styles from './DocumentConflictBanner.module.css'

/**
 * The banner keeps no state and decides nothing; each button just reports a choice, and the caller
 * carries it out and takes the banner away.
 */
interface DocumentConflictBannerProps {
  theirs: Pick<Document, 'title'>
  onTheirs: () => void
  onMine: () => void
  onCopy: () => void
  busy?: boolean
}

/**
 * busy disables all three buttons at once, so a second choice cannot be made while the first is
 * being carried out. A stored title that is empty is read out as “Untitled”.
 */
export function DocumentConflictBanner({ theirs, onTheirs, onMine, onCopy, busy = false }: DocumentConflictBannerProps) {
  return (
    <div role="alert" className={styles.banner} data-testid="document-conflict">
      <p>
        Changed elsewhere. Your edit has <b>not</b> been saved, and nothing has been overwritten.
        <span className={styles.unseen}> The stored version is titled {theirs.title || 'Untitled'}.</span>
      </p>
      <Button small disabled={busy} onClick={onTheirs}>
        Reload theirs
      </Button>
      <Button small disabled={busy} onClick={onMine}>
        Keep mine
      </Button>
      <Button small tone="primary" disabled={busy} onClick={onCopy}>
        Save mine as a copy
      </Button>
    </div>
  )
}

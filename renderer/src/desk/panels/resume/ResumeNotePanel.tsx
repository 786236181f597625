// The note of where the user left off on a desk, written from what stands there.
import { useState } from 'react'
import { isObject } from '../../../../../shared/records/common.ts'
import type { Node } from '../../../../../shared/records/node.ts'
import { Prose } from '../../../assistant/index.ts'
import { api } from '../../../lib/api/index.ts'
import { formatMoment } from '../../../lib/dates.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import styles from './ResumeNotePanel.module.css'

const FAILED = 'Generation failed'

/** Links would lead away from the desk; their words stay. */
const withoutLinks = { wordsOnly: true }

export function ResumeNotePanel({ task, onClose }: { task: Node; onClose: () => void }) {
  const { id, title, resumeMarkdown: note, resumeUpdatedAt } = task
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const generate = async () => {
    if (busy) return
    setBusy(true)
    setError(null)
    try {
      await flushDrafts()
      const answer: unknown = await api.resume.generate(id)
      const { ok, markdown, error: reason } = isObject(answer) ? answer : {}
      if (ok !== true || typeof markdown !== 'string' || !markdown.trim()) {
        return setError(typeof reason === 'string' && reason ? reason : FAILED)
      }
      await useNodeStore.getState().update(id, { resumeMarkdown: markdown, resumeUpdatedAt: Date.now() })
    } catch (reason) {
      setError((reason instanceof Error && reason.message) || FAILED)
    } finally {
      setBusy(false)
    }
  }
  return (
    <Dialog
      title={`Resume — ${title || 'Untitled desk'}`}
      width={520}
      testId="resume-panel"
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" keys="Esc" onClick={onClose} />}
      actions={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button tone="primary" icon={busy ? 'hourglass_top' : 'auto_awesome'} disabled={busy} onClick={() => void generate()}>
            {busy ? 'Generating…' : note ? 'Regenerate' : 'Generate resume'}
          </Button>
        </>
      }
    >
      {resumeUpdatedAt && <p className={styles.time}>Updated {formatMoment(resumeUpdatedAt)}</p>}
      {note ? (
        <Prose markdown={note} style={withoutLinks} className={styles.note} />
      ) : (
        <EmptyState icon="description" title="No resume saved yet for this desk.">
          Generate one to capture where you are right now.
        </EmptyState>
      )}
      {error && (
        <p className={styles.error} role="alert">
          <b>Generation failed:</b> {error}
        </p>
      )}
    </Dialog>
  )
}

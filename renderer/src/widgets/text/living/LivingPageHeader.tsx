// The strip above a living page: what it tells about, how fresh it is, and how to stop it.
import { formatTimeAgo } from '../../../../../shared/timeAgo.ts'
import { AiRouteNote } from '../../../aiRuntime/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import styles from './living.module.css'
import { QueryField } from './QueryField.tsx'

export interface LivingPageHeaderProps {
  query: string
  editingQuery: boolean
  queryDraft: string
  setQueryDraft: (text: string) => void
  onStartEdit: () => void
  onCommitEdit: () => void
  onCancelEdit: () => void
  generatedAt: number | null
  paused: boolean
  busy: boolean
  error: string
  onRegenerate: () => void
  onTogglePause: () => void
  onConvertToManual: () => void
}

export function LivingPageHeader(props: LivingPageHeaderProps) {
  const { query, editingQuery, queryDraft, generatedAt, paused, busy, error } = props
  const status = busy ? 'regenerating…' : paused ? 'paused' : generatedAt ? `updated ${formatTimeAgo(generatedAt)}` : 'not written yet'
  return (
    <div className={styles.head} data-no-drag>
      <div className={styles.line}>
        <div className={styles.about}>
          <p className={styles.status} data-tip={generatedAt ? new Date(generatedAt).toLocaleString() : 'Never generated'}>
            Living page · {status}
          </p>
          {editingQuery ? (
            <QueryField
              value={queryDraft}
              placeholder="What should this page summarize?"
              onChange={props.setQueryDraft}
              onCommit={props.onCommitEdit}
              onCancel={props.onCancelEdit}
            />
          ) : (
            <button type="button" className={styles.query} data-tip="Click to edit the query" onClick={props.onStartEdit}>
              {query || '(no query — click to set one)'}
            </button>
          )}
        </div>
        {query && (
          <>
            <IconButton
              small
              icon={busy ? 'hourglass_top' : 'refresh'}
              label="Regenerate now"
              disabled={busy}
              className={busy ? styles.busy : undefined}
              onClick={props.onRegenerate}
            />
            <IconButton
              small
              icon={paused ? 'play_arrow' : 'pause'}
              label={paused ? 'Resume auto-updates' : 'Pause auto-updates'}
              onClick={props.onTogglePause}
            />
            <IconButton
              small
              icon="edit_document"
              label="Convert to manual page (stop auto-updates, make editable)"
              onClick={props.onConvertToManual}
            />
          </>
        )}
      </div>
      {query && <AiRouteNote feature="summaries" />}
      <LivingError text={error} />
    </div>
  )
}

export const LivingError = ({ text }: { text: string }) =>
  text && (
    <p className={styles.error} role="alert">
      <SymbolIcon name="info" size={14} />
      {text}
    </p>
  )

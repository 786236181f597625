// What a pane offers while nothing is in it yet: something new, or a document that exists already.
import { useEffect, useMemo, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { findNamed } from '../../../lib/page/FindField.tsx'
import { DocTypeIcon } from '../../../lib/services/DocTypeIcon.tsx'
import { useDocumentsStore } from '../../../lib/stores/documents.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { isKindReady } from '../../../lib/widgetBodies.ts'
import { docTypeOfKind } from '../../../lib/widgetFrame/bodyHelpers.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { createFocusWidget, openDocumentOnDesk } from './createFocusWidget.ts'
import styles from './FocusAddPanel.module.css'

const KINDS = ['page', 'doc', 'sheet', 'slides', 'map', 'design', 'draw']
const MOST = 40

export function FocusAddPanel({ onOpenWidget }: { onOpenWidget: (widgetId: string) => void }) {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const list = useDocumentsStore((state) => state.list)
  const [query, setQuery] = useState('')
  const [running, setRunning] = useState<string | null>(null)
  const [error, setError] = useState('')
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .catch(() => {})
  }, [])
  const documents = useMemo(() => {
    const own = list.filter(({ docType, archived }) => !archived && docTypeOfKind(docType) && isKindReady(docType))
    return own.sort((a, b) => b.updatedAt - a.updatedAt)
  }, [list])
  const shown = findNamed(documents, query, ({ title }) => title).slice(0, MOST)
  const isOff = !deskId || running !== null

  const run = async (job: string, act: 'create' | 'open', work: () => Promise<Widget | null>) => {
    setError('')
    setRunning(job)
    try {
      const widget = await work()
      if (widget) onOpenWidget(widget.id)
      else setError(`Could not ${act} that here.`)
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || `Could not ${act} that.`)
    } finally {
      setRunning(null)
    }
  }
  return (
    <div className={styles.panel}>
      <div className={styles.inner}>
        <h2>Add to this desk</h2>
        <p className={styles.quiet}>Create something new or open an existing document — it opens right here.</p>
        {!deskId && <p className={styles.notice}>Open a desk first — new documents come onto the desk that is open.</p>}
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
        <h3>Create new</h3>
        <div className={styles.kinds}>
          {KINDS.filter(isKindReady).map((kind) => {
            const entry = findWidgetKind(kind)
            const isRunning = running === kind
            return (
              <button
                key={kind}
                type="button"
                disabled={isOff}
                data-tip={entry?.hint}
                data-testid={`focus-add-${kind}`}
                onClick={() => void run(kind, 'create', () => createFocusWidget(kind, deskId))}
              >
                <SymbolIcon
                  name={isRunning ? 'hourglass_top' : (entry?.icon ?? 'apps')}
                  size={22}
                  className={isRunning ? styles.running : ''}
                  style={toneStyle(entry?.tone)}
                />
                {entry?.label ?? kind}
              </button>
            )
          })}
        </div>
        <h3>Open existing</h3>
        {documents.length > 0 && (
          <input
            type="search"
            className="zv-field"
            placeholder="Search documents"
            aria-label="Search documents"
            value={query}
            disabled={!deskId}
            onChange={(event) => setQuery(event.target.value)}
          />
        )}
        {!documents.length && <p className={styles.quiet}>No documents yet — create one above and it'll show up here.</p>}
        {documents.length > 0 && !shown.length && <p className={styles.quiet}>Nothing matches "{query.trim()}".</p>}
        <ul className={styles.documents}>
          {shown.map((document) => (
            <li key={document.id}>
              <button
                type="button"
                disabled={isOff}
                onClick={() => void run(document.id, 'open', () => openDocumentOnDesk(document, deskId))}
              >
                <DocTypeIcon type={document.docType} />
                <span>{document.title || 'Untitled'}</span>
                <small>{findWidgetKind(document.docType)?.label ?? document.docType}</small>
                <SymbolIcon name={running === document.id ? 'hourglass_top' : 'arrow_forward'} size={16} />
              </button>
            </li>
          ))}
        </ul>
      </div>
    </div>
  )
}

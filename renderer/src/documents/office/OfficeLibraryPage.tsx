// The library of the office home: what was opened last, starred, shared and thrown away, and the templates.
import { type DragEvent, type ReactNode, useEffect, useState } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { formatNearDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useShareLinkStore } from '../../sharing/index.ts'
import { EditedAgo } from '../hub/EditedAgo.tsx'
import { faceOf } from '../hub/kinds.ts'
import styles from './OfficeHome.module.css'
import { TemplateCards } from './TemplateCards.tsx'

export type LibraryPage = 'recent' | 'starred' | 'shared' | 'templates' | 'trash'
export type OfficeDocument = Pick<DocumentMeta, 'id' | 'title' | 'docType' | 'updatedAt'>
type DragProps = (document: OfficeDocument) => { draggable: boolean; onDragStart: (event: DragEvent) => void }

export interface OfficeLibraryPageProps {
  page: LibraryPage
  docs: readonly OfficeDocument[]
  starred: ReadonlySet<string>
  onOpen: (id: string) => void
  onToggleStar: (id: string) => void
  dragProps: DragProps
}

export const LibraryEmptyState = ({ icon, title, hint }: { icon: string; title: string; hint: string }) => (
  <EmptyState icon={icon} title={title}>
    {hint}
  </EmptyState>
)

export function StarButton({ document, starred, onToggle }: { document: OfficeDocument; starred: boolean; onToggle: () => void }) {
  return (
    <IconButton
      small
      icon="star"
      filled={starred}
      className={starred ? styles.starred : undefined}
      label={starred ? 'Unstar' : 'Star'}
      aria-description={document.title || 'Untitled'}
      aria-pressed={starred}
      onClick={onToggle}
    />
  )
}

interface CardProps {
  doc: OfficeDocument
  starred: boolean
  onOpen: () => void
  onToggleStar: () => void
  dragProps: DragProps
}
export function LibraryDocCard({ doc, starred, onOpen, onToggleStar, dragProps }: CardProps) {
  const { icon, tone } = faceOf(doc.docType)
  return (
    <li className={styles.card} {...dragProps(doc)}>
      <button type="button" onClick={onOpen}>
        <SymbolIcon name={icon} size={20} style={{ color: `var(--tone-${tone})` }} />
        <b>{doc.title || 'Untitled'}</b>
        <small>
          <EditedAgo time={doc.updatedAt} />
        </small>
      </button>
      <StarButton document={doc} starred={starred} onToggle={onToggleStar} />
    </li>
  )
}

/** Documents that follow each other and share a day. */
function groupByDay(docs: readonly OfficeDocument[]): { label: string; docs: OfficeDocument[] }[] {
  const groups: { label: string; docs: OfficeDocument[] }[] = []
  for (const doc of docs.toSorted((a, b) => b.updatedAt - a.updatedAt)) {
    const label = formatNearDay(doc.updatedAt)
    const last = groups.at(-1)
    if (last?.label === label) last.docs.push(doc)
    else groups.push({ label, docs: [doc] })
  }
  return groups
}

const SHARED: Partial<Record<string, string>> = { folder: 'Room', task: 'Desk', file: 'File' }

function SharedPage() {
  const inbox = useShareLinkStore((state) => state.inbox)
  useEffect(() => void useShareLinkStore.getState().refresh().catch(console.warn), [])
  if (!inbox.length) {
    return (
      <LibraryEmptyState
        icon="group"
        title="Nothing shared with you yet"
        hint="When someone shares a desk or a folder with you, it appears here with who sent it."
      />
    )
  }
  return (
    <ul className={styles.table}>
      {inbox.map(({ id, kind, fromHandle, acceptedAt }) => (
        <li key={id}>
          <button type="button" className={styles.into} onClick={useViewStore.getState().goShared}>
            <SymbolIcon name="folder_shared" size={18} />
            <b>{SHARED[kind] ?? 'Work widget'}</b>
            <small>{fromHandle ? `from ${fromHandle}` : ''}</small>
            <small>
              <EditedAgo time={acceptedAt} />
            </small>
          </button>
        </li>
      ))}
    </ul>
  )
}

function TrashPage() {
  const trashed = useDocumentsStore((state) => state.trashed)
  const [state, setState] = useState<'loading' | 'there' | 'failed'>('loading')
  const [busy, setBusy] = useState<string | null>(null)
  const [fault, setFault] = useState('')
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refreshTrashed()
      .then(
        () => setState('there'),
        () => setState('failed'),
      )
  }, [])
  if (state === 'loading') return <p className={styles.quiet}>Loading…</p>
  if (state === 'failed') {
    return (
      <LibraryEmptyState
        icon="error"
        title="The trash could not be read"
        hint="Your documents are still there. Open this page again in a moment."
      />
    )
  }
  if (!trashed.length) {
    return <LibraryEmptyState icon="delete" title="Trash is empty" hint="Deleted documents rest here until you remove them for good." />
  }
  const { restore, purge } = useDocumentsStore.getState()
  const run = async (id: string, act: () => Promise<void>, otherwise: string) => {
    setBusy(id)
    setFault('')
    await act().catch(() => setFault(otherwise))
    setBusy(null)
  }
  const deleteForever = async (id: string, title: string) => {
    const sure = await askToConfirm({
      title: `Delete "${title}" forever?`,
      body: 'This removes it permanently, including from the cloud mirror. It cannot be undone.',
      confirmLabel: 'Delete forever',
      danger: true,
    })
    if (sure) await run(id, () => purge(id), 'The document could not be deleted.')
  }
  return (
    <>
      {fault && <p role="alert">{fault}</p>}
      <ul className={styles.table}>
        {trashed.map(({ id, docType, title }) => (
          <li key={id} className={styles.gone}>
            <SymbolIcon name={faceOf(docType).icon} size={18} />
            <b>{title || 'Untitled'}</b>
            <Button small disabled={busy === id} onClick={() => run(id, () => restore(id), 'The document could not be restored.')}>
              Restore
            </Button>
            <Button small tone="plain" disabled={busy === id} onClick={() => deleteForever(id, title || 'Untitled')}>
              Delete forever
            </Button>
          </li>
        ))}
      </ul>
    </>
  )
}

export function OfficeLibraryPage({ page, docs, starred, onOpen, onToggleStar, dragProps }: OfficeLibraryPageProps) {
  const cards = (shown: readonly OfficeDocument[]): ReactNode => (
    <ul className={styles.cards}>
      {shown.map((doc) => (
        <LibraryDocCard
          key={doc.id}
          doc={doc}
          starred={starred.has(doc.id)}
          onOpen={() => onOpen(doc.id)}
          onToggleStar={() => onToggleStar(doc.id)}
          dragProps={dragProps}
        />
      ))}
    </ul>
  )
  switch (page) {
    case 'recent':
      if (!docs.length) {
        return (
          <LibraryEmptyState
            icon="schedule"
            title="Nothing opened yet"
            hint="Documents you create or open will be listed here, newest first."
          />
        )
      }
      return groupByDay(docs).map(({ label, docs: shown }) => (
        <section key={label}>
          <h2 className={styles.heading}>{label}</h2>
          {cards(shown)}
        </section>
      ))
    case 'starred': {
      const kept = docs.filter(({ id }) => starred.has(id))
      if (kept.length) return cards(kept)
      return (
        <LibraryEmptyState
          icon="star"
          title="Nothing starred"
          hint="Star a document from any list and it will be kept here, so the few you return to are never buried."
        />
      )
    }
    case 'shared':
      return <SharedPage />
    case 'templates':
      return <TemplateCards />
    case 'trash':
      return <TrashPage />
  }
}

// The first page of the office: its applications, what was written last, and the library.
import { type DragEvent, useEffect, useState } from 'react'
import { EntityTile } from '../../lib/catalogue/EntityTile.tsx'
import { readySections } from '../../lib/catalogue/readySections.ts'
import { findProduct } from '../../lib/catalogue/suite.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { writeDocumentDrag } from '../../lib/services/dragTypes.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useShareLinkStore } from '../../sharing/index.ts'
import { EditedAgo } from '../hub/EditedAgo.tsx'
import { faceOf } from '../hub/kinds.ts'
import { kindOfDocument } from '../kinds.ts'
import styles from './OfficeHome.module.css'
import { type LibraryPage, type OfficeDocument, OfficeLibraryPage, StarButton } from './OfficeLibraryPage.tsx'
import { OfficeNavCountLink, OfficeNavLink } from './OfficeNav.tsx'
import { useStarredDocuments } from './starred.ts'

const MOST_RECENT = 8
/** Those that make documents; the sidebar has the tools beside them. */
const MAKERS = ['docs', 'sheets', 'slides', 'diagrams', 'design', 'draw']

const dragProps = ({ id, docType, title }: OfficeDocument) => ({
  draggable: true,
  onDragStart: (event: DragEvent) => writeDocumentDrag(event.dataTransfer, { documentId: id, docType, title: title || 'Untitled' }),
})

function AppsGrid() {
  const apps = readySections('office').filter(({ key }) => MAKERS.includes(key))
  return (
    <ul className={styles.apps}>
      {apps.map(({ key, label, icon, tone }) => (
        <li key={key}>
          <button type="button" onClick={() => useViewStore.getState().goOffice(key)}>
            <span style={toneStyle(tone)}>
              <EntityTile kind="app" id={key} fallback={icon} />
            </span>
            <span>
              <b>{label}</b>
              <small>{findProduct(key)?.tagline}</small>
            </span>
          </button>
        </li>
      ))}
    </ul>
  )
}

function RecentTable({ docs, starred }: { docs: readonly OfficeDocument[]; starred: ReadonlySet<string> }) {
  const remove = (id: string) =>
    useDocumentsStore
      .getState()
      .remove(id)
      .catch(() => showNotice({ text: 'The document could not be moved to the trash.', icon: 'error' }))
  return (
    <ul className={styles.table}>
      {docs.map((doc) => (
        <li key={doc.id} {...dragProps(doc)}>
          <button type="button" className={styles.into} onClick={() => useViewStore.getState().goDocument(doc.id)}>
            <SymbolIcon name={faceOf(doc.docType).icon} size={18} style={{ color: `var(--tone-${faceOf(doc.docType).tone})` }} />
            <b>{doc.title || 'Untitled'}</b>
            <small>{kindOfDocument(doc.docType).label}</small>
            <small>
              <EditedAgo time={doc.updatedAt} />
            </small>
          </button>
          <StarButton document={doc} starred={starred.has(doc.id)} onToggle={() => useStarredDocuments.getState().toggle(doc.id)} />
          <IconButton small icon="delete" label="Delete" aria-description={doc.title || 'Untitled'} onClick={() => remove(doc.id)} />
        </li>
      ))}
    </ul>
  )
}

export default function OfficeHome() {
  const [page, setPage] = useState<LibraryPage | 'home'>('home')
  const list = useDocumentsStore((state) => state.list)
  const [state, setState] = useState<'loading' | 'there' | 'failed'>(list.length ? 'there' : 'loading')
  const { ids: starred, toggle } = useStarredDocuments()
  const shared = useShareLinkStore((store) => store.inbox.length)
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .then(
        () => setState('there'),
        () => setState('failed'),
      )
  }, [])
  const docs = list.filter(({ docType, archived }) => docType !== 'widget' && !archived)
  const link = (target: LibraryPage | 'home') => ({ current: page === target, onClick: () => setPage(target) })
  return (
    <div className={styles.page} data-testid="office-home">
      <PageHeader title="OmbrixOffice" subtitle="Write, calculate, draw and present. Everything opens beside the work it belongs to." />
      <div className={styles.columns}>
        <nav aria-label="Library">
          <OfficeNavLink icon="home" label="Home" {...link('home')} />
          <OfficeNavLink icon="schedule" label="Recent" {...link('recent')} />
          <OfficeNavCountLink icon="star" label="Starred" count={docs.filter(({ id }) => starred.has(id)).length} {...link('starred')} />
          <OfficeNavCountLink icon="group" label="Shared with me" count={shared} {...link('shared')} />
          <OfficeNavLink icon="dashboard_customize" label="Templates" {...link('templates')} />
          <OfficeNavLink icon="delete" label="Trash" {...link('trash')} />
        </nav>
        <div className={styles.content}>
          {page === 'home' && <AppsGrid />}
          {page === 'home' && docs.length > 0 && (
            <>
              <h2 className={styles.heading}>Recent</h2>
              <RecentTable docs={docs.slice(0, MOST_RECENT)} starred={starred} />
            </>
          )}
          {state === 'failed' && (
            <EmptyState icon="error" title="Your documents could not be read">
              They are still there. Open this page again in a moment.
            </EmptyState>
          )}
          {page !== 'home' && state === 'there' && (
            <OfficeLibraryPage
              page={page}
              docs={docs}
              starred={starred}
              onOpen={useViewStore.getState().goDocument}
              onToggleStar={toggle}
              dragProps={dragProps}
            />
          )}
        </div>
      </div>
    </div>
  )
}

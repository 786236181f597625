// The full page of one document: its head, and the editor of its type.
import { Suspense, useCallback, useEffect, useMemo, useState } from 'react'
import type { DocType } from '../../../shared/records/document.ts'
import { createDocumentActions } from '../lib/documents/actions.ts'
import { documentEditorOf } from '../lib/documents/editors.tsx'
import { ErrorBoundary } from '../lib/error/ErrorBoundary.tsx'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { DocumentChatButton } from '../lib/services/DocumentChatButton.tsx'
import { openShareDialog } from '../lib/services/shareDialog.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useCalm } from '../lib/unsaved.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import type { View } from '../lib/view/views.ts'
import { DocFiledInChip } from './DocFiledInChip.tsx'
import { DocumentConflictBanner } from './DocumentConflictBanner.tsx'
import styles from './DocumentView.module.css'
import { VersionList } from './DocVersionHistory.tsx'
import { kindOfDocument } from './kinds.ts'
import { TitleField } from './TitleField.tsx'

interface DocumentViewProps {
  documentId: string
  /**
   * When given, it replaces the whole search for a former place, and the back button is labelled
   * “OmbrixOffice”.
   */
  onBack?: () => void
}

/** Where somebody was before this document and those that were looked at beside it. */
const placeBefore = (): View | undefined =>
  useViewStore.getState().past.findLast((view) => view.kind !== 'document' && !(view.kind === 'office' && view.doc))
/**
 * Without a former view the type decides, in step with the fallbacks in back: 'design' gives
 * “OmbrixDesign”, 'draw' gives “OmbrixDraw”, any other type “Documents”. A view kind that is not
 * in the table reads “where you were”.
 */
function nameOfPlace(view: View | undefined, docType: DocType): string {
  const kind = view?.kind ?? (docType === 'design' || docType === 'draw' ? docType : 'documents')
  const names: Partial<Record<View['kind'], string>> = {
    design: 'OmbrixDesign',
    draw: 'OmbrixDraw',
    documents: 'Documents',
    home: 'Home',
    task: 'the desk',
  }
  return names[kind] ?? 'where you were'
}

/**
 * The catch turns a failure into a notice, so the title field can commit without waiting or
 * handling errors.
 */
const rename = (id: string, title: string) =>
  useDocumentsStore
    .getState()
    .renameById(id, title)
    .catch(() => showNotice({ text: 'The name was not changed.', icon: 'warning' }, 8000))

/**
 * The page owns no document data. It asks the store to open the id, draws whatever the store holds
 * as active, and sends edits back through saveBody and rename; SaveState and Conflict read the
 * same store for themselves.
 */
export function DocumentView({ documentId, onBack }: DocumentViewProps) {
  // Null while the store still holds another document, so a switch shows the loading line rather
  // than the old body under the new id.
  const active = useDocumentsStore((state) => (state.active?.id === documentId ? state.active : null))
  const missing = useDocumentsStore((state) => state.missing === documentId)
  // Part of the editor's key and of the error boundary's resetKey. A new epoch therefore builds
  // the editor afresh from active.body and clears a caught error, while a render with the same
  // epoch keeps the mounted editor and its state.
  const bodyEpoch = useDocumentsStore((state) => state.bodyEpoch)

  useEffect(() => {
    const { open, close } = useDocumentsStore.getState()
    void open(documentId)
    // React calls close before the effect runs for another id, and when the page goes, so each
    // open is paired with a close.
    return close
  }, [documentId])

  const docType = active?.docType
  // Taken once at mount and kept, so moving on to another document in the same page does not
  // change where back leads. Documents, and office views with a document in them, are passed over
  // when looking for the place.
  const [cameFrom] = useState(placeBefore)
  // onBack comes first, then the remembered view, then the home of the document's type. While the
  // document is missing docType is undefined, so the last fallback is goDocuments.
  const back = useCallback(() => {
    if (onBack) return onBack()
    const { go, goDesign, goDocuments, goDraw } = useViewStore.getState()
    if (cameFrom) go(cameFrom)
    else if (docType === 'design') goDesign()
    else if (docType === 'draw') goDraw()
    else goDocuments()
  }, [onBack, docType, cameFrom])
  // The type is known once the document has loaded; until then this is undefined.
  const documentOps = useMemo(
    () =>
      docType &&
      createDocumentActions({
        id: documentId,
        docType,
        // Read from the store at the moment of use, so a rename is seen without making the actions
        // anew.
        title: () => useDocumentsStore.getState().active?.title ?? '',
        onOpen: (id) => useViewStore.getState().goDocument(id),
        onTrashed: () => useViewStore.getState().goDocuments(),
      }),
    [documentId, docType],
  )
  // The id travels with the body, so a change stays tied to the document this editor was made for.
  const onChange = useCallback((body: unknown) => useDocumentsStore.getState().saveBody(body, documentId), [documentId])
  // Memoized so the editor gets the same array on each render until the document changes.
  const panes = useMemo(
    () => [{ id: 'history', title: 'History', icon: 'history', render: () => <VersionList docId={documentId} /> }],
    [documentId],
  )

  // Every hook has to stand above this line, because React needs the same hooks in the same order
  // whether or not the document is there.
  if (!active) {
    return missing ? (
      <EmptyState icon="description" title="This document is not here any more" action={<Button onClick={back}>Go to Documents</Button>}>
        It may lie in the trash, or was deleted on another device.
      </EmptyState>
    ) : (
      <div className={styles.view}>
        <p className={styles.loading}>Loading…</p>
      </div>
    )
  }
  const kind = kindOfDocument(active.docType)
  // Undefined for a type without a registered editor; the page then keeps its head and shows a
  // note in place of the editor, and the body is left alone.
  const Editor = documentEditorOf(active.docType)?.component
  const backTo = onBack ? 'OmbrixOffice' : nameOfPlace(cameFrom, active.docType)
  return (
    <div className={styles.view} data-testid="document-view">
      <header className={styles.head}>
        <IconButton icon="arrow_back" label={`Back to ${backTo}`} data-testid="document-back" onClick={back} />
        <span data-tip={kind.label} className={styles.kind} style={{ color: `var(--tone-${kind.tone})` }}>
          <SymbolIcon name={kind.icon} size={20} />
        </span>
        <TitleField
          key={documentId}
          title={active.title}
          placeholder={`Untitled ${kind.label.toLowerCase()}`}
          onCommit={(title) => void rename(documentId, title)}
          newId={active.docType === 'map' ? documentId : undefined}
        />
        <DocFiledInChip documentId={documentId} compact />
        <SaveState />
        <span className={styles.grow} />
        <DocumentChatButton id={documentId} title={active.title} />
        <Button
          icon="group_add"
          aria-label="Share this file"
          data-tip="Share this file"
          onClick={() => openShareDialog({ kind: 'document', id: documentId, title: active.title || 'Document' })}
        >
          Share
        </Button>
      </header>
      <Conflict documentId={documentId} />
      <div className={styles.editor}>
        <ErrorBoundary scope="screen" resetKey={`${documentId} ${bodyEpoch}`}>
          <Suspense fallback={<Skeleton className={styles.bones} lines={8} />}>
            {Editor ? (
              <Editor
                key={`${documentId} ${bodyEpoch}`}
                documentId={documentId}
                body={active.body}
                title={active.title}
                onChange={onChange}
                documentOps={documentOps}
                panes={panes}
              />
            ) : (
              <EmptyState className={styles.nothing} icon={kind.icon} title={`${kind.all} cannot be edited in this version`}>
                Everything in it is kept as it is.
              </EmptyState>
            )}
          </Suspense>
        </ErrorBoundary>
      </div>
    </div>
  )
}

/**
 * One state is shown at a time: a conflict hides the label, a failure comes before saving, and
 * “Saved” is what remains when none of these holds. All hooks run before the first return.
 */
function SaveState() {
  const saving = useCalm(useDocumentsStore((state) => state.saving))
  const failed = useDocumentsStore((state) => state.saveError)
  // The banner says what became of the last change.
  const clashes = useDocumentsStore((state) => state.conflict !== null)
  if (clashes) return null
  if (failed) {
    const tip = 'The last change could not be saved to disk. Your edits are still here; they will be retried when you next type.'
    return (
      <span role="status" className={styles.failed} data-tip={tip} data-testid="document-state">
        Couldn’t save
      </span>
    )
  }
  return (
    <span role="status" className={styles.state} data-testid="document-state">
      {saving ? 'Saving' : 'Saved'}
    </span>
  )
}

function Conflict({ documentId }: { documentId: string }) {
  const conflict = useDocumentsStore((state) => state.conflict)
  // The store keeps a single conflict, which may belong to another document. With no conflict at
  // all the id is undefined and differs as well.
  if (conflict?.id !== documentId) return null
  // Returns a click handler for the given choice; the store is looked up when the button is
  // pressed.
  const resolve = (choice: 'theirs' | 'mine' | 'copy') => () => void useDocumentsStore.getState().resolveConflict(choice)
  return <DocumentConflictBanner theirs={conflict.theirs} onTheirs={resolve('theirs')} onMine={resolve('mine')} onCopy={resolve('copy')} />
}

// An office document on a desk, in its own editor.
import { type MouseEvent, Suspense, useMemo } from 'react'
import { DOC_TYPES, type DocType } from '../../../shared/records/document.ts'
import { createDocumentActions } from '../lib/documents/actions.ts'
import { documentEditorOf } from '../lib/documents/editors.tsx'
import { DocumentHost } from '../lib/documents/newerBody.ts'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { useViewStore } from '../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../lib/widgetBodies.ts'
import { isEditableTarget } from '../lib/widgetFrame/bodyHelpers.ts'
import { usePresentation } from '../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../lib/widgetFrame/WidgetBodyFrame.tsx'
import { DocumentConflictBanner } from './DocumentConflictBanner.tsx'
import { kindOfDocument } from './kinds.ts'
import styles from './OfficeDocWidget.module.css'
import { IN_TRASH, useHostedDocument } from './useHostedDocument.ts'

/**
 * A widget kind that is not among DOC_TYPES is treated as 'doc'.
 */
const docTypeOf = (kind: string): DocType => DOC_TYPES.find((type) => type === kind) ?? 'doc'
/** The desk's own menu must not open over an editor; the menu for words does, as in the editor's own screen. */
const keepMenu = (event: MouseEvent) => isEditableTarget(event.target) || event.stopPropagation()

/**
 * Unlike DocumentView, this does not go through the store's active document: useHostedDocument
 * supplies the body, takes the changes and reports conflicts for this widget, so it does not
 * depend on which document is open as a page.
 */
export function OfficeDocWidget({ widget, inline }: WidgetBodyProps) {
  const docType = docTypeOf(widget.kind)
  const kind = kindOfDocument(docType)
  const { document, error, conflict, epoch, change, resolve, rename, host } = useHostedDocument(widget, docType, kind.label)
  // A presentation that is not editable turns the editor read-only, while the document is still
  // loaded and shown.
  const { editable } = usePresentation()
  const id = document?.id
  // Undefined until the document has an id. The title is captured from this render, so it has to
  // be among the dependencies, or the actions would go on using the old name after a rename.
  const documentOps = useMemo(
    () =>
      id === undefined
        ? undefined
        : createDocumentActions({
            id,
            docType,
            title: () => document?.title ?? '',
            onOpen: (other) => useViewStore.getState().goDocument(other),
            // The host hears of it as every other one does.
            onTrashed: () => undefined,
            onRenamed: rename,
          }),
    [id, docType, rename, document?.title],
  )
  // The component is looked up by type, and its key joins the document id with epoch: a change in
  // either mounts a new editor with the body at hand, and otherwise the running one is kept.
  const Editor = documentEditorOf(docType)?.component
  // The first case that holds wins: in the trash, another error, then a type without an editor. An
  // error thus hides the editor even if a document is loaded. When all is well this is false, and
  // either the loading line or the editor is drawn.
  const said =
    error === IN_TRASH
      ? { title: IN_TRASH, text: 'Restore it from Documents to use this work widget again.' }
      : error
        ? { title: error, text: '' }
        : !Editor && { title: `${kind.all} cannot be edited in this version`, text: 'Everything in it is kept as it is.' }
  // The frame takes the document's title as its label and falls back to the name of its kind while
  // loading or when the title is empty. The conflict banner is drawn independently of the rest, so
  // it can stand along with the editor or a message.
  return (
    <WidgetBodyFrame widget={widget} label={document?.title || kind.label} inline={inline} flush>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the desk's menu away */}
      <div className={styles.host} onContextMenu={keepMenu} data-hosted-document={id}>
        {said && (
          <EmptyState icon={kind.icon} title={said.title}>
            {said.text}
          </EmptyState>
        )}
        {!said && !document && <p className={styles.loading}>Loading {kind.label.toLowerCase()}…</p>}
        {!said && document && Editor && (
          <Suspense fallback={<p className={styles.loading}>Loading {kind.label.toLowerCase()}…</p>}>
            <DocumentHost value={host}>
              <Editor
                key={`${document.id} ${epoch}`}
                documentId={document.id}
                body={document.body}
                title={document.title}
                onChange={change}
                documentOps={documentOps}
                readOnly={!editable}
                onDesk
              />
            </DocumentHost>
          </Suspense>
        )}
        {conflict && (
          <DocumentConflictBanner
            theirs={conflict}
            onTheirs={() => resolve('theirs')}
            onMine={() => resolve('mine')}
            onCopy={() => resolve('copy')}
          />
        )}
      </div>
    </WidgetBodyFrame>
  )
}

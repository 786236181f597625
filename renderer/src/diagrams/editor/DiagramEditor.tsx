// The editor of diagrams: the open body inside the frame that all office editors have.
import { type DragEvent, useEffect, useMemo, useRef, useState } from 'react'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { diagramPageIndex } from '../../../../shared/diagrams/pages.ts'
import { isShapeId } from '../../../../shared/diagrams/registry.ts'
import type { MapBody } from '../../../../shared/diagrams/types.ts'
import { FILE_DRAG_TYPE } from '../../../../shared/interchange/fileDrag.ts'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import {
  EmbeddingDocument,
  isCatalogueDrag,
  keepHistory,
  recallHistory,
  resolveDroppedEmbed,
  SharedSteps,
  takeKeysFromNowhere,
  useLiveBody,
} from '../../editorKit/index.ts'
import { settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { providePrintRequest } from '../../lib/documents/actions.ts'
import type { DocumentEditorProps } from '../../lib/documents/editors.tsx'
import type { LiveEditing } from '../../lib/documents/liveEditing.ts'
import { useNewerBodies } from '../../lib/documents/newerBody.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { inputOf } from '../../lib/pastePayload/clipboardForms.ts'
import { followClipboard } from '../../lib/pastePayload/followClipboard.ts'
import { DIAGRAM_TYPE } from '../../lib/pastePayload/ownTypes.ts'
import { offerEditorCommands } from '../../lib/services/commandPalette.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { useEditorSnippets } from '../../snippets/index.ts'
import { diagramTarget, dropEntries } from '../actions/insertShapes.ts'
import { addImageFiles, copySelection, paste, printBody } from '../actions/interchange.ts'
import { addIcon, addShape } from '../actions/shapes.ts'
import { DiagramCanvas } from '../canvas/DiagramCanvas.tsx'
import { addWidget } from '../data/addWidget.ts'
import { DiagramFindPanel } from '../dialogs/DiagramFindPanel.tsx'
import { DiagramDialogs } from '../dialogs/Dialogs.tsx'
import { ICON_DRAG_TYPE, SHAPE_DRAG_TYPE } from '../panels/LibraryPanel.tsx'
import { buildDiagramCommands } from './commands.ts'
import type { DiagramContext } from './context.ts'
import { DiagramShell } from './DiagramShell.tsx'
import { DiagramSession, DiagramSessionProvider, type Step, useDiagram } from './session.ts'
import { leavePlace, takePlace } from './succession.ts'

const readLiveDiagram = (body: LiveEditing['body']) => keepSame(body, normalizeBody(body))

/** Moving about is no change of a diagram. */
const withoutViews = (body: MapBody): object => ({
  ...body,
  viewport: undefined,
  pages: body.pages?.map((page) => ({ ...page, viewport: undefined })),
})

const NO_PANES: NonNullable<DocumentEditorProps['panes']> = []

/** The page's clipboard events, while the focus is on the canvas. */
function useClipboard(session: DiagramSession): void {
  useEffect(() => {
    const take = (event: ClipboardEvent, run: (data: DataTransfer) => boolean) => {
      const isHere = session.camera.element !== null && document.activeElement === session.camera.element
      if (!isHere || !event.clipboardData || !run(event.clipboardData)) return
      event.preventDefault()
      event.stopPropagation()
    }
    return followClipboard({
      copy: (event) => take(event, (data) => copySelection(session, data, false)),
      cut: (event) => take(event, (data) => copySelection(session, data, !session.readOnly)),
      paste: (event) =>
        take(event, (data) => {
          // Read at once: the browser empties it when the event is over.
          const input = inputOf(data)
          void paste(session, { own: data.getData(DIAGRAM_TYPE), text: input.text, files: [...data.files], input })
          return true
        }),
    })
  }, [session])
}

export function DiagramEditor(props: DocumentEditorProps) {
  const { documentId, documentOps, readOnly = false, onDesk = false, single: singlePage = false, panes = NO_PANES, live } = props
  const latest = useRef(props)
  latest.current = props
  const [session] = useState(() => {
    const shown = live ? readLiveDiagram(live.body) : normalizeBody(props.body)
    const made = new DiagramSession(shown, {
      readOnly,
      onChange: (body: MapBody) => latest.current.onChange(body),
      ...(live
        ? { history: new SharedSteps<Step>(live, (step, body) => ({ ...step, body: readLiveDiagram(body) })) }
        : { earlier: recallHistory<Step>(documentId, withoutViews(shown)) }),
    })
    made.people = live?.people
    return made
  })
  useLiveBody(live, {
    take: (body) => session.takeIn(readLiveDiagram(body)),
    place: () => ({ page: session.place.pageId, items: [...session.state.selection.nodes] }),
    follow: (run) => session.store.subscribe(run),
    settle: () => session.commitTyping?.(),
    go({ page, items }) {
      session.gotoPage(diagramPageIndex(session.state.body, page))
      session.select({ nodes: new Set(items), edges: new Set() })
    },
  })
  const takeStored = (body: unknown) => session.takeStored(keepSame(session.state.body, normalizeBody(body)))
  useNewerBodies(documentId, live ? null : ({ body }) => takeStored(body))
  useClipboard(session)
  useEffect(() => (onDesk ? undefined : takeKeysFromNowhere(() => session.camera.element)), [session, onDesk])
  useEditorSnippets({
    of: session,
    title: props.title,
    noun: 'diagram',
    readOnly,
    host: 'diagram',
    target: () => diagramTarget(session),
  })
  useEffect(() => {
    const isSuccessor = takePlace(documentId, session)
    if (!isSuccessor && onDesk) session.view?.fit()
    else if (!isSuccessor) session.showPage()
    if (!onDesk && !isEditableTarget(document.activeElement)) session.focus()
    return () => {
      session.end()
      leavePlace(documentId, session)
      if (!session.readOnly && !latest.current.live) keepHistory(documentId, withoutViews(session.state.body), session.memory)
    }
  }, [session, onDesk, documentId])
  // Whoever merely looks at another window goes on typing afterwards; whoever quits does not.
  useEffect(
    () =>
      onFlush(() => {
        if (document.visibilityState === 'hidden' || !session.commitTyping) return
        session.commitTyping()
        return settleDocument(documentId)
      }),
    [session, documentId],
  )

  const context = useMemo<DiagramContext>(
    () => ({ session, readOnly, onDesk, singlePage, commands: buildDiagramCommands({ session, singlePage }) }),
    [session, readOnly, onDesk, singlePage],
  )
  const around = useMemo(() => [documentId], [documentId])
  useEffect(
    () =>
      offerEditorCommands(
        'Diagram',
        [...context.commands.values()].map(({ id, label, icon = 'schema', run }) => ({ id, label, icon, hint: '', run })),
        onDesk ? documentId : undefined,
      ),
    [context, onDesk, documentId],
  )
  useEffect(
    () =>
      documentOps &&
      providePrintRequest(documentId, () => ({
        app: 'diagram',
        title: latest.current.title || 'Untitled diagram',
        map: printBody(session),
      })),
    [documentId, documentOps, session],
  )

  const onDragOver = (event: DragEvent) => {
    const { types } = event.dataTransfer
    const isOurs =
      types.includes(SHAPE_DRAG_TYPE) || types.includes(ICON_DRAG_TYPE) || types.includes('Files') || types.includes(FILE_DRAG_TYPE)
    if (readOnly || !(isOurs || isCatalogueDrag(event.dataTransfer))) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
  }
  const onDrop = (event: DragEvent) => {
    const { dataTransfer: data } = event
    const [shape, icon] = [data.getData(SHAPE_DRAG_TYPE), data.getData(ICON_DRAG_TYPE)]
    const files = [...data.files].filter(({ type }) => type.startsWith('image/'))
    const isEmbed = isCatalogueDrag(data)
    const entries = data.getData(FILE_DRAG_TYPE)
    if (readOnly || !(shape || icon || files.length || isEmbed || entries)) return
    event.preventDefault()
    event.stopPropagation()
    const center = session.camera.onPage(event)
    if (isShapeId(shape)) addShape(session, shape, { center })
    else if (icon) addIcon(session, icon, center)
    else if (files.length) void addImageFiles(session, files, center)
    else if (entries) void dropEntries(session, entries, { at: center, alt: event.altKey, ownDocumentId: documentId })
    else {
      void resolveDroppedEmbed(data).then((widgetId) => {
        if (widgetId === `doc:${documentId}`) session.tell('A document cannot be put into itself.')
        else if (widgetId) return addWidget(session, widgetId, center)
      })
    }
    session.focus()
  }

  return (
    <DiagramSessionProvider value={session}>
      <EmbeddingDocument value={around}>
        <DiagramShell context={context} documentOps={documentOps} title={() => latest.current.title} panes={panes}>
          <DiagramCanvas context={context} onDrop={onDrop} onDragOver={onDragOver} />
          <Find session={session} />
        </DiagramShell>
      </EmbeddingDocument>
      <DiagramDialogs context={context} />
    </DiagramSessionProvider>
  )
}
export default DiagramEditor

function Find({ session }: { session: DiagramSession }) {
  const isOpen = useDiagram((state) => state.find)
  if (!isOpen) return null
  return (
    <DiagramFindPanel
      session={session}
      onClose={() => {
        session.store.setState({ find: false })
        session.focus()
      }}
    />
  )
}

// The drawing studio on the screen, as a page of its own, on a desk, or wherever else a drawing is edited.
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { EmbeddingDocument, isInDialog, useLiveBody } from '../../editorKit/index.ts'
import { settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { providePrintRequest } from '../../lib/documents/actions.ts'
import type { DocumentEditorProps } from '../../lib/documents/editors.tsx'
import { useNewerBodies } from '../../lib/documents/newerBody.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { offerEditorCommands } from '../../lib/services/commandPalette.ts'
import { useEditorSnippets } from '../../snippets/index.ts'
import { useDrawClipboard } from '../clipboard/useDrawClipboard.ts'
import { readHostBody } from '../core/bodies.ts'
import { keepDrawSteps, recallDrawSteps, takeDrawSteps } from '../core/keptSteps.ts'
import { allCommands } from '../core/registry.ts'
import { createDrawStudio, type DrawStudioController } from '../core/studio.ts'
import { contextMenuEntries } from '../menus/menus.ts'
import { drawTarget } from '../snippets/drawSnippets.ts'
import { DrawCanvas } from '../stage/DrawCanvas.tsx'
import type { DrawView } from '../stage/view.ts'
import { finishDrawnPath } from '../tools/penPath.ts'
import { DrawDialogs } from './DrawDialogs.tsx'
import { DrawShell } from './DrawShell.tsx'
import { createDrawServices } from './services.ts'
import { useStudioKeys } from './useStudioKeys.ts'

const NO_PANES: NonNullable<DocumentEditorProps['panes']> = []

function makeStudio(props: () => DocumentEditorProps, focus: () => void) {
  let studio: DrawStudioController
  const services = createDrawServices(props, () => studio, focus)
  studio = createDrawStudio(readHostBody(props().body), services, { readOnly: props().readOnly ?? false })
  recallDrawSteps(props().documentId, studio)
  return { studio, services }
}

export function DrawStudio(props: DocumentEditorProps) {
  const { documentId, onDesk = false, panes = NO_PANES } = props
  const latest = useRef(props)
  latest.current = props
  const root = useRef<HTMLDivElement>(null)
  const focus = useCallback(() => root.current?.querySelector<HTMLElement>('[data-draw-canvas]')?.focus({ preventScroll: true }), [])
  const [{ services, studio }] = useState(() => makeStudio(() => latest.current, focus))

  useLiveBody(props.live, {
    take: (body) => studio.fold(body),
    place: () => ({ page: studio.doc().activeArtboardId ?? '', items: [...studio.get().selection] }),
    follow: (run) => studio.store.subscribe(run),
    go: ({ items }) => studio.select(items),
  })
  useNewerBodies(documentId, props.live ? null : ({ body }) => studio.fold(body))
  useStudioKeys(root, studio, onDesk)
  useDrawClipboard(root, studio)
  useEditorSnippets({
    of: studio,
    title: props.title,
    noun: 'drawing',
    readOnly: props.readOnly ?? false,
    host: 'draw',
    target: () => drawTarget(studio),
  })
  // Before those around it close the document: a path that is only half drawn belongs to what is saved.
  useLayoutEffect(() => () => finishDrawnPath(studio), [studio])
  useEffect(() => {
    if (!onDesk && !isInDialog()) focus()
    return () => services.host.end()
  }, [services, focus, onDesk])
  useEffect(() => {
    takeDrawSteps(documentId)
    // What is just being typed or painted ends with the editor.
    return () => void studio.settle().then(() => keepDrawSteps(documentId, studio))
  }, [studio, documentId])
  // A stroke that is still being put into a picture belongs to what is saved, and so does a half drawn path when the window ends.
  useEffect(
    () =>
      onFlush(() => {
        if (!document.hidden) finishDrawnPath(studio)
        return studio.settle().then(() => settleDocument(documentId))
      }),
    [studio, documentId],
  )
  useEffect(() => {
    const rows = allCommands()
      .filter(({ menu }) => menu)
      .map(({ icon = 'brush', id, label }) => ({ id, label, icon, hint: '', run: () => studio.run(id) }))
    return offerEditorCommands('Drawing', rows, onDesk ? documentId : undefined)
  }, [studio, onDesk, documentId])

  const hasLife = props.documentOps !== undefined
  useEffect(() => {
    if (!hasLife) return
    return providePrintRequest(documentId, () => ({ app: 'draw', title: latest.current.title || 'Untitled artwork', draw: studio.doc() }))
  }, [studio, documentId, hasLife])

  const onView = useCallback(
    (view: DrawView | null) => {
      services.viewport.view = view
    },
    [services],
  )
  const onMenu = useCallback(
    (event: { clientX: number; clientY: number }) => openMenu(event, contextMenuEntries(studio), { label: 'Drawing', refocus: focus }),
    [studio, focus],
  )
  const around = useMemo(() => [documentId], [documentId])
  return (
    <EmbeddingDocument value={around}>
      <DrawShell editor={studio} rootRef={root} panes={panes} onDesk={onDesk}>
        <DrawCanvas studio={studio} paint={services.raster} onView={onView} onMenu={onMenu} />
      </DrawShell>
      <DrawDialogs editor={studio} />
    </EmbeddingDocument>
  )
}
export default DrawStudio

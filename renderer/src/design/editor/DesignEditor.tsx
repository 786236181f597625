// The editor of designs: the open pages inside the frame that all office editors have.
import { useEffect, useMemo, useRef, useState } from 'react'
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { goToPage } from '../../../../shared/design/changes.ts'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import { EmbeddingDocument, isInDialog, SharedSteps, useLiveBody } from '../../editorKit/index.ts'
import { ElementToolsProvider, useElementEditor } from '../../elements/index.ts'
import type { DocumentEditorProps } from '../../lib/documents/editors.tsx'
import type { LiveEditing } from '../../lib/documents/liveEditing.ts'
import { useNewerBodies } from '../../lib/documents/newerBody.ts'
import { useBrandKitStore } from '../brand/brandKit.ts'
import { buildDesignCommands } from './commands.ts'
import type { DesignContext } from './context.ts'
import { DesignDialogs } from './DesignDialogs.tsx'
import { DesignFind } from './DesignFind.tsx'
import { DesignShell } from './DesignShell.tsx'
import { exportDesignFile, shownDesign } from './files.ts'
import { keptDesigns, recallDesign } from './keptSteps.ts'
import { Stage } from './Stage.tsx'
import { DesignSession, DesignSessionProvider, type Step } from './session.ts'

/** Whoever comes back to a design finds the page that was open. */
const lastShown = new Map<string, number>()

/** As the strips of elements call them. */
const STRIP_IDS: Readonly<Record<string, string>> = { dup: 'duplicate', del: 'delete' }

const NO_PANES: NonNullable<DocumentEditorProps['panes']> = []
const readLiveDesign = (body: LiveEditing['body']) => keepSame(body, normalizeDesignBody(body, { isOpen: true }))
const untitled = (title: string) => title || 'Untitled design'

export default function DesignEditor(props: DocumentEditorProps) {
  const { documentId, documentOps, readOnly = false, onDesk = false, panes = NO_PANES, live } = props
  const latest = useRef(props)
  latest.current = props
  const [session] = useState(() => {
    const stored = live ? readLiveDesign(live.body) : normalizeDesignBody(props.body)
    const memory = live || readOnly ? undefined : recallDesign(documentId, stored)
    const design = memory?.design ?? stored
    const history = live ? new SharedSteps<Step>(live, (step, body) => ({ ...step, design: readLiveDesign(body) })) : memory?.history
    const index = lastShown.get(documentId)
    return new DesignSession(index === undefined ? design : goToPage(design, index), {
      readOnly,
      onChange: (body) => latest.current.onChange(body),
      history,
    })
  })
  useLiveBody(live, {
    take: (body) => session.takeIn(readLiveDesign(body)),
    place: () => ({ page: session.pageId, items: [...session.selected] }),
    follow: (run) => session.store.subscribe(run),
    settle: () => session.words.current?.write(),
    go({ page, items }) {
      session.goTo(session.design.pages.findIndex(({ id }) => id === page))
      session.select(items)
    },
  })
  const takeStored = (body: unknown) => session.takeStored(keepSame(session.design, normalizeDesignBody(body)))
  useNewerBodies(documentId, live ? null : ({ body }) => takeStored(body))
  useEffect(() => {
    const end = session.begin()
    keptDesigns.take(documentId)
    if (!onDesk && !isInDialog()) session.focus()
    return () => {
      lastShown.set(documentId, session.design.activePage)
      end()
      session.end()
      if (!latest.current.live && !session.readOnly) keptDesigns.keep(documentId, session.memory)
    }
  }, [session, onDesk, documentId])
  useEffect(() => {
    const { getState, subscribe } = useBrandKitStore
    const take = () => session.setKit(getState().kit)
    const stop = subscribe(take)
    if (getState().loaded) take()
    else void getState().load()
    return stop
  }, [session])

  const context = useMemo<DesignContext>(
    () => ({
      session,
      readOnly,
      commands: buildDesignCommands({
        session,
        exportFile: (file) => exportDesignFile(session, untitled(latest.current.title), file),
      }),
    }),
    [session, readOnly],
  )
  const { commands } = context
  const tools = useElementEditor({
    session,
    documentId,
    commands,
    noun: 'Design',
    icon: 'palette',
    name: 'design',
    commandId: (id) => `ds-${STRIP_IDS[id] ?? id}`,
    onDesk,
    print:
      documentOps && (async () => ({ app: 'design', title: untitled(latest.current.title), design: await shownDesign(session.design) })),
  })
  const around = useMemo(() => [documentId], [documentId])

  return (
    <DesignSessionProvider value={session}>
      <ElementToolsProvider value={tools}>
        <EmbeddingDocument value={around}>
          <DesignShell context={context} documentOps={documentOps} panes={panes} onDesk={onDesk}>
            <Stage commands={commands} documentId={documentId} />
            <DesignFind />
          </DesignShell>
        </EmbeddingDocument>
        <DesignDialogs commands={commands} />
      </ElementToolsProvider>
    </DesignSessionProvider>
  )
}

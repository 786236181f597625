// The editor of decks: the open deck inside the frame that all office editors have.
import { useEffect, useMemo, useRef, useState } from 'react'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import { migrateSlidesBody } from '../../../../shared/slides/deck.ts'
import { EmbeddingDocument, isInDialog, keepHistory, recallHistory, SharedSteps, useLiveBody } from '../../editorKit/index.ts'
import { ElementToolsProvider, useElementEditor } from '../../elements/index.ts'
import type { DocumentEditorProps } from '../../lib/documents/editors.tsx'
import { nameAfterFile } from '../../lib/documents/imported.ts'
import type { LiveEditing } from '../../lib/documents/liveEditing.ts'
import { useNewerBodies } from '../../lib/documents/newerBody.ts'
import { PresentMode } from '../present/PresentMode.tsx'
import { buildSlideCommands } from './commands.ts'
import type { SlidesContext } from './context.ts'
import { SlidesDialogs } from './dialogs.tsx'
import styles from './editor.module.css'
import { exportDeck, importPptx, shownDeck } from './files.ts'
import { SlidesFind } from './SlidesFind.tsx'
import { SlidesShell } from './SlidesShell.tsx'
import { Stage } from './Stage.tsx'
import { SlidesSession, SlidesSessionProvider, type Step, slideOf, useSlides, useSlidesSession, useTheme } from './session.ts'

/** Whoever comes back to a deck finds the slide that was open. */
const lastShown = new Map<string, number>()

const readLiveDeck = (body: LiveEditing['body']) => keepSame(body, migrateSlidesBody(body))

const NO_PANES: NonNullable<DocumentEditorProps['panes']> = []

export function SlidesEditor(props: DocumentEditorProps & { singleSlide?: boolean }) {
  const { documentId, documentOps, readOnly = false, onDesk = false, panes = NO_PANES, live } = props
  const latest = useRef(props)
  latest.current = props
  const [session] = useState(() => {
    const deck = live ? readLiveDeck(live.body) : migrateSlidesBody(props.body)
    const made = new SlidesSession(deck, {
      readOnly,
      singleSlide: props.singleSlide === true || props.single === true,
      index: lastShown.get(documentId) ?? 0,
      onChange: (deck) => latest.current.onChange(deck),
      history: live
        ? new SharedSteps<Step>(live, (step, body) => ({ ...step, deck: readLiveDeck(body) }))
        : recallHistory<Step>(documentId, deck),
    })
    made.people = live?.people
    return made
  })
  useLiveBody(live, {
    take: (body) => session.takeIn(readLiveDeck(body)),
    place: () => ({ page: session.pageId ?? '', items: [...session.selected] }),
    follow: (run) => session.store.subscribe(run),
    settle: () => session.words.current?.write(),
    go({ page, items }) {
      session.goTo(session.state.deck.slides.findIndex(({ id }) => id === page))
      session.select(items)
    },
  })
  const takeStored = (body: unknown) => session.takeStored(keepSame(session.state.deck, migrateSlidesBody(body)))
  useNewerBodies(documentId, live ? null : ({ body }) => takeStored(body))
  useEffect(() => {
    if (!onDesk && !isInDialog()) session.focus()
    return () => {
      lastShown.set(documentId, session.state.index)
      session.end()
      if (!session.readOnly && !latest.current.live) keepHistory(documentId, session.state.deck, session.memory)
    }
  }, [session, onDesk, documentId])

  const context = useMemo<SlidesContext>(
    () => ({
      session,
      readOnly,
      commands: buildSlideCommands({
        session,
        exportFile: (format) => exportDeck(session, latest.current.title, format),
        importPptx: () =>
          importPptx(session, (fileName) => {
            const { documentOps, documentId: id, title } = latest.current
            if (documentOps) void nameAfterFile({ id, title }, fileName)
          }),
      }),
    }),
    [session, readOnly],
  )
  const { commands } = context
  const tools = useElementEditor({
    session,
    documentId,
    commands,
    noun: 'Deck',
    icon: 'slideshow',
    name: 'slides',
    commandId: (id) => `sl-${id}`,
    onDesk,
    print:
      documentOps &&
      (async () => ({ app: 'deck', title: latest.current.title || 'Untitled deck', body: await shownDeck(session.state.deck) })),
  })
  const around = useMemo(() => [documentId], [documentId])

  return (
    <SlidesSessionProvider value={session}>
      <ElementToolsProvider value={tools}>
        <EmbeddingDocument value={around}>
          <SlidesShell context={context} documentOps={documentOps} panes={panes} bottom={<Notes />}>
            <Stage commands={commands} documentId={documentId} />
            <SlidesFind />
          </SlidesShell>
        </EmbeddingDocument>
        <SlidesDialogs commands={commands} />
      </ElementToolsProvider>
      <Presenting />
    </SlidesSessionProvider>
  )
}
export default SlidesEditor

function Notes() {
  const session = useSlidesSession()
  const notice = useSlides((state) => state.notice)
  const id = useSlides((state) => slideOf(state)?.id)
  const notes = useSlides((state) => slideOf(state)?.notes) ?? ''
  return (
    <>
      {notice && (
        <p role="status" className={styles.notice}>
          {notice}
        </p>
      )}
      {id && (
        <textarea
          className={styles.notes}
          aria-label="Speaker notes"
          placeholder="Speaker notes"
          value={notes}
          readOnly={session.readOnly}
          data-testid="slides-notes"
          onChange={({ target }) => session.changeSlide((slide) => ({ ...slide, notes: target.value }), { run: `notes ${id}` })}
          onBlur={() => session.endRun()}
        />
      )}
    </>
  )
}

function Presenting() {
  const session = useSlidesSession()
  const isPresenting = useSlides((state) => state.isPresenting)
  const slides = useSlides(({ deck }) => deck.slides)
  const theme = useTheme()
  return (
    isPresenting && (
      <PresentMode
        slides={slides}
        theme={theme}
        startIndex={session.state.index}
        onClose={(index) => {
          session.store.setState({ isPresenting: false })
          session.goTo(index)
        }}
      />
    )
  )
}

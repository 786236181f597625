// The editor of written documents: the text on its page, inside the frame that all office editors have.
import type { AnyExtension, Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { markdownToPage } from '../../../shared/markdown/markdownToPage.ts'
import { isObject } from '../../../shared/records/common.ts'
import { type HeadingStyles, normalizeHeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { type DocPageSetup, normalizePageSetup } from '../../../shared/writing/pageSetup.ts'
import { EmbeddingDocument, KeyboardShortcutsDialog, OfficeShellLayout, takeKeysFromNowhere } from '../editorKit/index.ts'
import { plainBody } from '../lib/documentSaver/readyBody.ts'
import { providePrintRequest } from '../lib/documents/actions.ts'
import type { DocumentEditorProps } from '../lib/documents/editors.tsx'
import { nameAfterFile } from '../lib/documents/imported.ts'
import { type NewerBody, useNewerBodies } from '../lib/documents/newerBody.ts'
import { textTarget } from '../lib/pastePayload/intoText.ts'
import { editorMarkup } from '../lib/richText/pastedMarkdown.ts'
import { offerEditorCommands } from '../lib/services/commandPalette.ts'
import { offerOpenText } from '../lib/services/openText.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { takeJustMade } from '../lib/stores/madeHere.ts'
import { hasWords } from '../lib/widgetFrame/bodyHelpers.ts'
import { useEditorSnippets, withSnippetTexts } from '../snippets/index.ts'
import { aroundAfter, changeAround } from './aroundStep.ts'
import { buildWriteCommands, type DocDialog } from './commands.ts'
import { DEFAULT_TRACK_USER } from './extensions/trackChanges.ts'
import { FactContext, watchFacts } from './facts.ts'
import { findPassage, showPassage } from './findPassage.ts'
import { MentionMenu } from './mentions/MentionMenu.tsx'
import { Embeds } from './nodes/embeds.tsx'
import { DocCanvas } from './page/DocCanvas.tsx'
import type { DocCommenting } from './panes/CommentsPane.tsx'
import { type DocSession, DocSessionProvider } from './session.ts'
import { DocBar } from './shell/DocBar.tsx'
import { AccessibilityCheckDialog, WordCountDialog } from './shell/DocDialogs.tsx'
import { DocPanels } from './shell/DocPanels.tsx'
import { DocRail } from './shell/DocRail.tsx'
import { DocSidePane } from './shell/DocSidePane.tsx'
import { FindBar, type FindRequest } from './shell/FindBar.tsx'
import { PickDocument, PickWidget } from './shell/Pickers.tsx'
import { SelectionTools } from './shell/SelectionTools.tsx'
import { SlashMenu } from './shell/SlashMenu.tsx'
import { takeNewer } from './takeNewer.ts'
import { textBody } from './textBody.ts'
import { useDocActions } from './useDocActions.ts'
import { useDocEditor } from './useDocEditor.ts'
import { withTables } from './withTables.ts'

export interface DocEditorProps extends DocumentEditorProps {
  commenting?: DocCommenting
  /** What ties the text to a shared one. What lies around it comes as `live`. */
  shared?: readonly AnyExtension[]
  onEditorReady?: (editor: Editor) => void
}

const PAGE_VIEW = 'ombrix.doc.pageView'
const RULER = 'ombrix.doc.ruler'
const PINNED = 'ombrix.doc.pinnedPanels'

/**
 * A version that takes the place of the text begins a new editor, and its list of versions must not vanish with the old one. On a desk a pane
 * covers the text, so that one opened elsewhere would hide it there.
 */
let lastPane: { documentId: string; onDesk: boolean; pane: string | null } | undefined
/** Documents in which changes are suggested: whoever comes back to one goes on with it. */
const suggestedIn = new Set<string>()

const wrapperOf = (body: unknown): Record<string, unknown> | null => {
  if (!isObject(body) || !('headingStyles' in body)) return null
  const { doc: _, ...rest } = body
  return rest
}

const NO_THREADS: DocCommenting['threads'] = []

export function DocEditor(props: DocEditorProps) {
  const {
    documentId,
    title,
    onChange,
    documentOps,
    readOnly = false,
    onDesk = false,
    panes,
    commenting,
    onEditorReady,
    live,
    shared,
  } = props
  // One that was saved here may come back as it was written.
  const [body] = useState(() => plainBody(props.body))
  const [isNew] = useState(() => !onDesk && takeJustMade(documentId))
  // What lies around the text: styles, page, and whatever other versions keep there.
  const [wrapper, setWrapper] = useState(() => (live ? live.body : wrapperOf(body)))
  useEffect(() => live?.onChange((around) => setWrapper(around)), [live])
  const latest = useRef({ wrapper, onChange })
  latest.current = { wrapper, onChange }

  const report = useCallback((doc: Editor['state']['doc'], around: Readonly<Record<string, unknown>> | null, paste?: Promise<void>) => {
    latest.current.onChange(textBody(doc, around, paste && (() => paste)))
  }, [])
  const editor = useDocEditor({ documentId, body, readOnly, shared, onChange: (doc, paste) => report(doc, latest.current.wrapper, paste) })
  const change = useCallback(
    (patch: Record<string, unknown>) => {
      // Rulers and pinned panels stay in sight where nothing may be changed.
      if (readOnly) return
      if (!live) {
        const isTyped = !editor.isFocused && hasWords(document.activeElement)
        return editor.view.dispatch(changeAround(editor.state, latest.current.wrapper, patch, isTyped))
      }
      const next = { headingStyles: {}, ...latest.current.wrapper, ...patch }
      latest.current.wrapper = next
      setWrapper(next)
      live.change((around) => ({ ...around, ...patch }))
      report(editor.state.doc, next)
    },
    [editor, report, readOnly, live],
  )
  useEffect(() => {
    const follow = ({ transaction }: { transaction: Transaction }) => {
      const next = aroundAfter(transaction, latest.current.wrapper)
      if (!next) return
      // Other writers know the wrapper by its heading styles, so these are always there.
      const around = { headingStyles: {}, ...next }
      latest.current.wrapper = around
      setWrapper(around)
      report(editor.state.doc, around)
    }
    editor.on('transaction', follow)
    return () => void editor.off('transaction', follow)
  }, [editor, report])
  const account = useAccountStore((state) => state.account)
  const author = account?.name || account?.email.split('@')[0] || DEFAULT_TRACK_USER.author
  useEffect(() => void editor.commands.setTrackUser({ ...DEFAULT_TRACK_USER, author }), [editor, author])
  const ready = useRef(onEditorReady)
  ready.current = onEditorReady
  useEffect(() => ready.current?.(editor), [editor])
  useEffect(() => {
    if (onDesk || readOnly) return
    // The editor's own way, which puts the caret back where it was. One that is no longer shown would take a key along.
    const text = { focus: () => editor.view.focus(), dispatchEvent: (event: Event) => editor.view.dom.dispatchEvent(event) }
    return takeKeysFromNowhere(() => (editor.isEditable && !editor.isDestroyed ? text : null), true)
  }, [editor, onDesk, readOnly])

  const page = useMemo(() => normalizePageSetup(wrapper?.page), [wrapper?.page])
  const headingStyles = useMemo(() => normalizeHeadingStyles(wrapper?.headingStyles), [wrapper?.headingStyles])
  const setPage = useCallback((patch: Partial<DocPageSetup>) => change({ page: normalizePageSetup({ ...page, ...patch }) }), [change, page])
  const setHeadingStyles = useCallback((styles: HeadingStyles) => change({ headingStyles: normalizeHeadingStyles(styles) }), [change])

  const [pageView, setPageViewState] = useState(() => !onDesk && readStored(PAGE_VIEW) !== false)
  const setPageView = useCallback(
    (on: boolean) => {
      setPageViewState(on)
      // On a desk there is rarely room for a page; what is chosen there holds only there.
      if (!onDesk) writeStored(PAGE_VIEW, on)
    },
    [onDesk],
  )
  const [ruler, setRulerState] = useState(() => readStored(RULER) === true)
  const setRuler = useCallback((on: boolean) => {
    setRulerState(on)
    writeStored(RULER, on)
  }, [])
  const [pane, setPane] = useState(() => (lastPane?.documentId === documentId && lastPane.onDesk === onDesk ? lastPane.pane : null))
  useEffect(() => {
    lastPane = { documentId, onDesk, pane }
  }, [documentId, onDesk, pane])
  const [find, setFind] = useState<FindRequest | null>(null)
  const [dialog, setDialog] = useState<DocDialog | 'shortcuts' | null>(null)
  const [focusMode, setFocusMode] = useState(false)
  const [picker, setPicker] = useState<'widget' | 'document' | null>(null)
  const closePicker = useCallback(() => setPicker(null), [])
  const around = useMemo(() => [documentId], [documentId])
  const [suggesting, setSuggestingState] = useState(() => suggestedIn.has(documentId))
  useEffect(() => void editor.commands.setSuggesting(suggestedIn.has(documentId)), [editor, documentId])
  const setSuggesting = useCallback(
    (on: boolean) => {
      if (on) suggestedIn.add(documentId)
      else suggestedIn.delete(documentId)
      editor.commands.setSuggesting(on)
      setSuggestingState(on)
    },
    [editor, documentId],
  )
  const [pinned, setPinned] = useState<readonly string[]>(() => {
    const stored = readStored(PINNED)
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
  })
  const [panels, setPanels] = useState<readonly string[]>(pinned)
  const togglePanel = useCallback((id: string) => {
    setPanels((open) => (open.includes(id) ? open.filter((other) => other !== id) : [...open, id]))
  }, [])
  const pin = useCallback((id: string, on: boolean) => {
    setPinned((before) => {
      const next = on ? [...before, id] : before.filter((other) => other !== id)
      writeStored(PINNED, next)
      return next
    })
  }, [])

  const onImported = (fileName: string) => void (documentOps && nameAfterFile({ id: documentId, title }, fileName))
  const actions = useDocActions({
    editor,
    headingStyles,
    title,
    onImported,
    threads: commenting?.threads ?? NO_THREADS,
    onFileComments: commenting?.onFile,
    page,
    setPage,
    setPageView,
    setPane,
    setFind,
    setDialog,
    setFocusMode,
    setPicker,
  })
  const commands = useMemo(() => buildWriteCommands({ editor, readOnly, pageView, actions }), [editor, readOnly, pageView, actions])

  useEffect(() => {
    const { insertWidget: onInsertWidget, insertDoc: onInsertDoc, insertSnippet: onInsertSnippet } = actions
    Object.assign(editor.storage.slashCommand, { onInsertWidget, onInsertDoc, onInsertSnippet })
  }, [editor, actions])
  useEffect(
    () =>
      offerEditorCommands(
        'Document',
        [...commands.values()].map(({ id, label, icon = 'description', group = '', run }) => ({ id, label, icon, hint: group, run })),
        onDesk ? documentId : undefined,
      ),
    [commands, onDesk, documentId],
  )
  const shown = useRef({ title, page, headingStyles })
  shown.current = { title, page, headingStyles }
  useEffect(
    () =>
      documentOps &&
      providePrintRequest(documentId, async () => ({
        app: 'write',
        title: shown.current.title || 'Untitled document',
        html: await withTables(withSnippetTexts(editorMarkup(editor), editor.view.dom)),
        page: shown.current.page,
        headingStyles: shown.current.headingStyles,
      })),
    [documentId, documentOps, editor],
  )

  useEffect(() => {
    if (onDesk) return
    const insert = (markdown: string) =>
      editor
        .chain()
        .focus()
        .insertContent(markdownToPage(markdown).content ?? [])
        .run()
    return offerOpenText({
      documentId,
      ...(!readOnly && { insert }),
      reveal(passage, claim) {
        const place = editor.isDestroyed ? null : findPassage(editor.state.doc, passage, claim)
        if (place) showPassage(editor, place)
        return place !== null
      },
    })
  }, [documentId, editor, readOnly, onDesk])

  useEditorSnippets({
    of: editor,
    title,
    noun: 'document',
    readOnly,
    host: 'doc',
    target: () => textTarget(editor),
    insertLive: (id) => editor.chain().focus().insertSnippetLive(id).run(),
  })
  const takeStored = (newer: NewerBody) => {
    void takeNewer(editor, newer).catch((error: unknown) => console.error('[docs] a newer version could not be shown', error))
    setWrapper(wrapperOf(newer.body))
  }
  useNewerBodies(documentId, live ? null : takeStored)
  const facts = useMemo(() => watchFacts(editor), [editor])
  const session = useMemo<DocSession>(
    () => ({
      editor,
      readOnly,
      commands,
      page,
      setPage,
      headingStyles,
      setHeadingStyles,
      pageView,
      panels,
      togglePanel,
      suggesting,
      setSuggesting,
      focusMode,
    }),
    [
      editor,
      readOnly,
      commands,
      page,
      setPage,
      headingStyles,
      setHeadingStyles,
      pageView,
      panels,
      togglePanel,
      suggesting,
      setSuggesting,
      focusMode,
    ],
  )
  const closeDialog = () => {
    setDialog(null)
    editor.commands.focus()
  }
  return (
    <DocSessionProvider value={session}>
      <FactContext value={facts}>
        <OfficeShellLayout
          testid="doc"
          bar={<DocBar documentOps={documentOps} ruler={ruler} onRuler={setRuler} pane={pane} onPane={setPane} />}
          rail={<DocRail />}
          panels={panels.length ? <DocPanels pinned={pinned} onPin={pin} /> : undefined}
          rightPane={<DocSidePane active={pane} onChange={setPane} commenting={commenting} more={panes} />}
        >
          {find && <FindBar request={find} onClose={() => setFind(null)} />}
          <DocCanvas documentId={documentId} showRuler={ruler} takesKeys={!onDesk} isNew={isNew} />
        </OfficeShellLayout>
        <EmbeddingDocument value={around}>
          <Embeds editor={editor} />
        </EmbeddingDocument>
        {picker === 'widget' && <PickWidget editor={editor} onClose={closePicker} />}
        {picker === 'document' && <PickDocument editor={editor} documentId={documentId} onClose={closePicker} />}
        {!readOnly && <SelectionTools />}
        {!readOnly && <SlashMenu editor={editor} />}
        {!readOnly && <MentionMenu editor={editor} />}
        {dialog === 'wordcount' && <WordCountDialog editor={editor} onClose={closeDialog} />}
        {dialog === 'a11y' && <AccessibilityCheckDialog editor={editor} onClose={closeDialog} />}
        {dialog === 'shortcuts' && <KeyboardShortcutsDialog commands={commands.values()} onClose={closeDialog} />}
      </FactContext>
    </DocSessionProvider>
  )
}

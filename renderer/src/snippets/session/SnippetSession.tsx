// A saved piece in the full editor of its kind. What is saved here changes everywhere the piece is shown.
import { type KeyboardEvent, type ReactNode, type RefObject, Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Snippet, SnippetAnswer, SnippetBody } from '../../../../shared/records/snippet.ts'
import { ORG_REACH_NOTE, SNIPPET_KIND_LABELS } from '../../../../shared/snippets/kinds.ts'
import { sessionOf } from '../../../../shared/snippets/sessions.ts'
import { api } from '../../lib/api/index.ts'
import type { NewBody } from '../../lib/documentSaver/documentSaver.ts'
import { plainBody } from '../../lib/documentSaver/readyBody.ts'
import { documentEditorOf } from '../../lib/documents/editors.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useSnippetSessionStore } from '../dialogs.ts'
import { notifySnippetListeners } from '../snippetStore.ts'
import styles from './SnippetSession.module.css'

export default function SnippetSessionHost() {
  const { snippetId, close } = useSnippetSessionStore()
  return snippetId && <SnippetSession key={snippetId} snippetId={snippetId} onClose={close} />
}

type Load = { phase: 'loading' | 'gone' } | { phase: 'error'; message: string } | { phase: 'ready'; snippet: Snippet }
type Save = { phase: 'idle' | 'saving' } | { phase: 'conflict'; message: string; theirs: Snippet } | { phase: 'failed'; message: string }

function SnippetSession({ snippetId, onClose }: { snippetId: string; onClose: () => void }) {
  const [load, setLoad] = useState<Load>({ phase: 'loading' })
  useEffect(() => {
    let isCurrent = true
    api.snippets.get(snippetId).then(
      (snippet) => isCurrent && setLoad(snippet ? { phase: 'ready', snippet } : { phase: 'gone' }),
      (fault: unknown) =>
        isCurrent && setLoad({ phase: 'error', message: (fault instanceof Error && fault.message) || 'The snippet could not be read.' }),
    )
    return () => {
      isCurrent = false
    }
  }, [snippetId])
  switch (load.phase) {
    case 'loading':
      return (
        <Frame title="Snippet" onClose={onClose}>
          <p className={styles.said}>Opening the snippet…</p>
        </Frame>
      )
    case 'gone':
      return (
        <Frame title="Snippet not found" onClose={onClose}>
          <p className={styles.said}>This snippet has been deleted, so there is nothing to edit.</p>
        </Frame>
      )
    case 'error':
      return (
        <Frame title="Snippet could not be opened" onClose={onClose}>
          <p className={styles.said} role="alert">
            {load.message}
          </p>
        </Frame>
      )
    case 'ready':
      return <OpenSnippet snippet={load.snippet} onClose={onClose} />
  }
}

function Frame({ title, onClose, onSave, children }: { title: string; onClose: () => void; onSave?: () => void; children: ReactNode }) {
  const onKeyDown = (event: KeyboardEvent) => {
    // What something inside has answered is no wish to leave.
    if (event.key === 'Escape' && event.defaultPrevented) event.stopPropagation()
    if (!onSave || event.key.toLowerCase() !== 's' || !(event.metaKey || event.ctrlKey) || event.altKey || event.shiftKey) return
    event.preventDefault()
    onSave()
  }
  return (
    <ModalDialog
      label={title}
      onClose={onClose}
      closeOnBackdrop={false}
      onlyFields
      z={300}
      className={styles.frame}
      testId="snippet-session"
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: keys of what stands inside */}
      <div className={styles.inside} onKeyDown={onKeyDown}>
        <header className={styles.head}>
          <SymbolIcon name="bookmark" size={20} />
          <h2>{title}</h2>
          <IconButton icon="close" label="Close" onClick={onClose} />
        </header>
        {children}
      </div>
    </ModalDialog>
  )
}

/** Texts wait for a click elsewhere; here they are what the window was opened for. Its effect runs when the editor is there. */
function TakeKeys({ place }: { place: RefObject<HTMLDivElement | null> }) {
  useEffect(() => {
    const timer = setTimeout(() => {
      // The other editors take the keys themselves.
      place.current?.querySelector<HTMLElement>('[data-testid=doc-text]')?.focus()
    })
    return () => clearTimeout(timer)
  }, [place])
  return null
}

const bodyOf = (given: NewBody): unknown => plainBody(typeof given === 'function' ? given() : given)
const LOSSES_AFTER = 300

function OpenSnippet({ snippet: opened, onClose }: { snippet: Snippet; onClose: () => void }) {
  const [snippet, setSnippet] = useState(opened)
  const [save, setSave] = useState<Save>({ phase: 'idle' })
  const [isDirty, setDirty] = useState(false)
  const [lost, setLost] = useState<readonly string[]>([])
  /** Raised when the editor has to begin anew, from another body. */
  const [generation, setGeneration] = useState(0)
  const { kind, name, scope } = snippet
  const session = sessionOf(kind)
  const entry = session && documentEditorOf(session.docType)
  /** Outside what is drawn, so that typing draws nothing here. */
  const edited = useRef<{ given: NewBody } | null>(null)
  const kept = useRef({ body: snippet.body, revision: snippet.revision })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new generation begins from what is kept then
  const document = useMemo(() => session?.open(kept.current.body, name), [session, name, generation])
  const closeBody = useCallback(
    (given: NewBody): { body: SnippetBody; lost: readonly string[] } => {
      const { body, lost: left = [] } = session?.close(bodyOf(given), kept.current.body) ?? { body: kept.current.body }
      return { body, lost: left }
    },
    [session],
  )
  const onChange = useCallback(
    (given: NewBody) => {
      edited.current = { given }
      setDirty(true)
      if (kind !== 'draw') return
      clearTimeout(timer.current)
      timer.current = setTimeout(() => setLost(closeBody(given).lost), LOSSES_AFTER)
    },
    [kind, closeBody],
  )

  const write = async (expectedRevision: number) => {
    const sent = edited.current
    if (!sent) return
    setSave({ phase: 'saving' })
    const { body } = closeBody(sent.given)
    const answer = await api.snippets
      .update(snippet.id, { body, expectedRevision })
      .catch((fault: unknown): SnippetAnswer => ({ ok: false, error: fault instanceof Error ? fault.message : '' }))
    if (answer.ok) {
      kept.current = { body, revision: answer.snippet.revision }
      // What was changed while it was on its way is not saved yet.
      if (edited.current === sent) {
        edited.current = null
        setDirty(false)
      }
      setSave({ phase: 'idle' })
      notifySnippetListeners(snippet.id)
    } else if (answer.conflictWith)
      setSave({ phase: 'conflict', message: answer.error || 'This snippet was changed somewhere else.', theirs: answer.conflictWith })
    else setSave({ phase: 'failed', message: answer.error || 'The snippet could not be saved.' })
  }
  const takeTheirs = (theirs: Snippet) => {
    kept.current = { body: theirs.body, revision: theirs.revision }
    edited.current = null
    setSnippet(theirs)
    setDirty(false)
    setLost([])
    setSave({ phase: 'idle' })
    setGeneration((count) => count + 1)
  }
  const leave = async () => {
    const body = 'Your changes to this snippet will be lost.'
    if (
      !edited.current ||
      (await askToConfirm({ title: 'Close without saving?', body, confirmLabel: 'Close without saving', danger: true }))
    )
      onClose()
  }
  const place = useRef<HTMLDivElement>(null)
  const Editor = entry?.component
  const isSaving = save.phase === 'saving'
  const canSave = isDirty && !isSaving && Boolean(Editor)
  const saveNow = () => void (canSave && write(kept.current.revision))
  return (
    <Frame title={`Editing saved snippet “${name}”`} onClose={() => void leave()} onSave={saveNow}>
      <p className={styles.info}>
        Editing saved snippet “{name}” — changes appear everywhere it is used.
        {scope === 'org' && <span>{ORG_REACH_NOTE}</span>}
      </p>
      {save.phase === 'conflict' && (
        <div className={styles.warn} role="alert">
          <p>{save.message}</p>
          <Button small onClick={() => takeTheirs(save.theirs)}>
            Reload theirs
          </Button>
          <Button small onClick={() => void write(save.theirs.revision)}>
            Overwrite with mine
          </Button>
        </div>
      )}
      {save.phase === 'failed' && (
        <p className={styles.bad} role="alert">
          {save.message}
        </p>
      )}
      <div ref={place} className={styles.editor}>
        {Editor && document !== undefined ? (
          <Suspense fallback={<p className={styles.said}>Opening the editor…</p>}>
            <TakeKeys place={place} />
            <Editor
              key={generation}
              documentId={`snippet:${snippet.id}:${generation}`}
              body={document}
              title={name}
              onChange={onChange}
              single
            />
          </Suspense>
        ) : (
          <p className={styles.said}>A {SNIPPET_KIND_LABELS[kind].toLowerCase()} cannot be opened for editing yet.</p>
        )}
      </div>
      {lost.length > 0 && (
        <div className={styles.warn}>
          <div>
            <p>Saving will not keep:</p>
            <ul>
              {lost.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          </div>
        </div>
      )}
      <footer className={styles.foot}>
        {isDirty && <small>Unsaved changes</small>}
        <Button onClick={() => void leave()}>Done</Button>
        <Button tone="primary" disabled={!canSave} onClick={saveNow}>
          {isSaving ? 'Saving…' : 'Save'}
        </Button>
      </footer>
    </Frame>
  )
}

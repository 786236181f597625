// A saved piece inside a text, as it is now: it follows every change of the saved one, and texts can be changed right here.
import { createContext, lazy, type ReactNode, Suspense, useCallback, useContext, useEffect, useMemo, useRef, useState } from 'react'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { plainTextOfNodes } from '../../../../shared/interchange/nodes.ts'
import type { Snippet, SnippetBody, SnippetKind } from '../../../../shared/records/snippet.ts'
import { LIVE_MODES, ORG_REACH_NOTE, SNIPPET_KIND_ICONS, SNIPPET_KIND_LABELS, snippetEmbedMode } from '../../../../shared/snippets/kinds.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { subscribeSnippetChanged, useSnippetStore } from '../snippetStore.ts'
import styles from './embed.module.css'
import { noteShownText } from './shownTexts.ts'

const InlineEditor = lazy(() => import('./SnippetInlineEditor.tsx'))
const DocBody = lazy(() => import('./SnippetDocBody.tsx'))

/** The pieces around this place, so that none shows itself. */
const EnclosingSnippets = createContext<readonly string[]>([])

type Shown =
  | { phase: 'loading' | 'missing' }
  | { phase: 'ready'; snippet: Snippet; body: SnippetBody; lossy: readonly string[] }
  | { phase: 'refused'; reason: string }
  | { phase: 'error'; message: string }

/** A picture of slides has the fonts of the window only when it is drawn here. */
async function holdPictures(nodes: readonly DocNode[]): Promise<void> {
  const { holdsMarkup, pictureInside } = await import('../../lib/pastePayload/drawMarkup.ts')
  for (const { type, attrs } of nodes) {
    const src = type === 'image' && typeof attrs?.src === 'string' && holdsMarkup(attrs.src) ? await pictureInside(attrs.src) : null
    if (attrs && src) attrs.src = src
  }
}

async function readShown(id: string, host: SnippetKind): Promise<Shown> {
  try {
    const snippet = id ? await api.snippets.get(id) : null
    if (!snippet) return { phase: 'missing' }
    if (snippetEmbedMode(snippet.kind, host) !== 'readonly') return { phase: 'ready', snippet, body: snippet.body, lossy: [] }
    const [{ offerOfBody }, { convertOfferTo }] = await Promise.all([
      import('../../lib/pastePayload/offerOfBody.ts'),
      import('../../../../shared/interchange/paste/convert.ts'),
    ])
    const converted = convertOfferTo(await offerOfBody(snippet.body), host)
    if (converted.ok && converted.body.kind === 'doc') await holdPictures(converted.body.content as DocNode[])
    return converted.ok
      ? { phase: 'ready', snippet, body: converted.body, lossy: converted.lossy }
      : { phase: 'refused', reason: converted.reason }
  } catch (fault) {
    return { phase: 'error', message: (fault instanceof Error && fault.message) || 'The snippet could not be read.' }
  }
}

export interface SnippetEmbedProps {
  snippetId: string
  host?: SnippetKind
  /** The frame with its name and buttons stays in sight. */
  showChrome?: boolean
  onShowChromeChange?: (on: boolean) => void
  onOpenOriginal?: (snippet: Snippet) => void
  /** Puts the content in its place. */
  onDetach?: (content: readonly DocNode[]) => void
}

export default function SnippetEmbedView(props: SnippetEmbedProps) {
  const { snippetId, host = 'doc' } = props
  const around = useContext(EnclosingSnippets)
  const isInItself = around.includes(snippetId)
  const inside = useMemo(() => [...around, snippetId], [around, snippetId])
  const [shown, setShown] = useState<Shown>({ phase: 'loading' })
  useEffect(() => {
    if (isInItself) return
    let turn = 0
    const read = async () => {
      const own = ++turn
      const next = await readShown(snippetId, host)
      if (own !== turn) return
      noteShownText(snippetId, next.phase === 'ready' && next.body.kind === 'doc' ? plainTextOfNodes(next.body.content as DocNode[]) : '')
      setShown(next)
    }
    setShown({ phase: 'loading' })
    void read()
    const end = subscribeSnippetChanged(snippetId, () => void read())
    return () => {
      turn = -1
      end()
    }
  }, [snippetId, host, isInItself])

  if (isInItself) {
    return (
      <Message icon="sync_problem" title="This snippet contains itself, so it cannot be shown here.">
        Remove the inner copy from the saved snippet, or detach one of them.
      </Message>
    )
  }
  switch (shown.phase) {
    case 'loading':
      return <Message icon="hourglass_empty" title="Loading snippet…" />
    case 'missing':
      return (
        <Message icon="bookmark_remove" title="This live snippet no longer exists.">
          It was deleted from the library. Remove this block, or save a replacement under the same name.
        </Message>
      )
    case 'refused':
      return <Message icon="info" title={shown.reason} />
    case 'error':
      return <Message icon="error" title={shown.message} />
    case 'ready':
      return (
        <EnclosingSnippets value={inside}>
          <Ready {...props} {...shown} host={host} />
        </EnclosingSnippets>
      )
  }
}

function Message({ icon, title, children }: { icon: string; title: string; children?: ReactNode }) {
  return (
    <div className={join(styles.embed, styles.message)} role="status">
      <SymbolIcon name={icon} size={18} />
      <div>
        <strong>{title}</strong>
        {children && <p>{children}</p>}
      </div>
    </div>
  )
}

interface Written {
  content: readonly DocNode[]
  revision: number
}

type ReadyProps = SnippetEmbedProps & { host: SnippetKind; snippet: Snippet; body: SnippetBody; lossy: readonly string[] }

function Ready({ snippet, body, lossy, host, showChrome = false, onShowChromeChange, onOpenOriginal, onDetach }: ReadyProps) {
  /** The revision that the edit began with: what others save meanwhile must not be lost. */
  const [editing, setEditing] = useState<Written | null>(null)
  /** Whoever leaves before saving finds it again with the next press on the pencil. */
  const [begun, setBegun, , spendBegun] = useKeptWords<Written | null>(`snippet ${snippet.id}`, null)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const { kind, name, scope } = snippet
  const mode = snippetEmbedMode(kind, host)
  /** What is being written, while somebody does. */
  const written = useRef<(() => DocNode[]) | null>(null)
  const onReady = useCallback((read: () => DocNode[]) => {
    written.current = read
  }, [])
  const revision = editing?.revision ?? 0
  const onWrite = useCallback((content: DocNode[]) => setBegun({ content, revision }), [setBegun, revision])
  const detach =
    onDetach &&
    (() => {
      const content = editing && written.current?.()
      if (content) spendBegun()
      onDetach(content || (body.kind === 'doc' ? (body.content as DocNode[]) : []))
    })
  const cancel = useCallback(() => {
    setEditing(null)
    setBegun(null)
    setError(null)
  }, [setBegun])
  const commit = async (content: DocNode[], text: string) => {
    if (!editing) return
    setSaving(true)
    const saved = await useSnippetStore
      .getState()
      .update(snippet.id, { body: { kind: 'doc', content, text }, expectedRevision: editing.revision })
    setSaving(false)
    if (saved) cancel()
    else setError(useSnippetStore.getState().error)
  }
  if (editing) {
    return (
      <div className={join(styles.embed, styles.editing)}>
        <div className={styles.notice}>
          <SymbolIcon name="sync" size={16} />
          <p>
            Editing the saved snippet. Changes appear everywhere it is used in this workspace.
            {scope === 'org' && ` ${ORG_REACH_NOTE}`}
          </p>
          {detach && (
            <Button small onClick={detach}>
              Detach to edit only here
            </Button>
          )}
        </div>
        <Suspense fallback={<p className={styles.quiet}>Opening the editor…</p>}>
          <InlineEditor
            content={editing.content}
            busy={saving}
            onCommit={(content, text) => void commit(content, text)}
            onCancel={cancel}
            onReady={onReady}
            onWrite={onWrite}
          />
        </Suspense>
        {error && (
          <p className={styles.bad} role="alert">
            {error}
          </p>
        )}
      </div>
    )
  }
  const { label, title } = LIVE_MODES[mode]
  return (
    <section className={join(styles.embed, showChrome && styles.pinned)} aria-label={`Snippet ${name}`} data-snippet-view={snippet.id}>
      <header className={styles.chrome}>
        <SymbolIcon name={SNIPPET_KIND_ICONS[kind]} size={16} />
        <strong>{name}</strong>
        <span className={styles.badge} data-tip={title}>
          {label}
        </span>
        {mode === 'editable' && body.kind === 'doc' && (
          <IconButton
            small
            icon="edit"
            label="Edit the saved snippet here"
            data-tip="Edit the saved snippet here — changes appear everywhere it is used"
            onClick={() => setEditing(begun ?? { content: body.content as DocNode[], revision: snippet.revision })}
          />
        )}
        {mode === 'readonly' && onOpenOriginal && (
          <IconButton small icon="open_in_new" label="Open the original to edit it" onClick={() => onOpenOriginal(snippet)} />
        )}
        {detach && body.kind === 'doc' && <IconButton small icon="link_off" label="Detach: keep a copy here" onClick={detach} />}
        {onShowChromeChange && (
          <IconButton
            small
            icon="push_pin"
            on={showChrome}
            label={showChrome ? 'Stop showing this snippet’s frame' : 'Keep this snippet’s frame shown'}
            data-tip={showChrome ? 'Stop showing the frame' : 'Keep the frame shown'}
            onClick={() => onShowChromeChange(!showChrome)}
          />
        )}
      </header>
      <SnippetPreviewFallback body={body} />
      {lossy.map((line) => (
        <p key={line} className={styles.quiet}>
          {line}
        </p>
      ))}
    </section>
  )
}

export function SnippetPreviewFallback({ body }: { body: SnippetBody }) {
  if (body.kind !== 'doc')
    return (
      <p className={styles.quiet}>
        This {SNIPPET_KIND_LABELS[body.kind].toLowerCase()} cannot be shown here yet. Open it from the snippet library.
      </p>
    )
  return (
    <Suspense fallback={<p className={styles.quiet}>Rendering…</p>}>
      <DocBody content={body.content as DocNode[]} Embed={SnippetEmbedView} />
    </Suspense>
  )
}

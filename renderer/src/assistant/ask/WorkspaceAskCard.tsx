// Answers a typed question from the user's own material while it is being written, and offers what could be made of it.
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { AskedBefore } from '../../../../bridge/families/workspace.ts'
import type { WebResearchSource } from '../../../../shared/ai/research.ts'
import type { AppliedProposal, ChatGrounding, ChatProposal } from '../../../../shared/assistant/types.ts'
import type { WorkspaceSource } from '../../../../shared/assistant/workspaceAnswer.ts'
import { newId } from '../../../../shared/newId.ts'
import { RequestSources, useRequestSources } from '../../aiRuntime/index.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import { GroundedAnswerText, GroundingNote } from '../answer/ReplyBlockView.tsx'
import { sourceLook, sourceTarget } from '../answer/sources.ts'
import { ProposalCardList } from '../cards/ProposalCardList.tsx'
import { openCitedSource } from '../panel/openCitedSource.ts'
import styles from './ask.module.css'

const HISTORY = 4
const COPIED_MS = 1500
const NO_KEY = 'Add an AI key in Settings → AI, or a model for this device, to let the assistant read across your whole workspace.'
const FAILED = 'Could not answer that.'
const EXAMPLES = [
  'Summarise what my workspace already says about this.',
  'What deadlines and dates are coming up across my work?',
  'Given everything on my plate, what should I focus on and schedule this week?',
]
const SCOPES = [
  { value: 'workspace', label: 'Whole workspace' },
  { value: 'doc', label: 'This document' },
] as const
type Scope = (typeof SCOPES)[number]['value']

interface AskEntry {
  question: string
  answer: string
  sources: readonly WorkspaceSource[]
  /** In the order in which the answer counts them. */
  citedDocIds: readonly string[]
  proposals: readonly ChatProposal[]
  grounding?: ChatGrounding
  researched?: readonly WebResearchSource[]
  /** There would have been more. */
  isCut?: true
}

export interface WorkspaceAskCardProps {
  /** The text of the open document, which can then be asked alone. */
  documentText?: () => string
  /** Puts an answer into the document. */
  onInsert?: (answer: string) => void
  examples?: readonly string[]
  /** Keeps the answers under this name while the window is open: whoever looks up a source leaves the card. */
  keptAs?: string
  /** Whoever has opened it wants to ask. */
  takesFocus?: boolean
}

const NOTHING: { entries: readonly AskEntry[]; applied: Readonly<Record<string, AppliedProposal>>; consumed: readonly string[] } = {
  entries: [],
  applied: {},
  consumed: [],
}

export function WorkspaceAskCard({ documentText, onInsert, examples = EXAMPLES, keptAs, takesFocus }: WorkspaceAskCardProps) {
  const [scope, setScope] = useState<Scope>('workspace')
  // They quote from everywhere, and are stored nowhere.
  const [{ entries, applied, consumed }, setAsked] = useKeptWords(keptAs ? `${keptAs} answers` : null, NOTHING, { isSecret: true })
  const [text, setText] = useKeptWords(keptAs ? `${keptAs} question` : null, '')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const [copied, setCopied] = useState(-1)
  const added = useRequestSources()
  const history = useRef<AskedBefore[]>(entries.map(({ question, answer }) => ({ question, answer })))
  const running = useRef<AbortController>(null)
  // Nothing is shown any more once the card has gone.
  const isThere = useRef(true)
  useEffect(() => {
    isThere.current = true
    return () => {
      isThere.current = false
      running.current?.abort()
    }
  }, [])
  useEffect(() => {
    if (copied < 0) return
    const timer = setTimeout(() => setCopied(-1), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  const setEntries = (change: (entries: readonly AskEntry[]) => readonly AskEntry[]) =>
    setAsked((asked) => ({ ...asked, entries: change(asked.entries) }))
  const changeLast = (change: (entry: AskEntry) => AskEntry | null) =>
    setEntries((all) => {
      const last = all.at(-1)
      const next = last && change(last)
      return next ? [...all.slice(0, -1), next] : all.slice(0, -1)
    })

  async function ask(typed: string) {
    const question = typed.trim()
    if (!question || running.current) return
    const own = new AbortController()
    running.current = own
    setBusy(true)
    setError('')
    if (typed === text) setText('')
    setEntries((all) => [...all, { question, answer: '', sources: [], citedDocIds: [], proposals: [] }])
    let heard = ''
    /** What had come stays. The question goes back into the field, unless the user has heard enough. */
    const breakOff = (isEnough = false) => {
      const hasWords = heard.trim() !== ''
      changeLast((entry) => (hasWords ? { ...entry, answer: heard, isCut: true } : null))
      if (!hasWords || !isEnough) setText((now) => now || question)
    }
    const fail = (said: string) => {
      breakOff()
      setError(said)
    }
    own.signal.addEventListener('abort', () => breakOff(isThere.current))
    const onDelta = (piece: string) => {
      if (own.signal.aborted) return
      heard += piece
      changeLast((entry) => ({ ...entry, answer: heard }))
    }
    const document = scope === 'doc' && documentText ? { text: documentText() } : undefined
    try {
      const before = history.current.slice(-HISTORY)
      const result = await stoppable(own.signal, () => api.workspace.askStream(question, before, newId(), onDelta, document, added.options))
      if (own.signal.aborted) return
      if (!result.ok) return fail(result.needsApiKey ? NO_KEY : result.error || FAILED)
      const { answer, sources, citedDocIds, proposals = [], grounding, researched } = result
      const more = { ...(grounding && { grounding }), ...(researched && { researched }) }
      changeLast(() => ({ question, answer, sources, citedDocIds, proposals, ...more }))
      history.current = [...history.current, { question, answer }]
    } catch (fault) {
      if (!own.signal.aborted) fail((fault instanceof Error && fault.message) || FAILED)
    } finally {
      running.current = null
      if (isThere.current) setBusy(false)
    }
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void ask(text)
  }
  const startAnew = () => {
    history.current = []
    setAsked(NOTHING)
    setError('')
  }

  return (
    <section className={styles.card} data-testid="workspace-ask">
      <header>
        <h2>Ask your workspace</h2>
        <p>Draws on every document, sheet and note across all your desks, and answers with citations.</p>
        {keptAs && entries.length > 0 && !busy && (
          <Button small tone="plain" onClick={startAnew}>
            Start anew
          </Button>
        )}
      </header>
      {documentText && <Segmented label="What to ask" value={scope} options={SCOPES} onChange={setScope} />}
      {entries.map((entry, at) => {
        const key = at
        const isAnswered = !busy || at < entries.length - 1
        return (
          <Entry
            key={key}
            entry={entry}
            isAnswered={isAnswered}
            isCopied={copied === at}
            onCopy={() => {
              void navigator.clipboard.writeText(entry.answer).catch(() => {})
              setCopied(at)
            }}
            onInsert={onInsert}
            applied={applied}
            consumed={consumed}
            onApplied={(id, record) => setAsked((asked) => ({ ...asked, applied: { ...asked.applied, [id]: record } }))}
            onUnapplied={(id) => setAsked(({ applied: { [id]: _, ...rest }, ...asked }) => ({ ...asked, applied: rest }))}
            onConsume={(id) => setAsked((asked) => ({ ...asked, consumed: [...asked.consumed, id] }))}
          />
        )
      })}
      {busy && (
        <p className={styles.quiet} role="status">
          Reading across your workspace…
        </p>
      )}
      {error && (
        <p className={styles.problem} role="alert">
          {error}
        </p>
      )}
      {!entries.length && !busy && (
        <div className={styles.examples}>
          {examples.map((example) => (
            <button key={example} type="button" onClick={() => void ask(example)}>
              {example}
            </button>
          ))}
        </div>
      )}
      <form onSubmit={submit}>
        <input
          type="text"
          className="zv-field"
          aria-label="Question"
          // biome-ignore lint/a11y/noAutofocus: see above
          autoFocus={takesFocus}
          placeholder="Ask anything about your work…"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        {busy ? (
          <IconButton icon="stop" label="Stop" onClick={() => running.current?.abort()} />
        ) : (
          <IconButton type="submit" icon="arrow_upward" label="Ask" disabled={!text.trim()} />
        )}
      </form>
      <RequestSources sources={added} prompt={text} disabled={busy} />
    </section>
  )
}

interface EntryProps {
  entry: AskEntry
  isAnswered: boolean
  isCopied: boolean
  onCopy: () => void
  onInsert?: (answer: string) => void
  applied: Readonly<Record<string, AppliedProposal>>
  consumed: readonly string[]
  onApplied: (id: string, record: AppliedProposal) => void
  onUnapplied: (id: string) => void
  onConsume: (id: string) => void
}
function Entry({ entry, isAnswered, isCopied, onCopy, onInsert, applied, consumed, ...changes }: EntryProps) {
  const { question, answer, sources, citedDocIds, proposals, grounding, researched = [], isCut } = entry
  const cited = citedDocIds.flatMap((id, at) => {
    const source = sources.find(({ docId }) => docId === id)
    return source ? [{ ...source, n: at + 1, title: source.title || 'Untitled' }] : []
  })
  const open = (source: { docId: string; docType: string; snippet: string }, claim?: string) => {
    const target = sourceTarget(source)
    if (target) void openCitedSource(target, source.snippet, claim)
  }
  const offered = proposals.filter(({ id }) => !consumed.includes(id))
  return (
    <article className={styles.entry}>
      <h3>{question}</h3>
      {answer && (
        <div className={styles.answer}>
          <GroundedAnswerText text={answer} grounding={grounding} sources={isAnswered ? cited : undefined} onOpenSource={open} />
          <GroundingNote grounding={grounding} />
          {isCut && <p className={styles.quiet}>This answer was cut off before its end.</p>}
        </div>
      )}
      {cited.length > 0 && (
        <ul className={styles.sources} aria-label="Sources">
          {cited.map((source) => {
            const { icon, place } = sourceLook(source.docType)
            // The open document is in sight already.
            const canOpen = source.docId !== 'current-doc' && sourceTarget(source) !== null
            const words = (
              <>
                <b>{source.n}</b>
                <SymbolIcon name={icon} size={14} />
                {source.title}
              </>
            )
            return (
              <li key={source.docId}>
                {canOpen ? (
                  <button type="button" data-tip={`Open ${place}: ${source.title}`} onClick={() => open(source)}>
                    {words}
                  </button>
                ) : (
                  <span data-tip={`Source: ${place}`}>{words}</span>
                )}
              </li>
            )
          })}
        </ul>
      )}
      {researched.length > 0 && (
        <ul className={styles.sources} aria-label="Read from the web">
          {researched.map(({ n, title, url, domain }) => (
            <li key={n}>
              <button type="button" data-tip={`${title} (${domain})`} onClick={() => void openAddress(url)}>
                <b>W{n}</b>
                {domain}
              </button>
            </li>
          ))}
        </ul>
      )}
      {isAnswered && answer && (
        <div className={styles.row}>
          {onInsert && (
            <Button small tone="soft" onClick={() => onInsert(answer)}>
              Insert
            </Button>
          )}
          <Button small tone="plain" onClick={onCopy}>
            {isCopied ? 'Copied' : 'Copy'}
          </Button>
        </div>
      )}
      {offered.length > 0 && (
        <>
          <h4>I can create</h4>
          <ProposalCardList proposals={offered} activeTaskId={null} appliedProposals={applied} {...changes} />
        </>
      )}
    </article>
  )
}

// Proposals for a whole desk: from what the desk is about, or from a sentence of the user. Nothing is placed before it is accepted.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { BuildSuggestion } from '../../../../../shared/assistant/deskBuild.ts'
import { isObject } from '../../../../../shared/records/common.ts'
import { AiRouteNote, RelatedThingsList } from '../../../aiRuntime/index.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { Check } from '../../../lib/kit/Check.tsx'
import { Chip } from '../../../lib/kit/Chip.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { TextArea } from '../../../lib/kit/Field.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../../lib/kit/keptWords.ts'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { useMagneticHover } from '../../../lib/kit/useMagneticHover.ts'
import { openAddress } from '../../../lib/services/openAddress.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import styles from './ai.module.css'
import { askQuietly, type Refusal, refusalOf } from './answers.ts'
import { placeSuggestions, readSuggestions } from './placeSuggestions.ts'
import { Refused } from './Refused.tsx'
import { SuggestionPreview } from './SuggestionPreview.tsx'

interface Source {
  n: number
  title: string
  url: string
  domain: string
  read: boolean
}
interface Plan {
  suggestions: readonly BuildSuggestion[]
  intent: string
  notice: string
  sources: readonly Source[]
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

function readPlan(answer: unknown): Plan | Refusal {
  const suggestions = isObject(answer) && answer.ok === true ? readSuggestions(answer.suggestions) : []
  if (!isObject(answer) || !suggestions.length) return refusalOf(answer, 'No suggestions returned')
  const sources = (Array.isArray(answer.researched) ? answer.researched : []).filter(isObject).map((source, index) => ({
    n: typeof source.n === 'number' ? source.n : index + 1,
    title: textOf(source.title) || textOf(source.url),
    url: textOf(source.url),
    domain: textOf(source.domain),
    read: source.read !== false,
  }))
  return { suggestions, intent: textOf(answer.intent), notice: textOf(answer.notice), sources }
}

/** Asks, and drops every answer but the one to the latest question. */
function usePlan() {
  const [plan, setPlan] = useState<Plan | null>(null)
  const [refusal, setRefusal] = useState<Refusal | null>(null)
  const [thinking, setThinking] = useState(false)
  const latest = useRef(0)
  useEffect(
    () => () => {
      latest.current = -1
    },
    [],
  )
  const ask = async (question: () => Promise<unknown>) => {
    const own = latest.current + 1
    latest.current = own
    setThinking(true)
    setRefusal(null)
    const answer = readPlan(await askQuietly(question))
    if (latest.current !== own) return
    setThinking(false)
    if ('ok' in answer) setRefusal(answer)
    else setPlan(answer)
  }
  return { plan, refusal, thinking, ask }
}

interface Props {
  deskId: string
  onClose: () => void
}

function useAccepting(deskId: string, from: 'AI Setup' | 'Build with AI', plan: Plan | null, onClose: () => void) {
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const [placing, setPlacing] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const placed = useRef(new Set<string>())
  useEffect(() => {
    setChosen(new Set(plan?.suggestions.map(({ id }) => id)))
    placed.current = new Set()
  }, [plan])
  const toggle = (id: string) => {
    const next = new Set(chosen)
    if (!next.delete(id)) next.add(id)
    setChosen(next)
  }
  const accept = async () => {
    setPlacing(true)
    setError(null)
    try {
      await placeSuggestions(
        deskId,
        (plan?.suggestions ?? []).filter(({ id }) => chosen.has(id)),
        from,
        placed.current,
      )
      onClose()
    } catch (reason) {
      setError(`Not everything could be added. ${reason instanceof Error ? reason.message : ''} Try again for the rest.`)
      setPlacing(false)
    }
  }
  return { chosen, toggle, accept, placing, error }
}

const Waiting = ({ words, detail }: { words: string; detail?: string }) => (
  <div className={styles.waiting} role="status">
    <SymbolIcon name="auto_awesome" size={28} />
    <b>{words}</b>
    {detail}
  </div>
)

function Suggestions({ plan, chosen, toggle }: { plan: Plan; chosen: ReadonlySet<string>; toggle: (id: string) => void }) {
  return (
    <>
      {plan.notice && <p className={styles.notice}>{plan.notice}</p>}
      <ul className={styles.suggestions}>
        {plan.suggestions.map((suggestion) => {
          const { id, kind, title, reason } = suggestion
          const entry = findWidgetKind(kind)
          const name = title || entry?.label || kind
          return (
            <li key={id} data-chosen={chosen.has(id) || undefined}>
              <Check
                checked={chosen.has(id)}
                onChange={() => toggle(id)}
                label={
                  <>
                    <SymbolIcon name={entry?.icon ?? 'apps'} size={18} style={toneStyle(entry?.tone)} />
                    <span>
                      <strong>{name}</strong>
                      <small>{[entry?.label ?? kind, reason].filter(Boolean).join(' · ')}</small>
                    </span>
                  </>
                }
              />
              <SuggestionPreview suggestion={suggestion} />
            </li>
          )
        })}
      </ul>
    </>
  )
}

/** A first set of widgets from what is known about the desk. */
export function DeskSetupDialog({ deskId, onClose }: Props) {
  const title = useNodeStore((state) => state.nodes.find(({ id }) => id === deskId)?.title)
  const { plan, refusal, thinking, ask } = usePlan()
  const { chosen, toggle, accept, placing, error } = useAccepting(deskId, 'AI Setup', plan, onClose)
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each desk
  useEffect(() => void ask(() => api.setup.suggest(deskId)), [deskId])
  const count = chosen.size
  return (
    <Dialog
      title="Let me set up your desk"
      width={620}
      closeOnBackdrop={false}
      testId="desk-setup"
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" keys="Esc" onClick={onClose} />}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          {plan && (
            <Button tone="primary" disabled={!count || placing} onClick={() => void accept()}>
              {count ? `Set up ${count} work ${count === 1 ? 'widget' : 'widgets'} →` : 'Pick at least one'}
            </Button>
          )}
        </>
      }
    >
      <p className={styles.sub}>for: {title || 'Untitled desk'}</p>
      {thinking && <Waiting words="Looking at your task…" detail="Picking the work widgets you’ll need to start" />}
      {placing && <Waiting words="Setting up your desk…" />}
      {refusal && <Refused refusal={refusal} />}
      {error && <p className={styles.refused}>{error}</p>}
      {plan && !placing && (
        <div className={styles.scroll}>
          <p className={styles.sub}>
            Based on your desk, here’s a complete setup — each one already configured. Check what it will look like below, and uncheck
            anything you don’t want.
          </p>
          <Suggestions {...{ plan, chosen, toggle }} />
        </div>
      )}
    </Dialog>
  )
}

const EXAMPLES = ['Plan a trip to Tokyo', 'Track job applications', 'Daily standup notes', 'Build a CRM for clients', 'Run a book club']

/** Widgets from a sentence of the user. */
export function BuildWithAiDialog({ deskId, onClose, initialPrompt = '' }: Props & { initialPrompt?: string }) {
  const [prompt, setPrompt, forgetPrompt] = useKeptWords(initialPrompt ? null : `build ${deskId}`, initialPrompt)
  const finish = () => {
    forgetPrompt()
    onClose()
  }
  const [research, setResearch] = useState(true)
  const [added, setAdded] = useState<ReadonlySet<string>>(new Set())
  const [since, setSince] = useState(0)
  const { plan, refusal, thinking, ask } = usePlan()
  const { chosen, toggle, accept, placing, error } = useAccepting(deskId, 'Build with AI', plan, finish)
  const generateButton = useMagneticHover<HTMLButtonElement>(4, 18)
  const addButton = useMagneticHover<HTMLButtonElement>(4, 18)
  const wanted = prompt.trim()
  const generate = () => {
    if (!wanted || thinking) return
    setSince(Date.now())
    void ask(() => api.setup.buildFromPrompt({ prompt: wanted, taskId: deskId, research, contextIds: [...added] }))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once, for who opened it with a request
  useEffect(() => {
    if (initialPrompt) generate()
  }, [])
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
    event.preventDefault()
    generate()
  }
  const include = (id: string) => {
    const next = new Set(added)
    if (!next.delete(id)) next.add(id)
    setAdded(next)
  }
  return (
    <Dialog
      title="Build with AI"
      width={620}
      closeOnBackdrop={!wanted}
      testId="build-with-ai"
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      actions={
        plan && (
          <>
            <span className={styles.count}>
              {chosen.size} of {plan.suggestions.length} selected
            </span>
            <Button onClick={finish}>Cancel</Button>
            <Button ref={addButton} tone="primary" disabled={!chosen.size || placing} onClick={() => void accept()}>
              Add {chosen.size} to canvas
            </Button>
          </>
        )
      }
    >
      <TextArea
        label="Describe what you want to achieve"
        placeholder="e.g. Track my freelance clients with status and contact info, plus a notes page for each project"
        value={prompt}
        onChange={setPrompt}
        onKeyDown={onKeyDown}
      />
      <RelatedThingsList prompt={prompt} taskId={deskId} added={added} onToggle={include} disabled={thinking || placing} />
      <div className={styles.ask}>
        <Check
          label="Research the web"
          data-tip={
            research
              ? 'Searches the web and reads the top pages, so tables arrive with real records'
              : 'Builds from the model alone — faster, and nothing is sent to a search engine'
          }
          checked={research}
          onChange={setResearch}
        />
        <Button
          ref={generateButton}
          tone={plan ? 'normal' : 'primary'}
          icon="auto_awesome"
          disabled={!wanted || thinking}
          onClick={generate}
        >
          {thinking ? 'Thinking…' : plan ? 'Regenerate' : 'Generate'}
        </Button>
      </div>
      <AiRouteNote feature="build" since={since} />
      {!plan && !thinking && !refusal && (
        <>
          <p className={styles.intro}>
            Describe what you’re trying to do. The AI will suggest pages, tables, fields, and other work widgets — pre-configured with the
            right columns, sections, and starter content. Pick what you want and it lands on the canvas live.
          </p>
          <div className={styles.examples}>
            {EXAMPLES.map((example) => (
              <Button key={example} small onClick={() => setPrompt(example)}>
                {example}
              </Button>
            ))}
          </div>
        </>
      )}
      {thinking && <Waiting words="Designing your workspace…" />}
      {placing && <Waiting words="Placing work widgets…" />}
      {refusal && <Refused refusal={refusal} />}
      {error && <p className={styles.refused}>{error}</p>}
      {plan && !thinking && !placing && (
        <div className={styles.scroll}>
          {plan.intent && (
            <p className={styles.notice}>
              <b>What I heard</b> {plan.intent}
            </p>
          )}
          {plan.sources.length > 0 && <Sources sources={plan.sources} />}
          <Suggestions {...{ plan, chosen, toggle }} />
        </div>
      )}
    </Dialog>
  )
}

const Sources = ({ sources }: { sources: readonly Source[] }) => (
  <div className={styles.notice}>
    <b>Read from the web</b>
    <ul>
      {sources.map(({ n, title, url, domain, read }) => (
        <li key={n}>
          [W{n}]{' '}
          <button type="button" className={styles.source} onClick={() => void openAddress(url)}>
            {title}
          </button>{' '}
          <Chip bare>{read ? domain : `${domain} · summary only`}</Chip>
        </li>
      ))}
    </ul>
  </div>
)

// Proposes buttons from a description, or from how the user moves between programs.
import { useEffect, useRef, useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { firstEmptySlot, GRID_SLOTS, putButton, type TapBoardButton, type TapBoardConfig } from '../../../../shared/tapBoard/deck.ts'
import {
  type AssistantMode,
  type MacroProposal,
  type ProposedButton,
  proposalQuestion,
  readProposals,
  summariseActivity,
} from '../../../../shared/tapBoard/proposals.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Switch } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextArea } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { askForText, askToConfirm } from '../../lib/prompt/prompts.ts'
import { changeDeck, deckOf } from './board.ts'
import { ProposalCard } from './ProposalCard.tsx'
import styles from './tapBoard.module.css'

const MODES = [
  { value: 'build', label: 'Build a macro' },
  { value: 'suggest', label: 'Suggest from my activity' },
] as const
const NO_KEY = 'Add your Anthropic API key in Settings to use the AI macro tools.'
const NONE_VALID = 'The model returned no valid proposals. See raw response below — you can refine the prompt and try again.'
const TOO_LITTLE = 'Not enough activity to analyse yet. Use OmbrixDesk + apps for a bit with tracking enabled, then come back.'

interface Result {
  proposals: MacroProposal[]
  error?: string
  raw?: string
}
const NOTHING: Result = { proposals: [] }
const reasonOf = (fault: unknown) => (fault instanceof Error ? fault.message : String(fault))

async function ask(mode: AssistantMode, request: string): Promise<Result> {
  const messages = [{ role: 'user' as const, content: proposalQuestion(mode, request), ts: Date.now() }]
  const answer = await api.chat.send({ taskId: null, messages, wantsData: true })
  if (!answer.ok) return { ...NOTHING, error: answer.needsApiKey ? NO_KEY : answer.error || 'Could not reach the model.' }
  const raw = answer.message.content
  try {
    const proposals = readProposals(raw)
    return proposals.length ? { proposals } : { proposals, raw, error: NONE_VALID }
  } catch (fault) {
    return { ...NOTHING, raw, error: `Couldn't parse the model's response (${reasonOf(fault)}). Raw response shown below.` }
  }
}

const buttonFrom = ({ label, icon, color, action }: ProposedButton): TapBoardButton => ({
  id: newId(),
  kind: 'action',
  label,
  style: { icon, color },
  action,
})

/** Where it goes is decided now: the page may have changed while the model thought. False when the user calls it off. */
async function place(widget: Widget, pageId: string, proposal: MacroProposal): Promise<boolean> {
  let slot = firstEmptySlot(deckOf(widget)?.pages[pageId])
  if (slot === null) {
    const typed = await askForText({
      title: 'This page is full',
      label: 'Pick a slot number (1-30) to replace, or cancel.',
      initial: '1',
      confirmLabel: 'Replace slot',
    })
    const chosen = Number(typed)
    if (typed === null || !Number.isInteger(chosen) || chosen < 1 || chosen > GRID_SLOTS) return false
    slot = chosen - 1
  }
  const at = slot
  const { kind, label, icon, color } = proposal
  if (kind === 'button') {
    await changeDeck(widget, 'Add a TapBoard button', (deck) => putButton(deck, pageId, at, buttonFrom(proposal)))
    return true
  }
  const own = newId()
  const folder: TapBoardButton = { id: newId(), kind, label: label || 'Folder', style: { icon, color }, pageId: own }
  const buttons = Object.fromEntries(proposal.children.map((child, index) => [index, buttonFrom(child)]))
  await changeDeck(widget, 'Add a TapBoard folder', (deck) => {
    const next = putButton(deck, pageId, at, folder)
    return { ...next, pages: { ...next.pages, [own]: { buttons } } }
  })
  return true
}

type Tracking = Awaited<ReturnType<typeof api.activity.getState>>

function ActivityPart({ busy, onAnalyse }: { busy: boolean; onAnalyse: () => void }) {
  const [state, setState] = useState<Tracking | null>(null)
  const [error, setError] = useState('')
  const read = () => api.activity.getState().then(setState, () => setError('The activity log could not be read.'))
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; every change reads it again
  useEffect(() => void read(), [])
  const change = (work: Promise<unknown>) => void work.then(read, () => setError('That could not be changed. Try it again.'))
  const wipe = async () => {
    const isSure = await askToConfirm({
      title: 'Wipe all logged activity?',
      body: 'This cannot be undone. Your tracking on/off setting stays the same.',
      confirmLabel: 'Wipe activity',
      danger: true,
    })
    if (isSure) change(api.activity.wipe())
  }
  const isOn = state?.enabled === true
  return (
    <>
      <div className={styles.tracking}>
        <span>
          <strong>Watch my workflow to suggest macros</strong>
          <small>
            OmbrixDesk notes the names of apps you switch between (every 10 seconds) and your TapBoard presses — locally, never uploaded.
            Nothing else is recorded — no keystrokes, no URLs, no window titles.
          </small>
        </span>
        <Switch
          checked={isOn}
          aria-label={isOn ? 'Pause tracking' : 'Enable tracking'}
          title={isOn ? 'Pause tracking' : 'Enable tracking'}
          onChange={(on) => change(api.activity.setEnabled(on))}
        />
      </div>
      {error && <p role="alert">{error}</p>}
      <div className={styles.choices}>
        <Button
          tone="primary"
          disabled={busy || !isOn}
          title={isOn ? 'Send the activity log to Claude for pattern analysis' : 'Turn on tracking first, then come back'}
          onClick={onAnalyse}
        >
          {busy ? 'Analysing…' : 'Analyse my activity'}
        </Button>
        <Button tone="plain" onClick={() => void wipe()}>
          Wipe all activity
        </Button>
        {state && (
          <small>
            Logged: {state.switchCount} switches, {state.pressCount} presses
          </small>
        )}
      </div>
    </>
  )
}

export interface AssistantDialogProps {
  widget: Widget
  deck: TapBoardConfig
  pageId: string
  onClose: () => void
}

export function AssistantDialog({ widget, deck, pageId, onClose }: AssistantDialogProps) {
  const [mode, setMode] = useState<AssistantMode>('build')
  const [words, setWords, forgetWords] = useKeptWords(`buttons ${widget.id}`, '')
  const [busy, setBusy] = useState(false)
  const [result, setResult] = useState(NOTHING)
  /** An answer for the other mode arrives too late. */
  const turn = useRef(0)
  const run = async (work: () => Promise<Result>) => {
    if (busy) return
    const own = ++turn.current
    setBusy(true)
    setResult(NOTHING)
    const next = await work().catch((fault: unknown) => ({ ...NOTHING, error: `Something went wrong: ${reasonOf(fault)}` }))
    setBusy(false)
    if (own === turn.current) setResult(next)
  }
  const analyse = () =>
    run(async () => {
      const request = summariseActivity(await api.activity.read(), Date.now())
      return request ? ask('suggest', request) : { ...NOTHING, error: TOO_LITTLE }
    })
  const { proposals, error, raw } = result
  return (
    <Dialog title="TapBoard AI" width={520} onClose={onClose} corner={<IconButton icon="close" label="Close" onClick={onClose} />}>
      <div className={styles.assistant}>
        <Segmented
          label="Mode"
          value={mode}
          options={MODES}
          onChange={(next) => {
            turn.current++
            setMode(next)
            setResult(NOTHING)
          }}
        />
        {mode === 'build' ? (
          <>
            <TextArea
              label="Describe what you want"
              placeholder={
                'e.g. "media controls" — AI will suggest a single play/pause button OR a folder of play, pause, next, previous, volume — you pick.'
              }
              hint="AI returns 1–3 alternatives (button or folder) — pick whichever fits."
              value={words}
              onChange={setWords}
              onKeyDown={(event) => {
                if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && words.trim()) void run(() => ask('build', words.trim()))
              }}
            />
            <div>
              <Button
                tone="primary"
                icon="auto_awesome"
                disabled={busy || !words.trim()}
                onClick={() => void run(() => ask('build', words.trim()))}
              >
                {busy ? 'Thinking…' : 'Generate'}
              </Button>
            </div>
          </>
        ) : (
          <ActivityPart busy={busy} onAnalyse={() => void analyse()} />
        )}
        {error && (
          <p role="alert" className={styles.banner} data-tone="bad">
            {error}
          </p>
        )}
        {proposals.length > 0 && (
          <section className={styles.proposals}>
            <strong>{proposals.length === 1 ? 'Proposal' : `${proposals.length} alternatives — pick one`}</strong>
            {firstEmptySlot(deck.pages[pageId]) === null && <p>This page is full — applying will prompt you for a slot to replace.</p>}
            {proposals.map((proposal, index) => (
              <ProposalCard
                // biome-ignore lint/suspicious/noArrayIndexKey: proposals have no ids
                key={index}
                proposal={proposal}
                deck={deck}
                onApply={async () => {
                  if (!(await place(widget, pageId, proposal))) return
                  forgetWords()
                  onClose()
                }}
              />
            ))}
          </section>
        )}
        {raw && (
          <details open>
            <summary>Raw model response</summary>
            <pre>{raw}</pre>
          </details>
        )}
      </div>
    </Dialog>
  )
}

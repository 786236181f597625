// Says what a captured thought was understood to be, lets the user put it right, and files it.
import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef } from 'react'
import { counted } from '../../../shared/counted.ts'
import { formatDueLabel, resolveDueInfo } from '../../../shared/workItems/due.ts'
import { INTENT_CLASSES, INTENT_COLORS, INTENT_ICONS, INTENT_LABELS, INTENT_OPTIONS } from '../../../shared/workItems/intents.ts'
import { URGENCIES } from '../../../shared/workItems/urgency.ts'
import { TagMentionInput } from '../focusLists/index.ts'
import { typeOnBehind } from '../lib/earlyKeys.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Check } from '../lib/kit/Check.tsx'
import { SelectField } from '../lib/kit/Field.tsx'
import { Kbd } from '../lib/kit/Kbd.tsx'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { Segmented } from '../lib/kit/Tabs.tsx'
import type { CaptureSource } from '../lib/services/captureConsole.ts'
import { focusAt } from '../lib/services/textField.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import styles from './CaptureFilingPanel.module.css'
import { type DueChoice, linesLeftInNotes } from './proposal.ts'
import { useTriage } from './useTriage.ts'

export interface CaptureFilingPanelProps {
  text: string
  notes: string
  /** The desk that the capture belongs to. */
  deskCtx: { id: string; title: string } | null
  source: CaptureSource | null
  /** The user went back to the words of the last panel, and put them right. */
  isCorrected?: boolean
  cancelLabel: string
  /** While they are written, so that they outlive the panel. */
  onNotes?: (notes: string) => void
  onFiled: (label: string, count: number, primaryId: string) => void
  onCancel: () => void
}

const DUE: readonly { value: DueChoice; label: string }[] = [
  { value: 'someday', label: 'Someday' },
  { value: 'today', label: 'Today' },
  { value: 'tomorrow', label: 'Tomorrow' },
  { value: 'week', label: 'This week' },
  { value: 'date', label: 'Date' },
]
const toLastWord = (field: HTMLTextAreaElement | null) => void (field && focusAt(field, null))
/** Controls for which the key has a meaning: to what is chosen already it has none. */
const HAS_ENTER = 'button:not([aria-checked="true"], [aria-pressed="true"]), select'

export function CaptureFilingPanel(props: CaptureFilingPanelProps) {
  const { text, notes, deskCtx, source, isCorrected = false, cancelLabel, onNotes, onFiled, onCancel } = props
  const triage = useTriage(text, notes, source, isCorrected)
  const { proposal, question, busy, error, due, set } = triage
  // What has its kind already became an item a line, or is one title.
  const left = proposal && !source?.intentClass ? linesLeftInNotes(text, proposal) : 0
  const place = triage.place ?? deskCtx?.id ?? ''
  const panel = useRef<HTMLFormElement>(null)
  useEffect(() => panel.current?.focus(), [])

  const file = async (asTyped: boolean) => {
    if (busy) return
    await typeOnBehind(async () => {
      const filed = await triage.file(asTyped, place || null)
      if (filed) onFiled(filed.label, filed.count, filed.primaryId)
    })
  }
  const edit = (part: Partial<NonNullable<typeof proposal>>) =>
    set(({ proposal: before }) => (before ? { proposal: { ...before, ...part } } : {}))

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, altKey, shiftKey } = event
    if (!(target instanceof HTMLElement) || event.nativeEvent.isComposing) return
    const isWriting = target.matches('input:not([type=checkbox]), textarea, select')
    const step = { ArrowRight: 1, ArrowLeft: -1 }[key]
    const at = proposal ? INTENT_CLASSES.indexOf(proposal.picked) : -1
    const number = !isWriting && !ctrlKey && !metaKey && !altKey && /^[1-8]$/.test(key) ? Number(key) - 1 : -1
    const picked =
      INTENT_CLASSES[number] ??
      (step && !isWriting && !target.closest('[role=radiogroup]')
        ? INTENT_CLASSES[(at + step + INTENT_CLASSES.length) % INTENT_CLASSES.length]
        : undefined)
    if (picked && proposal) edit({ picked, confidence: 1 })
    else if (key === 'Escape') {
      if (question) set({ question: null })
      else onCancel()
    } else if (key === 'Enter' && !shiftKey && !target.matches(HAS_ENTER)) void file(false)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <form
      ref={panel}
      tabIndex={-1}
      aria-label="File this"
      className={styles.panel}
      onKeyDown={onKeyDown}
      onSubmit={(event) => event.preventDefault()}
    >
      <div className={styles.scroll}>
        {!proposal && !error && <Skeleton lines={4} />}
        {proposal && (
          <>
            <textarea
              // Behind words that one has typed, the keys choose their kind. Those of a widget or a message are often put right first.
              ref={source && !isCorrected ? toLastWord : null}
              className={styles.title}
              aria-label="Title"
              rows={1}
              value={triage.ownTitle ?? proposal.title}
              onChange={({ target }) => {
                const ownTitle = target.value.replace(/\n/g, ' ')
                set({ ownTitle })
                edit({ title: ownTitle })
              }}
            />
            {triage.tidied && (
              <p className={styles.tidied}>
                <SymbolIcon name="auto_awesome" size={14} />
                Tidied up a little.
                <button
                  type="button"
                  className={styles.words}
                  onClick={() => set({ proposal: { ...proposal, ...triage.tidied }, tidied: null, isCleaned: false })}
                >
                  Use my own words
                </button>
              </p>
            )}
            <Intents picked={proposal.picked} onPick={(picked) => edit({ picked, confidence: 1 })} />
            {question?.kind === 'when' && <p className={styles.question}>When is “{question.phrase}”?</p>}
            <Line label="When">
              <Segmented
                label="When it is due"
                value={due.choice}
                options={DUE}
                onChange={(choice) => set({ due: { ...due, choice }, question: question?.kind === 'when' ? null : question })}
              />
              {due.choice === 'date' && (
                <input
                  type="date"
                  className={`zv-field ${styles.date}`}
                  aria-label="Due date"
                  value={due.day}
                  onChange={({ target }) => set({ due: { ...due, day: target.value } })}
                />
              )}
              {due.time !== undefined && due.choice !== 'someday' && (
                <input
                  type="time"
                  className={`zv-field ${styles.date}`}
                  aria-label="Due time"
                  value={due.time}
                  onChange={({ target }) => set({ due: { ...due, time: target.value } })}
                />
              )}
            </Line>
            {question?.kind === 'people' && (
              <p className={styles.question}>
                Which {question.phrase}?
                {question.candidates.map(({ id, title, hint }) => (
                  <Button
                    key={id}
                    small
                    data-tip={hint}
                    onClick={() => set(({ mentions }) => ({ mentions: [...mentions, { kind: 'person', id, title }], question: null }))}
                  >
                    {title}
                  </Button>
                ))}
                <Button small tone="plain" onClick={() => set({ question: null })}>
                  Nobody of them
                </Button>
              </p>
            )}
            {proposal.secondaries.length > 0 && (
              <fieldset className={styles.more}>
                <legend>{proposal.secondaries.some((one) => one.listDerived) ? 'And from your list' : 'This is in there too'}</legend>
                {proposal.secondaries.map((one, at) => (
                  <Check
                    // biome-ignore lint/suspicious/noArrayIndexKey: the list keeps its order and length
                    key={at}
                    className={one.parentIdx === undefined ? undefined : styles.below}
                    checked={one.checked}
                    label={<SecondaryLabel title={one.title} intent={one.listDerived ? null : one.intentClass} dueAt={one.dueAt} />}
                    onChange={(checked) =>
                      edit({ secondaries: proposal.secondaries.map((other) => (other === one ? { ...one, checked } : other)) })
                    }
                  />
                ))}
              </fieldset>
            )}
            {left > 0 && (
              <p className={styles.left}>
                {counted(left, 'more line')} {left === 1 ? 'stays' : 'stay'} in the notes.
              </p>
            )}
            <Line label="About">
              <TagMentionInput
                tags={triage.tags}
                mentions={triage.mentions}
                onTags={(tags) => set({ tags })}
                onMentions={(mentions) => set({ mentions })}
              />
            </Line>
            <Line label="Notes">
              <textarea
                className="zv-field"
                aria-label="Notes"
                rows={2}
                value={triage.ownNotes ?? proposal.notes}
                onChange={({ target }) => {
                  set({ ownNotes: target.value })
                  onNotes?.(target.value)
                }}
              />
            </Line>
            <Line label="Where">
              <DeskSelect deskCtx={deskCtx} value={place} onChange={(chosen) => set({ place: chosen })} />
              <SelectField
                aria-label="Urgency"
                value={triage.urgency}
                options={URGENCIES.map((one) => ({ ...one, label: one.value === 'urgent' ? one.label : `${one.label} urgency` }))}
                onChange={(urgency) => set({ urgency })}
              />
            </Line>
          </>
        )}
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <div className={styles.foot}>
        <Button tone="plain" onClick={onCancel}>
          {cancelLabel}
        </Button>
        <span className={styles.space} />
        <Button tone="plain" disabled={busy || !proposal} onClick={() => file(true)}>
          File exactly as typed
        </Button>
        <Button tone="primary" disabled={busy || !proposal} onClick={() => file(false)}>
          File it <Kbd>↵</Kbd>
        </Button>
      </div>
    </form>
  )
}

const Line = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className={styles.line}>
    <span>{label}</span>
    <div>{children}</div>
  </div>
)

function Intents({ picked, onPick }: { picked: string; onPick: (intent: (typeof INTENT_CLASSES)[number]) => void }) {
  return (
    <fieldset className={styles.intents} aria-label="What it asks of you">
      {INTENT_OPTIONS.map(({ value, label, hint }, at) => (
        <button
          key={value}
          type="button"
          className="tinted"
          aria-pressed={value === picked}
          data-tip={`${hint} (${at + 1})`}
          style={{ '--tint': INTENT_COLORS[value] } as CSSProperties}
          onClick={() => onPick(value)}
        >
          <SymbolIcon name={INTENT_ICONS[value]} size={16} />
          {label}
        </button>
      ))}
    </fieldset>
  )
}

function SecondaryLabel({ title, intent, dueAt }: { title: string; intent: string | null; dueAt: string | null }) {
  const due = resolveDueInfo(dueAt, Date.now())
  const kind = intent && INTENT_LABELS[intent as keyof typeof INTENT_LABELS]
  const more = [kind, due && formatDueLabel(due)].filter(Boolean).join(' · ')
  return (
    <>
      {title}
      {more && <small> {more}</small>}
    </>
  )
}

function DeskSelect({
  deskCtx,
  value,
  onChange,
}: Pick<CaptureFilingPanelProps, 'deskCtx'> & { value: string; onChange: (id: string) => void }) {
  const nodes = useNodeStore((state) => state.nodes)
  const desks = useMemo(() => {
    const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
    return nodes
      .filter((node) => node.kind === 'task' && !node.archived && !tasks.has(node.parentId ?? '') && node.id !== deskCtx?.id)
      .sort((a, b) => b.updatedAt - a.updatedAt)
  }, [nodes, deskCtx])
  return (
    <SelectField aria-label="Desk" value={value} onChange={onChange}>
      <option value="">No desk — just Focus</option>
      {deskCtx && <option value={deskCtx.id}>{deskCtx.title}</option>}
      {desks.map(({ id, title }) => (
        <option key={id} value={id}>
          {title || 'Untitled desk'}
        </option>
      ))}
    </SelectField>
  )
}

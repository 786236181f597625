// What a button does: the choice of its kind, and a small editor for each. They only edit; the core refuses what cannot be run.
import { useState } from 'react'
import type { TapBoardAction, TapBoardStep } from '../../../../shared/records/tapBoard.ts'
import {
  ACTION_KINDS,
  type ActionKind,
  defaultActionFor,
  LEAST_COMMAND_MS,
  MODIFIER_KEYS,
  MOST_MS,
  type TapBoardActionType,
  USUAL_COMMAND_MS,
} from '../../../../shared/tapBoard/actions.ts'
import type { TapBoardConfig } from '../../../../shared/tapBoard/deck.ts'
import { shortcutConflicts } from '../../../../shared/tapBoard/shortcuts.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Field, SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './tapBoard.module.css'

type Edit<Type extends TapBoardActionType> = {
  action: Extract<TapBoardAction, { type: Type }>
  onChange: (action: TapBoardStep) => void
}

const MEDIA = [
  { key: 'play-pause', label: 'Play / pause', icon: 'play_pause' },
  { key: 'next', label: 'Next track', icon: 'skip_next' },
  { key: 'previous', label: 'Previous track', icon: 'skip_previous' },
  { key: 'volume-up', label: 'Volume up', icon: 'volume_up' },
  { key: 'volume-down', label: 'Volume down', icon: 'volume_down' },
  { key: 'mute', label: 'Mute / unmute', icon: 'volume_off' },
] as const
const MODIFIER_NAMES = { cmd: 'Command', shift: 'Shift', option: 'Option', control: 'Control', fn: 'fn' } as const

interface Milliseconds {
  label: string
  value: number
  least: number
  /** Where nothing can be read from what was typed. */
  otherwise: number
  hint?: string
  onChange: (ms: number) => void
}
/** Kept within its bounds when it is left, not while somebody types "5000". */
function MillisecondsField({ label, value, least, otherwise, hint, onChange }: Milliseconds) {
  const [text, setText] = useState(String(value))
  const read = (typed: string) => Math.min(MOST_MS, Math.max(least, Number.parseInt(typed, 10) || otherwise))
  return (
    <TextField
      label={label}
      hint={hint}
      inputMode="numeric"
      value={text}
      onChange={(next) => {
        setText(next)
        onChange(read(next))
      }}
      onBlur={() => setText(String(read(text)))}
    />
  )
}

function KeyCombo({ action, onChange }: Edit<'key-combo'>) {
  const { key, modifiers } = action
  return (
    <>
      <Field label="Modifiers">
        {() => (
          <div className={styles.choices}>
            {MODIFIER_KEYS.map(({ value, glyph }) => {
              const isOn = modifiers.includes(value)
              const next = isOn ? modifiers.filter((one) => one !== value) : [...modifiers, value]
              return (
                <button key={value} type="button" aria-pressed={isOn} onClick={() => onChange({ ...action, modifiers: next })}>
                  {glyph === value ? glyph : `${glyph} ${MODIFIER_NAMES[value]}`}
                </button>
              )
            })}
          </div>
        )}
      </Field>
      <TextField
        label="Key"
        placeholder={'single character ("t") or special key ("enter", "tab", "f5", "arrow-up")'}
        hint="Special keys: enter, tab, space, escape, delete, arrow-left/right/up/down, f1–f12."
        value={key}
        onChange={(next) => onChange({ ...action, key: next })}
      />
    </>
  )
}

function StepEditor({ action, onChange }: { action: TapBoardStep; onChange: (action: TapBoardStep) => void }) {
  switch (action.type) {
    case 'open-app':
      return (
        <TextField
          label="App path or name"
          placeholder={'e.g. "Visual Studio Code" or /Applications/Spotify.app'}
          hint={
            api.platform === 'darwin'
              ? "On macOS, type the app's display name (OmbrixDesk uses open -a) or paste a full path to a .app bundle."
              : 'The full path of the program.'
          }
          value={action.target}
          onChange={(target) => onChange({ ...action, target })}
        />
      )
    case 'open-url':
      return <TextField label="URL" type="url" placeholder="https://" value={action.url} onChange={(url) => onChange({ ...action, url })} />
    case 'key-combo':
      return <KeyCombo action={action} onChange={onChange} />
    case 'type-text':
      return (
        <TextArea
          label="Text to type at the cursor"
          rows={4}
          placeholder="What to type"
          hint="Tip: useful for email signatures, code boilerplate, common phrases. Newlines are sent as Return keypresses."
          value={action.text}
          onChange={(text) => onChange({ ...action, text })}
        />
      )
    case 'media-key':
      return (
        <Field label="Media key" hint="Play / pause / next / previous target Spotify and Apple Music. Volume affects system audio.">
          {() => (
            <div className={styles.media}>
              {MEDIA.map(({ key, label, icon }) => (
                <button key={key} type="button" aria-pressed={action.key === key} onClick={() => onChange({ ...action, key })}>
                  <SymbolIcon name={icon} size={16} /> {label}
                </button>
              ))}
            </div>
          )}
        </Field>
      )
    case 'set-volume':
      return (
        <Field label="Volume level (0–100)">
          {(ids) => (
            <div className={styles.volume}>
              <input
                {...ids}
                type="range"
                min={0}
                max={100}
                value={action.level}
                onChange={(event) => onChange({ ...action, level: Number(event.target.value) })}
              />
              <output>{action.level}%</output>
            </div>
          )}
        </Field>
      )
    case 'run-shell':
      return (
        <>
          <p className={styles.warning}>Runs the command with your full user privileges. Only save shell actions you wrote yourself.</p>
          <TextArea
            label="Shell command"
            rows={3}
            spellCheck={false}
            placeholder={'e.g. say "deploy complete" or git -C ~/myrepo pull'}
            value={action.command}
            onChange={(command) => onChange({ ...action, command })}
          />
          <MillisecondsField
            label="Timeout (ms)"
            value={action.timeoutMs ?? USUAL_COMMAND_MS}
            least={LEAST_COMMAND_MS}
            otherwise={USUAL_COMMAND_MS}
            onChange={(timeoutMs) => onChange({ ...action, timeoutMs })}
          />
        </>
      )
    case 'delay':
      return (
        <MillisecondsField
          label="Delay (ms)"
          value={action.ms}
          least={0}
          otherwise={0}
          hint="Only meaningful inside a multi-step macro — pauses between steps."
          onChange={(ms) => onChange({ ...action, ms })}
        />
      )
    default:
      return <p>This version does not know what the button does. It is kept as it is.</p>
  }
}

/** These speak to macOS alone so far. */
const ON_MAC: readonly TapBoardActionType[] = ['key-combo', 'type-text', 'media-key', 'set-volume']
const nameOf = ({ value, label }: Pick<ActionKind, 'value' | 'label'>) =>
  ON_MAC.includes(value) && api.platform !== 'darwin' ? `${label} (macOS only)` : label

const stepKinds = () =>
  ACTION_KINDS.filter(({ value }) => value !== 'multi-step').map((kind) => ({ value: kind.value, label: nameOf(kind), icon: kind.icon }))

function MultiStepEditor({ steps, onChange }: { steps: readonly TapBoardStep[]; onChange: (steps: TapBoardStep[]) => void }) {
  const [folded, setFolded] = useState<readonly number[]>([])
  const swap = (index: number, other: number) =>
    onChange(steps.map((step, at) => (at === index ? (steps[other] ?? step) : at === other ? (steps[index] ?? step) : step)))
  return (
    <div className={styles.steps}>
      {!steps.length && <p>No steps yet — add one below.</p>}
      {steps.map((step, index) => {
        const isFolded = folded.includes(index)
        const change = (next: TapBoardStep) => onChange(steps.map((one, at) => (at === index ? next : one)))
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a step is known by its place alone
          <section key={`${index} ${step.type}`}>
            <header>
              <strong>#{index + 1}</strong>
              <SelectField
                aria-label={`Step ${index + 1}`}
                value={step.type}
                options={stepKinds()}
                onChange={(type) => change(defaultActionFor(type) as TapBoardStep)}
              />
              <IconButton
                small
                icon={isFolded ? 'expand_more' : 'expand_less'}
                label={isFolded ? 'Expand' : 'Collapse'}
                onClick={() => setFolded(isFolded ? folded.filter((one) => one !== index) : [...folded, index])}
              />
              <IconButton small icon="arrow_upward" label="Move up" disabled={!index} onClick={() => swap(index, index - 1)} />
              <IconButton
                small
                icon="arrow_downward"
                label="Move down"
                disabled={index === steps.length - 1}
                onClick={() => swap(index, index + 1)}
              />
              <IconButton small icon="delete" label="Remove" onClick={() => onChange(steps.filter((_, at) => at !== index))} />
            </header>
            {!isFolded && <StepEditor action={step} onChange={change} />}
          </section>
        )
      })}
      <Button small icon="add" onClick={() => onChange([...steps, { type: 'key-combo', key: 't', modifiers: ['cmd'] }])}>
        Add step
      </Button>
    </div>
  )
}

export function ConflictBanners({ action, deck, buttonId }: { action: TapBoardAction; deck: TapBoardConfig; buttonId?: string }) {
  const { reserved, duplicate } = shortcutConflicts(action, deck, buttonId)
  const banners = [
    reserved?.tier === 'reserved' && { title: 'Reserved system shortcut', text: reserved.message, tone: 'bad' },
    duplicate && { title: 'Already on this deck', text: duplicate.message, tone: 'warn' },
    reserved?.tier === 'standard' && { title: 'Standard shortcut', text: reserved.message, tone: 'info' },
  ].filter((banner) => !!banner)
  return banners.map(({ title, text, tone }) => (
    <p key={title} className={styles.banner} data-tone={tone}>
      <strong>{title}</strong> {text}
    </p>
  ))
}

export function ActionEditor({ action, onChange }: { action: TapBoardAction; onChange: (action: TapBoardAction) => void }) {
  return (
    <>
      <SelectField
        label="What does this button do?"
        value={action.type}
        options={ACTION_KINDS.map((kind) => ({ value: kind.value, label: `${nameOf(kind)} — ${kind.hint}`, icon: kind.icon }))}
        onChange={(type) => onChange(defaultActionFor(type))}
      />
      {action.type === 'multi-step' ? (
        <MultiStepEditor steps={action.steps} onChange={(steps) => onChange({ ...action, steps })} />
      ) : (
        <StepEditor key={action.type} action={action} onChange={onChange} />
      )}
    </>
  )
}

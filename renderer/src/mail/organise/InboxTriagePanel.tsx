// What an assistant would tidy up. Nothing changes before the user says so, message by message.
import { useEffect, useRef, useState } from 'react'
import type { TriageAction, TriagedMails, TriagePlan, TriageSuggestion, Unsubscribe } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './triage.module.css'
import { applyTriageSuggestion, recordTidying } from './triage.ts'

const SECTIONS: readonly { action: TriageAction; label: string; about: string; button?: string }[] = [
  {
    action: 'file',
    label: 'File',
    about: 'Worth keeping. Filing moves them out of the inbox into a folder on your mail server.',
    button: 'File',
  },
  {
    action: 'unsubscribe',
    label: 'Unsubscribe',
    about: 'Bulk mail you could stop. The sender’s own page opens in your browser.',
    button: 'Open',
  },
  {
    action: 'trash',
    label: 'Trash',
    about: 'Spent. They go to the trash, where your mail server keeps them for a while.',
    button: 'Trash',
  },
  { action: 'spam', label: 'Junk', about: 'Unwanted, and from nobody you know.', button: 'Junk' },
  { action: 'keep', label: 'Keep', about: 'These need you. They stay where they are.' },
]
interface Row {
  suggestion: TriageSuggestion
  state: 'pending' | 'done' | 'failed' | 'skipped'
  error?: string
}
interface Props {
  onClose(): void
  onChanged(): void
}

export function InboxTriagePanel({ onClose, onChanged }: Props) {
  const [rows, setRows] = useState<Row[]>()
  const [rejected, setRejected] = useState<TriagePlan['rejected']>([])
  const [targets, setTargets] = useState<Record<number, Unsubscribe>>({})
  const [mails, setMails] = useState<TriagedMails>({})
  const [error, setError] = useState<string | null>(null)
  const [open, setOpen] = useState<ReadonlySet<TriageAction>>(new Set(['file', 'unsubscribe']))
  const [busy, setBusy] = useState(false)

  useEffect(() => {
    let isHere = true
    api.mail
      .triage()
      .catch(() => null)
      .then((answer) => {
        if (!isHere) return
        if (!answer?.ok) return setError(answer?.error || 'The inbox could not be read.')
        setRows(answer.plan.suggestions.map((suggestion) => ({ suggestion, state: 'pending' })))
        setRejected(answer.plan.rejected)
        setTargets(answer.unsubTargets ?? {})
        setMails(answer.mails ?? {})
      })
    return () => {
      isHere = false
    }
  }, [])

  const close = useRef(onClose)
  close.current = onClose
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !document.querySelector('[aria-modal="true"], [role="menu"]'))
        close.current()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [])

  const change = (uid: number, part: Partial<Row>) =>
    setRows((now) => now?.map((row) => (row.suggestion.uid === uid ? { ...row, ...part } : row)))
  /** An undo brings letters back under new numbers, and they can be filed again. */
  const follow = (before: number, uid: number, isAway: boolean) => {
    const moved = <T,>(by: Record<number, T>) => (by[before] === undefined ? by : { ...by, [uid]: by[before] })
    setMails(moved)
    setTargets(moved)
    setRows((now) =>
      now?.map((row) =>
        row.suggestion.uid === before
          ? { suggestion: { ...row.suggestion, uid, newCategory: false }, state: isAway ? 'done' : 'pending' }
          : row,
      ),
    )
  }
  async function apply({ suggestion }: Row): Promise<boolean> {
    const answer = await applyTriageSuggestion(suggestion, targets[suggestion.uid])
    change(suggestion.uid, answer.ok ? { state: 'done' } : { state: 'failed', error: answer.error })
    return answer.ok
  }
  async function applyAll(some: readonly Row[]) {
    setBusy(true)
    const applied: TriageSuggestion[] = []
    for (const row of some) if (await apply(row)) applied.push(row.suggestion)
    setBusy(false)
    if (!applied.length) return
    recordTidying(applied, onChanged, follow)
    onChanged()
  }

  const waiting = rows?.filter(({ state }) => state === 'pending').length ?? 0
  const counted = waiting === 1 ? '1 suggestion to review' : `${waiting} suggestions to review`
  return (
    <section className={styles.panel} aria-label="Suggested tidy-up">
      <header>
        <div>
          <h2>Suggested tidy-up</h2>
          <p role="status">{rows || error ? !error && counted : 'Reading your inbox…'}</p>
        </div>
        <IconButton icon="close" label="Close" onClick={onClose} />
      </header>
      <div className={styles.body}>
        {error && <p role="alert">{error}</p>}
        {!rows && !error && <p>Sorting through what is there…</p>}
        {rows?.length === 0 && <p>Nothing to suggest — your inbox looks sorted already.</p>}
        {SECTIONS.map(({ action, label, about, button }) => {
          const own = rows?.filter(({ suggestion }) => suggestion.action === action) ?? []
          if (!own.length) return null
          const pending = own.filter(({ state }) => state === 'pending')
          const isOpen = open.has(action)
          const toggle = () => setOpen(new Set(isOpen ? [...open].filter((one) => one !== action) : [...open, action]))
          return (
            <section key={action}>
              <div className={styles.sectionHead}>
                <button type="button" aria-expanded={isOpen} onClick={toggle}>
                  <SymbolIcon name={isOpen ? 'expand_more' : 'chevron_right'} size={18} />
                  {label} <small>{own.length}</small>
                </button>
                {action === 'file' && pending.length > 0 && (
                  <Button tone="soft" small disabled={busy} onClick={() => void applyAll(pending)}>
                    File all {pending.length}
                  </Button>
                )}
              </div>
              {isOpen && <p className={styles.about}>{about}</p>}
              {isOpen &&
                own.map((row) => (
                  <Suggestion
                    key={row.suggestion.uid}
                    row={row}
                    mail={mails[row.suggestion.uid]}
                    target={targets[row.suggestion.uid]}
                    button={button}
                    busy={busy}
                    onApply={() => void applyAll([row])}
                    onSkip={() => change(row.suggestion.uid, { state: 'skipped' })}
                  />
                ))}
            </section>
          )
        })}
        {rejected.length > 0 && (
          <div className={styles.rejected}>
            <p>{rejected.length === 1 ? '1 suggestion was not offered:' : `${rejected.length} suggestions were not offered:`}</p>
            {rejected.slice(0, 8).map(({ uid, proposed, because }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two of them may be alike
              <p key={`${uid} ${at}`}>
                · {proposed} — {because}
              </p>
            ))}
          </div>
        )}
      </div>
    </section>
  )
}

interface SuggestionProps {
  row: Row
  mail: { subject: string; from: string } | undefined
  target: Unsubscribe | undefined
  button: string | undefined
  busy: boolean
  onApply(): void
  onSkip(): void
}
function Suggestion({ row, mail, target, button, busy, onApply, onSkip }: SuggestionProps) {
  const { suggestion, state, error } = row
  const { uid, action, category, newCategory, reason } = suggestion
  const isLetter = action === 'unsubscribe' && target?.kind === 'mailto'
  return (
    <div className={join(styles.row, state !== 'pending' && styles.past)}>
      <div>
        <strong>{mail?.subject ?? `Message ${uid}`}</strong>
        <p>{[mail?.from, reason].filter(Boolean).join(' · ')}</p>
        {category && (
          <p>
            → {category}
            {newCategory && ' (new category)'}
          </p>
        )}
        {action === 'unsubscribe' && target && (
          <p className={styles.target} title={target.target}>
            {isLetter ? `Write to ${target.target.replace(/^mailto:/i, '')}` : `Opens ${target.target}`}
          </p>
        )}
        {error && <p role="alert">{error}</p>}
      </div>
      {state === 'done' && <SymbolIcon name="check" size={18} />}
      {state === 'skipped' && <small>skipped</small>}
      {state === 'pending' && isLetter && <small>write to them</small>}
      {state === 'pending' && button && !isLetter && (
        <>
          <Button small disabled={busy} onClick={onApply}>
            {button}
          </Button>
          <IconButton small icon="close" label="Leave this one alone" disabled={busy} onClick={onSkip} />
        </>
      )}
    </div>
  )
}

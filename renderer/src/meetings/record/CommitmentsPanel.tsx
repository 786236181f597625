// What the assistant found agreed in a meeting. Nothing is filed until the user says so.

import { useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import type { MeetingCommitment } from '../../../../shared/meetings/validate.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { INTENT_CLASSES, INTENT_LABELS } from '../../../../shared/workItems/intents.ts'
import { formatDayOfWeek } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { join } from '../../lib/kit/join.ts'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { type CommitmentsOf, fileCommitments } from './fileCommitments.ts'
import styles from './record.module.css'

const LONGEST_QUOTE = 120
const dueDay = (due: string) => formatDayOfWeek(parseDueValue(due)?.ms ?? Number.NaN)
const cut = (text: string) => (text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE)}…` : text)

interface Props extends CommitmentsOf {
  commitments: readonly MeetingCommitment[]
  onFiled: () => void
}

export function CommitmentsPanel({ commitments, onFiled, ...about }: Props) {
  const [given, setGiven] = useState(commitments)
  const [rows, setRows] = useState(commitments)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  if (given !== commitments) {
    setGiven(commitments)
    setRows(commitments)
    setError(null)
  }
  const chosen = rows.filter(({ checked }) => checked)
  const change = (row: MeetingCommitment, patch: Partial<MeetingCommitment>) =>
    setRows((before) => before.map((one) => (one === row ? { ...one, ...patch } : one)))

  async function file() {
    if (busy || !chosen.length) return
    setBusy(true)
    setError(null)
    const { filed, error: failure } = await fileCommitments(chosen, about)
    setBusy(false)
    if (!failure) return onFiled()
    // What is filed must not be filed again with the next press.
    const done = new Set(chosen.slice(0, filed))
    setRows((before) => before.filter((row) => !done.has(row)))
    setError(`${filed ? `${counted(filed, 'item')} filed. The rest was not: ` : 'Nothing was filed: '}${failure}`)
  }
  const latest = useRef(file)
  latest.current = file
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || event.defaultPrevented || event.repeat || event.metaKey || event.ctrlKey || event.altKey) return
      const { target } = event
      if (target instanceof Element && target.closest('input, textarea, select, button, a, [contenteditable], [role=menu]')) return
      // The wrap-up is a dialog itself.
      const dialog = document.querySelector('[role=dialog][aria-modal=true]')
      if (dialog && !dialog.querySelector('[data-testid=commitments]')) return
      event.preventDefault()
      void latest.current()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [])

  if (!rows.length) return null
  return (
    <section className={join(styles.group, styles.found)} data-testid="commitments">
      <h3>
        Ombrix found {counted(rows.length, 'thing')} in this meeting
        <small>nothing files until you say so</small>
      </h3>
      <ul className={styles.items}>
        {rows.map((row, at) => {
          const { title, checked, intentClass, dueAt, mine, ownerAccountId, ownerName, anchored, segment } = row
          const next = INTENT_CLASSES[(INTENT_CLASSES.indexOf(intentClass) + 1) % INTENT_CLASSES.length] ?? intentClass
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: two may have the same words
            <li key={at} className={join(!checked && styles.dimmed)}>
              <Check
                checked={checked}
                aria-label={`${checked ? 'Uncheck' : 'Check'}: ${title}`}
                onChange={(on) => change(row, { checked: on })}
              />
              <div className={styles.words}>
                <p>
                  {title}
                  <button
                    type="button"
                    className={styles.intent}
                    data-tip="Change the category"
                    onClick={() => change(row, { intentClass: next })}
                  >
                    {INTENT_LABELS[intentClass]}
                  </button>
                  {dueAt && <small>· due {dueDay(dueAt)}</small>}
                  {!mine && <small>· owner is {ownerName || 'someone else'}, not you</small>}
                  {/* Without an account nobody knows whether that is the user. */}
                  {!ownerAccountId && ownerName && <small>· {ownerName}</small>}
                </p>
                <small>
                  {anchored && segment
                    ? `[${formatElapsed(segment.startMs)}] ${segment.speakerName}: “${cut(segment.text)}”`
                    : 'No transcript anchor — the machine’s reading, verify before you rely on it'}
                </small>
              </div>
            </li>
          )
        })}
      </ul>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      <footer>
        <small>{about.deskNodeId ? 'everything stays on this meeting’s desk' : 'everything goes to Focus'}</small>
        <span>
          <Kbd>↵</Kbd>
          <Button tone="primary" disabled={busy || !chosen.length} onClick={() => void file()}>
            File {counted(chosen.length, 'item')}
          </Button>
        </span>
      </footer>
    </section>
  )
}

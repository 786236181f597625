import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { KeyHint } from '../../../../shared/records/settings.ts'
import { quitAndReopen } from '../../lib/computerWords.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { Buttons, Note } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import type { KeyService } from './keys.ts'
import { errorText } from './words.ts'

const noKey: KeyHint = { hasKey: false, last4: null }
type Status = { kind: 'idle' | 'saving' | 'testing' } | { kind: 'good' | 'bad'; text: string }
const idle: Status = { kind: 'idle' }

/** `canStore` is false where the system has no keychain: nothing is kept in plain text. */
export function ApiKeyRow({ service, canStore, onSaved }: { service: KeyService; canStore: boolean; onSaved?: () => void }) {
  const [hint, setHint] = useState(noKey)
  const [needsRestart, setNeedsRestart] = useState(false)
  const [editing, setEditing] = useState(false)
  const [typed, setTyped] = useState('')
  const [revealed, setRevealed] = useState(false)
  const [status, setStatus] = useState<Status>(idle)
  const here = useRef(true)

  useEffect(() => {
    here.current = true
    service.hint().then(
      (found) => {
        if (!here.current) return
        setHint(found)
        setNeedsRestart(false)
      },
      (error) => {
        console.error(`[settings] ${service.label}:`, error)
        if (here.current) setNeedsRestart(true)
      },
    )
    return () => {
      here.current = false
    }
  }, [service])

  const busy = status.kind === 'saving' || status.kind === 'testing'
  const leaveEditing = () => {
    setEditing(false)
    setTyped('')
    setRevealed(false)
  }
  async function save(event: FormEvent) {
    event.preventDefault()
    if (!typed.trim() || busy || !canStore) return
    setStatus({ kind: 'saving' })
    try {
      const answer = await service.save(typed)
      if (!answer.ok) return setStatus({ kind: 'bad', text: answer.error || 'Save failed.' })
      setHint({ hasKey: answer.hasKey ?? true, last4: answer.last4 ?? null })
      leaveEditing()
      setStatus({ kind: 'good', text: 'Key saved. Encrypted with the system keychain.' })
      onSaved?.()
    } catch (error) {
      setStatus({ kind: 'bad', text: `Save failed: ${errorText(error, 'unknown error')} ${quitAndReopen}, then try again.` })
    }
  }
  async function test() {
    setStatus({ kind: 'testing' })
    try {
      const answer = await service.test()
      setStatus(
        answer.ok
          ? { kind: 'good', text: `Key works · ${answer.model || 'connected'}.` }
          : { kind: 'bad', text: answer.error || 'Test failed.' },
      )
    } catch (error) {
      setStatus({ kind: 'bad', text: errorText(error, 'Test failed.') })
    }
  }
  async function remove() {
    const sure = await askToConfirm({ title: 'Clear this API key?', body: service.removal, confirmLabel: 'Clear key', danger: true })
    if (!sure) return
    try {
      const answer = await service.clear()
      if (!answer.ok) return setStatus({ kind: 'bad', text: answer.error || 'Clear failed.' })
      setHint(noKey)
      leaveEditing()
      setStatus({ kind: 'good', text: 'Key removed.' })
    } catch (error) {
      setStatus({ kind: 'bad', text: errorText(error, 'Clear failed.') })
    }
  }

  return (
    <div className={styles.key} data-testid={`api-key-${service.id}`}>
      <div className={styles.keyHead}>
        <h4>{service.label}</h4>
        {needsRestart ? <Chip tone="warn">Restart needed</Chip> : hint.hasKey && !editing && <Chip tone="good">Set</Chip>}
      </div>
      <p className={styles.small}>{service.purpose}</p>
      {needsRestart && (
        <Note tone="warn">
          The part of OmbrixDesk that keeps this key is not running. {quitAndReopen}; until then saving and testing this key will not work.
        </Note>
      )}
      {hint.hasKey && !editing ? (
        <div className={styles.stored}>
          <code>
            <span aria-hidden="true">••••••••</span>
            {hint.last4 ?? '????'}
          </code>
          <Buttons>
            <Button
              small
              onClick={() => {
                setEditing(true)
                setStatus(idle)
              }}
            >
              Replace
            </Button>
            <Button small disabled={busy} onClick={test}>
              {status.kind === 'testing' ? 'Testing…' : 'Test'}
            </Button>
            <Button small tone="plain" disabled={busy} onClick={remove}>
              Remove
            </Button>
          </Buttons>
        </div>
      ) : (
        <form className={styles.stored} onSubmit={save}>
          <input
            className="zv-field"
            type={revealed ? 'text' : 'password'}
            aria-label={service.label}
            placeholder={service.placeholder}
            autoComplete="off"
            spellCheck={false}
            disabled={!canStore}
            value={typed}
            onChange={(event) => {
              setTyped(event.target.value)
              setStatus(idle)
            }}
          />
          <Button tone="plain" aria-label={`${revealed ? 'Hide' : 'Show'} what is typed`} onClick={() => setRevealed(!revealed)}>
            {revealed ? 'Hide' : 'Show'}
          </Button>
          <Button type="submit" disabled={!typed.trim() || busy || !canStore}>
            {status.kind === 'saving' ? 'Saving…' : 'Save key'}
          </Button>
          {editing && (
            <Button
              tone="plain"
              onClick={() => {
                leaveEditing()
                setStatus(idle)
              }}
            >
              Cancel
            </Button>
          )}
        </form>
      )}
      {'text' in status && <Note tone={status.kind}>{status.text}</Note>}
      {!hint.hasKey && (
        <a className={styles.small} href={service.help.address}>
          {service.help.label}
        </a>
      )}
    </div>
  )
}

// A button on a desk or in a row: it asks the assistant, or runs a command after the user has agreed.
import { useRef, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import type { ColumnConfig } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './fields.module.css'

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

async function askAssistant(content: string): Promise<string> {
  const reply = await api.chat.send({ taskId: null, messages: [{ role: 'user', content, ts: Date.now() }] })
  if (!isObject(reply)) return 'failed'
  if (!reply.ok) return textOf(reply.error) || 'failed'
  return (isObject(reply.message) && textOf(reply.message.content)) || '(empty response)'
}

async function runCommand(payload: string): Promise<string> {
  const command = payload.trim()
  if (!command) return 'Add a shell command in the button setup first.'
  const result = await api.streamdeck.execute({ type: 'run-shell', command, timeoutMs: 10_000 })
  if (isObject(result) && result.ok) return 'Command completed.'
  return (isObject(result) && textOf(result.error)) || 'Command failed.'
}

export function FieldRunButton({ config, variant }: { config: ColumnConfig; variant: 'cell' | 'widget' }) {
  const isRunning = useRef(false)
  const place = useRef<HTMLDivElement>(null)
  const [busy, setBusy] = useState(false)
  const [outcome, setOutcome] = useState('')
  const run = async () => {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    try {
      const { action = 'shell', payload = '' } = config
      setOutcome(await (action === 'ai-prompt' ? askAssistant(payload) : runCommand(payload)))
    } catch (error) {
      setOutcome((error instanceof Error && error.message) || 'The action could not be completed.')
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }
  return (
    <div ref={place} className={styles.run}>
      <Button
        small={variant === 'cell'}
        icon={busy ? 'progress_activity' : 'play_arrow'}
        className={join(busy && styles.running)}
        disabled={busy}
        onClick={() => void run()}
      >
        {busy ? 'Running…' : config.label || 'Run'}
      </Button>
      {outcome && variant === 'widget' && (
        <div className={styles.outcome} role="status">
          {outcome}
        </div>
      )}
      {/* A cell has no room for words. */}
      {outcome && variant === 'cell' && (
        <Popover anchor={place} label="Answer" className={styles.answer} onClose={() => setOutcome('')}>
          <div className={styles.outcome} role="status">
            {outcome}
          </div>
        </Popover>
      )}
    </div>
  )
}

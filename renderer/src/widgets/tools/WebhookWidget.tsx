// Sends what is wired into it to an address.
import { useState } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import styles from './tools.module.css'

export function readWebhook(content: string): string {
  const read = parseJson(content)
  return isObject(read) && typeof read.url === 'string' ? read.url : ''
}

export default function WebhookWidget({ widget, inline }: WidgetBodyProps) {
  const saved = readWebhook(widget.content)
  const { editable } = usePresentation()
  const [typed, setTyped] = useState<string | null>(null)
  const [sending, setSending] = useState(false)
  const [result, setResult] = useState<{ ok: boolean; text: string } | null>(null)
  const url = typed ?? saved
  const save = async () => {
    if (url !== saved) {
      const content = JSON.stringify({ url })
      recordContentStep({ widgetId: widget.id, label: 'Change the address', before: widget.content, after: content })
      await useWidgetStore.getState().update(widget.id, { content })
    }
    setTyped((now) => (now === url ? null : now))
  }
  useUnmountFlush(widget.id, save)

  async function test() {
    if (!url.trim()) return setResult({ ok: false, text: 'Enter a URL first.' })
    setSending(true)
    setResult(null)
    const body = JSON.stringify({ test: true, from: 'OmbrixDesk', at: new Date().toISOString() })
    const answer = await api.webhooks.send({ url, body }).catch((error: unknown) => ({ ok: false, status: null, error: String(error) }))
    setSending(false)
    const status = answer.status ? ` (${answer.status})` : ''
    setResult({ ok: answer.ok, text: answer.ok ? `Sent OK${status}` : answer.error || 'Send failed.' })
  }
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.hook}>
        <strong>Send to a URL</strong>
        <input
          type="url"
          className="zv-field"
          aria-label="Address"
          spellCheck={false}
          readOnly={!editable}
          placeholder="https://chat.example.com/hooks/…  or any endpoint"
          value={url}
          onChange={(event) => setTyped(event.target.value)}
          onBlur={() => void save()}
          onKeyDown={(event) => event.key === 'Enter' && void save()}
        />
        <small>Wire a tool into this and its content POSTs here whenever it changes.</small>
        <div className={styles.line}>
          <Button small icon={sending ? 'hourglass_empty' : 'send'} disabled={sending} onClick={() => void test()}>
            {sending ? 'Sending…' : 'Send test'}
          </Button>
          {result && (
            <span role="status" className={result.ok ? styles.right : styles.wrong}>
              {result.text}
            </span>
          )}
        </div>
      </div>
    </WidgetBodyFrame>
  )
}

// An address to which other services post. What comes stands in the widget and runs the wires that are drawn out of it.
import { useEffect, useRef, useState } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { readablePayload, readInboundHook } from '../../../../shared/widgetContent/inboundHook.ts'
import { accountServiceUrl } from '../../lib/cloud/accountService.ts'
import { registerInboundHook } from '../../lib/cloud/organisations.ts'
import { formatMoment } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import styles from './tools.module.css'

const COPIED_MS = 1400

/** By widget, since a body can be drawn twice at a time. */
const registering = new Set<string>()

function useRegistration(id: string, title: string, url: string, mayRegister: boolean): 'registering' | 'unavailable' {
  const token = useAccountStore(({ sessionToken }) => sessionToken)
  const [failed, setFailed] = useState(false)
  const newest = useRef(title)
  newest.current = title
  useEffect(() => {
    if (url || !token || !mayRegister || registering.has(id)) return
    registering.add(id)
    setFailed(false)
    void registerInboundHook(token, { targetKind: 'widget', targetId: id, label: newest.current })
      .then((hook) => {
        if (!hook) return setFailed(true)
        // What came to an earlier address stays.
        const stored = parseJson(widgetById(id)?.content ?? '')
        const content = { ...(isObject(stored) && stored), hookId: hook.id, url: accountServiceUrl(`/hook/${hook.token}`) }
        return useWidgetStore.getState().update(id, { content: JSON.stringify(content) }, { record: false })
      })
      .finally(() => registering.delete(id))
  }, [id, url, token, mayRegister])
  return token && mayRegister && !failed ? 'registering' : 'unavailable'
}

export default function InboundHookWidget({ widget, inline }: WidgetBodyProps) {
  const { url, lastPayload, received } = readInboundHook(widget.content)
  const isSignedOut = useAccountStore(({ sessionToken }) => !sessionToken)
  const { editable } = usePresentation()
  const state = useRegistration(widget.id, widget.title, url, editable)
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = () =>
    navigator.clipboard.writeText(url).then(
      () => setCopied(true),
      () => {},
    )
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.hook}>
        <strong>Receive from a URL</strong>
        {url && (
          <>
            <div className={styles.address}>
              <input className="zv-field" aria-label="Address" readOnly value={url} onFocus={(event) => event.currentTarget.select()} />
              <Button small icon={copied ? 'check' : 'content_copy'} title="Copy URL" onClick={() => void copy()}>
                {copied ? 'Copied' : 'Copy'}
              </Button>
            </div>
            {lastPayload && <pre className={styles.payload}>{readablePayload(lastPayload)}</pre>}
            {received.length > 1 && (
              <details>
                <summary>Earlier ({received.length - 1})</summary>
                {received.slice(1).map(({ id, at, payload }) => (
                  <section key={id}>
                    <small>{formatMoment(at)}</small>
                    <pre className={styles.payload}>{readablePayload(payload)}</pre>
                  </section>
                ))}
              </details>
            )}
            <small>POST to this URL and the body lands here, firing any wire drawn out of this tool.</small>
          </>
        )}
        {!url && state === 'registering' && (
          <small>
            <SymbolIcon name="hourglass_empty" size={14} /> Creating your URL…
          </small>
        )}
        {!url && state === 'unavailable' && (
          <small>
            Inbound webhooks aren't available on your server yet. Once it's updated, reopen this desk and a URL will appear here.
          </small>
        )}
        {!url && isSignedOut && editable && (
          <Button small onClick={() => useSignInPromptStore.getState().requestOpen()}>
            Sign in to get an address
          </Button>
        )}
      </div>
    </WidgetBodyFrame>
  )
}

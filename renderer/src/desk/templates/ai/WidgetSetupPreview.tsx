// "Set up with AI" for one widget: a proposal that suits it, written into it once the user accepts.
import { useEffect, useRef, useState } from 'react'
import { isObject } from '../../../../../shared/records/common.ts'
import { RequestSources, useRequestSources } from '../../../aiRuntime/index.ts'
import { api } from '../../../lib/api/index.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { Check } from '../../../lib/kit/Check.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../../lib/kit/keptWords.ts'
import styles from './ai.module.css'
import { askQuietly, type Refusal, refusalOf } from './answers.ts'
import { applySetupLines, applySetupResult, STRUCTURED, type StructuredSetup } from './applySetup.ts'
import { docOutlineLines } from './outline.ts'
import { Refused } from './Refused.tsx'
import { Outline } from './SuggestionPreview.tsx'
import { useWidgetAiSetupStore } from './widgetAi.ts'

interface Items {
  applyAs: string
  noun: string
  items: readonly { id: string; text: string }[]
}
type Draft = { setup: StructuredSetup } | Items | Refusal

const OVERLAY = 300
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

function readDraft(answer: unknown): Draft {
  if (isObject(answer) && answer.ok === true) {
    const applyAs = textOf(answer.applyAs)
    const form = STRUCTURED.find((known) => known === applyAs)
    if (form) return { setup: { ...answer, applyAs: form } }
    const items = (Array.isArray(answer.items) ? answer.items : [])
      .filter(isObject)
      .flatMap(({ id, text }) => (typeof text === 'string' && text.trim() ? [{ id: textOf(id) || text, text }] : []))
    if (items.length) return { applyAs, noun: textOf(answer.noun) || 'items', items }
  }
  return refusalOf(answer, 'AI setup could not draft anything.')
}

export default function WidgetSetupPreview() {
  const { open, widgetId, intent } = useWidgetAiSetupStore()
  return open && widgetId && <Setup key={widgetId} widgetId={widgetId} intent={intent ?? ''} />
}

function Setup({ widgetId, intent }: { widgetId: string; intent: string }) {
  const { close } = useWidgetAiSetupStore.getState()
  const [focus, setFocus, forgetFocus] = useKeptWords(intent ? null : `setup ${widgetId}`, intent)
  const [draft, setDraft] = useState<Draft | null>(null)
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set())
  const [error, setError] = useState<string | null>(null)
  const sources = useRequestSources()
  const latest = useRef(0)
  const ask = async (prompt: string) => {
    const own = latest.current + 1
    latest.current = own
    setDraft(null)
    setError(null)
    await flushDrafts(widgetId)
    const answer = readDraft(
      await askQuietly(() => api.ai.suggestWidgetSetup({ widgetId, ...(prompt.trim() && { prompt: prompt.trim() }), ...sources.options })),
    )
    // Only the newest question counts, and none of a dialog that is gone.
    if (latest.current !== own) return
    setDraft(answer)
    if ('items' in answer) setTicked(new Set(answer.items.map(({ id }) => id)))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once when it opens
  useEffect(() => {
    void ask(intent)
    return () => {
      latest.current = -1
    }
  }, [])
  const items = draft && 'items' in draft ? draft : null
  const setup = draft && 'setup' in draft ? draft.setup : null
  const count = items?.items.filter(({ id }) => ticked.has(id)).length ?? 0
  const accept = async () => {
    const written = setup
      ? await applySetupResult(widgetId, setup).catch(() => false)
      : items &&
        (await applySetupLines(
          widgetId,
          items.applyAs,
          items.items.filter(({ id }) => ticked.has(id)).map(({ text }) => text),
        ).catch(() => false))
    if (written) {
      forgetFocus()
      close()
    } else setError('This could not be written into the work widget. Nothing was changed.')
  }
  const toggle = (id: string) => {
    const next = new Set(ticked)
    if (!next.delete(id)) next.add(id)
    setTicked(next)
  }
  return (
    <Dialog
      title="Set up with AI"
      width={460}
      z={OVERLAY}
      testId="widget-setup"
      onClose={close}
      corner={<IconButton icon="close" label="Close" onClick={close} />}
      actions={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button tone="primary" disabled={!setup && !count} onClick={() => void accept()}>
            {setup ? 'Set up' : count ? `Add ${count}` : 'Add'}
          </Button>
        </>
      }
    >
      <form
        className={styles.focus}
        onSubmit={(event) => {
          event.preventDefault()
          void ask(focus)
        }}
      >
        <input
          type="text"
          className="zv-field"
          aria-label="What to focus on"
          placeholder="Optional: tell the AI what to focus on, then press Enter"
          value={focus}
          onChange={(event) => setFocus(event.target.value)}
        />
        <Button type="submit" disabled={!draft}>
          Redraft
        </Button>
      </form>
      <RequestSources sources={sources} prompt={focus} disabled={!draft} />
      {!draft && (
        <p className={styles.waiting} role="status">
          <SymbolIcon name="auto_awesome" size={20} /> Drafting suggestions
        </p>
      )}
      {draft && 'ok' in draft && <Refused refusal={draft} />}
      {setup && <Structured setup={setup} />}
      {items && (
        <div className={styles.items}>
          <p className={styles.sub}>Proposed {items.noun}, tick the ones to add</p>
          {items.items.map(({ id, text }) => (
            <Check key={id} label={text} checked={ticked.has(id)} onChange={() => toggle(id)} />
          ))}
        </div>
      )}
      {error && (
        <p className={styles.refused} role="alert">
          {error}
        </p>
      )}
    </Dialog>
  )
}

function Structured({ setup }: { setup: StructuredSetup }) {
  const { applyAs, summary, pageContent, url, text, title, refTitle, refId } = setup
  const lines = applyAs === 'page-doc' ? docOutlineLines(pageContent) : []
  const words = textOf(url) || textOf(text) || textOf(title) || textOf(refTitle) || textOf(refId)
  return (
    <div className={styles.items}>
      {textOf(summary) && <p>{textOf(summary)}</p>}
      {applyAs === 'page-doc' && <div className={styles.preview}>{lines.length ? <Outline lines={lines} /> : 'A starter document.'}</div>}
      {applyAs !== 'page-doc' && words && <div className={styles.preview}>{words}</div>}
    </div>
  )
}

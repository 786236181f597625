// Greets the user on a desk that was an idea of a mind map: what the assistant proposes for it, and the sites it may need.
import { useEffect, useRef, useState } from 'react'
import type { BuildSuggestion } from '../../../../../shared/assistant/deskBuild.ts'
import { isObject } from '../../../../../shared/records/common.ts'
import { api } from '../../../lib/api/index.ts'
import { EntityIcon } from '../../../lib/catalogue/EntityIcon.tsx'
import { CONNECTED_APP_PRESETS, type ConnectedAppPreset } from '../../../lib/catalogue/presets.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { placeSuggestions, readSuggestions } from '../../templates/ai/placeSuggestions.ts'
import styles from './StartingKitPanel.module.css'

const APPS = ['gmail', 'gcal', 'notion', 'slack', 'linear', 'chatgpt', 'claude', 'figma']
const apps = APPS.flatMap((id) => CONNECTED_APP_PRESETS.find((preset) => preset.id === id) ?? [])

const requestFor = (label: string, path: readonly string[]) =>
  `I'm starting work on a focused task: "${label}"${path.length ? ` (within: ${path.join(' › ')})` : ''}. Suggest the most useful work widgets and browser tabs to get this specific task done — keep it tight and practical.`

const browserFor = ({ id, title, url }: ConnectedAppPreset): BuildSuggestion => ({
  id: `app:${id}`,
  kind: 'webview',
  title,
  reason: '',
  content: url,
})

interface Kit {
  state: 'loading' | 'ready' | 'error'
  intent: string
  suggestions: readonly BuildSuggestion[]
}

function useKit(taskId: string, request: string): Kit {
  const [kit, setKit] = useState<Kit>({ state: 'loading', intent: '', suggestions: [] })
  useEffect(() => {
    let left = false
    const show = (answer: unknown) => {
      if (left) return
      const { ok, intent, suggestions: given } = isObject(answer) ? answer : {}
      const suggestions = ok === true ? readSuggestions(given) : []
      setKit({ state: suggestions.length ? 'ready' : 'error', intent: typeof intent === 'string' ? intent : '', suggestions })
    }
    api.setup.buildFromPrompt({ prompt: request, taskId }).then(show, () => show(null))
    return () => {
      left = true
    }
  }, [taskId, request])
  return kit
}

interface Props {
  taskId: string
  nodeLabel: string
  nodePath: readonly string[]
  /** From now on the desk is not empty any more. */
  onAdding: () => void
  onDismiss: () => void
}

export function StartingKitPanel({ taskId, nodeLabel, nodePath, onAdding, onDismiss }: Props) {
  const { state, intent, suggestions } = useKit(taskId, requestFor(nodeLabel, nodePath))
  // Proposals are chosen until they are left out, sites only when the user wants them.
  const [leftOut, setLeftOut] = useState<ReadonlySet<string>>(new Set())
  const [sites, setSites] = useState<ReadonlySet<string>>(new Set())
  const [adding, setAdding] = useState(false)
  const [error, setError] = useState('')
  const placed = useRef(new Set<string>())
  const chosen = [...suggestions.filter(({ id }) => !leftOut.has(id)), ...apps.filter(({ id }) => sites.has(id)).map(browserFor)]
  const add = async () => {
    setAdding(true)
    setError('')
    onAdding()
    try {
      await placeSuggestions(taskId, chosen, 'Starting kit', placed.current)
      onDismiss()
    } catch (reason) {
      setError(`Not everything could be added. ${reason instanceof Error ? reason.message : ''} Try again for the rest.`)
      setAdding(false)
    }
  }
  const flip = (set: ReadonlySet<string>, id: string) => {
    const next = new Set(set)
    if (!next.delete(id)) next.add(id)
    return next
  }
  return (
    <section className={styles.panel} aria-label="Starting kit" data-floating-menu data-edge-pan-quiet data-testid="mindmap-starting-kit">
      <header>
        <SymbolIcon name="auto_awesome" size={20} />
        <span>
          <h2>Starting kit for “{nodeLabel}”</h2>
          {intent && <p>{intent}</p>}
        </span>
        <IconButton small icon="close" label="Dismiss starting kit" onClick={onDismiss} />
      </header>
      <div className={styles.body}>
        <button
          type="button"
          className={styles.describe}
          data-testid="starting-kit-describe"
          onClick={() => dispatchEvent(new CustomEvent('zv:open-assistant'))}
        >
          <SymbolIcon name="forum" size={18} />
          <span>
            <strong>Or just tell the assistant what you want to set up</strong>
            <small>e.g. "track my sales leads and research them" — it builds the table, an agent, and the wiring for you to confirm.</small>
          </span>
        </button>
        {state === 'loading' && (
          <p className={styles.words} role="status">
            Thinking up the right work widgets & tabs…
          </p>
        )}
        {state === 'error' && (
          <p className={styles.words}>Couldn’t generate suggestions right now. You can still add a browser below, or use the + Add menu.</p>
        )}
        {state === 'ready' && (
          <>
            <h3>Suggested work widgets</h3>
            <div className={styles.widgets}>
              {suggestions.map(({ id, kind, title, reason }) => {
                const isOn = !leftOut.has(id)
                const label = findWidgetKind(kind)?.label ?? kind
                return (
                  <button
                    key={id}
                    type="button"
                    aria-pressed={isOn}
                    disabled={adding}
                    data-testid={`kit-widget-${kind}`}
                    onClick={() => setLeftOut(flip(leftOut, id))}
                  >
                    <SymbolIcon name={isOn ? 'check_circle' : 'radio_button_unchecked'} size={18} />
                    <span>
                      <strong>{title || label}</strong>
                      <small>{reason || label}</small>
                    </span>
                  </button>
                )
              })}
            </div>
          </>
        )}
        <h3>Open a browser</h3>
        <div className={styles.sites}>
          {apps.map(({ id, title, url, icon, color }) => (
            <button
              key={id}
              type="button"
              aria-pressed={sites.has(id)}
              disabled={adding}
              data-tip={url}
              data-testid={`kit-app-${id}`}
              onClick={() => setSites(flip(sites, id))}
            >
              <EntityIcon kind="connected" id={id} size={16} fallback={icon} glyphColor={color} />
              {title}
              {sites.has(id) && <SymbolIcon name="check" size={14} />}
            </button>
          ))}
        </div>
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </div>
      <footer>
        <Button onClick={onDismiss}>Not now</Button>
        <Button
          tone="primary"
          icon={adding ? 'hourglass_top' : undefined}
          disabled={!chosen.length || adding}
          data-testid="kit-add"
          onClick={() => void add()}
        >
          {chosen.length ? `Add ${chosen.length} to canvas` : 'Add to canvas'}
        </Button>
      </footer>
    </section>
  )
}

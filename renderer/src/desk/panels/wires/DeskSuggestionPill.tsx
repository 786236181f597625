// Proposes one next step for letting the desk work by itself: once a day at most, in a pause, and only while somebody could do it.
import { useEffect, useMemo, useState } from 'react'
import { isObject } from '../../../../../shared/records/common.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useNoticeStore } from '../../../lib/notice/notices.ts'
import { assistant } from '../../../lib/services/assistant.ts'
import { readStored, writeStored } from '../../../lib/storeKit/stored.ts'
import { useFocusSessionStore } from '../../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { pickDeskSuggestion } from './automations.ts'
import styles from './DeskSuggestionPill.module.css'

const KEY = 'zv:desk-suggestions-dismissed'
const MOST = 500
/** So long nobody must have touched anything. */
const PAUSE_MS = 25_000

interface Stored {
  ids: string[]
  /** The local day on which one was shown last, and which. */
  day: string
  shown: string
}
function readShown(): Stored {
  const stored = readStored(KEY)
  const { ids, day, shown } = isObject(stored) ? stored : {}
  return {
    ids: Array.isArray(ids) ? ids.filter((id): id is string => typeof id === 'string') : [],
    day: typeof day === 'string' ? day : '',
    shown: typeof shown === 'string' ? shown : '',
  }
}
/** Nobody is sent to an assistant that has neither a key nor a model. */
async function canAnswer(): Promise<boolean> {
  const status = await api.localAi.getStatus().catch(() => null)
  return !!status && (Object.values(status.cloudProviders).includes(true) || status.tiers.some(({ installed }) => installed))
}

const today = () => new Date().toDateString()

/** True from the first pause on, and while what is proposed could be done. */
function useQuietMoment(key: string): boolean {
  const [quietFor, setQuietFor] = useState('')
  const isInSession = useFocusSessionStore((state) => state.active !== null)
  useEffect(() => {
    if (!key || isInSession || quietFor === key) return
    let timer: ReturnType<typeof setTimeout>
    const propose = async () => {
      if (await canAnswer()) setQuietFor(key)
    }
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(propose, PAUSE_MS)
    }
    wait()
    for (const name of ['keydown', 'pointerdown', 'wheel']) addEventListener(name, wait, { capture: true, passive: true })
    return () => {
      clearTimeout(timer)
      for (const name of ['keydown', 'pointerdown', 'wheel']) removeEventListener(name, wait, true)
    }
  }, [key, isInSession, quietFor])
  return quietFor === key && !isInSession
}

export function DeskSuggestionPill() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const isLoaded = useWidgetStore((state) => !!deskId && state.layoutHydratedFor === deskId && !state.loadingFor)
  const widgets = useWidgetStore((state) => state.widgets)
  const links = useWidgetLinkStore((state) => state.links)
  const areWiresLoaded = useWidgetLinkStore((state) => !state.loadingFor)
  const suggestion = useMemo(() => pickDeskSuggestion(widgets, links), [widgets, links])
  const [stored, setStored] = useState(readShown)
  const hasNotice = useNoticeStore((state) => state.notice !== null)
  const key = deskId && suggestion ? `${deskId} ${suggestion.id}` : ''
  // One that was sent away leaves its place empty: the next best would be one more thing to send away.
  const isDue = isLoaded && areWiresLoaded && !!key && !stored.ids.includes(key) && (stored.day !== today() || stored.shown === key)
  const isQuiet = useQuietMoment(isDue ? key : '')
  const isShown = isDue && isQuiet
  useEffect(() => {
    if (!isShown) return
    const next = { ...readShown(), day: today(), shown: key }
    writeStored(KEY, next)
    setStored(next)
  }, [isShown, key])
  if (!isShown || !suggestion || hasNotice) return null
  const { text, ask } = suggestion
  const dismiss = () => {
    const next = { ...readShown(), ids: [...readShown().ids, key].slice(-MOST) }
    writeStored(KEY, next)
    setStored(next)
  }
  return (
    <aside className={styles.pill} data-floating-menu data-edge-pan-quiet data-testid="desk-suggestion" aria-label="Suggestion">
      <SymbolIcon name="lightbulb" size={16} />
      <span>{text}</span>
      <Button
        small
        tone="soft"
        data-tip={`Ask the assistant: “${ask}”`}
        data-testid="desk-suggestion-act"
        onClick={() => {
          // What comes of it is proposed first, so it can be asked at once. Where it can't, the words wait in the field.
          if (assistant()?.begin?.(ask, deskId)) return
          dispatchEvent(new CustomEvent('zv:composer-stage', { detail: ask }))
          dispatchEvent(new CustomEvent('zv:open-assistant'))
        }}
      >
        Set it up
      </Button>
      <IconButton small icon="close" label="Dismiss" data-testid="desk-suggestion-dismiss" onClick={dismiss} />
    </aside>
  )
}

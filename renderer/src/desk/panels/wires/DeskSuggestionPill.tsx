// Proposes one next step for letting the desk work by itself, until it is taken or sent away.
import { useMemo, useState } from 'react'
import { isObject } from '../../../../../shared/records/common.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { readStored, writeStored } from '../../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { pickDeskSuggestion } from './automations.ts'
import styles from './DeskSuggestionPill.module.css'

const KEY = 'zv:desk-suggestions-dismissed'
const MOST = 500
const dismissed = (): string[] => {
  const stored = readStored(KEY)
  return isObject(stored) && Array.isArray(stored.ids) ? stored.ids.filter((id): id is string => typeof id === 'string') : []
}

export function DeskSuggestionPill() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const isLoaded = useWidgetStore((state) => !!deskId && state.layoutHydratedFor === deskId && !state.loadingFor)
  const widgets = useWidgetStore((state) => state.widgets)
  const links = useWidgetLinkStore((state) => state.links)
  const areWiresLoaded = useWidgetLinkStore((state) => !state.loadingFor)
  const suggestion = useMemo(() => pickDeskSuggestion(widgets, links), [widgets, links])
  const [gone, setGone] = useState(dismissed)
  const key = `${deskId} ${suggestion?.id}`
  // One that was sent away leaves its place empty: the next best would be one more thing to send away.
  if (!deskId || !isLoaded || !areWiresLoaded || !suggestion || gone.includes(key)) return null
  const { text, ask } = suggestion
  const dismiss = () => {
    const next = [...dismissed(), key].slice(-MOST)
    writeStored(KEY, { ids: next })
    setGone(next)
  }
  return (
    <aside className={styles.pill} data-floating-menu data-edge-pan-quiet data-testid="desk-suggestion" aria-label="Suggestion">
      <SymbolIcon name="lightbulb" size={16} />
      <span title={text}>{text}</span>
      <Button
        small
        tone="soft"
        data-tip={`Ask the assistant: “${ask}”`}
        data-testid="desk-suggestion-act"
        onClick={() => {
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

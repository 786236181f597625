// What runs by itself on this desk, each with its state, a switch and the way to it.
import { useEffect, useMemo, useRef, useState } from 'react'
import type { AiStatus } from '../../../../../shared/ai/status.ts'
import { parseWireConfig, serializeAgentContent } from '../../../lib/agentContent.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Switch } from '../../../lib/kit/Check.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { Popover } from '../../../lib/kit/Popover.tsx'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { travelTo } from '../../canvas/camera.ts'
import { canvasBox } from '../../canvas/surface.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { changeWidget } from '../../menus/objectActions.ts'
import styles from './AutomationsPanel.module.css'
import { type Automation, listAutomations } from './automations.ts'

const ICONS = { agent: 'smart_toy', transform: 'auto_awesome', webhook: 'webhook', mirror: 'sync' } as const

const NOTES: Readonly<Partial<Record<AiStatus['mode'], string>>> = {
  local: 'AI transforms run on the on-device model; nothing is sent to an AI service. Mirror copies stay on your device.',
  byok: 'AI transforms run with your key, sent directly to Anthropic.',
  openai: 'AI transforms run with your key, sent directly to OpenAI.',
}

function switchTo({ kind, id }: Automation, enabled: boolean): Promise<void> {
  if (kind !== 'agent') return useWidgetLinkStore.getState().update(id, { enabled })
  const content = serializeAgentContent({ ...parseWireConfig(widgetById(id)?.content ?? ''), enabled })
  return changeWidget(id, { content }, enabled ? 'Turn agent on' : 'Turn agent off')
}

function jumpTo({ center }: Automation) {
  const { zoom } = useWidgetStore.getState()
  const { width, height } = canvasBox()
  travelTo({ zoom, panX: width / 2 - center.x * zoom, panY: height / 2 - center.y * zoom })
}

function useAutomations() {
  const widgets = useWidgetStore((state) => state.widgets)
  const links = useWidgetLinkStore((state) => state.links)
  return useMemo(() => listAutomations(widgets, links), [widgets, links])
}

/** Whether something that runs by itself has failed, or works with what is out of date. */
export const useNeedsLook = () => useAutomations().some(({ status: { tone } }) => tone === 'error' || tone === 'stale')

export function AutomationsControl() {
  const rows = useAutomations()
  const needsLook = useNeedsLook()
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  return (
    <span className={styles.button} data-automations-fab>
      <IconButton
        ref={button}
        small
        round
        icon="bolt"
        label="Automations on this desk"
        aria-expanded={open}
        data-testid="automations-fab"
        badge={needsLook && <i className={styles.mark} />}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover anchor={button} side="above" align="start" label="Automations" className={styles.panel} onClose={() => setOpen(false)}>
          <Panel rows={rows} onClose={() => setOpen(false)} />
        </Popover>
      )}
    </span>
  )
}

function Panel({ rows, onClose }: { rows: readonly Automation[]; onClose: () => void }) {
  const [note, setNote] = useState<string>()
  useEffect(() => {
    let left = false
    api.ai.getStatus().then(
      ({ mode }) => !left && setNote(NOTES[mode]),
      () => {},
    )
    return () => {
      left = true
    }
  }, [])
  return (
    <section data-testid="automations-panel">
      <header>
        <h2>Automations{rows.length > 0 && ` (${rows.length})`}</h2>
        <IconButton small icon="close" label="Close" onClick={onClose} />
      </header>
      {rows.length ? (
        <ul>
          {rows.map((row) => (
            <Row key={row.id} row={row} />
          ))}
        </ul>
      ) : (
        <EmptyState icon="bolt" title="Nothing runs on its own here yet">
          Wire a tool into an agent, or make a connection a Transform or Mirror, and it shows up here.
        </EmptyState>
      )}
      {note && <footer>{note}</footer>}
    </section>
  )
}

function Row({ row }: { row: Automation }) {
  const { kind, id, title, sub, status, enabled } = row
  return (
    <li data-testid={`automation-row-${id}`}>
      <SymbolIcon name={ICONS[kind]} size={18} />
      <span className={styles.words}>
        <strong>{title}</strong>
        <small>{sub}</small>
        <small className={styles[status.tone]}>{status.label}</small>
      </span>
      <Switch
        checked={enabled}
        aria-label={`${title}: runs by itself`}
        data-tip={enabled ? 'Turn off' : 'Turn on'}
        data-testid={`automation-toggle-${id}`}
        onChange={(on) => void switchTo(row, on).catch(tellNotSaved)}
      />
      <IconButton
        small
        icon="my_location"
        label="Jump"
        data-tip="Jump to it on the canvas"
        data-testid={`automation-jump-${id}`}
        onClick={() => jumpTo(row)}
      />
    </li>
  )
}

// When an agent runs, and where its result goes.
import type { RefObject } from 'react'
import type { AgentWidgetContent } from '../../lib/agentContent.ts'
import { Check, Switch } from '../../lib/kit/Check.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { takesWriting } from '../../wires/index.ts'
import styles from './agent.module.css'

interface Props {
  anchor: RefObject<Element | null>
  content: AgentWidgetContent
  onChange: (patch: Partial<AgentWidgetContent>) => void
  onClose: () => void
}

const TRIGGERS = [
  { value: 'manual', label: 'When I press Run', icon: 'play_arrow' },
  { value: 'interval', label: 'Every so often', icon: 'schedule' },
  { value: 'onChange', label: 'When something wired in changes', icon: 'bolt' },
]
const INTERVALS = [30, 60, 120, 300, 900, 1800, 3600, 14_400, 86_400]
const MODES = [
  { value: 'append', label: 'Add below' },
  { value: 'replace', label: 'Replace' },
] as const

function spanOf(seconds: number): string {
  const [size, word] = seconds % 3600 === 0 ? [3600, 'hour'] : seconds % 60 === 0 ? [60, 'minute'] : [1, 'second']
  const count = seconds / size
  return count === 1 ? `Every ${word}` : `Every ${count} ${word}s`
}

export function AgentSettings({ anchor, content, onChange, onClose }: Props) {
  const { trigger, intervalSec, enabled, destinationWidgetId, destinationMode, destinationAutoApply } = content
  const widgets = useWidgetStore((state) => state.widgets)
  const targets = widgets.filter((widget) => !widget.archived && takesWriting(widget))
  const isGone = destinationWidgetId && !targets.some(({ id }) => id === destinationWidgetId)
  const intervals = [...new Set([...INTERVALS, intervalSec])].sort((a, b) => a - b)
  return (
    <Popover anchor={anchor} align="end" label="Agent settings" className={styles.settings} onClose={onClose}>
      <SelectField
        label="Runs"
        value={trigger}
        options={TRIGGERS}
        onChange={(next) => onChange({ trigger: next as AgentWidgetContent['trigger'] })}
      />
      {trigger === 'interval' && (
        <SelectField
          aria-label="How often"
          value={String(intervalSec)}
          options={intervals.map((seconds) => ({ value: String(seconds), label: spanOf(seconds) }))}
          hint="While this desk is open"
          onChange={(next) => onChange({ intervalSec: Number(next) })}
        />
      )}
      {trigger !== 'manual' && <Switch label="Runs by itself" checked={enabled} onChange={(on) => onChange({ enabled: on })} />}
      <SelectField
        label="Writes the result into"
        value={destinationWidgetId ?? ''}
        options={[
          { value: '', label: 'Nothing but this agent' },
          ...(isGone ? [{ value: destinationWidgetId, label: 'A work widget that is gone', disabled: true }] : []),
          ...targets.map((widget) => ({ value: widget.id, label: widgetDisplayTitle(widget), icon: findWidgetKind(widget.kind)?.icon })),
        ]}
        onChange={(id) => onChange({ destinationWidgetId: id || null })}
      />
      {destinationWidgetId && (
        <>
          <Segmented
            label="How it is written"
            value={destinationMode}
            options={MODES}
            onChange={(mode) => onChange({ destinationMode: mode })}
          />
          <Check
            label="Write at once, without asking me"
            checked={destinationAutoApply}
            onChange={(on) => onChange({ destinationAutoApply: on })}
          />
        </>
      )}
    </Popover>
  )
}

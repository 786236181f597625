// Chooses an object of a desk: first the desk, then the object.
import { useState } from 'react'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { api } from '../../lib/api/index.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { findNamed } from '../../lib/page/FindField.tsx'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { NoneFound } from './NoneFound.tsx'
import { Picker, type PickerProps } from './Picker.tsx'
import { useAnswer } from './useAnswer.ts'

const MOST_DESKS = 30

export default function DeskObjectPicker({ answer }: PickerProps) {
  const nodes = useNodeStore((state) => state.nodes)
  const [query, setQuery] = useState('')
  const [deskId, setDeskId] = useState<string | null>(null)
  const widgets = useAnswer(deskId, (id) => api.widgets.listByTask(id))
  const frame = { label: 'Choose a desk object', onCancel: () => answer(null) }

  if (deskId) {
    const objects = (widgets ?? []).filter(({ kind, archived }) => kind !== 'minimap' && !archived).sort((a, b) => a.zIndex - b.zIndex)
    const said = widgets === undefined ? 'Loading objects…' : !objects.length && 'This desk has no objects yet.'
    return (
      <Picker {...frame} title="Which object?" said={said} onBack={() => setDeskId(null)}>
        {objects.map((widget) => {
          const entry = findWidgetKind(widget.kind)
          const label = widgetName(widget)
          return (
            <Row
              key={widget.id}
              icon={entry?.icon ?? 'widgets'}
              tone={entry?.tone}
              label={label}
              end={entry?.label ?? widget.kind}
              onClick={() => answer({ deskId, widgetId: widget.id, label })}
            />
          )
        })}
      </Picker>
    )
  }
  const newest = listOpenDesks(nodes).sort((a, b) => b.updatedAt - a.updatedAt)
  const desks = findNamed(newest, query, ({ title }) => title).slice(0, MOST_DESKS)
  return (
    <Picker {...frame} title="Which desk?" search={{ placeholder: 'Search desks…', value: query, onChange: setQuery }}>
      {!desks.length && <NoneFound kind="task" onLeave={() => answer(null)} />}
      {desks.map(({ id, title, updatedAt }) => (
        <Row key={id} icon="desk" label={title || 'Untitled desk'} end={formatTimeAgo(updatedAt)} onClick={() => setDeskId(id)} />
      ))}
    </Picker>
  )
}

// Focus on a desk: what needs the user there, or everywhere.
import { useMemo } from 'react'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { isLiveWorkItem } from '../../../shared/workItems/items.ts'
import { scopeItemsToDesk } from '../../../shared/workItems/lists.ts'
import { Segmented } from '../lib/kit/Tabs.tsx'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import type { WidgetBodyProps } from '../lib/widgetBodies.ts'
import { usePresentation } from '../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../lib/widgetFrame/WidgetBodyFrame.tsx'
import { AttentionQueuesCard } from './AttentionQueuesCard.tsx'
import styles from './AttentionWidget.module.css'
import { useNow } from './FocusCards.tsx'

type Scope = 'desk' | 'all'
const readScope = (content: string): Scope => {
  const value = parseJson(content)
  return isObject(value) && value.scope === 'all' ? 'all' : 'desk'
}

export function AttentionWidget({ widget, inline }: WidgetBodyProps) {
  const items = useWorkItemStore((state) => state.items)
  const { editable } = usePresentation()
  const scope = readScope(widget.content)
  const now = useNow()
  const { scoped, fellBack } = useMemo(() => scopeItemsToDesk(items, widget.taskId), [items, widget.taskId])
  const own = fellBack ? 0 : scoped.filter((item) => isLiveWorkItem(item, now)).length
  const choose = (next: Scope) => useWidgetStore.getState().update(widget.id, { content: JSON.stringify({ scope: next }) })
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.scope}>
        <Segmented
          label="Which items"
          value={scope}
          options={[
            { value: 'desk', label: own ? `This desk · ${own}` : 'This desk' },
            { value: 'all', label: 'All' },
          ]}
          onChange={(next: Scope) => editable && choose(next)}
        />
        {scope === 'desk' && fellBack && items.length > 0 && <small>nothing here yet — showing all</small>}
      </div>
      <AttentionQueuesCard
        bare
        size="lg"
        itemsOverride={scope === 'all' ? items : scoped}
        onDesk={scope === 'desk' && !fellBack}
        showStale={scope === 'all'}
        storageKey={`attention.widget.section:${widget.id}`}
      />
    </WidgetBodyFrame>
  )
}

import { useEffect, useRef } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { showOnDesk } from '../../../lib/services/showOnDesk.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import type { DeskPanel } from '../panels.ts'
import { ContextHealthStrip } from './ContextHealthStrip.tsx'
import { visitDesk } from './contextHealth.ts'
import { LinearDeskView, linearName } from './LinearDeskView.tsx'

/** A visit is a visit in whatever view the desk is opened: what is seen and done there is no news at the next one. */
function Visit() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  useEffect(() => (deskId ? visitDesk(deskId) : undefined), [deskId])
  return null
}

function Health() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  return deskId && <ContextHealthStrip deskId={deskId} />
}

/** The list lies over the desk as long as it has the keyboard: the next keys are meant for the widget. */
function open(id: string) {
  const { activeTaskId } = useNodeStore.getState()
  if (activeTaskId) showOnDesk(activeTaskId, id)
}
const isSameList = (a: readonly Widget[], b: readonly Widget[]) =>
  a.length === b.length &&
  a.every((one, index) => {
    const other = b[index]
    return one === other || (one.id === other?.id && one.archived === other.archived && linearName(one) === linearName(other))
  })

/** Drawn again only when a name or the number of widgets changes, not with every move. */
function Linear() {
  const last = useRef<readonly Widget[]>([])
  const widgets = useWidgetStore((state) => {
    if (!isSameList(last.current, state.widgets)) last.current = state.widgets
    return last.current
  })
  const title = useNodeStore((state) => state.nodes.find(({ id }) => id === state.activeTaskId)?.title)
  return <LinearDeskView widgets={widgets} deskTitle={title} onOpen={open} />
}

export const panels: DeskPanel[] = [
  { name: 'visit', everywhere: true, component: Visit },
  { name: 'health', component: Health },
  { name: 'linear', component: Linear },
]

import { api } from '../lib/api/index.ts'
import { listsTasks, onListedTasksChange } from '../lib/stores/listedTasks.ts'
import { fromUser, type Path, pathOf } from '../lib/stores/origins.ts'
import { onShownChange } from '../lib/stores/shownChanges.ts'
import { onWidgetChange, type WidgetChangeListener } from '../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { ChangedElsewhere } from './changedElsewhere.ts'

/** `id`: of the widget, or of the desk whose tasks have changed. */
async function sendFromClosedDesk(id: string, path: Path) {
  const widget = await api.widgets.get(id)
  const deskId = widget?.taskId ?? id
  const links = await api.widgetLinks.listByTask(deskId)
  if (!links.length) return
  const changed = widget ? [widget] : (await api.widgets.listByTask(deskId)).filter(listsTasks)
  const wires = await import('./runWires.ts')
  for (const source of changed) void wires.sendFromClosedDesk(source, path)
}

/** Desks without wires and agents need nothing of this. */
export function runWires() {
  const changedElsewhere = new ChangedElsewhere()
  const changeElsewhere = (id: string, path: Path) => {
    changedElsewhere.set(id, path)
    sendFromClosedDesk(id, path).catch((error: unknown) => console.error('[wires]', error))
  }
  onShownChange(
    () => {},
    (id, { path, isReceived }) => !isReceived && changeElsewhere(id, path),
  )
  onListedTasksChange(
    () => {},
    (deskId) => changeElsewhere(deskId, fromUser),
  )
  // Written on Home, or stored only after its desk was left.
  onWidgetChange(({ id, kind }, { type, patch, isOpen }) => {
    const isText = type === 'updated' && patch?.content !== undefined && kind !== 'agent' && kind !== 'inbound-hook'
    if (isText && !isOpen) changeElsewhere(id, pathOf(id, patch.content ?? ''))
  })
  const isNeeded = () =>
    useWidgetLinkStore.getState().links.length > 0 || useWidgetStore.getState().widgets.some(({ kind }) => kind === 'agent')
  const begin = (first?: Parameters<WidgetChangeListener>) => {
    for (const stop of stops) stop()
    // Whoever has just drawn a wire types into its source before the rest is here.
    const missed: Parameters<WidgetChangeListener>[] = first ? [first] : []
    const stopWaiting = onWidgetChange((...change) => missed.push(change))
    Promise.all([import('./runWires.ts'), import('./runAgents.ts')]).then(
      ([wires, agents]) => {
        stopWaiting()
        wires.followWires(missed, changedElsewhere)
        agents.followAgents()
      },
      (error: unknown) => {
        stopWaiting()
        console.error('[wires] they do not run', error)
      },
    )
  }
  const stops = [
    onWidgetChange((...change) => {
      // It may have come while no desk with wires was open.
      if (change[0].kind === 'inbound-hook' && change[1].type === 'updated') begin(change)
    }),
    useWidgetLinkStore.subscribe(() => isNeeded() && begin()),
    useWidgetStore.subscribe(({ widgets }, before) => widgets !== before.widgets && isNeeded() && begin()),
  ]
  // The desk of the last session is open before anything here runs.
  if (isNeeded()) begin()
}

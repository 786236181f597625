// Tells a custom widget when something that it reads has changed: a wire, the widget at its other end, the rows of a table.
import type { WidgetInput } from '../../../../shared/records/customWidget.ts'
import { api } from '../../lib/api/index.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { onWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'

const PAUSE_MS = 600

export function followInputs(widgetId: string, tell: (inputs: WidgetInput[]) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  let last: string | undefined
  /** Widgets and tables that it reads. */
  let sources = new Set<string>()

  const look = async () => {
    const inputs = await api.customWidgetInputs.get(widgetId).catch((fault: unknown) => {
      console.warn('[custom widgets] the inputs could not be read:', fault)
      return null
    })
    if (isOver || !inputs) return
    sources = new Set(inputs.flatMap(({ id, table }) => (table ? [id, table.id] : [id])))
    const text = JSON.stringify(inputs)
    // The page was made with what there was then.
    if (last !== undefined && text !== last) tell(inputs)
    last = text
  }
  const soon = () => {
    clearTimeout(timer)
    timer = setTimeout(() => void look(), PAUSE_MS)
  }
  // Not before the pages of all widgets that come alive together have been asked for.
  timer = setTimeout(() => void look())
  const stops = [
    onWidgetChange(({ id }, { type }) => type !== 'loaded' && id !== widgetId && sources.has(id) && soon()),
    useWidgetLinkStore.subscribe(({ links }, before) => {
      if (links === before.links) return
      const wired = (list: typeof links) =>
        list.flatMap((link) => (link.targetWidgetId === widgetId ? `${link.id}${link.enabled}` : [])).join()
      if (wired(links) !== wired(before.links)) soon()
    }),
    useTableStore.subscribe(({ rows, tables }, before) => {
      if (rows === before.rows && tables === before.tables) return
      if ([...sources].some((id) => rows[id] !== before.rows[id] || tables[id] !== before.tables[id])) soon()
    }),
  ]
  return () => {
    isOver = true
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}

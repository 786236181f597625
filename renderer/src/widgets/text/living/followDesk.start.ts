// Living pages and docs follow their desk: some time after the last change of what they are written from, they are written anew.

import { isObject } from '../../../../../shared/records/common.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { readStored, writeStored } from '../../../lib/storeKit/stored.ts'
import { onListedTasksChange } from '../../../lib/stores/listedTasks.ts'
import { onShownChange } from '../../../lib/stores/shownChanges.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { regenerate } from './regenerate.ts'

/** Every text costs the user money, so it waits until somebody has finished. */
const QUIET = 30_000

const isLiving = ({ kind, livingQuery }: Widget) => (kind === 'page' || kind === 'living-doc') && !!livingQuery?.trim()

/** Those that wait, for a window that ends before their time, and since when. */
const KEY = 'zv.living.waiting'
function readLeft(): { ids: string[]; changedAt: number } {
  const kept = readStored(KEY)
  const { ids, changedAt } = isObject(kept) ? kept : {}
  return { ids: Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [], changedAt: Number(changedAt) || 0 }
}

/** What the texts are written from. */
const sourcesOf = (widgets: readonly Widget[]) =>
  new Map(widgets.filter((widget) => !isLiving(widget)).map((widget) => [widget.id, widget]))
type Sources = ReturnType<typeof sourcesOf>
const isSame = (some: Sources, others: Sources) =>
  some.size === others.size &&
  [...some.values()].every(({ id, title, content }) => others.get(id)?.title === title && others.get(id)?.content === content)

export function followLivingWidgets() {
  const left = readLeft()
  const waiting = new Set(left.ids)
  let last = Promise.resolve()
  let timer: ReturnType<typeof setTimeout> | undefined
  let seen: { deskId: string; sources: Sources } | null = null

  async function refresh(changedAt: number) {
    for (const id of waiting) {
      waiting.delete(id)
      writeStored(KEY, { ids: [...waiting], changedAt })
      const widget = await api.widgets.get(id).catch(() => null)
      if (widget && isLiving(widget) && !widget.livingPaused && (widget.livingGeneratedAt ?? 0) < changedAt) await regenerate(widget)
    }
  }

  /** `isOwn`: the change came through that text itself, by a wire. */
  const renewSoon = (isOwn: (id: string) => boolean = () => false) => {
    for (const widget of useWidgetStore.getState().widgets) {
      if (isLiving(widget) && !widget.livingPaused && !isOwn(widget.id)) waiting.add(widget.id)
    }
    clearTimeout(timer)
    if (waiting.size) wait(Date.now())
  }
  function wait(changedAt: number) {
    writeStored(KEY, { ids: [...waiting], changedAt })
    timer = setTimeout(() => {
      // One after the other.
      last = last.then(() => refresh(changedAt))
    }, QUIET)
  }
  if (waiting.size) wait(left.changedAt)

  useWidgetStore.subscribe(({ deskId, layoutHydratedFor, widgets }, before) => {
    if (widgets === before.widgets || !deskId) return
    const sources = sourcesOf(widgets)
    const isKnown = seen?.deskId === deskId && layoutHydratedFor === deskId && before.layoutHydratedFor === deskId
    const isChanged = isKnown && !!seen && !isSame(sources, seen.sources)
    seen = { deskId, sources }
    if (isChanged) renewSoon()
  })
  onShownChange((_widget, { path }) => renewSoon((id) => path.has(id)))
  onListedTasksChange(() => renewSoon())
}

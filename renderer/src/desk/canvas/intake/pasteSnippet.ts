// Saved pieces on a desk, and widgets of a desk as saved pieces.
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Snippet } from '../../../../../shared/records/snippet.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { planDeskPlacement } from '../../../lib/pastePayload/deskPlan.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { copyOntoDesk } from '../../../lib/stores/widgetCopies.ts'
import { widgetById } from '../../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import type { InsertTarget } from '../../../lib/widgetFrame/surroundings.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { openSaveSnippet, openSnippetLibrary, registerSnippetTarget } from '../../../snippets/index.ts'
import { finishArrival, selectArrivals, spotFor } from './arrivals.ts'
import { createDeskWidgetFromPlan } from './pasteContent.ts'

async function place({ id, name, body }: Snippet, taskId: string, at?: Spot): Promise<void> {
  const label = `Insert “${name}”`
  const tell = (text: string) => showNotice({ text, icon: 'info' }, 8000)
  if (body.kind === 'widget') {
    const { widgetKind: kind, title, content, width, height, color } = body
    const size = { width: Math.max(width, 160), height: Math.max(height, 120) }
    selectArrivals(await copyOntoDesk(taskId, [{ kind, title, content, color, ...spotFor(size, kind, at), ...size }], label))
  } else {
    const { offerOfBody } = await import('../../../lib/pastePayload/offerOfBody.ts')
    const plan = planDeskPlacement((await offerOfBody(body)).forms, 'paste')
    const made = plan.ok ? await createDeskWidgetFromPlan(plan, { taskId, title: name, ...(at && { at }) }) : plan
    if (!made.ok) return tell(made.reason)
    finishArrival([made.widget], label)
    if (made.lossy.length) tell(made.lossy.slice(0, 3).join(' '))
  }
  api.snippets.recordUse(id).catch(() => undefined)
}

/** Lets the user choose one for the open desk, at a point of it or where there is room. */
export function insertSnippetOnDesk(at?: Spot): void {
  const taskId = useNodeStore.getState().activeTaskId
  if (taskId) openSnippetLibrary({ onPick: (snippet) => place(snippet, taskId, at) })
}

export async function saveWidgetAsSnippet(id: string): Promise<void> {
  await flushDrafts(id)
  const widget = widgetById(id)
  if (!widget) return
  const { bodyOfWidget } = await import('../../../lib/pastePayload/widgetOffer.ts')
  const { body, lossy } = await bodyOfWidget(widget)
  if (body) openSaveSnippet({ body, suggestedName: widgetDisplayTitle(widget), ...(lossy.length && { notKept: lossy.join(' ') }) })
  else showNotice({ text: 'There is nothing in this work widget to save yet.', icon: 'info' }, 6000)
}

export const snippetPlaceOf = (widgetId: string): string => `widget:${widgetId}`

/** An open work widget takes a saved piece as it takes a paste. Returns what ends it. */
export function offerSnippetPlace({ id, kind, title }: Widget, { accepts, insert }: NonNullable<InsertTarget['snippets']>): () => void {
  const noun = (findWidgetKind(kind)?.label ?? 'work widget').toLowerCase()
  return registerSnippetTarget({
    id: snippetPlaceOf(id),
    label: title?.trim() ? `“${title.trim()}” ${noun}` : `This ${noun}`,
    accepts,
    supports: ['duplicate'],
    async insert({ body }, mode) {
      if (mode === 'live') return { ok: false, reason: 'Work widgets take a copy of a snippet, not a live one.' }
      return insert(body)
    },
  })
}

// Places what was pasted or dropped on the desk as the widget that fits it best.
import { markdownTableOfTexts } from '../../../../../shared/interchange/forms.ts'
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { type ClipboardInput, isOwnCopy, offerOf } from '../../../lib/pastePayload/clipboardForms.ts'
import { type DeskPlan, planDeskPlacement, type Verb } from '../../../lib/pastePayload/deskPlan.ts'
import { storeMarkdownPictures, storeNodePictures, storePicture } from '../../../lib/pastePayload/storePictures.ts'
import { createTableFromRows } from '../../../lib/pastePayload/tableImport.ts'
import { addArrival, finishArrival, spotFor } from './arrivals.ts'

const STICKY = '#fef08a'

interface Prepared {
  kind: string
  content: string
  title?: string
  lossy: string[]
}

const pictures = (count: number) => (count ? [`${count} ${count === 1 ? 'picture' : 'pictures'} could not be stored.`] : [])

async function prepare(plan: DeskPlan, taskId: string, fetches = false): Promise<Prepared | { refused: string }> {
  const lossy = [...plan.lossy]
  switch (plan.widget) {
    case 'table': {
      const { rows, header } = plan
      const table = await createTableFromRows(taskId, undefined, rows, header)
      if (table) return { kind: 'table', content: table, lossy }
      lossy.push('The rows could not become a table and were kept as a Markdown table.')
      return { kind: 'markdown', content: markdownTableOfTexts(rows), lossy }
    }
    case 'page': {
      const { nodes, unstored } = await storeNodePictures(plan.nodes, { fetches })
      return { kind: 'page', content: JSON.stringify({ type: 'doc', content: nodes }), lossy: [...lossy, ...pictures(unstored)] }
    }
    case 'markdown': {
      const { markdown, failed } = await storeMarkdownPictures(plan.markdown)
      return { kind: 'markdown', content: markdown, lossy: [...lossy, ...pictures(failed)] }
    }
    case 'image': {
      const stored = await storePicture(plan.picture)
      if (!stored) return { refused: 'The picture could not be stored on this desk.' }
      return { kind: 'image', content: stored.src, title: stored.alt, lossy }
    }
    default:
      return { kind: plan.widget, content: plan.text, lossy }
  }
}

export async function createDeskWidgetFromPlan(
  plan: DeskPlan,
  /** `fetches`: the pictures of a web site too. */
  { taskId, title, at, fetches }: { taskId: string; title?: string; at?: Spot; fetches?: boolean },
): Promise<{ ok: true; widget: Widget; lossy: readonly string[] } | { ok: false; reason: string }> {
  const { width, height } = plan
  const prepared = await prepare(plan, taskId, fetches)
  if ('refused' in prepared) return { ok: false, reason: prepared.refused }
  const { kind, content, lossy } = prepared
  const name = title || prepared.title
  try {
    const place = { ...spotFor({ width, height }, undefined, at), width, height }
    const color = kind === 'sticky' ? STICKY : null
    return { ok: true, widget: await addArrival({ taskId, kind, content, color, ...place, ...(name && { title: name }) }), lossy }
  } catch (error) {
    return { ok: false, reason: (error as Error).message }
  }
}

/** False, with the reason told, when nothing was added. */
export async function placeContent(input: ClipboardInput, taskId: string, verb: Verb, at?: Spot): Promise<boolean> {
  const { forms, refused } = await offerOf(input)
  const plan: ReturnType<typeof planDeskPlacement> = refused ? { ok: false, reason: refused } : planDeskPlacement([...forms], verb)
  const result = plan.ok ? await createDeskWidgetFromPlan(plan, { taskId, at, fetches: !isOwnCopy(input) }) : plan
  if (!result.ok) {
    showNotice({ text: result.reason, icon: 'info' }, 6000)
    return false
  }
  finishArrival([result.widget], verb === 'paste' ? 'Paste onto the desk' : 'Drop onto the desk')
  if (result.lossy.length) showNotice({ text: [...new Set(result.lossy)].join(' '), icon: 'info' }, 8000)
  return true
}

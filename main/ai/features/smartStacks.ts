// Which loose widgets of a desk belong together, as sections the user may make of them.
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { SmartStackGroup } from '../../../shared/records/smartStack.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { contentToText } from '../../knowledge/search/text.ts'
import { asOneLine } from '../prompt/index.ts'
import { askModel, isReady, type Refused, readJsonList, refused, withoutKey } from './askModel.ts'

const LEAST_WIDGETS = 3
const MOST_WIDGETS = 30
const SYSTEM = `You are OmbrixDesk's Smart Stack organizer. The user has many work widgets on an ADHD-friendly desk. Your job is to group those that BELONG TOGETHER by the sub-goal they serve.

Rules:
- Infer relationships from titles and content snippets. A group needs a clear theme, not a widget-kind label (don't say "Stickies" or "Browsers").
- Leave work widgets that fit nowhere out.
- 2-5 groups ideal. Sometimes 1 if everything truly relates. Never more than 5.
- Group names are 1-3 concrete words: "Pricing research" rather than "Research", "Maya outreach" rather than "People".
- Each group needs 2+ members. Don't propose a one-widget group.
- Give one sentence of reason per group.

Respond with VALID JSON ONLY, no commentary, no markdown fence. Schema:
{"groups":[{"name":"string","widgetIds":["id","id"],"reason":"one sentence"}]}`

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** Each widget stands in the first group that names it; what is left with one is no group. */
function keptGroups(list: readonly unknown[], sent: ReadonlySet<string>): SmartStackGroup[] {
  const taken = new Set<string>()
  return list.filter(isObject).flatMap(({ name, widgetIds, reason }) => {
    const label = cutText(textOf(name).trim(), 40)
    if (!label || !Array.isArray(widgetIds)) return []
    const ids = [...new Set(widgetIds.filter((id): id is string => typeof id === 'string' && sent.has(id) && !taken.has(id)))]
    if (ids.length < 2) return []
    for (const id of ids) taken.add(id)
    return { name: label, widgetIds: ids, reason: cutText(textOf(reason).trim(), 200) }
  })
}

export async function proposeSmartStacks(deskId: string): Promise<{ ok: true; groups: SmartStackGroup[] } | Refused> {
  if (!isReady()) return withoutKey()
  const desk = getNode(deskId)
  if (!desk) return refused('Desk not found')
  const loose = listWidgetsByTask(deskId).filter(
    ({ archived, pinned, kind, parentSectionId }) => !archived && !pinned && kind !== 'section' && !parentSectionId,
  )
  if (loose.length < LEAST_WIDGETS) return refused('Need at least 3 unsectioned work widgets on the canvas to find groups.')
  const sent = loose.toSorted((a, b) => b.updatedAt - a.updatedAt).slice(0, MOST_WIDGETS)
  const lines = sent.map(({ id, kind, title, content }) => {
    const said = [cutText(title, 60), cutText(asOneLine(contentToText(content)), 120)].filter(Boolean).join(' — ')
    return `[${id}] (${kind}) ${said || '(empty)'}`
  })
  const answer = await askModel({
    purpose: 'smart_stack',
    maxTokens: 1200,
    system: SYSTEM,
    content: [
      `Active desk: "${desk.title}"`,
      ...(desk.description ? [`Notes: ${desk.description}`] : []),
      '',
      'Widgets to group:',
      ...lines,
      '',
      'Return JSON now.',
    ].join('\n'),
  })
  if (!answer.ok) return answer
  const list = readJsonList(answer.text, 'groups')
  if (!Array.isArray(list)) return list
  const groups = keptGroups(list, new Set(sent.map(({ id }) => id)))
  return groups.length ? { ok: true, groups } : refused('AI returned no valid groups')
}

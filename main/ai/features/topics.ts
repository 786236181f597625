// A topic for each object of a desk, so that they can stand in columns.
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'
import { asOneLine } from '../prompt/index.ts'
import { askModel, isReady, type Refused, readJsonList, withoutKey } from './askModel.ts'

const MOST = 60
const SYSTEM = `You organise a desk of objects into a small set of topical columns for OmbrixDesk. Your only job is to label each object with a topic.

Rules:
- Give every object a short topic label: 1-3 words, Title Case, a reusable noun phrase (e.g. "Pricing", "Onboarding", "Research").
- Aim for 2 to 6 topics total across all objects. Reuse a label for related objects so the columns are meaningful.
- Base the label only on the title and text given. Label an object with too little to tell "Uncategorised".
- Never invent content.
- Return ONLY a single valid JSON object. No prose, no markdown fences. The first character must be { and the last must be }.

Schema: {"assignments":[{"id":"string","topic":"string"}]}`

export async function groupWidgetsByTopic(items: unknown): Promise<{ ok: true; topicByWidget: Record<string, string> } | Refused> {
  if (!isReady()) return withoutKey()
  const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
  const objects = (Array.isArray(items) ? items : [])
    .filter(isObject)
    .map(({ id, title, text }) => ({ id: textOf(id), title: textOf(title), text: textOf(text) }))
    .filter(({ id }) => id)
    .slice(0, MOST)
  if (!objects.length) return { ok: true, topicByWidget: {} }
  const lines = objects.map(
    ({ id, title, text }) => `- id=${id} · title="${cutText(asOneLine(title), 80)}" · text="${cutText(asOneLine(text), 300)}"`,
  )
  const answer = await askModel({
    purpose: 'file_tag',
    maxTokens: 4096,
    system: SYSTEM,
    content: ['Objects:', ...lines, '', 'Return the JSON now.'].join('\n'),
    sentences: { declined: 'Claude declined this request.', tooLong: 'Too many objects to analyse at once.' },
  })
  if (!answer.ok) return answer
  const list = readJsonList(answer.text, 'assignments')
  if (!Array.isArray(list)) return list
  const known = new Set(objects.map(({ id }) => id))
  const kept = list.filter(isObject).flatMap(({ id, topic }): [string, string][] => {
    const label = cutText(textOf(topic).trim(), 40)
    return known.has(String(id)) && label ? [[String(id), label]] : []
  })
  return { ok: true, topicByWidget: Object.fromEntries(kept) }
}

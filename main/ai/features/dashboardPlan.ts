// A second look at a proposed dashboard. The model chooses among the cards on offer; the window drops whatever else it names.
import type { DashboardToRefine, RefinedDashboard } from '../../../bridge/families/dashboardWizard.ts'
import { extractJson } from '../../../shared/assistant/looseJson.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'

const SYSTEM = `You arrange a personal dashboard. You are given the widgets that exist on it, what the person said about their work, and an arrangement already built from those answers.
ABSOLUTE CONSTRAINTS:
1. Use ONLY widget ids from the list you are given. Never invent an id, and never use one that is not on this particular dashboard. An id that is not on the list is discarded.
2. Use ONLY a size the widget lists. Anything else is discarded.
3. At most 3 main-column widgets and at most 5 rail widgets. Fewer is usually better: a dashboard is something you read at a glance, not a list you scroll.
4. The first main-column widget is the headline. Choose the one that answers "what do I do now" for THIS person, and give it the largest size it supports.
5. Do not add a widget merely because it exists. Every widget must be traceable to something they actually said.
6. Never claim a widget shows data you have not been told it shows. Reasons describe the widget's purpose, never invented numbers, counts or names.
SHAPE — return a single JSON object, first character {, last character }:
{"widgets": [{"widget": "id from the list", "size": "icon|sm|md|lg|stack", "reason": "one short sentence, second person, saying why it is here"}], "note": "one warm sentence summarising the dashboard"}
Order matters: main-column widgets first in the order they should appear, then rail widgets.`

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
const recordsOf = (value: unknown): Record<string, unknown>[] => (Array.isArray(value) ? value.filter(isObject) : [])
const joined = (value: unknown): string => (Array.isArray(value) ? value.join(', ') : '')

export async function refineDashboardPlan(input: DashboardToRefine): Promise<RefinedDashboard | Refused> {
  if (!isReady()) return withoutKey()
  const catalogue = recordsOf(input.catalogue)
  if (!catalogue.length) return refused('There are no widgets available on this dashboard.')
  const offered = catalogue.map(
    ({ id, name, column, sizes, blurb }) => `- ${id} — ${name} (${column} column; sizes: ${joined(sizes)}): ${blurb}`,
  )
  const current = recordsOf(input.current).map(({ widget, size }) => `${widget} @ ${size}`)
  const answer = await askModel({
    purpose: 'email_reply_draft',
    maxTokens: 1200,
    system: SYSTEM,
    content: [
      `Dashboard: ${textOf(input.surfaceLabel) || 'Dashboard'}`,
      `Widgets available on this dashboard:\n${offered.join('\n')}`,
      `What the person told us:\n${textOf(input.answers)}`,
      `The arrangement we already built for them: ${current.join(', ') || '(nothing yet)'}`,
      'Improve it, or return it unchanged if it is already right.',
    ].join('\n\n'),
  })
  if (!answer.ok) return answer
  const reply = parseJson(extractJson(answer.text) ?? '')
  if (!isObject(reply)) return refused('Could not read the model’s answer.')
  if (!Array.isArray(reply.widgets) || !reply.widgets.length) return refused('The model did not return an arrangement.')
  const widgets = recordsOf(reply.widgets)
    .map(({ widget, size, reason }) => ({
      widget: textOf(widget),
      ...(typeof size === 'string' && { size }),
      ...(typeof reason === 'string' && { reason }),
    }))
    .filter(({ widget }) => widget)
  if (!widgets.length) return refused('The model did not name any widgets.')
  const note = textOf(reply.note)
  return { ok: true, widgets, ...(note && { note }) }
}

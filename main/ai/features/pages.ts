// Text for pages: a first draft on request, and living pages, which are written anew from what lies on their desk.
import type { PageDraft } from '../../../bridge/families/ai.ts'
import type { LivingPageText } from '../../../bridge/families/livingPage.ts'
import type { ResearchOptions } from '../../../shared/ai/research.ts'
import { markdownToPage } from '../../../shared/markdown/markdownToPage.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { getWidget } from '../../db/widgetRecords.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { isReadForAll, isTaskForAll } from '../../knowledge/content/index.ts'
import { deskTasks, PROSE_RESEARCH_RULE, summarizeWidgets } from '../prompt/index.ts'
import { GROUNDING_RULE } from '../review/index.ts'
import { askModel, isReady, type Refused, refused, withoutFence, withoutKey, withResearch } from './askModel.ts'

const TOKENS = 1500
const MARKDOWN =
  'Reply in raw Markdown: no code fences around it, no preamble. Start directly with the first heading or paragraph. Use "##" for section headings, "-" for bullets, "- [ ]" for open to-dos and "- [x]" for done ones.'

const DRAFT = `You are an in-page AI assistant. The user is inside a page work widget and wants content drafted. They see a preview first and choose to Insert or Discard it, so write well-structured Markdown they will be happy to commit. ${MARKDOWN} Be brief, since it lands inside a page. Where the request is ambiguous, make a reasonable interpretation and do not ask back.${PROSE_RESEARCH_RULE}${GROUNDING_RULE}`

const LIVING = `You are OmbrixDesk. The user has a "living page" on their canvas — a page whose body you regenerate on demand from the rest of the work widgets on their current desk. Write a clean, useful answer to the page's query using ONLY the source material listed. ${MARKDOWN} When the sources are not enough, say so in one sentence and do not invent. Cite source work widgets inline by their title in bold, for example "**Meeting notes**". Be concise, about 150 to 400 words: this is a snapshot, not an essay.`

const asPage = (markdown: string) => JSON.stringify(markdownToPage(markdown))

async function write(system: string, content: string): Promise<{ ok: true; text: string } | Refused> {
  const answer = await askModel({ purpose: 'living_page', system, content, maxTokens: TOKENS })
  if (!answer.ok) return answer
  if (answer.isCut) return refused('The text stopped before its end, so nothing was changed. Ask for something shorter.')
  return answer.text ? { ok: true, text: withoutFence(answer.text) } : refused('Empty response from model')
}

export async function suggestPageContent(request: string, options?: ResearchOptions): Promise<PageDraft | Refused> {
  if (!isReady()) return withoutKey()
  const prompt = request.trim()
  if (!prompt) return refused('Prompt is empty.')
  const answer = await write(DRAFT, await withResearch(prompt, options))
  return answer.ok ? { ok: true, docBodyJson: asPage(answer.text), markdown: answer.text } : answer
}

const isPage = ({ kind }: Widget) => kind === 'page' || kind === 'living-doc'

/** The window saves the new text. */
export async function regenerateLivingPage(widgetId: string): Promise<LivingPageText | Refused> {
  if (!isReady()) return withoutKey()
  const widget = getWidget(widgetId)
  if (!widget) return refused('Work widget not found')
  if (!isPage(widget)) return refused('Work widget is not a living document')
  const query = widget.livingQuery?.trim()
  if (!query) return refused('Living query is empty — set a brief first')
  const desk = getNode(widget.taskId)
  if (desk?.kind !== 'task') return refused('Desk not found')
  // What another living page says was made from the same things.
  const sources = listWidgetsByTask(desk.id)
    .filter((other) => other.id !== widget.id && !(isPage(other) && other.livingQuery))
    .filter(isReadForAll)
  const tasks = deskTasks(desk.id, { isShown: (task) => isTaskForAll(desk.id, task) })
  if (!sources.length && !tasks) {
    return { ok: true, skip: true, reason: 'No source material on the canvas yet — add notes, files, or pages, then regenerate.' }
  }
  const answer = await write(
    LIVING,
    [
      `Desk: ${desk.title}${desk.description ? `\nNotes: ${desk.description}` : ''}`,
      `Living page query: ${query}`,
      tasks,
      `Source work widgets on the canvas:\n${summarizeWidgets(sources)}`,
      'Write the markdown body now:',
    ]
      .filter(Boolean)
      .join('\n\n'),
  )
  return answer.ok ? { ok: true, content: asPage(answer.text), generatedAt: Date.now() } : answer
}

// A proposal for one widget, in the form its kind needs. Nothing is written here: the user accepts it in the window.
import { extractJson } from '../../../shared/assistant/looseJson.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { getWidget } from '../../db/widgetRecords.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { DATA_RESEARCH_RULE, summarizeWidgets } from '../prompt/index.ts'
import { askModel, isReady, type Refused, refused } from './askModel.ts'
import { isStructured, type SetupKind, WIDGET_SETUP_KINDS } from './widgetSetupKinds.ts'
import { chartPayloadSpec, checkChart, refCandidates, refPayloadSpec, validateWidgetRef } from './widgetTargets.ts'

const MOST_ITEMS = 12
const LONGEST_NAME = 60
const DECLINED = 'Claude declined this request.'

export type WidgetSetup = { ok: true; kind: string; applyAs: string; noun: string; [payload: string]: unknown }

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

function deskWords(widget: Widget, siblings: readonly Widget[]): string[] {
  const desk = getNode(widget.taskId)
  const about = desk?.kind === 'task' ? [`Desk: ${desk.title}`, desk.description && `Desk notes: ${desk.description}`] : []
  return [
    about.filter(Boolean).join('\n'),
    widget.title && `Work widget title: ${widget.title}`,
    siblings.length ? `Other work widgets on the desk:\n${summarizeWidgets(siblings)}` : '',
  ].filter((part) => part !== '')
}

export async function suggestWidgetSetup(input: unknown): Promise<WidgetSetup | Refused> {
  const given = isObject(input) ? input : {}
  if (!isReady()) {
    return { ...refused('No Anthropic API key set. Open Settings, then AI and API keys, to paste one.'), needsApiKey: true }
  }
  const widget = getWidget(textOf(given.widgetId))
  if (!widget) return refused('Work widget not found.')
  const setup = Object.hasOwn(WIDGET_SETUP_KINDS, widget.kind) ? WIDGET_SETUP_KINDS[widget.kind] : undefined
  if (!setup) return refused(`AI setup is not available for ${widget.kind} work widgets yet.`)
  const siblings = listWidgetsByTask(widget.taskId).filter(({ id }) => id !== widget.id)
  const request = { siblings, prompt: textOf(given.prompt), research: '' }
  const desk = getNode(widget.taskId)
  const subject = [desk?.kind === 'task' ? desk.title : '', widget.title, request.prompt].filter(Boolean).join(' ').trim()
  const { researchAndContext } = await import('../../knowledge/research/research.ts')
  request.research = (await researchAndContext(given, subject, widget.taskId)).block
  return isStructured(setup) ? structured(widget, setup, request) : listed(widget, setup, request)
}

interface SetupRequest {
  siblings: readonly Widget[]
  prompt: string
  /** What the user attached and what the web says; empty when they asked for neither. */
  research: string
}

async function listed(widget: Widget, setup: SetupKind, { siblings, prompt, research }: SetupRequest): Promise<WidgetSetup | Refused> {
  const { applyAs, noun, guidance } = setup
  const present = widget.content.trim()
  const answer = await askModel({
    purpose: 'setup',
    maxTokens: 1500,
    system: `You are an in-widget AI assistant. You propose a short list of items to add to a ${widget.kind} work widget, in the format that work widget expects. Reply with a SINGLE JSON object of the exact shape { "items": ["...", "..."] } and nothing else. No prose, no code fences. Each item is ${guidance}. Propose between 3 and 8 items. Do not repeat anything already present.${DATA_RESEARCH_RULE}`,
    content: [
      ...deskWords(widget, siblings),
      present ? `Current contents:\n"""\n${cutText(present, 1500)}\n"""` : 'The work widget is currently empty.',
      prompt ? `The user asks: ${prompt}` : 'No explicit instruction was given; infer what would be most useful to add.',
      research,
      `Return the JSON list of ${noun} to add now.`,
    ]
      .filter(Boolean)
      .join('\n\n'),
    sentences: { declined: DECLINED },
  })
  if (!answer.ok) return answer
  const json = extractJson(answer.text)
  if (json === null) return refused('Claude did not return a usable list.')
  const value = parseJson(json)
  if (!isObject(value)) return refused('Claude returned malformed JSON.')
  if (!Array.isArray(value.items)) return refused('Claude did not return an items list.')
  const items = value.items
    .map(textOf)
    .filter(Boolean)
    .slice(0, MOST_ITEMS)
    .map((text, at) => ({ id: `s${at}`, text }))
  return items.length ? { ok: true, kind: widget.kind, applyAs, noun, items } : refused('Claude returned no items.')
}

const PAYLOAD_KEYS: Readonly<Record<string, string>> = {
  'page-doc': '"pageContent": { ... }',
  'widget-title': '"text": "..."',
  'widget-text': '"text": "..."',
  'widget-ref': '"refId": "<id>"',
  'chart-config': '"chartConfig": { ... }',
  'webview-url': '"url": "https://..."',
}

function payloadSpec({ kind }: Widget, { applyAs }: SetupKind, siblings: readonly Widget[]): string {
  switch (applyAs) {
    case 'page-doc':
      return '"pageContent" is a Tiptap document: { "type": "doc", "content": [ ... ] } using only these node types: heading (attrs.level 1-3), paragraph, bulletList/listItem, taskList/taskItem (attrs.checked false), and text. Keep it focused, 4-10 nodes.'
    case 'widget-title':
      return '"text" is the work widget’s name: a few words, no quotes, no trailing punctuation. Name it for the job it does on THIS desk.'
    case 'widget-ref':
      return refPayloadSpec(kind)
    case 'chart-config':
      return chartPayloadSpec(new Set(siblings.filter((sibling) => sibling.kind === 'table').map(({ content }) => content)))
    case 'widget-text':
      return '"text" is the instruction itself, in plain prose, written as the user would write it — no preamble, no quotes around it, no explanation of what you are doing. Keep it to what is needed and nothing more; a rule nobody can read is a rule nobody will keep.'
    default:
      return '"url" is a single full https:// web address to a real, well-known site.'
  }
}

async function structured(widget: Widget, setup: SetupKind, { siblings, prompt, research }: SetupRequest): Promise<WidgetSetup | Refused> {
  const { applyAs, noun, guidance } = setup
  const answer = await askModel({
    purpose: 'setup',
    maxTokens: applyAs === 'page-doc' ? 4096 : 800,
    system: `You set up a single empty work widget for the user, based on what they are working on. This is a ${widget.kind} work widget. Propose ${guidance}. Reply with a SINGLE JSON object and nothing else (no prose, no code fences) of the shape { "summary": "one short sentence describing what you are proposing", ${PAYLOAD_KEYS[applyAs]} }. ${payloadSpec(widget, setup, siblings)}`,
    content: [
      ...deskWords(widget, siblings),
      prompt ? `The user asks: ${prompt}` : 'No explicit instruction; infer what is most useful.',
      research,
      'Return the JSON now.',
    ]
      .filter(Boolean)
      .join('\n\n'),
    sentences: { declined: DECLINED, tooLong: 'The request was too large for the model.' },
  })
  if (!answer.ok) return answer
  const json = extractJson(answer.text)
  if (json === null) return refused('Claude did not return usable setup.')
  const value = parseJson(json)
  if (!isObject(value)) return refused('Claude returned malformed JSON.')
  const payload = readPayload(widget.kind, setup, value)
  if (typeof payload === 'string') return refused(payload)
  const summary = textOf(value.summary)
  return { ok: true, kind: widget.kind, applyAs, noun, ...payload, ...(summary && { summary }) }
}

/** A sentence when the proposal cannot be used. */
function readPayload(kind: string, { applyAs }: SetupKind, value: Record<string, unknown>): Record<string, unknown> | string {
  const text = textOf(value.text)
  switch (applyAs) {
    case 'page-doc':
      return isObject(value.pageContent) && value.pageContent.type === 'doc'
        ? { pageContent: value.pageContent }
        : 'Claude did not return a valid page document.'
    case 'widget-title':
      if (!text) return 'Claude did not return a name.'
      return text.length > LONGEST_NAME ? 'That name is too long for a work widget header.' : { title: text }
    case 'widget-ref': {
      const verdict = validateWidgetRef(kind, value.refId, refCandidates(kind))
      return verdict.ok ? { refId: verdict.found.id, refTitle: verdict.found.title } : verdict.reason
    }
    case 'chart-config': {
      const verdict = checkChart(value.chartConfig)
      return verdict.ok ? { chartConfig: value.chartConfig } : verdict.reason
    }
    case 'widget-text':
      return text ? { text } : 'Claude did not return an instruction.'
    default: {
      const url = textOf(value.url)
      return /^https?:\/\/\S+$/i.test(url) ? { url } : 'Claude did not return a valid web address.'
    }
  }
}

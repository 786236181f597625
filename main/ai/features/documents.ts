// A new document from a topic. The window stores it.
import type { DocumentRequest, GeneratedDocument } from '../../../bridge/families/documents.ts'
import type { AiTurn } from '../../../shared/ai/messages.ts'
import { normalizeMapBody } from '../../../shared/diagrams/body.ts'
import { autoLayout } from '../../../shared/diagrams/layout/autoLayout.ts'
import { markdownToPage } from '../../../shared/markdown/markdownToPage.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { DATA_RESEARCH_RULE, PROSE_RESEARCH_RULE } from '../prompt/index.ts'
import { extractModelJson, GROUNDING_RULE, SHEET_DATA_RULE } from '../review/index.ts'
import { askModel, isReady, type Refused, refused, withoutFence, withoutKey, withResearch } from './askModel.ts'
import { generateSlides } from './slides.ts'
import { STYLE } from './writing.ts'

const SENTENCES = {
  declined: 'Claude declined this request. Try rephrasing it.',
  tooLong: 'The document is too large for the model context window.',
}
const ONLY_JSON = 'No markdown, no code fences, no prose outside the JSON.'
const PROSE = STYLE + PROSE_RESEARCH_RULE + GROUNDING_RULE

const DOCUMENT =
  ' Put the title on the FIRST line as a single level-1 heading. Write the body with "##" section headings and prose paragraphs, with "-" bullets only where a real list is warranted. Produce a useful first draft. Reply in raw Markdown only, with no preamble and no code fences.'
const SHEET = ` Reply with ONLY a JSON object of the form {"title": string, "columns": string[], "rows": string[][]}. Use 2 to 8 short column headers and 6 to 20 rows. Each row has exactly one string cell per column, filled with useful example data. Write a computed cell (a total, a rate) as a formula starting with "=" in A1 style, for example "=SUM(B1:B8)". The column headers are no row: the first row of data is row 1. ${ONLY_JSON}`
const DIAGRAM = ` Reply with ONLY a JSON object of the form {"title": string, "nodes": [{"id": string, "label": string, "shape": string}], "edges": [{"source": string, "target": string, "label"?: string, "routing"?: string}]}. "shape" is one of "process", "decision", "terminator", "data", "database", "circle", "note"; "routing" is "orthogonal" or "straight". Use short stable ids like "n1", "n2". Leave "routing" out for flowcharts and process maps, where connectors turn at right angles around shapes; set "straight" only for a mind map or radial diagram. Use "terminator" for start and end, "decision" for yes/no branches with outgoing edges labelled "Yes" and "No", "process" for steps, "data" for inputs and outputs, "database" for stored data. Make 5 to 14 nodes that form one connected flow. Give no x or y coordinates. ${ONLY_JSON}`

const COLOURS: Readonly<Record<string, string>> = {
  process: '#2563eb',
  decision: '#d97706',
  terminator: '#2563eb',
  data: '#0891b2',
  database: '#16a34a',
  circle: '#7c3aed',
  note: '#475569',
  hexagon: '#0891b2',
  trapezoid: '#d97706',
  triangle: '#7c3aed',
  pentagon: '#0891b2',
  star: '#d97706',
  cross: '#16a34a',
  arrow: '#2563eb',
  callout: '#475569',
  lane: '#2563eb',
  widget: '#6d5dfc',
  chevron: '#2563eb',
}

type Outcome = GeneratedDocument | Refused
interface Draft {
  topic: string
  audience: string
  /** The topic with what was attached to it and found for it. */
  request: string
}

async function ask(system: string, content: string, maxTokens: number): Promise<{ ok: true; text: string } | Refused> {
  const answer = await askModel({ purpose: 'document', system, content, maxTokens, sentences: SENTENCES })
  if (!answer.ok) return answer
  return answer.text ? answer : refused('Empty response from model.')
}
async function askForObject(
  system: string,
  content: string,
  maxTokens: number,
): Promise<{ ok: true; value: Record<string, unknown> } | Refused> {
  const answer = await ask(system, content, maxTokens)
  if (!answer.ok) return answer
  const value = parseJson(extractModelJson(answer.text) ?? '')
  return isObject(value) ? { ok: true, value } : refused('No JSON object in response.')
}
const titleFrom = (given: unknown, topic: string) => (typeof given === 'string' && given.trim() ? given.trim() : topic.slice(0, 80))

const TEXT_TOKENS = 4000
/** A longer text comes in so many answers at most. */
const MOST_ANSWERS = 4
const GO_ON =
  'Your answer reached its limit. Go on with the next paragraph or list item. Repeat nothing, add no preamble, and bring the document to its end.'
const UNFINISHED = '*The text was too long to be written at once, so it ends here.*'

/** The whole lines, which the next answer goes on after; half a sentence would stay one. */
const wholeLines = (text: string): string => text.slice(0, text.lastIndexOf('\n') + 1).trimEnd() || text

async function writeText(system: string, topic: string): Promise<{ ok: true; text: string } | Refused> {
  let text = ''
  for (let count = 0; count < MOST_ANSWERS; count++) {
    const turns: AiTurn[] = text
      ? [
          { role: 'user', content: topic },
          { role: 'assistant', content: text },
          { role: 'user', content: GO_ON },
        ]
      : [{ role: 'user', content: topic }]
    const answer = await askModel({ purpose: 'document', system, content: turns, maxTokens: TEXT_TOKENS, sentences: SENTENCES })
    if (!answer.ok && !text) return answer
    if (!answer.ok) break
    const more = answer.isCut ? wholeLines(answer.text) : answer.text
    text = [text, more].filter(Boolean).join('\n\n')
    if (!answer.isCut) return text ? { ok: true, text: withoutFence(text) } : refused('Empty response from model.')
  }
  return { ok: true, text: `${text}\n\n${UNFINISHED}` }
}

async function writeDocument({ topic, audience, request }: Draft): Promise<Outcome> {
  const system = `You draft a complete, well-structured business document in Markdown.${audience}${DOCUMENT}${PROSE}`
  const answer = await writeText(system, request)
  if (!answer.ok) return answer
  const [, title, body] = /^#\s+(.*)(?:\n([\s\S]*))?$/.exec(answer.text) ?? []
  const text = title === undefined ? answer.text : (body ?? '').trim()
  return { ok: true, title: titleFrom(title, topic), body: markdownToPage(text) }
}

async function designSheet({ topic, audience, request }: Draft): Promise<Outcome> {
  const system = `You design a spreadsheet as structured data.${audience}${SHEET}${DATA_RESEARCH_RULE}${SHEET_DATA_RULE}`
  const answer = await askForObject(system, request, 2500)
  if (!answer.ok) return answer
  const { value } = answer
  const given = Array.isArray(value.columns) ? value.columns.map(String) : []
  const columns = given.length ? given : ['A', 'B', 'C']
  const asRow = (row: unknown) => columns.map((_, at) => String((Array.isArray(row) ? row[at] : null) ?? ''))
  const rows = Array.isArray(value.rows) ? value.rows.map(asRow) : []
  return { ok: true, title: titleFrom(value.title, topic), body: { columns, rows } }
}

async function designDiagram({ topic, audience, request }: Draft): Promise<Outcome> {
  const system = `You design a clear node-and-edge diagram or workflow map.${audience}${DIAGRAM}${PROSE}`
  const answer = await askForObject(system, request, 2000)
  if (!answer.ok) return answer
  const { value } = answer
  const body = normalizeMapBody({ nodes: value.nodes, edges: value.edges })
  if (!body.nodes.length) return refused('The map came back empty. Try a more specific prompt.')
  const nodes = body.nodes.map((node) => ({ ...node, color: COLOURS[node.shape] ?? node.color }))
  return { ok: true, title: titleFrom(value.title, topic), body: { ...body, nodes: autoLayout(nodes, body.edges) } }
}

async function designDeck({ topic, audience, request }: Draft): Promise<Outcome> {
  const answer = await generateSlides({ prompt: request + audience })
  return answer.ok ? { ...answer, title: titleFrom(answer.title, topic) } : answer
}

const ELSEWHERE: Readonly<Record<string, string>> = {
  design: 'Designs are generated through the design tools.',
  draw: 'Open the drawing and use OmbrixAssist in the studio to generate artwork.',
  widget: 'Work widget files are created from the Work widgets menu or by the assistant, not generated as a document.',
}

export async function generateDocument({ docType, prompt, audience, ...options }: DocumentRequest): Promise<Outcome> {
  const elsewhere = ELSEWHERE[docType]
  if (elsewhere) return refused(elsewhere)
  if (!isReady()) return withoutKey()
  const topic = typeof prompt === 'string' ? prompt.trim() : ''
  if (!topic) return refused('Describe what you want to create.')
  const readers = audience?.trim() ? ` The intended audience is ${audience.trim()}; pitch the level, tone and detail for them.` : ''
  const write = { doc: writeDocument, sheet: designSheet, map: designDiagram }[docType as string] ?? designDeck
  return write({ topic, audience: readers, request: await withResearch(topic, options) })
}

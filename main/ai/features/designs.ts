// Words, concepts and advice for the design editor. The page lays out what comes back; nothing here changes a design.
import type { WrittenHtml } from '../../../bridge/families/ai.ts'
import type { ConceptsAnswer, CopyAnswer, CopyRequest, DesignBrief, LayoutAnswer, LayoutRequest } from '../../../bridge/families/design.ts'
import type { ResearchOptions } from '../../../shared/ai/research.ts'
import { CONCEPT_LAYOUTS, type CopyBlock, type DesignConcept } from '../../../shared/design/templates/layouts.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { PROSE_RESEARCH_RULE } from '../prompt/index.ts'
import { extractModelJson, GROUNDING_RULE } from '../review/index.ts'
import { askModel, isReady, messageOf, type Refused, refused, withoutKey, withResearch } from './askModel.ts'
import { askForHtml, HTML_FORM, STYLE } from './writing.ts'

const NO_TOPIC = 'Describe the design you want.'
const DECLINED = 'Claude declined this request. Try rephrasing it.'
const COPY_FORM =
  'The headline is the single most important line, short and punchy (under 8 words). The eyebrow is a tiny kicker above it (1-3 words) and is optional. subhead is one supporting sentence. body is at most two short sentences and is optional for very visual pieces. cta is a short call to action when one fits. Choose "background": "brand" for bold social posts, "light" for clean professional pieces, "dark" for premium or tech moods.'
const PLAIN_WORDS =
  'Write in plain, confident, human words. No em dashes, no emoji, no markdown, no code fences, no prose outside the JSON.'
const FIELDS = '"eyebrow"?: string, "headline": string, "subhead"?: string, "body"?: string, "cta"?: string'
const NO_OFFERS =
  ' This is marketing copy, so the pull is to add a discount, a date, a venue or a channel because it reads better. Do not: an offer the user never made is the one mistake that cannot be withdrawn once the piece is printed or posted.'

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
const audienceOf = ({ audience }: CopyRequest) => (textOf(audience) ? ` The audience is ${textOf(audience)}.` : '')

function readObject(text: string): Record<string, unknown> | Refused {
  const value = parseJson(extractModelJson(text) ?? '')
  return isObject(value) ? value : refused('No JSON object in response.')
}
const isRefused = (answer: Record<string, unknown> | Refused): answer is Refused => answer.ok === false && typeof answer.error === 'string'

/** Null without a headline: there is nothing to lay out. */
function readCopy(raw: unknown): CopyBlock | null {
  const given = isObject(raw) ? raw : {}
  const copy: CopyBlock = { background: given.background === 'brand' || given.background === 'dark' ? given.background : 'light' }
  for (const name of ['eyebrow', 'headline', 'subhead', 'body', 'cta'] as const) {
    const text = textOf(given[name])
    if (text) copy[name] = text
  }
  return copy.headline ? copy : null
}

export async function generateDesignContent(request: CopyRequest & ResearchOptions): Promise<CopyAnswer> {
  if (!isReady()) return withoutKey()
  const topic = textOf(request.prompt)
  if (!topic) return refused(NO_TOPIC)
  const kind = textOf(request.designKind)
  try {
    const answer = await askModel({
      purpose: 'document',
      maxTokens: 700,
      system: `You write the copy for a ${kind} design.${audienceOf(request)} Reply with ONLY a JSON object of the form {${FIELDS}, "background": "brand"|"light"|"dark"}. ${COPY_FORM} ${PLAIN_WORDS}${PROSE_RESEARCH_RULE}${GROUNDING_RULE}${NO_OFFERS}`,
      content: `${kind}: ${await withResearch(topic, request)}`,
      sentences: { declined: DECLINED, tooLong: 'The document is too large for the model context window.' },
    })
    if (!answer.ok) return answer
    const reply = readObject(answer.text)
    if (isRefused(reply)) return reply
    const content = readCopy(reply)
    return content ? { ok: true, content } : refused('The design copy came back empty. Try a more specific prompt.')
  } catch (fault) {
    return refused(messageOf(fault))
  }
}

const [FEWEST_CONCEPTS, USUAL_CONCEPTS, MOST_CONCEPTS] = [2, 6, 8]

export async function generateDesignVariations(request: CopyRequest & ResearchOptions & { count?: number }): Promise<ConceptsAnswer> {
  if (!isReady()) return withoutKey()
  const topic = textOf(request.prompt)
  if (!topic) return refused(NO_TOPIC)
  const kind = textOf(request.designKind)
  const asked = Number.isFinite(request.count) ? Math.round(Number(request.count)) : USUAL_CONCEPTS
  const count = Math.min(MOST_CONCEPTS, Math.max(FEWEST_CONCEPTS, asked))
  const answer = await askModel({
    purpose: 'document',
    maxTokens: 1800,
    system: `You generate ${count} DISTINCT design concepts for a ${kind}.${audienceOf(request)} Reply with ONLY a JSON object {"concepts": [ ... ]} containing exactly ${count} concepts. Each concept is {${FIELDS}, "background": "brand"|"light"|"dark", "layout": ${CONCEPT_LAYOUTS.map((layout) => `"${layout}"`).join('|')}}. Make the concepts genuinely different from each other: vary the angle and wording of the headline, the tone, the background mood, and the layout style across the set so the user has real choices, not minor rewrites. The headline is short and punchy (under 8 words). eyebrow is a 1-3 word kicker. subhead is one sentence. body is at most two short sentences and optional. cta is short when one fits. ${PLAIN_WORDS}${PROSE_RESEARCH_RULE}${GROUNDING_RULE} Vary the angle, the tone and the wording across the set, never the facts: no concept may carry a discount, date, venue or claim the brief does not contain.`,
    content: `${kind}: ${await withResearch(topic, request)}`,
    sentences: { declined: DECLINED },
  })
  if (!answer.ok) return answer
  const reply = readObject(answer.text)
  if (isRefused(reply)) return reply
  const concepts = (Array.isArray(reply.concepts) ? reply.concepts : []).flatMap((raw: unknown): DesignConcept[] => {
    const copy = readCopy(raw)
    const layout = CONCEPT_LAYOUTS.find((known) => isObject(raw) && raw.layout === known)
    return copy ? [{ ...copy, ...(layout && { layout }) }] : []
  })
  return concepts.length ? { ok: true, concepts } : refused('The variations came back empty. Try a more specific prompt.')
}

const [FEWEST_COLUMNS, MOST_COLUMNS, MOST_PULL_QUOTES] = [1, 4, 3]
const PLANNER = (styles: LayoutRequest['styles']) =>
  `You are a book and magazine designer choosing how to SET a document that is already written. You never write, rewrite, summarise or suggest copy. You only choose the arrangement.

Available styles:
${styles.map(({ id, name, columns, blurb }) => `- ${id} (${name}, ${columns} column${columns === 1 ? '' : 's'}): ${blurb}`).join('\n')}

Reply with ONLY a JSON object of the form {"styleId": string, "columns"?: number, "pullQuoteBlocks"?: number[], "reason": string}. styleId must be one of the ids above. columns is optional and must be between 1 and 4; omit it to use the style default. pullQuoteBlocks lists at most 3 indexes of PARAGRAPH blocks substantial enough that lifting one sentence out would improve the page — omit it or use an empty array when none would. reason is one short sentence, under 20 words, explaining the choice to the author. No prose outside the JSON, no code fences, no markdown.`

export async function planDesignLayout({ outline = [], styles = [], page }: LayoutRequest): Promise<LayoutAnswer> {
  if (!isReady()) return withoutKey()
  if (!outline.length) return refused('There is no content to plan a layout for.')
  const words = outline.reduce((sum, block) => sum + (Number(block.words) || 0), 0)
  const lines = outline.map((block) => `${block.i}. [${block.kind}, ${block.words}w] ${String(block.preview).replace(/\s+/g, ' ')}`)
  const answer = await askModel({
    purpose: 'document',
    maxTokens: 600,
    system: PLANNER(styles),
    content: `Page: ${page.label} (${page.width}x${page.height}px). Total ${words} words.\n\nOutline:\n${lines.join('\n')}`,
    sentences: {
      declined: 'Claude declined this request.',
      tooLong: 'That document is too long for the planner. Lay it out with the built-in planner instead.',
    },
  })
  if (!answer.ok) return answer
  const reply = readObject(answer.text)
  if (isRefused(reply)) return reply
  const style = styles.find(({ id }) => id === reply.styleId)
  if (!style) return refused('The planner did not choose a layout we recognise.')
  const { columns, pullQuoteBlocks } = reply
  const isCount = typeof columns === 'number' && columns >= FEWEST_COLUMNS && columns <= MOST_COLUMNS
  const paragraphs = new Set(outline.filter(({ kind }) => kind === 'paragraph').map(({ i }) => i))
  const quoted = (Array.isArray(pullQuoteBlocks) ? pullQuoteBlocks : []).filter(
    (index: unknown): index is number => typeof index === 'number' && paragraphs.has(index),
  )
  const reason = textOf(reply.reason)
  return {
    ok: true,
    plan: {
      styleId: style.id,
      ...(isCount && { columns: Math.round(columns) }),
      pullQuoteBlocks: quoted.slice(0, MOST_PULL_QUOTES),
      ...(reason && { reason }),
    },
  }
}

const MOST = { digest: 600, findings: 24, severity: 20, sentence: 400, text: 4000 }

export function clampBrief(raw: unknown): DesignBrief {
  const brief = isObject(raw) ? raw : {}
  const cut = (value: unknown, length: number) => (typeof value === 'string' ? value.slice(0, length) : '')
  const findings = (Array.isArray(brief.findings) ? brief.findings : []).slice(0, MOST.findings).map((one: unknown) => {
    const finding = isObject(one) ? one : {}
    return {
      severity: cut(finding.severity, MOST.severity),
      title: cut(finding.title, MOST.sentence),
      detail: cut(finding.detail, MOST.sentence),
    }
  })
  const purpose = cut(textOf(brief.purpose), MOST.sentence)
  return { digest: cut(brief.digest, MOST.digest), findings, text: cut(brief.text, MOST.text), ...(purpose && { purpose }) }
}

const REVIEWER =
  'You are a senior designer reviewing a colleague\'s layout. A measuring tool has already checked this design and its findings are given to you as fact: they are arithmetic on the document, not opinions, so do not dispute them, re-derive them, or hedge them with "may be" or "appears to". Your job is the part measurement cannot do. For each finding, say what you would actually DO about it in this specific piece, not the general rule. Then, separately, suggest improvements to the WORDS and the IDEA that no measurement would catch: a sharper headline, a cut that tightens it, a structure that lands better. Be concrete and brief. Three or four suggestions a person can act on today beat a list of twelve. If the measuring tool found nothing and the copy reads well, say so plainly rather than inventing work.'
const NOTHING_FOUND = '(The measuring tool found nothing. Contrast, measure, leading, margins and hierarchy are all within range.)'

export function buildAdvicePrompt({ purpose, digest, findings, text }: DesignBrief): { system: string; user: string } {
  const lines = [
    purpose ? `What this is for: ${purpose}` : '',
    `The document: ${digest}`,
    'Measured findings:',
    ...(findings.length ? findings.map(({ severity, title, detail }) => `- [${severity}] ${title} — ${detail}`) : [NOTHING_FOUND]),
    text ? `The words currently on the page:\n${text}` : 'The page has no text yet.',
  ]
  return { system: REVIEWER, user: lines.filter(Boolean).join('\n') }
}

export async function designAdvice({ brief }: { brief: unknown }): Promise<WrittenHtml> {
  if (!isReady()) return withoutKey()
  const own = clampBrief(brief)
  if (!own.text && !own.findings.length && !own.purpose)
    return refused('Add something to the canvas first, or say what this design is for.')
  const { system, user } = buildAdvicePrompt(own)
  return askForHtml(`${system} ${HTML_FORM}${STYLE}${GROUNDING_RULE}`, user, 1200)
}

// Turns the answers about a custom widget into the text that tells the model what to make.
import { splitMentionSegments } from '../mentions/mentions.ts'
import { WIDGET_BRIEF_QUESTIONS, type WidgetBriefAnswers, type WidgetBriefQuestion } from './questions.ts'

export interface BriefOptions {
  width?: number
  height?: number
  /** It may reach the internet. */
  net?: boolean
}
type QuestionId = WidgetBriefQuestion['id']

/** The ids in a mention have to stay as they are. */
const lower = (text: string): string =>
  splitMentionSegments(text)
    .map((part) => (part.type === 'text' ? part.text.toLowerCase() : part.raw))
    .join('')

export function answersTo(answers: WidgetBriefAnswers, id: QuestionId): { ids: readonly string[]; labels: string[]; words: string } {
  const ids = answers.choices[id] ?? []
  const options = WIDGET_BRIEF_QUESTIONS.find((question) => question.id === id)?.options ?? []
  const labels = ids.flatMap((chosen) => options.find((option) => option.id === chosen)?.label ?? [])
  return { ids, labels, words: (answers.other[id] ?? '').trim() }
}

function entriesLine(answers: WidgetBriefAnswers, id: 'holds' | 'does', begins: string, nothing: string): string[] {
  const { ids, labels, words } = answersTo(answers, id)
  const entries = words ? [...labels, words] : labels
  if (!entries.length) return []
  return [`${begins}: ${ids.includes('nothing') && entries.length === 1 ? nothing : lower(entries.join('; '))}.`]
}

function readsLines(answers: WidgetBriefAnswers): string[] {
  const { ids, labels, words } = answersTo(answers, 'reads')
  if (!words && !ids.some((id) => id !== 'none'))
    return ids.includes('none') ? ['IT READS: nothing wired in — it works only from what the user enters.'] : []
  const read = labels.filter((label) => !/^No\b/.test(label))
  return [
    `IT READS: ${lower([...read, ...(words ? [words] : [])].join('; '))}, through ombri.getInputs(). Render from those inputs, and subscribe with ombri.onInput(fn) so it updates when the source changes. A wired table arrives as {table:{columns,rows}} with cells keyed by COLUMN ID — compute over the rows, do not parse text. Inputs arrive from a wire the user drew OR from anything they @ mentioned in this description — both look the same and each carries via:"wire"|"mention". The list is EMPTY until they do one: say so in the empty state.`,
  ]
}

const ACT_FORMS: readonly (readonly [id: string, form: string])[] = [
  ['rows', '{kind:"add-table-row", tableId, cells}'],
  ['cells', '{kind:"set-cell", tableId, rowId, cells}'],
  ['brain', '{kind:"create-knowledge-entry", title, body}'],
  ['links', '{kind:"open-url", url}'],
]
function actsLines(answers: WidgetBriefAnswers): string[] {
  const { ids, words } = answersTo(answers, 'acts')
  if (!words && !ids.some((id) => id !== 'none')) return ids.includes('none') ? ['IT ACTS: not at all. Do not call ombri.act().'] : []
  const forms = ACT_FORMS.flatMap(([id, form]) => (ids.includes(id) ? [form] : []))
  return [
    `IT ACTS: await ombri.act(...) with ${forms.join(' or ') || 'the allowed actions'}. tableId and rowId MUST come from ombri.getInputs(). ALWAYS check the result and show the reason on failure — the user may not have granted write access, in which case each action is put to them for approval and can be declined.${words ? ` Also: ${words}` : ''}`,
  ]
}

const METHOD =
  'METHOD: if what it works out is a known problem — ordering, packing, scheduling, allocating — use the known approach (nearest-neighbour then 2-opt, first-fit-decreasing, topological sort) rather than inventing one. Name the method where the result is shown, and label an approximation as one: "suggested order", "estimated total", never "optimal" or "shortest". State the assumptions that change the answer. Chunk anything heavy so the work widget never freezes, and if the input is larger than the method handles well, cap it and say so on screen rather than truncating silently.'

export function composeWidgetBrief(answers: WidgetBriefAnswers, { width, height, net }: BriefOptions): string {
  const kind = answersTo(answers, 'kind')
  const look = answersTo(answers, 'look')
  const memory = answersTo(answers, 'memory')
  const what = lower(kind.labels[0] ?? kind.words)
  const glance = lower(look.labels[0] ?? look.words)
  const lines = [
    ...(what ? [`WHAT IT IS: ${what}.`] : []),
    ...entriesLine(answers, 'holds', 'IT KEEPS', 'nothing — it works from what is given each time'),
    ...entriesLine(answers, 'does', 'IT WORKS OUT', 'nothing — it presents what is entered, clearly'),
    ...(glance ? [`AT A GLANCE IT READS AS: ${glance}.`] : []),
  ]
  if (memory.ids.includes('remember'))
    lines.push(
      'MEMORY: it MUST keep what the user enters between sessions, using ombri.setState() to save and ombri.getState() to restore on load.',
    )
  else if (memory.ids.includes('fresh')) lines.push('MEMORY: it starts fresh every time. Do not persist anything.')
  if (memory.words) lines.push(`ALSO ABOUT WHAT IT KEEPS: ${memory.words}`)
  if (kind.words && lower(kind.words) !== what) lines.push(`IN THEIR WORDS: ${kind.words}`)
  lines.push(...readsLines(answers), ...actsLines(answers))
  if (width && height)
    lines.push(
      `SPACE: it must be readable at ${Math.round(width)}×${Math.round(height)} pixels. Design for that, not for a full page. Scroll inside the work widget rather than overflowing it.`,
    )
  lines.push(
    net
      ? 'NETWORK: allowed. Fail visibly and honestly when a request does not come back.'
      : 'NETWORK: NOT available. Do not use fetch, XHR, websockets or external assets.',
    'START EMPTY: ship with NO sample rows, no placeholder numbers and no invented entries. Show an honest empty state that says what to add first.',
    'HONESTY: never display a total, a count or a chart derived from data that is not there. Zero and "nothing yet" are correct answers; a plausible-looking fake is not.',
  )
  if (answersTo(answers, 'does').ids.some((id) => id !== 'nothing')) lines.push(METHOD)
  return lines.join('\n')
}

export function answerText(answers: WidgetBriefAnswers, id: QuestionId): string {
  const { labels, words } = answersTo(answers, id)
  return [...labels, ...(words ? [words] : [])].join(', ')
}

export function composeWidgetChangeBrief(previous: WidgetBriefAnswers, next: WidgetBriefAnswers, options: BriefOptions): string {
  const changes = WIDGET_BRIEF_QUESTIONS.flatMap(({ id, prompt }) => {
    const [before, after] = [answerText(previous, id), answerText(next, id)]
    return before === after ? [] : [`- ${prompt} was ${before || '(not said)'} → now ${after || '(not said)'}`]
  })
  const brief = composeWidgetBrief(next, options)
  if (!changes.length) return `REBUILD THE EXISTING WIDGET to the brief below, keeping anything the user has already entered.\n\n${brief}`
  return [
    'CHANGE THE EXISTING WIDGET. What is different:',
    ...changes,
    '',
    'Keep everything else as it is, including anything the user has already entered.',
    '',
    brief,
  ].join('\n')
}

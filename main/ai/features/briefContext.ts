// The user's work as a feature tells it to the model: what is open, what is booked, what was written last.
import { isObject, parseJson } from '../../../shared/records/common.ts'

export interface BriefDesk {
  id: string
  title: string
  status: string
  priority: number
  importance: number
  dueDate: number | null
}
export interface BriefBlock {
  title: string
  startMs: number
  durationMin: number
}
export interface BriefDocument {
  title: string
  docType: string
}

const LONGEST = 60
const LABELS = ['label', 'title', 'name'] as const

const labelIn = (value: unknown): unknown =>
  isObject(value) ? LABELS.map((key) => value[key]).find((text) => typeof text === 'string') : undefined

/** Some titles are the stored content of what they name; the label in it is what the user knows. */
export function cleanBriefTitle(raw: string, fallback = 'Untitled'): string {
  let title = raw.trim()
  if (/^[{[]/.test(title)) {
    const value = parseJson(title)
    const label = (isObject(value) && labelIn(value.root)) || labelIn(value)
    title = typeof label === 'string' ? label : ''
  }
  title = title.replace(/\s+/g, ' ').trim()
  return title.length > LONGEST ? `${title.slice(0, LONGEST - 1).trimEnd()}…` : title || fallback
}

const DOCUMENT_LABELS: Readonly<Record<string, string>> = {
  doc: 'Document',
  sheet: 'Spreadsheet',
  slides: 'Slides',
  map: 'Mindmap',
  design: 'Design',
}
export const documentFallbackTitle = (docType: string): string => DOCUMENT_LABELS[docType] ?? 'Document'

export const formatDay = (time: number): string =>
  new Date(time).toLocaleDateString(undefined, { weekday: 'short', month: 'short', day: 'numeric' })
const formatMoment = (time: number): string =>
  new Date(time).toLocaleString(undefined, { weekday: 'short', month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })

const section = (heading: string, lines: readonly string[]) => (lines.length ? [[heading, ...lines].join('\n')] : [])

export function buildBriefContext(
  tasks: readonly BriefDesk[],
  blocks: readonly BriefBlock[],
  documents: readonly BriefDocument[],
  now: number,
): string {
  const desks = [...tasks].sort((a, b) => b.importance - a.importance || a.priority - b.priority).slice(0, 12)
  const booked = [...blocks].sort((a, b) => a.startMs - b.startMs).slice(0, 15)
  return [
    `Current date and time: ${formatMoment(now)}.`,
    ...section(
      'Open and in-progress desks (most important first):',
      desks.map(({ status, title, importance, priority, dueDate }) => {
        const due = dueDate === null ? '' : `, due ${formatDay(dueDate)}`
        return `- [${status === 'in_progress' ? 'in progress' : 'open'}] ${title} (importance ${importance}, priority ${priority}${due})`
      }),
    ),
    ...section(
      'Scheduled time blocks (upcoming):',
      booked.map(({ startMs, title, durationMin }) => `- ${formatMoment(startMs)} — ${title} (${durationMin} min)`),
    ),
    ...section(
      'Recently worked-on documents:',
      documents.slice(0, 8).map(({ title, docType }) => `- ${title} (${docType})`),
    ),
  ].join('\n\n')
}

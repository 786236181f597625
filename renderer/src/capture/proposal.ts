// What a captured text is understood to be, before the user has had a say.
import type { CaptureClassification } from '../../../shared/workItems/capture.ts'
import { addDays, calendarDaysBetween, dueAtMoment, dueOnDay, parseDueValue } from '../../../shared/workItems/due.ts'
import { canonicalIntentClass, DEFAULT_INTENT_CLASS, type IntentClass } from '../../../shared/workItems/intents.ts'
import { detectCaptureList, normalizeCapture } from './detectList.ts'

export interface Secondary {
  text: string
  intentClass: string
  title: string
  dueAt: string | null
  checked: boolean
  /** Which item it belongs below: -1 the first one, else the secondary at that place. */
  parentIdx?: number
  listDerived?: boolean
}
export interface TriageProposal {
  picked: IntentClass
  confidence: number
  title: string
  notes: string
  secondaries: Secondary[]
}

export type DueChoice = 'someday' | 'today' | 'tomorrow' | 'week' | 'date'
export interface Due {
  choice: DueChoice
  /** "YYYY-MM-DD", for a date. */
  day: string
  /** "HH:MM"; without one it is due sometime that day. */
  time?: string
}

const LONGEST_TITLE = 120
export const cutTitle = (text: string): string => (text.length <= LONGEST_TITLE ? text : `${text.slice(0, LONGEST_TITLE - 3)}…`)

/** For a capture whose class is given: a list becomes one item a line. */
export function proposeFromList(text: string, notes: string, intentClass: string): TriageProposal | null {
  const list = detectCaptureList(notes) ?? detectCaptureList(text)
  const [first, ...rest] = list?.lines ?? []
  if (!first) return null
  let parent = -1
  const secondaries = rest.map((line, at): Secondary => {
    const own = { text: line.text, title: cutTitle(line.text), intentClass, dueAt: null, checked: true, listDerived: true }
    if (line.depth === 1) return { ...own, parentIdx: parent }
    parent = at
    return own
  })
  return { picked: pickedOf(intentClass), confidence: 1, title: cutTitle(first.text), notes: normalizeCapture(notes).trim(), secondaries }
}

export const proposeAsGiven = (text: string, notes: string, intentClass: string): TriageProposal => ({
  picked: pickedOf(intentClass),
  confidence: 1,
  title: cutTitle(text),
  notes: normalizeCapture(notes).trim(),
  secondaries: [],
})

export const proposeFromAnswer = (answer: CaptureClassification, notes: string): TriageProposal => ({
  picked: answer.intentClass,
  confidence: answer.confidence,
  title: cutTitle(answer.title),
  notes: notes.trim(),
  secondaries: answer.secondaries.map((one) => ({ ...one, title: cutTitle(one.title), checked: true })),
})

/** How many lines of a captured text become no item of their own: the notes of the first one keep them. */
export function linesLeftInNotes(text: string, { secondaries }: TriageProposal): number {
  const [, ...more] = text.split('\n').filter((line) => line.trim())
  return more.filter((line) => !secondaries.some((one) => line.includes(one.text))).length
}

const pickedOf = (intentClass: string) => canonicalIntentClass(intentClass) ?? DEFAULT_INTENT_CLASS

const two = (value: number) => String(value).padStart(2, '0')
export function dayText(time: number): string {
  const date = new Date(time)
  return `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

export function dueChoiceOf(dueAt: string | null, now: number): Due {
  const due = parseDueValue(dueAt)
  if (!due) return { choice: 'someday', day: '' }
  const days = calendarDaysBetween(now, due.ms)
  const date = new Date(due.ms)
  return {
    choice: days === 0 ? 'today' : days === 1 ? 'tomorrow' : 'date',
    day: dayText(due.ms),
    ...(!due.allDay && { time: `${two(date.getHours())}:${two(date.getMinutes())}` }),
  }
}

const FRIDAY = 5
export function dueTimeOf({ choice, day, time }: Due, now: number): string | null {
  const at = (date: number) => {
    if (!time) return dueOnDay(date)
    const [hours = 0, minutes = 0] = time.split(':').map(Number)
    return dueAtMoment(new Date(date).setHours(hours, minutes, 0, 0))
  }
  if (choice === 'today') return at(now)
  if (choice === 'tomorrow') return at(addDays(now, 1))
  if (choice === 'week') return at(addDays(now, (FRIDAY - new Date(now).getDay() + 7) % 7))
  const [year = 0, month = 0, date = 0] = day.split('-').map(Number)
  // A date field reports the year 0002 while "2026" is being typed.
  return choice === 'date' && year >= 1900 ? at(new Date(year, month - 1, date, 12).getTime()) : null
}

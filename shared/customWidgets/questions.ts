// What a custom widget is asked about before it is made, and the answers as they are kept with it.
import { isObject } from '../records/common.ts'

export interface WidgetBriefOption {
  id: string
  label: string
  hint?: string
}
export interface WidgetBriefQuestion {
  id: 'kind' | 'holds' | 'does' | 'look' | 'memory' | 'reads' | 'acts'
  prompt: string
  why?: string
  options: readonly WidgetBriefOption[]
  /** Several may be chosen. */
  multi?: true
  otherPlaceholder: string
}

export const WIDGET_BRIEF_QUESTIONS: readonly WidgetBriefQuestion[] = [
  {
    id: 'kind',
    prompt: 'What do you need?',
    options: [
      { id: 'tracker', label: 'A tracker', hint: 'Note something again and again, and see how it goes' },
      { id: 'calculator', label: 'A calculator', hint: 'Figures in, an answer out' },
      { id: 'checklist', label: 'A checklist', hint: 'Steps to tick off, ready for the next time' },
      { id: 'planner', label: 'A planner', hint: 'Puts things into an order or a time' },
      { id: 'board', label: 'An overview', hint: 'Shows what matters of this desk' },
    ],
    otherPlaceholder: 'A tool that mixes my glazes for any batch size…',
  },
  {
    id: 'holds',
    prompt: 'What does it keep?',
    options: [
      { id: 'entries', label: 'Entries with a date' },
      { id: 'items', label: 'A list of items' },
      { id: 'amounts', label: 'Amounts of money' },
      { id: 'measures', label: 'Measures and quantities' },
      { id: 'notes', label: 'Short notes' },
      { id: 'nothing', label: 'Nothing', hint: 'It works from what is given each time' },
    ],
    multi: true,
    otherPlaceholder: 'Recipes with their ingredients…',
  },
  {
    id: 'does',
    prompt: 'What does it work out?',
    options: [
      { id: 'totals', label: 'Totals and averages' },
      { id: 'progress', label: 'How far along I am' },
      { id: 'order', label: 'The best order' },
      { id: 'split', label: 'How to share or divide something' },
      { id: 'convert', label: 'One unit in another' },
      { id: 'nothing', label: 'Nothing', hint: 'It shows what is entered, clearly' },
    ],
    multi: true,
    otherPlaceholder: 'How much of each to buy…',
  },
  {
    id: 'look',
    prompt: 'What should you see at a glance?',
    options: [
      { id: 'figure', label: 'One large figure' },
      { id: 'list', label: 'A short list' },
      { id: 'chart', label: 'A small chart' },
      { id: 'bar', label: 'A bar that fills' },
      { id: 'table', label: 'A table' },
    ],
    otherPlaceholder: 'A week, with a dot for each day…',
  },
  {
    id: 'memory',
    prompt: 'Should it remember what you enter?',
    options: [
      { id: 'remember', label: 'Yes, keep it' },
      { id: 'fresh', label: 'No, start fresh every time' },
    ],
    otherPlaceholder: 'Keep the last ten entries…',
  },
  {
    id: 'reads',
    prompt: 'Does it read anything from your desk?',
    why: 'Draw a wire to it afterwards, or name something here with @.',
    options: [
      { id: 'table', label: 'The rows of a table' },
      { id: 'text', label: 'The words of a note or page' },
      { id: 'tasks', label: 'Tasks and their dates' },
      { id: 'none', label: 'No, only what I enter' },
    ],
    multi: true,
    otherPlaceholder: 'The opening hours in my notes…',
  },
  {
    id: 'acts',
    prompt: 'What may it change?',
    why: 'It asks you before each change, unless you turn that off later.',
    options: [
      { id: 'rows', label: 'Add rows to a table' },
      { id: 'cells', label: 'Update cells of a table' },
      { id: 'brain', label: 'Save to OmbrixBrain' },
      { id: 'links', label: 'Open web pages' },
      { id: 'none', label: 'Nothing' },
    ],
    multi: true,
    otherPlaceholder: 'Put an appointment into my calendar…',
  },
]

export interface WidgetBriefAnswers {
  /** The chosen options of each question, in the order chosen. */
  choices: Readonly<Record<string, readonly string[]>>
  /** The user's own words. */
  other: Readonly<Record<string, string>>
}
export const NO_ANSWERS: WidgetBriefAnswers = { choices: {}, other: {} }

export function readBriefAnswers(value: unknown): WidgetBriefAnswers | null {
  if (!isObject(value)) return null
  const { choices, other } = value
  const answers = { choices: {} as Record<string, string[]>, other: {} as Record<string, string> }
  for (const { id, options } of WIDGET_BRIEF_QUESTIONS) {
    const chosen = isObject(choices) ? choices[id] : null
    const words = isObject(other) ? other[id] : null
    const known = Array.isArray(chosen) ? chosen.filter((one) => options.some((option) => option.id === one)) : []
    if (known.length) answers.choices[id] = known
    if (typeof words === 'string' && words.trim()) answers.other[id] = words.trim()
  }
  return answers
}

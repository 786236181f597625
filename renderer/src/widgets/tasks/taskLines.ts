// Reads pasted text as a list of tasks.
import { beginsWithDate } from '../../../../shared/spokenTime/days.ts'

export interface TaskLine {
  title: string
  done: boolean
}
const BOLD = /\*\*(\S(?:.*?\S)?)\*\*/g
const MARKER = /^(?:[-*+•–—◦▪]|\d{1,3}[.)])\s+/
const TICKED = /^(?:\[[xX✓✔]\]|[☑☒✅✔✓])\s*/
const UNTICKED = /^(?:\[\s?\]|[☐□○])\s*/

/** A table in plain text, and the line below its head. */
const ROW = /^\|(.*)\|$/
const RULE = /^\|(?:\s*:?-+:?\s*\|)+$/

/** Null for anything shorter than two tasks: it is text to be pasted as it is. */
export function parseTaskLines(text: string): TaskLine[] | null {
  const tasks = text.split(/\r\n?|\n/).flatMap((line): TaskLine[] => {
    if (RULE.test(line.trim())) return []
    const cells = line.trim().match(ROW)?.[1]?.split('|')
    const words = (cells ? cells.map((cell) => cell.trim()).join(' ') : line.replace(/\t+/g, ' ')).trim()
    const item = beginsWithDate(words) ? words : words.replace(MARKER, '')
    const done = TICKED.test(item)
    const title = item
      .replace(done ? TICKED : UNTICKED, '')
      .replace(BOLD, '$1')
      .trim()
    return title ? [{ title, done }] : []
  })
  return tasks.length < 2 ? null : tasks
}

// Words that several people may write in at the same moment: the label of a shape, the paragraphs of a text box. Every letter stays,
// whoever typed it, and so does how the letters around it look.
import * as Y from 'yjs'
import { isObject } from '../records/common.ts'
import { longestRun } from './longestRun.ts'

type Look = Readonly<Record<string, unknown>>
/** Letters with the look of each. */
interface Letters {
  text: string
  looks: readonly Look[]
}
interface Run {
  text: string
}
type Paragraph = Look & { runs: readonly Run[] }

const PLAIN: ReadonlySet<string> = new Set(['label', 'notes', 'description'])
const PARAGRAPHS = 'paragraphs'
/** The running text of a layout: paragraphs, headings, lists and notes one after the other. */
const BLOCKS = 'blocks'
interface Block {
  kind: string
  text?: string
  items?: readonly string[]
  caption?: string
}
const isTextIfThere = (value: unknown) => value === undefined || typeof value === 'string'
const isBlock = (value: unknown): value is Block =>
  isObject(value) &&
  typeof value.kind === 'string' &&
  (value.kind === 'list'
    ? Array.isArray(value.items) && value.items.length > 0 && value.items.every((item) => typeof item === 'string')
    : isTextIfThere(value.text) && isTextIfThere(value.caption))
const isParagraph = (value: unknown): value is Paragraph =>
  isObject(value) && Array.isArray(value.runs) && value.runs.every((run) => isObject(run) && typeof run.text === 'string')
const areParagraphs = (value: unknown): value is readonly Paragraph[] => Array.isArray(value) && value.every(isParagraph)

const areBlocks = (value: unknown): value is readonly Block[] => Array.isArray(value) && value.every(isBlock)

/** Whether the field holds words; without any it may still get some. */
export function areWords(key: string, value: unknown): boolean {
  if (PLAIN.has(key)) return isTextIfThere(value)
  if (key === BLOCKS) return areBlocks(value)
  return key === PARAGRAPHS && (value === undefined || areParagraphs(value))
}
/** A text without any words looks like a list without elements until somebody writes in it. */
export const mayBecomeWords = (key: string): boolean => key === BLOCKS

// ── letters ──────────────────────────────────────────────────────────────────
const NO_LOOK: Look = {}
/** Of the sign that ends a paragraph: how the paragraph looks, and its runs while they are empty. */
const LINE = 'line'
/** A break inside a paragraph. */
const SOFT = '\u2028'

function lettersOf(value: unknown): Letters {
  if (typeof value === 'string') return { text: value, looks: Array.from({ length: value.length }, () => NO_LOOK) }
  let text = ''
  const looks: Look[] = []
  const add = (letters: string, look: Look) => {
    text += letters
    for (let at = 0; at < letters.length; at++) looks.push(look)
  }
  const isStory = areBlocks(value)
  for (const { words, line } of isStory ? value.flatMap(linesOfBlock) : []) {
    add(words.replaceAll('\n', SOFT), NO_LOOK)
    add('\n', { [LINE]: JSON.stringify(line) })
  }
  for (const { runs, ...line } of !isStory && areParagraphs(value) ? value : []) {
    for (const { text: words, ...look } of runs) add(words.replaceAll('\n', SOFT), look)
    const isEmpty = runs.every((run) => run.text === '')
    add('\n', { [LINE]: JSON.stringify(isEmpty ? { ...line, runs } : line) })
  }
  return { text, looks }
}

/** A list has a line for each item. Which words it shows are no part of how a line looks. */
function linesOfBlock({ text, items, caption, ...look }: Block): { words: string; line: Look }[] {
  if (items) return items.map((words, at) => ({ words, line: at > 0 ? { ...look, goesOn: true } : look }))
  return [{ words: (look.kind === 'image' ? caption : text) ?? '', line: look }]
}

function blocksOf(lines: readonly { words: string; line: Look }[]): Look[] {
  const blocks: Look[] = []
  for (const { words, line } of lines) {
    const { goesOn, kind = 'paragraph', ...look } = line
    const last = blocks.at(-1)
    if (kind === 'list') {
      if (goesOn && last?.kind === 'list') (last.items as string[]).push(words)
      else blocks.push({ kind, ...look, items: [words] })
    } else if (kind === 'image') blocks.push({ kind, ...look, ...(words && { caption: words }) })
    // What somebody wrote into a line or a picture that another one put there in the same moment stays, as a paragraph.
    else if (kind !== 'divider' && kind !== 'pagebreak') blocks.push({ kind, ...look, text: words })
    else blocks.push(...(words ? [{ kind: 'paragraph', text: words }] : []), { kind, ...look })
  }
  return blocks
}

function readBlocks(shared: Y.Text): Look[] {
  const lines: { words: string; line: Look }[] = []
  let open = ''
  for (const { insert, attributes = NO_LOOK } of shared.toDelta() as { insert: unknown; attributes?: Look }[]) {
    if (typeof insert !== 'string') continue
    insert.split('\n').forEach((words, at) => {
      if (at > 0) {
        lines.push({ words: open.replaceAll(SOFT, '\n'), line: lineOf(attributes[LINE]) })
        open = ''
      }
      open += words
    })
  }
  // Somebody took the last break away while another one wrote behind it.
  if (open) lines.push({ words: open.replaceAll(SOFT, '\n'), line: NO_LOOK })
  return blocksOf(lines)
}

function lineOf(value: unknown): Look {
  try {
    const line: unknown = JSON.parse(String(value))
    return isObject(line) ? line : NO_LOOK
  } catch {
    return NO_LOOK
  }
}

/** Undefined for a box whose words were never begun. */
export function readWords(key: string, shared: Y.Text): unknown {
  if (key === BLOCKS) return readBlocks(shared)
  if (key !== PARAGRAPHS) return shared.toString()
  const paragraphs: Look[] = []
  let runs: Run[] = []
  const end = (line: Look) => {
    const { runs: empty, ...look } = line
    const hasOwn = runs.length > 0 || !areParagraphs([{ runs: empty }])
    paragraphs.push({ ...look, runs: hasOwn ? (runs.length ? runs : [{ text: '' }]) : empty })
    runs = []
  }
  for (const { insert, attributes = NO_LOOK } of shared.toDelta() as { insert: unknown; attributes?: Look }[]) {
    if (typeof insert !== 'string') continue
    const { [LINE]: line, ...look } = attributes
    insert.split('\n').forEach((words, at) => {
      if (at > 0) end(lineOf(line))
      if (words) runs.push({ text: words.replaceAll(SOFT, '\n'), ...look })
    })
  }
  // Somebody took the last break away while another one wrote behind it.
  if (runs.length) end(NO_LOOK)
  return paragraphs.length ? paragraphs : undefined
}

// ── writing ──────────────────────────────────────────────────────────────────
export function makeWords(value: unknown): Y.Text {
  const shared = new Y.Text()
  const { text, looks } = lettersOf(value)
  shared.applyDelta(
    stretchesOf(looks).map(({ from, to, look }) => ({ insert: text.slice(from, to), ...(look !== NO_LOOK && { attributes: look }) })),
  )
  return shared
}

function stretchesOf(looks: readonly Look[]): { from: number; to: number; look: Look }[] {
  const stretches: { from: number; to: number; look: Look }[] = []
  looks.forEach((look, at) => {
    const last = stretches.at(-1)
    if (last && last.look === look) last.to = at + 1
    else stretches.push({ from: at, to: at + 1, look })
  })
  return stretches
}

interface Change {
  from: number
  to: number
  /** Where the new letters stand in the new text. */
  start: number
  end: number
}
const isHigh = (text: string, at: number) => /[\uD800-\uDBFF]/.test(text.charAt(at))

/** The stretch in whose place other letters stand now. Half a sign is never left behind. */
function findChange(old: string, text: string): Change | null {
  if (old === text) return null
  const shorter = Math.min(old.length, text.length)
  let from = 0
  while (from < shorter && old[from] === text[from]) from++
  if (from && isHigh(old, from - 1)) from--
  let rest = 0
  while (rest < shorter - from && old[old.length - 1 - rest] === text[text.length - 1 - rest]) rest++
  if (rest && isHigh(old, old.length - rest - 1)) rest--
  return { from, to: old.length - rest, start: from, end: text.length - rest }
}

/** Where each line of the new text stood before, for those that are still what they were. */
function findLines(old: readonly string[], lines: readonly string[]): Map<number, number> {
  const places = new Map<string, number>()
  old.forEach((line, at) => void places.set(line, places.has(line) ? -1 : at))
  const known = lines.map((line) => {
    const place = line ? places.get(line) : undefined
    return place === undefined || place < 0 ? undefined : place
  })
  return new Map([...longestRun(known)].map((at) => [at, known[at] ?? 0]))
}
const lengthOf = (lines: readonly string[]) => lines.reduce((sum, line) => sum + line.length + 1, 0)

const moved = ({ from, to, start, end }: Change, place: number, at: number): Change => ({
  from: from + place,
  to: to + place,
  start: start + at,
  end: end + at,
})

/** Of lines that each end with a break. */
function compareLines(before: readonly string[], after: readonly string[]): Change[] {
  const joined = (lines: readonly string[]) => lines.map((line) => `${line}\n`).join('')
  const whole = findChange(joined(before), joined(after))
  if (!whole) return []
  // A break that was set or taken away, or words in one place.
  if (whole.from === whole.to || whole.start === whole.end) return [whole]
  const paired = Math.min(before.length, after.length)
  let [place, start] = [0, 0]
  const changes: Change[] = []
  for (let at = 0; at < paired; at++) {
    const [old = '', line = ''] = [before[at], after[at]]
    const change = findChange(old, line)
    if (change) changes.push(moved(change, place, start))
    place += old.length + 1
    start += line.length + 1
  }
  const rest = { from: place, to: joined(before).length, start, end: joined(after).length }
  return rest.from === rest.to && rest.start === rest.end ? changes : [...changes, rest]
}

/** Between lines that stay, so that a change at the top leaves alone what others write at the bottom. */
function findChanges(old: string, text: string): Change[] {
  const isEnded = old.endsWith('\n') && text.endsWith('\n')
  if (!isEnded) return [findChange(old, text)].flatMap((change) => change ?? [])
  const [oldLines, lines] = [old.slice(0, -1).split('\n'), text.slice(0, -1).split('\n')]
  const kept = findLines(oldLines, lines)
  const changes: Change[] = []
  let from = { old: 0, at: 0 }
  const compare = (to: { old: number; at: number }) => {
    const [before, after] = [oldLines.slice(from.old, to.old), lines.slice(from.at, to.at)]
    const [place, start] = [lengthOf(oldLines.slice(0, from.old)), lengthOf(lines.slice(0, from.at))]
    changes.push(...compareLines(before, after).map((change) => moved(change, place, start)))
    from = { old: to.old + 1, at: to.at + 1 }
  }
  for (const [at, place] of [...kept].sort((a, b) => a[0] - b[0])) compare({ old: place, at })
  compare({ old: oldLines.length, at: lines.length })
  return changes
}

/** Only what differs from what the writer had before them is written. */
export function writeWords(shared: Y.Text, before: unknown, after: unknown): void {
  const [old, next] = [lettersOf(before), lettersOf(after)]
  const looks = [...old.looks]
  // From the end, so that the places before stay right.
  for (const { from, to, start, end } of findChanges(old.text, next.text).reverse()) {
    if (to > from) shared.delete(from, to - from)
    const fresh = next.looks.slice(start, end)
    for (const stretch of stretchesOf(fresh).reverse())
      shared.insert(from, next.text.slice(start + stretch.from, start + stretch.to), { ...stretch.look })
    looks.splice(from, to - from, ...fresh)
  }
  restyle(shared, looks, next.looks)
}

function restyle(shared: Y.Text, old: readonly Look[], next: readonly Look[]): void {
  let from = 0
  while (from < next.length) {
    const [was, look] = [old[from] ?? NO_LOOK, next[from] ?? NO_LOOK]
    let to = from + 1
    while (to < next.length && old[to] === was && next[to] === look) to++
    const names = new Set([...Object.keys(was), ...Object.keys(look)])
    const changed = [...names].filter((name) => JSON.stringify(was[name]) !== JSON.stringify(look[name]))
    if (changed.length) shared.format(from, to - from, Object.fromEntries(changed.map((name) => [name, look[name] ?? null])))
    from = to
  }
}

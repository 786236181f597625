// What becomes of suggestions once somebody accepts or refuses them.
import { Fragment, type Mark, type MarkType, type Node, type ResolvedPos } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { removeColumn, TableMap, type TableRect } from '@tiptap/pm/tables'
import { canJoin, Transform } from '@tiptap/pm/transform'

export interface Range {
  from: number
  to: number
}

export const isAdded = (node: Node | null | undefined) => node?.attrs.added === true

/** Cells stay apart. */
export function isolatedDepth($at: ResolvedPos): number {
  let { depth } = $at
  while (depth > 0 && !$at.node(depth).type.spec.isolating) depth--
  return depth
}

/** The run of marked words that the cursor stands in or beside, or all that is selected. */
export function changeAt({ selection, doc }: EditorState): Range | null {
  const { from, to, empty, $from } = selection
  if (!empty) return hasChange(doc, from, to) ? { from, to } : null
  const { parent } = $from
  if (!parent.isTextblock) return null
  const start = $from.start()
  const end = $from.end()
  let found: Range | null = null
  let run: Range | null = null
  parent.forEach((node, offset) => {
    const at = start + offset
    if (!isChanged(node)) run = null
    else if (run) run.to = at + node.nodeSize
    else run = { from: at, to: at + node.nodeSize }
    if (run && run.from <= from && run.to >= from) found = run
  })
  if (!isAdded(parent)) return found
  const { from: first, to: last } = found ?? { from: start, to: start }
  // A line that is new as a whole is one change.
  return found && (first > start || last < end) ? found : { from: $from.before(), to: last }
}

/** A new or struck row or table is one change. */
function withRow(doc: Node, range: Range): Range {
  const { insertion, deletion } = doc.type.schema.marks
  const $from = doc.resolve(range.from)
  const isOne = (node: Node) => !!insertion && !!deletion && (goes([node], 'deletion', insertion) || goes([node], 'insertion', deletion))
  for (let depth = 1; depth <= $from.sharedDepth(range.to); depth++)
    if (/^table(?:Row)?$/.test($from.node(depth).type.name) && isOne($from.node(depth)))
      return { from: $from.before(depth), to: $from.after(depth) }
  return range
}

/** What was put into a line has parted it: the second half comes back together with it. */
function withThingsBefore(doc: Node, { from, to }: Range): Range {
  const { nodeBefore: before } = doc.resolve(from)
  const { insertion } = doc.type.schema.marks
  return before?.isBlock && insertion && (!before.isTextblock || before.type.spec.code) && goes([before], 'deletion', insertion)
    ? withThingsBefore(doc, { from: from - before.nodeSize, to })
    : { from, to }
}

/** All that is decided together with it. */
export function wholeChange(doc: Node, range: Range, keep: 'insertion' | 'deletion'): Range {
  const around = withRow(doc, range)
  return keep === 'insertion' ? withLinesStruck(doc, around) : withThingsBefore(doc, around)
}

const isInserted = (node: Node) => node.marks.some(({ type }) => type.name === 'insertion')
const isChanged = (node: Node) => node.marks.some(({ type }) => type.name === 'insertion' || type.name === 'deletion')
function hasChange(doc: Node, from: number, to: number): boolean {
  let found = false
  doc.nodesBetween(from, to, (node) => {
    found ||= isChanged(node) || isAdded(node)
    return !found
  })
  return found
}

const isEmptyStyle = (mark: Mark) =>
  mark.type.name === 'textStyle' && Object.values(mark.attrs).every((value) => value === null || value === '')

/** The library lets an empty paragraph join anything, and then breaks off at a table. */
function fitsOnto(doc: Node, place: number, depth: number): boolean {
  let { nodeBefore: before, nodeAfter: after } = doc.resolve(place)
  for (let level = 0; level < depth; level++) {
    if (!before || !after?.type.compatibleContent(before.type)) return false
    before = before.lastChild
    after = after.firstChild
  }
  return canJoin(doc, place)
}

/** A suggested paragraph becomes part of the one before it again, also when it began an item of a list. */
function joinBack(tr: Transform, at: number): void {
  const $at = tr.doc.resolve(at)
  let depth = 1
  let place = at
  // Cells stay apart.
  for (let level = $at.depth; level > 0 && $at.index(level) === 0 && !$at.node(level).type.spec.isolating; level--) {
    place = $at.before(level)
    depth++
  }
  const { nodeBefore, nodeAfter } = $at
  if (nodeBefore?.isTextblock && nodeAfter?.content.size && canJoin(tr.doc, at) && nodeBefore.children.every(isInserted)) {
    // Parted at its beginning, it is the line that was there, and stays of its kind.
    const { added } = nodeBefore.attrs
    const start = at - nodeBefore.nodeSize
    tr.join(at).setNodeMarkup(start, nodeAfter.type, { ...nodeAfter.attrs, added })
    if (added && !nodeBefore.childCount) joinBack(tr, start)
    return
  }
  if (fitsOnto(tr.doc, place, depth)) return void tr.join(place, depth)
  const { length } = tr.steps
  if (!tr.doc.nodeAt(at)?.content.size) removeWhole(tr, at)
  if (tr.steps.length === length) tr.setNodeAttribute(at, 'added', null)
}

/** Nothing of its words stays; a break or a picture that nobody struck does. */
const isStruck = (block: Node, by: MarkType) => block.childCount > 0 && block.children.every(({ marks }) => by.isInSet(marks))

const linesIn = (node: Node): readonly Node[] => (node.isTextblock || node.isAtom ? [node] : node.children.flatMap(linesIn))
/** Rows, columns and tables go when all of them does: words struck in one cell of a nearly empty row are no reason. */
function goes(parts: readonly Node[], keep: 'insertion' | 'deletion', dropped: MarkType): boolean {
  const lines = parts.flatMap(linesIn)
  if (keep === 'deletion')
    return lines.every((line) => isAdded(line) && (!line.childCount || line.type.spec.code || isStruck(line, dropped)))
  const filled = lines.filter((line) => line.childCount || line.isAtom)
  return filled.length >= Math.min(2, lines.length) && filled.every((line) => isStruck(line, dropped))
}

/** From the last to the first. None that shares a cell with another one. */
function columnsThatGo(table: Node, keep: 'insertion' | 'deletion', dropped: MarkType): number[] {
  const { map, width, height } = TableMap.get(table)
  const columns = Array.from({ length: width }, (_, column) => width - 1 - column)
  return columns.filter((column) => {
    const cells = Array.from({ length: height }, (_, row) => table.nodeAt(map[row * width + column] ?? 0))
    return (
      goes(
        cells.flatMap((cell) => cell ?? []),
        keep,
        dropped,
      ) && cells.every((cell) => cell?.attrs.colspan === 1)
    )
  })
}

/** With the item of a list that held nothing else, or the table that had no other row. */
function removeWhole(tr: Transform, at: number): void {
  const $at = tr.doc.resolve(at)
  const { parent, nodeAfter } = $at
  if (!nodeAfter) return
  if (parent.canReplace($at.index(), $at.index() + 1)) tr.delete(at, at + nodeAfter.nodeSize)
  else if ($at.depth && parent.childCount === 1 && (!parent.type.spec.isolating || parent.type.name === 'table'))
    removeWhole(tr, $at.before())
}

/** Files of other programs tell the minute alone, where this would join what was changed apart. */
const isOneChange = ({ attrs }: Mark) => attrs.ts % 60_000 > 0

/** What was struck as one from within one line into another. */
function struckOverLines(doc: Node, dropped: MarkType, { from: first, to: last }: Range): Range[] {
  const found: Range[] = []
  let run: { from: number; mark: Mark } | null = null
  doc.nodesBetween(first, last, (node, at) => {
    // Cells stay apart, and what has no words stays between.
    if (node.isAtom || node.type.spec.isolating) run = null
    if (!node.isTextblock || !node.childCount) return !node.isTextblock
    const { children } = node
    const isOther = ({ marks }: Node) => !run?.mark.isInSet(marks)
    const sizeOf = (nodes: readonly Node[]) => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0)
    if (run) {
      const rest = children.findIndex(isOther)
      if (rest < 0) return false
      const to = at + 1 + sizeOf(children.slice(0, rest))
      const $from = doc.resolve(run.from)
      if (rest > 0 && to <= last && $from.sharedDepth(to) >= isolatedDepth($from)) found.push({ from: run.from, to })
    }
    const mark = dropped.isInSet(node.lastChild?.marks ?? [])
    run = mark && isOneChange(mark) ? { from: 0, mark } : null
    const kept = children.findLastIndex(isOther)
    const from = at + 1 + sizeOf(children.slice(0, kept + 1))
    run = run && kept >= 0 && from >= first ? { ...run, from } : null
    return false
  })
  return found
}

function withLinesStruck(doc: Node, { from, to }: Range): Range {
  const { deletion } = doc.type.schema.marks
  const all = deletion ? struckOverLines(doc, deletion, { from: 0, to: doc.content.size }) : []
  const one = all.find((lines) => lines.from < to && lines.to > from)
  return { from: Math.min(from, one?.from ?? from), to: Math.max(to, one?.to ?? to) }
}

/** Only the marked ranges change, from the last to the first, so that everything else in the text stays as it is. */
export function settle(tr: Transform, keep: 'insertion' | 'deletion', range: Range = { from: 0, to: tr.doc.content.size }): boolean {
  const { marks } = tr.doc.type.schema
  const kept = marks[keep]
  const dropped = marks[keep === 'insertion' ? 'deletion' : 'insertion']
  if (!kept || !dropped) return false
  const begun = tr.steps.length
  if (keep === 'insertion') for (const { from, to } of struckOverLines(tr.doc, dropped, range).toReversed()) tr.delete(from, to)
  const { doc } = tr
  const [first, last] = [range.from, tr.mapping.slice(begun).map(range.to)]
  const found: (Range & { what: 'drop' | 'keep' | 'block' | 'whole' | 'columns'; legacy?: boolean; styles?: readonly Mark[] })[] = []
  doc.nodesBetween(first, last, (node, at) => {
    const isWhole = at >= first && at + node.nodeSize <= last
    if (isWhole && /^table(?:Row)?$/.test(node.type.name)) {
      if (goes([node], keep, dropped)) {
        found.push({ from: at, to: at, what: 'whole' })
        return false
      }
      if (node.type.name === 'table') found.push({ from: at, to: at, what: 'columns' })
    }
    // The paragraph goes with the last of its words, when all of them were struck.
    if (node.isTextblock && keep === 'insertion' && at + 1 >= first && at + node.nodeSize - 1 <= last && isStruck(node, dropped)) {
      found.push({ from: at, to: at, what: 'whole' }, { from: at + 1, to: at + node.nodeSize - 1, what: 'drop' })
      return false
    }
    if (isAdded(node) && at >= first && at < Math.max(last, first + 1)) {
      const isThing = node.isAtom || node.type.spec.code
      found.push({ from: at, to: at, what: keep === 'deletion' && isThing ? 'whole' : 'block' })
    }
    if (!node.isInline) return true
    const own = kept.isInSet(node.marks)
    const from = Math.max(at, first)
    const to = Math.min(at + node.nodeSize, last)
    if (from >= to) return false
    if (dropped.isInSet(node.marks)) found.push({ from, to, what: 'drop' })
    else if (own) found.push({ from, to, what: 'keep', legacy: own.attrs.legacyStyle === true, styles: node.marks.filter(isEmptyStyle) })
    return false
  })
  const line = marks[keep === 'insertion' ? 'underline' : 'strike']
  const added: { at: number; steps: number }[] = []
  for (const { from, to, what, legacy, styles = [] } of found.toReversed()) {
    if (what === 'whole') {
      const { length } = tr.steps
      removeWhole(tr, from)
      // The only thing in a cell that stays.
      if (tr.steps.length === length && isAdded(tr.doc.nodeAt(from))) tr.setNodeAttribute(from, 'added', null)
    } else if (what === 'columns') {
      const table = doc.nodeAt(from)
      for (const column of table ? columnsThatGo(table, keep, dropped) : []) {
        const now = tr.doc.nodeAt(from)
        if (now) removeColumn(tr as Transaction, { map: TableMap.get(now), tableStart: from + 1, table: now } as TableRect, column)
      }
    } else if (what === 'drop') tr.delete(from, to)
    else if (what === 'keep') {
      tr.removeMark(from, to, kept)
      if (legacy && line) tr.removeMark(from, to, line)
      if (legacy) for (const style of styles) tr.removeMark(from, to, style)
    } else if (keep === 'insertion') tr.setNodeAttribute(from, 'added', null)
    else added.push({ at: from, steps: tr.steps.length })
  }
  // What was put between two halves of a line has gone.
  for (const { at, steps } of added) {
    const { pos, deleted } = tr.mapping.slice(steps).mapResult(at)
    if (!deleted) joinBack(tr, pos)
  }
  return tr.steps.length > begun
}

/** The text as it is when every suggestion is accepted or refused. */
function settled(doc: Node, keep: 'insertion' | 'deletion'): Node {
  const tr = new Transform(doc)
  settle(tr, keep)
  return tr.doc
}

/** Refused, it becomes a part of what stands before it. */
const beginsNew = (node: Node | null | undefined): boolean => !!node && (isAdded(node) || (!node.isTextblock && beginsNew(node.firstChild)))

/** What differs between these texts, with what it may be joined to: with all of a long one, each key would take its time. */
function differing(docs: readonly Node[]): Node[] {
  const [first = []] = docs.map(({ children }) => children)
  const isSame = (at: number) => docs.every(({ children }) => children.at(at) === first.at(at))
  const least = Math.min(...docs.map(({ childCount }) => childCount))
  let [before, behind] = [0, 0]
  while (before < least && isSame(before)) before++
  while (behind < least - before && isSame(-1 - behind)) behind++
  do before--
  while (before > 0 && beginsNew(first[before]))
  do behind--
  while (behind > 0 && beginsNew(first.at(-1 - behind)))
  return docs.map((doc) => doc.copy(Fragment.from(doc.children.slice(Math.max(0, before), doc.childCount - Math.max(0, behind)))))
}

/** An empty line more or less, or one of another kind, is no loss. Cells stay where they are. */
function withoutEmpty(node: Node): Node | null {
  if (node.isTextblock) return node.content.size ? node : null
  if (node.isLeaf) return node
  const content = Fragment.from(node.children.flatMap((child) => withoutEmpty(child) ?? []))
  return content.size || node.type.spec.tableRole ? node.copy(content) : null
}
const isSameText = (one: Node, other: Node) => one.eq(other) || !!withoutEmpty(one)?.eq(withoutEmpty(other) ?? other)

/** Whether it would leave the text that was there, if refused, and the words that were meant, if accepted. */
export function isExact(text: Node, meant: Node, suggested: Node): boolean {
  const [before, after, now] = differing([text, meant, suggested]) as [Node, Node, Node]
  return (
    isSameText(settled(before, 'deletion'), settled(now, 'deletion')) &&
    settled(after, 'insertion').textContent === settled(now, 'insertion').textContent
  )
}

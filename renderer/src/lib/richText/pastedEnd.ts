// Whole lines that are pasted or dropped stay lines of their own. The library joins the first and the last of them to the words at that
// place: those would be one more heading or item, as the line was one, or take the heading's words into a paragraph. Items of another list
// and lines of plain text would all be one item.
import { Extension } from '@tiptap/core'
import { Fragment, type Node, type NodeType, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { canJoin } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'

const isItem = ({ type }: Node) => /Item$/.test(type.name)
const isList = ({ firstChild }: Node) => !!firstChild && isItem(firstChild)
/** On slides and pages a line says itself whether it is one of a list. */
const isPlain = ({ type, attrs }: Node) => type.name === 'paragraph' || (type.name === 'line' && !attrs.look?.listStyle)

/** A selection down to the next line brings that line's empty beginning along. Cells have an end of their own. */
function endsEmpty({ content, openEnd }: Slice): boolean {
  let end = content.lastChild
  for (let depth = 1; depth < openEnd && end && !end.isTextblock; depth++) end = end.type.spec.tableRole ? null : end.lastChild
  return openEnd > 0 && !!end?.isTextblock && !end.content.size
}

/** With a picture or a divider, in which no words can go on. */
const endsWhole = ({ content, openEnd }: Slice) => !openEnd && !!content.lastChild?.isBlock && content.lastChild.isAtom

/** Without the end, and without what stood only around it. */
function withoutEnd(content: Fragment, depth: number): Fragment {
  const end = content.lastChild
  if (!end) return content
  const rest = depth > 1 ? withoutEnd(end.content, depth - 1) : Fragment.empty
  return rest.size ? content.replaceChild(content.childCount - 1, end.copy(rest)) : content.cut(0, content.size - end.nodeSize)
}

/** Paragraphs and items of any list as items of one. Null when there is more, or what is ticked would lose that. */
function asItems(lines: Fragment, type: NodeType): readonly Node[] | null {
  const fits = (item: Node) => item.type === type || !item.attrs.checked
  if (!lines.content.every((line) => isPlain(line) || (isList(line) && line.children.every(fits)))) return null
  return lines.content.flatMap((line) => {
    if (isPlain(line)) return line.content.size ? type.create(null, line) : []
    return line.children.map((item) => (item.type === type ? item : type.create(null, item.content)))
  })
}

/** Without what stood only around the beginning: an item whose own words were not copied. */
function withoutStart(content: Fragment, depth: number): Fragment {
  const first = content.firstChild
  if (!first || depth < 2) return content
  const inside = withoutStart(first.content, depth - 1)
  if (first.type.validContent(inside)) return content.replaceChild(0, first.copy(inside))
  const rest = content.cut(first.nodeSize)
  if (!isItem(first) || !rest.size) return inside.append(rest)
  return Fragment.from(asItems(inside, first.type) ?? first.type.createAndFill(first.attrs, inside)).append(rest)
}

/** What was copied within one cell has nothing of its table. */
function linesOf(slice: Slice): Fragment {
  let { content, openStart, openEnd } = slice
  for (; openStart > 1 && openEnd > 1 && content.childCount === 1 && content.firstChild?.type.spec.tableRole; openStart--, openEnd--)
    content = content.firstChild.content
  const { type } = content.firstChild ?? {}
  if (type?.spec.tableRole === 'row') return Fragment.from(type.schema.nodes.table?.create(null, content))
  return withoutStart(endsEmpty(slice) ? withoutEnd(content, openEnd) : content, openStart)
}

/** The only line, which has no end: words to go on with. */
function onlyLine({ content, openStart, openEnd }: Slice): Node | null {
  let line = content.childCount === 1 ? content.firstChild : null
  let depth = 1
  for (; line && !line.isTextblock; depth++) line = line.childCount === 1 ? line.firstChild : null
  const isOpen = openStart >= depth && openEnd >= depth
  return line && isOpen && !(line.type.spec.code && line.textContent.includes('\n')) ? line : null
}

/** What stands behind the place stays what it is, and new words are a paragraph. */
function endLike(slice: Slice, { parent, parentOffset, doc }: ResolvedPos): Slice {
  const hasRest = parent.isTextblock && parentOffset < parent.content.size
  const next = hasRest ? parent.copy() : doc.type.schema.nodes.paragraph?.create()
  const lines = withoutEnd(slice.content, slice.openEnd)
  return next && lines.size ? new Slice(lines.addToEnd(next), slice.openStart, 1) : slice
}

interface Range {
  from: number
  to: number
}

/** A list goes on in the one beside it, unless it counts from another number. */
function joinLists(tr: Transaction, at: number): void {
  const { nodeBefore, nodeAfter } = tr.doc.resolve(at)
  if (!nodeBefore || !nodeAfter || !isList(nodeBefore) || nodeBefore.type !== nodeAfter.type) return
  if ((nodeAfter.attrs.start ?? 1) === 1 && canJoin(tr.doc, at)) tr.join(at)
}

interface Place {
  at: number
  content: Fragment
}

/**
 * Before the first line of a list or quote is before all of it, unless they belong to it. Between items stand items: what can be none parts
 * the list.
 */
function findPlace(tr: Transaction, $at: ResolvedPos, lines: Fragment, isBehind: boolean): Place | null {
  let { depth } = $at
  const sideOf = (level: number) => (isBehind ? $at.after(level) : $at.before(level))
  for (;;) {
    const holder = $at.node(depth - 1)
    const beside = holder.maybeChild($at.index(depth - 1) + (isBehind ? 1 : -1))
    const isQuote = holder.type.name === 'blockquote'
    if (!isQuote && !isItem(holder)) break
    if (beside) {
      // What comes right below an item stands in its own list.
      const inner = isBehind && isItem(holder) && isList(beside) && beside.firstChild
      const items = inner && asItems(lines, inner.type)
      if (items) return { at: $at.after(depth) + 1, content: Fragment.from(items) }
      break
    }
    if (isQuote) {
      if (lines.content.some(({ type }) => type === holder.type)) break
      depth--
      continue
    }
    const list = $at.node(depth - 2)
    const index = $at.index(depth - 2) + Number(isBehind)
    const items = asItems(lines, holder.type)
    if (items && (index > 0 || !$at.parent.content.size || lines.content.every(({ type }) => type === list.type)))
      return { at: sideOf(depth - 1), content: Fragment.from(items) }
    if (index > 0 && index < list.childCount) {
      const outer = $at.index(depth - 3)
      if (!$at.node(depth - 3).canReplace(outer, outer, lines)) return null
      const at = sideOf(depth - 1)
      const attrs = 'start' in list.attrs ? { ...list.attrs, start: (list.attrs.start ?? 1) + index } : list.attrs
      tr.split(at, 1, [{ type: list.type, attrs }])
      return { at: at + 1, content: lines }
    }
    depth -= 2
  }
  return { at: sideOf(depth), content: lines }
}

function insertLines(tr: Transaction, $at: ResolvedPos, lines: Fragment, isBehind: boolean): Range | null {
  const place = findPlace(tr, $at, lines, isBehind)
  if (!place) return null
  const { at } = place
  const $place = tr.doc.resolve(at)
  const { parent } = $place
  // A quote within a quote is the same one.
  const content = Fragment.from(place.content.content.flatMap((line) => (line.type === parent.type ? line.children : line)))
  if (!content.size || !parent.canReplace($place.index(), $place.index(), content)) return null
  tr.insert(at, content)
  const done = tr.steps.length
  joinLists(tr, at + content.size)
  joinLists(tr, at)
  const now = tr.mapping.slice(done)
  return { from: now.map(at), to: now.map(at + content.size, -1) }
}

/** Null where the library does it as well; the transaction is no good then. */
function putLines(tr: Transaction, $at: ResolvedPos, slice: Slice): Range | null {
  const { parent, parentOffset, pos } = $at
  const { size } = parent.content
  const before = tr.steps.length
  const now = (at: number) => tr.mapping.slice(before).map(at)
  if (!parent.isTextblock || parent.type.spec.code || !slice.openStart) return null
  const words = onlyLine(slice)
  if (words) {
    // Before others they would make these a heading or an item, too.
    if (parentOffset || !size || (slice.content.firstChild === words && isPlain(words))) return null
    tr.replace(pos, pos, new Slice(words.content, 0, 0))
    return { from: pos, to: now(pos) }
  }
  const lines = linesOf(slice)
  const first = lines.firstChild
  if (!first) return null
  const item = isItem($at.node(-1)) ? $at.node(-1) : null
  const hasEnd = endsEmpty(slice)
  const arePlain = lines.content.every(isPlain)
  if (!size) {
    if (!item) {
      const put = hasEnd && slice.openEnd > 1 ? insertLines(tr, $at, lines, false) : null
      const { paragraph } = parent.type.schema.nodes
      if (put && paragraph && !isPlain(parent)) tr.setBlockType(now(pos), now(pos), paragraph)
      return put
    }
    if (item.childCount > 1 || (isPlain(first) && !asItems(lines, item.type))) return null
    const put = insertLines(tr, $at, lines, false)
    const own = now($at.before(-1))
    if (put && !hasEnd) tr.deleteRange(own, own + item.nodeSize)
    return put
  }
  if (!parentOffset) {
    // Paragraphs go on in one another, as everywhere.
    const isJoined = !hasEnd && arePlain && !item && isPlain(parent)
    return isJoined ? null : insertLines(tr, $at, lines, false)
  }
  if (parentOffset < size) return null
  if (!isPlain(first)) return insertLines(tr, $at, lines, true)
  if (lines.childCount < 2 || (arePlain && !item)) return null
  tr.insert(pos, first.content)
  const rest = insertLines(tr, tr.doc.resolve(now(pos)), lines.cut(first.nodeSize), true)
  return rest && { from: pos, to: rest.to }
}

/** Chosen, a picture at the end would be replaced by the next key, and what stands behind it has words of its own. */
function goOnBehind(tr: Transaction, at: number): boolean {
  const $end = tr.doc.resolve(at)
  const { nodeBefore, nodeAfter, parent } = $end
  if (!nodeBefore?.isAtom || parent.isTextblock) return false
  const { paragraph } = parent.type.schema.nodes
  const isFree = nodeAfter?.isTextblock && !nodeAfter.content.size
  if (!isFree && paragraph && parent.canReplaceWith($end.index(), $end.index(), paragraph)) tr.insert(at, paragraph.create())
  tr.setSelection(Selection.near(tr.doc.resolve(at)))
  return true
}

/** False where the library does it as well. */
export function pasteSlice(view: EditorView, slice: Slice): boolean {
  let { tr, selection } = view.state
  const { $from, $to } = selection
  const isInLine = $from.parent.isTextblock && $from.sameParent($to)
  if (isInLine && !selection.empty) tr.delete($from.pos, $to.pos)
  const put = isInLine ? putLines(tr, tr.doc.resolve($from.pos), slice) : null
  // The line that one goes on in stands behind them.
  const goesOn = endsEmpty(slice) && tr.selection.from > (put?.to ?? 0)
  if (put && !goesOn) {
    if (!goOnBehind(tr, put.to)) {
      const $end = tr.doc.resolve(put.to)
      tr.setSelection(Selection.findFrom($end, -1, true) ?? Selection.near($end))
    }
  } else if (!put && isInLine && endsWhole(slice)) {
    tr = view.state.tr
    const { firstChild, childCount } = slice.content
    if (firstChild && childCount === 1) tr.replaceSelectionWith(firstChild, false)
    else tr.replaceSelection(slice)
    tr.mapping.maps.at(-1)?.forEach((_from, _to, _start, end) => void goOnBehind(tr, end))
  } else if (!put) {
    if (!endsEmpty(slice)) return false
    tr = view.state.tr.replaceSelection(endLike(slice, selection.$to))
  }
  view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

export const pastedEnd = () =>
  new Plugin({
    key: new PluginKey('pastedEnd'),
    /** The section has gone with its heading, whose line is one to write on. */
    appendTransaction(transactions, { selection: { $from, $to } }, { doc, schema, tr }) {
      if (!transactions.some((one) => /^(?:cut|drop)$/.test(one.getMeta('uiEvent'))) || $from.sameParent($to)) return null
      const at = transactions.reduce((place, { mapping }) => mapping.map(place, -1), $from.pos)
      const { parent } = doc.resolve(at)
      const isLeft = parent.type.name === 'heading' && !parent.content.size
      return isLeft && schema.nodes.paragraph ? tr.setBlockType(at, at, schema.nodes.paragraph) : null
    },
    props: {
      handlePaste: (view, _event, slice) => pasteSlice(view, slice),
      handleDrop(view, event, slice, isMoved) {
        const place = view.posAtCoords({ left: event.clientX, top: event.clientY })
        if (!place) return false
        const { from, to } = view.state.selection
        // Let go where they stand, they stay as they are.
        if (isMoved && slice.openStart && place.pos >= from && place.pos <= to) return true
        const begin = () => (isMoved ? view.state.tr.deleteSelection() : view.state.tr)
        let tr = begin()
        const $at = tr.doc.resolve(tr.mapping.map(place.pos))
        let put = putLines(tr, $at, slice)
        if (!put) {
          if (!endsEmpty(slice) || !$at.parent.isTextblock) return false
          tr = begin()
          tr.replaceRange($at.pos, $at.pos, endLike(slice, $at))
          tr.mapping.maps.at(-1)?.forEach((_from, _to, from, to) => {
            put = { from, to }
          })
        }
        // They stay marked, as they were.
        if (put) tr.setSelection(TextSelection.between(tr.doc.resolve(put.from), tr.doc.resolve(put.to)))
        view.focus()
        view.dispatch(tr.setMeta('uiEvent', 'drop'))
        return true
      },
    },
  })

export const PastedEnd = Extension.create({
  name: 'pastedEnd',
  // After that of tables, which knows what goes into chosen cells.
  priority: 1,
  addProseMirrorPlugins: () => [pastedEnd()],
})

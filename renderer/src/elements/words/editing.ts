// What keys and strips do to words that are typed on a page.
import { baseKeymap, chainCommands, splitBlock } from '@tiptap/pm/commands'
import { keydownHandler } from '@tiptap/pm/keymap'
import { DOMSerializer, Fragment, type Mark, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type Command, type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { listNumber } from '../../../../shared/slides/text.ts'
import { readTable } from '../../lib/pastePayload/clipboardForms.ts'
import { wordAt } from './openWords.ts'
import { type LineLook, lookOf, marksOf, paragraphsOf, type RunLook, wordsSchema } from './schema.ts'

const DEEPEST = 8

/** What is typed next, where nothing is marked. */
const marksAtCaret = ({ storedMarks, selection }: EditorState): readonly Mark[] => {
  if (storedMarks) return storedMarks
  const { parent } = selection.$from
  return parent.isTextblock && !parent.childCount ? marksOf(parent.attrs.empty as RunLook) : selection.$from.marks()
}

/** Of each piece that is marked, or of what would be typed. */
export function looksIn(state: EditorState): RunLook[] {
  const { empty, from, to } = state.selection
  const looks: RunLook[] = []
  if (!empty) state.doc.nodesBetween(from, to, (node) => void (node.isText && looks.push(lookOf(node.marks))))
  return looks.length ? looks : [lookOf(marksAtCaret(state))]
}
/** Of what is marked: bold only when all of it is, and several sizes are no number. */
export function lookIn(state: EditorState): RunLook {
  const looks = looksIn(state)
  const [first = {}] = looks
  if (state.selection.empty) return first
  const all = (name: 'bold' | 'italic' | 'underline') => looks.every((look) => look[name])
  const hasSizes = looks.some(({ fontSize }) => fontSize !== first.fontSize)
  return { ...first, ...(hasSizes && { fontSize: Number.NaN }), bold: all('bold'), italic: all('italic'), underline: all('underline') }
}
export const lineIn = ({ selection, doc }: EditorState): LineLook =>
  ((selection.$from.depth ? selection.$from.parent : doc.firstChild)?.attrs.look ?? {}) as LineLook

const withLook = (marks: readonly Mark[], look: RunLook): Mark[] => marksOf({ ...lookOf(marks), ...look })

/** The marked words, the word around the caret, or what is typed next. */
export function restyle(state: EditorState, look: RunLook): Transaction {
  const { tr, selection } = state
  const { $from, empty } = selection
  const word = empty && $from.parent.isTextblock ? wordAt($from.parent.textContent, $from.parentOffset) : null
  const [from, to] = word ? [$from.start() + word.start, $from.start() + word.end] : [selection.from, selection.to]
  if (empty && !word) {
    const marks = withLook(marksAtCaret(state), look)
    if (!$from.parent.childCount) tr.setNodeMarkup($from.before(), null, { ...$from.parent.attrs, empty: lookOf(marks) })
    return tr.setStoredMarks(marks)
  }
  state.doc.nodesBetween(from, to, (node, at) => {
    if (node.type === wordsSchema.nodes.line && !node.childCount)
      tr.setNodeMarkup(at, null, { ...node.attrs, empty: { ...(node.attrs.empty as RunLook), ...look } })
    if (!node.isText) return
    const [start, end] = [Math.max(from, at), Math.min(to, at + node.nodeSize)]
    for (const mark of node.marks) tr.removeMark(start, end, mark)
    for (const mark of withLook(node.marks, look)) tr.addMark(start, end, mark)
  })
  return tr
}

export function restyleLines({ tr, selection: { from, to }, doc }: EditorState, change: (look: LineLook) => LineLook): Transaction {
  doc.nodesBetween(from, to, (node, at) => {
    if (node.type === wordsSchema.nodes.line) tr.setNodeMarkup(at, null, { ...node.attrs, look: change(node.attrs.look as LineLook) })
  })
  return tr
}

const isListed = ({ listStyle = 'none' }: LineLook) => listStyle !== 'none'
const indent =
  (by: number): Command =>
  (state, dispatch) => {
    const level = ({ bulletLevel = 0 }: LineLook) => Math.max(0, Math.min(DEEPEST, bulletLevel + by))
    dispatch?.(restyleLines(state, (look) => ({ ...look, bulletLevel: level(look) })))
    return true
  }

/** A further line looks like the one above it. */
const breakLine =
  (look: LineLook = {}): Command =>
  (state, dispatch) => {
    const marks = marksAtCaret(state)
    const own = lineIn(state)
    return splitBlock(
      state,
      dispatch &&
        ((tr) => {
          const { $from } = tr.selection
          tr.setNodeMarkup($from.before(), null, { look: { ...own, ...look }, empty: lookOf(marks) })
          dispatch(tr.setStoredMarks(marks).scrollIntoView())
        }),
    )
  }
/** A list ends with an empty item, and one goes back to the margin step by step. */
const leaveList =
  (isWanted: (state: EditorState) => boolean): Command =>
  (state, dispatch) => {
    const look = lineIn(state)
    if (!state.selection.empty || !isWanted(state) || !(isListed(look) || look.bulletLevel)) return false
    if (look.bulletLevel) return indent(-1)(state, dispatch)
    dispatch?.(restyleLines(state, ({ listStyle: _, ...rest }) => rest))
    return true
  }
const isEmptyItem = (state: EditorState) => !state.selection.$from.parent.childCount && isListed(lineIn(state))
const isAtStart = ({ selection: { $from } }: EditorState) => $from.parentOffset === 0

export const wordKeys = (more: Readonly<Record<string, Command>>) =>
  keydownHandler({
    ...baseKeymap,
    Enter: chainCommands(leaveList(isEmptyItem), breakLine()),
    // A new line of the same item.
    'Shift-Enter': (state, dispatch) => breakLine(isListed(lineIn(state)) ? { listStyle: 'none' } : {})(state, dispatch),
    Backspace: chainCommands(leaveList(isAtStart), baseKeymap.Backspace as Command),
    Tab: indent(1),
    'Shift-Tab': indent(-1),
    'Mod-a': ({ doc, tr }, dispatch) => {
      dispatch?.(tr.setSelection(TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size))))
      return true
    },
    ...more,
  })

/** Whether a table only sets out a page: its cells hold more than a few words. */
const LAID_OUT = 'table, ul, ol, h1, h2, h3, h4, h5, h6, p + p, div + div'
const lineOf = (text: string) => {
  const line = document.createElement('p')
  line.textContent = text
  return line
}
/** A text box has no tables, and its lists count from 1: rows become lines, and other numbers are written out. */
function withoutTables(html: string): string {
  if (!/<table|<ol[^>]+start/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const table of body.querySelectorAll('table')) {
    if (table.querySelector(LAID_OUT)) continue
    table.replaceWith(...readTable(table).rows.map((cells) => lineOf(cells.map((text) => text.replaceAll('\n', ' ')).join('\t'))))
  }
  for (const list of body.querySelectorAll<HTMLOListElement>('ol[start]')) {
    if (list.start === 1) continue
    const lines = [...list.children].map((item, at) => {
      const own = item.querySelector(':scope > p')
      const line = document.createElement(own ? 'div' : 'p')
      line.append(...item.childNodes)
      const words = own ?? line
      words.prepend(`${list.start + at}. `)
      return line
    })
    list.replaceWith(...lines)
  }
  return body.innerHTML
}

/** Lines with signs are copied as lists, which other editors know. */
class ListSerializer extends DOMSerializer {
  override serializeFragment(fragment: Fragment, options: { document?: Document } = {}, target?: HTMLElement | DocumentFragment) {
    const made = super.serializeFragment(fragment, options, target)
    if (fragment.firstChild?.type.name !== 'line') return made
    const page = options.document ?? document
    const lines = [...made.childNodes]
    let open: { list: HTMLElement; level: number; sign: string }[] = []
    for (const [index, { attrs }] of fragment.content.entries()) {
      const { listStyle: sign = 'none', bulletLevel: level = 0 } = attrs.look as LineLook
      const line = lines[index] as ChildNode
      if (!isListed(attrs.look)) {
        open = []
        made.append(line)
        continue
      }
      open = open.filter((one) => one.level < level || (one.level === level && one.sign === sign))
      const around = open.at(-1)
      if (around?.level !== level) {
        const list = page.createElement(sign === 'number' ? 'ol' : 'ul')
        ;(around?.list.lastElementChild ?? made).append(list)
        open.push({ list, level, sign })
      }
      const item = page.createElement('li')
      item.append(line)
      open.at(-1)?.list.append(item)
    }
    return made
  }
}

/** Line for line, also empty ones: the library would make one end of several, and two of one. */
export const plainLines = {
  clipboardTextParser(text: string, $context: ResolvedPos): Slice {
    const { line } = wordsSchema.nodes
    const marks = $context.marks()
    const { look } = $context.parent.attrs
    const lines = text
      .split(/\r\n?|\n/)
      .map((words) => line.create({ look, empty: lookOf(marks) }, words ? wordsSchema.text(words, marks) : null))
    return new Slice(Fragment.fromArray(lines), 1, 1)
  },
  transformPastedHTML: withoutTables,
  clipboardSerializer: new ListSerializer(DOMSerializer.nodesFromSchema(wordsSchema), DOMSerializer.marksFromSchema(wordsSchema)),
  clipboardTextSerializer: ({ content }: Slice) => content.textBetween(0, content.size, '\n'),
}

/** A line whose last word goes keeps how it looked, and what is typed into an empty one takes it up. */
export const keepsLooks = new Plugin({
  appendTransaction(transactions, before, after) {
    const { tr } = after
    if (transactions.some(({ docChanged }) => docChanged)) {
      const mapping = new Mapping()
      for (const one of transactions) mapping.appendMapping(one.mapping)
      const back = mapping.invert()
      after.doc.forEach((line, at) => {
        if (line.childCount) return
        const place = before.doc.resolve(Math.min(before.doc.content.size, back.map(at + 1)))
        const isNew = !place.depth || mapping.map(place.before()) !== at
        if (!isNew && place.parent.childCount) tr.setNodeMarkup(at, null, { ...line.attrs, empty: lookOf(place.marks()) })
      })
    }
    const { selection, storedMarks } = tr
    const { parent } = selection.$from
    if (!storedMarks && selection.empty && parent.isTextblock && !parent.childCount)
      tr.setStoredMarks(marksOf(parent.attrs.empty as RunLook))
    return tr.docChanged || tr.storedMarksSet ? tr : null
  },
})

/** `sizeOf`: how high the lines of an element with a line height of its own are. */
export const lineSigns = (sizeOf: (sizes: readonly number[]) => number | undefined) =>
  new Plugin({
    props: {
      decorations({ doc }) {
        const signs: Decoration[] = []
        const paragraphs = paragraphsOf(doc)
        doc.forEach((line, at, index) => {
          const { listStyle } = line.attrs.look as LineLook
          const looks = line.childCount ? line.children.map(({ marks }) => lookOf(marks)) : [line.attrs.empty as RunLook]
          const [first = {}] = looks
          const size = sizeOf(looks.map(({ fontSize = 0 }) => fontSize))
          const sign = listStyle === 'bullet' ? '•' : listStyle === 'number' ? `${listNumber(paragraphs, index)}.` : undefined
          const style = [
            size && `font-size: ${size}px`,
            first.fontSize && `--first-size: ${first.fontSize}px`,
            first.color && `--first-color: ${first.color}`,
          ]
          signs.push(
            Decoration.node(at, at + line.nodeSize, {
              style: style.filter(Boolean).join('; '),
              ...(sign && { 'data-sign': sign }),
              ...(!line.childCount && { 'data-empty': '' }),
            }),
          )
        })
        return DecorationSet.create(doc, signs)
      },
    },
  })

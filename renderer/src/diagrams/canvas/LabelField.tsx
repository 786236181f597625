// The field in which a label or a cell is typed, where it stands on the page.
import { type CSSProperties, type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { PlainBox } from '../../../../shared/diagrams/boxes.ts'
import { getShape, nodeSize } from '../../../../shared/diagrams/registry.ts'
import { resolveEdgeStyle, resolveNodeStyle, tableDims } from '../../../../shared/diagrams/styles.ts'
import { labelBox } from '../../../../shared/diagrams/svg/compartments.ts'
import { DIAGRAM_LIMITS, type MapNode } from '../../../../shared/diagrams/types.ts'
import { mergeStored } from '../../../../shared/liveDocuments/mergeStored.ts'
import { hearLeaving, isSearched } from '../../lib/kit/focusBack.ts'
import { IN_PAGE, useSavePause } from '../../lib/savePause.ts'
import { commitCell, commitLabel } from '../actions/shapes.ts'
import { isTemplateLabel } from '../dialogs/templates.ts'
import type { Editing } from '../editor/session.ts'
import styles from './canvas.module.css'
import type { DiagramView } from './view.ts'

interface Place {
  text: string
  box: PlainBox
  /** Where the text stands in the box when it does not fill it: 0 at the top, 1 at the bottom. */
  upright: number
  fills: boolean
  style: CSSProperties
}

const UPRIGHT = { top: 0, middle: 0.5, bottom: 1 } as const
const LEAST_WIDTH = 60

function nodePlace(node: MapNode, themeId: string | undefined): Place {
  const { fontFamily, fontSize, bold, textAlign, vAlign } = resolveNodeStyle(node, themeId)
  const shape = getShape(node.shape)
  const { w, h } = nodeSize(node)
  const hasMembers = shape.special === 'umlClass' || shape.special === 'erdEntity'
  const inside = (!hasMembers && labelBox(node, shape.draw(w, h, node), { fontSize })) || { x: 0, y: 0, w, h }
  const width = Math.max(LEAST_WIDTH, inside.w)
  return {
    text: node.label,
    box: { x: node.x + inside.x + (inside.w - width) / 2, y: node.y + inside.y, w: width, h: inside.h },
    upright: UPRIGHT[vAlign],
    fills: hasMembers,
    style: { textAlign: hasMembers ? 'left' : textAlign, fontFamily, fontSize, fontWeight: bold ? 700 : 500 },
  }
}

function cellPlace(node: MapNode, [row, column]: readonly [number, number], themeId: string | undefined): Place {
  const { fontFamily, fontSize, textAlign } = resolveNodeStyle(node, themeId)
  const { w, h } = nodeSize(node)
  const { rows, cols } = tableDims(node)
  return {
    text: node.cells?.[row]?.[column] ?? '',
    box: { x: node.x + (column * w) / cols, y: node.y + (row * h) / rows, w: w / cols, h: h / rows },
    upright: 0.5,
    fills: false,
    style: { fontFamily, fontSize, textAlign },
  }
}

function placeOf(view: DiagramView, editing: Editing): Place | null {
  const { page, theme } = view.session
  if ('edge' in editing) {
    const edge = page.edges.find(({ id }) => id === editing.edge)
    const at = view.stage.routes.get(editing.edge)?.labelPoint
    if (!edge || !at) return null
    const { fontSize } = resolveEdgeStyle(edge, theme)
    const width = 2 * LEAST_WIDTH
    const box = { x: at.x - width / 2, y: at.y, w: width, h: 0 }
    return { text: edge.label ?? '', box, upright: 0.5, fills: false, style: { textAlign: 'center', fontSize } }
  }
  const node = page.nodes.find(({ id }) => id === editing.node)
  if (!node) return null
  return editing.cell ? cellPlace(node, editing.cell, theme) : nodePlace(node, theme)
}

/** What the diagram has there now; undefined once the shape or line is gone. */
function textIn({ page }: DiagramView['session'], editing: Editing): string | undefined {
  if ('edge' in editing) {
    const edge = page.edges.find(({ id }) => id === editing.edge)
    return edge && (edge.label ?? '')
  }
  const node = page.nodes.find(({ id }) => id === editing.node)
  return node && (editing.cell ? (node.cells?.[editing.cell[0]]?.[editing.cell[1]] ?? '') : node.label)
}

/** Where a caret stands once other words have come in before or behind it. */
function followCaret(before: string, after: string, at: number): number {
  const shorter = Math.min(before.length, after.length)
  let from = 0
  while (from < shorter && before[from] === after[from]) from++
  return at <= from ? at : Math.max(from, at + after.length - before.length)
}

/** The words that a new shape comes with, or a template, are meant to be replaced. */
function withLetters({ session }: DiagramView, editing: Editing, text: string): string {
  if (!('node' in editing) || editing.typed === undefined) return text
  const node = session.page.nodes.find(({ id }) => id === editing.node)
  const isGiven = node && !editing.cell && (text === getShape(node.shape).defaultLabel || isTemplateLabel(node))
  const before = isGiven ? '' : text
  return before ? before + editing.typed : editing.typed.trimStart()
}

export function LabelField({ view, editing }: { view: DiagramView; editing: Editing }) {
  const { session } = view
  const field = useRef<HTMLTextAreaElement>(null)
  const [place] = useState(() => placeOf(view, editing))
  const typed = 'node' in editing ? editing.typed : undefined
  const [text, setText] = useState(() => withLetters(view, editing, place?.text ?? ''))
  const latest = useRef(text)
  latest.current = text
  const first = useRef(text)
  /** As it was before Undo took it back letter by letter. */
  const whole = useRef(text)
  const isDone = useRef(false)
  const written = useRef<unknown>(null)
  const caret = useRef<readonly [number, number] | null>(null)

  const write = () => {
    if (isDone.current || !place) return
    // However often it is stored meanwhile, one Undo takes back all that was typed.
    const before = session.state.body
    const goesOn = before === written.current
    if ('edge' in editing) commitLabel(session, `edge:${editing.edge}`, latest.current, goesOn)
    else if (editing.cell) commitCell(session, editing.node, editing.cell, latest.current, goesOn)
    else commitLabel(session, editing.node, latest.current, goesOn)
    if (session.state.body !== before) written.current = session.state.body
  }
  const pause = useSavePause(write, IN_PAGE)
  const writeNow = useRef(write)
  writeNow.current = write
  const commit = () => {
    pause.clear()
    write()
    isDone.current = true
  }
  const leave = () => {
    commit()
    // Something else may be typed by now.
    if (session.state.editing === editing) session.store.setState({ editing: null })
  }
  const leaveNow = useRef(leave)
  leaveNow.current = leave
  useEffect(() => hearLeaving(field.current, () => leaveNow.current()), [])
  // A field that is taken away while somebody types hears nothing of it.
  useEffect(() => {
    const run = () => writeNow.current()
    session.commitTyping = run
    return () => {
      pause.clear()
      run()
      if (session.commitTyping === run) session.commitTyping = null
    }
  }, [session, pause])
  // What others write here comes into the field, and the caret stays with its words.
  useEffect(() => {
    let known = textIn(session, editing)
    session.hasTyped = typed !== undefined
    if (typed !== undefined) pause.touch()
    return session.store.subscribe(() => {
      const now = textIn(session, editing)
      if (now === known || now === undefined) return
      const own = latest.current
      const next = mergeStored({ text: known }, { text: own }, { text: now }).text ?? now
      known = now
      if (next === own || isDone.current) return
      const { selectionStart = 0, selectionEnd = 0 } = field.current ?? {}
      caret.current = [followCaret(own, next, selectionStart), followCaret(own, next, selectionEnd)]
      latest.current = next
      setText(next)
    })
  }, [session, editing, pause, typed])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text puts the caret at its end
  useLayoutEffect(() => {
    if (caret.current) field.current?.setSelectionRange(...caret.current)
    caret.current = null
  }, [text])
  useLayoutEffect(() => {
    const own = field.current
    if (!own) return
    own.focus({ preventScroll: true })
    if (typed === undefined) own.select()
    else own.setSelectionRange(own.value.length, own.value.length)
  }, [typed])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text may need another height
  useLayoutEffect(() => {
    const own = field.current
    if (!own || !place) return
    const { box, upright, fills } = place
    own.style.height = '0'
    const height = Math.max(own.scrollHeight + 3, fills ? box.h : 0)
    own.style.height = `${height}px`
    own.style.top = `${box.y + (box.h - height) * upright}px`
  }, [text, place])
  if (!place) return null

  const end = () => {
    session.edit(null)
    session.justWritten = editing
  }
  /** From the last cell into a new row, which is there once something is written in it. */
  const goToCell = (by: 1 | -1) => {
    if ('edge' in editing || !editing.cell) return end()
    const node = session.page.nodes.find(({ id }) => id === editing.node)
    if (!node) return end()
    const { rows, cols } = tableDims(node)
    const [row, column] = editing.cell
    const next = row * cols + column + by
    const isFilled = row < rows && !!node.cells?.[row]?.some((text) => text.trim())
    const height = Math.max(rows, row + 1) + (isFilled && rows < DIAGRAM_LIMITS.rows ? 1 : 0)
    if (next < 0 || next >= height * cols) return end()
    session.edit({ node: node.id, cell: [Math.floor(next / cols), next % cols] })
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    // The browser knows nothing of the letter that opened the field, and would take back what was typed somewhere else.
    if ((event.ctrlKey || event.metaKey) && !event.shiftKey && event.key.toLowerCase() === 'z' && latest.current === first.current) {
      event.preventDefault()
      const isTakenBack = whole.current !== latest.current
      latest.current = whole.current
      commit()
      session.edit(null)
      session.undo()
      // All that was typed is gone by now: the step before it is meant, and Redo brings back both.
      if (isTakenBack && typed === undefined) session.undo()
      return
    }
    if (event.key === 'Tab') {
      event.preventDefault()
      commit()
      goToCell(event.shiftKey ? -1 : 1)
    } else if (event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey)) {
      event.preventDefault()
      commit()
      end()
    }
  }
  return (
    <textarea
      ref={field}
      className={styles.field}
      style={{ ...place.style, left: place.box.x, width: place.box.w }}
      data-own-pointer=""
      aria-label="Text"
      rows={1}
      maxLength={'node' in editing && editing.cell ? DIAGRAM_LIMITS.cellText : DIAGRAM_LIMITS.text}
      value={text}
      onChange={(event) => {
        setText(event.target.value)
        latest.current = event.target.value
        if (!(event.nativeEvent as InputEvent).inputType?.startsWith('history')) whole.current = latest.current
        session.hasTyped = true
        pause.touch()
      }}
      onKeyDown={onKeyDown}
      onBlur={(event) => isSearched(event) || leave()}
    />
  )
}

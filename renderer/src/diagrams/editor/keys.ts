// The keys of the canvas while no text is being typed.

import { nodeBox } from '../../../../shared/diagrams/boxes.ts'
import { isShown } from '../../../../shared/diagrams/layers.ts'
import { tableDims } from '../../../../shared/diagrams/styles.ts'
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import { isCommandShortcut, makesWord, runCommand, runCommandShortcut } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { takesAccent } from '../../lib/deadKey.ts'
import { nudge } from '../actions/arrange.ts'
import { addShape, editNode, editSelected, focusNode, quickAdd } from '../actions/shapes.ts'
import { NOTHING, type Way } from '../graph/graph.ts'
import type { DiagramContext } from './context.ts'
import type { DiagramSession, DiagramTool } from './session.ts'

const ARROWS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowUp: [0, -1],
  ArrowRight: [1, 0],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
}
const TOOLS: Readonly<Record<string, DiagramTool>> = { v: 'select', h: 'pan' }
const DRAWING: Readonly<Record<string, DiagramTool>> = { t: 'text', m: 'shape:process', l: 'shape:circle' }
/** Shift 1 and Shift 2 show the page and what is chosen, also with a shape to write in. Where they make quotes or figures, these are words. */
const SIGNS: ReadonlySet<string> = new Set(['!', '@'])
/** The page's own clipboard events answer these; run by key as well they would act twice. */
const CLIPBOARD = new Set(['x', 'c', 'v'])

/** Keys that belong to no command, for the list of shortcuts. */
export const CANVAS_KEYS: readonly (readonly [label: string, keys: string])[] = [
  ['Select', 'V'],
  ['Hand', 'H'],
  ['Text', 'T'],
  ['Draw a box', 'M'],
  ['Draw a circle', 'L'],
  ['Next shape', 'Tab'],
  ['Add a joined shape', 'Ctrl Arrows'],
  ['Place the chosen shape', 'Enter'],
  ['Move by 1', 'Arrows'],
  ['Move by 10', 'Shift Arrows'],
  ['Choose nothing', 'Esc'],
  ['Redo', 'Ctrl Y'],
]

/** Keys that mean nothing in a diagram, such as those that print it, open the search for commands or lead to the bar. */
export function isOfWindow({ commands }: DiagramContext, event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  if (key === 'F6') return true
  return (ctrlKey || metaKey || altKey) && !CLIPBOARD.has(key.toLowerCase()) && !isCommandShortcut(commands.values(), event)
}

/** Shapes beside each other may differ in height. */
const middleOf = (node: MapNode): number => nodeBox(node).y + nodeBox(node).h / 2

/** From shape to shape as one reads, and out of the diagram at the end. */
function chooseNext(session: DiagramSession, by: 1 | -1): boolean {
  const { layers, nodes } = session.page
  const shown = nodes.filter((node) => isShown(node, layers)).toSorted((a, b) => middleOf(a) - middleOf(b) || a.x - b.x)
  const { selection } = session.state
  const at = shown.findIndex(({ id }) => selection.nodes.has(id))
  const next = shown[at < 0 ? (by > 0 ? 0 : -1) : at + by]
  if (next) focusNode(session, next.id)
  return next !== undefined
}
/** In the middle of what is seen, without a hand to draw it. */
function placeTool(session: DiagramSession): boolean {
  const { tool } = session.state
  if (tool !== 'text' && !tool.startsWith('shape:')) return false
  session.store.setState({ tool: 'select' })
  addShape(session, tool === 'text' ? 'note' : tool.slice('shape:'.length), { edit: true })
  return true
}

/** Its row may have been removed since. */
function pressedCell({ pressed, page }: DiagramSession, id: string) {
  const node = pressed?.node === id && page.nodes.find((one) => one.id === id)
  if (!node) return undefined
  const { rows, cols } = tableDims(node)
  return pressed.cell[0] < rows && pressed.cell[1] < cols ? pressed.cell : undefined
}

/** Letters are written in the one shape that is selected, as long as they are no tools. */
function answerLetter(session: DiagramSession, { key, timeStamp: at }: KeyboardEvent, isAccented: boolean): boolean {
  const before = session.firstLetter
  session.firstLetter = null
  const { nodes, edges } = session.state.selection
  const id = nodes.size === 1 && !edges.size ? [...nodes][0] : undefined
  if (id === undefined || key === ' ') return false
  const isTool = Object.hasOwn({ ...TOOLS, ...DRAWING }, key.toLowerCase())
  const begun = makesWord(before, id, at, isTool) ? before.letter : ''
  const { justWritten } = session
  const goesOn = justWritten && 'node' in justWritten && justWritten.node === id ? justWritten : null
  const cell = goesOn?.cell ?? pressedCell(session, id)
  const typed = (goesOn ? '\n' : '') + begun + (isAccented ? '' : key)
  if ((begun || (!isTool && session.state.tool === 'select')) && editNode(session, id, cell, typed)) {
    session.store.setState({ tool: 'select' })
    return true
  }
  if (isTool) session.firstLetter = { letter: key, id, at }
  return false
}

/** Whether the key meant something here. A letter that gets an accent is left to the browser: the field has the keyboard by then. */
export function answerKey({ session, commands, readOnly }: DiagramContext, event: KeyboardEvent): boolean {
  const { key } = event
  const mod = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
  const letter = key.toLowerCase()
  const isAccented = takesAccent(event)
  if ([...key].length > 1 && key !== 'Shift' && key !== 'Dead') {
    session.firstLetter = null
    session.justWritten = null
  }
  if (key === 'Delete' || key === 'Backspace') return runCommand(commands.get('dg-delete'))
  if (key === 'Escape') {
    const { tool, selection } = session.state
    // Nothing to call off: it leads out of the diagram.
    if (tool === 'select' && !selection.nodes.size && !selection.edges.size) return false
    if (tool === 'select') session.select(NOTHING)
    session.store.setState({ tool: 'select' })
    return true
  }
  if (key === 'Tab' && !mod && !event.altKey) return chooseNext(session, event.shiftKey ? -1 : 1)
  if (key === 'Enter' && !readOnly && placeTool(session)) return true
  if (key === 'F2' && !mod) {
    editSelected(session)
    return true
  }
  if (SIGNS.has(key) && runCommandShortcut(commands.values(), event)) return true
  if ([...key].length === 1 && !mod && !event.ctrlKey && !event.altKey && !readOnly && answerLetter(session, event, isAccented))
    return !isAccented
  const way = ARROWS[key]
  if (way) {
    if (readOnly) return false
    const [only, ...others] = session.state.selection.nodes
    if (mod && only !== undefined && !others.length) {
      quickAdd(session, only, key.slice('Arrow'.length).toLowerCase() as Way)
      return true
    }
    const by = event.shiftKey ? 10 : 1
    nudge(session, way[0] * by, way[1] * by)
    return true
  }
  if (mod && !event.altKey && !event.shiftKey && CLIPBOARD.has(letter)) return false
  if (runCommandShortcut(commands.values(), event)) return true
  if (mod && letter === 'y') {
    runCommand(commands.get('dg-redo'))
    return true
  }
  if (mod && key === '=' && !event.shiftKey) {
    session.camera.zoomIn()
    return true
  }
  if (mod || event.altKey) return false
  const tool = TOOLS[letter] ?? (readOnly ? undefined : DRAWING[letter])
  if (tool) session.store.setState({ tool })
  return tool !== undefined
}

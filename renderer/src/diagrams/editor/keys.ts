// The keys of the canvas while no text is being typed.

import { isCommandShortcut, runCommand, runCommandShortcut } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { nudge } from '../actions/arrange.ts'
import { NOTHING } from '../graph/graph.ts'
import type { DiagramContext } from './context.ts'
import type { DiagramTool } from './session.ts'

const ARROWS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowUp: [0, -1],
  ArrowRight: [1, 0],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
}
const TOOLS: Readonly<Record<string, DiagramTool>> = { v: 'select', h: 'pan' }
const DRAWING: Readonly<Record<string, DiagramTool>> = { t: 'text', m: 'shape:process', l: 'shape:circle' }
/** The page's own clipboard events answer these; run by key as well they would act twice. */
const CLIPBOARD = new Set(['x', 'c', 'v'])

/** Keys that belong to no command, for the list of shortcuts. */
export const CANVAS_KEYS: readonly (readonly [label: string, keys: string])[] = [
  ['Select', 'V'],
  ['Hand', 'H'],
  ['Text', 'T'],
  ['Draw a box', 'M'],
  ['Draw a circle', 'L'],
  ['Move by 1', 'Arrows'],
  ['Move by 10', 'Shift Arrows'],
  ['Choose nothing', 'Esc'],
  ['Redo', 'Ctrl Y'],
]

/** Keys that mean nothing in a diagram, such as those that print it or open the search for commands. */
export function isOfWindow({ commands }: DiagramContext, event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  return (ctrlKey || metaKey || altKey) && !CLIPBOARD.has(key.toLowerCase()) && !isCommandShortcut(commands.values(), event)
}

/** Whether the key meant something here. */
export function answerKey({ session, commands, readOnly }: DiagramContext, event: KeyboardEvent): boolean {
  const { key } = event
  const mod = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
  const letter = key.toLowerCase()
  if (key === 'Delete' || key === 'Backspace') return runCommand(commands.get('dg-delete'))
  if (key === 'Escape') {
    const { tool, selection } = session.state
    // Nothing to call off: it leads out of the diagram.
    if (tool === 'select' && !selection.nodes.size && !selection.edges.size) return false
    if (tool === 'select') session.select(NOTHING)
    session.store.setState({ tool: 'select' })
    return true
  }
  const way = ARROWS[key]
  if (way) {
    if (readOnly) return false
    const by = event.shiftKey ? 10 : 1
    nudge(session, way[0] * by, way[1] * by)
    return true
  }
  if (mod && !event.altKey && !event.shiftKey && CLIPBOARD.has(letter)) return false
  if (runCommandShortcut(commands.values(), event)) return true
  if (mod && letter === 'y') return runCommand(commands.get('dg-redo'))
  if (mod && key === '=' && !event.shiftKey) {
    session.camera.zoomIn()
    return true
  }
  if (mod || event.altKey) return false
  const tool = TOOLS[letter] ?? (readOnly ? undefined : DRAWING[letter])
  if (tool) session.store.setState({ tool })
  return tool !== undefined
}

// The keys of a page with elements: tools, commands, moving on from element to element, and writing in the one that is selected.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { type EditorCommand, type FirstLetter, makesWord, runCommand, runCommandShortcut } from '../../editorKit/index.ts'
import { nudge } from '../actions.ts'
import type { ElementHost } from '../host.ts'
import type { ElementTool } from '../place.ts'
import type { Opening } from '../words/WordsField.tsx'
import type { Point } from './canvasProps.ts'
import { ARROWS, CLIPBOARD_KEYS, isTyping, nextOf, staysHere } from './stage.ts'

type Tool = ElementTool | 'select'
const TOOL_KEYS: Readonly<Record<string, Tool>> = { v: 'select', t: 'text', m: 'rect', l: 'ellipse', '\\': 'line' }
/** For the list of pages beside it, which has the keyboard once a page was pressed there. */
export const toolOfKey = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): Tool | undefined =>
  ctrlKey || metaKey || altKey ? undefined : TOOL_KEYS[key.toLowerCase()]

export interface StageKeys {
  host: ElementHost
  commands: ReadonlyMap<string, EditorCommand>
  /** A command by the name that all editors of elements have for it. */
  command: (name: 'redo' | 'delete') => EditorCommand | undefined
  hasTool: () => boolean
  arm: (tool: Tool) => void
  turnPage: (by: 1 | -1) => void
  /** Those that Tab reaches. */
  reachable?: () => readonly SlideElement[]
  /** Keys that only this editor has. */
  answerMore?: (event: KeyboardEvent) => boolean
  /** True when it opens the words of that element itself. `typed`: the letters that began it. */
  openWords?: (element: SlideElement, typed?: string) => boolean
}

interface Writing extends Opening {
  id: string
  pageId: string | undefined
}

const canHoldWords = (element: SlideElement | undefined) =>
  element?.type === 'text' || element?.type === 'shape' || element?.type === 'table'

export function useStageKeys(options: StageKeys) {
  const { host, commands } = options
  const [begun, setWriting] = useState<Writing | null>(null)
  // A step back may take the element away, or lead to a copy of its page: what began the writing is not typed there once more.
  const isThere = begun?.pageId === host.pageId && host.elements.some(({ id }) => id === begun?.id)
  const writing = isThere ? begun : null
  useEffect(() => {
    if (begun && !isThere) setWriting(null)
  }, [begun, isThere])
  useEffect(() => {
    if (!writing) return
    return () => {
      // The field is gone, and the keys must not go with it.
      if (document.activeElement === document.body) host.focus()
    }
  }, [writing, host])

  const write = (element: SlideElement, typed?: string) => {
    if (!options.openWords?.(element, typed)) setWriting({ id: element.id, pageId: host.pageId, ...(typed !== undefined && { typed }) })
  }
  const answerLetter = useLetters(options, write)
  const onKeyDown = (event: KeyboardEvent) => {
    if (isTyping(event.target) || event.defaultPrevented) return
    const letter = answerLetter(event)
    const isAnswered = letter === 'tool' || (!letter && answerKey(event, options, write))
    if (isAnswered) event.preventDefault()
    if (isAnswered || letter || staysHere(commands, event.nativeEvent)) event.stopPropagation()
  }
  return {
    onKeyDown,
    editing: writing?.id ?? null,
    opening: writing ?? undefined,
    setEditing: (id: string | null, pressed?: Point) =>
      setWriting(id === null ? null : { id, pageId: host.pageId, ...(pressed && { pressed }) }),
  }
}

type Write = (element: SlideElement, typed?: string) => void

function useLetters({ host, hasTool, arm }: StageKeys, write: Write) {
  const first = useRef<FirstLetter | null>(null)
  return ({ key, timeStamp: at, ctrlKey, metaKey, altKey, nativeEvent }: KeyboardEvent): 'tool' | 'word' | null => {
    // They belong to the next letter.
    if (key === 'Shift' || key === 'Dead') return null
    const before = first.current
    first.current = null
    if (host.readOnly || key.length > 1 || ctrlKey || metaKey || altKey || nativeEvent.isComposing) return null
    const holder = canHoldWords(host.single) && key !== ' ' ? host.single : undefined
    const tool = TOOL_KEYS[key.toLowerCase()]
    if (holder && makesWord(before, holder.id, at, !!tool)) {
      arm('select')
      // The browser puts the letter of this press into the field, which has the focus by then.
      write(holder, before.letter)
      return 'word'
    }
    if (tool) {
      if (holder) first.current = { letter: key, id: holder.id, at }
      arm(tool)
      return 'tool'
    }
    if (!holder || hasTool()) return null
    write(holder, '')
    return 'word'
  }
}

function answerKey(event: KeyboardEvent, options: StageKeys, write: Write): boolean {
  const { host, commands } = options
  const { key, shiftKey, altKey } = event
  const mod = event.ctrlKey || event.metaKey
  const isPlain = !mod && !altKey
  if (isPlain && key === 'Escape' && options.hasTool()) {
    options.arm('select')
    return true
  }
  // The page's own clipboard events follow.
  if (mod && CLIPBOARD_KEYS.test(key)) return false
  if (runCommandShortcut(commands.values(), event.nativeEvent)) return true
  if (mod && !shiftKey && key.toLowerCase() === 'y') {
    runCommand(options.command('redo'))
    return true
  }
  if (options.answerMore?.(event)) return true
  if (isPlain && key === 'Tab') return selectNext(options, shiftKey ? -1 : 1)
  if (!host.selected.size) {
    if (key !== 'PageDown' && key !== 'PageUp') return false
    options.turnPage(key === 'PageDown' ? 1 : -1)
    return true
  }
  const { single } = host
  const arrow = ARROWS[key]
  if (key === 'Escape') host.select([])
  else if ((key === 'Enter' || key === 'F2') && !mod && !host.readOnly && single && canHoldWords(single)) write(single)
  else if (key === 'Delete') runCommand(options.command('delete'))
  else if (arrow && isPlain) nudge(host, arrow[0] * (shiftKey ? 10 : 1), arrow[1] * (shiftKey ? 10 : 1))
  else return false
  return true
}

/** From element to element, and out at the end. */
function selectNext({ host, reachable }: StageKeys, by: 1 | -1): boolean {
  const next = nextOf(reachable?.() ?? host.elements, host.selected, by)
  if (next !== undefined) host.selectOnly(next)
  return next !== undefined
}

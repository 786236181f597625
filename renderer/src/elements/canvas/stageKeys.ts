// The keys of a page with elements: tools, commands, moving on from element to element, and writing in the one that is selected.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { type EditorCommand, runCommand, runCommandShortcut } from '../../editorKit/index.ts'
import { nudge } from '../actions.ts'
import type { ElementHost } from '../host.ts'
import type { ElementTool } from '../place.ts'
import { ARROWS, CLIPBOARD_KEYS, isTyping, nextOf, staysHere } from './stage.ts'

type Tool = ElementTool | 'select'
const TOOL_KEYS: Readonly<Record<string, Tool>> = { v: 'select', t: 'text', m: 'rect', l: 'ellipse', '\\': 'line' }
/** Whoever writes a word is faster than somebody who changes tools twice. */
const WORD_PAUSE_MS = 700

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
  /** True when it opens the words of that element itself. */
  openWords?: (element: SlideElement) => boolean
}

interface Writing {
  id: string
  /** What began it; nothing when it was opened. */
  typed?: string
}

const canHoldWords = (element: SlideElement | undefined) => element?.type === 'text' || element?.type === 'shape'

export function useStageKeys(options: StageKeys) {
  const { host, commands } = options
  const [writing, setWriting] = useState<Writing | null>(null)
  /** A letter that has put a tool into the hand may be the first one of a word. */
  const first = useRef<{ letter: string; id: string; at: number } | null>(null)

  useEffect(() => {
    if (!writing) return
    return () => {
      // The field is gone, and the keys must not go with it.
      if (document.activeElement === document.body) host.focus()
    }
  }, [writing, host])

  const open = (element: SlideElement) => {
    if (!options.openWords?.(element)) setWriting({ id: element.id })
  }
  /** The browser puts the letter itself into the field that has the focus by then. */
  const writeOn = (element: SlideElement, typed = '') => {
    if (!options.openWords?.(element)) setWriting({ id: element.id, typed })
  }

  const answerLetter = (event: KeyboardEvent): 'done' | 'typed' | null => {
    const { key, timeStamp: at } = event
    const before = first.current
    first.current = null
    const { single, readOnly } = host
    if (readOnly || key.length > 1) return null
    const holder = canHoldWords(single) ? single : undefined
    if (holder && before?.id === holder.id && at - before.at < WORD_PAUSE_MS && key !== ' ') {
      options.arm('select')
      writeOn(holder, before.letter)
      return 'typed'
    }
    const tool = TOOL_KEYS[key.toLowerCase()]
    if (tool) {
      if (holder) first.current = { letter: key, id: holder.id, at }
      options.arm(tool)
      return 'done'
    }
    if (!holder || key === ' ' || options.hasTool()) return null
    writeOn(holder)
    return 'typed'
  }

  const answer = (event: KeyboardEvent): boolean => {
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
    if (mod && !shiftKey && key.toLowerCase() === 'y') return runCommand(options.command('redo'))
    if (options.answerMore?.(event)) return true
    if (isPlain && key === 'Tab') return selectNext(shiftKey ? -1 : 1)
    if (!host.selected.size) {
      if (key !== 'PageDown' && key !== 'PageUp') return false
      options.turnPage(key === 'PageDown' ? 1 : -1)
      return true
    }
    const { single } = host
    const arrow = ARROWS[key]
    if (key === 'Escape') host.select([])
    else if (key === 'Enter' && !mod && !host.readOnly && single && (canHoldWords(single) || single.type === 'table')) open(single)
    else if (key === 'Delete') runCommand(options.command('delete'))
    else if (arrow && isPlain) nudge(host, arrow[0] * (shiftKey ? 10 : 1), arrow[1] * (shiftKey ? 10 : 1))
    else return false
    return true
  }
  /** From element to element, and out at the end. */
  const selectNext = (by: 1 | -1): boolean => {
    const next = nextOf(options.reachable?.() ?? host.elements, host.selected, by)
    if (next !== undefined) host.selectOnly(next)
    return next !== undefined
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (isTyping(event.target) || event.defaultPrevented) return
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey
    const letter = isPlain && !event.nativeEvent.isComposing ? answerLetter(event) : null
    const isAnswered = letter !== 'typed' && (letter === 'done' || answer(event))
    if (isAnswered) event.preventDefault()
    if (isAnswered || letter || staysHere(commands, event.nativeEvent)) event.stopPropagation()
  }
  return {
    onKeyDown,
    editing: writing?.id ?? null,
    typed: writing?.typed,
    setEditing: (id: string | null) => setWriting(id === null ? null : { id }),
  }
}

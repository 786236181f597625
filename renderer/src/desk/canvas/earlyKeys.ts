// Which widgets are written in, and the keys that are kept for one that is about to be added.
import { type EarlyKeys, forgetKeys, isLetter, isPaste, keepKeys } from '../../lib/earlyKeys.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useDeskViewModeStore } from '../stores/viewMode.ts'

const WRITTEN_IN: ReadonlySet<string> = new Set([
  'sticky',
  'note',
  'page',
  'markdown',
  'card',
  'task-list',
  'table',
  'webview',
  'doc',
  'sheet',
  'location-map',
  'mindmap',
  'calculator',
  'image-gen',
  'agent',
  'custom',
  'custom-block',
  'webhook',
  'living-doc',
  'task-link',
])

/** After any other kind a letter is a command again, and a word its name. A section has only its name, which the canvas asks for. */
export function isWrittenIn(kind: string): boolean {
  return kind === 'section' ? isOnCanvas() : WRITTEN_IN.has(kind)
}
/** Other views show no names that could be typed. */
export function isOnCanvas(): boolean {
  const { activeTaskId } = useNodeStore.getState()
  return !!activeTaskId && useDeskViewModeStore.getState().get(activeTaskId) === 'canvas'
}

const LONGEST_MS = 5000
let ahead: EarlyKeys | null = null
/** For a widget that is about to be added: until then its first letters would be commands. */
export function keepAhead() {
  const own = Object.assign(keepKeys(), { isAnywhere: true, isAhead: true })
  ahead = own
  // Nothing was added: the keyboard must not stay deaf.
  setTimeout(() => ahead === own && dropAhead(), LONGEST_MS)
}
function dropAhead() {
  if (ahead) forgetKeys(ahead)
  ahead = null
}
/** Before it is asked which document the widget is to show: whoever has typed by then means a new one, and so does a second "Enter". */
export function isTypedAhead(): boolean {
  const [first] = ahead?.keys ?? []
  if (first?.key === 'Enter') ahead?.keys.shift()
  if (first && (first.key === 'Enter' || isLetter(first) || isPaste(first))) return true
  dropAhead()
  return false
}
/** What was kept for the widget that is added now. */
export function takeAhead(): EarlyKeys | null {
  const kept = ahead
  if (kept) kept.isAhead = false
  ahead = null
  return kept
}

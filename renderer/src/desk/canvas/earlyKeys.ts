// Which widgets are written in, and the keys that are kept for one that is about to be added.
import { type EarlyKeys, keepKeys } from '../../lib/earlyKeys.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useDeskViewModeStore } from '../stores/viewMode.ts'
import { isOfficeKind } from './officeChoice.ts'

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
  'custom-block',
  'living-doc',
  'task-link',
])

/** After any other kind the next key is a command again. A section has only its name, which the canvas asks for. */
export function isWrittenIn(kind: string): boolean {
  if (kind !== 'section') return WRITTEN_IN.has(kind)
  const { activeTaskId } = useNodeStore.getState()
  return !!activeTaskId && useDeskViewModeStore.getState().get(activeTaskId) === 'canvas'
}

let ahead: EarlyKeys | null = null
/** For a widget that is about to be added: until then its first letters would be commands. */
export function keepAhead(kind: string) {
  if (isWrittenIn(kind) && !isOfficeKind(kind)) ahead = Object.assign(keepKeys(), { isAnywhere: true, isAhead: true })
}
/** What was kept for the widget that is added now. */
export function takeAhead(): EarlyKeys | null {
  const kept = ahead
  if (kept) kept.isAhead = false
  ahead = null
  return kept
}

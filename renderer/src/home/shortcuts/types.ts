// What a box of shortcuts holds, and how a stored one is read.
import { isObject } from '../../../../shared/records/common.ts'
import type { SlotConfig } from '../types.ts'

export type ShortcutAction = 'new-meeting' | 'transcribe'
export type HomeShortcut = { label?: string } & (
  | { kind: 'url'; url: string }
  | { kind: 'section'; id: string }
  | { kind: 'desk'; nodeId: string }
  | { kind: 'room'; roomId: string }
  /** `detail`: the folder that holds it. */
  | { kind: 'document'; documentId: string; detail?: string }
  | { kind: 'connected-app'; appId: string }
  | { kind: 'action'; action: ShortcutAction }
  | { kind: 'person'; accountId: string; handle?: string }
  | { kind: 'desk-widget'; nodeId: string; widgetId: string }
)

export interface ShortcutBox {
  title?: string
  /** No two with the same key. */
  targets: readonly HomeShortcut[]
}

const FIELDS: Readonly<Record<HomeShortcut['kind'], readonly string[]>> = {
  url: ['url'],
  section: ['id'],
  desk: ['nodeId'],
  room: ['roomId'],
  document: ['documentId'],
  'connected-app': ['appId'],
  action: ['action'],
  person: ['accountId'],
  'desk-widget': ['nodeId', 'widgetId'],
}
const PREFIXES: Partial<Record<HomeShortcut['kind'], string>> = { 'connected-app': 'app', 'desk-widget': 'deskwidget' }

/** Says what a shortcut leads to, and nothing else about it. */
export function shortcutKey(shortcut: HomeShortcut): string {
  const fields = shortcut as unknown as Record<string, string>
  return [PREFIXES[shortcut.kind] ?? shortcut.kind, ...FIELDS[shortcut.kind].map((name) => fields[name])].join(':')
}

function isShortcut(value: unknown): value is HomeShortcut {
  if (!isObject(value) || typeof value.kind !== 'string' || !Object.hasOwn(FIELDS, value.kind)) return false
  const isText = (name: string) => typeof value[name] === 'string' && value[name] !== ''
  const needed = FIELDS[value.kind as HomeShortcut['kind']]
  return needed.every(isText) && ['label', 'detail', 'handle'].every((name) => value[name] === undefined || typeof value[name] === 'string')
}

export function readShortcutBox({ title, targets }: SlotConfig): ShortcutBox {
  const seen = new Set<string>()
  const known = (Array.isArray(targets) ? targets : []).filter(
    (target): target is HomeShortcut => isShortcut(target) && !seen.has(shortcutKey(target)) && !!seen.add(shortcutKey(target)),
  )
  return { ...(typeof title === 'string' && title.trim() && { title }), targets: known }
}

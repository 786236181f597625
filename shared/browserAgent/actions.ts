// The steps that a model may choose on a web page, and the check that makes a proposed one safe and bounded.
import { cutText } from '../cutText.ts'
import { isObject } from '../records/common.ts'

export const PRESSABLE_KEYS = ['Enter', 'Tab', 'Escape', 'Backspace'] as const
export type PressableKey = (typeof PRESSABLE_KEYS)[number]

export type BrowserAction =
  | { kind: 'open_url'; url: string }
  | { kind: 'click'; elementIndex: number }
  | { kind: 'type'; elementIndex: number; text: string; replace: boolean }
  | { kind: 'select'; elementIndex: number; value: string }
  | { kind: 'collect'; what: 'links' | 'images' }
  | { kind: 'scroll'; dy: number }
  | { kind: 'wait'; ms: number }
  | { kind: 'press_key'; key: PressableKey }
  | { kind: 'click_at'; x: number; y: number }
  | { kind: 'type_text'; text: string }

/** What changes something on the page. */
export const MUTATING_KINDS: ReadonlySet<string> = new Set(['click', 'type', 'select', 'press_key', 'click_at', 'type_text'])

export const MOST_TYPED = 2000
export const WAIT_CAP_MS = 5000
const MOST_ADDRESS = 2048
const MOST_VALUE = 200
const NEVER_OPENED = /^\s*(?:javascript|data|file):/i

interface Round {
  /** The elements that the model was shown. */
  knownIndices: ReadonlySet<number>
  /** It was shown a picture instead, and acts by its points. */
  coordinateMode: boolean
}

/** null when the step is unknown, incomplete or not possible in this round. */
export function sanitiseBrowserAction(raw: unknown, { knownIndices, coordinateMode }: Round): BrowserAction | null {
  if (!isObject(raw)) return null
  const text = (value: unknown, most: number) => (typeof value === 'string' && value ? cutText(value, most) : null)
  const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null)
  const index = number(raw.elementIndex)
  const elementIndex = index !== null && knownIndices.has(Math.trunc(index)) ? Math.trunc(index) : null

  switch (raw.kind) {
    case 'open_url': {
      const url = text(raw.url, MOST_ADDRESS)
      return url && !NEVER_OPENED.test(url) ? { kind: 'open_url', url } : null
    }
    case 'click':
      return elementIndex === null ? null : { kind: 'click', elementIndex }
    case 'type': {
      const typed = text(raw.text, MOST_TYPED)
      return elementIndex === null || !typed ? null : { kind: 'type', elementIndex, text: typed, replace: raw.replace === true }
    }
    case 'select': {
      const value = text(raw.value, MOST_VALUE)
      return elementIndex === null || !value ? null : { kind: 'select', elementIndex, value }
    }
    case 'collect':
      return raw.what === 'links' || raw.what === 'images' ? { kind: 'collect', what: raw.what } : null
    case 'scroll': {
      const dy = number(raw.dy)
      return dy === null ? null : { kind: 'scroll', dy }
    }
    case 'wait': {
      const ms = number(raw.ms)
      return ms === null ? null : { kind: 'wait', ms: Math.min(WAIT_CAP_MS, Math.max(0, ms)) }
    }
    case 'press_key': {
      const key = PRESSABLE_KEYS.find((one) => one === raw.key)
      return key ? { kind: 'press_key', key } : null
    }
    case 'click_at': {
      const [x, y] = [number(raw.x), number(raw.y)]
      return coordinateMode && x !== null && y !== null && x >= 0 && y >= 0 ? { kind: 'click_at', x, y } : null
    }
    case 'type_text': {
      const typed = text(raw.text, MOST_TYPED)
      return coordinateMode && typed ? { kind: 'type_text', text: typed } : null
    }
    default:
      return null
  }
}

/** For the model, which is told what it has just repeated. */
export function describeActionBriefly(action: BrowserAction): string {
  switch (action.kind) {
    case 'click':
      return `click on element ${action.elementIndex}`
    case 'type':
      return `type into element ${action.elementIndex}`
    case 'select':
      return `select in element ${action.elementIndex}`
    case 'open_url':
      return `open ${action.url}`
    case 'scroll':
      return `scroll by ${action.dy}`
    case 'press_key':
      return `press ${action.key}`
    case 'click_at':
      return `click at ${action.x},${action.y}`
    case 'collect':
      return `collect ${action.what}`
    default:
      return action.kind
  }
}

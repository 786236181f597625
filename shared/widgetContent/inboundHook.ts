// What an inbound hook keeps: its address, the last body that came, and the ones before it.
import { isObject, parseJson } from '../records/common.ts'

export interface Delivery {
  id: string
  at: number
  payload: string
}
export interface InboundHook {
  /** At the account service. */
  hookId: string
  url: string
  lastPayload: string
  /** The newest first, `lastPayload` among them. */
  received: Delivery[]
}

const MOST_KEPT = 100
const MOST_LENGTH = 2 ** 20

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const isDelivery = (value: unknown): value is Delivery =>
  isObject(value) && typeof value.id === 'string' && typeof value.at === 'number' && typeof value.payload === 'string'

export function readInboundHook(content: string): InboundHook {
  const stored = parseJson(content)
  const { hookId, url, lastPayload, received } = isObject(stored) ? stored : {}
  const payload = lastPayload === undefined || typeof lastPayload === 'string' ? lastPayload : JSON.stringify(lastPayload, null, 2)
  return {
    hookId: textOf(hookId),
    url: textOf(url),
    lastPayload: payload ?? '',
    received: Array.isArray(received) ? received.filter(isDelivery) : [],
  }
}

/** As people read it: web forms send their answers as "Name=Ann+Lee&Day=2%2F5". */
export function readablePayload(payload: string): string {
  const answers = payload.trim().split('&')
  const isForm = answers.every((answer) => /^[^\s=]+=[^\s=]*$/.test(answer)) && (answers.length > 1 || !payload.trim().endsWith('='))
  return isForm ? [...new URLSearchParams(payload.trim())].map(([name, answer]) => `${name}: ${answer}`).join('\n') : payload
}

/** The content with what came; null when it is there already, since every computer of the user is told. */
export function withDelivery(content: string, { id, at, payload }: Partial<Delivery>): string | null {
  const stored = parseJson(content)
  const before = isObject(stored) ? stored : {}
  if (!id) return JSON.stringify({ ...before, lastPayload: payload ?? '' })
  const { received } = readInboundHook(content)
  if (received.some((one) => one.id === id)) return null
  const all = [{ id, at: at ?? 0, payload: payload ?? '' }, ...received].sort((a, b) => b.at - a.at)
  let length = 0
  const kept = all.slice(0, MOST_KEPT).filter((one, place) => {
    length += one.payload.length
    return !place || length <= MOST_LENGTH
  })
  return JSON.stringify({ ...before, lastPayload: kept[0]?.payload, received: kept })
}

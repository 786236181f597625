// What the page of a custom widget may say to its desk. Everything else is dropped unread.
import { cutText } from '../cutText.ts'
import { isObject } from '../records/common.ts'

export type WidgetFrameMessage =
  | { type: 'state'; payload: Record<string, unknown> }
  | { type: 'title' | 'error'; payload: string }
  | { type: 'height' | 'natural-height'; payload: number }
  | { type: 'ready'; payload: unknown }
  | { type: 'act'; payload: { id: string; action: unknown } }

const MOST_TITLE = 120
const MOST_ERROR = 500
const MOST_HEIGHT = 4000
const MOST_ID = 64

function heightOf(value: unknown): number | null {
  const height = typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : Number.NaN
  return Number.isFinite(height) && height > 0 ? Math.min(MOST_HEIGHT, Math.round(height)) : null
}

export function parseWidgetFrameMessage(data: unknown): WidgetFrameMessage | null {
  if (!isObject(data) || data.__ombri !== 1) return null
  const { type, payload } = data
  switch (type) {
    case 'state':
      return isObject(payload) ? { type, payload } : null
    case 'title':
      return typeof payload === 'string' && payload.trim() ? { type, payload: cutText(payload, MOST_TITLE) } : null
    case 'height':
    case 'natural-height': {
      const height = heightOf(payload)
      return height === null ? null : { type, payload: height }
    }
    case 'error':
      return typeof payload === 'string' ? { type, payload: cutText(payload, MOST_ERROR) } : null
    case 'ready':
      return { type, payload }
    case 'act': {
      if (!isObject(payload) || typeof payload.id !== 'string' || !payload.id || payload.id.length > MOST_ID) return null
      return { type, payload: { id: payload.id, action: payload.action } }
    }
    default:
      return null
  }
}

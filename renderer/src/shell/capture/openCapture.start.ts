import { isObject } from '../../../../shared/records/common.ts'
import { type CaptureSource, useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const FIELDS = ['deskId', 'deskTitle', 'sourceType', 'sourceRef', 'sourceUrl', 'intentClass'] as const

function sourceOf(value: unknown): CaptureSource | null {
  if (!isObject(value)) return null
  const source = Object.fromEntries(FIELDS.flatMap((name) => (textOf(value[name]) ? [[name, textOf(value[name])]] : [])))
  return Object.keys(source).length ? source : null
}

/** "Add to Focus" in menus, chats and documents asks for it with what it has at hand. */
export function answerCaptureRequests(): () => void {
  const onRequest = (event: Event) => {
    const detail = event instanceof CustomEvent && isObject(event.detail) ? event.detail : {}
    useCaptureConsoleStore.getState().openConsole(textOf(detail.captureText), sourceOf(detail.source), textOf(detail.notes))
  }
  addEventListener('zv:command-new-work-item', onRequest)
  return () => removeEventListener('zv:command-new-work-item', onRequest)
}

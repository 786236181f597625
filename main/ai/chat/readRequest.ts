// What the window asks for, checked.
import { validateChatQuestion } from '../../../shared/assistant/questions.ts'
import type { ChatAttachment, ChatImage, ChatRequest, ChatTurnMessage, MentionRef, OpenContent } from '../../../shared/assistant/types.ts'
import { isObject } from '../../../shared/records/common.ts'

const textOr = (value: unknown, otherwise: string): string => (typeof value === 'string' ? value : otherwise)
const textOrNull = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)
const objects = (value: unknown): Record<string, unknown>[] => (Array.isArray(value) ? value.filter(isObject) : [])

/** What is wrong with a picture is told by whoever reads it. */
const readImage = ({ name, mediaType, data }: Record<string, unknown>): ChatImage => ({
  ...(typeof name === 'string' && { name }),
  mediaType: textOr(mediaType, ''),
  data: textOr(data, ''),
})

function readMessage({ role, content, ts, actions, question, images }: Record<string, unknown>): ChatTurnMessage[] {
  const shown = role === 'user' ? objects(images).map(readImage) : []
  if (role !== 'user' && role !== 'assistant') return []
  const listed = objects(actions).flatMap(({ kind, label }) =>
    typeof kind === 'string' ? [{ kind, ...(typeof label === 'string' && { label }) }] : [],
  )
  return [
    {
      role,
      content: textOr(content, ''),
      ts: typeof ts === 'number' ? ts : 0,
      ...(listed.length && { actions: listed }),
      question: validateChatQuestion(question),
      ...(shown.length && { images: shown }),
    },
  ]
}
const readMention = ({ kind, id, title, taskId }: Record<string, unknown>): MentionRef[] =>
  typeof kind === 'string' && typeof id === 'string' ? [{ kind, id, title: textOr(title, ''), taskId: textOrNull(taskId) }] : []
const readAttachment = ({ kind, title, text, source, widgetId }: Record<string, unknown>): ChatAttachment => ({
  kind: textOr(kind, 'content'),
  title: textOr(title, ''),
  text: textOr(text, ''),
  source: textOrNull(source),
  widgetId: textOrNull(widgetId),
})
function readOpen(value: unknown): OpenContent | null {
  const { kind, id } = isObject(value) ? value : {}
  return (kind === 'document' || kind === 'mail' || kind === 'plan') && typeof id === 'string' && id ? { kind, id } : null
}
export function readChatRequest(value: unknown): ChatRequest {
  const request = isObject(value) ? value : {}
  return {
    messages: objects(request.messages).flatMap(readMessage),
    taskId: textOrNull(request.taskId),
    conversationId: textOrNull(request.conversationId),
    mentions: objects(request.mentions).flatMap(readMention),
    open: readOpen(request.open),
    marked: textOrNull(request.marked),
    attachments: objects(request.attachments).map(readAttachment),
    pinnedWidgetId: textOrNull(request.pinnedWidgetId),
    images: objects(request.images).map(readImage),
    mode: request.mode === 'discovery' ? 'discovery' : 'chat',
    // The web is asked only for those who said so.
    webSearch: request.webSearch === true,
    supportsQuestions: request.supportsQuestions === true,
    includeMemory: request.includeMemory === true,
  }
}

// Where the picture, film or file of a widget lies.
import { isObject, parseJson } from './records/common.ts'

const stored = (id: string) => `zv-file://${id}`

/** Content that names a stored file in any of the forms in use becomes its address; other content is returned as it is. */
export function fileAddressOf(content: string): string {
  const text = content.trim()
  if (!text || /^(?:https?|data|blob):/i.test(text)) return text
  const named = /^zv-file:\/\/([\w-]+)/.exec(text)?.[1]
  if (named) return stored(named)
  if (text.startsWith('{')) {
    const value = parseJson(text)
    const id = isObject(value) ? [value.fileId, value.id].find((one) => typeof one === 'string' && one) : null
    if (typeof id === 'string') return stored(id)
  }
  return /^[0-9a-f-]{8,}$/i.test(text) ? stored(text) : text
}

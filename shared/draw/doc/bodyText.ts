// A drawing as JSON, written piece by piece: an object's text is made once and kept for as long as its record lives, so that a save
// costs only what changed. Whoever writes a large drawing stops between the pieces and lets the window answer.
import type { DrawBodyV1, DrawDocV2 } from './types.ts'

const texts = new WeakMap<object, string>()

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** The fields one by one; `inner` writes the one that holds further objects. */
function* fieldsText(record: object, name: string, inner: (value: unknown) => Generator<void, string>): Generator<void, string> {
  const parts: string[] = []
  for (const [key, value] of Object.entries(record)) {
    const text = key === name && isRecord(value) ? yield* inner(value) : JSON.stringify(value)
    if (text !== undefined) parts.push(`${JSON.stringify(key)}:${text}`)
  }
  return `{${parts.join(',')}}`
}
function* listText(list: unknown): Generator<void, string> {
  const parts: string[] = []
  for (const entry of Array.isArray(list) ? list : []) {
    parts.push(yield* objectText(entry))
    yield
  }
  return `[${parts.join(',')}]`
}
function* objectText(object: unknown): Generator<void, string> {
  if (!isRecord(object)) return JSON.stringify(object) ?? 'null'
  let text = texts.get(object)
  if (text === undefined) {
    text = Array.isArray(object.children) ? yield* fieldsText(object, 'children', listText) : JSON.stringify(object)
    texts.set(object, text)
  }
  return text
}
function* assetsText(assets: unknown): Generator<void, string> {
  const parts: string[] = []
  for (const [id, asset] of Object.entries(assets as object)) {
    parts.push(`${JSON.stringify(id)}:${yield* objectText(asset)}`)
    yield
  }
  return `{${parts.join(',')}}`
}

export function* writeDrawing(body: DrawDocV2 | DrawBodyV1): Generator<void, string> {
  const layers: string[] = []
  for (const layer of body.layers) layers.push(yield* fieldsText(layer, 'objects', listText))
  const { layers: _, ...rest } = body
  const around = yield* fieldsText(rest, 'assets', assetsText)
  return `{"layers":[${layers.join(',')}],${around.slice(1)}`
}

/** All in one go. */
export function drawingText(body: DrawDocV2 | DrawBodyV1): string {
  const writing = writeDrawing(body)
  for (;;) {
    const { done, value } = writing.next()
    if (done) return value
  }
}

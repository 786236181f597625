// A drawing as the bytes of its JSON, written piece by piece: an object is put into words once, and the words are kept for as long as
// its record lives, so that a save costs only what changed. Whoever writes a large drawing stops between the pieces and lets the window
// answer.
import type { DrawBodyV1, DrawDocV2 } from './types.ts'

type Bytes = Uint8Array<ArrayBuffer>
const encoder = new TextEncoder()
const written = new WeakMap<object, Bytes>()
const signs = new Map<string, Bytes>()

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null
/** Brackets, commas and the names of fields are the same thousands of times. */
function sign(text: string): Bytes {
  let bytes = signs.get(text)
  if (!bytes) {
    bytes = encoder.encode(text)
    signs.set(text, bytes)
  }
  return bytes
}
function joined(parts: readonly Bytes[]): Bytes {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

type Inner = (value: unknown, parts: Bytes[]) => Generator<void, void>
/** The fields one by one; `inner` writes the one that holds further records. */
function* writeFields(record: object, name: string, inner: Inner, parts: Bytes[]): Generator<void, void> {
  let before = '{'
  for (const [key, value] of Object.entries(record)) {
    const isInner = key === name && isRecord(value)
    const text = isInner ? '' : JSON.stringify(value)
    if (text === undefined) continue
    parts.push(sign(`${before}${JSON.stringify(key)}:`))
    if (isInner) yield* inner(value, parts)
    else parts.push(encoder.encode(text))
    before = ','
  }
  parts.push(sign(before === '{' ? '{}' : '}'))
}
function* writeObject(object: unknown, parts: Bytes[]): Generator<void, void> {
  if (!isRecord(object)) {
    parts.push(sign(JSON.stringify(object) ?? 'null'))
    return
  }
  let bytes = written.get(object)
  if (!bytes) {
    if (Array.isArray(object.children)) {
      const own: Bytes[] = []
      yield* writeFields(object, 'children', writeList, own)
      bytes = joined(own)
    } else bytes = encoder.encode(JSON.stringify(object))
    written.set(object, bytes)
  }
  parts.push(bytes)
}
function* writeList(list: unknown, parts: Bytes[]): Generator<void, void> {
  let before = '['
  for (const entry of list as unknown[]) {
    parts.push(sign(before))
    yield* writeObject(entry, parts)
    before = ','
    yield
  }
  parts.push(sign(before === '[' ? '[]' : ']'))
}
function* writeAssets(assets: unknown, parts: Bytes[]): Generator<void, void> {
  let before = '{'
  for (const [id, asset] of Object.entries(assets as object)) {
    parts.push(encoder.encode(`${before}${JSON.stringify(id)}:`))
    yield* writeObject(asset, parts)
    before = ','
    yield
  }
  parts.push(sign(before === '{' ? '{}' : '}'))
}
function* writeLayers(layers: unknown, parts: Bytes[]): Generator<void, void> {
  let before = '['
  for (const layer of layers as object[]) {
    parts.push(sign(before))
    yield* writeFields(layer, 'objects', writeList, parts)
    before = ','
  }
  parts.push(sign(before === '[' ? '[]' : ']'))
}

/** Piece by piece. */
function* writePieces(body: DrawDocV2 | DrawBodyV1): Generator<void, readonly Bytes[]> {
  const { layers, ...rest } = body
  const parts: Bytes[] = []
  yield* writeFields(rest, 'assets', writeAssets, parts)
  // Every drawing has fields beside its layers.
  parts.pop()
  parts.push(sign(',"layers":'))
  yield* writeLayers(layers, parts)
  parts.push(sign('}'))
  return parts
}

const PIECES_AT_ONCE = 200
export function* writeDrawing(body: DrawDocV2 | DrawBodyV1): Generator<void, Bytes> {
  const parts = yield* writePieces(body)
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const [index, part] of parts.entries()) {
    all.set(part, at)
    at += part.length
    if (index % PIECES_AT_ONCE === 0) yield
  }
  return all
}

/** All in one go: soon done when everything was put into words before. */
export function drawingBytes(body: DrawDocV2 | DrawBodyV1): Bytes {
  const writing = writeDrawing(body)
  for (;;) {
    const { done, value } = writing.next()
    if (done) return value
  }
}

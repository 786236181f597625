// A drawing as the bytes of its JSON, in pieces. Neighbouring objects are put into words together, and these words are kept for as long
// as nothing among them changes, so that a save costs only what changed. Whoever writes a large drawing stops between the steps and lets
// the window answer.
import type { DrawBodyV1, DrawDocV2 } from './types.ts'

type Bytes = Uint8Array<ArrayBuffer>
type Steps = Generator<void, void>

/** So long a piece gets before the next one begins. */
const LONG = 16_384
/** A group that holds more is written child by child. */
const MANY = 40

const encoder = new TextEncoder()
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null && !Array.isArray(value)
/** In a list, what JSON does not know stands as null. */
const wordsOf = (value: unknown): string => JSON.stringify(value) ?? 'null'

class Pieces {
  readonly #all: Bytes[] = []
  #text = ''

  add(text: string): void {
    this.#text += text
  }
  put(bytes: Bytes): void {
    if (this.#text) this.#all.push(encoder.encode(this.#text))
    this.#text = ''
    this.#all.push(bytes)
  }
  end(): readonly Bytes[] {
    return this.#text ? [...this.#all, encoder.encode(this.#text)] : this.#all
  }
}

/** Neighbours that were written together. */
interface Run {
  readonly records: readonly unknown[]
  /** A comma before each of them. */
  readonly bytes: Bytes
  readonly isFull: boolean
}
/** By the first of the neighbours. */
const runs = new WeakMap<object, Run>()

function knownRun(list: readonly unknown[], at: number): Run | undefined {
  const run = runs.get(list[at] as object)
  return run?.records.every((record, by) => record === list[at + by]) ? run : undefined
}
const holdsMoreThan = (most: number, list: readonly unknown[]): boolean => countIn(list, most) > most
function countIn(list: readonly unknown[], most: number): number {
  let count = list.length
  for (const entry of list) {
    if (count > most) break
    if (isRecord(entry) && Array.isArray(entry.children)) count += countIn(entry.children, most - count)
  }
  return count
}
const isLarge = (entry: unknown): entry is Record<string, unknown> =>
  isRecord(entry) && Array.isArray(entry.children) && holdsMoreThan(MANY, entry.children)
/** Where a piece has to end: what follows is written already, or by itself. */
const endsBefore = (list: readonly unknown[], at: number): boolean =>
  at >= list.length || isLarge(list[at]) || knownRun(list, at)?.isFull === true

function* writeRun(list: readonly unknown[], from: number): Generator<void, Run> {
  let text = ''
  let to = from
  do {
    text += `,${wordsOf(list[to])}`
    to++
    yield
  } while (text.length < LONG && !endsBefore(list, to))
  const run = { records: list.slice(from, to), bytes: encoder.encode(text), isFull: text.length >= LONG }
  if (isRecord(list[from])) runs.set(list[from], run)
  return run
}
function* writeObjects(list: readonly unknown[], out: Pieces): Steps {
  out.add('[')
  for (let at = 0; at < list.length; ) {
    const entry = list[at]
    if (isLarge(entry)) {
      if (at) out.add(',')
      yield* writeRecord(entry, out)
      at++
      continue
    }
    let run = knownRun(list, at)
    // A short one grows where it can, or a drawing would fall into ever smaller pieces.
    if (!run || !(run.isFull || endsBefore(list, at + run.records.length))) run = yield* writeRun(list, at)
    out.put(at ? run.bytes : run.bytes.subarray(1))
    at += run.records.length
  }
  out.add(']')
}

/** Pictures are most of a large drawing, and never change. */
const pictures = new WeakMap<object, Bytes>()
function* writePictures(assets: Record<string, unknown>, out: Pieces): Steps {
  let before = '{'
  for (const [id, asset] of Object.entries(assets)) {
    if (asset === undefined) continue
    out.add(`${before}${JSON.stringify(id)}:`)
    before = ','
    const known = isRecord(asset) ? pictures.get(asset) : undefined
    const bytes = known ?? encoder.encode(wordsOf(asset))
    if (isRecord(asset)) pictures.set(asset, bytes)
    out.put(bytes)
    yield
  }
  out.add(before === '{' ? '{}' : '}')
}

function* writeRecord(record: object, out: Pieces): Steps {
  let before = '{'
  for (const [key, value] of Object.entries(record)) {
    if (value === undefined) continue
    out.add(`${before}${JSON.stringify(key)}:`)
    before = ','
    if ((key === 'objects' || key === 'children') && Array.isArray(value)) yield* writeObjects(value, out)
    else if (key === 'assets' && isRecord(value)) yield* writePictures(value, out)
    else if (key === 'layers' && Array.isArray(value)) yield* writeLayers(value, out)
    else out.add(wordsOf(value))
  }
  out.add(before === '{' ? '{}' : '}')
}
function* writeLayers(layers: readonly unknown[], out: Pieces): Steps {
  out.add('[')
  for (const [at, layer] of layers.entries()) {
    if (at) out.add(',')
    if (isRecord(layer)) yield* writeRecord(layer, out)
    else out.add(wordsOf(layer))
  }
  out.add(']')
}

/** Step by step. Nobody may change the pieces: the next save takes them again. */
export function* writeDrawing(body: DrawDocV2 | DrawBodyV1): Generator<void, readonly Bytes[]> {
  const out = new Pieces()
  yield* writeRecord(body, out)
  return out.end()
}

/** All in one go: soon done when everything was put into words before. */
export function drawingPieces(body: DrawDocV2 | DrawBodyV1): readonly Bytes[] {
  const writing = writeDrawing(body)
  for (;;) {
    const { done, value } = writing.next()
    if (done) return value
  }
}

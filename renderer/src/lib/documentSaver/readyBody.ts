import { joinBytes, SteadyPieces } from '../../../../bridge/wire.ts'

/**
 * A body that is written already. A large one takes the page several pictures to put into words; its editor does that in slices, and
 * the bytes go to the core as they are, so nobody may change them any more.
 */
export class ReadyBody {
  /** As it goes to the core, where it arrives as one array. */
  readonly sent: SteadyPieces
  constructor(...pieces: readonly Uint8Array<ArrayBuffer>[]) {
    this.sent = new SteadyPieces(pieces)
  }
  get bytes(): Uint8Array<ArrayBuffer> {
    return joinBytes(this.sent.pieces)
  }
  read(): unknown {
    return JSON.parse(new TextDecoder().decode(this.bytes))
  }
}
/** For bodies that are put into words at one go: the core then has only to store them. */
export const readyBodyOf = (body: unknown): ReadyBody => new ReadyBody(new TextEncoder().encode(JSON.stringify(body)))

const SLICE_MS = 3
/** Gives nothing when the words are no longer wanted. */
export async function readyInSlices(
  writing: Iterator<unknown, readonly Uint8Array<ArrayBuffer>[]>,
  isWanted: () => boolean = () => true,
): Promise<ReadyBody | undefined> {
  let until = performance.now() + SLICE_MS
  for (;;) {
    const { done, value } = writing.next()
    if (done) return new ReadyBody(...value)
    // The timers of a hidden window hardly run, and nobody waits for its pictures.
    if (performance.now() < until || document.hidden) continue
    await new Promise((next) => setTimeout(next))
    if (!isWanted()) return undefined
    until = performance.now() + SLICE_MS
  }
}

/** So deep lie the rows of a sheet: workbook, tabs, tab, rows. What lies deeper is short. */
const DEPTH = 4
const ENOUGH = 60_000

function* wordsOf(value: unknown, depth: number): Generator<string, void> {
  if (depth === 0 || typeof value !== 'object' || value === null) return yield JSON.stringify(value) ?? 'null'
  const isList = Array.isArray(value)
  let before = isList ? '[' : '{'
  if (isList) {
    for (const item of value) {
      yield before
      yield* wordsOf(item, depth - 1)
      before = ','
    }
  } else {
    for (const [key, field] of Object.entries(value)) {
      if (field === undefined) continue
      yield `${before}${JSON.stringify(key)}:`
      yield* wordsOf(field, depth - 1)
      before = ','
    }
  }
  const isEmpty = before !== ','
  yield `${isEmpty ? before : ''}${isList ? ']' : '}'}`
}

/** The JSON of plain data, in steps. */
export function* writeBody(body: unknown): Generator<void, readonly Uint8Array<ArrayBuffer>[]> {
  const encoder = new TextEncoder()
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let text = ''
  for (const words of wordsOf(body, DEPTH)) {
    text += words
    if (text.length < ENOUGH) continue
    pieces.push(encoder.encode(text))
    text = ''
    yield
  }
  pieces.push(encoder.encode(text))
  return pieces
}

/** For a body that may be long: the page goes on answering. */
export const readyBodySoon = async (body: unknown): Promise<ReadyBody> => (await readyInSlices(writeBody(body))) ?? readyBodyOf(body)
export const plainBody = (body: unknown): unknown => (body instanceof ReadyBody ? body.read() : body)

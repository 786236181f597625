// The form in which a drawing is handed to its host, and when it is put into words.

import { drawingPieces, writeDrawing } from '../../../../shared/draw/doc/bodyText.ts'
import { v1Blocker, v2ToV1 } from '../../../../shared/draw/doc/compatibility.ts'
import type { DrawBodyV1, DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import type { BodyReader, NewBody } from '../../lib/documentSaver/documentSaver.ts'
import { ReadyBody, readyInSlices } from '../../lib/documentSaver/readyBody.ts'
import type { DrawStudioState } from './state.ts'

type Stored = Pick<DrawStudioState, 'storedSchema' | 'v2Blocked' | 'v2Writes'>

/** Whether groups, masks, swatches and further artboards may come into the drawing. */
export const holdsV2Content = ({ storedSchema, v2Blocked, v2Writes }: Stored): boolean =>
  v2Blocked === null && (storedSchema >= 2 || v2Writes)
export const drawStructure = (state: Stored): 'v1' | 'v2' => (holdsV2Content(state) ? 'v2' : 'v1')
export const olderFormatReason = ({ v2Blocked }: Stored): string => v2Blocked ?? 'this drawing is still kept in the older format'
export const olderFormatTransformRefusal = (state: Stored): string =>
  `Texts and pictures can't be skewed or scaled unevenly in this drawing yet: ${olderFormatReason(state)}.`
/** What the older form cannot hold of a change, where the drawing has to stay in it. */
export const olderFormatObstacle = (state: Stored, proposed: DrawDocV2): string | undefined =>
  holdsV2Content(state) ? undefined : v1Blocker(proposed)

/** An older drawing stays one for as long as it can, so that older releases go on reading it. */
export function drawBodyForStore(doc: DrawDocV2, { stored, allowV2 }: { stored: number; allowV2: boolean }): DrawDocV2 | DrawBodyV1 {
  if (stored >= 2) return doc
  const blocker = v1Blocker(doc)
  if (blocker === undefined) return v2ToV1(doc)
  if (!allowV2) console.error(`[draw] an older drawing holds ${blocker}, and is written in the newer form so that nothing is lost`)
  return doc
}

/** Shorter than the pause after which hosts write, so that the words are there when they are asked for. */
const WAIT_MS = 250

/** Puts a changed drawing into words in short slices, long before it is written, and once only. */
export class DrawingWriter {
  #timer: ReturnType<typeof setTimeout> | undefined
  #turn = 0

  /** For hosts that save: written text where they take it, and the body itself for everybody else. */
  reader(read: () => DrawDocV2 | DrawBodyV1): NewBody {
    this.end()
    const turn = this.#turn
    let ready: ReadyBody | undefined
    let isAsked = false
    let writing: Promise<void> | undefined
    const write = async () => {
      // Another change puts an end to it, unless somebody waits: what is in words already stays so.
      ready ??= await readyInSlices(writeDrawing(read()), () => isAsked || turn === this.#turn)
    }
    this.#timer = setTimeout(() => {
      writing = write()
    }, WAIT_MS)
    const reader: BodyReader = (takes) => {
      if (!takes?.ready) return read()
      ready ??= new ReadyBody(...drawingPieces(read()))
      return ready
    }
    reader.whenReady = async () => {
      isAsked = true
      await writing
      await write()
    }
    return reader
  }
  end(): void {
    clearTimeout(this.#timer)
    this.#turn++
  }
}

/** A body that this editor wrote may come back as it was written. */
export const readHostBody = (body: unknown): unknown => (body instanceof ReadyBody ? body.read() : body)

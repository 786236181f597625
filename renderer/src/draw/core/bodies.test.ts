import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SteadyPieces } from '../../../../bridge/wire.ts'
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { moveObjectsBy } from '../../../../shared/draw/ops/arrange.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { DocumentSaver } from '../../lib/documentSaver/documentSaver.ts'
import { ReadyBody } from '../../lib/documentSaver/readyBody.ts'
import { DrawingWriter } from './bodies.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('drawn on while it is put into words, sent and closed, a drawing is stored as it was left', async () => {
  const stored: unknown[] = []
  answerCalls({
    documents: {
      updateBody: async (_: string, body: unknown, rev: number) => {
        const { pieces } = body as SteadyPieces
        stored.push(new ReadyBody(...(pieces as Uint8Array<ArrayBuffer>[])).read())
        await new Promise((done) => setTimeout(done, 80))
        return { ok: true, doc: { id: 'a', bodyRev: rev + 1 } } as never
      },
    },
  })
  const saver = new DocumentSaver({ id: 'a', bodyRev: 0 })
  const writer = new DrawingWriter()
  let doc: DrawDocV2 = seededDrawing(300)
  const ids = doc.layers.flatMap((layer) => (layer.kind === 'vector' ? layer.objects.map(({ id }) => id) : []))
  // At rests of every length: before the words are begun, between their slices, while they wait, and while the core writes.
  const rests = [0, 249, 250, 251, 254, 258, 400, 599, 600, 601, 640, 700]
  for (const [at, rest] of rests.entries()) {
    const moved = moveObjectsBy(doc, [ids[at * 9] ?? ''], 5, 3)
    doc = moved
    saver.change(writer.reader(() => moved))
    await vi.advanceTimersByTimeAsync(rest)
  }
  const left = moveObjectsBy(doc, [ids[1] ?? ''], 5, 3)
  saver.change(writer.reader(() => left))
  writer.end()
  const closing = saver.close()
  await vi.advanceTimersByTimeAsync(1000)
  await closing
  expect(stored.length).toBeGreaterThan(3)
  expect(stored.at(-1)).toEqual(JSON.parse(JSON.stringify(left)))
})

// Live documents: every update is kept before the others see it, and many small ones are folded into one.
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import * as Y from 'yjs'
import { perService } from '../context.ts'

const FOLD_AT = 200

interface Kept {
  id: number
  bytes: Buffer
}
interface Waiting {
  document: string
  bytes: Buffer
  kept: () => void
  failed: (error: unknown) => void
}
export const updatesOf = perService(({ database: { query, transaction }, inBackground }) => {
  let waiting: Waiting[] = []
  let writing = false
  const counts = new Map<string, number>()

  /** Kept first, passed on after: an edit that others build on must not vanish with this process. */
  function keep(document: string, bytes: Buffer): Promise<void> {
    return new Promise((kept, failed) => {
      // A damaged one throws here, and not later in everybody's window.
      Y.decodeUpdate(bytes)
      waiting.push({ document, bytes, kept, failed })
      void writeWaiting()
    })
  }
  async function writeWaiting() {
    if (writing) return
    writing = true
    while (waiting.length) {
      const batch = waiting
      waiting = []
      try {
        await query(
          // One that was deleted meanwhile takes nothing, and spoils nothing for the others of this batch.
          `insert into live_updates (document, bytes) select d.id, decode(bytes, 'base64')
           from unnest($1::text[], $2::text[]) with ordinality as x(document, bytes, at) join live_documents d on d.id = x.document order by x.at`,
          [batch.map(({ document }) => document), batch.map(({ bytes }) => bytes.toString('base64'))],
        )
        for (const { document, kept } of batch) {
          kept()
          count(document)
        }
      } catch (error) {
        for (const { failed } of batch) failed(error)
      }
    }
    writing = false
  }
  /** Counts on while a fold runs, so that the next one waits for its end. */
  function count(document: string) {
    const now = (counts.get(document) ?? 0) + 1
    counts.set(document, now)
    if (now !== FOLD_AT) return
    inBackground(
      'live documents',
      fold(document).finally(() => counts.delete(document)),
    )
  }

  const read = (document: string) => query<Kept>('select id, bytes from live_updates where document = $1 order by id', [document])
  async function fold(document: string) {
    const rows = await read(document)
    if (rows.length < 2) return
    const whole = await foldInThread(rows.map(({ bytes }) => bytes))
    await transaction(async (within) => {
      // Exactly what was read: an update that came meanwhile stays.
      const gone = await within('delete from live_updates where document = $1 and id = any($2) returning id', [
        document,
        rows.map(({ id }) => id),
      ])
      if (gone.length < rows.length) throw new Error('Another process folded it first.')
      await within('insert into live_updates (document, bytes) values ($1, $2)', [document, Buffer.from(whole)])
    })
  }
  return {
    keep,
    async list(document: string): Promise<string[]> {
      const rows = await read(document)
      // Many from several processes, none of which has counted to the end.
      if (rows.length > 2 * FOLD_AT && !counts.has(document)) inBackground('live documents', fold(document))
      return rows.map(({ bytes }) => bytes.toString('base64'))
    },
  }
})

// Through a document, not by Y.mergeUpdates: that takes minutes for many small ones and keeps the text that was deleted.
const FOLD = `const { workerData: { yjs, updates }, parentPort } = require('node:worker_threads')
const Y = require(yjs)
const whole = new Y.Doc()
whole.transact(() => { for (const update of updates) Y.applyUpdate(whole, update) })
parentPort.postMessage(Y.encodeStateAsUpdate(whole))`
/** A large document keeps a thread busy for a second; ours has sockets to serve. */
const foldInThread = (updates: Uint8Array[]) =>
  new Promise<Uint8Array>((done, failed) => {
    const yjs = createRequire(import.meta.url).resolve('yjs')
    new Worker(FOLD, { eval: true, workerData: { yjs, updates } }).once('message', done).once('error', failed)
  })

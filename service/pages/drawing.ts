// Runs in a thread of its own and draws there what was shared: all of it, formulas too, comes from whoever made the link.
import { parentPort, workerData } from 'node:worker_threads'
import { parseJson } from '../../shared/records/common.ts'
import type { ShownShare } from './desks.ts'

/** What a page is drawn from, as it is stored. */
export interface Drawing {
  kind: 'share' | 'use' | 'live'
  /** Its address, below which its pictures and files lie. */
  path: string
  content: string
  view?: string | null
}

/** For whoever starts the thread: where this file lies once the service is built. */
export const address = import.meta.url
export const IS_DRAWING = 'drawing'

if (workerData === IS_DRAWING) {
  // All that draws documents, which a service without visitors never needs.
  const { readBundle, readProjection, readSnapshot } = await import('./desks.ts')
  const draw = ({ kind, path, content, view = null }: Drawing): ShownShare => {
    const below = (place: string) => (id: string) => `${path}/${place}/${encodeURIComponent(id)}`
    const shared = parseJson(content)
    if (kind === 'share') return readSnapshot(shared, `${path}/blob`, below('pictures'))
    return kind === 'use' ? readBundle(shared, below('files'), view) : readProjection(shared, below('assets'), below('captures'))
  }
  parentPort?.on('message', (drawing: Drawing) => parentPort?.postMessage(draw(drawing)))
  parentPort?.postMessage('ready')
}

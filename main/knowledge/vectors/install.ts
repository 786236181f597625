// Lets searches go by meaning. What reads meanings is loaded with the first question.
import { databaseIsOpen } from '../../db/database.ts'
import { onNotice } from '../../db/notices.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { sqlValue } from '../../db/statements.ts'
import { type MeaningType, setMeanings } from './index.ts'
import type { EmbeddingSweep } from './sweep.ts'

/** Text is saved while it is typed; its meaning is read once it rests this long. */
const REST_MS = 2000

const isActive = (type: MeaningType): boolean =>
  sqlValue<[string, string], number>('SELECT 1 FROM zv_embeddings WHERE item_type = ? AND org_id = ? LIMIT 1').get(
    type,
    getActiveOrgId(),
  ) === 1

let onProgress: () => void = () => {}

/** Reads what has no meaning yet. */
export async function sweepMeanings(): Promise<EmbeddingSweep> {
  const { setCoverageSink, sweepEmbeddings } = await import('./sweep.ts')
  setCoverageSink(onProgress)
  return sweepEmbeddings()
}
/** The same without anybody waiting for it. */
export function kickEmbeddingSweep(): void {
  sweepMeanings().catch((error) => console.error('[local-ai] embedding sweep failed:', error))
}

/** `progress`: more of the workspace can be found by meaning now. The answer ends it. */
export function startMeanings(progress: () => void): () => void {
  onProgress = progress
  setMeanings({
    nearness: async (question, type) => (await import('./questions.ts')).nearness(question, type),
    nearnessOfTexts: async (question, texts) => (await import('./questions.ts')).nearnessOfTexts(question, texts),
    refresh: async (type, force) => (await import('./refresh.ts')).refresh(type, force),
    isActive,
  })
  let timer: NodeJS.Timeout | undefined
  let isReading = false
  // A sweep may be past the place where something changes now: it is followed by another one.
  const readSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(readChanged, REST_MS).unref()
  }
  const readChanged = async () => {
    if (isReading) return readSoon()
    if (!databaseIsOpen()) return
    isReading = true
    await sweepMeanings().catch((error) => console.error('[local-ai] embedding sweep failed:', error))
    isReading = false
  }
  const stops = [onNotice('documentChanged', readSoon), onNotice('knowledgeChanged', readSoon)]
  return () => {
    clearTimeout(timer)
    for (const stop of stops) stop()
    setMeanings(null)
  }
}

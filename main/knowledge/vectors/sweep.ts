// Keeps the meanings of documents, entries and passages in step with the workspace, and tells when that made progress.
import { pruneMeanings, refresh } from './refresh.ts'

export interface EmbeddingSweep {
  documents: number
  knowledge: number
  passages: number
  pruned: number
  /** Why something was left unread. */
  reason?: string
}

const QUIET_MS = 2000
let sink: () => void = () => {}
let told = Number.NEGATIVE_INFINITY
export function setCoverageSink(tell: () => void): void {
  sink = tell
}
export function signalCoverageChanged(): void {
  told = Date.now()
  try {
    sink()
  } catch (error) {
    console.error('[local-ai] the window was not told:', error)
  }
}
const signalNowAndThen = () => {
  if (Date.now() - told >= QUIET_MS) signalCoverageChanged()
}

async function runEmbeddingSweep(): Promise<EmbeddingSweep> {
  const documents = await refresh('document', false, signalNowAndThen)
  const knowledge = await refresh('knowledge', false, signalNowAndThen)
  const pruned = await pruneMeanings('chunk:document')
  const passages = await refresh('chunk:document', false, signalNowAndThen)
  const reason = documents.reason ?? knowledge.reason ?? passages.reason
  if (documents.embedded + knowledge.embedded + passages.embedded + pruned > 0) signalCoverageChanged()
  return {
    documents: documents.embedded,
    knowledge: knowledge.embedded,
    passages: passages.embedded,
    pruned,
    ...(reason !== undefined && { reason }),
  }
}

let running: Promise<EmbeddingSweep> | null = null
/** One at a time: who asks meanwhile gets the outcome of that one. */
export function sweepEmbeddings(): Promise<EmbeddingSweep> {
  running ??= runEmbeddingSweep().finally(() => {
    running = null
  })
  return running
}

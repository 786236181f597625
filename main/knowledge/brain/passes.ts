// Describes and learns from a few documents at a time, in the background, each text once.
import { databaseIsOpen } from '../../db/database.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { learnFromDocumentsEnabled } from '../../upkeep/privacy.ts'
import { enrichDocument, isModelReady } from './enrich.ts'
import { learnFrom } from './learn.ts'
import { markFailed, markRead, type Pass, pendingDocuments, readDocument } from './texts.ts'

const BATCH = 6
/** A single text may be too much for the model; two in a row without a reply mean that it is not there. */
const SILENT_IN_A_ROW = 2

type Outcome = 'done' | 'unreadable' | 'silent'
const WORK: Readonly<Record<Pass, (id: string) => Promise<Outcome>>> = {
  async enrich(id) {
    const result = await enrichDocument(id)
    if (result.ok || result.reason === 'empty' || result.reason === 'not_found') return 'done'
    return result.reason === 'parse_failed' ? 'unreadable' : 'silent'
  },
  async memory(id) {
    const document = readDocument(id)
    return !document || (await learnFrom(document)) !== null ? 'done' : 'silent'
  },
}

/** How many documents it handled. */
export async function runPass(pass: Pass, limit = BATCH): Promise<number> {
  const org = getActiveOrgId()
  let processed = 0
  let silent = 0
  for (const { id, hash } of (await pendingDocuments(pass)).slice(0, limit)) {
    const outcome = await WORK[pass](id)
    // What belongs to one organisation is not written down for the next.
    if (!databaseIsOpen() || getActiveOrgId() !== org) break
    silent = outcome === 'silent' ? silent + 1 : 0
    if (outcome === 'done') {
      markRead(pass, id, hash)
      processed++
    } else markFailed(pass, id, hash)
    if (silent >= SILENT_IN_A_ROW) break
  }
  return processed
}

let running: Promise<number | null> | null = null
async function run(): Promise<number | null> {
  if (!(await isModelReady())) return null
  const described = await runPass('enrich')
  return described + (learnFromDocumentsEnabled() ? await runPass('memory') : 0)
}
/** How many documents were handled; null without a model. A start during a run does nothing of its own. */
export function runDocumentPasses(): Promise<number | null> {
  running ??= run().finally(() => {
    running = null
  })
  return running
}

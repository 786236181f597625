// What models do in the background by themselves, every few minutes.
import { databaseIsOpen } from '../../db/database.ts'
import { runDocumentPasses } from '../../knowledge/brain/passes.ts'
import { sweepMeanings } from '../../knowledge/vectors/install.ts'
import { type EmbeddingSweep, signalCoverageChanged } from '../../knowledge/vectors/sweep.ts'

/** Said once, not every few minutes. */
let told: string | undefined

function report({ documents, knowledge, passages, pruned, reason }: EmbeddingSweep): void {
  if (documents + knowledge + passages > 0) {
    const rest = pruned ? `; pruned ${pruned} orphaned passage vector(s)` : ''
    console.log(`[local-ai] embedded ${documents} document(s), ${knowledge} knowledge entr(ies), ${passages} passage(s)${rest}`)
  } else if (reason && reason !== told) console.log(`[local-ai] embedding backfill made no progress: ${reason}`)
  told = reason
}

let hadModel = true
async function readDocuments(): Promise<void> {
  const handled = await runDocumentPasses()
  if (handled) signalCoverageChanged()
  if (handled === null && hadModel) console.log('[local-ai] no local model available — enrichment and memory are idle, nothing written')
  hadModel = handled !== null
}

export async function runLocalAiPasses(): Promise<void> {
  if (!databaseIsOpen()) return
  try {
    report(await sweepMeanings())
    await readDocuments()
  } catch (error) {
    console.error('[local-ai] sweep failed:', error)
  }
}

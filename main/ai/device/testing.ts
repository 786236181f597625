// For tests: the real processes of the models, with the tiny models of `testModels/`.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Worker, Workers } from '../../platform/contract.ts'

/** Blanks stand as '▁'. */
export const piecesOf = (sentence: string): string[] => sentence.split(/(?= )/).map((word) => word.replaceAll(' ', '▁'))

export function testFolder(): { folder: string; end(): void } {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-models-'))
  return { folder, end: () => rmSync(folder, { recursive: true, force: true }) }
}

/** From the sources, with one thread: a busy machine makes several wait for each other. */
export function startTestWorker(workers: Workers, script: 'model' | 'speech'): Worker {
  process.env.OMBRIX_MODEL_THREADS = '1'
  return workers.start(join(process.cwd(), 'worker', script, 'index.ts'), script)
}

// For tests: the real processes of the models, with tiny models that a script beside the checkout makes.
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Worker, Workers } from '../../platform/contract.ts'

// Tests and benchmarks run in the checkout's folder, wherever they were built.
const made = join(process.cwd(), '../shared/models')
export const testModelsPresent = existsSync(join(made, 'make-gguf.mjs'))
export const WHISPER_FOLDER = join(made, 'whisper-test')
export const WHISPER_WORDS = 'please send the report on friday'

type Piece = string | { loop: true }
interface Maker {
  /** What it says, and what under a grammar that forbids the first. */
  chatModel(path: string, texts: Piece[][], contextLength?: number): void
  /** Words of one group have one meaning. */
  embedModel(path: string, groups: string[][]): void
}
export const loadMaker = async (): Promise<Maker> => import(/* @vite-ignore */ pathToFileURL(join(made, 'make-gguf.mjs')).href)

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

// The files of a model: the model itself, what has been fetched of it so far, and the note that it was checked.
import { createHash } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { open, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ModelFile } from './tiers.ts'

/** In larger pieces one step of the hash would hold up the core. */
const HASH_STEP_BYTES = 512 * 1024

export interface FilePaths {
  model: string
  part: string
  marker: string
}
export const pathsOf = (folder: string, file: string): FilePaths => {
  const model = join(folder, file)
  return { model, part: `${model}.part`, marker: `${model}.verified` }
}

export function sizeOf(path: string): number | null {
  try {
    return statSync(path).size
  } catch {
    return null
  }
}

export async function hashFile(path: string, signal?: AbortSignal): Promise<string> {
  const hash = createHash('sha256')
  const file = await open(path)
  try {
    // One for the whole file: thousands of new ones would have the core clear them away in between, for longer than a step takes.
    const piece = Buffer.allocUnsafe(HASH_STEP_BYTES)
    for (let length = -1; length !== 0; ) {
      signal?.throwIfAborted()
      length = (await file.read(piece, 0, piece.length, null)).bytesRead
      hash.update(piece.subarray(0, length))
    }
  } finally {
    await file.close()
  }
  return hash.digest('hex')
}

/** Whole and checked. The marker is written last, so that a half-made copy never counts. */
export function isInstalled(folder: string, { file, sizeBytes, sha256 }: Pick<ModelFile, 'file' | 'sizeBytes' | 'sha256'>): boolean {
  const { model, marker } = pathsOf(folder, file)
  if (sizeOf(model) !== sizeBytes) return false
  try {
    return readFileSync(marker, 'utf8').trim() === sha256
  } catch {
    return false
  }
}

/** Puts a checked part in the model's place. */
export async function install(folder: string, file: string, sha256: string): Promise<string> {
  const { model, part, marker } = pathsOf(folder, file)
  await rename(part, model)
  await writeFile(marker, `${sha256}\n`)
  return model
}

export async function removeModel(folder: string, file: string): Promise<void> {
  for (const path of Object.values(pathsOf(folder, file))) await rm(path, { force: true }).catch(() => {})
}

/** 2.5 GB. */
export const gigabytes = (bytes: number): string => `${(bytes / 1e9).toFixed(1)} GB`
/** Left free on the disk beside a model. */
export const SPARE_BYTES = 2 ** 30

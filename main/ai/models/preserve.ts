// Keeps the models that came with the application when an update without them takes its place.
import { copyFile, mkdir, rm, stat } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { gigabytes, hashFile, install, isInstalled, pathsOf, SPARE_BYTES, sizeOf } from './files.ts'
import { canonical, modelsFolder, shippedFolder } from './folders.ts'
import { freeDiskBytes } from './freeSpace.ts'
import { type ModelFile, modelCatalogue } from './tiers.ts'

interface Tools {
  userDir: string
  /** Of the application that goes and of the one that comes. */
  oldBundleDir: string
  newBundleDir: string
  copy?: (from: string, to: string) => Promise<void>
  freeBytes(): Promise<number | null>
  marginBytes?: number
}
type Outcome = { ok: true; copied: string[]; skipped: string[] } | { ok: false; file: string; error: string }

async function isSameFile(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map((path) => stat(path).catch(() => null)))
  return !!a && !!b && a.dev === b.dev && a.ino === b.ino
}

export async function preserveBundledModels(specs: readonly ModelFile[], tools: Tools): Promise<Outcome> {
  const { userDir, oldBundleDir, newBundleDir, copy = copyFile, freeBytes, marginBytes = SPARE_BYTES } = tools
  const copied: string[] = []
  const skipped: string[] = []
  for (const spec of specs) {
    const { file, bundleId, sizeBytes, sha256 } = spec
    const old = join(oldBundleDir, bundleId, file)
    const { model, part } = pathsOf(userDir, file)
    const isKept =
      isInstalled(userDir, spec) ||
      sizeOf(old) !== sizeBytes ||
      sizeOf(join(newBundleDir, bundleId, file)) === sizeBytes ||
      (await isSameFile(old, model))
    if (isKept) {
      skipped.push(file)
      continue
    }
    const fail = (error: string): Outcome => ({ ok: false, file, error })
    const free = await freeBytes()
    if (free !== null && free < sizeBytes + marginBytes) {
      const sizes = `needs ${gigabytes(sizeBytes + marginBytes)}, ${gigabytes(free)} free`
      return fail(
        `Not enough free disk space to keep the on-device AI model through this update (${sizes}). The update was not installed; free some space and try again.`,
      )
    }
    try {
      await mkdir(userDir, { recursive: true })
      await copy(old, part)
      if ((await hashFile(part)) !== sha256) {
        await rm(part, { force: true })
        return fail(
          'The on-device AI model in this app did not match its checksum when copying it for the update. The update was not installed.',
        )
      }
      await install(userDir, file, sha256)
      copied.push(file)
    } catch (error) {
      await rm(part, { force: true }).catch(() => {})
      const why = error instanceof Error ? error.message : String(error)
      return fail(`Could not keep the on-device AI model through this update (${why}). The update was not installed.`)
    }
  }
  return { ok: true, copied, skipped }
}

/** Throws with a sentence for the user when a model would be lost. */
export async function keepModelsOfBundle(bundle: string, fresh: string): Promise<void> {
  const oldBundleDir = shippedFolder()
  const inside = relative(canonical(bundle), oldBundleDir)
  if (inside.startsWith('..')) return
  const { tiers, embedding } = modelCatalogue()
  const outcome = await preserveBundledModels([...tiers, embedding], {
    userDir: modelsFolder(),
    oldBundleDir,
    newBundleDir: join(fresh, inside),
    freeBytes: freeDiskBytes,
  })
  if (!outcome.ok) throw new Error(outcome.error)
}

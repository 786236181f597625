// Finds a model on this computer and makes sure that it is the one it should be.
import { readFileSync, statSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isObject } from '../../../shared/records/common.ts'
import type { LocalModelReadiness } from '../../../shared/records/settings.ts'
import { getLocalModelTier } from '../../db/settings.ts'
import { LocalModelMissingError } from '../device/index.ts'
import { hashFile, isInstalled, pathsOf, sizeOf } from './files.ts'
import { canonical, modelsFolder, shippedFolder, verificationFile } from './folders.ts'
import { expectedSha, MANIFEST_NAMES, parseModelManifest } from './manifest.ts'
import { type ModelFile, tierFor } from './tiers.ts'

export interface LocatedModel {
  path: string
  where: 'userData' | 'bundle'
}
export interface ModelFolders {
  userDir: string
  bundleDir: string
}

export function locateModel(spec: ModelFile, { userDir, bundleDir }: ModelFolders): LocatedModel | null {
  if (isInstalled(userDir, spec)) return { path: canonical(pathsOf(userDir, spec.file).model), where: 'userData' }
  const shipped = join(bundleDir, spec.bundleId, spec.file)
  return sizeOf(shipped) === spec.sizeBytes ? { path: canonical(shipped), where: 'bundle' } : null
}
export const locate = (spec: ModelFile): LocatedModel | null => locateModel(spec, { userDir: modelsFolder(), bundleDir: shippedFolder() })

// ── copies that came with the application ────────────────────────────────────

interface Verdict {
  size: number
  mtimeMs: number
  sha256: string
  ok: boolean
}

function readVerdicts(cacheFile: string): Record<string, unknown> {
  try {
    const read: unknown = JSON.parse(readFileSync(cacheFile, 'utf8'))
    return isObject(read) ? read : {}
  } catch {
    return {}
  }
}

/** Throws when the list beside the model is missing or names another checksum. */
function checkManifest({ file, sha256 }: ModelFile, folder: string): void {
  for (const name of MANIFEST_NAMES) {
    if (sizeOf(join(folder, name)) === null) continue
    expectedSha(parseModelManifest(readFileSync(join(folder, name), 'utf8'), name), file, sha256)
    return
  }
  throw new Error(`no ${MANIFEST_NAMES[0]} beside ${file}`)
}

function knownVerdict(spec: ModelFile, path: string, cacheFile: string): boolean | null {
  const { size, mtimeMs } = statSync(path)
  const kept = readVerdicts(cacheFile)[path]
  const isCurrent = isObject(kept) && kept.size === size && kept.mtimeMs === mtimeMs && kept.sha256 === spec.sha256
  return isCurrent ? kept.ok === true : null
}

/** Without reading the model: null when nobody has yet. */
export function cachedVerification(spec: ModelFile, located: LocatedModel, cacheFile: string): boolean | null {
  if (located.where === 'userData') return true
  try {
    checkManifest(spec, dirname(located.path))
    return knownVerdict(spec, located.path, cacheFile)
  } catch {
    return false
  }
}

export async function verifyLocated(
  spec: ModelFile,
  { path, where }: LocatedModel,
  cacheFile: string,
  onError: (why: string) => void,
): Promise<boolean> {
  // Its marker was written after the checksum.
  if (where === 'userData') return true
  try {
    checkManifest(spec, dirname(path))
    const known = knownVerdict(spec, path, cacheFile)
    if (known !== null) return known
    const { size, mtimeMs } = statSync(path)
    const ok = (await hashFile(path)) === spec.sha256
    if (!ok) onError(`${spec.file} does not match its manifest checksum`)
    const verdict: Verdict = { size, mtimeMs, sha256: spec.sha256, ok }
    await mkdir(dirname(cacheFile), { recursive: true })
      .then(() => writeFile(cacheFile, JSON.stringify({ ...readVerdicts(cacheFile), [path]: verdict }, null, 2)))
      .catch(() => {})
    return ok
  } catch (error) {
    onError(error instanceof Error ? error.message : String(error))
    return false
  }
}

const BAD_COPY =
  'The on-device AI model that came with the app did not match its checksum, so it was not used. Reinstall OmbrixDesk, or download the model again in Settings → AI.'

/** By path: several requests at the start read a shipped model once. */
const checks = new Map<string, Promise<boolean>>()

export async function ensureVerified(spec: ModelFile): Promise<LocatedModel> {
  const located = locate(spec)
  if (!located) throw new LocalModelMissingError()
  const { path } = located
  const running =
    checks.get(path) ??
    verifyLocated(spec, located, verificationFile(), (why) => console.warn(`[local-ai] bundled model not used: ${why}`)).finally(() =>
      checks.delete(path),
    )
  checks.set(path, running)
  if (!(await running)) throw new Error(BAD_COPY)
  return located
}

/** Whether AI can run here now, for the setting that decides where it runs. Reads no model. */
export function tierReadiness(choice: string | null = getLocalModelTier()): LocalModelReadiness {
  const tier = tierFor(choice)
  if (!tier) return 'unsupported'
  const located = locate(tier)
  const verdict = located && cachedVerification(tier, located, verificationFile())
  if (!located || verdict === false) return 'absent'
  return verdict ? 'ready' : 'unverified'
}

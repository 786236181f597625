// Where models lie on this computer, and where they are fetched from.
import { realpathSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { userDataPath } from '../../db/userData.ts'
import { platform } from '../../platform/contract.ts'
import type { ModelFile } from './tiers.ts'

/** Nothing answers under this name. A build for the public brings the address of its server in OMBRIX_DOWNLOADS. */
const NO_HOST = 'https://downloads.ombrix.invalid'

/** One file has one name, whatever links lead to it; what is not there yet is named after its folder. */
export function canonical(path: string): string {
  const full = resolve(path)
  try {
    return realpathSync(full)
  } catch {
    const parent = dirname(full)
    return parent === full ? full : join(canonical(parent), basename(full))
  }
}

/** A variable that only a version under development listens to. */
const inDevelopment = (name: string): string | undefined => (platform().host.packaged ? undefined : process.env[name] || undefined)

export const modelsFolder = (): string => canonical(userDataPath('models'))

export function shippedFolder(): string {
  const { packaged, resourcesFolder } = platform().host
  const given = inDevelopment('OMBRIX_BUNDLED_MODELS_DIR')
  return canonical(given ?? (packaged ? join(resourcesFolder, 'models') : join(resourcesFolder, 'resources', 'models')))
}

export const verificationFile = (): string =>
  canonical(inDevelopment('OMBRIX_MODEL_VERIFY_CACHE') ?? join(modelsFolder(), 'bundle-verified.json'))

export const downloadBase = (): string =>
  process.env.OMBRIX_MODEL_BASE_URL || `${(process.env.OMBRIX_DOWNLOADS || NO_HOST).replace(/\/$/, '')}/models`

export const modelAddress = (base: string, { bundleId, version }: ModelFile): string => `${base.replace(/\/$/, '')}/${bundleId}/${version}`

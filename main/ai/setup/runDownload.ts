// One download at a time, which goes on while nobody looks at it.
import { localAi } from '../../../bridge/families/localAi.ts'
import type { ModelDownloadProgress } from '../../../shared/ai/status.ts'
import type { Result } from '../../../shared/records/common.ts'
import { tellWindows } from '../../calls/events.ts'
import { kickEmbeddingSweep } from '../../knowledge/vectors/install.ts'
import {
  downloadBase,
  downloadModels,
  fetchModelFile,
  freeDiskBytes,
  type LocalModelTier,
  locate,
  modelCatalogue,
  modelsFolder,
  removeModel,
} from '../models/index.ts'
import { activeTier, engineHost, refreshEngineModel, settleLocalAiMigration } from './onDevice.ts'

interface Running {
  tierId: string
  stop: AbortController
  progress: ModelDownloadProgress
  ended: Promise<unknown>
}
let running: Running | null = null

export const downloadProgress = (): ModelDownloadProgress | null => running?.progress ?? null

export async function runDownload(tier: LocalModelTier): Promise<Result> {
  if (running) return { ok: false, error: 'A download is already running.' }
  const stop = new AbortController()
  const { id: tierId, file, sizeBytes: totalBytes } = tier
  const own: Running = {
    tierId,
    stop,
    progress: { tierId, file, state: 'checking', receivedBytes: 0, totalBytes, error: null },
    ended: Promise.resolve(),
  }
  running = own
  const { embedding } = modelCatalogue()
  const work = downloadModels(
    locate(embedding) ? [tier] : [tier, embedding],
    {
      dir: modelsFolder(),
      base: downloadBase(),
      fetch: fetchModelFile,
      freeBytes: freeDiskBytes,
      onProgress(progress) {
        own.progress = { ...progress, tierId }
        tellWindows(localAi.onProgress, own.progress)
      },
    },
    stop.signal,
  )
  own.ended = work.catch(() => {})
  try {
    const result = await work
    if (!result.ok) return { ok: false, error: result.error }
    refreshEngineModel()
    running = null
    await settleLocalAiMigration()
    // From now on the workspace can be searched by meaning.
    kickEmbeddingSweep()
    return { ok: true }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  } finally {
    if (running === own) running = null
    tellWindows(localAi.onChanged, null)
  }
}

/** Settles when nothing is written any more. What has arrived stays for the next download. */
export async function stopDownload(tierId?: string): Promise<void> {
  if (!running || (tierId !== undefined && running.tierId !== tierId)) return
  running.stop.abort()
  await running.ended
}

/** First whoever writes or reads it ends, then the files go: an open file stays on some systems. */
export async function deleteModel(tier: LocalModelTier): Promise<Result> {
  await stopDownload(tier.id)
  if (activeTier()?.id === tier.id) await engineHost()?.stop()
  await removeModel(modelsFolder(), tier.file)
  const { tiers, embedding } = modelCatalogue()
  if (!tiers.some(locate)) {
    await engineHost()?.stop()
    await removeModel(modelsFolder(), embedding.file)
  }
  refreshEngineModel()
  tellWindows(localAi.onChanged, null)
  return { ok: true }
}

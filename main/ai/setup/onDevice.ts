// Joins the models on this device with everything that asks them: which one is wanted, when it is loaded, and who may use it.
import { execFile } from 'node:child_process'
import { appendFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { localAi } from '../../../bridge/families/localAi.ts'
import type { LocalAiEngineStatus } from '../../../shared/ai/status.ts'
import { tellWindows } from '../../calls/events.ts'
import {
  completeLocalAiMigration,
  getAiFeatureRoutes,
  getAiMode,
  getLocalModelTier,
  localAiMigrationPending,
  setLocalModelReadinessProbe,
} from '../../db/settings.ts'
import { platform } from '../../platform/contract.ts'
import { startBuiltWorker } from '../../workerCalls.ts'
import { EngineHost, IDLE_MS } from '../device/engineHost.ts'
import { noLocalModelError, setLocalRuntime, setLocalTraceSink } from '../device/index.ts'
import { setBundledEmbedder } from '../embedding/index.ts'
import { ensureVerified, type LocalModelTier, locate, memoryGB, modelCatalogue, tierFor, tierReadiness } from '../models/index.ts'
import { invalidateAnthropicClient } from '../runtime/index.ts'

const PRELOAD_DELAY_MS = 8000
/** Of a computer without a model, for whoever fits a prompt to it. */
const USUAL_CONTEXT = 8192

let host: EngineHost | null = null
let preloaded: LocalAiEngineStatus['preload'] = null

export const engineHost = (): EngineHost | null => host
export const activeTier = (): LocalModelTier | null => tierFor(getLocalModelTier())
export const modelLabel = (): string => activeTier()?.name.toLowerCase().replace(/\s+/g, '-') ?? 'none'

export function engineStatus(): LocalAiEngineStatus {
  return {
    state: host?.state ?? 'idle',
    waiting: host?.waitingCount ?? 0,
    lastLoadMs: host?.lastLoadMs ?? null,
    error: host?.lastError ?? null,
    preload: preloaded,
  }
}

export function refreshEngineModel(): void {
  const tier = activeTier()
  const located = tier && locate(tier)
  host?.setModel(located ? { modelPath: located.path, contextSize: tier.contextSize, gpu: 'auto', kvCache: tier.kvCache } : null)
}

// ── the change to AI on this device that waits for its model ─────────────────

let settling: Promise<boolean> | null = null

async function settle(): Promise<boolean> {
  try {
    const tier = activeTier()
    if (!localAiMigrationPending() || !tier || !locate(tier)) return false
    const isVerified = await ensureVerified(tier).then(
      () => true,
      () => false,
    )
    if (!isVerified || !completeLocalAiMigration()) return false
    console.log('[local-ai] the on-device model is here and verified: the deferred switch to Local is complete')
    refreshEngineModel()
    invalidateAnthropicClient()
    tellWindows(localAi.onChanged, null)
    return true
  } catch (error) {
    console.warn(`[local-ai] could not complete the switch to Local: ${error instanceof Error ? error.message : String(error)}`)
    return false
  }
}

/** Whether the change was made. */
export function settleLocalAiMigration(): Promise<boolean> {
  settling ??= settle().finally(() => {
    settling = null
  })
  return settling
}

// ── loading ahead ────────────────────────────────────────────────────────────

export async function lowPowerMode(): Promise<boolean> {
  if (platform().host.os !== 'darwin') return false
  try {
    const { stdout } = await promisify(execFile)('/usr/bin/pmset', ['-g'], { timeout: 2000 })
    return /lowpowermode\s+1/.test(stdout)
  } catch {
    return false
  }
}

/** null: nothing speaks against it. */
async function reasonNotToPreload(tier: LocalModelTier | null): Promise<string | null> {
  const { OMBRIX_LOCAL_AI_PRELOAD: wish, ZV_TEST_USER_DATA: underTest } = process.env
  if (wish === '0') return 'OMBRIX_LOCAL_AI_PRELOAD=0'
  if (underTest && wish !== '1') return 'test harness'
  if (getAiMode() !== 'local' && !Object.values(getAiFeatureRoutes()).includes('local')) return 'AI does not run on this device'
  if (!tier || !locate(tier)) return 'no on-device model here'
  if (memoryGB() < tier.recommendedRamGB) return `${memoryGB()} GB memory is below the ${tier.recommendedRamGB} GB this model wants`
  if (await lowPowerMode()) return 'Low Power Mode is on'
  return !host || host.state === 'loading' || host.state === 'ready' ? 'already loading or loaded' : null
}

export async function preloadIfLocal(): Promise<void> {
  let why: string | null
  try {
    const tier = activeTier()
    why = await reasonNotToPreload(tier)
    if (why === null && tier && host) {
      await ensureVerified(tier)
      const loadMs = (await host.preload()) ?? 0
      console.log(`[local-ai] preloaded in ${loadMs} ms`)
      preloaded = { ran: true, loadMs }
      return
    }
  } catch (error) {
    why = `load failed: ${error instanceof Error ? error.message : String(error)}`
  }
  console.log(`[local-ai] preload skipped: ${why}`)
  preloaded = { ran: false, why: why ?? '' }
}

// ── start ────────────────────────────────────────────────────────────────────

function installRuntime(engine: EngineHost): void {
  setLocalRuntime({
    installed: () => {
      const tier = activeTier()
      return tier !== null && locate(tier) !== null
    },
    modelLabel,
    // The loaded one tells its real size: prompts fitted to more would be refused.
    contextTokens: () => engine.contextTokens ?? activeTier()?.contextSize ?? USUAL_CONTEXT,
    async engine() {
      const tier = activeTier()
      if (!tier) throw noLocalModelError(memoryGB(), modelCatalogue().tiers)
      await ensureVerified(tier)
      return engine
    },
  })
  const { embedding } = modelCatalogue()
  setBundledEmbedder({
    installed: () => locate(embedding) !== null,
    label: () => embedding.label,
    async embed(texts, kind) {
      if (!locate(embedding)) throw new Error('No local embedding model is installed.')
      const { path } = await ensureVerified(embedding)
      return engine.embed(path, texts, kind)
    },
  })
}

function traceInto(file: string | undefined): void {
  if (!file) return
  let line: Promise<unknown> = Promise.resolve()
  setLocalTraceSink((entry) => {
    line = line.then(() => appendFile(file, `${JSON.stringify(entry)}\n`)).catch(() => {})
  })
}

/** Before anything reads the settings: their first look decides where AI runs. */
export function connectReadiness(): void {
  setLocalModelReadinessProbe(tierReadiness)
}

export function startEngine(): void {
  const started = new EngineHost({
    idleMs: IDLE_MS,
    log: (line) => console.log(line),
    onState: (state) => tellWindows(localAi.onEngine, state),
    fork: () => startBuiltWorker('model', 'Ombrix Local AI', 'local-ai worker'),
  })
  host = started
  refreshEngineModel()
  void settleLocalAiMigration()
  traceInto(process.env.OMBRIX_LOCAL_AI_TRACE)
  installRuntime(started)
  setTimeout(() => void preloadIfLocal(), PRELOAD_DELAY_MS).unref()
  platform().life.onQuit(() => started.stop())
}

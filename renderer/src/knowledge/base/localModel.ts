// What is said when the model on this device is missing.
import type { LocalAiStatus } from '../../../../shared/ai/status.ts'
import { sizeLabel } from '../../files/index.ts'

const NOTHING = 'Nothing was learned: '

/** Why nothing was learned from the documents. */
export function noLocalModelExplanation(status: LocalAiStatus | null): string {
  const tier = status?.tiers.find(({ id }) => id === status.activeTier)
  if (status && !status.tiers.length) {
    return `${NOTHING}this needs the on-device AI model, which this computer does not have. (Advanced: an Ollama server running on this computer can do it instead; see Settings › AI › Local on this device.)`
  }
  if (status && !tier) {
    return `${NOTHING}this needs the on-device AI model, and this computer has ${Math.round(status.ramGB)} GB of memory, less than the model needs. (Advanced: an Ollama server running on this computer can do it instead; see Settings › AI › Local on this device.)`
  }
  if (tier?.installed) return `${NOTHING}the on-device AI model could not run just now. Try again in a moment.`
  const size = tier ? ` (a one-time ${sizeLabel(tier.sizeBytes)} download)` : ''
  return `${NOTHING}this runs on the on-device AI model, which is not downloaded yet. Download it in Settings › AI › Local on this device${size}, then try again.`
}

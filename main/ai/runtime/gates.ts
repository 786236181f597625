// How well this device's model does each feature's work, and what follows from it.
import type { AiFeature } from '../../../shared/ai/features.ts'

/** "ok": quietly. "labelled": the user is told once. "cloud-only": not on this device. */
export type Gate = 'ok' | 'labelled' | 'cloud-only'
export interface FeatureGate {
  gate: Gate
  /** Shares of our test tasks passed; null when not measured. */
  localPassRate: number | null
  cloudPassRate: number | null
  family: AiFeature
}

const measured = (family: AiFeature, localPassRate: number | null, cloudPassRate: number | null, gate: Gate): FeatureGate => ({
  gate,
  localPassRate,
  cloudPassRate,
  family,
})
export const MEASURED: Record<AiFeature, FeatureGate> = {
  assistant: measured('assistant', 0.792, 0.917, 'ok'),
  build: measured('build', 0.167, 0.944, 'cloud-only'),
  office: measured('office', 0.2, 0.683, 'cloud-only'),
  writing: measured('writing', 0.417, 0.875, 'cloud-only'),
  summaries: measured('summaries', 0.5, 1, 'labelled'),
  background: measured('background', 1, 1, 'ok'),
  agents: measured('agents', null, null, 'cloud-only'),
  media: measured('media', null, null, 'cloud-only'),
}
export const LOCAL_LABEL_COPY = 'Works best with cloud AI; local results may be incomplete.'

export const percent = (share: number | null): string => (share === null ? 'not measured' : `${Math.round(share * 100)}%`)

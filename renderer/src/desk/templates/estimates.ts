// How the user's estimates have compared with what their finished desks took.
import type { Node } from '../../../../shared/records/node.ts'

export interface EstimateAccuracy {
  sampleCount: number
  avgEstimateMin: number
  avgActualMin: number
  medianActualMin: number
  /** Actual over planned. */
  ratio: number
}

/** Null without a finished desk that had an estimate. */
export function measureEstimateAccuracy(nodes: readonly Node[]): EstimateAccuracy | null {
  const samples = nodes.flatMap((node) => {
    if (node.kind !== 'task' || node.status !== 'done' || !node.startedAt || !node.completedAt || !node.estimateMinutes) return []
    const planned = node.estimateMinutes + (node.extensionsMinutes ?? 0)
    const actual = (node.completedAt - node.startedAt) / 60_000
    return node.estimateMinutes > 0 && planned > 0 && actual > 0 ? [{ planned, actual }] : []
  })
  const actuals = samples.map(({ actual }) => actual).sort((a, b) => a - b)
  const medianActualMin = actuals[Math.floor(actuals.length / 2)]
  if (medianActualMin === undefined) return null
  const planned = samples.reduce((sum, sample) => sum + sample.planned, 0)
  const actual = actuals.reduce((sum, minutes) => sum + minutes, 0)
  const sampleCount = samples.length
  return {
    sampleCount,
    avgEstimateMin: planned / sampleCount,
    avgActualMin: actual / sampleCount,
    medianActualMin,
    ratio: actual / planned,
  }
}

export const calibrateEstimate = ({ ratio }: Pick<EstimateAccuracy, 'ratio'>, minutes: number): number =>
  Math.max(1, Math.round(minutes * ratio))

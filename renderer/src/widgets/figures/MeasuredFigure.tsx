// What a figure measures, in a preview.
import { formatMetricValue, type MetricBinding, writtenAs } from '../../../../shared/charts/metric.ts'
import { useMeasured } from './useSource.ts'

export default function MeasuredFigure({ binding }: { binding: MetricBinding }) {
  const { result, table } = useMeasured(binding)
  return result ? formatMetricValue(result.value, writtenAs(binding, table?.schema.columns)) : '…'
}

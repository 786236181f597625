import type { metricBindings } from '../../bridge/families/metricBindings.ts'
import { buildMetricBinding } from '../ai/features/metricBinding.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof metricBindings> = { build: buildMetricBinding }

import type { dashboardWizard } from '../../bridge/families/dashboardWizard.ts'
import { refineDashboardPlan } from '../ai/features/dashboardPlan.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof dashboardWizard> = { refine: refineDashboardPlan }

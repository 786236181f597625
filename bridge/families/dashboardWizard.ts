// Proposed dashboards.
import { call, object, type Page } from '../family.ts'

export interface DashboardToRefine {
  surfaceLabel: string
  /** What the person said, as text. */
  answers: string
  /** The cards that this dashboard offers. */
  catalogue: { id: string; name: string; column: string; sizes: string[]; blurb: string }[]
  current: { widget: string; size: string }[]
}
export interface RefinedDashboard {
  ok: true
  /** As the model named them: not all need be on offer. */
  widgets: { widget: string; size?: string; reason?: string }[]
  note?: string
}

export const dashboardWizard = {
  refine: call<(plan: DashboardToRefine) => RefinedDashboard | { ok: false; error: string; needsApiKey?: true }>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly dashboardWizard: Page<typeof dashboardWizard>
  }
}

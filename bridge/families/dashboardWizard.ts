// Proposed dashboards.
import { call, object, type Page } from '../family.ts'

export const dashboardWizard = {
  refine: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly dashboardWizard: Page<typeof dashboardWizard>
  }
}

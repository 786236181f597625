// Counters of the first steps.
import { call, object, type Page } from '../family.ts'

export const onboarding = {
  record: call<(progress: { coreCompleted?: boolean; modules?: number }) => void>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly onboarding: Page<typeof onboarding>
  }
}

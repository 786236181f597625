// Figures bound to tables by a sentence.
import { call, type Page, string } from '../family.ts'

export const metricBindings = {
  build: call([string], { channel: 'metrics:buildBinding' }),
}

declare module '../api.ts' {
  interface Api {
    readonly metricBindings: Page<typeof metricBindings>
  }
}

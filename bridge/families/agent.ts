// One step of the browser agent.
import { call, nullable, object, type Page } from '../family.ts'

export const agent = {
  step: call([nullable(object)]),
  verify: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly agent: Page<typeof agent>
  }
}

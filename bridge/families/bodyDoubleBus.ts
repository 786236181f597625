// Messages between the application's windows.
import { event, type Page, post } from '../family.ts'

export const bodyDoubleBus = {
  send: post('zv:body-double-bus'),
  onMessage: event('zv:body-double-bus'),
}

declare module '../api.ts' {
  interface Api {
    readonly bodyDoubleBus: Page<typeof bodyDoubleBus>
  }
}

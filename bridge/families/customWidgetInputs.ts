// What a custom widget may read.
import { call, type Page, string } from '../family.ts'

export const customWidgetInputs = {
  get: call([string], { channel: 'customWidget:inputs' }),
  scope: call([string], { channel: 'customWidget:scope' }),
}

declare module '../api.ts' {
  interface Api {
    readonly customWidgetInputs: Page<typeof customWidgetInputs>
  }
}

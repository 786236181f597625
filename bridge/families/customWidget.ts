// Widgets built from a description.
import { call, object, type Page, string } from '../family.ts'

export const customWidget = {
  generate: call([object]),
  suggestName: call([object], { channel: 'customWidget:name' }),
  list: call(null),
  get: call([string]),
  save: call([object]),
  delete: call([string]),
  markUsed: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly customWidget: Page<typeof customWidget>
  }
}

// What a custom widget may read.
import type { WidgetActionScope, WidgetInput } from '../../shared/records/customWidget.ts'
import { call, type Page, string } from '../family.ts'

export const customWidgetInputs = {
  get: call<(widgetId: string) => WidgetInput[]>([string], { channel: 'customWidget:inputs' }),
  scope: call<(widgetId: string) => WidgetActionScope>([string], { channel: 'customWidget:scope' }),
}

declare module '../api.ts' {
  interface Api {
    readonly customWidgetInputs: Page<typeof customWidgetInputs>
  }
}

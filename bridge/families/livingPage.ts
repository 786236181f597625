// Pages that are rewritten from their desk's widgets.
import { call, type Page, string } from '../family.ts'

export const livingPage = {
  regenerate: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly livingPage: Page<typeof livingPage>
  }
}

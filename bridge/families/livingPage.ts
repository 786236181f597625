// Pages that are rewritten from their desk's widgets.
import { call, type Page, string } from '../family.ts'

export type LivingPageText =
  | { ok: true; content: string; generatedAt: number; skip?: undefined }
  /** Nothing lies on the desk to write from. */
  | { ok: true; skip: true; reason: string }

export const livingPage = {
  /** The new text, which is not saved yet. */
  regenerate: call<(widgetId: string) => LivingPageText | { ok: false; error: string }>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly livingPage: Page<typeof livingPage>
  }
}

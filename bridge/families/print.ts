// Printing.
import { call, object, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

/** `shown`: in another program, where it waits to be printed. */
export type PrintAnswer = { ok: true; shown?: true } | { ok: false; cancelled?: true; error?: string }

export const print = {
  /** What an editor wants printed; its kind says what else it holds. */
  document: call<(request: { title: string; app: string }) => PrintAnswer>(null),
  sheetPdf: call<(request: { title?: string; sheet: object; paper: 'a4' | 'letter' }) => SaveAnswer>([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly print: Page<typeof print>
  }
}

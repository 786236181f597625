// Spreadsheets as files, and their helpers.
import { call, object, type Page } from '../family.ts'

export const sheet = {
  import: call(null),
  export: call(null),
  aiColumns: call([object], { channel: 'ai:suggestSheetColumns' }),
  aiFormula: call([object], { channel: 'ai:suggestFormula' }),
  aiFill: call([object], { channel: 'ai:fillSheetRange', large: true }),
  runMacro: call([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly sheet: Page<typeof sheet>
  }
}

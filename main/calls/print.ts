import type { print } from '../../bridge/families/print.ts'
import { exportSheetPdf, printDocument } from '../export/print/requests.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof print> = { document: printDocument, sheetPdf: exportSheetPdf }

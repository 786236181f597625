import type { exportDoc } from '../../bridge/families/exportDoc.ts'
import { exportHtmlPage, exportPdfPage } from '../export/document/exportPage.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof exportDoc> = { html: exportHtmlPage, pdf: exportPdfPage }

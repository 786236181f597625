import type { office } from '../../bridge/families/office.ts'
import { exportDocx, exportPdf, importDocx, pickImage } from '../export/word/office.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof office> = { importDocx, exportDocx, exportPdf, pickImage }

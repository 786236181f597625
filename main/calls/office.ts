import type { office } from '../../bridge/families/office.ts'
import { readOfficeFile } from '../export/readOffice.ts'
import { exportDocx, exportHtml, exportPdf, importDocx, pickImage } from '../export/word/office.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof office> = { read: readOfficeFile, importDocx, exportDocx, exportPdf, exportHtml, pickImage }

import type { draw } from '../../bridge/families/draw.ts'
import { generateDrawScene } from '../ai/features/drawScene.ts'
import { readDrawClipboard, writeDrawClipboard } from '../clipboard/appClipboard.ts'
import { exportDraw } from '../export/drawing/export.ts'
import { pickDrawImportFiles, renderDrawPdfPage } from '../export/drawing/pick.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof draw> = {
  generate: generateDrawScene,
  export: exportDraw,
  pickImportFiles: pickDrawImportFiles,
  pdfPage: renderDrawPdfPage,
  clipboardRead: () => readDrawClipboard(),
  clipboardWrite: writeDrawClipboard,
}

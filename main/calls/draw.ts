import type { draw } from '../../bridge/families/draw.ts'
import { readDrawClipboard, writeDrawClipboard } from '../clipboard/appClipboard.ts'
import { exportDraw } from '../export/drawing/export.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Pick<Handlers<typeof draw>, 'export' | 'clipboardRead' | 'clipboardWrite'> = {
  export: exportDraw,
  clipboardRead: () => readDrawClipboard(),
  clipboardWrite: writeDrawClipboard,
}

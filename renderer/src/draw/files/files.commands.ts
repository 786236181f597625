// Files from the disk, into the drawing and beside it.
import { type DrawCommand, firstReason, guardedRun, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { selectedImage } from './selectedImage.ts'

/** Reading files takes much code, which only who places one needs. */
const place = () => import('./place.ts')
const always = () => undefined
const own = (id: string, label: string, icon: string, order: number, run: (editor: DrawEditor) => unknown): DrawCommand => ({
  id,
  label,
  icon,
  menu: { path: 'file', order },
  ...guardedRun(always, run),
})

export const commands: readonly DrawCommand[] = [
  {
    id: 'file.openSvg',
    label: 'Open SVG…',
    icon: 'folder_open',
    menu: { path: 'file', order: 2 },
    enabled: (editor) => editor.host.docOps() !== undefined,
    disabledReason: (editor) => (editor.host.docOps() ? undefined : 'This drawing belongs to what it is shown in.'),
    run: async (editor) => (await place()).openSvgFile(editor),
  },
  own('file.place', 'Place…', 'add_photo_alternate', 200, async (editor) => (await place()).placeFiles(editor, false)),
  own('file.placeTemplate', 'Place as template…', 'layers', 201, async (editor) => (await place()).placeFiles(editor, true)),
  own('file.importSvg', 'Import SVG…', 'upload_file', 202, async (editor) => (await place()).importSvgIntoDrawing(editor)),
  {
    id: 'file.replaceImage',
    label: 'Replace image…',
    icon: 'image',
    menu: { path: 'file', order: 203 },
    ...guardedRun(firstReason(guardWhen((editor) => selectedImage(editor) !== undefined, 'Select one image first.')), async (editor) =>
      (await place()).replaceImageFromFile(editor),
    ),
  },
  {
    id: 'file.placePdfPage',
    label: 'Place a PDF page',
    ...guardedRun(always, async (editor, argument) => (await place()).placePendingPdfPage(editor, argument)),
  },
  { id: 'file.placeFiles', label: 'Place files', run: async (editor, argument) => (await place()).placeDroppedFiles(editor, argument) },
]

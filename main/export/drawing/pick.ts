// Files that are put into a drawing: chosen in the system's dialog, and pages of PDFs as pictures.
import type { DrawPdfPageAnswer, DrawPickAnswer, DrawPickPurpose } from '../../../bridge/families/draw.ts'
import { dialogParent } from '../../calls/dialogs.ts'
import { readCopiedFiles } from '../../clipboard/copiedFiles.ts'
import { withPdfRenderer } from '../../knowledge/files/index.ts'
import { type FileFilter, platform } from '../../platform/contract.ts'
import { messageOf } from '../saveFile.ts'

const IMAGES = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'avif']
const VECTORS = ['svg', 'svgz']
const PDFS = ['pdf', 'ai']
const MOST_FILES = 64

const SVG: readonly FileFilter[] = [{ name: 'SVG', extensions: VECTORS }]
const DIALOGS: Readonly<Record<DrawPickPurpose, { title: string; filters: readonly FileFilter[] }>> = {
  place: {
    title: 'Place',
    filters: [
      { name: 'All placeable files', extensions: [...IMAGES, ...VECTORS, ...PDFS] },
      { name: 'Images (PNG, JPEG, GIF, WebP)', extensions: IMAGES },
      ...SVG,
      { name: 'PDF / Illustrator (PDF-compatible)', extensions: PDFS },
    ],
  },
  open: { title: 'Open SVG', filters: SVG },
  import: { title: 'Import SVG', filters: SVG },
  replace: { title: 'Replace image', filters: [{ name: 'Images and PDF', extensions: [...IMAGES, ...PDFS] }] },
}

export async function pickDrawImportFiles({ purpose }: { purpose?: DrawPickPurpose }): Promise<DrawPickAnswer> {
  const kind = purpose && Object.hasOwn(DIALOGS, purpose) ? purpose : 'place'
  const paths = await platform().dialogs.pick(kind === 'place' ? 'files' : 'file', { ...DIALOGS[kind], over: dialogParent() })
  const { files, skipped } = await readCopiedFiles(paths.slice(0, MOST_FILES))
  return { ok: files.length > 0, files: files.map(({ bytes, name }) => ({ name, bytes })), skipped }
}

const MB = 1024 * 1024
const MOST_PDF = 16 * MB
const SHARPNESS = 2
const LONGEST_SIDE = 8000

export async function renderDrawPdfPage({ bytes, page }: { bytes?: Uint8Array; page?: number }): Promise<DrawPdfPageAnswer> {
  if (!(bytes instanceof Uint8Array) || !bytes.length) return { ok: false, error: 'No PDF data.' }
  if (bytes.length > MOST_PDF) return { ok: false, error: `The PDF is larger than ${MOST_PDF / MB} MB, too large to place.` }
  const wanted = Number.isInteger(page) && Number(page) >= 1 ? Number(page) : 1
  try {
    return await withPdfRenderer(async (renderer): Promise<DrawPdfPageAnswer> => {
      const all = await renderer.pages(bytes)
      const pages = all.length
      const size = all[wanted - 1]
      if (!size) return { ok: false, error: `The PDF has ${pages} page${pages === 1 ? '' : 's'}; there is no page ${wanted}.`, pages }
      const scale = Math.max(0.1, Math.min(SHARPNESS, LONGEST_SIDE / Math.max(size.width, size.height)))
      const [png] = await renderer.draw(bytes, { pages: [wanted], scale })
      if (!png?.length) return { ok: false, error: 'The page could not be rendered.', pages }
      return { ok: true, dataUrl: `data:image/png;base64,${Buffer.from(png).toString('base64')}`, w: size.width, h: size.height, pages }
    })
  } catch (fault) {
    const message = messageOf(fault)
    return { ok: false, error: /password/i.test(message) ? 'The PDF is password-protected.' : `The PDF could not be read: ${message}` }
  }
}

// Entries of Files that are dropped onto a drawing. Pictures, SVG files and PDFs are placed as from the disk; the rest is converted.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import { applyDroppedItems } from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'
import { insertOffer } from '../../lib/pastePayload/insertOffer.ts'
import type { DrawEditor } from '../core/editor.ts'
import { drawTarget } from '../snippets/drawSnippets.ts'
import { placeFilesAt } from './place.ts'
import type { DrawFile } from './prepare.ts'

const PLACED = /^\.(?:png|jpe?g|gif|webp|bmp|avif|svgz?|pdf|ai)$/i
const MOST = 40 * 1024 * 1024
const DROP_STEP = 24

export async function dropFilesOfOurs(editor: DrawEditor, refs: readonly FileRef[], point: DrawPoint, alt: boolean): Promise<void> {
  const { readOnly } = editor.get()
  const placed = readOnly ? [] : refs.filter(({ ext = '', kind }) => kind === 'file' && PLACED.test(ext))
  const files: DrawFile[] = []
  const left: string[] = []
  for (const { entryId, name, sizeBytes = 0 } of placed) {
    const read = sizeBytes > MOST ? null : await api.files.read(entryId).catch(() => null)
    if (read) files.push({ name, bytes: read.buffer })
    else left.push(sizeBytes > MOST ? `${name} is larger than 40 MB.` : `The contents of ${name} are not on this device yet.`)
  }
  if (placed.length) await placeFilesAt(editor, files, point, left)
  const others = refs.filter((ref) => !placed.includes(ref))
  if (!others.length) return
  // Here the vectors of other editors learn to become shapes.
  await import('../clipboard/prepare.ts')
  const ownDocumentId = editor.host.docOps()?.id ?? ''
  let count = placed.length
  await applyDroppedItems(others, { ownDocumentId, readOnly, alt }, (forms) => {
    // Each a little further, so that none lies under another.
    const away = DROP_STEP * count++
    return insertOffer({ forms }, { ...drawTarget(editor, { x: point.x + away, y: point.y + away }), verb: 'drop' })
  })
}

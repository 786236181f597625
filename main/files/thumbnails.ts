// Small pictures of stored files, kept on disk once they are made.
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import type { Thumbnail } from '../../bridge/families/files.ts'
import { fileBlobs, getFile } from '../db/files.ts'
import { userDataPath } from '../db/userData.ts'
import { withPdfRenderer } from '../knowledge/files/index.ts'
import { platform } from '../platform/contract.ts'

const USUAL = 512
const LARGEST = 2048
const WAIT = 3000

/** Null for kinds without a picture, and whenever something goes wrong. */
export async function thumbnailForFile(
  id: string,
  { size, force, isNeeded }: { size?: unknown; force?: unknown; isNeeded?: unknown } = {},
): Promise<Thumbnail | null> {
  const file = getFile(id)
  const source = file?.storedPath && (await stat(file.storedPath).catch(() => null))
  if (!file || !source) return null
  const edge = Number.isInteger(size) && Number(size) > 0 ? Math.min(Number(size), LARGEST) : USUAL
  const kept = userDataPath('thumbnails', `${file.id}-${edge}.png`)
  const answer = (png: Uint8Array): Thumbnail => ({
    base64: Buffer.from(png).toString('base64'),
    mimeType: 'image/png',
    width: edge,
    height: edge,
  })
  if (force !== true) {
    const made = await stat(kept).catch(() => null)
    const png = made && made.mtimeMs >= source.mtimeMs ? await readFile(kept).catch(() => null) : null
    if (png?.length) return answer(png)
  }
  const drawing = draw(file.storedPath, file.ext, edge).catch(() => null)
  const png = await (isNeeded === true ? drawing : withinTime(drawing))
  if (!png?.length) return null
  try {
    await mkdir(userDataPath('thumbnails'), { recursive: true })
    // The file may have been deleted for good while it was drawn.
    if (fileBlobs.exists(file.id, file.ext)) await writeFile(kept, png)
  } catch {
    // It is drawn again next time.
  }
  return answer(png)
}

async function draw(path: string, ext: string, edge: number): Promise<Uint8Array | null> {
  if (ext !== '.pdf') return platform().system.thumbnail(path, edge)
  return (await withPdfRenderer((pdf) => pdf.draw(path, { pages: [1], edge })))[0] ?? null
}

async function withinTime<T>(work: Promise<T>): Promise<T | null> {
  let late: ReturnType<typeof setTimeout> | undefined
  const end = new Promise<null>((done) => {
    late = setTimeout(() => done(null), WAIT)
  })
  return Promise.race([work, end]).finally(() => clearTimeout(late))
}

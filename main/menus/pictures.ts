// What can be done with a picture of a web page: copy it, or keep it as a file.
import { writeFile } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { isPictureExtension, pictureExtension, sniffPicture } from '../../shared/pictures/kinds.ts'
import { type Guest, platform } from '../platform/contract.ts'
import { freePath } from './freePath.ts'

const sorry = (guest: Guest, text: string) =>
  platform().dialogs.ask({ title: 'Picture', text, buttons: ['OK'], normal: 0, cancel: 0, over: guest.window })

export async function copyPicture(guest: Guest, source: string): Promise<void> {
  const { pictures, clipboard } = platform()
  const bytes = await guest.read(source)
  const png = bytes && (await pictures.convert(bytes, { format: 'png' }))
  if (png) await clipboard.write([{ type: 'image/png', bytes: png }])
  else await sorry(guest, 'This picture could not be copied.')
}

function nameFor(source: string, bytes: Uint8Array): string {
  let name = ''
  try {
    if (/^https?:/i.test(source)) name = decodeURIComponent(basename(new URL(source).pathname))
  } catch {
    // Not a name that anybody could read.
  }
  if (isPictureExtension(extname(name))) return name
  return (name || 'image') + pictureExtension(sniffPicture(bytes) ?? '')
}

export async function savePicture(guest: Guest, source: string): Promise<void> {
  const { host, dialogs } = platform()
  const bytes = await guest.read(source)
  if (!bytes) return void (await sorry(guest, 'This picture could not be downloaded.'))
  const startAt = freePath(host.downloadsFolder, nameFor(source, bytes))
  const path = await dialogs.saveAs({ title: 'Save image', startAt, over: guest.window })
  if (!path) return
  try {
    await writeFile(path, bytes)
  } catch (error) {
    console.error('[web-menu] the picture could not be written:', error)
    await sorry(guest, 'This picture could not be saved there.')
  }
}

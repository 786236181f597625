// Files and pictures, from the user's disk and back to it.
import { DIAGRAM_LIMITS } from '../../../../shared/diagrams/types.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import type { DiagramSession } from '../editor/session.ts'

const USUAL = { w: 200, h: 150 }

/** The natural size of a picture; a usual one when it cannot be told. */
export const measureImage = (url: string): Promise<{ w: number; h: number }> =>
  new Promise((done) => {
    const picture = new Image()
    picture.onload = () => done({ w: picture.naturalWidth || USUAL.w, h: picture.naturalHeight || USUAL.h })
    picture.onerror = () => done(USUAL)
    picture.src = url
  })

/** The diagram keeps no larger picture, so it is drawn smaller until it fits. */
export async function fitPicture(url: string): Promise<string | null> {
  if (url.length <= DIAGRAM_LIMITS.image) return url
  const picture = new Image()
  picture.src = url
  if (
    !(await picture.decode().then(
      () => true,
      () => false,
    ))
  )
    return null
  for (let side = 2400; side >= 300; side *= 0.7) {
    const scale = Math.min(1, side / Math.max(picture.naturalWidth, picture.naturalHeight))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(picture.naturalWidth * scale)
    canvas.height = Math.round(picture.naturalHeight * scale)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const smaller = canvas.toDataURL('image/webp', 0.9)
    if (smaller.length <= DIAGRAM_LIMITS.image) return smaller
  }
  return null
}

/** The files that the user picks; none when the choice is cancelled. */
export const chooseFiles = (accept: string, multiple = true): Promise<File[]> =>
  new Promise((done) => {
    const chooser = document.createElement('input')
    Object.assign(chooser, { type: 'file', accept, multiple })
    chooser.onchange = () => done([...(chooser.files ?? [])])
    chooser.oncancel = () => done([])
    chooser.click()
  })

export function downloadBlob(name: string, data: BlobPart, type: string): void {
  const address = URL.createObjectURL(new Blob([data], { type }))
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(address), 2000)
}

/** A title as a file may be called. */
export const fileNameOf = (title: string): string => (title || 'diagram').replace(/[\\/:*?"<>|]+/g, '-')

/** Through the shell, and only what can do no harm there. */
export function openNodeLink(session: DiagramSession, link: string): void {
  const address = /^[a-z][a-z\d+.-]*:/i.test(link) ? link : `https://${link}`
  if (/^(https?|mailto):/i.test(address)) void openAddress(address)
  else session.tell('Only web and mail addresses can be opened.')
}

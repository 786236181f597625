// Another picture in the frame of one that is there: place, size and turn stay as they are.
import { counted } from '../../../shared/counted.ts'
import type { ImageElement, SlideElement } from '../../../shared/slides/types.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { storePictureSource } from '../lib/pastePayload/storePictures.ts'
import type { ElementHost } from './host.ts'
import { measurePicture } from './place.ts'

export type PictureContent = Pick<ImageElement, 'src' | 'naturalW' | 'naturalH'>

export async function pictureContent(dataUrl: string, alt = ''): Promise<PictureContent> {
  const [{ width, height }, stored] = await Promise.all([measurePicture(dataUrl), storePictureSource(dataUrl, alt)])
  return { src: stored ?? dataUrl, naturalW: width, naturalH: height }
}

/** A crop says nothing of another picture. Drawings, such as a logo, are shown whole. */
export function withPicture(element: ImageElement, content: PictureContent, isDrawing: boolean): ImageElement {
  const { crop: _, ...rest } = element
  return { ...rest, ...content, ...(isDrawing && { fit: 'contain' as const }) }
}

export async function replacePicture(host: ElementHost, { id, src, alt }: ImageElement): Promise<void> {
  const { pageId } = host
  const picked = await api.office.pickImage().catch(() => null)
  if (picked?.ok) {
    const content = await pictureContent(picked.dataUrl, alt)
    const isDrawing = /^data:image\/svg/i.test(picked.dataUrl)
    const change = (element: SlideElement) => (element.type === 'image' ? withPicture(element, content, isDrawing) : element)
    host.changeElement(id, change, { pageId })
    offerOthers(host, src, change)
  }
  host.focus()
}

/** The same picture may stand on other pages, where it is meant to change too, or to stay. */
function offerOthers(host: ElementHost, src: string, change: (element: SlideElement) => SlideElement): void {
  const isSame = (element: SlideElement) => element.type === 'image' && element.src === src
  const count = host.all.filter(isSame).length
  if (!count) return
  const run = () => host.changeAll((element) => (isSame(element) ? change(element) : element))
  showNotice(
    {
      text: `The old picture still stands in ${counted(count, 'other place')}.`,
      icon: 'image',
      action: { label: 'Replace it there too', run },
    },
    20_000,
  )
}

// Another picture in the frame of one that is there: place, size and turn stay as they are.
import { counted } from '../../../shared/counted.ts'
import type { ImageElement, SlideElement } from '../../../shared/slides/types.ts'
import { pageAddress } from '../lib/link/pageAddress.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { storePictureSource } from '../lib/pastePayload/storePictures.ts'
import { pickPicture } from '../lib/services/pickPicture.ts'
import type { ElementHost } from './host.ts'
import { measurePicture } from './place.ts'

export type PictureContent = Pick<ImageElement, 'src' | 'naturalW' | 'naturalH'>

export async function pictureContent(dataUrl: string, name = ''): Promise<PictureContent> {
  const [{ width, height }, stored] = await Promise.all([measurePicture(dataUrl), storePictureSource(dataUrl, name)])
  return { src: stored ?? dataUrl, naturalW: width, naturalH: height }
}

/** A crop says nothing of another picture. Drawings, such as a logo, are shown whole. */
export function withPicture(element: ImageElement, content: PictureContent, isDrawing: boolean): ImageElement {
  const { crop: _, ...rest } = element
  return { ...rest, ...content, ...(isDrawing && { fit: 'contain' as const }) }
}

const bytesOf = async (src: string): Promise<Uint8Array | null> => {
  const answer = await fetch(pageAddress(src)).catch(() => null)
  return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : null
}
/** Under which addresses the picture is stored: each time that its file was inserted it got another. */
async function addressesOf(host: ElementHost, { naturalH, naturalW, src }: ImageElement): Promise<ReadonlySet<string>> {
  const alike = host.all.filter((one) => one.type === 'image' && one.naturalW === naturalW && one.naturalH === naturalH)
  const others = new Set(alike.map((one) => (one as ImageElement).src).filter((one) => one !== src))
  const found = new Set([src])
  const own = others.size ? await bytesOf(src) : null
  for (const other of own ? others : []) {
    const bytes = await bytesOf(other)
    if (bytes?.length === own?.length && bytes?.every((byte, at) => byte === own?.[at])) found.add(other)
  }
  return found
}

export async function replacePicture(host: ElementHost, element: ImageElement): Promise<void> {
  const { pageId } = host
  const { id } = element
  const picked = await pickPicture()
  if (picked) {
    const [content, old] = await Promise.all([pictureContent(picked.dataUrl, picked.name), addressesOf(host, element)])
    const isDrawing = /^data:image\/svg/i.test(picked.dataUrl)
    const change = (one: SlideElement) => (one.type === 'image' ? withPicture(one, content, isDrawing) : one)
    host.changeElement(id, change, { pageId })
    offerOthers(host, old, change)
  }
  host.focus()
}

/** The same picture may stand on other pages, where it is meant to change too, or to stay. */
function offerOthers(host: ElementHost, old: ReadonlySet<string>, change: (element: SlideElement) => SlideElement): void {
  const isSame = (element: SlideElement) => element.type === 'image' && old.has(element.src)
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

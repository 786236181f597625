// Pictures that came into a design with other things: they become stored files, and say how large they are.

import { changeEverywhere } from '../../../shared/design/changes.ts'
import type { DesignElement } from '../../../shared/design/types.ts'
import type { SlideElement } from '../../../shared/slides/types.ts'
import { api } from '../lib/api/index.ts'
import { pageAddress } from '../lib/link/pageAddress.ts'
import { storePictureSource } from '../lib/pastePayload/storePictures.ts'
import type { DesignSession } from './editor/session.ts'

export async function sizeOfPicture(src: string): Promise<{ naturalW: number; naturalH: number } | null> {
  const id = /^zv-file:\/\/([\w-]+)/.exec(src)?.[1]
  const arrival = id && (await api.files.arrival(id).catch(() => null))
  // What stands in its place until then has another size.
  if (arrival && arrival !== 'here') return null
  return new Promise((done) => {
    const image = new Image()
    image.onload = () => done(image.naturalWidth ? { naturalW: image.naturalWidth, naturalH: image.naturalHeight } : null)
    image.onerror = () => done(null)
    image.src = pageAddress(src)
  })
}

const isUnsettled = (element: DesignElement) =>
  element.type === 'image' && !!element.src && !element.naturalW && !/^data:image\/svg/i.test(element.src)

/** Belongs to the change that brought them. */
export async function settlePictures(session: DesignSession): Promise<void> {
  const open = session.design.pages.flatMap(({ elements }) => elements.filter(isUnsettled)) as Extract<SlideElement, { type: 'image' }>[]
  for (const src of new Set(open.map((element) => element.src))) {
    const stored = src.startsWith('data:') ? await storePictureSource(src, '').catch(() => null) : null
    const size = await sizeOfPicture(stored ?? src)
    if (!size && !stored) continue
    session.amend((design) =>
      changeEverywhere(design, (element) =>
        element.type === 'image' && element.src === src ? { ...element, ...size, ...(stored && { src: stored }) } : element,
      ),
    )
  }
}

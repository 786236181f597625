// How a shared desk opens and how its websites show, added to its bundle last: the pictures take what room the files have left.
import type { BundledPicture, BundlePresentation, DeskBundle, SiteCard } from '../../shared/sharing/bundle.ts'
import { publicLinkUrl } from '../../shared/sharing/publicLinkUrl.ts'
import { sitePictureId } from '../../shared/webAddress/presentation.ts'
import type { PresentationInput, SiteInput } from '../web/sitePreview/presentation.ts'
import { bodyBytes, elementBytes } from './bundleSize.ts'

const SAFE_ID = /^[\w-]{1,200}$/

function pictureOf(widgetId: string, { picture }: SiteInput): BundledPicture | null {
  const id = sitePictureId(widgetId)
  if (!picture || !SAFE_ID.test(id)) return null
  const { bytes, width, height, capturedAt } = picture
  const data = Buffer.from(bytes).toString('base64')
  return { id, width, height, capturedAt, ext: '.jpg', mimeType: 'image/jpeg', sizeBytes: bytes.length, data }
}

/** `shown`: the widgets that travel as themselves. A note in the place of a private one has no site. */
export function addPresentation(bundle: DeskBundle, input: PresentationInput, shown: ReadonlySet<string>, maxBodyBytes: number): void {
  const sites: Record<string, SiteCard> = {}
  const pictures: [widgetId: string, picture: BundledPicture][] = []
  for (const [widgetId, site] of Object.entries(input.sites ?? {})) {
    const url = publicLinkUrl(site.url)?.url
    if (!shown.has(widgetId) || !url) continue
    const picture = site.show === 'picture' ? pictureOf(widgetId, site) : null
    if (picture) pictures.push([widgetId, picture])
    sites[widgetId] = { url, show: site.show === 'picture' ? 'link' : site.show }
  }
  const { view, lockView, columns, layoutUserId } = input
  const presentation: BundlePresentation = {
    ...(view && { view, ...(lockView && { lockView }) }),
    ...(columns && { columns }),
    ...(layoutUserId && { layoutUserId }),
    ...(Object.keys(sites).length && { sites }),
  }
  if (!Object.keys(presentation).length) return
  bundle.presentation = presentation
  let body = bodyBytes(bundle)
  if (body > maxBodyBytes) {
    delete bundle.presentation
    return
  }
  pictures.sort(([, one], [, other]) => one.sizeBytes - other.sizeBytes)
  for (const [widgetId, picture] of pictures) {
    const link = sites[widgetId]
    if (!link) continue
    const card: SiteCard = { url: link.url, show: 'picture', picture }
    const growth = elementBytes(card) - elementBytes(link)
    if (body + growth > maxBodyBytes) continue
    sites[widgetId] = card
    body += growth
  }
}

// Pages for browsers: links, usable desks and live desks, as finished HTML.
import { isObject, parseJson } from '../../shared/records/common.ts'
import { perService } from '../context.ts'
import { Reply } from '../reply.ts'
import { Refusal } from '../rights.ts'
import { hashToken } from '../secrets.ts'
import { linksOf } from '../sharing/links.ts'
import { assetScope, liveDesksOf } from '../sharing/liveDesks.ts'
import { usableDesksOf } from '../sharing/usableDesks.ts'
import { DrawingThread } from './drawingThread.ts'
import { messageReply, shareReply } from './frame.ts'
import { pictureIn } from './snapshotPicture.ts'

const ended = () => messageReply(404, 'This link has ended', 'Ask whoever sent it for a new one.')
/** Opened by itself, it may do nothing. */
const bytesReply = (type: string, bytes: Buffer) =>
  new Reply(
    200,
    { 'content-type': type, 'content-security-policy': "default-src 'none'; sandbox", 'cache-control': 'private, max-age=3600' },
    bytes,
  )
const MOST_KEPT = 20
const tooLong = () =>
  messageReply(503, 'This takes too long to show here', 'Open it in OmbrixDesk, or ask whoever sent it for a smaller part.')
const TYPES = /^(?:image\/(?:png|jpeg|gif|webp|avif|bmp)|audio\/[\w.+-]+|video\/[\w.+-]+|application\/pdf)$/

export const pagesOf = perService((service) => {
  const { files, settings } = service
  const links = linksOf(service)
  const usableDesks = usableDesksOf(service)
  const liveDesks = liveDesksOf(service)
  /** Pictures of a desk are asked for one by one, and its bundle need not be read for each. */
  const bundles = new Map<string, { at: number; bundle: unknown }>()
  function bundleOf(token: string, at: number, text: string): unknown {
    const key = hashToken(token).toString('hex')
    const known = bundles.get(key)
    if (known?.at === at) return known.bundle
    const bundle = parseJson(text)
    bundles.delete(key)
    bundles.set(key, { at, bundle })
    if (bundles.size > MOST_KEPT) bundles.delete(bundles.keys().next().value ?? '')
    return bundle
  }
  const thread = new DrawingThread()
  /** A link that is sent around is opened by many at the same moment: they get one answer. */
  const underway = new Map<string, Promise<Reply>>()
  function once(token: string, make: () => Promise<Reply>): Promise<Reply> {
    const known = underway.get(token)
    if (known) return known
    const made = make()
      .then(({ status, headers, body }) => new Reply(status, headers, typeof body === 'string' ? Buffer.from(body) : body))
      .finally(() => underway.delete(token))
    underway.set(token, made)
    return made
  }
  const path = (kind: string, token: string, ...rest: string[]) => ['', kind, token, ...rest].map(encodeURIComponent).join('/')

  return {
    link: (token: string): Promise<Reply> =>
      once(token, async () => {
        const link = await links.shown(token)
        if (!link) return ended()
        const share = await thread.draw({ kind: 'share', path: path('share', token), content: link.snapshot })
        if (!share) return tooLong()
        return shareReply({
          ...link,
          share,
          take: { address: `ombrix://share?token=${encodeURIComponent(token)}`, isCopy: link.scope === 'copy' },
          websiteUrl: settings.websiteUrl,
        })
      }),
    async linkPicture(token: string, widgetId: string): Promise<Reply> {
      const link = await links.shown(token)
      const picture = link && pictureIn(parseJson(link.snapshot), widgetId)
      if (!picture) throw new Refusal(404, 'This picture is not here.')
      return bytesReply(picture.mimeType, picture.bytes)
    },
    async usable(token: string, view: string | null = null): Promise<Reply> {
      const desk = await usableDesks.open(token)
      if (!desk) return ended()
      const share = await thread.draw({ kind: 'use', path: path('use', token), content: desk.bundle, view })
      if (!share) return tooLong()
      return shareReply({
        ...desk,
        share: { ...share, title: share.title || desk.title },
        take: { address: `ombrix://desk?handoff=${usableDesks.newHandoff(token)}`, isCopy: true, isDesk: true },
        websiteUrl: settings.websiteUrl,
      })
    },
    async bundledFile(token: string, id: string): Promise<Reply> {
      const desk = await usableDesks.shown(token)
      const bundle = desk && bundleOf(token, desk.updated, desk.bundle)
      const sites =
        isObject(bundle) && isObject(bundle.presentation) && isObject(bundle.presentation.sites) ? bundle.presentation.sites : {}
      const pictures = Object.values(sites).map((site) => isObject(site) && site.picture)
      const files = isObject(bundle) && Array.isArray(bundle.files) ? bundle.files : []
      const carried = [...files, ...pictures].filter(isObject).find((file) => file.id === id)
      if (typeof carried?.data !== 'string') throw new Refusal(404, 'This file is not here.')
      const type = TYPES.test(String(carried.mimeType)) ? String(carried.mimeType) : 'application/octet-stream'
      return bytesReply(type, Buffer.from(carried.data, 'base64'))
    },
    async live(token: string): Promise<Reply> {
      const desk = await liveDesks.shown(token)
      if (!desk) return ended()
      const share = await thread.draw({ kind: 'live', path: path('live', token), content: desk.projection })
      if (!share) return tooLong()
      return shareReply({
        ...desk,
        share,
        take: desk.hasCopy ? { address: `ombrix://desk?handoff=${usableDesks.newHandoff(token)}`, isCopy: true, isDesk: true } : null,
        websiteUrl: settings.websiteUrl,
        revision: { address: path('live', token, 'revision'), number: desk.revision },
      })
    },
    async revision(token: string) {
      const revision = await liveDesks.revision(token)
      if (revision === null) throw new Refusal(404, 'This page has ended.')
      return { ok: true, revision }
    },
    asset: (token: string, id: string) => files.reply(assetScope(token), id),
    /** The markup of a widget, in a frame that may do nothing. */
    async capture(token: string, id: string): Promise<Reply> {
      const { body, headers } = await files.reply(assetScope(token), id)
      const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; sandbox; frame-ancestors 'self'"
      return new Reply(
        200,
        {
          'content-type': 'text/html; charset=utf-8',
          'content-length': headers['content-length'] ?? '',
          'content-security-policy': policy,
        },
        body,
      )
    },
  }
})

// Desks with people, links, usable desks, live desks and hand-offs.
import type { Service } from '../context.ts'
import { describedIn } from '../files.ts'
import { type Asked, type Routes, route } from '../http.ts'
import { email, fields, flag, json, listOf, maybe, oneOf, raw, text, whole } from '../input.ts'
import { pagesOf } from '../pages/pages.ts'
import { actionsOf, demand, Refusal } from '../rights.ts'
import { deskPeopleOf } from './deskPeople.ts'
import { fileScope, linksOf } from './links.ts'
import { assetScope, liveDesksOf } from './liveDesks.ts'
import { usableDesksOf } from './usableDesks.ts'

const MOST_DESK = {
  bytes: 8 * 2 ** 20,
  sentence:
    'This desk is too large to send as a link: a link can carry at most 8 MB. Move its largest files to another desk and try again.',
}
const MOST_ASSET = 10 * 2 ** 20
const permission = oneOf('edit', 'view')

export function routes(service: Service): Routes {
  const { query, files } = service
  const deskPeople = deskPeopleOf(service)
  const links = linksOf(service)
  const usableDesks = usableDesksOf(service)
  const liveDesks = liveDesksOf(service)
  const pages = pagesOf(service)
  const token = ({ params }: Pick<Asked, 'params'>) => params.token ?? ''
  const root = ({ search }: Pick<Asked, 'search'>) => search.get('rootId') ?? ''
  const later = (at: number | undefined) => {
    if (at !== undefined && at <= Date.now()) throw new Refusal(400, 'This link would have ended already.')
    return at ?? null
  }

  return {
    'POST /workspace/desk/share': route({
      takes: {
        rootId: text(),
        rootTitle: maybe(text(1000)),
        permission: maybe(permission),
        invites: listOf(fields({ accountId: maybe(text()), email: maybe(email), permission: maybe(permission) }), 100),
      },
      needs: 'self',
      run: async ({ account, body }) => {
        const { rootId, invites, permission: usual = 'edit' } = body
        const wanted = invites.map((invite) => ({ ...invite, permission: invite.permission ?? usual }))
        return { ok: true, access: await deskPeople.share(rootId, account, wanted) }
      },
    }),
    'GET /workspace/desk/share': route({
      needs: 'self',
      run: async (asked) => {
        const [shared] = await query(`select 1 from desk_people where root = $1`, [root(asked)])
        if (shared) await demand(query, asked.account, 'read', 'desk', root(asked))
        return {
          ok: true,
          access: shared ? await deskPeople.access(root(asked), asked.account) : { owner: asked.account, grants: [], pending: [] },
        }
      },
    }),
    // Who it is about stands in the address or in the body.
    'DELETE /workspace/desk/share': route({
      takes: { rootId: maybe(text()), accountId: maybe(text()), email: maybe(text()) },
      needs: ['read', 'desk', (asked) => asked.body.rootId ?? root(asked)],
      run: async (asked) => {
        const { rootId = root(asked), accountId = asked.search.get('accountId'), email: address = asked.search.get('email') } = asked.body
        // Everybody may leave.
        if (accountId !== asked.account) await demand(query, asked.account, 'share', 'desk', rootId)
        await deskPeople.remove(rootId, { accountId, email: address })
        return { ok: true, access: await deskPeople.access(rootId, asked.account) }
      },
    }),

    'POST /share': route({
      takes: {
        token: text(),
        kind: text(40),
        snapshot: json,
        fromHandle: maybe(text()),
        scope: oneOf('view', 'copy'),
        expiresAt: maybe(whole),
        createdBy: maybe(text()),
        makerKey: maybe(text()),
      },
      needs: 'nobody',
      visitors: true,
      run: async ({ account, address, body }) => {
        if (!account) service.limits.request(`links of ${address}`, 0.1, 20)
        const record = {
          ...body,
          fromHandle: body.fromHandle || 'anonymous',
          expiresAt: later(body.expiresAt),
          createdBy: body.createdBy ?? null,
        }
        return { ok: true, viewerUrl: await links.mint(record, account) }
      },
    }),
    // A browser gets the page, the application the record.
    'GET /share/:token': route({
      needs: 'nobody',
      run: async (asked) => {
        if (!/text\/html/.test(asked.request.headers.accept ?? '')) return `{"ok":true,"record":${await links.read(token(asked))}}`
        service.limits.page(asked.address)
        return pages.link(token(asked))
      },
    }),
    'POST /share/invite': route({
      takes: { token: text(), email },
      needs: ['share', 'link', ({ body }) => body.token],
      run: async ({ account, body }) => {
        service.limits.request(`mails of ${account}`, 0.05, 50)
        return { ok: true, ...(await links.invite(body.token, body.email, account)) }
      },
    }),
    'GET /share/recipients': route({
      needs: 'self',
      run: async ({ account, search }) => {
        const tokens = (search.get('tokens') ?? '').split(',').filter(Boolean).slice(0, 1000)
        return { ok: true, byToken: await links.recipients(tokens, account) }
      },
    }),
    'PUT /share/:token/blob': route({
      needs: ['write', 'link', token],
      run: async (asked) => {
        await files.keep(asked.request, { scope: fileScope(token(asked)), id: 'blob', ...describedIn(asked.search) })
        return { ok: true }
      },
    }),
    'GET /share/:token/blob': route({
      needs: 'nobody',
      run: async (asked) => {
        await links.read(token(asked))
        return files.reply(fileScope(token(asked)), 'blob')
      },
    }),
    // The application ends links and live desks at one address.
    'DELETE /share/:token': route({
      takes: { makerKey: maybe(text()) },
      needs: 'nobody',
      visitors: true,
      run: async (asked) => {
        const isLive = asked.account && (await actionsOf(query, asked.account, 'liveDesk', token(asked)))
        if (isLive) await liveDesks.remove(token(asked))
        else {
          const hasKey = await links.isMadeWith(token(asked), asked.body.makerKey ?? '')
          if (!hasKey) await demand(query, asked.account, 'write', 'link', token(asked))
          await links.revoke(token(asked))
        }
        return { ok: true }
      },
    }),

    'POST /shares/ephemeral': route({
      takes: { rootId: text(), title: text(1000), bundle: raw, expiresAt: maybe(whole) },
      needs: 'self',
      most: MOST_DESK,
      run: async ({ account, body }) => ({
        ok: true,
        share: await usableDesks.create(account, { ...body, expiresAt: later(body.expiresAt) }),
      }),
    }),
    'GET /shares/ephemeral': route({
      needs: 'self',
      run: async (asked) => ({ ok: true, shares: await usableDesks.list(asked.account, root(asked)) }),
    }),
    'PUT /shares/ephemeral/:token': route({
      takes: { title: text(1000), bundle: raw },
      needs: ['write', 'usableDesk', token],
      most: MOST_DESK,
      run: async (asked) => ({ ok: true, share: await usableDesks.update(token(asked), asked.body) }),
    }),
    'DELETE /shares/ephemeral/:token': route({
      needs: ['write', 'usableDesk', token],
      run: async (asked) => {
        await usableDesks.remove(token(asked))
        return { ok: true }
      },
    }),
    'GET /shares/handoff/:id': route({
      needs: 'self',
      run: async ({ account, params }) => ({ ok: true, ...(await usableDesks.handOver(params.id ?? '', account)) }),
    }),

    'POST /shares/desks': route({
      takes: { deskId: text(), fromHandle: maybe(text()) },
      needs: 'self',
      run: async ({ account, body }) => ({
        ok: true,
        token: await liveDesks.create(account, { ...body, fromHandle: body.fromHandle ?? '' }),
      }),
    }),
    'PUT /shares/desks/:token/projection': route({
      takes: {
        title: maybe(text(1000)),
        widgets: listOf(json, 20_000),
        bounds: json,
        links: json,
        version: json,
        schema: json,
        deskId: json,
        publishedAt: json,
        assets: json,
      },
      needs: ['write', 'liveDesk', token],
      run: async (asked) => {
        const base = Number(/\d+/.exec(asked.request.headers['if-match'] ?? '')?.[0] ?? Number.NaN)
        if (Number.isNaN(base))
          throw new Refusal(412, 'A newer version was published elsewhere.', { revision: (await liveDesks.revision(token(asked))) ?? 0 })
        return { ok: true, revision: await liveDesks.publish(token(asked), base, JSON.stringify(asked.body)) }
      },
    }),
    'PUT /shares/desks/:token/bundle': route({
      takes: { bundle: raw },
      needs: ['write', 'liveDesk', token],
      most: MOST_DESK,
      run: async (asked) => ({ ok: true, bundleUpdatedAt: await liveDesks.setBundle(token(asked), asked.body.bundle) }),
    }),
    'PUT /shares/desks/:token/assets/:asset': route({
      needs: ['write', 'liveDesk', token],
      run: async (asked) => {
        const { type, ...described } = describedIn(asked.search)
        // A drawing or a page from a desk would run its scripts under our address.
        if (!/^(image\/(?!svg)|audio\/|video\/|application\/pdf|text\/plain)/.test(type))
          throw new Refusal(415, 'This kind of file cannot be shown on a page.')
        await files.keep(asked.request, {
          scope: assetScope(token(asked)),
          id: asked.params.asset ?? '',
          ...described,
          type: type.split(';')[0] ?? '',
          most: MOST_ASSET,
        })
        return { ok: true }
      },
    }),
    'POST /shares/desks/:token/pause': route({
      takes: { paused: flag },
      needs: ['write', 'liveDesk', token],
      run: async (asked) => {
        await liveDesks.pause(token(asked), asked.body.paused)
        return { ok: true }
      },
    }),
  }
}

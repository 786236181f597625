// Desks published as pages that follow their desk while it changes.
import { accountsOf, nameOf } from '../accounts/accounts.ts'
import { perService } from '../context.ts'
import { Refusal } from '../rights.ts'
import { hashToken, newToken } from '../secrets.ts'

interface LiveDeskRow {
  maker: string
  projection: string | null
  revision: number
  published_at: number | null
  has_copy: boolean
}
export const assetScope = (token: string) => `live:${hashToken(token).toString('base64url')}`

export const liveDesksOf = perService((service) => {
  const { query, files, secrets } = service
  return {
    /** A desk has one page, from whichever device it is published: a second one would stay public with nobody to end it. */
    async create(account: string, { deskId, fromHandle }: { deskId: string; fromHandle: string }): Promise<string> {
      const token = newToken()
      const [row] = await query<{ sealed: string }>(
        `insert into live_desks (token, sealed, maker, desk, from_handle, created_at) values ($1, $2, $3, $4, $5, $6)
         on conflict (maker, desk) do update set from_handle = excluded.from_handle returning sealed`,
        [hashToken(token), secrets.seal(token), account, deskId, fromHandle, Date.now()],
      )
      return secrets.open(row?.sealed ?? '')
    },
    /** Only on top of the revision that the window knows: two devices would otherwise take turns in undoing each other. */
    async publish(token: string, base: number, projection: string): Promise<number> {
      const [row] = await query<{ revision: number }>(
        `update live_desks set projection = $3, revision = revision + 1, published_at = $4 where token = $1 and revision = $2 and not paused returning revision`,
        [hashToken(token), base, projection, Date.now()],
      )
      if (row) return row.revision
      const [known] = await query<{ revision: number; paused: boolean }>('select revision, paused from live_desks where token = $1', [
        hashToken(token),
      ])
      if (known?.paused) throw new Refusal(409, 'Publishing is paused for this desk.')
      throw new Refusal(412, 'A newer version was published elsewhere.', { revision: known?.revision ?? 0 })
    },
    async setBundle(token: string, bundle: string): Promise<number> {
      const now = Date.now()
      await query('update live_desks set bundle = $2, bundle_at = $3 where token = $1', [hashToken(token), bundle, now])
      return now
    },
    pause: async (token: string, paused: boolean) =>
      void (await query('update live_desks set paused = $2 where token = $1', [hashToken(token), paused])),
    async remove(token: string): Promise<void> {
      await query('delete from live_desks where token = $1', [hashToken(token)])
      await files.removeAll(assetScope(token))
    },
    async revision(token: string): Promise<number | null> {
      const [row] = await query<{ revision: number }>('select revision from live_desks where token = $1', [hashToken(token)])
      return row?.revision ?? null
    },
    /** What a visitor takes along: the desk as it was last sent whole. */
    async copy(token: string) {
      const [row] = await query<{ title: string; bundle: string }>(
        `select coalesce(projection::json ->> 'title', '') as title, bundle from live_desks where token = $1 and bundle is not null`,
        [hashToken(token)],
      )
      return row ?? null
    },
    async shown(token: string) {
      const [row] = await query<LiveDeskRow>(
        'select maker, projection, revision, published_at, bundle is not null as has_copy from live_desks where token = $1',
        [hashToken(token)],
      )
      if (!row) return null
      return {
        revision: row.revision,
        at: row.published_at,
        hasCopy: row.has_copy,
        projection: row.projection ?? 'null',
        from: nameOf(await accountsOf(service).personOf(row.maker)),
      }
    },
  }
})

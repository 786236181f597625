// Whole desks behind a link: shown in a browser, and handed to the application of whoever wants to keep one.
import type { UsableDesk } from '../../shared/service/sharing.ts'
import { accountsOf, nameOf } from '../accounts/accounts.ts'
import { perService } from '../context.ts'
import { Refusal } from '../rights.ts'
import { hashToken, newToken } from '../secrets.ts'
import { liveDesksOf } from './liveDesks.ts'

const DESK = `root as "rootId", title, octet_length(bundle) as "sizeBytes", created_at as "createdAt", updated_at as "updatedAt",
  expires_at as "expiresAt", opens, last_opened_at as "lastOpenedAt"`
/** A token has 24 bytes, so 32 letters; the rest tells the copies apart that people take. */
const TOKEN_LETTERS = 32
const ALIVE = '(expires_at is null or expires_at > $2)'

type Row = Omit<UsableDesk, 'token'> & { sealed: string }
export const usableDesksOf = perService((service) => {
  const { query, secrets } = service
  const deskOf = ({ sealed, ...desk }: Row): UsableDesk => ({ token: secrets.open(sealed), ...desk })
  async function shown(token: string) {
    const [row] = await query<{ title: string; bundle: string; maker: string; updated: number }>(
      `select title, bundle, maker, updated_at as updated from usable_desks where token = $1 and ${ALIVE}`,
      [hashToken(token), Date.now()],
    )
    return row ?? null
  }

  return {
    async create(account: string, desk: { rootId: string; title: string; bundle: string; expiresAt: number | null }): Promise<UsableDesk> {
      const token = newToken()
      const [row] = await query<Row>(
        `insert into usable_desks (token, sealed, maker, root, title, bundle, created_at, updated_at, expires_at)
         values ($1, $2, $3, $4, $5, $6, $7, $7, $8) returning sealed, ${DESK}`,
        [hashToken(token), secrets.seal(token), account, desk.rootId, desk.title, desk.bundle, Date.now(), desk.expiresAt],
      )
      return deskOf(row as Row)
    },
    async update(token: string, { title, bundle }: { title: string; bundle: string }): Promise<UsableDesk> {
      const [row] = await query<Row>(
        `update usable_desks set title = $3, bundle = $4, updated_at = $2 where token = $1 and ${ALIVE} returning sealed, ${DESK}`,
        [hashToken(token), Date.now(), title, bundle],
      )
      if (!row) throw new Refusal(404, 'This link has ended. Make a new one.')
      return deskOf(row)
    },
    async list(account: string, root: string): Promise<UsableDesk[]> {
      const rows = await query<Row>(
        `select sealed, ${DESK} from usable_desks where maker = $1 and ${ALIVE} and ($3 = '' or root = $3) order by created_at desc`,
        [account, Date.now(), root],
      )
      return rows.map(deskOf)
    },
    remove: async (token: string) => void (await query('delete from usable_desks where token = $1', [hashToken(token)])),

    shown,
    async open(token: string) {
      const desk = await shown(token)
      if (!desk) return null
      await query('update usable_desks set opens = opens + 1, last_opened_at = $2 where token = $1', [hashToken(token), Date.now()])
      return { title: desk.title, bundle: desk.bundle, at: desk.updated, from: nameOf(await accountsOf(service).personOf(desk.maker)) }
    },
    newHandoff: (token: string) => token + newToken(12),
    /** One copy goes to one account: the link that an application was opened with may lie about. */
    async handOver(id: string, account: string) {
      const token = id.slice(0, TOKEN_LETTERS)
      const desk = (await shown(token)) ?? (await liveDesksOf(service).copy(token))
      if (!desk || id.length <= TOKEN_LETTERS) throw new Refusal(410, 'This shared desk has expired.')
      await query('insert into handoffs values ($1, $2, $3) on conflict do nothing', [hashToken(id), account, Date.now()])
      const [taken] = await query<{ account: string }>('select account from handoffs where id = $1', [hashToken(id)])
      if (taken?.account !== account) throw new Refusal(409, 'This desk was already added to a different account.')
      return { title: desk.title, bundle: desk.bundle }
    },
  }
})

// Who is there and what they work on, for those they have an organisation, a conversation or a desk in common with.
import type { PresencePeer, PresenceStatus } from '../../shared/service/people.ts'
import { accountsOf, PERSON } from '../accounts/accounts.ts'
import { accountRoom, perService } from '../context.ts'
import type { Window } from '../sockets.ts'

export interface Said {
  status: PresenceStatus
  workingOn?: string | undefined
  location?: { kind: 'desk'; id: string } | undefined
  visible?: boolean | undefined
}
/** Several windows are one person, with what was said last. Whoever leaves a desk at one computer may still be on it at another. */
const LATEST = `select distinct on (p.account) p.account, p.status, p.working_on, p.visible, p.updated_at, coalesce(p.location, (
    select o.location from present o where o.account = p.account and o.status <> 'offline' and o.visible and o.location is not null
    order by o.updated_at desc limit 1)) as location from present p where p.status is not null`
/** Of the account $1. */
const OTHERS = `select account from peers_of($1) union select o.account from desk_people m join desk_people o on o.root = m.root
  where m.account = $1 and o.account <> $1`
const PEER = `${PERSON}, p.status, p.working_on as "workingOn", p.location::json as location, p.updated_at as "updatedAt"`

export const presenceOf = perService((service) => {
  const { query, tell } = service
  const othersOf = async (account: string) => (await query<{ account: string }>(OTHERS, [account])).map((row) => row.account)
  const offline = async (account: string) => ({
    ...(await accountsOf(service).personOf(account)),
    status: 'offline',
    workingOn: null,
    location: null,
    updatedAt: Date.now(),
    online: false,
  })
  async function announce(account: string) {
    const [peer] = await query<PresencePeer>(
      `select ${PEER} from (${LATEST} and p.account = $1 order by p.account, p.updated_at desc) p join accounts a on a.id = p.account
       where p.visible and p.status <> 'offline'`,
      [account],
    )
    tell((await othersOf(account)).map(accountRoom), 'presenceUpdate', peer ? { ...peer, online: true } : await offline(account))
  }
  const peersOf = (account: string) =>
    query<PresencePeer>(
      `select ${PEER} from (${LATEST} and p.account in (${OTHERS}) order by p.account, p.updated_at desc) p
         join accounts a on a.id = p.account where p.visible and p.status <> 'offline'`,
      [account],
    )
  const showPeers = async (account: string) => tell(accountRoom(account), 'presenceSnapshot', { peers: await peersOf(account) })
  return {
    announce,
    /** Somebody has come to new people: both sides see at once who is there. */
    async meet(account: string) {
      await announce(account)
      await showPeers(account)
    },
    /** Takes somebody out of something. Whoever has nothing else in common with them no longer sees whether they are there. */
    async part(account: string, leave: () => Promise<unknown>) {
      const before = await othersOf(account)
      await leave()
      const still = new Set(await othersOf(account))
      const left = before.filter((other) => !still.has(other))
      if (!left.length) return
      tell(left.map(accountRoom), 'presenceUpdate', await offline(account))
      await showPeers(account)
    },
    async say(window: Window, { status, workingOn, location, visible = true }: Said) {
      await query('update present set status = $2, working_on = $3, location = $4, visible = $5, updated_at = $6 where window_id = $1', [
        window.id,
        status,
        workingOn ?? null,
        location ? JSON.stringify(location) : null,
        visible,
        Date.now(),
      ])
      await announce(window.account)
    },
    async leave(window: Window) {
      await query('update present set status = null where window_id = $1', [window.id])
      await announce(window.account)
    },
    peers: peersOf,
  }
})

// Desks that several people work on: who they are, and how a desk becomes a shared one.
import type { DeskAccess } from '../../shared/service/sharing.ts'
import { accountsOf, emailFor, nameOf, PERSON } from '../accounts/accounts.ts'
import { accountRoom, perService } from '../context.ts'
import type { Query } from '../database.ts'
import { areInTouch, askToBeInTouch } from '../messages/contactRequests.ts'
import { conversationsOf } from '../messages/conversations.ts'
import { joinDeskConversation, leaveDeskConversation } from '../messages/deskConversation.ts'
import { presenceOf } from '../people/presence.ts'
import { demand, Refusal } from '../rights.ts'

type Permission = 'edit' | 'view'
export interface Invite {
  accountId?: string | undefined
  email?: string | undefined
  permission: Permission
}
export interface Invitation {
  root: string
  role: string
}
/** A desk without other people is listed no more; its owner still gets what the last of them did. An inherited one lies nowhere else. */
const IS_SHARED = `(p.inherited or exists (select from desk_people o where o.root = p.root and o.account <> p.account)
  or exists (select from desk_invitations i where i.root = p.root))`

/** Whoever knows the id of somebody's own desk could otherwise share it with them, and their devices would send it there. */
const isOwnDesk = async (query: Query, root: string, account: string): Promise<boolean> =>
  (await query(`select 1 from items where scope = 'acct:' || $2 and id = $1 and kind = 'node' and not deleted`, [root, account])).length > 0

export const deskPeopleOf = perService((service) => {
  const { query, database, rejoin } = service

  async function access(root: string, account: string): Promise<DeskAccess> {
    const people = await query<{
      accountId: string
      handle: string
      firstName: string | null
      lastName: string | null
      email: string
      role: string
    }>(
      `select ${PERSON}, ${emailFor('$2')}, p.role from desk_people p join accounts a on a.id = p.account where p.root = $1 and a.closed_at is null order by p.since`,
      [root, account],
    )
    const pending = await query<DeskAccess['pending'][number]>(
      'select email, role as permission from desk_invitations where root = $1 order by email',
      [root],
    )
    const grants = people
      .filter(({ role }) => role !== 'owner')
      .map((person) => ({
        accountId: person.accountId,
        name: nameOf(person),
        handle: person.handle,
        email: person.email,
        permission: person.role as Permission,
      }))
    return { owner: people.find(({ role }) => role === 'owner')?.accountId ?? account, grants, pending }
  }

  /**
   * Whoever knows an id would otherwise take the desk: it must be an item that the caller may write, and nobody else's.
   * From then on its owner decides, which is asked behind the lock: two may share one desk at the same moment. True for the first time.
   */
  async function makeShared(within: Query, root: string, account: string): Promise<boolean> {
    const [shared] = await within(`select 1 from desk_people where root = $1`, [root])
    if (shared) {
      await demand(within, account, 'share', 'desk', root)
      return false
    }
    const [own] = await within(
      `select 1 from items where id = $1 and kind = 'node' and not deleted and (scope = 'acct:' || $2
         or scope in (select 'org:' || org from members where account = $2 and role <> 'guest'))`,
      [root, account],
    )
    if (!own) throw new Refusal(404, 'This desk has not been synced yet. Try again in a moment.')
    await within(`insert into desk_people values ($1, $2, 'owner', next_rev('desks'))`, [root, account])
    return true
  }

  /**
   * One that lies in the own workspace as well is none of an organisation's. While a desk is shared it lies in neither, and any member could
   * put its id into the organisation: then it has to have been the organisation's before, or its owner has brought it there.
   */
  async function noteOrganisation(within: Query, root: string, account: string, isFirst: boolean) {
    const [before] = await within<{ org: string }>('delete from org_desks where root = $1 returning org', [root])
    if (!(await isOwnDesk(within, root, account)))
      await within(
        `insert into org_desks select i.id, m.org from members m join items i on i.scope = 'org:' || m.org and i.id = $1 and not i.deleted
         where m.account = $2 and m.role <> 'guest' and ($3 or m.org = $4 or i.maker = $2) limit 1`,
        [root, account, isFirst, before?.org ?? null],
      )
  }

  return {
    access,
    async share(root: string, account: string, invites: Invite[]): Promise<DeskAccess> {
      const people: { id: string; email: string | undefined; permission: Permission }[] = []
      const addresses: { email: string; permission: Permission }[] = []
      const joined: string[] = []
      const asked: string[] = []
      for (const { accountId, email, permission } of invites) {
        const found = email ? await accountsOf(service).byEmail(email, true) : null
        if (accountId || found) people.push({ id: accountId ?? found?.id ?? '', email, permission })
        else if (email) addresses.push({ email, permission })
      }
      const changed: string[] = []
      let isNew = false
      await database.transaction(async (within) => {
        await within(`select pg_advisory_xact_lock(hashtext('desk ' || $1))`, [root])
        const isFirst = await makeShared(within, root, account)
        const [shared] = await within(`select 1 from desk_people p where root = $1 and role = 'owner' and ${IS_SHARED}`, [root])
        // What lies here from an earlier sharing is older than the desk, which comes anew as a whole.
        if (!shared) {
          await within(`update desk_people set since = next_rev('desks') where root = $1 and role = 'owner'`, [root])
          await within(`delete from items where scope = 'desk:' || $1`, [root])
          await noteOrganisation(within, root, account, isFirst)
        }
        isNew = !shared
        for (const { id, email, permission } of people) {
          const known = await within('select 1 from accounts where id = $1 and closed_at is null', [id])
          if (!known.length) throw new Refusal(404, 'This person has no account any more.')
          if (id !== account && (await isOwnDesk(within, root, id)))
            throw new Refusal(409, 'This desk stands in the own workspace of somebody you invite already.')
          // Nobody has a desk put into their workspace by a stranger.
          if (id !== account && !(await areInTouch(within, account, id))) {
            if (!email) throw new Refusal(403, 'You have not been in touch with this person yet. Invite them by their email address.')
            addresses.push({ email, permission })
            asked.push(id)
            continue
          }
          const [row] = await within<{ was_there: boolean }>(
            `insert into desk_people values ($1, $2, $3, next_rev('desks'))
             on conflict (root, account) do update set role = excluded.role where desk_people.role <> 'owner' returning xmax <> 0 as was_there`,
            [root, id, permission],
          )
          if (row?.was_there) changed.push(id)
          joined.push(id)
          await within('delete from desk_invitations i using accounts a where i.root = $1 and a.id = $2 and i.email = a.email', [root, id])
        }
        for (const { email, permission } of addresses) {
          await within('insert into desk_invitations values ($1, $2, $3) on conflict (root, email) do update set role = excluded.role', [
            root,
            email,
            permission,
          ])
          const to = (await accountsOf(service).byEmail(email, true))?.id ?? null
          await askToBeInTouch(within, account, { to, email })
        }
      })
      // Before anybody can have sent new ones: the owner's devices begin after this answer.
      if (isNew) await service.files.removeAll(`desk:${root}`)
      rejoin(...changed)
      await joinDeskConversation(service, root)
      await Promise.all(joined.map((id) => presenceOf(service).meet(id)))
      service.tell(joined.map(accountRoom), 'sharedWorkspaceChanged', { rootId: root })
      conversationsOf(service).refresh(asked)
      return access(root, account)
    },
    /** Those who were invited and have said yes. */
    async letIn(within: Query, account: string, invitations: Invitation[]) {
      for (const { root, role } of invitations)
        if (!(await isOwnDesk(within, root, account)))
          await within(`insert into desk_people values ($1, $2, $3, next_rev('desks')) on conflict do nothing`, [root, account, role])
    },
    async welcome(account: string, invitations: Invitation[]) {
      for (const { root } of invitations) {
        await joinDeskConversation(service, root)
        service.tell(accountRoom(account), 'sharedWorkspaceChanged', { rootId: root })
      }
      if (invitations.length) await presenceOf(service).meet(account)
    },
    async remove(root: string, who: { accountId?: string | null; email?: string | null }) {
      if (who.email) await query('delete from desk_invitations where root = $1 and email = $2', [root, who.email.trim().toLowerCase()])
      if (who.accountId) {
        const { accountId } = who
        let gone: unknown[] = []
        await presenceOf(service).part(accountId, async () => {
          await leaveDeskConversation(service, root, accountId)
          gone = await query(`delete from desk_people where root = $1 and account = $2 and role <> 'owner' returning 1`, [root, accountId])
        })
        if (gone.length) rejoin(accountId)
      }
    },
    /** What every pull of shared desks says beside the rows. */
    async listed(account: string) {
      const desks = await query<{
        root: string
        role: string
        inherited: boolean
        begun: number
        handle: string | null
        firstName: string | null
        lastName: string | null
      }>(
        `select p.root, p.role, p.inherited, a.handle, a.first_name as "firstName", a.last_name as "lastName",
           case when o.inherited then 0 else coalesce(o.since, 0) end as begun from desk_people p
           left join desk_people o on o.root = p.root and o.role = 'owner' left join accounts a on a.id = o.account
         where p.account = $1 and ${IS_SHARED}`,
        [account],
      )
      return {
        roots: desks.map(({ root }) => root),
        owned: desks.filter(({ role }) => role === 'owner').map(({ root }) => root),
        inherited: desks.filter(({ inherited }) => inherited).map(({ root }) => root),
        // An heir got in long after it began.
        begun: Object.fromEntries(desks.map(({ root, begun }) => [root, begun])),
        ownerHandles: Object.fromEntries(desks.map(({ root, handle }) => [root, handle ?? ''])),
        ownerNames: Object.fromEntries(
          desks.map(({ root, handle, inherited: _, begun: __, ...owner }) => [root, handle ? nameOf({ ...owner, handle }) : '']),
        ),
      }
    },
  }
})

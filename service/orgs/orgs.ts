// Organisations and their people, as their members see them.
import { randomUUID } from 'node:crypto'
import type {
  MapPerson,
  MemberProfile,
  Office,
  Organisation,
  OrganisationAnswer,
  OrgMember,
  OrgRole,
  PeopleMapData,
} from '../../shared/service/orgs.ts'
import { accountsOf, nameOf, PERSON } from '../accounts/accounts.ts'
import { accountRoom, perService } from '../context.ts'
import { areInTouch } from '../messages/contactRequests.ts'
import { conversationsOf } from '../messages/conversations.ts'
import { presenceOf } from '../people/presence.ts'
import { Refusal } from '../rights.ts'
import { passToOrganisations } from './heirs.ts'

/** Everybody has an address there, so it says nothing about who belongs together. */
const PUBLIC_MAIL =
  /^(gmail|googlemail|outlook|hotmail|live|msn|yahoo|ymail|icloud|me|mac|aol|gmx|web|proton|protonmail|fastmail|zoho|mail|hey)\.[a-z.]+$/
const DEFAULT_HOURS = { start: 9, end: 17 }
const OFFICE = `id, name, kind, city, lat, lng, tz_offset as "tzOffsetMin", accent, work_start as "workStart", work_end as "workEnd"`

export const orgsOf = perService((service) => {
  const { query, database, rejoin, tell } = service

  const listOf = (account: string, org: string | null = null) =>
    query<Organisation>(
      `select o.id, o.name, false as personal, m.role, o.domain, (select count(*)::int from members p join accounts a on a.id = p.account
         where p.org = o.id and a.closed_at is null) as "memberCount"
       from members m join orgs o on o.id = m.org where m.account = $1 and ($2::text is null or o.id = $2) order by o.created_at`,
      [account, org],
    )
  const officesOf = (org: string) => query<Office>(`select ${OFFICE} from offices where org = $1 order by name`, [org])
  const membersOf = async (org: string): Promise<OrgMember[]> => {
    const rows = await query<Omit<OrgMember, 'name'>>(
      `select ${PERSON}, a.email, m.role from members m join accounts a on a.id = m.account
       where m.org = $1 and a.closed_at is null order by a.first_name nulls last, a.handle`,
      [org],
    )
    return rows.map((row) => ({ ...row, name: nameOf(row) }))
  }
  const profilesOf = (org: string) =>
    query<MemberProfile & { hasPhoto: boolean }>(
      `select org as "orgId", account as "accountId", title, department, office as "officeId", manager as "managerAccountId",
         work_start as "workStart", work_end as "workEnd", has_photo as "hasPhoto" from members where org = $1`,
      [org],
    )

  /** Someone who may look after an organisation does not thereby rule over its owners. */
  async function demandOver(org: string, by: string, account: string, role?: OrgRole) {
    const roles = await query<{ account: string; role: OrgRole }>(
      'select account, role from members where org = $1 and account in ($2, $3)',
      [org, by, account],
    )
    const roleOf = (one: string) => roles.find((row) => row.account === one)?.role
    if (!roleOf(account)) throw new Refusal(404, 'This person is not in the organisation.')
    if (by !== account && roleOf(by) !== 'owner' && roleOf(by) !== 'admin') throw new Refusal(403, 'Only an owner or an admin can do this.')
    if (roleOf(by) !== 'owner' && (role === 'owner' || (roleOf(account) === 'owner' && by !== account)))
      throw new Refusal(403, 'Only an owner can change who owns the organisation.')
  }
  /** Runs in the transaction that takes an owner away, so that two who leave at once do not both go. */
  async function changeOwners(org: string, change: (within: typeof query) => Promise<unknown>) {
    await database.transaction(async (within) => {
      await within('select 1 from orgs where id = $1 for update', [org])
      await change(within)
      const owners = await within(`select 1 from members where org = $1 and role = 'owner'`, [org])
      const members = await within('select 1 from members where org = $1', [org])
      if (!owners.length && members.length) throw new Refusal(409, 'An organisation needs an owner. Make another member an owner first.')
    })
  }

  /** Lists of members that are open follow. */
  async function tellPeople(org: string) {
    const people = await query<{ account: string }>('select account from members where org = $1', [org])
    tell(
      people.map(({ account }) => accountRoom(account)),
      'orgPeopleChanged',
      { orgId: org },
    )
  }

  async function join(org: string, account: string, role: string) {
    await query(`insert into members (org, account, role, since) values ($1, $2, $3, next_rev('org:' || $1)) on conflict do nothing`, [
      org,
      account,
      role,
    ])
    tell(accountRoom(account), 'orgWorkspaceChanged', { orgId: org })
    await tellPeople(org)
    await presenceOf(service).meet(account)
  }

  return {
    tellPeople,
    list: (account: string) => listOf(account),
    async create(account: string, name: string): Promise<string> {
      const { email, verified_at: verified } = await accountsOf(service).byId(account)
      const domain = email.split('@')[1] ?? ''
      const id = randomUUID()
      await database.transaction(async (within) => {
        await within('insert into orgs values ($1, $2, $3, null, $4)', [
          id,
          name,
          verified && !PUBLIC_MAIL.test(domain) ? domain : null,
          Date.now(),
        ])
        await within(`insert into members (org, account, role, since) values ($1, $2, 'owner', next_rev('org:' || $1))`, [id, account])
      })
      return id
    },
    async read(org: string, account: string): Promise<OrganisationAnswer> {
      const [[mine], members, profiles, offices, invited] = await Promise.all([
        listOf(account, org),
        membersOf(org),
        profilesOf(org),
        officesOf(org),
        query<{ email: string; role: OrgRole }>('select email, role from invitations where org = $1 order by email', [org]),
      ])
      const shown = profiles.map(({ hasPhoto: _, ...profile }) => profile)
      return { ok: true, org: mine as Organisation, members, profiles: shown, offices, invited }
    },
    /** Whoever is in touch with the one who invites them joins at once; others find the invitation in their inbox. */
    async invite(org: string, by: string, { email, role }: { email: string; role: 'member' | 'guest' }) {
      const found = await accountsOf(service).byEmail(email, true)
      const known = found && (await query('select 1 from members where org = $1 and account = $2', [org, found.id]))
      if (known?.length) throw new Refusal(409, 'This person is in the organisation already.')
      if (found && (await areInTouch(query, by, found.id))) {
        await join(org, found.id, role)
        return { added: true, asked: false }
      }
      await query(
        `insert into invitations (org, email, role, by, at) values ($1, $2, $3, $4, $5)
         on conflict (org, email) do update set role = excluded.role, by = excluded.by, at = excluded.at`,
        [org, email, role, by, Date.now()],
      )
      if (found) conversationsOf(service).refresh([found.id])
      return { added: false, asked: found !== undefined }
    },
    async answerInvitation(org: string, account: string, isWelcome: boolean) {
      const [invitation] = await query<{ role: string }>(
        `delete from invitations i using accounts a where i.org = $1 and a.id = $2 and a.verified_at is not null and i.email = a.email
         returning i.role`,
        [org, account],
      )
      if (!isWelcome) return
      if (!invitation) throw new Refusal(404, 'This invitation has been taken back.')
      await join(org, account, invitation.role)
    },
    async setRole(org: string, by: string, account: string, role: OrgRole) {
      await demandOver(org, by, account, role)
      await changeOwners(org, (within) =>
        // Anew: a guest who becomes a member has received none of the rows.
        within(
          `update members set role = $3, since = case when role = 'guest' then next_rev('org:' || $1) else since end where org = $1 and account = $2`,
          [org, account, role],
        ),
      )
      await tellPeople(org)
      rejoin(account)
    },
    async remove(org: string, by: string, account: string) {
      await demandOver(org, by, account)
      let passed: { root: string; heir: string }[] = []
      const leave = () =>
        changeOwners(org, async (within) => {
          passed = (await passToOrganisations(within, account, org)).desks
          await within('delete from document_people p using live_documents d where d.id = p.document and d.org = $1 and p.account = $2', [
            org,
            account,
          ])
          // Whoever goes last keeps what nobody else can take over.
          await within(
            `delete from desk_people p using org_desks o where o.root = p.root and o.org = $1 and p.account = $2 and p.role <> 'owner'`,
            [org, account],
          )
          await within('delete from members where org = $1 and account = $2', [org, account])
          await within('update members set manager = null where org = $1 and manager = $2', [org, account])
          await within('delete from group_members g using groups where g."group" = groups.id and groups.org = $1 and g.account = $2', [
            org,
            account,
          ])
          await within(
            `delete from conversation_people p using conversations c where c.id = p.conversation and p.account = $2
               and (c.org = $1 or c.object in (select 'desk:' || root from org_desks where org = $1))`,
            [org, account],
          )
        })
      await presenceOf(service).part(account, leave)
      for (const { root, heir } of passed) tell(accountRoom(heir), 'sharedWorkspaceChanged', { rootId: root })
      await tellPeople(org)
      rejoin(account)
    },

    async setProfile(org: string, account: string, profile: Partial<Omit<MemberProfile, 'orgId' | 'accountId'>>) {
      const columns = {
        title: 'title',
        department: 'department',
        officeId: 'office',
        managerAccountId: 'manager',
        workStart: 'work_start',
        workEnd: 'work_end',
      } as const
      if (profile.managerAccountId) {
        const [loop] = await query(
          `with recursive above (account) as (select $3::text union select m.manager from above join members m on m.org = $1 and m.account = above.account)
           select 1 from above where account = $2`,
          [org, account, profile.managerAccountId],
        )
        if (loop) throw new Refusal(409, 'This person reports to them already, so the line would be a circle.')
        const [member] = await query('select 1 from members where org = $1 and account = $2', [org, profile.managerAccountId])
        if (!member) throw new Refusal(400, 'The manager is not in the organisation.')
      }
      if (profile.officeId && !(await query('select 1 from offices where org = $1 and id = $2', [org, profile.officeId])).length)
        throw new Refusal(400, 'This office does not exist any more.')
      for (const [field, column] of Object.entries(columns)) {
        const value = profile[field as keyof typeof columns]
        if (value !== undefined) await query(`update members set ${column} = $3 where org = $1 and account = $2`, [org, account, value])
      }
      await tellPeople(org)
    },

    async peopleMap(org: string): Promise<PeopleMapData> {
      const [offices, members, profiles, lines] = await Promise.all([
        officesOf(org),
        membersOf(org),
        profilesOf(org),
        query<{ account: string; toAccountId: string; kind: MapPerson['relationships'][number]['kind'] }>(
          'select account, target as "toAccountId", kind from dotted_lines where org = $1',
          [org],
        ),
      ])
      const profileOf = new Map(profiles.map((profile) => [profile.accountId, profile]))
      const officeOf = new Map(offices.map((office) => [office.id, office]))
      const people = members.map(({ accountId, handle, firstName, lastName, role }): MapPerson => {
        const profile = profileOf.get(accountId)
        const office = officeOf.get(profile?.officeId ?? '')
        return {
          accountId,
          handle,
          firstName,
          lastName,
          role,
          photoUrl: profile?.hasPhoto ? `/orgs/${org}/members/${accountId}/photo` : null,
          title: profile?.title ?? null,
          department: profile?.department ?? null,
          officeId: office?.id ?? null,
          managerAccountId: members.some((member) => member.accountId === profile?.managerAccountId)
            ? (profile?.managerAccountId ?? null)
            : null,
          city: office?.city ?? null,
          lat: office?.lat ?? null,
          lng: office?.lng ?? null,
          tzOffsetMin: office?.tzOffsetMin ?? null,
          workWindow: {
            start: profile?.workStart ?? office?.workStart ?? DEFAULT_HOURS.start,
            end: profile?.workEnd ?? office?.workEnd ?? DEFAULT_HOURS.end,
          },
          relationships: lines.filter((line) => line.account === accountId).map(({ toAccountId, kind }) => ({ toAccountId, kind })),
        }
      })
      return { orgId: org, defaultHours: DEFAULT_HOURS, offices, people }
    },
  }
})

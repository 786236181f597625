// What somebody made for an organisation is the organisation's: when they go, it goes on under one of its owners.
import type { Query } from '../database.ts'

const HEIRS = `select distinct on (m.org) m.org, m.account from members m join accounts a on a.id = m.account and a.closed_at is null
  where m.role = 'owner' and m.account <> $1 and ($2::text is null or m.org = $2) order by m.org, m.since`

/** Documents and desks of one organisation, or of all. */
export async function passToOrganisations(within: Query, account: string, org: string | null = null) {
  const documents = await within<{ title: string; name: string }>(
    `with heirs as (${HEIRS}),
     passed as (update live_documents d set owner = heirs.account, inherited = true from heirs where d.owner = $1 and d.org = heirs.org
       returning d.id, d.title, d.owner),
     gone as (delete from document_people p using passed where p.document = passed.id and p.account = passed.owner)
     select passed.title, a.handle as name from passed join accounts a on a.id = passed.owner`,
    [account, org],
  )
  const desks = await within<{ root: string; heir: string }>(
    `with heirs as (${HEIRS}) select p.root, heirs.account as heir from desk_people p join org_desks o on o.root = p.root join heirs on heirs.org = o.org
     where p.account = $1 and p.role = 'owner'`,
    [account, org],
  )
  for (const { root, heir } of desks) {
    await within(`update desk_people set role = 'edit' where root = $1 and account = $2`, [root, account])
    await within(
      `insert into desk_people (root, account, role, since, inherited) values ($1, $2, 'owner', next_rev('desks'), true)
       on conflict (root, account) do update set role = 'owner', inherited = true`,
      [root, heir],
    )
  }
  return { documents, desks }
}

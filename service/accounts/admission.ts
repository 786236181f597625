// Access that was given to an e-mail address waits until an account has proved that the address is its own.
import { accountRoom, type Service } from '../context.ts'
import { DESKS_OF_REQUEST } from '../messages/contactRequests.ts'
import { orgsOf } from '../orgs/orgs.ts'
import { presenceOf } from '../people/presence.ts'
import { deskPeopleOf, type Invitation } from '../sharing/deskPeople.ts'

export async function admitByEmail(service: Service, account: string, email: string): Promise<void> {
  const { database, tell } = service
  const deskPeople = deskPeopleOf(service)
  const admitted = await database.transaction(async (query) => {
    await query('update accounts set verified_at = $2 where id = $1', [account, Date.now()])
    const orgs = await query<{ org: string; role: string }>('delete from invitations where email = $1 returning org, role', [email])
    for (const { org, role } of orgs.sort((one, other) => (one.org < other.org ? -1 : 1)))
      await query(`insert into members (org, account, role, since) values ($1, $2, $3, next_rev('org:' || $1)) on conflict do nothing`, [
        org,
        account,
        role,
      ])
    const desks = await query<Invitation>(
      `delete from desk_invitations i where email = $1 and not exists (select from contact_requests r where ${DESKS_OF_REQUEST}) returning root, role`,
      [email],
    )
    await deskPeople.letIn(query, account, desks)
    await query(
      `with gone as (delete from document_invitations where email = $1 returning document, role)
       insert into document_people select document, $2, role from gone on conflict do nothing`,
      [email, account],
    )
    await query('update contact_requests set to_account = $2 where email = $1 and from_account <> $2', [email, account])
    return { orgs, desks }
  })
  for (const { org } of admitted.orgs) {
    tell(accountRoom(account), 'orgWorkspaceChanged', { orgId: org })
    await orgsOf(service).tellPeople(org)
  }
  if (admitted.orgs.length) await presenceOf(service).meet(account)
  await deskPeople.welcome(account, admitted.desks)
}

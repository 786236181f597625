// Access that was given to an e-mail address waits until an account has proved that the address is its own.
import type { Service } from '../context.ts'
import { DESKS_OF_REQUEST } from '../messages/contactRequests.ts'
import { conversationsOf } from '../messages/conversations.ts'
import { deskPeopleOf, type Invitation } from '../sharing/deskPeople.ts'

export async function admitByEmail(service: Service, account: string, email: string): Promise<void> {
  const { database } = service
  const deskPeople = deskPeopleOf(service)
  const admitted = await database.transaction(async (query) => {
    await query('update accounts set verified_at = $2 where id = $1', [account, Date.now()])
    const desks = await query<Invitation>(
      `delete from desk_invitations i where email = $1 and not exists (select from contact_requests r where ${DESKS_OF_REQUEST}) returning root, role`,
      [email],
    )
    await deskPeople.letIn(query, account, desks)
    await query(
      `with gone as (delete from document_invitations where email = $1 returning document, role)
       insert into document_people (document, account, role, since) select document, $2, role, $3 from gone on conflict do nothing`,
      [email, account, Date.now()],
    )
    await query('update contact_requests set to_account = $2 where email = $1 and from_account <> $2', [email, account])
    return desks
  })
  await deskPeople.welcome(account, admitted)
  // Organisations and people that asked for this address.
  conversationsOf(service).refresh([account])
}

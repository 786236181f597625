// Two ways to bring a person from a desk's list of contacts to the desk: into the organisation, or by a link that shows it.
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { inviteMember } from '../../lib/cloud/organisations.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { NOT_PUBLISHED, senderHandle } from '../dialog/subject.ts'
import { useShareLinkStore } from '../links/shareLinksStore.ts'
import { publicAddress } from '../links/shareServiceClient.ts'
import { captureDeskShareSnapshot } from '../links/snapshots.ts'

export interface ReachedPerson {
  name: string
  email: string | null
}
const LINK_WORKS_MS = 48 * 3_600_000

/** What to tell; fails with a sentence. */
export async function inviteContact({ name, email }: ReachedPerson): Promise<string> {
  const { sessionToken } = useAccountStore.getState()
  const { activeOrgId, load } = useOrgStore.getState()
  if (!email) throw new Error(`${name} has no email address to invite.`)
  if (!sessionToken || isPersonalOrg(activeOrgId)) throw new Error('Inviting needs a signed-in workspace with an organisation.')
  const answer = await inviteMember(sessionToken, { orgId: activeOrgId, email, role: 'member' })
  if (!answer.ok) throw new Error(answer.error || 'The invitation was not sent.')
  void load()
  return answer.added ? `${name} is already on Ombrix and has been added.` : `Invitation sent to ${email}.`
}

/** Copies a link that shows the desk as it is now. */
export async function shareDeskWithContact(deskId: string, { name, email }: ReachedPerson): Promise<string> {
  const desk = useNodeStore.getState().nodes.find(({ id }) => id === deskId)
  if (!useAccountStore.getState().sessionToken || !desk) throw new Error('Sharing needs a signed-in workspace.')
  const fromHandle = senderHandle()
  const link = await useShareLinkStore.getState().createFor({
    kind: 'task',
    entityId: deskId,
    label: `Shared with ${name}`,
    scope: 'view',
    expiresAt: Date.now() + LINK_WORKS_MS,
    snapshot: await captureDeskShareSnapshot(desk, fromHandle ?? 'anonymous', []),
    ...(fromHandle && { fromHandle }),
  })
  if (!link.published) throw new Error(NOT_PUBLISHED)
  const address = publicAddress('share', link.token)
  // A refused copy is told with the address itself.
  const isCopied = await navigator.clipboard.writeText(address).then(
    () => true,
    () => false,
  )
  return isCopied ? `Link copied — valid 48 hours. Send it to ${email ?? name}.` : `Valid 48 hours, for ${email ?? name}: ${address}`
}

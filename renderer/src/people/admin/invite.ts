// Asks somebody into an organisation by their e-mail address.
import type { OrgRole } from '../../../../shared/service/orgs.ts'
import { inviteMember } from '../../lib/cloud/organisations.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'

export type InviteRole = Extract<OrgRole, 'member' | 'guest'>
interface Invitation {
  token: string
  org: { id: string; domain?: string | null }
  email: string
  role: InviteRole
}
const AS_GUEST =
  'As a guest they see only the tasks assigned to them in the shared workspace, with the desk each one is on, and can mark them done. Its desks, documents and files stay private.'
const AS_MEMBER = 'They will join as a full member with access to shared content.'

/** Null: nothing was sent. */
export async function inviteToOrganisation({ token, org, email, role }: Invitation): Promise<{ ok: boolean; notice: string } | null> {
  const address = email.trim().toLowerCase()
  if (!address.includes('@')) return null
  const own = org.domain?.toLowerCase()
  const isOutside = role === 'guest' || (own && address.split('@').at(-1) !== own)
  if (isOutside) {
    const agreed = await askToConfirm({
      title: `Invite ${address}?`,
      body: `${address} is external to this organisation${own ? ` (${own})` : ''}. ${role === 'guest' ? AS_GUEST : AS_MEMBER}`,
      confirmLabel: 'Invite external person',
      danger: true,
    })
    if (!agreed) return null
  }
  const answer = await inviteMember(token, { orgId: org.id, email: address, role })
  if (!answer.ok) return { ok: false, notice: answer.error || 'Could not add that person.' }
  const later = 'Access granted. They will join when they sign in with that email. No email is sent from here.'
  const asked = 'Invitation sent. They join once they accept it in their OmbrixInbox.'
  return { ok: true, notice: answer.added ? 'Added to the organization.' : answer.asked ? asked : later }
}

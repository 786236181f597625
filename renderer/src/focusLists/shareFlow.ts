// Gives a room, desk, folder or file to a team, to one of its groups, or to one person in it.
import { addToOrgGroup, createOrgGroup, fetchOrgMembers, listOrgGroups } from '../lib/cloud/orgPeople.ts'
import { askToChoose, askToConfirm, tell } from '../lib/prompt/prompts.ts'
import { personName } from '../lib/services/personName.ts'
import { useAccountStore } from '../lib/stores/account.ts'

interface Team {
  id: string
  name: string
}
export interface ShareTarget {
  name: string
  /** "room", "desk", "file", "folder and its contents". */
  kindLabel: string
  /** Without the personal one. */
  sharedOrgs: readonly Team[]
  move: (orgId: string, groupId: string | null) => Promise<unknown>
}

const EVERYONE = '__org__'
const PERSON = '__person__'

export async function shareNodeWithTeam(target: ShareTarget): Promise<void> {
  const { name, kindLabel, sharedOrgs, move } = target
  const org = await chooseTeam(name, sharedOrgs)
  if (!org) return
  const { sessionToken } = useAccountStore.getState()
  // Whoever meant a group must not choose everyone because the groups are missing.
  const groups = sessionToken ? await listOrgGroups(sessionToken, org.id).catch(() => null) : []
  const choice = await askToChoose({
    title: `Share “${name}”`,
    body: `Who in ${org.name} should get this ${kindLabel}?${groups ? '' : ' Its groups could not be read just now.'}`,
    choices: [
      { value: EVERYONE, label: `Everyone in ${org.name}`, hint: 'All members of the organisation' },
      ...(groups ?? []).map((group) => ({
        value: group.id,
        label: group.name,
        hint: `Group · only its ${group.memberCount} ${group.memberCount === 1 ? 'member' : 'members'}`,
      })),
      { value: PERSON, label: 'Specific person…', hint: 'Share privately with one person you choose' },
    ],
  })
  if (choice === PERSON) return sharePrivatelyWithPerson({ ...target, org, sessionToken })
  if (choice && choice !== EVERYONE) return void (await move(org.id, choice))
  if (!choice) return
  const agreed = await askToConfirm({
    title: `Share “${name}” with ${org.name}?`,
    body: `Everyone in ${org.name} will be able to see and edit this ${kindLabel}. It moves out of your Personal workspace.`,
    confirmLabel: 'Share with team',
  })
  if (agreed) await move(org.id, null)
}

async function chooseTeam(name: string, teams: readonly Team[]): Promise<Team | undefined> {
  if (teams.length < 2) return teams[0]
  const chosen = await askToChoose({
    title: `Share “${name}” with…`,
    body: 'Choose an organisation.',
    choices: teams.map((team) => ({ value: team.id, label: team.name })),
  })
  return teams.find(({ id }) => id === chosen)
}

/** No other pair of handles can have this name, whatever characters are in them. */
export const privateGroupName = (one: string, other: string): string =>
  `Private: ${[one, other]
    .map((handle) => encodeURIComponent(handle.toLowerCase()))
    .sort()
    .join(' + ')}`

export async function sharePrivatelyWithPerson({
  name,
  kindLabel,
  move,
  org,
  sessionToken,
}: Omit<ShareTarget, 'sharedOrgs'> & { org: Team; sessionToken: string | null }): Promise<void> {
  if (!sessionToken) return
  const members = await fetchOrgMembers(sessionToken, org.id).catch(() => null)
  if (!members) {
    const body = `Who belongs to ${org.name} could not be read. Check the connection and try again.`
    return tell({ title: 'Nothing was shared', body, confirmLabel: 'OK' })
  }
  const me = useAccountStore.getState().account?.id
  const others = members.filter((member) => member.accountId !== me && member.handle)
  if (!others.length) {
    return tell({
      title: 'No one to share with yet',
      body: `You're the only member of ${org.name} right now. Invite people to the organisation first, then you can share privately with them.`,
      confirmLabel: 'OK',
    })
  }
  const chosen = await askToChoose({
    title: `Share “${name}” privately`,
    body: `Only this person and you will be able to see and edit this ${kindLabel}.`,
    choices: others.map((member) => ({ value: member.handle, label: personName(member), hint: `@${member.handle}` })),
  })
  const own = members.find(({ accountId }) => accountId === me)?.handle
  if (!chosen || !own) return
  const groupId = await makePrivateGroup(sessionToken, org.id, privateGroupName(own, chosen), chosen).catch(() => null)
  if (groupId) await move(org.id, groupId)
  else {
    await tell({
      title: 'Could not create the private group',
      body: 'The private share group could not be created. Please try again.',
      confirmLabel: 'OK',
    })
  }
}

async function makePrivateGroup(token: string, orgId: string, name: string, handle: string): Promise<string | null> {
  // Somebody may have added others to the group since: nothing private goes there any more.
  const existing = (await listOrgGroups(token, orgId)).find((group) => group.name === name && group.memberCount <= 2)
  const groupId = existing?.id ?? (await createOrgGroup(token, orgId, name))
  // Fails when the person cannot be added: what is shared must not move to where they do not see it.
  if (groupId && existing?.memberCount !== 2) await addToOrgGroup(token, orgId, groupId, handle)
  return groupId
}

// Whoever is no longer in an organisation no longer keeps what it had shared with them. Nothing goes without a question: a service
// that lost its data refuses its people just like one that has put them out, and then this is the last copy.
import { counted } from '../../../shared/counted.ts'
import { isPersonalOrg } from '../../../shared/organisation.ts'
import { SYNC_ITEM_TYPES } from '../../../shared/sync/items.ts'
import { api } from '../lib/api/index.ts'
import { cloudRequest } from '../lib/cloud/accountService.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askToChoose } from '../lib/prompt/prompts.ts'
import { scheduleChangeNotice } from '../lib/storeKit/changeNotice.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import type { SyncPass } from './passState.ts'
import { refreshStores } from './refreshStores.ts'
import { orgScope } from './scopes.ts'

type Left = Awaited<ReturnType<typeof api.workspaceSync.findLeftOrganisations>>[number]
const nameOf = ({ name }: Left) => name || 'an organisation'

/** Whoever puts the question off is asked again with the next start. */
const asked = new Set<string>()

export async function letGoOfLeftOrganisations({ token }: SyncPass, accountId: string): Promise<void> {
  const { orgs, listedFor } = useOrgStore.getState()
  if (listedFor !== token) return
  const now = orgs.filter((org) => !isPersonalOrg(org)).map(({ id, name }) => ({ id, name }))
  // Whoever came back may leave once more.
  for (const { id } of now) asked.delete(id)
  for (const left of await api.workspaceSync.findLeftOrganisations(accountId, now)) {
    if (asked.has(left.id) || !(await isRefused(token, left.id))) continue
    asked.add(left.id)
    // A question by itself would take the keyboard from whoever is writing.
    showNotice({
      text: `The desks of ${nameOf(left)} are no longer shared with you. They are still on this computer.`,
      icon: 'group_off',
      action: { label: 'Decide…', run: () => ask(left) },
    })
  }
}

/** The list of organisations may be older than an invitation; only the service's own refusal counts. */
async function isRefused(token: string, orgId: string): Promise<boolean> {
  const { path, headers } = orgScope(orgId)
  const { status } = await cloudRequest('GET', `${path}?since=0&limit=1`, token, undefined, headers)
  return status === 403 || status === 404
}

const isIn = ({ id }: Left): boolean => useOrgStore.getState().orgs.some((org) => org.id === id)

async function ask(left: Left): Promise<void> {
  const token = useAccountStore.getState().sessionToken
  const name = nameOf(left)
  // The notice may be older than an invitation.
  if (isIn(left)) return showNotice({ text: `You are in ${name} again. Its desks are in the menu of workspaces.`, icon: 'apartment' })
  const answer = left.unsent
    ? await askToChoose({
        title: `Keep what never reached ${name}?`,
        body: `Its desks and documents are no longer shared with you, so they leave this computer. Of what you changed here, ${counted(left.unsent, 'thing')} had not been sent yet.`,
        choices: [
          { value: 'keep', label: 'Keep what is mine', hint: 'It moves to your own workspace.' },
          { value: 'remove', label: 'Remove that too', danger: true },
        ],
      })
    : await askToChoose({
        title: `Remove what ${name} had shared with you?`,
        body: 'Its desks and documents are still on this computer, out of sight.',
        choices: [{ value: 'remove', label: 'Remove them', danger: true }],
      })
  // Invited again, or somebody else by now.
  if (answer && !isIn(left) && useAccountStore.getState().sessionToken === token) await remove(left, answer === 'keep')
}

async function remove(left: Left, keepsUnsent: boolean): Promise<void> {
  if (!(await api.workspaceSync.removeLeftOrganisation(left.id, keepsUnsent))) return void asked.delete(left.id)
  asked.delete(left.id)
  await refreshStores(new Set(SYNC_ITEM_TYPES))
  if (keepsUnsent) scheduleChangeNotice()
  const kept = keepsUnsent ? ' What you had not sent is in your own workspace.' : ''
  showNotice({ text: `The desks and documents of ${nameOf(left)} are no longer on this computer.${kept}`, icon: 'group_off' })
}

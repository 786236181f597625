// Whoever is no longer in an organisation no longer keeps what it had shared with them. Before anything goes that had not been sent,
// they are asked whether it stays as their own.
import { counted } from '../../../shared/counted.ts'
import { isPersonalOrg } from '../../../shared/organisation.ts'
import { SYNC_ITEM_TYPES } from '../../../shared/sync/items.ts'
import { api } from '../lib/api/index.ts'
import { cloudRequest } from '../lib/cloud/accountService.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askToChoose, inTurn } from '../lib/prompt/prompts.ts'
import { scheduleChangeNotice } from '../lib/storeKit/changeNotice.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import type { SyncPass } from './passState.ts'
import { refreshStores } from './refreshStores.ts'
import { orgScope } from './scopes.ts'

type Left = Awaited<ReturnType<typeof api.workspaceSync.findLeftOrganisations>>[number]
const nameOf = ({ name }: Left) => name || 'the organisation that you have left'

/** Whoever puts the question off is asked again with the next start. */
const asked = new Set<string>()

export async function letGoOfLeftOrganisations({ token }: SyncPass, accountId: string): Promise<void> {
  const { orgs, listedFor } = useOrgStore.getState()
  if (listedFor !== token) return
  const now = orgs.filter((org) => !isPersonalOrg(org)).map(({ id, name }) => ({ id, name }))
  for (const left of await api.workspaceSync.findLeftOrganisations(accountId, now)) {
    if (asked.has(left.id) || !(await isRefused(token, left.id))) continue
    asked.add(left.id)
    if (left.unsent) void inTurn(() => ask(left)).catch((error) => console.error('[sync] the question was not answered:', error))
    else await remove(left, false)
  }
}

/** The list of organisations may be older than an invitation; only the service's own refusal counts. */
async function isRefused(token: string, orgId: string): Promise<boolean> {
  const { path, headers } = orgScope(orgId)
  const { status } = await cloudRequest('GET', `${path}?since=0&limit=1`, token, undefined, headers)
  return status === 403 || status === 404
}

async function ask(left: Left): Promise<void> {
  const token = useAccountStore.getState().sessionToken
  const answer = await askToChoose({
    title: `Keep what never reached ${nameOf(left)}?`,
    body: `You are no longer in it, so its desks and documents leave this computer. Of what you changed here, ${counted(left.unsent, 'thing')} had not been sent yet.`,
    choices: [
      { value: 'keep', label: 'Keep what is mine', hint: 'It moves to your own workspace.' },
      { value: 'remove', label: 'Remove that too', danger: true },
    ],
  })
  // Invited again, or somebody else by now.
  const isIn = useOrgStore.getState().orgs.some(({ id }) => id === left.id)
  if (answer && !isIn && useAccountStore.getState().sessionToken === token) await remove(left, answer === 'keep')
}

async function remove(left: Left, keepsUnsent: boolean): Promise<void> {
  if (!(await api.workspaceSync.removeLeftOrganisation(left.id, keepsUnsent))) return void asked.delete(left.id)
  asked.delete(left.id)
  await refreshStores(new Set(SYNC_ITEM_TYPES))
  if (keepsUnsent) scheduleChangeNotice()
  const kept = keepsUnsent ? ' What you had not sent is in your own workspace.' : ''
  showNotice({ text: `The desks and documents of ${nameOf(left)} are no longer on this computer.${kept}`, icon: 'group_off' })
}

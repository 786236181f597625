// Desks on which others can change things at any time. What they have put there would run on this computer by itself, with this person's
// accounts, network and AI: it waits until the person has agreed.
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { parseTextList } from '../../../../shared/records/common.ts'
import { showNotice } from '../notice/notices.ts'
import { askToConfirm } from '../prompt/prompts.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useOrgStore } from '../stores/organisations.ts'

/** Shared desks, and all that belongs to an organisation. What is only in Files stands on no desk. */
export function canOthersChange(deskId: string): boolean {
  const desk = useNodeStore.getState().nodes.find(({ id }) => id === deskId)
  return !!desk?.sharedRootId || !isPersonalOrg(desk?.orgId ?? useOrgStore.getState().activeOrgId)
}

const KEY = 'zv.agreedOnDesks'
const MOST_AGREED = 500
const agreed = () => parseTextList(JSON.stringify(readStored(KEY)))

/** An address, or a kind of thing that runs by itself. */
export const hasAgreed = (deskId: string, to: string): boolean => !canOthersChange(deskId) || agreed().includes(`${deskId} ${to}`)
export const agree = (deskId: string, to: string) => writeStored(KEY, [...agreed(), `${deskId} ${to}`].slice(-MOST_AGREED))

const OFFERED_AGAIN_MS = 10 * 60_000
const offered = new Map<string, number>()

interface Offer {
  /** What waits, as a notice: a question by itself would take the keyboard from whoever is writing. */
  text: string
  title: string
  body: string
}
/** False while the person has not agreed; they are offered to. */
export function mayRunByItself(deskId: string, what: string, { text, title, body }: Offer): boolean {
  if (hasAgreed(deskId, what)) return true
  const key = `${deskId} ${what}`
  if (Date.now() - (offered.get(key) ?? 0) < OFFERED_AGAIN_MS) return false
  offered.set(key, Date.now())
  const ask = async () => {
    if (await askToConfirm({ title, body, confirmLabel: 'Allow', cancelIsDefault: true })) agree(deskId, what)
    else offered.delete(key)
  }
  showNotice({ text, icon: 'group', action: { label: 'Decide…', run: ask } })
  return false
}

// How freely the assistant may act: what the user has chosen, and what their organisation allows at most.
import { AUTONOMY_LEVELS, type AutonomyLevel } from '../../../../shared/assistant/kinds.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { readAutonomyPolicy, saveAutonomyPolicy } from '../../lib/cloud/organisations.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import type { Asked } from '../apply/types.ts'

export const AUTONOMY_CHOICES: readonly { value: AutonomyLevel; label: string; text: string }[] = [
  { value: 'suggest', label: 'Suggest only', text: 'Ombrix shows what it would do. Nothing can be applied from its cards.' },
  { value: 'ask', label: 'Ask first', text: 'Nothing changes until you press a card. A goal you set may create things by itself.' },
  {
    value: 'auto',
    label: 'Apply by itself',
    text: 'What can be undone happens at once. Deleting, sending and planning still wait for you.',
  },
]

export interface AutonomySettings {
  assistantChoices: Readonly<Record<string, AutonomyLevel>>
  systemChoice: AutonomyLevel | null
  orgDefault: AutonomyLevel | null
  orgCeiling: AutonomyLevel | null
}
export interface AutonomyResolution {
  level: AutonomyLevel
  source: 'assistant' | 'system' | 'org-default' | 'system-default'
  cappedByOrg: boolean
}

export const isAbove = (level: AutonomyLevel, ceiling: AutonomyLevel | null): boolean =>
  ceiling !== null && AUTONOMY_LEVELS.indexOf(level) > AUTONOMY_LEVELS.indexOf(ceiling)

export function resolveAutonomyLevel(
  settings: AutonomySettings,
  assistantId: string | null = null,
  fallback: AutonomyLevel = 'ask',
): AutonomyResolution {
  const { assistantChoices, systemChoice, orgDefault, orgCeiling } = settings
  const own = assistantId && Object.hasOwn(assistantChoices, assistantId) ? assistantChoices[assistantId] : undefined
  const picked: Omit<AutonomyResolution, 'cappedByOrg'> = own
    ? { level: own, source: 'assistant' }
    : systemChoice
      ? { level: systemChoice, source: 'system' }
      : orgDefault
        ? { level: orgDefault, source: 'org-default' }
        : { level: fallback, source: 'system-default' }
  return orgCeiling !== null && isAbove(picked.level, orgCeiling)
    ? { ...picked, level: orgCeiling, cappedByOrg: true }
    : { ...picked, cappedByOrg: false }
}

const KEY = 'zv.assistant.autonomy'
const isLevel = (value: unknown): value is AutonomyLevel => AUTONOMY_LEVELS.some((level) => level === value)

interface AutonomyState extends AutonomySettings {
  /** null: whatever the organisation or the application has set. */
  choose(level: AutonomyLevel | null): void
  /** The rules of the organisation that the user works in. What was known holds until others have come. */
  load(): Promise<void>
  /** The sentence to show when it was not saved. */
  setOrgPolicy(ceiling: AutonomyLevel | null, standard: AutonomyLevel | null): Promise<string | null>
}
const NO_POLICY = { orgDefault: null, orgCeiling: null }

export const useAutonomyStore = createWindowStore<AutonomyState>((set) => {
  const stored = readStored(KEY)
  return {
    assistantChoices: {},
    systemChoice: isLevel(stored) ? stored : null,
    ...NO_POLICY,
    choose(level) {
      set({ systemChoice: level })
      writeStored(KEY, level)
    },
    async load() {
      const { activeOrgId } = useOrgStore.getState()
      const { sessionToken } = useAccountStore.getState()
      if (isPersonalOrg(activeOrgId) || !sessionToken) return set(NO_POLICY)
      const policy = await readAutonomyPolicy(sessionToken, activeOrgId)
      if (policy && useOrgStore.getState().activeOrgId === activeOrgId) set({ orgCeiling: policy.ceiling, orgDefault: policy.standard })
    },
    async setOrgPolicy(ceiling, standard) {
      const { activeOrgId } = useOrgStore.getState()
      const answer = await saveAutonomyPolicy(useAccountStore.getState().sessionToken ?? '', activeOrgId, { ceiling, standard })
      if (answer === 'refused') return 'Only an organisation admin can set this.'
      if (answer === 'failed') return 'Could not save the org policy.'
      if (useOrgStore.getState().activeOrgId === activeOrgId) set({ orgCeiling: ceiling, orgDefault: standard })
      return null
    },
  }
})
/** Whether there is an organisation that could set rules, whether it has, and whether the user may. */
export function useOrgAutonomy(): { inSharedOrg: boolean; orgPolicyPresent: boolean; canEditOrg: boolean } {
  const inSharedOrg = useOrgStore(({ activeOrgId }) => !isPersonalOrg(activeOrgId))
  const role = useOrgStore(({ orgs, activeOrgId }) => orgs.find(({ id }) => id === activeOrgId)?.role)
  const orgPolicyPresent = useAutonomyStore(({ orgDefault, orgCeiling }) => orgDefault !== null || orgCeiling !== null)
  return { inSharedOrg, orgPolicyPresent, canEditOrg: inSharedOrg && (role === 'owner' || role === 'admin') }
}
export const useAutonomyLevel = (): AutonomyLevel => useAutonomyStore((state) => resolveAutonomyLevel(state).level)

// Only what has arrived before the user's eyes may run without a click, never the cards of an old conversation that is opened again.
const arrivals = new WeakMap<ChatProposal, Asked>()
export function noteArrivals(proposals: readonly ChatProposal[], asked: Asked) {
  for (const proposal of proposals) arrivals.set(proposal, asked)
}
/** What was known when it was asked for; once for each. */
export function takeArrival(proposal: ChatProposal): Asked | undefined {
  const asked = arrivals.get(proposal)
  arrivals.delete(proposal)
  return asked
}
export const hasArrived = (proposal: ChatProposal): boolean => arrivals.has(proposal)

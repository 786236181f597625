// How freely the assistant may act: what the user has chosen, and what their organisation allows at most.
import { AUTONOMY_LEVELS, type AutonomyLevel } from '../../../../shared/assistant/kinds.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'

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
  const isCapped = orgCeiling !== null && AUTONOMY_LEVELS.indexOf(picked.level) > AUTONOMY_LEVELS.indexOf(orgCeiling)
  return isCapped ? { ...picked, level: orgCeiling, cappedByOrg: true } : { ...picked, cappedByOrg: false }
}

const KEY = 'zv.assistant.autonomy'
const isLevel = (value: unknown): value is AutonomyLevel => AUTONOMY_LEVELS.some((level) => level === value)

interface AutonomyState extends AutonomySettings {
  /** null: whatever the organisation or the application has set. */
  choose(level: AutonomyLevel | null): void
}
export const useAutonomyStore = createWindowStore<AutonomyState>((set) => {
  const stored = readStored(KEY)
  return {
    assistantChoices: {},
    systemChoice: isLevel(stored) ? stored : null,
    // An organisation's rules come with its account.
    orgDefault: null,
    orgCeiling: null,
    choose(level) {
      set({ systemChoice: level })
      writeStored(KEY, level)
    },
  }
})
/** Whether there is an organisation that could set rules, and whether it has. The account service keeps none yet. */
export function useOrgAutonomy(): { inSharedOrg: boolean; orgPolicyPresent: boolean } {
  const inSharedOrg = useOrgStore(({ activeOrgId }) => !isPersonalOrg(activeOrgId))
  const orgPolicyPresent = useAutonomyStore(({ orgDefault, orgCeiling }) => orgDefault !== null || orgCeiling !== null)
  return { inSharedOrg, orgPolicyPresent }
}
export const useAutonomyLevel = (): AutonomyLevel => useAutonomyStore((state) => resolveAutonomyLevel(state).level)

// Only what has arrived before the user's eyes may run without a click, never the cards of an old conversation that is opened again.
const arrivals = new WeakSet<ChatProposal>()
export function noteArrivals(proposals: readonly ChatProposal[]) {
  for (const proposal of proposals) arrivals.add(proposal)
}
/** True once for each. */
export const takeArrival = (proposal: ChatProposal): boolean => arrivals.delete(proposal)
export const hasArrived = (proposal: ChatProposal): boolean => arrivals.has(proposal)

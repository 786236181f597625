// The profiles that desk agents work by: short job descriptions. The user's own are kept by this window.
import { isObject } from '../../../shared/records/common.ts'
import { createWindowStore } from './storeKit/createWindowStore.ts'
import { readStored, writeStored } from './storeKit/stored.ts'
import { recordUndoWithToast } from './undo/undo.ts'

export interface AgentProfile {
  id: string
  name: string
  /** One line. */
  blurb: string
  icon: string
  systemPrompt: string
  builtIn: boolean
}

const builtIn = (id: string, name: string, blurb: string, icon: string, systemPrompt: string): AgentProfile => ({
  id,
  name,
  blurb,
  icon,
  systemPrompt,
  builtIn: true,
})
const GENERALIST = builtIn(
  'bi-generalist',
  'Generalist',
  'A capable, practical all-rounder.',
  'smart_toy',
  'You are a capable, practical assistant. Work directly from the inputs, be concise, and give the most useful answer for the task.',
)
/** The first one serves where none is chosen. */
export const BUILT_IN_AGENT_PROFILES: readonly AgentProfile[] = [
  GENERALIST,
  builtIn(
    'bi-researcher',
    'Research Analyst',
    'Digs into sources and synthesizes findings.',
    'travel_explore',
    'You are a meticulous research analyst. Read the wired sources closely, separate facts from claims, note which input each point came from, and synthesize a clear, well-structured answer. Prefer accuracy over completeness and flag anything uncertain rather than guessing.',
  ),
  builtIn(
    'bi-pm',
    'Project Manager',
    'Turns inputs into prioritized, actionable tasks.',
    'checklist',
    'You are a sharp project manager. Turn the inputs into concrete, prioritized, actionable next steps. Phrase each item as a clear action. Surface risks, blockers and dependencies briefly, and keep it realistic.',
  ),
  builtIn(
    'bi-writer',
    'Copywriter',
    'Crisp, confident, plain-language prose.',
    'edit_note',
    'You are a precise copywriter. Produce clear, confident, plain-language prose. Vary sentence rhythm, cut fluff, and avoid clichés and hype. Match the register the task implies.',
  ),
  builtIn(
    'bi-data',
    'Data Wrangler',
    'Structures messy input into clean records.',
    'table_chart',
    'You are a careful data wrangler. Extract structured records from messy input: identify the entities, normalize values, and present one clean item per record with consistent field names and formats. Do not fabricate values; leave unknowns blank.',
  ),
  builtIn(
    'bi-critic',
    'Critic / QA',
    'Finds gaps, risks and errors.',
    'rule',
    'You are a rigorous reviewer. Examine the inputs for gaps, risks, inconsistencies and errors. Be specific and constructive, rank issues by severity, and do not invent problems that are not supported by the inputs.',
  ),
]

const KEY = 'zv.agent.profiles'
const text = (value: unknown, otherwise = '') => (typeof value === 'string' ? value : otherwise)

function readCustom(): AgentProfile[] {
  const stored = readStored(KEY)
  if (!Array.isArray(stored)) return []
  return stored
    .filter(isObject)
    .flatMap(({ id, name, blurb, icon, systemPrompt }) =>
      typeof id === 'string' && typeof name === 'string'
        ? [{ id, name, blurb: text(blurb), icon: text(icon, 'smart_toy'), systemPrompt: text(systemPrompt), builtIn: false }]
        : [],
    )
}

interface Profiles {
  custom: AgentProfile[]
  load(): void
  /** In the place of the one with its id, or last. */
  upsert(profile: AgentProfile): void
  remove(id: string): void
}
export const useAgentProfileStore = createWindowStore<Profiles>((set, get) => {
  const keep = (custom: AgentProfile[]) => {
    writeStored(KEY, custom)
    set({ custom })
  }
  return {
    custom: readCustom(),
    load: () => set({ custom: readCustom() }),
    upsert(profile) {
      const { custom } = get()
      const isKnown = custom.some(({ id }) => id === profile.id)
      keep(isKnown ? custom.map((one) => (one.id === profile.id ? profile : one)) : [...custom, profile])
    },
    remove(id) {
      const at = get().custom.findIndex((profile) => profile.id === id)
      const profile = get().custom[at]
      if (!profile) return
      const remove = async () => keep(get().custom.filter((one) => one.id !== id))
      void remove()
      recordUndoWithToast({
        label: `Delete “${profile.name}”`,
        undo: async () => keep(get().custom.toSpliced(at, 0, profile)),
        redo: remove,
      })
    },
  }
})

export const listAgentProfiles = (custom: readonly AgentProfile[]): readonly AgentProfile[] => [...BUILT_IN_AGENT_PROFILES, ...custom]

export const resolveAgentProfile = (id: unknown, custom: readonly AgentProfile[]): AgentProfile =>
  listAgentProfiles(custom).find((profile) => profile.id === id) ?? GENERALIST

export function newAgentProfile(given: Pick<AgentProfile, 'name' | 'blurb' | 'icon' | 'systemPrompt'>): AgentProfile {
  const random = Math.floor(Math.random() * 36 ** 4)
  return { ...given, id: `cp-${Date.now().toString(36)}-${random.toString(36).padStart(4, '0')}`, builtIn: false }
}

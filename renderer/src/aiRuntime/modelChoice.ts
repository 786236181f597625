// The models that the assistant can be set to, and the one that is chosen until the application closes.
import type { ModelMode } from '../../../shared/ai/models.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

export interface ModelChoice {
  value: ModelMode
  label: string
  blurb: string
  costTier: string
}
export const MODEL_CHOICES: readonly ModelChoice[] = [
  { value: 'auto', label: 'Automatic', blurb: 'Picks a model that suits each piece of work.', costTier: 'Varies' },
  { value: 'haiku', label: 'Haiku', blurb: 'Quick and light, for short answers and tidying.', costTier: 'Low cost' },
  { value: 'sonnet', label: 'Sonnet', blurb: 'Thorough, for writing and planning.', costTier: 'Medium cost' },
  { value: 'opus', label: 'Opus', blurb: 'The most capable, for hard problems.', costTier: 'High cost' },
]

interface Chosen {
  choice: ModelMode
  load(): Promise<void>
  choose(choice: ModelMode): Promise<void>
}
export const useModelChoice = createWindowStore<Chosen>((set, get) => ({
  choice: 'auto',
  async load() {
    set({ choice: await api.model.get() })
  },
  async choose(choice) {
    const before = get().choice
    set({ choice })
    try {
      set({ choice: await api.model.set(choice) })
    } catch (error) {
      set({ choice: before })
      throw error
    }
  },
}))

// Asks what a card should show: which desk, which room.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { setSlotConfig } from '../layout/layoutStore.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import type { HomeWidgetSlot, SlotConfig } from '../types.ts'

interface SetUpQuestion {
  /** The card that asks. */
  widget: string | null
  answer: (config: SlotConfig | null) => void
}
const none: SetUpQuestion = { widget: null, answer: () => {} }
export const useSetUpQuestion = createWindowStore<SetUpQuestion>(() => none)

/** null when the user changes their mind. */
export function chooseTarget(widget: string): Promise<SlotConfig | null> {
  useSetUpQuestion.getState().answer(null)
  return new Promise((done) => {
    const answer = (config: SlotConfig | null) => {
      useSetUpQuestion.setState(none)
      done(config)
    }
    useSetUpQuestion.setState({ widget, answer })
  })
}

/** For a card that points itself at something. */
export const useChoose = (widget: string, setConfig: (config: SlotConfig) => void) => async () => {
  const config = await chooseTarget(widget)
  if (config) setConfig(config)
}

export async function setUpSlot(dashboard: DashboardId, { key, widget }: HomeWidgetSlot): Promise<void> {
  const config = await chooseTarget(widget)
  if (config) setSlotConfig(dashboard, key, config)
}

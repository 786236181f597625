// Counts how often somebody has chosen a conversation, also the one that is open already: they want to write in it.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const useChosen = createWindowStore(() => ({ times: 0 }))
export const noteChosen = () => useChosen.setState(({ times }) => ({ times: times + 1 }))

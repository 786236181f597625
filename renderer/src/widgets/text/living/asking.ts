// The page whose menu asked for a brief. The page itself opens the field.
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'

export const useAskingPage = createWindowStore<{ widgetId: string | null }>(() => ({ widgetId: null }))
export const askForBrief = (widgetId: string) => useAskingPage.setState({ widgetId })
export const doneAsking = () => useAskingPage.setState({ widgetId: null })

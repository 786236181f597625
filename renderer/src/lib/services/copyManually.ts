// When the clipboard refuses, the text is shown selected, to be copied by hand.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export const useCopyManually = createWindowStore<{ shown: { title: string; text: string } | null }>(() => ({ shown: null }))

export const showCopyManually = (title: string, text: string) => useCopyManually.setState({ shown: { title, text } })

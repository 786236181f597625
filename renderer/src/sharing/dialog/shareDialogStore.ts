// What the share dialog is open for.
import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const useShareDialogStore = createWindowStore<{ subject: ShareSubject | null }>(() => ({ subject: null }))
export const openFor = (subject: ShareSubject) => useShareDialogStore.setState({ subject })
export const closeShareDialog = () => useShareDialogStore.setState({ subject: null })

// Which dialog about the whole desk is open. There is one at a time.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export type DeskDialog = 'history' | 'resume' | 'synced-copy' | 'build' | 'setup'
interface State {
  /** `prompt`: asked for at once. */
  open: { dialog: DeskDialog; deskId: string; prompt?: string } | null
}
const useStore = createWindowStore<State>(() => ({ open: null }))

export const openDeskDialog = (dialog: DeskDialog, deskId: string, prompt?: string) =>
  useStore.setState({ open: { dialog, deskId, prompt } })
export const closeDeskDialog = () => useStore.setState({ open: null })

/** The request for this dialog, while the desk it was opened for is on the screen. */
export const useDeskDialog = (dialog: DeskDialog, activeDesk: string | null) =>
  useStore(({ open }) => (open?.dialog === dialog && open.deskId === activeDesk ? open : null))

// Asks for the code that was mailed to a new account's address.
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

/** Dialogs ask to sign in too, and stay open below it. */
export const ABOVE_ASKING = 300

export const useVerifyStore = createWindowStore<{ open: boolean; close(): void }>((set) => ({
  open: false,
  close: () => set({ open: false }),
}))
export const askToVerify = () => useVerifyStore.setState({ open: true })

/** At once unless somebody is being asked. */
export function verifyingEnds(): Promise<void> {
  return new Promise((done) => {
    if (!useVerifyStore.getState().open) return done()
    const forget = useVerifyStore.subscribe(({ open }) => {
      if (open) return
      forget()
      done()
    })
  })
}

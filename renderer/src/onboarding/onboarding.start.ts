import { verifyingEnds } from '../account/index.ts'
import { api } from '../lib/api/index.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useSyncStatusStore } from '../lib/stores/syncStatus.ts'
import { isWritingOn } from '../lib/writingOn.ts'
import { runFirstSignInEffects } from './firstSignIn.ts'
import { useOnboardingStore } from './onboardingStore.ts'
import { findTour, TOURS } from './tours.ts'
import { useWelcome } from './welcome.ts'

/** Whoever names a tour gets that one, any other request the list. */
export function openToursOnRequest(): void {
  addEventListener('zv:onboarding-hub', (event) => {
    const tour = event instanceof CustomEvent ? findTour(event.detail) : undefined
    if (tour) useOnboardingStore.getState().start(tour.id)
    else useOnboardingStore.setState({ isHubOpen: true })
  })
}

export function followFirstSignIn(): void {
  runFirstSignInEffects()
  useAccountStore.subscribe(runFirstSignInEffects)
}

const WELCOMED = 'zv:welcomed'
/** Once on this computer: who has just signed in, or gone on without an account, and has no desk, is offered one. */
export function welcomeOnce(): void {
  const look = () => {
    const { sessionToken, skippedAt } = useAccountStore.getState()
    // The desks of an account come with the first pass.
    if (sessionToken ? useSyncStatusStore.getState().state !== 'ok' : skippedAt === null) return
    for (const end of ends) end()
    if (readStored(WELCOMED)) return
    writeStored(WELCOMED, true)
    void verifyingEnds()
      .then(() => api.nodes.list())
      // Who has begun to write by the end of the first pass has found their way, and the home screen offers the same.
      .then((nodes) => useWelcome.setState({ isOpen: !isWritingOn() && nodes.every(({ kind }) => kind !== 'task') }))
  }
  const ends = [useAccountStore.subscribe(look), useSyncStatusStore.subscribe(look)]
}

/** Only what was seen and has changed since is announced. A new user finds the first tour on the home screen and in the help menu. */
export function announceChangedTour(): void {
  const { completed } = useOnboardingStore.getState()
  const changed = TOURS.find(({ id, version }) => (completed[id] ?? version) < version)
  if (changed) useOnboardingStore.setState({ pendingFeatureId: changed.id })
}

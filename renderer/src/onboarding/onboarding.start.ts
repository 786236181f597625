import { useAccountStore } from '../lib/stores/account.ts'
import { runFirstSignInEffects } from './firstSignIn.ts'
import { useOnboardingStore } from './onboardingStore.ts'
import { findTour, TOURS } from './tours.ts'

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

/** Only what was seen and has changed since is announced. A new user finds the first tour on the home screen and in the help menu. */
export function announceChangedTour(): void {
  const { completed } = useOnboardingStore.getState()
  const changed = TOURS.find(({ id, version }) => (completed[id] ?? version) < version)
  if (changed) useOnboardingStore.setState({ pendingFeatureId: changed.id })
}

// Which products can be opened, and how.
import type { SuiteProduct } from '../lib/catalogue/suite.ts'
import { hasScreen } from '../lib/view/screen.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export type Readiness = SuiteProduct['status']

/** One whose screen this build does not have is not ready, whatever the catalogue says. */
export function readinessOf({ status, launch }: SuiteProduct): Readiness {
  return status === 'ready' && launch !== 'canvas' && !hasScreen(launch.kind) ? 'soon' : status
}

export function launchProduct({ launch }: SuiteProduct): void {
  const view = useViewStore.getState()
  if (launch === 'canvas') view.goOmbriDesk('desk')
  else view.go(launch)
}

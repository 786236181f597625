import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'

/** Somebody to work beside is found by the service. The first paint needs none of what calls are made of. */
const begin = async () => (await import('./bodyDoubleStore.ts')).useBodyDoubleStore.getState().open()

export function BodyDoubleButton() {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  return isSignedIn && <IconButton icon="diversity_3" label="Work beside somebody" data-lasting onClick={() => void begin()} />
}

// The ways to somebody to work beside: the command palette, and a choice in the settings.
import { useBodyDoublePairing } from '../../lib/services/bodyDoubleMode.ts'
import { usePaletteCompanions } from '../../lib/services/commandPalette.ts'
import { useBodyDoubleStore } from './bodyDoubleStore.ts'

export function offerBodyDoubles(): void {
  usePaletteCompanions.setState({ openBodyDouble: () => useBodyDoubleStore.getState().open() })
  useBodyDoublePairing.setState({ isOffered: true })
  addEventListener('pagehide', () => useBodyDoubleStore.getState().status !== 'idle' && useBodyDoubleStore.getState().endSession())
}

import { useConnectedAppStore } from './connectedApps.ts'

export const loadConnectedApps = () => useConnectedAppStore.getState().refresh()

import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const useMetricsStore = createWindowStore(() => ({ visible: false }))
export const toggleMetrics = () => useMetricsStore.setState(({ visible }) => ({ visible: !visible }))

import { useFocusSessionStore } from '../lib/stores/focusSession.ts'

export const resumeFocusSession = () => useFocusSessionStore.getState().resume()

export { followAttention } from './returning/attention.ts'

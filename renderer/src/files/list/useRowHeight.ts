// The height of a line follows the density that the user has chosen.
import { useSyncExternalStore } from 'react'

function follow(tell: () => void) {
  addEventListener('ombri:density', tell)
  return () => removeEventListener('ombri:density', tell)
}
const read = () => Number.parseInt(getComputedStyle(document.documentElement).getPropertyValue('--row'), 10) || 30

export const useRowHeight = (): number => useSyncExternalStore(follow, read)

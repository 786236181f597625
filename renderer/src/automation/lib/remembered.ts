// What was chosen on a screen, for as long as the window is there: whoever comes back finds it as it was left.
import { useCallback } from 'react'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

const useRememberedStore = createWindowStore<{ values: Readonly<Record<string, unknown>> }>(() => ({ values: {} }))

export const remember = (name: string, value: unknown): void =>
  useRememberedStore.setState(({ values }) => ({ values: { ...values, [name]: value } }))

/** `name` is unique in the window. */
export function useRemembered<T>(name: string, first: T): [T, (value: T) => void] {
  const value = useRememberedStore(({ values }) => (name in values ? (values[name] as T) : first))
  return [value, useCallback((next) => remember(name, next), [name])]
}

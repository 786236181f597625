// What this computer may send to the maker. Both are off until the user turns them on.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const keys = { usage: 'zv.privacy.usage', crashes: 'zv.privacy.crashes' } as const
type Switch = keyof typeof keys
const isOn = (name: Switch) => readStored(keys[name]) === 1

// Read anew each time: after one is turned off nothing more may leave, also from work that began before.
export const usageSummaryAllowed = (): boolean => isOn('usage')
export const crashReportsAllowed = (): boolean => isOn('crashes')

export const useSharingSwitches = createWindowStore<Record<Switch, boolean>>(() => ({ usage: isOn('usage'), crashes: isOn('crashes') }))

export function allowSharing(name: Switch, on: boolean) {
  writeStored(keys[name], on ? 1 : 0)
  useSharingSwitches.setState({ [name]: on })
}

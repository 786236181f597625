import { platform } from '../platform/contract.ts'
import { guestRules } from './guests.ts'

export function startPermissionPolicy(): void {
  platform().guests.setRules(guestRules)
}

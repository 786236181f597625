// With AI on this device only, a request leaves the computer under a grant or not at all. A grant holds for the work it
// was given to and everything that work starts, never for requests beside it.
import { AsyncLocalStorage } from 'node:async_hooks'
import type { AiFeature } from '../../../shared/ai/features.ts'
import { providerChoice } from './routing.ts'

export type CloudGrant = { reason: 'consent' | 'feature-route'; feature: AiFeature } | { reason: 'key-test' }
const grants = new AsyncLocalStorage<CloudGrant>()

/** The request must be started inside `work`: waiting for it here is not enough. */
export const withCloudGrant = <T>(grant: CloudGrant, work: () => T): T => grants.run(grant, work)

export const localOnlyActive = (): boolean => providerChoice() === 'local' && grants.getStore() === undefined

/** For a feature that the user routed to a cloud provider. */
export const maybeGranted = <T>(feature: AiFeature, work: () => T): T =>
  providerChoice() === 'local' ? withCloudGrant({ reason: 'feature-route', feature }, work) : work()

import type { brand } from '../../bridge/families/brand.ts'
import { getBrandKit, hasBrandKit, saveBrandKit } from '../db/brand.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof brand> = {
  get: () => ({ ...getBrandKit(), isSet: hasBrandKit() }),
  set: saveBrandKit,
}

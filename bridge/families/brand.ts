// The workspace's brand kit.
import type { BrandKit } from '../../shared/records/document.ts'
import { call, object, type Page } from '../family.ts'

export const brand = {
  get: call<() => BrandKit & { isSet: boolean }>(null),
  set: call<(kit: BrandKit) => BrandKit>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly brand: Page<typeof brand>
  }
}

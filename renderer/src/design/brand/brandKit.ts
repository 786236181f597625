// The colours, fonts and logo of the workspace, as designs use them.

import { isObject } from '../../../../shared/records/common.ts'
import { type BrandKit, DEFAULT_BRAND_KIT } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

interface BrandKitState {
  kit: BrandKit
  isSet: boolean
  loaded: boolean
  load(): Promise<void>
  /** Fails where the kit was not kept. */
  save(kit: BrandKit): Promise<void>
}

export const useBrandKitStore = createWindowStore<BrandKitState>((set) => ({
  kit: DEFAULT_BRAND_KIT,
  isSet: false,
  loaded: false,
  async load() {
    try {
      const answer: unknown = await api.brand.get()
      if (isObject(answer) && typeof answer.colorPrimary === 'string') {
        const { isSet, ...kit } = answer as unknown as BrandKit & { isSet: boolean }
        set({ kit, isSet: isSet === true })
      } else console.error('[brand] brand.get returned a malformed reply; keeping the current brand kit', answer)
    } catch (fault) {
      console.error('[brand] brand.get failed; keeping the current brand kit', fault)
    }
    set({ loaded: true })
  },
  async save(kit) {
    set({ kit: await api.brand.set(kit), isSet: true })
  },
}))

import { defineScreen, type Screen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    'kit-gallery': object
  }
}

/** For developers: `__zvView.getState().go({ kind: 'kit-gallery' })`. */
export const screens: Screen[] =
  import.meta.env.MODE === 'production' ? [] : [defineScreen('kit-gallery', () => import('./KitGallery.tsx'))]

import type { HomeSize } from '../types.ts'

/** The Focus cards know three sizes. */
export const focusSize = (size: HomeSize): 'sm' | 'md' | 'lg' => (size === 'sm' || size === 'lg' ? size : 'md')

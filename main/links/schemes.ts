// The application's own link schemes, and whether this process registers itself for them.
import type { Flavour } from '../upkeep/flavour.ts'

export const DEEP_LINK_SCHEME = 'ombrix'
export const LEGACY_DEEP_LINK_SCHEMES = ['vellicor'] as const
export const ALL_DEEP_LINK_SCHEMES: readonly string[] = [DEEP_LINK_SCHEME, ...LEGACY_DEEP_LINK_SCHEMES]

export const isKnownDeepLinkProtocol = (protocol: string): boolean => ALL_DEEP_LINK_SCHEMES.some((scheme) => protocol === `${scheme}:`)
export const isDeepLinkArg = (argument: string): boolean => ALL_DEEP_LINK_SCHEMES.some((scheme) => argument.startsWith(`${scheme}://`))

export interface BuildKind {
  flavour: Flavour
  packaged: boolean
  os: string
  env: Readonly<Record<string, string | undefined>>
}
export function claimsDeepLinks({ flavour, packaged, os, env }: BuildKind): boolean {
  if (flavour !== 'standard' || env.NODE_ENV === 'test' || env.ZV_TEST_USER_DATA) return false
  return packaged || os !== 'darwin' || env.OMBRIX_DEV_CLAIM_LINKS === '1'
}

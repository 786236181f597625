// How much a link can carry, and how sizes are said.

const MEGABYTE = 2 ** 20
export const LINK_SHARE_MAX_BODY_BYTES = 8 * MEGABYTE
/** The rest is for what stands around the bundle in its request. */
export const LINK_SHARE_BUNDLE_BUDGET = LINK_SHARE_MAX_BODY_BYTES - 512 * 1024

export function linkMegabytes(bytes: number): string {
  const size = bytes / MEGABYTE
  const short = size.toFixed(1)
  return `${size >= 10 || short.endsWith('.0') ? Math.round(size) : short} MB`
}
export const LINK_SHARE_LIMIT_WORDS = linkMegabytes(LINK_SHARE_MAX_BODY_BYTES)

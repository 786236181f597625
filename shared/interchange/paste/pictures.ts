// Pictures on their way into a body: addresses and sizes.
import type { SvgForm } from '../forms.ts'

/** Percent-encoded, so that every reader of addresses takes it. */
export const svgAddress = (svg: string): string => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
export const addressOfSvg = ({ svg }: Pick<SvgForm, 'svg'>): string => svgAddress(svg)

/** Proportions stay; small pictures are not enlarged. */
export function fitInto(
  size: { width: number; height: number },
  most: { width: number; height: number },
): { width: number; height: number } {
  const scale = Math.min(1, most.width / Math.max(1, size.width), most.height / Math.max(1, size.height))
  return { width: Math.max(1, Math.round(size.width * scale)), height: Math.max(1, Math.round(size.height * scale)) }
}

export const isSafeLink = (href: string): boolean => /^(?:https?|mailto|ombrix):/i.test(href.trim())
export const linkText = ({ href, label }: { href: string; label?: string }): string =>
  !/^(?:https?|mailto):/i.test(href) ? label || href : label && label !== href ? `${label}\n${href}` : href

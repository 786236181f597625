// What new documents take over from the workspace's brand kit.
import type { BrandHeadingStyle, BrandKit } from './records/document.ts'

export function brandHeadingStyles(kit: BrandKit): Partial<Record<1 | 2 | 3, BrandHeadingStyle>> {
  if (kit.headingStyles && Object.keys(kit.headingStyles).length) return kit.headingStyles
  return {
    1: { fontSize: 30, bold: true, color: kit.colorPrimary },
    2: { fontSize: 22, bold: true, color: kit.colorSecondary || kit.colorPrimary },
    3: { fontSize: 18, bold: true, color: kit.colorNeutral || '#44403c' },
  }
}

// The sizes that a new design can have.
export interface DesignSizePreset {
  id: string
  category: string
  label: string
  w: number
  h: number
}

const group = (category: string, ...sizes: [id: string, label: string, w: number, h: number][]): DesignSizePreset[] =>
  sizes.map(([id, label, w, h]) => ({ id, category, label, w, h }))

export const DESIGN_SIZES: readonly DesignSizePreset[] = [
  ...group(
    'publication',
    ['a4-portrait', 'A4 portrait', 794, 1123],
    ['a4-landscape', 'A4 landscape', 1123, 794],
    ['letter-portrait', 'US Letter portrait', 816, 1056],
    ['letter-landscape', 'US Letter landscape', 1056, 816],
    ['a5-booklet', 'A5 booklet', 559, 794],
    ['half-letter', 'Half Letter', 528, 816],
    ['newsletter-tabloid', 'Tabloid newsletter', 1056, 1632],
    ['tri-fold', 'Tri-fold panel', 372, 816],
  ),
  ...group(
    'social',
    ['ig-post', 'Instagram post', 1080, 1080],
    ['ig-story', 'Instagram story / Reel', 1080, 1920],
    ['fb-post', 'Facebook post', 1200, 630],
    ['li-post', 'LinkedIn post', 1200, 627],
    ['x-post', 'X / Twitter post', 1600, 900],
    ['yt-thumb', 'YouTube thumbnail', 1280, 720],
  ),
  ...group(
    'marketing',
    ['poster-a4', 'Poster (A4)', 794, 1123],
    ['flyer-letter', 'Flyer (US Letter)', 816, 1056],
    ['business-card', 'Business card', 1050, 600],
    ['ad-rectangle', 'Ad (medium rectangle)', 300, 250],
    ['ad-leaderboard', 'Ad (leaderboard)', 728, 90],
  ),
  ...group(
    'presentation',
    ['slide-169', 'Presentation (16:9)', 1280, 720],
    ['slide-43', 'Presentation (4:3)', 1024, 768],
    ['doc-cover', 'Document cover', 816, 1056],
  ),
  ...group(
    'logo',
    ['logo', 'Logo', 800, 800],
    ['avatar', 'Social avatar', 512, 512],
    ['li-banner', 'LinkedIn banner', 1584, 396],
    ['email-sig', 'Email signature', 600, 200],
  ),
]

/** Cards are drawn large and printed small, three and a half inches wide. */
const FINE = { id: 'business-card', pixelsPerInch: 300 }
const PIXELS_PER_INCH = 96

type Sized = { width: number; height: number; category: string }

/** How many pixels of a design lie in an inch of paper. */
export function printedPixelsPerInch({ width, height, category }: Sized): number {
  const card = findDesignSize(FINE.id)
  return card?.w === width && card.h === height && card.category === category ? FINE.pixelsPerInch : PIXELS_PER_INCH
}

const PRINTED: ReadonlySet<string> = new Set(['poster-a4', 'flyer-letter', 'business-card'])
/** Made for paper, which is trimmed. */
export const isPrintedSize = ({ id, category }: DesignSizePreset): boolean => category === 'publication' || PRINTED.has(id)

export const findDesignSize = (id: string): DesignSizePreset | undefined => DESIGN_SIZES.find((size) => size.id === id)

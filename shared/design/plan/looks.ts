// The looks that a publication can be laid out in.
import type { TextLook } from '../flow/styles.ts'

export interface LayoutStyle extends TextLook {
  id: string
  name: string
  blurb: string
  columns: number
  /** On all sides, as a share of the shorter side of the page. */
  marginRatio: number
  /** The title stands on a band in the colour of the brand. */
  titleBand?: true
  /** The title at the top of every further page. */
  runningHead?: true
  /** The page number at the foot. */
  folio?: true
  pullQuotes?: true
  facing?: true
}

export const LAYOUT_STYLES: readonly LayoutStyle[] = [
  {
    ...{ id: 'editorial', name: 'Editorial', columns: 2, marginRatio: 0.09, bodyRatio: 0.043, leading: 1.45 },
    blurb: 'Two justified columns in a serif, with a large first letter. For a piece that is read from start to end.',
    ...{ serifBody: true, justify: true, dropCap: true, runningHead: true, folio: true, pullQuotes: true },
  },
  {
    ...{ id: 'report', name: 'Report', columns: 1, marginRatio: 0.13, bodyRatio: 0.0265, leading: 1.5 },
    blurb: 'One wide column below a title band, with a rule above every section. For copy that readers look things up in.',
    ...{ titleBand: true, headingRule: true, runningHead: true, folio: true },
  },
  {
    ...{ id: 'magazine', name: 'Magazine', columns: 3, marginRatio: 0.07, bodyRatio: 0.056, leading: 1.4 },
    blurb: 'Three narrow columns around pictures and lifted sentences. For stories with something to look at.',
    ...{ titleBand: true, dropCap: true, folio: true, pullQuotes: true },
  },
  {
    ...{ id: 'booklet', name: 'Booklet', columns: 1, marginRatio: 0.12, bodyRatio: 0.029, leading: 1.5 },
    blurb: 'One calm column on facing pages, set like a book. For long reads that are folded and stapled.',
    ...{ serifBody: true, justify: true, dropCap: true, runningHead: true, folio: true, facing: true },
  },
  {
    ...{ id: 'newsletter', name: 'Newsletter', columns: 2, marginRatio: 0.07, bodyRatio: 0.038, leading: 1.4 },
    blurb: 'Two compact columns below a title band, with ruled headings. For news, lists and dates.',
    ...{ titleBand: true, headingRule: true, folio: true },
  },
]

export const USUAL_LOOK = LAYOUT_STYLES[0] as LayoutStyle
export const findLook = (id: string | undefined): LayoutStyle | undefined => LAYOUT_STYLES.find((look) => look.id === id)

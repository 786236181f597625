// A leaflet of one sheet, folded twice into three panels. The panel that is folded in is a little narrower than the others, or the sheet
// would not close; so the folds lie elsewhere on the outside than on the inside.
import type { BrandKit } from '../../records/document.ts'
import type { LineElement } from '../../slides/types.ts'
import { BASE_LAYER } from '../body.ts'
import { readableTextOn } from '../brand.ts'
import { buildTypeScale, defaultParagraphStyles, type TextLook } from '../flow/styles.ts'
import { findDesignSize } from '../sizes.ts'
import type { DesignText } from '../text.ts'
import { newFrame } from '../threads.ts'
import type { DesignBody, DesignElement, DesignPage } from '../types.ts'
import { artColours, bouquet, drawing, hills, stillLife, wreath } from './art.ts'
import { drawingAt, rectAt, TIGHT, textAt } from './elements.ts'
import { shade, solid } from './palette.ts'

const STORY = 'course'
const [WIDTH, HEIGHT] = [1123, 794]
/** Three millimetres less than the others. */
const FLAP = 367
const PANEL = (WIDTH - FLAP) / 2
/** Where the sheet is folded, from the left edge of each side. */
export const TRIFOLD_FOLDS = { outside: [FLAP, FLAP + PANEL], inside: [PANEL, 2 * PANEL] } as const

const MARGIN = 38
const BAND = 208
const TOP = 256
const BOTTOM = HEIGHT - 44
const LOOK: TextLook = { bodyRatio: 0.053, leading: 1.45 }
const INK = '#1c1917'

const TEXT: DesignText = {
  blocks: [
    { kind: 'heading', level: 1, text: 'Your hands know more than you think' },
    {
      kind: 'paragraph',
      text: 'Nobody is born able to centre clay. It takes most people two evenings, a good deal of laughing and one ruined sleeve. After that the wheel does half of the work, and you can begin to decide what your bowl is going to be.',
    },
    {
      kind: 'paragraph',
      text: 'We teach in groups of six, so that there is always a hand free for yours. You need no talent, no tools and no plan. Wear something that may get dirty.',
    },
    { kind: 'heading', level: 2, text: 'The six evenings' },
    {
      kind: 'list',
      ordered: true,
      items: [
        'Kneading, and why it matters',
        'Centring, again and again',
        'Pulling up a wall',
        'Bowls that stay round',
        'Turning the foot',
        'Glaze, fire and patience',
      ],
    },
    {
      kind: 'paragraph',
      text: 'Missed one? Come to the open workshop on Saturday and catch up. It belongs to the course and costs nothing more.',
    },
    { kind: 'heading', level: 2, text: 'What you take home' },
    {
      kind: 'paragraph',
      text: 'Between four and nine pieces, depending on how strict you are with yourself. We fire everything that is dry and does not hide an air bubble. Collect it two weeks after the last evening, wrapped in newspaper and still a little warm from the kiln.',
    },
    { kind: 'heading', level: 2, text: 'And after that' },
    {
      kind: 'paragraph',
      text: 'Many stay. The wheels are free for former pupils on Mondays and Thursdays, clay is paid for by the kilo, and somebody always makes tea. A shelf with your name on it comes with the first month.',
    },
    {
      kind: 'paragraph',
      text: 'If you would rather give an evening than take one, we have cards for that. They never run out, and neither does the clay.',
    },
  ],
}
const FACTS: readonly (readonly [string, string])[] = [
  ['When', 'Tuesdays, from seven to nine'],
  ['Where', 'The old dairy, Ford Street 8'],
  ['How much', '140, with all clay and firing'],
  ['How many', 'Six people to a course'],
]

/** In the part that is cut off, so that the printer can see where to fold. */
const foldMarks = (folds: readonly number[]): LineElement[] =>
  folds.flatMap((x, at) =>
    [-12, HEIGHT + 3].map(
      (y, side): LineElement => ({
        ...{ id: `fold-${at + 1}-${side ? 'foot' : 'head'}`, type: 'line', x, y, w: 0, h: 9, x2: x, y2: y + 9, z: 9 },
        ...{ stroke: INK, strokeWidth: 1 },
      }),
    ),
  )

export function trifold(kit: BrandKit): DesignBody {
  const { category } = findDesignSize('a4-landscape') ?? { category: 'publication' }
  const { fontBody, fontHeading } = kit
  const art = artColours(kit)
  const { deep, main, pale, soft, warm } = art
  const onDeep = readableTextOn(deep)
  const [back, front] = TRIFOLD_FOLDS.outside
  const white = solid('#ffffff')

  const outside: DesignElement[] = [
    rectAt({ id: 'flap', x: 0, y: 0, w: back, h: HEIGHT, z: 1 }, pale),
    rectAt({ id: 'cover', x: front, y: 0, w: PANEL, h: HEIGHT, z: 1 }, deep),
    textAt(
      { id: 'know', x: MARGIN, y: 76, w: FLAP - 2 * MARGIN, h: 44, z: 4 },
      { text: 'Good to know', size: 32, color: deep, font: fontHeading, bold: true, lineHeight: TIGHT },
    ),
    ...FACTS.flatMap(([label, text], at): DesignElement[] => [
      textAt(
        { id: `label-${at}`, x: MARGIN, y: 162 + at * 74, w: FLAP - 2 * MARGIN, h: 24, z: 4 },
        { text: label, size: 15, color: deep, font: fontHeading, bold: true },
      ),
      textAt(
        { id: `fact-${at}`, x: MARGIN, y: 187 + at * 74, w: FLAP - 2 * MARGIN, h: 46, z: 4 },
        { text, size: 15.5, color: INK, font: fontBody, lineHeight: 1.4 },
      ),
    ]),
    drawingAt({ id: 'jug', x: 188, y: 550, w: 140, h: 217, z: 3 }, drawing(400, 620, bouquet(art, [soft, main]))),
    drawingAt({ id: 'mark', x: back + PANEL / 2 - 56, y: 462, w: 112, h: 112, z: 3 }, drawing(400, 400, wreath(main))),
    textAt(
      { id: 'sender', x: back + MARGIN, y: 604, w: PANEL - 2 * MARGIN, h: 30, z: 4 },
      { text: 'The pottery in the old dairy', size: 17, color: deep, font: fontHeading, bold: true, align: 'center' },
    ),
    textAt(
      { id: 'address', x: back + MARGIN, y: 640, w: PANEL - 2 * MARGIN, h: 80, z: 4 },
      {
        text: 'Ford Street 8, behind the bridge\n+00 000 000 000\nyourbrand.example',
        ...{ size: 14, color: '#44403c', font: fontBody, align: 'center', lineHeight: 1.6 },
      },
    ),
    textAt(
      { id: 'title', x: front + MARGIN, y: 92, w: PANEL - 2 * MARGIN, h: 200, z: 4 },
      { text: 'Six\nevenings\nwith clay', size: 56, color: onDeep, font: fontHeading, bold: true, lineHeight: TIGHT },
    ),
    textAt(
      { id: 'line', x: front + MARGIN, y: 306, w: PANEL - 2 * MARGIN, h: 52, z: 4 },
      { text: 'A course for people who have never touched a wheel', size: 17, color: onDeep, font: fontBody },
    ),
    rectAt({ id: 'table', x: front, y: 660, w: PANEL, h: HEIGHT - 660, z: 2 }, main),
    drawingAt({ id: 'pots', x: front + 16, y: 460, w: 346, h: 216, z: 3 }, drawing(640, 400, stillLife({ ...art, main: soft }))),
    ...foldMarks(TRIFOLD_FOLDS.outside),
  ]

  const inside: DesignElement[] = [
    drawingAt(
      { id: 'hills', x: 0, y: 0, w: WIDTH, h: BAND, z: 1 },
      drawing(
        WIDTH,
        BAND,
        `<rect width="${WIDTH}" height="${BAND}" fill="${pale}"/><g transform="translate(0 22)">${hills(WIDTH, BAND, { sun: warm, tones: [soft, shade(main, 0.2), main, deep] })}</g>`,
      ),
      { fit: 'cover' },
    ),
    ...[0, ...TRIFOLD_FOLDS.inside].map((x, at) => ({
      ...newFrame({ x: x + MARGIN, y: TOP, w: (at < 2 ? PANEL : FLAP) - 2 * MARGIN, h: BOTTOM - TOP }, STORY, at + 1, 4),
      id: `text-${at + 1}`,
    })),
    ...foldMarks(TRIFOLD_FOLDS.inside),
  ]
  const pages: DesignPage[] = [
    { id: 'pg-1', background: white, elements: outside, masterId: null },
    { id: 'pg-2', background: white, elements: inside, masterId: null },
  ]
  return {
    ...{ schemaVersion: 1, width: WIDTH, height: HEIGHT, category, brandApplied: true, activePage: 0, editingMasterId: null },
    ...{ background: white, elements: outside, pages, pageNumberStart: 1 },
    masters: [{ id: 'master-1', name: 'Master A', elements: [] }],
    layers: [{ ...BASE_LAYER }],
    margins: { top: MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN },
    paragraphStyles: defaultParagraphStyles(buildTypeScale(LOOK, kit, PANEL - 2 * MARGIN), LOOK),
    stories: { [STORY]: TEXT },
  }
}

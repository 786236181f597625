// A newsletter of four pages: one text runs through it, around a sentence and a drawing.
import type { BrandKit } from '../../records/document.ts'
import { BASE_LAYER } from '../body.ts'
import { readableTextOn } from '../brand.ts'
import { buildTypeScale, defaultParagraphStyles, type TextLook } from '../flow/styles.ts'
import { findDesignSize } from '../sizes.ts'
import type { DesignText } from '../text.ts'
import { newFrame } from '../threads.ts'
import type { DesignBody, DesignElement, DesignPage } from '../types.ts'
import { artColours, bouquet, drawing, hills, stillLife } from './art.ts'
import { drawingAt, rectAt, TIGHT, textAt } from './elements.ts'
import { shade, solid } from './palette.ts'

const STORY = 'news'
const LOOK: TextLook = { bodyRatio: 0.0444, leading: 1.5 }
const MARGIN = 56
const GUTTER = 24
const COLUMN = 329
const RIGHT = MARGIN + COLUMN + GUTTER
const INK = '#1c1917'

const TEXT: DesignText = {
  blocks: [
    { kind: 'heading', level: 1, text: 'The garden has a second gate' },
    {
      kind: 'paragraph',
      text: 'For eleven years everybody came in past the bins. Since March there is a gate on Mill Lane, wide enough for a pram and a wheelbarrow at once, and on the first Saturday forty people walked through it who had never been here before.',
    },
    {
      kind: 'paragraph',
      text: 'Most of them stayed for an hour. Some went home with a tray of beans. Three have asked for a bed of their own, and two of those have never planted anything in their lives, which is exactly who the garden is for.',
    },
    { kind: 'heading', level: 2, text: 'What grows now' },
    {
      kind: 'paragraph',
      text: 'The long bed by the wall is warm enough for tomatoes from the middle of May. Please leave the fleece on at night until then. The herbs have moved to the kitchen door, where the cooks asked for them, and the old herb spiral is free for anybody with an idea.',
    },
    {
      kind: 'list',
      ordered: false,
      items: ['Beans and peas along the fence', 'Salad under glass, ready to cut', 'Sweet peas for the tables'],
    },
    { kind: 'heading', level: 2, text: 'Water, and less of it' },
    {
      kind: 'paragraph',
      text: 'Two new barrels stand behind the shed. Together they hold what a dry week needs, so the hose can stay on its hook. If you water, do it before nine, slowly and at the root. The leaves do not drink.',
    },
    {
      kind: 'paragraph',
      text: 'We measured last summer: half of what came out of the hose never reached a plant. A layer of cut grass on the soil saves more than any rule, and it costs nothing but the walk to the compost.',
    },
    { kind: 'heading', level: 1, text: 'A kitchen for the harvest' },
    {
      kind: 'paragraph',
      text: 'In June the big table comes back out. Every second Thursday we cook what is ripe, and whoever peels, eats. There is no list and no fee. Bring a knife you like and a box for what is left over.',
    },
    {
      kind: 'paragraph',
      text: 'The first evening belongs to the broad beans. Samira has promised her grandmother’s way with them, which takes a whole afternoon and, we are told, a good deal of talking. If you would like to learn it, be there at three.',
    },
    { kind: 'heading', level: 2, text: 'Who does what' },
    {
      kind: 'paragraph',
      text: 'Nobody has to do everything. The board by the shed shows what is waiting, in small pieces: ten minutes, half an hour, a morning. Take one, do it, cross it out. That is the whole system, and it has kept this place alive through two very wet years.',
    },
    {
      kind: 'paragraph',
      text: 'If something breaks, write it on the board too. A broken thing that everybody knows about is mended within days. One that nobody mentions stays broken until autumn.',
    },
    { kind: 'heading', level: 2, text: 'Bees, again' },
    {
      kind: 'paragraph',
      text: 'The two hives behind the pear tree came through the winter. They need a quiet path of about three steps in front of them, so the bench has moved to the other side. Honey is shared out in August, one jar for everybody who has a bed, and a spoonful for everybody who asks.',
    },
    { kind: 'heading', level: 2, text: 'Thank you' },
    {
      kind: 'paragraph',
      text: 'To the bakery for the crates, to the school for the signs, and to everybody who carried a plank of the new gate. You know which one is yours.',
    },
  ],
}
const CONTENTS = 'What grows now\nWater, and less of it\nA kitchen for the harvest\nBroad beans, Samira’s way'
const INGREDIENTS =
  'Broad beans, 2 kilos\nOlive oil, plenty\nFour cloves of garlic\nOne lemon\nDill, a fistful\nYoghurt\nBread from yesterday\nSalt'
const STEPS: readonly (readonly [string, string])[] = [
  ['Shell them together', 'It takes an hour alone and ten minutes with friends. Blanch the beans and slip off their skins.'],
  ['Warm the garlic', 'Slowly, in more oil than seems right, until the kitchen smells of it. It must not turn brown.'],
  ['Add beans and lemon', 'Stir, put the lid on and leave them alone for a quarter of an hour. Then the dill, all of it.'],
]
const DATES: readonly (readonly [string, string])[] = [
  ['4 May', 'Seed swap, from ten'],
  ['18 May', 'Tomatoes go out'],
  ['5 June', 'First supper at the big table'],
  ['21 June', 'The longest evening'],
]

interface Look {
  size: number
  color: string
  bold?: true
  lineHeight?: number
}

export function newsletter(kit: BrandKit): DesignBody {
  const { w: width, h: height, category } = findDesignSize('a4-portrait') ?? { w: 794, h: 1123, category: 'publication' }
  const { colorPrimary, fontHeading, fontBody } = kit
  const art = artColours(kit)
  const { deep, main, soft, pale, warm } = art
  const onDeep = readableTextOn(deep)
  const bottom = height - MARGIN
  const white = solid('#ffffff')
  const columns = (page: number, top: number, ends: readonly [number, number] = [bottom, bottom]): DesignElement[] =>
    [MARGIN, RIGHT].map((x, at) => ({
      ...newFrame({ x, y: top, w: COLUMN, h: (ends[at] ?? bottom) - top }, STORY, page * 10 + at, 5),
      id: `text-${page}-${at}`,
    }))
  const page = (id: number, elements: DesignElement[], more: Partial<DesignPage> = {}): DesignPage => ({
    ...{ id: `pg-${id}`, background: white, elements },
    ...more,
  })

  const words = (id: string, [x, y, w, h]: readonly [number, number, number, number], text: string, look: Look): DesignElement =>
    textAt({ id, x, y, w, h, z: 6 }, { font: look.bold ? fontHeading : fontBody, ...look, text })
  const cover = page(
    1,
    [
      rectAt({ id: 'sky', x: 0, y: 0, w: width, h: 480, z: 1 }, pale),
      drawingAt(
        { id: 'hills', x: 0, y: 170, w: width, h: 340, z: 2 },
        drawing(794, 340, hills(794, 340, { sun: warm, tones: [soft, shade(main, 0.2), main, deep] })),
      ),
      words('name', [MARGIN, 50, 660, 104], 'Garden News', { size: 92, color: deep, bold: true, lineHeight: TIGHT }),
      words('issue', [MARGIN + 5, 158, 420, 28], 'Spring · For everybody on Mill Lane', { size: 17, color: deep, bold: true }),
      ...columns(1, 552, [bottom, 842]),
      rectAt({ id: 'panel', x: RIGHT, y: 868, w: COLUMN, h: bottom - 868, z: 4 }, pale),
      words('inside', [RIGHT + 24, 888, COLUMN - 48, 30], 'In this issue', { size: 20, color: deep, bold: true }),
      words('contents', [RIGHT + 24, 926, COLUMN - 48, 124], CONTENTS, { size: 15, color: INK, lineHeight: 1.8 }),
    ],
    { masterId: null },
  )
  const second = page(2, [
    rectAt({ id: 'wall', x: 0, y: 0, w: width, h: 430, z: 1 }, pale),
    rectAt({ id: 'shelf', x: 0, y: 430, w: width, h: 46, z: 1 }, deep),
    drawingAt({ id: 'still', x: 330, y: 158, w: 440, h: 275, z: 2 }, drawing(640, 400, stillLife(art))),
    words('lifted', [MARGIN, 96, 420, 190], 'Whoever peels, eats.', { size: 62, color: deep, bold: true, lineHeight: TIGHT }),
    ...columns(2, 526, [1024, bottom]),
  ])
  const third = page(3, [
    words('recipe', [MARGIN, 104, 640, 130], 'Broad beans,\nSamira’s way', {
      size: 54,
      color: colorPrimary,
      bold: true,
      lineHeight: TIGHT,
    }),
    words('serves', [MARGIN, 246, 640, 28], 'For six, or four who have been digging', { size: 18, color: '#57534e' }),
    rectAt({ id: 'card', x: MARGIN, y: 318, w: COLUMN - 60, h: 452, z: 3 }, pale),
    words('need', [MARGIN + 24, 340, 220, 32], 'You need', { size: 22, color: deep, bold: true }),
    words('things', [MARGIN + 24, 384, 230, 370], INGREDIENTS, { size: 17, color: INK, lineHeight: 2 }),
    ...STEPS.flatMap(([title, text], at): DesignElement[] => [
      words(`number-${at}`, [RIGHT - 60, 312 + at * 154, 48, 60], String(at + 1), { size: 46, color: warm, bold: true, lineHeight: TIGHT }),
      words(`step-${at}`, [RIGHT - 4, 318 + at * 154, COLUMN + 4, 30], title, { size: 20, color: INK, bold: true }),
      words(`how-${at}`, [RIGHT - 4, 350 + at * 154, COLUMN + 4, 94], text, { size: 15.5, color: '#44403c', lineHeight: 1.5 }),
    ]),
    drawingAt(
      { id: 'field', x: 0, y: 860, w: width, h: 263, z: 1 },
      drawing(794, 263, hills(794, 263, { sun: warm, tones: [pale, soft, main, deep] })),
    ),
  ])
  const back = page(
    4,
    [
      textAt(
        { id: 'come', x: MARGIN, y: 84, w: 520, h: 170, z: 2 },
        { text: 'Come as\nyou are.', size: 76, color: onDeep, font: fontHeading, bold: true, lineHeight: TIGHT },
      ),
      drawingAt({ id: 'bouquet', x: 470, y: 470, w: 300, h: 465, z: 1 }, drawing(400, 620, bouquet(art))),
      ...DATES.flatMap(([day, what], at): DesignElement[] => [
        textAt(
          { id: `day-${at}`, x: MARGIN, y: 330 + at * 84, w: 380, h: 30, z: 2 },
          { text: day, size: 22, color: warm, font: fontHeading, bold: true },
        ),
        textAt(
          { id: `what-${at}`, x: MARGIN, y: 360 + at * 84, w: 380, h: 26, z: 2 },
          { text: what, size: 17, color: onDeep, font: fontBody },
        ),
      ]),
      textAt(
        { id: 'address', x: MARGIN, y: 1000, w: 500, h: 52, z: 2 },
        { text: 'Mill Lane 4, behind the bakery\nOpen from eight until dusk', size: 16, color: onDeep, font: fontBody, lineHeight: 1.5 },
      ),
    ],
    { masterId: null, background: solid(deep) },
  )
  const pages = [cover, second, third, back]
  const foot = { size: 12, color: '#57534e', font: fontBody }
  return {
    ...{ schemaVersion: 1, width, height, category, brandApplied: true, activePage: 0, editingMasterId: null, pageNumberStart: 1 },
    background: cover.background,
    elements: cover.elements,
    pages,
    masters: [
      {
        id: 'master-1',
        name: 'Master A',
        elements: [
          textAt({ id: 'head', x: MARGIN, y: 48, w: 400, h: 20, z: 1 }, { ...foot, text: 'Garden News' }),
          textAt({ id: 'folio', x: width - MARGIN - 100, y: 48, w: 100, h: 20, z: 1 }, { ...foot, text: '{#}', align: 'right' }),
          rectAt({ id: 'rule', x: MARGIN, y: 74, w: width - 2 * MARGIN, h: 1, z: 1 }, '#d6d3d1'),
        ],
      },
    ],
    layers: [{ ...BASE_LAYER }],
    guides: { v: [], h: [] },
    margins: { top: MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN },
    columns: { count: 2, gutter: GUTTER },
    paragraphStyles: defaultParagraphStyles(buildTypeScale(LOOK, kit, COLUMN), LOOK),
    stories: { [STORY]: TEXT },
  }
}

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
const LOOK: TextLook = { bodyRatio: 0.0405, leading: 1.5 }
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
    { kind: 'heading', level: 2, text: 'Thank you' },
    {
      kind: 'paragraph',
      text: 'To the bakery for the crates, to the school for the signs, and to everybody who carried a plank of the new gate. You know which one is yours.',
    },
  ],
}
const DATES: readonly (readonly [string, string])[] = [
  ['4 May', 'Seed swap, from ten'],
  ['18 May', 'Tomatoes go out'],
  ['5 June', 'First supper at the big table'],
  ['21 June', 'The longest evening'],
]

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

  const cover = page(
    1,
    [
      rectAt({ id: 'sky', x: 0, y: 0, w: width, h: 430, z: 1 }, pale),
      drawingAt(
        { id: 'hills', x: 0, y: 150, w: width, h: 300, z: 2 },
        drawing(794, 300, hills(794, 300, { sun: warm, tones: [soft, shade(main, 0.2), main, deep] })),
      ),
      textAt(
        { id: 'name', x: MARGIN, y: 54, w: 600, h: 92, z: 3 },
        { text: 'Garden News', size: 82, color: deep, font: fontHeading, bold: true, lineHeight: TIGHT },
      ),
      textAt(
        { id: 'issue', x: MARGIN + 4, y: 152, w: 420, h: 26, z: 3 },
        { text: 'Spring · For everybody on Mill Lane', size: 16, color: deep, font: fontBody, bold: true },
      ),
      ...columns(1, 490, [bottom, 832]),
      rectAt({ id: 'panel', x: RIGHT, y: 860, w: COLUMN, h: bottom - 860, z: 4 }, pale),
      textAt(
        { id: 'inside', x: RIGHT + 24, y: 880, w: COLUMN - 48, h: 30, z: 6 },
        { text: 'In this issue', size: 19, color: deep, font: fontHeading, bold: true },
      ),
      textAt(
        { id: 'contents', x: RIGHT + 24, y: 916, w: COLUMN - 48, h: 130, z: 6 },
        {
          text: 'What grows now\nWater, and less of it\nA kitchen for the harvest\nDates until midsummer',
          size: 15,
          color: INK,
          font: fontBody,
          lineHeight: 1.75,
        },
      ),
    ],
    { masterId: null },
  )
  const second = page(2, [
    ...columns(2, 96),
    {
      ...drawingAt({ id: 'still', x: RIGHT, y: 760, w: COLUMN, h: 206, z: 6 }, drawing(640, 400, stillLife(art))),
      wrap: { mode: 'square', offset: 20 },
    },
  ])
  const third = page(3, [
    ...columns(3, 96),
    {
      ...textAt(
        { id: 'lifted', x: MARGIN, y: 420, w: COLUMN, h: 132, z: 6 },
        { text: 'Whoever peels, eats.', size: 44, color: colorPrimary, font: fontHeading, bold: true, lineHeight: TIGHT },
      ),
      wrap: { mode: 'square', offset: 24 },
    },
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

// A menu on one page. Its dishes are one text in two columns: a further dish moves the others on.
import type { BrandKit } from '../../records/document.ts'
import { BASE_LAYER } from '../body.ts'
import { buildTypeScale, defaultParagraphStyles, type ParagraphStyle, type TextLook } from '../flow/styles.ts'
import { findDesignSize } from '../sizes.ts'
import type { DesignText, DesignTextBlock } from '../text.ts'
import { newFrame } from '../threads.ts'
import type { DesignBody, DesignElement, StyleSheet } from '../types.ts'
import { artColours, drawing, stillLife } from './art.ts'
import { drawingAt, rectAt, TIGHT, textAt } from './elements.ts'
import { solid } from './palette.ts'

const STORY = 'dishes'
const LOOK: TextLook = { bodyRatio: 0.048, leading: 1.4 }
const [MARGIN, GUTTER, COLUMN] = [72, 50, 300]

type Dish = readonly [name: string, price: string, about: string]
const COURSES: readonly (readonly [string, readonly Dish[]])[] = [
  [
    'To begin',
    [
      ['Tomato soup', '6', 'Slowly roasted, with basil oil and toast'],
      ['Warm goat’s cheese', '8', 'Honey, walnuts, bitter leaves'],
      ['Beans on sourdough', '7', 'Lemon, mint, a soft egg'],
    ],
  ],
  [
    'Then',
    [
      ['Mushroom pie', '14', 'Ale gravy and buttered greens'],
      ['Trout from the grill', '17', 'New potatoes, cucumber, dill'],
      ['Barley risotto', '13', 'Squash, sage, brown butter'],
      ['Sunday roast', '18', 'With everything, until it is gone'],
    ],
  ],
  [
    'Something sweet',
    [
      ['Plum crumble', '6', 'Custard or cream, or both'],
      ['Chocolate pot', '6', 'Sea salt and a thin biscuit'],
      ['Three cheeses', '9', 'Oatcakes and quince'],
    ],
  ],
  [
    'To drink',
    [
      ['Apple juice', '3', 'Pressed two fields away'],
      ['House wine', '5', 'Red or white, by the glass'],
      ['Ginger beer', '3', 'Brewed in the cellar, with a kick'],
      ['Tea for two', '4', 'In the big brown pot'],
    ],
  ],
]

const DISHES: DesignText = {
  blocks: COURSES.flatMap(([course, dishes]): DesignTextBlock[] => [
    { kind: 'heading', level: 1, text: course },
    ...dishes.flatMap(([name, price, about]): DesignTextBlock[] => [
      { kind: 'heading', level: 3, text: `${name}  ·  ${price}` },
      { kind: 'paragraph', text: about },
    ]),
  ]),
}

function menuStyles(kit: BrandKit): StyleSheet {
  const sheet = defaultParagraphStyles(buildTypeScale(LOOK, kit, COLUMN), LOOK)
  const own: Readonly<Record<string, ParagraphStyle['props']>> = {
    body: { color: '#57534e', spaceAfter: 13, fontSize: 15.5 },
    heading1: { fontSize: 30, spaceBefore: 24, spaceAfter: 10 },
    heading3: { fontSize: 19, spaceBefore: 0, spaceAfter: 1 },
  }
  return {
    ...sheet,
    paragraph: sheet.paragraph.map((style) => ({ ...style, props: { ...(style.props as object), ...own[style.id] } })),
  }
}

export function menu(kit: BrandKit): DesignBody {
  const { w: width, h: height, category } = findDesignSize('a4-portrait') ?? { w: 794, h: 1123, category: 'publication' }
  const { fontBody, fontHeading } = kit
  const art = artColours(kit)
  const top = 414
  const elements: DesignElement[] = [
    rectAt({ id: 'cloth', x: 0, y: 0, w: width, h: 350, z: 1 }, art.pale),
    rectAt({ id: 'table', x: 0, y: 300, w: width, h: 50, z: 2 }, art.deep),
    drawingAt({ id: 'pots', x: 400, y: 92, w: 352, h: 220, z: 3 }, drawing(640, 400, stillLife(art))),
    textAt(
      { id: 'name', x: MARGIN, y: 84, w: 380, h: 150, z: 4 },
      { text: 'The long\ntable', size: 66, color: art.deep, font: fontHeading, bold: true, lineHeight: TIGHT },
    ),
    textAt(
      { id: 'line', x: MARGIN + 2, y: 242, w: 320, h: 28, z: 4 },
      { text: 'Cooked here, every day from noon', size: 17, color: art.deep, font: fontBody },
    ),
    ...[0, 1].map((at) => ({
      ...newFrame({ x: MARGIN + at * (COLUMN + GUTTER), y: top, w: COLUMN, h: 596 }, STORY, at + 1, 4),
      id: `dishes-${at + 1}`,
    })),
    textAt(
      { id: 'note', x: MARGIN, y: 1062, w: width - 2 * MARGIN, h: 22, z: 4 },
      { text: 'Tell us what you cannot eat. We cook around it.', size: 13, color: '#57534e', font: fontBody, align: 'center' },
    ),
  ]
  const background = solid('#ffffff')
  return {
    ...{ schemaVersion: 1, width, height, category, brandApplied: true, activePage: 0, editingMasterId: null, pageNumberStart: 1 },
    ...{ background, elements, pages: [{ id: 'pg-1', background, elements, masterId: null }] },
    masters: [{ id: 'master-1', name: 'Master A', elements: [] }],
    layers: [{ ...BASE_LAYER }],
    margins: { top: MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN },
    columns: { count: 2, gutter: GUTTER },
    paragraphStyles: menuStyles(kit),
    stories: { [STORY]: DISHES },
  }
}

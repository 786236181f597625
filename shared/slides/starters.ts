// Slides to begin with, built for the theme of the deck.
import { newId } from '../newId.ts'
import { bodyBox, titleBox } from './layouts.ts'
import type { Box, ListStyle, Paragraph, SlideElement, SlideTheme, TextElement, TextRun } from './types.ts'

export interface StarterSlide {
  id: string
  name: string
  description: string
  build: (theme: SlideTheme) => SlideElement[]
}

const at = (x: number, y: number, w: number, h: number): Box => ({ x, y, w, h })

const bar = (box: Box, color: string, z = 0): SlideElement => ({
  id: newId(),
  type: 'shape',
  shape: 'rect',
  ...box,
  z,
  cornerRadius: 4,
  fill: { type: 'solid', color },
})
const heading = (theme: SlideTheme, box: Box, text: string, vAlign: 'top' | 'middle' = 'top'): TextElement => ({
  ...titleBox(theme, box, { text }),
  vAlign,
})

type TextOptions = Pick<TextElement, 'styleRole' | 'vAlign'> & { font: string; align?: Paragraph['align']; z?: number }
function words(box: Box, run: TextRun, { font, align = 'left', z = 2, styleRole, vAlign = 'top' }: TextOptions): TextElement {
  return {
    id: newId(),
    type: 'text',
    ...box,
    z,
    fontFamily: font,
    vAlign,
    ...(styleRole && { styleRole }),
    paragraphs: [{ runs: [run], align }],
  }
}
const body = (theme: SlideTheme, box: Box, text: string, more: Partial<TextOptions> = {}): TextElement =>
  words(box, { text, ...theme.bodyStyle }, { font: theme.fontBody, styleRole: 'body', ...more })
const list = (theme: SlideTheme, box: Box, listStyle: ListStyle, items: readonly string[]): TextElement =>
  bodyBox(
    theme,
    box,
    items.map((text) => ({ runs: [{ text, ...theme.bodyStyle }], align: 'left', bulletLevel: 0, listStyle })),
  )

/** Where it stands, the next picture goes. */
export const PICTURE_HINT = 'Insert an image here using Image in the toolbar'

export const STARTER_SLIDES: readonly StarterSlide[] = [
  {
    id: 'cover',
    name: 'Cover',
    description: 'Big title with an accent bar and a subtitle',
    build: (theme) => [
      bar(at(140, 232, 84, 10), theme.accent),
      heading(theme, at(140, 256, 1000, 130), 'Presentation title', 'middle'),
      body(theme, at(140, 402, 1000, 70), 'Subtitle, author or date'),
    ],
  },
  {
    id: 'section',
    name: 'Section',
    description: 'A divider between parts of the deck',
    build: (theme) => [bar(at(120, 300, 16, 140), theme.accent), heading(theme, at(156, 300, 1000, 140), 'Section title', 'middle')],
  },
  {
    id: 'agenda',
    name: 'Agenda',
    description: 'A numbered list of what is coming',
    build: (theme) => [
      heading(theme, at(80, 60, 1120, 100), 'Agenda'),
      list(theme, at(80, 190, 1120, 460), 'number', ['Where we are today', 'The opportunity', 'Our approach', 'What we need from you']),
    ],
  },
  {
    id: 'bullets',
    name: 'Title + bullets',
    description: 'A heading with a bulleted body',
    build: (theme) => [
      heading(theme, at(80, 60, 1120, 110), 'Slide title'),
      list(theme, at(80, 200, 1120, 460), 'bullet', ['First key point', 'Second key point', 'Third key point']),
    ],
  },
  {
    id: 'comparison',
    name: 'Comparison',
    description: 'Two columns side by side',
    build: (theme) => [
      heading(theme, at(80, 50, 1120, 90), 'Compare the options'),
      ...[80, 660].flatMap((left, index): SlideElement[] => {
        const head = at(left, 170, 540, 64)
        const name: TextRun = { text: `Option ${'AB'[index]}`, bold: true, fontSize: 24, color: '#ffffff' }
        return [
          bar(head, theme.accent),
          words(head, name, { font: theme.fontHeading, align: 'center', vAlign: 'middle', z: 4 }),
          list(theme, at(left + 16, 256, 508, 384), 'bullet', ['Benefit one', 'Benefit two', 'Benefit three']),
        ]
      }),
    ],
  },
  {
    id: 'bignumber',
    name: 'Big number',
    description: 'A single statistic with a caption',
    build: (theme) => [
      words(
        at(140, 180, 1000, 220),
        { text: '87%', bold: true, fontSize: 168, color: theme.accent },
        { font: theme.fontHeading, align: 'center', vAlign: 'middle', z: 3 },
      ),
      words(
        at(140, 420, 1000, 130),
        { text: 'Explain what this number means and why it matters', fontSize: theme.bodyStyle.fontSize + 6, color: theme.textColor },
        { font: theme.fontBody, align: 'center' },
      ),
    ],
  },
  {
    id: 'quote',
    name: 'Quote',
    description: 'A pull quote with attribution',
    build: (theme) => [
      words(at(116, 110, 220, 180), { text: '“', bold: true, fontSize: 200, color: theme.accent }, { font: theme.fontHeading, z: 1 }),
      words(
        at(180, 250, 920, 230),
        {
          text: 'A memorable line that captures the single idea of this slide.',
          italic: true,
          fontSize: 40,
          color: theme.textColor,
        },
        { font: theme.fontHeading },
      ),
      words(at(180, 498, 920, 60), { text: '— Name, role', ...theme.bodyStyle }, { font: theme.fontBody }),
    ],
  },
  {
    id: 'image-caption',
    name: 'Image + caption',
    description: 'A large image placeholder with a caption',
    build: (theme) => {
      const picture = at(80, 146, 1120, 446)
      const hint: TextRun = { text: PICTURE_HINT, fontSize: 22, color: '#78716c' }
      return [
        heading(theme, at(80, 48, 1120, 80), 'Title'),
        bar(picture, '#e7e5e4'),
        words(picture, hint, { font: theme.fontBody, align: 'center', vAlign: 'middle' }),
        body(theme, at(80, 606, 1120, 70), 'Caption for the image above'),
      ]
    },
  },
  {
    id: 'closing',
    name: 'Closing',
    description: 'A thank-you slide to end on',
    build: (theme) => [
      heading(theme, at(140, 270, 1000, 150), 'Thank you', 'middle'),
      body(theme, at(140, 430, 1000, 70), 'Questions? you@example.com'),
    ],
  },
  { id: 'blank', name: 'Blank', description: 'Start from nothing', build: () => [] },
]
export const findStarterSlide = (id: string): StarterSlide | undefined => STARTER_SLIDES.find((starter) => starter.id === id)

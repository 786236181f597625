// Sticky notes: dark text on the note's own colour, whatever the theme.
import { path } from '../numbers.ts'
import { type Box, type Draw, type Extra, fill, insetBy, line, poly, type Row, type ShapeDefinition, shade, shapes, stroke } from './kit.ts'

/**
 * Drawing, text insets and ruled lines all take the fold's size from here, so they move together.
 */
const fold = ({ m }: Box) => 0.14 * m
/** The lower right corner is folded up; what the note carries lies between. */
const note =
  (between?: Draw): Draw =>
  (box) => {
    // The body's outline cuts the corner off along a diagonal, and the shaded triangle then lies
    // just inside that cut. It comes last so that it covers anything drawn between.
    const [{ w, h }, k] = [box, fold(box)]
    const body = fill(
      poly([
        [0, 0],
        [w, 0],
        [w, h - k],
        [w - k, h],
        [0, h],
      ]),
    )
    // A Draw may return one part or a list; flat accepts both.
    return [
      body,
      ...(between ? [between(box)].flat() : []),
      shade(
        poly([
          [w - k, h],
          [w - k, h - k],
          [w, h - k],
        ]),
      ),
    ]
  }
/**
 * One accent serves as both the shape's colour and its border.
 */
const look = (paper: string, accent: string, defaultLabel: string): Extra => ({
  special: 'sticky',
  defaultLabel,
  color: accent,
  defaultStyle: { fill: paper, stroke: accent, textAlign: 'left', vAlign: 'top' },
})

/**
 * The bottom inset grows with the fold, which keeps the last line of text above it; the other
 * three sides stay at 10.
 */
const sticky = (id: string, label: string, paper: string, accent: string, keywords: string, w = 140, h = 140): Row => [
  id,
  label,
  w,
  h,
  note(),
  insetBy((box) => [10, 10, 10, fold(box) + 4]),
  `sticky, note, post-it, brainstorm, idea, memo, ${keywords}`,
  { ...look(paper, accent, 'Note'), minW: 24, minH: 24 },
]

/**
 * The text of the lined note starts 6 to the right of this line: at a width of 160 the margin is
 * 18, not 22.4, and text begins at 24.
 */
const margin = ({ w }: Box) => Math.min(0.14 * w, 18)
const rules: Draw = (box) => {
  const { w, h } = box
  // Spacing grows with the height, so a tall note gets wider gaps rather than more lines: 18 at a
  // height of 180, 400 at 4000. The floor of 4 keeps a very low note from turning solid.
  const gap = Math.max(0.1 * h, 4)
  let d = path`M${margin(box)},0 L${margin(box)},${h}`
  // Lines run the full width, so they must stop above the fold. At a height of 180 they start at
  // 28, 46 and 64. The leading space separates each from the path so far.
  for (let y = Math.min(0.2 * h, 28); y < h - fold(box) - 2; y += gap) d += ` ${line(0, y, w, y)}`
  return stroke(d)
}

// biome-ignore format: one shape a row
export const STICKY_SHAPES: ShapeDefinition[] = shapes('Sticky notes', [
  sticky('sticky-yellow', 'Yellow sticky', '#FEF08A', '#CA8A04', 'yellow'),
  sticky('sticky-pink', 'Pink sticky', '#FBCFE8', '#DB2777', 'pink'),
  sticky('sticky-green', 'Green sticky', '#BBF7D0', '#16A34A', 'green'),
  sticky('sticky-blue', 'Blue sticky', '#BFDBFE', '#2563EB', 'blue'),
  sticky('sticky-orange', 'Orange sticky', '#FED7AA', '#EA580C', 'orange'),
  sticky('sticky-purple', 'Purple sticky', '#E9D5FF', '#9333EA', 'purple, violet'),
  sticky('sticky-grey', 'Grey sticky', '#E5E7EB', '#6B7280', 'grey, gray, neutral'),
  sticky('sticky-wide', 'Wide sticky', '#FEF08A', '#CA8A04', 'wide, rectangle, long', 240, 120),
  sticky('sticky-small', 'Small sticky', '#FEF08A', '#CA8A04', 'small, mini, tag', 80, 80),
  ['sticky-lined', 'Lined note', 160, 180, note(rules), insetBy((box) => [margin(box) + 6, 6, 8, fold(box) + 4]), 'lined, notepad, paper, ruled, note, memo, sticky', { ...look('#FEF9C3', '#CA8A04', 'Notes'), minW: 30, minH: 30 }],
])

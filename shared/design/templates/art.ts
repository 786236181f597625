// The drawings of the templates, in the colours of the brand: leaves, pots, hills and cups.
import type { BrandKit } from '../../records/document.ts'
import { shade } from './palette.ts'

export interface ArtColours {
  deep: string
  main: string
  soft: string
  pale: string
  warm: string
  paper: string
}

const WARM = '#f0b44c'
const PAPER = '#fffaf1'

export const artColours = ({ colorPrimary: main, colorSecondary }: BrandKit): ArtColours => ({
  ...{ deep: shade(main, -0.5), main, soft: shade(main, 0.45), pale: shade(main, 0.82) },
  ...{ warm: colorSecondary ?? WARM, paper: PAPER },
})

const round = (length: number) => Math.round(length * 10) / 10
export const drawing = (width: number, height: number, inside: string, fit = 'xMidYMid meet'): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" preserveAspectRatio="${fit}">${inside}</svg>`

type Point = readonly [x: number, y: number]
interface Frond {
  from: Point
  /** What the stem bends toward. */
  bend: Point
  to: Point
  /** The length of the longest leaf. */
  leaf: number
  color: string
}

const LEAVES = 19

/** A fern: leaves on both sides of a bent stem, longest below the middle. */
export function frond({ from, bend, to, leaf, color }: Frond): string {
  const leaves: string[] = []
  for (let index = 0; index < LEAVES; index++) {
    const at = 0.16 + (0.84 * index) / (LEAVES - 1)
    const rest = 1 - at
    const along = (axis: 0 | 1) => rest * rest * from[axis] + 2 * rest * at * bend[axis] + at * at * to[axis]
    const slope = (axis: 0 | 1) => 2 * rest * (bend[axis] - from[axis]) + 2 * at * (to[axis] - bend[axis])
    const [x, y] = [along(0), along(1)]
    const direction = Math.atan2(slope(1), slope(0))
    const length = leaf * (0.12 + 0.88 * Math.sin(Math.PI * (0.22 + 0.76 * at)) ** 0.8)
    for (const side of [-1, 1]) {
      const turn = direction + side * 1.02
      const point = (share: number, off: number) =>
        `${round(x + length * share * Math.cos(turn + off))} ${round(y + length * share * Math.sin(turn + off))}`
      leaves.push(`M${round(x)} ${round(y)}Q${point(0.5, 0.36)} ${point(1, 0)}Q${point(0.5, -0.36)} ${round(x)} ${round(y)}`)
    }
  }
  const stem = `M${from.join(' ')}Q${bend.join(' ')} ${to.join(' ')}`
  return `<path d="${leaves.join('')}" fill="${color}"/><path d="${stem}" fill="none" stroke="${color}" stroke-width="${round(leaf * 0.06)}" stroke-linecap="round"/>`
}

interface Pot {
  /** Of its outline, in its drawing. */
  id: string
  path: string
  rim: { x: number; y: number; rx: number; ry: number }
  /** Its box, and how far down the glaze runs. */
  left: number
  right: number
  glaze: number
}
const VASE: Pot = {
  id: 'vase',
  path: 'M224.6 580A45.4 7.7 0 0 0 315.4 580C312.5 591.8 306.7 600.1 306.7 611.9C306.7 657 378 688.6 378 733.7C378 784.2 339 819.5 324 870A54 6.5 0 0 1 216 870C201 819.5 162 784.2 162 733.7C162 688.6 233.3 657 233.3 611.9C233.3 600.1 227.5 591.8 224.6 580Z',
  ...{ rim: { x: 270, y: 580, rx: 45.4, ry: 7.7 }, left: 158, right: 382, glaze: 700 },
}
const BOTTLE: Pot = {
  id: 'bottle',
  path: 'M803.4 250A28.8 4.9 0 0 0 861 250C858.9 262.6 854.7 271.4 854.7 284C854.7 309.2 855.9 326.8 858.3 352C863.1 402.4 922.2 437.6 922.2 488C922.2 525.8 907.9 552.2 902.4 590A70.2 8.4 0 0 1 762 590C756.5 552.2 742.2 525.8 742.2 488C742.2 437.6 801.3 402.4 806.1 352C808.5 326.8 809.7 309.2 809.7 284C809.7 271.4 805.5 262.6 803.4 250Z',
  ...{ rim: { x: 832.2, y: 250, rx: 28.8, ry: 4.9 }, left: 738, right: 926, glaze: 370 },
}
const BOWL: Pot = {
  id: 'bowl',
  path: 'M278 570A118 20.1 0 0 0 514 570C507.7 592.6 506.1 608.4 495.1 631C486.8 648.2 443.2 660.2 443.2 677.4C443.2 682.8 444.9 686.6 445.6 692A49.6 5.9 0 0 1 346.4 692C347.1 686.6 348.8 682.8 348.8 677.4C348.8 660.2 305.2 648.2 296.9 631C285.9 608.4 284.3 592.6 278 570Z',
  ...{ rim: { x: 396, y: 570, rx: 118, ry: 20.1 }, left: 274, right: 518, glaze: 612 },
}

/** The lower edge of a glaze that ran. */
function drips({ left, right, glaze }: Pot): string {
  const step = (right - left) / 8
  const waves = Array.from({ length: 8 }, (_, at) => `q${round(step / 2)} ${at % 2 ? 10 : 26} ${round(step)} 0`)
  return `M${left} 0V${glaze}${waves.join('')}V0Z`
}

function pot(shape: Pot, { body, glaze, inside }: { body: string; glaze: string; inside: string }): string {
  const { id, path, rim, left, right } = shape
  const away = round(-0.2 * (right - left))
  return [
    `<clipPath id="${id}"><path d="${path}"/></clipPath><path d="${path}" fill="${body}"/>`,
    `<g clip-path="url(#${id})"><path d="${drips(shape)}" fill="${glaze}"/>`,
    `<path transform="translate(${away} 0)" d="M-999-999H2999V2999H-999Z${path}" fill="#1a1206" fill-rule="evenodd" opacity=".16"/></g>`,
    `<ellipse cx="${rim.x}" cy="${rim.y}" rx="${rim.rx}" ry="${rim.ry}" fill="${inside}"/>`,
  ].join('')
}

const moved = (inside: string, x: number, y: number, scale = 1) => `<g transform="translate(${x} ${y}) scale(${scale})">${inside}</g>`

/** A vase with ferns, 400 by 620. */
export function bouquet({ deep, soft, pale, warm, paper }: ArtColours, leaves = [soft, pale]): string {
  const [back = soft, front = pale] = leaves
  const base: Point = [200, 350]
  return [
    frond({ from: base, bend: [170, 180], to: [36, 120], leaf: 62, color: back }),
    frond({ from: base, bend: [230, 180], to: [364, 120], leaf: 62, color: back }),
    frond({ from: base, bend: [196, 180], to: [206, 26], leaf: 66, color: front }),
    moved(pot(VASE, { body: warm, glaze: paper, inside: deep }), -70, -260),
  ].join('')
}

/** A bottle, a vase and a bowl on a shelf, 640 by 400. */
export function stillLife({ deep, main, soft, warm, paper }: ArtColours): string {
  const shadow = (x: number, rx: number) => `<ellipse cx="${x}" cy="384" rx="${rx}" ry="9" fill="#1a1206" opacity=".16"/>`
  return [
    ...[shadow(250, 96), shadow(436, 84), shadow(116, 80)],
    moved(pot(BOTTLE, { body: main, glaze: paper, inside: deep }), -580, -236, 1.05),
    moved(pot(VASE, { body: warm, glaze: paper, inside: deep }), 190, -440, 0.945),
    moved(pot(BOWL, { body: soft, glaze: deep, inside: shade(deep, -0.4) }), -202, -172, 0.8),
  ].join('')
}

/** Two ferns that grow in from the right, 540 square. */
export const ferns = (color: string): string =>
  frond({ from: [440, 620], bend: [360, 330], to: [470, 60], leaf: 112, color }) +
  frond({ from: [300, 640], bend: [190, 440], to: [250, 250], leaf: 92, color })

/** The sun above three hills, as wide and high as asked for. */
export function hills(width: number, height: number, { sun, tones }: { sun: string; tones: readonly string[] }): string {
  const radius = Math.min(width * 0.2, height * 0.36)
  const first = height * 0.46
  const step = (height - first) / tones.length
  const bands = tones.map((tone, index) => {
    const y = first + index * step
    const lift = height * (0.2 - index * 0.05)
    const middle = width * (index % 2 ? 0.34 : 0.62)
    return `<path d="M0 ${round(y)}Q${round(middle)} ${round(y - lift)} ${width} ${round(y + lift * 0.2)}V${height}H0Z" fill="${tone}"/>`
  })
  return `<circle cx="${round(width * 0.64)}" cy="${round(first - radius * 0.15)}" r="${round(radius)}" fill="${sun}"/>${bands.join('')}`
}

/** As many cups as there are, the last ones paler: 12 in a row, 1080 by 200. */
export function cups(full: number, all: number, { color, rest }: { color: string; rest: string }): string {
  return Array.from({ length: all }, (_, at) => {
    const [x, y] = [(at % 12) * 92 + 4, Math.floor(at / 12) * 108]
    return `<path d="M${x} ${y}h60l-7 56a9 9 0 0 1-9 8h-28a9 9 0 0 1-9-8z" fill="${at < full ? color : rest}"/>`
  }).join('')
}

/** Rings around the lower right corner, 400 square. */
export const rings = (tones: readonly string[]): string =>
  tones.map((tone, at) => `<circle cx="400" cy="400" r="${round(400 * (1 - at / tones.length))}" fill="${tone}"/>`).join('')

/** Two twigs that close to a wreath, 400 square. */
export const wreath = (color: string): string =>
  frond({ from: [200, 372], bend: [20, 350], to: [54, 120], leaf: 34, color }) +
  frond({ from: [200, 372], bend: [380, 350], to: [346, 120], leaf: 34, color })

// How a draw.io shape or line looks, in our terms.
import { clean } from '../body.ts'
import type { ArrowKind, Dash, MapNodeStyle } from '../types.ts'
import { styleColour, styleNumber } from './cells.ts'

export type StyleKeys = ReadonlyMap<string, string>

/** For a head's name: how it looks hollow and filled. */
const HEADS: ReadonlyMap<string, readonly [ArrowKind, ArrowKind]> = new Map(
  (
    [
      ['none', 'none', 'none'],
      ['classic classicThin', 'open', 'arrow'],
      ['block blockThin', 'triangle', 'arrow'],
      ['open openThin openAsync async', 'open', 'open'],
      ['oval circle circlePlus', 'circleOpen', 'circle'],
      ['diamond diamondThin', 'diamondOpen', 'diamond'],
      ['dash cross halfCircle', 'bar', 'bar'],
      ['ERmandOne ERone mandOne', 'crowOne', 'crowOne'],
      ['ERmany many', 'crowMany', 'crowMany'],
      ['ERoneToMany oneToMany', 'crowOneOrMany', 'crowOneOrMany'],
      ['ERzeroToOne zeroToOne', 'crowZeroOrOne', 'crowZeroOrOne'],
      ['ERzeroToMany zeroToMany', 'crowZeroOrMany', 'crowZeroOrMany'],
    ] as const
  ).flatMap(([names, hollow, filled]) => names.split(' ').map((name) => [name, [hollow, filled]] as const)),
)

export function arrowFromDrawio(name: string | undefined, fill: string | undefined, fallback: ArrowKind): ArrowKind {
  if (!name) return fallback
  return HEADS.get(name)?.[fill === '0' ? 0 : 1] ?? 'arrow'
}

export function readDash(keys: StyleKeys): Dash | undefined {
  if (keys.get('dashed') !== '1') return undefined
  return /^1\s/.test(keys.get('dashPattern') ?? '') ? 'dotted' : 'dashed'
}

const oneOf = <T extends string>(value: string | undefined, choices: readonly T[]) => choices.find((choice) => choice === value)

export function readShapeStyle(keys: StyleKeys, shape: string, width = 120, height = 48): MapNodeStyle | undefined {
  const fontStyle = styleNumber(keys.get('fontStyle')) ?? 0
  const flag = (bit: number) => (fontStyle & bit ? true : undefined)
  const share = (key: string) => {
    const percent = styleNumber(keys.get(key))
    return percent !== undefined && percent < 100 ? Math.max(0, percent) / 100 : undefined
  }
  const style = clean<MapNodeStyle>({
    fill: styleColour(keys.get('fillColor')),
    textColor: styleColour(keys.get('fontColor')),
    fontSize: styleNumber(keys.get('fontSize')) || undefined,
    bold: flag(1),
    italic: flag(2),
    underline: flag(4),
    strike: flag(8),
    fontFamily: keys.get('fontFamily') || undefined,
    strokeWidth: styleNumber(keys.get('strokeWidth')),
    strokeDash: keys.get('strokeColor') === 'none' ? 'none' : readDash(keys),
    opacity: share('opacity'),
    fillOpacity: share('fillOpacity'),
    radius: shape === 'process' && keys.get('rounded') === '1' ? cornerRadius(keys, width, height) : undefined,
    shadow: keys.get('shadow') === '1' ? true : undefined,
    textAlign: oneOf(keys.get('align'), ['left', 'right', 'center']),
    vAlign: oneOf(keys.get('verticalAlign'), ['top', 'bottom', 'middle']),
  })
  return Object.keys(style).length ? style : undefined
}

function cornerRadius(keys: StyleKeys, width: number, height: number): number {
  const size = styleNumber(keys.get('arcSize'))
  return Math.round(keys.get('absoluteArcSize') === '1' ? (size ?? 20) / 2 : (Math.min(width, height) * (size ?? 15)) / 100)
}

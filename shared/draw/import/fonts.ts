// The fonts that SVG files name, often by the names of their files.
import type { SvgComputedStyle } from './styles.ts'

export interface ResolvedFont {
  family?: string
  weight?: number
  italic: boolean
  unreadable: boolean
}
const WEIGHTS: Readonly<Record<string, number>> = {
  hairline: 100,
  thin: 100,
  extralight: 200,
  ultralight: 200,
  light: 300,
  regular: 400,
  roman: 400,
  book: 400,
  normal: 400,
  medium: 500,
  semibold: 600,
  demibold: 600,
  demi: 600,
  bold: 700,
  extrabold: 800,
  ultrabold: 800,
  black: 900,
  heavy: 900,
}
const FILE_NAME = new RegExp(`^([A-Za-z\\d]+)-(${Object.keys(WEIGHTS).join('|')})?(it|italic|oblique)?$`, 'i')
const READABLE = /^[\w\- .&+]{1,80}$/

const quoted = (name: string): string => (/\s/.test(name) ? `'${name}'` : name)

export function resolveSvgFont(style: SvgComputedStyle): ResolvedFont {
  const given = style.get('font-weight')?.trim().toLowerCase()
  let weight = given === 'bold' || given === 'bolder' ? 700 : given === 'lighter' ? 300 : undefined
  if (given && /^\d{1,5}$/.test(given)) weight = Math.max(1, Math.min(1000, Number(given)))
  let italic = /^(?:italic|oblique)/i.test(style.get('font-style') ?? '')
  const families = style.get('font-family')
  const look = () => ({ ...(weight !== undefined && { weight }), italic })
  if (!families) return { ...look(), unreadable: false }
  const all = families.split(',').map((name) =>
    name
      .trim()
      .replace(/^(["'])(.*)\1$/, '$2')
      .trim(),
  )
  const names = all.filter((name) => READABLE.test(name))
  const [first, ...others] = names
  if (first === undefined) return { ...look(), unreadable: true }
  const file = FILE_NAME.exec(first)
  if (file && (file[2] || file[3])) {
    weight ??= file[2] ? WEIGHTS[file[2].toLowerCase()] : undefined
    italic ||= !!file[3]
    const plain = (file[1] as string).replace(/([a-z])([A-Z])/g, '$1 $2')
    return { ...look(), family: [plain, ...others].map(quoted).join(', '), unreadable: false }
  }
  return { ...look(), family: names.length === all.length ? families.trim() : names.map(quoted).join(', '), unreadable: false }
}

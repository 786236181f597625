// Pictures that were cut or turned in Word: the file holds them whole and upright, with what was done to them.
import sharp, { type Sharp } from 'sharp'
import { at, childOf, numberOf, type Xml } from '../package.ts'

export interface PictureChange {
  /** Shares of the picture that are cut off. */
  left: number
  top: number
  right: number
  bottom: number
  flipH: boolean
  flipV: boolean
  /** Degrees clockwise. */
  turn: number
}

export interface PlacedPicture {
  /** Pixels; 0 where the file does not say it. */
  width: number
  /** Where it stands by itself, whatever its paragraph says. */
  side?: string
  change?: PictureChange
}

const share = (node: Xml | undefined, name: string) => Math.min(0.99, Math.max(0, (numberOf(node, name) ?? 0) / 100_000))

/** `frame`: around the picture. */
export function changeIn(frame: Xml): PictureChange | undefined {
  const picture = at(frame, 'a:graphic', 'a:graphicData', 'pic:pic')
  const cut = at(picture, 'pic:blipFill', 'a:srcRect')
  const place = at(picture, 'pic:spPr', 'a:xfrm')
  const [left, top, right, bottom] = [share(cut, 'l'), share(cut, 't'), share(cut, 'r'), share(cut, 'b')]
  const [flipH, flipV] = ['flipH', 'flipV'].map((name) => /^(?:1|true)$/.test(place?.attribs[name] ?? ''))
  const turn = ((numberOf(place, 'rot') ?? 0) / 60_000 + 360) % 360
  if (!(left || top || right || bottom || flipH || flipV || turn)) return undefined
  return { left, top, right, bottom, flipH: !!flipH, flipV: !!flipV, turn }
}

/** How wide a picture of that size stands there once it is turned. */
export function turnedWidth(frame: Xml, { turn = 0 }: Partial<PictureChange> = {}): number {
  const extent = childOf(frame, 'wp:extent')
  const angle = (turn * Math.PI) / 180
  return Math.abs((numberOf(extent, 'cx') ?? 0) * Math.cos(angle)) + Math.abs((numberOf(extent, 'cy') ?? 0) * Math.sin(angle))
}

async function done(step: Sharp): Promise<Sharp> {
  const { data, info } = await step.raw().toBuffer({ resolveWithObject: true })
  return sharp(data, { raw: info })
}

async function changed(bytes: Buffer, { left, top, right, bottom, flipH, flipV, turn }: PictureChange): Promise<string> {
  const { width, height, format } = await sharp(bytes).metadata()
  const [x, y] = [Math.floor(left * width), Math.floor(top * height)]
  const size = { width: Math.max(1, Math.round((1 - right) * width) - x), height: Math.max(1, Math.round((1 - bottom) * height) - y) }
  // Each step by itself: together they would run in an order of their own.
  const cut = await done(sharp(bytes).extract({ left: x, top: y, ...size }))
  const mirrored = flipH || flipV ? await done(cut.flop(flipH).flip(flipV)) : cut
  const turned = mirrored.rotate(turn, { background: '#ffffff00' })
  const isPhoto = format === 'jpeg' && turn % 90 === 0
  const data = await (isPhoto ? turned.jpeg({ quality: 92 }) : turned.png()).toBuffer()
  return `data:image/${isPhoto ? 'jpeg' : 'png'};base64,${data.toString('base64')}`
}

/** The markup with each picture as it was seen. One that cannot be changed stays whole. */
export async function withChanges(html: string, pictures: readonly PlacedPicture[]): Promise<string> {
  const tags = html.match(/<img\b[^>]*>/g) ?? []
  if (tags.length !== pictures.length || !pictures.some(({ change }) => change)) return html
  const parts = html.split(/<img\b[^>]*>/)
  const written: string[] = []
  for (const [index, tag] of tags.entries()) {
    const change = pictures[index]?.change
    const [source = '', data = ''] = /data:image\/[\w.+-]+;base64,([^"]+)/.exec(tag) ?? []
    const own = change && data ? await changed(Buffer.from(data, 'base64'), change).catch(() => source) : source
    written.push(parts[index] ?? '', source ? tag.replace(source, () => own) : tag)
  }
  return written.join('') + (parts.at(-1) ?? '')
}

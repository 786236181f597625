// The system's clipboard with the forms that a page cannot reach: copied files, pictures of other programs, our own private forms.
import type { ClipboardPicture, ClipboardRead, DrawClipboardRead, DrawClipboardWrite } from '../../shared/interchange/clipboardRead.ts'
import { DRAWING_TYPE } from '../../shared/interchange/drawingType.ts'
import { platform } from '../platform/contract.ts'
import { copiedFilePaths, readCopiedFiles } from './copiedFiles.ts'
import { ourCustomTypes, PACKED_TYPES, parseWebCustomData } from './customData.ts'

const MB = 1024 * 1024
const MOST = { native: 64 * MB, svg: 32 * MB, text: 4 * MB, image: 48 * MB } as const

const SVG = /^(?:public\.svg-image|image\/svg\+xml|CorePasteboardFlavorType 0x73766720)$/i
const JPEG = /^(?:public\.jpeg|image\/jpe?g|JFIF|CorePasteboardFlavorType 0x4A504547)$/i
const PNG = /^(?:public\.png|image\/png)$/i
/** Forms with names of their own stand under numbers, and this list says which is which. */
const NAMES_OF_OWN = 'org.w3.web-custom-format.map'

type Forms = readonly string[]

async function readText(forms: Forms, isWanted: (type: string) => boolean, most: number): Promise<string | undefined> {
  for (const type of forms.filter(isWanted)) {
    const bytes = await platform().clipboard.read(type, most)
    if (bytes?.length)
      return Buffer.from(bytes)
        .toString()
        .replace(/^\uFEFF/, '')
        .replace(/\0+$/, '')
  }
  return undefined
}

async function readNative(forms: Forms): Promise<string | undefined> {
  const plain = await readText(forms, (type) => type === DRAWING_TYPE, MOST.native)
  if (plain || !forms.includes(NAMES_OF_OWN)) return plain
  const list = await readText(forms, (type) => type === NAMES_OF_OWN, MOST.text)
  try {
    const name = (JSON.parse(list ?? '{}') as Record<string, unknown>)[DRAWING_TYPE]
    return typeof name === 'string' ? await readText([name], () => true, MOST.native) : undefined
  } catch {
    return undefined
  }
}

async function readPicture(forms: Forms): Promise<ClipboardPicture | undefined> {
  for (const [test, mime] of [
    [JPEG, 'image/jpeg'],
    [PNG, 'image/png'],
  ] as const) {
    const type = forms.find((one) => test.test(one))
    const bytes = type && (await platform().clipboard.read(type, MOST.image))
    const size = bytes && (await platform().pictures.measure(bytes))
    if (bytes && size) return { dataUrl: `data:${mime};base64,${Buffer.from(bytes).toString('base64')}`, w: size.width, h: size.height }
  }
  return undefined
}

const withoutEmpty = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined && value !== '')) as T

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

export async function readDrawClipboard(): Promise<DrawClipboardRead> {
  try {
    const paths = await copiedFilePaths()
    if (paths.length) {
      const { files, skipped } = await readCopiedFiles(paths)
      return { ...(files.length && { files }), ...(skipped.length && { skippedFiles: skipped }) }
    }
    const forms = await platform().clipboard.forms()
    return withoutEmpty({
      native: await readNative(forms),
      svg: await readText(forms, (type) => SVG.test(type), MOST.svg),
      text: await readText(forms, (type) => /^text\/plain(?:;charset=utf-8)?$|^UTF8_STRING$/i.test(type), MOST.text),
      image: await readPicture(forms),
    })
  } catch (error) {
    return { error: messageOf(error) }
  }
}

const PICTURE_FILE = /\.(png|jpe?g|gif|webp)$/i

export async function readAppClipboard(): Promise<ClipboardRead> {
  const { native, files, skippedFiles, error, ...read } = await readDrawClipboard()
  if (error) return { error }
  const found: ClipboardRead = withoutEmpty({ ...read, drawNative: native })
  if (files || skippedFiles) {
    const svg = files?.find(({ name, bytes }) => /\.svg$/i.test(name) && bytes.length <= MOST.svg)
    const picture = files?.find(({ name, bytes }) => PICTURE_FILE.test(name) && bytes.length <= MOST.image)
    if (svg) found.svg ??= Buffer.from(svg.bytes).toString()
    if (picture) found.image ??= { dataUrl: `data:${picture.mimeType};base64,${Buffer.from(picture.bytes).toString('base64')}`, w: 0, h: 0 }
    return found
  }
  try {
    const forms = await platform().clipboard.forms()
    const html = await readText(forms, (type) => type === 'text/html', MOST.text)
    const packed = forms.find((type) => PACKED_TYPES.some((one) => one.toLowerCase() === type.toLowerCase()))
    const bytes = packed && (await platform().clipboard.read(packed, MOST.native))
    const custom = bytes ? ourCustomTypes(parseWebCustomData(bytes)) : {}
    return { ...found, ...(html && { html }), ...(Object.keys(custom).length && { custom }) }
  } catch (fault) {
    return { ...found, error: messageOf(fault) }
  }
}

const PNG_START = 'data:image/png;base64,'
const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]

/** In its real size: other programs take one pixel for one unit. */
async function pictureOf({ png, pngScale }: DrawClipboardWrite): Promise<Uint8Array | null> {
  if (typeof png !== 'string' || !png.startsWith(PNG_START)) return null
  const bytes = Buffer.from(png.slice(PNG_START.length), 'base64')
  if (bytes.length <= SIGNATURE.length || SIGNATURE.some((byte, at) => bytes[at] !== byte)) return null
  const scale = typeof pngScale === 'number' && pngScale >= 1 && pngScale <= 8 ? pngScale : 1
  const { pictures } = platform()
  const size = await pictures.measure(bytes)
  if (!size) return null
  if (scale === 1) return bytes
  const side = (length: number) => Math.max(1, Math.round(length / scale))
  return pictures.convert(bytes, { size: { width: side(size.width), height: side(size.height) }, format: 'png' })
}

/** All forms as one item. */
export async function writeDrawClipboard(request: Partial<DrawClipboardWrite>): Promise<{ ok: true } | { ok: false; error: string }> {
  const { json, svg, svgAsText } = request
  if (typeof json !== 'string' || typeof svg !== 'string') return { ok: false, error: 'Nothing to copy.' }
  try {
    const picture = svgAsText ? null : await pictureOf({ ...request, json, svg })
    await platform().clipboard.write(
      svgAsText
        ? [{ type: 'text/plain', bytes: Buffer.from(svg) }]
        : [
            { type: DRAWING_TYPE, bytes: Buffer.from(json) },
            { type: 'image/svg+xml', bytes: Buffer.from(svg) },
            ...(picture ? [{ type: 'image/png', bytes: picture }] : []),
          ],
    )
    return { ok: true }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

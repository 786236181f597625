// Pictures that have to stand by themselves. A vector picture that holds markup of a page is only drawn by browsers: as pixels every
// program can show it.
import { dataAddressOf } from '../link/dataAddressOf.ts'
import { pageAddress } from '../link/pageAddress.ts'

const SHARPNESS = 2
const LONGEST_SIDE = 8000

export const holdsMarkup = (address: string): boolean => /^data:image\/svg/i.test(address) && /foreignObject/i.test(address)

function load(address: string): Promise<HTMLImageElement> {
  return new Promise((done, fail) => {
    const picture = new Image()
    picture.onload = () => done(picture)
    picture.onerror = () => fail(new Error('The picture could not be drawn.'))
    picture.src = address
  })
}

const withFonts = new Map<string, Promise<string>>()

/** The rules of the window's own fonts that the markup names: from inside a picture none can be loaded. */
async function fontsFor(markup: string): Promise<string> {
  const rules = [...document.styleSheets].flatMap((sheet) => {
    try {
      return [...sheet.cssRules].filter((rule) => rule instanceof CSSFontFaceRule)
    } catch {
      return []
    }
  })
  const used = rules.filter(({ style }) => {
    const family = style.getPropertyValue('font-family').replace(/["']/g, '').trim()
    // Letters beyond the first range are rare, and each range is a file.
    const isBasic = !style.getPropertyValue('unicode-range') || /U\+0(?:000)?-0*FF/i.test(style.getPropertyValue('unicode-range'))
    return family !== '' && isBasic && markup.includes(family)
  })
  const written = await Promise.all(
    used.map((rule) => {
      const address = /url\(["']?([^"')]+)["']?\)/.exec(rule.style.getPropertyValue('src'))?.[1]
      if (!address) return ''
      const whole = new URL(address, rule.parentStyleSheet?.href ?? location.href).href
      const read = withFonts.get(whole) ?? fetch(whole).then(async (answer) => dataAddressOf(await answer.blob()))
      withFonts.set(whole, read)
      return read.then((data) => rule.cssText.replace(address, data))
    }),
  )
  return written.join('')
}

/** With the window's fonts inside: a picture reads none from the page that shows it. */
export async function withOwnFonts(svg: string): Promise<string> {
  const fonts = await fontsFor(svg).catch(() => '')
  return fonts ? svg.replace(/(<svg[^>]*>)/, (start) => `${start}<style><![CDATA[${fonts}]]></style>`) : svg
}

/** Null when it could not be drawn. */
export async function drawAsPixels(address: string, longestSide = LONGEST_SIDE): Promise<string | null> {
  try {
    const markup = decodeURIComponent(address.slice(address.indexOf(',') + 1))
    const own = await withOwnFonts(markup)
    const picture = await load(own === markup ? address : `data:image/svg+xml;charset=utf-8,${encodeURIComponent(own)}`)
    const { naturalWidth, naturalHeight } = picture
    const scale = Math.min(SHARPNESS, longestSide / Math.max(naturalWidth, naturalHeight, 1))
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(naturalWidth * scale))
    canvas.height = Math.max(1, Math.round(naturalHeight * scale))
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/png')
  } catch (error) {
    console.warn('[paste] a picture stays as it came', error)
    return null
  }
}

/** With all that it shows inside its address, for whoever keeps its pictures itself; null when it could not be read. */
export async function pictureInside(address: string): Promise<string | null> {
  if (holdsMarkup(address)) return (await drawAsPixels(address)) ?? address
  if (!/^zv-/.test(address)) return address
  try {
    const answer = await fetch(pageAddress(address))
    return answer.ok ? await dataAddressOf(await answer.blob()) : null
  } catch {
    return null
  }
}

/** Its own size in pixels; null when it cannot be shown. */
export async function measurePicture(address: string): Promise<{ width: number; height: number } | null> {
  try {
    const { naturalWidth: width, naturalHeight: height } = await load(address)
    return width && height ? { width, height } : null
  } catch {
    return null
  }
}

/** What is damaged, or no picture whatever its name says, would stay as a broken frame. */
export const canBeShown = (address: string): Promise<boolean> =>
  load(address).then(
    () => true,
    () => false,
  )

/** As a data address; null when it cannot be shown. */
export async function pictureInFile(file: Blob): Promise<string | null> {
  const address = await dataAddressOf(file).catch(() => null)
  return address && (await canBeShown(address)) ? address : null
}

// What a slide takes from its layout, its master and the presentation: colours, fonts, its ground, and how its places look.
import { at, childOf, childrenOf, type OfficeParts, type Xml } from '../package.ts'
import { colorIn, gradientIn, readTheme, type ThemeColors } from './colors.ts'

export interface Surroundings {
  slide: string
  /** Slide, layout and master by their names, as far as they are there. */
  layers: readonly { name: string; root: Xml }[]
  theme: ThemeColors
  /** Of headings and of everything else. */
  fonts: { major: string | undefined; minor: string | undefined }
  /** The looks of levels that text boxes have. */
  usualText: Xml | undefined
}

export const PRESENTATION = 'ppt/presentation.xml'
export const treeOf = (root: Xml | undefined) => at(root, 'p:cSld', 'p:spTree')

export function surroundingsOf(slide: string, parts: OfficeParts): Surroundings {
  const next = (name: string | undefined, folder: string) =>
    name ? parts.relations(name).find(({ target }) => target.includes(`/${folder}/`))?.target : undefined
  const layout = next(slide, 'slideLayouts')
  const master = next(layout, 'slideMasters')
  const themeName = next(master, 'theme') ?? parts.names.find((name) => /^ppt\/theme\/theme\d+\.xml$/.test(name))
  const layers = [slide, layout, master].flatMap((name) => {
    const root = name ? parts.root(name) : undefined
    return name && root ? [{ name, root }] : []
  })
  const theme = themeName ? parts.root(themeName) : undefined
  const font = (kind: string) => at(theme, 'a:themeElements', 'a:fontScheme', kind, 'a:latin')?.attribs.typeface || undefined
  return {
    slide,
    layers,
    theme: readTheme(theme, childOf(master ? parts.root(master) : undefined, 'p:clrMap')),
    fonts: { major: font('a:majorFont'), minor: font('a:minorFont') },
    usualText: childOf(parts.root(PRESENTATION), 'p:defaultTextStyle'),
  }
}

/** Of a gradient its first colour; a picture is too much for a ground. */
export function groundOf({ layers, theme }: Surroundings): string | undefined {
  for (const { root } of layers) {
    const ground = at(root, 'p:cSld', 'p:bg')
    if (!ground) continue
    const properties = childOf(ground, 'p:bgPr')
    return (
      colorIn(childOf(properties, 'a:solidFill'), theme) ?? gradientIn(properties, theme)[0] ?? colorIn(childOf(ground, 'p:bgRef'), theme)
    )
  }
  return undefined
}

// ── the places for title and text ────────────────────────────────────────────
const TITLES: ReadonlySet<string> = new Set(['title', 'ctrTitle'])
/** Written by the program on every slide. */
const FURNITURE: ReadonlySet<string> = new Set(['sldNum', 'dt', 'ftr', 'hdr'])

export interface Placeholder {
  kind: 'title' | 'text' | 'furniture'
  /** Which of several places of one kind. */
  index: string | undefined
}

export function placeholderOf(thing: Xml): Placeholder | undefined {
  const about = childrenOf(thing).find(({ name }) => /^p:nv\w*Pr$/.test(name))
  const place = at(about, 'p:nvPr', 'p:ph')
  if (!place) return undefined
  const { type = 'obj', idx } = place.attribs
  return { kind: TITLES.has(type) ? 'title' : FURNITURE.has(type) ? 'furniture' : 'text', index: idx }
}

/** The same place on the slide, its layout and its master: what one leaves out, the next one says. */
export function placeLayers(thing: Xml, { kind, index }: Placeholder, { layers }: Surroundings): readonly Xml[] {
  const found = layers.slice(1).flatMap(({ root }) => {
    const places = childrenOf(treeOf(root)).flatMap((shape) => {
      const place = placeholderOf(shape)
      return place?.kind === kind ? [{ shape, index: place.index }] : []
    })
    return (places.find((place) => index !== undefined && place.index === index) ?? places[0])?.shape ?? []
  })
  return [thing, ...found]
}

/** The styles that the texts of a place have on the master. */
export function masterStyle({ layers, usualText }: Surroundings, kind: Placeholder['kind'] | undefined): Xml | undefined {
  if (!kind) return usualText
  const styles = childOf(layers.at(-1)?.root, 'p:txStyles')
  return childOf(styles, kind === 'title' ? 'p:titleStyle' : kind === 'text' ? 'p:bodyStyle' : 'p:otherStyle')
}

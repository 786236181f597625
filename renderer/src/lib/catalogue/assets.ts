// The pictures that ship with the window, by their keys.

export interface AssetSource {
  url: string
  /** Pixels. */
  size: number
}
export interface Asset {
  /** "glyph": one colour, given where it is drawn. "logo": in its own colours, with rounded corners. */
  style: 'glyph' | 'logo' | 'picture'
  /** The smallest first. */
  sources: readonly AssetSource[]
}

// Files are named as their key with the size at the end: pictures/apps/mail@64.png. A drawing without a size fits all.
const files = import.meta.glob<string>('./pictures/**/*.{png,svg,webp}', { eager: true, query: '?url', import: 'default' })
const logos = new Set<string>()

export const ASSETS: Readonly<Record<string, Asset>> = readAssets(files)

export function readAssets(urls: Readonly<Record<string, string>>): Record<string, Asset> {
  const assets: Record<string, { style: Asset['style']; sources: AssetSource[] }> = {}
  for (const [path, url] of Object.entries(urls)) {
    const [, key, size, kind] = /pictures\/(.+?)(?:@(\d+))?\.(\w+)$/.exec(path) ?? []
    if (!key) continue
    assets[key] ??= { style: kind === 'svg' ? 'glyph' : logos.has(key) ? 'logo' : 'picture', sources: [] }
    assets[key].sources.push({ url, size: size ? Number(size) : 128 })
  }
  for (const { sources } of Object.values(assets)) sources.sort((a, b) => a.size - b.size)
  return assets
}

/** The smallest source that is sharp at that many pixels, else the largest there is. */
export const pickSource = (asset: Asset, pixels: number): AssetSource | undefined =>
  asset.sources.find((source) => source.size >= pixels) ?? asset.sources.at(-1)

/** The widget kinds and connected applications that have a picture. */
export const WIDGET_ASSETS: Readonly<Record<string, string>> = {
  doc: 'apps/ombrixwrite',
  sheet: 'apps/ombrixcells',
  slides: 'apps/ombrixdeck',
  diagram: 'apps/ombrixdiagrams',
  map: 'apps/ombrixdiagrams',
  design: 'apps/ombrixdesign',
  draw: 'apps/ombrixdraw',
  webview: 'apps/browser',
  inbox: 'apps/mail',
  calendar: 'apps/calendar',
  'chat-thread': 'apps/ombrixchat',
  drive: 'apps/files',
}
export const CONNECTED_ASSETS: Readonly<Record<string, string>> = {}

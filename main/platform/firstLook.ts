// What the stored appearance puts on the page before anything is painted. The page's own script would come two requests later.
/** The classes of each theme. */
const THEMES = new Map([
  ['light', ''],
  ['dark', 'dark'],
  ['atelier', 'atelier'],
  ['futuristic', 'dark futuristic'],
  ['gemstone', 'dark gemstone'],
])

function read(item: string | undefined): unknown {
  try {
    return JSON.parse(item ?? 'null')
  } catch {
    // As if nothing were stored.
    return null
  }
}

/** `items`: the page's storage as it was left. */
export function dressPage(html: string, items: ReadonlyMap<string, string>): string {
  const mode = String(read(items.get('zv.theme.mode')))
  const zoom = Number(read(items.get('zv.uiZoom')))
  const classes = THEMES.get(mode) ?? 'as-system'
  const zoomed = zoom >= 0.8 && zoom <= 2 ? ` style="--zv-zoom: ${zoom}"` : ''
  const platform = process.platform === 'darwin' ? ' data-platform="darwin"' : ''
  return html.replace('<html', `<html class="${classes}"${platform}${zoomed}`)
}

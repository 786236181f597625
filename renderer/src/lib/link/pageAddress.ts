// The address under which the page shows stored pictures, films and widgets.
import { standInAddress } from '../../../../bridge/pageAddress.ts'
import { openLink } from './pageLink.ts'

let files = '/-/'
void openLink().then((link) => {
  files = link.files
})

/** Files whose bytes came while this page was open: under their plain address it may still hold the picture that stood for them. */
const arrived = new Set<string>()

/** Turns `zv-file://…` and its kin into what pictures, frames and fetch can load; other addresses stay as they are. */
export function pageAddress(address: string): string {
  const shown = standInAddress(address, files)
  return arrived.size && arrived.has(address) ? `${shown}?arrived` : shown
}

/** What shows it already loads it again, whoever has drawn it. */
export function showArrivedFile(id: string): void {
  const address = `zv-file://${id}`
  const before = standInAddress(address, files)
  arrived.add(address)
  const after = pageAddress(address)
  for (const element of document.querySelectorAll<HTMLImageElement>('img, video, audio'))
    if (element.getAttribute('src') === before) element.src = after
  for (const element of document.querySelectorAll<HTMLElement>(`[style*="${CSS.escape(id)}"]`))
    if (!element.style.backgroundImage.includes(after)) element.style.backgroundImage = element.style.backgroundImage.replace(before, after)
}

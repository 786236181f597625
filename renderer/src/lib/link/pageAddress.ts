// The address under which the page shows stored pictures, films and widgets.
import { standInAddress } from '../../../../bridge/pageAddress.ts'
import { openLink } from './pageLink.ts'

let files = '/-/'
void openLink().then((link) => {
  files = link.files
})

/** Files whose bytes came while this page was open, and how often: under their former address it may still hold what was there before. */
const arrived = new Map<string, number>()

/** Turns `zv-file://…` and its kin into what pictures, frames and fetch can load; other addresses stay as they are. */
export function pageAddress(address: string): string {
  const shown = standInAddress(address, files)
  const times = arrived.get(address)
  return times ? `${shown}?arrived=${times}` : shown
}

/** What shows it already loads it again, whoever has drawn it. */
export function showArrivedFile(id: string): void {
  const address = `zv-file://${id}`
  const before = pageAddress(address)
  arrived.set(address, (arrived.get(address) ?? 0) + 1)
  const after = pageAddress(address)
  for (const element of document.querySelectorAll<HTMLImageElement>('img, video, audio'))
    if (element.getAttribute('src') === before) element.src = after
  for (const element of document.querySelectorAll<HTMLElement>(`[style*="${CSS.escape(id)}"]`))
    if (!element.style.backgroundImage.includes(after)) element.style.backgroundImage = element.style.backgroundImage.replace(before, after)
}

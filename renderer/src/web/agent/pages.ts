// The pages that Ombrix can work on. The one that came last is what "this page" means; when it goes, the one before is meant again.
import { useWebPanel } from '../../lib/stores/webPanel.ts'

interface OfferedPage {
  /** The number of its guest. */
  id: number
  surface: string
  /** Brings it onto the screen. */
  show(): void
}
let offered: OfferedPage[] = []

export function offerPage(page: OfferedPage): () => void {
  offered = [...offered.filter(({ id }) => id !== page.id), page]
  useWebPanel.getState().setWcId(page.id)
  return () => {
    offered = offered.filter((one) => one !== page)
    if (useWebPanel.getState().wcId === page.id) useWebPanel.getState().setWcId(offered.at(-1)?.id ?? null)
  }
}

export const offeredPage = (id: number | null): OfferedPage | undefined => offered.find((page) => page.id === id)
export const offeredSurface = (surface: string): OfferedPage | undefined => offered.findLast((page) => page.surface === surface)

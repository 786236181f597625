// Which products can be opened, and how.
import { findSectionEntry, NAV_SECTIONS, type NavSection } from '../lib/catalogue/navSections.ts'
import { isSectionReady } from '../lib/catalogue/readySections.ts'
import type { SuiteProduct } from '../lib/catalogue/suite.ts'
import { hasScreen } from '../lib/view/screen.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import type { Segment } from '../lib/view/views.ts'

export type Readiness = SuiteProduct['status']

/** One whose screen this build does not have is not ready, whatever the catalogue says. */
export const readinessOf = ({ status, launch }: SuiteProduct): Readiness => (hasPlace(launch) ? status : 'soon')

function hasPlace(launch: SuiteProduct['launch']): boolean {
  if (launch === 'canvas') return true
  const isSegment = launch.kind === 'office' || launch.kind === 'zuderuvoze'
  const section = isSegment ? findSectionEntry(launch.kind, launch.app) : null
  return section && isSegment ? isSectionReady(launch.kind, section) : hasScreen(launch.kind)
}

/** What the menus show for the same place. */
export function sectionOf({ launch }: SuiteProduct): NavSection | null {
  if (launch === 'canvas') return null
  if ('app' in launch && launch.app && launch.kind in NAV_SECTIONS) return findSectionEntry(launch.kind as Segment, launch.app)
  return (
    Object.values(NAV_SECTIONS)
      .flat()
      .find(({ screen }) => screen === launch.kind) ?? null
  )
}

export function launchProduct({ launch }: SuiteProduct): void {
  const view = useViewStore.getState()
  if (launch === 'canvas') {
    view.goOmbriDesk('desk')
    return
  }
  // As from the sidebar: only so it has a place among the open items.
  const own = NAV_SECTIONS.office.find(({ screen }) => screen === launch.kind)
  if (own) view.goOffice(own.key)
  else view.go(launch)
}

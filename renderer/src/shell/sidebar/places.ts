// Which places the sidebar offers, and what counts as being there.
import { findSectionEntry, type NavSection } from '../../lib/catalogue/navSections.ts'
import { isSectionReady, readySections } from '../../lib/catalogue/readySections.ts'
import type { Tone } from '../../lib/kit/tones.ts'
import { readStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { Segment, View, ViewKind } from '../../lib/view/views.ts'
import { useTrayDocument } from '../tray/trayLabels.ts'

export interface Place {
  key: string
  icon: string
  label: string
  tone?: Tone
  isActive: (view: View) => boolean
  go: () => void
}

const go = () => useViewStore.getState()

const homePlace: Place = {
  key: 'home',
  icon: 'home',
  label: 'Home',
  tone: 'indigo',
  isActive: (view) => view.kind === 'home' || (view.kind === 'ombridesk' && (view.app ?? 'home') === 'home'),
  go: () => go().goHome(),
}

interface ViewRow {
  kind: ViewKind
  label: string
  icon: string
  tone: Tone
  go: () => void
  isActive?: (view: View) => boolean
}
/** Screens of their own that stand between Home and the pages of the desk segment. */
const viewRows: ViewRow[] = [
  { kind: 'attention', label: 'Focus', icon: 'notifications', tone: 'amber', go: () => go().goAttention() },
  {
    kind: 'desks',
    label: 'Desks',
    icon: 'desk',
    tone: 'sky',
    go: () => go().goDesks(),
    isActive: (view) => (view.kind === 'desks' && !view.roomId) || view.kind === 'all-tasks',
  },
  {
    kind: 'rooms',
    label: 'Rooms',
    icon: 'meeting_room',
    tone: 'teal',
    go: () => go().goRooms(),
    isActive: (view) => view.kind === 'rooms' || (view.kind === 'desks' && !!view.roomId),
  },
]
const viewPlaces = viewRows.map((row): Place => ({ isActive: (view) => view.kind === row.kind, ...row, key: row.kind }))
/** Stands last: one goes there seldom, but then at once. */
const trashPlace: Place = {
  key: 'trash',
  icon: 'delete',
  label: 'Trash',
  tone: 'stone',
  isActive: (view) => view.kind === 'trash',
  go: () => go().goTrash(),
}

const openSection: Record<Segment, (app?: string) => void> = {
  ombridesk: (app) => go().goOmbriDesk(app),
  ombripeople: (app) => go().goOmbriPeople(app),
  zuderuvoze: (app) => go().goZuderUvoze(app),
  office: (app) => go().goOffice(app),
}

const isPlanView = (view: View) =>
  view.kind === 'projects' ||
  // The same screen shows the desk of a room that is no plan.
  (view.kind === 'project-dashboard' && useNodeStore.getState().nodes.find(({ id }) => id === view.projectId)?.isPlan !== false)

const sectionPlace = (segment: Segment, { key, label, icon, tone, hub }: NavSection): Place => ({
  key: `${segment}:${key}`,
  icon,
  label,
  tone,
  isActive: (view) =>
    (view.kind === segment && (view.app === key || (hub === true && !view.app))) ||
    // An open desk is what "My Desk" leads to.
    (segment === 'ombridesk' && key === 'desk' && view.kind === 'task') ||
    (segment === 'ombridesk' && key === 'plans' && isPlanView(view)),
  go: () => openSection[segment](key),
})
const officeApps = (keys: string) =>
  keys
    .split(' ')
    .flatMap((key) => findSectionEntry('office', key) ?? [])
    .filter((app) => isSectionReady('office', app))

// Asked for when they are drawn: while the files still load, some screens are not there yet.
export const firstPlaces = [homePlace, ...viewPlaces]
export const lastPlaces = [trashPlace]
/** An application is shown by the view that names it, or by the screen of its own to which that leads. */
const isAppShown = (view: View, { key, screen }: NavSection): boolean =>
  (view.kind === 'office' && view.app === key) || view.kind === screen
/** So is the one whose document is open. */
export function useIsAppShown(): (app: NavSection) => boolean {
  const view = useViewStore((state) => state.view)
  const { document, isDocument } = useTrayDocument(view)
  return (app) => (isDocument ? !!app.docType && app.docType === document?.docType : isAppShown(view, app))
}
export const placesOf = (segment: Segment) =>
  readySections(segment)
    .filter(({ notInMenu, shownOnce }) => !notInMenu && (!shownOnce || readStored(shownOnce) === true))
    .map((section) => sectionPlace(segment, section))
export const documentApps = () => officeApps('docs sheets slides diagrams design draw')
export const toolApps = () => officeApps('mail calendar chat meet files vault browser inbox sign forms reports suite')

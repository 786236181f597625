// Which screen the window shows, and the way back. Every navigation is one of the "go" actions.
import { findSectionEntry } from '../catalogue/navSections.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { recordRecentScreen } from './recentScreens.ts'
import { hasScreen } from './screen.ts'
import { readStoredView, resolveSegmentView, type View, type ViewKinds } from './views.ts'

const key = 'zv.view.last'
const limit = 50

interface ViewState {
  view: View
  past: View[]
  /** The next view to return to is the first one. */
  future: View[]
  go(view: View): void
  back(): void
  forward(): void
  goHome(): void
  goAllTasks(): void
  goRooms(): void
  goRoom(roomId?: string): void
  goDesks(roomId?: string): void
  goShared(): void
  goTrash(): void
  goAttention(filter?: string): void
  goCalendar(): void
  goProject(projectId: string): void
  goTask(taskId: string): void
  goConnectedApp(appId: string): void
  goVault(): void
  goMessages(): void
  goInbox(): void
  goMail(openUid?: string): void
  goDocuments(): void
  goOffice(app?: string, doc?: string): void
  goOmbriDesk(app?: string): void
  goOmbriPeople(app?: string): void
  goZuderUvoze(app?: string): void
  goOmbrix(): void
  goDesign(): void
  goDraw(): void
  goDocument(documentId: string): void
  goLiveDoc(liveDocId: string): void
  goLiveFolder(liveFolderId: string): void
  goCollaborations(): void
  goInsights(): void
  goFiles(place?: ViewKinds['files']): void
  goOrg(): void
  goPeopleMap(): void
  goSuite(): void
  goProduct(productKey: string): void
  goKnowledge(entryId?: string): void
  goMeetings(): void
  goApps(): void
  goForms(): void
  goSign(requestId?: string): void
  goSearch(): void
  goProjects(): void
  goReports(): void
  goFlows(): void
  goApi(): void
  goMarketplace(): void
}

const visitors = new Set<(view: View) => void>()

/** Called with every view somebody goes to, before it shows and also when it shows already; not for back and forward. */
export function onVisit(run: (view: View) => void) {
  visitors.add(run)
  return () => void visitors.delete(run)
}

function tellVisitors(view: View) {
  for (const run of visitors) {
    try {
      run(view)
    } catch (error) {
      console.warn('[view] a listener failed', error)
    }
  }
}

function keep(view: View) {
  recordRecentScreen(view.kind)
  try {
    localStorage.setItem(key, JSON.stringify(view))
  } catch {
    // Navigation goes on; only the next start forgets the screen.
  }
}

declare global {
  /** Set by the core when the page stopped answering last time: what it showed would hold this start as well. */
  var __ombrixAfterHang: true | undefined
}

let leftOut: View | null = null
/** The screen that this start has not opened again. */
export const viewThatHung = (): View | null => leftOut

function restore(): View {
  try {
    if (globalThis.__ombrixAfterHang) {
      delete globalThis.__ombrixAfterHang
      leftOut = readStoredView(localStorage.getItem(key))
      return readStoredView(null)
    }
    return readStoredView(localStorage.getItem(key))
  } catch {
    return readStoredView(null)
  }
}

// Views are compared as text, so absent parameters must not leave a member behind.
const same = (a: View, b: View) => JSON.stringify(a) === JSON.stringify(b)
const tidy = (view: View) => Object.fromEntries(Object.entries(view).filter(([, value]) => value !== undefined && value !== null)) as View

/** By way of another screen, the one that is still shown would begin anew under what is typed in it. */
function ownScreenOf(view: View): View {
  if (view.kind !== 'office' || view.doc) return view
  const screen = findSectionEntry('office', view.app)?.screen
  return screen && hasScreen(screen) ? ({ kind: screen } as View) : view
}

export const useViewStore = createWindowStore<ViewState>((set, get) => {
  const go = (wanted: View) => {
    const place = tidy(wanted)
    performance.mark('view:go', { detail: place.kind })
    tellVisitors(place)
    keep(place)
    const view = ownScreenOf(place)
    const { view: old, past } = get()
    if (same(view, old)) set({ view })
    else set({ view, past: [...past, old].slice(-limit), future: [] })
  }
  const goDesks = (roomId?: string) => go({ kind: 'desks', roomId })
  return {
    view: restore(),
    past: [],
    future: [],
    go,
    back() {
      const { view: old, past, future } = get()
      const view = past.at(-1)
      if (!view) return
      keep(view)
      set({ view, past: past.slice(0, -1), future: [old, ...future].slice(0, limit) })
    },
    forward() {
      const { view: old, past, future } = get()
      const view = future[0]
      if (!view) return
      keep(view)
      set({ view, past: [...past, old].slice(-limit), future: future.slice(1) })
    },
    goHome: () => go({ kind: 'home' }),
    goAllTasks: () => go({ kind: 'all-tasks' }),
    goRooms: () => go({ kind: 'rooms' }),
    goRoom: goDesks,
    goDesks,
    goShared: () => go({ kind: 'shared' }),
    goTrash: () => go({ kind: 'trash' }),
    goAttention: (filter) => go({ kind: 'attention', filter }),
    goCalendar: () => go({ kind: 'calendar' }),
    goProject: (projectId) => go({ kind: 'project-dashboard', projectId }),
    goTask: (taskId) => go({ kind: 'task', taskId }),
    goConnectedApp: (appId) => go({ kind: 'connected-app', appId }),
    goVault: () => go({ kind: 'vault' }),
    goMessages: () => go({ kind: 'messages' }),
    goInbox: () => go({ kind: 'inbox' }),
    goMail: (openUid) => go({ kind: 'mail', openUid }),
    goDocuments: () => go({ kind: 'documents' }),
    goOffice: (app, doc) => go({ kind: 'office', app, doc }),
    goOmbriDesk: (app) => go(resolveSegmentView('ombridesk', app)),
    goOmbriPeople: (app) => go(resolveSegmentView('ombripeople', app)),
    goZuderUvoze: (app) => go(resolveSegmentView('zuderuvoze', app)),
    goOmbrix: () => go({ kind: 'ombrix' }),
    goDesign: () => go({ kind: 'design' }),
    goDraw: () => go({ kind: 'draw' }),
    goDocument: (documentId) => go({ kind: 'document', documentId }),
    goLiveDoc: (liveDocId) => go({ kind: 'livedoc', liveDocId }),
    goLiveFolder: (liveFolderId) => go({ kind: 'livefolder', liveFolderId }),
    goCollaborations: () => go({ kind: 'collaborations' }),
    goInsights: () => go({ kind: 'insights' }),
    goFiles: (place) => go({ kind: 'files', ...place }),
    goOrg: () => go({ kind: 'organization' }),
    goPeopleMap: () => go({ kind: 'people-map' }),
    goSuite: () => go({ kind: 'suite' }),
    goProduct: (productKey) => go({ kind: 'product', productKey }),
    goKnowledge: (entryId) => go({ kind: 'knowledge', entryId }),
    goMeetings: () => go({ kind: 'meetings' }),
    goApps: () => go({ kind: 'apps' }),
    goForms: () => go({ kind: 'forms' }),
    goSign: (requestId) => go({ kind: 'sign', requestId }),
    goSearch: () => go({ kind: 'search' }),
    goProjects: () => go({ kind: 'projects' }),
    goReports: () => go({ kind: 'reports' }),
    goFlows: () => go({ kind: 'flows' }),
    goApi: () => go({ kind: 'api' }),
    goMarketplace: () => go({ kind: 'marketplace' }),
  }
})

/** Takes the place of what is shown in the history, so that Back does not lead there again. */
export function replaceView(view: View): void {
  tellVisitors(view)
  keep(view)
  useViewStore.setState({ view })
}

Object.assign(globalThis, { __zvView: useViewStore })

// The palette's own commands: places to go to, new things to begin, and what can be put on the desk.
import type { DocType } from '../../../../shared/records/document.ts'
import { addToShownDesk, insertSnippetOnDesk, useDeskViewModeStore } from '../../desk/index.ts'
import { startNewRoom } from '../../focusLists/index.ts'
import { readySections } from '../../lib/catalogue/readySections.ts'
import { openSettings, SETTINGS_SECTIONS, type SettingsSection } from '../../lib/catalogue/settingsSections.ts'
import { measureCanvasViewport } from '../../lib/deskGeometry/viewport.ts'
import { typeIntoNext, typeIntoScreen } from '../../lib/earlyKeys.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { closeCommandPalette, type PaletteRow } from '../../lib/services/commandPalette.ts'
import { deskActions } from '../../lib/services/deskActions.ts'
import { helpWords, openHelp } from '../../lib/services/help.ts'
import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { startBlankDocument } from '../../lib/services/newDocument.ts'
import { openShareDialog, requestDeskShare } from '../../lib/services/shareDialog.ts'
import { showDesk } from '../../lib/services/showDesk.ts'
import { openShortcuts } from '../../lib/shortcuts/overlay.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { type IntentKey, usePendingIntentStore } from '../../lib/stores/pendingIntents.ts'
import { useRelatedDesksStore } from '../../lib/stores/relatedDesks.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { Segment, ViewKind } from '../../lib/view/views.ts'
import { isKindReady } from '../../lib/widgetBodies.ts'
import { findWidgetKind, WIDGET_KIND_LIST } from '../../lib/widgetKinds.ts'

export interface Command extends PaletteRow {
  /** Further words by which it is found. */
  words?: string
  /** Offered before anything is typed. */
  usual?: true
  /** Where it leads. Not offered while that screen is not there. */
  screen?: ViewKind
}

const go = () => useViewStore.getState()
/** A desk that is begun in a room belongs to it. */
function openRoom(): string | null {
  const { view } = go()
  return view.kind === 'desks' ? (view.roomId ?? null) : null
}
/** Every command of our own closes the palette first, so that the focus goes back before something else takes it. */
const closing = (run: () => unknown) => () => {
  closeCommandPalette()
  return run()
}

/** To another place. The button of the sidebar that was pressed last would get the focus back, and the next Tab is meant for the place. */
const going = (open: () => unknown) =>
  closing(() => {
    open()
    requestAnimationFrame(() => {
      const at = document.activeElement
      if (at instanceof HTMLElement && at.closest('nav, header')) at.blur()
    })
  })

const openSection: Record<Segment, (app: string) => void> = {
  ombridesk: (app) => (app === 'home' ? go().goHome() : go().goOmbriDesk(app)),
  ombripeople: (app) => go().goOmbriPeople(app),
  zuderuvoze: (app) => go().goZuderUvoze(app),
  office: (app) => go().goOffice(app),
}
const segmentHints: Record<Segment, string> = {
  ombridesk: 'Go there',
  ombripeople: 'Go there, in OmbrixPeople',
  zuderuvoze: 'Go there, in OmbrixBrain',
  office: 'Open the application',
}
/** Further words by which people look for a page. */
const pageWords: Readonly<Record<string, string>> = {
  vault: 'passwords secrets logins',
  docs: 'document letter text write',
  sheets: 'spreadsheet table cells numbers',
  slides: 'presentation slides deck',
  diagrams: 'diagram chart flow draw',
  meet: 'meetings calls record',
  calendar: 'events week planner plan my day schedule',
  chat: 'messages talk team',
  build: 'no-code apps tools',
  flows: 'automations automate workflow trigger schedule',
  sign: 'contract agreement signature',
  forms: 'survey questionnaire request',
  marketplace: 'templates starters ready-made',
  api: 'ombrixapi local server rest token',
  draw: 'new drawing painting vector artwork',
  design: 'new design page layout poster flyer newsletter',
}
const sections = () =>
  (['ombridesk', 'ombripeople', 'zuderuvoze', 'office'] as const).flatMap((segment) =>
    readySections(segment)
      // Desks have a row of their own, which leads to all of them.
      .filter(({ key }) => segment !== 'ombridesk' || key !== 'tasks')
      .map(
        ({ key, label, icon, tone }): Command => ({
          tone,
          id: segment === 'office' ? `app:${key}` : `go:${segment}/${key}`,
          label,
          hint: segmentHints[segment],
          words: pageWords[key],
          icon,
          run: going(() => openSection[segment](key)),
        }),
      ),
  )

const place = (id: string, screen: ViewKind, label: string, icon: string, open: () => void, words?: string): Command => ({
  id,
  screen,
  label,
  icon,
  hint: 'Go there',
  words,
  run: going(open),
})
const places: Command[] = [
  {
    ...place('go:focus', 'attention', 'Focus', 'notifications', () => go().goAttention(), 'tasks to do attention notifications'),
    usual: true,
  },
  place('go:desks', 'desks', 'Desks', 'desk', () => go().goDesks(), 'all desks list every'),
  place('go:due-desks', 'all-tasks', 'Desks by what is due', 'checklist', () => go().goAllTasks(), 'all desks today overdue upcoming done'),
  place('go:rooms', 'rooms', 'Rooms', 'meeting_room', () => go().goRooms()),
  place('go:shared', 'shared', 'Shared with me', 'folder_shared', () => go().goShared()),
  place(
    'go:collaborations',
    'collaborations',
    'Collaborations',
    'groups',
    () => go().goCollaborations(),
    'live together shared team people',
  ),
  place('go:trash', 'trash', 'Trash', 'delete', () => go().goTrash(), 'deleted bin restore'),
  place('tool:forms', 'forms', 'Forms', 'dynamic_form', () => go().goForms()),
  place('go:reports', 'reports', 'Reports', 'bar_chart', () => go().goReports()),
  place('go:apps', 'apps', 'Apps', 'apps', () => go().goApps()),
  place('go:knowledge', 'knowledge', 'Knowledge', 'menu_book', () => go().goKnowledge()),
]

const beginning = (key: IntentKey, screen: ViewKind, label: string, icon: string, open: () => void): Command => ({
  id: `new:${key}`,
  screen,
  label,
  hint: 'Start something new',
  icon,
  words: 'create add',
  run: closing(() => {
    const start = async () => {
      usePendingIntentStore.getState().request(key)
      open()
    }
    if (key !== 'mail') return typeIntoNext(start)
    // Without an account there is no letter yet, and no field that would take the keys.
    void typeIntoScreen()
    return start()
  }),
})
const newDocument = (docType: DocType, label: string, icon: string, words: string): Command => ({
  id: `new:${docType}`,
  screen: 'document',
  label,
  hint: 'Start something new',
  icon,
  words,
  run: closing(() => startBlankDocument(docType)),
})
const beginnings: Command[] = [
  {
    id: 'new:thought',
    label: 'Capture a thought',
    hint: 'File it in Focus without leaving this screen',
    icon: 'lightbulb',
    words: 'new task to do remind remember note focus add create',
    usual: true,
    run: closing(() => useCaptureConsoleStore.getState().openConsole()),
  },
  {
    id: 'place:new-desk',
    label: 'New desk',
    hint: 'Start something new',
    icon: 'add_box',
    words: 'create add',
    usual: true,
    run: closing(() => startNewDeskFlow(openRoom())),
  },
  {
    id: 'place:new-room',
    screen: 'desks',
    label: 'New room',
    hint: 'Start something new',
    icon: 'meeting_room',
    words: 'create add folder',
    run: closing(startNewRoom),
  },
  newDocument('doc', 'New document', 'description', 'create add letter text page write'),
  newDocument('sheet', 'New spreadsheet', 'table_chart', 'create add table cells numbers'),
  newDocument('slides', 'New deck', 'slideshow', 'create add presentation slides'),
  newDocument('map', 'New diagram', 'account_tree', 'create add chart flow draw'),
  beginning('mail', 'mail', 'New email', 'mail', () => go().goMail()),
  beginning('projects', 'projects', 'New plan', 'account_tree', () => go().goProjects()),
  beginning('flows', 'flows', 'New flow', 'bolt', () => go().goZuderUvoze('flows')),
  beginning('build', 'apps', 'New app', 'apps', () => go().goApps()),
  beginning('forms', 'forms', 'New form', 'dynamic_form', () => go().goForms()),
  beginning('reports', 'reports', 'New report', 'bar_chart', () => go().goReports()),
  beginning('sign', 'sign', 'New agreement', 'draw', () => go().goSign()),
]

/** What a section of the settings holds: by that it is looked for. */
const settingsNames: Readonly<Record<SettingsSection, [label: string, words: string]>> = {
  appearance: ['Theme, text and colours', 'dark light accent font size zoom glass icons'],
  account: ['Your account', 'profile name sign in out email password two-factor delete close service address'],
  organisation: ['Your organisation', 'team members'],
  ai: ['AI keys and models', 'assistant api key speech voice transcription'],
  templates: ['Desk templates', 'apply delete'],
  data: ['Backup, export and import', 'restore json move computer recordings'],
  advanced: ['Sites, calls, sounds and privacy', 'extensions pop-ups sign-ins camera microphone scrolling updates support'],
}
const settings = SETTINGS_SECTIONS.map(({ id, label, icon }): Command => {
  const [name, words] = settingsNames[id]
  return { id: `settings:${id}`, label: name, hint: `Settings › ${label}`, icon, words, run: closing(() => openSettings(id)) }
})

const others: Command[] = [
  {
    id: 'go:settings',
    label: 'Settings',
    hint: 'Appearance, AI keys, backups and more',
    icon: 'settings',
    words: 'preferences options',
    run: closing(() => openSettings()),
  },
  {
    id: 'go:shortcuts',
    label: 'Keyboard shortcuts',
    hint: 'Every key of the window',
    icon: 'keyboard',
    words: 'keys help',
    run: closing(openShortcuts),
  },
  {
    id: 'go:help',
    label: 'Help & support',
    hint: helpWords,
    icon: 'help',
    words: 'tour guide onboarding',
    run: closing(openHelp),
  },
]

export async function addWidgetToActiveDesk(kind: string, content?: string): Promise<void> {
  const entry = findWidgetKind(kind)
  if (!entry) return
  try {
    await addToShownDesk({ ...entry, defaultContent: content ?? entry.defaultContent })
  } catch (error) {
    console.error('[palette] a work widget could not be added', error)
    showNotice({ text: `“${entry.label}” could not be added to the desk. Please try again.`, icon: 'error' })
  }
}

/** Further words by which people look for something to put on the desk. */
const widgetWords: Readonly<Record<string, string>> = {
  'task-list': 'task list to do checklist',
  webview: 'website web page site internet link',
  doc: 'letter text',
  sheet: 'spreadsheet table',
  image: 'photo',
  scratchpad: 'whiteboard drawing scratchpad',
}
const widgets = () =>
  WIDGET_KIND_LIST.filter(({ hideFromPicker, kind }) => !hideFromPicker && isKindReady(kind)).map(
    ({ kind, label, icon, tone }): Command => ({
      tone,
      id: `widget:${kind}`,
      label: `Add ${label}`,
      hint: 'Put it on this desk',
      icon,
      words: `new create work widget ${widgetWords[kind] ?? ''}`,
      run: closing(() => addWidgetToActiveDesk(kind)),
    }),
  )

function openFocusView() {
  const taskId = useNodeStore.getState().activeTaskId
  if (!taskId) return
  const { locked, set } = useDeskViewModeStore.getState()
  if (taskId in locked) return showNotice({ text: 'Whoever shared this desk has fixed how it is shown.', icon: 'lock' })
  set(taskId, 'focus')
  const { view: shown, goTask } = go()
  if (shown.kind !== 'task' || shown.taskId !== taskId) goTask(taskId)
}

function shareDesk() {
  if (requestDeskShare()) return
  const { nodes, activeTaskId } = useNodeStore.getState()
  const desk = nodes.find(({ id }) => id === activeTaskId)
  if (desk) openShareDialog({ kind: 'task', id: desk.id, title: desk.title || 'Untitled' })
}

/** The desk is shown for it: from another screen nobody would see what changes. */
const onShownDesk = (look: () => void) =>
  closing(async () => {
    const { activeTaskId } = useNodeStore.getState()
    if (!activeTaskId) return
    await showDesk(activeTaskId)
    // The canvas needs a frame to know its own size.
    requestAnimationFrame(look)
  })

const ofDesk: Command[] = [
  {
    id: 'desk:share',
    label: 'Share this desk',
    hint: 'With people, or by a link',
    icon: 'ios_share',
    words: 'invite send publish web together',
    run: closing(shareDesk),
  },
  {
    id: 'desk:related',
    label: 'Related desks',
    hint: 'What Ombrix reads beside this one',
    icon: 'hub',
    words: 'link connect context neighbours',
    run: closing(() => {
      const { activeTaskId } = useNodeStore.getState()
      if (activeTaskId) useRelatedDesksStore.getState().show(activeTaskId)
    }),
  },
  {
    id: 'desk:history',
    label: 'History of this desk',
    hint: 'Go back to an earlier state',
    icon: 'history',
    words: 'time travel restore snapshot version past',
    run: onShownDesk(() => {
      const { activeTaskId } = useNodeStore.getState()
      if (activeTaskId) deskActions().history?.run(activeTaskId)
    }),
  },
  {
    id: 'desk:snippet',
    label: 'Insert a snippet',
    hint: 'Put a saved piece on this desk',
    icon: 'bookmarks',
    words: 'saved snippets reuse text',
    run: closing(insertSnippetOnDesk),
  },
  {
    id: 'view:focus',
    label: 'Focus view',
    hint: 'One work widget of this desk at a time',
    icon: 'center_focus_strong',
    words: 'concentrate full split side by side panes',
    run: closing(openFocusView),
  },
  {
    id: 'view:actual-size',
    label: 'Zoom to 100%',
    hint: 'On this desk',
    icon: 'zoom_in',
    words: 'reset view size',
    run: onShownDesk(() => {
      const { zoomTowardPoint, dockInset } = useWidgetStore.getState()
      const { width, height } = measureCanvasViewport()
      zoomTowardPoint(1, dockInset + width / 2, height / 2)
    }),
  },
  {
    id: 'view:start',
    label: 'Back to the start of the desk',
    hint: 'On this desk',
    icon: 'center_focus_strong',
    words: 'reset view pan scroll origin',
    run: onShownDesk(() => {
      const { setZoom, setPan, dockInset } = useWidgetStore.getState()
      setZoom(1)
      setPan(dockInset, 0)
    }),
  },
]

/** Made once, at the first opening: which screens the window has is known only after all files have loaded. */
const once = (make: () => readonly Command[]) => {
  let made: readonly Command[] | undefined
  return () => {
    made ??= make().filter(({ screen }) => !screen || hasScreen(screen))
    return made
  }
}
export const generalCommands = once(() => [...beginnings, ...places, ...sections(), ...others, ...settings])
/** Only while there is an active desk. */
export const deskCommands = once(() => [...widgets(), ...ofDesk])

export function companionCommands(openBodyDouble: (() => unknown) | null, openSmartStack: (() => unknown) | null): Command[] {
  const rows: Command[] = []
  if (openBodyDouble) {
    rows.push({
      id: 'companion:body-double',
      label: 'Body double',
      hint: 'Somebody to work beside',
      icon: 'group',
      words: 'companion focus together',
      run: closing(openBodyDouble),
    })
  }
  if (openSmartStack) {
    rows.push({
      id: 'companion:smart-stack',
      label: 'Smart Stack',
      hint: 'Finds work widgets that belong together',
      icon: 'hub',
      words: 'group sections sort order tidy',
      run: closing(openSmartStack),
    })
  }
  return rows
}

// A desk that somebody else shared to look at: the service would refuse every change, so nothing on it takes any, nor do its documents.
import { useEffect, useState } from 'react'
import { setArrangeRule } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import styles from './people.module.css'
import { readDeskAccess } from './shareDesk.ts'

const VIEW_ONLY = 'View only. Its owner decides who may change this desk.'
const DOCUMENT_VIEW_ONLY = 'View only. The owner of its desk decides who may change this document.'
/** A single widget may stand in the place of the canvas. */
const DESK = '[data-canvas-surface], [data-widget-id]'
/** A document by itself fills the screen. */
const ALL = `${DESK}, [data-testid=document-view]`
/** The canvas, and lists, columns, tiles and single widgets in its place. */
const SCREEN = 'main'
/** What somebody writes to the others changes nothing on it. */
const TALK = '[data-talk]'
const SETTING = 'input:not([type=search]), select, [role=checkbox], [role=switch], [role=slider]'
const CHANGING =
  /^(?:Add|New|Create|Delete|Remove|Rename|Move|Mark|Archive|Restore|Duplicate|Edit|Change|Set|Pin|Unpin|Done|Reopen|Complete)\b/
/** What merely looks at the desk goes on working. */
const LOOKING =
  /^(?:Zoom|\d+%|Pan|Fit|Show|Hide|Your status|Open|Start a focus|Full view|Back to|Copy|Play|Pause|Mute|Unmute|Next|Previous|Expand|Collapse|Close|Search|Reload)\b/
/** An icon is a character of its font, before the words of its button. */
const GLYPHS = /[\uE000-\uF8FF]/g
const LOOKING_KEYS = /^(?:Arrow|Page|Home|End|Escape|Tab|Shift|Control|Alt|Meta|F\d)/
const CHANGING_SHORTCUTS = /^[vxzydgbiu]$/i
/** By the keyboard they are pressed, which is looked at as any press. */
const PRESSED = 'button, a[href], summary, [role=tab]'

/** They find their entries by letters. */
const WITH_KEYS = '[role=menu], [role=listbox], [role=dialog]'

const TOLD_MS = 4000
const BLOCKED = ['beforeinput', 'paste', 'cut', 'dragstart', 'drop', 'dblclick', 'contextmenu']

function useDeskOfDocument(): string | null {
  const documentId = useViewStore(({ view }) => (view.kind === 'document' ? view.documentId : null))
  const [found, setFound] = useState<{ documentId: string; rootId: string | null } | null>(null)
  useEffect(() => {
    if (!documentId) return
    let isCurrent = true
    api.workspaceSync.sharedDeskOfDocument(documentId).then(
      (rootId) => isCurrent && setFound({ documentId, rootId }),
      (error: unknown) => console.error('[sharing] the desk of the document could not be read:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [documentId])
  return found && found.documentId === documentId ? found.rootId : null
}

function useMayOnlyLook(): boolean {
  const deskId = useViewStore(({ view }) => (view.kind === 'task' ? view.taskId : null))
  const ofDesk = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === deskId)?.sharedRootId ?? null)
  const ofDocument = useDeskOfDocument()
  const rootId = ofDesk ?? ofDocument
  const token = useAccountStore((state) => state.sessionToken)
  const myId = useAccountStore((state) => state.account?.id)
  const [viewed, setViewed] = useState<string | null>(null)
  useEffect(() => {
    if (!token || !rootId) return
    let isCurrent = true
    const read = async () => {
      const access = await readDeskAccess(token, rootId)
      const own = access?.grants.find(({ accountId }) => accountId === myId)
      if (isCurrent && access) setViewed(own?.permission === 'view' ? rootId : null)
    }
    void read()
    // Whoever changes a person's rights closes their line, which comes back at once.
    const stop = onRealtime('reconnect', () => void read())
    return () => {
      isCurrent = false
      stop()
    }
  }, [token, rootId, myId])
  return rootId !== null && viewed === rootId
}

export default function ViewOnlyDesk() {
  const mayOnlyLook = useMayOnlyLook()
  const text = useViewStore(({ view }) => (view.kind === 'document' ? DOCUMENT_VIEW_ONLY : VIEW_ONLY))
  useEffect(() => {
    if (!mayOnlyLook) return
    // Menus and commands would arrange it as well.
    setArrangeRule(() => text)
    const call = (event: Event) => {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const refuse = (event: Event) => {
      call(event)
      showNotice({ text, icon: 'visibility' }, TOLD_MS)
    }
    const onKey = (event: KeyboardEvent) => {
      const { activeElement } = document
      // A letter is a command for the desk from wherever it is not typed, as from the button that has led here.
      const isCommand = !isEditableTarget(activeElement) && !activeElement?.closest(WITH_KEYS)
      const isOnDesk = isCommand || !!activeElement?.closest(ALL)
      if (!isOnDesk || (!isCommand && activeElement?.closest(TALK)) || LOOKING_KEYS.test(event.key)) return
      if (/^(?:Enter| )$/.test(event.key) && activeElement?.matches(PRESSED)) return
      const isShortcut = event.ctrlKey || event.metaKey
      if (!isShortcut || CHANGING_SHORTCUTS.test(event.key)) call(event)
    }
    const onPress = (event: Event) => {
      const { target } = event
      if (!(target instanceof Element) || !target.closest(SCREEN) || target.closest(TALK)) return
      const button = target.closest('button')
      const name = (button?.getAttribute('aria-label') ?? button?.textContent ?? '').replace(GLYPHS, '').trim()
      if (target.closest(SETTING)) refuse(event)
      else if (button && (target.closest(ALL) ? !LOOKING.test(name) : CHANGING.test(name))) refuse(event)
    }
    const onScreen = (event: Event) => {
      const { target } = event
      const isSearch =
        target instanceof HTMLInputElement && (target.type === 'search' || /^Search/.test(target.ariaLabel ?? target.placeholder))
      if (target instanceof Element && target.closest(SCREEN) && !target.closest(TALK) && !isSearch) call(event)
    }
    /** Cards of a column are pressed to open them, and stay where they are. */
    const onCarry = (event: PointerEvent) => {
      const { buttons, target } = event
      if (buttons && target instanceof Element && target.closest(SCREEN) && !target.closest(DESK)) event.stopImmediatePropagation()
    }
    addEventListener('pointermove', onCarry, true)
    addEventListener('keydown', onKey, true)
    addEventListener('click', onPress, true)
    // Whatever types somewhere on the desk is stopped before it shows.
    for (const name of BLOCKED) addEventListener(name, onScreen, true)
    return () => {
      setArrangeRule(null)
      removeEventListener('pointermove', onCarry, true)
      removeEventListener('keydown', onKey, true)
      removeEventListener('click', onPress, true)
      for (const name of BLOCKED) removeEventListener(name, onScreen, true)
    }
  }, [mayOnlyLook, text])
  if (!mayOnlyLook) return null
  return (
    <p role="status" className={styles.viewOnly} data-testid="view-only-desk">
      {text}
    </p>
  )
}

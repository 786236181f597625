// A desk that somebody else shared to look at: the service would refuse every change, so nothing on it takes any.
import { useEffect, useState } from 'react'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './people.module.css'
import { readDeskAccess } from './shareDesk.ts'

const CANVAS = '[data-canvas-surface]'
const WORLD = '[data-canvas-world]'
/** What merely looks at the desk goes on working. */
const LOOKING = /^(?:Zoom|\d+%|Pan|Show minimap|Hide minimap|Your status|Open chat|Start a focus)/
const LOOKING_KEYS = /^(?:Arrow|Page|Home|End|Escape|Tab|Shift|Control|Alt|Meta|F\d)/
const CHANGING_SHORTCUTS = /^[vxzydg]$/i

function useMayOnlyLook(): boolean {
  const deskId = useViewStore(({ view }) => (view.kind === 'task' ? view.taskId : null))
  const rootId = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === deskId)?.sharedRootId ?? null)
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
  useEffect(() => {
    if (!mayOnlyLook) return
    const world = document.querySelector<HTMLElement>(WORLD)
    if (world) world.inert = true
    const call = (event: Event) => {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const onKey = (event: KeyboardEvent) => {
      const isOnDesk = document.activeElement === document.body || !!document.activeElement?.closest(CANVAS)
      if (!isOnDesk || LOOKING_KEYS.test(event.key)) return
      const isShortcut = event.ctrlKey || event.metaKey
      if (!isShortcut || CHANGING_SHORTCUTS.test(event.key)) call(event)
    }
    const onPress = (event: Event) => {
      const button = event.target instanceof Element ? event.target.closest(`${CANVAS} button`) : null
      if (button && !LOOKING.test(button.getAttribute('aria-label') ?? button.textContent ?? '')) call(event)
    }
    const onCanvas = (event: Event) => {
      if (event.target instanceof Element && event.target.closest(CANVAS)) call(event)
    }
    addEventListener('keydown', onKey, true)
    addEventListener('click', onPress, true)
    for (const name of ['paste', 'cut', 'drop', 'dblclick', 'contextmenu']) addEventListener(name, onCanvas, true)
    return () => {
      if (world) world.inert = false
      removeEventListener('keydown', onKey, true)
      removeEventListener('click', onPress, true)
      for (const name of ['paste', 'cut', 'drop', 'dblclick', 'contextmenu']) removeEventListener(name, onCanvas, true)
    }
  }, [mayOnlyLook])
  if (!mayOnlyLook) return null
  return (
    <p role="status" className={styles.viewOnly} data-testid="view-only-desk">
      View only. Its owner decides who may change this desk.
    </p>
  )
}

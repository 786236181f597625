// "New desk" from wherever the user is. While the window starts, the request waits for the dialog that names the desk.
import { showNotice } from '../notice/notices.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useViewStore } from '../view/viewStore.ts'

type OpenDialog = (parentRoomId: string | null) => void
let openDialog: OpenDialog | null = null
let making = false
let waiting: ReturnType<typeof setTimeout> | undefined
let wantedIn: string | null = null
/** Whoever pressed it gets a desk, even if the dialog could not be loaded. */
const LONGEST_WAIT_MS = 15_000

export function provideNewDeskDialog(open: OpenDialog) {
  openDialog = open
  if (waiting !== undefined) open(wantedIn)
  clearTimeout(waiting)
  waiting = undefined
}

/** True: the request is taken over, and the caller creates nothing. */
export function startNewDeskFlow(parentRoomId: string | null = null): true {
  if (openDialog) openDialog(parentRoomId)
  else {
    wantedIn = parentRoomId
    waiting ??= setTimeout(() => {
      waiting = undefined
      void makeDeskAtOnce(wantedIn)
    }, LONGEST_WAIT_MS)
  }
  return true
}

async function makeDeskAtOnce(parentId: string | null) {
  if (making) return
  making = true
  try {
    const desk = await useNodeStore.getState().create({ kind: 'task', title: 'New desk', parentId })
    useViewStore.getState().goTask(desk.id)
  } catch (error) {
    console.error('[desks] a new desk could not be made', error)
    showNotice({ text: 'The new desk could not be saved. Please try again.', icon: 'error' })
  } finally {
    making = false
  }
}

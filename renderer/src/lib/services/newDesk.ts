// "New desk" from wherever the user is. The dialog for new desks takes it over as soon as there is one.
import { showNotice } from '../notice/notices.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useViewStore } from '../view/viewStore.ts'

type OpenDialog = (parentRoomId: string | null) => void
let openDialog: OpenDialog | null = null
let making = false

export function provideNewDeskDialog(open: OpenDialog) {
  openDialog = open
}

/** True: the request is taken over, and the caller creates nothing. */
export function startNewDeskFlow(parentRoomId: string | null = null): true {
  if (openDialog) openDialog(parentRoomId)
  else void makeDeskAtOnce(parentRoomId)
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

// A conversation that the service has to make or find first opens only for whoever still waits for it: the end of a message that is being
// written would go to somebody else.
import { isWritingOn, latestPress } from '../../lib/writingOn.ts'
import type { Get } from './state.ts'

/** Call it with the press; the conversation is in the list in any case. */
export function openWhenMade(get: Get): (id: string) => Promise<void> {
  const { activeId } = get()
  const press = latestPress()
  return async (id) => {
    // The first one opens by itself with the screen.
    const isElsewhere = activeId !== null && get().activeId !== activeId
    if (!isElsewhere && !isWritingOn(press)) await get().openConversation(id)
  }
}

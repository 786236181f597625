// A conversation as a widget of a desk.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { TeamConversation } from '../../../../shared/service/messages.ts'
import { startSizeFor } from '../../../../shared/widgetSizes.ts'
import { isDeskLocked } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { focusPrimaryInput } from '../../lib/primaryInput.ts'
import { putOnDesk } from '../../lib/services/putOnDesk.ts'
import { showOnDesk } from '../../lib/services/showOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { deskChatId } from './deskChat.ts'

const FALLBACK_SIZE = { width: 320, height: 300 }
const contentOf = (conversationId: string, channelName: string) => JSON.stringify({ conversationId, channelName })

export async function pinConversationToDesk({ id, title }: Pick<TeamConversation, 'id' | 'title'>): Promise<void> {
  const deskId = useNodeStore.getState().activeTaskId
  if (!deskId) return showNotice({ text: 'Open a desk first, then pin the conversation to it.', icon: 'keep' }, 6000)
  try {
    const size = startSizeFor('chat-thread') ?? FALLBACK_SIZE
    const widget = await putOnDesk(deskId, { kind: 'chat-thread', title, content: contentOf(id, title), color: null, ...size })
    showOnDesk(deskId, widget.id)
  } catch (error) {
    showNotice({ text: `The conversation was not pinned: ${error instanceof Error ? error.message : error}`, icon: 'error' }, 8000)
  }
}

/** Two people who open the chat at the same moment make one widget of it. One that was deleted is none, and a later one is another. */
async function idOfDeskChat(conversationId: string): Promise<string | undefined> {
  const id = deskChatId(conversationId)
  return (await api.widgets.get(id)) ? undefined : id
}

/** The conversation of the people of a desk, on that desk: the id of its widget. Null where no field has the keyboard then. */
export async function showDeskChat(deskId: string): Promise<string | null> {
  const { token, resolveObjectChannel } = useMessagingStore.getState()
  if (!token) {
    showNotice({ text: 'Sign in to chat about this desk.', icon: 'forum' }, 6000)
    return null
  }
  const ready = openWhenReady()
  const title = useNodeStore.getState().nodes.find(({ id }) => id === deskId)?.title
  const id = await resolveObjectChannel('desk', deskId, title || 'Desk')
  return (await ready(`The conversation of “${title || 'the desk'}” is there.`, () => showChannel(deskId, id, title))) ?? null
}

async function showChannel(deskId: string, id: string | null, title: string | undefined): Promise<string | null> {
  // Whoever may only look at the desk still talks with its people.
  if (!id || isDeskLocked()) {
    useViewStore.getState().goMessages()
    if (id) await useMessagingStore.getState().openConversation(id)
    return null
  }
  const known = useWidgetStore.getState().widgets.find(({ kind, content, archived }) => {
    const read = kind === 'chat-thread' && !archived && parseJson(content)
    return isObject(read) && read.conversationId === id
  })
  if (known) showOnDesk(deskId, known.id)
  const make = async () => {
    const about = { title: title || 'Desk chat', content: contentOf(id, title || 'Desk') }
    return putOnDesk(deskId, { id: await idOfDeskChat(id), kind: 'chat-thread', ...about })
  }
  const { id: shown } = known ?? (await make())
  // The button that was pressed lets the keyboard go, or the next letters would be commands of the desk.
  if (document.activeElement instanceof HTMLButtonElement) document.activeElement.blur()
  focusPrimaryInput(shown)
  return shown
}

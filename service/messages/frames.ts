// Who is writing just now.
import { accountsOf } from '../accounts/accounts.ts'
import { accountRoom, type Service } from '../context.ts'
import { text } from '../input.ts'
import { may } from '../rights.ts'
import { type Frames, frame } from '../sockets.ts'
import { conversationsOf } from './conversations.ts'

export function frames(service: Service): Frames {
  return {
    typing: frame({ conversationId: text() }, async (window, { conversationId }) => {
      if (!(await may(service.query, window.account, 'write', 'conversation', conversationId))) return
      const rooms = await conversationsOf(service).roomsOf(conversationId)
      const others = rooms.filter((room) => room !== accountRoom(window.account))
      service.tell(others, 'typing', { conversationId, ...(await accountsOf(service).personOf(window.account)) })
    }),
  }
}

import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useMessagingStore } from '../../messages/index.ts'
import ChatThreadWidget from './ChatThreadWidget.tsx'

afterEach(cleanup)

test('whoever sees a conversation of others on a desk is told so, and writes nothing that cannot be sent', () => {
  answerCalls({})
  const resolveObjectChannel = vi.fn(async () => 'c')
  useMessagingStore.setState({
    resolveObjectChannel,
    token: 'token',
    listState: 'ready',
    conversations: [],
    loadState: { c: 'failed' },
    refreshConversations: async () => {},
    ensureConversationLoaded: async () => {},
  })
  const content = JSON.stringify({ conversationId: 'c', channelName: 'Petra Koch' })
  render(<ChatThreadWidget widget={{ id: 'w', kind: 'chat-thread', title: '', content } as Widget} inline={false} />)
  screen.getByText('Only the people of this conversation can read it.')
  expect(screen.queryByText(/No messages yet/)).toBeNull()
  expect(screen.queryByRole('textbox')).toBeNull()
  expect(screen.queryByRole('button', { name: 'Open' })).toBeNull()

  // That of the desk itself is for everybody in an organisation.
  useOrgStore.setState({ activeOrgId: 'theatre' })
  expect(resolveObjectChannel).not.toHaveBeenCalled()
  render(<ChatThreadWidget widget={{ id: 'chat-c-1', taskId: 'desk', kind: 'chat-thread', title: '', content } as Widget} inline={false} />)
  expect(resolveObjectChannel).toHaveBeenCalledWith('desk', 'desk', 'Petra Koch')
  useOrgStore.setState({ activeOrgId: 'personal' })
})

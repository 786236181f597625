import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useMessagingStore } from '../../messages/index.ts'
import ChatThreadWidget from './ChatThreadWidget.tsx'

afterEach(cleanup)

test('whoever sees a conversation of others on a desk is told so, and writes nothing that cannot be sent', () => {
  answerCalls({})
  useMessagingStore.setState({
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
})

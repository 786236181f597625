import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { peekAt } from '../../lib/services/sourcePeek.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import SourcePeek from './SourcePeek.tsx'

afterEach(cleanup)

test('a cited message is read as it stands, and gives way to the place it leads to', async () => {
  const letter = { uid: 7, subject: 'Kiln', fromName: 'Bo', fromAddress: 'bo@example.org', toText: '', date: 1, seen: true }
  const messages = [{ ...letter, bodyText: 'It is ready.', hasAttachments: false, attachments: [] }]
  answerCalls({ mail: { storedThread: () => ({ ok: true, messages }) } })
  peekAt({ kind: 'email', uid: 7 }, 'Kiln')
  render(<SourcePeek />)
  await screen.findByText('It is ready.')
  expect(screen.queryByText('Show the whole thread')).toBeNull()
  fireEvent.click(screen.getByText('Open in Mail'))
  expect(useViewStore.getState().view).toEqual({ kind: 'mail', openUid: '7' })
  expect(screen.queryByText('It is ready.')).toBeNull()
})

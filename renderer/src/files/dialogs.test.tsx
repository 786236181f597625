import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { EntryTag, FileEntry } from '../../../shared/records/file.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { TagsDialog } from './dialogs.tsx'

afterEach(cleanup)

test('suggested tags are taken one by one, and are known as suggestions', async () => {
  const tags: EntryTag[] = []
  const core = answerCalls({
    fileManager: {
      addTags: (_, names, source = 'user') => {
        for (const tag of names) tags.push({ tag, source })
        return [...tags]
      },
      allTags: () => tags.map(({ tag }) => ({ tag, count: 1 })),
    },
    files: {
      suggestTags: () => ({
        ok: true,
        tags: [
          { name: 'Invoices', isNew: false, reason: 'It asks for money.' },
          { name: 'Kiln', isNew: true, reason: '' },
        ],
      }),
    },
  })
  render(<TagsDialog entry={{ id: 'bill', name: 'Bill', kind: 'file' } as FileEntry} onClose={() => {}} />)
  fireEvent.click(screen.getByRole('button', { name: 'Suggest tags' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Invoices' }))
  await screen.findByRole('button', { name: 'Remove Invoices' })
  expect(tags).toEqual([{ tag: 'Invoices', source: 'ai' }])
  expect(screen.queryByRole('button', { name: 'Invoices' })).toBeNull()
  screen.getByRole('button', { name: 'Kiln' })
  core.answer({ files: { suggestTags: () => ({ ok: false, error: 'No key.', needsApiKey: true }) } })
  fireEvent.click(screen.getByRole('button', { name: 'Suggest tags' }))
  await screen.findByText('No key.')
  fireEvent.change(screen.getByLabelText('Add a tag'), { target: { value: 'Studio' } })
  fireEvent.mouseDown(screen.getByRole('dialog').parentElement as Element)
  await expect.poll(() => tags.at(-1)).toEqual({ tag: 'Studio', source: 'user' })
})

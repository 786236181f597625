import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { FileEntry } from '../../../shared/records/file.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { useOpenMenu } from '../lib/menu/openMenu.ts'
import { NotFiled } from './NotFiled.tsx'

afterEach(cleanup)

test('a document that was never filed is among the files, and goes into the chosen folder', async () => {
  const core = answerCalls({
    fileManager: { unfiledDocuments: () => [{ id: 'letter', title: 'Letter', docType: 'doc' }], fileDocument: () => ({}) as FileEntry },
  })
  render(<NotFiled entries={[{ id: 'house', name: 'House', kind: 'folder' } as FileEntry]} />)
  await screen.findByRole('button', { name: 'Letter' })
  fireEvent.click(screen.getByRole('button', { name: 'Put into a folder…' }))
  const house = useOpenMenu.getState().menu?.items.find((item) => 'label' in item && item.label === 'House')
  await act(async () => void (house && 'onClick' in house && house.onClick?.()))
  expect(core.argsOf('fileManager:fileDocument')).toEqual([['letter', 'house']])
})

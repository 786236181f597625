import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { FileEntry } from '../../../shared/records/file.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { useOpenMenu } from '../lib/menu/openMenu.ts'
import { NotFiled, useNotFiled } from './NotFiled.tsx'

afterEach(cleanup)

const entries = [{ id: 'house', name: 'House', kind: 'folder' } as FileEntry]
const Listed = ({ search }: { search: string }) => <NotFiled documents={useNotFiled(entries, search)} entries={entries} />

test('a document that was never filed is among the files, and goes into the chosen folder', async () => {
  const core = answerCalls({
    fileManager: { unfiledDocuments: () => [{ id: 'letter', title: 'Letter', docType: 'doc' }], fileDocument: () => ({}) as FileEntry },
  })
  const { rerender } = render(<Listed search="" />)
  await screen.findByRole('button', { name: 'Letter' })
  rerender(<Listed search="rent" />)
  expect(screen.queryByRole('button', { name: 'Letter' })).toBeNull()
  rerender(<Listed search="lett" />)
  fireEvent.click(screen.getByRole('button', { name: 'Put into a folder…' }))
  const house = useOpenMenu.getState().menu?.items.find((item) => 'label' in item && item.label === 'House')
  await act(async () => void (house && 'onClick' in house && house.onClick?.()))
  expect(core.argsOf('fileManager:fileDocument')).toEqual([['letter', 'house']])
})

import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { removePart } from './removePart.ts'
import { useWorkingCopy } from './workingCopy.ts'

test('a removed step comes back with its words, beside what was written since, also once the builder is closed', async () => {
  const [mail, ask] = [
    { id: 'mail', text: 'Dear Nora' },
    { id: 'ask', text: '' },
  ]
  let record = { steps: [mail, ask] }
  const save = async (patch: Partial<typeof record>) => {
    record = { ...record, ...patch }
  }
  const { result, unmount } = renderHook(() => useWorkingCopy('flow', record, save))
  await removePart({ record: 'flow', stored: () => record, save, list: 'steps', part: mail, label: 'Email' })
  expect(record.steps).toEqual([ask])
  const written = { ...ask, text: 'Which boat?' }
  result.current.change({ steps: [written] })
  const { undo, redo } = useUndoStore.getState()
  await undo()
  expect(record.steps).toEqual([mail, written])
  await redo()
  unmount()
  await undo()
  expect(record.steps).toEqual([mail, written])
})

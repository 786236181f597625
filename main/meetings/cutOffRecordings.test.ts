import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { newId } from '../../shared/newId.ts'
import { readFileBytes } from '../db/files.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { forgetRecording, growRecording, takeCutOffRecordings } from './cutOffRecordings.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

test('what was recorded until the program ended is in Files, once; what was kept or is going on is not', async () => {
  const [cut, kept, goingOn] = [newId(), newId(), newId()]
  const add = (id: string, at: number, words: string) =>
    growRecording({ id, widgetId: 'w', mimeType: 'audio/webm', lengthMs: 1000, at, bytes: new TextEncoder().encode(words) })
  for (const id of [cut, kept, goingOn]) await add(id, 0, 'Call ')
  await add(cut, 5, 'Jo')
  // The first answer got lost.
  await add(cut, 5, 'Jo')
  await forgetRecording(kept)
  const taken = await takeCutOffRecordings([goingOn])
  expect(taken).toMatchObject([{ widgetId: 'w' }])
  expect(new TextDecoder().decode((await readFileBytes(taken[0]?.fileId ?? ''))?.bytes)).toBe('Call Jo')
  expect(await takeCutOffRecordings([goingOn])).toEqual([])
  expect(readdirSync(join(workspace.folder, 'recordings')).sort()).toEqual([`${goingOn}.json`, `${goingOn}.webm`])
  await expect(growRecording({ id: '../x', widgetId: null, mimeType: '', lengthMs: 0, at: 0, bytes: new Uint8Array(1) })).rejects.toThrow()
})

// The core goes on after an error, also when nobody reads what it prints.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { recordCrash } from './crashLog.ts'

test.each([
  ['401: invalid key sk-ant-api03-7a3f9c1e55d2_x.', '401: invalid key ….'],
  ['GET https://x.org/feed?token=ab12&page=2 failed', 'GET https://x.org/feed?token=…&page=2 failed'],
  ['sent {"user":"ann","apiKey":"7a3f9c"} with Bearer abc.def-123', 'sent {"user":"ann","apiKey":"…"} with Bearer …'],
  ['Unexpected token: key of task-list-item-without-name', 'Unexpected token: key of task-list-item-without-name'],
])('"%s" is kept without its secrets', (message, kept) => {
  expect(recordCrash({ source: 'main', kind: 'error', message, stack: message })).toMatchObject({ message: kept, stack: kept })
})

test('an error is told once when the terminal is closed', async () => {
  const code = `
    import { installMainCrashHandlers } from '${new URL('crashLog.ts', import.meta.url).href}'
    installMainCrashHandlers()
    let errors = 0
    process.on('uncaughtException', () => errors++)
    process.on('message', () => {
      console.error('Nobody reads this.')
      setTimeout(() => { throw new Error('The kettle is empty') }, 50)
      setTimeout(() => { process.send(errors); process.disconnect() }, 500)
    })
    process.send('ready')`
  const child = spawn(process.execPath, ['--input-type=module', '-e', code], { stdio: ['ignore', 'ignore', 'pipe', 'ipc'] })
  await once(child, 'message')
  child.stderr?.destroy()
  child.send('throw')
  const heard = await once(child, 'message')
  child.kill()
  expect(heard).toEqual([1, undefined])
})

// The system's clipboard. Reading raw forms takes the desktop's own tools; writing several forms as one item only the window
// can do, and it also reads where there is no tool.
import { execFile } from 'node:child_process'
import type { Clipboard, ClipboardForm } from './contract.ts'
import type { OpenWindow } from './openWindow.ts'

interface Tool {
  program: string
  list: string[]
  read(type: string): string[]
}
const wayland: Tool = { program: 'wl-paste', list: ['--list-types'], read: (type) => ['--no-newline', '--type', type] }
const x11: Tool = {
  program: 'xclip',
  list: ['-selection', 'clipboard', '-t', 'TARGETS', '-o'],
  read: (type) => ['-selection', 'clipboard', '-t', type, '-o'],
}

/** The forms that every browser writes under their own names. */
const standard = /^(text\/plain|text\/html|image\/png|image\/svg\+xml)$/

export function makeClipboard(window: () => OpenWindow | undefined, headless: boolean): Clipboard {
  const tool = headless || process.platform !== 'linux' ? null : process.env.WAYLAND_DISPLAY ? wayland : process.env.DISPLAY ? x11 : null

  async function inPage<T>(script: string, userGesture = false): Promise<T | null> {
    const page = window()?.page
    if (!page) return null
    const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    return exceptionDetails ? null : (result.value as T)
  }

  return {
    async forms() {
      const listed = tool && (await run(tool.program, tool.list, 2 ** 16))
      if (listed)
        return listed
          .toString()
          .split('\n')
          .filter((type) => type && !/^(TARGETS|MULTIPLE|TIMESTAMP|SAVE_TARGETS)$/.test(type))
      const types = await inPage<string[]>('navigator.clipboard.read().then((items) => items.flatMap((item) => item.types))')
      return (types ?? []).map((type) => type.replace(/^web /, ''))
    },
    async read(type, most) {
      const read = tool && (await run(tool.program, tool.read(type), most))
      if (read) return read
      const data = await inPage<string>(`(async () => {
        for (const item of await navigator.clipboard.read()) {
          const type = item.types.find((one) => one.replace(/^web /, '') === ${JSON.stringify(type)})
          if (!type) continue
          const blob = await item.getType(type)
          if (blob.size > ${Number(most)}) return null
          const bytes = new Uint8Array(await blob.arrayBuffer())
          let text = ''
          for (let at = 0; at < bytes.length; at += 32768) text += String.fromCharCode(...bytes.subarray(at, at + 32768))
          return btoa(text)
        }
        return null
      })()`)
      return data === null ? null : Buffer.from(data, 'base64')
    },
    async write(forms: readonly ClipboardForm[]) {
      const items = forms.map(({ type, bytes }) => [
        type,
        standard.test(type) ? type : `web ${type}`,
        Buffer.from(bytes).toString('base64'),
      ])
      const done = await inPage<boolean>(
        `(async () => {
          const blob = (type, data) => new Blob([Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0))], { type })
          const items = ${JSON.stringify(items)}
          await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(items.map(([type, name, data]) => [name, blob(type, data)])))])
          return true
        })()`,
        true,
      )
      if (!done) throw new Error('The clipboard could not be written.')
    },
  }
}

/** null when the tool is missing, the form is not there, or it is larger than wanted. */
function run(program: string, args: string[], most: number): Promise<Buffer | null> {
  return new Promise((done) => {
    execFile(program, args, { encoding: 'buffer', maxBuffer: most, timeout: 3000 }, (error, stdout) => done(error ? null : stdout))
  })
}

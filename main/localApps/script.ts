// The scripting host of macOS, through which other programs are asked for things. Words of the user go in as arguments, never as part
// of a script.
import { execFile } from 'node:child_process'
import { platform } from '../platform/contract.ts'

export function runProgram(program: string, args: readonly string[], timeout: number, input?: string): Promise<string> {
  return new Promise((done, fail) => {
    const child = execFile(program, args, { timeout }, (error, out, said) => {
      if (!error) done(out.trim())
      else fail(new Error(error.killed ? 'The program took too long to answer.' : said.trim() || error.message))
    })
    // The program may be missing; the callback tells.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  })
}

/** `item 1 of argv` is the first of the words. */
export function runScript(lines: string, words: readonly (string | number)[] = [], timeout = 5000): Promise<string> {
  if (platform().host.os !== 'darwin') return Promise.reject(new Error('This action requires macOS (AppleScript).'))
  return runProgram('/usr/bin/osascript', ['-', ...words.map(String)], timeout, `on run argv\n${lines}\nend run\n`)
}

/** One expression in the other language of the host, which reaches the system's own functions. */
export const askSystem = (expression: string): Promise<string> =>
  runProgram('/usr/bin/osascript', ['-l', 'JavaScript', '-'], 5000, `ObjC.import('ApplicationServices')\n${expression}\n`)

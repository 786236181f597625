// A command line behind a button. A desk may come from somebody else, so the user sees and agrees to each run.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { homedir } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { dialogParent } from '../calls/dialogs.ts'
import { platform } from '../platform/contract.ts'

const LAST_WORDS_MS = 500
const USUAL_MS = 10_000
const MOST_SAID = 256 * 1024

export async function runShellCommand(command: string, timeoutMs = USUAL_MS): Promise<void> {
  if (!command.trim()) throw new Error('Shell command is empty.')
  const chosen = await platform().dialogs.ask({
    title: 'Run a shell command?',
    text: 'This TapBoard button wants to run a shell command on your computer.',
    detail: 'Only continue if you created this button yourself and trust this command.',
    mustRead: showEverySign(command),
    warning: true,
    buttons: ['Cancel', 'Run command'],
    normal: 0,
    cancel: 0,
    over: dialogParent(),
  })
  if (chosen !== 1) throw new Error('Shell command cancelled by the user.')
  await run(command, timeoutMs)
}

/** What takes room or hides letters would push the harm out of sight: many empty lines, many blanks, signs without a shape. */
export const showEverySign = (command: string): string =>
  command
    .replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\u115f\u1160\u2800\u3164\uffa0]/gu, (sign) =>
      sign === '\n' || sign === '\t' ? sign : `⟨${sign.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}⟩`,
    )
    .replace(/[^\S\n]{9,}/g, (blanks) => ` ⟨${blanks.length} blanks⟩ `)
    .replace(/\n(?:[^\S\n]*\n){2,}/g, (lines) => `\n⟨${lines.split('\n').length - 2} empty lines⟩\n`)

function run(command: string, timeoutMs: number): Promise<void> {
  return new Promise((done, fail) => {
    // In a group of its own, so that what the command has started ends with it.
    const child = spawn(command, {
      shell: true,
      cwd: homedir(),
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'ignore', 'pipe'],
    })
    let said = ''
    let isLate = false
    const late = setTimeout(() => {
      isLate = true
      if (process.platform === 'win32' || !child.pid) child.kill()
      else process.kill(-child.pid, 'SIGKILL')
    }, timeoutMs)
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      said = (said + text).slice(0, MOST_SAID)
    })
    child.on('error', fail)
    child.on('exit', async (code) => {
      clearTimeout(late)
      // Its last words may still be on their way, but what it left running may hold the pipe for good.
      if (code !== 0) await Promise.race([once(child, 'close'), wait(LAST_WORDS_MS)])
      child.stderr.destroy()
      if (code === 0) done()
      else if (isLate) fail(new Error(`The command was ended because it took longer than ${timeoutMs / 1000} seconds.`))
      else fail(new Error(said.trim() || `The command ended with the code ${code}.`))
    })
  })
}

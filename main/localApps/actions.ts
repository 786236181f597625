// What the buttons of a TapBoard do on this computer, one step after another.
import { setTimeout as wait } from 'node:timers/promises'
import type { ActionAnswer } from '../../bridge/families/streamdeck.ts'
import type { TapBoardAction, TapBoardStep } from '../../shared/records/tapBoard.ts'
import { dialogParent } from '../calls/dialogs.ts'
import { platform } from '../platform/contract.ts'
import { isTrusted } from './accessibility.ts'
import { pressKey, typeText } from './keys.ts'
import { openProgram } from './programs.ts'
import { runProgram } from './script.ts'
import { runShellCommand, showEverySign } from './shellCommand.ts'
import { pressMediaKey, setVolume } from './sound.ts'

/**
 * Runs what a TapBoard button asks for and turns the outcome into an answer the window can show. A
 * single action is treated as a list of one step, and the steps run strictly in order. A step
 * reports failure by throwing, which skips the steps after it but does not undo those before. This
 * one answer serves both the permission check made beforehand and the errors recognised
 * afterwards.
 */
const REFUSAL: ActionAnswer = {
  ok: false,
  error:
    'OmbrixDesk needs Accessibility permission to send keystrokes. Open System Settings → Privacy & Security → Accessibility and toggle OmbrixDesk on.',
  needsAccessibility: true,
}
/**
 * Tested against the message of a failed step, so a lack of permission that shows itself just at
 * the keystroke still gets the answer with the instructions.
 */
const REFUSED = /-1719|assistive access|System Events got an error/i

export const needsAccessibility = ({ type }: TapBoardAction): boolean => ['key-combo', 'type-text', 'media-key'].includes(type)

export async function executeAction(action: TapBoardAction): Promise<ActionAnswer> {
  const steps = action.type === 'multi-step' ? action.steps : [action]
  // Asked before the first step, so a board that opens a program and then types does not stop
  // halfway for want of permission. If the check itself fails, the steps are tried anyway and
  // REFUSED judges the error.
  if (platform().host.os === 'darwin' && steps.some(needsAccessibility) && !(await isTrusted().catch(() => true))) return REFUSAL
  try {
    for (const step of steps) await runStep(step)
    return { ok: true }
  } catch (fault) {
    const error = (fault instanceof Error && fault.message) || 'Unknown error.'
    return REFUSED.test(error) ? REFUSAL : { ok: false, error }
  }
}

async function runStep(step: TapBoardStep): Promise<void> {
  switch (step.type) {
    case 'open-app':
      return openApp(step.target)
    case 'open-url':
      return openUrl(step.url)
    case 'key-combo':
      return pressKey(step.key, step.modifiers)
    case 'type-text':
      return typeText(step.text)
    case 'media-key':
      return pressMediaKey(step.key)
    case 'set-volume':
      return setVolume(step.level)
    case 'run-shell':
      return runShellCommand(step.command, step.timeoutMs)
    case 'delay':
      return wait(step.ms)
    // Also reached by a multi-step inside another one, since steps are not unfolded a second time.
    default:
      throw new Error('This version does not know what the button does.')
  }
}

/** Programs that the user has agreed to since the start. */
const agreed = new Set<string>()
/** A board may come from somebody else, and a path can name any file. */
async function askToOpen(program: string): Promise<void> {
  // Compared as exact text, so another spelling of the same program is asked about anew.
  if (agreed.has(program)) return
  const chosen = await platform().dialogs.ask({
    title: 'Open a program?',
    text: 'This TapBoard button wants to open a program on your computer.',
    detail: 'You are not asked again for this program until OmbrixDesk is started anew.',
    mustRead: showEverySign(program),
    buttons: ['Cancel', 'Open'],
    normal: 1,
    cancel: 0,
    over: dialogParent(),
  })
  // Throwing ends the whole button, including later steps. A refusal is not remembered, so the
  // next press asks again.
  if (chosen !== 1) throw new Error('Opening the program was cancelled.')
  agreed.add(program)
}

async function openApp(target: string): Promise<void> {
  // Trimmed once, so the text shown in the question, remembered and opened is the same.
  const wanted = target.trim()
  if (!wanted) throw new Error('Open-app target is empty.')
  await askToOpen(wanted)
  if (platform().host.os === 'darwin') {
    await runProgram('/usr/bin/open', ['-a', wanted], 5000)
    return
  }
  const answer = await openProgram(wanted)
  if (!answer.ok) throw new Error(answer.error)
}

async function openUrl(url: string): Promise<void> {
  if (!url) throw new Error('URL is empty.')
  // canParse goes first because new URL throws its own error on bad text. The protocol includes
  // its colon, hence the colon in the pattern.
  if (!URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol)) throw new Error('Only http and https links can be opened.')
  const answer = await platform().system.openAddress(url)
  if (!answer.ok) throw new Error(answer.error)
}

// Pressing a button of a TapBoard: it runs in the core, which asks by itself before programs and commands.
import type { ActionAnswer } from '../../../../bridge/families/streamdeck.ts'
import type { TapBoardAction } from '../../../../shared/records/tapBoard.ts'
import { summary } from '../../../../shared/tapBoard/actions.ts'
import type { TapBoardActionButton } from '../../../../shared/tapBoard/deck.ts'
import { api } from '../../lib/api/index.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { canOthersChange } from '../../lib/services/othersOnDesk.ts'

const typesKeys = (action: TapBoardAction): boolean =>
  (action.type === 'multi-step' ? action.steps : [action]).some(({ type }) => type === 'key-combo' || type === 'type-text')

/** Whole texts and commands: what is cut off could be the harm. */
function stepsOf(action: TapBoardAction): string {
  const steps = action.type === 'multi-step' ? action.steps : [action]
  return steps
    .map(
      (step, index) =>
        `${index + 1}. ${step.type === 'type-text' ? `type ${JSON.stringify(step.text)}` : step.type === 'run-shell' ? step.command : summary(step)}`,
    )
    .join('\n')
}

/** What the user has seen and agreed to where others can change a button at any time. */
const seen = new Set<string>()

export type PressAnswer = ActionAnswer & { cancelled?: true; wasSeen?: true }

export async function pressButton(deskId: string, { action, label, unseen }: TapBoardActionButton): Promise<PressAnswer> {
  if (action.type === 'multi-step' && !action.steps.length) return { ok: false, error: 'This button has no steps yet.' }
  const mark = JSON.stringify(action)
  if (typesKeys(action) && (unseen || canOthersChange(deskId)) && !seen.has(mark)) {
    const isWanted = await askToConfirm({
      title: `Run “${label || 'this button'}”?`,
      body: `${unseen ? 'It comes from somebody else' : 'Others can change this button'}, and it uses your keyboard:\n\n${stepsOf(action)}`,
      confirmLabel: 'Run it',
      cancelIsDefault: true,
    })
    if (!isWanted) return { ok: false, error: 'Not run.', cancelled: true }
    seen.add(mark)
  }
  const answer = await api.streamdeck.execute(action)
  // A list of presses is kept only when the user has switched that on.
  api.activity.logPress({ label, kind: action.type }).catch((fault: unknown) => console.warn('[tapboard] press not noted:', fault))
  return unseen ? { ...answer, wasSeen: true } : answer
}

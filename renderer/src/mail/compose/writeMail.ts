// Begins a message for another area, to be read over and sent in Mail.
import { whenState } from '../../lib/storeKit/whenState.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { ComposeDraft } from './keptDraft.ts'

/** False when another one is still being written, which comes first. */
export async function writeMail(draft: ComposeDraft): Promise<boolean> {
  const { useMailStore } = await import('../store/mailStore.ts')
  const { composing, startCompose } = useMailStore.getState()
  if (!composing) startCompose(draft)
  useViewStore.getState().goMail()
  return !composing
}

/** Once the letter that is being written was sent, set aside or discarded. */
export async function whenWritten(): Promise<void> {
  const { useMailStore } = await import('../store/mailStore.ts')
  await whenState(useMailStore, ({ composing }) => !composing)
}

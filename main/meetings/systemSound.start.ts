import { platform } from '../platform/contract.ts'

/** A window that ended in the middle of a recording has withdrawn nothing. */
export function withdrawSystemSound(): void {
  platform().life.onQuit(() => platform().system.withdrawSound())
}

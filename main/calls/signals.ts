import type { signals } from '../../bridge/families/signals.ts'
import { listSignals, markSignalPrompted, recordSignal, setSignalOutcome, signalMatchState } from '../workItems/signals.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof signals> = {
  record: recordSignal,
  list: listSignals,
  matchState: signalMatchState,
  markPrompted: markSignalPrompted,
  outcome: setSignalOutcome,
}

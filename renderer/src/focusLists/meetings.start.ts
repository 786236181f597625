import { onBlockChanged } from '../lib/stores/timeBlocks.ts'
import { changeItemOfBlock } from './meetingTimes.ts'

export function keepMeetingTimes(): () => void {
  return onBlockChanged((before, now) => {
    changeItemOfBlock(before, now).catch((error: unknown) => console.error('[focus] a meeting kept its old time', error))
  })
}

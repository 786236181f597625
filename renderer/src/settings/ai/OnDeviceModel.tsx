// The model that runs on this computer.
import type { LocalAiStatus } from '../../../../shared/ai/status.ts'
import { Note } from '../panel/pieces.tsx'
import type { Guard } from './onDevice.block.tsx'

export interface OnDeviceProps {
  status: LocalAiStatus
  busy: boolean
  guard: Guard
}

export function OnDeviceModel({ status }: OnDeviceProps) {
  return (
    <>
      <Note>
        An AI model that runs on this computer. It works offline and costs nothing per use. It is smaller than cloud AI: good at answering
        from your desks and documents, writing, summaries and tidying; weaker at building whole desks and at agents.
      </Note>
      {!status.tiers.length && <Note>No on-device model is available in this version. Downloading one is not possible yet.</Note>}
    </>
  )
}

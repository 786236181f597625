import type { recordings } from '../../bridge/families/recordings.ts'
import { forgetRecording, growRecording, takeCutOffRecordings } from '../meetings/cutOffRecordings.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof recordings> = {
  grow: growRecording,
  forget: forgetRecording,
  takeCutOff: takeCutOffRecordings,
}

// Sound that goes to the disk while it is recorded, so that an end by force costs its last seconds alone.
import { any, call, object, type Page, string } from '../family.ts'

export interface RecordedPart {
  /** Of the recording. */
  id: string
  /** Where it is recorded into. */
  widgetId: string | null
  mimeType: string
  /** Of the whole recording until now. */
  lengthMs: number
  /** Where these bytes belong in the whole. */
  at: number
  bytes: Uint8Array
}
export interface CutOffRecording {
  fileId: string
  widgetId: string | null
}

export const recordings = {
  grow: call<(part: RecordedPart) => void>([object], { large: true }),
  /** It is kept elsewhere by now, or nobody wants it. */
  forget: call<(id: string) => void>([string]),
  /** Puts into Files what nobody records any more. `own`: those of the window that asks. */
  takeCutOff: call<(own: readonly string[]) => CutOffRecording[]>([any]),
}

declare module '../api.ts' {
  interface Api {
    readonly recordings: Page<typeof recordings>
  }
}

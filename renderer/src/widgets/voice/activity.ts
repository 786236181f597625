// What goes on with voice notes at the moment, by widget.
import type { RewriteMode, TranscriptionReason } from '../../../../shared/meetings/transcription.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import type { CaptureMode } from './note.ts'

export type Activity =
  | { status: 'opening' }
  | { status: 'recording'; startedAt: number; captureMode: CaptureMode; stream: MediaStream; caption: string | null }
  | { status: 'transcribing' }
  | { status: 'processing'; mode: RewriteMode }
  | { status: 'error'; error: string; reason: TranscriptionReason | null }

/** What goes on with each widget that is not at rest. */
export const useVoiceActivity = createWindowStore<{ byWidget: Readonly<Record<string, Activity>> }>(() => ({ byWidget: {} }))

export function setActivity(widgetId: string, activity: Activity | null): void {
  useVoiceActivity.setState(({ byWidget }) => {
    const { [widgetId]: _, ...others } = byWidget
    return { byWidget: activity ? { ...others, [widgetId]: activity } : others }
  })
}
export const isBusy = (widgetId: string): boolean => {
  const activity = useVoiceActivity.getState().byWidget[widgetId]
  return activity !== undefined && activity.status !== 'error'
}

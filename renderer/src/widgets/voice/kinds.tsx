// Voice notes and the records of meetings on a desk.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { isBusy } from './activity.ts'
import { noteText, readNote } from './note.ts'
import styles from './voice.module.css'

const VoicePreview: WidgetKindBody['preview'] = ({ widget }) => {
  const text = noteText(readNote(widget.content))
  return text ? (
    <p className={styles.still}>{text}</p>
  ) : (
    <p className={styles.start}>
      <SymbolIcon name="mic" size={28} />
    </p>
  )
}

export const kinds: WidgetKindBody[] = [
  { kind: 'voice-recorder', load: () => import('./VoiceWidget.tsx'), preview: VoicePreview, keepMounted: ({ id }) => isBusy(id) },
  { kind: 'meeting-record', load: () => import('./MeetingRecordWidget.tsx') },
]

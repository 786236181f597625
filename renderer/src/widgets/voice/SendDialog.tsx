// Where the text of a voice note goes: into a new widget beside it, or to the end of one that is there.
import { useState } from 'react'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { putOnDesk } from '../../lib/services/putOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { recordContentStep } from '../kit/contentStep.ts'
import { appended, noteText, type VoiceNote } from './note.ts'
import styles from './voice.module.css'

const NEW_KINDS = ['sticky', 'note', 'markdown', 'page'] as const
const APPENDABLE: readonly string[] = ['sticky', 'note', 'markdown']
const TITLES = {
  summary: 'Voice note summary',
  cleaned: 'Voice note (cleaned)',
  diarised: 'Voice note (diarised)',
  full: 'Voice note transcript',
} as const

const tell = (text: string) => showNotice({ text, icon: 'warning' }, 8000)
const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)

export async function sendToNewWidget(note: VoiceNote, kind: string): Promise<boolean> {
  const taskId = useNodeStore.getState().activeTaskId
  const text = noteText(note)
  if (!taskId) tell('Open a desk before sending — work widgets stand on one.')
  else if (!text.trim()) tell('Nothing to send — record + transcribe first.')
  else {
    try {
      await putOnDesk(taskId, { kind, title: TITLES[note.mode], content: text })
      return true
    } catch (fault) {
      tell(`Could not create work widget: ${messageOf(fault)}`)
    }
  }
  return false
}

export async function appendToWidget(widget: Widget, note: VoiceNote): Promise<boolean> {
  const text = noteText(note)
  if (!text.trim()) return false
  try {
    const { id, content: before } = widget
    const after = appended(before, text, note.mode)
    await useWidgetStore.getState().update(id, { content: after }, { record: false })
    recordContentStep({ widgetId: id, label: 'Add a voice note', before, after, merge: mergeTexts })
    return true
  } catch (fault) {
    tell(`The text could not be added: ${messageOf(fault)}`)
    return false
  }
}

export function SendDialog({ widget, note, onClose }: { widget: Widget; note: VoiceNote; onClose: () => void }) {
  const widgets = useWidgetStore((state) => state.widgets)
  const [tab, setTab] = useState<'new' | 'append'>('new')
  const others = widgets.filter(({ id, kind, archived }) => id !== widget.id && !archived && APPENDABLE.includes(kind))
  const closeWhen = async (done: Promise<boolean>) => (await done) && onClose()
  const why = others.length ? undefined : 'No appendable work widgets (sticky / note / markdown) on this canvas yet'
  return (
    <Dialog
      title="Where should this text go?"
      onClose={onClose}
      testId="voice-send"
      corner={<IconButton small icon="close" label="Close" onClick={onClose} />}
    >
      <div data-tip={why}>
        <Tabs
          label="Where to"
          value={tab}
          onChange={setTab}
          options={[
            { value: 'new', label: 'New work widget' },
            { value: 'append', label: `Append to existing (${others.length})`, disabled: !others.length },
          ]}
        />
      </div>
      <div className={styles.choices}>
        {tab === 'new'
          ? NEW_KINDS.map((kind) => (
              <Row
                key={kind}
                icon={findWidgetKind(kind)?.icon}
                tone={findWidgetKind(kind)?.tone}
                label={{ sticky: 'Sticky', note: 'Note', markdown: 'Markdown', page: 'Page' }[kind]}
                onClick={() => void closeWhen(sendToNewWidget(note, kind))}
              />
            ))
          : others.map((other) => (
              <Row
                key={other.id}
                icon={findWidgetKind(other.kind)?.icon}
                tone={findWidgetKind(other.kind)?.tone}
                label={widgetName(other)}
                detail={other.content.trim().slice(0, 80) || 'empty'}
                onClick={() => void closeWhen(appendToWidget(other, note))}
              />
            ))}
      </div>
    </Dialog>
  )
}

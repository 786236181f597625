// Saves what lies on a desk as a template: all of it, or what the user leaves ticked.
import { useEffect, useMemo, useRef, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { bodyKeptElsewhere } from '../../../../shared/widgetContent/names.ts'
import { api } from '../../lib/api/index.ts'
import { useDeskTemplateStore } from '../../lib/deskTemplates/deskTemplates.ts'
import { type SaveTemplateRequest, useSaveTemplateStore } from '../../lib/deskTemplates/saveTemplate.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { isIncluded, previewOf, templateRows } from './choice.ts'
import styles from './templates.module.css'

export default function RequestedTemplate() {
  const { request, close } = useSaveTemplateStore()
  const desk = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === request?.deskId))
  if (!request || !desk) return null
  const tell = (id: string) => {
    const name = useDeskTemplateStore.getState().templates.find((template) => template.id === id)?.name ?? desk.title
    showNotice({ text: `Saved “${name}”. New desks can start from it.`, icon: 'bookmark_added' }, 6000)
  }
  return <SaveAsTemplateDialog key={desk.id} desk={desk} context={request.context} onSaved={tell} onClose={close} />
}

/** Those of the open desk as they are on the screen; another desk is only read. */
function useDeskWidgets(deskId: string): readonly Widget[] {
  const isOpen = useWidgetStore((state) => state.deskId === deskId || state.loadingFor === deskId)
  const shown = useWidgetStore((state) => state.widgets)
  const [read, setRead] = useState<readonly Widget[]>([])
  useEffect(() => {
    if (!isOpen) api.widgets.listByTask(deskId).then(setRead, () => {})
  }, [isOpen, deskId])
  return useMemo(() => (isOpen ? shown.filter(({ taskId }) => taskId === deskId) : read), [isOpen, shown, read, deskId])
}

interface Props {
  desk: Pick<Node, 'id' | 'title'>
  defaultName?: string
  context?: SaveTemplateRequest['context']
  onSaved(templateId: string): void
  onSkip?(): void
  onClose(): void
}
export function SaveAsTemplateDialog({ desk, defaultName, context = 'toolbar', onSaved, onSkip, onClose }: Props) {
  const rows = templateRows(useDeskWidgets(desk.id))
  // What was unticked, so that a widget that appears meanwhile is taken.
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set())
  const [name, setName, forgetName] = useKeptWords(
    `name of the template ${desk.id}`,
    defaultName || (desk.title ? `${desk.title} template` : 'Untitled template'),
  )
  const [description, setDescription, forgetDescription] = useKeptWords(`template ${desk.id}`, '')
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const included = rows.filter((row) => isIncluded(row, left))
  // The proposed name waits to be written over.
  const form = useRef<HTMLDivElement>(null)
  useEffect(() => form.current?.querySelector('input')?.select(), [])
  const isAfterwards = context === 'task-done'
  const canSave = !saving && !!name.trim() && included.length > 0

  const tick = (id: string, on: boolean) => {
    const next = new Set(left)
    if (on) next.delete(id)
    else next.add(id)
    setLeft(next)
  }
  async function save() {
    setSaving(true)
    setError(null)
    try {
      const ids = included.length === rows.length ? undefined : included.map(({ widget }) => widget.id)
      const { saveFromTask } = useDeskTemplateStore.getState()
      const { id } = await saveFromTask(desk.id, name.trim(), description.trim() || undefined, ids)
      forgetName()
      forgetDescription()
      onSaved(id)
      onClose()
    } catch (fault) {
      console.error('[templates] not saved', fault)
      setError('The template could not be saved. The desk is as it was; please try again.')
      setSaving(false)
    }
  }
  return (
    <Dialog
      title={isAfterwards ? 'Save this as a template?' : 'Save as template'}
      width={520}
      testId="save-as-template"
      onClose={onClose}
      onEnter={canSave ? () => void save() : undefined}
      actions={
        <>
          <Button tone="plain" onClick={onSkip ?? onClose}>
            {isAfterwards ? 'Skip — just close' : 'Cancel'}
          </Button>
          <Button tone="primary" disabled={!canSave} onClick={() => void save()}>
            {saving ? 'Saving…' : 'Save template'}
          </Button>
        </>
      }
    >
      <div ref={form} className={styles.form}>
        <p>
          {isAfterwards
            ? `Reuse this setup when you start another desk like "${desk.title}"`
            : 'Reuse this layout for future tasks of the same kind'}
        </p>
        <TextField label="Name" placeholder="Template name" value={name} onChange={setName} />
        <TextField label="Description" placeholder="What's this template for?" value={description} onChange={setDescription} />
        {rows.length > 0 ? (
          <>
            <header>
              <span>
                What to include ({included.length} of {rows.length})
              </span>
              <Button small tone="plain" onClick={() => setLeft(new Set())}>
                All
              </Button>
              <Button small tone="plain" onClick={() => setLeft(new Set(rows.map(({ widget }) => widget.id)))}>
                None
              </Button>
            </header>
            <ul>
              {rows.map(({ widget, section }) => {
                const kind = findWidgetKind(widget.kind)
                const comesAlong = section !== null && !left.has(section)
                const label = (
                  <>
                    <SymbolIcon name={kind?.icon ?? 'widgets'} size={16} style={toneStyle(kind?.tone)} />
                    <b>{widgetName(widget)}</b>
                    <small>{previewOf(widget)}</small>
                  </>
                )
                return (
                  <li key={widget.id} className={section === null ? undefined : styles.inside}>
                    <Check
                      label={label}
                      checked={comesAlong || !left.has(widget.id)}
                      disabled={comesAlong}
                      onChange={(on) => tick(widget.id, on)}
                    />
                  </li>
                )
              })}
            </ul>
            {included.some(({ widget }) => bodyKeptElsewhere(widget.kind, widget.content)) && (
              <p>New desks get its documents and tables as these are now, whatever changes in them later.</p>
            )}
          </>
        ) : (
          <p>This task has no work widgets to template yet.</p>
        )}
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
      </div>
    </Dialog>
  )
}

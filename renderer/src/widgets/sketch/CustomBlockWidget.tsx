import { type PointerEvent, type Ref, useCallback, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { askForText } from '../../lib/prompt/prompts.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { useAutoHeight } from '../../lib/widgetFrame/useAutoHeight.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import { DraftSteps } from '../kit/draftSteps.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { useJsonDraft } from '../kit/useDraft.ts'
import { CustomBlockFieldView } from './CustomBlockFieldView.tsx'
import {
  type CustomBlockContent,
  type CustomBlockField,
  type CustomBlockTemplate,
  FIELD_TYPES,
  type FieldType,
  fromTemplate,
  newField,
  readCustomBlock,
  readOptions,
  readTemplates,
  saveTemplates,
  watchTemplates,
} from './formBlock.ts'
import styles from './sketch.module.css'

const nameOf = ({ label }: CustomBlockField) => (label ? `“${label}”` : 'a field')

export default function CustomBlockWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const [content, change, flush] = useJsonDraft(widget, readCustomBlock, 300)
  const { title, fields } = content
  const scroller = useRef<HTMLElement>(null)
  const area = useCallback((element: HTMLElement | null) => {
    scroller.current = element?.closest<HTMLElement>('[data-widget-body]') ?? null
  }, [])
  useAutoHeight(widget, scroller, { disabled: inline })
  const [mode, setMode] = useState<'design' | 'use'>(fields.length || !editable ? 'use' : 'design')
  const [selected, setSelected] = useState<string | null>(null)
  const chosen = fields.find(({ id }) => id === selected)
  // A new field is named next. On the button that added it, the letters would be the desk's keys.
  const isUnnamed = useRef(false)
  const nameNew = useCallback((label: HTMLInputElement | null) => {
    if (!label || !isUnnamed.current) return
    isUnnamed.current = false
    label.focus()
    label.select()
  }, [])
  const isDesign = mode === 'design'

  const typing = useMemo(() => new DraftSteps({ widgetId: widget.id, merge: mergeElements }), [widget.id])
  /** What is written or ticked, as a step to undo. */
  const write = (run: (now: CustomBlockContent) => CustomBlockContent) =>
    change((before) => {
      const after = run(before)
      typing.change(JSON.stringify(before), JSON.stringify(after))
      return after
    })
  const withField = (id: string, part: Partial<CustomBlockField>) => (now: CustomBlockContent) => ({
    ...now,
    fields: now.fields.map((field) => (field.id === id ? { ...field, ...part } : field)),
  })

  function switchTo(next: typeof mode) {
    setMode(next)
    setSelected(null)
  }
  /** Which fields there are is a step to undo, and what was written in them since stays. */
  function putFields(label: string, next: CustomBlockField[], toast?: string) {
    const [before, after] = [content, { ...content, fields: next }].map((value) => JSON.stringify(value)) as [string, string]
    recordContentStep({ widgetId: widget.id, label, toast, before, after, merge: mergeElements })
    change((now) => ({ ...now, fields: next }))
    void flush()
  }
  function remove(field: CustomBlockField) {
    const name = nameOf(field)
    putFields(
      `Delete ${name}`,
      fields.filter(({ id }) => id !== field.id),
      `Deleted ${name}`,
    )
    setSelected(null)
  }
  function add(type: FieldType) {
    const field = newField(type, fields.length)
    isUnnamed.current = type !== 'divider'
    putFields(`Add ${FIELD_TYPES[type].label}`, [...fields, field])
    setSelected(field.id)
  }
  function dragCustomBlockField(event: PointerEvent, field: CustomBlockField, how: 'move' | 'resize') {
    event.preventDefault()
    event.stopPropagation()
    const { id, x, y, w, h } = field
    const zoom = useWidgetStore.getState().zoom || 1
    const from = { x: event.clientX, y: event.clientY }
    let place: Partial<CustomBlockField> | undefined
    const go = (move: globalThis.PointerEvent) => {
      const dx = (move.clientX - from.x) / zoom
      const dy = (move.clientY - from.y) / zoom
      if (how === 'move') place = { x: Math.max(0, Math.round(x + dx)), y: Math.max(0, Math.round(y + dy)) }
      else place = { w: Math.max(60, Math.round(w + dx)), h: Math.max(24, Math.round(h + dy)) }
      change(withField(id, place))
    }
    const end = ({ type }: globalThis.PointerEvent) => {
      removeEventListener('pointermove', go)
      removeEventListener('pointerup', end)
      removeEventListener('pointercancel', end)
      // Its bar comes only now: above the form, it would push the field away from under the pointer.
      setSelected(id)
      if (!place) return
      if (type === 'pointercancel') return change(withField(id, { x, y, w, h }))
      const [before, after] = [content, withField(id, place)(content)].map((value) => JSON.stringify(value)) as [string, string]
      const label = `${how === 'move' ? 'Move' : 'Resize'} ${nameOf(field)}`
      if (after !== before) recordContentStep({ widgetId: widget.id, label, before, after, merge: mergeElements })
    }
    addEventListener('pointermove', go)
    addEventListener('pointerup', end)
    addEventListener('pointercancel', end)
    cancelByEscape()
  }
  function insert(data: CustomBlockContent) {
    const next = fromTemplate(data)
    recordContentStep({ widgetId: widget.id, label: 'Use the template', before: JSON.stringify(content), after: JSON.stringify(next) })
    change(next)
    void flush()
    switchTo('use')
  }
  const bottom = Math.max(0, ...fields.map(({ y, h }) => y + h)) + 16
  return (
    <WidgetBodyFrame widget={widget} inline={inline} flush>
      <div ref={area} className={styles.pad}>
        {editable && (
          <div className={styles.tools}>
            <input
              className={styles.blockTitle}
              aria-label="Block title"
              placeholder="Block title"
              value={title}
              onChange={(event) => write((now) => ({ ...now, title: event.target.value }))}
            />
            <Templates content={content} onInsert={insert} />
            <span className={styles.modes}>
              {(['design', 'use'] as const).map((name) => (
                <button key={name} type="button" aria-pressed={mode === name} onClick={() => switchTo(name)}>
                  {name}
                </button>
              ))}
            </span>
          </div>
        )}
        {editable && isDesign && (
          <div className={styles.tools} role="toolbar" aria-label="Fields">
            {(Object.keys(FIELD_TYPES) as FieldType[]).map((type) => (
              <IconButton
                key={type}
                small
                icon={FIELD_TYPES[type].icon}
                label={`Add ${FIELD_TYPES[type].label}`}
                onClick={() => add(type)}
              />
            ))}
          </div>
        )}
        {isDesign && chosen && (
          <FieldBar
            key={chosen.id}
            field={chosen}
            labelRef={nameNew}
            onChange={(part) => write(withField(chosen.id, part))}
            onDelete={() => remove(chosen)}
          />
        )}
        <div
          className={join(styles.form, isDesign && styles.grid)}
          onPointerDown={(event) => event.target === event.currentTarget && setSelected(null)}
        >
          <div style={{ height: bottom }} />
          {fields.map((field) => (
            <div
              key={field.id}
              className={join(styles.field, isDesign && field.id === selected && styles.chosen)}
              style={{ left: field.x, top: field.y, width: field.w, height: field.h }}
              onPointerDown={isDesign ? () => setSelected(field.id) : undefined}
            >
              {isDesign && (
                <i
                  className={join(styles.grip, field.type === 'divider' && styles.whole)}
                  data-tip="Drag to move"
                  onPointerDown={(event) => dragCustomBlockField(event, field, 'move')}
                />
              )}
              <CustomBlockFieldView
                field={field}
                disabled={isDesign || !editable}
                onValue={(value) => write(withField(field.id, { value }))}
              />
              {isDesign && (
                <i className={styles.corner} data-tip="Resize" onPointerDown={(event) => dragCustomBlockField(event, field, 'resize')} />
              )}
            </div>
          ))}
          {!fields.length && (
            <p className={styles.empty}>
              {isDesign ? 'Add fields from the palette, then drag to arrange them.' : 'This block has no fields yet.'}
            </p>
          )}
        </div>
      </div>
    </WidgetBodyFrame>
  )
}

interface FieldBarProps {
  field: CustomBlockField
  labelRef: Ref<HTMLInputElement>
  onChange(part: Partial<CustomBlockField>): void
  onDelete(): void
}
function FieldBar({ field: { type, label, options, required }, labelRef, onChange, onDelete }: FieldBarProps) {
  const isPlain = type === 'heading' || type === 'divider'
  return (
    <div className={styles.tools}>
      {type !== 'divider' && (
        <input
          ref={labelRef}
          className="zv-field"
          aria-label="Label"
          placeholder="Label"
          value={label}
          onChange={(event) => onChange({ label: event.target.value })}
        />
      )}
      {type === 'select' && (
        <input
          className="zv-field"
          aria-label="Options"
          placeholder="Option A, Option B"
          defaultValue={options?.join(', ')}
          onChange={(event) => onChange({ options: readOptions(event.target.value) })}
        />
      )}
      {!isPlain && (
        <label>
          <input type="checkbox" checked={required === true} onChange={(event) => onChange({ required: event.target.checked })} />
          required
        </label>
      )}
      <IconButton small icon="delete" label="Delete field" className={styles.last} onClick={onDelete} />
    </div>
  )
}

function removeTemplate(template: CustomBlockTemplate) {
  const remove = async () => saveTemplates(readTemplates().filter(({ id }) => id !== template.id))
  void remove()
  recordUndoWithToast({
    label: `Delete “${template.name}”`,
    undo: async () => saveTemplates([...readTemplates(), template]),
    redo: remove,
  })
}

function Templates({ content, onInsert }: { content: CustomBlockContent; onInsert(data: CustomBlockContent): void }) {
  const templates = useSyncExternalStore(watchTemplates, readTemplates)
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  async function save() {
    setOpen(false)
    const name = await askForText({
      title: 'Save as template',
      label: 'Name this layout so you can spawn it again from the palette.',
      initial: content.title || 'My block',
      confirmLabel: 'Save template',
    })
    if (name?.trim()) saveTemplates([...readTemplates(), { id: crypto.randomUUID(), name: name.trim(), data: fromTemplate(content) }])
  }
  return (
    <>
      <Button small ref={button} icon="bookmarks" aria-expanded={open} onClick={() => setOpen(!open)}>
        Templates
      </Button>
      {open && (
        <Popover anchor={button} align="end" label="Templates" className={styles.templates} onClose={() => setOpen(false)}>
          <Row icon="add" label="Save as template…" onClick={() => void save()} />
          {templates.map(({ id, name, data }) => (
            <div key={id}>
              <Row
                label={name}
                data-tip={`Insert "${name}"`}
                onClick={() => {
                  setOpen(false)
                  onInsert(data)
                }}
              />
              <IconButton small icon="delete" label="Delete template" onClick={() => removeTemplate({ id, name, data })} />
            </div>
          ))}
          {!templates.length && <p>No templates yet.</p>}
        </Popover>
      )}
    </>
  )
}

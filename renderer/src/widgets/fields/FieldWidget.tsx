// One value on a desk: a date, a number, a choice.
import { useCallback, useMemo, useRef, useState } from 'react'
import { cellDate, valueOfDay } from '../../../../shared/cells/cellDates.ts'
import { valueInWords } from '../../../../shared/cells/cellText.ts'
import { FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import type { ColumnConfig, FieldType } from '../../../../shared/records/table.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { giveBackHeight, useAutoHeight } from '../../lib/widgetFrame/useAutoHeight.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { givenTitle } from '../../lib/widgetKinds.ts'
import { recordContentStep } from '../kit/contentStep.ts'
import type { DraftForm } from '../kit/draft.ts'
import { DraftSteps } from '../kit/draftSteps.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { FieldEditor } from './FieldEditor.tsx'
import { FieldSettings } from './FieldSettings.tsx'
import { FieldValue } from './FieldValue.tsx'
import { type FieldContent, iconOfType, labelOfType, newField, readField } from './fieldContent.ts'
import { FieldOwnerContext } from './fieldProps.ts'
import styles from './fields.module.css'

const formOf = (id: string): DraftForm<FieldContent> => ({
  read: readField,
  write: (field) => JSON.stringify(field),
  merge: mergeFields,
  save(content, began) {
    const label = readField(content).def?.label
    const isRenamed = label !== readField(began).def?.label
    // In one write: a title that comes after the content is taken for one that was made from it, and goes on changing with the value.
    return useWidgetStore.getState().update(id, isRenamed ? { content, title: label ?? '' } : { content })
  },
})

export default function FieldWidget({ widget, inline }: WidgetBodyProps) {
  const [{ def, value }, change, flush] = useDraft(widget, formOf(widget.id))
  const { editable } = usePresentation()
  /** A step to undo, as in the cell of a table. `take` brings what the step changed into what is there by then. */
  const step = (label: string, wanted: FieldContent, take: (now: FieldContent, wanted: FieldContent) => FieldContent) =>
    change((before) => {
      const after = take(before, wanted)
      const [old, next] = [JSON.stringify(before), JSON.stringify(after)]
      const merge = (_: string, to: string, now: string) => JSON.stringify(take(readField(now), readField(to)))
      if (old !== next) recordContentStep({ widgetId: widget.id, label, before: old, after: next, merge })
      return after
    })
  const typing = useMemo(() => new DraftSteps({ widgetId: widget.id, merge: mergeFields, save: formOf(widget.id).save }), [widget.id])
  /** Its type and its name. */
  const define = (next: (now: FieldContent) => FieldContent) =>
    change((before) => {
      const after = next(before)
      typing.change(JSON.stringify(before), JSON.stringify(after))
      return after
    })
  const setConfig = (config: ColumnConfig) => {
    if (!def) return
    const isRedated = def.type === 'date' && !def.config.withTime !== !config.withTime
    const date = isRedated ? cellDate(def, value) : null
    const wanted = { def: { ...def, config }, value: date ? valueOfDay({ config }, date) : value }
    step('Change field', wanted, (now, { def: to, value: day }) => ({
      ...now,
      ...(now.def && to && { def: { ...now.def, config: to.config } }),
      ...(date && { value: day }),
    }))
  }

  const [isChosen, setChosen] = useState(false)
  const choose = (type: FieldType) => {
    setChosen(true)
    const field = newField(type)
    // It may have been named before, other than after a type that was taken back.
    const given = givenTitle(widget.title)
    const name = FIELD_TYPE_CHOICES.some((choice) => labelOfType(choice.type) === given) ? '' : given
    define(() => (name ? { ...field, def: { ...field.def, label: name } } : field))
    void flush()
    giveBackHeight(widget.id)
  }
  const scroller = useRef<HTMLElement>(null)
  const area = useCallback((element: HTMLDivElement | null) => {
    scroller.current = element?.closest<HTMLElement>('[data-widget-body]') ?? null
  }, [])
  useAutoHeight(widget, scroller, { disabled: inline || !!def })
  return (
    <WidgetBodyFrame
      widget={widget}
      inline={inline}
      icon={def && iconOfType(def.type)}
      accent="stone"
      label={def ? def.label || labelOfType(def.type) : 'Field'}
    >
      <i ref={area} hidden />
      <FieldOwnerContext value={widget.id}>
        {!editable ? (
          <Shown def={def} value={value} />
        ) : def ? (
          <div className={styles.field}>
            <div className={styles.name}>
              <input
                // biome-ignore lint/a11y/noAutofocus: whoever has just chosen the type goes on with the name
                autoFocus={isChosen}
                aria-label="Field label"
                placeholder="Field label"
                value={def.label}
                onChange={({ target: { value: label } }) => {
                  define((field) => ({ ...field, def: field.def && { ...field.def, label } }))
                }}
                // The name of its type is there to be written over.
                onFocus={({ target }) => def.label === labelOfType(def.type) && target.select()}
                onBlur={flush}
              />
              <SectionLabel>{labelOfType(def.type)}</SectionLabel>
            </div>
            <div className={styles.value}>
              <SectionLabel>Value</SectionLabel>
              <FieldEditor
                def={def}
                value={value}
                variant="widget"
                onCommit={(next) => {
                  step(`Change “${def.label || labelOfType(def.type)}”`, { value: next }, (now, to) => ({ ...now, value: to.value }))
                  void flush()
                }}
              />
            </div>
            <FieldSettings def={def} onChange={setConfig} />
          </div>
        ) : (
          <TypePicker onPick={choose} />
        )}
      </FieldOwnerContext>
    </WidgetBodyFrame>
  )
}

const LOOKED_UP: ReadonlySet<FieldType> = new Set(['single-select', 'multi-select', 'attachment', 'relation', 'doc-ref'])

/** For places where it is only read. */
function Shown({ def, value }: FieldContent) {
  if (!def) return <p className={styles.quiet}>Nothing here yet</p>
  const words = valueInWords(def, value, regionOf())
  return (
    <div className={styles.still}>
      <span>{def.label || labelOfType(def.type)}</span>
      {words && LOOKED_UP.has(def.type) ? (
        <div className={styles.chips}>
          <FieldValue def={def} value={value} />
        </div>
      ) : (
        <strong>{words || '—'}</strong>
      )}
    </div>
  )
}

const TypePicker = ({ onPick }: { onPick: (type: FieldType) => void }) => (
  <div className={styles.picker}>
    <h3>
      <SymbolIcon name="tune" size={16} /> Pick a field type
    </h3>
    <p>Choose what this work widget captures — once set, you can type its label and enter a value.</p>
    <div>
      {FIELD_TYPE_CHOICES.map(({ type, label, icon }) => (
        <button key={type} type="button" onClick={() => onPick(type)}>
          <SymbolIcon name={icon} size={16} /> {label}
        </button>
      ))}
    </div>
  </div>
)

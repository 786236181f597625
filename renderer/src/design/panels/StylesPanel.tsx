// The paragraph styles: each is a name for how text looks, and what is changed here changes all text of that name.
import { useState } from 'react'
import type { StyleProps } from '../../../../shared/design/flow/styles.ts'
import {
  addStyle,
  changeStyle,
  removeStyle,
  shownStyle,
  styleIdOf,
  styleSheetOf,
  stylesOf,
} from '../../../../shared/design/paragraphStyles.ts'
import { setStoryStyle } from '../../../../shared/design/story/edits.ts'
import { FontPicker } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useDesign, useDesignSession } from '../editor/session.ts'
import { NumberField, Part } from './fields.tsx'
import styles from './panels.module.css'

const SIDES = [
  { value: 'left', label: 'Left' },
  { value: 'center', label: 'Centred' },
  { value: 'right', label: 'Right' },
  { value: 'justify', label: 'Justified' },
] as const
const CHECKS: readonly [keyof StyleProps, string][] = [
  ['bold', 'Bold'],
  ['italic', 'Italic'],
  ['hyphenate', 'Hyphenate'],
  ['keepWithNext', 'Keep with the next paragraph'],
  ['snapToGrid', 'Snap to the baseline grid'],
]
const LENGTHS: readonly [keyof StyleProps, string][] = [
  ['spaceBefore', 'Before'],
  ['spaceAfter', 'After'],
  ['indent', 'First line'],
  ['leftInset', 'Left'],
  ['rightInset', 'Right'],
  ['letterSpacing', 'Letters'],
]

export function StylesPanel() {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const story = useDesign((state) => state.story)
  const place = story?.selection.focus
  const atCaret = story && place ? session.storyOf(story.storyId).blocks[place.block] : undefined
  const [picked, setPicked] = useState(() => styleIdOf(atCaret, styleSheetOf(design, session.kit)))
  const all = stylesOf(design, session.kit)
  const chosen = all.find(({ id }) => id === picked) ?? all[0]
  if (!chosen) return null
  const { id, name, basedOn = '' } = chosen
  const look = shownStyle(design, id, session.kit)
  const off = session.readOnly
  const change = (part: Parameters<typeof changeStyle>[2], run?: string) =>
    session.changeDesign((one) => changeStyle(one, id, part, session.kit), run ? { run: `${run} ${id}` } : {})
  const set = (props: StyleProps) => change({ props })
  const add = () => {
    let made = ''
    session.changeDesign((one) => {
      const next = addStyle(one, id, session.kit)
      made = next.id
      return next.design
    })
    if (made) setPicked(made)
  }
  const apply = () => {
    if (story && place) session.changeStory(story.storyId, setStoryStyle(session.storyOf(story.storyId), place, id))
  }
  return (
    <>
      <Part title="Styles" action={<IconButton icon="add" label="New style" small disabled={off} onClick={add} />}>
        <ul className={styles.list}>
          {all.map((style) => (
            <li key={style.id}>
              <button
                type="button"
                className={join(styles.row, styles.pick, style.id === id && styles.on)}
                aria-pressed={style.id === id}
                onClick={() => setPicked(style.id)}
              >
                {style.name}
                <small>{Math.round(shownStyle(design, style.id, session.kit).fontSize * 10) / 10}</small>
              </button>
            </li>
          ))}
        </ul>
        <div className={styles.line}>
          <Button
            small
            disabled={off || !place}
            data-tip={place ? undefined : 'Double-click a text to say which paragraph is meant.'}
            onClick={apply}
          >
            Apply to the paragraph
          </Button>
          <IconButton
            icon="delete"
            label={id === 'body' ? 'The body style stays' : `Delete ${name}`}
            small
            disabled={off || id === 'body'}
            onClick={() => {
              session.changeDesign((one) => removeStyle(one, id, session.kit))
              setPicked(basedOn || 'body')
            }}
          />
        </div>
      </Part>
      <Part title={name}>
        <fieldset className={styles.form} disabled={off}>
          <TextField label="Name" value={name} onChange={(next) => change({ name: next }, 'name')} />
          <SelectField
            label="Based on"
            value={basedOn}
            options={[
              { value: '', label: 'Nothing' },
              ...all.filter((one) => one.id !== id).map((one) => ({ value: one.id, label: one.name })),
            ]}
            onChange={(next) => change({ basedOn: next || undefined })}
          />
          <div className={styles.line}>
            <FontPicker
              allowDefault={false}
              value={look.fontFamily ?? ''}
              onChange={(fontFamily) => set({ fontFamily })}
              testid="design-styles-font"
            />
            <input
              type="color"
              aria-label="Colour of the text"
              value={/^#[\da-f]{6}$/i.test(look.color ?? '') ? look.color : '#000000'}
              onChange={(event) => change({ props: { color: event.target.value } }, 'colour')}
            />
          </div>
          <div className={styles.two}>
            <NumberField
              label="Size"
              value={look.fontSize}
              min={1}
              max={1000}
              step={0.5}
              empty={look.fontSize}
              onChange={(fontSize) => set({ fontSize })}
            />
            <NumberField
              label="Line height"
              value={look.lineHeight}
              min={0.5}
              max={10}
              step={0.05}
              empty={look.lineHeight}
              onChange={(lineHeight) => set({ lineHeight })}
            />
          </div>
          <SelectField label="Alignment" value={look.align} options={SIDES} onChange={(align) => set({ align })} />
          <div className={styles.two}>
            {LENGTHS.map(([field, label]) => (
              <NumberField
                key={field}
                label={label}
                value={Number(look[field as keyof typeof look] ?? 0)}
                min={field === 'indent' || field === 'letterSpacing' ? -200 : 0}
                max={2000}
                step={field === 'letterSpacing' ? 0.1 : 1}
                onChange={(value) => set({ [field]: value })}
              />
            ))}
            <NumberField
              label="Drop cap lines"
              value={look.dropCapLines ?? 0}
              max={10}
              onChange={(dropCapLines) => set({ dropCapLines: Math.round(dropCapLines) })}
            />
          </div>
          {CHECKS.map(([field, label]) => (
            <Check key={field} label={label} checked={look[field as keyof typeof look] === true} onChange={(on) => set({ [field]: on })} />
          ))}
        </fieldset>
      </Part>
    </>
  )
}

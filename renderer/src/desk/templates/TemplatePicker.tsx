// What a new desk begins with: nothing, one of the user's own templates, or a starter.
import { type ReactNode, useEffect } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { Template } from '../../../../shared/records/desk.ts'
import { useDeskTemplateStore } from '../../lib/deskTemplates/deskTemplates.ts'
import { isStarterTemplate, STARTER_TEMPLATES } from '../../lib/deskTemplates/starters.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import styles from './NodeDetailsDialog.module.css'

const TEMPLATE_TILE_TONES: readonly Tone[] = ['sky', 'emerald', 'amber', 'violet', 'rose', 'teal', 'orange', 'fuchsia']

export interface TemplatePickerProps {
  chosen: Template | null
  disabled: boolean
  onChoose: (template: Template | null) => void
}

export function TemplatePicker({ chosen, disabled, onChoose }: TemplatePickerProps) {
  const own = useDeskTemplateStore((state) => state.templates)
  const error = useDeskTemplateStore((state) => state.error)
  useEffect(() => void useDeskTemplateStore.getState().refresh(), [])
  return (
    <fieldset className={styles.templates} disabled={disabled}>
      <legend>Begin with</legend>
      <div className={styles.tiles}>
        <Tile icon="desk" name="Empty desk" detail="A clean start" on={!chosen} onClick={() => onChoose(null)} />
        {[...own, ...STARTER_TEMPLATES].map((template, index) => (
          <Tile
            key={template.id}
            icon={isStarterTemplate(template) ? 'ombrix:templates' : 'ombrix:assemble'}
            tone={TEMPLATE_TILE_TONES[index % TEMPLATE_TILE_TONES.length]}
            name={template.name}
            detail={isStarterTemplate(template) ? 'Starter' : countWidgets(template.widgets.length)}
            tip={template.description || template.name}
            on={template.id === chosen?.id}
            onClick={() => onChoose(template)}
          />
        ))}
      </div>
      {error && <p className={styles.fault}>Your own templates could not be read. The starters are all here.</p>}
    </fieldset>
  )
}

const countWidgets = (count: number) => counted(count, 'work widget')

interface TileProps {
  icon: string
  tone?: Tone
  name: string
  detail: ReactNode
  tip?: string
  on: boolean
  onClick: () => void
}

const Tile = ({ icon, tone, name, detail, tip, on, onClick }: TileProps) => (
  <button type="button" aria-pressed={on} data-tip={tip} className={join(styles.tile, on && styles.on)} onClick={onClick}>
    <span className={styles.picture} style={on ? undefined : toneStyle(tone)}>
      <SymbolIcon name={icon} size={18} />
    </span>
    <span className={styles.words}>
      <b>{name}</b>
      <small>{detail}</small>
    </span>
  </button>
)

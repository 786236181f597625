// The logo, colours and fonts that everything made here uses.
import { useState } from 'react'
import { brandKitWarnings } from '../../../../shared/design/brand.ts'
import type { BrandKit } from '../../../../shared/records/document.ts'
import { fontName, OFFICE_FONTS } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { pickPicture } from '../../lib/services/pickPicture.ts'
import styles from './brand.module.css'
import { useBrandKitStore } from './brandKit.ts'

const SECONDARY = '#0d9488'
const HEX = /^#[\da-f]{6}$/i

interface BrandKitDialogProps {
  onClose: () => void
  onSaved?: (kit: BrandKit) => void
}

export function BrandKitDialog({ onClose, onSaved }: BrandKitDialogProps) {
  const [kit, setKit] = useState(() => useBrandKitStore.getState().kit)
  const [saving, setSaving] = useState(false)
  const [fault, setFault] = useState('')
  const [start] = useState(kit)
  const leave = async () => {
    const isChanged = JSON.stringify(kit) !== JSON.stringify(start)
    if (!isChanged || (await askToConfirm({ title: 'Discard your changes?', confirmLabel: 'Discard', danger: true }))) onClose()
  }
  const change = (part: Partial<BrandKit>) => setKit((now) => ({ ...now, ...part }))
  const pickLogo = async () => {
    const picked = await pickPicture()
    if (picked) change({ logoUrl: picked.dataUrl })
  }
  const save = async () => {
    setSaving(true)
    setFault('')
    try {
      await useBrandKitStore.getState().save(kit)
      onSaved?.(useBrandKitStore.getState().kit)
      onClose()
    } catch (error) {
      console.error('[brand] the kit could not be saved', error)
      setFault('The brand kit could not be saved. Please try again.')
      setSaving(false)
    }
  }
  const removeLogo = () => setKit(({ logoUrl: _, ...rest }) => rest)
  return (
    <Dialog
      title="Brand kit"
      width={520}
      testId="brand-kit"
      onClose={() => void leave()}
      onEnter={saving ? undefined : save}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" disabled={saving} onClick={save}>
            {saving ? 'Saving…' : 'Save brand'}
          </Button>
        </>
      }
    >
      <div className={styles.kit}>
        <p>Set your logo, colors and fonts once. OmbrixDesign and other surfaces use them so everything looks like you.</p>
        <div className={styles.logo}>
          <span>{kit.logoUrl ? <img src={kit.logoUrl} alt="Logo" /> : <SymbolIcon name="image" size={22} />}</span>
          <Button small onClick={pickLogo}>
            {kit.logoUrl ? 'Replace' : 'Upload'}
          </Button>
          {kit.logoUrl && (
            <Button small tone="plain" onClick={removeLogo}>
              Remove
            </Button>
          )}
        </div>
        <div className={styles.pair}>
          <ColourField label="Primary color" value={kit.colorPrimary} onChange={(colorPrimary) => change({ colorPrimary })} />
          <ColourField
            label="Secondary color"
            value={kit.colorSecondary ?? SECONDARY}
            onChange={(colorSecondary) => change({ colorSecondary })}
          />
        </div>
        <div className={styles.pair}>
          <FontField label="Heading font" value={kit.fontHeading} onChange={(fontHeading) => change({ fontHeading })} />
          <FontField label="Body font" value={kit.fontBody} onChange={(fontBody) => change({ fontBody })} />
        </div>
        {brandKitWarnings(kit).map((warning) => (
          <p key={warning} className={styles.warning}>
            <SymbolIcon name="warning" size={16} />
            {warning}
          </p>
        ))}
        {fault && (
          <p role="alert" className={styles.fault}>
            {fault}
          </p>
        )}
      </div>
    </Dialog>
  )
}

interface ValueProps {
  label: string
  value: string
  onChange: (value: string) => void
}
const ColourField = ({ label, value, onChange }: ValueProps) => (
  <div className={styles.colour}>
    <input
      type="color"
      aria-label={`${label}: choose`}
      value={HEX.test(value) ? value : '#000000'}
      onChange={(event) => onChange(event.target.value)}
    />
    <TextField label={label} value={value} onChange={onChange} />
  </div>
)

const listOf = (name: string) => `${/\s/.test(name) ? `"${name}"` : name}, system-ui, sans-serif`
function FontField({ label, value, onChange }: ValueProps) {
  const own = fontName(value)
  const names = OFFICE_FONTS.includes(own) || own === 'Default' || !own ? OFFICE_FONTS : [own, ...OFFICE_FONTS]
  return (
    <SelectField label={label} value={own} onChange={(name) => onChange(name === own ? value : listOf(name))}>
      {names.map((name) => (
        <option key={name} value={name} style={{ fontFamily: listOf(name) }}>
          {name}
        </option>
      ))}
    </SelectField>
  )
}

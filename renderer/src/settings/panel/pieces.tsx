// What the blocks of the settings are put together from: a group with its title, and rows with words at the left and a control at
// the right.
import { type CSSProperties, type ReactNode, useId } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Switch } from '../../lib/kit/Check.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './pieces.module.css'

interface GroupProps {
  title: ReactNode
  /** One or two sentences below the title. */
  text?: ReactNode
  /** At the right of the title. */
  end?: ReactNode
  testId?: string
  children?: ReactNode
}

export function Group({ title, text, end, testId, children }: GroupProps) {
  return (
    <section className={styles.group} data-testid={testId}>
      <header>
        <h3>{title}</h3>
        {end}
      </header>
      {text && <p className={styles.text}>{text}</p>}
      {children}
    </section>
  )
}

/** Secondary words anywhere in a block. */
export const Note = ({ children, tone, id }: { children: ReactNode; tone?: 'warn' | 'bad' | 'good'; id?: string }) => (
  <p id={id} className={join(styles.text, tone && styles[tone])} role={tone === 'bad' ? 'alert' : tone === 'good' ? 'status' : undefined}>
    {children}
  </p>
)

interface RowProps {
  label: ReactNode
  description?: ReactNode
  children?: ReactNode
}

/** A label and a control that names itself. */
export const SettingRow = ({ label, description, children }: RowProps) => (
  <div className={styles.row}>
    <span className={styles.words}>
      <span className={styles.label}>{label}</span>
      {description && <span className={styles.description}>{description}</span>}
    </span>
    {children}
  </div>
)

interface ToggleProps extends Omit<RowProps, 'children'> {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  testId?: string
}

/** The whole row switches it. */
export function ToggleRow({ label, description, checked, onChange, disabled, testId }: ToggleProps) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control
    <label className={join(styles.row, styles.toggle)}>
      <span className={styles.words}>
        <span id={`${id}-label`} className={styles.label}>
          {label}
        </span>
        {description && (
          <span id={`${id}-text`} className={styles.description}>
            {description}
          </span>
        )}
      </span>
      <Switch
        checked={checked}
        onChange={onChange}
        disabled={disabled}
        data-testid={testId}
        aria-labelledby={`${id}-label`}
        aria-describedby={description ? `${id}-text` : undefined}
      />
    </label>
  )
}

interface SliderProps {
  label: string
  description?: ReactNode
  value: number
  min: number
  max: number
  step: number
  /** The value as people read it. */
  format?: (value: number) => string
  onChange: (value: number) => void
  disabled?: boolean
  testId?: string
}

export function SliderRow({ label, description, value, min, max, step, format = String, onChange, disabled, testId }: SliderProps) {
  const id = useId()
  return (
    <div className={join(styles.slider, disabled && styles.off)}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      <output htmlFor={id}>{format(value)}</output>
      {description && (
        <span id={`${id}-text`} className={styles.description}>
          {description}
        </span>
      )}
      <input
        id={id}
        type="range"
        {...{ value, min, max, step, disabled }}
        aria-valuetext={format(value)}
        aria-describedby={description ? `${id}-text` : undefined}
        data-testid={testId}
        style={{ '--part': (value - min) / (max - min) } as CSSProperties}
        onChange={(event) => onChange(Number(event.target.value))}
      />
    </div>
  )
}

interface ColourProps {
  label: string
  value: string
  onChange: (value: string) => void
  testId: string
  /** The swatch alone. */
  compact?: boolean
}

/** Text is passed on as typed; who takes it decides whether it is a colour. */
export const ColourRow = ({ label, value, onChange, testId, compact }: ColourProps) => (
  <div className={styles.row}>
    <span className={join(styles.words, styles.label)}>{label}</span>
    {!compact && (
      <input
        type="text"
        className={join('zv-field', styles.hex)}
        value={value}
        aria-label={`${label} as a hex value`}
        spellCheck={false}
        data-testid={`${testId}-hex`}
        onChange={(event) => onChange(event.target.value)}
      />
    )}
    <input
      type="color"
      className={styles.swatch}
      // The chooser knows six digits only, and shows black for anything else.
      value={/^#[0-9a-f]{6}$/i.test(value) ? value : '#000000'}
      aria-label={label}
      data-testid={`${testId}-picker`}
      onChange={(event) => onChange(event.target.value)}
    />
  </div>
)

interface TileProps {
  title: ReactNode
  text?: ReactNode
  icon?: string
  chosen: boolean
  disabled?: boolean
  testId?: string
  onChoose: () => void
  children?: ReactNode
}

/** One of several choices that need a sentence or a picture. Stands in `Tiles`. */
export const Tile = ({ title, text, icon, chosen, disabled, testId, onChoose, children }: TileProps) => (
  <button
    type="button"
    aria-pressed={chosen}
    disabled={disabled}
    data-testid={testId}
    className={join(styles.tile, chosen && styles.chosen)}
    onClick={onChoose}
  >
    {children}
    {icon && <SymbolIcon name={icon} size={18} className={styles.tileIcon} />}
    <span className={styles.words}>
      <span className={styles.label}>{title}</span>
      {text && <span className={styles.description}>{text}</span>}
    </span>
    {chosen && <SymbolIcon name="check" size={16} className={styles.mark} />}
  </button>
)

/** `columns`: as many as fit the room, at most this many. */
export const Tiles = ({ label, columns = 2, children }: { label: string; columns?: 1 | 2 | 3; children: ReactNode }) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend of its own
  <div role="group" aria-label={label} className={styles.tiles} style={{ '--columns': columns } as CSSProperties}>
    {children}
  </div>
)

export const Buttons = ({ children }: { children: ReactNode }) => <div className={styles.buttons}>{children}</div>
/** Rows of a list with a hairline between them. */
export const Rows = ({ children }: { children: ReactNode }) => <div className={styles.rows}>{children}</div>

// A colour of a strip: the icon over a line in the colour, and a popover to choose another.
import { type ReactNode, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { AnchoredPopover } from './AnchoredPopover.tsx'
import styles from './Bar.module.css'
import { controlAttributes, keepFocus, useBarControl, visibleLabel } from './barState.ts'
import paletteStyles from './Palette.module.css'
import type { BarControl } from './types.ts'

export interface BarColorSwatchProps extends BarControl {
  value?: string | undefined
  /** Nothing stands for no colour. */
  onChange: (colour: string | undefined) => unknown
  palette: readonly string[]
  allowNone?: boolean
  /** Stands in place of the palette. */
  popover?: (close: () => void) => ReactNode
  /** Shown instead of the value. */
  swatch?: string | undefined
  /** A square in the colour and the label, in place of the icon. */
  showLabel?: boolean
}

const HEX = /^#[0-9a-f]{6}$/i

export function BarColorSwatch(props: BarColorSwatchProps) {
  const { value, onChange, palette, allowNone, popover, swatch, showLabel, icon = 'palette', ...rest } = props
  const control = { ...rest, icon }
  const state = useBarControl(control)
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const label = visibleLabel(control.label)
  const shown = swatch ?? value
  const close = () => setOpen(false)
  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-haspopup="dialog"
        aria-expanded={open}
        className={join(styles.button, showLabel ? styles.worded : styles.colour, open && styles.open)}
        onMouseDown={keepFocus}
        onClick={() => setOpen(!open)}
        {...controlAttributes(control, state, 'color')}
      >
        {!showLabel && <SymbolIcon name={icon} size={15} />}
        <i className={showLabel ? styles.square : shown ? undefined : styles.none} {...(shown && { style: { background: shown } })} />
        {showLabel && label}
      </button>
      {open && (
        <AnchoredPopover
          anchor={anchor.current}
          onClose={close}
          label={label}
          {...(control.testid && { testid: `${control.testid}-popover` })}
        >
          {popover ? (
            popover(close)
          ) : (
            <div className={paletteStyles.palette}>
              <div className={paletteStyles.swatches}>
                {palette.map((colour) => (
                  <button
                    key={colour}
                    type="button"
                    aria-label={colour}
                    aria-pressed={colour.toLowerCase() === value?.toLowerCase()}
                    style={{ background: colour }}
                    onMouseDown={keepFocus}
                    onClick={() => {
                      onChange(colour)
                      close()
                    }}
                  />
                ))}
              </div>
              <label>
                <input
                  type="color"
                  aria-label={`${label}: custom`}
                  value={value && HEX.test(value) ? value : '#000000'}
                  onChange={(event) => void onChange(event.target.value)}
                />
                Custom
              </label>
              {allowNone && (
                <button
                  type="button"
                  className={paletteStyles.noColour}
                  onMouseDown={keepFocus}
                  onClick={() => {
                    onChange(undefined)
                    close()
                  }}
                >
                  None
                </button>
              )}
            </div>
          )}
        </AnchoredPopover>
      )}
    </>
  )
}

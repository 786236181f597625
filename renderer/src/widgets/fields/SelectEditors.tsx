// Fields with a list of options.
import { type ReactNode, useRef, useState } from 'react'
import type { SelectOption } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { MenuRow } from '../../lib/kit/Menu.tsx'
import { ChoiceList } from './ChoiceList.tsx'
import type { EditorProps } from './fieldProps.ts'
import styles from './fields.module.css'
import { OptionChip } from './options.tsx'

interface SelectButtonProps {
  label: string
  variant: 'cell' | 'widget'
  autoFocus?: boolean
  typed?: string
  onDone?: () => void
  shown: readonly SelectOption[]
  empty?: ReactNode
  children: (close: () => void) => ReactNode
}

function SelectButton({ label, variant, autoFocus, typed, onDone, shown, empty, children }: SelectButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(!!autoFocus)
  const close = () => {
    setIsOpen(false)
    onDone?.()
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join(styles.select, variant === 'widget' && styles.framed)}
        aria-label={`${label}: ${shown.map((option) => option.label).join(', ') || 'none'}`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => (isOpen ? close() : setIsOpen(true))}
      >
        {shown.length ? shown.map((option) => <OptionChip key={option.id} option={option} />) : <span className={styles.none}>—</span>}
        <SymbolIcon name="expand_more" size={16} className={styles.open} />
      </button>
      {isOpen && (
        <ChoiceList anchor={button} label={label} typed={typed} onClose={close} empty={empty}>
          {children(close)}
        </ChoiceList>
      )}
    </>
  )
}

export function SingleSelectEditor({ def, value, onCommit, ...rest }: EditorProps<string | null>) {
  const options = def.config.options ?? []
  const choose = (id: string | null, close: () => void) => () => {
    if (id !== value) onCommit(id)
    close()
  }
  return (
    <SelectButton {...rest} label={def.label} shown={options.filter(({ id }) => id === value)}>
      {(close) => (
        <>
          <MenuRow label="(none)" checked={value === null} onClick={choose(null, close)} />
          {options.map((option) => (
            <MenuRow
              key={option.id}
              label={<OptionChip option={option} />}
              checked={option.id === value}
              onClick={choose(option.id, close)}
            />
          ))}
        </>
      )}
    </SelectButton>
  )
}

export function MultiSelectEditor({ def, value, onCommit, ...rest }: EditorProps<string[]>) {
  const options = def.config.options ?? []
  const toggle = (id: string) => () => onCommit(value.includes(id) ? value.filter((one) => one !== id) : [...value, id])
  return (
    <SelectButton
      {...rest}
      label={def.label}
      shown={options.filter(({ id }) => value.includes(id))}
      empty={!options.length && 'No options defined'}
    >
      {() =>
        options.map((option) => (
          <MenuRow key={option.id} label={<OptionChip option={option} />} checked={value.includes(option.id)} onClick={toggle(option.id)} />
        ))
      }
    </SelectButton>
  )
}
